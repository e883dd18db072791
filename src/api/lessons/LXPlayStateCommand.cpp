#include "api/lessons/LXPlayStateCommand.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

void LXPlayStateCommand::uploadPlayStatus(const LXPlayRecords& records) {
    if (records.isEmpty()) return;
    QJsonObject subjects;
    for (auto subject = records.begin(); subject != records.end(); ++subject) {
        QJsonArray list;
        for (const auto& record : *subject)
            list.append(QJsonObject::fromVariantMap(toDictionary(record)));
        subjects[subject.key()] = list;
    }
    input.data = QJsonDocument(QJsonArray{subjects}).toJson(QJsonDocument::Compact);
    startPostWithComplete({[records](auto*, bool failed) {
        if (!failed) LXPlayerStatic::sharedPlayerStatic().remove(records);
    }});
}
