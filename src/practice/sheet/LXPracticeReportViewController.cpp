/*
 * Shows how a submitted sheet went and leads from there into its analysis. load() fetches the
 * report, and show() rebuilds the screen from it top down: scores, answer card, exam points, then
 * the bottom bar. The ways into the questions go through openAnalysis(), which opens the same
 * sheet id in LXPracticeViewController and varies only the Options: a first question, a list of
 * ids, or neither.
 */
#include "practice/sheet/LXPracticeReportViewController.h"

#include <algorithm>

#include "app/Links.h"
#include "platform/core/Text.h"
#include "platform/view/screens/Dialogs.h"
#include "practice/sheet/SheetViews.h"

using namespace practice;
using ui::Alignment;

namespace {

enum Outcome { Wrong, Right };

/// Only a timed sheet has sections.
AnswerCard cardOf(const LXPracticeReportData& report) {
    const auto& sections = report.info.conf;
    AnswerCard card;
    int section = 0;
    int number = 0;
    for (const auto& entry : report.card) {
        const int converge = sections.isEmpty() ? 0 : platform::intValue(entry.converge);
        // A group starts with the first entry, and after that where converge is at least 1 and
        // new; an entry with 0 stays with those before it. So 1, 1, 0, 2 gives groups of three and
        // one, while the numbers run on from 1 to 4.
        if (card.groups.isEmpty() || (converge >= 1 && converge != section)) {
            section = converge;
            // A section without a match in conf still gets its group, with an empty title.
            const auto named =
                std::ranges::find(sections, entry.converge, &LXPracticeReportConfData::sheetTypeid);
            card.groups.append({named == sections.end() ? QString() : named->sheetTypename, {}});
        }
        using Mark = AnswerCard::Mark;
        // Whatever is neither 0 nor 1 counts as open.
        const auto mark = entry.isright == Right   ? Mark::Right
                          : entry.isright == Wrong ? Mark::Wrong
                                                   : Mark::Open;
        card.groups.last().cells.append({++number, mark});
    }
    return card;
}

} // namespace

LXPracticeReportViewController::LXPracticeReportViewController(QString sheetID,
                                                               const QString& title)
    : sheetID_(std::move(sheetID)) {
    setTitle(title);
}

void LXPracticeReportViewController::load() {
    LXPracticeReportCommand().loadReportWithSheetID(
        sheetID_, loading([this](auto& output) { show(output.reportData); }));
}

void LXPracticeReportViewController::show(const LXPracticeReportData& report) {
    // A second load would otherwise put its form on top of the first.
    view()->removeAllSubviews();
    auto* form = addFilling<Form>(view(), 0, barHeight);
    addScores(*form, report.info);
    addHeading(*form, "答题卡");
    addAnswerCard(*form, cardOf(report),
                  [this](int index) { openAnalysis({.firstQuestion = index}); });
    addExamPoints(*form, report.book, [this](const QString& url) { openLink(url, this); });
    addButtons(report);
}

void LXPracticeReportViewController::addScores(Form& form, const LXPracticeReportInfoData& info) {
    auto* head = form.addRow(150);
    head->setBackgroundColor(artwork::blue);
    ui::StyledText rate("正确率", ui::systemFont(15), Qt::white);
    rate.append(info.rate, {.font = ui::systemFont(46)});
    rate.alignment = Alignment::Center;
    addText(head, {0, 22, head->width(), 70}, {}, 15)->setStyledText(rate);

    QStringList standing{QString("击败%1考生").arg(info.outride)};
    if (!info.rank.isNull()) standing << QString("全国排名第%1名").arg(info.rank);
    // The texts share the width evenly: 320 between the margins gives one text 320, or two texts
    // 160 each, the second starting at margin + 160.
    const double width = (head->width() - 2 * margin) / double(standing.size());
    for (int i = 0; i < standing.size(); ++i)
        addText(head, {margin + i * width, 106, width, 22}, standing[i], 14, Qt::white,
                Alignment::Center);
}

void LXPracticeReportViewController::addButtons(const LXPracticeReportData& report) {
    QStringList wrong;
    for (const auto& entry : report.card) {
        if (entry.isright == Wrong) wrong << entry.cardID;
    }
    auto* bar = addBottomBar(view());
    const QRectF half(0, 0, bar->width() / 2, barHeight);
    auto* mistakes = bar->add<ui::Button>(half, "  错题解析", ui::systemFont(16), artwork::blue);
    mistakes->onTap = [this, wrong] {
        // An empty list must not get through: keepOnly() would then remove every question.
        if (wrong.isEmpty()) ui::toast("没有错题");
        else openAnalysis({.only = wrong});
    };
    addFilled(bar, half.translated(half.width(), 0), "  全部解析", [this] { openAnalysis({}); });
}

void LXPracticeReportViewController::openAnalysis(LXPracticeViewController::Options options) {
    pushView(std::make_shared<LXPracticeViewController>(
        routes::Practice{.examationID = sheetID_, .isAnalysis = true}, std::move(options)));
}
