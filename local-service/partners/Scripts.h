#pragma once

#include "local-service/http/Service.h"

namespace local {

/// A page, and what the teacher says about it.
struct Scene {
    QString heading;
    QStringList lines{};
    QString said{};
};

/// What is filmed.
struct Script {
    QString teacher; // as the pictures of the kind "portrait" name one
    QList<Scene> scenes{};
};

/// For a lesson ("C30101") or the explanation of a sub-question ("Q" and its id); without scenes
/// when the sample world has no such video.
Script scriptOf(const Service& service, const QString& video);

} // namespace local
