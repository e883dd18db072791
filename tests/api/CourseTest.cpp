#include "ApiTest.h"
#include "api/LXAddCommentCommand.h"
#include "api/LXCommentListCommand.h"
#include "api/LXCourseServiceCommand.h"

namespace {

class CourseTest : public ApiTest {};

TEST_F(CourseTest, EachRequestSendsItsFields) {
    LXAddCommentCommand_input comment{.fid = "9", .ftype = "3", .content = "谢谢老师"};
    LXAddCommentCommand_input reply{
        .fid = "9", .ftype = "6", .pid = "12", .spid = "77", .content = "同问"};
    expectSent({
        {"GET /course/comment/list",
         [](auto done) {
             LXCommentListCommand().getCommentListWith("9", "3", true, std::move(done));
         },
         {{"fid", "9"}, {"ftype", "3"}, {"skip", "0"}, {"psize", "10"}}},
        {"POST /course/comment/add",
         [=](auto done) { LXAddCommentCommand().startAddCommentWith(comment, std::move(done)); },
         {{"fid", "9"}, {"ftype", "3"}, {"pid", "0"}, {"spid", "0"}, {"content", "谢谢老师"}}},
        {"POST /course/comment/add",
         [=](auto done) { LXAddCommentCommand().startAddCommentWith(reply, std::move(done)); },
         {{"fid", "9"}, {"ftype", "6"}, {"pid", "12"}, {"spid", "77"}, {"content", "同问"}}},
        {"GET /shop/goods/getserver",
         [](auto done) { LXCourseServiceCommand().loadService("101", std::move(done)); },
         {{"id", "101"}}},
    });
}

TEST_F(CourseTest, CommentsComeWithTheirReplies) {
    const auto output = answered<LXCommentListCommand>(R"({"state": 1, "res": {"list": [
        {"id": 12, "uname": "小雨", "onpic": "", "pid": 0, "replays": "1", "ctime": "1514764800.5",
         "sub": [{"id": "77", "pid": "12", "funame": "小雨", "content": "同问"}, "rubbish"]},
        {"id": "13", "sub": {}}]}})");
    const auto& page = output->list;
    EXPECT_TRUE(page.total.isNull());
    ASSERT_EQ(page.list.size(), 2);
    EXPECT_EQ(page.list[0].commentId, "12");
    EXPECT_EQ(page.list[0].replays, "1");
    EXPECT_EQ(page.list[0].ctime, 1514764800.5);
    ASSERT_EQ(page.list[0].son.size(), 1);
    EXPECT_EQ(page.list[0].son[0].pid, "12");
    EXPECT_EQ(page.list[0].son[0].funame, "小雨");
    EXPECT_TRUE(page.list[1].son.isEmpty());
}

} // namespace
