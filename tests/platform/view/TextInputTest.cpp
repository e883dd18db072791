#include "platform/view/text/TextInput.h"

#include <gtest/gtest.h>
#include <private/qinputmethod_p.h>
#include <qpa/qplatforminputcontext.h>

#include "platform/view/text/InputPanel.h"
#include "support/Finger.h"

namespace ui {
namespace {

using namespace std::chrono_literals;
using platform::Clock;

/// As Qt's plug-ins: they ask the field in the middle of a change. That for ibus keeps what was
/// given up for the next commit, and some of its languages commit late, when they are reset.
class InputMethod : public QPlatformInputContext {
public:
    // Qt prefers this context to the platform's own for as long as it is set, so an object of this
    // class takes effect on construction and must be gone before another is made.
    InputMethod() { inUse() = this; }
    ~InputMethod() override { inUse() = nullptr; }

    void compose(const QString& text) {
        // Remembered besides being shown: the field has it only as a composition, and commit() is
        // what turns it into text.
        kept_ = text;
        send(text);
    }
    void giveUp() {
        // When set to Forgets, the text stays in kept_ though the field no longer shows it. A
        // commit() after this would bring it back, whereas reset() drops it.
        if (atReset != AtReset::Forgets) kept_.clear();
        send("");
    }

    void update(Qt::InputMethodQueries queries) override {
        QInputMethodQueryEvent question(queries);
        // Sent from within update(), so the field has to answer correctly even while it is
        // changing.
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &question);
    }
    void commit() override {
        // Emptied before the event goes out, so a commit or reset that the event sets off finds
        // nothing to send twice.
        if (!kept_.isEmpty()) send("", std::exchange(kept_, {}));
    }
    void reset() override {
        if (atReset == AtReset::Commits) commit();
        // Put aside for commitLate(), when the focus may already be somewhere else.
        if (atReset == AtReset::CommitsLate) late_ = kept_;
        kept_.clear();
    }
    void commitLate() {
        // Goes to whatever has the focus by now, which need not be the field the text was composed
        // in.
        if (!late_.isEmpty()) send("", std::exchange(late_, {}));
    }

    enum class AtReset { Forgets, Commits, CommitsLate } atReset{};

private:
    static QPlatformInputContext*& inUse() {
        return QInputMethodPrivate::get(QGuiApplication::inputMethod())->testContext;
    }
    static void send(const QString& shown, const QString& taken = {}) {
        // The first text is shown as being composed; the commit string set below is what really
        // enters the field.
        QInputMethodEvent event(shown, {});
        event.setCommitString(taken);
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &event);
    }

    QString kept_;
    QString late_;
};

struct TextInputTest : testing::Test {
    TextInputTest() {
        Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({375, 667});
        Clock::advance(1ms); // the window becomes the active one
        window.renderNow();
        for (TextInput* input : std::initializer_list<TextInput*>{field, second, area}) {
            input->shouldChange = [this](int start, int length, const QString& replacement) {
                // "3+1 " means that one letter at index 3 is to be replaced by nothing.
                asked << QString("%1+%2 %3").arg(start).arg(length).arg(replacement);
                return agrees;
            };
            input->onChange = [this] { ++changes; };
        }
    }
    ~TextInputTest() override {
        // The window is shared, so the page leaves it with all its inputs before the clock is
        // released.
        page->removeFromSuperview();
        Clock::advance(1ms);
        Clock::release();
    }
    // Reading empties the list, so the next call gives just what was asked since.
    std::string question() { return hands::joined(std::exchange(asked, {})); }

    Window& window = Window::shared();
    View* page = window.rootView()->add<View>(QRectF(0, 0, 375, 667));
    TextField* field = page->add<TextField>(QRectF(20, 20, 300, 40), "用户名");
    TextField* second = page->add<TextField>(QRectF(20, 80, 300, 40), "密码");
    TextArea* area = page->add<TextArea>(QRectF(20, 140, 300, 40), "评论");
    QStringList asked;
    QStringList told;
    bool agrees = true;
    int changes = 0;
};

