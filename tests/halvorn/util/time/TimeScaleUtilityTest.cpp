/*
 * Checks the global time scale: its bounds, its easing and its pause.
 */
#include "halvorn/util/time/TimeScaleUtility.h"

#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/base/Log.h"

namespace halvorn {
namespace {

TEST(TimeScaleUtility, KeepsTheStepsOfAGameSecond) {
  World world;
  TimeScaleUtility::SetTimeScale(0.5f);
  EXPECT_FLOAT_EQ(Time::fixedDeltaTime, 0.01f);
  EXPECT_FLOAT_EQ(TimeScaleUtility::FixedStepScale(), 1);
  LogCapture log;
  TimeScaleUtility::SetTimeScale(0);
  // Values outside 0.1 to 1 are brought to the nearer bound, each with a warning.
  EXPECT_FLOAT_EQ(Time::timeScale, 0.1f);
  TimeScaleUtility::SetTimeScale(2);
  EXPECT_FLOAT_EQ(Time::timeScale, 1);
  EXPECT_EQ(log.Count(LogLevel::Warning), 2);
}

TEST(TimeScaleUtility, EasesAndPauses) {
  World world;
  Time::deltaTime = 1 / 60.f;
  TimeScaleUtility::StepTowards(0.2f, 0.1f);
  // One step covers a tenth of the gap: 1 - 0.1 * 0.8 = 0.92. Sixty more such steps alone would
  // still be 0.001 off, so the end must snap to the target.
  EXPECT_FLOAT_EQ(Time::timeScale, 0.92f);
  for (int i = 0; i < 60; ++i) TimeScaleUtility::StepTowards(0.2f, 0.1f);
  EXPECT_FLOAT_EQ(Time::timeScale, 0.2f);

  TimeScaleUtility::SetPaused(false);
  EXPECT_FLOAT_EQ(Time::timeScale, 0.2f);
  TimeScaleUtility::SetPaused(true);
  // A second pause must not remember the 0 as the value to return to.
  TimeScaleUtility::SetPaused(true);
  EXPECT_EQ(Time::timeScale, 0);
  TimeScaleUtility::SetPaused(false);
  EXPECT_FLOAT_EQ(Time::timeScale, 0.2f);
}

}  // namespace
}  // namespace halvorn
