#include "kit/replay/RecordPaths.h"

#include <cstdlib>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/SetupConfig.h"
#include "kit/base/files/Paths.h"
#include "kit/base/files/SafePath.h"
#include "kit/base/files/WholeFile.h"

namespace {

std::string makeCacheRoot() {
    std::string root = GetHomeDir() + "/cache/recordplay/";
    makeFoldersFor(root);
    return root;
}

std::string findRecordPath() {
    const std::string configured = SetupConfigGet("general", "recordpath");
    if (!configured.empty()) return withSlash(configured);
    const char* home = std::getenv("OV_RECORD_HOME");
    return withSlash(home ? home : "/tmp");
}

} // namespace

std::string recordFile(const std::string& folder, const std::string& name) {
    if (name.empty()) return {};
    auto path = safeJoin(folder, name);
    if (!path) logWarn("recordFile, leaves the folder, name=", name);
    return std::move(path).value_or("");
}

std::string downloadedName(const std::string& name) {
    return name.find(".png") == std::string::npos ? name : name + ".1";
}

const std::string& GetRecordCacheDir(bool cacheRoot) {
    if (cacheRoot) {
        static const std::string root = makeCacheRoot();
        return root;
    }
    static const std::string path = findRecordPath();
    return path;
}
