#pragma once

#include <QString>
#include <functional>

/// What the service client asks of the application around it.
class HostApplication {
public:
    virtual ~HostApplication() = default;

    virtual void addUserLoginStateObserver() {} // the sign-in gate
    /// What follows when the service refuses what is sent now, as it doesn't know the student: her
    /// sign-in has ended, and the gate opens.
    virtual std::function<void()> whenRefused();
    virtual void showUpdateView() {}             // "the application is too old"
    virtual void submitTokenInfo() {}            // after every store of the user's record
    virtual QString token() const { return {}; } // of push messages; null while there is none

    static HostApplication& current();
    static void setCurrent(HostApplication* application); // null: none
};
