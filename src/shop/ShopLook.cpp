/*
 * Holds the pieces that the shop's pages share: outlined buttons, the bar's link, rows for goods
 * and the way amounts are written. An amount is shown as a number only if each of the goods behind
 * it has a price; otherwise the text says that it is yet to be confirmed.
 */
#include "shop/ShopLook.h"

#include <algorithm>

#include "app/LXViewController.h"
#include "app/Links.h"
#include "platform/core/Text.h"

namespace shop {

// The button starts at the parent's origin with 80 x 30, and the caller moves it into place.
ui::Button* addPill(ui::View* parent, const QString& title, bool isMain,
                    std::function<void()> onTap) {
    auto* button = parent->add<ui::Button>(QRectF(0, 0, 80, 30), title, ui::systemFont(13),
                                           isMain ? artwork::blue : artwork::darkGray);
    button->setBorder(1, isMain ? artwork::blue : artwork::paleGray);
    button->setCornerRadius(4);
    button->onTap = std::move(onTap);
    return button;
}

void showLinkInBar(LXViewController* screen, const QString& title, const QString& url) {
    // A blank link leaves the bar's right items as they are.
    if (platform::isBlank(url)) return;
    screen->setRightItems({newBarItem(title, [screen, url] { openLink(url, screen); })});
}

ui::StyledText sum(const QString& caption, const QString& amount) {
    ui::StyledText text(caption, ui::systemFont(14), artwork::ink);
    text.append(amount, {.font = ui::systemFont(16), .color = artwork::priceRed});
    text.alignment = ui::Alignment::Right;
    return text;
}

bool isPriced(const QList<LXShopCartData>& goods) {
    // True for an empty list too, so the amount for no goods is written as a number.
    return std::ranges::all_of(goods, Money::isAmount, &LXShopCartData::price);
}

QString amountText(Money amount, const QList<LXShopCartData>& countedFrom) {
    // A single price that is no amount hides the whole sum, which would be too low without it.
    return isPriced(countedFrom) ? "¥" + amount.text() : "待确认";
}

void addGoods(Form& form, const QString& name, const QString& price, std::function<void()> onTap) {
    auto* row = form.addRow(66);
    // The 16 beyond both margins keep long names clear of the arrow.
    const double room = row->width() - 2 * margin - 16;
    addText(row, {margin, 11, room, 22}, name, 15);
    addText(row, {margin, 36, room, 20}, priceText(price), 14, artwork::priceRed);
    addArrow(row);
    row->onTap = std::move(onTap);
}

} // namespace shop
