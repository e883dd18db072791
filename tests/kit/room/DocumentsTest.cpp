/*
 * Checks that a shared document looks the same to everyone in a class, and that its messages keep
 * their byte layout. The fixture has a teacher open a document with three pages and waits until
 * the student has heard of it. The tests then turn pages, draw, drop connections or send raw
 * messages, and compare the events each attendee reports. The last two tests need no server: they
 * decode bytes written by hand and encode them again.
 */
#include "kit/room/doc/DocMessages.h"
#include "kit/room/module/ModuleBase.h"
#include "support/kit/RoomTest.h"
#include "support/kit/WireSamples.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::UnorderedElementsAre;

class Documents : public RoomTest<> {
protected:
    Documents() {
        enterBoth();
        doc = teacher->DocOpen("/home/limits")->id;
        for (const uint32_t id : {0, 1, 2}) {
            KtPage page;
            page.id = id;
            page.bytes = share("p" + std::to_string(id));
            EXPECT_TRUE(teacher->DocTranslateData(doc, page));
        }
        // A second document is refused here, while the pages of the first are still being handed
        // over.
        EXPECT_FALSE(teacher->DocOpen("another"));
        EXPECT_TRUE(teacher->DocTranslateEnd(doc, true));
        EXPECT_TRUE(teacher->DocGotoPage(doc, 1, true));
        // The five events are the opening, the page turn and three ready pages. Waiting for them
        // lets each test start from the same state.
        EXPECT_TRUE(KitClock::passUntil([&] { return student.events.size() == 5; }));
    }

    // Adds one point to a stroke on page 1 and returns whether it was taken.
    bool draw(StrokeStep step, int x) {
        KtAnnoFreepenEx pen;
        pen.stepType = step;
        pen.lineSize = 2;
        pen.points = {{x, 0}};
        return teacher->DocAddAnno(doc, 1, pen);
    }
    static auto annosOf(Attendee& who) { return who->DocGetCurrent()->pages.at(1).annos.GetAll(); }

    uint32_t doc = 0;
};

TEST_P(Documents, PagesAndStepsReachTheClassUntilTheyAreClosed) {
    EXPECT_THAT(student.news(), UnorderedElementsAre("open limits", "page 1 0", "ready p0",
                                                     "ready p1", "ready p2"));
    // The step travels in 16 bits, so 70000 arrives as 70000 - 65536 = 4464.
    teacher->DocGotoAnimation(doc, 1, 70000, true);
    teacher->DocGotoPage(doc, 2, true);
    teacher->DocGotoPage(doc, 1, true);
    // The jump to -3 lands on page 0. Page 1 kept its step while page 2 was shown, but is at 0
    // after this jump.
    teacher->DocGotoPage(doc, -3, true); // going back rewinds
    teacher->DocGotoPage(doc, 1, true);
    // With false the turn stays with the teacher: the student's list below has no sixth event.
    teacher->DocGotoPage(doc, 2, false);
    EXPECT_THAT(news(student),
                ElementsAre("page 1 4464", "page 2 0", "page 1 4464", "page 0 0", "page 1 0"));

    forget();
    EXPECT_TRUE(teacher->DocSaveToServer(doc));
    EXPECT_TRUE(teacher->DocClose(doc, false));
    EXPECT_THAT(news(teacher), ElementsAre("saved 1 1", "close"));
    EXPECT_THAT(news(student), ElementsAre("saved 1 0", "close"));
    EXPECT_FALSE(student->DocGetCurrent());
}

