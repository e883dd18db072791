#include "kit/base/http/CHttpFactory.h"

#include "kit/base/http/CHttpClientViaProxy.h"

CHttpFactory& CHttpFactory::Instance() {
    static CHttpFactory factory;
    return factory;
}

int CHttpFactory::CreateHttpClient(CSmartPointerT<IHttpClient>& client,
                                   CSmartPointerT<CHttpUrl> url, int flags) {
    if (!url) return assertFailed("inURL", RESULT_INVALID_ARGUMENT);
    if ((flags & 1) && url->GetScheme() == "http") client = new CHttpClientViaProxy(std::move(url));
    else client = new CHttpClient(std::move(url));
    return RESULT_OK;
}

int CHttpFactory::CreateHttpUrl(CSmartPointerT<CHttpUrl>& url, std::string_view text) {
    const auto made = makeCounted<CHttpUrl>();
    if (!made->Initialize(text)) return RESULT_FAILURE;
    url = made;
    return RESULT_OK;
}
