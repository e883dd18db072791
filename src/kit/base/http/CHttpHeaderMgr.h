#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "kit/base/http/CHttpAtomList.h"

/// The head of a message: a first line, which the two forms below know, and headers in order.
class CHttpHeaderMgr {
public:
    virtual ~CHttpHeaderMgr() = default;
    virtual void Reset();

    /// Takes one line with its line end; false when the head can't be right.
    bool ParseLine(std::string_view line);
    bool ParseHeaderLine(std::string_view line);
    bool HaveAllHeaders() const { return haveAllHeaders_; }

    /// An empty value removes the header; a second one replaces or joins the first, by its name.
    void SetHeader(HttpAtom name, std::string_view value);
    const std::string* GetHeader(HttpAtom name) const; // null when absent
    int64_t GetContentLength() const;                  // -1 when not given
    std::string HeadersText() const;

protected:
    virtual bool ParseFirstLine_t(std::string_view) { return false; }

    bool checkLength_ = false; // a body above the limit is refused with the head

private:
    static constexpr int64_t lengthLimit = 0x200000;

    bool haveAllHeaders_ = false;
    bool haveFirstLine_ = false;
    std::vector<std::pair<HttpAtom, std::string>> headers_;
};

class CHttpRequestHeaderMgr : public CHttpHeaderMgr {
public:
    void Reset() override;
    std::string HeadText() const; // the line that ends the head is the caller's

    HttpAtom method = nullptr;
    int version = 0; // 10 or 11
    std::string uri;

protected:
    bool ParseFirstLine_t(std::string_view line) override;
};

class CHttpResponseHeaderMgr : public CHttpHeaderMgr {
public:
    void Reset() override;
    bool MayHaveBody() const { return status != 204 && status != 205 && status != 304; }

    int version = 0; // 10 or 11
    int status = -1; // until a status line was read
    std::string reason;

protected:
    bool ParseFirstLine_t(std::string_view line) override;
};
