/*
 * Checks the course, shop and school commands from two sides: the requests they send to the
 * loopback server, and the output their readers make of JSON passed straight to them by
 * answered(), without a request. The samples mix numbers with text and put wrong types among good
 * ones, because the readers convert what they can and leave out or empty what doesn't fit. Only
 * the test of the school lists needs both sides, as it depends on answers stored by earlier calls.
 */
#include "ApiTest.h"
#include "api/account/LXChangeSubjectCommand.h"
#include "api/account/LXLocationCommand.h"
#include "api/account/LXMajorCommand.h"
#include "api/account/LXSchoolCommand.h"
#include "api/account/LXSubjectListCommand.h"
#include "api/course/LXActivityDetailCommand.h"
#include "api/course/LXAddCommentCommand.h"
#include "api/course/LXCommentListCommand.h"
#include "api/course/LXCourseDetailCommand.h"
#include "api/course/LXCourseServiceCommand.h"
#include "api/course/LXDiscoveryCommand.h"
#include "api/course/LXRecoCommand.h"
#include "api/course/LXStudyHomeCommand.h"
#include "api/course/LXTeacherInfoCommand.h"
#include "api/lessons/LXVideoTryListCommand.h"

namespace {

// Adds nothing to the fixture; it gives these tests a suite of their own.
class CourseTest : public ApiTest {};

TEST_F(CourseTest, EachRequestSendsItsFields) {
    // Leaves out pid and spid, which are expected as "0" in the request. The reply below fills in
    // both.
    LXAddCommentCommand_input comment{.fid = "9", .ftype = "3", .content = "谢谢老师"};
    LXAddCommentCommand_input reply{
        .fid = "9", .ftype = "6", .pid = "12", .spid = "77", .content = "同问"};
    // The CACHED rows also reach the server, as GETs, but must come without `_t`. Lists that are
    // read whole are cached, while searches by a word are plain GETs. The two major commands still
    // send the field they don't use, as an empty one: wd when asking by pid, pid when searching.
    expectSent({
        {"CACHED /misc/region/list",
         sends(&LXLocationCommand::getLocations),
         {{"pid", "0"}, {"rank", "2"}}},
        {"CACHED /misc/school/list",
         sends(&LXSchoolCommand::getAllSchoolsWithType, 1),
         {{"type", "1"}, {"psize", "20000"}}},
        {"GET /misc/school/list",
         sends(&LXSchoolCommand::getSchoolsWithType, 0, "师范"),
         {{"type", "0"}, {"psize", "20000"}, {"wd", "师范"}}},
        {"CACHED /misc/major/list",
         sends(&LXMajorCommand::getMajorWithComplete),
         {{"pid", "0"}, {"wd", ""}}},
        {"CACHED /misc/major/list",
         sends(&LXMajorCommand::getMajorWithPid, "1012"),
         {{"pid", "1012"}, {"wd", ""}}},
        {"GET /misc/major/list",
         sends(&LXMajorCommand::getMajorWithWd, "法学"),
         {{"pid", ""}, {"wd", "法学"}}},
        {"GET /course/subject/list", sends(&LXSubjectListCommand::getSubjectListWith), {}},
        {"POST /course/subject/add",
         sends(&LXChangeSubjectCommand::startChangeSubjectWith, "1,2,3"),
         {{"ids", "1,2,3"}}},
        {"GET /course/comment/list",
         sends(&LXCommentListCommand::getCommentListWith, "9", "3", true),
         {{"fid", "9"}, {"ftype", "3"}, {"skip", "0"}, {"psize", "10"}}},
        {"POST /course/comment/add",
         sends(&LXAddCommentCommand::startAddCommentWith, comment),
         {{"fid", "9"}, {"ftype", "3"}, {"pid", "0"}, {"spid", "0"}, {"content", "谢谢老师"}}},
        {"POST /course/comment/add",
         sends(&LXAddCommentCommand::startAddCommentWith, reply),
         {{"fid", "9"}, {"ftype", "6"}, {"pid", "12"}, {"spid", "77"}, {"content", "同问"}}},
        {"GET /shop/goods/getserver",
         sends(&LXCourseServiceCommand::loadService, "101"),
         {{"id", "101"}}},
        {"GET /shop/goods/get",
         sends(&LXCourseDetailCommand::loadCourseDetail, "101"),
         {{"id", "101"}}},
        {"GET /shop/activity/get",
         sends(&LXActivityDetailCommand::getActivityDetail, "5"),
         {{"id", "5"}}},
        {"GET /shop/goods/purchased",
         sends(&LXStudyHomeCommand::getPurchasedByPosition, "1"),
         {{"position", "1"}}},
        {"GET /shop/goods/listindex",
         sends(&LXRecoCommand::getRecommandWith, true),
         {{"skip", "0"}, {"psize", "10"}}},
        {"GET /course/video/freelist",
         sends(&LXVideoTryListCommand::getTryListWithGoodsID, "101"),
         {{"gid", "101"}}},
        {"GET /course/find/list",
         [](auto done) { LXDiscoveryCommand().startGetWithComplete(std::move(done)); },
         {}},
        {"GET /course/teacher/get",
         sends(&LXTeacherInfoCommand::getTeacherInfo, "31"),
         {{"id", "31"}}},
    });
}

TEST_F(CourseTest, CommentsComeWithTheirReplies) {
    // Ids come as numbers and as text and are expected as text. The second comment lacks nearly
    // everything and has an object where its replies should be.
    const auto output = answered<LXCommentListCommand>(R"({"state": 1, "res": {"list": [
        {"id": 12, "uname": "小雨", "onpic": "", "pid": 0, "replays": "1", "ctime": "1514764800.5",
         "sub": [{"id": "77", "pid": "12", "funame": "小雨", "content": "同问"}, "rubbish"]},
        {"id": "13", "sub": {}}]}})");
    const auto& page = output->list;
    // The answer gives no total, and that stays distinct from an empty one.
    EXPECT_TRUE(page.total.isNull());
    ASSERT_EQ(page.list.size(), 2);
    EXPECT_EQ(page.list[0].commentId, "12");
    EXPECT_EQ(page.list[0].replays, "1");
    EXPECT_EQ(page.list[0].ctime, 1514764800.5);
    // The text among the replies is skipped without spoiling the reply next to it. The ASSERT
    // stops the test before the list is indexed.
    ASSERT_EQ(page.list[0].son.size(), 1);
    EXPECT_EQ(page.list[0].son[0].pid, "12");
    EXPECT_EQ(page.list[0].son[0].funame, "小雨");
    EXPECT_TRUE(page.list[1].son.isEmpty());
}

