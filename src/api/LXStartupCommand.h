#pragma once

#include "api/LXBaseCommand.h"

struct LXStartupCommand_input {
    QString year; // "0" while the user has none

    static void fields(auto&& field) { field("year", &LXStartupCommand_input::year); }
};

/// The advertisement that is shown at launch.
struct LXAdvObject {
    QString adsid;
    QString title;
    QString pic;
    QString url;   // opened when it is tapped
    QString times; // seconds

    static void fields(auto&& field) {
        field("id", &LXAdvObject::adsid);
        field("title", &LXAdvObject::title);
        field("pic", &LXAdvObject::pic);
        field("url", &LXAdvObject::url);
        field("times", &LXAdvObject::times);
    }
};

struct LXStartupCommand_output : LXBaseCommand_output {
    QString ip;
    std::optional<LXAdvObject> myAdvObj;
    bool iospay = false; // some shop and payment features are for purchases in the store only

    static void fields(auto&& field) {
        field("res.ip", &LXStartupCommand_output::ip);
        field("res.ad", &LXStartupCommand_output::myAdvObj);
    }
    void mapped() { iospay = res["iospay"].toInt() == 1; }
};

/// The switches of the application. Every screen reads them from the last answer of the one
/// command.
class LXStartupCommand : public LXCommand<LXStartupCommand_input, LXStartupCommand_output> {
public:
    static LXStartupCommand& defaultCommand();
    void requestWithComplete(Completion complete) { startGet(std::move(complete)); }

private:
    LXStartupCommand();
};
