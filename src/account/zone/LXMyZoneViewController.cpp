/*
 * Fills the account tab with its menu and connects the header and rows to the screens they open.
 * Taps are also counted as usage events. The table has to be created before its callbacks, rows
 * and observers are set, since all of them work on it.
 */
#include "account/zone/LXMyZoneViewController.h"

#include "account/AccountLook.h"
#include "account/zone/LXProfileViewController.h"
#include "account/zone/LXSettingViewController.h"
#include "api/client/UserDataCenter.h"
#include "api/misc/LXStartupCommand.h"
#include "app/Usage.h"
#include "app/routes/AccountRoutes.h"
#include "app/routes/CourseRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "app/routes/VideoRoutes.h"

void LXMyZoneViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("我的");
    myZoneTableView_ = plain::addFilling<LXMyZoneTableView>(view());
    myZoneTableView_->onSettings = [this] {
        countEvent("ucenter", "action", "设置");
        pushWithoutTabBar(std::make_shared<LXSettingViewController>());
    };
    myZoneTableView_->onProfile = [this] {
        countEvent("ucenter", "action", "个人资料");
        pushWithoutTabBar(std::make_shared<LXProfileViewController>());
    };
    addData();
    // Either notice refreshes the whole header, so a new name or portrait appears without
    // reopening the tab.
    for (const auto name : {userUpdatedNotify, uploadAvatarNotify})
        platform::observe(this, name, [this] { myZoneTableView_->updateMyzoneHeaderView(); });
}

void LXMyZoneViewController::addData() {
    using Row = LXMyZoneTableViewCell::Row;
    // The row keeps a copy of its route, and the screen is made from it at each tap, not when the
    // menu is built.
    const auto row = [this](const QString& title, const QString& image, auto route) {
        return Row{title, image, [=, this] {
                       pushWithoutTabBar(screens::make(route));
                       countEvent("ucenter", "ucenter", title);
                   }};
    };
    QList<Row> shop{row("购物车", "icon_user_cart", routes::Cart{}),
                    row("我的订单", "icon_user_myorder", routes::Orders{})};
    // The coupon row is left out when iospay is set. This is decided once, while the view loads; a
    // later change of the flag doesn't alter the menu.
    if (!LXStartupCommand::defaultCommand().output->iospay)
        shop << row("优惠券", "icon_user_coupon", routes::Coupons{});
    // Two sections: study rows first, then the shop rows gathered above.
    myZoneTableView_->setRows({{row("考试科目", "icon_user_subject", routes::ChangeSubject{}),
                                row("课程缓存", "icon_user_cache", routes::CachedCourses{}),
                                row("我的答疑", "icon_user_myquestion", routes::MyQuestions{})},
                               shop});
}
