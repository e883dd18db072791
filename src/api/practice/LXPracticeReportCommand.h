/*
 * Fetches the result of a submitted sheet by its id. The reply's `res` is mapped into three parts:
 * the summary with the sections of the sheet, a card for each sub-question, and exam points. Cards
 * aren't nested in their sections; the two are joined through the section's type.
 */
#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/practice/LXPracticeData.h"

/// A section of a timed sheet.
struct LXPracticeReportConfData {
    QString confId;
    // A card with `converge` "3" belongs to the section whose `sheetTypeid` is "3".
    QString sheetTypeid; // as in LXPracticeCardData::converge
    QString sheetTypename;
    QString intro;
    QString qnums;
    QString score;
    QString sid;

    static void fields(auto& m, auto&& field) {
        field("id", m.confId);
        // C++ keywords, which can't be names of members, hence the two mappings by hand.
        field("typeid", m.sheetTypeid);
        field("typename", m.sheetTypename);
        field(NAMED(intro, qnums, score, sid));
    }
};

struct LXPracticeReportInfoData {
    QString infoId;
    QString sid;
    QString title;
    QString rate;    // right answers: "80%"
    QString outride; // examinees with a lower rate: "73%"
    QString rank;    // null while there is none
    QList<LXPracticeReportConfData> conf;

    static void fields(auto& m, auto&& field) {
        field("id", m.infoId);
        field(NAMED(sid, title, rate, outride, rank, conf));
    }
};

/// How a sub-question was answered.
struct LXPracticeCardData {
    QString cardID; // the sub-question
    QString practiceTypeid;
    QString converge; // its section
    QString qnum;
    // Compare with the exact number: tested as a bool, 2 would pass for right.
    int isright = 0; // 1 right, 0 wrong, 2 not answered

    static void fields(auto& m, auto&& field) {
        field("id", m.cardID);
        field("typeid", m.practiceTypeid);
        field(NAMED(converge, qnum, isright));
    }
};

struct LXPracticeReportData {
    LXPracticeReportInfoData info;
    // A flat list across all sections.
    QList<LXPracticeCardData> card;
    QList<LXExamPointData> book;

    static void fields(auto& m, auto&& field) { field(NAMED(info, card, book)); }
};

struct LXPracticeReportCommand_input {
    QString sheetid;

    // Goes out as `id`, though the member is named otherwise.
    static void fields(auto& m, auto&& field) { field("id", m.sheetid); }
};

struct LXPracticeReportCommand_output : LXBaseCommand_output {
    LXPracticeReportData reportData;

    static void fields(auto& m, auto&& field) { field("res", m.reportData); }
};

/// The result of a submitted sheet.
class LXPracticeReportCommand
    : public LXCommand<LXPracticeReportCommand_input, LXPracticeReportCommand_output> {
public:
    LXPracticeReportCommand() : LXCommand("/zode/report/get") {}
    void loadReportWithSheetID(const QString& sheetID, Completion complete) {
        input = {sheetID};
        startGetWithComplete(std::move(complete));
    }
};
