#pragma once

#include <type_traits>

#include "kit/facade/OVBroadcastManager.h"
#include "kit/facade/models/OVConverter.h"
#include "kit/room/events/IRoomEvent.h"

/// Hears one area of the routine and tells the delegate that the manager has at that moment, in the
/// facade's types. The delegate may invalidate the manager, which deletes the sink: telling comes
/// last.
template <class Interface, auto delegateOfManager>
class EventSink : public Interface {
public:
    explicit EventSink(OVBroadcastManager& manager) : manager_(manager) {}

protected:
    using Delegate = std::remove_pointer_t<
        std::invoke_result_t<decltype(delegateOfManager), const OVBroadcastManager&>>;

    Delegate* delegate() const { return (manager_.*delegateOfManager)(); }

    template <class Operation, class... Arguments>
    void tell(Operation operation, const Arguments&... arguments) const {
        if (auto* told = delegate()) (told->*operation)(manager_, modelOf(arguments)...);
    }

    OVBroadcastManager& manager_;

private:
    template <class Value>
    static decltype(auto) modelOf(const Value& value) {
        using namespace OVConverter;
        if constexpr (std::is_same_v<Value, UserId>) return userID(value);
        else if constexpr (std::is_same_v<Value, std::string>) return text(value);
        else if constexpr (std::is_same_v<Value, STATE>) return convertFromSTATE(value);
        else if constexpr (std::is_same_v<Value, UserInfo>) return convertFromUserInfo(value);
        else if constexpr (std::is_same_v<Value, CQaQuestion>) return convertFromQuestion(value);
        else if constexpr (std::is_same_v<Value, CVoteGroup>) return convertFromVoteGroup(value);
        else return (value);
    }
};
