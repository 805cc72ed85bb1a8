#include "data/tree/xml_item.h"
#include "gui/core/testing/plain_style.h"
#include "gui/core/testing/probe.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <gtest/gtest.h>

namespace {

class CaptionTest : public testing::Test {
protected:
    // The bounds of what the caption paints into a rectangle of 100 x 60, in a larger picture.
    ZRect Ink(const ZCaption& caption)
    {
        ZBitmap picture(140, 100);
        picture.Fill(ZColor::Rgb(0, 0, 0));
        ZDrawerToZBitmap drawer(&picture, &m_style);
        caption.Paint(drawer, {20, 20, 119, 79});
        ZRect bounds;
        for (int32_t y = 0; y < 100; ++y)
            for (int32_t x = 0; x < 140; ++x)
                if (picture.GetPixel(x, y).red)
                    bounds = bounds.United({x - 20, y - 20, x - 20, y - 20});
        return bounds;
    }

    ZPlainStyle m_styles;
    ZControlStyle m_style{m_styles};
    const ZFont& m_font = m_style.GetStdFont(ZStdFont::Normal);
};

}

TEST_F(CaptionTest, AllMeasuresAgreeWhereNothingWraps)
{
    using enum ZCaption::IconPosition;
    const int32_t width = m_font.GetTextWidth(u"Save as"), line = m_font.GetLineHeight();
    // The borders are 4 and 2, the spaces 6 and 4, an icon is 16.
    const std::pair<ZCaption, ZSize> cases[] = {
        {"Save as", {width + 8, line + 4}},
        {"Save # as", {width + 8, line + 4}},
        {ZCaption::FromMarkup("Save as"), {width + 8, line + 4}},
        {ZStdIcon::Save, {24, 20}},
        {{"Save as", ZStdIcon::Save, Right}, {width + 30, std::max(line, 16) + 4}},
        {{"Save as", ZStdIcon::Save, Above}, {width + 8, line + 24}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const auto& [caption, size] = c;
        int32_t widest = 0;
        EXPECT_EQ(caption.Measure(m_style), size);
        EXPECT_EQ(caption.MeasureHeight(m_style, 500, &widest), size.height);
        EXPECT_EQ(widest, size.width);
        EXPECT_EQ(caption.MeasureWidth(m_style, size.height), size.width);
        EXPECT_EQ(caption.GetNaturalHeight(m_style), size.height);
    }
    EXPECT_EQ(ZCaption("").Measure(m_style), (ZSize{0, line + 4}));
    EXPECT_EQ(ZCaption().Measure(m_style), (ZSize{0, 4}));
}

TEST_F(CaptionTest, OnlyAMultiLineTextWraps)
{
    const ZCaption wrapped("one two three", ZText_Wrapped), single("one two three");
    const int32_t narrowest = wrapped.GetMinimalWidth(m_style);
    EXPECT_EQ(narrowest, m_font.GetTextWidth(u"three") + 8);
    EXPECT_GE(wrapped.MeasureHeight(m_style, narrowest), 3 * m_font.GetLineHeight());
    EXPECT_EQ(single.MeasureHeight(m_style, narrowest), single.Measure(m_style).height);
    EXPECT_EQ(single.GetMinimalWidth(m_style), single.Measure(m_style).width);
}

TEST_F(CaptionTest, ThePlacementMovesTheContent)
{
    const std::pair<uint8_t, ZRect> cases[] = {
        {ZPlace_Center, {42, 22, 57, 37}},
        {ZPlace_Right, {80, 22, 95, 37}},
        {ZPlace_Right | ZPlace_Bottom, {80, 42, 95, 57}},
    };
    ZCaption icon(ZStdIcon::Ok);
    for (const auto& [placement, ink] : cases) {
        icon.placement = placement;
        EXPECT_EQ(Ink(icon), ink) << int(placement);
    }

    ZCaption both("Ok", ZStdIcon::Ok);
    EXPECT_EQ(Ink(both).left, 4);
    both.placement = ZPlace_Center;
    EXPECT_NEAR(Ink(both).left, 99 - Ink(both).right, 2);
    EXPECT_LE(Ink(ZCaption("A text that is far too long for its place")).right, 99);
}

TEST_F(CaptionTest, AScalablePictureFollowsTheStyleAndItsDivisor)
{
    auto picture = std::make_shared<ZBitmap>(40, 20);
    picture->scaleDivisor = 2;
    ZCaption caption;
    caption.SetIcon(std::shared_ptr<const ZBitmap>(picture));
    caption.border = {0, 0};
    m_styles.SetUserScale(3);
    EXPECT_EQ(caption.Measure(m_style), (ZSize{60, 30}));
    EXPECT_EQ(Ink(caption), (ZRect{20, 15, 79, 44}));
}

TEST_F(CaptionTest, ADescriptionChangesOnlyWhatItNames)
{
    ZXmlItem item;
    item.SetAttribute("icon", "no such icon");
    item.SetAttribute("bitmap", "yes");
    item.SetAttribute("alignment", "Right,Bottom");
    item.SetAttribute("bordery", 7);
    ZCaption caption("Kept");
    caption.font = ZStdFont::Bold;
    const ZCaption copy = caption;
    caption.ReadDescription(item);
    EXPECT_EQ(caption.GetText(), "Kept");
    EXPECT_EQ(std::get<ZStdIcon>(caption.GetIcon()), ZStdIcon::Left);
    EXPECT_EQ(caption.placement, ZPlace_Right | ZPlace_Bottom);
    EXPECT_EQ(caption.font, ZStdFont::Bold);
    EXPECT_EQ(caption.GetBorder(m_style), (ZSize{4, 7}));
    EXPECT_FALSE(copy.HasIcon());

    item.SetAttribute("stml", "<b>Bold</b>");
    caption.ReadDescription(item);
    EXPECT_EQ(caption.GetText(), "Bold");
    EXPECT_FALSE(caption.HasIcon());
    EXPECT_FALSE(caption.IsMultiLine());
}
