#pragma once

#include <optional>

#include "kit/base/proxy/IAuthenticator.h"

/// Digest with MD5 or MD5-sess, and with the quality of protection "auth" or none.
class CDigestAuth : public IAuthenticator {
public:
    bool CanRememberScheme() const override { return false; }
    std::string_view GetSchemeName() const override { return "Digest"; }

protected:
    std::string do_GenerateCredentials(const IHttpClient& channel, std::string_view challenge,
                                       std::string_view user, std::string_view password) override;

private:
    struct Challenge {
        std::string realm, nonce, opaque;
        std::string algorithm; // as given, or empty
        bool offersAuth = false;
    };

    static std::optional<Challenge> ParseChallenge(std::string_view challenge);
};
