/*
 * Shows the major categories of one degree at a time, with two buttons to switch between them. One
 * request brings the categories of both degrees, and showDegree filters the stored list, so
 * switching needs no new request. Tapping a category opens its majors and hands on the ticked ids
 * and the callback. The search bar uses the same callback but takes its ticks from the user's
 * record.
 */
#include "account/target/LXSelectCourseViewController.h"

#include "account/help/LXPostFeedBackViewController.h"
#include "account/target/LXSearchProfileViewController.h"
#include "account/target/LXSelectMajorViewController.h"
#include "app/views/PlainLook.h"
#include "platform/core/Text.h"

// Indexed by button: a category belongs to a degree when its pid equals the entry here.
constexpr int degreeIds[] = {1000, 2000};

void LXSelectCourseTableViewCell::cellForDic(const Row& row) {
    setAccessory(Accessory::Arrow);
    textLabel()->setText(row.name);
}

void LXSelectCourseViewController::viewDidLoad() {
    setTitle("选择报考专业");
    view()->setBackgroundColor(Qt::white);
    const auto giveFeedback = [this] {
        pushView(std::make_shared<LXPostFeedBackViewController>());
    };
    setRightItems({plain::newBarItem("专业反馈", giveFeedback, plain::blueBarItem())});
    auto* search = LXSearchProfileViewController::newSearchBar(
        this, LXSearchProfileViewController::Majors, onEvent_);
    view()->addSubview(search);
    addDegreeButton(0, "学术硕士", search->bottom() + 5);
    addDegreeButton(1, "专业硕士", search->bottom() + 5);
    // The table starts below the buttons, so they have to exist by now. showDegree also needs
    // them, as it goes through the whole button array.
    courseTableView_ = view()->add<LXSelectCourseTableView>(
        view()->bounds().adjusted(0, courseButtonArr_[0]->bottom(), 0, 0),
        ui::TableView::Style::Plain);
    courseTableView_->setStretch(ui::FlexibleHeight);
    showDegree(0);
}

void LXSelectCourseViewController::load() {
    LXMajorCommand().getMajorWithComplete(loading([this](auto& output) {
        categories_ = output.majorArray.value_or(QList<LXMajorObject>());
        // Shows the degree chosen by now, so a tap made while the request was running isn't
        // undone.
        showDegree(degree_);
    }));
}

void LXSelectCourseViewController::addDegreeButton(int degree, const QString& title, double top) {
    const QColor pale(224, 224, 224);
    // Each button takes half the screen: at a width of 360 they start at 0 and 180.
    const double width = ui::screenWidth() / 2;
    auto* button = view()->add<ui::Button>(QRectF(degree * width, top, width, 50), title,
                                           ui::systemFont(17), artwork::noteGray);
    button->setTitleColor(ui::rgb(65, 124, 186), ui::Button::Selected);
    button->setBackgroundImage(ui::Image::solid(pale), ui::Button::Selected);
    button->setBorder(0.5, pale);
    button->onTap = [this, degree] { showDegree(degree); };
    courseButtonArr_[size_t(degree)] = button;
}

void LXSelectCourseViewController::showDegree(int degree) {
    degree_ = degree;
    for (auto* button : courseButtonArr_)
        button->setSelected(button == courseButtonArr_[size_t(degree)]);
    QList<LXSelectCourseTableViewCell::Row> rows;
    for (const auto& category : categories_) {
        if (platform::intValue(category.pid) != degreeIds[degree]) continue;
        // The id is copied because the row outlives this loop, and load may replace the
        // categories. This category's majorId becomes the pid by which the next screen asks for
        // its majors.
        rows.append(
            {category.name, [this, pid = category.majorId] {
                 pushView(std::make_shared<LXSelectMajorViewController>(pid, majorDic_, onEvent_));
             }});
    }
    courseTableView_->setRows({rows});
}
