#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>
#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>

/// A value of an answer, read where it lies in the parsed bytes: this way a long list is mapped in
/// less time than Qt takes to parse it. Valid as long as its document.
class Json {
public:
    enum class Kind { Missing, Null, Boolean, Number, Text, List, Object };

    Json() = default; // missing
    Kind kind() const { return kind_; }
    bool isObject() const { return kind_ == Kind::Object; }

    /// A member, also of members ("res.list"); missing when a step on the way is no object.
    Json operator[](std::string_view path) const;

    // Texts and numbers are read in either form, a boolean counts as 1 or 0.
    QString text() const; // null when the value is neither
    std::optional<qint64> integer() const;
    std::optional<double> number() const;

    void forEach(const std::function<void(Json)>& visit) const; // the elements of a list
    size_t size() const;                                        // of a list
    QVariant toVariant() const;

private:
    friend class JsonDocument;
    using Element = std::array<quint64, 2>; // the parser's own reference
    explicit Json(const Element& element);

    Element element_{};
    Kind kind_ = Kind::Missing;
};

/// A value as it is sent and shown: a number has no exponent, a boolean is 1 or 0.
QString textOf(const QVariant& value);

class JsonDocument {
public:
    JsonDocument() = default;
    explicit JsonDocument(const QByteArray& bytes);

    Json root() const { return root_; } // missing when the bytes are no JSON

private:
    std::shared_ptr<void> parser_;
    Json root_;
};

/// An object that is kept as it came. A member becomes a Qt value when it is asked for, and is then
/// read in the form that is needed: `res["id"].toString()`.
class Payload {
public:
    Payload() = default;
    Payload(JsonDocument document, Json value) : document_(std::move(document)), value_(value) {}

    explicit operator bool() const { return value_.isObject(); }
    QVariant operator[](std::string_view path) const { return value_[path].toVariant(); }
    QVariantMap toMap() const { return value_.toVariant().toMap(); }

private:
    JsonDocument document_;
    Json value_;
};
