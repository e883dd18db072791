/*
 * Checks the commands for questions, videos, live classes, picture uploads and watched lessons,
 * from the fields they send to the records they make of an answer. Tests on ApiTest look at
 * requests_, which collects what was sent, and set answers_ to choose what a path replies.
 * PlayStateTest follows a watched lesson from LXPlayerStatic::add through the student's Outbox to
 * the request that reports it. The WorldTest cases at the end use a service that keeps its data,
 * so a later ask() must read back what an earlier one wrote. Requests end later than the call, so
 * a test waits before it looks at results.
 */
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "WorldTest.h"
#include "api/course/LXAskAddAnswerCommand.h"
#include "api/course/LXAskAddCommand.h"
#include "api/course/LXAskDetailCommand.h"
#include "api/course/LXAskListCommand.h"
#include "api/course/LXCourseServiceCommand.h"
#include "api/lessons/LXPlayStateCommand.h"
#include "api/lessons/LXPlayerStatic.h"
#include "api/lessons/LXVideoListCommand.h"
#include "api/lessons/LXVideoLiveCommand.h"
#include "api/lessons/LXVideoLiveDetailCommand.h"
#include "api/misc/LXUploadPicCommand.h"
#include "api/practice/LXCorrectAddCommand.h"
#include "api/practice/LXCorrectTypeCommand.h"
#include "api/practice/LXPracticeCommand.h"
#include "support/NoFreeFiles.h"

namespace {

class LessonTest : public ApiTest {};

TEST_F(LessonTest, EachRequestSendsItsFields) {
    // One command serves three rows below. Their lambdas hold it by reference, so it has to be
    // declared before the table and outlive expectSent().
    LXVideoLiveCommand lives;
    // A row holds the method and path, the call, and the fields expected from it. The number given
    // to getVideoLiveBylessonids picks the path: 0 expects /course/live/list, while 1 and 7 both
    // expect /zode/sheet/evaluation. An answer without pid and spid is expected to send "0" for
    // both.
    expectSent({
        {"GET /course/ask/list",
         sends(&LXAskListCommand::getAskListWithSid, QString(), true),
         {{"skip", "0"}, {"psize", "20"}}},
        {"GET /course/ask/get",
         sends(&LXAskDetailCommand::getAskDetailWithAid, "9"),
         {{"id", "9"}}},
        {"POST /course/ask/add",
         sends(&LXAskAddCommand::startAddAskWith,
               LXAskAddCommand_input{.sid = "3", .title = "极限", .content = "为什么?"}),
         {{"sid", "3"}, {"title", "极限"}, {"content", "为什么?"}}},
        {"POST /course/ask/addAnswer",
         sends(&LXAskAddAnswerCommand::startAddAskAnswerWith,
               LXAskAddAnswerCommand_input{.aid = "9", .content = "懂了"}),
         {{"aid", "9"}, {"pid", "0"}, {"spid", "0"}, {"content", "懂了"}}},
        {"POST /course/debug/add",
         sends(&LXCorrectAddCommand::getCommentListWithDic,
               LXCorrectAddCommand_input{
                   .fid = "11", .ftype = "6", .content = "答案有误", .correctTypeid = "2"}),
         {{"fid", "11"}, {"ftype", "6"}, {"content", "答案有误"}, {"typeid", "2"}}},
        {"GET /course/video/get",
         sends(&LXVideoListCommand::requestWithGoodsID, "101", "301"),
         {{"subjectid", "301"}}},
        {"GET /zode/sheet/evaluation",
         [&](auto done) { lives.getVideoLiveBylessonids("501,502", "3", 1, std::move(done)); },
         {{"ids", "501,502"}, {"sid", "3"}}},
        {"GET /zode/sheet/evaluation",
         [&](auto done) { lives.getVideoLiveBylessonids("501", {}, 7, std::move(done)); },
         {{"ids", "501"}}},
        {"GET /course/live/list",
         [&](auto done) { lives.getVideoLiveBylessonids("401", "3", 0, std::move(done)); },
         {{"ids", "401"}, {"sid", "3"}}},
        {"GET /course/live/get",
         sends(&LXVideoLiveDetailCommand::getVideoLiveDetailByshopid, QString(), "401"),
         {{"id", "401"}}},
    });

    // Stands outside the table so that the absence of fields can be checked directly with
    // isEmpty().
    outcome(sends(&LXCorrectTypeCommand::getCorrectTypeList));
    EXPECT_EQ(requests_.last().path, "/course/debug/gettype");
    EXPECT_TRUE(requests_.last().fields.isEmpty());
}

TEST_F(LessonTest, APictureThatCantBeKeptIsNotReplacedByThePreviousOne) {
    const auto upload = [&](const QByteArray& jpeg) {
        return outcome(sends(&LXUploadPicCommand::startPostUploadPictureWith, jpeg, "2")).join(' ');
    };
    EXPECT_EQ(upload("first"), "ok");
    EXPECT_EQ(requests_.last().path, "/img/up/add");
    EXPECT_EQ(requests_.last()["ftype"], "2");
    EXPECT_EQ(requests_.last().files["fileData"], "first");
    // Empty bytes end with "nothing" and the count below stays at 1, so no second request went out
    // that could carry the bytes of "first" again.
    EXPECT_EQ(upload(""), "nothing");
    EXPECT_EQ(requests_.size(), 1);
}

TEST_F(LessonTest, LessonsComeInChapters) {
    // data is a copy, so it stays valid whatever becomes of the command it was read from. The
    // answer mixes numbers and texts on purpose: nums "2" becomes the number 2, and vid 7 becomes
    // the text "7".
    const auto data = answered<LXVideoListCommand>(R"({"state": 1, "res": {
        "info": {"name": "高等数学", "nums": "2"},
        "list": [{"id": 1, "name": "极限", "sub": [
            {"id": "11", "ccid": "A1", "vid": 7, "num": "1", "isfree": "1", "nextid": "?"},
            {"id": "12"}]}, {"id": "2", "sub": null}]}})")
                          ->videoData.value();
    EXPECT_EQ(data.info.nums, 2);
    ASSERT_EQ(data.list.size(), 2);
    EXPECT_TRUE(data.list[1].son.isEmpty());
    // value(0) returns a default lesson instead of failing when the chapter is empty. The const
    // reference keeps that returned object alive until the end of the test.
    const auto& lesson = data.list[0].son.value(0);
    EXPECT_EQ(lesson.vid, "7");
    EXPECT_TRUE(lesson.isfree);
    // The answer does carry a nextid for this lesson, "?", and the record must not take it over.
    EXPECT_TRUE(lesson.nextid.isNull());
    // A list where an object is expected leaves videoData without a value, which a caller can tell
    // from a course without chapters.
    EXPECT_FALSE(answered<LXVideoListCommand>(R"({"state": 1, "res": []})")->videoData);
}

