/*
 * Checks how CDataPackage, a byte sequence held in a chain of blocks, reads, splits, copies and
 * fills itself. The tests build a chain, move its read or write position and compare what
 * FlattenPackage() returns, which is just the unread bytes. FlattenPackage() doesn't consume them,
 * so it can be called between steps and the next Read() goes on unchanged.
 */
#include "kit/base/core/CDataPackage.h"

#include <gmock/gmock.h>

#include "kit/base/core/ResultCodes.h"

namespace {

CDataPackage chain(std::initializer_list<std::string_view> texts) {
    CDataPackage package;
    for (const auto text : texts) package.Append(CDataPackage::Copy(text));
    return package;
}

TEST(DataPackage, ReadsAcrossItsBlocks) {
    CDataPackage package = chain({"abc", "", "defgh"});
    char bytes[8];
    uint32_t copied = 0;

    // The offset of 2 counts from the read position: Peek passes over "ab" and takes "cdef" across
    // the blocks. It moves nothing, so the next Read of 5 still starts at 'a'.
    EXPECT_EQ(package.Peek(bytes, 4, 2, &copied), RESULT_OK);
    EXPECT_EQ(std::string_view(bytes, copied), "cdef");
    EXPECT_EQ(package.Read(bytes, 5), RESULT_OK);
    EXPECT_EQ(package.FlattenPackage(), "fgh");
    EXPECT_EQ(package.Read(bytes, 4, &copied), RESULT_NO_ROOM);
    EXPECT_EQ(std::string_view(bytes, copied), "fgh");
    EXPECT_EQ(package.GetPackageLength(), 0u);
}

TEST(DataPackage, SplitsAnywhere) {
    const struct {
        uint32_t at;
        std::string_view front, rest;
    } cases[] = {{0, "", "abcdefgh"}, {2, "ab", "cdefgh"}, {3, "abc", "defgh"},
                 {5, "abcde", "fgh"}, {8, "abcdefgh", ""}, {9, "abcdefgh", ""}};
    for (const auto& [at, front, rest] : cases) {
        CDataPackage package = chain({"abc", "defgh"});
        CDataPackage behind = package.Disjoint(at);
        // The halves share memory: neither may write into the other.
        package.Write("xx", 2);
        EXPECT_THAT(package.FlattenPackage(), front) << at;
        EXPECT_THAT(behind.FlattenPackage(), rest) << at;
    }
}

TEST(DataPackage, KeepsWhatItWasDuplicatedFrom) {
    std::string buffer = "first datagram";
    CDataPackage received = CDataPackage::View(buffer.data(), buffer.size());
    received.Skip(6);
    const CDataPackage kept = received.DuplicatePackage();
    CDataPackage behind = received.Disjoint(4);
    // received and buffer are the same memory, so its "data" turns into "----"; kept and behind
    // must have bytes of their own.
    buffer.assign(buffer.size(), '-');

    EXPECT_EQ(kept.FlattenPackage(), "datagram");
    EXPECT_EQ(behind.FlattenPackage(), "gram");
    EXPECT_EQ(received.FlattenPackage(), "----");
}

TEST(DataPackage, FillsItsFirstBlockOnly) {
    CDataPackage package(6);
    package.Append(CDataPackage(10));
    uint32_t written = 0;
    EXPECT_EQ(package.Write("0123456789", 10, &written), RESULT_NO_ROOM);
    EXPECT_EQ(written, 6u);
    EXPECT_EQ(package.FlattenPackage(), "012345");
}

TEST(DataPackage, CountsBytesAsWrittenOnlyInBlocksThatWereNotRead) {
    CDataPackage package(4);
    package.Append(CDataPackage(10));
    // 6 bytes fill the first block's 4 and 2 of the second. After the skip, 2 more are refused
    // although the second has 8 free, and the length stays 6 - 1 = 5.
    EXPECT_EQ(package.AdvancePackageWritePtr(6), RESULT_OK);
    package.Skip(1);
    EXPECT_EQ(package.AdvancePackageWritePtr(2), RESULT_NO_ROOM);
    EXPECT_EQ(package.GetPackageLength(), 5u);
}

TEST(DataPackage, RollsBackAParseThatNeedsMoreData) {
    CDataPackage package = chain({"head", "body"});
    package.SaveReadPtr();
    package.Skip(6);
    package.RestoreReadPtr();
    EXPECT_EQ(package.FlattenPackage(), "headbody");

    package.Skip(5);
    package.DestroyReadBlocks();
    EXPECT_EQ(package.FlattenPackage(), "ody");
}

} // namespace
