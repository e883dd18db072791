/*
 * Checks the three kinds of file that CVMFileSimple::Create() makes: Simple, Buffered and Memory.
 * Tests open one, read or write it, and compare with content(), which reads the same path through
 * a separate stream and so sees what has really reached the file. Buffered writes depend on time,
 * so two tests replace the tick source by a clock they move by hand and take it out at the end.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TimeValue.h"
#include "kit/base/files/CVMFileSimple.h"

namespace {

class VMFile : public testing::Test {
protected:
    // mkdtemp writes the final name over the X's in folder_, so path() works from here on.
    VMFile() { EXPECT_TRUE(::mkdtemp(folder_)); }
    ~VMFile() override { std::filesystem::remove_all(folder_); }

    std::string path() const { return std::string(folder_) + "/file"; }
    std::string content() const {
        std::ifstream file(path());
        return {std::istreambuf_iterator(file), {}};
    }
    static CSmartPointerT<IVMFile> open(int kind, const std::string& name, const char* mode) {
        auto file = CVMFileSimple::Create(kind);
        EXPECT_EQ(file->fopen(name, mode), RESULT_OK);
        return file;
    }
    static std::string read(IVMFile& file, size_t size) {
        std::string text(size, '\0');
        // read() may return a negative result; resize() would take it for a huge size.
        text.resize(std::max<int64_t>(file.read(text.data(), size), 0));
        return text;
    }

private:
    char folder_[32] = "/tmp/vmfile-XXXXXX";
};

// Each number is its own offset ("0 2 4 6 8 10 13 "), so a piece read from the wrong place shows.
std::string numbers(size_t size) {
    std::string text;
    while (text.size() < size) text += std::to_string(text.size()) + ' ';
    return text.substr(0, size);
}

} // namespace

TEST_F(VMFile, AllKindsReadAlike) {
    const std::string text = numbers(70000);
    std::ofstream(path()) << text;
    for (int kind : {CVMFileSimple::Simple, CVMFileSimple::Buffered, CVMFileSimple::Memory}) {
        SCOPED_TRACE(kind);
        // A memory file takes its content in place of a name.
        auto file = open(kind, kind == CVMFileSimple::Memory ? text : path(), "rb");
        std::string all;
        while (all.size() < text.size()) {
            ASSERT_FALSE(file->feof());
            const std::string part = read(*file, 1000);
            ASSERT_FALSE(part.empty());
            all += part;
            EXPECT_EQ(file->ftell(), all.size());
        }
        EXPECT_EQ(all, text);
        // Simple learns of the end by reading beyond it; the others know it once the last byte is
        // out.
        EXPECT_EQ(file->feof(), kind != CVMFileSimple::Simple);
        EXPECT_EQ(read(*file, 1), "");
        EXPECT_TRUE(file->feof());

        file->fseek(100, SEEK_SET);
        EXPECT_EQ(read(*file, 10), text.substr(100, 10));
        // The position is 110 here, however far the file has read ahead, so 5 back is 105.
        file->fseek(-5, SEEK_CUR);
        EXPECT_EQ(read(*file, 10), text.substr(105, 10));
        file->fseek(-3, SEEK_END);
        EXPECT_EQ(read(*file, 5), text.substr(text.size() - 3));
        EXPECT_EQ(file->fclose(), RESULT_OK);
    }
}

TEST_F(VMFile, BufferedWritesReachTheFileInTime) {
    static CTimeValueWrapper now;
    now = 100s;
    setTickSource([] { return now; });
    auto file = open(CVMFileSimple::Buffered, path(), "wb");
    EXPECT_EQ(file->write("first "), 6);
    EXPECT_EQ(content(), "");
    EXPECT_EQ(file->ftell(), 6);

    file->fflush();
    EXPECT_EQ(content(), "first ");

    // With 6 seconds gone since the last flush, a write goes straight through to the file.
    now += 6s;
    file->write("second ");
    EXPECT_EQ(content(), "first second ");

    file->write("third ");
    file->SetBufferSize(10); // smaller than any buffer
    const std::string much = numbers(200000);
    EXPECT_EQ(file->write(much), much.size());
    file.reset();
    EXPECT_EQ(content(), "first second third " + much);
    setTickSource(nullptr);
}

TEST_F(VMFile, BufferedFilesMixReadingAndWriting) {
    std::ofstream(path()) << "0123456789";
    auto file = open(CVMFileSimple::Buffered, path(), "r+b");
    EXPECT_EQ(read(*file, 3), "012");
    // The write must land at offset 3, where the reader stands, even if the buffer has read ahead;
    // reading then goes on at 5.
    EXPECT_EQ(file->write("ab"), 2);
    EXPECT_EQ(read(*file, 2), "56");
    file->fclose();
    EXPECT_EQ(content(), "012ab56789");

    EXPECT_EQ(file->fopen(path(), "w+b"), RESULT_OK);
    file->write("abcdef");
    file->fseek(1, SEEK_SET);
    EXPECT_EQ(read(*file, 2), "bc");
    file->write("XY");
    file->fclose();
    EXPECT_EQ(content(), "abcXYf");
}

TEST_F(VMFile, FullDiskIsReported) {
    for (int kind : {CVMFileSimple::Simple, CVMFileSimple::Buffered}) {
        SCOPED_TRACE(kind);
        auto file = open(kind, "/dev/full", "wb");
        // /dev/full refuses what is written to it, but 4 bytes fit into a buffer first, so the
        // failure shows at fflush().
        EXPECT_EQ(file->write("text"), 4);
        EXPECT_EQ(file->fflush(), RESULT_FAILURE);
        EXPECT_LT(file->write(numbers(200000)), 200000);
        file->write("text");
        EXPECT_EQ(file->fclose(), RESULT_FAILURE);
    }

    static CTimeValueWrapper now;
    now = 100s;
    setTickSource([] { return now; });
    auto file = open(CVMFileSimple::Buffered, "/dev/full", "wb");
    now += 6s; // it is time to write
    EXPECT_EQ(file->write("text"), 0);
    setTickSource(nullptr);
}

TEST_F(VMFile, RefusesWhatItCannotDo) {
    EXPECT_FALSE(CVMFileSimple::Create(3));

    const struct {
        int kind, openTwice, closed, write;
    } cases[] = {
        {CVMFileSimple::Simple, RESULT_ALREADY_INITIALIZED, RESULT_NOT_INITIALIZED, 0},
        {CVMFileSimple::Buffered, RESULT_NOT_INITIALIZED, RESULT_NOT_INITIALIZED, -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.kind);
        auto file = CVMFileSimple::Create(c.kind);
        // In the first round path() doesn't exist, in the second it is a plain file left by the
        // first; neither can hold "/none".
        EXPECT_EQ(file->fopen(path() + "/none", "rb"), RESULT_OPEN_FAILED);
        EXPECT_EQ(file->fseek(0, SEEK_SET), c.closed);
        EXPECT_EQ(file->fflush(), c.closed);
        EXPECT_EQ(file->write("a"), c.write);
        EXPECT_EQ(file->ftell(), -1);
        EXPECT_TRUE(file->feof());
        EXPECT_EQ(file->LockFile(true, false), RESULT_INVALID_ARGUMENT);

        EXPECT_EQ(file->fopen(path(), "wb"), RESULT_OK);
        EXPECT_EQ(file->fopen(path() + "2", "wb"), c.openTwice);
        EXPECT_EQ(file->GetFileName(), path());
        EXPECT_EQ(file->fseek(-1, SEEK_SET), RESULT_FAILURE);
    }

    auto memory = CVMFileSimple::Create(CVMFileSimple::Memory);
    EXPECT_EQ(memory->fopen("text", ""), RESULT_INVALID_ARGUMENT);
    EXPECT_EQ(memory->fopen("text", "wb"), RESULT_NOT_SUPPORTED);
    EXPECT_EQ(memory->fopen("text", "rb"), RESULT_OK);
    EXPECT_EQ(memory->write("a"), RESULT_NOT_SUPPORTED);
    // 10 back from the start stops at 0; INT64_MAX behind the end stops at the end, where adding
    // it to the size would overflow.
    memory->fseek(-10, SEEK_CUR);
    EXPECT_EQ(read(*memory, 10), "text");
    memory->fseek(INT64_MAX, SEEK_END);
    EXPECT_EQ(read(*memory, 10), "");
}

TEST_F(VMFile, LockKeepsOtherProcessesOut) {
    auto file = open(CVMFileSimple::Buffered, path(), "wb");
    // To a lock of its own kind, another open file is what another process is to the usual ones.
    const int other = ::open(path().c_str(), O_RDWR | O_CLOEXEC);
    // The zeroed lock covers the whole file, and F_OFD_GETLK needs its l_pid to be 0. The call
    // takes no lock: it sets F_UNLCK if this one could be placed, else describes the lock in the
    // way.
    const auto lockedElsewhere = [other] {
        struct flock lock {};
        lock.l_type = F_WRLCK;
        EXPECT_EQ(::fcntl(other, F_OFD_GETLK, &lock), 0);
        return lock.l_type != F_UNLCK;
    };
    EXPECT_EQ(file->LockFile(true, true), RESULT_OK);
    EXPECT_TRUE(lockedElsewhere());
    EXPECT_EQ(file->LockFile(false, false), RESULT_OK);
    EXPECT_FALSE(lockedElsewhere());
    ::close(other);

    auto reader = open(CVMFileSimple::Simple, path(), "rb");
    EXPECT_EQ(reader->LockFile(true, true), RESULT_FAILURE); // a reader can't lock for writing
}
