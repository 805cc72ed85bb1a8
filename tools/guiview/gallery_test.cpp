/*
 * Puts the gallery window through checks on a scripted desktop, without a real screen. A test
 * edits the description where it needs to, calls Show and then looks at the tree of controls or
 * turns the event loop by hand with Tick. The layout check walks that tree and compares siblings,
 * and the test of damaged state writes files that the next Show reads. The random test hooks
 * handlers into the described controls and lets a tick handler drive 600 steps, while those
 * handlers delete, hide or disable controls under it.
 */
#include "tools/guiview/testing/gallery.h"
#include "data/file/file.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/controls/list_box.h"
#include "gui/controls/scroll_bar.h"
#include "gui/draw/image.h"
#include "platform/window/testing/scripted_desktop.h"
#include <fstream>
#include <gtest/gtest.h>

namespace window = platform::window;

namespace {

class GalleryTest : public testing::Test, public ZEventTarget {
protected:
    // The desktop has this size, and the test of damaged state files also uses it as the bounds a
    // window must lie in.
    static constexpr window::Size Screen{3600, 5000};

    // Events are handled before the timer runs, so timer handlers see the result of input that
    // came before this turn.
    static void Tick()
    {
        window::pump();
        ZWindows::Get().OnTimer();
    }

    // Declared ahead of the gallery, so the desktop exists before any window is made and outlives
    // the gallery.
    window::testing::ScriptedDesktop m_desktop{Screen};
    Gallery m_gallery;
};

// Visits a parent before its children. The visitor runs inside the loop over the parent's
// children, so it may change attributes but should not remove elements; the random test notes the
// element it wants and removes it after the walk.
void ForEachElement(ZXmlItem& item, const std::function<void(ZXmlItem&)>& visit)
{
    visit(item);
    for (ZXmlItem& child : item)
        ForEachElement(child, visit);
}

// Moves the control's own rectangle to its place in the window, so that siblings can be compared
// in the same coordinates.
ZRect PlaceOf(const ZControl& control)
{
    return control.GetRect() + control.GetWindowPosition();
}

void ExpectNothingClippedOrOverlapping(ZControl& root)
{
    // Controls that are hidden, or that their parent doesn't place, are skipped. The parent is
    // followed below without a null check, so a root has to be among the skipped.
    for (const ZControl* control : ListTree(root)) {
        if (!control->IsShownUpToRoot() || !control->IsPlacedByParent())
            continue;
        SCOPED_TRACE(control->GetPathName().ToUtf8());
        // The two rectangles differ as soon as an ancestor cuts off a part of the control.
        EXPECT_TRUE(control->GetVisibleRect() == control->GetRect());
        EXPECT_GE(control->GetWidth(), control->GetMinimalSize().width);
        EXPECT_GE(control->GetHeight(), control->GetMinimalSize().height);
        // Siblings alone are compared. Invisible ones and the two kinds of overlay are let off,
        // since an overlay is meant to lie on top of others.
        for (const ZControl* other : control->GetParent()->GetChildren())
            EXPECT_TRUE(other == control || !other->IsVisible() || other->overlayControl || other->styleOverlay
                || PlaceOf(*other).Intersected(PlaceOf(*control)).IsEmpty())
                << other->name.ToUtf8();
    }
}

}

TEST_F(GalleryTest, HoldsEveryKeyword)
{
    ZStringArray missing = ZGuiTypeRegistry::Get().GetKeywords();
    // These words are looked for as elements too, in addition to the keywords that the registry
    // gives. What is still in the list after the walk has no example in the gallery, and each such
    // word fails by itself.
    missing.insert(missing.end(),
        {"grid", "top", "left", "right", "bottom", "corner", "vertical", "horizontal", "overlay", "occupyborder"});
    ForEachElement(m_gallery.description, [&](ZXmlItem& item) { std::erase(missing, item.GetName()); });
    for (const ZString& keyword : missing)
        ADD_FAILURE() << "all.xml lacks <" << keyword.ToUtf8() << ">";
}

