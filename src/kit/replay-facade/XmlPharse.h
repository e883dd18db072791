#pragma once

#include <QMap>
#include <QString>
#include <optional>
#include <vector>

struct XMLElement {
    QString name;
    QString text; // all its pieces, joined; null when there is none
    QMap<QString, QString> attributes;
    std::vector<XMLElement> subElements;

    QString operator[](const QString& attribute) const { return attributes.value(attribute); }
};

namespace XmlPharse {

/// The root of the tree; nothing unless the whole text is well-formed.
std::optional<XMLElement> pharseXml(const QString& xml);

} // namespace XmlPharse
