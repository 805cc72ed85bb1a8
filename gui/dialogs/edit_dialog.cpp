#include "gui/dialogs/edit_dialog.h"
#include "gui/controls/on_screen_keyboard.h"

using Mode = ZEditDialog::Mode;

static const char* GetWindowName(Mode mode)
{
    return mode == Mode::Line        ? "EditDialog"
        : mode == Mode::LineWithInfo ? "EditDialogWithInfo"
                                     : "EditDialogMultiLine";
}

ZEditDialog::ZEditDialog(
    ZControl* owner, Mode mode, const ZString& title, const ZString& text, const ZEditOptions& options)
    : ZControl(nullptr, GetWindowName(mode))
{
    const bool isReadOnly = mode == Mode::ReadOnly;
    MakeTopLevelWindow(owner, title);
    if (title.IsEmpty())
        SetCaptionType(ZCaptionType::None);
    saveSubcontrolState = false;
    windowFlags.saveWindowSize = isReadOnly;
    if (isReadOnly)
        minimalClientSize.width = GetWorkAreaSizeScaled().width / 4;

    auto& buttons = AddLayout<ZSideLayout>(ZSide::Bottom);
    AddLayout<ZOccupyBorderLayout>(ZInsets{0, 0, 0, 8});
    auto& column = AddLayout<ZLineLayout>(ZAxis::Vertical);
    m_edit = &AddEdit(column, mode == Mode::MultiLine || isReadOnly, options.filter);
    m_edit->AssignText(text);
    m_edit->SetMasked(options.isPassword);
    if (mode == Mode::LineWithInfo)
        m_infoEdit = &AddEdit(column, true, options.filter);
    if (isReadOnly) {
        m_edit->SetReadOnly(true);
    } else {
        m_edit->SelectAll();
        ZControl& keyboard = m_edit->CreateKeyboard(*this);
        keyboard.layoutRatio.y = mode == Mode::Line ? 100 : 0;
        column.AttachControl(keyboard);
    }

    buttons.Add<ZButton>("Ok", ZStdButton::Ok).MakeDefault();
    if (options.withCancel)
        buttons.Add<ZButton>("Cancel", ZStdButton::Cancel);
    m_edit->SetFocus();
    if (owner && !owner->IsRoot())
        ShowAsPopupFor(*owner);
}

ZEdit& ZEditDialog::AddEdit(ZLayout& layout, bool isMultiLine, ZCharacterFilter filter)
{
    auto& edit = layout.Add<ZEdit>("Editor", ZString(), false);
    edit.layoutBorder = {5, 5};
    edit.SetFilter(filter);
    edit.SetMultiLine(isMultiLine);
    if (isMultiLine) {
        edit.layoutRatio.y = 100;
        edit.minimalClientSize = {200, 200};
    }
    edit.OnChange.AddHandler(&OnChange, &ZEvent::Forward);
    return edit;
}

void ZEditDialog::PostActivationEvent()
{
    ZControl::PostActivationEvent();
    if (GetModalResult() == ZModal_Ok)
        OnConfirm.ExecuteImmediately({{this}, m_edit->GetText()});
}

bool ZEditDialog::SaveWindowState(ZXmlItem& item)
{
    item.MergeFrom(m_loadedState);
    return ZControl::SaveWindowState(item);
}

void ZEditDialog::LoadWindowState(const ZXmlItem& item)
{
    m_loadedState = item;
    ZControl::LoadWindowState(item);
}

static bool Run(ZEditDialog&& dialog, ZString& text)
{
    if (dialog.ShowModal() != ZModal_Ok)
        return false;
    text = dialog.GetEdit().GetText();
    return true;
}

bool EditText(ZControl* owner, const ZString& title, ZString& text, const ZEditOptions& options)
{
    return Run({owner, Mode::Line, title, text, options}, text);
}

bool EditMultiLineText(ZControl* owner, const ZString& title, ZString& text, const ZEditOptions& options)
{
    return Run({owner, Mode::MultiLine, title, text, options}, text);
}

bool EditTextWithInfo(ZControl* owner, const ZString& title, ZString& text, const ZString& label, ZString& info,
    const ZEditOptions& options)
{
    ZEditDialog dialog(owner, Mode::LineWithInfo, title, text, options);
    ZEdit& infoEdit = *dialog.GetInfoEdit();
    infoEdit.SetCaption(label, ZCaptionType::Small);
    infoEdit.AssignText(info);
    if (dialog.ShowModal() != ZModal_Ok)
        return false;
    text = dialog.GetEdit().GetText();
    info = infoEdit.GetText();
    return true;
}

void ShowReadOnlyText(ZControl* owner, const ZString& title, const ZString& text)
{
    ZEditDialog(owner, Mode::ReadOnly, title, text, {.withCancel = false}).ShowModal();
}

std::unique_ptr<ZEditDialog> ShowEditWindow(
    ZControl* owner, const ZString& title, const ZString& text, const ZEditOptions& options)
{
    auto dialog = std::make_unique<ZEditDialog>(owner, Mode::Line, title, text, options);
    dialog->ShowWindow();
    return dialog;
}
