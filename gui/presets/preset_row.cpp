/*
 * Builds a row of preset buttons for a control, and opens the menu and the manager window behind
 * them. CreatePresetBar adds its buttons through AddButton, which hands each one to the parent and
 * records it in m_buttons. UpdatePresetCaption goes through that record to show or hide the
 * buttons, depending on IsBound, and writes the current preset's name on the name button. Clicks
 * and menu results both go through RunCommand. The manager window that is open is held in
 * m_window, which is emptied before the window is told to close.
 */
#include "foundation/random.h"
#include "gui/controls/popup_menu.h"
#include "gui/core/caption_button.h"
#include "gui/core/windows.h"
#include "gui/dialogs/documentation_writer.h"
#include "gui/presets/browser.h"
#include "gui/presets/preset_manager.h"
#include "presets/preset_names.h"

namespace {

// From left to right, before the owner's other buttons.
enum Order : int8_t {
    Order_Presets = -100,
    Order_Previous,
    Order_Next,
    Order_RandomPreset,
    Order_Save,
    Order_Create,
    // Copy and Paste share this value, so it does not tell which of the two comes first.
    Order_Clipboard = -91,
    Order_RandomSettings,
};

// A preset's entry has its index.
enum MenuEntry : int64_t { Menu_Add = 100000, Menu_Presets, Menu_Edit };
// Keeps menu indexes at 0 to 99, far below Menu_Add, so that a preset cannot be taken for a
// command.
constexpr size_t MaxMenuPresets = 100;

// Design pixels: of the current preset's name, and of the button that shows it with an icon.
constexpr int32_t MaxNameWidth = 160;
constexpr int32_t MaxNameButtonWidth = MaxNameWidth + 32;

// Returns the name unchanged if it fits, otherwise the longest beginning that fits together with
// an ellipsis.
ZString ShortenName(ZString name, ZDrawerStyle& style)
{
    const auto fits
        = [&](const ZString& text) { return ZCaption(text).Measure(style).width <= style.ScaleX(MaxNameWidth); };
    // The length is compared first, so very long texts are not measured whole. A name of 160
    // characters or more is shortened even if it is narrow.
    if (name.Length() < MaxNameWidth && fits(name))
        return name;
    // Bounds the loop below, which measures once for each character it drops. If nothing fits, the
    // ellipsis alone remains.
    name = name.Left(MaxNameWidth);
    while (!name.IsEmpty() && !fits(name + u'\u2026'))
        name = name.Left(name.Length() - 1);
    return name + u'\u2026';
}

}

// The parent takes ownership of the button; m_buttons only points to both. The command is copied
// into the click handler, so it must not refer to locals of the caller.
ZCaptionButton& ZPresetManager::AddButton(
    ZControl& parent, const char* name, ZCaption face, int8_t order, const ZString& help, std::function<void()> command)
{
    auto made = std::make_unique<ZCaptionButton>(name, std::move(face));
    made->order = order;
    made->helpText = help;
    made->SetShown(IsBound());
    made->OnClick.AddHandler(this, [this, &parent, command] { RunCommand(&parent, command); });
    ZCaptionButton& button = parent.AddCaptionButton(std::move(made));
    m_buttons.push_back({&parent, &button});
    return button;
}

void ZPresetManager::CreatePresetBar(ZControl& parent, const ZPresetBarOptions& options)
{
    // The options are captured by value because a click comes long after the caller's object may
    // be gone. In menu mode the Control key makes no difference.
    ZCaptionButton& presets = AddButton(parent, "Presets", ZStdIcon::Presets, Order_Presets,
        "<name><img icon=presets> Presets</name> button lets you load and manage presets.", [this, &parent, options] {
            if (options.menuMode)
                ShowPresetsMenu(parent);
            else if (parent.GetModifierKeys() & ZModifier::Control)
                LoadRandomPreset();
            else
                ShowManagerWindow(&parent);
        });
    // Documents a temporary window, so m_window and a manager window that is already open stay as
    // they are.
    presets.OnDocument.AddHandler(this, [this, &parent](ZDocumentArgs& args) {
        ZPresetManagerWindow window(*this, &parent);
        args.writer->OpenSubWindow(window);
    });
    if (options.showName) {
        // There is one name button for each manager: the last bar created with showName has it.
        m_nameButton = {&parent, &presets};
        presets.reservedWidth = MaxNameButtonWidth;
    }
    if (options.stepButtons) {
        AddButton(parent, "Previous", ZStdIcon::LeftTriangle, Order_Previous,
            "<name><img icon=lefttriangle> Previous</name> button loads the previous preset.",
            [this] { StepPreset(-1); });
        AddButton(parent, "Next", ZStdIcon::RightTriangle, Order_Next,
            "<name><img icon=righttriangle> Next</name> button loads the next preset.", [this] { StepPreset(1); });
    }
    if (options.random)
        AddButton(parent, "RandomPreset", ZStdIcon::Randomize, Order_RandomPreset,
            "<name><img icon=randomize> Random</name> button loads a random preset.", [this] { LoadRandomPreset(); });
    if (options.stepButtons && options.showName) {
        if (HasSecretFeatures())
            AddButton(parent, "Save", ZStdIcon::Save, Order_Save,
                "<name><img icon=save> Save</name> button replaces the current preset by one with current settings.",
                [this, &parent] { ReplaceCurrentPreset(&parent); });
        // The random name is made at each click, not when the bar is created.
        AddButton(parent, "Create", ZStdIcon::Add, Order_Create,
            "<name><img icon=add> Create</name> button saves a new preset with a random name.",
            [this, &parent] { CreatePreset(&parent, MakeRandomPresetName(ZRandomState::Shared())); });
    }
    if (options.clipboard) {
        AddButton(parent, "Copy", ZStdIcon::ClipboardCopy, Order_Clipboard,
            "<name><img icon=clipboardcopy> Copy</name> button copies the settings to the clipboard.",
            [this, &parent] { ClipboardCopy(parent); });
        AddButton(parent, "Paste", ZStdIcon::ClipboardPaste, Order_Clipboard,
            "<name><img icon=clipboardpaste> Paste</name> button loads the settings from the clipboard.",
            [this] { ClipboardPaste(); });
    }
    if (options.randomSettings)
        AddButton(parent, "Random", "Random", Order_RandomSettings,
            "<name><img icon=randomize> Random</name> button generates random settings using the existing presets.",
            [this] { RandomizeSettings(); });
    // Has to follow the assignment of m_nameButton, or the new button would keep its plain icon
    // until the next update.
    UpdatePresetCaption();
}

