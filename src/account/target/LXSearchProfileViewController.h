#pragma once

#include "account/target/LXNodeTableView.h"
#include "app/LXViewController.h"
#include "platform/view/text/TextInput.h"

/// Finds a major or a school by a keyword. What the user's record holds is ticked.
class LXSearchProfileViewController : public LXViewController {
public:
    enum Type { Majors, UndergraduateSchools, TargetSchools };
    LXSearchProfileViewController(Type type, OnChoice onEvent)
        : type_(type), onEvent_(std::move(onEvent)) {}

    static void open(LXViewController* from, Type type, const OnChoice& onEvent);
    /// The bar at the top of a picker, which opens the search in place of taking text.
    static ui::View* newSearchBar(LXViewController* from, Type type, const OnChoice& onEvent);

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void load() override;

private:
    QStringList tickedIds() const;
    void sendSearchRequest(const QString& keyword);

    Type type_;
    OnChoice onEvent_;
    ui::SearchField* searchBar_ = nullptr;
    LXNodeTableView* nodeTableView_ = nullptr;
};
