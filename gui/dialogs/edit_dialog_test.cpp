#include "gui/dialogs/edit_dialog.h"
#include "gui/controls/edit.h"
#include "gui/controls/rotator.h"
#include "gui/core/testing/control_test.h"
#include "gui/describe/unit_links.h"
#include "gui/dialogs/dialog_services.h"

namespace {

class TextEntry : public ControlTest {
protected:
    TextEntry() { Open(); }

    void Enter(std::u32string_view text, ZKey key)
    {
        WhenModal([=, this](ZControl&) {
            Type(text);
            PressKey(key);
        });
    }
};

TEST_F(TextEntry, OnlyOkChangesTheText)
{
    ZString text = "old";
    Enter(U"new", ZKey::Escape);
    EXPECT_FALSE(EditText(&Window(), "Name", text));
    EXPECT_EQ(text, "old");
    Enter(U"a1", ZKey::Return);
    EXPECT_TRUE(EditText(&Window(), "Name", text, {.filter = ZCharacterFilter::Integer}));
    EXPECT_EQ(text, "1");
}

TEST_F(TextEntry, AKnobTakesATypedValueAndMayBeDeletedByIt)
{
    InstallDialogServices();
    double hertz = 100;
    const ZControlPtr knob(&Add<ZRotator>("Cutoff", std::make_unique<ZFrequencyParameter>(&hertz)));
    Tick();
    DoubleClick(*knob);
    Click(*TopWindow()->FindControl("Octave up"));
    Click(*TopWindow()->FindControl("Ok"));
    EXPECT_EQ(hertz, 200);

    knob->OnChange.AddHandler(this, [&] { delete knob.Get(); });
    DoubleClick(*knob);
    Type(U"2.5 kHz");
    PressKey(ZKey::Return);
    EXPECT_EQ(hertz, 2500);
    EXPECT_FALSE(knob);
    EXPECT_EQ(TopWindow(), &Window());
}

TEST_F(TextEntry, TheInfoKeepsItsLines)
{
    ZString name = "old", info = "one";
    WhenModal([&](ZControl& dialog) {
        Type(U"new");
        PressKey(ZKey::Tab);
        PressKey(ZKey::End);
        PressKey(ZKey::Return);
        Type(U"two");
        Click(*dialog.FindControl("Ok"));
    });
    EXPECT_TRUE(EditTextWithInfo(&Window(), "Preset", name, "Information", info));
    EXPECT_EQ(name, "new");
    EXPECT_EQ(info, "one\ntwo");
}

TEST_F(TextEntry, ASmallWindowLeavesTheSizeOfReportsAlone)
{
    constexpr ZSize size{700, 500};
    WhenModal([&](ZControl& report) {
        report.SetSize(size);
        PressKey(ZKey::Return);
    });
    ShowReadOnlyText(&Window(), "Report", "text");

    ZString text;
    Enter(U"", ZKey::Escape);
    EditMultiLineText(&Window(), "Text", text);

    WhenModal([&](ZControl& report) {
        EXPECT_TRUE(report.GetSize() == size);
        PressKey(ZKey::Escape);
    });
    ShowReadOnlyText(&Window(), "Report", "text");
}

TEST_F(TextEntry, AWindowThatIsNotModalReportsByItsEvent)
{
    for (const ZKey key : {ZKey::Escape, ZKey::Return}) {
        const auto dialog = ShowEditWindow(&Window(), "Name", "old");
        ZString confirmed;
        dialog->OnConfirm.AddHandler(this, [&](ZEditDialog::ConfirmArgs& args) { confirmed = args.text; });
        Type(U"new");
        PressKey(key);
        EXPECT_FALSE(dialog->IsVisible());
        EXPECT_EQ(confirmed, key == ZKey::Return ? "new" : "");
    }
}

}
