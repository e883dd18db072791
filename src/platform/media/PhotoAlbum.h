#pragma once

#include <QImage>
#include <QStringList>
#include <functional>
#include <memory>

namespace platform {

/// The student's pictures: all that are in the Pictures folder and below it. Files are read and
/// written in the background.
class PhotoAlbum {
public:
    /// The files of the pictures, the latest first.
    static void list(std::function<void(const QStringList& files)> done);

    /// Reads a picture, upright and only as large as it takes to fill a size (an empty one: as it
    /// is). Null when it can't be read. Given up when `wanted` has gone.
    static void load(const QString& file, const QSize& fills, std::weak_ptr<const void> wanted,
                     std::function<void(const QImage&)> done);

    static void add(const QImage& picture);
};

} // namespace platform
