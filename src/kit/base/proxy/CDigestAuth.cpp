#include "kit/base/proxy/CDigestAuth.h"

#include <unistd.h>

#include "kit/base/core/Bytes.h"
#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/http/IHttpClient.h"

namespace {

std::string join(std::initializer_list<std::string_view> parts) {
    std::string text;
    for (const auto part : parts) text.append(text.empty() ? "" : ":").append(part);
    return text;
}

std::string randomText() {
    unsigned char bytes[8];
    if (getentropy(bytes, sizeof bytes) != 0) return {};
    return hexText(asText(bytes));
}

} // namespace

std::string CDigestAuth::do_GenerateCredentials(const IHttpClient& channel,
                                                std::string_view challengeText,
                                                std::string_view user, std::string_view password) {
    const auto url = channel.GetUrl();
    const auto method = channel.GetMethod();
    if (!url || method.empty()) return {};

    const auto challenge = ParseChallenge(challengeText);
    if (!challenge) {
        logError("CDigestAuth::::do_GenerateCredentials, ParseChallenge() failed!");
        return {};
    }
    const bool session = equalWithoutCase(challenge->algorithm, "MD5-sess");
    if (!session && !challenge->algorithm.empty() &&
        !equalWithoutCase(challenge->algorithm, "MD5")) {
        logError(
            "CDigestAuth::::do_GenerateCredentials, unsupported algorithm requested by Digest "
            "authentication");
        return {};
    }

    // An authenticator answers once, so the nonce is used for the first time.
    const std::string count = "00000001";
    const auto clientNonce = randomText();
    const auto uri = url->GetRequestPath();

    auto who = join({user, challenge->realm, password});
    if (session) who = join({MD5Bytes(who), challenge->nonce, clientNonce});
    const auto what = MD5Hex(join({method, uri}));
    const auto response =
        MD5Hex(challenge->offersAuth
                   ? join({MD5Hex(who), challenge->nonce, count, clientNonce, "auth", what})
                   : join({MD5Hex(who), challenge->nonce, what}));

    std::string value = "Digest ";
    const auto add = [&value](std::string_view name, std::string_view text, bool quoted = true) {
        const char* quote = quoted ? "\"" : "";
        value.append(value.ends_with(' ') ? "" : ", ").append(name).append("=");
        value.append(quote).append(text).append(quote);
    };
    add("username", user);
    add("realm", challenge->realm);
    add("nonce", challenge->nonce);
    add("uri", uri);
    if (!challenge->algorithm.empty()) add("algorithm", session ? "MD5-sess" : "MD5", false);
    add("response", response);
    if (!challenge->opaque.empty()) add("opaque", challenge->opaque);
    if (challenge->offersAuth) {
        add("qop", "auth", false);
        add("nc", count, false);
        add("cnonce", clientNonce);
    }
    return value;
}

std::optional<CDigestAuth::Challenge> CDigestAuth::ParseChallenge(std::string_view text) {
    Challenge result;
    text.remove_prefix(std::min<size_t>(text.size(), sizeof "Digest"));
    const auto skip = [&text](std::string_view characters) {
        text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
    };
    const auto takeUntil = [&text](std::string_view characters) {
        const auto part = text.substr(0, text.find_first_of(characters));
        text.remove_prefix(part.size());
        return part;
    };
    for (;;) {
        skip(", \t\r\n");
        if (text.empty()) return result;
        const auto name = takeUntil("= \t\r\n");
        skip("= \t\r\n");
        if (text.empty()) return std::nullopt;

        std::string_view value;
        if (text.starts_with('"')) {
            text.remove_prefix(1);
            value = takeUntil("\"");
            if (text.empty()) return std::nullopt;
            text.remove_prefix(1);
        } else {
            value = takeUntil(", \t\r\n");
        }

        if (equalWithoutCase(name, "realm")) result.realm += value;
        if (equalWithoutCase(name, "nonce")) result.nonce += value;
        if (equalWithoutCase(name, "opaque")) result.opaque += value;
        if (equalWithoutCase(name, "algorithm")) result.algorithm = value;
        if (!equalWithoutCase(name, "qop")) continue;
        for (auto offers = value; !offers.empty();) {
            const auto offer = offers.substr(0, offers.find_first_of(", "));
            result.offersAuth |= equalWithoutCase(offer, "auth");
            offers.remove_prefix(std::min(offer.size() + 1, offers.size()));
        }
    }
}
