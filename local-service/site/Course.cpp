/*
 * Answers requests about course entries, schools, majors and the subjects that a user studies.
 * Schools and majors start from the answer that the service reads from its file, and a predicate
 * then narrows its list. The chosen subjects are kept in the user object as text, which
 * changeSubjects() writes and listSubjects() splits again. courseItem() joins an item with its
 * teacher and the user's progress, and the goods and lesson pages use it too.
 */
#include <QJsonArray>

#include "local-service/http/Service.h"

namespace local {
namespace {

/// The live classes or papers that a course entry names.
QJsonObject listItems(const Service& service, const Request& request) {
    QJsonArray items;
    for (const auto& id : splitIds(request["ids"])) {
        if (const auto item = courseItem(service, id); !item.isEmpty()) items.append(item);
    }
    return {{"res", items}};
}

/// The rows of the file that `fits` takes.
QJsonObject filtered(const Service& service, const Request& request, auto fits) {
    auto answer = service.fromFile(request);
    auto res = answer["res"].toObject();
    QJsonArray rows;
    for (const auto& row : res["list"].toArray()) {
        if (fits(row.toObject())) rows.append(row);
    }
    // Qt's JSON objects are values, so the shorter list must be put back into res and res into the
    // answer, or the full list would go out.
    res["list"] = rows;
    answer["res"] = res;
    return answer;
}

QJsonObject listSchools(const Service& service, const Request& request) {
    const bool isTarget = request["type"] != "1";
    return filtered(service, request, [&](const QJsonObject& school) {
        // Having the key is enough to drop a school here, whatever its value; type 1 keeps such
        // rows.
        if (isTarget && school.contains("undergraduate")) return false;
        return school["name"].toString().contains(request["wd"]);
    });
}

QJsonObject listMajors(const Service& service, const Request& request) {
    const auto keyword = request["wd"];
    // A row without a category reads as an empty string, so parent 0 selects exactly the top
    // level.
    const auto category = request["pid"] == "0" ? QString() : request["pid"];
    return filtered(service, request, [&](const QJsonObject& major) {
        // A search ignores the parent and skips the top-level rows.
        if (!keyword.isEmpty())
            return major.contains("category") && major["name"].toString().contains(keyword);
        return major["category"].toString() == category;
    });
}

QJsonObject listSubjects(Service& service, const Request& request) {
    auto answer = service.fromFile(request);
    QJsonArray chosen;
    if (const auto* user = service.user(request)) {
        for (const auto& id : splitIds((*user)["subids"].toString())) chosen.append(id.toInt());
    }
    auto res = answer["res"].toObject();
    res["info"] = chosen;
    answer["res"] = res;
    return answer;
}

QJsonObject changeSubjects(const Service& service, QJsonObject& user, const Request& request) {
    QStringList names;
    const auto groups = service.rows("course/subject/list");
    for (const auto& id : splitIds(request["ids"])) {
        for (const auto& group : objects(groups)) {
            const auto subject = find(group["sub"].toArray(), id);
            if (!subject.isEmpty()) names << subject["name"].toString();
        }
    }
    // Refusing before the user is touched keeps the earlier choice.
    if (names.isEmpty()) return refusal("最少选择一门课");
    user["subids"] = request["ids"];
    user["subnames"] = names.join(',');
    return success("修改成功");
}

} // namespace

QJsonObject courseItem(const Service& service, const QString& id, const QJsonObject* user) {
    auto item = find(service.rows("items"), id);
    // Callers test for an empty object, so this has to return before the teacher's name is added.
    if (item.isEmpty()) return {};
    const auto teacher = item["teacherid"].toVariant().toString();
    item["teachername"] = find(service.rows("teachers"), teacher)["name"];
    if (user) {
        // With 3 lessons watched and nums "12", the rate is 25. The count must be text in the
        // file, since toString() gives nothing for a JSON number.
        const double watched = double((*user)["watched"][id].toArray().size());
        item["rate"] = 100 * watched / item["nums"].toString().toDouble();
    }
    return item;
}

void addCourse(Service& service) {
    const auto items = [&service](const Request& r) { return listItems(service, r); };
    service.handle("/course/live/list", items);
    service.handle("/zode/sheet/evaluation", items);

    service.handle("/misc/school/list", [&](const Request& r) { return listSchools(service, r); });
    service.handle("/misc/major/list", [&](const Request& r) { return listMajors(service, r); });
    service.handle("/course/subject/list",
                   [&](const Request& r) { return listSubjects(service, r); });
    service.handleForUser("/course/subject/add", [&](QJsonObject& user, const Request& r) {
        return changeSubjects(service, user, r);
    });
}

} // namespace local
