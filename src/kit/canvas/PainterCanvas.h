#pragma once

#include <QRectF>
#include <vector>

#include "kit/page/Canvas.h"

class QPainter;
class QPainterPath;

/// Draws pages with a painter, in the painter's units and within its clip, anti-aliased at the
/// resolution of its device. Made for one Render; afterwards the painter is as it was.
///
///     PainterCanvas canvas(painter);
///     player->Render(canvas);
class PainterCanvas final : public page::Canvas {
public:
    explicit PainterCanvas(QPainter& painter);
    ~PainterCanvas();
    PainterCanvas(const PainterCanvas&) = delete;
    PainterCanvas& operator=(const PainterCanvas&) = delete;

    void clear(page::Colour colour) override;
    void fillPath(const page::PlacedPath& path, const page::Fill& fill,
                  const page::ColourTransform& colours) override;
    void strokePath(const page::PlacedPath& path, const page::Stroke& stroke,
                    const page::Fill& fill, const page::ColourTransform& colours) override;
    void pushClip(std::span<const page::PlacedPath> paths) override;
    void popClip() override;

private:
    void place(const page::Matrix& matrix);
    QPainterPath withoutSeams(const QPainterPath& path, bool isOpaque);
    float pixelsPerUnit() const; // of the path that was placed last

    QPainter& painter_;
    page::Matrix base_;         // the painter's own transform
    std::vector<QRectF> boxes_; // that were filled, in pixels
};
