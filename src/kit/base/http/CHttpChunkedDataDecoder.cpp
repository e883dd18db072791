#include "kit/base/http/CHttpChunkedDataDecoder.h"

#include <algorithm>
#include <charconv>

#include "kit/base/core/CLogWrapper.h"

bool CHttpChunkedDataDecoder::HandleChunkedContent(std::string_view& input, std::string& body,
                                                   uint64_t limit) {
    while (!input.empty() && state_ != State::done) {
        if (state_ == State::data) {
            const auto piece = input.substr(0, chunkLeft_);
            body.append(piece);
            input.remove_prefix(piece.size());
            chunkLeft_ -= piece.size();
            if (chunkLeft_ == 0) state_ = State::dataEnd;
            continue;
        }
        const auto lineEnd = input.find('\n');
        const auto part = input.substr(0, lineEnd == input.npos ? input.size() : lineEnd + 1);
        line_.append(part);
        input.remove_prefix(part.size());
        if (line_.size() > lineLimit) return false;
        if (!line_.ends_with('\n')) return true;
        if (!HandleLine(line_, limit - std::min<uint64_t>(limit, body.size()))) return false;
        line_.clear();
    }
    return true;
}

bool CHttpChunkedDataDecoder::HandleLine(std::string_view line, uint64_t room) {
    if (state_ == State::dataEnd) {
        state_ = State::size;
        if (line == "\r\n") return true;
        logError("CHttpChunkedDataDecoder::HandleChunkedContent,*inBuf != '\r', inBuf=", line);
        return false;
    }
    line.remove_suffix(line.ends_with("\r\n") ? 2 : 1);
    if (state_ == State::trailer) {
        trailerSize_ += line.size() + 1;
        if (line.empty()) state_ = State::done;
        return trailerSize_ <= trailerLimit;
    }
    const auto size = line.substr(0, line.find_first_of("; \t", line.find_first_not_of(" \t")));
    const auto digits = size.substr(std::min(size.find_first_not_of(" \t"), size.size()));
    const auto [end, error] =
        std::from_chars(digits.data(), digits.data() + digits.size(), chunkLeft_, 16);
    if (digits.empty() || error != std::errc() || end != digits.data() + digits.size()) {
        logError("CHttpChunkedDataDecoder::HandleChunkedContent, sscanf() failed! str=", line);
        return false;
    }
    state_ = chunkLeft_ == 0 ? State::trailer : State::data;
    return chunkLeft_ <= room;
}
