/*
 * Gives a control its title bar, a child control that paints the title and holds the caption
 * buttons. Update is the way in: depending on the caption type it removes the bar, or finds or
 * makes it and arranges it. The owner keeps the bar in an attachment, through which Find gets it
 * back. Arranging reconciles the buttons with what the owner wants, places them from the right
 * edge, gives the title the rest and derives the bar's minimal size. Clicks travel back to the
 * owner or to the caption button that a button stands for.
 */
#include "gui/style/caption_bar.h"
#include "gui/core/caption_button.h"
#include "gui/core/styles.h"
#include <algorithm>

namespace {

// Design pixels, by caption type.
constexpr struct {
    // The caption type's value is the index into this table, so the entries must keep the order of
    // that enum.
    int32_t height;
    int32_t buttonSize;
    ZStdFont font;
} barSizes[]
    = {{0, 0, ZStdFont::Normal}, {24, 20, ZStdFont::Small}, {36, 28, ZStdFont::Bold}, {48, 32, ZStdFont::Large1}};

// Design pixels.
constexpr int32_t GapBeforeWindowButtons = 12;
constexpr int32_t GapAfterTitle = 8;
// A longer title is cut rather than making its control wider.
constexpr int32_t MaxTitleWidth = 400;

// From left to right.
enum class Role { Own, Help, Collapse, Minimize, Maximize, Close };

// What a control with a bar has attached.
struct BarLink {
    ZControlPtr<ZCaptionBar> bar;
};

}

// A standard button, or the face of one of the owner's caption buttons.
class ZCaptionBar::Button : public ZControl {
public:
    Button(ZCaptionBar& bar, Role role, ZCaptionButton* source)
        : ZControl(&bar, source ? source->name : GetStandardName(role), ZControlType::CaptionButton)
        , role(role)
        , source(source)
    {
        overlayControl = repaintOnMouseState = focusByKeysOnly = yieldsFocus = true;
        // The desktop has keys of its own for these two.
        tabStop = role != Role::Minimize && role != Role::Maximize;
        enableSaveState = listedInParentHelp = allowsUpperCase = false;
        OnClick.AddHandler(this, &Button::Act);
    }

    // Arrange measures this same face that PaintContent draws, so changes to the borders here
    // affect both the width and the picture.
    ZCaption GetFace() const
    {
        ZCaption face = source ? source->caption : GetStandardIcon();
        if (face.IsIconOnly())
            face.border.x = 0;
        face.border.y = 0;
        return face;
    }

    ZStyleState GetStyleState() const override { return {.isSwitchedOn = source && source->IsOn()}; }
    uint8_t GetDrawFlags() const override { return ZControl::GetDrawFlags() | (m_isKeyHeld ? ZDraw_Pressed : 0); }
    bool TakesReturn() const override { return true; }

    // Role and source together identify a button when UpdateButtons looks for one to keep.
    const Role role;
    // The owner's, which outlives the bar. Null for a standard button.
    ZCaptionButton* const source;

protected:
    void PaintContent(ZDrawer& drawer) override { GetFace().Paint(drawer, GetRect(), 255, ZPlace_Center); }
    // Or the press would move the window.
    bool OnMouseDown(const ZMouseInput&) override
    {
        // Pressing Maximize may move the buttons so that the second click lands on the title. With
        // the flag cleared, that double click doesn't zoom back.
        static_cast<ZCaptionBar*>(GetParent())->m_isTitlePressed = false;
        return true;
    }

    bool OnKeyDown(const ZInputEvent& event) override
    {
        if (!event.IsPressKey())
            return ZControl::OnKeyDown(event);
        // A repeat can't begin a press. If a key was already down when the focus came here, only
        // repeats arrive, and its release doesn't click.
        m_isKeyHeld |= !event.isRepeat;
        Invalidate();
        return true;
    }

    bool OnKeyUp(const ZInputEvent& event) override
    {
        // The flag is cleared only for a press key, so releasing some other key meanwhile leaves
        // the press standing.
        if (!event.IsPressKey() || !std::exchange(m_isKeyHeld, false))
            return ZControl::OnKeyUp(event);
        Invalidate();
        OnClick.Post({{this}});
        return true;
    }

    // Moving the focus away cancels a press by key, and the later release does nothing.
    void OnFocusChanged(bool) override { m_isKeyHeld = false; }

private:
    static const char* GetStandardName(Role role)
    {
        // In the order of Role. The empty entry belongs to Own, whose buttons take their name from
        // the source.
        constexpr const char* names[] = {"", "Help", "Collapse", "Minimize", "Maximize", "Close"};
        return names[size_t(role)];
    }

    ZControl& GetOwner() const { return *GetParent()->GetParent(); }

