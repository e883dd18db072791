#include "app/TipsView.h"

#include <QPointer>

#include "app/views/PlainLook.h"
#include "platform/view/base/Animation.h"
#include "platform/view/controls/Button.h"
#include "platform/view/text/Label.h"

using namespace std::chrono_literals;
using platform::Clock;

static constexpr double fadeSeconds = 0.5;

Tips Tips::of(Type type) {
    static const Tips presets[] = {
        {"网络链接失败，页面跑丢啦", "点击加载重试", "icon_neterror"},
        {"这里什么都没有", "", "icon_null"},
        {"出错啦", "你访问的页面不存在", "icon_error"},
        {"购物车是空的很寂寞", "快去选课中心挑选商品吧", "icon_cartnull"},
        {"您暂时没有课程缓存", "缓存课程，流量不再阻碍求知", "icon_coursenull"},
    };
    return presets[type];
}

TipsView::TipsView(const Tips& tips, const QSizeF& room, std::function<void()> onTouch)
    : ScrollView({0, 0, room.width(), 100}) {
    auto* page = add<ui::Control>(bounds());
    page->onTap = std::move(onTouch);

    const auto empty = Tips::of(Tips::Empty);
    auto* image = page->add<ui::ImageView>(
        ui::Image::named(tips.imageName.isNull() ? empty.imageName : tips.imageName));
    image->setCenterX(width() / 2);
    auto* words = page->add<ui::View>();
    words->setTouchable(false);
    const auto addLine = [&](double top, const QString& text, const QColor& color, double size) {
        // A little higher than the text's own 14 points, so that no letter is cut.
        const double spare = 4;
        const double room = width() - 2 * plain::margin;
        auto* label = plain::addText(words, {plain::margin, top - spare, room, 14 + 2 * spare},
                                     text, size, color, ui::Alignment::Center);
        label->setLines(0);
        const double oneLine = std::ceil(ui::measure(text, label->font()).height());
        label->setHeight(label->height() + label->heightForWidth(room) - oneLine);
        return label->bottom() - spare;
    };
    const double titleBottom =
        addLine(0, tips.title.isNull() ? empty.title : tips.title, artwork::ink, 16);
    const double hintBottom = addLine(titleBottom + 10, tips.hint, artwork::gray, 12);
    words->setFrame(0, image->bottom() + 30, width(), hintBottom + 10);
    if (words->bottom() > room.height()) { // the words matter more
        image->setHidden(true);
        words->setY(10);
    }

    page->setHeight(words->bottom());
    setContentSize(page->size());
    setHeight(std::min(page->height(), room.height()));
    setY(std::max(0.0, (room.height() - height()) / 2 - 32));
}

LoadingView::LoadingView() : ImageView(QRectF(0, 0, 120, 140)) {
    // The last view still lives if it was removed just now. Then this one goes on in its place, so
    // that a page that loads in several steps says so all the time.
    static QPointer<LoadingView> last;
    static Clock::time_point start;
    if (!last || last->superview()) start = Clock::now() + 300ms;
    last = this;
    setFrames(artwork::frames("loading_", 4), 0.14);
    setAlpha(0);
    delay_.once(std::max<Clock::duration>(start - Clock::now(), 0ms), [this, from = start] {
        if (!superview()) return; // removed in this very moment
        setCenter(superview()->bounds().center());
        startAnimating();
        // An answer that comes just now would let it flash, so it comes little by little.
        const std::chrono::duration<double> delay = from - Clock::now();
        ui::animate(fadeSeconds, [this] { setAlpha(1); }, {.delay = delay.count()});
    });
}
