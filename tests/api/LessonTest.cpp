#include <QJsonDocument>

#include "ApiTest.h"
#include "api/LXAskAddAnswerCommand.h"
#include "api/LXAskAddCommand.h"
#include "api/LXAskDetailCommand.h"
#include "api/LXAskListCommand.h"
#include "api/LXCorrectAddCommand.h"
#include "api/LXCorrectTypeCommand.h"
#include "api/LXPlayStateCommand.h"
#include "api/LXUploadPicCommand.h"
#include "api/LXVideoListCommand.h"
#include "api/LXVideoLiveCommand.h"
#include "api/LXVideoLiveDetailCommand.h"

namespace {

class LessonTest : public ApiTest {};

TEST_F(LessonTest, EachRequestSendsItsFields) {
    LXVideoLiveCommand lives;
    expectSent({
        {"GET /course/ask/list",
         [](auto done) { LXAskListCommand().getAskListWithSid({}, true, std::move(done)); },
         {{"skip", "0"}, {"psize", "20"}}},
        {"GET /course/ask/get",
         [](auto done) { LXAskDetailCommand().getAskDetailWithAid("9", std::move(done)); },
         {{"id", "9"}}},
        {"POST /course/ask/add",
         [](auto done) {
             LXAskAddCommand().startAddAskWith(
                 {{"sid", "3"}, {"title", "极限"}, {"content", "为什么?"}, {"fid", "1"}},
                 std::move(done));
         },
         {{"sid", "3"}, {"title", "极限"}, {"content", "为什么?"}}},
        {"POST /course/ask/addAnswer",
         [](auto done) {
             LXAskAddAnswerCommand().startAddAskAnswerWith({.aid = "9", .content = "懂了"},
                                                           std::move(done));
         },
         {{"aid", "9"}, {"pid", "0"}, {"spid", "0"}, {"content", "懂了"}}},
        {"POST /course/debug/add",
         [](auto done) {
             LXCorrectAddCommand().getCommentListWithDic(
                 {{"fid", "11"}, {"ftype", "6"}, {"content", "答案有误"}, {"typeid", 2}},
                 std::move(done));
         },
         {{"fid", "11"}, {"ftype", "6"}, {"content", "答案有误"}, {"typeid", "2"}}},
        {"GET /course/video/get",
         [](auto done) { LXVideoListCommand().requestWithGoodsID("101", "301", std::move(done)); },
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
         [](auto done) {
             LXVideoLiveDetailCommand().getVideoLiveDetailByshopid({}, "401", std::move(done));
         },
         {{"id", "401"}}},
    });

    outcome([](auto done) { LXCorrectTypeCommand().getCorrectTypeList(std::move(done)); });
    EXPECT_EQ(requests_.last().path, "/course/debug/gettype");
    EXPECT_TRUE(requests_.last().fields.isEmpty());
}

TEST_F(LessonTest, APictureThatCantBeKeptIsNotReplacedByThePreviousOne) {
    const auto upload = [&](const QByteArray& jpeg) {
        return outcome([&](auto done) {
                   LXUploadPicCommand().startPostUploadPictureWith(jpeg, "2", std::move(done));
               })
            .join(' ');
    };
    EXPECT_EQ(upload("first"), "ok");
    EXPECT_EQ(requests_.last().path, "/img/up/add");
    EXPECT_EQ(requests_.last()["ftype"], "2");
    EXPECT_EQ(requests_.last().files["fileData"], "first");
    EXPECT_EQ(upload(""), "nothing");
    EXPECT_EQ(requests_.size(), 1);
}

TEST_F(LessonTest, LessonsComeInChapters) {
    const auto data = answered<LXVideoListCommand>(R"({"state": 1, "res": {
        "info": {"name": "高等数学", "nums": "2"},
        "list": [{"id": 1, "name": "极限", "sub": [
            {"id": "11", "ccid": "A1", "vid": 7, "num": "1", "isfree": "1", "nextid": "?"},
            {"id": "12"}]}, {"id": "2", "sub": null}]}})")
                          ->videoData;
    EXPECT_EQ(data.info.nums, 2);
    ASSERT_EQ(data.list.size(), 2);
    EXPECT_TRUE(data.list[1].son.isEmpty());
    const auto& lesson = data.list[0].son.value(0);
    EXPECT_EQ(lesson.vid, "7");
    EXPECT_TRUE(lesson.isfree);
    EXPECT_TRUE(lesson.nextid.isNull());
    EXPECT_TRUE(
        answered<LXVideoListCommand>(R"({"state": 1, "res": []})")->videoData.list.isEmpty());
}

TEST_F(LessonTest, LiveClassesComeAsAListAndInChapters) {
    const auto list = answered<LXVideoLiveCommand>(
                          R"({"state": 1, "res": [{"id": 401, "state": "3"}, {"id": "402"}]})")
                          ->liveList;
    ASSERT_EQ(list.size(), 2);
    EXPECT_EQ(list[0].listID, "401");
    EXPECT_EQ(list[0].state, 3);
    EXPECT_TRUE(list[0].endnums.isNull());

    const auto chapters = answered<LXVideoLiveDetailCommand>(R"({"state": 1, "res": {"list": [
        {"name": "冲刺", "sub": [{"id": 1, "state": 1, "number": 40100, "coursenumber": "5"}]}]}})")
                              ->liveList.sublist;
    ASSERT_EQ(chapters.size(), 1);
    EXPECT_EQ(chapters[0].subSonData[0].number, "40100");
    EXPECT_EQ(chapters[0].subSonData[0].coursenumber, "5");
}

class PlayStateTest : public ApiTest {
protected:
    PlayStateTest() { watched() = {{"12", {first_}}}; }
    ~PlayStateTest() override { watched().clear(); }

    LXPlayRecords& watched() { return LXPlayerStatic::sharedPlayerStatic().playerStaticDic; }
    void upload() { LXPlayStateCommand().uploadPlayStatus(watched()); }

    const LXPlayRecord first_{"1", "2", 1, 60, "1514764800"};
    const LXPlayRecord second_{"2", "", 0, 5, "1514764900"};
};

TEST_F(PlayStateTest, OnlyWhatTheServiceHasIsRemoved) {
    upload();
    watched()["12"] << second_;
    watched()["0"] << second_;
    waitFor([&] { return watched()["12"].size() == 1; });
    EXPECT_EQ(watched(), (LXPlayRecords{{"0", {second_}}, {"12", {second_}}}));

    EXPECT_EQ(requests_[0].method + requests_[0].path, "POST/course/video/playvideo");
    EXPECT_EQ(QJsonDocument::fromJson(requests_[0]["data"].toUtf8()),
              QJsonDocument::fromJson(R"([{"12": [{"nid": "1", "nextid": "2", "state": 1,
                  "time": 60, "starttime": "1514764800"}]}])"));
}

TEST_F(PlayStateTest, WhatTheServiceRefusesGoesWithTheNextReport) {
    answers_["/course/video/playvideo"] = {.body = R"({"state": 0})"};
    upload();
    waitFor([&] { return !requests_.isEmpty(); });
    outcome([](auto done) { LXCorrectTypeCommand().getCorrectTypeList(std::move(done)); });
    EXPECT_EQ(watched(), (LXPlayRecords{{"12", {first_}}}));

    answers_.clear();
    upload();
    waitFor([&] { return watched().isEmpty(); });
    requests_.clear();
    upload();
    outcome([](auto done) { LXCorrectTypeCommand().getCorrectTypeList(std::move(done)); });
    EXPECT_EQ(requests_.size(), 1);
}

} // namespace
