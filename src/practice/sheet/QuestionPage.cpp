/*
 * Builds one page of a sheet as a scrolling form, all of it in the constructor except the
 * comments. A page without a question becomes a section's introduction; the others get the group's
 * text, the question and its options, and outside answering the analysis below. Taps are handed to
 * the Actions. Later calls only change what is there: showPicks() repaints the letters, showText()
 * scrolls, and loadComments() fills the form kept at the end.
 */
#include "practice/sheet/QuestionPage.h"

#include <algorithm>

#include "api/course/LXCommentListCommand.h"
#include "platform/core/Text.h"
#include "practice/sheet/SheetViews.h"
#include "ui/text/CTDisplayView.h"
#include "ui/text/CTFrameParser.h"

using namespace practice;
using Mark = AnswerCard::Mark;

namespace {

constexpr double letterSide = 28;
constexpr int commentsShown = 3;

CTDisplayView* newContent(const QVariantList& content, double width, double fontSize) {
    const auto data = CTFrameParser::parseArray(
        content, {.width = width, .fontSize = fontSize, .lineSpace = 6, .textColor = artwork::ink});
    auto* view = new CTDisplayView({0, 0, width, data.height()});
    view->setData(data);
    return view;
}

// chosen points at the flag to read, so the same loop gives the key (state) or the picks
// (isSelect), such as "AC".
QString lettersOf(const LXAnswerSectionData& question, bool LXAnswerData::*chosen) {
    QString letters;
    for (const auto& option : question.answer) {
        if (option.*chosen) letters += option.title;
    }
    return letters;
}

// An empty list is blank too, and so is an item without a value.
bool isBlank(const QVariantList& content) {
    return std::ranges::all_of(content, [](const QVariant& item) {
        return platform::isBlank(item.toMap()["value"].toString());
    });
}

} // namespace

QuestionPage::QuestionPage(const QRectF& frame, const Sheet& sheet, int page, Actions actions)
    : Form(frame), actions_(std::move(actions)), isAnswering_(sheet.isAnswering()) {
    if (isAnswering_) setBackgroundColor(Qt::white);
    const auto* question = sheet.question(page);
    // letters_ stays empty and comments_ null here, so showPicks() and loadComments() do nothing
    // on an introduction.
    if (!question) {
        addIntroduction(sheet.group(page));
        return;
    }
    addQuestion(sheet.group(page), *question);
    if (!isAnswering_) addAnalysis(*question);
}

void QuestionPage::addIntroduction(const LXSingleTestData& section) {
    auto* row = addBlank(130);
    addText(row, {margin, 70, width() - 2 * margin, 40}, section.testTypeName, 22, artwork::ink,
            ui::Alignment::Center);
    // Wrapped as a single content item, the plain text passes through the same layout as a
    // question; a blank one adds no row.
    addContent({QVariantMap{{"type", "txt"}, {"value", section.configInfo}}}, 15);
}

void QuestionPage::addQuestion(const LXSingleTestData& group, const LXAnswerSectionData& question) {
    auto* head = addRow(44);
    auto* number = addText(head, {margin, 6, width() - 2 * margin, 38},
                           QString("第%1题").arg(question.num), 14, artwork::blue);
    const double left = margin + number->sizeThatFits({}).width() + gap;
    addText(head, {left, 6, width() - margin - left, 38}, group.testTypeName, 13, artwork::gray,
            ui::Alignment::Right);
    addContent(group.appcontent);
    // Measured before the question's own rows follow, so it marks where the shared text ends.
    // Without such text it stays 0 and showText() goes to the top.
    if (!isBlank(group.appcontent)) textEnd_ = contentSize().height() - gap;
    if (group.split) addContent(question.appcontent);

    if (Sheet::offersOptions(question)) {
        for (const auto& option : question.answer)
            addOption(option, Sheet::isSingleChoice(question));
        showPicks(question);
    } else if (isAnswering_) {
        addLines({"本题请在纸上作答，交卷后可查看解析"});
    }
}

void QuestionPage::addContent(const QVariantList& content, double fontSize) {
    if (isBlank(content)) return;
    auto* text = newContent(content, width() - 2 * margin, fontSize);
    auto* row = addBlank(text->height() + 20);
    row->setBackgroundColor(Qt::white);
    row->addSubview(text);
    text->setOrigin({margin, 6});
}

void QuestionPage::addOption(const LXAnswerData& option, bool isRound) {
    const double left = margin + letterSide + 12;
    auto* text = newContent(option.appcontent, width() - left - margin, 16);
    auto* row = addBlank(std::max(text->height(), letterSide) + 22);
    row->setBackgroundColor(Qt::white);
    row->addSubview(text);
    // The text is centred on its letter, but starts at least 2 below the letter's top. A height of
    // 20 gives a row of 50 and an origin of 11 + 4 = 15; a height of 90 gives a row of 112 and 11
    // + 2 = 13.
    text->setOrigin({left, 11 + std::max(std::round((letterSide - text->height()) / 2), 2.0)});
    // The index is taken before the letter is added, so the first option gets 0 and letters_ keeps
    // the order of question.answer, on which showPicks() relies.
    row->onTap = [this, index = int(letters_.size())] { actions_.pick(index); };
    letters_.push_back(addText(row, {margin, 11, letterSide, letterSide}, option.title, 14));
    letters_.back()->setCornerRadius(isRound ? letterSide / 2 : 5);
}

