/*
 * Checks the log's record format, its level limit, its length limit and its treatment of a link in
 * place of the log file. Three tests run a logging call inside logOf() and compare the text it
 * returns; the last one logs directly and looks at the file system instead.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "support/kit/KitLog.h"

namespace {

using testing::MatchesRegex;

TEST(Log, IsSilentUnlessALevelIsSet) {
    // The second round shows that logOf() leaves logging as silent as it was before.
    for (int i = 0; i < 2; ++i) {
        testing::internal::CaptureStderr();
        logError("everyday life");
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
        EXPECT_NE(logOf([] { logError("everyday life"); }), "");
    }
}

TEST(Log, WritesTimeThreadLevelAndValues) {
    const auto* object = reinterpret_cast<const void*>(4096);
    // Values are joined without blanks: the empty view adds nothing, and 4096 as a pointer gives
    // 0x1000 with the 7 right behind it.
    const std::string line =
        logOf([&] { logWarn("CClass::Work, fd=", -1, std::string_view(), " this=", object, 7u); });
    EXPECT_THAT(line, MatchesRegex("[0-9][0-9]:[0-9][0-9]:[0-9][0-9]\\.[0-9][0-9][0-9] "
                                   "t=-?[0-9]+ WARN: CClass::Work, fd=-1 this=0x10007\n"));
}

TEST(Log, DropsLevelsAboveItsLimitAndCutsLongRecords) {
    EXPECT_EQ(logOf([] { logInfo("dropped"); }, LEVEL_WARN), "");
    EXPECT_THAT(logOf([] { logWarn("kept"); }, LEVEL_WARN), testing::EndsWith("WARN: kept\n"));

    const std::string line = logOf([] { logInfo(std::string(5000, 'x')); });
    // Of 5000 characters 4032 remain; the cut spares the line end.
    EXPECT_EQ(std::ranges::count(line, 'x'), 4032);
    EXPECT_THAT(line, testing::EndsWith("x\n"));
}

// Other processes of ours may make the file at any time.
void plantLink(const std::filesystem::path& target, const std::filesystem::path& link) {
    std::error_code error;
    do {
        std::filesystem::remove(link);
        std::filesystem::create_symlink(target, link, error);
    } while (error == std::errc::file_exists);
}

TEST(Log, LeavesTheTargetOfAPlantedLinkAlone) {
    const auto target =
        std::filesystem::temp_directory_path() / ("precious-" + std::to_string(getpid()));
    const std::filesystem::path link = "/tmp/orvane.log";
    std::ofstream(target) << "precious";
    plantLink(target, link);
    logInfo("the first line of this process");
    EXPECT_EQ(std::filesystem::file_size(target), 8u);
    std::filesystem::remove(link);
    std::filesystem::remove(target);
}

} // namespace
