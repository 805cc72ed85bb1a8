/*
 * Runs the built guiview program as a separate process on a virtual display and judges it from
 * outside, by its exit code, its printed text, its pictures and its windows. Run starts it through
 * a shell and waits for its end, and Photograph builds on Run to get a picture back. The tests of
 * windows start the program directly, since they need it alive while they move, close or signal
 * it. Settings and state that one test leaves on disk are removed when its fixture is destroyed.
 */
#include "data/file/file.h"
#include "gui/core/windows_module.h"
#include "gui/draw/image.h"
#include "platform/window/testing/virtual_display.h"
#include <csignal>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using platform::window::Point;
using platform::window::Rect;
using platform::window::testing::Program;
using platform::window::testing::VirtualDisplay;

namespace {

class GuiView : public testing::Test {
protected:
    explicit GuiView(VirtualDisplay::Manager manager = VirtualDisplay::Manager::None)
        : m_display(manager, {1600, 1200})
    {
    }
    // A saved style or window state would change what the next test sees.
    ~GuiView() override { std::filesystem::remove_all(testing::TempDir() + ".config"); }

    // The variables are arguments of env. Gives the exit code, and keeps what the program has printed.
    int Run(const std::string& arguments, const std::string& variables = {})
    {
        // The shell takes the first argument after the command as $0, so the program's path needs
        // no quoting. The arguments are pasted in and split by the shell, so callers quote paths
        // themselves. With exec no shell stays in between, and the exit code is the program's own;
        // errors join the output so that tests can search them.
        Program program({"sh", "-c", "exec env " + variables + " \"$0\" " + arguments + " 2>&1", GUIVIEW});
        EXPECT_TRUE(m_display.waitFor([&] { return program.exitCode().has_value(); }));
        m_printed = program.output();
        // A program that hasn't ended within the wait gives -1, which no test takes for success.
        return program.exitCode().value_or(-1);
    }
    // What is shown comes first and the picture's path second, the two files that make guiview
    // save instead of opening a modal window. The default is already in quotes for the shell.
    ZBitmap Photograph(
        const std::string& options, const std::string& variables = {}, const std::string& shown = "'" GALLERY "'")
    {
        const std::string path = testing::TempDir() + "gallery.png";
        EXPECT_EQ(Run(shown + " '" + path + "' " + options, variables), 0) << m_printed;
        ZBitmap picture;
        LoadImageFile(picture, ZString::FromFileName(path));
        return picture;
    }

    VirtualDisplay m_display;
    std::string m_printed;
};

class GuiViewOnDesktop : public GuiView, public testing::WithParamInterface<VirtualDisplay::Manager> {
protected:
    GuiViewOnDesktop()
        : GuiView(GetParam())
    {
    }
};

INSTANTIATE_TEST_SUITE_P(, GuiViewOnDesktop,
    testing::Values(VirtualDisplay::Manager::None, VirtualDisplay::Manager::Openbox),
    [](const auto& info) { return info.param == VirtualDisplay::Manager::None ? "Bare" : "Openbox"; });

// In any colour channel; 255 for pictures of different sizes.
int LargestDifference(const ZBitmap& a, const ZBitmap& b)
{
    // The largest difference a channel can have, so a missing picture fails any comparison that
    // expects likeness.
    if (a.IsEmpty() || a.GetWidth() != b.GetWidth() || a.GetHeight() != b.GetHeight())
        return 255;
    int largest = 0;
    for (int32_t y = 0; y < a.GetHeight(); ++y)
        for (int32_t x = 0; x < a.GetWidth(); ++x) {
            const ZColor p = a.GetPixel(x, y), q = b.GetPixel(x, y);
            largest
                = std::max({largest, std::abs(p.red - q.red), std::abs(p.green - q.green), std::abs(p.blue - q.blue)});
        }
    return largest;
}

}

TEST_F(GuiView, OpenGlDrawsAsSoftwareDoesWhichStandsInWhereItIsMissing)
{
    const ZBitmap software = Photograph("--invert --software");
    // OpenGL may round and smooth a little differently, so up to 6 of 255 is allowed in a channel.
    EXPECT_LE(LargestDifference(software, Photograph("--invert", "CORVINTA_GPU=1")), 6);
    // The library's path leads nowhere, so OpenGL can't be loaded. The picture must then equal the
    // software one exactly, with no tolerance.
    EXPECT_EQ(
        LargestDifference(software, Photograph("--invert", "CORVINTA_GPU=1 SDL_OPENGL_LIBRARY=/nowhere/libGL.so")), 0);
}

TEST_F(GuiView, TheOtherGalleriesAreDrawn)
{
    for (const char* shown : {"--dialogs", "--generator"})
        for (const char* variables : {"CORVINTA_GPU=0", "CORVINTA_GPU=1"})
            EXPECT_FALSE(Photograph({}, variables, shown).IsEmpty());
}

