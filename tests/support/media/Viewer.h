/*
 * Surrounds a CVmVideoEngine with cameras, a network and a screen that a test controls. The engine
 * gets its Platform objects from the Viewer; StartCapture() leaves the engine's data sink in
 * camera, where pictures can be fed in, and outgoing packets collect in sent, from where they can
 * go to the receive() of another Viewer. Screen is a renderer that may be called on one thread and
 * looked at from another.
 */
#pragma once

#include <atomic>
#include <mutex>
#include <thread>
#include <vector>

#include "kit/base/codec/IColorSpaceZoom.h"
#include "kit/base/core/CDataPackage.h"
#include "kit/media/video/CVmVideoEngine.h"

/// Keeps the last picture that it was given.
class Screen final : public IRenderer {
public:
    struct Picture {
        VideoRenderFormat format;
        std::vector<uint8_t> bytes;
    };

    int RenderFrame(const VideoRenderFormat& format, std::span<const uint8_t> data) override {
        std::scoped_lock lock(lock_);
        last_ = {format, {data.begin(), data.end()}};
        // Raised after the picture is stored, so whoever sees the new count gets this picture or a
        // later one from last().
        ++count;
        return 0;
    }
    Picture last() {
        std::scoped_lock lock(lock_);
        // Returns a copy made under the lock, which a next frame can't change.
        return last_;
    }

    std::atomic<int> count{0};

private:
    std::mutex lock_;
    Picture last_;
};

/// A video engine with cameras that the test feeds, and all that it tells its sink.
struct Viewer final : IVideoEngineSink {
    struct Packet {
        uint8_t type;
        std::string bytes;
    };

    explicit Viewer(uint64_t id, std::vector<std::string> names = {"front"})
        : cameras(std::move(names)) {
        // The source id keeps only the low 32 bits, while Init() gets the whole number.
        engine.SetSrcId(static_cast<uint32_t>(id));
        engine.Init(this, id);
    }

    void receive(uint64_t from, const Packet& packet) {
        engine.VideoData(packet.type, from, CDataPackage::Copy(packet.bytes));
    }

    int OnSendVideoData(uint8_t type, CDataPackage& package) override {
        // Refuses the packet with a result other than 0, and doesn't record it.
        if (networkFull) return 1;
        sent.push_back({type, package.FlattenPackage()});
        return 0;
    }
    void OnVideoCameraDeviceStatus(uint16_t value) override { status.push_back(value); }
    void OnCaptureParamChanged(int, int, int) override {}
    void SaveDefaultCamera(const std::string& guid) override { defaultCamera = guid; }
    void QueryDefaultCamera(std::string& guid) override { guid = defaultCamera; }

    // Each request creates a new Platform, but all of them share the camera list and the running
    // sink through the Viewer.
    struct Platform final : IAvDeviceEnum, VideoDeviceOperate {
        explicit Platform(Viewer& viewer) : viewer(viewer) {}
        int GetDeviceCount() override { return static_cast<int>(viewer.cameras.size()); }
        bool GetDeviceName(int index, std::string& name, std::string& guid) override {
            // Name and guid are the same text, so a camera named "broken" is listed like the
            // others and then fails in StartCapture().
            name = guid = viewer.cameras.at(index);
            return true;
        }
        int StartCapture(IVideoDataSink* sink, const std::string& guid, int, int, int) override {
            if (guid == "broken") return -1;
            viewer.camera = sink;
            if (viewer.filmsByItself) thread = std::jthread(film, sink);
            return 0;
        }
        int StopCapture() override {
            // Assigning an empty jthread asks the old one to stop and joins it, so film() makes no
            // more calls to the sink once this line is done.
            thread = {};
            viewer.camera = nullptr;
            return 1;
        }
        static void film(const std::stop_token& stop, IVideoDataSink* sink) {
            // NV12 takes 160 * 120 = 19200 bytes of brightness and half as many of colour, 28800
            // in all. 128 everywhere is a medium grey.
            const std::vector<uint8_t> grey(160 * 120 * 3 / 2, 128);
            for (; !stop.stop_requested();
                 std::this_thread::sleep_for(std::chrono::microseconds(50)))
                sink->OnVideoData({160, 120, ColorFormat::Nv12}, grey);
        }

        Viewer& viewer;
        std::jthread thread;
    };
    std::unique_ptr<IAvDeviceEnum> CreateVideoEnum() override {
        return std::make_unique<Platform>(*this);
    }
    std::unique_ptr<VideoDeviceOperate> CreateVideoDeviceOperate() override {
        return std::make_unique<Platform>(*this);
    }

    std::vector<std::string> cameras;
    std::string defaultCamera;
    IVideoDataSink* camera = nullptr; // while one runs
    bool filmsByItself = false;       // on a thread of its own, as a real one does
    bool networkFull = false;
    std::vector<Packet> sent;
    std::vector<int> status;
    // Declared last, so it is destroyed first, while the lists and cameras that its callbacks use
    // still exist.
    CVmVideoEngine engine;
};
