#pragma once

#include <memory>

namespace platform {

/// The screen neither dims nor locks while one of these lives, where the desktop has a service for
/// that. Keep it in a std::optional for as long as a lesson or a class is shown.
class ScreenAwake {
public:
    ScreenAwake();
    ~ScreenAwake();
    ScreenAwake(const ScreenAwake&) = delete;
    ScreenAwake& operator=(const ScreenAwake&) = delete;

    static bool isWanted(); // by anybody

private:
    struct Ticket;
    std::shared_ptr<Ticket> ticket_; // used on the desktop's queue only
};

} // namespace platform
