#pragma once

#include <atomic>
#include <mutex>

/// What the kits delete when they are shut down, the newest first.
class CCleanBase {
public:
    CCleanBase(const CCleanBase&) = delete;
    CCleanBase& operator=(const CCleanBase&) = delete;
    virtual ~CCleanBase() = default;

    static void CleanAll();

protected:
    CCleanBase();
    static std::recursive_mutex& Lock(); // one for all: singletons may need each other

private:
    CCleanBase* next_;
};

/// The one T of the process, made on first use. After a shutdown the next use makes a new one.
template <class T>
class CSingletonT : public CCleanBase {
public:
    static T& Instance() {
        if (CSingletonT* existing = instance_) return existing->object_;
        std::scoped_lock lock(Lock());
        if (!instance_) instance_ = new CSingletonT;
        return instance_.load()->object_;
    }

private:
    ~CSingletonT() override { instance_ = nullptr; }

    static inline std::atomic<CSingletonT*> instance_{nullptr};
    T object_;
};
