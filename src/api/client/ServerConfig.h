#pragma once

#include <QString>

// The file that LXGetConfig reads. It starts with the built-in addresses and follows, once a day, a
// list that the service publishes for the case that its domains move.

QString serverConfigPath();

/// For each start: writes the defaults on the first one, over the file of an old version, and when
/// the settings name another service.
void setDefaultConfig();
/// For each start: asks for the published list unless that was done today.
void setUpDomainBackupList();
/// The next start asks again, whatever the day.
void refreshConfigAtNextStart();
