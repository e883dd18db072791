/*
 * Feeds markup, sentences and touches to the chat text classes and compares the styles, pictures
 * and links that come out with written values. read() flattens what a parser makes into two short
 * strings, so a case fits on one row of a table. The label tests lay a label over a view that
 * takes taps too; both write to the same list, which shows who got a touch. tap() empties that
 * list, so its answer covers one touch only.
 */
#include <gtest/gtest.h>

#include "platform/view/base/Gesture.h"
#include "platform/view/base/Window.h"
#include "support/Hands.h"
#include "ui/text/LXAttributedLabel.h"

namespace {

using hands::joined;

/// The text with its colours, "black:一 red:二", and the pictures "name 20x18@0".
std::pair<std::string, std::string> read(const QString& markup) {
    MarkupParser parser;
    const auto text = parser.attrStringFromMarkup(markup);
    QStringList parts;
    for (const auto& stretch : text.stretches()) {
        const QString part = text.text().mid(stretch.start, stretch.length);
        if (stretch.style.color) parts << stretch.style.color->name() + ":" + part;
    }
    QStringList images;
    for (const auto& image : parser.images) {
        images << QString("%1 %2x%3@%4")
                      .arg(image.fileName)
                      .arg(image.width)
                      .arg(image.height)
                      .arg(image.location);
        // Each picture holds its place in the text with one character, U+FF0D, and location is the
        // index of it.
        EXPECT_EQ(text.text()[image.location], QChar(0xFF0D));
    }
    EXPECT_TRUE(text.text().endsWith(' '));
    return {joined(parts), joined(images)};
}

TEST(ChatMarkup, IsReadHoweverBrokenItIs) {
    // A font colour lasts until another replaces it; the closing tag doesn't bring the old one
    // back, so 三 stays red in the first case. An unknown colour leaves the earlier one, while of
    // two src the last counts. Tag names must be in small letters: IMG and Font do nothing. A src
    // that leads out of the folder gives an empty name but keeps its place. An entity is read
    // without its semicolon, which then stays in the text. What follows an unclosed < is lost, as
    // the 5 in "3 < 5".
    const struct {
        QString markup;
        std::string text;
        std::string images;
    } cases[] = {
        {"一<font color=\"red\">二</font>三", "#000000:一, #ff0000:二, #ff0000:三", ""},
        {"<font color='lightGray' color='delete'>一", "#aaaaaa:一", ""},
        {"<font color='darkGray'>一", "#555555:一", ""},
        {"<img width='20' height='18' src='a.gif'>", "", "a.gif 20x18@0"},
        {"一二<img src='a.gif'>三<img src='b' src='c' width='x' height='-5'>",
         "#000000:一二, #000000:三", "a.gif 0x0@2, c 0x-5@4"},
        {"<IMG src='a'><span>一</span><Font color='red'>二", "#000000:一, #000000:二", ""},
        {"<img src='../../settings.json'><img src='..'>", "", " 0x0@0,  0x0@1"},
        {"1 &lt 2 &gt; 0", "#000000:1 < 2 >; 0", ""},
        {"一\n二<b>\n三\n", "#000000:一\n二, #000000:\n三", ""},
        {"3 < 5", "#000000:3 ", ""},
        {"一<b <font color='red'>二<img src='a'", "#000000:一, #000000:二", ""},
        {"", "", ""},
    };
    for (const auto& [markup, text, images] : cases) {
        EXPECT_EQ(read(markup), std::pair(text, images)) << markup.toStdString();
    }
}

TEST(ChatMarkup, KeepsItsStyleFromTextToText) {
    MarkupParser parser;
    parser.attrStringFromMarkup("<font strokeColor='gray' face='Palatino-Roman'><img src='a'>");
    // Naming a stroke colour is enough to switch the stroke on; none sets the width back to 0
    // below.
    EXPECT_EQ(parser.strokeWidth, -2);
    EXPECT_EQ(parser.strokeColor, ui::rgb(128, 128, 128));
    EXPECT_EQ(parser.font, "Palatino-Roman");
    EXPECT_EQ(parser.color, QColor(Qt::black)) << "strokeColor isn't color";
    // The same parser goes on: its pictures add up over both calls, so the count is 2 in the end.
    parser.attrStringFromMarkup("<font strokeColor='none'><img src='b'>");
    EXPECT_EQ(parser.strokeWidth, 0);
    EXPECT_EQ(parser.images.size(), 2u);
}

TEST(TextLinks, AreFoundInChineseSentences) {
    const struct {
        QString text;
        std::string links;
    } cases[] = {
        {"请看http://www.a.com/b?c=1&d=2，谢谢", "http://www.a.com/b?c=1&d=2"},
        {"(https://a.cn:8080/x.) HTTP://localhost", "https://a.cn:8080/x, HTTP://localhost"},
        {"看www.a.com.cn吧，或者a.edu/b。", "http://www.a.com.cn, http://a.edu/b"},
        {"joe@mail.a.com", "mailto:joe@mail.a.com"},
        {"打138 1234 5678或010-12345678", "tel:13812345678, tel:01012345678"},
        {"http://a.com/13812345678 201812345678901 1.5 a.b x.company", "http://a.com/13812345678"},
        {"file:///etc/passwd javascript:alert(1) http:// @a.com", ""},
    };
    for (const auto& [text, links] : cases) {
        QStringList found;
        for (const auto& link : findLinks(text, WebLinks | PhoneNumbers)) found << link.url;
        EXPECT_EQ(joined(found), links) << text.toStdString();
    }
    // Only the kinds asked for are looked for, so a phone number is passed over here.
    EXPECT_TRUE(findLinks("13812345678", WebLinks).empty());
}

struct ChatLabel : testing::Test {
    ChatLabel() {
        platform::Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0)));
        window.show({375, 667});
        // openLink is static and this function holds the test object, so the destructor has to
        // empty it before the object goes.
        LXAttributedLabel::openLink = [this](const QString& url) { opened << url; };
        behind->addGesture<ui::TapGesture>([this] { opened << "behind"; });
        label->setFont(ui::systemFont(10)); // a Chinese character is 10 points wide
    }
    ~ChatLabel() override {
        LXAttributedLabel::openLink = {};
        behind->removeFromSuperview();
        platform::Clock::release();
    }
    std::string tap(double x, double y) {
        platform::Clock::advance(std::chrono::milliseconds(500)); // no double click
        hands::tap({x, y});
        return joined(std::exchange(opened, {}));
    }

    // The order of these members counts: behind is made from window, and label from behind.
    ui::Window& window = ui::Window::shared();
    ui::View* behind = window.rootView()->add<ui::View>(QRectF(0, 0, 375, 667));
    LXAttributedLabel* label = behind->add<LXAttributedLabel>(QRectF(100, 100, 200, 60));
    QStringList opened;
};

