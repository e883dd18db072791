/*
 * Checks the chat from markup to touch: how typed text becomes the markup that is sent, how
 * received markup is laid out in a row, and how the input bar behaves under fingers and keyboard.
 * The row tests feed markup through a message and an entry into a cell and then measure its label.
 * The input bar tests act on a whole app with a window and collect in a list what the bar hands to
 * its sendMessage callback.
 */
#include <gmock/gmock.h>

#include "live/chat/ChatCell.h"
#include "live/chat/GHInputToolView.h"
#include "support/App.h"
#include "support/Figures.h"
#include "ui/text/LXAttributedLabel.h"

namespace {

TEST(ChatMarkup, SendsEmojiAsKeysAndBracketsAsEntities) {
    // Brackets turn into entities and a known emoji into its picture, while 【没有】 has no picture
    // and stays as typed. In the expected markup 【鼓掌】 follows its picture, whereas 【微笑】 gives way
    // to its own.
    EXPECT_EQ(chat::chatString("a<b>【微笑】【没有】【鼓掌】").toStdString(),
              R"(<SPAN style="FONT-SIZE: 10pt; FONT-WEIGHT: normal; COLOR: #000000; )"
              R"(FONT-STYLE: normal">a&lt;b&gt;<IMG src="emoji.smile" custom="false">【没有】)"
              R"(<IMG src="emoji.applause" custom="false">【鼓掌】</SPAN>)");
}

TEST(ChatMarkup, BringsEveryEmojiOfTheKeyboardBackAsItsPicture) {
    const App app;
    // The fixed size keeps the loop from passing on an empty table, and has to change along with
    // the keyboard.
    ASSERT_EQ(chat::text2file().size(), 36);
    for (const auto& [text, file] : chat::text2file().asKeyValueRange()) {
        // The quotes make the whole file name count, so a name that is merely part of another
        // can't match.
        EXPECT_TRUE(chat::transformString(chat::chatString(text)).contains("'" + file + "'"));
    }
}

