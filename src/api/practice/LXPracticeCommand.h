/*
 * Fetches a sheet of questions in one of two ways through the same path: by the sheet's id, or put
 * together from the user's wrong questions or favourites within a part of the chapter tree. Both
 * ways fill the input first and get their result in `practiceData`.
 */
#pragma once

#include "api/client/LXBaseCommand.h"
#include "api/practice/LXPracticeData.h"

struct LXPracticeCommand_input {
    QString sheetid;
    QString type; // "2" the wrong questions, "3" the favourites
    QString sid;
    QString bid; // book, chapter and section; "0" for all of them
    QString cid;
    QString nid;

    static void fields(auto& m, auto&& field) {
        field("id", m.sheetid);
        field(NAMED(type, sid, bid, cid, nid));
    }
};

struct LXPracticeCommand_output : LXBaseCommand_output {
    LXPracticeData practiceData;

    static void fields(auto& m, auto&& field) { field("res", m.practiceData); }
};

/// A sheet that the service has.
class LXPracticeCommand : public LXCommand<LXPracticeCommand_input, LXPracticeCommand_output> {
public:
    LXPracticeCommand() : LXCommand("/zode/dosheet/get") {}
    void getSheetByID(const QString& sheetID, Completion complete) {
        // Clears what getCollectionSheetByType may have left, so that no type or chapter goes out
        // with the sheet's id.
        input = {};
        input.sheetid = sheetID;
        startGetWithComplete(std::move(complete));
    }
    void getCollectionSheetByType(int type, const QString& subjectID, const QString& bookID,
                                  const QString& chapterID, const QString& nodeID,
                                  Completion complete) {
        // The leading {} leaves `sheetid` null; the rest follows the order of the members.
        input = {{}, QString::number(type), subjectID, bookID, chapterID, nodeID};
        startGetWithComplete(std::move(complete));
    }
};