TEST_F(TextInputTest, EveryKindOfChangeIsAskedForFirst) {
    const auto shortcut = [](int key) { hands::press(key, {}, Qt::ControlModifier); };
    const struct {
        const char* what;
        std::function<void()> change;
        std::string question;
        QString text;
    } cases[] = {
        {"typed", [] { hands::type("x"); }, "4+0 x", "aabbx"},
        {"one of equal letters", [] { hands::press(Qt::Key_Home), hands::type("a"); }, "0+0 a",
         "aaabb"},
        {"erased", [] { hands::press(Qt::Key_Backspace); }, "3+1 ", "aab"},
        {"pasted", [] { hands::paste("数学"); }, "4+0 数学", "aabb数学"},
        {"composed", [] { hands::compose("shu", "数"); }, "4+0 数", "aabb数"},
        {"over a selection", [&] { shortcut(Qt::Key_A), hands::type("a"); }, "0+4 a", "a"},
        {"cut", [&] { shortcut(Qt::Key_A), shortcut(Qt::Key_X); }, "0+4 ", ""},
        {"inserted", [&] { InputPanel::shared().input()->insert("[笑]"); }, "4+0 [笑]", "aabb[笑]"},
    };
    for (TextInput* input : std::initializer_list<TextInput*>{field, area}) {
        hands::tap(input->frame().center());
        ASSERT_TRUE(input->isFocused());
        for (const auto& each : cases) {
            for (const bool agreed : {false, true}) {
                agrees = agreed;
                changes = 0;
                // Puts the cursor at the end, which is why most cases start at 4. It neither asks
                // nor counts as a change, or the checks below would find more than one.
                input->setText("aabb");
                each.change();
                EXPECT_EQ(question(), each.question) << each.what;
                // A refused change leaves the text as it was, also where a selection was to be
                // replaced or cut.
                EXPECT_EQ(input->text(), agreed ? each.text : "aabb") << each.what;
                EXPECT_EQ(changes, agreed ? 1 : 0) << each.what;
            }
        }
    }
}

TEST_F(TextInputTest, WhoIsAskedMaySetAnotherText) {
    for (TextInput* input : std::initializer_list<TextInput*>{field, area}) {
        for (const bool agreed : {false, true}) {
            input->setText("");
            input->focus();
            // By the time the composed letter comes there are three letters, so the text is
            // replaced inside the question. The answer must not matter then: on a yes the letter
            // is not added to "full".
            input->shouldChange = [&](int, int, const QString&) {
                if (input->text().size() < 3) return true;
                input->setText("full");
                return agreed;
            };
            hands::type("abc");
            hands::compose("shu", "数");
            EXPECT_EQ(input->text(), "full");
            // Lets the next letter in unasked, and it must land behind the text that was set from
            // inside the question.
            input->shouldChange = {};
            hands::type("!");
            EXPECT_EQ(input->text(), "full!");
        }
    }
}

