#pragma once

#include <QList>
#include <QVariantMap>
#include <concepts>
#include <optional>
#include <utility>

#include "api/client/Json.h"

// Turns answers into records and records into requests. A record names its fields once: in NAMED
// those that are called as on the wire, alone those that have another name there. That name may be
// a path into nested objects, or empty for the object itself:
//
//     struct LXHelpListData {
//         QString cid;
//         QString title;
//         std::optional<int> rank;
//         QList<LXHelpListData> related;
//
//         static void fields(auto& m, auto&& field) {
//             field("id", m.cid);
//             field(NAMED(title, related));
//             field("more.rank", m.rank);
//         }
//         void mapped() { ... } // where fields follow from others; runs after they are read
//     };
//
// A field's type says what it takes: QString a text or the decimal text of a number; numbers and
// booleans a number or the text of one; a record an object; QList one element for each that fits;
// QVariantMap an object and QVariantList a list as they came. What is missing or of another type
// leaves the field as it was created, null clears it. std::optional keeps "absent" apart where that
// matters; a QString is then null.

// The preprocessor expands no macro within itself, but does when it looks at the result again: here
// often enough for 31 members.
#define NAMED(...) NAMED_5(NAMED_5(NAMED_5(NAMED_5(NAMED_5(NAMED_NEXT(__VA_ARGS__))))))
#define NAMED_5(...) NAMED_1(NAMED_1(NAMED_1(NAMED_1(NAMED_1(__VA_ARGS__)))))
#define NAMED_1(...) __VA_ARGS__
#define NAMED_NEXT(member, ...) \
    mapper::Named{#member, m.member} __VA_OPT__(, NAMED_AGAIN NAMED_NONE(__VA_ARGS__))
#define NAMED_AGAIN() NAMED_NEXT
#define NAMED_NONE ()

namespace mapper {

template <class Member>
struct Named {
    const char* name;
    Member& member;
};
template <class Member>
Named(const char*, Member&) -> Named<Member>;

template <class Visit>
struct FieldList {
    Visit visit;

    void operator()(const char* name, auto& member) const { visit(name, member); }
    template <class... Members>
    void operator()(Named<Members>... fields) const {
        (visit(fields.name, fields.member), ...);
    }
};

template <class Type, class Visit>
void forEachField(Type& record, Visit visit) { // with its name and the member
    Type::fields(record, FieldList<Visit>{visit});
}

template <class Type>
concept Record = requires(Type& record) { Type::fields(record, [](auto&&...) {}); };
template <class Type>
concept Number = std::integral<Type> || std::floating_point<Type>;

inline bool set(QString& field, Json value) {
    auto text = value.text();
    if (text.isNull()) return false;
    field = std::move(text);
    return true;
}

template <Number Type>
bool set(Type& field, Json value) {
    if constexpr (std::floating_point<Type> || std::same_as<Type, bool>) {
        const auto number = value.number();
        if (number) field = Type(*number);
        return number.has_value();
    } else {
        const auto number = value.integer();
        const bool fits = number && std::in_range<Type>(*number);
        if (fits) field = Type(*number);
        return fits;
    }
}

inline bool set(QVariantMap& field, Json value) {
    if (value.isObject()) field = value.toVariant().toMap();
    return value.isObject();
}

inline bool set(QVariantList& field, Json value) {
    const bool isList = value.kind() == Json::Kind::List;
    if (isList) field = value.toVariant().toList();
    return isList;
}

template <class Type>
bool set(QList<Type>& field, Json value);
template <Record Type>
bool set(Type& record, Json value);

template <class Type>
bool set(std::optional<Type>& field, Json value) {
    Type read{};
    const bool fits = set(read, value);
    if (fits) field = std::move(read);
    return fits;
}

template <class Type>
bool set(QList<Type>& field, Json value) {
    if (value.kind() != Json::Kind::List) return false;
    field.clear();
    field.reserve(qsizetype(value.size()));
    value.forEach([&](Json element) {
        Type read{};
        if (set(read, element)) field.push_back(std::move(read));
    });
    return true;
}

template <Record Type>
bool set(Type& record, Json value) {
    if (!value.isObject()) return false;
    forEachField(record, [&](const char* name, auto& field) {
        const auto member = *name ? value[name] : value;
        if (member.kind() == Json::Kind::Null) {
            field = {};
        } else if (member.kind() != Json::Kind::Missing) {
            set(field, member);
        }
    });
    if constexpr (requires { record.mapped(); }) record.mapped();
    return true;
}

inline void set(QString& field, const QVariant& value) {
    if (!value.isValid() || value.canConvert<QString>()) field = textOf(value);
}

template <class Type>
void set(Type& field, QVariant value) {
    if (!value.isValid()) {
        field = {};
    } else if (value.convert(QMetaType::fromType<Type>())) {
        field = value.value<Type>();
    }
}

template <class Type>
void set(std::optional<Type>& field, QVariant value) {
    if (!value.isValid()) {
        field.reset();
    } else if (value.convert(QMetaType::fromType<Type>())) {
        field = value.value<Type>();
    }
}

inline QVariant valueOf(const QString& field) { return field.isNull() ? QVariant() : field; }
inline QVariant valueOf(Number auto field) { return QVariant::fromValue(+field); } // true is 1
template <class Type>
QVariant valueOf(const std::optional<Type>& field) {
    return field ? valueOf(*field) : QVariant();
}

} // namespace mapper

/// Sets the fields that a dictionary names; others keep their value, an absent text clears one.
template <class Type>
void fillParameters(Type& record, const QVariantMap& dictionary) {
    mapper::forEachField(record, [&](const char* name, auto& field) {
        const auto value = dictionary.constFind(QString::fromLatin1(name));
        if (value != dictionary.constEnd()) mapper::set(field, *value);
    });
}

/// The fields that are present: texts and numbers.
template <class Type>
QVariantMap toDictionary(const Type& record) {
    QVariantMap dictionary;
    mapper::forEachField(record, [&](const char* name, auto& field) {
        if (auto value = mapper::valueOf(field); value.isValid())
            dictionary[QString::fromLatin1(name)] = std::move(value);
    });
    return dictionary;
}
