#pragma once

#include <QStringList>

/// The files of the diagnosis folder. Paths are whole ones unless it says otherwise.
namespace FileUtil {

inline const QString dateFormat = "yyyyMMddHHmmss"; // in the files' names, local time

QString getDiagnosisRootFilePath();

bool isFileExisted(const QString& path);
// The path is below the documents folder. True when nothing was there and it has been made.
bool createFileAtPath(const QString& relativePath);
bool createDirectoryAtPath(const QString& relativePath);
void clearCachesWithFilePath(const QString& path); // a file or a folder
double sizeWithFilePaht(const QString& path);      // megabytes

QStringList getAllHistoryLogInDir(const QString& folder); // logs, stacks and device information
/// Deletes the archives older than three days, by the dates in their names.
void clearHistoryZipInDirOutDate(const QString& folder);
QStringList getAllHistoryZipInDir(const QString& folder); // after deleting the old ones
bool isBeforeDays(int days, const QString& date);         // also when it is no date

/// Replaces the archive by one of the files, which may be among them. False changes nothing.
[[nodiscard]] bool zip(const QString& archive, const QStringList& files);

} // namespace FileUtil
