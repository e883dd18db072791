#pragma once

#include <string>

#include "local-service/live/Connection.h"
#include "local-service/live/Troubles.h"
#include "local-service/live/accept/CTPAcceptor.h"

namespace local::live {

/// Takes the files that participants hand in, and keeps them in memory.
class UploadNode {
public:
    explicit UploadNode(const Troubles& troubles) : troubles_(troubles) {}

    std::map<std::string, std::string> files; // the whole ones, by name
    Listener<CTPAcceptor> listener{[this](Connection& connection) { serve(connection); }};

private:
    void serve(Connection& connection);

    const Troubles& troubles_;
};

} // namespace local::live
