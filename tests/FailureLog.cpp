// What is logged during a test is told only when it fails or crashes.
#include <gtest/gtest.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <optional>

#include "engine/base/AtStart.h"
#include "engine/base/Log.h"
#include "engine/scene/Frame.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#endif

namespace engine {
namespace {

std::optional<LogCapture> held;

void Tell() {
  if (!held) return;
  for (const LogLine& line : held->Lines()) std::fprintf(stderr, "  %s\n", line.text.c_str());
}

struct FailureLog : testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override { held.emplace(); }
  void OnTestEnd(const testing::TestInfo& test) override {
    if (test.result()->Failed()) Tell();
    held.reset();
  }
};

AT_START([] {
  testing::UnitTest::GetInstance()->listeners().Append(new FailureLog);
#ifdef __SANITIZE_ADDRESS__
  __sanitizer_set_death_callback(&Tell);
#else
  for (const int fault : {SIGSEGV, SIGABRT, SIGFPE})
    std::signal(fault, [](int signal) {
      std::signal(signal, SIG_DFL);
      Tell();
      std::raise(signal);
    });
#endif
}());

// Whatever this machine speaks, tests begin in the base language.
AT_START(setenv("LC_ALL", "C", true));

// At 0, "until = length" would do as well as "until = Time::time + length"; and were they the same,
// either clock.
AT_START(Frame::begin = 100, Frame::realBegin = 150);

}  // namespace
}  // namespace engine
