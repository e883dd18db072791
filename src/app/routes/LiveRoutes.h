#pragma once

#include <QString>

#include "app/routes/Screens.h"

namespace routes {

struct LiveCourse {
    QString lessonid;
    QString shopid{}; // the goods that it is part of, where the caller knows them
};

/// Live guidance, or the papers of a stage.
struct LiveList {
    QString type;     // "1" live classes, "2" papers
    QString cellType; // the kind of row: "2" live classes, "1" papers
    bool isBuy = false;
    QString ids{};
    QString sid{};
};

} // namespace routes
