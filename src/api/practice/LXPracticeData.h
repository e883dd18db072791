#pragma once

#include <QList>
#include <QString>
#include <QVariantMap>

#include "api/client/Mapper.h"

// A sheet of questions: a paper, an exercise made for the user, or the user's wrong questions or
// favourites. Questions, options and explanations are rich texts (`appcontent`): lists of items
// that LXTextAndImageData describes, kept as they came for the rich-text view.

struct LXTextAndImageData {
    QString type;  // "txt" or "img"
    QString value; // the text, or the address of the picture
    double w = 0;  // size of the picture in pixels
    double h = 0;

    static void fields(auto& m, auto&& field) { field(NAMED(type, value, w, h)); }
};

/// A core exam point, with the page that explains it.
struct LXExamPointData {
    QString title;
    QString url; // opened through the router

    static void fields(auto& m, auto&& field) { field(NAMED(title, url)); }
};

struct LXAnswerData {
    QString answerID;
    QString qid;   // the sub-question
    QString title; // the label: "A"
    QVariantList appcontent;
    bool state = false; // correct
    QString rank;
    qint64 ctime = 0;
    qint64 utime = 0;

    bool isSelect = false; // picked by the user

    static void fields(auto& m, auto&& field) {
        field("id", m.answerID);
        field(NAMED(qid, title, appcontent, state, rank, ctime, utime));
    }
};

struct LXExplainData {
    QString explainID;
    QString qid;
    QString tid;
    QString uniqid;
    QString pic;
    QVariantList appcontent;
    QString ccid; // its video, as the player takes it; empty when there is none
    QString video_extra;

    static void fields(auto& m, auto&& field) {
        field("id", m.explainID);
        field(NAMED(qid, tid, uniqid, pic, appcontent, ccid, video_extra));
    }
};

/// A sub-question with its options.
struct LXAnswerSectionData {
    QString questionID; // what favourites, wrong questions, comments and error reports refer to
    int num = 0;        // counted through the sheet
    int answerType = 0; // 1, 6 one option; 2 several; 0, 4, 5 answered on paper
    QString selectionTypename;
    QVariantList appcontent;
    QList<LXAnswerData> answer;
    LXExplainData explain;
    QList<LXExamPointData> book;
    QString sid;
    QString bid;
    QString cid;
    QString nid;
    QVariantMap selectionInfo;

    bool hasCollection = false; // among the user's favourites

    static void fields(auto& m, auto&& field) {
        field("id", m.questionID);
        field(NAMED(num, appcontent, answer, explain, book, sid, bid, cid, nid, selectionInfo));
        field("typeid", m.answerType);
        field("typename", m.selectionTypename);
    }
};

/// A question with its sub-questions; a plain one has a single sub-question. Screens also make one
/// for the page that introduces a section: `subType` 3, its text in `configInfo`.
struct LXSingleTestData {
    QString questionID;
    QString sheetTypeId; // the type of the question
    QString testTypeName;
    QString converge; // the section of a timed sheet, as in LXSheetConfigData::sheetType
    int subType = 0;
    bool split = false; // sub-questions have a text of their own
    QVariantList appcontent;
    QList<LXAnswerSectionData> answerdata;
    QString uniqid;
    QString sid;
    QString bid; // its place in the chapter tree: book, chapter, section
    QString cid;
    QString nid;

    QString configInfo;

    static void fields(auto& m, auto&& field) {
        field("id", m.questionID);
        field("typeid", m.sheetTypeId);
        field("typename", m.testTypeName);
        field(NAMED(converge, subType, split, appcontent, answerdata, uniqid, sid, bid, cid, nid));
    }
};

/// A section of a timed sheet.
struct LXSheetConfigData {
    QString sheetID;
    QString type; // its name
    QString sheetType;
    QString intro;
    QString qnums;
    QString score;
    QString sid;

    static void fields(auto& m, auto&& field) {
        field("id", m.sheetID);
        field(NAMED(type, intro, qnums, score, sid));
        field("typeid", m.sheetType);
    }
};

/// The header of a sheet.
struct LXSheetIntro {
    QString sheetID;
    QString sid; // the subject
    QString sheetType;
    QString title;
    QString intro;
    QString state;
    QString year;
    QString timers;         // minutes: the limit of a timed sheet, a hint for others
    bool countdown = false; // a timed sheet
    int total = 0;          // questions
    int dqnums = 0;
    int allow = 0;    // 0: its videos are for members only
    int utotal = 0;   // users who did it
    QString rpercent; // right answers of all users
    qint64 starttime = 0;
    qint64 endtime = 0;
    qint64 ctime = 0;
    QList<LXSheetConfigData> conf;

    static void fields(auto& m, auto&& field) {
        field("id", m.sheetID);
        field(NAMED(sid, title, intro, state, year, timers, countdown, total, dqnums, allow, utotal,
                    rpercent, starttime, endtime, ctime, conf));
        field("typeid", m.sheetType);
    }
};

struct LXPracticeData {
    LXSheetIntro sheet;
    QList<LXSingleTestData> qlist;

    QVariantList answer;  // ids of the options that the user submitted
    QVariantList collqid; // ids of the sub-questions among the user's favourites

    static void fields(auto& m, auto&& field) { field(NAMED(sheet, qlist, answer, collqid)); }
    void mapped() {
        // Only ids that are sent as texts count.
        const auto isNoText = [](const QVariant& id) { return id.typeId() != QMetaType::QString; };
        answer.removeIf(isNoText);
        collqid.removeIf(isNoText);
    }
};

/// The picked options in the form in which they are submitted, and kept while a sheet is
/// unfinished: "11_101|A_1,12_202|B_2". Empty, not null, without any.
QString submissionText(const QList<LXSingleTestData>& questions);
