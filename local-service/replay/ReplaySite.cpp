/*
 * Answers as a site for recorded classes: it finds a replay by its number, checks the password,
 * and hands out the address of the recording and the history of chat and questions. The calls
 * build on each other: access returns a "vodId", login takes it and returns the link to
 * record.xml, and history takes the same kind of id as "confid". No state is kept between them,
 * since the id itself leads back to the record through recordOfId. Times in the history are worked
 * out from the start and duration in the record's own index.
 */
#include <QFile>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include "local-service/http/Service.h"
#include "platform/core/Files.h"

namespace local {
namespace {

constexpr auto watchPassword = "654321";
constexpr auto subject = "求极限的方法";
constexpr int chatsOnAPage = 10;
// access puts this in front of the number and recordOfId takes it off again, so both have to use
// the same prefix.
const QString idPrefix = "vod-"; // and the number

// The numbers themselves go into the JSON answers, so they are part of what the application reads.
enum Result { Success = 1, NoSuchReplay = 2, WrongPassword = 4 };

QString indexPath(const QString& record) { return SAMPLE_RECORDS "/" + record + "/record.xml"; }

/// Null for what is neither a number nor the name of a record.
QString recordOf(const QString& number) {
    // Any number is a valid replay: 13 is odd and gives "lecture", 12 gives "pictures". A record
    // whose name is all digits can't be reached by that name, because this test comes first.
    bool isNumber = false;
    const qint64 value = number.toLongLong(&isNumber);
    if (isNumber) return value % 2 ? "lecture" : "pictures";
    // The name becomes part of a file path, so it must be a single path component before the disk
    // is asked for it.
    return platform::isPathComponent(number) && QFile::exists(indexPath(number)) ? number
                                                                                 : QString();
}

// An id without the prefix gives null, just as an unknown record does, so callers need one test.
QString recordOfId(const QString& id) {
    return id.startsWith(idPrefix) ? recordOf(id.mid(idPrefix.size())) : QString();
}

Answer json(const QJsonObject& answer) { return {.body = QJsonDocument(answer).toJson()}; }

Answer access(const Request& request) {
    if (recordOf(request["number"]).isNull()) return json({{"result", NoSuchReplay}});
    return json({{"result", Success},
                 {"vodId", idPrefix + request["number"]},
                 {"subject", subject},
                 {"ipad", 1},
                 {"loginRequired", false},
                 {"pwdRequired", true}});
}

Answer login(const Service& service, const Request& request) {
    // "vod-12" leads to the record "pictures", and the link below then ends in
    // "/replay/records/pictures/record.xml". An unknown replay is reported before the password is
    // looked at.
    const QString record = recordOfId(request["vodId"]);
    if (record.isNull()) return json({{"result", NoSuchReplay}});
    if (request["password"] != watchPassword) return json({{"result", WrongPassword}});
    return json(
        {{"result", Success},
         {"vodId", request["vodId"]},
         {"vodSubject", subject},
         {"siteId", 7},
         {"userId", "1000000001"},
         {"tid", "sample"},
         {"connectSvr", service.address()},
         {"xmlUrl", "http://" + service.address() + "/replay/records/" + record + "/record.xml"}});
}

/// The time of a class as the site counts it: the local calendar's seconds, as if it were UTC.
class ClassTime {
public:
    // Reads just the attributes of the root element. If the file can't be opened or has no root
    // element, start and duration stay 0, and so does each time derived from them.
    explicit ClassTime(const QString& record) {
        QFile file(indexPath(record));
        QXmlStreamReader index(&file);
        if (!file.open(QIODevice::ReadOnly) || !index.readNextStartElement()) return;
        const QString start = index.attributes().value("starttime").toString();
        // The "Z" makes Qt read the local time as UTC, whatever zone the machine is in:
        // "1970-01-01T08:00:00" becomes 28800.
        start_ = QDateTime::fromString(start + "Z", Qt::ISODate).toSecsSinceEpoch();
        duration_ = index.attributes().value("duration").toInt();
    }

