/*
 * Holds the data of a sheet and turns it into pages, picks, marks and time. The constructor
 * prepares the groups, and makePages() flattens them into pairs of group and part index, through
 * which a page number reaches its question; whatever adds or removes questions has to run it
 * again. Picks live in the options themselves, so marks and counts are worked out from them on
 * demand. The clock adds up finished runs in spent_ and measures the current one from since_.
 */
#include "practice/sheet/Sheet.h"

#include <QSet>
#include <algorithm>

#include "platform/core/Text.h"

using platform::Clock;
using platform::intValue;
using Mark = AnswerCard::Mark;

namespace {

constexpr int introductionType = 3;

bool isAnswered(const LXAnswerSectionData& question) {
    return std::ranges::any_of(question.answer, &LXAnswerData::isSelect);
}

} // namespace

Sheet::Sheet(LXPracticeData data, Purpose purpose) : data_(std::move(data)), purpose_(purpose) {
    for (const auto& id : data_.collqid) setFavourite(id.toString(), true);
    if (!isAnswering()) select(QVariant(data_.answer).toStringList());
    if (isAnswering() && isTimed()) addIntroductions();
    makePages();
}

// Puts an introduction before each group whose converge differs from the one before, if conf has
// an entry for it. Converge 1, 1, 2 becomes introduction, 1, 1, introduction, 2; a leading 0
// equals the start value and gets none.
void Sheet::addIntroductions() {
    int before = 0;
    for (int i = 0; i < data_.qlist.size(); ++i) {
        const auto converge = data_.qlist[i].converge;
        const int last = std::exchange(before, intValue(converge));
        if (last == before) continue;
        const auto section =
            std::ranges::find(header().conf, converge, &LXSheetConfigData::sheetType);
        if (section == header().conf.end()) continue;
        LXSingleTestData introduction;
        introduction.subType = introductionType;
        introduction.testTypeName = section->type;
        introduction.questionID = section->sheetID;
        introduction.configInfo = section->intro;
        data_.qlist.insert(i++, introduction);
    }
}

void Sheet::makePages() {
    pages_.clear();
    int number = 0;
    for (int group = 0; group < data_.qlist.size(); ++group) {
        auto& parts = data_.qlist[group].answerdata;
        // A group emptied by removal isn't an introduction and gets no page.
        if (parts.isEmpty() && data_.qlist[group].subType == introductionType)
            pages_.append({group, -1});
        for (int part = 0; part < parts.size(); ++part) {
            pages_.append({group, part});
            ++number;
            // In a collection the numbers close up: after removing 2 of 1, 2, 3 the rest are 1 and
            // 2. Elsewhere a number once set stays, so an analysis of just the wrong questions can
            // show 3 and 7.
            if (purpose_ == Purpose::Collection || parts[part].num <= 0) parts[part].num = number;
        }
    }
}

const LXAnswerSectionData* Sheet::question(int page) const {
    const int part = pages_[page].part;
    return part < 0 ? nullptr : &group(page).answerdata[part];
}

int Sheet::questionsUpTo(int page) const {
    const auto isQuestion = [](const Page& one) { return one.part >= 0; };
    return int(std::count_if(pages_.begin(), pages_.begin() + (page + 1), isQuestion));
}

// index counts questions from 0 and goes down only on question pages: with introduction, question,
// question, index 1 gives page 2. An index beyond the last question gives page 0.
int Sheet::pageOfQuestion(int index) const {
    for (int page = 0; page < pageCount(); ++page) {
        if (question(page) && index-- == 0) return page;
    }
    return 0;
}

// An untouched sheet starts at page 0, with its introduction if there is one. Otherwise it is the
// first question with options but no pick, or the last page if none is left. Questions to be
// answered on paper are passed over, as their options can't tell whether they are done.
int Sheet::firstOpenPage() const {
    if (answeredCount() == 0) return 0;
    for (int page = 0; page < pageCount(); ++page) {
        const auto* one = question(page);
        if (one && offersOptions(*one) && !isAnswered(*one)) return page;
    }
    return pageCount() - 1;
}

void Sheet::keepOnly(const QStringList& questionIDs) {
    removeIf([&](const auto& question) { return !questionIDs.contains(question.questionID); });
}

void Sheet::remove(const QString& questionID) {
    removeIf([&](const auto& question) { return question.questionID == questionID; });
}

void Sheet::removeIf(const std::function<bool(const LXAnswerSectionData&)>& unwanted) {
    // Emptied groups stay in qlist, so the indexes of the other groups keep their meaning.
    for (auto& group : data_.qlist) group.answerdata.removeIf(unwanted);
    makePages();
}

void Sheet::setFavourite(const QString& questionID, bool isFavourite) {
    for (auto& group : data_.qlist) {
        for (auto& question : group.answerdata) {
            if (question.questionID == questionID) question.hasCollection = isFavourite;
        }
    }
}

