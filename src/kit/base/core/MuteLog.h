#pragma once

/// For a program whose user has no use for the kits' log: from now on none of it is written. The
/// kits call much an error that is everyday life, such as joining between two key frames.
void muteKitLog();
