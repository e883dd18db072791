#pragma once

#include <string>

/// Where a file that an index or play list names is kept. Empty, which no file can be opened by,
/// for a name that would leave the folder.
std::string recordFile(const std::string& folder, const std::string& name);

/// A download keeps pictures as "name.png.1", so that the system doesn't take them for photos.
std::string downloadedName(const std::string& name);

/// The folder for cached records, or else the one for records that lie beside the service. Ends
/// with "/".
const std::string& GetRecordCacheDir(bool cacheRoot);
