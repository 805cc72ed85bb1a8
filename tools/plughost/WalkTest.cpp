// A walk through the editors of the finished plug-ins, as a user takes it: with the real mouse, and with nothing but
// what is on the screen and on the disk.
#include "qelt/core/Fonts.h"
#include "qelt/core/SettingsFile.h"
#include "testing/Messages.h"
#include "testing/Programs.h"
#include "tools/plughost/EditorWindow.h"
#include "tools/plughost/Files.h"

#include <gtest/gtest.h>

namespace
{

/** The middle of a text on the screen. All of its letters are darker than what lies between them, or all lighter. */
std::optional<juce::Point<int>> findText (const juce::Image& screen, const juce::String& text, const juce::Font& font)
{
    constexpr int margin = 2;
    juce::Image sample (juce::Image::RGB, font.getStringWidth (text) + 2 * margin, juce::roundToInt (font.getHeight()),
                        true);
    juce::Graphics g (sample);
    g.setFont (font);
    g.setColour (juce::Colours::white);
    g.drawText (text, sample.getBounds().withTrimmedLeft (margin), juce::Justification::left, false);
    std::vector<juce::Point<int>> letters, gaps;

    // On the screen the text may lie between two pixels, which blurs its edges.
    for (int y = 0; y < sample.getHeight(); ++y)
    {
        for (int x = 1; x < sample.getWidth() - 1; ++x)
        {
            const auto get = [&] (int place) { return sample.getPixelAt (place, y).getBrightness(); };

            if (get (x) > 0.8f)
                letters.push_back ({ x, y });
            else if (get (x - 1) + get (x) + get (x + 1) == 0.0f)
                gaps.push_back ({ x, y });
        }
    }

    const juce::Image::BitmapData pixels (screen, juce::Image::BitmapData::readOnly);

    for (int y = 0; y <= screen.getHeight() - sample.getHeight(); ++y)
    {
        for (int x = 0; x <= screen.getWidth() - sample.getWidth(); ++x)
        {
            const auto get = [&] (const std::vector<juce::Point<int>>& places, size_t i)
            {
                const auto place = places[i % places.size()];
                return pixels.getPixelColour (x + place.x, y + place.y).getBrightness();
            };

            auto ink = juce::Range<float>::emptyRange (get (letters, 0)), paper = ink.emptyRange (get (gaps, 0));
            const size_t count = std::max (letters.size(), gaps.size());
            size_t i = 0;

            for (; i < count && ! ink.expanded (0.03f).intersects (paper.expanded (0.01f)); ++i)
            {
                ink = ink.getUnionWith (get (letters, i));
                paper = paper.getUnionWith (get (gaps, i));
            }

            if (i == count)
                return juce::Point (x, y) + sample.getBounds().getCentre();
        }
    }

    return {};
}

/** Loads a plug-in and uses its editor. Waits for what should be on the screen, and throws if it doesn't come. */
class User
{
public:
    explicit User (const juce::String& product) : plugin (getFile (product))
    {
        window.waitUntilPainted();
        window.giveFocus();
    }

    static juce::File getFile (const juce::String& product)
    {
        return juce::File (PLUGINS "/VST3").getChildFile (product + ".vst3");
    }

    /** Finds one of the texts of a QELT editor. */
    juce::Point<int> locate (const juce::String& text)
    {
        std::optional<juce::Point<int>> place;

        waitFor (text, [&] (const juce::Image& screen)
        {
            for (const auto& font : { qelt::getRegularFont (13), qelt::getRegularFont (14), qelt::getRegularFont (15),
                                      qelt::getBoldFont (14), qelt::getBoldFont (16) })
                if (! place)
                    place = findText (screen, text, font);

            return place.has_value();
        });

        return *place;
    }

    void click (const juce::String& text)       { window.click (locate (text)); }

    void seesColour (juce::Point<int> place, juce::Colour colour)
    {
        waitFor (colour.toString(), [&] (const juce::Image& screen)
        {
            return screen.getPixelAt (place.x, place.y) == colour;
        });
    }

    HostedPlugin plugin;
    EditorWindow window { plugin };

private:
    void waitFor (const juce::String& what, const std::function<bool (const juce::Image&)>& isShown)
    {
        if (runMessagesUntil ([&] { return isShown (window.takePictureOfScreen()); }))
            return;

        const auto file = juce::File::getCurrentWorkingDirectory().getChildFile ("walk.png");
        writePicture (file, window.takePictureOfScreen());
        throw std::runtime_error (("The screen doesn't show " + what + ". Its picture is " + file.getFullPathName())
                                      .toStdString());
    }
};

constexpr juce::Point presetBox (160, 15), copyButton (349, 15), helpButton (603, 15), settingsButton (627, 15),
                      heartButton (651, 15), closeBannerButton (656, 14), thresholdKnob (75, 240),
                      openFolderButton (534, 69);

} // namespace

