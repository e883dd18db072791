#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kit/base/core/CReferenceControlT.h"

/// A local file as the kit uses it, in the manner of stdio. One thread uses it.
class IVMFile : public IReferenceControl {
public:
    [[gnu::warn_unused_result]] virtual int fopen(const std::string& name,
                                                  const std::string& mode) = 0;
    virtual int fclose() = 0;
    virtual int fseek(int64_t offset, int origin) = 0; // SEEK_SET, SEEK_CUR or SEEK_END
    virtual int fflush() = 0;
    virtual int64_t write(const void* data, size_t size) = 0; // how much was taken
    virtual int64_t write(std::string_view data) = 0;
    virtual int64_t read(void* data, size_t size) = 0; // how much there was
    virtual int64_t ftell() = 0;                       // -1 without a file
    virtual bool feof() = 0;
    /// Locks the whole file against other processes, or lets it go.
    virtual int LockFile(bool lock, bool retry) = 0;
    virtual std::string GetFileName() const = 0;
    virtual void SetBufferSize(int) {}
};
