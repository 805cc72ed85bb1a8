#include "gui/dialogs/edit_dialog.h"
#include "gui/controls/edit.h"
#include "gui/core/testing/control_test.h"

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
