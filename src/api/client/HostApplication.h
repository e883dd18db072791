#pragma once

#include <QString>

/// What the service client asks of the application around it.
class HostApplication {
public:
    virtual ~HostApplication() = default;

    virtual void addUserLoginStateObserver() {}    // the sign-in gate
    virtual void showUpdateView() {}               // "the application is too old"
    virtual void tell(const QString& /*words*/) {} // of the service's, to the student
    virtual void submitTokenInfo() {}              // after every store of the user's record
    virtual QString token() const { return {}; }   // of push messages; null while there is none

    /// The service doesn't know the student any more: that ends her sign-in and opens its page,
    /// whatever page is in front. She is told the reason, if the service gives one.
    void whenRefused(const QString& reason = {});

    static HostApplication& current();
    static void setCurrent(HostApplication* application); // null: none
};
