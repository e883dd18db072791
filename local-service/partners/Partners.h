#pragma once

#include "local-service/http/Service.h"

namespace local {

// The partners that have files of their own.
void addLessonHost(Service& service);
void addStore(Service& service);

} // namespace local