TEST_F(CourseTest, CitiesStandUnderTheirProvincesWhateverTheirOrder) {
    // Entries with pid 0 are provinces, the others cities. Tianjin comes before its province and
    // names it "02", so matching can't happen in one pass over the list, nor by comparing the
    // text. City 99 names a province that isn't there.
    const auto output = answered<LXLocationCommand>(R"({"state": 1, "res": {"list": [
        {"id": "21", "pid": "02", "name": "天津市"}, {"id": 1, "pid": 0, "name": "北京"},
        {"id": "11", "pid": "1"}, {"id": "2", "pid": "0"}, {"id": "12", "pid": 1},
        {"id": "99", "pid": "7"}]}})");
    QStringList found;
    for (const auto& province : output->proviceArray.value()) {
        found << province.proviceID;
        for (const auto& city : province.citysArray)
            found << province.proviceID + "/" + city.cityID;
    }
    // Provinces and cities keep the order of the answer: 1 with 11 and 12, then 2 with 21. City 99
    // appears nowhere.
    EXPECT_EQ(found.join(' '), "1 1/11 1/12 2 2/21");
}

TEST_F(CourseTest, OnlyAListThatIsNullIsAbsent) {
    // Only an explicit null for the list gives no array, written here as -1. A missing list, a
    // null res or an object in place of the list gives an empty array.
    const QMap<QByteArray, qsizetype> sizes{{R"({"list": null})", -1},
                                            {"null", 0},
                                            {"{}", 0},
                                            {R"({"list": {"1": {}}})", 0},
                                            {R"({"list": [{"id": 1, "pid": 0}]})", 1}};
    // Tells an absent array, -1, from an empty one, 0.
    const auto size = [](const auto& list) { return list ? list->size() : -1; };
    for (const auto& [res, expected] : sizes.asKeyValueRange()) {
        const QByteArray json = R"({"state": 1, "res": )" + res + "}";
        EXPECT_EQ(size(answered<LXLocationCommand>(json)->proviceArray), expected) << json.data();
        EXPECT_EQ(size(answered<LXMajorCommand>(json)->majorArray), expected) << json.data();
    }
}

