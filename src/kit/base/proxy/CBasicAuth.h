#pragma once

#include "kit/base/proxy/IAuthenticator.h"

class CBasicAuth : public IAuthenticator {
public:
    bool CanRememberScheme() const override { return true; }
    std::string_view GetSchemeName() const override { return "Basic"; }

protected:
    std::string do_GenerateCredentials(const IHttpClient& channel, std::string_view challenge,
                                       std::string_view user, std::string_view password) override;
};
