/*
 * Loads pictures by address from memory, then disk, then the web. All who want one address at the
 * same time share a Load, which goes through readFile, fetch if the file gives no picture, and
 * finish, which keeps the result and answers the listeners. Reading and decoding run in the thread
 * pool on copied values, and their results come back through platform::later, so the tables in
 * Private need no lock. A forgotten Load is no longer in `loads` but still serves its listeners.
 */
#include "platform/view/pictures/WebImages.h"

#include <QBuffer>
#include <QCache>
#include <QDir>
#include <QFile>
#include <QHash>
#include <QThreadPool>
#include <algorithm>
#include <vector>

#include "platform/core/Addresses.h"
#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/Text.h"
#include "platform/net/HttpClient.h"

namespace ui {
namespace {

constexpr int memoryLimit = 64 * 1024; // kilobytes of pixels
// Stands for "all" when no size is asked for, so that wishes can be compared and joined.
constexpr QSize whole(4096, 4096);     // more than any screen shows

QString fileOf(const QString& url) {
    return platform::cachesFolder() + "/pictures/" + platform::md5(url.toUtf8());
}

/// Several pictures are decoded at a time, none on the main thread.
void decode(std::function<DecodedPicture()> read, std::function<void(const DecodedPicture&)> done) {
    QThreadPool::globalInstance()->start([read = std::move(read), done = std::move(done)] {
        // The capture calls read() here, in the pool; only `done` is put off to the later call.
        platform::later([done, picture = read()] { done(picture); });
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
        QSize fills; // the largest that a listener asked for
        std::vector<Listener> listeners{};
        quint64 request = 0;
        QString standsInAt{}; // the address was renewed meanwhile
    };
    using LoadRef = std::shared_ptr<Load>;
    struct Kept {
        Image image;
        // What was asked for, not the size of the pixels; later wishes are compared with it.
        QSize fills;
        // QCache doesn't tell the cost of what is taken out, and renew needs it to put the picture
        // back.
        int kilobytes;
        bool standsIn = false; // the web has a newer one
    };

    void readFile(const LoadRef& load);
    void fetch(const LoadRef& load);
    void finish(const LoadRef& load, const DecodedPicture& picture, const QSize& fills);
    // False once the address was forgotten, even if a newer load has taken its place.
    bool isCurrent(const LoadRef& load) const { return loads.value(load->url) == load; }

    QCache<QString, Kept> memory{memoryLimit};
    QHash<QString, LoadRef> loads; // by address; a forgotten one goes on for its listeners
    QHash<quint64, LoadRef> byListener;
    // Raised before use, so no listener gets 0, which means that there is nothing to cancel.
    quint64 lastId = 0;
};

WebImages::WebImages() : private_(new Private) {}

WebImages::~WebImages() = default;

WebImages& WebImages::shared() {
    static auto* images = new WebImages; // loads may run until the very end
    return *images;
}

Image WebImages::inMemory(const QString& url) const {
    const auto* kept = private_->memory.object(platform::webAddress(url));
    return kept ? kept->image : Image();
}

quint64 WebImages::load(const QString& written, std::function<void(const Image&)> done,
                        std::function<void(double)> progress, QSize fills) {
    const QString url = platform::webAddress(written);
    if (fills.isEmpty()) fills = whole;
    if (const auto* kept = private_->memory.object(url)) {
        // With 100 by 300 kept and 200 by 100 wanted, this asks for 200 by 300 and loads again.
        fills = fills.expandedTo(kept->fills); // for all who want it, in whatever shape
        if (fills == kept->fills && !kept->standsIn) {
            // A copy, as the listener may cause the kept one to be dropped while it still uses the
            // picture.
            done(Image(kept->image));
            return 0;
        }
    }
    const quint64 id = ++private_->lastId;
    // A reference into the hash: `loads` must not change while it is used.
    auto& load = private_->loads[url];
    const bool isNew = !load;
    if (isNew) load = std::make_shared<Private::Load>(Private::Load{url, fills});
    // Must come before readFile, which copies the size. A load that is already running notices the
    // growth in finish.
    load->fills = load->fills.expandedTo(fills);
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
    // While the file is still being read there is no request yet; readFile then stops by itself on
    // finding no listeners.
    platform::HttpClient::shared().cancel(load->request);
    // After a forget, another load may be listed at this address, and that one has to stay.
    if (private_->isCurrent(load)) private_->loads.remove(load->url);
}

void WebImages::forget(const QString& written) {
    const QString url = platform::webAddress(written);
    private_->memory.remove(url);
    private_->loads.remove(url);
    QFile::remove(fileOf(url));
}

void WebImages::renew(const QString& former, const QString& url) {
    if (former.isEmpty()) return;
    // Taken out first, because forget would delete it.
    auto* kept = private_->memory.take(former);
    for (const auto& load : private_->byListener) {
        // Also follows a chain: a load for A, renewed to B and then to C, ends up standing in at
        // C.
        if (load->url == former || load->standsInAt == former) load->standsInAt = url;
    }
    forget(former);
    if (!kept) return;
    kept->standsIn = true;
    private_->memory.insert(url, kept, kept->kilobytes);
}

void WebImages::Private::readFile(const LoadRef& load) {
    const auto read = [path = fileOf(load->url), fills = load->fills] {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? decodePicture(file, fills) : DecodedPicture();
    };
    // Carries the size used for this reading, as load->fills may grow meanwhile.
    decode(read, [this, load, fills = load->fills](const DecodedPicture& picture) {
        if (load->listeners.empty()) return;
        if (picture.pixels.isNull()) return fetch(load);
        finish(load, picture, fills);
    });
}

void WebImages::Private::fetch(const LoadRef& load) {
    if (!platform::isWebAddress(load->url)) return finish(load, {}, load->fills);
    platform::HttpRequest request;
    request.url = load->url;
    request.mayRepeat = true;
    request.isPicture = true;
    request.onProgress = [this, load](qint64 received, qint64 total) {
        if (total <= 0) return;
        // Goes through a copy, since a listener may cancel itself or others; those cancelled on
        // the way are skipped by their id.
        for (const auto& listener : std::vector(load->listeners)) {
            if (!listener.progress || !byListener.contains(listener.id)) continue;
            listener.progress(double(received) / double(total));
        }
    };
    load->request = platform::HttpClient::shared().send(
        request, [this, load](const platform::HttpAnswer& answer) {
            if (!answer.ok) return finish(load, {}, load->fills);
            // The path is settled before the work goes to the pool, because isCurrent reads
            // `loads`. It is empty for a forgotten load, whose bytes aren't written.
            const auto keep = [bytes = answer.body, fills = load->fills,
                               path = isCurrent(load) ? fileOf(load->url) : ""]() mutable {
                QBuffer buffer(&bytes);
                const DecodedPicture picture = decodePicture(buffer, fills);
                if (picture.pixels.isNull() || path.isEmpty()) return picture;
                QDir().mkpath(QFileInfo(path).path());
                // Stores the bytes as they came, not the reduced pixels, so a larger size can be
                // decoded from the file later.
                platform::replaceFile(path, bytes);
                return picture;
            };
            decode(keep, [this, load, fills = load->fills](const DecodedPicture& picture) {
                finish(load, picture, fills);
            });
        });
}

void WebImages::Private::finish(const LoadRef& load, const DecodedPicture& picture,
                                const QSize& fills) {
    const auto& [pixels, size] = picture;
    if (!pixels.isNull() && load->fills != fills) return readFile(load); // more is wanted by now
    const Image image(pixels, size);
    const bool standsIn = !isCurrent(load);
    // Done before the listeners are called, so that one who loads the same address again starts
    // afresh.
    if (!standsIn) loads.remove(load->url);
    // Empty if the address was forgotten but not renewed; the picture is then only handed out.
    const QString address = standsIn ? load->standsInAt : load->url;
    const auto* kept = memory.object(address);
    // A late picture from a former address may replace another that stands in, but not one that
    // came from the new address.
    const bool isNewest = !standsIn || !kept || kept->standsIn;
    if (!image.isNull() && !address.isEmpty() && isNewest) {
        // 200 by 200 pixels of four bytes are 156 whole kilobytes, counted as 157. The added one
        // keeps tiny pictures from costing nothing.
        const int kilobytes = int(pixels.sizeInBytes() / 1024) + 1;
        memory.insert(address, new Kept{image, fills, kilobytes, standsIn}, kilobytes);
    }
    while (!load->listeners.empty()) { // one may cancel another
        // Taken off both lists before the call, so a cancel from within can't upset the loop.
        const auto listener = std::move(load->listeners.front());
        load->listeners.erase(load->listeners.begin());
        byListener.remove(listener.id);
        if (listener.done) listener.done(image);
    }
}

} // namespace ui