// Below textEnd_ the questions of a group differ, so a place noted there is cut to the end of the
// text. With place 500, textEnd_ 400, content 900 and height 600 the offset is 300, the furthest
// the page scrolls; content shorter than the page gives 0.
void QuestionPage::showText(double place) {
    setOffset({0, std::max(std::min({place, textEnd_, contentSize().height() - height()}), 0.0)});
}

// question must be the one the page was built from, as letters and options are matched by index.
// While answering, a pick shows just as answered. Afterwards a correct option is marked right
// whether picked or not, and other picks wrong: with B correct and C picked, B is right and C
// wrong.
void QuestionPage::showPicks(const LXAnswerSectionData& question) {
    for (size_t i = 0; i < letters_.size(); ++i) {
        const auto& option = question.answer[qsizetype(i)];
        const auto picked = isAnswering_ ? Mark::Answered : Mark::Wrong;
        showMark(*letters_[i], !isAnswering_ && option.state ? Mark::Right
                               : option.isSelect             ? picked
                                                             : Mark::Open);
    }
}

void QuestionPage::addAnalysis(const LXAnswerSectionData& question) {
    if (Sheet::offersOptions(question)) {
        ui::StyledText verdict("正确答案：", ui::systemFont(14), artwork::darkGray);
        verdict.append(lettersOf(question, &LXAnswerData::state), {.color = rightGreen});
        if (const auto outcome = Sheet::outcome(question); outcome != Mark::Open) {
            verdict.append("    你的答案：")
                .append(lettersOf(question, &LXAnswerData::isSelect),
                        {.color = outcome == Mark::Right ? rightGreen : wrongRed});
        }
        addText(addRow(), {margin, 0, width() - 2 * margin, rowHeight}, {}, 14)
            ->setStyledText(verdict);
    }

    auto* heading = addHeading(*this, "解析");
    heading
        ->add<ui::Button>(QRectF(width() - 60, 0, 60, heading->height()), "纠错",
                          ui::systemFont(13), artwork::gray)
        ->onTap = actions_.reportError;
    addContent(question.explain.appcontent, 15);
    if (isBlank(question.explain.appcontent) && platform::isBlank(question.explain.ccid))
        addLines({"暂无解析"});
    if (!platform::isBlank(question.explain.ccid)) {
        auto* row = addRow();
        auto* play =
            row->add<ui::Button>(row->bounds(), "视频解析", ui::systemFont(14), artwork::blue);
        play->setImage(ui::Image::named("practice_play"));
        play->setTitleInsets({6, 0, 0, 0});
        play->onTap = actions_.playVideo;
    }
    addExamPoints(*this, question.book, actions_.openLink);

    heading = addHeading(*this, "研友评论");
    heading
        ->add<ui::Button>(QRectF(width() - 86, 0, 86, heading->height()), "查看更多",
                          ui::systemFont(13), artwork::blue)
        ->onTap = actions_.loadMoreComment;
    commentsOf_ = question.questionID;
    // Starts without height at the very end, so loadComments() can let it grow without moving
    // anything. It doesn't scroll itself; the page does.
    comments_ = add<Form>(QRectF(0, heading->bottom(), width(), 0));
    comments_->setScrollable(false);
}

void QuestionPage::loadComments() {
    if (!comments_) return;
    const auto show = [this](auto* output, bool failed) {
        // A failed reload keeps what is already shown.
        if (failed && comments_->height() > 0) return;
        comments_->clear();
        if (failed) comments_->addLines({"评论加载失败"});
        else addComments(output->list.list.mid(0, commentsShown));
        comments_->setHeight(comments_->contentSize().height());
        // The page has to grow along, or the new comments would lie beyond its scrolling range.
        setContentSize({width(), comments_->bottom()});
    };
    LXCommentListCommand().getCommentListWith(commentsOf_, "6", true, weakly(this, show));
}

void QuestionPage::addComments(const QList<LXCourseCommentFatherData>& comments) {
    if (comments.isEmpty()) return comments_->addLines({"还没有人评论"});
    for (const auto& comment : comments) {
        auto* row = comments_->addRow(78);
        row->onTap = actions_.loadMoreComment;
        auto* head = addPortrait(row, {margin, 12, 30, 30});
        head->setWebImage(comment.head, ui::Image::solid(artwork::mist));
        const double left = head->right() + gap;
        addText(row, {left, 10, width() - left - margin, 18}, comment.uname, 12, artwork::gray);
        auto* text = addText(row, {left, 30, width() - left - margin, 42}, comment.content, 14);
        text->setLines(2);
        // A one-line comment gets just its own height, a long one stays within 42.
        text->setHeight(std::min(text->heightForWidth(text->width()), text->height()));
    }
}
