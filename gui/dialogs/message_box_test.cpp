#include "gui/dialogs/message_box.h"
#include "gui/controls/scroller_container.h"
#include "gui/core/styles.h"
#include "gui/core/testing/control_test.h"

namespace {

class MessageBoxes : public ControlTest {
protected:
    MessageBoxes() { Open(); }

    void Answer(const char* button)
    {
        WhenModal([=, this](ZControl& box) { Click(*box.FindControl(button)); });
    }
    void AnswerByKey(ZKey key)
    {
        WhenModal([=, this](ZControl&) { PressKey(key); });
    }
};

TEST_F(MessageBoxes, EnterGivesTheDefault)
{
    for (const bool yes : {false, true}) {
        AnswerByKey(ZKey::Return);
        EXPECT_EQ(AskYesNo(&Window(), "?", yes), yes);
    }
    for (const ZModalResult button : {ZModal_Yes, ZModal_No, ZModal_Cancel}) {
        AnswerByKey(ZKey::Return);
        EXPECT_EQ(AskYesNoCancel(&Window(), "?", button), button);
    }
    for (const ZYesNoIgnore button : {ZYesNoIgnore::Yes, ZYesNoIgnore::No, ZYesNoIgnore::Ignore}) {
        AnswerByKey(ZKey::Return);
        EXPECT_EQ(AskYesNoIgnore(&Window(), "?", button), button);
    }
    for (const int32_t button : {0, 1, 2}) {
        AnswerByKey(ZKey::Return);
        EXPECT_EQ(AskQuestion(&Window(), "?", {"a", "b", "c"}, button), button);
    }
}

TEST_F(MessageBoxes, EscapeEndsOnlyABoxThatCanBeCancelled)
{
    AnswerByKey(ZKey::Escape);
    ShowErrorMessage(&Window(), "!");
    AnswerByKey(ZKey::Escape);
    EXPECT_EQ(AskYesNoCancel(&Window(), "?", ZModal_Yes), ZModal_Cancel);

    WhenModal([&](ZControl& box) {
        PressKey(ZKey::Escape);
        Click(*box.FindControl("Button0"));
    });
    EXPECT_TRUE(AskYesNo(&Window(), "?"));
}

TEST_F(MessageBoxes, AQuestionThatIsEndedFromOutsideIsNoAnswer)
{
    for (int i = 0; i < 3; ++i)
        WhenModal([](ZControl& box) { box.CancelOwnedModalLoops(); });
    EXPECT_FALSE(AskYesNo(&Window(), "?", true));
    EXPECT_EQ(AskYesNoIgnore(&Window(), "?", ZYesNoIgnore::Yes), ZYesNoIgnore::No);
    EXPECT_EQ(AskQuestion(&Window(), "?", {"a", "b", "c"}, 1), std::nullopt);
}

TEST_F(MessageBoxes, TheEnterThatOpenedABoxDoesNotAnswerIt)
{
    KeyDown(ZKey::Return);
    WhenModal([&](ZControl& box) {
        KeyUp(ZKey::Return);
        Click(*box.FindControl("Button1"));
    });
    EXPECT_FALSE(AskYesNo(&Window(), "?", true));
}

TEST_F(MessageBoxes, ALongMessageWrapsIntoLinesThatFillTheBox)
{
    const struct {
        int32_t words;
        int32_t leastWidth;
        int32_t maxWidth;
    } cases[] = {{1, 200, 300}, {25, 800, 800}, {200, 700, 800}};
    int32_t height = 0;
    for (const auto& c : cases) {
        ZString text;
        for (int32_t i = 0; i < c.words; ++i)
            text += "word ";
        WhenModal([&](ZControl& box) {
            EXPECT_GE(box.GetWidth(), c.leastWidth) << c.words;
            EXPECT_LE(box.GetWidth(), c.maxWidth) << c.words;
            EXPECT_GT(box.GetHeight(), std::exchange(height, box.GetHeight()));
            box.EndModal(ZModal_Ok);
        });
        ShowInformation(&Window(), text);
    }
}

TEST_F(MessageBoxes, ABoxIsNoHigherThanItsText)
{
    ZString markup = "<b>Title</b><p><p>";
    for (int i = 0; i < 60; ++i)
        markup += "word ";
    WhenModal([&](ZControl& box) {
        auto& info = static_cast<ZStatic&>(*box.FindControl("Info"));
        ZControlStyle style = info.GetDrawerStyle();
        const ZRect room = info.GetClientRect();
        EXPECT_EQ(room.Height(), info.GetCaption().MeasureHeight(style, room.Width()));
        box.EndModal(ZModal_Ok);
    });
    ShowInformation(&Window(), ZCaption::FromMarkup(markup));
}

TEST_F(MessageBoxes, TheKeysScrollATextThatIsHigherThanTheScreen)
{
    ZString text;
    for (int i = 0; i < 500; ++i)
        text += "line\n";
    const auto read = [&](ZControl& box) {
        const auto& viewer = static_cast<ZTextViewer&>(*box.FindControl("viewer"));
        const ZControl& content = viewer.GetContent();
        EXPECT_LT(box.GetHeight(), box.GetWorkAreaSizeScaled().height);
        PressKey(ZKey::Down);
        EXPECT_GT(content.GetVisibleRect().top, 0);
        PressKey(ZKey::End);
        EXPECT_EQ(content.GetVisibleRect().bottom, content.GetRect().bottom);
        PressKey(ZKey::Return);
    };
    WhenModal(read);
    ShowErrorMessage(&Window(), text);
    WhenModal(read);
    EXPECT_TRUE(ShowTextViewer(&Window(), text));
}

TEST_F(MessageBoxes, TheWaitCursorPausesForABox)
{
    const ZWaitCursor wait;
    WhenModal([&](ZControl& box) {
        MoveTo(*box.FindControl("Info"));
        EXPECT_EQ(Cursor(), ZCursor::Arrow);
        box.EndModal(ZModal_Ok);
    });
    ShowInformation(&Window(), "!");
    EXPECT_EQ(Cursor(), ZCursor::Wait);
}

TEST_F(MessageBoxes, Viewers)
{
    Answer("Close");
    EXPECT_TRUE(ShowTextViewer(&Window(), "text"));
    Answer("Cancel");
    EXPECT_FALSE(ShowTextViewer(&Window(), "text", {}, true));
    WhenModal([&](ZControl& box) {
        EXPECT_EQ(static_cast<ZValueBoundControl&>(*box.FindControl("Cancel")).GetCaption().GetText(), "Decline");
        Click(*box.FindControl("Ok"));
    });
    EXPECT_TRUE(ShowTextViewer(&Window(), "text", {}, true, "Accept", "Decline"));
    Answer("Close");
    EXPECT_FALSE(ShowHelpViewer(&Window(), "text", {}, true));
    Answer("Generate");
    EXPECT_TRUE(ShowHelpViewer(&Window(), "text", {}, true));
}

}
