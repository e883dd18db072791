#include <QFile>
#include <QMessageAuthenticationCode>

#include "local-service/partners/Film.h"
#include "local-service/partners/Partners.h"
#include "platform/core/Clock.h"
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

/// Names its version: a film changes with its texts, and a part of the old one is none of the new.
Answer answerWith(const QString& name, const QByteArray& film) {
    return {.type = name.endsWith(".mp4")  ? "video/mp4"
                    : name.endsWith(".ts") ? "video/mp2t"
                                           : "application/x-mpegurl",
            .body = film,
            .headers = {{"ETag", '"' + QByteArray::number(qHash(film)) + '"'}}};
}

/// The films of the sample world, each made when it is first asked for. All other videos share one,
/// which the build makes.
class Films : public std::enable_shared_from_this<Films> {
public:
    explicit Films(const Service& service) : service_(service) {}

    QJsonObject playInfo(const Request& request) const {
        const auto video = request["video"];
        if (!isSigned(request)) return {{"status", 1}, {"statusinfo", "账号或密钥无效"}};
        if (!exists(video)) return {{"status", 2}, {"statusinfo", "视频不存在"}};
        const auto folder = scriptOf(service_, video).scenes.isEmpty() ? QString() : video + "/";
        const auto quality = [&](int value, const QString& file) {
            return QJsonObject{{"quality", value},
                               {"playurl", "http://{host}/partner/lesson/files/" + folder + file}};
        };
        return {{"status", 0},
                {"statusinfo", "正常"},
                {"defaultquality", 20},
                {"qualities", QJsonArray{quality(10, "list.m3u8"), quality(20, "movie.mp4")}}};
    }
    Answer download(const Request& request) {
        if (!isSigned(request)) return {403, "text/plain", "forbidden", {}};
        return exists(request["video"]) ? file(request["video"], "movie.mp4") : notFound();
    }
    Answer file(const QString& video, const QString& name) {
        const auto& files = films_[video];
        if (files.contains(name)) return answerWith(name, files[name]);
        const auto script = scriptOf(service_, video);
        if (script.scenes.isEmpty()) {
            QFile file(LESSON_FOLDER "/" + name);
            return file.open(QIODevice::ReadOnly) ? answerWith(name, file.readAll()) : notFound();
        }
        if (name != "movie.mp4" && name != "list.m3u8") return notFound();
        return {.later = [=, this](const Reply& reply) { make(video, name, script, reply); }};
    }

private:
    /// Beside the service's other work, and once for all who ask meanwhile.
    void make(const QString& video, const QString& name, const Script& script, const Reply& reply) {
        auto& replies = waiting_[video + name];
        replies << reply;
        if (replies.size() > 1) return;
        const auto files = std::make_shared<QMap<QString, QByteArray>>();
        platform::onQueue(
            "films", [=] { *files = film(script, name); },
            [=, self = shared_from_this()] {
                self->films_[video].insert(*files);
                const bool isMade = files->contains(name);
                const auto answer = isMade ? answerWith(name, files->value(name)) : notFound();
                for (const auto& reply : self->waiting_.take(video + name)) reply(answer);
            });
    }

    const Service& service_;
    QHash<QString, QMap<QString, QByteArray>> films_; // the files by video and name
    QHash<QString, QList<Reply>> waiting_;            // by the same
};

} // namespace

void addLessonHost(Service& service) {
    const auto films = std::make_shared<Films>(service);
    service.handle("/partner/lesson/info", [=](const Request& r) { return films->playInfo(r); });
    service.page("/partner/lesson/download", [=](const Request& r) { return films->download(r); });
    service.page("/partner/lesson/files", [=](const Request& r) {
        return films->file(r.path.section('/', -2, -2), r.path.section('/', -1));
    });
}

} // namespace local