void ZPresetManager::UpdatePresetCaption()
{
    // Entries without a parent must go before the loop, which dereferences their buttons.
    std::erase_if(m_buttons, [](const RowButton& each) { return !each.parent; });
    for (const RowButton& each : m_buttons)
        each.button->SetShown(IsBound());
    if (!m_nameButton.parent)
        return;
    auto style = m_nameButton.parent->GetDrawerStyle();
    // The selection must not be null here. Without a preset name, the manager's own caption is
    // shown instead.
    const ZString name = selection->name.IsEmpty() ? caption : ZCaption::KeepNumberSigns(selection->name);
    m_nameButton.button->caption = {ShortenName(name, style), ZStdIcon::Presets};
    m_nameButton.parent->RequestLayout();
}

// Fills the menu with the first presets and then the fixed commands. The choice arrives later,
// through OnResult.
void ZPresetManager::ShowPresetsMenu(ZControl& control, bool withEdit)
{
    if (!IsBound())
        return;
    const ZPresetRef root = m_database->GetRoot();
    ZPopupMenu& menu = ZPopupMenu::Create(control);
    menu.name = "Menu";
    std::vector<ZPresetRef> presets;
    for (const ZXmlItem& preset : root->SubItems("preset")) {
        if (presets.size() == MaxMenuPresets)
            break;
        // The entry's value is the size before the append below, so the third preset gets 2 and is
        // found at presets[2]. Both lines must stay together and in this order.
        menu.AddItem(GetPresetCaption(preset), std::ssize(presets));
        presets.emplace_back(root, &preset);
    }
    menu.AddItem("Add", "Creates a new preset using current settings.", ZStdIcon::Add, Menu_Add);
    menu.AddItem("Presets", "Displays a full presets window.", ZStdIcon::Presets, Menu_Presets);
    if (withEdit)
        menu.AddItem("Edit", "Displays an editor for current settings.", ZStdIcon::Pencil, Menu_Edit);

    // The list is copied into the handler, since the local one is gone when the user chooses. The
    // inner lambda refers to args, so it has to run before the handler returns.
    menu.OnResult.AddHandler(this, [this, presets, owner = ZControlPtr(&control)](ZEventArgs& args) {
        RunCommand(owner, [&] {
            switch (args.value) {
            case Menu_Add: AddPreset(owner); break;
            case Menu_Presets: ShowManagerWindow(owner); break;
            case Menu_Edit: OnEditRequested.Post({}); break;
            default: LoadAsCurrent(presets.at(size_t(args.value)));
            }
        });
    });
    menu.ShowCenteredAtCursor();
}

// Works as a switch: if the window is visible, the call just closes it. A hidden one is replaced.
void ZPresetManager::ShowManagerWindow(ZControl* control, bool isPlain)
{
    // Must be read before CloseManagerWindow empties m_window.
    const bool wasOpen = m_window && m_window->IsVisible();
    CloseManagerWindow();
    if (wasOpen || !IsBound())
        return;
    m_window = std::make_unique<ZPresetManagerWindow>(*this, control);
    m_window->OnClosed.AddHandler(this, &ZPresetManager::OnManagerWindowClosed);
    if (isPlain)
        m_window->ShowWindow();
    else
        m_window->Open();
}

void ZPresetManager::OnManagerWindowClosed()
{
    // The owner is fetched first, because the next call gives up the window. If CloseManagerWindow
    // began the closing, m_window is already null and the activation is left alone.
    const ZControl* owner = m_window ? m_window->GetOwnerWindow() : nullptr;
    CloseManagerWindow();
    if (!owner || !owner->IsNativeWindowActive())
        return;
    // The next Escape is meant for another browser that is still open, not for the window below both.
    for (ZControl* window : ZWindows::Get().GetWindows())
        if (window->GetOwnerWindow() == owner && window->IsNativeWindowVisible()
            && dynamic_cast<ZPresetManagerWindow*>(window))
            return window->Activate();
}

void ZPresetManager::CloseManagerWindow()
{
    // Moving the pointer out first leaves m_window null during Close, so a nested call from
    // OnManagerWindowClosed finds nothing to close and the recursion ends.
    if (const auto window = std::move(m_window))
        window->Close();
}
