#include "kit/facade/diagnosis/OVUncaughtExceptionHandler.h"

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <QDateTime>
#include <QFile>
#include <atomic>
#include <charconv>
#include <chrono>
#include <climits>
#include <csignal>
#include <exception>
#include <string_view>

// A crash may happen with any lock held, that of the heap too. What runs then takes none.

namespace {

constexpr int mostCrashes = 10;

/// A text that is put together without the heap. What doesn't fit is cut.
class FixedText {
public:
    FixedText& add(std::string_view text) {
        length_ += text.copy(bytes_ + length_, sizeof bytes_ - 1 - length_);
        return *this;
    }
    FixedText& add(long number, long leastDigits = 1) {
        char digits[24];
        char* end = std::to_chars(digits, std::end(digits), number).ptr;
        for (long count = end - digits; count < leastDigits; ++count) add("0");
        return add({digits, end});
    }
    const char* text() const { return bytes_; }

private:
    char bytes_[PATH_MAX]{};
    size_t length_ = 0;
};

FixedText pathStart;
int offsetFromUtc = 0; // seconds
std::atomic<int> crashes;

FixedText stackPath() {
    using namespace std::chrono;
    const auto now = floor<seconds>(system_clock::now()) + seconds(offsetFromUtc);
    const year_month_day date(floor<days>(now));
    const hh_mm_ss time(now - floor<days>(now));
    FixedText path = pathStart;
    path.add(int(date.year())).add(unsigned(date.month()), 2).add(unsigned(date.day()), 2);
    path.add(time.hours().count(), 2).add(time.minutes().count(), 2).add(time.seconds().count(), 2);
    return path.add(".log");
}

void put(int file, std::string_view text) { std::ignore = write(file, text.data(), text.size()); }

/// The first four calls are this one, its caller, the handler and the system's way into that.
[[gnu::noinline]] void putBacktrace(int file) {
    constexpr int first = 4, count = 5;
    void* calls[first + count];
    const int depth = backtrace(calls, first + count);
    put(file, "(");
    for (int i = first; i < depth; ++i) {
        put(file, i == first ? "\n    \"" : ",\n    \"");
        backtrace_symbols_fd(&calls[i], 1, file);
        lseek(file, -1, SEEK_CUR); // over its line break
        put(file, "\"");
    }
    put(file, "\n)");
}

[[gnu::noinline]] void handleException(std::string_view reason) {
    if (++crashes > mostCrashes) return;
    const int file = open(stackPath().text(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (file < 0) return;
    put(file, reason);
    put(file, "\n");
    putBacktrace(file);
    close(file);
}

void handleSignal(int number) {
    const int error = errno;
    handleException(FixedText().add("Signal ").add(number).add(" was raised.").text());
    errno = error;
    if (number == SIGPIPE) return;
    std::signal(number, SIG_DFL);
    std::raise(number);
}

[[noreturn]] void handleTermination() {
    FixedText reason;
    try {
        if (const auto exception = std::current_exception()) std::rethrow_exception(exception);
        reason.add("The program was terminated.");
    } catch (const std::exception& exception) {
        reason.add(exception.what());
    } catch (...) {
        reason.add("An unknown exception was thrown.");
    }
    handleException(reason.text());
    std::signal(SIGABRT, SIG_DFL); // or its file would replace this one
    std::abort();
}

} // namespace

void InstallUncaughtExceptionHandler(const QString& folder) {
    pathStart = FixedText().add(QFile::encodeName(folder + "/stack-").toStdString());
    offsetFromUtc = QDateTime::currentDateTime().offsetFromUtc();
    void* call = nullptr;
    backtrace(&call, 1); // the first one loads a library

    std::set_terminate(handleTermination);
    for (const int number : {SIGABRT, SIGILL, SIGSEGV, SIGFPE, SIGBUS, SIGPIPE})
        std::signal(number, handleSignal);
}
