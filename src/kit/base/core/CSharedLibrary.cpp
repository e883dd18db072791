#include "kit/base/core/CSharedLibrary.h"

#include <dlfcn.h>

#include "kit/base/core/CLogWrapper.h"

CSharedLibrary::CSharedLibrary(const std::string& name, int version)
    : handle_(dlopen(("lib" + name + ".so." + std::to_string(version)).c_str(), RTLD_LAZY)),
      complete_(handle_) {
    if (!handle_) logError("CSharedLibrary::CSharedLibrary, ", dlerror());
}

CSharedLibrary::Symbol CSharedLibrary::Find(const char* name) {
    if (!handle_) return {nullptr};
    void* address = dlsym(handle_, name);
    if (!address) {
        logError("CSharedLibrary::Find, not found: ", name);
        complete_ = false;
    }
    return {address};
}
