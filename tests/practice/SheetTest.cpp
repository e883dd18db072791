/*
 * Builds a Sheet straight from JSON, with no screen, and checks picking, restoring, timing and
 * renumbering. The sample's three questions and two known sections make five pages, numbered from
 * 0: headings on 0 and 2, questions on 1, 3 and 4. The clock is held and moved by hand, so the
 * seconds are exact.
 */
#include "practice/sheet/Sheet.h"

#include <gtest/gtest.h>

#include "api/practice/LXPracticeCommand.h"
#include "practice/SamplePaper.h"

namespace {

using namespace std::chrono_literals;
using platform::Clock;

Sheet sheetFor(Sheet::Purpose purpose, const QByteArray& json = samplePaper()) {
    LXPracticeCommand_output output;
    mapper::set(output, JsonDocument(json).root());
    return {output.practiceData, purpose};
}

TEST(Sheet, PicksFollowTheTypeOfTheirQuestionAndComeBackFromTheirText) {
    auto sheet = sheetFor(Sheet::Purpose::Answering);
    ASSERT_EQ(sheet.pageCount(), 5) << "three questions, and two of the sections are known";
    EXPECT_EQ(sheet.group(2).configInfo, "少选不得分");
    // A single choice replaces its pick, so 1, 0, 0 leaves option 0. A multiple choice toggles, so
    // 0, 1, 2, 0 leaves 1 and 2.
    for (const auto& [page, option] :
         {std::pair{1, 1}, {1, 0}, {1, 0}, {3, 0}, {3, 1}, {3, 2}, {3, 0}})
        EXPECT_TRUE(sheet.pick(page, option));
    EXPECT_FALSE(sheet.pick(0, 0));
    EXPECT_FALSE(sheet.pick(4, 0));
    EXPECT_EQ(sheet.submissionText(), "11_101|A_1,12_202|B_2,12_203|C_2");

    auto again = sheetFor(Sheet::Purpose::Answering);
    // Entries that match no question and option are skipped, and negative seconds count as 0.
    again.restore("11_101|A_1,rubbish,,12_9|Z_2", -5);
    EXPECT_EQ(again.submissionText(), "11_101|A_1");
    EXPECT_EQ(again.firstOpenPage(), 3);
    EXPECT_EQ(again.secondsSpent(), 0);
}

TEST(Sheet, TheClockCountsDownOnlyWhileItRunsAndEndsThePicking) {
    Clock::hold(QDateTime::currentDateTime());
    auto sheet = sheetFor(Sheet::Purpose::Answering);
    // Of 120 seconds 100 are spent; five more run, which leaves 15.
    sheet.restore("", 100);
    sheet.run();
    Clock::advance(5s);
    sheet.stop();
    Clock::advance(1h);
    EXPECT_EQ(sheet.secondsShown(), 15);
    sheet.run();
    Clock::advance(1h);
    EXPECT_EQ(sheet.secondsSpent(), 120);
    EXPECT_FALSE(sheet.pick(1, 0));

    auto withoutTime =
        sheetFor(Sheet::Purpose::Answering, samplePaper().replace(R"("timers": "2",)", ""));
    EXPECT_FALSE(withoutTime.hasRunOut());
}

TEST(Sheet, ACollectionIsNumberedAnewWhenAQuestionLeaves) {
    auto sheet = sheetFor(Sheet::Purpose::Collection);
    EXPECT_TRUE(sheet.question(1)->hasCollection);
    sheet.remove("11");
    EXPECT_EQ(sheet.pageCount(), 2);
    EXPECT_EQ(sheet.question(0)->num, 1);
}

} // namespace
