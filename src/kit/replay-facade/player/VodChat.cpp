#include "kit/replay-facade/player/VodChat.h"

#include <QXmlStreamReader>

#include "kit/base/core/TextUtil.h"
#include "kit/facade-base/SiteValues.h"
#include "kit/replay-facade/XmlPharse.h"
#include "kit/replay-facade/items/downItem.h"
#include "platform/core/Text.h"

namespace {

/// From the start of an "ems" to its end. Its text stands before or behind its rich text.
VodChatInfo readMessage(QXmlStreamReader& reader, float timestamp) {
    const auto attribute = [&](const char* name) {
        return reader.attributes().value(name).toString();
    };
    VodChatInfo message;
    message.senderName = attribute("sender");
    message.senderID = quint64(longValue(attribute("senderId")));
    message.role = quint64(longValue(attribute("senderRole")));
    message.timestamp = timestamp;

    QString characters;
    while (!reader.atEnd()) {
        reader.readNext();
        if (reader.isCharacters()) characters += reader.text();
        if (!reader.isStartElement() && !reader.isEndElement()) continue;

        const QString text = std::exchange(characters, {}).trimmed();
        if (!text.isEmpty()) message.text = text;
        if (reader.isEndElement()) break;
        if (reader.qualifiedName() != u"richtext") reader.skipCurrentElement();
        else
            message.richText =
                reader.readElementText(QXmlStreamReader::IncludeChildElements).trimmed();
    }
    return message;
}

QString listContent(const char* element, const downItem& item, const char* gap, int page) {
    return platform::format(
        R"(<?xml version="1.0" encoding="utf-8"?><%s  siteid="%lld" confid="%s" userid="%lld" )"
        R"(live="false" %spage="%d"></%s>)",
        element, item.llSiteID, xmlEscape(item.strDownloadID.toStdString()).c_str(), item.llUserID,
        gap, page, element);
}

void addChats(std::vector<VodChatEntry>& chats, const XMLElement& list) {
    for (const XMLElement& chat : list.subElements) {
        if (chat["sender"].isNull()) chats.emplace_back();
        else chats.push_back({chat["sender"], platform::doubleValue(chat["time"]), chat.text});
    }
}

} // namespace

std::vector<VodChatInfo> parseChatXML(const QByteArray& xml) {
    QXmlStreamReader reader(xml);
    reader.setNamespaceProcessing(false);
    std::vector<VodChatInfo> messages;
    float timestamp = 0;
    while (!reader.atEnd()) {
        if (reader.readNext() != QXmlStreamReader::StartElement) continue;
        if (reader.qualifiedName() == u"chat")
            timestamp =
                float(platform::doubleValue(reader.attributes().value("timestamp").toString()));
        if (reader.qualifiedName() != u"ems") continue;
        VodChatInfo message = readMessage(reader, timestamp);
        if (!reader.hasError()) messages.push_back(std::move(message));
    }
    return messages;
}

QString chatListContent(const downItem& item, int page) {
    return listContent("chatHistory", item, "", page);
}

QString QaListContent(const downItem& item, int page) {
    return listContent("qaHistory", item, " ", page);
}

std::optional<VodHistoryPage> readHistoryPage(const QString& xml) {
    const auto root = XmlPharse::pharseXml(xml);
    if (!root) return {};
    const XMLElement first = root->subElements.empty() ? XMLElement() : root->subElements.front();
    VodHistoryPage page;
    page.more = boolValue(first["more"]);
    page.page = platform::intValue(first["page"]);

    std::vector<VodChatEntry> chats;
    if (root->name == "chatHistoryResponse") {
        if (first.name == "chatlist") addChats(chats, first);
        page.chats = std::move(chats);
        return page;
    }
    if (root->name != "qaHistoryResponse") return {};

    std::vector<VodQaEntry> questions;
    for (const XMLElement& child : root->subElements) {
        if (child.name == "qa") questions.push_back(child.attributes);
        if (child.name == "chatlist") addChats(chats, child);
    }
    if (!questions.empty()) page.questions = std::move(questions);
    if (!chats.empty()) page.chats = std::move(chats);
    return page;
}
