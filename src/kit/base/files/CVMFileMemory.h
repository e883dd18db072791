#pragma once

#include "kit/base/core/ResultCodes.h"
#include "kit/base/files/IVMFile.h"

/// A text in memory that is read like a file: what `fopen` gets as the name is the content.
class CVMFileMemory : public CReferenceControlT<IVMFile> {
public:
    int fopen(const std::string& content, const std::string& mode) override;
    int fclose() override { return RESULT_OK; }
    int fseek(int64_t offset, int origin) override;
    int fflush() override { return RESULT_OK; }
    int64_t write(const void*, size_t) override { return RESULT_NOT_SUPPORTED; }
    int64_t write(std::string_view) override { return RESULT_NOT_SUPPORTED; }
    int64_t read(void* data, size_t size) override;
    int64_t ftell() override { return position_; }
    bool feof() override { return position_ >= std::ssize(content_); }
    int LockFile(bool, bool) override { return RESULT_OK; }
    std::string GetFileName() const override { return {}; }

private:
    std::string content_;
    int64_t position_ = 0;
};