TEST_F(LessonTest, LiveClassesComeAsAListAndInChapters) {
    const auto list = answered<LXVideoLiveCommand>(
                          R"({"state": 1, "res": [{"id": 401, "state": "3"}, {"id": "402"}]})")
                          ->liveList;
    ASSERT_EQ(list.size(), 2);
    EXPECT_EQ(list[0].listID, "401");
    EXPECT_EQ(list[0].state, 3);
    // A field that the answer leaves out stays a null text, not just an empty one.
    EXPECT_TRUE(list[0].endnums.isNull());

    // Here the classes sit two levels down, in the sub of a chapter, while the plain list above
    // has them directly in res.
    const auto chapters = answered<LXVideoLiveDetailCommand>(R"({"state": 1, "res": {"list": [
        {"name": "冲刺", "sub": [{"id": 1, "state": 1, "number": 40100, "coursenumber": "5"}]}]}})")
                              ->liveList.sublist;
    ASSERT_EQ(chapters.size(), 1);
    EXPECT_EQ(chapters[0].subSonData[0].number, "40100");
    EXPECT_EQ(chapters[0].subSonData[0].coursenumber, "5");
}

// Fixture for the way of a watched lesson to the service. watch() files a record, upload() sends
// what is due, and reported() reads the lessons back out of requests_.
class PlayStateTest : public ApiTest {
protected:
    // Files a record under subject "12" for the student with the empty uid. The lesson serves both
    // as the nid inside the record and as the name by which postAbout() finds the post. Without a
    // player the record can go at once; with a living one it is held back.
    static void watch(const char* lesson, const platform::Life& player = {}) {
        LXPlayerStatic::add("", "12", {lesson, "2", 1, 60, "1514764800"}, lesson, player);
    }
    // Waits for the requests too, so requests_ can be checked right afterwards. A test that needs
    // a request still under way calls uploadPlayStatus() itself.
    void upload() {
        LXPlayStateCommand::uploadPlayStatus();
        waitForRequests();
    }
    /// The lessons of each request.
    QStringList reported() const {
        // The data field is a list whose first object maps subjects to their records, so [{"12":
        // [{"nid": "1"}]}] gives "1". A request without such data still gets an entry, an empty
        // text, which keeps the result in step with requests_.
        QStringList all;
        for (const auto& request : requests_) {
            QStringList lessons;
            const auto subjects = QJsonDocument::fromJson(request["data"].toUtf8())[0].toObject();
            for (const auto& records : subjects) {
                for (const auto& record : records.toArray())
                    lessons << record.toObject()["nid"].toString();
            }
            all << lessons.join(',');
        }
        return all;
    }

