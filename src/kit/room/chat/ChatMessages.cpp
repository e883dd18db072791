/*
 * Writes a chat message as an ems element with the sender in its attributes. ModuleChat reads the
 * same names back, so a change here needs one there.
 */
#include "kit/room/chat/ChatMessages.h"

#include "kit/base/core/Xml.h"
#include "kit/room/module/Texts.h"

namespace {

std::string ReplaceEmoji(std::string_view text) { return ReplaceSurrogates(text, "[Emoji]"); }

} // namespace

// The group is 1 for a public message alone; receivers tell a panelist message by its channel.
std::string chatXml(const UserInfo& sender, bool isPublic, std::string_view text,
                    std::string_view richText) {
    TiXmlDocument document;
    xml::addDeclaration(document);
    xml::Element& ems = xml::add(document, "ems",
                                 {{"type", "chat"},
                                  {"group", isPublic ? 1 : 0},
                                  {"sender", sender.name},
                                  {"senderId", toNumber(sender.id)},
                                  {"senderRole", sender.role}});
    xml::addCData(ems, ReplaceEmoji(text));
    xml::addCData(xml::add(ems, "richtext"), ReplaceEmoji(richText));
    return xml::print(document);
}
