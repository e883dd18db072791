/*
 * Shows common questions in a table, with a two-button bar below for writing feedback and for
 * reading one's own. viewDidLoad builds the table and the PagedList that fills it, and only then
 * makes itself the table's source. Rows reach the cells and the web page opened by a tap through
 * questions_->rows. The bar stays hidden until the list reports its end.
 */
#include "account/help/LXHelpViewController.h"

#include "account/AccountLook.h"
#include "account/help/LXFeedBackListViewController.h"
#include "account/help/LXPostFeedBackViewController.h"
#include "api/client/LXSettings.h"
#include "app/routes/AppRoutes.h"

using namespace plain;

void LXHelpViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("帮助与反馈");
    auto* table = view()->add<LXRefreshTableView>(view()->bounds().adjusted(0, 0, 0, -barHeight),
                                                  ui::TableView::Style::Grouped);
    table->setStretch(ui::FlexibleHeight);
    table->setSectionHeights(44, 0);
    auto* bar = loadBottomView();
    // Hidden from the start; onEnded below brings it back once the list has ended.
    bar->setHidden(true);

    // The list gets the table, the page size, a way to fetch and a way to take the rows out of an
    // answer. The fetch uses helpCommand_, which must therefore live as long as the list.
    questions_.emplace(
        table, helpCommand_.input.psize,
        [this](bool refresh, auto done) { helpCommand_.getHelpListWithRefresh(refresh, done); },
        [](auto& output) { return output.list; });
    questions_->onEnded = [bar] { bar->setHidden(false); };
    // Set after questions_ is filled, since numberOfRows dereferences it without a check.
    table->setDataSource(this);
    table->setDelegate(this);
}

ui::View* LXHelpViewController::loadBottomView() {
    auto* bar = addBottomBar(view());
    const double half = bar->width() / 2;
    const auto addHalf = [&](double x, const QString& picture, const QString& title) {
        auto* button = bar->add<ui::Button>(QRectF(x, 0, half, barHeight), title,
                                            ui::systemFont(15), artwork::ink);
        button->setImage(ui::Image::named(picture));
        button->setTitleInsets({8, 0, 0, 0});
        return button;
    };
    addHalf(0, "postFeedback", "意见反馈")->onTap = [this] {
        pushView(std::make_shared<LXPostFeedBackViewController>());
    };
    addHalf(half, "myFeedback", "我的反馈")->onTap = [this] {
        pushView(std::make_shared<LXFeedBackListViewController>());
    };
    plain::addFill(bar, {half, 0, 0.5, barHeight}, artwork::paleGray);
    return bar;
}

ui::TableCell* LXHelpViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    // Cells may come back from other rows, so the picture, font and text are set on each pass.
    auto* cell = table.dequeue<ui::TableCell>("cellIdentifier");
    cell->setAccessory(ui::TableCell::Accessory::Arrow);
    cell->imageView()->setImage(ui::Image::named("icon_question"));
    cell->textLabel()->setFont(ui::systemFont(15));
    cell->textLabel()->setText(questions_->rows[path.row].title);
    return cell;
}

ui::View* LXHelpViewController::viewForHeader(ui::TableView&, int) {
    auto* header = new ui::View;
    // The centre at 22 is the middle of the 44 high header; the label beside it, from 12 to 32,
    // shares that middle.
    header->add<ui::ImageView>(ui::Image::named("commonQuestions"))->setCenter({20, 22});
    addText(header, {35, 12, 65, 20}, "常见问题", 15, ui::rgb(85, 85, 85));
    return header;
}

void LXHelpViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    pushView(screens::make(routes::WebPage{
        QString("%1/misc/faq/get?id=%2&h5=1")
            .arg(LXGetConfig()["apiUrl"].toString(), questions_->rows[path.row].cid)}));
}
