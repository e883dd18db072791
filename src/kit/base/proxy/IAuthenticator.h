#pragma once

#include <memory>
#include <string>
#include <string_view>

class IHttpClient;

/// Answers one challenge of a server or proxy.
class IAuthenticator {
public:
    virtual ~IAuthenticator() = default;

    /// Null for a scheme that is neither Basic nor Digest.
    static std::unique_ptr<IAuthenticator> GetAuthenticatorFromScheme(std::string_view scheme);

    /// The value of the authorization header for the client's present request; empty when there is
    /// no answer, as to a second challenge.
    std::string GenerateCredentials(const IHttpClient& channel, std::string_view challenge,
                                    std::string_view user, std::string_view password);

    bool HaveAuthenticateComplete() const { return complete_; }
    virtual bool CanRememberScheme() const = 0; // later requests may be answered unasked
    virtual std::string_view GetSchemeName() const = 0;

protected:
    virtual std::string do_GenerateCredentials(const IHttpClient& channel,
                                               std::string_view challenge, std::string_view user,
                                               std::string_view password) = 0;

private:
    bool complete_ = false;
};

/// The first word of a challenge.
std::string_view GetChallengeScheme(std::string_view challenge);
