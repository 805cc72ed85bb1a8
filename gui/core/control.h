#pragma once
#include "gui/core/control_ptr.h"
#include "gui/core/control_settings.h"
#include "gui/core/preset_object.h"
#include <optional>

class ZBitmap;
class ZCaption;
class ZCaptionButton;
class ZControlStyle;
class ZDocumentationWriter;
class ZDrawer;
class ZFont;
class ZLayout;
class ZStyles;
struct ZStyleState;
struct ZWindowState;

// The base of every control and every window. A control is made with new and belongs to its parent; one without a
// parent is the root of a window and belongs to whoever made it.
//
//     ZControl dialog(nullptr, "Rename");
//     dialog.MakeTopLevelWindow(this, "Rename the preset");
//     auto& edit = dialog.AddLayout<ZSideLayout>(ZSide::Top).Add<ZEdit>("Name");
//     if (dialog.ShowModal() == ZModal_Ok) ...
//
// Controls belong to the main thread; only Invalidate and InvalidateRect may be called from others. Any handler may
// delete any control at any time: see ZControlPtr. Lengths are pixels of the display unless they are called design
// pixels, which the style scales. A control's own coordinates begin at its top left corner.
//
// The events and most settings are in control_settings.h.
class ZControl : public ZEventTarget,
                 public ZPresetObject,
                 public ZControlEvents,
                 public ZLayoutSettings,
                 public ZPaintSettings,
                 public ZInputSettings,
                 public ZHelpSettings {
public:
    explicit ZControl(ZControl* parent, ZString name = "IDNotDefined", ZControlType type = ZControlType::Control);
    // Deletes the children. A window vanishes without saving its state (see Close), and those that it owns are
    // cancelled.
    ~ZControl() override;
    ZControl(const ZControl&) = delete;
    ZControl& operator=(const ZControl&) = delete;

    // Names the control's saved state.
    ZString name;
    // Whatever the control's owner wants to remember.
    int64_t userValue = 0;

protected:
    // --- To write a control, override what it needs of these ---

    // The least that the control's own content needs of the client area. Of plastic content: its minimal width, and its
    // height without wrapping.
    virtual ZSize GetContentMinimalSize() { return {}; }
    // In the control's coordinates; the clip is what needs paint. Not called while the control is collapsed.
    virtual void PaintContent(ZDrawer&) { }

    // True takes an event. Before a press arrives, the control has got the focus and the capture. A press doesn't go on
    // to the parent (but for a left one in a popup); other mouse events that aren't taken do.
    virtual bool OnMouseDown(const ZMouseInput&) { return false; }
    // Only after a press on this control. The base opens the help menu for the right button.
    virtual bool OnMouseUp(const ZMouseInput& input);
    virtual bool OnMouseDoubleClick(const ZMouseInput&) { return false; }
    virtual bool OnMouseMove(const ZMouseInput&) { return false; }
    virtual bool OnMouseWheel(const ZMouseInput&) { return false; }
    virtual void OnMouseEnter() { }
    // Also when the capture is lost.
    virtual void OnMouseLeave() { }
    // The base moves the focus for Tab and the arrows, and closes the window for Escape.
    virtual bool OnKeyDown(const ZInputEvent& event);
    virtual bool OnKeyUp(const ZInputEvent& event);
    virtual bool OnCharacter(const ZInputEvent&) { return false; }
    // Also when the window loses and regains its activation.
    virtual void OnFocusChanged(bool /*hasFocus*/) { }
    virtual void OnHidden() { }
    virtual void OnEnabledChanged() { }

public:
    // --- The same, but open to callers ---

    // What the style must know to paint the control.
    virtual ZStyleState GetStyleState() const;
    // ZDrawFlags.
    virtual uint8_t GetDrawFlags() const;
    virtual ZCursor GetCursorAt(ZPoint point);
    // A picture in place of that pointer, or null.
    virtual ZStyleCursor GetCursorPictureAt(ZPoint point);
    // With the focus, Return does something here, and so doesn't get to the window's default button.
    virtual bool TakesReturn() const { return false; }
    // What a click does, in the words on the control, where these may change to name another command.
    virtual ZString GetCommandText() const { return {}; }
    // Shows the data behind the control anew; the base only invalidates.
    virtual void Refresh() { Invalidate(); }
    // Goes back to the default value, where there is one.
    virtual void ResetValue() { }
    // Brings the control and all below it into the state for a picture: expanded, enabled, not saving.
    virtual void Reset();

    // Reads the common attributes and builds the child elements. Overrides call it first.
    virtual void ReadDescription(const ZXmlItem& item);
    // The saved state. Overrides call the base first. True when something was written.
    virtual bool SaveWindowState(ZXmlItem& item);
    virtual void LoadWindowState(const ZXmlItem& item);
    // In place of LoadWindowState when the saved state lacks this control.
    virtual void LoadDefaultState();
    // Sets "info" to the help text. Overrides call it, and add "controlname", "control" and "controlitem".
    virtual void WriteHelpInfo(ZXmlItem& item) const;
    // Whether WriteHelpInfo has help lines of the class.
    virtual bool HasOwnHelp() const { return false; }
    // For the documentation: opens and documents what the control doesn't show by itself.
    virtual void DocumentExtras(ZDocumentationWriter&) { }

    // --- Tree (control.cpp) ---

    ZControl* GetParent() const { return m_parent; }
    // The root of the tree.
    ZControl& GetWindow() const { return *m_window; }
    bool IsRoot() const { return !m_parent; }
    // In the order of painting, of hit testing and of the Tab key.
    const std::vector<ZControl*>& GetChildren() const { return m_children; }
    // Whether the other is this control or lies below it.
    bool Contains(const ZControl* other) const;
    // The first control of that name below this one, or null.
    ZControl* FindControl(const ZString& name) const;

    // Deletes all layouts and the children from that index on; with a start above 0 those with keepOnClear stay. True
    // when the focus was among them.
    bool DeleteChildren(int32_t start = 0);
    bool keepOnClear = false;

    // Data that others keep with a control, one object of each type. It is destroyed with the control.
    template <class T, class... Arguments> T& Attach(Arguments&&... arguments)
    {
        auto object = std::make_shared<T>(std::forward<Arguments>(arguments)...);
        SetAttachment(&AttachmentKey<T>, object);
        return *object;
    }
    template <class T> T* FindAttachment() const { return static_cast<T*>(GetAttachment(&AttachmentKey<T>)); }
    template <class T> void RemoveAttachment() { SetAttachment(&AttachmentKey<T>, nullptr); }

    // --- Visible and enabled (control.cpp) ---

    bool IsVisible() const { return m_isVisible; }
    // Lays the window out, and moves the focus out of a control that is hidden. True when something changed.
    bool SetVisible(bool visible);
    // The control and all its ancestors are visible.
    bool IsShownUpToRoot(bool includeWindow = true) const;
    // That, and the control has a size.
    bool IsShown() const;

    bool IsEnabled() const { return m_isEnabled; }
    // Moves the focus out of a control that is disabled.
    void SetEnabled(bool enabled);
    // Disables everything inside the control but its caption bar.
    void SetChildrenEnabled(bool enabled);
    bool AreChildrenEnabled() const { return m_areChildrenEnabled; }
    // No ancestor disables the control either.
    bool IsEnabledUpToRoot() const;
    // Is enabled, disabled, shown and hidden with this control: its label.
    ZControlPtr<> enableFollower;

    // --- Caption bar and help (control_caption.cpp) ---

    // The text of the caption bar, and a window's title. Not a button's or a label's face.
    void SetCaption(const ZString& text, ZCaptionType type);
    const ZString& GetCaptionText() const { return m_captionText; }
    void SetCaptionType(ZCaptionType type);
    ZCaptionType GetCaptionType() const { return m_captionType; }
    // What the bar shows in place of the text, until the next SetCaption.
    void SetCaptionProvider(const ZCaption& caption);

    ZCaptionButton& AddCaptionButton(std::unique_ptr<ZCaptionButton> button);
    const std::vector<std::unique_ptr<ZCaptionButton>>& GetCaptionButtons() const { return m_captionButtons; }
    ZTitleButtons titleButtons;
    // The user can collapse the control to its caption bar.
    bool collapsable = false;

    // Markup. A text that isn't empty also clears useParentHelp and allows the help button.
    void SetHelpText(const ZString& text);
    const ZString& GetHelpText() const { return m_helpText; }
    void ShowHelp(bool isExplicit = false);

    // --- Layout (control_layout.cpp) ---

    // The arguments are those after the constructor's owner.
    template <class Layout, class... Arguments> Layout& AddLayout(Arguments&&... arguments)
    {
        auto* layout = new Layout(*this, std::forward<Arguments>(arguments)...);
        AdoptLayout(layout);
        return *layout;
    }
    const std::vector<std::unique_ptr<ZLayout>>& GetLayouts() const { return m_layouts; }
    // Null without one.
    ZLayout* GetLastLayout() const;
    // The layout then takes its part before all others.
    void MoveLayoutToFront(ZLayout& layout);
    // The parent's layout that places this control, if any.
    ZLayout* GetOwnerLayout() const { return m_ownerLayout; }
    // The child that fills what the layouts leave. It leaves its layout.
    void SetClientControl(ZControl* child);
    ZControl* GetClientControl() const { return m_clientControl; }
    // Otherwise the control is a free child, at its own position.
    bool IsPlacedByParent() const { return m_ownerLayout || (m_parent && m_parent->m_clientControl == this); }

    // A window's on the screen; a free child's in its parent's client area; else in the parent's coordinates.
    ZPoint GetPosition() const { return m_position; }
    // Moves a window at once, a free child at the next layout.
    void SetPosition(ZPoint position);
    // As the control is shown: collapsed it has the height of its caption bar.
    ZSize GetSize() const;
    int32_t GetWidth() const { return GetSize().width; }
    int32_t GetHeight() const { return GetSize().height; }
    // At least the minimal size; lays the control out.
    void SetSize(ZSize size);
    // Exactly this size. A window is laid out, another control at the next layout: for parents that place children.
    void SetPlacementSize(ZSize size);
    // Moves the control with all its children, without any measuring or layout.
    void SetScrollOffset(ZPoint offset);

    // The results of the last layout. The rectangles are in the control's coordinates.
    ZPoint GetWindowPosition() const { return m_windowPosition; }
    ZRect GetRect() const { return ZRect::OfSize(GetWidth(), GetHeight()); }
    // Inside the frame, less what the layouts took.
    const ZRect& GetClientRect() const { return m_clientRect; }
    // Inside the frame, as it was before the layouts.
    const ZRect& GetWholeClientRect() const { return m_wholeClientRect; }
    // Where clicks count.
    const ZRect& GetContentRect() const { return m_contentRect; }
    // What the ancestors don't cut off.
    const ZRect& GetVisibleRect() const { return m_visibleRect; }

    // As last measured.
    ZSize GetMinimalSize() const { return m_minimalSize; }
    // In place of measuring; none measures again.
    void FixMinimalSize(std::optional<ZSize> size);
    // At least the minimal height, and more when plastic controls in the layouts below must wrap.
    int32_t GetHeightForWidth(int32_t width);
    virtual ZResizability GetResizability() const;

    // For whoever places controls: the room that this one needs with its border, and its place in such a cell.
    ZSize GetCellSize() const;
    int32_t GetCellHeightForWidth(int32_t cellWidth);
    void PlaceInCell(const ZRect& cell);

    // After a change of content or settings: measures this control and all below it, and in an open window lays out and
    // repaints whatever that moves. Adding, removing and hiding controls need no call. See ZLayoutPause for many
    // changes.
    void RequestLayout();
    // The cheap way, for any number of calls: this control alone is measured again, at the next tick or layout.
    void InvalidateMinimalSize();

    void SetSizeMode(ZSizeMode mode);
    void ToggleSizeMode();
    bool IsCollapsed() const { return m_sizeMode == ZSizeMode::Alternative; }

    // --- Painting (control_paint.cpp) ---

    // Any thread: the control is painted again at the next tick.
    virtual void Invalidate();
    void InvalidateRect(const ZRect& rect);
    // Paints what is invalid in the control's window before it returns.
    void RepaintWindow();
    // The whole window as it is now, opaque. Empty when the window isn't open.
    ZBitmap GetScreenShot();

    // The window's own style, else the program's.
    ZStyles& GetStyle() const;
    // For measuring outside a paint.
    ZControlStyle GetDrawerStyle() const;
    // From design pixels.
    int32_t ScaleLength(int32_t length) const;
    ZFont& GetFont() const;
    ZColor GetStyleColor(ZStdColor color) const;
    // colorize, as far as the user's settings allow it.
    ZColor GetColorization() const;

    // --- Input (control_input.cpp) ---

    // An event's way, for the mouse and the keys alike:
    // 1. The window's DispatchMouseEvent hands it down from parent to child: to the control under the pointer or with
    //    the mouse capture, keys to the control with the focus.
    // 2. On the way down each control may take it, in OnInput (mouse only) and then in ProcessMouseEvent, which offers
    //    keys to Shortcuts.
    // 3. The last control gets it in ProcessKeyboardEvent, which calls OnMouseDown, OnKeyDown and the like.
    // 4. What isn't taken goes back up: mouse events to ProcessKeyboardEvent of the parents, keys to their Shortcuts.
    // 5. What is left reaches ProcessUnhandledMouseEvent of the input hooks, like a default button, and of the window.

    bool HasFocus() const;
    // The one that has the focus in the control's window, or null.
    ZControl* GetFocusedControl() const;
    // Nothing when the control can't take it. A window is activated first.
    void SetFocus();
    // Has whatever scrolls around the control scroll to it.
    void Reveal();

    // The pointer is over the control or one of its children.
    bool IsHovered() const { return m_isHovered; }
    // The button went down on the control and is still held.
    bool IsPressed(ZMouseButton button = ZMouseButton::Left) const;
    // 0 and {0, 0} while the window has no native window.
    ZModifiers GetModifierKeys() const;
    // In the control's coordinates.
    ZPoint GetCursorPosition() const;
    ZPoint ToScreen(ZPoint point) const;
    // Puts the pointer on a point of the control and gives that point; the fallback when the pointer stays.
    ZPoint MoveCursorTo(ZPoint point, ZPoint fallback, bool dontMove = false);

    // Points are in the window's coordinates. Enabled skips disabled controls and those that aren't interactive; Any
    // finds even those that are mouseTransparent.
    enum class Hit { Enabled, Visible, Any };
    ZControl* FindChildAt(ZPoint position, Hit hit = Hit::Enabled) const;

    // From now on ProcessUnhandledMouseEvent of this control gets what nothing in its window took.
    void AddInputHook();

    // Drags a text from this control until the left button goes up. Points are in the coordinates of the control that
    // is asked, which by default asks its parent.
    void StartDragDrop(const ZString& format);
    virtual bool CanAcceptDrop(ZControl& source, const ZString& format, ZPoint point);
    virtual bool AcceptDrop(ZControl& source, const ZString& format, ZPoint point);
    // To the source. The target is null when the drag was cancelled.
    virtual void OnDragFinished(ZControl* /*target*/, const ZString& /*format*/, ZPoint, bool /*accepted*/) { }
    virtual bool AcceptFiles(const ZStringArray& files, ZPoint point);

    // --- Windows (control_window.cpp). These act on the control's window, unless they make one. ---

    ZWindowFlags windowFlags;

    // Gives the control a native window, hidden, with a large caption bar unless it has one. A control with a parent
    // leaves it. Without a display there is no native window, and nothing will be shown.
    void MakeTopLevelWindow(ZControl* owner, const ZString& title, const ZWindowOptions& options = {});
    // The same for a menu or a drop-down list: no caption bar, no state file, closed by a click elsewhere.
    void MakePopupWindow(ZControl* owner);
    bool HasNativeWindow() const;
    // A window stays above its owner, is closed with it, and while it is shown the owner takes no input.
    void SetOwnerWindow(ZControl* owner);
    ZControl* GetOwnerWindow() const;
    // Puts the window into another program's, which has this name in the window system; 0 puts it back on the screen.
    void SetNativeParent(uintptr_t host);
    bool IsInputAllowed() const;

    // Runs until the window is ended or deleted, and gives its result: ZModal_Cancel at once without a native window.
    virtual int32_t ShowModal();
    virtual void ShowWindow();
    // Lays out, shows and activates the window. On its own it leaves the owner usable.
    void Open();
    // Brings the window to the front, or the dialog that lies above it.
    void Activate();
    bool IsNativeWindowVisible() const;
    bool IsNativeWindowActive() const;

    // Ends a modal run, where the first result wins; closes any other window.
    virtual void EndModal(int32_t result);
    // Ends the windows that this one owns, and then itself, with ZModal_Cancel.
    void CancelOwnedModalLoops();
    int32_t GetModalResult() const;
    // Inside ShowModal, and not yet ended.
    bool IsModal() const;
    // Closes the windows that this one owns, then itself; activates the owner and posts OnClosed.
    void CloseWindow();
    // Saves the state and hides the window. Every way of closing ends here.
    virtual void Close();
    // Asked before the user closes the window.
    virtual bool QueryClose();

    // These measure the window first and keep it on the screen.
    void PlaceAtScreenPoint(ZPoint topLeft);
    void CenterOnScreenPoint(ZPoint center);
    void CenterOnOwnerScreen();
    // With an owner, the window becomes its.
    void MoveWindowToCursor(ZControl* owner = nullptr);
    // Centred on the anchor, at its bottom or its top edge. Only places the window.
    void ShowAsPopupFor(const ZControl& anchor, bool below = true);
    // The screen's usable size in design pixels.
    ZSize GetWorkAreaSizeScaled() const;
    // After the style's scale has changed: the window grows or shrinks with it.
    void ScaleWindow(double oldScale, double newScale);

    bool IsResizable(bool inBothDirections = false) const;
    bool IsWindowMaximized() const;
    void Maximize();
    void Restore();
    void SetWindowIcon(const ZBitmap& icon);

    // For the middle of a long operation. The first lets everything run; the second paints all windows but gives input
    // only to this one and those it owns, and runs only the posted events, no timers.
    void PumpMessages();
    void FlushMessagesOfThisWindow();

    // --- Saved state and presets (control_state.cpp) ---

    // The parent saves this control's state, as a sub-item of its name.
    bool enableSaveState = true;
    bool saveSubcontrolState = true;
    // The state holds what the user has made: the window doesn't close without saving it, unless the user agrees.
    bool stateIsWork = false;

    // The state of the control and its children as the sub-item "state".
    bool SavePreset(ZXmlItem& preset, const ZPresetRequest& request) override;
    bool ApplyPreset(const ZXmlItem& preset) override;
    bool HoldsSettings(const ZXmlItem& tree) const override;

    // --- The framework's own steps. They are open to everybody, but a program seldom calls one. ---

    int32_t CountDescendants() const;
    // "Dialog_Panel_Ok": the names from the root down, each cut to the length.
    ZString GetPathName(int32_t maxNameLength = ZString::MaxLength) const;
    // The control leaves its layout. With null it becomes a root, which the caller then owns.
    void SetParent(ZControl* parent);
    void ClearLayouts();

    // What the buttons of the caption bar do. The collapse button calls ToggleSizeMode.
    void OnCloseButton();
    void OnMaximizeButton();
    void OnMinimizeButton();
    void OnHelpButton();
    // For a press on the bar's free part: with Ctrl+Shift a screenshot, with Alt as well the control structure. False
    // without those keys; the bar then leaves the press alone, which moves the window.
    bool OnDocumentationButton();
    void ExportControlStructure();
    // Deep: the class's own help lines count, and the parts of a control that is no helpGroup.
    bool HasHelp(bool deep) const;

    // Like RequestLayout, and a window or free child shrinks to its new minimal size.
    void RequestLayoutAfterSizeChange();
    // Measures this control and all below it, now; places nothing.
    void UpdateMinimalSizes();
    // Places what lies in this control again, within its present size.
    void RecalculateLayout();
    // Measures and places the whole window, also one that was never opened.
    void RecalculateWindowLayout();

    // From now on this control collapses and expands with the other, and with all that are linked to that.
    void LinkSizeMode(ZControl& other);

    // Gives the control's window a style of its own, which windows that it owns take over; null for the program's.
    void SetStyle(std::shared_ptr<ZStyles> style);
    void SetFont(ZStdFont newFont);
    // The type of the nearest ancestor that fills its background.
    ZControlType GetParentBackgroundType() const;

    // Sends an event of any kind from this control down to where it belongs. True when it was taken.
    bool DispatchMouseEvent(const ZInputEvent& event);
    // The same for a control of another window: the position is converted.
    bool ForwardInputTranslated(ZControl& target, ZInputEvent event) const;
    // What reaches the control itself. Override it in place of the handlers when a control treats many kinds alike.
    virtual bool ProcessKeyboardEvent(const ZInputEvent& event);
    bool CanTakeFocus() const;
    void FocusNext();
    void FocusPrevious();
    // All mouse input goes to the control until a button goes up. A press does this by itself.
    void CaptureMouse();
    // Finds the control under the pointer and its cursor again.
    void UpdateHoverAtCursor();
    ZPoint GetCursorScreenPosition() const;
    // The control itself when no child is there.
    ZControl& FindDeepestChildAt(ZPoint position, Hit hit = Hit::Enabled);
    // Among the parent's children after this one.
    ZControl* FindSiblingAt(ZPoint position, Hit hit = Hit::Enabled) const;

    // The first shown window among those that this one owns, or that they own.
    ZControl* FindVisibleOwnedWindow() const;
    bool IsMinimizable() const;
    ZString GetStateFilePath() const;
    // False when that failed; the error then says why.
    bool SaveStateToFile(ZString* error = nullptr);
    bool LoadStateFromFile();

protected:
    // --- Overrides that few controls need ---

    // Before the control and its children are measured.
    virtual void UpdateBorders() { }
    // Plastic content tells its height for a width (Horizontal is given), or its width for a height. The base throws.
    virtual int32_t ComputePlasticSize(ZAxis given, int32_t length);
    // The last word on the control's minimal size.
    virtual void AddExtraExtent(ZSize& /*size*/) { }
    // The last word on the style's rectangles, before the layouts work.
    virtual void AdjustClientRectangle(ZRect& /*content*/, ZRect& /*client*/) { }
    // The control has its size and place. The base finds the rectangles and runs the layouts; an override calls it, and
    // then places its free children. Requests for a layout are ignored meanwhile.
    virtual void OnPlacementChanged();
    // After a layout that gave the control another size.
    virtual void OnSizeChanged(ZSize /*oldSize*/, ZSize /*newSize*/) { }
    virtual void OnSizeModeChanged() { }
    // The size that a window gets while the user drags its border to this one.
    virtual ZSize AdjustTrackedRectangle(ZSize size) { return size; }
    // A key is about to act on a control below this one, or has moved the focus there: the time to scroll.
    virtual void RevealDescendant(ZControl& /*control*/) { }
    // The style is another, or has other settings: forget what was measured with it, and call the base.
    virtual void OnStyleChanged();
    // Has the style paint the background. True when PaintContent is to follow.
    virtual bool Paint(ZDrawer& drawer);

    // Sees each mouse and key event on its way down, with the child that is next. True keeps it from the children and
    // from the control. The base offers keys to the first stage of Shortcuts.
    virtual bool ProcessMouseEvent(ZControl* child, const ZInputEvent& event);
    // What nothing took, for the input hooks and then the window. The base lets the user move and resize a window.
    virtual bool ProcessUnhandledMouseEvent(const ZInputEvent& event);
    // The window has closed. The base posts OnClosed.
    virtual void PostActivationEvent();

private:
    friend class ZControlReparent;
    friend class ZInputRouter;
    friend class ZLayout;
    friend class ZLayoutPause;
    friend class ZNativeWindowRecord;
    friend class ZWindows;
    friend class ZWindowTracker;
    template <class Control> friend class ZControlPtr;
    friend ZWindowState& StateOf(const ZControl& control);
    friend ZCaption GetBarCaption(const ZControl& control);

    std::shared_ptr<const bool> GetLivenessToken() const { return m_isAlive; }

    template <class T> static inline char AttachmentKey;
    void SetAttachment(const void* key, std::shared_ptr<void> object);
    void* GetAttachment(const void* key) const;

    void LeaveParent();
    void SetWindowOfTree(ZControl* window);
    void NotifyHidden();
    void NotifyEnabledChanged();

    void AdoptLayout(ZLayout* layout);
    void LeavePlacement();
    void MarkTreeUnmeasured();
    void Measure();
    ZSize MeasureInside();
    ZSize FindPlasticSize(ZSize size);
    int32_t GetInsideHeightForWidth(size_t firstLayout, int32_t width, int32_t* restHeights = nullptr);
    int32_t GetWantedLength(ZAxis axis) const;
    ZSize GetScaledMaximalSize() const;
    void UpdateLayout();
    void PlaceTree();
    void UpdatePlace();
    void InvalidatePlace() const;
    void UpdatePlacesOfTree();

    // Ends CaptureMouse.
    void ReleaseMouse();

    // Before the control gets another style, which makes caption bars of its own.
    void DetachStyle();
    void PaintTree(ZDrawer& target, const ZRect& area);

    enum class WindowSize { Own, Imposed };
    void LayOutWindow(WindowSize source = WindowSize::Own);
    void FitWindowSize();
    void MeasureWindow();
    void ApplyWindowSize();
    std::vector<ZControlPtr<>> DestroyNativeWindow();
    ZControl& FindFrontWindow() const;
    void SaveWindowPlacement(ZXmlItem& item) const;
    void LoadWindowPlacement(const ZXmlItem& item);
    // False when the user's work can't be saved, and the user doesn't want to close the window without it.
    bool SaveWorkOrAsk();

    std::shared_ptr<bool> m_isAlive = std::make_shared<bool>(true);
    ZControl* m_parent = nullptr;
    ZControl* m_window = this;
    std::vector<ZControl*> m_children;
    // Null unless the control is a root.
    std::unique_ptr<ZWindowState> m_windowState;
    std::vector<std::pair<const void*, std::shared_ptr<void>>> m_attachments;

    bool m_isVisible = true;
    bool m_isEnabled = true;
    bool m_areChildrenEnabled = true;
    bool m_isHovered = false;
    // The bits of ZModifier::Buttons.
    ZModifiers m_pressedButtons = 0;
    bool m_isStyleAttached = false;

    ZString m_captionText;
    ZCaptionType m_captionType = ZCaptionType::None;
    std::unique_ptr<ZCaption> m_captionProvider;
    std::vector<std::unique_ptr<ZCaptionButton>> m_captionButtons;
    ZString m_helpText;

    std::vector<std::unique_ptr<ZLayout>> m_layouts;
    ZLayout* m_ownerLayout = nullptr;
    ZControl* m_clientControl = nullptr;
    ZSizeMode m_sizeMode = ZSizeMode::Normal;
    std::shared_ptr<std::vector<ZControlPtr<>>> m_sizeModeGroup;
    // The directions in which the window had to grow when this control was expanded.
    ZAxes<bool> m_hasGrownWindow;

    // What measuring found. The ancestors of a control that isn't measured aren't either.
    struct Measures {
        bool isValid = false;
        // A plastic control lies in the layouts below, or this is one.
        bool wraps = false;
        ZSize border;
        // The least size when collapsed.
        ZSize collapsed;
        // What the layouts must leave for content and free children.
        ZSize content;
        // The last answer of GetHeightForWidth.
        ZSize wrapped{-1, 0};
    } m_measures;
    ZSize m_minimalSize;
    std::optional<ZSize> m_fixedMinimalSize;

    ZPoint m_position;
    // The height is that of the expanded control.
    ZSize m_size;
    ZPoint m_scrollOffset;
    ZPoint m_windowPosition;
    ZSize m_placedSize;
    ZRect m_contentRect, m_clientRect, m_wholeClientRect, m_visibleRect;
};

// While one exists, the control's window isn't laid out; what was requested meanwhile is done once at its end. For
// filling or filtering a long list.
class ZLayoutPause {
public:
    explicit ZLayoutPause(const ZControl& control);
    ~ZLayoutPause();
    ZLayoutPause(const ZLayoutPause&) = delete;
    ZLayoutPause& operator=(const ZLayoutPause&) = delete;

private:
    ZControlPtr<> m_window;
};

// Controls that are enabled and disabled together.
struct ZControlGroup : std::vector<ZControlPtr<>> {
    using vector::vector;
    void SetEnabled(bool enabled) const;
};
