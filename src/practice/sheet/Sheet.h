#pragma once

#include <optional>

#include "api/practice/LXPracticeData.h"
#include "platform/core/Clock.h"

/// What an answer card shows: the sub-questions in order, grouped by section in a timed sheet.
struct AnswerCard {
    enum class Mark { Open, Answered, Right, Wrong };
    struct Cell {
        int number;
        Mark mark;
    };
    struct Group {
        QString title;
        QList<Cell> cells;
    };
    QList<Group> groups;
};

/// The rules of a sheet: its pages, the student's picks and its clock.
class Sheet {
public:
    enum class Purpose {
        Answering,
        Analysis,   // with the picks that were submitted
        Collection, // wrong questions or favourites, numbered anew
    };
    Sheet(LXPracticeData data, Purpose purpose);

    const LXSheetIntro& header() const { return data_.sheet; }
    bool isAnswering() const { return purpose_ == Purpose::Answering; }

    // A page is a sub-question, or the introduction of a section.
    int pageCount() const { return int(pages_.size()); }
    const LXSingleTestData& group(int page) const { return data_.qlist[pages_[page].group]; }
    const LXAnswerSectionData* question(int page) const; // null for an introduction
    int questionsUpTo(int page) const;
    int questionCount() const { return questionsUpTo(pageCount() - 1); }
    int pageOfQuestion(int index) const; // counted from 0; the first page when there is none
    int firstOpenPage() const;           // where to go on
    void keepOnly(const QStringList& questionIDs);
    void remove(const QString& questionID);
    void setFavourite(const QString& questionID, bool isFavourite);

    // Picks
    static bool offersOptions(const LXAnswerSectionData& question);
    static bool isSingleChoice(const LXAnswerSectionData& question);
    static AnswerCard::Mark outcome(const LXAnswerSectionData& question); // Open, Right or Wrong
    bool pick(int page, int option); // false when it can't be picked, or no longer
    int answerableCount() const;
    int answeredCount() const;
    bool hasResult() const { return !data_.answer.isEmpty(); } // the sheet was submitted before
    AnswerCard card() const;
    QString submissionText() const { return ::submissionText(data_.qlist); }
    void restore(const QString& submissionText, int seconds); // beside what has been picked since

    // The clock
    bool isTimed() const { return header().countdown; }
    void run();
    void stop();
    bool isRunning() const { return since_.has_value(); }
    int secondsSpent() const;
    int secondsShown() const; // left, or spent
    bool hasRunOut() const { return limit() && secondsSpent() >= *limit(); }

private:
    struct Page {
        int group;
        int part; // -1: an introduction
    };
    int count(bool (*counts)(const LXAnswerSectionData&)) const; // questions
    void select(const QStringList& optionIDs);
    void addIntroductions();
    void removeIf(const std::function<bool(const LXAnswerSectionData&)>& unwanted);
    void makePages();
    std::optional<int> limit() const; // seconds

    LXPracticeData data_;
    Purpose purpose_;
    QList<Page> pages_;
    platform::Clock::duration spent_{}; // spent until the clock was last started
    std::optional<platform::Clock::time_point> since_;
};
