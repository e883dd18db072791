#pragma once

#include "kit/sound/CSoundTask.h"

/// For machines without a sound server: serves the task from the sound card until it ends or the
/// card goes away.
void serveWithAlsa(CSoundTask& task);
