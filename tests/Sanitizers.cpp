// Only in the build with sanitizers.

#include <gtest/gtest.h>
#include <sanitizer/lsan_interface.h>

// Graphics drivers never free some of their memory. The report knows them as long as they stay.
extern "C" int dlclose(void*) { return 0; }
extern "C" const char* __lsan_default_suppressions() { return "leak:_dri.so"; }

namespace {

/// Looks for leaks before the program ends: threads that die meanwhile can crash the search.
class LeakCheck : public testing::Environment {
  void TearDown() override { __lsan_do_leak_check(); }
};

const auto* const leakCheck = testing::AddGlobalTestEnvironment(new LeakCheck);

}  // namespace
