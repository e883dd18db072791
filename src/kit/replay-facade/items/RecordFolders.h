#pragma once

#include <QString>
#include <optional>

inline constexpr auto recordIndexName = "record.xml";

QString downloadsFolder(); // of all downloaded records
QString onlineFolder();    // of what is cached while a record plays from the service

/// Nothing for an id that isn't the name of one folder: ids come from the site.
std::optional<QString> recordFolder(const QString& parent, const QString& recordId);
/// The folder that recordFolder names, made when it is missing.
std::optional<QString> madeRecordFolder(const QString& parent, const QString& recordId);
