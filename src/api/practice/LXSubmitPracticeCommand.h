#pragma once

#include "api/client/Outbox.h"

struct LXSubmitPracticeCommand_input {
    QString sheetid;
    QString sid;
    QString answers; // see submissionText
    QString ptime;   // seconds spent on the sheet

    static void fields(auto& m, auto&& field) {
        field("id", m.sheetid);
        field(NAMED(sid, answers, ptime));
    }
};

using LXSubmitPracticeCommand_output = LXBaseCommand_output;

class LXSubmitPracticeCommand
    : public LXCommand<LXSubmitPracticeCommand_input, LXSubmitPracticeCommand_output> {
public:
    LXSubmitPracticeCommand() : LXCommand("/zode/action/submit") {}
    void submitPractice(const QString& sheetID, const QString& subjectID, const QString& answers,
                        const QString& ptime, Completion complete) {
        input = {sheetID, subjectID, answers, ptime};
        Outbox::ofStudent().post(sheetID, *this, std::move(complete), ago);
    }

    std::chrono::seconds ago{}; // since she last did something on the sheet; a newer result stays
};
