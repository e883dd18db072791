/*
 * Writes log lines to standard error and keeps a small status file in /tmp. The writeLog template
 * asks IsEnabled, joins the parts in a CRecorder on its own stack and hands the text to WriteLog,
 * which adds time, thread and level. The first use of Instance opens the status file, even while
 * the level keeps the log silent.
 */
#include "kit/base/core/CLogWrapper.h"

#include <fcntl.h>
#include <pthread.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>

namespace {

// Global because atexit takes a plain function pointer, so its lambda can't capture the
// descriptor.
int logFile = -1;

// The file says that a process of ours runs here, and whether it ended in order. Its folder is
// everybody's: a file or link that somebody else put there is left alone.
void openLogFile() {
    // O_NONBLOCK makes open fail instead of waiting when the path is a pipe without a reader.
    const int file =
        open("/tmp/orvane.log", O_WRONLY | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0600);
    if (file < 0) return;
    struct stat status {};
    // The file is emptied here, not by O_TRUNC above, so that a file which fails a check keeps its
    // content. The mode given to open counts for a new file only, hence fchmod.
    if (fstat(file, &status) != 0 || !S_ISREG(status.st_mode) || status.st_uid != geteuid() ||
        status.st_nlink != 1 || fchmod(file, 0600) != 0 || ftruncate(file, 0) != 0) {
        close(file);
        return;
    }
    logFile = file;
    dprintf(file, "Current Program PID = %d\n", getpid());
    std::atexit([] {
        dprintf(logFile,
                "**************  This is the end of current log message  **************\n");
        close(logFile);
    });
}

} // namespace

CLogWrapper::CLogWrapper() { openLogFile(); }

CLogWrapper& CLogWrapper::Instance() {
    // Never deleted: other threads and exit handlers may log to the last.
    static CLogWrapper& instance = *new CLogWrapper;
    return instance;
}

void CLogWrapper::SetLevel(int level) {
    if (level >= -1 && level <= 8) levelLimit_ = level;
}

void CLogWrapper::WriteLog(int level, std::string_view text) {
    if (!IsEnabled(level)) return;
    static constexpr const char* levelNames[] = {"ERROR", "WARN", "INFO", "STATE", "FUNC"};
    const char* name = level >= 0 && level <= LEVEL_FUNC ? levelNames[level] : "";

    using namespace std::chrono;
    const auto now = system_clock::now();
    // Rounded down first, as to_time_t may round up and the seconds must match the milliseconds
    // below.
    const std::time_t seconds = system_clock::to_time_t(floor<std::chrono::seconds>(now));
    const auto milliseconds = static_cast<int>(now.time_since_epoch() % 1s / 1ms);
    std::tm local{};
    localtime_r(&seconds, &local);

    char line[4096];
    const int length =
        std::snprintf(line, sizeof line, "%02d:%02d:%02d.%03d t=%d %s: %.*s\n", local.tm_hour,
                      local.tm_min, local.tm_sec, milliseconds, static_cast<int>(pthread_self()),
                      name, static_cast<int>(text.size()), text.data());
    std::scoped_lock lock(lock_);
    // snprintf answers the length it wanted, not what it stored: for 5000 only 4095 characters are
    // in the line.
    std::fwrite(line, 1, std::min<size_t>(length, sizeof line - 1), stderr);
}

CLogWrapper::CRecorder& CLogWrapper::CRecorder::Append(std::string_view text) {
    // copy takes no more than the room left and answers how much that was. With 4030 of 4032 used,
    // ten characters add two, and later ones add none.
    length_ += text.copy(buffer_ + length_, capacity - length_);
    return *this;
}

CLogWrapper::CRecorder& CLogWrapper::CRecorder::Append(double number) {
    char digits[400]; // the largest double has 309 before the point
    return Append(std::string_view(digits, std::snprintf(digits, sizeof digits, "%f", number)));
}

CLogWrapper::CRecorder& CLogWrapper::CRecorder::Append(const void* object) {
    return Append("0x").Append(Hex{reinterpret_cast<uintptr_t>(object)});
}

int assertFailed(std::string_view condition, int result, std::source_location where) {
    logError(where.file_name(), ":", where.line(), " Assert failed: ", condition);
    return result;
}
