/*
 * Checks the commands around exercise sheets: getting, pausing, submitting and reporting them,
 * collecting questions, and listing papers and chapters. PracticeTest looks at the fields sent and
 * at the records made from fixed answers. PracticeWorldTest plays whole courses of events against
 * a service that remembers them, where a sheet is fetched, options are marked with isSelect,
 * submissionText() writes them out, and later requests must show the effect. Its helpers ask anew
 * on each call, so two calls around an action compare the state before and after it.
 */
#include "WorldTest.h"
#include "api/practice/LXCreatePracticeCommand.h"
#include "api/practice/LXExamEnglishListCommand.h"
#include "api/practice/LXExamListCommand.h"
#include "api/practice/LXExerciseHomeCommand.h"
#include "api/practice/LXExerciseListCommand.h"
#include "api/practice/LXExerciseRecordListCommand.h"
#include "api/practice/LXPracticeCollectionCommand.h"
#include "api/practice/LXPracticeCommand.h"
#include "api/practice/LXPracticeDeleteWrongCommand.h"
#include "api/practice/LXPracticePauseCommand.h"
#include "api/practice/LXPracticeReportCommand.h"
#include "api/practice/LXSubmitPracticeCommand.h"

namespace {

class PracticeTest : public ApiTest {};

TEST_F(PracticeTest, EachRequestSendsItsFields) {
    // Some arguments choose the path and aren't sent. For a pause, 1 expects /pause and 2
    // /continue. For a collection, the flag says whether the question is marked already, so false
    // adds and true deletes. For the lists of chapters, 0, 1 and 2 expect /examlist, /wrong/list
    // and /coll/list.
    expectSent({
        {"GET /zode/dosheet/get", sends(&LXPracticeCommand::getSheetByID, "501"), {{"id", "501"}}},
        {"GET /zode/dosheet/get",
         sends(&LXPracticeCommand::getCollectionSheetByType, 2, "3", "31", "0", "0"),
         {{"type", "2"}, {"sid", "3"}, {"bid", "31"}, {"cid", "0"}, {"nid", "0"}}},
        {"GET /zode/create/get",
         sends(&LXCreatePracticeCommand::getPracticeWithDic,
               LXCreatePracticeCommand_input{.stype = "2", .sid = "3"}),
         {{"stype", "2"}, {"sid", "3"}}},
        {"POST /zode/action/pause",
         sends(&LXPracticePauseCommand::pauseCurrentPractice, 1, "501"),
         {{"id", "501"}, {"type", "0"}}},
        {"POST /zode/action/continue",
         sends(&LXPracticePauseCommand::pauseCurrentPractice, 2, "501"),
         {{"id", "501"}, {"type", "0"}}},
        {"POST /zode/action/submit",
         sends(&LXSubmitPracticeCommand::submitPractice, "501", "3", submissionText({}), "95"),
         {{"id", "501"}, {"sid", "3"}, {"answers", ""}, {"ptime", "95"}}},
        {"POST /zode/coll/add",
         sends(&LXPracticeCollectionCommand::colloectionHasAdd, false, "1", "11", "3"),
         {{"fid", "11"}, {"type", "1"}, {"sid", "3"}}},
        {"POST /zode/coll/del",
         sends(&LXPracticeCollectionCommand::colloectionHasAdd, true, "1", "11", "3"),
         {{"fid", "11"}, {"type", "1"}, {"sid", "3"}}},
        {"POST /zode/wrong/del",
         sends(&LXPracticeDeleteWrongCommand::deleteTestID, "11", "3"),
         {{"fid", "11"}, {"sid", "3"}}},
        {"GET /zode/report/get",
         sends(&LXPracticeReportCommand::loadReportWithSheetID, "501"),
         {{"id", "501"}}},
        {"GET /zode/index", sends(&LXExerciseHomeCommand::getExerciseIndexWith), {}},
        {"GET /zode/sheet/list",
         sends(&LXExerciseListCommand::getExerciseListWith, QString(), "2", true),
         {{"sid", ""}, {"type", "2"}, {"skip", "0"}, {"psize", "10"}}},
        {"GET /zode/sheet/examlist",
         sends(&LXExamListCommand::getSheetExamListWith, "3", 0),
         {{"sid", "3"}, {"skip", "0"}, {"psize", "20"}}},
        {"GET /zode/wrong/list",
         sends(&LXExamListCommand::getSheetExamListWith, "3", 1),
         {{"sid", "3"}, {"skip", "0"}, {"psize", "20"}}},
        {"GET /zode/coll/list",
         sends(&LXExamListCommand::getSheetExamListWith, "3", 2),
         {{"sid", "3"}, {"skip", "0"}, {"psize", "20"}}},
        {"GET /zode/sheet/special",
         sends(&LXExamEnglishListCommand::getEnglishExamListWith, "2"),
         {{"sid", "2"}}},
        {"GET /zode/record/list",
         sends(&LXExerciseRecordListCommand::getExerciseRecordListWith, QString(), true),
         {{"skip", "0"}, {"psize", "10"}}},
    });
}

TEST_F(PracticeTest, ARowIsAskedForWithoutDisturbingThePages) {
    // One command is used throughout because it remembers which page comes next.
    LXExerciseListCommand papers;
    const auto page = [&](bool refresh) {
        return outcome(
            [&](auto done) { papers.getExerciseListWith("3", "1", refresh, std::move(done)); });
    };
    page(true);
    page(false);
    // The pages asked for so far begin at 0 and 10. Row 14 is asked for alone, with a psize of 1,
    // and the next page must still begin at 20, not at 15 or 24.
    outcome([&](auto done) { papers.getExerciseListWithIndex("3", "1", 14, std::move(done)); });
    EXPECT_EQ(requests_.last()["skip"] + " " + requests_.last()["psize"], "14 1");
    page(false);
    EXPECT_EQ(requests_.last()["skip"] + " " + requests_.last()["psize"], "20 10");
}

// Ids and flags come as numbers in one place and as texts in another, and qlist holds a text and
// an object whose answerdata is no list. Two tests share this sheet, and their expected ids and
// counts depend on it.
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
    // Of the three entries in qlist, "rubbish" is no object and is dropped. The question with id
    // "10" stays, but the object in place of its answerdata gives an empty list.
    ASSERT_EQ(data.qlist.size(), 2);
    EXPECT_TRUE(data.qlist[0].split);
    // appcontent is kept as it came, so the width stays the text "300" here.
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
    // A copy that can be changed, since picking an option means setting isSelect in it.
    auto questions = answered<LXPracticeCommand>(sheet)->practiceData.qlist;
    auto& parts = questions[0].answerdata;
    parts[1].answer[1].isSelect = parts[1].answer[2].isSelect = true;
    // A pick is written as question, option, title and a last number: option 202 with title B of
    // question 12 gives "12_202|B_2". Question 11 is missing although the sheet came with "101" in
    // its answer: only isSelect counts.
    EXPECT_EQ(submissionText(questions), "12_202|B_2,12_203|C_2");
    parts[0].answer[0].isSelect = true;
    // Picked last but written first, because the text follows the order of the sheet.
    EXPECT_EQ(submissionText(questions), "11_101|A_1,12_202|B_2,12_203|C_2");
}

