#pragma once

#include "api/client/DeviceIdentity.h"
#include "api/client/LXBaseCommand.h"
#include "api/client/LXSettings.h"
#include "api/client/UserDataCenter.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"

struct LXPushHitsCommand_input {
    QString ct{}; // the event: "push", "start", "stop", "ad", "video"
    QString sid{};
    QString taskid{}; // the push, advertisement or video
    QString type{};
    QString tid = clientType;
    QString uid{};
    QString bid{}; // where a video stands in its course: subject, chapter, item
    QString cid{};
    QString nid{};
    QString time{};  // seconds
    QString etime{}; // position in the video

    static void fields(auto& m, auto&& field) {
        field(NAMED(ct, sid, type, tid, uid, bid, cid, nid, time, etime));
        field("id", m.taskid);
    }
};

using LXPushHitsCommand_output = LXBaseCommand_output;

/// Counts one event on the statistics host, which answers with a picture: nobody reads it.
class LXPushHitsCommand : public LXCommand<LXPushHitsCommand_input, LXPushHitsCommand_output> {
public:
    LXPushHitsCommand() : LXCommand("/x.gif") {
        mayRepeat = false; // or it counts twice
        baseUrl = "http://" + LXGetConfig()["loghits"].toString();
    }

    void startPushHitsWith(const QString& taskid, const QString& type, Completion complete = {}) {
        input.taskid = taskid;
        input.type = type;
        input.uid = UserDataCenter::defaultCenter().signedInUid();
        input.ct = "push";
        input.sid = "1";
        startGetWithComplete(std::move(complete));
    }
    void startVideoStaticWithDic(const LXPushHitsCommand_input& fields, Completion complete = {}) {
        input = fields;
        startGetWithComplete(std::move(complete));
    }
    void startStartStopWithDic(const LXPushHitsCommand_input& fields, Completion complete = {}) {
        startVideoStaticWithDic(fields, std::move(complete));
    }
};
