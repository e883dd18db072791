#pragma once

#include <gtest/gtest.h>

#include "kit/base/core/CLogWrapper.h"

/// What the kits log while the work is done.
template <class Work>
std::string logOf(Work work, LogLevel upTo = LEVEL_FUNC) {
    CLogWrapper::Instance().SetLevel(upTo);
    testing::internal::CaptureStderr();
    work();
    CLogWrapper::Instance().SetLevel(-1);
    return testing::internal::GetCapturedStderr();
}
