#pragma once

#include <mutex>

#include "kit/media/VideoRecords.h"

/// Stands between a media thread and a renderer that the main thread may take away.
class CDecoratorRender final : public IRenderer {
public:
    /// Waits while the old renderer is being given a picture.
    void SetRenderer(IRenderer* renderer) {
        std::scoped_lock lock(lock_);
        renderer_ = renderer;
    }

    int RenderFrame(const VideoRenderFormat& format, std::span<const uint8_t> data) override {
        std::scoped_lock lock(lock_);
        return renderer_ ? renderer_->RenderFrame(format, data) : 0;
    }

private:
    std::mutex lock_;
    IRenderer* renderer_ = nullptr;
};
