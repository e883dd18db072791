/*
 * Finds, decodes and saves picture files away from the calling thread and hands results back
 * through callbacks. Listing and saving go through inBackground; loading goes straight to Qt's
 * thread pool, where a token tells whether anybody still waits for the picture.
 */
#include "platform/media/PhotoAlbum.h"

#include <QBuffer>
#include <QDirIterator>
#include <QImageReader>
#include <QThreadPool>
#include <algorithm>

#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/view/pictures/Image.h"

namespace platform {
namespace {

QStringList findPictures(const QString& folder) {
    QStringList patterns;
    for (const auto& format : QImageReader::supportedImageFormats()) patterns << "*." + format;
    std::vector<std::pair<QDateTime, QString>> found;
    for (QDirIterator files(folder, patterns, QDir::Files, QDirIterator::Subdirectories);
         files.hasNext();) {
        const auto file = files.nextFileInfo();
        found.emplace_back(file.lastModified(), file.filePath());
    }
    // Pairs compare by date first and by path after that, so files with equal dates still have a
    // fixed order.
    std::ranges::sort(found, std::greater());
    QStringList names;
    for (const auto& [date, name] : found) names << name;
    return names;
}

QImage read(const QString& name, const QSize& fills) {
    QFile file(name);
    return file.open(QIODevice::ReadOnly) ? ui::decodePicture(file, fills).pixels : QImage();
}

/// A name that no file has yet.
QString freeName(const QDateTime& date) {
    const auto name = picturesFolder() + "/IMG_" + date.toString("yyyyMMdd_HHmmss");
    auto path = name + ".jpg";
    // When IMG_20240305_101500.jpg exists, the next names tried end in _2.jpg, then _3.jpg.
    for (int copy = 2; QFile::exists(path); ++copy) path = QString("%1_%2.jpg").arg(name).arg(copy);
    return path;
}

} // namespace

void PhotoAlbum::list(std::function<void(const QStringList&)> done) {
    auto files = std::make_shared<QStringList>();
    inBackground([files, folder = picturesFolder()] { *files = findPictures(folder); },
                 [files, done = std::move(done)] { done(*files); });
}

void PhotoAlbum::load(const QString& file, const QSize& fills, std::weak_ptr<const void> wanted,
                      std::function<void(const QImage&)> done) {
    QThreadPool::globalInstance()->start(
        [file, fills, wanted = std::move(wanted), done = std::move(done)] {
            // Asked before reading, to spare the decoding, and again before done, as the token can
            // expire in between.
            if (wanted.expired()) return;
            later([=, picture = read(file, fills)] {
                if (!wanted.expired()) done(picture);
            });
        });
}

void PhotoAlbum::add(const QImage& picture) {
    // The date is taken at the call, not when the job gets its turn. Encoding goes to memory
    // first, so a failed one leaves no file.
    inBackground([picture, date = Clock::date()] {
        QBuffer jpeg;
        if (picture.save(&jpeg, "jpg", 92)) replaceFile(freeName(date), jpeg.data());
    });
}

} // namespace platform
