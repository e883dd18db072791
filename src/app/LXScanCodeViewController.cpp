/*
 * Shows the camera's frames behind a square window and searches them for a code in the background,
 * one at a time. Appearing starts the camera and the moving line, disappearing stops both. The
 * first text found stops them too and goes to openLink(), so reading begins again only when the
 * screen next appears.
 */
#include "app/LXScanCodeViewController.h"

#include "app/Links.h"
#include "app/views/PlainLook.h"
#include "platform/core/Device.h"
#include "platform/media/QrCode.h"
#include "platform/view/base/Animation.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/text/Label.h"

namespace {

// Sets both the timer and the animation, so that one sweep ends as the next begins.
constexpr double sweepSeconds = 1.5;

/// The part of the camera's picture that is searched for a code.
QImage middle(const QImage& frame) {
    // A frame of 1000 by 2000 gives the part from (150, 480) that is 700 wide and 1400 high.
    return frame.copy(int(0.15 * frame.width()), int(0.24 * frame.height()),
                      int(0.7 * frame.width()), int(0.7 * frame.height()));
}

} // namespace

void LXScanCodeViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("扫一扫");
    view()->setBackgroundColor(Qt::black);
    preview_ = view()->add<ui::PictureSurface>();
    preview_->setContentMode(ui::ContentMode::Fill);
    preview_->setClips(true);
    camera_.onFrame = [this](const QImage& frame) { captureOutput(frame); };
    camera_.onFailure = [this] { goWithoutCamera(); };
    if (!platform::Device::current().hasCamera) goWithoutCamera();
    addScanView();
    addRoundView();
}

void LXScanCodeViewController::goWithoutCamera() {
    // Remembered, so that startReading() leaves the camera alone each time the screen appears; the
    // line still moves.
    hasCamera_ = false;
    ui::show(this, ui::Alert{.title = "提示", .message = "此设备不支持扫描", .buttons = {"确定"}});
}

void LXScanCodeViewController::addScanView() {
    box_ = preview_->add<ui::ImageView>(ui::Image::named("scanFrame"));
    box_->setContentMode(ui::ContentMode::Fill);
    box_->setBorder(1, Qt::white);
    line_ = box_->add<ui::ImageView>(ui::Image::named("qr_scan_line"));
    hint_ = plain::addText(view(), {}, "请将条形码/二维码放入扫描区域内", 14, Qt::white,
                           ui::Alignment::Center);
}

void LXScanCodeViewController::addRoundView() {
    for (auto*& dimmed : dimmed_) {
        dimmed = preview_->add<ui::View>();
        dimmed->setBackgroundColor(ui::rgb(0, 0, 0, 0.5));
    }
}

void LXScanCodeViewController::viewDidLayout() {
    const double width = view()->bounds().width();
    const double height = view()->bounds().height();
    preview_->setFrame(view()->bounds());
    // In a view of 400 by 800 the box is a square of 280 at (60, 192). The dimmed strips around it
    // are 192 high above, 60 wide on both sides and 328 high below.
    box_->setFrame(0.15 * width, 0.24 * height, 0.7 * width, 0.7 * width);
    line_->setFrame(0, 0, box_->width(), 4);
    hint_->setFrame(0, box_->bottom() + 10, width, 21);
    dimmed_[0]->setFrame(0, 0, width, box_->y());
    dimmed_[1]->setFrame(0, box_->y(), box_->x(), box_->height());
    // The box is centred, so its left margin is also the width of the strip on the right.
    dimmed_[2]->setFrame(box_->right(), box_->y(), box_->x(), box_->height());
    dimmed_[3]->setFrame(0, box_->bottom(), width, height - box_->bottom());
}

void LXScanCodeViewController::viewWillAppear(bool animated) {
    LXViewController::viewWillAppear(animated);
    startReading();
}

void LXScanCodeViewController::viewWillDisappear(bool animated) {
    stopReading();
    LXViewController::viewWillDisappear(animated);
}

void LXScanCodeViewController::startReading() {
    if (hasCamera_) camera_.start();
    timer_.every(std::chrono::milliseconds(int(sweepSeconds * 1000)), [this] { moveScanLine(); });
    platform::later(this, [this] { moveScanLine(); }); // once the box has its size
}

void LXScanCodeViewController::stopReading() {
    camera_.stop();
    timer_.stop();
}

void LXScanCodeViewController::moveScanLine() {
    // Jumps back to the top unseen; only the way down is animated.
    ui::withoutAnimation([this] { line_->setY(0); });
    ui::animate(sweepSeconds, [this] { line_->setBottom(box_->height()); });
}

void LXScanCodeViewController::captureOutput(const QImage& frame) {
    preview_->showPicture(frame);
    // Every frame is shown, but those that arrive during a search are not searched. They aren't
    // queued either, so a slow search can't fall behind the camera.
    if (std::exchange(isSearching_, true)) return;
    const auto text = std::make_shared<QString>();
    platform::inBackground([text, frame] { *text = platform::readQrCode(middle(frame)); },
                           weakly(this, [this, text] {
                               isSearching_ = false;
                               // A search may end after the screen was left or reading was
                               // stopped; its result is then dropped.
                               if (!text->isNull() && camera_.isRunning()) dealWithResult(*text);
                           }));
}

void LXScanCodeViewController::dealWithResult(const QString& text) {
    stopReading();
    openLink(text, this);
}
