/*
 * Lets a simulated user act at random in an editor's window and checks, whenever the user rests,
 * that a rule still holds. Each test hands Use a gallery file, a number of steps and its check.
 * Use then drives window events and the timer, and on each tick the handler shows the window, runs
 * the check or lets Act choose what the user does. The user's seed also starts the shared random
 * state and is part of the message when a check fails.
 */
#include "audio/sample.h"
#include "foundation/random.h"
#include "gui/core/windows_module.h"
#include "gui/dialogs/directory_tree.h"
#include "gui/dialogs/file_dialog.h"
#include "gui/dialogs/testing/scratch_home.h"
#include "gui/editors/generator/editor.h"
#include "gui/editors/generator/preset_window.h"
#include "gui/editors/styles_window.h"
#include "gui/graph/envelope_editor.h"
#include "tools/guiview/testing/gallery.h"
#include <cmath>

namespace {

using SubWindow = ZSignalGeneratorEditor::SubWindow;

// A random user in generator.xml or graph.xml, and in all menus and windows that these open. Now and then a damaged
// preset or state is loaded.
class EditorsInRandomUse : public testing::Test, public ZEventTarget, protected ScratchHome {
protected:
    EditorsInRandomUse()
    {
        // Files for the user to choose: a sound of 20000 frames with a sine in its first channel,
        // and a WAV file that ends after its first four bytes, so that loading fails as well.
        ZAudioSample tone(2, 20000);
        for (int32_t i = 0; i < tone.GetFrameCount(); ++i)
            tone.GetChannel(0)[i] = float(std::sin(i * 0.05));
        ZFileStream file(Path("tone.flac"), ZFileMode::Create);
        tone.SaveFlac(file);
        Write(Path("bad.wav"), "RIFF");
    }

    // The check runs whenever the user rests.
    void Use(const char* fileName, int32_t stepsLeft, const std::function<void(ZControl& window)>& check)
    {
        SCOPED_TRACE(m_user.GetSeed());
        ZRandomState::Shared() = ZRandomState(m_user.GetSeed());
        Gallery gallery(fileName);
        gallery.description.RemoveAttribute("autosavestate");
        ZWindows::Get().GetStyle().SetUserScale(0.6);
        // In a modal window the user acts at the pace of the timer.
        ZGlobalSettings::Get().fps = 1000;
        ZWindows::Get().SaveGlobalSettings();
        // The steps count down in rounds of 20: the user acts while the remainder is 19 to 3,
        // pauses at 2 and 1, and the check runs at 0. With 1000 steps that makes at most 50
        // checks, as a tick that has to show the window again does nothing else. Below 0 the
        // handler can only be running inside a modal loop, which has to be cancelled or the loop
        // below would never get control back.
        ZWindows::Get().OnTick.AddHandler(this, [&] {
            if (--stepsLeft < 0 && gallery.window)
                gallery.window->CancelOwnedModalLoops();
            else if (!gallery.window || !gallery.window->IsVisible())
                gallery.Show();
            else if (stepsLeft % 20 == 0)
                check(*gallery.window);
            else if (stepsLeft % 20 > 2)
                Act(*gallery.window);
        });
        while (stepsLeft > 0) {
            platform::window::pump();
            ZWindows::Get().OnTimer();
        }
        // The handler refers to local variables and to the gallery, so it has to go before they
        // do, and before the window is deleted.
        DisconnectAll();
        delete gallery.window.Get();
        EXPECT_FALSE(ZWindows::Get().AnyWindowVisible());
    }

private:
    void Act(ZControl& main)
    {
        // A window with a directory tree takes up the whole step, so the random user never gets to
        // touch it.
        if (AnswerFileWindow())
            return;
        auto* editor = dynamic_cast<ZSignalGeneratorEditor*>(main.FindControl("Editor"));
        ZControl* top = ZWindows::Get().GetForegroundControl();
        // An open popup lies above the foreground window, so it gets the action.
        if (ZControl* popup = ZWindows::Get().GetPopup(); popup && popup->IsShown())
            top = popup;
        // Of 100 numbers, 0 to 3 toggle a sub-window, 4 and 5 load something damaged, and 6 to 19
        // cancel a modal window. Where the condition beside the number doesn't hold, the next
        // branch is tried: without an editor a 3 loads something damaged, too. From 92 on the user
        // acts on the main window, whatever lies above it.
        const int32_t dice = m_user.Below(100);
        if (dice < 4 && editor && main.IsInputAllowed())
            ToggleWindow(*editor);
        else if (dice < 6 && top && !top->IsModal())
            LoadDamaged(*top);
        else if (dice < 20 && top && top->IsModal())
            top->CancelOwnedModalLoops();
        else
            m_user.Act(top && dice < 92 ? *top : main);
    }

