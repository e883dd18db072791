/*
 * Drives OVDiagnosisInfo against a local HTTP service and looks at three things: the requests the
 * service received, the files left in the diagnosis folder, and the results passed to the
 * upLoadResult callback. The fixture points both configured URLs at that service and holds the
 * clock at 9:30 on 8 October 2018, so that file names made from the time can be compared
 * literally. Requests and results are checked after hands::settle(), once the pending work is
 * done. The last test differs: it lets child processes die with their output redirected and reads
 * the files they leave.
 */
#include <gmock/gmock.h>
#include <minizip/unzip.h>

#include <QDir>
#include <QTemporaryFile>
#include <csignal>

#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/diagnosis/FileUtil.h"
#include "kit/facade/diagnosis/OVDiagnosisInfo.h"
#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "support/Hands.h"

namespace {

using namespace std::chrono_literals;
using platform::UserDefaults;
using testing::ElementsAre;
using testing::HasSubstr;

const QString upload = "/live/diagnosis/upload", report = "/live/api";

// Goes through a file on disk because unzOpen takes a path; without the flush minizip could miss
// what is still buffered. The map sorts the entries by name, which tests rely on when they take
// the first or last one.
QMap<QString, QByteArray> unzipped(const QByteArray& archive) {
    QTemporaryFile file;
    file.open();
    file.write(archive);
    file.flush();
    QMap<QString, QByteArray> entries;
    unzFile reader = unzOpen(qPrintable(file.fileName()));
    for (int at = unzGoToFirstFile(reader); at == UNZ_OK; at = unzGoToNextFile(reader)) {
        char name[256];
        unz_file_info info;
        unzGetCurrentFileInfo(reader, &info, name, sizeof name, nullptr, 0, nullptr, 0);
        auto& bytes = entries[name] = QByteArray(qsizetype(info.uncompressed_size), 0);
        unzOpenCurrentFile(reader);
        unzReadCurrentFile(reader, bytes.data(), unsigned(bytes.size()));
    }
    unzClose(reader);
    return entries;
}

class Diagnosis : public testing::Test {
protected:
    Diagnosis() {
        platform::Clock::hold(QDateTime(QDate(2018, 10, 8), QTime(9, 30)));
        folder.mkpath(folder.path());
        UserDefaults::set("diagnoseUploadUrl", "http://" + site.address() + upload);
        UserDefaults::set("WebApiUrl", "http://" + site.address() + report);
        diagnosis.upLoadResult = [this](bool arrived) { results.push_back(arrived); };
    }
    ~Diagnosis() override { folder.removeRecursively(); }

