#pragma once

#include "platform/partners/Partners.h"

namespace platform {

/// Partners that are played by the local service (setting "partners"; without it they are silent).
Partners localPartners();

} // namespace platform