TEST_F(TextInputTest, WhatIsComposedCountsWhenSheGoesOnAndNotOnceItIsGivenUp) {
    InputMethod method;
    const struct {
        const char* how;
        std::function<void()> leave;
    } ways[] = {
        {"taps elsewhere",
         [] {
             hands::tap({187, 600});
         }},
        {"taps another field", [&] { hands::tap(second->frame().center()); }},
        {"presses Tab", [] { hands::press(Qt::Key_Tab, "\t"); }},
        {"presses Return", [] { hands::press(Qt::Key_Return, "\r"); }},
        {"is led on", [&] { second->focus(); }},
        {"stops typing", [] { InputPanel::shared().dismiss(); }},
    };
    for (const auto& [how, leave] : ways) {
        // The lowest bit says whether the composition is given up and the rest picks how the
        // method behaves at a reset: 3 is given up with Commits, 4 is kept with CommitsLate.
        for (const int kind : {0, 1, 2, 3, 4, 5}) {
            const bool givesUp = kind & 1;
            method.atReset = InputMethod::AtReset(kind / 2);
            field->setText("");
            field->focus();
            hands::type("1");
            method.compose("月");
            // What is being composed is shown but is not part of the text yet.
            EXPECT_EQ(field->text(), "1");
            if (givesUp) method.giveUp();
            bool isThere = false;
            // Looked at inside onEnd, because whoever is told that editing is over reads the text
            // there and then.
            field->onEnd = [&] { isThere = field->text() == (givesUp ? "1" : "1月"); };
            leave();
            method.commitLate();
            // Makes sure that onEnd has run within this round, as it refers to variables that end
            // with it.
            field->unfocus();
            EXPECT_TRUE(isThere) << how << kind << ": " << field->text().toStdString();
            // Text that arrives late must not land in the field that has the focus by then.
            EXPECT_EQ(second->text(), "");
        }
    }
}

TEST_F(TextInputTest, APasswordStaysOutOfTheInputMethod) {
    field->setSecure(true);
    field->focus();
    for (const bool hidden : {true, false}) {
        field->setSecure(hidden);
        QInputMethodQueryEvent question(Qt::ImHints);
        QCoreApplication::sendEvent(QGuiApplication::focusObject(), &question);
        // The hint has to stay when the letters are made visible: showing a password on screen is
        // no reason to let the input method have it.
        EXPECT_TRUE(question.value(Qt::ImHints).toInt() & Qt::ImhHiddenText);
    }
}

TEST_F(TextInputTest, APasswordTakesAccentsWithoutAnInputMethod) {
    field->setSecure(true);
    field->focus();
    for (const char* letter : {"e", " ", "t"}) {
        hands::press(Qt::Key_Dead_Acute);
        // Pressing Shift between the accent and its letter must not lose the accent.
        hands::press(Qt::Key_Shift);
        hands::type(letter);
    }
    hands::type("e");
    // The accent joins "e" to "é", gives a lone "'" with a blank and stands before "t", which
    // cannot carry it. The last "e" is plain, so no accent is left over.
    EXPECT_EQ(field->text(), "é''te");
}

TEST_F(TextInputTest, OneLineTakesNeitherLineBreaksNorTabs) {
    field->focus();
    hands::type("ad");
    hands::press(Qt::Key_Left);
    // Inserted between "a" and "d" as "bc". The "-" typed next shows that the cursor stands behind
    // what was kept and did not move by the length of what was pasted.
    hands::paste("b\r\nc\t\n");
    hands::type("-");
    EXPECT_EQ(field->text(), "abc-d");
}

TEST_F(TextInputTest, BlanksAroundACopiedTextStayOut) {
    field->focus();
    // The blanks at both ends go and the one between the words stays.
    hands::paste("\t 小 雨 \r\n");
    hands::type(" a"); // between words they count
    EXPECT_EQ(field->text(), "小 雨 a");
    const auto pasted = [this](const QString& text) {
        // Selects everything, so that each paste replaces the text before it.
        hands::press(Qt::Key_A, {}, Qt::ControlModifier);
        hands::paste(text);
        return field->text();
    };
    field->setReturnKey(ReturnKey::Search);
    // In a field for searching the blanks at the ends are kept.
    EXPECT_EQ(pasted(" word "), " word ");
    // Set back so that the next result is due to the field being secure and not to its return key.
    field->setReturnKey(ReturnKey::Next);
    field->setSecure(true);
    EXPECT_EQ(pasted(" secret "), " secret ");
}

TEST_F(TextInputTest, NumbersTakeNoBlanks) {
    for (const auto keyboard : {Keyboard::Number, Keyboard::Phone}) {
        field->setText("");
        field->setKeyboard(keyboard);
        field->focus();
        hands::type("138 ");
        // The wide blank used with Chinese text has to go as well as the plain one, and blanks are
        // dropped when typed as well as when pasted.
        hands::paste("0013\u3000");
        hands::type("8000 ");
        EXPECT_EQ(field->text(), "13800138000");
    }
}

