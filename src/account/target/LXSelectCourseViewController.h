/*
 * Declares the category screen and its one-line row. The screen keeps all loaded categories and
 * the index of the chosen degree, and its table rows are rebuilt from these two.
 */
#pragma once

#include <array>

#include "account/RowTable.h"
#include "account/target/Choice.h"
#include "api/account/LXMajorCommand.h"
#include "app/LXViewController.h"

struct LXSelectCourseTableViewCell : ui::TableCell {
    struct Row {
        QString name;
        std::function<void()> open;
        static constexpr double height = 50;
    };
    void cellForDic(const Row& row);
};
using LXSelectCourseTableView = RowTable<LXSelectCourseTableViewCell>;

/// The first step to a major: the categories of the two kinds of degree.
class LXSelectCourseViewController : public LXViewController {
public:
    LXSelectCourseViewController(QStringList majorDic, OnChoice onEvent)
        : majorDic_(std::move(majorDic)), onEvent_(std::move(onEvent)) {}

    void viewDidLoad() override;
    void load() override;

private:
    void addDegreeButton(int degree, const QString& title, double top);
    void showDegree(int degree);

    QStringList majorDic_; // the ids to tick
    OnChoice onEvent_;
    QList<LXMajorObject> categories_;
    // Index into the buttons and the degree ids, so it has to be 0 or 1.
    int degree_ = 0;
    // Null until viewDidLoad has added both buttons; showDegree must not run earlier.
    std::array<ui::Button*, 2> courseButtonArr_{};
    LXSelectCourseTableView* courseTableView_ = nullptr;
};
