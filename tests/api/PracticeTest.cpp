#include "ApiTest.h"
#include "api/LXCreatePracticeCommand.h"
#include "api/LXExamEnglishListCommand.h"
#include "api/LXExamListCommand.h"
#include "api/LXExerciseHomeCommand.h"
#include "api/LXExerciseListCommand.h"
#include "api/LXExerciseRecordListCommand.h"
#include "api/LXPracticeCollectionCommand.h"
#include "api/LXPracticeCommand.h"
#include "api/LXPracticeDeleteWrongCommand.h"
#include "api/LXPracticePauseCommand.h"
#include "api/LXPracticeReportCommand.h"
#include "api/LXSubmitPracticeCommand.h"

namespace {

class PracticeTest : public ApiTest {};

TEST_F(PracticeTest, EachRequestSendsItsFields) {
    expectSent({
        {"GET /zode/dosheet/get",
         [](auto done) { LXPracticeCommand().getSheetByID("501", std::move(done)); },
         {{"id", "501"}}},
        {"GET /zode/dosheet/get",
         [](auto done) {
             LXPracticeCommand().getCollectionSheetByType(2, "3", "31", "0", "0", std::move(done));
         },
         {{"type", "2"}, {"sid", "3"}, {"bid", "31"}, {"cid", "0"}, {"nid", "0"}}},
        {"GET /zode/create/get",
         [](auto done) {
             LXCreatePracticeCommand().getPracticeWithDic(
                 {{"stype", "2"}, {"sid", 3}, {"title", "智能练习"}}, std::move(done));
         },
         {{"stype", "2"}, {"sid", "3"}}},
        {"POST /zode/action/pause",
         [](auto done) {
             LXPracticePauseCommand().pauseCurrentPractice(1, "501", std::move(done));
         },
         {{"id", "501"}, {"type", "0"}}},
        {"POST /zode/action/continue",
         [](auto done) {
             LXPracticePauseCommand().pauseCurrentPractice(2, "501", std::move(done));
         },
         {{"id", "501"}, {"type", "0"}}},
        {"POST /zode/action/submit",
         [](auto done) {
             LXSubmitPracticeCommand().submitPractice("501", "3", submissionText({}), "95",
                                                      std::move(done));
         },
         {{"id", "501"}, {"sid", "3"}, {"answers", ""}, {"ptime", "95"}}},
        {"POST /zode/coll/add",
         [](auto done) {
             LXPracticeCollectionCommand().colloectionHasAdd(false, "1", "11", "3",
                                                             std::move(done));
         },
         {{"fid", "11"}, {"type", "1"}, {"sid", "3"}}},
        {"POST /zode/coll/del",
         [](auto done) {
             LXPracticeCollectionCommand().colloectionHasAdd(true, "1", "11", "3", std::move(done));
         },
         {{"fid", "11"}, {"type", "1"}, {"sid", "3"}}},
        {"POST /zode/wrong/del",
         [](auto done) { LXPracticeDeleteWrongCommand().deleteTestID("11", "3", std::move(done)); },
         {{"fid", "11"}, {"sid", "3"}}},
        {"GET /zode/report/get",
         [](auto done) { LXPracticeReportCommand().loadReportWithSheetID("501", std::move(done)); },
         {{"id", "501"}}},
        {"GET /zode/index",
         [](auto done) { LXExerciseHomeCommand().getExerciseIndexWith(std::move(done)); },
         {}},
        {"GET /zode/sheet/list",
         [](auto done) {
             LXExerciseListCommand().getExerciseListWith({}, "2", true, std::move(done));
         },
         {{"sid", ""}, {"type", "2"}, {"skip", "0"}, {"psize", "10"}}},
        {"GET /zode/sheet/examlist",
         [](auto done) { LXExamListCommand().getSheetExamListWith("3", 0, std::move(done)); },
         {{"sid", "3"}, {"skip", "0"}, {"psize", "20"}}},
        {"GET /zode/wrong/list",
         [](auto done) { LXExamListCommand().getSheetExamListWith("3", 1, std::move(done)); },
         {{"sid", "3"}, {"skip", "0"}, {"psize", "20"}}},
        {"GET /zode/coll/list",
         [](auto done) { LXExamListCommand().getSheetExamListWith("3", 2, std::move(done)); },
         {{"sid", "3"}, {"skip", "0"}, {"psize", "20"}}},
        {"GET /zode/sheet/special",
         [](auto done) { LXExamEnglishListCommand().getEnglishExamListWith("2", std::move(done)); },
         {{"sid", "2"}}},
        {"GET /zode/record/list",
         [](auto done) {
             LXExerciseRecordListCommand().getExerciseRecordListWith({}, true, std::move(done));
         },
         {{"skip", "0"}, {"psize", "10"}}},
    });
}

TEST_F(PracticeTest, ARowIsAskedForWithoutDisturbingThePages) {
    LXExerciseListCommand papers;
    const auto page = [&](bool refresh) {
        return outcome(
            [&](auto done) { papers.getExerciseListWith("3", "1", refresh, std::move(done)); });
    };
    page(true);
    page(false);
    answers_["/zode/sheet/list"] = {
        .body = R"({"state": 1, "res": {"list": [{"id": "14", "state": "1"}]}})"};
    LXExerciseData row;
    papers.getExerciseListWithIndex("3", "1", 14,
                                    [&](auto* output, bool) { row = output->list.list.value(0); });
    waitFor([&] { return !row.exerciseId.isNull(); });
    EXPECT_EQ(row.state, 1);
    EXPECT_EQ(requests_.last()["skip"] + " " + requests_.last()["psize"], "14 1");
    page(false);
    EXPECT_EQ(requests_.last()["skip"] + " " + requests_.last()["psize"], "20 10");
}

const QByteArray sheet = R"({"state": 1, "res": {
    "sheet": {"id": 501, "timers": "180", "countdown": 1, "total": "2", "allow": 0,
              "conf": [{"id": "7", "typeid": 1, "type": "选择题"}]},
    "qlist": [{"id": "9", "converge": "1", "split": true, "typename": "选择题",
        "appcontent": [{"type": "img", "value": "http://a/b.png", "w": "300", "h": 150}],
        "answerdata": [
            {"id": 11, "typeid": 1, "num": "1", "explain": {"ccid": "", "appcontent": []},
             "book": [{"title": "导数", "url": "velmar://?act=learn"}],
             "answer": [{"id": 101, "qid": "11", "title": "A", "state": 1},
                        {"id": "102", "qid": "11", "title": "B", "state": "0"}]},
            {"id": "12", "typeid": "2", "answer": [
                {"id": "201", "qid": "12", "title": "A"},
                {"id": "202", "qid": "12", "title": "B"},
                {"id": "203", "qid": "12", "title": "C"}]}]},
        "rubbish", {"id": "10", "answerdata": {}}],
    "answer": ["101", 102], "collqid": [11, "12"]}})";

