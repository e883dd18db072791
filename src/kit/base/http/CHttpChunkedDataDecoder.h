#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// Takes the framing off a chunked body that arrives cut anywhere.
class CHttpChunkedDataDecoder {
public:
    /// Appends the body's bytes to `body`, which may grow to `limit`, and takes what it read from
    /// the front of `input`. False when the framing can't be right.
    bool HandleChunkedContent(std::string_view& input, std::string& body, uint64_t limit);

    bool IsDone() const { return state_ == State::done; }

private:
    enum class State { size, data, dataEnd, trailer, done };

    bool HandleLine(std::string_view line, uint64_t room);

    // Size lines carry extensions and trailers headers, none of which anybody reads.
    static constexpr size_t lineLimit = size_t{16} << 10;
    static constexpr size_t trailerLimit = size_t{64} << 10;

    State state_ = State::size;
    std::string line_;
    uint64_t chunkLeft_ = 0;
    size_t trailerSize_ = 0;
};
