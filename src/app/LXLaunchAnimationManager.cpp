/*
 * Shows a white screen with a picture sequence in it, fades the logo in below and then calls the
 * function given to start(). The steps are chained by time: 1.8 s to the logo, 0.8 s of fading and
 * 0.5 s of rest, so the hand-over comes after about 3.1 s.
 */
#include "app/LXLaunchAnimationManager.h"

#include "platform/view/base/Animation.h"
#include "platform/view/base/Window.h"
#include "ui/Artwork.h"

using namespace std::chrono_literals;

static constexpr int frames = 36;
// 36 frames of 0.036 s take about 1.3 s, which leaves half a second before the logo comes.
static constexpr double secondsAFrame = 1.8 / 50;

void LXLaunchAnimationManager::start(std::function<void()> done) {
    done_ = std::move(done);

    auto& window = ui::Window::shared();
    window.setBackgroundColor(Qt::white);
    const auto screen = std::make_shared<ui::Screen>();
    window.setRoot(screen);
    auto* view = screen->view();

    auto pictures = artwork::frames("launchanimate_", frames);
    // Read before the pictures are moved away below.
    const auto size = pictures.back().size() / 2;
    animation_ = view->add<ui::ImageView>(QRectF({0, 0}, size), pictures.back());
    animation_->setCenter(
        {view->bounds().center().x(), view->bounds().center().y() - size.height()});
    animation_->setFrames(std::move(pictures), secondsAFrame, 1);
    animation_->startAnimating();

    platform::after(this, 1800ms, [this] { showLogo(); });
}

/// The logo is made only now: the first frame would wait for its fonts.
void LXLaunchAnimationManager::showLogo() {
    auto* logo =
        animation_->superview()->add<ui::ImageView>(ui::Image::named("launch_animate_logo"));
    logo->setCenterX(animation_->centerX());
    // Starts 35 below the animation and ends with its centre 20 below it: a logo 40 high rises by
    // 35.
    logo->setY(animation_->bottom() + 35);
    logo->setAlpha(0);
    ui::animate(
        this, 0.8,
        [&] {
            logo->setAlpha(1);
            logo->setCenterY(animation_->bottom() + 20);
        },
        [this] { platform::after(this, 500ms, [this] { done_(); }); });
}
