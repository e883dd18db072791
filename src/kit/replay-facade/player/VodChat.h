#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>
#include <optional>
#include <vector>

struct downItem;

/// A message that playback has reached.
struct VodChatInfo {
    QString senderName;
    quint64 senderID = 0;
    QString richText;
    QString text;
    quint64 role = 0;
    float timestamp = 0; // seconds from the start of the record
};

/// The messages of one chat item of a record, as far as its XML is well-formed.
std::vector<VodChatInfo> parseChatXML(const QByteArray& xml);

/// A message of the history that the site keeps.
struct VodChatEntry {
    QString sender;
    double time = 0; // seconds since 1970
    QString text;
};

using VodQaEntry = QMap<QString, QString>; // whatever the site says about a question

/// One answer of the site. A list that isn't there is not to be reported.
struct VodHistoryPage {
    std::optional<std::vector<VodQaEntry>> questions;
    std::optional<std::vector<VodChatEntry>> chats;
    bool more = false;
    int page = 0;
};

QString chatListContent(const downItem& item, int page);
QString QaListContent(const downItem& item, int page);
std::optional<VodHistoryPage> readHistoryPage(const QString& xml); // nothing for other texts
