#include "app/LXViewController.h"

#include <utility>

#include "platform/core/Callback.h"
#include "platform/kits/Partners.h"
#include "platform/view/text/Label.h"
#include "ui/LXFont.h"

namespace {

struct Tips {
    const char* picture;
    const char* title;
    const char* hint;
};
constexpr Tips presets[] = {
    {"icon_neterror", "网络链接失败，页面跑丢啦", "点击加载重试"},
    {"icon_null", "这里什么都没有", ""},
    {"icon_error", "出错啦", "你访问的页面不存在"},
    {"icon_cartnull", "购物车是空的很寂寞", "快去选课中心挑选商品吧"},
    {"icon_coursenull", "您暂时没有课程缓存", "缓存课程，流量不再阻碍求知"},
};

platform::Analytics& analytics() { return *platform::Partners::shared().analytics; }

} // namespace

void LXViewController::viewDidLoad() { view()->setBackgroundColor(ui::rgb(238, 238, 238)); }

void LXViewController::viewWillAppear(bool) { analytics().pageBegins(pageName()); }
void LXViewController::viewWillDisappear(bool) { analytics().pageEnds(pageName()); }

QString LXViewController::pageName() const { return logPageName.isNull() ? title() : logPageName; }

void LXViewController::showTipsWithText(const QString& title, const QString& tipsText,
                                        const QString& imageName, ui::View* inView,
                                        std::function<void()> onTouch) {
    removeTipsView();
    onPressed_ = std::move(onTouch);

    const double width = inView->bounds().width();
    tips_ = inView->add<ui::Control>(QRectF(0, 0, width, 100));
    tips_->onTap = [this] { refreshView(); };

    const auto picture = ui::Image::named(imageName.isNull() ? "icon_null" : imageName);
    auto* image = tips_->add<ui::ImageView>(picture);
    image->setCenterX(width / 2);
    const auto addLine = [&](double top, const QString& text, const QColor& color, double size) {
        // A little higher than the text's own 14 points, so that no letter is cut.
        const double room = 4;
        auto* label =
            tips_->add<ui::Label>(QRectF(0, top - room, width, 14 + 2 * room), text,
                                  lx_systemFontOfSize(size), color, ui::Alignment::Center);
        return label->bottom() - room;
    };
    const double titleBottom = addLine(
        image->bottom() + 30, title.isNull() ? "这里什么都没有" : title, ui::rgb(51, 51, 51), 16);
    const double hintBottom = addLine(titleBottom + 10, tipsText, ui::rgb(153, 153, 153), 12);

    tips_->setHeight(hintBottom + 10);
    tips_->setCenterY(inView->bounds().height() / 2 - 32);
}

void LXViewController::showTipsViewWithType(TipsType type, ui::View* inView,
                                            std::function<void()> onTouch) {
    const auto& preset = presets[type];
    showTipsWithText(preset.title, preset.hint, preset.picture, inView, std::move(onTouch));
}

void LXViewController::removeTipsView() {
    if (tips_) std::exchange(tips_, nullptr)->removeFromSuperview();
}

void LXViewController::refreshView() { call(onPressed_); }

void LXViewController::showLoadingAnimationInView(ui::View* view) {
    if (loading_ && loading_->superview() != view) removeAnimationView();
    if (!loading_) {
        std::vector<ui::Image> frames;
        for (int frame = 1; frame <= 4; ++frame)
            frames.push_back(ui::Image::named(QString("loading_%1").arg(frame)));
        loading_ = view->add<ui::ImageView>(QRectF(0, 0, 120, 140));
        loading_->setFrames(std::move(frames), 0.14);
        loading_->startAnimating();
    }
    loading_->setCenter(view->bounds().center());
}

void LXViewController::removeAnimationView() {
    if (loading_) std::exchange(loading_, nullptr)->removeFromSuperview();
}

void LXViewController::setCanDragBack(bool canDragBack) {
    canDragBack_ = canDragBack;
    if (navigation())
        navigation()->setEdgeSwipe(canDragBack && navigation()->screens().size() >= 2);
}

void LXViewController::pushView(const ui::ScreenRef& screen) {
    if (navigation()) navigation()->push(screen);
}

void LXViewController::popView() {
    if (navigation()) navigation()->pop();
}

void LXViewController::popViewWithoutAnimation() {
    if (navigation()) navigation()->pop(false);
}

void LXViewController::popView(ui::Screen* screen, bool animated) {
    if (navigation()) navigation()->popTo(screen, animated);
}

void LXViewController::popToSelf(bool animated) { popView(this, animated); }