TEST_P(Documents, AStrokeTravelsInBatchesAndAPageHasOnePointer) {
    forget();
    // A stroke cannot go on before it has started.
    EXPECT_FALSE(draw(STROKE_CONTINUE, 0));
    EXPECT_TRUE(draw(STROKE_START, 0));
    // A point 2 away from the last one is dropped, while the loop below moves by 3 each time and
    // every point is taken.
    EXPECT_FALSE(draw(STROKE_CONTINUE, 2));
    for (int i = 1; i <= 17; ++i) EXPECT_TRUE(draw(STROKE_CONTINUE, 3 * i));
    // The 18 points taken so far reached the student in two events, not one for each point.
    EXPECT_EQ(news(student).size(), 2u);
    EXPECT_TRUE(draw(STROKE_END, 99));

    KtAnnoPointerEx pointer;
    KtAnnoRect first, second;
    EXPECT_TRUE(teacher->DocAddAnno(doc, 1, pointer));
    // The clock is held, so the limit is tested to the millisecond: a new pointer is refused after
    // 50 ms and taken after 51.
    KitClock::pass(50ms);
    EXPECT_FALSE(teacher->DocAddAnno(doc, 1, pointer));
    KitClock::pass(1ms);
    // The list holds pointers to the objects themselves, so the ids they are given can be compared
    // further down.
    for (KtAnnoBase* anno : std::initializer_list<KtAnnoBase*>{&pointer, &first, &second})
        EXPECT_TRUE(teacher->DocAddAnno(doc, 1, *anno));
    EXPECT_TRUE(teacher->DocRemoveAnno(doc, 1, first));
    enterLatecomer();

    for (Attendee* who : {&teacher, &student, &latecomer}) {
        const auto annos = annosOf(*who);
        // What is left is the stroke, the newer pointer and the second rectangle. The older
        // pointer gave way to the newer one, and the first rectangle was removed.
        ASSERT_EQ(annos.size(), 3u);
        const auto& stroke = dynamic_cast<const KtAnnoFreepenEx&>(*annos[0]);
        // One start, 17 moves and one end make 19 points; the two refused ones are not among them.
        EXPECT_EQ(stroke.points.size(), 19u);
        EXPECT_EQ(stroke.stepType, STROKE_COMPLETE);
        EXPECT_EQ(annos[1]->id, pointer.id);
        EXPECT_EQ(annos[2]->id, second.id);
    }
    teacher->DocRemoveAllAnno(doc, 1);
    deliver();
    EXPECT_THAT(annosOf(student), IsEmpty());
}

TEST_P(Documents, AreBackAfterTheServerWasLostOrReplaced) {
    KtAnnoCircle circle;
    teacher->DocAddAnno(doc, 1, circle);
    for (const bool replaced : {false, true}) {
        SCOPED_TRACE(replaced);
        forget();
        // The count is read before the connection is lost, since coming back raises it. It serves
        // for the teacher too, so both must have entered equally often.
        const int entries = student.entries + 1;
        replaced ? server.failOver() : server.dropAll();
        awaitEntry(teacher, entries);
        awaitEntry(student, entries);
        KitClock::pass(5s);
        // Other events may come along after a return, so the list is checked for these four and
        // not for an exact match.
        EXPECT_THAT(student.news(),
                    IsSupersetOf({"open limits", "page 1 0", "ready p1", "anno 5"}));
    }
    enterLatecomer();
    KitClock::pass(5s);
    EXPECT_THAT(latecomer.news(),
                IsSupersetOf({"open limits", "page 1 0", "ready p1", "ready p2", "anno 5"}));
}

TEST_P(Documents, TheShownPageOutlastsWhoeverTurnedToIt) {
    enter(latecomer, "ann", 3, ROLE_PANELIST);
    EXPECT_TRUE(latecomer->DocGotoPage(doc, 2, true));
    deliver();
    latecomer->RoomLeave(false);
    forget();
    // Only the student is cut off, and the one who turned to page 2 has left, so the page has to
    // come from what the class still holds.
    server.drop(studentId);
    awaitEntry(student, student.entries + 1);
    EXPECT_THAT(student.news(), testing::Contains("page 2 0"));

    Participant organizer(4, ROLE_ORGANIZER, server.albUrl());
    enter(organizer);
    organizer.meeting->SetUserRole(ROLE_PRESENTER | ROLE_ATTENDEE, studentId);
    deliver();
    EXPECT_TRUE(student->DocGotoPage(doc, 0, true));
    // The role is taken back after the turn, and a latecomer must still find page 0.
    organizer.meeting->SetUserRole(ROLE_ATTENDEE, studentId);
    deliver();
    enterLatecomer();
    EXPECT_THAT(latecomer.news(), testing::Contains("page 0 0"));

    // Without the role the student's turn must not reach the teacher. Once all privileges are
    // granted, the same call does.
    student->DocGotoPage(doc, 1, true);
    EXPECT_THAT(news(teacher), testing::Not(testing::Contains("page 1 0")));
    organizer.meeting->SetUserPrivilege(~0ull, studentId);
    deliver();
    student->DocGotoPage(doc, 1, true);
    EXPECT_THAT(news(teacher), testing::Contains("page 1 0"));
}

