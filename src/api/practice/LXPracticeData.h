#pragma once

#include <QList>
#include <QString>
#include <QVariantMap>

// A sheet of questions: a paper, an exercise made for the user, or the user's wrong questions or
// favourites. Questions, options and explanations are rich texts (`appcontent`): lists of items
// that LXTextAndImageData describes, kept as they came for the rich-text view.

struct LXTextAndImageData {
    QString type;  // "txt" or "img"
    QString value; // the text, or the address of the picture
    double w = 0;  // size of the picture in pixels
    double h = 0;

    static void fields(auto&& field) {
        field("type", &LXTextAndImageData::type);
        field("value", &LXTextAndImageData::value);
        field("w", &LXTextAndImageData::w);
        field("h", &LXTextAndImageData::h);
    }
};

/// A core exam point, with the page that explains it.
struct LXExamPointData {
    QString title;
    QString url; // opened through the router

    static void fields(auto&& field) {
        field("title", &LXExamPointData::title);
        field("url", &LXExamPointData::url);
    }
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

    static void fields(auto&& field) {
        field("id", &LXAnswerData::answerID);
        field("qid", &LXAnswerData::qid);
        field("title", &LXAnswerData::title);
        field("appcontent", &LXAnswerData::appcontent);
        field("state", &LXAnswerData::state);
        field("rank", &LXAnswerData::rank);
        field("ctime", &LXAnswerData::ctime);
        field("utime", &LXAnswerData::utime);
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

    static void fields(auto&& field) {
        field("id", &LXExplainData::explainID);
        field("qid", &LXExplainData::qid);
        field("tid", &LXExplainData::tid);
        field("uniqid", &LXExplainData::uniqid);
        field("pic", &LXExplainData::pic);
        field("appcontent", &LXExplainData::appcontent);
        field("ccid", &LXExplainData::ccid);
        field("video_extra", &LXExplainData::video_extra);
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

    static void fields(auto&& field) {
        field("id", &LXAnswerSectionData::questionID);
        field("num", &LXAnswerSectionData::num);
        field("typeid", &LXAnswerSectionData::answerType);
        field("typename", &LXAnswerSectionData::selectionTypename);
        field("appcontent", &LXAnswerSectionData::appcontent);
        field("answer", &LXAnswerSectionData::answer);
        field("explain", &LXAnswerSectionData::explain);
        field("book", &LXAnswerSectionData::book);
        field("sid", &LXAnswerSectionData::sid);
        field("bid", &LXAnswerSectionData::bid);
        field("cid", &LXAnswerSectionData::cid);
        field("nid", &LXAnswerSectionData::nid);
        field("selectionInfo", &LXAnswerSectionData::selectionInfo);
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

    static void fields(auto&& field) {
        field("id", &LXSingleTestData::questionID);
        field("typeid", &LXSingleTestData::sheetTypeId);
        field("typename", &LXSingleTestData::testTypeName);
        field("converge", &LXSingleTestData::converge);
        field("subType", &LXSingleTestData::subType);
        field("split", &LXSingleTestData::split);
        field("appcontent", &LXSingleTestData::appcontent);
        field("answerdata", &LXSingleTestData::answerdata);
        field("uniqid", &LXSingleTestData::uniqid);
        field("sid", &LXSingleTestData::sid);
        field("bid", &LXSingleTestData::bid);
        field("cid", &LXSingleTestData::cid);
        field("nid", &LXSingleTestData::nid);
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

    static void fields(auto&& field) {
        field("id", &LXSheetConfigData::sheetID);
        field("type", &LXSheetConfigData::type);
        field("typeid", &LXSheetConfigData::sheetType);
        field("intro", &LXSheetConfigData::intro);
        field("qnums", &LXSheetConfigData::qnums);
        field("score", &LXSheetConfigData::score);
        field("sid", &LXSheetConfigData::sid);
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
    QString rpercent; // their right answers
    qint64 starttime = 0;
    qint64 endtime = 0;
    qint64 ctime = 0;
    QList<LXSheetConfigData> conf;

    static void fields(auto&& field) {
        field("id", &LXSheetIntro::sheetID);
        field("sid", &LXSheetIntro::sid);
        field("typeid", &LXSheetIntro::sheetType);
        field("title", &LXSheetIntro::title);
        field("intro", &LXSheetIntro::intro);
        field("state", &LXSheetIntro::state);
        field("year", &LXSheetIntro::year);
        field("timers", &LXSheetIntro::timers);
        field("countdown", &LXSheetIntro::countdown);
        field("total", &LXSheetIntro::total);
        field("dqnums", &LXSheetIntro::dqnums);
        field("allow", &LXSheetIntro::allow);
        field("utotal", &LXSheetIntro::utotal);
        field("rpercent", &LXSheetIntro::rpercent);
        field("starttime", &LXSheetIntro::starttime);
        field("endtime", &LXSheetIntro::endtime);
        field("ctime", &LXSheetIntro::ctime);
        field("conf", &LXSheetIntro::conf);
    }
};

struct LXPracticeData {
    LXSheetIntro sheet;
    QList<LXSingleTestData> qlist;

    QVariantList answer;  // ids of the options that the user submitted
    QVariantList collqid; // ids of the sub-questions among the user's favourites

    static void fields(auto&& field) {
        field("sheet", &LXPracticeData::sheet);
        field("qlist", &LXPracticeData::qlist);
        field("answer", &LXPracticeData::answer);
        field("collqid", &LXPracticeData::collqid);
    }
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
