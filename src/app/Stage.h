#pragma once

#include "platform/core/Weak.h"

/// A class, a replay or a lesson: whatever sounds, records or loads for the student.
class Performer {
public:
    /// Another one has begun, or her sign-in has ended: silence, at once.
    virtual void leaveStage() = 0;
    /// She is back, and it goes on as it was. It may do so already, as its screen has appeared.
    virtual void returnToStage() = 0;

protected:
    ~Performer() = default;
};

/// Belongs to one performer at a time, and to none behind the sign-in page.
class Stage {
public:
    static Stage& shared();

    void enter(platform::Weak<Performer> performer);
    bool belongsTo(const Performer* performer) const { return performer_.get() == performer; }

    void interrupt(); // until resume()
    void resume();
    bool waitsFor(const Performer* performer) const { return interrupted_.get() == performer; }

private:
    platform::Weak<Performer> performer_;
    platform::Weak<Performer> interrupted_;
};