    const QString path_ = "/course/video/playvideo";
};

TEST_F(PlayStateTest, ReportsARecordByItsSubject) {
    watch("1");
    upload();
    ASSERT_EQ(requests_.size(), 1);
    EXPECT_EQ(requests_[0].method + requests_[0].path, "POST" + path_);
    // Both sides are parsed before they are compared, so spacing and the order of keys don't
    // matter.
    EXPECT_EQ(QJsonDocument::fromJson(requests_[0]["data"].toUtf8()),
              QJsonDocument::fromJson(R"([{"12": [{"nid": "1", "nextid": "2", "state": 1,
                                                   "time": 60, "starttime": "1514764800"}]}])"));
}

TEST_F(PlayStateTest, WhatIsStillWatchedGoesOnceItsPlayerIsGone) {
    {
        // The inner block decides how long the player lives. Inside it the upload sends nothing,
        // though the record can already be found in the Outbox; once the block has ended, the same
        // upload sends it.
        const platform::Living player;
        watch("1", player.life());
        upload();
        EXPECT_TRUE(requests_.isEmpty());
        EXPECT_FALSE(Outbox("").postAbout("1").path.isEmpty())
            << "for the next start of the program";
    }
    upload();
    EXPECT_EQ(reported(), QStringList("1"));
}

TEST_F(PlayStateTest, WhatIsNotReportedIsOnTheDiskOfItsStudent) {
    const auto kept = [](const char* uid) { return Outbox(uid).postAbout("1").path; };
    watch("1");
    // This record is filed under "1" like the one before but belongs to "1003" and has the nid
    // "2". Only the uid keeps the two apart, and a reported "1" proves that the right one went.
    LXPlayerStatic::add("1003", "12", {"2", "", 1, 60, "1514764800"}, "1");
    EXPECT_FALSE(kept("").isEmpty());
    upload();
    EXPECT_EQ(reported(), QStringList("1"));
    EXPECT_TRUE(kept("").isEmpty());
    EXPECT_FALSE(kept("1003").isEmpty());
}

TEST_F(PlayStateTest, WhatWaitsOutlivesTooManyOpenFiles) {
    platform::Clock::hold(platform::Clock::date());
    watch("1");
    // The sanitiser can't look at a type for the first time without opening a pipe.
    platform::Timer().once(std::chrono::seconds(1), [] {});
    // Declared outside the block so that the Outbox is made while no file can be opened, yet lives
    // on when files are free again.
    std::optional<Outbox> started;
    {
        const NoFreeFiles none;
        started.emplace("").keep("2", LXPlayStateCommand(), {});
    }
    // Files can be opened again from here. After ten seconds of the held clock, new Outbox objects
    // must find both posts: "1", watched before the shortage, and "2", kept during it.
    platform::Clock::advance(std::chrono::seconds(10));
    for (const auto* lesson : {"1", "2"})
        EXPECT_FALSE(Outbox("").postAbout(lesson).path.isEmpty()) << lesson;
}

TEST_F(PlayStateTest, NothingGoesTwiceAndWhatComesMeanwhileFollows) {
    watch("1");
    // Not waited for, so that "2" and "3" arrive while the request for "1" is under way. They must
    // follow in requests of their own, and the later upload() must find nothing left, which keeps
    // the count at 3.
    LXPlayStateCommand::uploadPlayStatus();
    watch("2");
    watch("3");
    upload();
    EXPECT_EQ(reported(), (QStringList{"1", "2", "3"}));
    upload();
    EXPECT_EQ(requests_.size(), 3);
}

