#include "gui/core/control.h"
#include "foundation/text/exception.h"
#include "gui/core/caption_button.h"
#include "gui/core/input_router.h"
#include "gui/core/layout.h"
#include "gui/core/services.h"
#include "gui/core/styles.h"
#include "gui/core/window_state.h"
#include "gui/core/windows.h"
#include <algorithm>

ZControl::ZControl(ZControl* parent, ZString name, ZControlType type)
    : name(std::move(name))
    , m_parent(parent)
{
    controlType = type;
    if (!parent) {
        m_windowState = std::make_unique<ZWindowState>();
        ZWindows::Get().m_roots.push_back(this);
        return;
    }
    m_window = parent->m_window;
    colorize = parent->colorize;
    parent->m_children.push_back(this);
    parent->InvalidateMinimalSize();
}

ZControl::~ZControl()
{
    *m_isAlive = false;
    ZInputRouter::Forget(*this);
    ZWindows::Get().ForgetControl(*this);

    // No layout may run over a tree that is half gone; the next tick makes up for it.
    ++StateOf(*this).layoutPauses;
    OnDestroy.ExecuteImmediately({this});
    DisconnectAll();
    const auto orphans = DestroyNativeWindow();

    ClearLayouts();
    if (m_isStyleAttached)
        Guard("ZStyles::ReleaseControl", [&] { GetStyle().ReleaseControl(*this); });
    while (!m_children.empty())
        delete m_children.front();
    m_attachments.clear();
    m_captionButtons.clear();
    --StateOf(*this).layoutPauses;
    LeaveParent();
    CancelWindows(orphans);
}

void ZControl::ReadDescription(const ZXmlItem& item)
{
    const auto& read = ZGuiServices::Get().readDescription;
    if (!read)
        throw ZException("Service \"read description\" is not implemented.", ZErrorCode::NotImplemented);
    read(*this, item);
}

// --- Tree ---

bool ZControl::Contains(const ZControl* other) const
{
    while (other && other != this)
        other = other->m_parent;
    return other;
}

ZControl* ZControl::FindControl(const ZString& wanted) const
{
    for (ZControl* child : m_children)
        if (ZControl* found = child->name == wanted ? child : child->FindControl(wanted))
            return found;
    return nullptr;
}

int32_t ZControl::CountDescendants() const
{
    int32_t count = 0;
    for (const ZControl* child : m_children)
        count += 1 + child->CountDescendants();
    return count;
}

ZString ZControl::GetPathName(int32_t maxNameLength) const
{
    const ZString path = m_parent ? m_parent->GetPathName(maxNameLength) : ZString();
    const ZString own = name.Left(maxNameLength);
    return path.IsEmpty() || own.IsEmpty() ? path + own : path + u'_' + own;
}

// Nothing outside the control points to it afterwards. Its own links are the caller's matter.
void ZControl::LeaveParent()
{
    ZInputRouter::Forget(*this);
    if (!m_parent) {
        std::erase(ZWindows::Get().m_roots, this);
        return;
    }
    InvalidatePlace();
    LeavePlacement();
    m_parent->m_children.erase(std::ranges::find(m_parent->m_children, this));
    m_parent->InvalidateMinimalSize();
}

void ZControl::SetWindowOfTree(ZControl* window)
{
    m_window = window;
    m_isHovered = false;
    m_pressedButtons = 0;
    m_visibleRect = {};
    for (ZControl* child : m_children)
        child->SetWindowOfTree(window);
}

void ZControl::SetParent(ZControl* parent)
{
    if (parent == m_parent)
        return;
    if (Contains(parent))
        throw ZException("A control can't lie inside itself.");
    DetachStyle();
    const auto orphans = DestroyNativeWindow();
    const std::vector<ZControlPtr<>> hooks = StateOf(*this).inputHooks;
    LeaveParent();

    m_parent = parent;
    if (parent) {
        m_windowState = nullptr;
        parent->m_children.push_back(this);
    } else {
        m_windowState = std::make_unique<ZWindowState>();
        ZWindows::Get().m_roots.push_back(this);
    }
    SetWindowOfTree(parent ? parent->m_window : this);
    m_position = m_scrollOffset = {};
    for (ZControl* hook : hooks)
        if (Contains(hook))
            hook->AddInputHook();
    MarkTreeUnmeasured();
    InvalidateMinimalSize();
    CancelWindows(orphans);
}

