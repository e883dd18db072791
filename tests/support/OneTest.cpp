#include <gtest/gtest.h>

#include <iostream>

namespace {

/// For programs whose tests keep what the whole process shares.
class OneTest : public testing::Environment {
    void SetUp() override {
        auto& tests = *testing::UnitTest::GetInstance();
        if (tests.test_to_run_count() <= 1) return;
        std::cerr << "Each of these tests needs a process of its own: use ctest.\n";
        auto& listeners = tests.listeners(); // they would list every test that is left out now
        delete listeners.Release(listeners.default_result_printer());
        FAIL();
    }
};

[[maybe_unused]] const auto* const oneTest = testing::AddGlobalTestEnvironment(new OneTest);

} // namespace