    ZStdIcon GetStandardIcon() const
    {
        // Asked for whenever the face is needed, so the icons of Collapse and Maximize follow the
        // owner's state without a new button.
        switch (role) {
        case Role::Collapse: return GetOwner().IsCollapsed() ? ZStdIcon::DownThin : ZStdIcon::UpThin;
        case Role::Minimize: return ZStdIcon::Minimize;
        case Role::Maximize: return GetOwner().IsWindowMaximized() ? ZStdIcon::Unmaximize : ZStdIcon::Maximize;
        case Role::Close: return ZStdIcon::Close;
        default: return ZStdIcon::Help;
        }
    }

    void Act()
    {
        // The owner's reaction may arrange the bar again, which deletes buttons no longer wanted.
        // So each case ends with its call and touches no member afterwards.
        switch (role) {
        case Role::Own: return source->Click();
        case Role::Help: return GetOwner().OnHelpButton();
        case Role::Collapse: return GetOwner().ToggleSizeMode();
        case Role::Minimize: return GetOwner().OnMinimizeButton();
        case Role::Maximize: return GetOwner().OnMaximizeButton();
        case Role::Close: return GetOwner().OnCloseButton();
        }
    }

    bool m_isKeyHeld = false;
};

ZCaptionBar::ZCaptionBar(ZControl& owner)
    : ZControl(&owner, "CaptionBar", ZControlType::NoBackground)
{
    styleOverlay = overlayControl = keepOnClear = noStateRepaint = true;
    tabStop = enableSaveState = listedInParentHelp = false;
    useParentHelp = true;
}

// May be called repeatedly: an existing bar is kept and only arranged again.
void ZCaptionBar::Update(ZControl& owner)
{
    if (owner.GetCaptionType() == ZCaptionType::None)
        return Remove(owner);
    ZCaptionBar* bar = Find(owner);
    if (!bar)
        bar = owner.Attach<BarLink>().bar = new ZCaptionBar(owner);
    bar->Arrange();
}

void ZCaptionBar::Remove(ZControl& owner)
{
    if (const ZCaptionBar* bar = Find(owner)) {
        // The link goes first, so that Find no longer gives the bar while it is being destroyed.
        owner.RemoveAttachment<BarLink>();
        delete bar;
    }
}

ZCaptionBar* ZCaptionBar::Find(const ZControl& owner)
{
    const BarLink* link = owner.FindAttachment<BarLink>();
    return link ? link->bar.Get() : nullptr;
}

int32_t ZCaptionBar::GetDesignHeight(ZCaptionType type)
{
    return barSizes[size_t(type)].height;
}

bool ZCaptionBar::IsLitCloseButton(const ZControl& control, uint8_t flags)
{
    // A press by key counts as well, since Button adds the pressed flag to its own draw flags.
    if (!(flags & ZDraw_Enabled) || !(flags & (ZDraw_Hot | ZDraw_Pressed)))
        return false;
    const auto* button = dynamic_cast<const Button*>(&control);
    return button && button->role == Role::Close;
}

ZControl* ZCaptionBar::FindButton(const ZCaptionButton& button) const
{
    // The cast here and in UpdateButtons relies on the bar having no children other than Buttons.
    for (ZControl* child : GetChildren())
        if (static_cast<Button*>(child)->source == &button)
            return child;
    return nullptr;
}

// Gives the buttons from left to right. Those that are still wanted stay, so that a layout doesn't end a press.
std::vector<ZCaptionBar::Button*> ZCaptionBar::UpdateButtons()
{
    const ZControl& owner = *GetParent();
    // A copy of the list, from which each button found again is taken out. What remains at the end
    // is deleted, including the buttons of sources that are now hidden.
    std::vector<ZControl*> unused = GetChildren();
    std::vector<Button*> buttons;
    const auto add = [&](Role role, ZCaptionButton* source) -> Button& {
        const auto old = std::ranges::find_if(unused, [&](ZControl* child) {
            // Standard buttons have a null source and differ by role; the owner's share one role
            // and differ by source.
            return static_cast<Button*>(child)->role == role && static_cast<Button*>(child)->source == source;
        });
        if (old == unused.end())
            return *buttons.emplace_back(new Button(*this, role, source));
        buttons.push_back(static_cast<Button*>(*old));
        unused.erase(old);
        return *buttons.back();
    };

    for (const auto& source : owner.GetCaptionButtons()) {
        if (!source->IsShown())
            continue;
        Button& button = add(Role::Own, source.get());
        button.SetEnabled(source->IsEnabled());
        // An alpha of zero means that the source has no colour of its own, and the owner's is
        // used.
        button.colorize = source->colorize.alpha ? source->colorize : owner.colorize;
        if (button.GetHelpText() != source->helpText)
            button.SetHelpText(source->helpText);
    }
    // Has to come before the standard buttons are added, because their null source can't be asked
    // for an order. Equal orders keep the sequence in which the owner lists them.
    std::ranges::stable_sort(buttons, {}, [](const Button* button) { return button->source->order; });

    const ZTitleButtons shown = GetShownTitleButtons(owner);
    for (const auto& [role, isShown] : {std::pair{Role::Help, shown.help}, {Role::Collapse, shown.collapse},
             {Role::Minimize, shown.minimize}, {Role::Maximize, shown.maximize}, {Role::Close, shown.close}})
        if (isShown)
            add(role, nullptr).colorize.alpha = 0;

    for (const ZControl* button : unused)
        delete button;
    return buttons;
}

