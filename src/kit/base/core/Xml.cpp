/*
 * Turns text into TinyXML trees, picks values out of them, and builds and prints new ones. Reading
 * takes two passes: RootFinder walks the raw text with a depth counter and cuts out one root
 * element, then parseNext gives just that piece to TinyXML. The finder keeps its place between
 * calls, which is how parseAll gets from one root to the next. The writing functions hand each new
 * node to its parent, which owns it from then on.
 */
#include "kit/base/core/Xml.h"

#include <algorithm>
#include <bit>
#include <cctype>

namespace xml {
namespace {

constexpr int deepest = 64;
constexpr int mostAttributes = 256; // TinyXML compares each one with all before it

bool startsName(unsigned char c) { return std::isalpha(c) || c == '_' || c > 0x7f; }

/// Finds the root element without recursion, before TinyXML recurses into it. It refuses whatever
/// TinyXML would cut into tags in another way, since that could hide any depth.
class RootFinder {
public:
    // TinyXML gets a C string later, which ends at the first NUL, so tags behind one must not be
    // counted.
    explicit RootFinder(std::string_view text) : rest_(text.substr(0, text.find('\0'))) {}

    // For an element a that holds an empty b, depth_ is 1 after the start of a, still 1 after b
    // and 0 after the end of a. The result is what was consumed since start, and rest_ then stands
    // right behind it.
    std::string_view Find() { // empty when there is none
        if (!SkipProlog()) return {};
        const std::string_view start = rest_;
        while (SkipMarkup() && depth_ <= deepest) {
            if (depth_ == 0) return start.substr(0, start.size() - rest_.size());
            if (!SkipCharacters('<')) break;
        }
        return {};
    }

private:
    bool SkipProlog() {
        // For an empty rest_ the size() - 1 wraps round, but find gives npos, which isn't below
        // it. A "<" as the last character ends the loop too, so rest_[1] exists.
        for (size_t open; (open = rest_.find('<')) < rest_.size() - 1 && !rest_.empty();) {
            rest_.remove_prefix(open);
            if (startsName(rest_[1])) return true;
            if (!(Take("<!--") ? SkipPast("-->") : SkipPast(">"))) break;
        }
        return false;
    }

    // Inside the root a processing instruction, for one, ends the search. The plain "<" is tried
    // last, since Take consumes it and the longer marks could no longer match.
    bool SkipMarkup() {
        if (Take("<!--")) return SkipPast("-->");
        if (Take("<![CDATA[")) return SkipPast("]]>");
        if (Take("</")) {
            --depth_;
            return SkipPast(">");
        }
        return Take("<") && !rest_.empty() && startsName(rest_[0]) && SkipStartTag();
    }

    bool SkipStartTag() {
        // Each "=" outside quotes counts as an attribute: the 256th still passes, the 257th ends
        // the loop with false.
        for (int attributes = 0; !rest_.empty() && attributes <= mostAttributes;) {
            if (Take("/>")) return true;
            const char c = rest_[0];
            rest_.remove_prefix(1);
            if (c == '>') {
                ++depth_;
                return true;
            }
            if (c == '=') ++attributes;
            if ((c == '"' || c == '\'') && !(SkipCharacters(c) && Take({&c, 1}))) break;
        }
        return false;
    }

    // TinyXML steps over a broken character or reference together with the marks behind it.
    bool SkipCharacters(char end) {
        const std::string_view run = rest_.substr(0, rest_.find(end));
        for (size_t at = 0; at < run.size(); ++at) {
            const auto byte = static_cast<unsigned char>(run[at]);
            // The leading one bits of the first byte give the length: 0xe2 has three, so at index
            // 1 in a run of 3 bytes it would reach to 1 + 3 = 4 and is refused.
            if (byte >= 0xc0 && at + std::countl_one(byte) > run.size()) return false;
        }
        // Checking the last one is enough: a ";" behind it is behind all earlier ones too.
        const size_t reference = run.rfind("&#");
        if (reference != run.npos && run.find(';', reference) == run.npos) return false;
        rest_.remove_prefix(run.size());
        return !rest_.empty();
    }

    bool Take(std::string_view mark) {
        if (!rest_.starts_with(mark)) return false;
        rest_.remove_prefix(mark.size());
        return true;
    }

    bool SkipPast(std::string_view mark) {
        rest_.remove_prefix(std::min(rest_.find(mark), rest_.size()));
        return Take(mark);
    }

    std::string_view rest_;
    int depth_ = 0;
};

std::shared_ptr<Element> parseNext(RootFinder& finder) {
    const std::string root(finder.Find());
    if (root.empty()) return nullptr;
    const auto document = std::make_shared<TiXmlDocument>();
    document->SetTabSize(0); // no line and column are kept
    document->Parse(root.c_str(), nullptr, TIXML_ENCODING_UTF8);
    if (document->Error() || !document->RootElement()) return nullptr;
    // This shares ownership of the document but points to its root, so the whole tree lives as
    // long as the element is held.
    return {document, document->RootElement()};
}

} // namespace

std::shared_ptr<Element> parse(std::string_view text) {
    RootFinder finder(text);
    return parseNext(finder);
}

// The first null ends the loop, whether the text is used up or a root is broken; nothing behind
// that is tried.
std::vector<std::shared_ptr<Element>> parseAll(std::string_view text) {
    std::vector<std::shared_ptr<Element>> roots;
    RootFinder finder(text);
    while (auto root = parseNext(finder)) roots.push_back(std::move(root));
    return roots;
}

const Element* child(const Element* parent, const char* name) {
    return parent ? parent->FirstChildElement(name) : nullptr;
}

std::vector<const Element*> children(const Element* parent, const char* name) {
    std::vector<const Element*> found;
    if (!parent) return found;
    for (auto* each = parent->FirstChildElement(); each; each = each->NextSiblingElement())
        if (!name || each->ValueStr() == name) found.push_back(each);
    return found;
}

std::string text(const Element* element) {
    std::string joined;
    if (!element) return joined;
    for (auto* node = element->FirstChild(); node; node = node->NextSibling())
        if (node->ToText()) joined += node->ValueStr();
    return joined;
}

std::string childText(const Element* parent, const char* name) { return text(child(parent, name)); }

std::string attribute(const Element* element, const char* name) {
    const char* value = element ? element->Attribute(name) : nullptr;
    return value ? value : "";
}

// The parent's tree deletes the element, so the reference holds as long as that tree does.
Element& add(TiXmlNode& parent, const char* name, std::initializer_list<Attribute> attributes) {
    auto* element = new Element(name);
    for (const Attribute& each : attributes) set(*element, each);
    parent.LinkEndChild(element);
    return *element;
}

void set(Element& element, const Attribute& attribute) {
    element.SetAttribute(attribute.name, attribute.value.c_str());
}

void addText(Element& element, std::string_view text) {
    element.LinkEndChild(new TiXmlText(std::string(text)));
}

void addCData(Element& element, std::string_view text) {
    // TinyXML prints a section unescaped, so this mark inside would end it early; plain text gets
    // escaped.
    if (text.find("]]>") != text.npos) return addText(element, text);
    auto* section = new TiXmlText(std::string(text));
    section->SetCDATA(true);
    element.LinkEndChild(section);
}

// It is appended like any other node, so it has to be added before the root element.
void addDeclaration(TiXmlDocument& document) {
    document.LinkEndChild(new TiXmlDeclaration("1.0", "utf-8", ""));
}

std::string print(const TiXmlNode& node) {
    TiXmlPrinter printer;
    node.Accept(&printer);
    return printer.Str();
}

} // namespace xml