TEST_F(PracticeTest, AChapterTreeHasThreeLevels) {
    // Wraps res in a successful answer and returns the optional list.
    const auto books = [](const QByteArray& res) {
        return answered<LXExamListCommand>(R"({"state": 1, "res": )" + res + "}")->exerciseLists;
    };
    // A null res means that there is no list, while an empty object means a list without books.
    // The two must stay apart.
    EXPECT_FALSE(books("null"));
    ASSERT_TRUE(books("{}"));
    EXPECT_TRUE(books("{}")->isEmpty());

    // The answer is four levels deep, and the entry "?" on the fourth must be left out. Levels
    // count from 0, so a section on the third has the type 2 and no sons.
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
    // value(0) returns a default node if the section is missing, so the checks below fail instead
    // of reading past the end.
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
    // The typeid of a section and the converge of a card must come out alike, here both from 1,
    // because that is how a card finds its section.
    EXPECT_EQ(report.info.conf[0].sheetTypeid, report.card[0].converge);
    EXPECT_EQ(report.card[0].isright, 1);
    EXPECT_EQ(report.card[1].isright, 2);
    EXPECT_TRUE(report.book.isEmpty());
}

// Adds two helpers that read the service's current view of a paper and of the collected questions.
class PracticeWorldTest : public WorldTest {
protected:
    // Fetches the single row at index from the papers of subject "3". The row is copied inside the
    // callback, and done.ended is handed on so that outcome() knows when the request is over.
    // Without any row, a default one is returned.
    LXExerciseData paper(const QString& type, int index) {
        LXExerciseData row;
        outcome([&](const Completion<>& done) {
            LXExerciseListCommand().getExerciseListWithIndex(
                "3", type, index,
                {[&](auto* page, bool) { row = page->list.list.value(0); }, done.ended});
        });
        return row;
    }
    /// The ids of the questions in the wrong-question book (2) or among the favourites (3).
    QStringList collected(int type) {
        // A question can have several parts, and each has an id of its own, so the ids are taken
        // from the parts. The three zeros name no book or anything below it, so the sheet is for
        // the whole of subject "3".
        QStringList ids;
        const auto sheet =
            ask(&LXPracticeCommand::getCollectionSheetByType, type, "3", "0", "0", "0");
        for (const auto& question : sheet->practiceData.qlist) {
            for (const auto& part : question.answerdata) ids << part.questionID;
        }
        return ids;
    }
};

