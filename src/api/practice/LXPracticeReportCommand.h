#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/practice/LXPracticeData.h"

/// A section of a timed sheet.
struct LXPracticeReportConfData {
    QString confId;
    QString sheetTypeid; // as in LXPracticeCardData::converge
    QString sheetTypename;
    QString intro;
    QString qnums;
    QString score;
    QString sid;

    static void fields(auto&& field) {
        field("id", &LXPracticeReportConfData::confId);
        field("typeid", &LXPracticeReportConfData::sheetTypeid);
        field("typename", &LXPracticeReportConfData::sheetTypename);
        field("intro", &LXPracticeReportConfData::intro);
        field("qnums", &LXPracticeReportConfData::qnums);
        field("score", &LXPracticeReportConfData::score);
        field("sid", &LXPracticeReportConfData::sid);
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

    static void fields(auto&& field) {
        field("id", &LXPracticeReportInfoData::infoId);
        field("sid", &LXPracticeReportInfoData::sid);
        field("title", &LXPracticeReportInfoData::title);
        field("rate", &LXPracticeReportInfoData::rate);
        field("outride", &LXPracticeReportInfoData::outride);
        field("rank", &LXPracticeReportInfoData::rank);
        field("conf", &LXPracticeReportInfoData::conf);
    }
};

/// How a sub-question was answered.
struct LXPracticeCardData {
    QString cardID; // the sub-question
    QString practiceTypeid;
    QString converge; // its section
    QString qnum;
    int isright = 0; // 1 right, 0 wrong, 2 not answered

    static void fields(auto&& field) {
        field("id", &LXPracticeCardData::cardID);
        field("typeid", &LXPracticeCardData::practiceTypeid);
        field("converge", &LXPracticeCardData::converge);
        field("qnum", &LXPracticeCardData::qnum);
        field("isright", &LXPracticeCardData::isright);
    }
};

struct LXPracticeReportData {
    LXPracticeReportInfoData info;
    QList<LXPracticeCardData> card;
    QList<LXExamPointData> book;

    static void fields(auto&& field) {
        field("info", &LXPracticeReportData::info);
        field("card", &LXPracticeReportData::card);
        field("book", &LXPracticeReportData::book);
    }
};

struct LXPracticeReportCommand_input {
    QString sheetid;

    static void fields(auto&& field) { field("id", &LXPracticeReportCommand_input::sheetid); }
};

struct LXPracticeReportCommand_output : LXBaseCommand_output {
    LXPracticeReportData reportData;

    static void fields(auto&& field) { field("res", &LXPracticeReportCommand_output::reportData); }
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