TEST_F(GuiView, ADamagedStyleFileGivesTheDefaults)
{
    // Taken before any style file is written, as the picture of the defaults.
    const ZBitmap plain = Photograph("--software --scale 0.5");
    const std::filesystem::path path = ZWindowsModule::GetStyleSettingsPath(false).ToUtf8();
    std::filesystem::create_directories(path.parent_path());
    // The flag tells whether the picture must differ from the defaults. The first file is sound
    // and must change it, which proves that the program reads this path; without it the damaged
    // ones would pass even if no file were read.
    const std::pair<const char*, bool> files[] = {
        {"<StyleConfiguration MainColor0=\"FF0000FF\"/>", true},
        {"<StyleConfiguration Style=\"Other\" MainColor0=\"red\" MainColor4=\"\"/>", false},
        {"\xFF\xFE\x01 no tree", false},
    };
    for (const auto& [content, isApplied] : files) {
        std::ofstream(path) << content;
        EXPECT_EQ(LargestDifference(plain, Photograph("--software --scale 0.5")) > 0, isApplied) << content;
    }
}

TEST_F(GuiView, ADamagedDescriptionIsReported)
{
    const std::string path = testing::TempDir() + "damaged.xml";
    // The cases fail at different stages: the first two while the text is read, the others while
    // the window is built from a well-formed tree. The message must name the cause.
    const std::pair<const char*, const char*> cases[] = {
        {"", "damaged.xml\" is damaged"},
        {"<control><top><button text=\"Cut of", "No ending delimiter found."},
        {"<control><corner><button target=\"middle\"/></corner></control>", "Invalid target for corner layout."},
        {"<control><knob><value/></knob></control>", "Could not find required attribute (type)."},
    };
    for (const auto& [content, message] : cases) {
        std::ofstream(path) << content;
        EXPECT_NE(Run("'" + path + "' --software"), 0) << content;
        EXPECT_NE(m_printed.find(message), std::string::npos) << m_printed;
    }
}

TEST_F(GuiView, WithoutADisplayNothingWaits)
{
    // First the variable is removed, then it names a display that no server offers. Run waits for
    // the exit, so a program that hung would fail here.
    for (const char* variables : {"-u DISPLAY", "DISPLAY=:32000"}) {
        EXPECT_NE(Run("'" GALLERY "'", variables), 0);
        EXPECT_NE(m_printed.find("no display"), std::string::npos) << m_printed;
    }
}

TEST_F(GuiView, TheEndOfTheSessionSavesTheWindowsState)
{
    const std::filesystem::path state = testing::TempDir() + ".config/Corvinta/Window_Gallery.winstate";
    // Started without a shell, so that the id belongs to guiview and the signal reaches it.
    Program program({GUIVIEW, GALLERY, "--software"});
    // The signal is sent only once the window has focus, when the program is sure to be up.
    ASSERT_TRUE(m_display.waitFor([&] { return m_display.waitForWindow("Gallery").hasFocus; }));
    kill(program.id(), SIGTERM);
    ASSERT_TRUE(m_display.waitFor([&] { return program.exitCode().has_value(); }));
    // Gives false if there was no file, so this line both checks that the state was saved and
    // clears it up.
    EXPECT_TRUE(std::filesystem::remove(state));
}

TEST_P(GuiViewOnDesktop, TheWindowComesBackAtItsPlace)
{
    Rect area;
    const auto liesThere
        = [&] { return m_display.waitFor([&] { return m_display.waitForWindow("Gallery").area == area; }); };
    // The first start moves and resizes the window, the second only looks whether it opens where
    // the first one was closed. The area is kept across both.
    for (const bool isFirstStart : {true, false}) {
        Program program({GUIVIEW, GALLERY, "--software"});
        ASSERT_TRUE(m_display.waitFor([&] { return m_display.waitForWindow("Gallery").hasFocus; }));
        if (isFirstStart) {
            area = m_display.waitForWindow("Gallery").area;
            // A centred window has equal margins: with a width of 1000 it starts at 300, and 2 *
            // 300 + 1000 is 1600. The tolerance covers rounding.
            EXPECT_NEAR(2 * area.x + area.width, 1600, 2);
            const Point bar = area.position() + Point{200, 24};
            // From here the area is the expected one. The point to grab was worked out before this
            // line, from where the window still is.
            area = {area.x - 120, area.y - 80, area.width, area.height};
            m_display.moveTo(bar);
            m_display.press();
            ASSERT_TRUE(m_display.finishWindowDrag("Gallery", bar - Point{120, 80}, area.position()));
            ASSERT_TRUE(liesThere());
            // Four pixels inside the bottom right corner, where the window can be resized; the
            // size must then grow by just the distance dragged.
            const Point grip = area.position() + Point{area.width - 4, area.height - 4};
            m_display.drag(grip, grip + Point{60, 40});
            area = {area.x, area.y, area.width + 60, area.height + 40};
        }
        ASSERT_TRUE(liesThere());
        m_display.requestClose(m_display.waitForWindow("Gallery"));
        // Waits for the window to go as well as the program, or the second start could find the
        // old window under the same name.
        ASSERT_TRUE(m_display.waitFor([&] { return program.exitCode() && m_display.windows().empty(); }));
        EXPECT_EQ(program.exitCode(), 0);
    }
}