TEST_F(TextInputTest, NothingUnseenComesWithWhatIsPasted) {
    const struct {
        Keyboard keyboard;
        QString pasted;
        QString text;
    } cases[] = {
        {Keyboard::Number, "\u202d138\u00a00013\u00a08000\u202c", "13800138000"},
        {Keyboard::Phone, "\ufeff１３８００１３８０００\u200b", "13800138000"},
        {Keyboard::Text, "\u202d13800138000\u202c", "13800138000"},
        {Keyboard::Text, "\u2060\u00a0小\u200e 雨 \u200f", "小 雨"},
        {Keyboard::Text, "小雨👩‍❤️‍👨🏴󠁧󠁢󠁥󠁮󠁧󠁿",
         "小雨👩‍❤️‍👨🏴󠁧󠁢󠁥󠁮󠁧󠁿"},
    };
    field->focus();
    for (const auto& [keyboard, pasted, text] : cases) {
        field->setText("");
        field->setKeyboard(keyboard);
        hands::paste(pasted);
        // The question already holds the cleaned text, so whoever checks its length or content
        // sees what will be inserted.
        EXPECT_EQ(question(), ("0+0 " + text).toStdString());
        EXPECT_EQ(field->text(), text);
    }
}

TEST_F(TextInputTest, AnAreaBreaksItsLinesWhereALetterDid) {
    area->focus();
    hands::type("ad");
    hands::press(Qt::Key_Left);
    // The vertical tab, the form feed, U+2028 and U+0085 each become a line break, and "\r\n"
    // becomes a single one. The bell and U+FFFC vanish, while the tab stays.
    hands::paste("1\v2\u2028\f3\u0085\a\ufffc\t4\r\n");
    hands::type("b");
    EXPECT_EQ(area->text(), "a1\n2\n\n3\n\t4\nbd");
}

TEST_F(TextInputTest, HiddenEntryKeepsTheTextAndShowsNone) {
    field->setSecure(true);
    field->focus();
    hands::type("secret");
    EXPECT_EQ(field->shownText(), "••••••");
    hands::press(Qt::Key_A, {}, Qt::ControlModifier);
    // Set while the whole text is selected, so a copy that went through would replace it.
    QGuiApplication::clipboard()->setText("before");
    hands::press(Qt::Key_C, {}, Qt::ControlModifier);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "before");
    field->setSecure(false);
    EXPECT_EQ(field->shownText(), "secret");
}

TEST_F(TextInputTest, ReturnAndTabLeadFromFieldToField) {
    field->onBegin = [&] { told << "begin 1"; };
    field->onEnd = [&] { told << "end 1"; };
    second->onBegin = [&] { told << "begin 2"; };
    // Return moves on by way of this callback; Tab and Shift+Tab go from field to field without
    // it.
    field->onReturn = [&] {
        second->focus();
        return true;
    };
    InputPanel::shared().willHide.connect(page, [&](double) { told << "panel hides"; });

    hands::tap(field->frame().center());
    hands::press(Qt::Key_Return, "\r");
    EXPECT_TRUE(second->isFocused());
    hands::press(Qt::Key_Backtab, {}, Qt::ShiftModifier);
    EXPECT_TRUE(field->isFocused());
    hands::press(Qt::Key_Tab, "\t");
    EXPECT_TRUE(second->isFocused());
    InputPanel::shared().dismiss();
    EXPECT_FALSE(second->isFocused());
    // "panel hides" comes once, at the very end: moving from one field to another does not hide
    // the panel in between.
    EXPECT_EQ(hands::joined(told), "begin 1, end 1, begin 2, begin 1, end 1, begin 2, panel hides");

    area->focus();
    hands::type("a");
    hands::press(Qt::Key_Return, "\r");
    hands::type("b");
    EXPECT_EQ(area->text(), "a\nb");
}

