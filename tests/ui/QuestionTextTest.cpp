/*
 * Checks how a list of text and picture entries becomes lines, and how those lines are drawn. The
 * first tests look only at what the parser returns: the text, the places of the pictures and the
 * height. The fixture then puts a view on the shared window and serves its pictures from a local
 * service. What was drawn is read back as the colour of one pixel, so the arrival of a picture and
 * the next try after a failure are seen from outside.
 */
#include <gtest/gtest.h>

#include <QBuffer>
#include <QCoreApplication>

#include "local-service/http/Service.h"
#include "platform/view/base/Window.h"
#include "support/WaitFor.h"
#include "ui/text/CTDisplayView.h"
#include "ui/text/CTFrameParser.h"

namespace {

QVariantMap words(const QString& text) { return {{"type", "txt"}, {"value", text}}; }

// Sizes are variants because the entries may hold numbers or strings, as in 300 beside "150".
QVariantMap picture(const QString& url, const QVariant& width, const QVariant& height) {
    return {{"type", "img"}, {"value", url}, {"w", width}, {"h", height}};
}

TEST(QuestionText, LeavesRoomForItsPictures) {
    // Two texts and four pictures come out of these nine entries. The video, the bare string and
    // the text without a value leave nothing behind, while a picture without a size still gets its
    // place.
    const QVariantList content{words("已知"),
                               picture("first", 300, "150"),
                               picture("second", "30", 60),
                               QVariantMap{{"type", "video"}, {"value", "没有"}},
                               "不是字典",
                               words("求"),
                               QVariantMap{{"type", "img"}, {"value", "without size"}},
                               picture("hostile", "1e999", "-1e999"),
                               QVariantMap{{"type", "txt"}}};
    const auto data = CTFrameParser::parseArray(content, {.width = 345});

    // Each picture stands in the text as one U+FFFC, so a picture's position is an index into this
    // string: 2 and 3 come right after the two characters of the first text.
    EXPECT_EQ(data.content().text(), QString("已知%1%1求%1%1").arg(QChar(0xFFFC)));
    const auto& images = data.imageArray();
    ASSERT_EQ(images.size(), 4u);
    const auto& line = data.ctFrame().lines()[0];
    EXPECT_EQ(images[0].position, 2);
    // Pictures are laid out at a third of their size with 2 added to the height: 300 by 150 gives
    // 100 by 50 + 2, and 30 by 60 gives 10 by 20 + 2.
    EXPECT_EQ(images[0].imagePosition.size(), QSizeF(100, 52));
    EXPECT_EQ(images[0].imagePosition.bottom(), line.origin.y() + 2);
    EXPECT_EQ(images[1].position, 3);
    EXPECT_EQ(images[1].imagePosition.size(), QSizeF(10, 22));
    EXPECT_NEAR(images[1].imagePosition.left(), images[0].imagePosition.right(), 0.1);
    EXPECT_EQ(images[2].imagePosition.size(), QSizeF(0, 2));
    EXPECT_EQ(images[3].imageURL, "hostile");
    // "1e999" is beyond the range of a double, and it must not blow up the height of the whole
    // text.
    EXPECT_LT(data.height(), 200);
}

TEST(QuestionText, ShowsAllOfAPictureThatIsWiderThanALine) {
    const auto data =
        CTFrameParser::parseArray({words("如图"), picture("wide", 1800, 600)}, {.width = 300});
    const QRectF place = data.imageArray()[0].imagePosition;
    EXPECT_EQ(place.left(), 0);
    // A third of 1800 by 600 is 600 by 200, twice as wide as the line, so both sides are halved:
    // 300 by 100 + 2.
    EXPECT_EQ(place.size(), QSizeF(300, 102));
}

TEST(QuestionText, AnEndlessPictureLeavesWhatComesBelowItInReach) {
    // Fitting the width alone would tame only the last case, where 5e9 * 300 / 1e9 is 1500. The
    // widths 1 and 300 already fit, so the height needs a limit of its own.
    for (const double width : {1, 300, 1'000'000'000}) {
        const auto picture = ::picture("endless", width, 5e9);
        EXPECT_LT(CTFrameParser::parseArray({picture}, {.width = 300}).height(), 10'000) << width;
    }
}

TEST(QuestionText, IsAsHighAsItsLines) {
    EXPECT_EQ(CTFrameParser::parseArray({}, {}).height(), 0);
    EXPECT_TRUE(CTFrameParser::parseContent("", {}).ctFrame().lines().empty());

    const QString text = "实践是检验真理的唯一标准，也是认识的来源。";
    const auto tight = CTFrameParser::parseContent(text, {.lineSpace = 0});
    const auto wide = CTFrameParser::parseContent(text, {.lineSpace = 8});
    const auto lines = double(tight.ctFrame().lines().size());
    EXPECT_EQ(lines, 2);
    // Two lines have one gap between them, so 8 is added once and not once for each line.
    EXPECT_NEAR(wide.height(), tight.height() + (lines - 1) * 8, 0.01);
}

struct QuestionPictures : testing::Test {
    // The members below are initialised before this body runs, so the view is already in the
    // window when it is shown.
    QuestionPictures() {
        window.show({375, 667});
        QBuffer png;
        QImage red(30, 30, QImage::Format_RGB32);
        red.fill(Qt::red);
        red.save(&png, "PNG");
        service.answer("/red.png", {.type = "image/png", .body = png.data()});
        // Arrives as a PNG by its type but cannot be decoded, which is a different failure from an
        // address without an answer.
        service.answer("/text.png", {.type = "image/png", .body = "no picture"});
    }
    // The window is shared and outlives the fixture, so the view has to be taken out of it.
    ~QuestionPictures() override { view->removeFromSuperview(); }

    void show(const QString& name) {
        // 300 by 294 becomes 100 by 98 + 2, a square whose middle is the point (50, 50) that
        // color() reads.
        const auto data = CTFrameParser::parseArray(
            {picture("http://" + service.address() + name, 300, 294)}, {.width = 300});
        view->setData(data);
        view->setSize({300, data.height()});
    }
    /// What is seen in the middle of the picture.
    QColor color() { return window.picture(1).pixelColor(50, 50); }

    local::Service service;
    ui::Window& window = ui::Window::shared();
    CTDisplayView* view = window.rootView()->add<CTDisplayView>();
};

TEST_F(QuestionPictures, AreDrawnWhenTheyArrive) {
    show("/red.png");
    const QColor before = color();
    waitFor([&] { return color() != before; });
    EXPECT_EQ(color(), QColor(Qt::red));

    view->setData(CTFrameParser::parseContent("字", {}));
    EXPECT_EQ(color(), before) << "the next text replaces text and pictures";
}

TEST_F(QuestionPictures, ThatDontComeAreAskedForAgainWhenTheTextIsDrawnAgain) {
    for (const QString name : {"/text.png", "/missing.png"}) {
        show(name);
        const QColor before = color();
        waitFor([&] { return service.requests(name).size() == 1; });
        waitFor([&] {
            view->setNeedsDisplay();
            // The colour is thrown away here: color() is called because it makes the window draw,
            // and drawing is what asks for the picture a second time.
            return color(), service.requests(name).size() == 2;
        });
        EXPECT_EQ(color(), before);
    }
}

} // namespace
