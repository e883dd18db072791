/*
 * Finds course items by id in stored lists and adds the teacher's name to them. Both routes share
 * one handler, which turns a comma-separated ids field into items in the order asked.
 */
#include <QJsonArray>

#include "Service.h"

namespace local {
namespace {

/// The live classes or papers that a course entry names.
QJsonObject listItems(const Service& service, const Request& request) {
    QJsonArray items;
    for (const auto& id : request["ids"].split(',', Qt::SkipEmptyParts)) {
        // Unknown ids are left out without an error, so the answer can be shorter than the
        // request.
        if (const auto item = courseItem(service, id); !item.isEmpty()) items.append(item);
    }
    return {{"res", items}};
}

} // namespace

QJsonObject find(const QJsonDocument& list, const QString& id) {
    for (const auto& entry : list.array()) {
        if (entry.toObject()["id"].toString() == id) return entry.toObject();
    }
    return {};
}

QJsonObject courseItem(const Service& service, const QString& id) {
    auto item = find(service.content("items"), id);
    if (item.isEmpty()) return {};
    // Going through a variant lets a numeric teacherid match the text ids that find() compares.
    const auto teacher = item["teacherid"].toVariant().toString();
    item["teachername"] = find(service.content("teachers"), teacher)["name"];
    return item;
}

void addCourse(Service& service) {
    const auto list = [&service](const Request& r) { return listItems(service, r); };
    service.handle("/course/live/list", list);
    service.handle("/zode/sheet/evaluation", list);
}

} // namespace local
