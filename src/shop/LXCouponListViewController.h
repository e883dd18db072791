#pragma once

#include <functional>
#include <optional>

#include "api/shop/LXCouponListCommand.h"
#include "app/LXViewController.h"
#include "app/PagedList.h"
#include "platform/view/text/TextInput.h"

/// Coupons: the student's own with the field for a code, the expired ones, or those that an order
/// can use.
class LXCouponListViewController : public LXViewController,
                                   public ui::TableDataSource,
                                   public ui::TableDelegate {
public:
    struct Expired {};
    struct Picking {
        QList<LXShopCartData> goods;
        QString pickedId;
        /// Nothing: without a coupon, also when the picked one can't be used any more.
        std::function<void(const std::optional<LXCouponData>&)> onPick;
    };

    LXCouponListViewController() = default;
    explicit LXCouponListViewController(Expired) : showsExpired_(true) {}
    explicit LXCouponListViewController(Picking picking) : picking_(std::move(picking)) {}

    void viewDidLoad() override;
    void load() override { list_->refresh(); }

    int numberOfRows(ui::TableView&, int) override { return int(list_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

private:
    void addCodeBar();
    void addBottomButton(const QString& title, std::function<void()> onTap);
    QList<LXCouponData> rowsOf(const LXCouponListData& coupons);
    void pick(const std::optional<LXCouponData>& coupon);
    void addCode();

    bool showsExpired_ = false;
    std::optional<Picking> picking_;
    ui::TextField* code_ = nullptr;
    std::optional<PagedList<LXCouponData, LXCouponListCommand_output>> list_;
};
