/*
 * Loads a picture from a test server and counts pixels in snapshots of the component, before and
 * after the reply.
 */
#include "qelt/editor/widgets/Pictures.h"
#include "qelt/testing/TestServer.h"
#include "testing/Messages.h"
#include <gtest/gtest.h>

using namespace qelt;

TEST (CachedUrlImage, ShowsASpinnerUntilThePictureIsThere)
{
    juce::Image picture (juce::Image::RGB, 40, 20, false);
    picture.clear (picture.getBounds(), juce::Colours::green);
    juce::MemoryOutputStream png;
    juce::PNGImageFormat().writeImageToStream (picture, png);
    TestServer server (200, { static_cast<const char*> (png.getData()), png.getDataSize() });

    CachedUrlImage image;
    image.setSize (100, 100);
    const auto countPixels = [&] (auto&& counts)
    {
        const auto shown = image.createComponentSnapshot (image.getLocalBounds());
        int count = 0;

        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x)
                count += counts (shown.getPixelAt (x, y));

        return count;
    };

    image.load (juce::URL (server.getAddress()));
    // No message has run yet, so the spinner is at frame 0, where none of its four squares is
    // fully transparent.
    EXPECT_EQ (countPixels ([] (juce::Colour c) { return ! c.isTransparent(); }), 4 * 8 * 8);
    EXPECT_TRUE (runMessagesUntil ([&] { return ! image.isLoading(); }));
    // Fails if the picture is only fitted inside: 40 by 20 would then fill no more than 100 by 50.
    EXPECT_EQ (countPixels ([] (juce::Colour c) { return c == juce::Colours::green; }), 100 * 100);
}
