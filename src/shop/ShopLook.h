#pragma once

#include <functional>
#include <vector>

#include "platform/view/controls/Button.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/text/Label.h"
#include "ui/Artwork.h"

class LXViewController;

/// What the screens of the shop are put together from.
namespace shop {

inline constexpr double margin = 15;
inline constexpr double gap = 10; // between cards
inline constexpr double rowHeight = 46;
inline constexpr double goodsHeight = 66;
inline constexpr double barHeight = 49;
inline const QColor darkGray(102, 102, 102);

std::vector<ui::NamedPicture> pictures();

ui::Label* addText(ui::View* parent, const QRectF& frame, const QString& text, double size,
                   const QColor& color = artwork::ink,
                   ui::Alignment alignment = ui::Alignment::Left);
void addLine(ui::View* parent, double y);
/// An outlined button of an order; the main one is blue.
ui::Button* addPill(ui::View* parent, const QString& title, bool isMain,
                    std::function<void()> onTap);
ui::Button* addFilled(ui::View* parent, const QRectF& frame, const QString& title,
                      std::function<void()> onTap);
ui::Button* newBarItem(const QString& title, std::function<void()> onTap);
/// The bar item that follows a link of the service; none without a link.
void showLinkInBar(LXViewController* screen, const QString& title, const QString& url);
ui::View* addBottomBar(ui::View* page);
/// "合计：" and the amount in red.
ui::StyledText sum(const QString& caption, const QString& amount);

/// A view that fills a page, but for the room above and below it.
template <class V>
V* addFilling(ui::View* page, double above = 0, double below = 0) {
    auto* view = page->add<V>(page->bounds().adjusted(0, above, 0, -below));
    view->setStretch(ui::FlexibleWidth | ui::FlexibleHeight);
    view->setBackgroundColor(Qt::transparent);
    return view;
}

/// White rows one below the other, in groups.
class Form : public ui::ScrollView {
public:
    explicit Form(const QRectF& frame);

    void clear();
    void addGap();
    ui::Control* addBlank(double height); // a row without a look
    ui::Control* addRow(double height = rowHeight);
    /// A caption with a value on the right; with an action also an arrow.
    ui::Label* addValue(const QString& caption, const QString& value,
                        std::function<void()> onTap = {});
    void addLines(const QStringList& lines); // small print; long lines wrap
    void addGoods(const QString& name, const QString& price, std::function<void()> onTap);

private:
    double bottom_ = 0;
    bool beginsGroup_ = true;
};

} // namespace shop
