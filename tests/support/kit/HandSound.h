#pragma once

#include <algorithm>
#include <deque>
#include <list>
#include <mutex>

#include "kit/sound/ISoundSystem.h"

/// The sound devices for as long as it lives. Time passes only in speak and hear, which call back
/// on the test's thread.
class HandSound final : public ISoundSystem {
public:
    HandSound() { Replace(this); }
    ~HandSound() override { Replace(nullptr); }

    bool hasSpeaker = true;
    bool hasMicrophone = true;
    bool isSlow = false; // what is opened is still sought

    bool isRecording() { return count(&Device::take) > 0; }
    bool isPlaying() { return count(&Device::fill) > 0; }

    /// Into every open microphone, which passes on whole blocks.
    void speak(std::span<const int16_t> samples) {
        std::scoped_lock lock(lock_);
        for (Device* device : devices_) {
            if (!device->take) continue;
            auto& waiting = device->samples;
            waiting.insert(waiting.end(), samples.begin(), samples.end());
            for (std::vector<int16_t> block(device->block); waiting.size() >= block.size();) {
                std::copy_n(waiting.begin(), block.size(), block.begin());
                waiting.erase(waiting.begin(), waiting.begin() + std::ssize(block));
                device->take(block);
            }
        }
    }

    /// The next samples of all open outputs together.
    std::vector<int16_t> hear(size_t count) {
        std::scoped_lock lock(lock_);
        std::vector<int16_t> heard(count);
        for (Device* device : devices_) {
            if (!device->fill) continue;
            while (device->samples.size() < count) {
                std::vector<int16_t> block(device->block);
                device->fill(block);
                device->samples.insert(device->samples.end(), block.begin(), block.end());
            }
            for (int16_t& sample : heard) {
                sample = static_cast<int16_t>(sample + device->samples.front());
                device->samples.pop_front();
            }
        }
        return heard;
    }

    std::vector<SoundDevice> GetOutputs() override {
        return std::vector<SoundDevice>(hasSpeaker ? 1 : 0, {"speaker", "hand speaker"});
    }
    std::vector<SoundDevice> GetInputs() override {
        return std::vector<SoundDevice>(hasMicrophone ? 1 : 0, {"microphone", "hand microphone"});
    }

    std::unique_ptr<ISoundStream> Play(const std::string&, size_t block, Fill fill) override {
        return hasSpeaker ? std::make_unique<Device>(*this, block, fill, nullptr) : nullptr;
    }
    std::unique_ptr<ISoundStream> Record(const std::string&, size_t block, Take take) override {
        return hasMicrophone ? std::make_unique<Device>(*this, block, nullptr, take) : nullptr;
    }

private:
    struct Device final : ISoundStream {
        Device(HandSound& owner, size_t block, Fill fill, Take take)
            : owner(owner), block(block), fill(std::move(fill)), take(std::move(take)) {
            std::scoped_lock lock(owner.lock_);
            owner.devices_.push_back(this);
        }
        ~Device() override {
            std::scoped_lock lock(owner.lock_);
            owner.devices_.remove(this);
        }

        ISoundStream::Device GetDevice() const override {
            using enum ISoundStream::Device;
            if (owner.isSlow) return Sought;
            return (take ? owner.hasMicrophone : owner.hasSpeaker) ? Open : None;
        }

        HandSound& owner;
        const size_t block;
        const Fill fill;
        const Take take;
        std::deque<int16_t> samples;
    };

    ptrdiff_t count(auto member) {
        std::scoped_lock lock(lock_);
        return std::ranges::count_if(devices_, [&](Device* one) { return bool(one->*member); });
    }

    std::recursive_mutex lock_;
    std::list<Device*> devices_;
};
