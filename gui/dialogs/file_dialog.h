#pragma once
#include "gui/dialogs/file_selector.h"

class ZButton;
class ZEdit;

// The window for choosing a file to open, or a name to save under. It doesn't touch the chosen file. Under its name it
// remembers folder, filter and file name.
//
//     ZFileDialog dialog(this, "Backup", ZFileDialog::Mode::Save, "Backup", {"Backups", "presetbackup"});
//     if (dialog.ShowModal() == ZModal_Ok)
//         Write(dialog.GetPath());
class ZFileDialog : public ZControl {
public:
    enum class Mode { Open, Save };

    // The user picks one of several filters. Without a root folder the tree shows the whole machine.
    ZFileDialog(ZControl* owner, const ZString& name, Mode mode, const ZString& title, ZFileFilterList filters = {},
        const ZString& rootFolder = {}, const ZFileSelectorOptions& options = {});

    // The user may then mark several files: see GetSelectedFiles.
    void AllowMultipleFiles();

    // Where the window starts, in place of what it remembers. The folder is absolute, or relative to the root; false
    // when the window can't show it.
    bool SetPath(const ZString& folder);
    // The same, but what the window remembers counts more.
    bool ShowFolder(const ZString& folder);
    void SetFileName(const ZString& fileName);

    // Without its folder. For saving, a filter with a single extension appends that.
    ZString GetFileName() const;
    // The full path; empty without a name or a folder.
    ZString GetPath() const;
    // The full paths of the marked files.
    ZStringArray GetSelectedFiles() const;

    ZFileSelector& GetSelector() const { return *m_selector; }
    // For the caller's own controls, above the buttons.
    ZPanel& GetCustomPanel() const { return *m_custom; }

    bool AcceptFiles(const ZStringArray& files, ZPoint point) override;
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

private:
    void AddPathRow(bool isShown);
    void AddBottomRows(Mode mode);
    ZString GetFilterCaption(size_t index) const;
    ZFileFilterList GetCurrentFilter() const;
    void ApplyFilter(size_t index);
    void OnFilterButton();
    void UpdatePathEdit();
    void ShowFileName(const ZString& fileName);
    void OnFileSelected();
    void OnOk();

    const ZFileFilterList m_filters;
    size_t m_filterIndex = 0;
    bool m_isPathExplicit = false;
    std::optional<ZString> m_explicitFileName;

    ZEdit* m_pathEdit;
    // What the program has put there. The tree may already be elsewhere.
    ZString m_shownPath;
    ZFileSelector* m_selector;
    // Null for opening.
    ZEdit* m_nameEdit = nullptr;
    // Null with fewer than two filters.
    ZButton* m_filterButton = nullptr;
    ZPanel* m_custom;
};
