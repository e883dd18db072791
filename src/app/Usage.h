/*
 * Reports usage events to the analytics of the shared partners object; the single-pair form wraps
 * its pair in a map.
 */
#pragma once

#include "platform/partners/Partners.h"

inline void countEvent(const QString& event, const QVariantMap& attributes = {}) {
    platform::Partners::shared().analytics->event(event, attributes);
}

inline void countEvent(const QString& event, const QString& attribute, const QString& value) {
    countEvent(event, {{attribute, value}});
}
