/*
 * Gives a picture a tap action that can be replaced. The private type Click marks the gesture
 * added here, so other gestures on the picture are left alone.
 */
#include "ui/ImageClick.h"

#include "platform/view/base/Gesture.h"

namespace {
struct Click : ui::TapGesture {
    using TapGesture::TapGesture;
};
} // namespace

void addImageClick(ui::ImageView& picture, std::function<void(ui::ImageView&)> action) {
    for (const auto& gesture : picture.gestures()) {
        if (!dynamic_cast<Click*>(gesture.get())) continue;
        picture.removeGesture(gesture.get());
        // There is at most one, as each call removes the old one before it adds its own.
        break;
    }
    picture.addGesture<Click>([&picture, action = std::move(action)] {
        if (action) action(picture);
    });
}
