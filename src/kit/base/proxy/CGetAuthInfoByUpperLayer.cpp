#include "kit/base/proxy/CGetAuthInfoByUpperLayer.h"

#include "kit/base/thread/CThreadManager.h"

void CGetAuthInfoByUpperLayer::SetObserver(IObserver* observer) {
    const std::scoped_lock lock(lock_);
    observer_ = observer;
}

void CGetAuthInfoByUpperLayer::SetAuthInfo(const std::string& user, const std::string& password) {
    const std::scoped_lock lock(lock_);
    user_ = user;
    password_ = password;
    asking_.clear();
    answered_.notify_all();
}

AuthAnswer CGetAuthInfoByUpperLayer::GetAuthInfo(const std::string& prompt, std::string& user,
                                                 std::string& password, IObserver* observer) {
    std::unique_lock lock(lock_);
    // The main thread is the one that asks the user: it can't wait for the answer.
    if (observer_ && !CThreadManager::Instance()->GetMainThread()->IsCurrent()) {
        asking_.insert(observer);
        Tell("HttpAuthInfoGetterByUpperLayer_g", prompt);
        answered_.wait(lock, [&] { return !asking_.contains(observer); });
    }
    user = user_;
    password = password_;
    return user.empty() ? AuthAnswer::Cancelled : AuthAnswer::Given;
}

void CGetAuthInfoByUpperLayer::Interrupt(IObserver* observer) {
    const std::scoped_lock lock(lock_);
    if (asking_.erase(observer) == 0) return;
    Tell("HttpAuthInfoGetterByUpperLayer_i", {});
    answered_.notify_all();
}

void CGetAuthInfoByUpperLayer::Tell(const std::string& topic, const std::string& text) {
    CThreadManager::Instance()->GetMainThread()->GetMsgQueue()->Post(
        [observer = observer_, topic, text] { observer->OnObserve(topic, RESULT_OK, text); });
}
