#include "api/lessons/LXPlayerStatic.h"

LXPlayerStatic& LXPlayerStatic::sharedPlayerStatic() {
    static LXPlayerStatic shared;
    return shared;
}

void LXPlayerStatic::remove(const LXPlayRecords& reported) {
    for (auto subject = reported.begin(); subject != reported.end(); ++subject) {
        auto& kept = playerStaticDic[subject.key()];
        for (const auto& record : *subject) kept.removeOne(record);
        if (kept.isEmpty()) playerStaticDic.remove(subject.key());
    }
}
