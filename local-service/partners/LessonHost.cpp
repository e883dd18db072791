#include <QFile>
#include <QMessageAuthenticationCode>

#include "local-service/partners/Partners.h"
#include "platform/core/Settings.h"

namespace local {
namespace {

bool isSigned(const Request& request) {
    const auto signature = QMessageAuthenticationCode::hash(request["video"].toUtf8(),
                                                            platform::setting("lessonKey").toUtf8(),
                                                            QCryptographicHash::Sha256);
    return request["account"] == platform::setting("lessonAccount") &&
           request["sign"] == signature.toHex();
}

/// Lessons have ids that begin with C, the explanations of questions with Q.
bool exists(const QString& video) { return video.startsWith('C') || video.startsWith('Q'); }

QJsonObject playInfo(const Request& request) {
    if (!isSigned(request)) return {{"status", 1}, {"statusinfo", "账号或密钥无效"}};
    if (!exists(request["video"])) return {{"status", 2}, {"statusinfo", "视频不存在"}};
    const auto quality = [](int value, const QString& file) {
        return QJsonObject{{"quality", value},
                           {"playurl", "http://{host}/partner/lesson/files/" + file}};
    };
    return {{"status", 0},
            {"statusinfo", "正常"},
            {"defaultquality", 20},
            {"qualities", QJsonArray{quality(10, "list.m3u8"), quality(20, "movie.mp4")}}};
}

Answer lessonFile(const QString& name) {
    QFile file(LESSON_FOLDER "/" + name);
    if (!file.open(QIODevice::ReadOnly)) return notFound();
    const auto* type = name.endsWith(".mp4")  ? "video/mp4"
                       : name.endsWith(".ts") ? "video/mp2t"
                                              : "application/x-mpegurl";
    return {.type = type, .body = file.readAll()};
}

Answer download(const Request& request) {
    if (!isSigned(request)) return {403, "text/plain", "forbidden", {}};
    if (!exists(request["video"])) return notFound();
    return lessonFile("movie.mp4");
}

} // namespace

/// The host of the recorded lessons. Every video is the same one, which the build makes.
void addLessonHost(Service& service) {
    service.handle("/partner/lesson/info", playInfo);
    service.page("/partner/lesson/download", download);
    service.page("/partner/lesson/files",
                 [](const Request& r) { return lessonFile(r.path.section('/', -1)); });
}

} // namespace local
