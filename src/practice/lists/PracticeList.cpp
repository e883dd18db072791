/*
 * Lays out a row from both ends towards the middle: pictures and the mark push left onwards, the
 * pencil and the state pull right back. The title is added last because it takes the width that
 * remains. Earlier subviews are removed first, as table cells are reused.
 */
#include "practice/lists/PracticeList.h"

using namespace practice;

void PracticeCell::fill(const Content& row) {
    auto* view = content();
    view->removeAllSubviews();
    double left = margin + row.indent;
    double right = ui::screenWidth() - margin;
    // Centres a view in the row and moves left past it: a mark 44 wide placed at 16 makes the next
    // view start at 72.
    const auto lead = [&](ui::View* first) {
        first->setOrigin({left, (rowHeight - first->height()) / 2});
        left = first->right() + 12;
    };

    if (!row.picture.isNull()) lead(view->add<ui::ImageView>(row.picture));
    if (!row.pictureUrl.isNull()) {
        auto* picture = view->add<ui::ImageView>(QRectF(0, 0, 36, 36));
        picture->setCornerRadius(10);
        picture->setWebImage(row.pictureUrl, ui::Image::solid(artwork::mist));
        lead(picture);
    }
    if (!row.mark.isEmpty()) {
        auto* mark =
            addText(view, {0, 0, 44, 44}, row.mark, 13, artwork::blue, ui::Alignment::Center);
        mark->setLines(2);
        mark->setBackgroundColor(artwork::mist);
        mark->setCornerRadius(6);
        lead(mark);
    }

    if (row.onPencil) {
        auto* pencil = view->add<ui::Button>(QRectF(ui::screenWidth() - 54, 0, 54, rowHeight));
        pencil->setImage(ui::Image::named("practice_pencil"));
        pencil->onTap = row.onPencil;
        right = pencil->left();
    }
    const bool hasDetail = !row.detail.isEmpty();
    // A title without a detail is centred, at (68 - 22) / 2 = 23.
    const double top = hasDetail ? 12 : (rowHeight - 22) / 2;
    // Added before the state narrows right, so the detail keeps the full width below it.
    if (hasDetail) addText(view, {left, 38, right - left, 18}, row.detail, 12, artwork::gray);
    if (!row.state.isEmpty()) {
        auto* state = addText(view, {}, row.state, 12, row.stateColor);
        const double width = state->sizeThatFits({right, 22}).width();
        state->setFrame(right - width, top, width, 22);
        right = state->left() - 8;
    }
    addText(view, {left, top, right - left, 22}, row.title, 15);
}
