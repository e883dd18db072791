#pragma once

#include <QSet>
#include <map>
#include <optional>

#include "app/routes/PracticeRoutes.h"
#include "practice/sheet/SavedSheet.h"
#include "practice/sheet/SheetPager.h"

/// A sheet, page by page: to be answered against the clock, or read with its analysis.
class LXPracticeViewController : public LXViewController {
public:
    /// What only the lists and the report of this feature ask for.
    struct Options {
        routes::QuestionTree::Type collection = routes::QuestionTree::Chapters; // of collectionDic
        bool isTimed = false;              // whatever its header says
        std::optional<QStringList> only{}; // ids of the sub-questions to show
        int firstQuestion = 0;
    };
    explicit LXPracticeViewController(routes::Practice route) : route_(std::move(route)) {}
    LXPracticeViewController(routes::Practice route, Options options)
        : route_(std::move(route)), options_(std::move(options)) {}

    void viewDidLoad() override;
    void load() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    bool goesBack() override;

    void show(LXPracticeData data); // in place of loading it

private:
    bool isCollection() const { return options_.collection != routes::QuestionTree::Chapters; }

    // The pages
    void showPages(int page);
    void addBars();
    QuestionPage* makePage(const QRectF& frame, int page);
    void pageChanged();
    void showItems();
    void loadComments();
    void showCard();
    void hideCard();

    // Answering, in LXPracticeAnswering.cpp
    void showCover();
    void begunIn(const LXPracticeViewController& other);
    bool isSeen() const;
    void goOn();
    void goAway();
    void runClock();
    void takeBack();
    void stopClock();
    void tick();
    void pick(int page, int option);
    void turnFrom(int page);
    void save();
    void pause();
    void tellService(bool isPaused);
    void confirmSubmission();
    void submit();
    bool isHandedIn() const; // though the service may not have heard of it
    void showReport();

    // Favourites and analysis
    void toggleFavourite();
    std::function<void()> busyStar(const QString& questionID);
    void removeWrongQuestion();
    void drop(const QString& questionID);
    void letHerLook(platform::Clock::duration time);
    void takeTouches(bool takes);
    void playVideo(const LXExplainData& explanation);

    routes::Practice route_;
    Options options_;
    std::optional<Sheet> sheet_;
    std::optional<SavedSheet> saved_;      // while it is being answered
    platform::Clock::time_point lastDeed_; // a pick, or that she opened the sheet
    bool isSubmitting_ = false;
    bool goesOnWhenSeen_ = false; // the clock
    platform::Timer tick_;
    platform::Timer turn_; // to the next page, after a single choice
    platform::Timer look_; // at a question that has come by itself

    std::map<const LXSingleTestData*, double> placeInText_; // how far she has scrolled in each
    QSet<QString> waitingStars_;                            // for the service, by their questions

    SheetPager* pager_ = nullptr;
    ui::View* card_ = nullptr;
    ui::Label* clock_ = nullptr;
    ui::Button* favourite_ = nullptr;
    ui::Button* bin_ = nullptr; // only among the wrong questions
    ui::Button* previous_ = nullptr;
    ui::Button* progress_ = nullptr;
    ui::Button* next_ = nullptr;
};