TEST(ChatRow, ShowsTextAndEmojiWithinItsHeightWhateverWasSent) {
    const struct {
        QString richText;
        // A null text means that only height and number of emoji are checked; an empty but not
        // null one would still be compared. Each emoji stands as one "－" in the shown text.
        QString shown;
        size_t emoji;
    } cases[] = {
        {chat::chatString("a<b>c"), "a<b>c", 0},
        {chat::chatString(QString("【微笑】").repeated(50)), QString("－").repeated(50), 50},
        {R"(x<IMG src="unknown">y<img src='../../etc/passwd' width='9' height='9'>)", "xy", 0},
        {"<img src='study_video_back' width='99999' height='99999'>z", "z", 0},
        {"<img src='🙂' width='99999' height='99999'>", "－", 1},
        {"<im<img>g width='99999' height='99999'>", "g width='99999' height='99999'>", 0},
        {"a" + QString("<IMG src=\"").repeated(100'000), "a", 0},
        {QString("长\n").repeated(100'000), {}, 0},
    };
    const App app;
    const ui::Owned<ChatCell> cell(new ChatCell);
    // The label is found by its place among the subviews, so a view added before it in the cell
    // breaks this line.
    const auto* label = dynamic_cast<LXAttributedLabel*>(cell->content()->subviews().at(2));
    for (const auto& [richText, shown, emoji] : cases) {
        SCOPED_TRACE(richText.left(60).toStdString());
        OVChatMessage message;
        message.setRichText(richText);
        ChatMessageInfo entry;
        entry.setMessage(message);
        cell->setContent(entry);

        EXPECT_LE(entry.height(), 1000);
        EXPECT_EQ(label->subviews().size(), emoji);
        if (shown.isNull()) continue;
        EXPECT_EQ(label->shownText().trimmed(), shown);
        // The label must end within the entry's height plus 40, the same sum that the next test
        // gives the cell as its frame.
        EXPECT_LE(label->top() + label->sizeThatFits({label->width(), 0}).height(),
                  entry.height() + 40);
    }
}

TEST(ChatRow, TakesLittleTimeForWhatNobodyTypes) {
    const App app;
    const ui::Owned<ChatCell> cell(new ChatCell);
    for (const QString sign : {"🏻", "👍🏻", "❤️", "🇨🇳", "👩‍👩‍👧"}) {
        OVChatMessage message;
        // Every text has about 16,000 bytes whatever the sign: a skin tone alone takes 4 bytes and
        // is repeated 4,000 times, a thumb with a tone takes 8 and comes 2,000 times.
        message.setRichText(sign.repeated(16'000 / sign.toUtf8().size()));
        // Processor time is measured, so waiting for other programs doesn't count against the row.
        // Layout and drawing both fall within it.
        const double before = processorMilliseconds();
        ChatMessageInfo entry;
        entry.senderName = sign.repeated(200);
        entry.setMessage(message);
        cell->setContent(entry);
        cell->setFrame(0, 0, 375, entry.height() + 40);
        cell->snapshot(1);
        EXPECT_LT(processorMilliseconds() - before, 3000) << sign.toStdString();
    }
}

struct InputBar : testing::Test {
    void SetUp() override {
        // The panel reaches from 210 down to 667 on the screen, so 457 is its lower edge in the
        // bar's own coordinates.
        const QRectF frame(0, 210, 375, 457);
        auto* panel = ui::Window::shared().addOverlay<ui::View>(app.screen(), frame);
        bar = panel->add<GHInputToolView>(frame, chat::text2file());
        bar->sendMessage = [this](const QString& text) { sent << text; };
        app.pass(1s);
    }

    App app{{.signedIn = true}};
    GHInputToolView* bar = nullptr;
    QStringList sent;
};

TEST_F(InputBar, GrowsUpwardsKeeps200CharactersAndShrinksAfterSending) {
    app.tap("说点什么吧");
    for (const auto& [letters, height] : {std::pair(30, 76), {1, 52}, {30, 76}}) {
        // The letters are still being composed, not yet committed, and must already count for the
        // height. The lower edge stays put: at a height of 76 the top is at 457 - 76 = 381.
        QInputMethodEvent composing(QString("好").repeated(letters), {});
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &composing);
        EXPECT_EQ(bar->frame(), QRectF(0, 457 - height, 375, height));
    }
    hands::compose("", "");
    EXPECT_EQ(bar->height(), 52);

    // Of 250 pasted characters 200 are kept, which the text sent below confirms.
    hands::paste(QString("好").repeated(250));
    EXPECT_EQ(bar->frame(), QRectF(0, 457 - 150, 375, 150));

    hands::press(Qt::Key_Return);
    // The first Return has emptied the field, so the second one hands over an empty text.
    hands::press(Qt::Key_Return);
    EXPECT_EQ(sent, QStringList({QString("好").repeated(200), ""}));
    EXPECT_EQ(bar->frame(), QRectF(0, 457 - 52, 375, 52));
}

TEST_F(InputBar, SitsOnTheEmojiKeyboardWhichTypesAndSends) {
    // The point lies on the bar's emoji button while the bar is at the bottom. With the keyboard
    // open the button is 216 higher, hence 640 - 216 when it is closed again.
    app.type("说点什么吧", "a").tap(QPointF{350, 640});
    EXPECT_EQ(bar->bottom(), 457 - 216);

    QString typed = "a";
    for (const QString& text : chat::text2file().keys()) {
        app.tap(text); // none lies on another
        typed += text;
    }
    app.tap("发送");
    EXPECT_EQ(sent, QStringList{typed});

    EXPECT_FALSE(app.tap(QPointF{350, 640 - 216}).shows("发送"));
    EXPECT_EQ(bar->bottom(), 457);

    app.tap(QPointF{350, 640}).tap("发送");
    // Putting the keyboard away by code must also reset the button's state, or the next tap would
    // close what is already gone.
    bar->endEditting();
    EXPECT_TRUE(app.pass(1s).tap(QPointF{350, 640}).shows("发送")) << "one tap opens it again";
}

TEST_F(InputBar, GoesDownTogetherWithTheEmojiAndADoubleClickSendsOnce) {
    bar->sendMessage = [this](const QString& text) {
        sent << text;
        bar->endEditting();
    };
    const auto bottom = [] {
        ui::Window::shared().renderNow();
        // A point 7 above the lower end of the panel, where the emoji keyboard is seen while it is
        // open. It is drawn first, so the colour is the current one.
        return ui::Window::shared().picture(1).pixelColor(2, 660);
    };
    // The comma makes the tap come first and the colour be read after it.
    const QColor emoji = (app.tap(QPointF{350, 640}), bottom());
    // The place of the button is taken down before it moves, so that the second tap hits the same
    // spot of the screen.
    const QPointF send = app.find("发送")->convertTo(nullptr, QPointF(26, 18));
    hands::tap(send);
    platform::Clock::advance(100ms);
    // After 100 ms the keyboard still covers that spot, so the second tap really falls on
    // something that is on its way out.
    EXPECT_EQ(bottom(), emoji);
    hands::tap(send);
    EXPECT_NE((app.pass(1s), bottom()), emoji);
    EXPECT_EQ(sent.size(), 1);
}

} // namespace