    // Chance alone seldom gets as far as a loaded sample or an enabled transformation.
    void ToggleWindow(ZSignalGeneratorEditor& editor)
    {
        ZSignalGenerator& generator = editor.GetGenerator();
        if (m_user.Below(2)) {
            generator.analysis.filePath = Path("tone.flac");
            generator.analysis.ReloadSample();
            generator.shapeData.transformEnable = true;
            generator.Apply();
            generator.OnRefresh.ExecuteImmediately({this});
        }
        editor.ToggleSubWindow(SubWindow(m_user.Below(4)));
    }

    // In place of the user, who might delete real files there. False when none is open.
    bool AnswerFileWindow()
    {
        // Any window with a directory tree among its controls counts. One that isn't modal, or has
        // another window open above it, first gets its modal loops cancelled; its own turn comes
        // in a later step.
        for (ZControl* window : ZWindows::Get().GetWindows()) {
            const auto isTree = [](ZControl* control) { return dynamic_cast<ZDirectoryTree*>(control); };
            if (!std::ranges::any_of(ListTree(*window), isTree))
                continue;
            if (!window->IsModal() || window->FindVisibleOwnedWindow())
                window->CancelOwnedModalLoops();
            else if (auto* dialog = dynamic_cast<ZFileDialog*>(window); dialog && window->name.Find(u"Audio") >= 0)
                Choose(*dialog, m_user.Below(4) ? "tone.flac" : "bad.wav");
            else
                window->EndModal(ZModal_Cancel);
            return true;
        }
        return false;
    }

    // An empty name gives the scratch folder itself, so the choice stays within the files that the
    // constructor wrote.
    static void Choose(ZFileDialog& dialog, const char* fileName)
    {
        dialog.SetPath(Path({}));
        dialog.SetFileName(fileName);
        dialog.EndModal(ZModal_Ok);
    }

    void LoadDamaged(ZControl& window)
    {
        if (window.name == "Menu")
            return;
        ZXmlItem item;
        // Half of the time the window's own state is saved, damaged and loaded again. Otherwise
        // this happens to a preset of one of the graphs, editors or preset windows within it.
        // Starting from real data keeps most of it plausible, so the damage gets further than the
        // first check.
        if (m_user.Below(2)) {
            window.SaveWindowState(item);
            Damage(item);
            return window.LoadWindowState(item);
        }
        std::vector<ZPresetObject*> owners;
        for (ZControl* control : ListTree(window))
            if (auto* graph = dynamic_cast<ZEnvelopeEditorGraph*>(control))
                owners.push_back(&graph->GetElement());
            else if (dynamic_cast<ZSignalGeneratorEditor*>(control) || dynamic_cast<ZPresetWindow*>(control))
                owners.push_back(control);
        if (owners.empty())
            return;
        ZPresetObject& owner = *m_user.Pick(owners);
        owner.SavePreset(item, {.keepHeader = true});
        Damage(item);
        owner.ApplyPreset(item);
    }

