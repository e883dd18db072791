/*
 * Joins user, colon and password and encodes them in Base64: "a" and "b" give "Basic YTpi".
 */
#include "kit/base/CBasicAuth.h"

#include "kit/base/TextUtil.h"

std::string CBasicAuth::do_GenerateCredentials(const IHttpClient&, std::string_view,
                                               std::string_view user, std::string_view password) {
    return "Basic " + Base64Encode(std::string(user).append(":").append(password));
}
