#pragma once

#include <vector>

#include "kit/base/core/TimeValue.h"
#include "kit/base/files/CVMFileSimple.h"

/// A file that gathers many small writes, or reads ahead for many small reads. What was written
/// is in the file after `fflush` or `fclose`, and a few seconds later at the next write.
class CVMBufferFile : public CVMFileSimple {
public:
    ~CVMBufferFile() override { fclose(); }
    int fopen(const std::string& name, const std::string& mode) override;
    int fseek(int64_t offset, int origin) override;
    int fflush() override;
    using CVMFileSimple::write;
    int64_t write(const void* data, size_t size) override;
    int64_t read(void* data, size_t size) override;
    int64_t ftell() override;
    bool feof() override;
    void SetBufferSize(int size) override;

private:
    void TurnTo(bool writing);

    static constexpr int largest = 65536;
    std::vector<char> buffer_ = std::vector<char>(largest); // stdio works with it
    bool writing_ = false;                                  // what was done last
    CTimeValueWrapper flushed_{};
};
