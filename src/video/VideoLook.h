#pragma once

#include "app/views/PlainLook.h"
#include "platform/view/scroll/TableView.h"
#include "ui/KSimpleProgressView.h"

/// What the screens of recorded lessons share.
namespace video {

inline const QColor actionBlue(50, 161, 240);

std::vector<ui::NamedPicture> pictures();

ui::ImageView* addPicture(ui::View* parent, const QString& name, double centerY);
ui::Button* addBarButton(ui::View* bar, const QRectF& frame, const QString& title, double fontSize,
                         const QColor& background, std::function<void()> onTap);
/// A box at the left of a row, hidden at first. A tap toggles it.
ui::Button* addSelectButton(ui::View* row, double rowHeight, std::function<void(bool)> onSelect);

/// The title of a chapter above its lessons.
class ChapterHeader : public ui::View {
public:
    ChapterHeader(double height, double fontSize, const QColor& line);
    ui::Label* const title;
};

} // namespace video
