/*
 * Turns the parts of a goods into sections of a table. setGoods has to come first: it keeps copies
 * of the data and lists in introArray_ the sections that are to appear. The table's calls then
 * look up the kind of a section there and read body_ or offers_ accordingly, so a part that is
 * missing is not touched. Taps leave as events through tell.
 */
#include "course/detail/LXCourseIntroSource.h"

#include "app/Usage.h"
#include "course/CourseLook.h"
#include "course/offers/LXActivityCell.h"
#include "platform/core/PlainText.h"

using namespace course;
using plain::addText;
using plain::margin;

namespace {

// The portrait's 60 with 15 above and below. The line between teachers is placed by it too.
constexpr double teacherHeight = 90;
constexpr double linkHeight = 50;

/// How many widths the picture may be high. Many descriptions are one long picture, but what comes
/// below it can be reached.
constexpr double mostWidthsHigh = 55;

double textWidth() { return ui::screenWidth() - 2 * margin; }
// Both the cells and heightForRow style text through this, so the measured and the shown text
// agree.
ui::StyledText paragraph(const QString& text) { return spaced(text, 14, 5); }

double pictureHeight(const LXBody_Intro& intro) {
    // A width of 0 means no picture and avoids the division. A picture of 750 by 1500 is two
    // widths high; one of 750 by 60000 would be 80 and is held at 55.
    return intro.w > 0 ? std::clamp(intro.h / intro.w, 0.0, mostWidthsHigh) * textWidth() : 0;
}

class TextCell : public ui::TableCell {
public:
    explicit TextCell(int lines) {
        setHighlightColor(Qt::transparent);
        textLabel()->setLines(lines);
    }
};

class PictureCell : public ui::TableCell {
public:
    PictureCell() {
        picture_->setBackgroundColor(artwork::mist);
        link_->setBackgroundColor(artwork::fieldGray);
    }

    void show(const LXBody_Intro& intro) {
        const bool hasPicture = intro.w > 0;
        picture_->setFrame(margin, 10, textWidth(), pictureHeight(intro));
        picture_->setWebImage(hasPicture ? intro.img : QString());
        link_->setFrame(margin, hasPicture ? picture_->bottom() + 10 : 0, textWidth(), linkHeight);
    }

private:
    ui::ImageView* picture_ = content()->add<ui::ImageView>();
    ui::Label* link_ =
        addText(content(), {}, "查看图文详情", 15, artwork::ink, ui::Alignment::Center);
};

class LXTeacherCell : public ui::TableCell {
public:
    LXTeacherCell() {
        setAccessory(Accessory::Arrow);
        avatar_->setBackgroundColor(artwork::mist);
    }

    void cellForTeacher(const LXBody_Teachers_Teacher& teacher, bool isLast) {
        avatar_->setWebImage(teacher.img);
        name_->setText(teacher.name);
        intro_->setText(platform::onOneLine(teacher.intro));
        line_->setHidden(isLast);
    }

    void layoutSubviews() override {
        TableCell::layoutSubviews();
        const double left = avatar_->right() + 10;
        name_->setFrame(left, height() / 2 - 5 - 22, content()->width() - left, 22);
        intro_->setFrame(left, height() / 2 + 5, name_->width(), 15);
    }

private:
    ui::ImageView* avatar_ = plain::addPortrait(content(), {margin, 15, 60, 60});
    ui::Label* name_ = addText(content(), {}, {}, 18);
    ui::Label* intro_ = addText(content(), {}, {}, 12, artwork::noteGray);
    View* line_ = plain::addFill(this, {5, teacherHeight - 0.5, ui::screenWidth() - 10, 0.5},
                                 ui::rgb(235, 235, 235));
};

ui::TableCell* textCell(ui::TableView& table, const QString& identifier, int lines,
                        const QString& text) {
    auto* cell = table.dequeue<TextCell>(identifier, lines);
    cell->textLabel()->setStyledText(paragraph(text));
    return cell;
}

} // namespace

