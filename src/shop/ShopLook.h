#pragma once

#include <vector>

#include "api/shop/LXShopCartData.h"
#include "app/views/PlainLook.h"
#include "app/views/ValueText.h"

class LXViewController;

namespace shop {

using namespace plain;

std::vector<ui::NamedPicture> pictures();

/// An outlined button of an order; the main one is blue.
ui::Button* addPill(ui::View* parent, const QString& title, bool isMain,
                    std::function<void()> onTap);
/// The bar item that follows a link of the service; none without a link.
void showLinkInBar(LXViewController* screen, const QString& title, const QString& url);
/// "合计：" and the amount in red.
ui::StyledText sum(const QString& caption, const QString& amount);
bool isPriced(const QList<LXShopCartData>& goods); // false while a price is missing
/// The amount as a text, which says when it isn't known.
QString amountText(Money amount, const QList<LXShopCartData>& countedFrom);
void addGoods(Form& form, const QString& name, const QString& price, std::function<void()> onTap);

} // namespace shop
