#pragma once

#include <string>

/// Told when something ends that several may wait for: "DnsManager", "HttpProxyManager" or
/// "AuthInfoGetter" is the topic.
class IObserver {
public:
    virtual ~IObserver() = default;
    virtual void OnObserve(const std::string& topic, int result, const std::string& text) = 0;
};