TEST_F(PracticeWorldTest, ASubmittedPaperIsMarkedAndItsWrongAnswersAreCollected) {
    const auto id = paper("2", 0).exerciseId;
    // The state goes through three values in this test: 0 before anything is done, 2 after the
    // pause and 1 after the submission.
    EXPECT_EQ(paper("2", 0).state, 0);
    ask(&LXPracticePauseCommand::pauseCurrentPractice, 1, id);
    EXPECT_EQ(paper("2", 0).state, 2);

    auto data = ask(&LXPracticeCommand::getSheetByID, id)->practiceData;
    EXPECT_TRUE(data.answer.isEmpty());
    // A reference into data, like missed below, so that picks made through it show up when
    // data.qlist is written for submission.
    auto& known = data.qlist[0].answerdata[0].answer;
    // Relies on the question having a right option; otherwise find() returns the end, which must
    // not be written to. right also points into data and is used again at the end, so data has to
    // stay as it is until then.
    const auto right = std::ranges::find(known, true, &LXAnswerData::state);
    right->isSelect = true;
    auto& missed = data.qlist[1].answerdata[0];
    // Picks every wrong option and leaves out every right one, so the question is answered wrongly
    // whatever its type.
    for (auto& option : missed.answer) option.isSelect = !option.state;
    // The question may be in the book already from earlier. Taking it out first makes sure that
    // the submission raises the count by exactly one.
    ask(&LXPracticeDeleteWrongCommand::deleteTestID, missed.questionID, "3");
    const auto count = collected(2).size();
    ask(&LXSubmitPracticeCommand::submitPractice, id, "3", submissionText(data.qlist), "95");

    const auto report = ask(&LXPracticeReportCommand::loadReportWithSheetID, id)->reportData;
    ASSERT_EQ(report.card.size(), data.sheet.total);
    // 1 stands for right, 0 for wrong and 2 for not answered: the third question was never
    // touched.
    EXPECT_EQ(report.card[0].isright, 1);
    EXPECT_EQ(report.card[1].isright, 0);
    EXPECT_EQ(report.card[2].isright, 2);
    EXPECT_EQ(paper("2", 0).state, 1);
    EXPECT_EQ(paper("2", 0).rpercent, report.info.rate);
    const auto records =
        ask(&LXExerciseRecordListCommand::getExerciseRecordListWith, "3", true)->list.list;
    // The record of the latest submission comes first in the list.
    EXPECT_EQ(records[0].sheetid, id);
    EXPECT_EQ(records[0].rnums, "1");
    // Only the wrong answer is added. The questions left open aren't collected, or the count would
    // rise by more than one.
    EXPECT_EQ(collected(2).size(), count + 1);
    EXPECT_TRUE(collected(2).contains(missed.questionID));
    // Fetched again, the sheet brings the submitted pick back in answer.
    const auto again = ask(&LXPracticeCommand::getSheetByID, id)->practiceData;
    EXPECT_TRUE(again.answer.contains(right->answerID));
}

