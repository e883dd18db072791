#include "platform/core/PropertyList.h"

#include <QDateTime>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace platform {
namespace {

constexpr int deepest = 64; // a damaged file must not exhaust the stack

QVariant readValue(QXmlStreamReader& xml, int depth);

QVariantMap readDictionary(QXmlStreamReader& xml, int depth) {
    QVariantMap dictionary;
    while (xml.readNextStartElement()) {
        if (xml.name() != u"key") {
            xml.raiseError("a key is missing");
            break;
        }
        const auto key = xml.readElementText();
        if (!xml.readNextStartElement()) {
            xml.raiseError("a value is missing");
            break;
        }
        dictionary[key] = readValue(xml, depth + 1);
    }
    return dictionary;
}

QVariantList readArray(QXmlStreamReader& xml, int depth) {
    QVariantList list;
    while (xml.readNextStartElement()) list.append(readValue(xml, depth + 1));
    return list;
}

QVariant readValue(QXmlStreamReader& xml, int depth) {
    if (depth > deepest) {
        xml.raiseError("nested too deeply");
        return {};
    }
    const auto type = xml.name().toString();
    if (type == "dict") return readDictionary(xml, depth);
    if (type == "array") return readArray(xml, depth);
    const auto text = xml.readElementText();
    if (type == "string") return text.isNull() ? QString("") : text;
    if (type == "integer") return text.toLongLong();
    if (type == "real") return text.toDouble();
    if (type == "true" || type == "false") return type == "true";
    if (type == "date") return QDateTime::fromString(text, Qt::ISODate);
    if (type == "data") return QByteArray::fromBase64(text.toLatin1());
    xml.raiseError("an unknown type");
    return {};
}

/// The text without half characters: the file would end at one.
QString writable(const QString& text) { return QString::fromUtf8(text.toUtf8()); }

void writeValue(QXmlStreamWriter& xml, const QVariant& value) {
    switch (value.typeId()) {
        case QMetaType::QVariantMap:
            xml.writeStartElement("dict");
            for (const auto& [key, entry] : value.toMap().asKeyValueRange()) {
                if (!entry.isValid() || entry.typeId() == QMetaType::Nullptr) continue;
                xml.writeTextElement("key", writable(key));
                writeValue(xml, entry);
            }
            return xml.writeEndElement();
        case QMetaType::QVariantList:
        case QMetaType::QStringList:
            xml.writeStartElement("array");
            for (const auto& entry : value.toList()) writeValue(xml, entry);
            return xml.writeEndElement();
        case QMetaType::Bool:
            return xml.writeEmptyElement(value.toBool() ? "true" : "false");
        case QMetaType::Int:
        case QMetaType::UInt:
        case QMetaType::LongLong:
        case QMetaType::ULongLong:
            return xml.writeTextElement("integer", value.toString());
        case QMetaType::Double:
        case QMetaType::Float:
            return xml.writeTextElement("real", QString::number(value.toDouble(), 'g', 17));
        case QMetaType::QDateTime:
            return xml.writeTextElement("date", value.toDateTime().toUTC().toString(Qt::ISODate));
        case QMetaType::QByteArray:
            return xml.writeTextElement("data",
                                        QString::fromLatin1(value.toByteArray().toBase64()));
        default:
            return xml.writeTextElement("string", writable(value.toString()));
    }
}

} // namespace

std::optional<QVariantMap> parsePropertyList(const QByteArray& bytes) {
    QXmlStreamReader xml(bytes);
    if (!xml.readNextStartElement() || xml.name() != u"plist") return {};
    if (!xml.readNextStartElement() || xml.name() != u"dict") return {};
    const auto root = readDictionary(xml, 0);
    while (!xml.atEnd()) xml.readNext();
    if (xml.hasError()) return {};
    return root;
}

QByteArray propertyListBytes(const QVariantMap& root) {
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.setAutoFormatting(true);
    xml.setAutoFormattingIndent(-1);
    xml.writeStartDocument();
    xml.writeDTD(
        "<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
        "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">");
    xml.writeStartElement("plist");
    xml.writeAttribute("version", "1.0");
    writeValue(xml, root);
    xml.writeEndDocument();
    return bytes;
}

} // namespace platform