    void Damage(ZXmlItem& item)
    {
        // Limits of 32-bit integers, numbers too large for a float, something that isn't a number,
        // an empty text, and words where a number may be expected.
        constexpr const char* values[] = {"-2147483648", "2147483647", "-1", "0", "1", "nan", "1e308", "-1e308", "1e14",
            "1e-9", "", "200", "Harmonics", "Bells", "Sines"};
        // Attributes at their default aren't stored.
        constexpr const char* keys[] = {"MinX", "MaxX", "MinY", "MaxY", "Mode", "Count", "StepItemCount", "Item1",
            "Types1", "value", "Phase", "PostScale", "OverrideUnitsX", "SnapToGridX", "SampleAvailable", "flac", "X"};
        // Loops over a copy, since setting an attribute may change the list. About one in four
        // gets a new value.
        for (const ZXmlAttribute& attribute : std::vector(item.GetAttributes().begin(), item.GetAttributes().end()))
            if (m_user.Below(4) == 0)
                item.SetAttribute(attribute.key, ZString(m_user.Pick(values)));
        for (int32_t i = m_user.Below(5); i > 0; --i)
            item.SetAttribute(m_user.Pick(keys), ZString(m_user.Pick(values)));
        if (m_user.Below(8) == 0)
            item.SetValue(ZString("Damaged"));
        // The children are damaged before one may be added below, so the list doesn't grow during
        // the loop and the new child stays empty.
        for (ZXmlItem& child : item)
            Damage(child);
        if (m_user.Below(8) == 0)
            item.AddSubItem(m_user.Pick(std::array{"Item0", "CustomSample", "Point", "Envelope"}));
    }

    // Stands before the user, who is constructed with it.
    platform::window::testing::ScriptedDesktop m_desktop;
    RandomUser m_user{m_desktop};
};

// The shape that is drawn has to equal the wavetable that is played, value for value and without
// tolerance. The limit of 1 also catches values that aren't numbers, since any comparison with
// them is false.
TEST_F(EditorsInRandomUse, TheGeneratorSoundsAsItIsShown)
{
    Use("generator.xml", 1000, [](ZControl& window) {
        const auto& generator = dynamic_cast<ZSignalGeneratorEditor&>(*window.FindControl("Editor")).GetGenerator();
        std::array<float, ZWavetable::Size> shown;
        generator.RenderShape(shown);
        EXPECT_TRUE(std::ranges::all_of(shown, [](float value) { return std::abs(value) <= 1; }));
        EXPECT_TRUE(std::equal(shown.begin(), shown.end(), generator.GetWavetable().Entries()));
    });
}

// While the styles window is visible its changes need not be saved yet, so the check waits until
// the user has closed it. Then it compares the look and opens a new window for the next round.
// Without a settings file the saved item stays empty and stands for the defaults.
TEST_F(EditorsInRandomUse, WithoutTheWindowStylesTheLookIsTheSavedOne)
{
    std::unique_ptr<ZStylesWindow> styles;
    Use("graph.xml", 500, [&](ZControl& window) {
        if (styles && styles->IsNativeWindowVisible())
            return;
        ZXmlItem saved, shown;
        if (const ZString path = ZWindowsModule::GetStyleSettingsPath(true); ZFile::Exists(path))
            saved.LoadFromFile(path);
        ZWindowsModule::WriteStyleConfiguration(shown);
        EXPECT_EQ(ZStyleSettings(shown), ZStyleSettings(saved));
        styles = std::make_unique<ZStylesWindow>(&window);
        styles->Open();
    });
}

// Both coordinates have to stay between 0 and 1, whatever was dragged or loaded. A coordinate that
// isn't a number fails, too.
TEST_F(EditorsInRandomUse, EnvelopesStayWithinTheirAxes)
{
    Use("graph.xml", 500, [](ZControl& window) {
        const ZEnvelope& envelope = dynamic_cast<ZEnvelopeEditorGraph&>(*window.FindControl("Shape")).GetEnvelope();
        for (const ZEnvelopePoint& point : envelope.GetData().points)
            EXPECT_TRUE(point.x >= 0 && point.x <= 1 && point.y >= 0 && point.y <= 1);
    });
}

}
