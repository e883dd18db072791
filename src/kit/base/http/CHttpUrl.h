#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kit/base/core/CReferenceControlT.h"

/// An "http://", "https://" or "file://" address.
class CHttpUrl : public CReferenceControlT<> {
public:
    bool Initialize(std::string_view text);
    bool SetNameAndPort(std::string_view hostAndPort);
    void SetPath(std::string_view path) { path_ = path; }

    const std::string& GetScheme() const { return scheme_; } // always in small letters
    const std::string& GetHost() const { return host_; }
    uint16_t GetPort() const { return port_; }
    const std::string& GetPath() const { return path_; } // with query and fragment

    std::string GetHostText(bool withDefaultPort = false) const;
    std::string GetText() const;

    /// The path as a request names it: without the fragment, and with blanks, controls and
    /// everything beyond ASCII percent-encoded.
    std::string GetRequestPath() const;

    /// What a link on the page with this address leads to.
    std::string Combine(std::string_view link) const;

    bool IsSameServer(const CHttpUrl& other) const;

private:
    uint16_t DefaultPort() const;

    std::string scheme_;
    std::string path_;
    std::string host_;
    uint16_t port_ = 0;
};

/// An address as the log may show it: names, passwords and queries stay out.
std::string_view loggableUrl(std::string_view url);
