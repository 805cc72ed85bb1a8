#pragma once
#include "data/file/file_filter.h"
#include "gui/controls/list_box.h"

// The files of one folder, in as many columns as fit. Unlike other lists it has no selected row until the user or the
// program has picked one. OnSelectionChange is posted for each pick by the user, OnActivate for a double click; Enter
// and Escape are left to the window.
class ZFileListBox : public ZListBox {
public:
    ZFileListBox(ZControl* parent, ZString name, bool withIcons = true);

    // Lists the folder anew, and selects nothing. No filters means all files. While the folder can't be read the list
    // is empty and disabled.
    void SetFolder(const ZString& folder, ZFileFilterList filters = {});
    const ZString& GetFolder() const { return m_folder; }

    // With its extension; empty without a selection.
    ZString GetSelectedName() const;
    // The full paths of the selected rows: with multiSelect there may be several.
    ZStringArray GetSelectedFiles() const;
    // These post nothing. For an index out of range and for a name that no row has, nothing is selected.
    void SelectFile(int32_t index);
    void SelectFile(const ZString& fileName) { SelectFile(FindItemByText(fileName)); }

    // "Rename" and "Delete" below the rows.
    void AddFileButtons();

    bool TakesReturn() const override { return false; }
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    bool IsItemSelected(int32_t index) const override;
    void OnItemClick(const ZInputEvent& event, int32_t index) override;
    bool OnDeleteKey() override;
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;

private:
    void OnRename();
    void OnDelete();

    const bool m_withIcons;
    ZString m_folder;
    ZFileFilterList m_filters;
    bool m_hasSelection = false;
    ZControlGroup m_fileButtons;
};