TEST (Walk, ADefaultStateIsSavedExportedGivenUpAndImported)
{
    const juce::File package ("~/saved.zip");
    makeProgram ("zenity", "echo ~/saved.zip");

    const auto newInstanceHas = [] (const juce::String& threshold)
    {
        return runMessagesUntil ([&]
        {
            HostedPlugin instance (User::getFile ("QELT Kelvor"));
            return instance.getParameter ("Thresh.").getCurrentValueAsText() == threshold;
        });
    };

    {
        User user ("QELT Kelvor");
        user.plugin.setParameter ("Thresh.", "-20.0");
        user.window.click (presetBox, EditorWindow::MouseButton::right);
        user.click ("Save As Default State");
        user.click ("Yes, overwrite");
        EXPECT_TRUE (newInstanceHas ("-20.0"));
    }

    {
        User user ("QELT Kelvor");
        user.window.click (settingsButton);
        user.click ("Local Data");
        user.click ("Export Zip");
        user.locate ("The local data package has been exported.");
        EXPECT_TRUE (package.existsAsFile());
    }

    {
        User user ("QELT Kelvor");
        user.window.click (presetBox, EditorWindow::MouseButton::right);
        user.click ("Revert Default State To Factory Setting");
        user.click ("Yes, Delete");
        EXPECT_TRUE (newInstanceHas ("-10.0"));
    }

    User user ("QELT Kelvor");
    user.window.click (settingsButton);
    user.click ("Import Zip");
    user.locate ("The local data package has been imported.");
    EXPECT_TRUE (newInstanceHas ("-20.0"));
}

TEST (Walk, TipsAndPagesExplainTheEditor)
{
    makeProgram ("xdg-open", "echo \"$1\" >~/opened");
    const auto opens = [] (const juce::String& start)
    {
        return runMessagesUntil ([&] { return juce::File ("~/opened").loadFileAsString().startsWith (start); });
    };

    {
        User user ("QELT Kelvor");
        user.window.pointAt (copyButton);
        user.locate ("Copy A to B");

        user.window.click (helpButton);
        user.window.pointAt (thresholdKnob);
        user.locate ("Threshold");
        user.locate ("Sets the level where the input signal must pass");

        user.window.click (heartButton);
        EXPECT_TRUE (opens (VELDENHAUS_WEBSITE "/courtesy-edition"));
        user.window.click (settingsButton);
        user.click ("Help");
        user.click ("Report a bug");
        EXPECT_TRUE (opens (VELDENHAUS_WEBSITE "/bugs"));
        user.click ("About");
        user.locate ("Format:  VST3 64bit");
        user.click ("Updates");
        user.click ("Check for updates (once per day)");
        user.click ("Local Data");
        user.locate ("Local Data Management");
        user.window.click (openFolderButton);
        EXPECT_TRUE (opens (juce::File ("~/.config/Veldenhaus").getFullPathName()));
    }

    const auto now = juce::String (juce::Time::currentTimeMillis());

    for (const auto& [key, value] : { std::pair ("version", juce::String ("9.9.9")), { "last_attempt_time", now } })
        ASSERT_TRUE (qelt::SettingsFile::open ("QELT Kelvor.conf")->setSetting ("last_update_check", key, value));

    {
        User user ("QELT Kelvor");
        user.seesColour (copyButton, juce::Colour (0xffddeeba));
        user.window.click (copyButton);
        EXPECT_TRUE (opens (VELDENHAUS_WEBSITE "/qelt-kelvor"));
        user.window.click (closeBannerButton);
        user.window.click (presetBox, EditorWindow::MouseButton::right);
        user.click ("Share State...");
        user.click ("Share via e-mail");
        EXPECT_TRUE (opens ("mailto:?subject=QELT%20Kelvor%20Preset"));
    }

    // A file in the place of the folder for settings.
    const juce::File folder ("~/.config/Veldenhaus");
    ASSERT_TRUE (folder.deleteRecursively());
    ASSERT_TRUE (folder.create().wasOk());
    User user ("QELT Kelvor");
    user.window.click (settingsButton);
    user.locate ("Can't get write access to config directory:");
    user.click ("OK");
}

TEST (Walk, MenusAndSettingsPagesHaveTheirColours)
{
    {
        User user ("QELT Lumen");
        constexpr juce::Point weighting (240, 435), cinema (300, 504), loudness (300, 555);
        user.window.click (weighting);
        user.window.pointAt (cinema);
        user.seesColour (cinema, juce::Colour (0xff404245));
        user.seesColour (loudness, juce::Colour (0xff36383a));
    }

    {
        User user ("Quoin");
        constexpr juce::Point mixBox (99, 130), paste (190, 192), selectAll (190, 252);
        user.window.click (mixBox);
        user.window.click (mixBox, EditorWindow::MouseButton::right);
        user.window.pointAt (paste);
        user.seesColour (paste, juce::Colour (0xffcecdc9));
        user.seesColour (selectAll, juce::Colour (0xff36414e));
    }

    struct { const char* product; juce::Point<int> gear, title; juce::Colour colour; } pages[] = {
        { "Corvel", { 60, 20 }, { 10, 64 }, juce::Colour (0xffc6c8c9) },
        { "Bramblet", { 404, 25 }, { 160, 20 }, juce::Colour (0xffcfcfcf) },
    };

    for (const auto& page : pages)
    {
        User user (page.product);
        user.window.click (page.gear);
        user.seesColour (page.title, page.colour);
    }
}
