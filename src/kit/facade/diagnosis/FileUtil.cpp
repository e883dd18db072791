#include "kit/facade/diagnosis/FileUtil.h"

#include <minizip/zip.h>

#include <QDir>
#include <algorithm>
#include <cstdio>

#include "platform/core/Clock.h"
#include "platform/core/Files.h"

namespace FileUtil {
namespace {

constexpr int keptDays = 3;

QStringList filesIn(const QString& folder, const QStringList& patterns) {
    QStringList paths;
    for (const auto& file : QDir(folder).entryInfoList(patterns, QDir::Files | QDir::CaseSensitive))
        paths << file.filePath();
    return paths;
}

bool isOutOfDate(const QString& archive) {
    const QString date = QFileInfo(archive).fileName().section('-', 2, 2).left(dateFormat.size());
    return date.size() == dateFormat.size() && isBeforeDays(keptDays, date);
}

bool addEntry(zipFile archive, const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return false;
    const QByteArray bytes = file.readAll();
    const zip_fileinfo info{
        .tmz_date = {0, 0, 0, 1, 0, 1980}, .dosDate = 0, .internal_fa = 0, .external_fa = 0};
    return zipOpenNewFileInZip(archive, QFileInfo(path).fileName().toUtf8(), &info, nullptr, 0,
                               nullptr, 0, nullptr, Z_DEFLATED, Z_DEFAULT_COMPRESSION) == ZIP_OK &&
           zipWriteInFileInZip(archive, bytes.data(), unsigned(bytes.size())) == ZIP_OK &&
           zipCloseFileInZip(archive) == ZIP_OK;
}

} // namespace

QString getDiagnosisRootFilePath() { return platform::documentsFolder() + "/Diagnosis"; }

bool isFileExisted(const QString& path) { return QFileInfo::exists(path); }

bool createFileAtPath(const QString& relativePath) {
    const auto path = platform::safeJoin(platform::documentsFolder(), relativePath);
    return path && QFile(*path).open(QFile::WriteOnly | QFile::NewOnly);
}

bool createDirectoryAtPath(const QString& relativePath) {
    const auto path = platform::safeJoin(platform::documentsFolder(), relativePath);
    return path && !isFileExisted(*path) && QDir().mkpath(*path);
}

void clearCachesWithFilePath(const QString& path) {
    if (!QFile::remove(path) && QFileInfo(path).isDir()) QDir(path).removeRecursively();
}

double sizeWithFilePaht(const QString& path) { return double(QFileInfo(path).size()) / 1e6; }

QStringList getAllHistoryLogInDir(const QString& folder) {
    return filesIn(folder, {"*.json", "*.log"});
}

void clearHistoryZipInDirOutDate(const QString& folder) {
    for (const auto& archive : filesIn(folder, {"*.zip"})) {
        if (isOutOfDate(archive)) QFile::remove(archive);
    }
}

QStringList getAllHistoryZipInDir(const QString& folder) {
    clearHistoryZipInDirOutDate(folder);
    return filesIn(folder, {"*.zip"});
}

bool isBeforeDays(int days, const QString& date) {
    const auto then = QDateTime::fromString(date, dateFormat);
    return !then.isValid() ||
           platform::Clock::date().toSecsSinceEpoch() - then.toSecsSinceEpoch() > days * 86400LL;
}

bool zip(const QString& archive, const QStringList& files) {
    const QByteArray unfinished = QFile::encodeName(archive + ".part");
    zipFile writer = zipOpen(unfinished, APPEND_STATUS_CREATE);
    if (!writer) return false;
    const bool hasAll =
        std::ranges::all_of(files, [&](const QString& file) { return addEntry(writer, file); });
    const bool isWhole = zipClose(writer, nullptr) == ZIP_OK && hasAll;
    if (isWhole && std::rename(unfinished, QFile::encodeName(archive)) == 0) return true;
    std::remove(unfinished);
    return false;
}

} // namespace FileUtil