    void put(const QString& name) { platform::replaceFile(folder.filePath(name), name.toUtf8()); }
    QByteArray read(const QString& pattern) const {
        QFile file(folder.filePath(folder.entryList({pattern}).value(0)));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    local::Service site;
    QDir folder = FileUtil::getDiagnosisRootFilePath();
    OVDiagnosisInfo& diagnosis = OVDiagnosisInfo::shareInstance();
    std::vector<bool> results;
};

TEST_F(Diagnosis, UploadsTheLastThreeDaysAndSaysWhoseTheyAre) {
    UserDefaults::set("SiteID", 3);
    UserDefaults::set("MyID", 42);
    // A quote has to be escaped in the XML attribute and in the JSON, and ]]> would end a CDATA
    // section too early.
    UserDefaults::set("confId", "c\"1");
    UserDefaults::set("confName", {});
    UserDefaults::set("userName", "a&]]>b");
    put("app-20181008090000.log");
    // The limit is three days before the held time, 5 October at 9:30:00. This archive is 123 ms
    // younger and is kept; the next is a second older and is dropped.
    put("diagnose-ios-20181005093000123.zip");
    put("diagnose-ios-20181005092959.zip");

    diagnosis.ReportDiagonse();
    hands::settle();

    const auto request = site.requests(upload).value(0);
    EXPECT_THAT(request.body.toStdString(),
                testing::StartsWith("--heima\r\nContent-Disposition: form-data; name=\"file1\"; "
                                    "filename=\"diagnose-ios-20181008093000.zip\"\r\n"
                                    "Content-Type: application/octet-stream\r\n\r\nPK"));
    EXPECT_EQ(request["value"] + request["Upload"], "testsubmit");
    const auto archives = unzipped(request.files["file1"]);
    // The upload is an archive of archives: the older one that is still in time, and a new one
    // with the logs, named to the millisecond.
    ASSERT_EQ(hands::joined(archives.keys()),
              "diagnose-ios-20181005093000123.zip, diagnose-ios-20181008093000000.zip");
    const auto logs = unzipped(archives.last());
    EXPECT_EQ(logs["app-20181008090000.log"], "app-20181008090000.log");
    EXPECT_EQ(QJsonDocument::fromJson(logs["info-20181008093000.json"])["conf"]["id"], "c\"1");
    EXPECT_TRUE(QJsonDocument::fromJson(logs.last())["conf"]["name"].isUndefined());
    EXPECT_EQ(hands::joined(folder.entryList(QDir::Files)),
              "app-20181008090000.log, diagnose-ios-20181008093000.zip, info-20181008093000.json");

    // Each run of 26 spaces becomes a bar to keep the expected text readable. The ]]> in the
    // user's name is split over two CDATA sections: the first ends after ]] and the second starts
    // with >.
    EXPECT_EQ(site.requests(report).value(0).body.replace(QByteArray(26, ' '), "|").toStdString(),
              R"(<?xml version="1.0" encoding="UTF-8"?>|)"
              R"(<clientDiagnosis siteid="3" userid="42" confid="c&quot;1">|)"
              R"(<username><![CDATA[a&]]]]><![CDATA[>b]]></username>|)"
              R"(<desc><![CDATA[diagnose-ios-20181008093000.zip]]></desc>|)"
              R"(<file type="log"><![CDATA[http://)" +
                  site.address().toStdString() +
                  R"(/live/diagnosis/1.zip]]></file>|</clientDiagnosis>)");
    EXPECT_THAT(results, ElementsAre(true));
}

TEST_F(Diagnosis, AnApplicationThatNeverKeptALogSaysWhatItRunsOn) {
    folder.removeRecursively();
    diagnosis.ReportDiagonse();
    hands::settle();

    EXPECT_THAT(results, ElementsAre(true));
    const auto archives = unzipped(site.requests(upload).value(0).files["file1"]);
    EXPECT_EQ(hands::joined(unzipped(archives.value(archives.firstKey())).keys()),
              "info-20181008093000.json");
}

TEST_F(Diagnosis, AnErrorPageIsNoUploadAndTheNextReportCarriesTheArchiveAgain) {
    site.answer(upload, local::Answer{.status = 502, .body = "<html>"});
    diagnosis.ReportDiagonse();
    diagnosis.activeGetLog();
    hands::settle();

    EXPECT_THAT(results, ElementsAre(false, false));
    EXPECT_TRUE(site.requests(report).isEmpty());
    // The clock is held, so both reports use this one name: the archive of the first, which wasn't
    // uploaded, is an entry in that of the second.
    EXPECT_TRUE(unzipped(read("*.zip")).contains("diagnose-ios-20181008093000.zip"));

    site.recover();
    diagnosis.uploadDiagnosisInfo();
    hands::settle();
    EXPECT_EQ(site.requests(upload).last().files["file1"], read("*.zip"));
    EXPECT_THAT(results, ElementsAre(false, false, true));
}

TEST_F(Diagnosis, NothingIsDeletedOrSentWhenTheArchiveCannotBeWritten) {
    put("diagnose-ios-20181007000000.zip");
    // Every write to /dev/full fails for lack of space, so the new archive breaks off under its
    // .part name and the old one has to survive.
    QFile::link("/dev/full", folder.filePath("diagnose-ios-20181008093000.zip.part"));
    diagnosis.ReportDiagonse();
    hands::settle();

    EXPECT_TRUE(folder.exists("diagnose-ios-20181007000000.zip"));
    EXPECT_TRUE(site.requests(upload).isEmpty());
    EXPECT_THAT(results, ElementsAre(false));
}

TEST_F(Diagnosis, OutputAndCrashesAreKeptAndArchivedByTheNextRun) {
    // EXPECT_EXIT runs this in a child process, so the redirected stderr ends with it, while the
    // files stay for the parent to read.
    const auto run = [&](auto end) {
        auto& manager = OVBroadcastManager::sharedBroadcastManager();
        manager.redirectLogToFile();
        manager.setQaHistoryMode(0);
        std::fputs("last words", stderr);
        end();
    };
    // The handler for SIGPIPE has to return, or the exit code wouldn't be 7. As _exit flushes no
    // stdio buffers, the last words must have reached the file before it.
    EXPECT_EXIT(run([] { std::raise(SIGPIPE), _exit(7); }), testing::ExitedWithCode(7), "");
    EXPECT_THAT(read("stack-*").toStdString(), HasSubstr("Signal 13 was raised.\n(\n    \""));
    EXPECT_THAT(read("app-*").toStdString(),
                testing::MatchesRegex(".*INFO: .*setQaHistoryMode.*\nlast words"));

    EXPECT_EXIT(run([] { std::raise(SIGSEGV); }), testing::KilledBySignal(SIGSEGV), "");
    EXPECT_THAT(read("stack-*").toStdString(), HasSubstr("Signal 11 was raised."));
    EXPECT_THAT(hands::joined(unzipped(read("*.zip")).keys()),
                testing::ContainsRegex("app-.*info-.*stack-20[0-9]{12}.log"));
    const auto defaults =
        platform::readPropertyList(platform::documentsFolder() + "/Defaults.plist");
    EXPECT_EQ(defaults.value_or(QVariantMap())["isException"], "YES");

    const auto throwing = [] {
        try {
            throw std::runtime_error("out of chalk");
        } catch (...) {
            // Called inside the catch block, so that the exception is still the current one when
            // the terminate handler asks for its text.
            std::terminate();
        }
    };
    EXPECT_EXIT(run(throwing), testing::KilledBySignal(SIGABRT), "");
    EXPECT_THAT(read("stack-*").toStdString(), testing::StartsWith("out of chalk\n("));
}

} // namespace
