#pragma once

#include <QSizeF>
#include <vector>

#include "kit/page/Canvas.h"

class QPainter;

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
    float pixelsPerUnit() const; // of the path that was placed last

    QPainter& painter_;
    page::Matrix base_; // the painter's own transform
    /// The page's size in pixels, for each clip. None within slanting or curved edges, which only
    /// smooth fills keep to.
    std::vector<QSizeF> pages_;
};
