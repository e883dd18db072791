#pragma once

#include <condition_variable>
#include <set>

#include "kit/base/proxy/CProxyManager.h"

/// Lets the application ask the user, on the main thread, while the asking thread waits. Without
/// somebody to ask there the question counts as cancelled.
class CGetAuthInfoByUpperLayer : public IGetAuthInfo {
public:
    /// Told "HttpAuthInfoGetterByUpperLayer_g" with the question, and "..._i" to take it back.
    void SetObserver(IObserver* observer);
    /// Ends the question. An empty user name cancels.
    void SetAuthInfo(const std::string& user, const std::string& password);

    AuthAnswer GetAuthInfo(const std::string& prompt, std::string& user, std::string& password,
                           IObserver* observer) override;
    void Interrupt(IObserver* observer) override;

private:
    void Tell(const std::string& topic, const std::string& text);

    std::mutex lock_;
    std::string user_;
    std::string password_;
    IObserver* observer_ = nullptr;
    std::set<IObserver*> asking_; // who waits for the answer, each on a thread of its own
    std::condition_variable answered_;
};