TEST_F(GalleryTest, NothingIsClippedOrOverlapsAtAnyScale)
{
    // Collapsed content would be hidden, and the check passes over hidden controls, so everything
    // is unfolded before the first Show.
    ForEachElement(m_gallery.description, [](ZXmlItem& item) { item.RemoveAttribute("collapsed"); });
    for (const double scale : {0.4, 1.0, 1.5, 2.0}) {
        SCOPED_TRACE(scale);
        ZWindows::Get().GetStyle().SetUserScale(scale);
        ExpectNothingClippedOrOverlapping(m_gallery.Show());

        // The keyboard becomes the foreground control, which is how the next line gets hold of it.
        // The tick after the click on Expand lets the new layout settle before it is measured.
        m_gallery.Find<ZEdit>("Notes").OpenKeyboard();
        ZControl& keyboard = *ZWindows::Get().GetForegroundControl();
        dynamic_cast<ZButton&>(*keyboard.FindControl("Expand")).Click();
        Tick();
        ExpectNothingClippedOrOverlapping(keyboard);
    }
}

TEST_F(GalleryTest, ScrollBarsStayAndAreEnabledWhenTheyAreNeeded)
{
    m_gallery.Show();
    auto& notes = m_gallery.Find<ZEdit>("Notes");
    auto& list = m_gallery.Find<ZListBox>("List");
    // Going back from 50 rows to 1 checks that a bar that was enabled is disabled again, and not
    // merely that it starts that way.
    for (const int32_t rows : {1, 50, 1}) {
        notes.AssignText(ZString(std::u16string(rows, u'\n')));
        list.items.Clear();
        for (int32_t row = 0; row < rows; ++row)
            list.items.Add("Row");
        list.Refresh();
        Tick();
        for (ZControl* owner : std::initializer_list<ZControl*>{&notes, &list}) {
            const ZControl& bar = *owner->FindControl("VScrollBar");
            // The bar has to be shown for 1 row as well as for 50; only its enabled state follows
            // the content.
            EXPECT_TRUE(bar.IsShown());
            EXPECT_EQ(bar.IsEnabled(), rows > 1);
        }
    }
}

TEST_F(GalleryTest, ADamagedStateFileLeavesAUsableWindow)
{
    // The test writes the state file itself, so the window must not save its own state over it.
    m_gallery.description.RemoveAttribute("autosavestate");
    const ZString path = m_gallery.Show().GetStateFilePath();
    const ZSize size = m_gallery.window->GetSize();
    ZXmlItem state("ControlState");
    // Takes the real state as the pattern, so the loop below damages the attributes that the
    // window does save instead of a list kept by hand.
    m_gallery.window->SaveWindowState(state);

    for (const char* value : {"-2147483648", "2147483647,2147483647", "-1,-1", "nan", "1e308", "", "200"}) {
        SCOPED_TRACE(value);
        ForEachElement(state, [&](ZXmlItem& item) {
            // Walks over a copy, because SetAttribute changes the collection that the attributes
            // come from.
            for (const ZXmlAttribute& attribute : std::vector(item.GetAttributes().begin(), item.GetAttributes().end()))
                item.SetAttribute(attribute.key, ZString(value));
        });
        state.SaveToFile(path);
        ZControl& root = m_gallery.Show();
        // The edit takes any text, so finding the value here proves that the damaged file was read
        // and not thrown away as a whole.
        EXPECT_EQ(m_gallery.Find<ZEdit>("Name").GetText(), value);
        // The intersection equals the window's place only if no part of it lies outside the
        // screen.
        const ZRect place = root.GetRect() + root.GetPosition();
        EXPECT_TRUE(place.Intersected(ZRect::OfSize(Screen.width, Screen.height)) == place);
        EXPECT_GE(root.GetWidth(), root.GetMinimalSize().width);
        EXPECT_FALSE(root.GetScreenShot().IsEmpty());
    }
    // Here the file can't be read as a tree at all: the last one breaks off inside an attribute.
    // The window must then have the size and text it had without a file.
    for (const char* content : {"", "\xFF\xFE\x01garbage", "<ControlState WindowSize=\"2000,"}) {
        // The temporary stream is closed at the end of this statement, so the content is on disk
        // before Show reads it.
        std::ofstream(path.ToUtf8()) << content;
        EXPECT_TRUE(m_gallery.Show().GetSize() == size) << content;
        EXPECT_EQ(m_gallery.Find<ZEdit>("Name").GetText(), "Corvel");
    }
    ZFile::Delete(path);
}

