#pragma once

#include <atomic>
#include <concepts>
#include <cstdint>
#include <utility>

#include "kit/base/core/CLogWrapper.h"

/// An object that lives as long as somebody holds it. It starts with a count of 0: put it into a
/// CSmartPointerT at once.
class IReferenceControl {
public:
    virtual ~IReferenceControl() = default;
    virtual uint32_t AddReference() = 0;
    virtual uint32_t ReleaseReference() = 0; // the object may be gone when it answers 0
};

/// Counts for a class that implements the counted interface Base, from any thread:
/// class CHttpClient : public CReferenceControlT<IHttpClient>, public ITransportSink
template <std::derived_from<IReferenceControl> Base = IReferenceControl>
class CReferenceControlT : public Base {
public:
    using Base::Base;
    CReferenceControlT() = default;
    CReferenceControlT(const CReferenceControlT&) = delete;
    CReferenceControlT& operator=(const CReferenceControlT&) = delete;

    uint32_t AddReference() override { return ++count_; }

    uint32_t ReleaseReference() override {
        uint32_t count = count_;
        do {
            if (count == 0) {
                logWarn("ReleaseReference,wrong value=", count, " this=", this);
                return 0;
            }
        } while (!count_.compare_exchange_weak(count, count == 1 ? ending : count - 1));
        if (count == 1) OnReferenceDestroy();
        return count - 1;
    }

protected:
    virtual void OnReferenceDestroy() { delete this; }

private:
    // The count goes on from here during the deletion, so that a release can't start another.
    static constexpr uint32_t ending = 0x80000000;

    std::atomic<uint32_t> count_{0};
};

/// Deletes the object on the next timer pass of the thread that runs this, when the callers on its
/// stack have returned. Without a timer queue there the object stays alive, unless the kits have
/// been shut down.
int deleteOnNextTimerPass(IReferenceControl* object);

/// For objects that may lose their last holder inside one of their own callbacks.
template <std::derived_from<IReferenceControl> Base = IReferenceControl>
class CReferenceControlTimerDeleteT : public CReferenceControlT<Base> {
public:
    using CReferenceControlT<Base>::CReferenceControlT;

protected:
    void OnReferenceDestroy() override { deleteOnNextTimerPass(this); }
};

/// Holds a counted object.
template <class T>
class CSmartPointerT {
public:
    CSmartPointerT() = default;
    CSmartPointerT(std::nullptr_t) {}
    CSmartPointerT(T* object) : object_(object) {
        if (object_) object_->AddReference();
    }
    CSmartPointerT(const CSmartPointerT& other) : CSmartPointerT(other.object_) {}
    CSmartPointerT(CSmartPointerT&& other) noexcept
        : object_(std::exchange(other.object_, nullptr)) {}
    template <class U>
    requires std::convertible_to<U*, T*>
    CSmartPointerT(const CSmartPointerT<U>& other) : CSmartPointerT(other.get()) {}
    ~CSmartPointerT() { reset(); }

    // The old object is released last: its destructor may use this pointer.
    CSmartPointerT& operator=(CSmartPointerT other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    void reset() {
        if (T* old = std::exchange(object_, nullptr)) old->ReleaseReference();
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_; }
    friend bool operator==(const CSmartPointerT&, const CSmartPointerT&) = default;
    bool operator==(const T* object) const { return object_ == object; }

private:
    T* object_ = nullptr;
};

template <class T, class... Arguments>
CSmartPointerT<T> makeCounted(Arguments&&... arguments) {
    return new T(std::forward<Arguments>(arguments)...);
}
