#pragma once
#include "gui/controls/edit.h"

class ZPopupMenu;

// An edit with a drop-down list of ready texts. Choosing one sets the text, and like every setter posts no OnChange.
class ZComboEdit : public ZEdit {
public:
    ZComboEdit(ZControl* parent, ZString name, ZValueBinding<ZString> text = {});
    ~ZComboEdit() override;

    void ReadDescription(const ZXmlItem& item) override;

    void SetItems(ZStringArray texts);
    // At the pointer.
    void OpenList();

    void WriteHelpInfo(ZXmlItem& item) const override;

protected:
    bool OnKeyDown(const ZInputEvent& event) override;

private:
    ZStringArray m_texts;
    // Owned; made when it is opened.
    ZControlPtr<ZPopupMenu> m_list;
};
