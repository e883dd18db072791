#include "kit/base/proxy/IAuthenticator.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/proxy/CBasicAuth.h"
#include "kit/base/proxy/CDigestAuth.h"

std::unique_ptr<IAuthenticator> IAuthenticator::GetAuthenticatorFromScheme(
    std::string_view scheme) {
    std::unique_ptr<IAuthenticator> authenticator;
    if (equalWithoutCase(scheme, "Basic")) authenticator = std::make_unique<CBasicAuth>();
    if (equalWithoutCase(scheme, "Digest")) authenticator = std::make_unique<CDigestAuth>();
    if (authenticator)
        logInfo("IAuthenticator::GetAuthenticatorFromScheme, ", authenticator->GetSchemeName());
    return authenticator;
}

std::string IAuthenticator::GenerateCredentials(const IHttpClient& channel,
                                                std::string_view challenge, std::string_view user,
                                                std::string_view password) {
    if (complete_) {
        assertFailed("!HaveAuthenticateComplete()", RESULT_WRONG_STATE);
        return {};
    }
    complete_ = true;
    logInfo("C", GetSchemeName(), "Auth::do_GenerateCredentials this=", this);
    if (user.empty() || !startsWithoutCase(challenge, GetSchemeName())) return {};
    return do_GenerateCredentials(channel, challenge, user, password);
}

std::string_view GetChallengeScheme(std::string_view challenge) {
    return challenge.substr(0, challenge.find(' '));
}