TEST_P(Documents, TheKeptOnesAreShownThoughAClassmateHasTheIdOfWhoOpenedThem) {
    teacher->RoomLeave(false);
    deliver();
    enterLatecomer(); // some servers give her the teacher's id
    Attendee later;
    // The teacher left before either of them came in, so what bob sees cannot have come from her
    // client.
    enter(later, "bob", 4);
    EXPECT_THAT(later.news(), IsSupersetOf({"open limits", "page 1 0"}));
}

TEST_P(Documents, OneWithoutAnOwnerBelongsToItsSender) {
    forget();
    Participant other(4, ROLE_ATTENDEE, server.albUrl());
    enter(other);
    const KtDocument homework{.pages = {{}}, .id = 77, .name = "homework"};
    // The document goes out as a raw message with no owner set. Its sender is a plain attendee,
    // yet his wiping and closing below are obeyed.
    other[SESSION_DOC].sendToAll(*encodeDocument(homework));
    deliver();
    KtAnnoCircle correction;
    // The single page is default-built, so it is addressed as page 0.
    EXPECT_TRUE(teacher->DocAddAnno(homework.id, 0, correction));
    deliver();
    KtAnnoCleaner wiper;
    wiper.docId = homework.id;
    other[SESSION_DOC].sendToAll(*encodeAnno(wiper));
    other[SESSION_DOC].sendToAll(*toBytes(DocCommand{PD_CMD_CLOSED, homework.id}));
    EXPECT_THAT(news(student), ElementsAre("open homework", "anno 5", "wiped", "close"));
}

TEST_P(Documents, ThePagesOfAClosedOneAreForgotten) {
    forget();
    Participant other(4, ROLE_STAFF, server.albUrl());
    enter(other);
    const KtDocument plan{.pages = {{}}, .id = 77, .name = "plan"};
    // Both rounds use the same document and page ids. If the first page were kept after the close,
    // the second round would report "old" again.
    for (const std::string page : {"old", "new"}) {
        other[SESSION_DOC].fileBlock->SendCacheData({plan.id, 0}, page);
        other[SESSION_DOC].sendToAll(*encodeDocument(plan));
        EXPECT_THAT(news(student), ElementsAre("open plan", "ready " + page));
        other[SESSION_DOC].fileBlock->CancelCacheData(plan.id);
        other[SESSION_DOC].sendToAll(*toBytes(DocCommand{PD_CMD_CLOSED, plan.id}));
        EXPECT_THAT(news(student), ElementsAre("close"));
    }
}

INSTANTIATE_TEST_SUITE_P(On, Documents, servers, serverName);

// Numbers have their low byte first: id 7 in eight bytes, then document 8, page 9 and owner 10 in
// four bytes each.
const std::string head = "07 00 00 00 00 00 00 00 08 00 00 00 09 00 00 00 0A 00 00 00 ";
const std::string box = "01 00 00 00 02 00 00 00 03 00 00 00 04 00 00 00 ";

