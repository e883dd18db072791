#include "api/client/Json.h"

#include <simdjson.h>

#include <QLocale>

#include <bit>
#include <charconv>
#include <cmath>

#include "api/client/JsonRepair.h"

using simdjson::dom::element;
using simdjson::dom::element_type;

namespace {

auto pack(element value) { return std::bit_cast<std::array<quint64, 2>>(value); }
auto unpack(const std::array<quint64, 2>& value) { return std::bit_cast<element>(value); }

Json::Kind kindOf(element value) {
    switch (value.type()) {
        case element_type::ARRAY:
            return Json::Kind::List;
        case element_type::OBJECT:
            return Json::Kind::Object;
        case element_type::STRING:
            return Json::Kind::Text;
        case element_type::BOOL:
            return Json::Kind::Boolean;
        case element_type::NULL_VALUE:
            return Json::Kind::Null;
        default:
            return Json::Kind::Number;
    }
}

QString toText(std::string_view text) {
    return QString::fromUtf8(text.data(), qsizetype(text.size()));
}

/// The number that a text opens with.
template <class Number>
std::optional<Number> numberIn(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    Number number;
    const auto end = text.data() + text.size();
    if (std::from_chars(text.data(), end, number).ec != std::errc()) return {};
    return number;
}

} // namespace

Json::Json(const Element& element) : element_(element), kind_(kindOf(unpack(element))) {}

Json Json::operator[](std::string_view path) const {
    element found;
    const auto dot = path.find('.');
    if (!isObject() || unpack(element_).at_key(path.substr(0, dot)).get(found)) return {};
    const Json member(pack(found));
    return dot == path.npos ? member : member[path.substr(dot + 1)];
}

QString Json::text() const {
    if (kind_ == Kind::Text) return toText(unpack(element_).get_string().value_unsafe());
    return kind_ == Kind::Number || kind_ == Kind::Boolean ? textOf(toVariant()) : QString();
}

std::optional<qint64> Json::integer() const {
    if (kind_ == Kind::Text) return numberIn<qint64>(unpack(element_).get_string().value_unsafe());
    if (kind_ == Kind::Number && unpack(element_).is_int64())
        return unpack(element_).get_int64().value_unsafe();
    const auto value = number();
    if (!value || std::abs(*value) >= 0x1p63) return {};
    return qint64(*value);
}

std::optional<double> Json::number() const {
    switch (kind_) {
        case Kind::Number:
            return unpack(element_).get_double().value_unsafe();
        case Kind::Boolean:
            return unpack(element_).get_bool().value_unsafe();
        case Kind::Text: {
            const auto value = numberIn<double>(unpack(element_).get_string().value_unsafe());
            return value && std::isfinite(*value) ? value : std::nullopt;
        }
        default:
            return {};
    }
}

void Json::forEach(const std::function<void(Json)>& visit) const {
    if (kind_ != Kind::List) return;
    const simdjson::dom::array list = unpack(element_).get_array().value_unsafe();
    for (const auto value : list) visit(Json(pack(value)));
}

size_t Json::size() const {
    return kind_ == Kind::List ? unpack(element_).get_array().value_unsafe().size() : 0;
}

QVariant Json::toVariant() const {
    switch (kind_) {
        case Kind::Missing:
        case Kind::Null:
            return {};
        case Kind::Boolean:
            return *number() != 0;
        case Kind::Text:
            return text();
        case Kind::Number:
            if (unpack(element_).is_int64()) return *integer();
            if (unpack(element_).is_uint64())
                return quint64(unpack(element_).get_uint64().value_unsafe());
            return *number();
        case Kind::List: {
            QVariantList list;
            forEach([&](Json value) { list << value.toVariant(); });
            return list;
        }
        case Kind::Object:
            break;
    }
    QVariantMap map;
    const simdjson::dom::object members = unpack(element_).get_object().value_unsafe();
    for (const auto [key, value] : members) {
        // Of a name that comes twice the first counts, as when it is looked up.
        const auto name = toText(key);
        if (!map.contains(name)) map[name] = Json(pack(value)).toVariant();
    }
    return map;
}

QString textOf(const QVariant& value) {
    if (value.typeId() == QMetaType::Bool) return value.toBool() ? "1" : "0";
    if (value.typeId() == QMetaType::Double)
        return QString::number(value.toDouble(), 'f', QLocale::FloatingPointShortest);
    return value.toString();
}

JsonDocument::JsonDocument(const QByteArray& bytes) {
    const auto parser = std::make_shared<simdjson::dom::parser>();
    const auto start = bytes.startsWith("\xEF\xBB\xBF") ? 3 : 0; // some servers send this mark
    element root;
    const auto parse = [&](QByteArrayView text) {
        return !text.isEmpty() && !parser->parse(text.data(), size_t(text.size())).get(root);
    };
    if (!parse(QByteArrayView(bytes).sliced(start)) && !parse(repairedJson(bytes.mid(start))))
        return;
    parser_ = parser;
    root_ = Json(pack(root));
}
