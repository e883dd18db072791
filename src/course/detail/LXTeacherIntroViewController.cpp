#include "course/detail/LXTeacherIntroViewController.h"

#include "api/course/LXTeacherInfoCommand.h"
#include "app/Failure.h"
#include "course/CourseLook.h"

using namespace course;

namespace {

/// The portrait and the name, over a blurred copy of the portrait.
class LXTeacherHeaderView : public ui::View {
public:
    LXTeacherHeaderView() : View({0, 0, ui::screenWidth(), 200}) {
        setBackgroundColor(artwork::deepBlue);
        setClips(true);
        background_->setContentMode(ui::ContentMode::Fill);
        portrait_->setCornerRadius(portrait_->width() / 2);
        portrait_->setBorder(1, Qt::white);
        name_->setTextShadow(ui::rgb(0, 0, 0, 0.25), {0, 1}); // a portrait may be pale
    }

    void refreshView(const LXTeacherInfo& teacher) {
        name_->setText(teacher.name);
        portrait_->setWebImage(teacher.img, {}, [this](const ui::Image& picture) {
            if (picture.isNull()) return;
            background_->setImage(picture.scaled({80, 80}).blurred(8, ui::rgb(0, 0, 0, 0.2), 1.8));
        });
    }

private:
    ui::ImageView* background_ = add<ui::ImageView>(bounds());
    ui::ImageView* portrait_ = add<ui::ImageView>(QRectF((width() - 85) / 2, 33, 85, 85));
    ui::Label* name_ = plain::addText(this, {0, portrait_->bottom() + 15, width(), 20}, {}, 18,
                                      Qt::white, ui::Alignment::Center);
};

} // namespace

void LXTeacherIntroViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("详情");
    auto* page = plain::addFilling<ui::ScrollView>(view());
    page->setBackgroundColor(Qt::white);
    page->setAlwaysBounces(Qt::Vertical);
    auto* header = page->add<LXTeacherHeaderView>();
    const double room = page->width() - 20;
    const double top =
        plain::addText(page, {10, header->bottom(), room, 50}, "简介", 16, artwork::noteGray)
            ->bottom();

    const auto answered = [=](LXTeacherInfoCommand_output* output, bool failed) {
        if (failed) return toastFailure(output);
        header->refreshView(output->teacherInfo);
        auto* intro = addParagraph(page, 14);
        intro->setStyledText(spaced(output->teacherInfo.intro, 14, 6));
        intro->setFrame(10, top, room, intro->heightForWidth(room));
        page->setContentSize({page->width(), intro->bottom() + 10});
    };
    LXTeacherInfoCommand().getTeacherInfo(teacherID_, weakly(this, answered));
}
