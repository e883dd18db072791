/*
 * Shows one teacher: a header with portrait and name, and the introduction in a scrolling page
 * below. viewDidLoad builds the empty views, and load fills them when the answer arrives, then
 * fits the page to the length of the text.
 */
#include "course/detail/LXTeacherIntroViewController.h"

#include "api/course/LXTeacherInfoCommand.h"
#include "course/CourseLook.h"

using namespace course;

/// The portrait and the name, over a blurred copy of the portrait.
class LXTeacherHeaderView : public ui::View {
public:
    LXTeacherHeaderView() : View({0, 0, ui::screenWidth(), 200}) {
        setBackgroundColor(artwork::deepBlue);
        setClips(true);
        background_->setContentMode(ui::ContentMode::Fill);
        portrait_->setBorder(1, Qt::white);
        name_->setTextShadow(ui::rgb(0, 0, 0, 0.25), {0, 1}); // a portrait may be pale
    }

    void refreshView(const LXTeacherInfo& teacher) {
        name_->setText(teacher.name);
        portrait_->setWebImage(teacher.img, {}, [this](const ui::Image& picture) {
            // Without a picture the background keeps what it had. Otherwise a copy of 80 by 80 is
            // blurred, and the image view scales it up to fill the header.
            if (picture.isNull()) return;
            background_->setImage(picture.scaled({80, 80}).blurred(8, ui::rgb(0, 0, 0, 0.2), 1.8));
        });
    }

private:
    // The order of these fields matters: the background is added first and so lies behind the
    // others, and the name reads the portrait's frame. The portrait ends at 33 + 85 = 118, so the
    // name starts at 133.
    ui::ImageView* background_ = add<ui::ImageView>(bounds());
    ui::ImageView* portrait_ = plain::addPortrait(this, {(width() - 85) / 2, 33, 85, 85});
    ui::Label* name_ = plain::addText(this, {0, portrait_->bottom() + 15, width(), 20}, {}, 18,
                                      Qt::white, ui::Alignment::Center);
};

void LXTeacherIntroViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("详情");
    page_ = plain::addFilling<ui::ScrollView>(view());
    page_->setBackgroundColor(Qt::white);
    page_->setAlwaysBounces(Qt::Vertical);
    header_ = page_->add<LXTeacherHeaderView>();
    const QRectF heading(10, header_->bottom(), page_->width() - 20, 50);
    plain::addText(page_, heading, "简介", 16, artwork::noteGray);
    intro_ = addParagraph(page_, 14);
    intro_->setFrame(heading.translated(0, heading.height()));
}

void LXTeacherIntroViewController::load() {
    const auto show = [this](auto& output) {
        header_->refreshView(output.teacherInfo);
        intro_->setStyledText(spaced(output.teacherInfo.intro, 14, 6));
        // The height depends on the text and the content size on the height, so these steps can't
        // change places.
        intro_->setHeight(intro_->heightForWidth(intro_->width()));
        page_->setContentSize({page_->width(), intro_->bottom() + 10});
    };
    LXTeacherInfoCommand().getTeacherInfo(teacherID_, loading(show));
}
