#include "api/lessons/LXPlayerStatic.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "api/client/Outbox.h"
#include "api/lessons/LXPlayStateCommand.h"

void LXPlayerStatic::add(const QString& student, const QString& subject,
                         const LXPlayRecord& record) {
    auto& outbox = Outbox::of(student);
    QString about = "lessons";
    while (outbox.isOnItsWay(about)) about += '+'; // or what is in there would go twice

    LXPlayStateCommand report;
    report.input.data = outbox.fields(about)["data"].toString();
    auto subjects = QJsonDocument::fromJson(report.input.data.toUtf8())[0].toObject();
    auto records = subjects[subject].toArray();
    records.append(QJsonObject::fromVariantMap(toDictionary(record)));
    subjects[subject] = records;
    report.input.data = QJsonDocument(QJsonArray{subjects}).toJson(QJsonDocument::Compact);
    outbox.insist(about, report);
}
