#include "api/lessons/LXPlayerStatic.h"

#include <map>

#include "api/client/UserDataCenter.h"

LXPlayerStatic& LXPlayerStatic::sharedPlayerStatic() {
    return of(UserDataCenter::defaultCenter().signedInUid());
}

LXPlayerStatic& LXPlayerStatic::of(const QString& uid) {
    static std::map<QString, LXPlayerStatic> students;
    return students[uid];
}

void LXPlayerStatic::remove(const LXPlayRecords& reported) {
    for (auto subject = reported.begin(); subject != reported.end(); ++subject) {
        auto& kept = playerStaticDic[subject.key()];
        for (const auto& record : *subject) kept.removeOne(record);
        if (kept.isEmpty()) playerStaticDic.remove(subject.key());
    }
}
