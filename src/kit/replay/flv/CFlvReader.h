#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "kit/base/files/IVMFile.h"

struct FlvHeader {
    uint8_t version = 0;
    uint8_t flags = 0;
    uint32_t dataOffset = 0;

    /// Kind 1 of both is plain FLV; higher kinds are those of the recorders.
    static FlvHeader Build(int audioKind, int videoKind);
};

struct CVMFlvTag {
    enum Type : uint8_t { Audio = 8, Video = 9, Script = 18 };

    Type type = Script;
    uint32_t timestamp = 0;
    uint32_t streamId = 0;
    uint64_t position = 0; // where Seek finds it again
    std::string body;

    bool IsKeyFrame() const; // configurations count as such
    bool IsAvcConfiguration() const;
};

/// Reads the tags of one FLV file, which may still be growing.
class CFlvReader {
public:
    static constexpr int seekTime = -1; // an origin for Seek, beside those of stdio

    virtual ~CFlvReader() = default;

    /// A file that isn't plain has a block of the recorder's behind its header.
    virtual int Open(const std::string& path, bool plain, bool complete);
    virtual int OpenMemory(const std::string& bytes);
    void Close() { m_flvFile.reset(); }
    /// The file has stopped growing.
    int Reopen();

    /// Comes before the first tag. Refused while a growing file is too short to be worth playing.
    virtual int ReadHeader(FlvHeader& header);
    /// Succeeds without a tag while a growing file has no whole one. RESULT_NOT_INITIALIZED at the
    /// end of a complete file, other failures where it is damaged.
    virtual int GetNextTag(std::optional<CVMFlvTag>& tag);
    /// After damage, goes to the next tag that is whole. False when there is none.
    virtual bool PassDamage();
    /// The tag that ends where the reader stands.
    virtual int GetRTag(std::optional<CVMFlvTag>& tag);

    virtual bool IsEof() const { return position_ >= size_; }
    virtual uint64_t Tell() const { return m_flvFile ? position_ : UINT32_MAX; }
    virtual int Seek(int64_t offset, int origin);

    const std::string& GetFileName() const { return path_; }
    bool IsFinished() const { return m_bFinished; }

protected:
    bool IsOpen() const { return bool(m_flvFile); }

private:
    int OpenFile(int kind, const std::string& source, bool plain, bool complete);
    void Measure();
    bool Has(uint64_t position, uint64_t count);
    bool Read(uint64_t position, void* destination, size_t count);
    bool IsTag(uint64_t position, std::span<const uint8_t> head);

    CSmartPointerT<IVMFile> m_flvFile;
    std::string path_;
    bool plain_ = true;
    bool m_bFinished = true;
    uint64_t size_ = 0;                    // as last measured
    uint64_t position_ = 0;                // of the next tag
    uint64_t lastTried_ = 0;               // where the last tag was asked for
    std::optional<uint64_t> filePosition_; // known after a read, which spares the next one a seek
};