TEST_F(TextInputTest, TheInputPanelSaysWhereItWillBe) {
    QList<QRectF> frames;
    InputPanel::shared().willChangeFrame.connect(
        page, [&](const QRectF& frame, double) { frames << frame; });
    View emoji({0, 0, 0, 180});
    area->focus();
    // The view is stretched to the window's width and keeps its height, so it starts at 667 - 180
    // = 487.
    area->setInputView(&emoji);
    EXPECT_EQ(emoji.superview(), window.rootView());
    EXPECT_EQ(emoji.frame(), QRectF(0, 487, 375, 180));
    area->setInputView(nullptr);
    EXPECT_EQ(emoji.superview(), nullptr);
    // Without a view of its own the panel has no height and lies on the bottom edge. That is told
    // on focus and again when the view is taken away.
    EXPECT_EQ(frames, QList<QRectF>({{0, 667, 375, 0}, {0, 487, 375, 180}, {0, 667, 375, 0}}));

    area->setInputView(&emoji);
    // The view must leave the window together with the area it served, since it is a local that
    // ends with this test.
    area->removeFromSuperview();
    EXPECT_EQ(emoji.superview(), nullptr);
}

TEST_F(TextInputTest, SheGoesOnBehindWhatStandsThereWhenItOpens) {
    auto* opened = page->add<TextArea>(QRectF(20, 200, 300, 40));
    opened->setText("写到");
    opened->focus();
    hands::type("一半");
    EXPECT_EQ(opened->text(), "写到一半");
}

TEST_F(TextInputTest, ALongLineAtRestShowsItsStartAndEndsInDots) {
    field->focus();
    // Far wider than the field's 300 points, so while it is typed the start scrolls out of sight.
    hands::type(QString(60, u'长'));
    window.renderNow();
    second->focus();
    window.renderNow();
    const View* label = field->subviews().front();
    EXPECT_FALSE(label->isHidden());
    // Five points from the field's left edge, on the first letter as the label shows it at rest.
    // The cursor must go by that picture and not by where the text would be scrolled to for its
    // end.
    hands::tap({25, 40});
    EXPECT_TRUE(label->isHidden());
    hands::type("很");
    EXPECT_EQ(field->text().indexOf("很"), 0) << "the tap was on the first letter";
}

TEST_F(TextInputTest, AFingerPutsTheCursorWhereItTapsAndItsSecondTapSelectsTheWord) {
    for (TextInput* input : std::initializer_list<TextInput*>{field, area}) {
        // In the field the text is too long to fit, so what is seen depends on how it is scrolled;
        // the area has a short one.
        input->setText(input == field ? "one two " + QString(90, u'x') : "one two");
        window.renderNow();
        const QPointF first = input->frame().topLeft() + QPointF(20, 20);
        finger::tap(first);
        ASSERT_TRUE(input->isFocused());
        hands::type("-");
        EXPECT_LT(input->text().indexOf("-"), 5) << "the text as she saw it";
        hands::press(Qt::Key_Backspace);
        // Long enough that the next tap counts as a first one again.
        Clock::advance(1s);

        // The second tap selects "one", so the "1" replaces the whole word.
        for (int i = 0; i < 2; ++i) finger::tap(first);
        hands::type("1");
        EXPECT_TRUE(input->text().startsWith("1 two")) << input->text().toStdString();

        Clock::advance(1s);
        InputMethod method;
        hands::press(Qt::Key_End);
        method.compose("月");
        // The tap is far from the composed letter, which has to be taken in at the end before the
        // cursor moves.
        finger::tap(first);
        EXPECT_TRUE(input->text().endsWith("月")) << "it was composed there";
    }
}