namespace {

// A random user, with a program whose handlers delete, hide and disable anything.
class RandomUse : public GalleryTest {
protected:
    // Must run after m_names is filled, since controls without a name from the description get no
    // handlers. Each new window needs its handlers attached again.
    void ShowGallery()
    {
        for (ZControl* control : ListTree(m_gallery.Show())) {
            if (!std::ranges::count(m_names, control->name))
                continue;
            const auto meddle = [this, control] { Meddle(*control); };
            control->OnChange.AddHandler(control, meddle);
            control->OnClick.AddHandler(control, meddle);
            // Input comes often, so only one in 40 goes on to Meddle. There 10 of 40 numbers do
            // something, which leaves about one act in 160 inputs.
            control->OnInput.AddHandler(control, [this, control] {
                if (m_user.Below(40) == 0)
                    Meddle(*control);
            });
        }
    }

    // Only with the controls of the description: the parts of a control are its own matter.
    void Meddle(ZControl& sender)
    {
        std::vector<ZControl*> described = ListTree(sender.GetWindow());
        std::erase_if(described, [this](ZControl* control) { return !std::ranges::count(m_names, control->name); });
        ZControl* own = &sender;
        // Climbs from the sender to the nearest control of the description. Finding one also means
        // that the list isn't empty when Pick draws from it.
        while (own && !std::ranges::count(described, own))
            own = own->GetParent();
        if (!own)
            return;
        ZControl& other = *m_user.Pick(described);
        // Numbers from 10 up do nothing, so the window lives long enough to be used. Each case
        // returns at once, because the sender itself may be gone after a delete.
        switch (m_user.Below(40)) {
        case 0:
        case 1:
        case 2: return delete own;
        case 3: return delete &other;
        case 4: return delete &sender.GetWindow();
        case 5: return ZWindows::Get().SetPopup(nullptr);
        // A root stops at the left side of the || and is never hidden here; the cast makes the
        // result fit a function that returns nothing.
        case 6: return void(other.IsRoot() || other.SetVisible(!other.IsVisible()));
        case 7: return void(own->IsRoot() || own->SetVisible(false));
        // For a root the argument is true whatever its state, so the whole window is never
        // disabled.
        case 8: return other.SetEnabled(other.IsRoot() || !other.IsEnabled());
        case 9: return other.RequestLayout();
        }
    }

    RandomUser m_user{m_desktop};
    ZStringArray m_names;
};

}

TEST_F(RandomUse, LeavesEverythingSound)
{
    // Names the seed in a failure, so that the same run can be repeated.
    SCOPED_TRACE(m_user.GetSeed());
    // The controls for files would rename and delete real ones. editors_test.cpp has the graph and the generator.
    ZXmlItem* editors = nullptr;
    ForEachElement(m_gallery.description, [&](ZXmlItem& item) {
        if (item.GetAttributeText("id") == "Editors")
            editors = &item;
    });
    ASSERT_TRUE(editors);
    editors->Remove();
    // Done after the editors are removed, so their names can't draw handlers or deletions to them.
    ForEachElement(m_gallery.description, [&](ZXmlItem& item) {
        if (item.HasAttribute("id"))
            m_names.push_back(item.GetAttributeText("id"));
    });
    ZWindows::Get().GetStyle().SetUserScale(0.6);

    int32_t stepsLeft = 600;
    // The count falls from 600, and the window is shown anew at 400, 200 and 0 or whenever it is
    // gone or hidden. A step may open a modal loop and so not return to the loop below; ticks go
    // on inside it, and once the count is below zero they cancel such loops until control comes
    // back. With a foreground control, 7 of 8 steps go there, the rest to the gallery.
    ZWindows::Get().OnTick.AddHandler(this, [&] {
        ZControl* top = ZWindows::Get().GetForegroundControl();
        if (--stepsLeft < 0 && m_gallery.window)
            m_gallery.window->CancelOwnedModalLoops();
        else if (!m_gallery.window || !m_gallery.window->IsVisible() || stepsLeft % 200 == 0)
            ShowGallery();
        else
            m_user.Act(top && m_user.Below(8) ? *top : *m_gallery.window);
    });
    while (stepsLeft > 0)
        Tick();
    // The tick handler refers to local variables and would go on acting, so it is taken off before
    // the checks.
    DisconnectAll();

    // No grab, menu or modal loop is left behind that would keep input from a new window.
    delete m_gallery.window.Get();
    Tick();
    EXPECT_FALSE(ZWindows::Get().AnyWindowVisible());
    m_gallery.Show();
    ZWindows::Get().AllowPresses();
    m_desktop.click(MiddleOnScreen(m_gallery.Find("Switch")));
    Tick();
    // The switch has to start switched on in the description; finding it off shows that the click
    // arrived.
    EXPECT_FALSE(m_gallery.Find<ZButton>("Switch").IsSwitched());
}
