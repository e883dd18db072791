#pragma once

#include <atomic>
#include <charconv>
#include <concepts>
#include <mutex>
#include <source_location>
#include <string_view>
#include <type_traits>

enum LogLevel { LEVEL_ERROR, LEVEL_WARN, LEVEL_INFO, LEVEL_STATE, LEVEL_FUNC };

/// A number to be written to the log in hexadecimal.
struct Hex {
    unsigned long long value;
};

/// The log of both kits: lines on standard error, from any thread.
class CLogWrapper {
public:
    class CRecorder;

    static CLogWrapper& Instance();

    void WriteLog(int level, std::string_view text);
    void SetLevel(int level); // -1 (nothing), 0 (errors only) to 8; higher levels are dropped
    bool IsEnabled(int level) const { return level <= levelLimit_; }

private:
    CLogWrapper();

    std::mutex lock_;
    // Silent until somebody sets a level: the kits call much an error that is everyday life, such
    // as joining between two key frames.
    std::atomic<int> levelLimit_{-1};
};

/// Builds one record without allocating. What doesn't fit is cut.
class CLogWrapper::CRecorder {
public:
    CRecorder& Append(std::string_view text);
    CRecorder& Append(const char* text) { return text ? Append(std::string_view(text)) : *this; }
    CRecorder& Append(std::integral auto number) { return AppendNumber(number, 10); }
    template <class Enum>
    requires std::is_enum_v<Enum>
    CRecorder& Append(Enum value) {
        return Append(static_cast<std::underlying_type_t<Enum>>(value));
    }
    CRecorder& Append(Hex number) { return AppendNumber(number.value, 16); }
    CRecorder& Append(double number);
    CRecorder& Append(const void* object); // its address, as 0x...

    std::string_view Text() const { return {buffer_, length_}; }

private:
    template <class Number>
    CRecorder& AppendNumber(Number number, int base) {
        char digits[24];
        if constexpr (std::same_as<Number, bool>) {
            return Append(number ? "1" : "0");
        } else {
            const auto end = std::to_chars(digits, digits + sizeof digits, +number, base).ptr;
            return Append(std::string_view(digits, end - digits));
        }
    }

    static constexpr size_t capacity = 4096 - 64; // the line adds time, thread and level

    char buffer_[capacity];
    size_t length_ = 0;
};

template <class... Parts>
void writeLog(int level, const Parts&... parts) {
    if (!CLogWrapper::Instance().IsEnabled(level)) return;
    CLogWrapper::CRecorder record;
    (record.Append(parts), ...);
    CLogWrapper::Instance().WriteLog(level, record.Text());
}

/// logWarn("CTcpTransport::Open, fd=", fd, " this=", this)
template <class... Parts>
void logError(const Parts&... parts) {
    writeLog(LEVEL_ERROR, parts...);
}
template <class... Parts>
void logWarn(const Parts&... parts) {
    writeLog(LEVEL_WARN, parts...);
}
template <class... Parts>
void logInfo(const Parts&... parts) {
    writeLog(LEVEL_INFO, parts...);
}

/// Logs a condition that a caller broke, in names that the log's readers know and the code hasn't,
/// and answers the result: if (file_) return assertFailed("!m_fp", RESULT_ALREADY_INITIALIZED);
int assertFailed(std::string_view condition, int result,
                 std::source_location where = std::source_location::current());