TEST_F(PracticeTest, ASheetHoldsItsQuestionsWithTheirOptions) {
    const auto data = answered<LXPracticeCommand>(sheet)->practiceData;
    EXPECT_EQ(data.sheet.sheetID, "501");
    EXPECT_EQ(data.sheet.timers, "180");
    EXPECT_TRUE(data.sheet.countdown);
    EXPECT_EQ(data.sheet.conf[0].sheetType, "1");
    EXPECT_EQ(data.sheet.conf[0].type, "选择题");
    ASSERT_EQ(data.qlist.size(), 2);
    EXPECT_TRUE(data.qlist[0].split);
    EXPECT_EQ(data.qlist[0].appcontent[0].toMap()["w"], "300");
    EXPECT_TRUE(data.qlist[1].answerdata.isEmpty());

    const auto& parts = data.qlist[0].answerdata;
    ASSERT_EQ(parts.size(), 2);
    EXPECT_EQ(parts[0].questionID, "11");
    EXPECT_EQ(parts[0].answerType, 1);
    EXPECT_EQ(parts[0].book[0].title, "导数");
    EXPECT_TRUE(parts[0].answer[0].state);
    EXPECT_FALSE(parts[0].answer[1].state);

    // Only ids that are sent as texts count as picks and favourites.
    EXPECT_TRUE(data.answer.contains(parts[0].answer[0].answerID));
    EXPECT_FALSE(data.answer.contains(parts[0].answer[1].answerID));
    EXPECT_FALSE(data.collqid.contains(parts[0].questionID));
    EXPECT_TRUE(data.collqid.contains(parts[1].questionID));
}

TEST_F(PracticeTest, PickedOptionsAreWrittenForSubmission) {
    auto questions = answered<LXPracticeCommand>(sheet)->practiceData.qlist;
    auto& parts = questions[0].answerdata;
    parts[1].answer[1].isSelect = parts[1].answer[2].isSelect = true;
    EXPECT_EQ(submissionText(questions), "12_202|B_2,12_203|C_2");
    parts[0].answer[0].isSelect = true;
    EXPECT_EQ(submissionText(questions), "11_101|A_1,12_202|B_2,12_203|C_2");
}

TEST_F(PracticeTest, AChapterTreeHasThreeLevels) {
    const auto books = [](const QByteArray& res) {
        return answered<LXExamListCommand>(R"({"state": 1, "res": )" + res + "}")->exerciseLists;
    };
    EXPECT_FALSE(books("null"));
    ASSERT_TRUE(books("{}"));
    EXPECT_TRUE(books("{}")->isEmpty());

    const auto tree = *books(R"({"list": [{"id": 31, "name": "高等数学", "qnums": 40, "sub": [
        {"id": "311", "pid": "31", "sub": [{"id": "3111", "pid": 311, "sub": [{"id": "?"}]}]},
        {"id": "312"}]}]})");
    ASSERT_EQ(tree.size(), 1);
    EXPECT_EQ(tree[0].nodeLevel, 0);
    EXPECT_EQ(tree[0].nodeData.name, "高等数学");
    EXPECT_EQ(tree[0].nodeData.qnums, "40");
    ASSERT_EQ(tree[0].sonNodes.size(), 2);
    EXPECT_EQ(tree[0].sonNodes[0].nodeLevel, 1);
    EXPECT_TRUE(tree[0].sonNodes[1].sonNodes.isEmpty());
    const auto& section = tree[0].sonNodes[0].sonNodes.value(0);
    EXPECT_EQ(section.type, 2);
    EXPECT_EQ(section.nodeData.pid, "311");
    EXPECT_TRUE(section.sonNodes.isEmpty());
}

TEST_F(PracticeTest, AReportTellsHowEachQuestionWasAnswered) {
    const auto report = answered<LXPracticeReportCommand>(R"({"state": 1, "res": {
        "info": {"rate": "50%", "conf": [{"typeid": 1, "typename": "选择题"}]},
        "card": [{"id": "11", "converge": 1, "isright": "1"}, {"id": "12", "isright": 2}]}})")
                            ->reportData;
    EXPECT_TRUE(report.info.rank.isNull());
    EXPECT_EQ(report.info.conf[0].sheetTypeid, report.card[0].converge);
    EXPECT_EQ(report.card[0].isright, 1);
    EXPECT_EQ(report.card[1].isright, 2);
    EXPECT_TRUE(report.book.isEmpty());
}

} // namespace
