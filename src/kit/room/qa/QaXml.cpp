#include "kit/room/qa/QaXml.h"

#include "kit/base/core/Xml.h"

namespace {

xml::Element& addCommand(TiXmlDocument& document, const CQaQuestion& question,
                         const char* command) {
    xml::Element& module = xml::add(document, "module", {{"name", "qa"}});
    return xml::add(module, "qa", {{"id", question.id}, {"cmd", command}});
}

/// A question or an answer.
xml::Element& addPost(xml::Element& parent, const char* name, const auto& post) {
    return xml::add(
        parent, name,
        {{"uid", toNumber(post.ownerId)}, {"time", post.time}, {"name", post.ownerName}});
}

xml::Element& addPushedPost(xml::Element& parent, const char* name, const auto& post) {
    xml::Element& element = xml::add(parent, name,
                                     {{"id", post.id},
                                      {"time", post.time},
                                      {"uid", toNumber(post.ownerId)},
                                      {"uname", post.ownerName}});
    xml::addText(element, post.content);
    return element;
}

} // namespace

std::string tagAudioXml(const CQaQuestion& question) {
    TiXmlDocument document;
    xml::Element& command = addCommand(document, question, "tagAudio");
    xml::addText(addPost(command, "question", question), question.content);
    return xml::print(document);
}

std::string highlightXml(const CQaQuestion& question) {
    TiXmlDocument document;
    xml::Element& command = addCommand(document, question, "highlight");
    xml::addCData(addPost(command, "question", question), question.content);
    for (const CQaAnswer& answer : question.answers)
        xml::addText(addPost(command, "answer", answer), answer.content);
    return xml::print(document);
}

std::string cancelHighlightXml(const CQaQuestion& question) {
    TiXmlDocument document;
    addCommand(document, question, "cancelHighlight");
    return xml::print(document);
}

std::string answerDocument(const std::string& confId, const CQaQuestion& question,
                           const CQaAnswer& answer) {
    TiXmlDocument document;
    xml::addDeclaration(document);
    xml::Element& webcast = xml::add(document, "webcast", {{"id", confId}});
    addPushedPost(addPushedPost(webcast, "question", question), "answer", answer);
    return xml::print(document);
}