TEST(DocumentMessages, AnnotationsHaveTheirFieldsInTheOrderOfOtherClients) {
    // The byte after the three of the colour is 01 for a pen that does not highlight; the sample
    // at the end of this test has 00 there and does.
    const std::string penBytes =
        bytesOf("01 0A 08 " + head + "FF 00 00 01 03 01 00 00 00 05 00 00 00 FF FF FF FF 02");
    const std::string textBytes =
        bytesOf("01 04 08 " + head + "00 FF 00 00 0C " + box + "02 00 'hi'");
    const std::string lineBytes = bytesOf("01 08 08 " + head + box + "00 00 FF 00 03 02");
    // A cleaner does not use the common head: the id it removes, 6, comes before document and
    // page, and no owner follows.
    const std::string cleanerBytes =
        bytesOf("01 01 08 07 00 00 00 00 00 00 00 06 00 00 00 00 00 00 00 08 00 00 00 09 00 00 00");

    const auto pen = dynamic_cast<KtAnnoFreepenEx&>(*decodeAnno(penBytes));
    EXPECT_EQ(std::tuple(pen.id, pen.docId, pen.pageId, pen.owner),
              std::tuple(7, 8u, 9u, UserId{10}));
    EXPECT_EQ(std::tuple(pen.color, pen.highlight, pen.lineSize, pen.stepType),
              std::tuple(0xFFu, false, 3, STROKE_CONTINUE));
    EXPECT_THAT(pen.points, ElementsAre(AnnoPoint{5, -1}));
    const auto text = dynamic_cast<KtAnnoText&>(*decodeAnno(textBytes));
    EXPECT_EQ(std::tuple(text.color, text.fontSize, text.box, text.text),
              std::tuple(0xFF00u, 12, AnnoBox{1, 2, 3, 4}, "hi"));
    const auto line = dynamic_cast<KtAnnoLineEx&>(*decodeAnno(lineBytes));
    EXPECT_EQ(std::tuple(line.box.bottom, line.color, line.lineType), std::tuple(4, 0xFF0000u, 2));
    const auto cleaner = dynamic_cast<KtAnnoCleaner&>(*decodeAnno(cleanerBytes));
    EXPECT_EQ(std::tuple(cleaner.removedId, cleaner.pageId), std::tuple(6, 9u));

    for (const std::string& bytes : {penBytes, textBytes, lineBytes, cleanerBytes}) {
        EXPECT_EQ(encodeAnno(*decodeAnno(bytes)), bytes);
        // Any prefix that holds the first three bytes must still give an annotation, even with its
        // fields cut short.
        for (size_t length = 3; length < bytes.size(); ++length)
            EXPECT_TRUE(decodeAnno(bytes.substr(0, length)));
    }
    // The count claims far more points than there are. The 16 bytes of the box make two points of
    // 8 bytes, and the byte left over is too short for a third.
    const auto lying = dynamic_cast<KtAnnoFreepen&>(
        *decodeAnno(bytesOf("01 03 08 " + head + "FF 00 00 00 03 FF FF FF FF " + box + "01")));
    EXPECT_EQ(lying.points.size(), 2u);
    EXPECT_TRUE(lying.highlight);
}

TEST(DocumentMessages, ADocumentHasThePagesThatAreWhole) {
    const auto document = [](const std::string& count) {
        return bytesOf(
            "01 01 02 05 00 00 00 02 00 00 00 " + count +
            " 01 00 'd' 09 00 00 00 00 00 00 00 05 00 00 00 01 "
            "01 02 02 00 00 00 00 01 00 '7' 00 00 00 00 18 C0 03 D0 02 07 00 00 00 01 00 'e' "
            "01 00 00 00 'f' 01 00 00 00 't' 01 00 'c' 01 00 00 00 'a' 03 00 00 00");
    };
    const std::string bytes = document("01 00");
    const KtDocument read = decodeDocument(bytes);
    EXPECT_EQ(std::tuple(read.id, read.type, read.name, read.owner),
              std::tuple(5u, 2, "d", UserId{9}));
    const KtPage& page = read.pages.at(0);
    // The width is C0 03, low byte first: 3 * 256 + 192 = 960. The height, D0 02, is 2 * 256 + 208
    // = 720.
    EXPECT_EQ(std::tuple(page.id, page.width, page.height, page.step), std::tuple(7u, 960, 720, 3));
    // Each text is one letter of its own, so two swapped fields would show.
    EXPECT_EQ(page.extraText + page.fullText + page.titleText + page.comment + page.animationConfig,
              "eftca");
    EXPECT_EQ(encodeDocument(read), bytes);

    // The count is a signed 16-bit number. FF 7F claims 32767 pages, of which one is there; 00 80
    // is negative and gives none.
    EXPECT_EQ(decodeDocument(document("FF 7F")).pages.size(), 1u);
    EXPECT_THAT(decodeDocument(document("00 80")).pages, IsEmpty());
    // Even with just the last byte missing, the only page is not whole and is left out.
    for (size_t length = 0; length < bytes.size(); ++length)
        EXPECT_THAT(decodeDocument(bytes.substr(0, length)).pages, IsEmpty());
}

} // namespace
