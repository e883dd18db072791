/*
 * Checks how recorded annotation commands become annotations, and how those end up on a view, in a
 * page picture or under the pointer. XML goes through read() to the parser and on to a document
 * view, or through VodCreateDoc straight into an image. The view tests compare annotation ids and
 * whole snapshots, the picture test single pixels.
 */
#include <gtest/gtest.h>

#include <QFile>
#include <QPainter>

#include "kit/base/core/SharedBytes.h"
#include "kit/replay-facade/documents/OVVodDocSwfView.h"
#include "kit/replay-facade/documents/QdDrawingTools.h"
#include "kit/replay-facade/documents/VodAnnoXMLParseOperation.h"
#include "kit/replay-facade/documents/VodCreateDoc.h"

namespace {

QByteArray module(const QByteArray& commands) {
    return R"(<?xml version="1.0" encoding="UTF-8"?><module name="annotation">)" + commands +
           "</module>";
}

OVAnnos read(const QByteArray& commands) {
    return VodAnnoXMLParseOperation(module(commands)).main();
}

// Six commands give three annotations. The point "3" is dropped because it is no pair, type 7
// gives nothing here, and type 10 continues the stroke with the same id and ends it. The
// mismatched tag in the last command stops the reading but keeps what came before.
TEST(SwfAnnotations, AreReadByKindUpToAnError) {
    const OVAnnos annos = read(
        R"(<command type="2" id="1" color="#ff0000,0" linesize="300" flag="begin"><p> 1.5,2 </p><p>3</p></command>)"
        R"(<command type="7" id="2"><p>0,0</p><ep>1,1</ep></command>)"
        R"(<command type="4" id="3" color="#00ff00,0" fontsize="20">not<p>5,6</p> 注意 </command>)"
        R"(<command type="5" id="4" color="#0000ff"><p>10,10</p><ep>4,2</ep></command>)"
        R"(<command type="10" id="1" flag="end"><p>3,4</p></command>)"
        R"(<command type="6" id="5"><p>0,0</ep></command>)");

    ASSERT_EQ(annos.size(), 3);
    const auto& stroke = *annos[0]->as<OVAnnoFreePenEx>();
    EXPECT_EQ(stroke.points, QList<QPointF>({{1.5, 2}, {3, 4}}));
    EXPECT_EQ(stroke.stepType, OVAnnoFreePenEx::End);
    // The size is kept in one byte: 300 - 256 = 44.
    EXPECT_EQ(stroke.lineSize, 44);
    EXPECT_EQ(stroke.lineColor.rgba(), 0x80ff0000);
    const auto& words = *annos[1]->as<OVAnnoText>();
    // Only the text after the point counts, without the spaces around it.
    EXPECT_EQ(words.text, "注意");
    EXPECT_EQ(words.textColor.rgba(), 0xff00ff00);
    const auto& circle = *annos[2]->as<OVAnnoCircle>();
    // The size is end minus start, 4 - 10 and 2 - 10, and stays negative when the circle was drawn
    // up and to the left. Its colour has no part after a comma and so isn't valid.
    EXPECT_EQ(circle.rect, QRectF(10, 10, -6, -8));
    EXPECT_FALSE(circle.lineColor.isValid());
}

TEST(SwfAnnotations, OneJoinsThePageAndSeveralReplaceIt) {
    const ui::Owned<OVVodDocSwfView> view(new OVVodDocSwfView);
    const auto after = [&](const QByteArray& commands) {
        view->vodDrawAnnos(read(commands));
        std::string ids;
        for (const auto& anno : view->docPage()->annos) ids += std::to_string(anno->annoID);
        return ids;
    };
    // Drawn before there is a page, so 9 must not turn up in any list below.
    view->vodDrawAnnos(read(R"(<command type="6" id="9"/>)"));
    view->drawPage({}, 0, 0, {});

    EXPECT_EQ(after(R"(<command type="6" id="1"/>)"), "1");
    // Two at once replace the 1 that was there, and the single one after them is added at the end.
    EXPECT_EQ(after(R"(<command type="6" id="3"/><command type="6" id="2"/>)"), "32");
    EXPECT_EQ(after(R"(<command type="6" id="1"/>)"), "321");
    // Names the id to remove, and 0 removes all. The command itself leaves no annotation, so
    // neither 4 nor 5 is listed.
    EXPECT_EQ(after(R"(<command type="3" id="4" removed="2"/>)"), "31");
    EXPECT_EQ(after(R"(<command type="3" id="5" removed="0"/>)"), "");
}

TEST(RecordedDocument, ShowsItsPagesWithWhatWasDrawnOnThem) {
    OVVodDocument document;
    // The remainder picks the sample, page1 for 4 and page4 for 7. The ids have a gap because
    // currentPageIndex counts positions, so index 1 means page 7.
    for (const int id : {4, 7}) {
        QFile file(QString(SAMPLE_RECORDS "/parts/page%1.swf").arg(id % 4 + 1));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const auto page = std::make_shared<OVDocPage>();
        page->pageWidth = 960;
        page->pageHeight = 540;
        page->pageData = share(file.readAll().toStdString());
        document.pages[quint32(id)] = page;
    }
    const ui::Owned<OVVodDocSwfView> view(new OVVodDocSwfView({0, 0, 480, 270}));
    const auto showing = [&](int index) {
        document.currentPageIndex = index;
        view->drawDocument(document);
        return view->snapshot(1);
    };
    const QImage nothing = view->snapshot(1);
    const QImage blank = showing(0);
    // Goes to the page now showing and stays with it: page 7 looks different, and turning back
    // brings the rectangle again.
    view->vodDrawAnnos(read(
        R"(<command type="6" id="1" color="#ff0000,1" linesize="9"><p>9,9</p><ep>900,500</ep></command>)"));
    const QImage drawn = view->snapshot(1);
    EXPECT_NE(drawn, blank);
    EXPECT_NE(showing(1), drawn);
    EXPECT_EQ(showing(0), drawn);
    // There is no third page yet, so the view keeps what it shows. Once page 8 exists but has
    // nothing to show, the view goes empty instead.
    EXPECT_EQ(showing(2), drawn);

    document.pages[8] = nullptr;
    EXPECT_EQ(showing(2), nothing);
    // Puts a drawn page back first, so that the empty view below can't be left over from the check
    // before.
    showing(0);
    document.pages[8] = std::make_shared<OVDocPage>(); // its bytes haven't come
    EXPECT_EQ(showing(2), nothing);
}

TEST(PictureAnnotations, ArePaintedIntoThePage) {
    constexpr QRgb red = 0xffff0000, white = 0xffffffff;
    // Points are on a document of 100 by 100, whatever the size of the picture. Red at half
    // strength over white gives 0xffff8080, and a missing colour gives black. An unreadable
    // colour, broken XML, an unknown type and a dashed line of almost no width over a huge length
    // must all leave the page white.
    const struct {
        QByteArray command;
        QPoint at;
        QRgb seen;
    } cases[] = {
        {R"(type="2" color="#ff0000,0" linesize="6"><p>0,50</p><p>90,50</p>)", {40, 50}, red},
        {R"(type="2" color="0xff0000,1" linesize="6"><p>0,50</p><p>90,50</p>)",
         {40, 50},
         0xffff8080},
        {R"(type="6" color="#FF0000" linesize="4"><p>90,90</p><ep>10,10</ep>)", {10, 50}, red},
        {R"(type="5" linesize="4"><p>10,10</p><ep>90,90</ep>)", {50, 10}, 0xff000000},
        {R"(type="7" style="1" color="#ff0000" linesize="2"><p>0,50</p><ep>90,50</ep>)",
         {12, 50},
         white},
        {R"(type="8" style="2" color="#ff0000" linesize="3"><p>0,50</p><ep>90,50</ep>)",
         {84, 44},
         red},
        {R"(type="4" color="#ff0000" fontsize="60" text="■"><p>0,0</p><ep>90,90</ep>)",
         {30, 45},
         red},
        {R"(type="1"><p>20,20</p>)", {35, 35}, 0xffe53935},
        {R"(type="6" color="red" linesize="4"><p>10,10</p><ep>90,90</ep>)", {10, 50}, white},
        {R"(type="6" linesize="4"><p>10,10</p><ep>90,90</ep><open>)", {10, 50}, white},
        {R"(type="7" style="1" linesize="1e-9"><p>0,50</p><ep>60000,50</ep>)", {5, 50}, white},
        {R"(type="9">)", {5, 5}, white},
    };
    QImage page(50, 50, QImage::Format_RGB32);
    page.fill(Qt::white);
    VodCreateDoc document;
    for (const auto& [command, at, seen] : cases) {
        // Starts again from the white page, so no case sees the paint of the one before.
        document.addDocInfo({100, 100}, page);
        document.addAnnotaion(module("<command " + command + "</command>"));
        const QImage& painted = document.currentImage();
        // Scales the point to the picture: if that is 50 wide, 40,50 becomes 20,25.
        EXPECT_EQ(painted.pixel(at * (painted.width() / 100.0)), seen) << command.toStdString();
    }
}

TEST(DrawingTools, KnowWhereTheyAreAlsoAtAnotherScale) {
    // Takes the tool by reference, so each keeps its own kind of outline. Both points are tested
    // after the path was rebuilt for scale 2, and the miss lies near the hit, 13 away for the
    // rectangle, so too generous a margin fails as well.
    const auto check = [](QdDrawingTool&& tool, const QPointF& hit, const QPointF& missed) {
        tool.setInitialPoint({100, 100});
        tool.moveFromPoint({100, 100}, {50, 50});
        tool.reGetPath(2);
        EXPECT_TRUE(tool.isContaintPoint(hit)) << typeid(tool).name();
        EXPECT_FALSE(tool.isContaintPoint(missed)) << typeid(tool).name();
    };
    check(QdDrawingPenTool(), {55, 55}, {50, 60});
    check(QdDrawingLineTool(), {300, 310}, {150, 170});
    check(QdDrawingRectangleTool(), {97, 150}, {110, 150});
    check(QdDrawingEllipseTool(), {102, 150}, {110, 150});
    check(QdDrawingWordTool(), {290, 290}, {310, 290});
    check(QdDrawingPointTool(), {125, 125}, {95, 125});
}

} // namespace