void ZCaptionBar::Arrange()
{
    const ZControl& owner = *GetParent();
    const auto& sizes = barSizes[size_t(owner.GetCaptionType())];
    const bool isWindow = owner.controlType == ZControlType::Window;
    const ZSize size = {owner.GetWidth(), ScaleLength(sizes.height)};
    // Set before the title is measured below, since GetTitle falls back on it.
    font = sizes.font;
    allowsUpperCase = owner.allowsUpperCase;
    SetPlacementSize(size);

    const std::vector<Button*> buttons = UpdateButtons();
    const int32_t side = ScaleLength(sizes.buttonSize);
    int32_t left = size.width - ScaleLength(isWindow ? 12 : 4);
    int32_t reserved = 0;
    // Goes from right to left. In a window 300 wide with the 48 pixel bar at scale 1, Close takes
    // 256 to 287. After the gap of 12, Help starts at 212, and the title gets 20 to 203.
    for (size_t i = buttons.size(); i-- > 0;) {
        Button& button = *buttons[i];
        ZControlStyle style = button.GetDrawerStyle();
        const ZCaption face = button.GetFace();
        const int32_t width = std::max(side, face.Measure(style).width + (face.IsIconOnly() ? 0 : ScaleLength(8)));
        left -= width;
        // Room for a button that may grow: with 80 reserved and 50 in use, 30 are added to the
        // minimal width. At a width of 70 only 10 are added, so the sum stays the same.
        if (button.source)
            reserved += std::max(ScaleLength(button.source->reservedWidth) - width, 0);
        button.SetPosition({left, (size.height - side) / 2});
        button.SetPlacementSize({width, side});
        if (i > 0 && button.role >= Role::Minimize && buttons[i - 1]->role < Role::Minimize)
            left -= ScaleLength(GapBeforeWindowButtons);
    }

    m_titleRect = {ScaleLength(isWindow ? 20 : 16), 0, left - ScaleLength(GapAfterTitle) - 1, size.height - 1};
    ZControlStyle style = GetDrawerStyle();
    const int32_t titleWidth = std::min(GetTitle().Measure(style).width, ScaleLength(MaxTitleWidth));
    // The width without the title rectangle is what margins, gaps and buttons need, whatever the
    // owner's present width. In the example above that is 300 - 184 = 116, to which the title and
    // the reserve are added.
    const ZSize least = {size.width - m_titleRect.Width() + titleWidth + reserved, size.height};
    if (least != GetMinimalSize())
        FixMinimalSize(least);
}

ZCaption ZCaptionBar::GetTitle() const
{
    ZCaption title = GetBarCaption(*GetParent());
    // The title rectangle already leaves the margins, so a border would count them twice.
    title.border = {0, 0};
    // Styled text doesn't take its control's font by itself.
    if (title.font == ZStdFont::OfControl)
        title.font = font;
    return title;
}

void ZCaptionBar::PaintContent(ZDrawer& drawer)
{
    // The bar stays enabled for its buttons; the title fades with its control.
    const ZColor faded = GetStyle().AdjustColor(ZColor::Rgb(0, 0, 0), GetParent(), GetParent()->GetDrawFlags());
    // Black is adjusted merely to learn the alpha that the style gives to the owner's state.
    GetTitle().Paint(drawer, m_titleRect, GetDrawFlags() & ZDraw_Enabled ? faded.alpha : 255, ZPlace_Left);
}

bool ZCaptionBar::OnMouseDown(const ZMouseInput& input)
{
    if (!input.IsLeftButton())
        return false;
    // Remembered for OnMouseDoubleClick, which zooms only if the latest press was on the title and
    // not on a button.
    m_isTitlePressed = true;
    return GetParent()->OnDocumentationButton();
}

bool ZCaptionBar::OnMouseDoubleClick(const ZMouseInput& input)
{
    // The first click of two may have hit a button that is no longer there: a zoom moves them all.
    if (!input.IsLeftButton() || !m_isTitlePressed || !GetShownTitleButtons(*GetParent()).maximize)
        return false;
    GetParent()->OnMaximizeButton();
    return true;
}
