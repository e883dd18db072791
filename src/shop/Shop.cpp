/*
 * Connects the shop with the rest of the application: its pictures become available by name, its
 * routes get their screens, and the application's signal for purchases reaches the store observer.
 * Screens are registered by type here, against the route that opens each.
 */
#include "shop/Shop.h"

#include "app/AppDelegate.h"
#include "shop/LXCouponListViewController.h"
#include "shop/LXOrderAddViewController.h"
#include "shop/LXOrderDetailViewController.h"
#include "shop/LXOrderListViewController.h"
#include "shop/LXShoppingCartViewController.h"
#include "shop/LXStoreObserver.h"
#include "shop/ShopLook.h"

void addShop(AppDelegate& delegate) {
    ui::addPictures(shop::pictures());
    screens::add<routes::Cart, LXShoppingCartViewController>();
    screens::add<routes::OrderForm, LXOrderAddViewController>();
    screens::add<routes::Orders, LXOrderListViewController>();
    screens::add<routes::OrderDetail, LXOrderDetailViewController>();
    screens::add<routes::Coupons, LXCouponListViewController>();
    delegate.startPostIAPData.connect(&delegate, LXStoreObserver::startPostIAPData);
}
