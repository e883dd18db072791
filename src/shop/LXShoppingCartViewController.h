#pragma once

#include <QSet>
#include <optional>

#include "api/shop/LXShopCartGetCommand.h"
#include "app/LXViewController.h"
#include "app/PagedList.h"

/// The cart: what is picked in it is ordered or, while editing, taken out.
class LXShoppingCartViewController : public LXViewController,
                                     public ui::TableDataSource,
                                     public ui::TableDelegate {
public:
    void viewDidLoad() override;
    void load() override { list_->refresh(); }

    int numberOfRows(ui::TableView&, int) override { return int(list_->rows.size()); }
    ui::TableCell* cellForRow(ui::TableView& table, ui::IndexPath path) override;
    void didSelectRow(ui::TableView& table, ui::IndexPath path) override;

private:
    void addBar();
    void showCart();
    void toggleEditing();
    bool canPick(const LXShopCartData& goods) const { return isEditing_ || goods.canBeBought(); }
    bool isPicked(const LXShopCartData& goods) const;
    void pick(const QList<LXShopCartData>& goods, bool picked);
    QList<LXShopCartData> picked() const;
    void order();
    void removePicked();

    LXRefreshTableView* table_ = nullptr;
    std::optional<PagedList<LXShopCartData, LXShopCartGetCommand_output>> list_;
    ui::View* bar_ = nullptr;
    ui::Button* edit_ = nullptr;
    ui::Button* all_ = nullptr;
    ui::Label* total_ = nullptr;
    ui::Button* proceed_ = nullptr;
    QString consultation_; // links
    QString courseurl_;
    QSet<QString> leftOut_;  // of the order; everything on sale is in it at first
    QSet<QString> toRemove_; // picked while editing
    bool isEditing_ = false;
};
