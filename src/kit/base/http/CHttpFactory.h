#pragma once

#include "kit/base/http/IHttpClient.h"

class CHttpFactory {
public:
    static CHttpFactory& Instance();

    /// With bit 0 of the flags, a client for "http" goes through a proxy when it can't connect.
    [[nodiscard]] int CreateHttpClient(CSmartPointerT<IHttpClient>& client,
                                       CSmartPointerT<CHttpUrl> url, int flags);
    [[nodiscard]] int CreateHttpUrl(CSmartPointerT<CHttpUrl>& url, std::string_view text);
};
