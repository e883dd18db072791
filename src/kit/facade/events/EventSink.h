#pragma once

#include "kit/facade/OVBroadcastManager.h"

/// Hears one area of the routine and tells the delegate that the manager has at that moment. The
/// delegate may invalidate the manager, which deletes the sink: telling comes last.
template <class Interface, auto delegateOfManager>
class EventSink : public Interface {
public:
    explicit EventSink(OVBroadcastManager& manager) : manager_(manager) {}

protected:
    auto* delegate() const { return (manager_.*delegateOfManager)(); }

    template <class Operation, class... Arguments>
    void tell(Operation operation, Arguments&&... arguments) const {
        if (auto* told = delegate())
            (told->*operation)(manager_, std::forward<Arguments>(arguments)...);
    }

    OVBroadcastManager& manager_;
};
