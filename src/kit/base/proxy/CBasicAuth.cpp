#include "kit/base/proxy/CBasicAuth.h"

#include "kit/base/core/TextUtil.h"

std::string CBasicAuth::do_GenerateCredentials(const IHttpClient&, std::string_view,
                                               std::string_view user, std::string_view password) {
    return "Basic " + Base64Encode(std::string(user).append(":").append(password));
}
