#include "kit/base/core/CSharedLibrary.h"

#include <dlfcn.h>

#include <cstdio>

/// Doesn't use the kits' log, which is usually off: whoever installs the program has to see this.
static void tellWhatIsMissing() { std::fprintf(stderr, "%s\n", dlerror()); }

CSharedLibrary::CSharedLibrary(const std::string& name, int version)
    : handle_(dlopen(("lib" + name + ".so." + std::to_string(version)).c_str(), RTLD_LAZY)),
      complete_(handle_) {
    if (!handle_) tellWhatIsMissing();
}

CSharedLibrary::Symbol CSharedLibrary::Find(const char* name) {
    if (!handle_) return {nullptr};
    void* address = dlsym(handle_, name);
    if (!address) {
        tellWhatIsMissing();
        complete_ = false;
    }
    return {address};
}
