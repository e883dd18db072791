/*
 * Declares a file object that owns one stdio stream, which derived classes reach through file_,
 * and the factory that picks an implementation by number.
 */
#pragma once

#include <cstdio>
#include <memory>

#include "kit/base/files/IVMFile.h"

/// A plain stdio file.
class CVMFileSimple : public CReferenceControlT<IVMFile> {
public:
    enum Kind { Simple, Buffered, Memory };
    static CSmartPointerT<IVMFile> Create(int kind); // null for any other kind

    int fopen(const std::string& name, const std::string& mode) override;
    int fclose() override;
    int fseek(int64_t offset, int origin) override;
    int fflush() override;
    int64_t write(const void* data, size_t size) override;
    int64_t write(std::string_view data) override { return write(data.data(), data.size()); }
    int64_t read(void* data, size_t size) override;
    int64_t ftell() override;
    bool feof() override;
    int LockFile(bool lock, bool retry) override;
    std::string GetFileName() const override { return name_; }

protected:
    // unique_ptr calls this for a non-null pointer only. The result is lost here, so whoever needs
    // it calls the member fclose() before.
    struct Close {
        void operator()(FILE* file) const { std::fclose(file); }
    };
    std::unique_ptr<FILE, Close> file_;

private:
    // The name of the last successful fopen; it outlasts fclose.
    std::string name_;
};