TEST_F(PlayStateTest, WhatTheServiceRefusesHoldsNothingUpAndGoesAgainForAWeek) {
    answers_[path_] = {.body = R"({"state": 0})"};
    // Sends what the student's Outbox still holds, without a new record to set it off.
    const auto start = [] {
        Outbox::ofStudent().sendAll();
        waitForRequests();
    };
    watch("1");
    upload();
    watch("2");
    upload();
    // The refused "1" neither blocks "2" nor goes along with it: the second upload adds one
    // request only.
    EXPECT_EQ(reported(), (QStringList{"1", "2"}));
    start();
    EXPECT_EQ(reported().mid(2), (QStringList{"1", "2"}));

    // After eight days the first start() sends both once more and they are refused again; the
    // second sends nothing. That makes six requests in all, two of them after the first four, and
    // the posts are gone from the Outbox.
    platform::Clock::hold(platform::Clock::date().addDays(8));
    start();
    start();
    EXPECT_EQ(reported().mid(4), (QStringList{"1", "2"}));
    EXPECT_TRUE(Outbox("").postAbout("1").path.isEmpty());
}

TEST_F(PlayStateTest, WhatFoundNoNetworkGoesInItsOrderOnceTheServiceAnswersAnything) {
    // Makes an unrelated request succeed and returns the reports that follow it. That request
    // comes first in requests_ and has no lesson, so mid(1) drops its empty entry.
    const auto whenAnythingIsAnswered = [this] {
        requests_.clear();
        outcome(sends(&LXCorrectTypeCommand::getCorrectTypeList));
        waitForRequests();
        return reported().mid(1);
    };
    platform::Clock::hold(platform::Clock::date());
    answers_[path_] = {.body = "no answer of the service"};
    // The order 2, 3, 1 isn't sorted, so sending by name would show. The second between them gives
    // each record a time of its own.
    for (const auto* lesson : {"2", "3", "1"}) {
        watch(lesson);
        platform::Clock::advance(std::chrono::seconds(1));
    }
    EXPECT_TRUE(whenAnythingIsAnswered().isEmpty()) << "the start of the program sends it";
    requests_.clear();
    upload();
    EXPECT_EQ(reported(), (QStringList{"2", "3", "1"}));
    // A service that is half down isn't asked for everything each time.
    EXPECT_EQ(whenAnythingIsAnswered(), QStringList("2"));
    EXPECT_EQ(whenAnythingIsAnswered(), QStringList("3"));

    upload();
    // Without the bad body the reports succeed, so one answered request is now enough for all
    // three to go in their first order. The next one finds nothing to send.
    answers_.clear();
    EXPECT_EQ(whenAnythingIsAnswered(), (QStringList{"2", "3", "1"}));
    EXPECT_TRUE(whenAnythingIsAnswered().isEmpty());
}

TEST_F(PlayStateTest, WhatComesLateGoesOnlyIfTheServiceHasNothingNewerAndEndsInAnyCase) {
    // The hook asks the service first and then either calls send or passes the failure on. It
    // copies send and outcome by [=] because they are references to arguments and the answer comes
    // after the hook has returned. Inside it, outcome is this parameter and not the fixture's
    // function.
    Outbox::beforeAgain[path_] = [](const auto&, const auto& send, const auto& outcome) {
        LXCorrectTypeCommand().getCorrectTypeList([=](auto* output, bool failed) {
            if (failed) outcome(output, failed);
            else send();
        });
    };
    const auto post = [](Completion<> done) {
        Outbox::ofStudent().post("1", LXPlayStateCommand(), std::move(done), std::chrono::hours(1));
    };
    // The count includes the question of the hook: 2 means question and post, 1 means that the
    // post was never sent. An empty outcome means that neither "ok" nor "failed" was told, yet the
    // wait still ends.
    const struct {
        const char* answer;
        QStringList outcome;
        int requests;
    } cases[] = {{R"({"state": 1})", {"ok"}, 2},
                 {R"({"state": 0})", {"failed"}, 1},
                 {R"({"state": -100000})", {}, 1}}; // the sign-in is over
    for (const auto& example : cases) {
        answers_["/course/debug/gettype"] = {.body = example.answer};
        requests_.clear();
        EXPECT_EQ(outcome(post), example.outcome) << example.answer;
        EXPECT_EQ(requests_.size(), example.requests) << example.answer;
    }
}

TEST_F(PlayStateTest, APostBearsTheServicesTimeWhateverThisDeviceShows) {
    const platform::Living listener;
    qint64 time = 0;
    Outbox::heard.connect(&listener, [&](const Outbox::Post& post) { time = post.time; });
    answers_[path_] = {.body = R"({"state": 1})",
                       .headers = {{"Date", "Mon, 08 Oct 2018 01:30:00 GMT"}}};
    // The first answer brings the Date header and the second post can then bear the service's
    // time. time holds the value of the last post heard, so the check is on that one.
    for (int i = 0; i < 2; ++i) {
        watch("1");
        upload();
    }
    // 1538962200 is the Date above in seconds since 1970: 01:30 GMT on 8 October 2018. The 60
    // seconds leave room for the time the test itself takes.
    EXPECT_NEAR(double(time), 1538962200, 60);
}

