/*
 * Routes to a subject's video lessons and to the cached courses.
 */
#pragma once

#include <QString>

#include "app/routes/Screens.h"

namespace routes {

struct VideoStudy {
    QString subjectID;
    QString goodsID{};
};

struct CachedCourses {};

} // namespace routes
