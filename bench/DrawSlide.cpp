/*
 * Times pages of slides in three ways: drawn again by a player that is already open, replayed as
 * plain painter calls, and opened and drawn from the start. For the replay, a paint device that is
 * its own engine records one drawing of the player as a list of closures, which then run on an
 * image without the player. The viewport, the images and the recorder share one size, so that all
 * of them draw the same pixels.
 */
#include <benchmark/benchmark.h>

#include <QImage>
#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>

#include "kit/canvas/PainterCanvas.h"
#include "kit/page/SwfPlayerBase.h"
#include "support/Slides.h"

// A full slide at a phone's resolution through the player, beside the same paths and pictures drawn
// straight with a painter. The goal is at most 1.3 times.

namespace {

constexpr QSize size(1125, 844);

std::unique_ptr<SwfPlayerBase> playerWith(int64_t page) {
    auto player = CreateSwfPlayer();
    player->SetViewport(0, 0, size.width(), size.height());
    player->OpenFile(sampleSlide("page" + std::to_string(page) + ".swf"), "", 1);
    return player;
}

/// Keeps what reaches a paint device as ready-made calls of a painter.
class Recorder final : public QPaintDevice, public QPaintEngine {
public:
    // Claims every feature, so that QPainter hands paths, pens and brushes over as they are and
    // does not emulate them by other calls.
    Recorder() : QPaintEngine(AllFeatures) {}

    std::vector<std::function<void(QPainter&)>> calls;

private:
    // The recorder is device and engine in one, and Qt asks for the engine through a const method.
    QPaintEngine* paintEngine() const override { return const_cast<Recorder*>(this); }
    int metric(PaintDeviceMetric metric) const override {
        // Qt divides this value by the same scale, so it stands for a ratio of 1. A plain 1 would
        // make it nearly 0.
        if (metric == PdmDevicePixelRatioScaled) return int(devicePixelRatioFScale());
        return metric == PdmWidth ? size.width() : metric == PdmHeight ? size.height() : 1;
    }
    bool begin(QPaintDevice*) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }
    // Nothing to keep here: the draw methods read the state from painter() when they are called.
    void updateState(const QPaintEngineState&) override {}
    void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}

    void drawPath(const QPainterPath& path) override {
        // Holds copies of the state, since the painter has moved on by the time of the replay. A
        // path with a pen is replayed as a stroke, one without as a fill.
        calls.emplace_back([path, transform = painter()->transform(), pen = painter()->pen(),
                            brush = painter()->brush()](QPainter& painter) {
            painter.setTransform(transform);
            if (pen.style() == Qt::NoPen) painter.fillPath(path, brush);
            else painter.strokePath(path, pen);
        });
    }
    void drawRects(const QRect* rects, int) override {
        calls.emplace_back(
            [rect = *rects](QPainter& painter) { painter.fillRect(rect, Qt::white); });
    }
    void drawImage(const QRectF& target, const QImage& image, const QRectF& source,
                   Qt::ImageConversionFlags) override {
        calls.emplace_back(
            [target, image, source, transform = painter()->transform()](QPainter& painter) {
                painter.setTransform(transform);
                painter.drawImage(target, image, source);
            });
    }
};

void render(SwfPlayerBase& player, QPaintDevice* device) {
    // The painter ends when this returns, which leaves the device free for the next painter.
    QPainter painter(device);
    PainterCanvas canvas(painter);
    player.Render(canvas);
}

void throughThePlayer(benchmark::State& state) {
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    const auto player = playerWith(state.range(0));
    // One drawing ahead of the loop keeps work that only the first one does out of the figures.
    render(*player, &image);
    for ([[maybe_unused]] auto run : state) render(*player, &image);
}

void straight(benchmark::State& state) {
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    const auto player = playerWith(state.range(0));
    Recorder recorder;
    // The player draws only this once; the loop replays what it drew.
    render(*player, &recorder);
    for ([[maybe_unused]] auto run : state) {
        QPainter painter(&image);
        // The recorded calls carry no render hints, so they are set here for all of them.
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        for (const auto& call : recorder.calls) call(painter);
    }
}

void openAndDraw(benchmark::State& state) {
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    // The player is a temporary, so each turn counts its opening, its drawing and its end.
    for ([[maybe_unused]] auto run : state) render(*playerWith(state.range(0)), &image);
}

void pages(benchmark::internal::Benchmark* measurement) {
    // The argument arrives as state.range(0) and picks the file, 3 for page3.swf. The time of the
    // whole process counts, with that of its other threads.
    measurement->ArgName("page")->Arg(1)->Arg(3)->Arg(6)->MeasureProcessCPUTime()->Unit(
        benchmark::kMillisecond);
}

BENCHMARK(throughThePlayer)->Apply(pages);
BENCHMARK(straight)->Apply(pages);
BENCHMARK(openAndDraw)->Apply(pages);

} // namespace

BENCHMARK_MAIN();
