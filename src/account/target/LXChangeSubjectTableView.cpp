/*
 * Draws each group of subjects as one section with a single tall row of buttons. A tap goes to
 * selectSubjectButtonMethod, which changes selectSubjectIdArray and reloads, and cellForRow then
 * draws the buttons anew from that list. The owner fills the three public lists and calls reload
 * itself.
 */
#include "account/target/LXChangeSubjectTableView.h"

#include "account/AccountLook.h"
#include "platform/core/Text.h"
#include "platform/view/screens/Dialogs.h"

using platform::intValue;

namespace {

constexpr int columns = 3;
constexpr double lineHeight = 60;
constexpr double besideName = 22; // the tick and some air

/// Smaller where a long name would be cut once it is chosen.
QFont fontFor(const QString& name, double width) {
    // The ratio of the needed width to the free one. In a button 100 wide 78 are free, so a name
    // of 104 gives 1.33 and size 9; a name that fits keeps 12.
    const double needed = ui::measure(name, ui::systemFont(12)).width() / (width - besideName);
    return ui::systemFont(std::clamp(12 / needed, 9.0, 12.0));
}

class LXChangeSubjectButton : public ui::Button {
public:
    LXChangeSubjectButton(const QRectF& frame, const QString& name, bool isChosen)
        : Button(frame, name, fontFor(name, frame.width()),
                 isChosen ? artwork::deepBlue : artwork::ink) {
        setBackgroundColor(Qt::white);
        setCornerRadius(4);
        setBorder(0.5, isChosen ? artwork::deepBlue : artwork::borderGray);
        setImage(ui::Image::named("icon_subject_check"), Selected);
        setSelected(isChosen);
        // Moves the tick left by the spare width less 8, at most 10: 14 to spare gives 6, and 8 or
        // less gives none.
        const double air = width() - sizeThatFits({}).width();
        setImageInsets({-std::clamp(air - 8, 0.0, 10.0), 0, 0, 0});
    }
};

} // namespace

LXChangeSubjectTableView::LXChangeSubjectTableView(const QRectF& frame)
    : TableView(frame, Style::Grouped) {
    setSeparators(false);
    setSectionHeights(50, 10);
    setDataSource(this);
    setDelegate(this);
}

double LXChangeSubjectTableView::heightForRow(TableView&, ui::IndexPath path) {
    // Rounds up to full lines: 7 subjects take 3 lines, or 180.
    const auto lines = (myDataArray[path.section].sub.size() + columns - 1) / columns;
    return double(lines) * lineHeight;
}

ui::TableCell* LXChangeSubjectTableView::cellForRow(TableView&, ui::IndexPath path) {
    auto* cell = dequeue<ui::TableCell>("subjects");
    cell->setBackgroundColor(Qt::transparent);
    // A reused cell still holds the buttons of its former section.
    cell->content()->removeAllSubviews();
    // Three widths and four gaps of 10 fill the screen.
    const double width = (ui::screenWidth() - 40) / columns;
    const auto& subjects = myDataArray[path.section].sub;
    for (int i = 0; i < subjects.size(); ++i) {
        const auto& subject = subjects[i];
        const int line = i / columns;
        const QRectF frame((width + 10) * (i % columns) + 10, line * lineHeight, width, 50);
        const bool isChosen = selectSubjectIdArray.contains(intValue(subject.subjectID));
        cell->content()->add<LXChangeSubjectButton>(frame, subject.name, isChosen)->onTap =
            [this, path, subject] { selectSubjectButtonMethod(path.section, subject); };
    }
    return cell;
}

ui::View* LXChangeSubjectTableView::viewForHeader(TableView&, int section) {
    auto* header = new ui::View;
    plain::addText(header, {10, 10, ui::screenWidth() - 20, 40}, myDataArray[section].gname, 14);
    return header;
}

void LXChangeSubjectTableView::selectSubjectButtonMethod(int section,
                                                         const LXSubjectData& subject) {
    const int id = intValue(subject.subjectID);
    // A second tap takes a subject back, except that a required English or mathematics stays
    // chosen; it can be changed only by tapping an alternative.
    if (selectSubjectIdArray.contains(id)) {
        const bool isRequired = tagNameArray.contains(subject.tagname);
        if (isRequired && subject.tagname == "英语") return ui::toast("请选择英语(可选一／二)");
        if (isRequired && subject.tagname == "数学") return ui::toast("请选择数学(可选一／二／三)");
        selectSubjectIdArray.removeAll(id);
    } else {
        // Alternatives are looked for in this section alone. They go before the new id is
        // appended, so one subject per tag remains and the list keeps the order of choice.
        for (const auto& other : myDataArray[section].sub) {
            if (other.tagname == subject.tagname)
                selectSubjectIdArray.removeAll(intValue(other.subjectID));
        }
        selectSubjectIdArray << id;
    }
    reload();
}
