/*
 * Links objects into a list as they are constructed and deletes them at shutdown, under one
 * recursive lock.
 */
#include "kit/base/core/CSingletonT.h"

#include <utility>

namespace {
CCleanBase* newest = nullptr;
}

std::recursive_mutex& CCleanBase::Lock() {
    static std::recursive_mutex lock;
    return lock;
}

CCleanBase::CCleanBase() {
    std::scoped_lock lock(Lock());
    next_ = std::exchange(newest, this);
}

void CCleanBase::CleanAll() {
    std::scoped_lock lock(Lock());
    while (CCleanBase* object = newest) {
        // Unlinked before the delete, as a destructor may add another object to the list.
        newest = object->next_;
        delete object;
    }
}
