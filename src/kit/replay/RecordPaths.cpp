#include "kit/replay/RecordPaths.h"

#include <cstdlib>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/SetupConfig.h"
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

std::string folderOf(std::string_view path) {
    return std::string(path.substr(0, path.rfind('/') + 1));
}

std::string nameOf(std::string_view path) { return std::string(path.substr(path.rfind('/') + 1)); }

std::string withSlash(std::string folder) {
    if (!folder.ends_with('/')) folder += '/';
    return folder;
}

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
