#pragma once

#include "platform/core/Weak.h"

/// A class, a replay or a lesson: whatever sounds, records or loads for the student.
class Performer {
public:
    /// Falls silent at once: another performer has begun, or the student's sign-in has ended.
    virtual void leaveStage() = 0;
    /// Goes on as before, as the student has signed in again. A performer whose screen has appeared
    /// may have done so already.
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
