#pragma once

#include <variant>

#include "api/course/LXCourseDetailCommand.h"

/// What the table of a goods tells its screen.
namespace detail {

struct LoadEnded {}; // LoadData follows, unless the answer has ended the sign-in
struct LoadData {
    const LXCourseDetailData* goods; // null: it could not be loaded
};
struct HideTab {}; // the goods is bought, and needs no bar
struct IsJoint {
    bool isjoint;
};
struct TeacherIntro {
    QString teacherID;
};
struct EnterCourse {
    LXCourseService_list item;
};
struct Activity {
    QString activityId;
};
struct TryList {};
struct Url {
    QString url;
};

using Event = std::variant<LoadEnded, LoadData, HideTab, IsJoint, TeacherIntro, EnterCourse,
                           Activity, TryList, Url>;

} // namespace detail
