#include "kit/facade/diagnosis/OVDiagnosisInfo.h"

#include <unistd.h>

#include <QDir>
#include <QJsonDocument>
#include <cstdio>
#include <utility>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/TextUtil.h"
#include "kit/facade/diagnosis/FileUtil.h"
#include "kit/facade/diagnosis/OVReport.h"
#include "kit/facade/diagnosis/OVUncaughtExceptionHandler.h"
#include "platform/core/Callback.h"
#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/net/HttpClient.h"

using platform::HttpAnswer;
using platform::HttpClient;
using platform::HttpRequest;
using platform::UserDefaults;

namespace {

const QByteArray boundary = "heima";

/// One packing of the folder. It holds all that it needs, so any thread may do it.
class Packing {
public:
    Packing() { QDir().mkpath(folder_); }

    QString archive() const { return archivePath(report_.timeStr); }

    void GetDeviceInfo() const {
        platform::replaceFile(folder_ + "/info-" + report_.timeStr + ".json",
                              QJsonDocument(report_.toJson()).toJson().replace("\n", ""),
                              platform::Access::OwnerOnly);
    }

    /// Moves the logs of earlier runs into the archive.
    void packLog() const {
        GetDeviceInfo();
        moveIntoArchive(FileUtil::getAllHistoryLogInDir(folder_));
    }

    /// Copies the logs, of which one is still written, and moves all archives into one.
    bool activePackLog() const {
        pack(archivePath(exactTime_), FileUtil::getAllHistoryLogInDir(folder_));
        GetDeviceInfo();
        return moveIntoArchive(FileUtil::getAllHistoryZipInDir(folder_));
    }

private:
    QString archivePath(const QString& date) const {
        return folder_ + "/diagnose-ios-" + date + ".zip";
    }

    static bool pack(const QString& path, const QStringList& files) {
        const bool isPacked = FileUtil::zip(path, files);
        logInfo("Zipped file with result ", isPacked);
        return isPacked;
    }

    /// An archive of the same second goes into the one that takes its name.
    bool moveIntoArchive(QStringList files) const {
        if (FileUtil::isFileExisted(archive()) && !files.contains(archive())) files << archive();
        if (!pack(archive(), files)) return false;
        files.removeAll(archive());
        for (const auto& file : files) QFile::remove(file);
        return true;
    }

    QString folder_ = FileUtil::getDiagnosisRootFilePath();
    OVReport report_ = OVReport::current();
    QString exactTime_ = platform::Clock::date().toString(FileUtil::dateFormat + "zzz");
};

QByteArray formPart(const QByteArray& disposition, const QByteArray& content) {
    return "--" + boundary + "\r\nContent-Disposition: form-data; " + disposition + "\r\n\r\n" +
           content + "\r\n";
}

QByteArray uploadForm(const QString& fileName, const QByteArray& fileData) {
    return formPart("name=\"file1\"; filename=\"" + fileName.toUtf8() +
                        "\"\r\nContent-Type: application/octet-stream",
                    fileData) +
           formPart("name=\"value\"", "test") + formPart("name=\"Upload\"", "submit") + "--" +
           boundary + "--\r\n";
}

QByteArray xmlReport(const QString& fileName) {
    const auto text = [](const char* key) {
        return UserDefaults::value(key).toString().toStdString();
    };
    const auto number = [](const char* key) {
        return std::to_string(qint32(UserDefaults::value(key).toLongLong()));
    };
    const std::string gap(26, ' ');
    return QByteArray::fromStdString(
        R"(<?xml version="1.0" encoding="UTF-8"?>)" + gap + "<clientDiagnosis siteid=\"" +
        number("SiteID") + "\" userid=\"" + number("MyID") + "\" confid=\"" +
        xmlEscape(text("confId")) + "\">" + gap + "<username>" + xmlCData(text("userName")) +
        "</username>" + gap + "<desc>" + xmlCData(fileName.toStdString()) + "</desc>" + gap +
        "<file type=\"log\">" + xmlCData(text("uploadUrl")) + "</file>" + gap +
        "</clientDiagnosis>");
}

} // namespace

OVDiagnosisInfo& OVDiagnosisInfo::shareInstance() {
    static OVDiagnosisInfo info;
    return info;
}

void OVDiagnosisInfo::redirectNSlogToDocumentFolder() {
    if (std::exchange(isLogOpened_, true)) return;
    const Packing packing;
    const QString folder = FileUtil::getDiagnosisRootFilePath();
    // A crashing process can't safely write its defaults, so the next one does.
    if (!QDir(folder).entryList({"stack-*.log"}).isEmpty()) UserDefaults::set("isException", "YES");

    packing.packLog();
    UserDefaults::set("currentUplaodFile", packing.archive());
    FileUtil::clearHistoryZipInDirOutDate(folder);

    const QString date = platform::Clock::date().toString(FileUtil::dateFormat);
    UserDefaults::set("currentDate", date);
    if (QFile log(folder + "/app-" + date + ".log"); log.open(QFile::Append)) {
        std::fflush(stdout);
        dup2(log.handle(), STDERR_FILENO);
        dup2(log.handle(), STDOUT_FILENO);
        // Without the kits' log the file would lack most, so that is turned on unless a level was
        // set.
        if (auto& kits = CLogWrapper::Instance(); !kits.IsEnabled(LEVEL_ERROR))
            kits.SetLevel(LEVEL_FUNC);
    }
    InstallUncaughtExceptionHandler(folder);
}

void OVDiagnosisInfo::packAndUpload(bool withFreshDeviceInfo) {
    const Packing packing;
    // Read at once: the next packing takes the archive away.
    const auto fileData = std::make_shared<QByteArray>();
    platform::onQueue(
        "log",
        [packing, withFreshDeviceInfo, fileData] {
            if (withFreshDeviceInfo) packing.GetDeviceInfo();
            QFile archive(packing.archive());
            if (packing.activePackLog() && archive.open(QFile::ReadOnly))
                *fileData = archive.readAll();
        },
        [this, path = packing.archive(), fileData] {
            UserDefaults::set("currentUplaodFile", path);
            upload(QFileInfo(path).fileName(), *fileData);
        });
}

void OVDiagnosisInfo::uploadDiagnosisInfo() {
    const QString path = UserDefaults::value("currentUplaodFile").toString();
    if (path.isEmpty()) return;
    QFile archive(path);
    upload(QFileInfo(path).fileName(),
           archive.open(QFile::ReadOnly) ? archive.readAll() : QByteArray());
}

void OVDiagnosisInfo::upload(const QString& fileName, const QByteArray& fileData) {
    if (fileData.isEmpty()) return call(upLoadResult, false);
    HttpClient::shared().send({.method = HttpRequest::Method::Post,
                               .url = UserDefaults::value("diagnoseUploadUrl").toString(),
                               .body = uploadForm(fileName, fileData),
                               .bodyType = "multipart/form-data; boundary=" + boundary},
                              [this, fileName](const HttpAnswer& answer) {
                                  if (!answer.ok) return call(upLoadResult, false);
                                  UserDefaults::set("uploadUrl", QString::fromUtf8(answer.body));
                                  postXmlInforToWebApiUrl(fileName);
                              });
}

void OVDiagnosisInfo::postXmlInforToWebApiUrl(const QString& fileName) {
    HttpClient::shared().send({.method = HttpRequest::Method::Post,
                               .url = UserDefaults::value("WebApiUrl").toString(),
                               .body = xmlReport(fileName),
                               .bodyType = "text/xml; charset=utf-8",
                               .timeout = std::chrono::seconds(10)},
                              [this](const HttpAnswer&) { call(upLoadResult, true); });
}