void LXCourseIntroSource::setGoods(const LXCourseDetailData& goods) {
    body_ = goods.courseBody;
    offers_ = goods.nohitlbactivity;
    // The tabs have a header but no rows, so add would drop them. They are entered directly and
    // stay section 0, which viewForHeader relies on.
    introArray_ = {{Kind::Tabs, {}, 0}};
    const auto add = [this](Kind kind, const QString& title, qsizetype rows) {
        // A part without rows gets no section, and later ones move up: with attributes but no
        // teachers, the introduction is section 2 and not 3.
        if (rows > 0) introArray_.append({kind, title, rows});
    };
    if (const auto& part = body_.attribute) add(Kind::Attributes, part->title, part->list.size());
    if (const auto& part = body_.teachers) add(Kind::Teachers, part->title, part->list.size());
    // One row more than the paragraphs: three make four rows, and none still leaves the row with
    // the link.
    if (const auto& part = body_.intro) // its picture comes last
        add(Kind::Introduction, part->title, part->list.size() + 1);
    add(Kind::Offers, "联报活动", offers_.size());
}

int LXCourseIntroSource::numberOfRows(ui::TableView&, int section) {
    return int(introArray_[section].rows);
}

double LXCourseIntroSource::heightForRow(ui::TableView&, ui::IndexPath path) {
    const auto kind = introArray_[path.section].kind;
    if (kind == Kind::Attributes) return 24;
    if (kind == Kind::Teachers) return teacherHeight;
    if (kind == Kind::Offers) return 74;
    // Just the introduction is left here, as the tabs have no rows, so body_.intro is set.
    const auto& intro = *body_.intro;
    if (path.row < intro.list.size())
        return heightOf(paragraph(intro.list[path.row]), textWidth()) + 10;
    // Must match PictureCell::show: 10 above the picture, 10 below it, then the link. A picture
    // 700 high makes a row of 770, and the link fills 720 to 770.
    return intro.w > 0 ? pictureHeight(intro) + 20 + linkHeight : linkHeight;
}

ui::TableCell* LXCourseIntroSource::cellForRow(ui::TableView& table, ui::IndexPath path) {
    const auto& section = introArray_[path.section];
    // Used twice: the last teacher has no line below, and the last row of the introduction is the
    // one with the link.
    const bool isLast = path.row + 1 == section.rows;
    if (section.kind == Kind::Attributes)
        return textCell(table, "attributeCell", 1, body_.attribute->list[path.row]);
    if (section.kind == Kind::Teachers) {
        auto* cell = table.dequeue<LXTeacherCell>("teacherCell");
        cell->cellForTeacher(body_.teachers->list[path.row], isLast);
        return cell;
    }
    if (section.kind == Kind::Offers) {
        auto* cell = table.dequeue<LXActivityCell>("activityCell");
        cell->cellForGoodsActivity(offers_[path.row]);
        return cell;
    }
    if (!isLast) return textCell(table, "introCell", 0, body_.intro->list[path.row]);
    auto* cell = table.dequeue<PictureCell>("introCell");
    cell->show(*body_.intro);
    return cell;
}

ui::View* LXCourseIntroSource::viewForHeader(ui::TableView&, int section) {
    if (section == 0) return newTabStrip(body_.tab, Part::Introduction);
    return newHeading(introArray_[section].title, 18);
}

void LXCourseIntroSource::didSelectRow(ui::TableView&, ui::IndexPath path) {
    const auto kind = introArray_[path.section].kind;
    if (kind == Kind::Teachers)
        return tell(detail::TeacherIntro{body_.teachers->list[path.row].teacherID});
    if (kind == Kind::Offers) return tell(detail::Activity{offers_[path.row].activityId});
    // Attributes don't react. In the introduction a tap on a paragraph opens the same page as one
    // on the link.
    if (kind != Kind::Introduction) return;
    // The analytics know this value with a look-alike as its fourth character.
    countEvent("good_topicno", "intro", "查看图\u2F42详情");
    tell(detail::Url{body_.intro->h5url.url});
}
