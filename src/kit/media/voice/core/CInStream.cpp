#include "kit/media/voice/core/CInStream.h"

#include "kit/media/voice/core/VoiceCodec.h"

bool CInStream::Start(SoundFormat format, Source source) {
    std::scoped_lock lock(lock_);
    format_ = format;
    source_ = std::move(source);
    scale_ = 1;
    running_ = queue_.Reset(format);
    room_.notify_all();
    return running_;
}

void CInStream::Stop() {
    std::scoped_lock lock(lock_);
    running_ = false;
    source_ = {};
    room_.notify_all();
}

void CInStream::SetScale(float scale) {
    std::scoped_lock lock(lock_);
    scale_ = scale;
}

void CInStream::Write(std::span<const int16_t> samples) {
    std::unique_lock lock(lock_);
    while (!samples.empty()) {
        room_.wait(lock, [this] {
            return !running_ || queue_.GetSize() + voiceBlock <= BUF_STREAM_SAMPLES;
        });
        if (!running_) return;
        const size_t count = std::min(samples.size(), SamplesFor(voiceBlock));
        queue_.Write(samples.first(count));
        samples = samples.subspan(count);
    }
}

void CInStream::MixInto(std::span<int16_t> block, bool replace) {
    std::scoped_lock lock(lock_);
    if (!running_) return;
    while (source_ && queue_.GetSize() < block.size()) {
        std::vector<int16_t> pulled(SamplesFor(block.size()));
        pulled.resize(std::min(source_(pulled), pulled.size()));
        if (pulled.empty()) break;
        queue_.Write(pulled);
    }

    std::vector<int16_t> own(block.size());
    queue_.Read(own);
    if (replace) std::ranges::fill(block, 0);
    mixInto(block, own, scale_);
    room_.notify_all();
}

size_t CInStream::SamplesFor(size_t converted) const {
    return converted * format_.rate / soundRate * format_.channels;
}
