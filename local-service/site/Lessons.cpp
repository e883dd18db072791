/*
 * Serves the lessons of recorded series and live courses, and keeps track of what a user has
 * watched. Both lists are made by joining the item with its chapter plan and numbering the lessons
 * through all chapters, so ids follow from the order in the files. Lessons reported as finished go
 * into the user's "watched" object, from which courseItem() works out the progress. The page with
 * exam points is found again by the lesson id that recordedLessons() put into its link.
 */
#include <QUrl>

#include "local-service/site/Pages.h"
#include "local-service/world/Lessons.h"

namespace local {
namespace {

constexpr int freeLessons = 2;   // of each series
constexpr int recordMinutes = 2; // however long the class was

/// The page with the exam points of a lesson, as a link that is encoded once more.
QString pointLink(const Service& service, const QString& lesson) {
    const auto page = "http://" + service.address() + "/course/video/point?id=" + lesson;
    return QUrl::toPercentEncoding(actionLink("h5&url=" + page));
}

QJsonObject recordedLessons(const Service& service, const Request& request) {
    const auto series = request["subjectid"];
    const auto item = courseItem(service, series);
    const auto content = service.content("lessons")[series];
    // The item and its chapters come from different sources, and a series needs both.
    if (item.isEmpty() || content.isUndefined()) return refusal("课程不存在");
    if (item["state"] == 1) return refusal("该课程暂时未上线,敬请期待");

    QJsonArray chapters;
    // Counts through the whole series and doesn't start again with a chapter. If the first chapter
    // has three lessons, the second begins with number 4, and only lessons 1 and 2 of the series
    // are free.
    int number = 0;
    for (const auto& chapter : objects(content)) {
        QJsonArray lessons;
        for (const auto& name : texts(chapter["lessons"])) {
            const auto id = numbered(series, ++number);
            lessons.append(QJsonObject{{"id", id},
                                       {"vid", "V" + id},
                                       {"ccid", "C" + id},
                                       {"name", name},
                                       {"vname", name},
                                       {"num", number},
                                       {"subjectid", series},
                                       {"url", pointLink(service, id)},
                                       {"img", pictureLink("cover", name)},
                                       {"isfree", int(number <= freeLessons)}});
        }
        // Chapters are numbered from 91 in the same scheme as lessons, so their ids stay apart as
        // long as a series has at most 90 lessons.
        chapters.append(QJsonObject{{"id", numbered(series, 91 + chapters.size())},
                                    {"subjectid", series},
                                    {"name", chapter["name"]},
                                    {"sub", lessons}});
    }
    // The count is complete only after the loop, so "nums" here is the number of lessons listed
    // and not the one stored in the item.
    return success({}, {{"info", QJsonObject{{"id", series},
                                             {"name", item["name"]},
                                             {"nums", number},
                                             {"state", item["state"]},
                                             {"tid", item["teacherid"]}}},
                        {"list", chapters}});
}

Answer pointPage(const Service& service, const Request& request) {
    const auto lesson = findLesson(service, request["id"]);
    if (lesson.name.isEmpty()) return notFound();
    // The exam points are the names of all lessons in the chapter, so lessons of one chapter
    // differ only in the title.
    return {.body =
                webPage(lesson.name, "<p>" + lesson.chapter["text"].toString().toHtmlEscaped() +
                                         "</p><p>本章考点：" +
                                         texts(lesson.chapter["lessons"]).join("、") + "。</p>")};
}

/// Lessons that were watched to their end count for the progress of the user.
QJsonObject keepPlayStates(QJsonObject& user, const Request& request) {
    // The report is an array whose first element maps a series id to its records. Text that isn't
    // such JSON yields an empty object and is refused, with the user unchanged.
    const auto report = QJsonDocument::fromJson(request["data"].toUtf8())[0].toObject();
    if (report.isEmpty()) return refusal("没有学习记录");
    auto watched = user["watched"].toObject();
    for (auto series = report.begin(); series != report.end(); ++series) {
        auto lessons = watched[series.key()].toArray();
        for (const auto& record : objects(*series)) {
            // A lesson may be reported again after a second viewing. courseItem() divides the
            // length of this list by the number of lessons, so a duplicate would push the progress
            // too high.
            if (record["state"] == 1 && !lessons.contains(record["nid"]))
                lessons.append(record["nid"]);
        }
        watched[series.key()] = lessons;
    }
    // The loop worked on a copy, which has to be written back to take effect.
    user["watched"] = watched;
    return success();
}

/// The classes of a live course. The one that is on air began half an hour ago.
QJsonObject liveClasses(const Service& service, const Request& request) {
    const auto id = request["id"];
    const auto item = courseItem(service, id);
    const auto plan = service.content("lives")[id].toObject();
    if (item.isEmpty() || plan.isEmpty()) return refusal("直播课不存在");

    const int held = item["endnums"].toVariant().toInt();
    const int minutes = plan["minutes"].toInt();
    QJsonArray chapters;
    int number = 0;
    for (const auto& chapter : objects(plan["chapters"])) {
        QJsonArray classes;
        for (const auto& name : texts(chapter["lessons"])) {
            // Here number still counts the classes before this one. With 3 classes held and the
            // course on air, the fourth is running now; another class starts 86400 seconds times
            // "every" times number after the first, so with "every" at 2 the third starts 4 days
            // later.
            const bool isOnAir = item["state"] == 1 && number == held;
            const auto start = isOnAir ? qint64(platform::Clock::unixTime()) - 1800
                                       : item["starttime"].toInteger() +
                                             qint64(86400) * plan["every"].toInt() * number;
            const auto room = numbered(id, ++number);
            // From here on number counts from 1, and so do the entries in "lost". A course in
            // state 2 has lost the recordings of all its classes.
            const bool isLost = item["state"] == 2 || plan["lost"].toArray().contains(number);
            // The order matters: the class on air also has a number above held and would otherwise
            // count as still to come. The codes are 0 to come, 1 on air, 2 lost and 3 recorded.
            const int state = isOnAir ? 1 : number > held ? 0 : isLost ? 2 : 3;
            classes.append(QJsonObject{{"id", room},
                                       {"name", QString("第%1讲 %2").arg(number).arg(name)},
                                       {"state", state},
                                       {"starttime", start},
                                       {"endtime", start + qint64(60) * minutes},
                                       {"timers", recordMinutes},
                                       {"teacherid", item["teacherid"]},
                                       {"number", "10" + room},
                                       {"studentctoken", "123456"},
                                       {"coursenumber", "20" + room},
                                       {"coursetoken", "654321"},
                                       {"advurl", consultation()["url"]}});
        }
        chapters.append(QJsonObject{{"id", numbered(id, 91 + chapters.size())},
                                    {"name", chapter["name"]},
                                    {"teacherid", item["teacherid"]},
                                    {"sub", classes}});
    }
    return success({}, {{"list", chapters}});
}

} // namespace

void addLessons(Service& service) {
    service.handle("/course/video/get",
                   [&](const Request& r) { return recordedLessons(service, r); });
    service.handleForUser("/course/video/playvideo", keepPlayStates);
    service.handle("/course/live/get", [&](const Request& r) { return liveClasses(service, r); });
    service.page("/course/video/point", [&](const Request& r) { return pointPage(service, r); });
}

} // namespace local
