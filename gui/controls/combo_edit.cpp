/*
 * Adds a frameless menu button to an edit and offers the texts of m_texts in a popup menu. The
 * button and the Up and Down keys both lead to OpenList, which builds a new menu each time, so
 * SetItems takes effect at the next opening. A chosen item's caption goes into the edit through
 * AssignText.
 */
#include "gui/controls/combo_edit.h"
#include "gui/controls/button.h"
#include "gui/controls/control_help.h"
#include "gui/controls/popup_menu.h"
#include "gui/core/layout.h"

ZComboEdit::ZComboEdit(ZControl* parent, ZString name, ZValueBinding<ZString> text)
    : ZEdit(parent, std::move(name), std::move(text))
{
    auto& button = AddLayout<ZSideLayout>(ZSide::Right).Add<ZButton>("Menu", ZStdIcon::DownTriangle);
    button.SetFramed(false);
    button.useParentHelp = true;
    button.OnClick.AddHandler(this, &ZComboEdit::OpenList);
}

ZComboEdit::~ZComboEdit()
{
    delete m_list.Get();
}

void ZComboEdit::ReadDescription(const ZXmlItem& item)
{
    ZEdit::ReadDescription(item);
    ZStringArray texts;
    if (const ZXmlItem* list = item.FindSubItem("items"))
        for (const ZXmlItem& element : list->SubItems("item"))
            texts.push_back(element.GetAttribute("text").ToText());
    // A description without "items" empties the list.
    SetItems(std::move(texts));
}

void ZComboEdit::SetItems(ZStringArray texts)
{
    m_texts = std::move(texts);
}

void ZComboEdit::OpenList()
{
    // What the user types after the choice belongs into the edit, also when the button has opened the list.
    SetFocus();
    // The menu of the last opening goes first, as m_list holds just one.
    delete m_list.Get();
    m_list = new ZPopupMenu(this);
    m_list->OnResult.AddHandler(this, [this] { AssignText(m_list->GetChosenItem()->GetCaption().GetText()); });
    for (const ZString& text : m_texts) {
        m_list->AddItem(text, 0);
        // Preselects the item just added, at index count - 1, if it equals the edit's text. A text
        // that isn't in the list selects nothing here.
        if (text == GetText())
            m_list->SelectItem(m_list->GetCount() - 1);
    }
    m_list->ShowAtCursor();
}

bool ZComboEdit::OnKeyDown(const ZInputEvent& event)
{
    // Up and Down are taken from the edit; other keys keep their meaning there.
    if (event.key != ZKey::Up && event.key != ZKey::Down)
        return ZEdit::OnKeyDown(event);
    OpenList();
    return true;
}

void ZComboEdit::WriteHelpInfo(ZXmlItem& item) const
{
    ZEdit::WriteHelpInfo(item);
    WriteControlHelp(item, "Combo-edit",
        "Combo-edit control is editable like a normal editor, however you can use button located on the right-hand "
        "side to show a menu containing the predefined values.",
        {"<control>Up, Down or Space key</control> or a click on the button shows the menu."});
}