TEST_F(WorldTest, AWatchedLessonCountsForTheProgress) {
    // Asks anew on each call. A course that can't be loaded gives -1, so it isn't mistaken for one
    // without progress.
    const auto watched = [&] {
        const auto service = ask(&LXCourseServiceCommand::loadService, "101")->serviceData;
        return service ? service->info.tabs[0].list[2].rate : -1;
    };
    EXPECT_EQ(watched(), 0);
    const auto student = UserDataCenter::defaultCenter().signedInUid();
    LXPlayerStatic::add(student, "303", {"30301", "30302", 1, 60, "1514764800"}, "1");
    LXPlayerStatic::add(student, "303", {"30302", "", 0, 5, "1514764900"}, "2");
    LXPlayStateCommand::uploadPlayStatus();
    waitForRequests();
    // One sixteenth is 6.25 percent: the record with state 1 counts and the one with state 0 adds
    // nothing. The point in 100. avoids integer division, which would give 6.
    EXPECT_EQ(watched(), 100. / 16);
}

TEST_F(WorldTest, ACourseHoldsWhatItPromises) {
    // The first digit of an id tells what to count: 3 the lessons of a video course, 4 the classes
    // of a live course, anything else the questions of a sheet.
    for (const auto& entry : service_.rows("items")) {
        const auto item = entry.toObject();
        const auto id = item["id"].toString();
        if (item["state"] == 1 && !id.startsWith('4')) continue; // not yet there
        qsizetype count = 0;
        if (id.startsWith('3')) {
            // series has a name so that the command outlives the loop over its list; before C++23
            // a range-for doesn't keep such a temporary alive.
            const auto series = ask(&LXVideoListCommand::requestWithGoodsID, "", id);
            for (const auto& chapter : series->videoData.value().list) count += chapter.son.size();
        } else if (id.startsWith('4')) {
            const auto live = ask(&LXVideoLiveDetailCommand::getVideoLiveDetailByshopid, "", id);
            for (const auto& chapter : live->liveList.sublist) count += chapter.subSonData.size();
            if (!item.contains("starttime")) continue; // no time-table yet
        } else {
            count = ask(&LXPracticeCommand::getSheetByID, id)->practiceData.sheet.total;
        }
        // nums is a text in the rows, so the count is turned into one as well.
        EXPECT_EQ(QString::number(count), item["nums"].toString()) << id.toStdString();
    }
}

TEST_F(WorldTest, AQuestionToTheTeachersIsListedAndAnswered) {
    const auto asks = [&](const QString& sid) {
        return ask(&LXAskListCommand::getAskListWithSid, sid, true)->askListData;
    };
    ASSERT_EQ(asks("0").subject.size(), 3);
    // The total is taken before the question is added, so the test doesn't depend on how many
    // there are at the start.
    const auto count = asks("3").total.toInt();
    const auto picture = ask(&LXUploadPicCommand::startPostUploadPictureWith, "jpeg", "1");
    const auto url = picture->res["url"].toString();
    // Only the path of the returned url is fetched, and it must give back exactly the bytes that
    // were uploaded.
    EXPECT_EQ(fetch(QUrl(url).path()), "jpeg");
    ask(&LXAskAddCommand::startAddAskWith,
        LXAskAddCommand_input{.sid = "3", .title = "什么是秩？", .content = "?", .onpic = url});
    EXPECT_EQ(asks("3").total.toInt(), count + 1);

    // The new question was asked under "3", yet it has to come first in the list for "0". The
    // picture checked below confirms that it is the right one.
    const auto id = asks("0").list[0].askid;
    const auto detail = [&] { return ask(&LXAskDetailCommand::getAskDetailWithAid, id); };
    const auto write = [&](const LXAskAddAnswerCommand_input& answer) {
        ask(&LXAskAddAnswerCommand::startAddAskAnswerWith, answer);
    };
    EXPECT_EQ(detail()->info.onpic, url);
    EXPECT_TRUE(detail()->list.isEmpty());
    write({.aid = id, .content = "自己想通了"});
    // The pid makes this a reply to the first answer, so it appears among the sons of that answer
    // and not beside it.
    write({.aid = id, .pid = detail()->list[0].commentId, .content = "分享一下"});
    EXPECT_EQ(detail()->list[0].son[0].content, "分享一下");
}

} // namespace