    QString of(const QJsonValue& entry) const {
        // "at" is a percentage of the duration: with 3600 seconds, 25 means 900 seconds after the
        // start. The product comes before the division, as 25 / 100 alone would be 0 in whole
        // numbers.
        return QString::number(start_ + duration_ * entry["at"].toInt() / 100);
    }

private:
    qint64 start_ = 0;
    int duration_ = 0;
};

void writeChat(QXmlStreamWriter& xml, const QJsonArray& chats, const ClassTime& time, int page) {
    const qsizetype first = qsizetype(page - 1) * chatsOnAPage;
    // With 25 chats, page 2 covers the indexes 10 to 19 and has more, page 3 covers 20 to 24 and
    // has none. On page 4 the start, 30, lies beyond the end, so the list is empty.
    const qsizetype end = std::min(first + chatsOnAPage, chats.size());
    // This element is left open here; writeEndDocument in history closes it.
    xml.writeStartElement("chatlist");
    xml.writeAttribute("more", end < chats.size() ? "true" : "false");
    xml.writeAttribute("page", QString::number(page));
    for (qsizetype i = first; i < end; ++i) {
        const QString sender = chats[i]["sender"].toString();
        xml.writeStartElement("chat");
        xml.writeAttribute("time", time.of(chats[i]));
        xml.writeAttribute("sender", sender);
        // A checksum of the name gives a sender the same id in each chat and on each page, without
        // a table of senders.
        xml.writeAttribute("senderId", QString::number(qChecksum(sender.toUtf8())));
        xml.writeCDATA(chats[i]["text"].toString());
        xml.writeEndElement();
    }
}

// The questions are not split: they all stand on page 1, and history writes none for later pages.
void writeQuestions(QXmlStreamWriter& xml, const QJsonArray& questions, const ClassTime& time) {
    for (const QJsonValue entry : questions) {
        xml.writeEmptyElement("qa");
        xml.writeAttribute("more", "false");
        xml.writeAttribute("page", "1");
        xml.writeAttribute("time", time.of(entry));
        for (const auto* name : {"sender", "question", "answer"})
            xml.writeAttribute(name, entry[name].toString());
    }
}

/// Pages count from 1, and 0 is the first too.
Answer history(const Service& service, const Request& request) {
    QXmlStreamReader asked(request.body);
    if (!asked.readNextStartElement()) return notFound();
    const QString kind = asked.name().toString();
    const QString record = recordOfId(asked.attributes().value("confid").toString());
    // A missing or unreadable page counts as 0 and is raised to 1. Without that, writeChat would
    // start at index -10.
    const int page = std::max(1, asked.attributes().value("page").toInt());
    if (record.isNull() || (kind != "chatHistory" && kind != "qaHistory")) return notFound();

    const QJsonDocument said = service.content("replay-history");
    const ClassTime time(record);
    Answer answer{.type = "text/xml"};
    // The writer fills the body of the answer directly, so the answer has to be complete, with
    // writeEndDocument called, before it is returned.
    QXmlStreamWriter xml(&answer.body);
    xml.writeStartDocument();
    xml.writeStartElement(kind + "Response");
    if (kind == "chatHistory") writeChat(xml, said["chat"].toArray(), time, page);
    else if (page == 1) writeQuestions(xml, said["questions"].toArray(), time);
    xml.writeEndDocument();
    return answer;
}

} // namespace

void addReplaySite(Service& service) {
    // Both login addresses behave alike. The handlers hold a reference to the service, which
    // therefore has to outlive them.
    const auto logIn = [&service](const Request& request) { return login(service, request); };
    service.page("/training/site/accessVodInfo", access);
    service.page("/training/site/loginVod", logIn);
    service.page("/training/site/loginVodEnhanced", logIn);
    service.page("/clientapi/apichannel",
                 [&service](const Request& request) { return history(service, request); });
}

} // namespace local
