/*
 * Turns short XML descriptions into windows and checks which layout a control joins, where it
 * lands and what is written back. Each test passes the inside of a root control element to Build,
 * which parses it, constructs the window and lays it out, so the expectations read a finished
 * window. The display scale is the one setting made outside a description, and it has to be set
 * before Build runs.
 */
#include "gui/describe/description.h"
#include "data/stream/memory_stream.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "gui/core/services.h"
#include "gui/core/testing/control_test.h"

class DescriptionTest : public ControlTest {
protected:
    // A description that can't be built leaves here as an exception, which the corner test relies
    // on. The attributes go on the root element, so they describe the window itself.
    static std::unique_ptr<ZControl> Build(const std::string& content, const std::string& attributes = "")
    {
        ZMemoryStream stream;
        stream.WriteText(ZString("<control " + attributes + ">" + content + "</control>"));
        // Writing leaves the stream at its end, and loading reads from the current place.
        stream.Seek(0);
        ZXmlItem item;
        item.LoadChecked(stream);
        auto window = BuildWindow(nullptr, item);
        window->RecalculateWindowLayout();
        return window;
    }
};

TEST_F(DescriptionTest, ControlsJoinTheLastLayout)
{
    // The vertical layout is number 0 and the horizontal one inside it number 1. So "c" joins
    // number 1, although its element stands directly in the vertical one. The misspelt element
    // makes nothing and doesn't stop the build.
    const auto window = Build(R"(<vertical deflayoutborderx="5" deflayoutbordery="6">
        <Control id="a" layoutborderx="1" space="3"/><misspelt/><display id="client" clientlayout="1"/>
        <horizontal><control id="b"/></horizontal><control id="c"/></vertical><control id="free"/>)");
    const auto& layouts = window->GetLayouts();
    ASSERT_EQ(layouts.size(), 2u);
    for (const auto& [name, layout] : {std::pair{"a", layouts[0].get()}, {"b", layouts[1].get()},
             {"c", layouts[1].get()}, {"client", nullptr}, {"free", nullptr}})
        EXPECT_EQ(window->FindControl(name)->GetOwnerLayout(), layout) << name;
    EXPECT_EQ(window->GetClientControl()->controlType, ZControlType::Display);
    // The control's own x of 1 wins over the layout's default of 5; it gives no y, so the layout's
    // 6 holds.
    EXPECT_EQ(window->FindControl("a")->layoutBorder, (ZAxes<int32_t>{1, 6}));
    EXPECT_EQ(layouts[0]->GetMembers()[0].space, 3);
}

TEST_F(DescriptionTest, ACornerLayoutNeedsTargets)
{
    EXPECT_NO_THROW(Build(R"(<corner><control target="corner3"/><control target="top"/></corner>)"));
    // A missing target and an unknown one are both errors, unlike an unknown element.
    EXPECT_THROW(Build(R"(<corner><control/></corner>)"), ZException);
    EXPECT_THROW(Build(R"(<corner><control target="middle"/></corner>)"), ZException);
}

TEST_F(DescriptionTest, AbsurdNumbersDoNoHarm)
{
    const auto window = Build(R"(<grid columns="2147483647" layoutspace="2147483647">
        <control hspan="2147483647" vspan="2147483647" minclientsizex="2147483647" layoutbordery="-9"/>
        <control hspan="-1" layoutratiox="-5" posx="-2147483648" font="none"/></grid>)");
    // Sums of such numbers would come out negative if they wrapped around.
    EXPECT_GT(window->GetMinimalSize().width, 0);
}

TEST_F(DescriptionTest, LengthsGrowWithTheDisplayScale)
{
    ZWindows::Get().GetStyle().SetDisplayScale(2);
    const auto window
        = Build(R"(<vertical><control/></vertical><control id="a" posx="10" posy="-20" sizex="30" sizey="40"/>)",
            R"(posx="50" posy="60" sizex="300" sizey="200" autodetectminimalsize="1")");
    EXPECT_EQ(window->FindControl("a")->GetPosition(), (ZPoint{20, -40}));
    EXPECT_EQ(window->FindControl("a")->GetSize(), (ZSize{60, 80}));
    // A window's place is the screen's.
    EXPECT_EQ(window->GetPosition(), (ZPoint{50, 60}));
    EXPECT_EQ(window->GetSize(), (ZSize{600, 400}));
}

TEST_F(DescriptionTest, TheStructureHoldsWhatDiffersFromANewControl)
{
    const auto window = Build(R"(<top><control id="a" font="bold" tabstop="0" help="Hello" useparenthelp="1"/></top>)");
    ZXmlItem item;
    ZGuiServices::Get().writeControlStructure(*window, item);
    const ZXmlItem& child = item.GetSubItem("control");
    EXPECT_EQ(child.GetAttributeText("font"), "bold");
    EXPECT_EQ(child.GetAttributeText("tabstop"), "0");
    EXPECT_EQ(child.GetAttributeText("help"), "Hello");
    EXPECT_EQ(child.GetAttributeText("useparenthelp"), "1");
    // An attribute that still has the value of a new control is left out.
    EXPECT_FALSE(child.HasAttribute("layoutratiox"));
}
