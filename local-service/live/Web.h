#pragma once

#include <map>
#include <optional>
#include <string>

#include "local-service/live/Connection.h"

namespace local::live {

struct WebRequest {
    std::string path;
    std::map<std::string, std::string> query; // decoded

    std::string text(const std::string& name) const; // empty when absent
    uint64_t number(const std::string& name) const;
};

struct WebAnswer {
    std::string body{};
    int status = 200;
};

/// Answers the GET requests of a connection; without an answer the peer is left waiting.
void serveWeb(Connection& connection,
              std::function<std::optional<WebAnswer>(const WebRequest&)> answer);

} // namespace local::live