bool Sheet::offersOptions(const LXAnswerSectionData& question) {
    const int type = question.answerType;
    return type != 0 && type != 4 && type != 5 && !question.answer.isEmpty();
}

bool Sheet::isSingleChoice(const LXAnswerSectionData& question) {
    return question.answerType == 1 || question.answerType == 6;
}

Mark Sheet::outcome(const LXAnswerSectionData& question) {
    if (!isAnswered(question)) return Mark::Open;
    const auto fits = [](const LXAnswerData& option) { return option.isSelect == option.state; };
    // Each option has to agree with the key: with A and C correct, A alone is wrong.
    return std::ranges::all_of(question.answer, fits) ? Mark::Right : Mark::Wrong;
}

bool Sheet::pick(int page, int option) {
    if (!isAnswering() || hasRunOut() || !question(page) || !offersOptions(*question(page)))
        return false;
    auto& asked = data_.qlist[pages_[page].group].answerdata[pages_[page].part];
    if (isSingleChoice(asked)) {
        // The tapped option is cleared as well, so the toggle below sets it even if it was picked
        // already; only in a multiple choice does a second tap undo a pick.
        for (auto& other : asked.answer) other.isSelect = false;
    }
    asked.answer[option].isSelect = !asked.answer[option].isSelect;
    return true;
}

int Sheet::answerableCount() const { return count(offersOptions); }
int Sheet::answeredCount() const { return count(isAnswered); }

int Sheet::count(bool (*counts)(const LXAnswerSectionData&)) const {
    qsizetype count = 0;
    for (const auto& group : data_.qlist) count += std::ranges::count_if(group.answerdata, counts);
    return int(count);
}

AnswerCard Sheet::card() const {
    AnswerCard card;
    int section = 0;
    for (const auto& group : data_.qlist) {
        for (const auto& question : group.answerdata) {
            const int converge = isTimed() ? intValue(group.converge) : 0;
            // A change of converge opens a group; on a sheet without a clock it is 0 throughout,
            // and all cells share one group without a title.
            const bool isSame = std::exchange(section, converge) == converge;
            if (!isSame || card.groups.isEmpty()) {
                const auto named =
                    std::ranges::find(data_.qlist, group.converge, &LXSingleTestData::sheetTypeId);
                const bool isNamed = converge != 0 && named != data_.qlist.end();
                card.groups.append({isNamed ? named->testTypeName : QString(), {}});
            }
            const auto mark = outcome(question);
            card.groups.last().cells.append(
                {question.num, isAnswering() && mark != Mark::Open ? Mark::Answered : mark});
        }
    }
    return card;
}

void Sheet::restore(const QString& submissionText, int seconds) {
    QStringList optionIDs;
    // The id is the second part between underscores, ahead of any bar: "7_345|x" gives "345".
    for (const auto& entry : submissionText.split(',', Qt::SkipEmptyParts))
        optionIDs << entry.section('|', 0, 0).section('_', 1, 1);
    select(optionIDs);
    spent_ += std::chrono::seconds(std::max(seconds, 0));
}

void Sheet::select(const QStringList& optionIDs) {
    if (optionIDs.isEmpty()) return;
    const QSet<QString> picked(optionIDs.begin(), optionIDs.end());
    for (auto& group : data_.qlist) {
        for (auto& question : group.answerdata) {
            // A question she has already picked in keeps its picks, since a saved sheet may be
            // read late.
            if (isAnswered(question)) continue;
            for (auto& option : question.answer) option.isSelect = picked.contains(option.answerID);
        }
    }
}

void Sheet::run() {
    // A second call must not move the start, or the time since the first would be lost.
    if (!since_) since_ = Clock::now();
}

void Sheet::stop() {
    if (!since_) return;
    spent_ += Clock::now() - *since_;
    since_.reset();
}

int Sheet::secondsSpent() const {
    const auto spent = since_ ? spent_ + (Clock::now() - *since_) : spent_;
    const auto seconds = std::chrono::floor<std::chrono::seconds>(spent).count();
    // Capped at the limit, so that secondsShown() doesn't fall below 0: with 120 allowed, 119.8
    // gives 119 spent and 1 left.
    return int(std::min<qint64>(seconds, limit().value_or(INT_MAX)));
}

int Sheet::secondsShown() const { return limit() ? *limit() - secondsSpent() : secondsSpent(); }

/// A timed sheet that names no time has no limit, rather than being over at once.
std::optional<int> Sheet::limit() const {
    // The cap keeps minutes * 60 within an int.
    const int minutes = std::min(intValue(header().timers), INT_MAX / 60);
    return isTimed() && minutes > 0 ? std::optional(minutes * 60) : std::nullopt;
}
