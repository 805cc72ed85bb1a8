#pragma once
#include "gui/controls/statics.h"
#include "gui/core/binding.h"

class ZButton;
class ZDirectoryTree;
class ZEdit;

// The window for choosing a folder. Under its name it remembers where it was.
//
//     ZSelectPathDialog dialog(this, "Samples", "Select the sample folder");
//     if (dialog.ShowModal() == ZModal_Ok)
//         Use(dialog.GetPath());
class ZSelectPathDialog : public ZControl {
public:
    // Without a root folder the tree shows the whole machine.
    ZSelectPathDialog(ZControl* owner, const ZString& name, const ZString& title, const ZString& rootFolder = {});

    // Starts there in place of the remembered folder. The path is absolute, or relative to the root folder, and need
    // not exist yet.
    void SetPath(const ZString& path);
    // Absolute, and after "Ok" never empty.
    ZString GetPath() const;

    ZDirectoryTree& GetTree() const { return *m_tree; }
    // For the caller's own controls, above the buttons.
    ZPanel& GetCustomPanel() const { return *m_custom; }

    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

private:
    void UpdateOkButton();

    ZDirectoryTree* m_tree;
    ZPanel* m_custom;
    ZButton* m_ok;
    bool m_isPathExplicit = false;
};

// An edit for the path of a folder, with a button that opens the folder window. OnChange is posted when the user has
// typed in the edit or chosen another folder.
class ZPathSelector : public ZPanel {
public:
    // With a base folder the path is relative to it.
    ZPathSelector(ZControl* parent, ZString name, ZValueBinding<ZString> path = {}, ZString baseFolder = {});

    ZEdit& GetEdit() const { return *m_edit; }
    ZButton& GetSelectButton() const { return *m_select; }

private:
    void OnSelect();

    ZEdit* m_edit;
    ZButton* m_select;
    const ZString m_baseFolder;
};
