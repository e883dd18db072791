/*
 * Draws the pictures of the comment screens in code and lists them by name and size, and opens a
 * thumbnail in large. Each drawing function uses coordinates within the size that pictures()
 * states for it, so the two have to be changed together.
 */
#include "comments/CommentLook.h"

#include "platform/view/base/Window.h"
#include "ui/Artwork.h"
#include "ui/LXFullScreenImageView.h"

using namespace artwork;

namespace {

void cross(QPainter& p, int) {
    stroke(p, gray, 1.4);
    p.drawLine(QLineF(1, 1, 13, 13));
    p.drawLine(QLineF(13, 1, 1, 13));
}

void camera(QPainter& p, int) {
    QPainterPath body;
    body.addRoundedRect(QRectF(1, 4.5, 24, 16.5), 3, 3);
    QPainterPath top;
    top.addRoundedRect(QRectF(8, 1, 10, 8), 2, 2);
    stroke(p, QColor(128, 128, 128), 1.4);
    // Uniting the shapes drops the lines where they overlap, between 4.5 and 9 from the top, and
    // leaves one outline.
    p.drawPath(body.united(top));
    p.drawEllipse(QPointF(13, 12.5), 4.4, 4.4);
}

void pencil(QPainter& p, int) {
    stroke(p, gray, 1);
    p.drawPolygon(QPolygonF({{1, 11}, {1.7, 8}, {8.7, 1}, {11, 3.3}, {4, 10.3}}));
    p.drawLine(QLineF(7, 11.2, 11.5, 11.2));
}

void landscape(QPainter& p, int) {
    p.fillRect(QRectF(0, 0, 100, 100), mist);
    fill(p, paleGray);
    p.drawPolygon(QPolygonF({{26, 66}, {43, 43}, {54, 57}, {62, 49}, {75, 66}}));
    p.drawEllipse(QPointF(65, 37), 5, 5);
}

} // namespace

std::vector<ui::NamedPicture> comments::pictures() {
    return {
        {"study_comment_close", {14, 14}, cross},
        {"icon_threads_camera", {26, 22}, camera},
        {"dayi_ask", {12, 12}, pencil},
        {"study_dayi_default", {100, 100}, landscape},
    };
}

void comments::showLarge(const ui::ImageView& thumbnail, const QString& url) {
    // The overlay gets the picture already at hand, the whole screen as its goal and the
    // thumbnail's present place as its start; the address comes last.
    ui::Window::shared().addOverlay<LXFullScreenImageView>(
        &thumbnail, thumbnail.image(), QRectF({0, 0}, ui::screenSize()),
        thumbnail.convertTo(nullptr, thumbnail.bounds()), url);
}
