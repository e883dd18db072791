/*
 * Sends play records in one POST, grouped by subject, and takes them out of the shared store once
 * the answer is a success. It then calls itself with what the store still holds.
 */
#include "api/lessons/LXPlayStateCommand.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "api/client/UserDataCenter.h"
#include "platform/core/Notifications.h"

void LXPlayStateCommand::uploadPlayStatus(const LXPlayRecords& records) {
    auto& student = LXPlayerStatic::sharedPlayerStatic();
    if (records.isEmpty() || student.isOnItsWay) return;
    // Records of subjects 5 and 7 become [{"5":[...],"7":[...]}].
    QJsonObject subjects;
    for (auto subject = records.begin(); subject != records.end(); ++subject) {
        QJsonArray list;
        for (const auto& record : *subject)
            list.append(QJsonObject::fromVariantMap(toDictionary(record)));
        subjects[subject.key()] = list;
    }
    input.data = QJsonDocument(QJsonArray{subjects}).toJson(QJsonDocument::Compact);
    // Holds its own copy of the records, since the caller's reference may be gone when the answer
    // comes.
    const auto answered = [&student, records](auto*, bool failed) {
        if (failed) return;
        student.remove(records);
        platform::notify(coursesChangedNotify);
        LXPlayStateCommand().uploadPlayStatus(LXPlayerStatic::sharedPlayerStatic().playerStaticDic);
    };
    student.isOnItsWay = true;
    startPostWithComplete({answered, [&student] { student.isOnItsWay = false; }});
}
