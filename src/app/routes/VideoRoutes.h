#pragma once

#include <QString>

#include "app/routes/Screens.h"

namespace routes {

struct VideoStudy {
    static constexpr auto screen = "LXVideoStudyViewController";
    QString subjectID;
    QString goodsID{};
};

struct CachedCourses {
    static constexpr auto screen = "LXBookCacheViewController";
};

} // namespace routes
