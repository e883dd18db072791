/*
 * Lays out a static page: a header with logo and version above a table of two rows. The header
 * scrolls with the rows because it is the table's header view. Each row carries its own action, so
 * the cell only draws the text.
 */
#include "account/zone/LXAboutViewController.h"

#include "account/AccountLook.h"
#include "account/RowTable.h"
#include "api/client/DeviceIdentity.h"
#include "api/client/LXSettings.h"
#include "app/routes/AppRoutes.h"
#include "platform/core/Settings.h"

namespace {

struct AboutCell : ui::TableCell {
    struct Row {
        QString text;
        std::function<void()> open;
        static constexpr double height = 45;
    };
    void cellForDic(const Row& row) {
        setAccessory(Accessory::Arrow);
        setHighlightColor(ui::rgb(230, 230, 230));
        textLabel()->setFont(ui::systemFont(14));
        textLabel()->setTextColor(artwork::ink);
        textLabel()->setText(row.text);
    }
};

} // namespace

void LXAboutViewController::viewDidLoad() {
    setTitle("关于Corvina");
    view()->setBackgroundColor(Qt::white);
    const QColor lineColor(215, 215, 215);
    // The logo is centred at 59 and the version line runs from 105 to 125, which leaves 15 points
    // above the hairline at the bottom.
    auto* head = new ui::View({0, 0, ui::screenWidth(), 140});
    head->add<ui::ImageView>(ui::Image::named("icon_app_logo"))->setCenter({head->width() / 2, 59});
    plain::addText(head, {0, 105, head->width(), 20}, "Corvina v" + applicationVersion(), 14,
                   ui::rgb(180, 180, 180), ui::Alignment::Center);
    plain::addHairline(head, 0, head->height(), lineColor);

    auto* table = view()->add<RowTable<AboutCell>>(view()->bounds(), ui::TableView::Style::Plain);
    table->setStretch(ui::FlexibleHeight);
    table->setSeparators(true, 0, lineColor);
    table->setHeaderView(head);
    const auto introduce = [this] {
        pushView(screens::make(
            routes::WebPage{LXGetConfig()["apiUrl"].toString() + "/misc/siteinfo/about"}));
    };
    // The outer list holds sections and the inner one rows, so this is one section. The second row
    // only shows the account name: its action is empty.
    table->setRows(
        {{{"Corvina介绍", introduce}, {"官方微信:" + platform::setting("officialAccount"), {}}}});
}