bool ZControl::DeleteChildren(int32_t start)
{
    const ZControlPtr self(this);
    SetClientControl(nullptr);
    ClearLayouts();
    if (start <= 0 && std::exchange(m_isStyleAttached, false))
        GetStyle().ReleaseControl(*this);

    bool hadFocus = false;
    for (size_t i = size_t(std::max(start, 0)); self && i < m_children.size();) {
        ZControl* child = m_children[i];
        if (start > 0 && (child->keepOnClear || child->styleOverlay)) {
            ++i;
            continue;
        }
        hadFocus |= child->Contains(GetFocusedControl());
        delete child;
    }
    return hadFocus;
}

void ZControl::SetAttachment(const void* key, std::shared_ptr<void> object)
{
    // The old object dies last: its destructor may look at the attachments.
    std::shared_ptr<void> old;
    if (const auto found = std::ranges::find(m_attachments, key, [](auto& entry) { return entry.first; });
        found != m_attachments.end()) {
        old = std::move(found->second);
        m_attachments.erase(found);
    }
    if (object)
        m_attachments.emplace_back(key, std::move(object));
}

void* ZControl::GetAttachment(const void* key) const
{
    for (const auto& [entryKey, object] : m_attachments)
        if (entryKey == key)
            return object.get();
    return nullptr;
}

// --- Visible and enabled ---

bool ZControl::IsShownUpToRoot(bool includeWindow) const
{
    for (const ZControl* control = this; control; control = control->m_parent)
        if (!control->m_isVisible && (includeWindow || control->m_parent))
            return false;
    return true;
}

bool ZControl::IsShown() const
{
    return !GetRect().IsEmpty() && IsShownUpToRoot();
}

bool ZControl::SetVisible(bool visible)
{
    if (visible == m_isVisible)
        return false;
    const ZControlPtr self(this);
    const ZLayoutPause pause(*this);
    const bool wasShown = IsShownUpToRoot();
    InvalidatePlace();
    m_isVisible = visible;
    InvalidatePlace();
    if (m_parent)
        m_parent->InvalidateMinimalSize();

    if (enableFollower)
        enableFollower->SetVisible(visible);
    if (self && !visible)
        ZInputRouter::Withdraw(*this);
    if (self && !visible && wasShown)
        NotifyHidden();
    return true;
}

void ZControl::NotifyHidden()
{
    const ZControlPtr self(this);
    DispatchMouseEvent({ZInput::Hidden});
    if (self)
        ForEachChild(*this, [](ZControl& child) {
            if (child.m_isVisible)
                child.NotifyHidden();
        });
}

bool ZControl::IsEnabledUpToRoot() const
{
    for (const ZControl* control = this; control; control = control->m_parent)
        if (!control->m_isEnabled
            || (control->m_parent && !control->m_parent->m_areChildrenEnabled && !control->styleOverlay))
            return false;
    return true;
}

void ZControl::SetEnabled(bool enabled)
{
    if (std::exchange(m_isEnabled, enabled) == enabled)
        return;
    const ZControlPtr self(this);
    Invalidate();
    if (enableFollower)
        enableFollower->SetEnabled(enabled);
    if (self && !enabled)
        ZInputRouter::Withdraw(*this);
    if (self)
        NotifyEnabledChanged();
}

void ZControl::SetChildrenEnabled(bool enabled)
{
    if (std::exchange(m_areChildrenEnabled, enabled) == enabled)
        return;
    Invalidate();
    ForEachChild(*this, [&](ZControl& child) {
        if (child.styleOverlay)
            return;
        const ZControlPtr alive(&child);
        if (!enabled)
            ZInputRouter::Withdraw(child);
        if (alive)
            child.NotifyEnabledChanged();
    });
}

void ZControl::NotifyEnabledChanged()
{
    const ZControlPtr self(this);
    OnEnabledChanged();
    if (self)
        ForEachChild(*this, [](ZControl& child) { child.NotifyEnabledChanged(); });
}

void ZControl::Reset()
{
    const ZLayoutPause pause(*this);
    SetSizeMode(ZSizeMode::Normal);
    SetEnabled(true);
    SetChildrenEnabled(true);
    windowFlags.closeOnDeactivate = windowFlags.autoSaveState = false;
    ForEachChild(*this, [](ZControl& child) { child.Reset(); });
}

void ZControlGroup::SetEnabled(bool enabled) const
{
    // A copy, since a handler may delete the group's owner.
    for (const ZControlPtr<>& control : ZControlGroup(*this))
        if (control)
            control->SetEnabled(enabled);
}
