#include "data/file/file.h"
#include "data/tree/tree_file.h"
#include "foundation/text/exception.h"
#include "gui/core/caption_button.h"
#include "gui/core/global_settings.h"
#include "gui/core/services.h"
#include "gui/core/window_state.h"
#include "gui/core/windows.h"
#include "runtime/folders.h"
#include <algorithm>

void ZControl::SetCaption(const ZString& text, ZCaptionType type)
{
    const bool hadProvider = std::exchange(m_captionProvider, nullptr) != nullptr;
    if (!hadProvider && type == m_captionType && EqualNoCaseFolded(text, m_captionText))
        return;
    m_captionText = text;
    if (IsRoot() && HasNativeWindow())
        GetNativeWindow(*this)->setTitle(text.ToStoredUtf8());
    SetCaptionType(type);
}

void ZControl::SetCaptionType(ZCaptionType type)
{
    m_captionType = type;
    for (ZControl* child : m_children)
        if (child->styleOverlay)
            child->MarkTreeUnmeasured();
    InvalidateMinimalSize();
    Invalidate();
    UpdateLayout();
}

void ZControl::SetCaptionProvider(const ZCaption& caption)
{
    m_captionProvider = std::make_unique<ZCaption>(caption);
    SetCaptionType(m_captionType);
}

ZCaption GetBarCaption(const ZControl& control)
{
    return control.m_captionProvider ? *control.m_captionProvider : ZCaption(control.m_captionText);
}

ZCaptionButton& ZControl::AddCaptionButton(std::unique_ptr<ZCaptionButton> button)
{
    button->m_owner = this;
    if (button->colorize.alpha == 0)
        button->colorize = colorize;
    InvalidateMinimalSize();
    return *m_captionButtons.emplace_back(std::move(button));
}

// --- The standard buttons ---

ZTitleButtons GetShownTitleButtons(const ZControl& control)
{
    const ZTitleButtons& wanted = control.titleButtons;
    return {
        .close = wanted.close && control.IsRoot(),
        .maximize = wanted.maximize && control.IsRoot() && control.IsResizable(true),
        .minimize = wanted.minimize && control.IsRoot() && control.IsMinimizable(),
        .help = wanted.help && (control.useParentHelp || control.HasHelp(true)),
        .collapse = wanted.collapse && control.collapsable,
    };
}

void ZControl::OnCloseButton()
{
    const ZControlPtr window(m_window);
    if (window->QueryClose() && window)
        window->CancelOwnedModalLoops();
}

void ZControl::OnMaximizeButton()
{
    if (IsWindowMaximized())
        Restore();
    else
        Maximize();
}

void ZControl::OnMinimizeButton()
{
    if (!IsMinimizable())
        return;
    ReleaseMouse();
    for (const ZControl* window = m_window; window && window->HasNativeWindow(); window = window->GetOwnerWindow()) {
        GetNativeWindow(*window)->minimise();
        if (!StateOf(*window).isShownAsWindow)
            break;
    }
}

void ZControl::OnHelpButton()
{
    const auto& generate = ZGuiServices::Get().generateDocumentation;
    if (generate && ZGlobalSettings::Get().doc && (GetModifierKeys() & ZModifier::Keys) == ZModifier::Keys)
        generate(*this);
    else
        ShowHelp(true);
}

bool ZControl::OnDocumentationButton()
{
    const ZModifiers held = GetModifierKeys();
    if (!(held & ZModifier::Control) || !(held & ZModifier::Shift))
        return false;
    if (held & ZModifier::Alt)
        ExportControlStructure();
    else if (const auto& save = ZGuiServices::Get().saveScreenshot)
        save(*m_window);
    return true;
}

void ZControl::ExportControlStructure()
{
    const ZGuiServices& services = ZGuiServices::Get();
    if (!services.writeControlStructure)
        return;
    try {
        const ZWaitCursor waitCursor;
        ZXmlItem tree("ControlStructure");
        services.writeControlStructure(*this, tree.AddSubItem("control"));
        SaveXmlToFile(
            tree, ZFile::CombinePath(GetSystemPath(ZFolder::OwnTemporary), "ControlStructure_" + name + ".xml"));
    } catch (const ZException& exception) {
        ShowGuiError(this, exception.GetMessage());
    }
}

// --- Help ---

void ZControl::SetHelpText(const ZString& text)
{
    m_helpText = text;
    if (text.IsEmpty())
        return;
    useParentHelp = false;
    titleButtons.help = true;
    if (m_captionType != ZCaptionType::None)
        InvalidateMinimalSize();
}

bool ZControl::HasHelp(bool deep) const
{
    if (!m_helpText.IsEmpty() || (deep && HasOwnHelp()))
        return true;
    if (!deep && !helpGroup)
        return false;
    const auto buttonHasHelp = [](const auto& button) { return button->IsShown() && !button->helpText.IsEmpty(); };
    const auto childHasHelp = [](const ZControl* child) {
        return child->m_isVisible && child->listedInParentHelp && child->HasHelp(false);
    };
    return std::ranges::any_of(m_captionButtons, buttonHasHelp) || std::ranges::any_of(m_children, childHasHelp);
}

void ZControl::WriteHelpInfo(ZXmlItem& item) const
{
    if (!m_helpText.IsEmpty())
        item.SetAttribute("info", m_helpText);
}

void ZControl::ShowHelp(bool isExplicit)
{
    if (const auto& show = ZGuiServices::Get().showHelp)
        show(*this, isExplicit);
}