TEST_F(TextInputTest, AFingerScrollsALongAreaWhereAMouseSelects) {
    area->setText(QStringList(20, "line").join("\n"));
    area->setHeight(100);
    area->focus();
    window.renderNow();
    // The focused item moves inside the area as it scrolls, so its y tells how far: it grows when
    // the text is pulled down.
    const auto top = [this] { return area->window()->activeFocusItem()->y(); };
    const double end = top();
    const QPointF from = area->frame().center();
    finger::drag(from, from + QPointF(0, 40));
    // The text follows the finger's 40 points, give or take what the drag needs to be recognized.
    EXPECT_NEAR(top(), end + 40, 7);
    hands::type("!");
    EXPECT_TRUE(area->text().endsWith("line!")) << "the cursor stays";

    hands::drag(from, from - QPointF(0, 30));
    hands::type("x");
    // Twenty lines of 4 letters with 19 breaks make 99, and "!" makes 100. To end below 99 with
    // the "x" added, at least three letters must have been selected.
    EXPECT_LT(area->text().size(), 99) << "what was selected is replaced";
}

TEST_F(TextInputTest, LettersAreShownAsALabelDoes) {
    for (TextInput* input : std::initializer_list<TextInput*>{field, area}) {
        input->focus();
        const auto* item = input->window()->activeFocusItem();
        for (const QString text :
             {"It’s “so”", "他说“好”", "☀️", "1️⃣ 基础 👩‍❤️‍👨"}) {
            const auto expect = [&](const QString& shown) {
                const double width = measure(shown, systemFont(14)).width();
                // The width is compared with that of the same text measured in the system font at
                // 14, and the cursor, being at the end, must stand at that width. A letter drawn
                // in another font would shift both.
                EXPECT_NEAR(item->property("contentWidth").toDouble(), width, 1);
                EXPECT_NEAR(item->property("cursorRectangle").toRectF().x(), width, 1);
            };
            input->setText("");
            hands::paste(text);
            expect(text);
            // Composed text joins what is there, so the widths must still agree after it is taken
            // in and again when the text is set from code.
            hands::compose("shu", "数");
            expect(text + "数");
            input->setText(text);
            expect(text);
        }
    }
}

TEST_F(TextInputTest, WhatIsComposedBehindAPictureIsSeen) {
    area->focus();
    hands::paste("1️⃣");
    InputMethod method;
    method.compose("月");
    const QImage moon = window.picture(1);
    method.compose("日");
    // Neither letter is committed, so the pictures differ only if the composition itself is drawn.
    EXPECT_NE(window.picture(1), moon);
}

TEST_F(TextInputTest, AnAreaGrowsWithItsLinesAndThenScrolls) {
    double told = 0;
    area->willChangeHeight = [&](double height) {
        told = height;
        // The callback comes before the change: the area still has its old height.
        EXPECT_NE(area->height(), height);
    };
    area->setGrows(1, 4);
    window.renderNow();
    const double one = area->height();
    area->focus();
    hands::type("1");
    hands::press(Qt::Key_Return, "\r");
    hands::type("2");
    const double line = area->height() - one;
    InputMethod method;
    // Thirty wide letters do not fit on a line of 300, so text that is only being composed makes
    // the area grow too, and giving it up takes that back.
    method.compose(QString(30, u'长'));
    EXPECT_GT(area->height(), one + line);
    method.giveUp();
    EXPECT_EQ(area->height(), one + line);
    EXPECT_GT(line, 10);
    EXPECT_EQ(told, area->height());
    // Makes six lines, of which four are allowed: the height stops at one line plus three more and
    // the rest is scrolled.
    hands::paste("\n3\n4\n5\n6");
    EXPECT_NEAR(area->height(), one + 3 * line, 1);
    EXPECT_GT(area->contentHeight(), area->height());
    // Text set from code also changes the height, here back to the minimum of one line.
    area->setText("");
    EXPECT_EQ(area->height(), one);
}

} // namespace
} // namespace ui
