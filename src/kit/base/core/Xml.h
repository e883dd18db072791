#pragma once

#include <tinyxml.h>

#include <charconv>
#include <concepts>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// Reading and writing with TinyXML. Whatever reads takes a null element as an empty one, so that
/// steps can be chained: xml::text(xml::child(root.get(), "subject")).
namespace xml {

using Element = TiXmlElement;

/// The root element of a text in UTF-8, whatever its declaration says. None when the text is
/// broken, nested more than 64 deep, or has an element with more than 256 attributes.
std::shared_ptr<Element> parse(std::string_view text);
/// Parses a text with several top-level elements, and gives those before the first broken one.
std::vector<std::shared_ptr<Element>> parseAll(std::string_view text);

const Element* child(const Element* parent, const char* name);
/// The child elements with that name, or all.
std::vector<const Element*> children(const Element* parent, const char* name = nullptr);

/// The texts and CDATA sections directly inside it, joined.
std::string text(const Element* element);
std::string childText(const Element* parent, const char* name);
std::string attribute(const Element* element, const char* name); // empty when absent

/// The number that the attribute starts with: xml::number<uint64_t>(user, "id").
template <class Number = int>
Number number(const Element* element, const char* name, Number otherwise = {}) {
    const std::string value = attribute(element, name);
    const size_t start = std::min(value.find_first_not_of(" +"), value.size());
    std::from_chars(value.data() + start, value.data() + value.size(), otherwise);
    return otherwise;
}

struct Attribute {
    Attribute(const char* name, std::string_view value) : name(name), value(value) {}
    Attribute(const char* name, std::integral auto value)
        : name(name), value(std::to_string(value)) {}

    const char* name;
    std::string value;
};

/// Appends an element to a document or to an element:
/// xml::addCData(xml::add(document, "ems", {{"type", "chat"}, {"senderId", id}}), text);
Element& add(TiXmlNode& parent, const char* name, std::initializer_list<Attribute> attributes = {});
void set(Element& element, const Attribute& attribute);
void addText(Element& element, std::string_view text);
/// A text that holds the end of a section is written as plain text: peers read one node only.
void addCData(Element& element, std::string_view text);
void addDeclaration(TiXmlDocument& document);

/// With four blanks for each level and a line feed after each line.
std::string print(const TiXmlNode& node);

} // namespace xml
