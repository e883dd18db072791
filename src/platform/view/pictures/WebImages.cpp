#include "platform/view/pictures/WebImages.h"

#include <QBuffer>
#include <QCache>
#include <QDir>
#include <QFile>
#include <QHash>
#include <QImageReader>
#include <QThreadPool>
#include <algorithm>
#include <vector>

#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/Text.h"
#include "platform/net/HttpClient.h"

namespace ui {
namespace {

constexpr int memoryLimit = 64 * 1024; // kilobytes of pixels
constexpr int largestSide = 4096;      // what every screen can show

QString fileOf(const QString& url) {
    return platform::cachesFolder() + "/pictures/" + platform::md5(url.toUtf8());
}

QImage decode(QByteArray bytes) {
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    reader.setAutoTransform(true);
    const QSize size = reader.size();
    if (std::max(size.width(), size.height()) > largestSide) {
        reader.setScaledSize(size.scaled(largestSide, largestSide, Qt::KeepAspectRatio));
    }
    QImage image = reader.read();
    return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                         : QImage::Format_RGB32);
}

/// Several pictures are decoded at a time, none on the main thread.
void makeImage(std::function<QImage()> make, std::function<void(const QImage&)> done) {
    QThreadPool::globalInstance()->start([make = std::move(make), done = std::move(done)] {
        platform::later([done, image = make()] { done(image); });
    });
}

} // namespace

struct WebImages::Private {
    struct Listener {
        quint64 id;
        std::function<void(const Image&)> done;
        std::function<void(double)> progress;
    };
    /// One for all who want the same picture at the same time.
    struct Load {
        QString url;
        std::vector<Listener> listeners{};
        quint64 request = 0;
    };
    using LoadRef = std::shared_ptr<Load>;

    void readFile(const LoadRef& load);
    void fetch(const LoadRef& load);
    void finish(const LoadRef& load, const QImage& pixels);
    bool isCurrent(const LoadRef& load) const { return loads.value(load->url) == load; }

    QCache<QString, Image> memory{memoryLimit};
    QHash<QString, LoadRef> loads; // by address; a forgotten one goes on for its listeners
    QHash<quint64, LoadRef> byListener;
    quint64 lastId = 0;
};

WebImages::WebImages() : private_(new Private) {}

WebImages::~WebImages() = default;

WebImages& WebImages::shared() {
    static auto* images = new WebImages; // loads may run until the very end
    return *images;
}

Image WebImages::inMemory(const QString& url) const {
    const Image* image = private_->memory.object(url);
    return image ? *image : Image();
}

quint64 WebImages::load(const QString& url, std::function<void(const Image&)> done,
                        std::function<void(double)> progress) {
    if (const Image image = inMemory(url); !image.isNull()) {
        done(image);
        return 0;
    }
    const quint64 id = ++private_->lastId;
    auto& load = private_->loads[url];
    const bool isNew = !load;
    if (isNew) load = std::make_shared<Private::Load>(Private::Load{url});
    load->listeners.push_back({id, std::move(done), std::move(progress)});
    private_->byListener[id] = load;
    if (isNew) private_->readFile(load);
    return id;
}

void WebImages::cancel(quint64 id) {
    const auto load = private_->byListener.take(id);
    if (!load) return;
    std::erase_if(load->listeners, [id](const auto& listener) { return listener.id == id; });
    if (!load->listeners.empty()) return;
    platform::HttpClient::shared().cancel(load->request);
    if (private_->isCurrent(load)) private_->loads.remove(load->url);
}

void WebImages::forget(const QString& url) {
    private_->memory.remove(url);
    private_->loads.remove(url);
    QFile::remove(fileOf(url));
}

void WebImages::Private::readFile(const LoadRef& load) {
    const auto read = [path = fileOf(load->url)] {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? decode(file.readAll()) : QImage();
    };
    makeImage(read, [this, load](const QImage& pixels) {
        if (load->listeners.empty()) return;
        if (pixels.isNull()) return fetch(load);
        finish(load, pixels);
    });
}

void WebImages::Private::fetch(const LoadRef& load) {
    if (!load->url.startsWith("http://") && !load->url.startsWith("https://")) {
        return finish(load, {});
    }
    platform::HttpRequest request;
    request.url = load->url;
    request.mayRepeat = true;
    request.isPicture = true;
    request.onProgress = [this, load](qint64 received, qint64 total) {
        if (total <= 0) return;
        for (const auto& listener : std::vector(load->listeners)) {
            if (!listener.progress || !byListener.contains(listener.id)) continue;
            listener.progress(double(received) / double(total));
        }
    };
    load->request = platform::HttpClient::shared().send(
        request, [this, load](const platform::HttpAnswer& answer) {
            if (!answer.ok) return finish(load, {});
            const auto keep = [bytes = answer.body,
                               path = isCurrent(load) ? fileOf(load->url) : ""] {
                QImage pixels = decode(bytes);
                if (pixels.isNull() || path.isEmpty()) return pixels;
                QDir().mkpath(QFileInfo(path).path());
                platform::replaceFile(path, bytes);
                return pixels;
            };
            makeImage(keep, [this, load](const QImage& pixels) { finish(load, pixels); });
        });
}

void WebImages::Private::finish(const LoadRef& load, const QImage& pixels) {
    const Image image(pixels);
    if (isCurrent(load)) {
        loads.remove(load->url);
        if (!image.isNull()) {
            memory.insert(load->url, new Image(image), int(pixels.sizeInBytes() / 1024) + 1);
        }
    }
    while (!load->listeners.empty()) { // one may cancel another
        const auto listener = std::move(load->listeners.front());
        load->listeners.erase(load->listeners.begin());
        byListener.remove(listener.id);
        if (listener.done) listener.done(image);
    }
}

} // namespace ui
