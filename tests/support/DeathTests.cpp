#include <gtest/gtest.h>

namespace {

/// A process that forks beside its threads may hang, so a test of an end begins in a new one.
class DeathTests : public testing::Environment {
    void SetUp() override { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

[[maybe_unused]] const auto* const deathTests = testing::AddGlobalTestEnvironment(new DeathTests);

} // namespace
