#pragma once

#include "platform/view/base/Look.h"

/// The fonts of all screens; sizes are not scaled.
inline QFont lx_systemFontOfSize(double size) { return ui::systemFont(size); }
inline QFont lx_boldSystemFontOfSize(double size) { return ui::boldSystemFont(size); }
