/*
 * Switches a sub-question's place among the favourites with a POST request; the direction lies in
 * the path, not in the input.
 */
#pragma once

#include "api/client/LXBaseCommand.h"

struct LXPracticeCollectionCommand_input {
    QString fid; // the sub-question
    QString type;
    QString sid;

    static void fields(auto& m, auto&& field) { field(NAMED(fid, type, sid)); }
};

using LXPracticeCollectionCommand_output = LXBaseCommand_output;

/// Makes a sub-question a favourite, or no longer one.
class LXPracticeCollectionCommand
    : public LXCommand<LXPracticeCollectionCommand_input, LXPracticeCollectionCommand_output> {
public:
    LXPracticeCollectionCommand() : LXCommand("/zode/coll/add") {}
    void colloectionHasAdd(bool hasAdd, const QString& type, const QString& collectionID,
                           const QString& sid, Completion complete) {
        // `hasAdd` is the present state, not the wish: true means already a favourite and so leads
        // to `del`.
        path = hasAdd ? "/zode/coll/del" : "/zode/coll/add";
        input = {collectionID, type, sid};
        startPostWithComplete(std::move(complete));
    }
};