TEST_F(CourseTest, UndergraduateSchoolsNeverShowForTargetSchools) {
    // Joins the names from all results of one call, so an answer shown from the store appears
    // before the one from the service.
    const auto schools = [&](int type) {
        QStringList seen;
        bool ended = false;
        LXSchoolCommand().getAllSchoolsWithType(
            type,
            {[&](auto* output, bool) { seen << output->list[0].name; }, [&] { ended = true; }});
        waitFor([&] { return ended; });
        return seen.join(' ');
    };
    const auto answer = [&](const QByteArray& name) {
        answers_["/misc/school/list"] = {.body = R"({"state": 1, "res": {"list": [{"name": ")" +
                                                 name + R"("}]}})"};
    };
    answer("target");
    EXPECT_EQ(schools(0), "target");
    answer("own");
    // No "target" before it: the answer stored for type 0 isn't shown for type 1.
    EXPECT_EQ(schools(1), "own");
    answer("new");
    // Both types now show their own stored name first, although the server answers both alike.
    EXPECT_EQ(schools(0), "target new");
    EXPECT_EQ(schools(1), "own new");
}

TEST_F(CourseTest, AGoodsPageIsReadAsFarAsItFits) {
    // Puts each value in a form that its field has to convert or refuse: numbers as text, text as
    // numbers, an empty array for an object and text for a list.
    const auto output = answered<LXCourseDetailCommand>(R"({"state": 1, "res": {
        "header": {"id": 101, "template": "11", "price": 1980, "isbuy": "1", "isjoint": 0,
                   "h5url": {"url": "u"}, "deadline": "1577808000"},
        "body": {"attribute": {"title": "课程特色", "list": ["直播", 2]}, "intro": [], "tab": "x"},
        "service": {"info": {"type": "3", "tabs": [{"id": 1, "list": [
            {"id": 301, "nums": 40, "rate": "37.4", "state": 2}]}]}},
        "activitys": {"goodsactivity": [{"id": 5, "price": "1680.50", "oprice": 1980}]},
        "cartcount": "2"}})");
    // The page is reached through a pointer-like member below, so the test must stop here if it is
    // missing.
    ASSERT_TRUE(output->courseIntroData);
    const auto& page = *output->courseIntroData;
    EXPECT_EQ(page.courseIntro.goodsID, "101");
    EXPECT_EQ(page.courseIntro.goodsTemplate, 11);
    // Prices in the header are kept as text, while the activity's price further down is read as a
    // number and its oprice as text again.
    EXPECT_EQ(page.courseIntro.price, "1980");
    EXPECT_EQ(page.courseIntro.deadline, 1577808000);
    EXPECT_TRUE(page.courseIntro.isbuy);
    EXPECT_EQ(page.courseIntro.isjoint, 0);
    EXPECT_EQ(page.courseBody.attribute->list, QStringList({"直播", "2"}));
    // An empty array isn't the object expected here, so intro counts as absent, just like
    // teachers, which the answer doesn't mention. A tab of the wrong type becomes an empty list
    // instead.
    EXPECT_FALSE(page.courseBody.intro);
    EXPECT_FALSE(page.courseBody.teachers);
    EXPECT_TRUE(page.courseBody.tab.isEmpty());
    const auto& item = page.serviceData.info.tabs[0].list[0];
    EXPECT_EQ(item.nums, "40");
    // Missing from the answer and therefore null, not "0" or empty.
    EXPECT_TRUE(item.endnums.isNull());
    EXPECT_EQ(item.rate, 37.4);
    EXPECT_EQ(page.goodsactivity[0].price, 1680.5);
    EXPECT_EQ(page.goodsactivity[0].oprice, "1980");
    EXPECT_TRUE(page.nohitlbactivity.isEmpty());
    EXPECT_EQ(page.cartcount, 2);

    // The commands differ on answers with little in them. A failed one gives no page, but an empty
    // res gives a page without content here, while the service command below gives no data for it.
    EXPECT_FALSE(answered<LXCourseDetailCommand>(R"({"state": 0, "res": "no"})")->courseIntroData);
    EXPECT_FALSE(answered<LXCourseDetailCommand>(R"({"state": 1, "res": {}})")
                     ->courseIntroData->courseIntro.isjoint);
    EXPECT_FALSE(answered<LXCourseServiceCommand>(R"({"state": 1, "res": {}})")->serviceData);
    EXPECT_FALSE(answered<LXActivityDetailCommand>(R"({"state": 0})")->detailData);
    // An array isn't the object that this command reads, even when the state is a success.
    EXPECT_FALSE(answered<LXDiscoveryCommand>(R"({"state": 1, "res": []})")->discoveryData);
}

