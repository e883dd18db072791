#pragma once

#include <QString>

/// From now on the first ten crashes leave "stack-DATE.log" in the folder, with their reason and
/// five calls. The process then ends as it would have; after SIGPIPE it carries on.
void InstallUncaughtExceptionHandler(const QString& folder);