TEST_F(ChatLabel, OpensLinksAndLetsOtherTouchesThrough) {
    // The leading space and the line breaks at the end are cut off, so 一二 starts right at the
    // label's left edge.
    label->setText(" 一二www.a.com/三四五六七八九十\r\n\n");
    EXPECT_EQ(label->attributedText().text(), "一二www.a.com/三四五六七八九十");
    // The label starts at 100, 100, so this is 6 points down, within the first line. 一二 takes x
    // 100 to 120 and the link begins at 120: 130 hits it, 110 doesn't.
    const double line = 106;
    EXPECT_EQ(tap(130, line), "http://www.a.com/");
    EXPECT_EQ(tap(110, line), "behind");
    EXPECT_EQ(tap(130, line + 30), "behind");

    label->shouldFollowLink = [](const TextLink& link) { return link.length != 10; };
    EXPECT_EQ(tap(130, line), "");
    label->shouldFollowLink = {};

    hands::drag({130, line}, {115, line});
    hands::drag({130, line}, {130, line + 40});
    EXPECT_EQ(joined(std::exchange(opened, {})), "") << "the finger has left the link";
    // This also ends left of the link, at 114, but after 7 points instead of 15, so it still
    // counts as a tap.
    hands::drag({121, line}, {114, line});
    EXPECT_EQ(joined(std::exchange(opened, {})), "http://www.a.com/") << "it hardly moved";

    label->addCustomLink("https://b.com", 0, 2);
    EXPECT_EQ(tap(110, line), "https://b.com");
    // Setting the very same text again is enough to drop the custom links.
    label->setAttributedText(label->attributedText());
    EXPECT_EQ(tap(110, line), "behind") << "another text has no custom links";
    label->addCustomLink("https://b.com", 0, 2);
    label->setText("一二");
    EXPECT_EQ(tap(110, line), "behind") << "nor has a plain one";
}

TEST_F(ChatLabel, ItsShadowAndHighlightCoverTheColoursOfTheText) {
    // Reads a pixel 6 points down, at a scale of 1, so that points and pixels are the same.
    const auto colorAt = [this](int x) { return label->snapshot(1).pixelColor(x, 6).name(); };
    label->setText("■");
    label->addCustomLink("https://b.com", 0, 1);
    label->setTextShadow(Qt::green, {20, 0});
    label->setHighlightedTextColor(Qt::red);
    // x 5 lies in the square, drawn in the blue of a link; x 25 is the same spot moved by the
    // shadow's 20 points. Highlighting then has to win over the link's blue.
    EXPECT_EQ(colorAt(5), "#0000ff");
    EXPECT_EQ(colorAt(25), "#00ff00");
    label->setHighlighted(true);
    EXPECT_EQ(colorAt(5), "#ff0000");
}

TEST_F(ChatLabel, LeavesRoomForPictures) {
    const auto show = [this](const QString& markup) {
        MarkupParser parser;
        const auto text = parser.attrStringFromMarkup(markup);
        label->setAttString(text, parser.images);
        label->setFont(ui::systemFont(10));
    };
    const auto rects = [this] {
        QStringList found;
        for (const auto& [name, rect] : label->imageInfoArr()) {
            found << QString("%1 %2 %3").arg(name).arg(qRound(rect.x())).arg(rect.y());
            EXPECT_EQ(rect.size(), QSizeF(24, 24));
        }
        return joined(found);
    };
    const QString picture = "<img src='%1' width='24' height='24'>";
    const QString markup = "一" + picture.arg("a") + "二" + picture.arg("b");

    show(markup);
    // 一 takes 10 points, so a starts at 10; its 24 and the 10 of 二 put b at 44.
    EXPECT_EQ(rects(), "a 10 0, b 44 0");
    const double height = label->sizeThatFits({200, 0}).height();
    label->setCenterVertically(true);
    // The picture was at the top, so it moves down by half of the room left in the label's 60
    // points.
    EXPECT_NEAR(label->imageInfoArr()[0].rect.y(), (60 - height) / 2, 1);
    label->setCenterVertically(false);

    // Four short lines come first and push the pictures out of the 60 points, where they aren't
    // reported until the label may extend its bottom.
    show("一\n二\n三\n四\n" + markup);
    EXPECT_EQ(rects(), "") << "below the label";
    label->setExtendBottomToFit(true);
    EXPECT_EQ(label->imageInfoArr().size(), 2u);
    EXPECT_GT(label->imageInfoArr()[0].rect.bottom(), 60);
}

} // namespace