TEST_F(PracticeWorldTest, FavouritesAreMarkedInEverySheet) {
    const auto sheet = [&] { return ask(&LXPracticeCommand::getSheetByID, "502")->practiceData; };
    // isMarked is the state before the call, not the wished one: true removes the mark and false
    // sets it.
    const auto mark = [&](bool isMarked, const QString& id) {
        ask(&LXPracticeCollectionCommand::colloectionHasAdd, isMarked, "1", id, "3");
    };
    const auto id = sheet().qlist[3].answerdata[0].questionID;
    // Removes a mark that may be there from the start, so the check after the second call shows
    // that this call set it.
    mark(true, id);
    EXPECT_FALSE(sheet().collqid.contains(id));
    mark(false, id);
    EXPECT_TRUE(sheet().collqid.contains(id));
    EXPECT_TRUE(collected(3).contains(id));
}

TEST_F(PracticeWorldTest, SheetsAreMadeForTopicsAndChapters) {
    const auto make = [&](const LXCreatePracticeCommand_input& fields) {
        return ask(&LXCreatePracticeCommand::getPracticeWithDic, fields)->practiceData;
    };
    // The id of the topic goes out as qtype and has to come back as the sheetTypeId of the
    // questions, with the topic's name as the title.
    const auto topic = ask(&LXExamEnglishListCommand::getEnglishExamListWith, "2")->list[2];
    const auto reading = make({.stype = "1", .qtype = topic.id, .sid = "2"});
    EXPECT_EQ(reading.sheet.title, topic.name);
    ASSERT_FALSE(reading.qlist.isEmpty());
    EXPECT_EQ(reading.qlist[0].sheetTypeId, topic.id);

    const auto book =
        ask(&LXExamListCommand::getSheetExamListWith, "1", 0)->exerciseLists->value(1).nodeData;
    // With "0" for cid and nid the sheet covers the whole book, so its total must match the number
    // of questions the book announces in qnums.
    const auto chapter = make({.stype = "3", .sid = "1", .bid = book.id, .cid = "0", .nid = "0"});
    EXPECT_EQ(chapter.sheet.title, book.name);
    EXPECT_EQ(chapter.sheet.total, book.qnums.toInt());
}

TEST_F(PracticeWorldTest, PapersOfEachKindShowPictures) {
    for (const auto type : {"1", "2", "3"}) {
        QByteArray sheets;
        // Adds up raw answers until one holds a picture and gives up after 15 papers. Searching
        // the raw text finds a picture wherever it stands in the sheet.
        for (int row = 0; row < 15 && !sheets.contains("/pictures/"); ++row)
            sheets += fetch("/zode/dosheet/get?id=" + paper(type, row).exerciseId);
        EXPECT_TRUE(sheets.contains("/pictures/")) << type;
    }
}

TEST_F(PracticeWorldTest, EveryQuestionHasAnAnswerAndAnExplanation) {
    for (const auto subject : {"1", "2", "3"}) {
        // books has a name so that the list lives as long as the loop over it.
        const auto books = ask(&LXExamListCommand::getSheetExamListWith, subject, 0);
        for (const auto& book : *books->exerciseLists) {
            const LXCreatePracticeCommand_input fields{
                .stype = "3", .sid = subject, .bid = book.nodeData.id};
            const auto sheet = ask(&LXCreatePracticeCommand::getPracticeWithDic, fields);
            for (const auto& question : sheet->practiceData.qlist) {
                for (const auto& part : question.answerdata) {
                    const auto right = std::ranges::count(part.answer, true, &LXAnswerData::state);
                    // Type 1 needs exactly one right option, type 2 at least two, and any other
                    // type none. So three right options pass for type 2 but fail for type 1, and a
                    // single one fails for type 3.
                    const int least = part.answerType == 1 ? 1 : part.answerType == 2 ? 2 : 0;
                    EXPECT_TRUE(least == 2 ? right >= 2 : right == least)
                        << part.questionID.toStdString();
                    EXPECT_FALSE(part.explain.appcontent.isEmpty());
                }
            }
        }
    }
}

} // namespace
