#pragma once

#include <functional>

#include "platform/view/controls/Button.h"
#include "platform/view/scroll/ScrollView.h"
#include "platform/view/text/Label.h"
#include "platform/view/text/TextInput.h"
#include "ui/Artwork.h"

class KSimpleProgressView;
namespace ui {
class ImageView;
}

/// What plain screens are put together from: texts, buttons, bars and forms.
namespace plain {

inline constexpr double margin = 15;
inline constexpr double gap = 10; // between cards
inline constexpr double rowHeight = 46;
inline constexpr double barHeight = 49;

ui::Label* addText(ui::View* parent, const QRectF& frame, const QString& text, double size,
                   const QColor& color = artwork::ink,
                   ui::Alignment alignment = ui::Alignment::Left);
ui::View* addFill(ui::View* parent, const QRectF& frame, const QColor& color);
void addArrow(ui::View* row);
/// Round, and filled by the picture of a person, whatever its shape.
ui::ImageView* addPortrait(ui::View* parent, const QRectF& frame);
/// A line from `left` to the screen's edge, just above `bottom`.
ui::View* addHairline(ui::View* parent, double left, double bottom,
                      const QColor& color = artwork::lineGray);
void addLine(ui::View* parent, double y); // from the margin on, just below y
KSimpleProgressView* addProgressBar(ui::View* parent, double left, double top, double width);
ui::Button* addFilled(ui::View* parent, const QRectF& frame, const QString& title,
                      std::function<void()> onTap);

struct BarItemLook {
    double fontSize = 15;
    QColor color = artwork::ink;
    double width = 70;
};
inline BarItemLook blueBarItem(double width = 70) { return {16, artwork::deepBlue, width}; }
ui::Button* newBarItem(const QString& title, std::function<void()> onTap,
                       const BarItemLook& look = {});

ui::View* addBottomBar(ui::View* page);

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
    void addLink(const QString& title, std::function<void()> onTap);
    ui::TextField* addField(const QString& caption, const QString& placeholder);
    ui::Button* addButton(const QString& title, bool isMain, std::function<void()> onTap);
    void addLines(const QStringList& lines); // small print; long lines wrap

private:
    double bottom_ = 0;
    bool beginsGroup_ = true;
};

} // namespace plain
