#pragma once

#include <vector>

#include "kit/base/core/ResultCodes.h"
#include "kit/replay/flv/CFlvReader.h"

/// The media files of a record as one stream. Positions count through all of them.
class CFlvMultiReader final : public CFlvReader {
public:
    /// With `shiftTimes` each file counts its times from its own start.
    int Open(const std::string& folder, bool plain, bool shiftTimes) override;
    int OpenMemory(const std::string&) override { return RESULT_NOT_SUPPORTED; }
    void AddFlv(const std::string& name, uint32_t start);

    /// Goes back to the first file.
    int ReadHeader(FlvHeader& header) override;
    int GetNextTag(std::optional<CVMFlvTag>& tag) override;
    bool PassDamage() override;
    int GetRTag(std::optional<CVMFlvTag>&) override {
        return assertFailed("FALSE", RESULT_NOT_SUPPORTED);
    }

    bool IsEof() const override { return current_ + 1 == m_flvs.size() && CFlvReader::IsEof(); }
    uint64_t Tell() const override;
    /// With seekTime, to the first tag of the file that holds that time.
    int Seek(int64_t offset, int origin) override;

    /// The position at which a file begins.
    uint64_t GetFlvOffset(size_t index) const;
    /// Whether all files are there, so that positions don't change any more.
    bool CheckFileSizes();

private:
    struct SubFile {
        std::string path;
        uint32_t start = 0;
        uint64_t size = 0; // 0 while unknown
    };

    int Enter(size_t index);
    int EnterAtFirstTag(size_t index);
    int SeekPosition(uint64_t position);

    std::string folder_;
    bool plainFiles_ = true;
    bool shiftTimes_ = false;
    std::vector<SubFile> m_flvs;
    size_t current_ = 0;
    uint64_t currentOffset_ = 0;
};
