#pragma once

#include "platform/partners/LessonHost.h"

namespace platform {

/// The lessons of the local service.
class LocalLessonHost : public LessonHost {
public:
    Request requestPlayInfo(const Account& account, const QString& videoId,
                            std::chrono::seconds timeout,
                            std::function<void(const PlayInfo&)> done) override;
    std::unique_ptr<LessonDownloader> downloader(const Account& account, const QString& videoId,
                                                 const QString& path) override;
};

} // namespace platform
