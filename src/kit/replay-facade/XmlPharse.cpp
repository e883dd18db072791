/*
 * Reads XML text into a tree of elements. The reader's events drive a stack of open elements, with
 * a nameless parent at the bottom that takes the root like any other child.
 */
#include "kit/replay-facade/XmlPharse.h"

#include <QXmlStreamReader>

namespace {

constexpr size_t deepest = 256; // a tree is freed recursively

XMLElement elementAt(const QXmlStreamReader& reader) {
    XMLElement element;
    element.name = reader.qualifiedName().toString();
    for (const auto& attribute : reader.attributes())
        element.attributes[attribute.qualifiedName().toString()] = attribute.value().toString();
    return element;
}

} // namespace

std::optional<XMLElement> XmlPharse::pharseXml(const QString& xml) {
    QXmlStreamReader reader(xml);
    reader.setNamespaceProcessing(false);
    XMLElement document;
    // The pointers stay valid because only the innermost open element gets children, so a growing
    // vector moves closed siblings only.
    std::vector<XMLElement*> open{&document};
    while (!reader.atEnd() && open.size() <= deepest) {
        reader.readNext();
        if (reader.isStartElement())
            open.push_back(&open.back()->subElements.emplace_back(elementAt(reader)));
        if (reader.isCharacters()) open.back()->text += reader.text();
        if (reader.isEndElement()) open.pop_back();
    }
    // Malformed text ends here, and so does a 256th nested level, which stops the loop before the
    // document's end.
    if (!reader.isEndDocument() || document.subElements.empty()) return {};
    return std::move(document.subElements.front());
}
