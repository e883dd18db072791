#pragma once

#include "local-service/world/Content.h"

namespace local {

class Service;

/// A recorded lesson where it stands. Its id is that of its series and two digits more.
struct Lesson {
    QString series;
    int number = 0; // in the series, from 1
    QJsonObject chapter{};
    QString name{}; // empty when there is no such lesson
    QString next{}; // the name of the one that follows in the series
};
Lesson findLesson(const Service& service, const QString& id);

} // namespace local
