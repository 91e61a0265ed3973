#include <gtest/gtest.h>

#include "engine/graphics/picture/PostProcess.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/lighting/screen/CustomPostEffects.h"
#include "halvorn/lighting/screen/LowHealthScreenEffect.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/lighting/screen/SpeedBlur.h"
#include "halvorn/util/time/TweenUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Picture : public Arena {
 protected:
  Picture() : driver(world.Create<PostProcessFeedbackDriver>()) {
    driver->easingType = Easing::Linear;
    world.Step();
  }
  template <class Effect>
  Ref<Effect> Find() {
    return ScreenFeedback::Instance()->feedbackVolume->profile()->GetSetting<Effect>();
  }
  struct Calls : Tracked {
    int count = 0;
    void Count() { ++count; }
  };

  Ref<PostProcessFeedbackDriver> driver;
};

TEST_F(Picture, GoesWhiteAndComesBack) {
  Calls first, second;
  driver->BeginTransition(Bind<&Calls::Count>(&first));
  world.Run(0.1f);
  driver->BeginTransition(Bind<&Calls::Count>(&second));
  world.Run(0.5f);
  EXPECT_NEAR(Find<ColorGrading>()->saturation.value, -50, 3);
  EXPECT_NEAR(Find<ColorGrading>()->postExposure.value, 10, 0.6f);
  EXPECT_NEAR(Find<ChromaticAberration>()->intensity.value, 0.5f, 0.03f);
  world.Run(0.9f);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, -100);
  EXPECT_EQ(second.count, 0);
  world.Run(0.2f);
  EXPECT_EQ(second.count, 1);
  EXPECT_TRUE(PostProcessFeedbackDriver::IsTransitioning());
  world.Run(1);
  EXPECT_FALSE(PostProcessFeedbackDriver::IsTransitioning());
  EXPECT_EQ(Find<ColorGrading>()->postExposure.value, 0);
  EXPECT_EQ(first.count, 0) << "it was replaced";
  EXPECT_EQ(second.count, 1);
}

TEST_F(Picture, WaitsForCaptionsAndGoesOnWithANewPlayer) {
  const auto captions = world.Create<OverlayCaptionPanel>();
  CaptionSequence caption;
  captions->sequence = &caption;
  driver->BeginTransition({});
  world.Run(1);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, 0);
  captions->sequence = {};
  world.Run(1.2f);
  Object::Destroy(Ref<Object>(player->gameObject));
  world.Spawn("player/player");
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, -100) << "he wakes in the white";
  world.Run(1.5f);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, 0);
}

TEST_F(Picture, TakesTintsAndStreaksWithSpeed) {
  const auto feedback = ScreenFeedback::Instance();
  feedback->PlayColourPulse();
  world.Run(0.4f);
  EXPECT_EQ(Find<ColorGrading>()->colorFilter.value, feedback->tintA);
  feedback->PlayColourFade();
  world.Run(0.4f);
  EXPECT_EQ(Find<ColorGrading>()->colorFilter.value, Color::White);

  const auto bird = world.Create("Bird");
  feedback->followTarget = bird->transform;
  feedback->StartSpeedFeedback();
  const auto fly = [&](float speed) {
    for (int i = 0; i < 120; ++i) {
      bird->transform->Translate({0, 0, speed / 60});
      world.Step();
    }
    return Find<SpeedBlur>()->intensity.value;
  };
  EXPECT_NEAR(fly(90), 0.4f, 0.01f);
  EXPECT_NEAR(fly(22.5f), 0.2f, 0.01f);
  feedback->StopSpeedFeedback();
  world.Run(0.4f);
  EXPECT_EQ(Find<SpeedBlur>()->intensity.value, 0);
}

TEST_F(Picture, BeatsNearDeathForAWhileAfterEachHit) {
  const auto health = player->GetComponent<PlayerDamageHandler>();
  player->runMode = true;
  health->health = LowHealthScreenEffect::Instance()->lowHealthThreshold;
  health->lastHitTime = Time::time;
  world.Run(2);
  EXPECT_TRUE(Find<CustomPostEffect05>()->active);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, -65);
  EXPECT_EQ(Find<ColorGrading>()->contrast.value, 20);
  world.Run(5);
  EXPECT_FALSE(Find<CustomPostEffect05>()->active);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, 0);
}

}  // namespace
}  // namespace halvorn
