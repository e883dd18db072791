#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>
#include <cstdlib>

namespace {

bool passes(const std::string& test) {
    const auto child = fork();
    if (child == 0) {
        unsetenv("TEST_HOME"); // that of this process
        execl("/proc/self/exe", "/proc/self/exe", ("--gtest_filter=" + test).c_str(), nullptr);
        _exit(EXIT_FAILURE);
    }
    int status = 0;
    return child > 0 && waitpid(child, &status, 0) == child && status == 0;
}

/// For programs whose tests keep what the whole process shares: started by hand with several, they
/// give each a process of its own, as ctest does.
class OneTest : public testing::Environment {
    void SetUp() override {
        const auto& tests = *testing::UnitTest::GetInstance();
        if (tests.test_to_run_count() <= 1) return;
        bool allPass = true;
        for (int i = 0; i < tests.total_test_suite_count(); ++i) {
            const auto& suite = *tests.GetTestSuite(i);
            for (int j = 0; j < suite.total_test_count(); ++j) {
                const auto& test = *suite.GetTestInfo(j);
                if (test.should_run())
                    allPass &= passes(std::string(suite.name()) + '.' + test.name());
            }
        }
        std::cout << (allPass ? "All passed.\n" : "Some failed: see above.\n") << std::flush;
        _exit(allPass ? EXIT_SUCCESS : EXIT_FAILURE);
    }
};

[[maybe_unused]] const auto* const oneTest = testing::AddGlobalTestEnvironment(new OneTest);

} // namespace
