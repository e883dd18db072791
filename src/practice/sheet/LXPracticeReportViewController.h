#pragma once

#include "api/practice/LXPracticeReportCommand.h"
#include "practice/sheet/LXPracticeViewController.h"

/// The result of a submitted sheet, and the ways into its analysis.
class LXPracticeReportViewController : public LXViewController {
public:
    LXPracticeReportViewController(QString sheetID, const QString& title);

    void load() override;

private:
    void show(const LXPracticeReportData& report);
    void addScores(plain::Form& form, const LXPracticeReportInfoData& info);
    void addButtons(const LXPracticeReportData& report);
    void openAnalysis(LXPracticeViewController::Options options);

    QString sheetID_;
};