TEST_F(CourseTest, TheStudyHomeReadsItsLists) {
    const auto home = answered<LXStudyHomeCommand>(R"({"state": 1, "res": {"total": "1", "list": [
        {"id": 101, "template": 11, "name": "全程班", "results": [{"type": "3", "url": "u"}, 7]}],
        "h5url": {"name": "选课中心"}, "ads": [{"id": 31, "pic": "p", "url": "v"}]}})");
    EXPECT_EQ(home->purchasedData.total, 1);
    // The 7 among the results is skipped, so one of the two entries remains.
    EXPECT_EQ(home->purchasedData.list[0].results.size(), 1);
    EXPECT_EQ(home->purchasedData.list[0].results[0].type, 3);
    EXPECT_EQ(home->purchasedData.h5url.name, "选课中心");
    EXPECT_EQ(home->purchasedData.ads[0].adsid, "31");

    // Goods lie two lists deep, in the groups of the page. The fraction in atime must survive, so
    // it can't be read as a whole number.
    const auto reco = answered<LXRecoCommand>(R"({"state": 1, "res": {"list": [{"title": "名师",
        "list": [{"price": 99, "isxs": "1", "atime": 1577808000.5, "teachers": [{"id": 31}]}]}]}})");
    const auto& goods = reco->recommandList.list[0].list[0];
    EXPECT_EQ(goods.price, "99");
    EXPECT_TRUE(goods.isxs);
    EXPECT_EQ(goods.atime, 1577808000.5);
    EXPECT_EQ(goods.teachers[0].teacherID, "31");

    const auto subjects = answered<LXSubjectListCommand>(R"({"state": 1, "res": {"list": [
        {"gname": "公共课", "sub": [{"id": 2, "tagname": "英语"}]}], "info": [1, "2", {}],
        "tagname": ["英语", "数学"]}})");
    EXPECT_EQ(subjects->list[0].sub[0].subjectID, "2");
    // The object is dropped rather than read as 0, which would add a third number.
    EXPECT_EQ(subjects->info, QList<int>({1, 2}));
    EXPECT_EQ(subjects->tagname, QStringList({"英语", "数学"}));
}

} // namespace
