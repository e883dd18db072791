#include "api/lessons/LXPlayerStatic.h"

#include "api/client/UserDataCenter.h"

/// A record doesn't say whose it is: the service counts it for whoever sends it.
LXPlayerStatic& LXPlayerStatic::sharedPlayerStatic() {
    static LXPlayerStatic shared;
    static QString student; // the last one who was signed in
    const auto& uid = UserDataCenter::defaultCenter().uid;
    if (!uid.isEmpty() && std::exchange(student, uid) != uid) shared.playerStaticDic.clear();
    return shared;
}

void LXPlayerStatic::remove(const LXPlayRecords& reported) {
    for (auto subject = reported.begin(); subject != reported.end(); ++subject) {
        auto& kept = playerStaticDic[subject.key()];
        for (const auto& record : *subject) kept.removeOne(record);
        if (kept.isEmpty()) playerStaticDic.remove(subject.key());
    }
}
