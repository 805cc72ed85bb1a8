/*
 * Shows either the content with its Collapse button or only an Expand button, depending on the
 * flag "collapsed". ApplyState derives visibility, client control and layout ratio from that flag
 * and may be called any number of times. Toggle, the handler of both buttons, also resizes the
 * window, moves the focus and posts OnChange. Reset and loading change the flag and call
 * ApplyState, but leave the window's size alone.
 */
#include "gui/controls/collapsible_container.h"
#include "data/tree/xml_item.h"

ZCollapsibleContainer::ZCollapsibleContainer(
    ZControl* parent, const ZString& name, const ZString& title, const Options& options)
    : ZControl(parent, name, ZControlType::Empty)
    , m_folding(options.folding)
    , m_content(new ZControl(this, name + "Container", ZControlType::Empty))
{
    for (ZControl* control : {static_cast<ZControl*>(this), m_content}) {
        control->tabStop = false;
        control->noStateRepaint = true;
        control->useParentHelp = true;
    }
    const bool isSideways = m_folding == ZAxis::Horizontal;
    const ZCaption icon(isSideways ? ZStdIcon::CollapseH : ZStdIcon::Collapse);
    m_collapseButton = &AddLayout<ZSideLayout>(options.side)
                            .Add<ZButton>("Collapse", options.hasTitleOnCollapseButton ? ZCaption(title) : icon);
    // A panel that folds sideways is narrow when folded, so its button has the icon, with the
    // title as vertical text.
    const ZCaption expandFace = isSideways || title.IsEmpty() ? icon : ZCaption(title);
    m_expandButton = options.expandButtonLayout ? &options.expandButtonLayout->Add<ZButton>("Expand", expandFace)
                                                : new ZButton(this, "Expand", expandFace);
    if (isSideways || options.hasVerticalTitle)
        m_expandButton->SetVerticalText(title);
    for (ZButton* button : {m_collapseButton, m_expandButton.Get()}) {
        button->SetHelpText(
            "<name><img icon=collapse> Collapse</name> button minimizes or enlarges the panel to release "
            "space for other editors.");
        button->OnClick.AddHandler(this, &ZCollapsibleContainer::Toggle);
    }
    ApplyState();
}

void ZCollapsibleContainer::ApplyState()
{
    const bool isFolded = collapsed.Get();
    // Hosted means that the Expand button lies in another control's layout, outside this panel.
    const bool isHosted = !Contains(m_expandButton);
    const ZLayoutPause pause(*this);
    // Folded with its own button, the panel has that button as its client in place of the content.
    ZControl* const client = isFolded && !isHosted ? m_expandButton.Get() : m_content;
    if (GetClientControl() != client)
        SetClientControl(client);
    m_collapseButton->SetVisible(!isFolded);
    m_content->SetVisible(!isFolded);
    // A hosted button isn't hidden along with the panel's parents, so their visibility is checked
    // here.
    if (m_expandButton)
        m_expandButton->SetVisible(isFolded && (!isHosted || !GetParent() || GetParent()->IsShownUpToRoot(false)));
    if (isHosted)
        SetVisible(!isFolded);

    // m_openRatio also tells whether the ratio is already put away. Folding a panel with ratio 100
    // stores 100 and sets 0; a second call while folded changes nothing, where it would otherwise
    // store the 0. Unfolding restores 100 and empties it.
    if (isFolded && !m_openRatio)
        m_openRatio = std::exchange(layoutRatio[m_folding], 0);
    else if (!isFolded && m_openRatio)
        layoutRatio[m_folding] = *std::exchange(m_openRatio, {});
}

void ZCollapsibleContainer::Toggle()
{
    ZControl& window = GetWindow();
    const auto excess = [](ZSize larger, ZSize smaller) {
        return ZSize{std::max(larger.width - smaller.width, 0), std::max(larger.height - smaller.height, 0)};
    };
    // Sizes and focus are read before ApplyState, which changes the layout and hides the button
    // that may have the focus.
    const ZSize size = window.GetSize();
    const ZSize minimalSize = window.GetMinimalSize();
    const bool hadFocus = Contains(GetFocusedControl()) || (m_expandButton && m_expandButton->HasFocus());
    collapsed.Set(!collapsed.Get());
    ApplyState();
    window.RecalculateWindowLayout();
    // Folding takes back what the last unfolding added: if the window went from 500 to 700 wide
    // then, and is 750 now, it gets 550. Before any unfolding, the drop in the minimal size is
    // used instead.
    if (collapsed.Get())
        window.SetSize(excess(size, m_growth.value_or(excess(minimalSize, window.GetMinimalSize()))));
    else
        m_growth = excess(window.GetSize(), size);
    // The focus moves to the button now shown only if it was in the panel or on the Expand button.
    if (ZButton* shown = collapsed.Get() ? m_expandButton.Get() : m_collapseButton; shown && hadFocus)
        shown->SetFocus();
    OnChange.Post({this});
}

void ZCollapsibleContainer::Refresh()
{
    ApplyState();
}

void ZCollapsibleContainer::UpdateBorders()
{
    ApplyState();
}

void ZCollapsibleContainer::Reset()
{
    ZControl::Reset();
    collapsed.Set(false);
    ApplyState();
}

bool ZCollapsibleContainer::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    item.SetAttribute("CollapsedState", int8_t(collapsed.Get()));
    return true;
}

void ZCollapsibleContainer::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    // Without the attribute the panel loads folded, whereas Reset opens it.
    collapsed.Set(item.GetAttributeBool("CollapsedState", true));
    ApplyState();
}
