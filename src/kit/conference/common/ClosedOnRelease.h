#pragma once

#include "kit/base/core/CReferenceControlT.h"

/// For objects whose sinks may release them from deep inside a call: the last release closes the
/// object at once, so that it does and tells nothing more, but those who are still on the stack
/// find its memory there until the next timer pass.
template <class Interface>
class ClosedOnRelease : public CReferenceControlTimerDeleteT<Interface> {
protected:
    virtual void OnLastRelease() = 0;

private:
    void OnReferenceDestroy() final {
        OnLastRelease();
        CReferenceControlTimerDeleteT<Interface>::OnReferenceDestroy();
    }
};
