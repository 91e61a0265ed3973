/*
 * Tests how the player's state, his surroundings and transitions change the picture. Tests on
 * Picture play in an arena with a player and mostly read the settings in the profile of the
 * feedback volume; tests on States look at rendered pixels. Transitions, tints and low health all
 * write to the same colour grading, so many tests let two of them overlap and check which one is
 * seen and what is left when one ends.
 */
#include <gtest/gtest.h>

#include "engine/base/Time.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/scene/Resources.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/lighting/screen/CustomPostEffects.h"
#include "halvorn/lighting/screen/FadingPicture.h"
#include "halvorn/lighting/screen/LowHealthScreenEffect.h"
#include "halvorn/lighting/screen/PostProcessFeedbackDriver.h"
#include "halvorn/lighting/screen/ScreenFeedback.h"
#include "halvorn/lighting/screen/SpeedBlur.h"
#include "halvorn/lighting/screen/StateVolumes.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/time/TweenUtility.h"
#include "halvorn/world/zones/TagTriggerRelay.h"
#include "tests/Darkroom.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Picture : public Arena {
 protected:
  Picture() : driver(world.Create<PostProcessFeedbackDriver>()) {
    // Linear easing lets the tests calculate what a fade shows midway: half the time gives half
    // the change.
    driver->easingType = Easing::Linear;
    world.Step();
  }
  template <class Effect>
  Ref<Effect> Find() {
    // This is the one profile that transitions, tints, streaks and low health share, so a test
    // reads their joint result and not the part of one of them.
    return ScreenFeedback::Instance()->feedbackVolume->profile()->GetSetting<Effect>();
  }
  /// As a blow leaves him that he has just survived.
  Ref<PlayerDamageHandler> BringNearDeath() {
    const auto health = player->GetComponent<PlayerDamageHandler>();
    player->runMode = true;
    // Health exactly at the threshold already counts as low.
    health->health = LowHealthScreenEffect::Instance()->lowHealthThreshold;
    health->lastHitTime = Time::time;
    // Long enough for the effect to reach its full strength, and short enough that it hasn't worn
    // off since the hit.
    world.Run(2);
    return health;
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
  // A second call while the first is under way takes over: only its callback will be called, and
  // half a second from here the values are halfway, at -50 of -100 and 10 of 20.
  driver->BeginTransition(Bind<&Calls::Count>(&second));
  world.Run(0.5f);
  EXPECT_NEAR(Find<ColorGrading>()->saturation.value, -50, 3);
  EXPECT_NEAR(Find<ColorGrading>()->postExposure.value, 10, 0.6f);
  EXPECT_NEAR(Find<ChromaticAberration>()->intensity.value, 0.5f, 0.03f);
  world.Run(0.9f);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, -100);
  // The callback comes later than the full white: not yet 1.4 s after the second call, but by 1.6
  // s. The transition is still going on then, as the picture has yet to come back.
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
  // A whole second has passed and nothing has changed, since the transition doesn't start while
  // the panel has a sequence.
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, 0);
  captions->sequence = {};
  world.Run(1.2f);
  // The player is replaced in the middle of the white. The transition belongs to the driver, so it
  // must outlive him, and the arrival of the new one must not reset the colours.
  Object::Destroy(Ref<Object>(player->gameObject));
  world.Spawn("player/player");
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, -100) << "he wakes in the white";
  world.Run(1.5f);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, 0);
}

TEST_F(Picture, TakesTintsAndStreaksWithSpeed) {
  const auto feedback = ScreenFeedback::Instance();
  feedback->PlayCoolPulse();
  world.Run(0.4f);
  EXPECT_EQ(Find<ColorGrading>()->colorFilter.value, feedback->tintA);
  feedback->EndPulse();
  world.Run(0.4f);
  EXPECT_EQ(Find<ColorGrading>()->colorFilter.value, Color::White);
  feedback->rampDuration = 0;
  feedback->PlayHotPulse();
  // No frame passes between the call and this check, so without a ramp the tint must be set within
  // the call itself.
  EXPECT_EQ(Find<ColorGrading>()->colorFilter.value, feedback->tintB) << "at once";
  feedback->rampDuration = 0.3f;

  const auto bird = world.Create("Bird");
  // The speed is taken from this target, so the player can stand still while the bird flies.
  feedback->followTarget = bird->transform;
  feedback->StartSpeedFeedback();
  // Moves the target by a sixtieth of its speed each frame, 1.5 at a speed of 90, for long enough
  // that the blur has settled when it is read.
  const auto fly = [&](float speed) {
    for (int i = 0; i < 120; ++i) {
      bird->transform->Translate({0, 0, speed / 60});
      world.Step();
    }
    return Find<SpeedBlur>()->intensity.value;
  };
  EXPECT_NEAR(fly(90), 0.4f, 0.01f);
  // A quarter of the speed still gives half the blur, so the two aren't proportional.
  EXPECT_NEAR(fly(22.5f), 0.2f, 0.01f);
  feedback->StopSpeedFeedback();
  world.Run(0.4f);
  EXPECT_EQ(Find<SpeedBlur>()->intensity.value, 0);
}

TEST_F(Picture, StreaksAsMuchHoweverShortItsFramesAre) {
  ScreenFeedback::Instance()->StartSpeedFeedback();
  const auto fall = [&](int rate) {
    player->motor->SetPosition({0, 0, 0});
    // Lets the blur of the previous fall fade before the next one is measured.
    world.Run(1);
    player->motor->SetPosition({0, 80, 0});
    // Both rates fall for two seconds, in 120 frames at 60 and in 480 at 240. The body moves only
    // with the physics, so a speed taken from single frames would be zero in most of the short
    // ones.
    for (int frame = 0; frame < 2 * rate; ++frame) world.Step(1 / static_cast<float>(rate));
    return Find<SpeedBlur>()->intensity.value;
  };
  const float usual = fall(60);
  EXPECT_GT(usual, 0.15f);
  EXPECT_NEAR(fall(240), usual, usual * 0.1f) << "most frames have no step of physics";
}

TEST_F(Picture, KeepsItsTintFromOneBeltToTheNext) {
  world.Spawn("devices/belt", {0, 0, 20});
  world.Spawn("devices/belt", {12, 0, 20});
  // Walks the player along x in small steps until the given place, so that he enters and leaves
  // each belt on the way, then waits for the tint to settle and returns it.
  const auto goTo = [&](float end) {
    while (Position().x < end) {
      player->motor->SetPosition({Position().x + 0.2f, 0.2f, 20});
      world.Step();
    }
    world.Run(0.5f);
    return Find<ColorGrading>()->colorFilter.value;
  };
  player->motor->SetPosition({-3, 0.2f, 20});
  EXPECT_EQ(goTo(1), ScreenFeedback::Instance()->tintA);
  // At 9 he is 3 from the middle of the second belt and 9 from that of the first. Leaving the
  // first must not take away the tint that the second has given him.
  EXPECT_EQ(goTo(9), ScreenFeedback::Instance()->tintA);
  EXPECT_EQ(goTo(25), Color::White);

  world.Create<LevelAlertManager>()->hasKindEightItems = true;
  // Raised by hand, because the line above sets the field directly.
  LevelAlertManager::IndicatorChanged.Raise();
  player->motor->SetPosition({-3, 0.2f, 20});
  EXPECT_EQ(goTo(1), Color::White) << "it stands still";
}

/// On fast screens a step of physics is longer than the frames between.
TEST_F(Picture, LosesTheTintOfABeltThoughAnotherHasJustEnded) {
  world.Spawn("devices/belt", {0, 0, 20});
  // One to four short frames shift the moment at which the tint is ended against the steps of
  // physics, so the result can't hang on a lucky moment.
  for (int frames = 1; frames <= 4; ++frames) {
    player->motor->SetPosition({0, 0.2f, 20});
    world.Run(0.5f);
    for (int i = 0; i < frames; ++i) world.Step(1 / 240.f);
    // Stands for another belt that ends while he is still on this one: the tint must stay now, and
    // must still go once he has really left.
    ScreenFeedback::Instance()->EndTint(*player);
    EXPECT_EQ(Find<ColorGrading>()->colorFilter.value, ScreenFeedback::Instance()->tintA);
    player->motor->SetPosition({0, 0.2f, 0});
    world.Run(0.5f);
    EXPECT_EQ(Find<ColorGrading>()->colorFilter.value, Color::White) << frames;
  }
}

TEST_F(Picture, KeepsTheTintOfAShellThatCrossesFire) {
  const auto feedback = ScreenFeedback::Instance();
  world.Spawn("gadgets/devices/snail");
  const auto fire = world.Create<TagTriggerRelay>({0, 1, 6});
  fire->holdWhileInside = true;
  const auto area = fire->gameObject->AddComponent<SphereCollider>();
  area->SetTrigger(true);
  // Puts the player at a distance along z, where the fire is at 6 and both 0 and 12 are outside
  // it, and returns the tint after half a second.
  const auto seenAt = [&](float z) {
    player->motor->SetPosition({0, 0.1f, z});
    world.Run(0.5f);
    return Find<ColorGrading>()->colorFilter.value;
  };
  EXPECT_EQ(seenAt(0), feedback->tintA);
  EXPECT_EQ(seenAt(6), feedback->tintB);
  EXPECT_EQ(seenAt(12), feedback->tintA) << "it holds for five seconds";
  seenAt(6);
  // The shell began about two seconds ago, so its five seconds run out during this wait, inside
  // the fire. Leaving the fire must then give white, and not the shell's tint that was seen before
  // it.
  world.Run(4);
  EXPECT_EQ(seenAt(6), feedback->tintB) << "it has ended, and the fire hasn't";
  EXPECT_EQ(seenAt(12), Color::White);
}

TEST_F(Picture, BeatsNearDeathForAWhileAfterEachHit) {
  BringNearDeath();
  EXPECT_TRUE(Find<CustomPostEffect05>()->active);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, -65);
  EXPECT_EQ(Find<ColorGrading>()->contrast.value, 20);
  // Seven seconds after the hit the effect is over although his health is still as low: it depends
  // on the time of the last hit too.
  world.Run(5);
  EXPECT_FALSE(Find<CustomPostEffect05>()->active);
  EXPECT_EQ(Find<ColorGrading>()->saturation.value, 0);
}

TEST_F(Picture, StaysDarkEnoughForWhoBurnsNearDeath) {
  const auto colours = Find<ColorGrading>();
  BringNearDeath();
  const float usual = colours->postExposure.value;
  ScreenFeedback::Instance()->PlayHotPulse();
  world.Run(0.5f);
  const float tint = colours->colorFilter.value.Grayscale();
  EXPECT_GT(tint, 3);
  // The filter multiplies the picture and the exposure scales it by a power of two. With a tint of
  // 3 the exposure must be below about -1.58, as 2 to the power of -1.58 is a third.
  EXPECT_LT(tint * std::exp2(colours->postExposure.value), 1) << "white hides who attacks";
  ScreenFeedback::Instance()->EndPulse();
  world.Run(0.5f);
  // The exposure is lowered only as long as the tint lasts; after it the value of low health alone
  // is back.
  EXPECT_NEAR(colours->postExposure.value, usual, 0.01f);
}

TEST_F(Picture, StaysWhiteWhenPainEndsMeanwhile) {
  const auto colours = Find<ColorGrading>();
  const auto health = BringNearDeath();
  driver->BeginTransition({});
  world.Step();
  // Low health has brought the saturation to -65. One frame into the transition it is still about
  // there, so the way to white starts from that value and not from 0.
  EXPECT_LT(colours->saturation.value, -64) << "it goes on from what is seen";
  world.Run(1);
  // Puts the last hit far into the past, so that low health ends while the picture is white. Its
  // way back to normal must not pull the shared colours with it.
  health->lastHitTime = -10;
  world.Run(0.2f);
  EXPECT_EQ(colours->postExposure.value, 20);
  world.Run(3);
  // It returns to neutral, and not to the -65 that it found at its start, since the pain has ended
  // meanwhile.
  EXPECT_EQ(colours->saturation.value, 0);
  EXPECT_EQ(colours->postExposure.value, 0);
}

TEST_F(Picture, GetsItsColoursBackWhileItWaitsForACaption) {
  const auto health = BringNearDeath();
  CaptionSequence caption;
  world.Create<OverlayCaptionPanel>()->sequence = &caption;
  driver->BeginTransition({});
  health->lastHitTime = -10;
  world.Run(0.75f);
  // About half of -65: low health is midway through its fade. A transition that only waits must
  // not hold the colours yet, or they would stay where they were.
  EXPECT_NEAR(Find<ColorGrading>()->saturation.value, -32, 3);
}

TEST_F(Picture, IsHatchedOnlyForWhoeverSeesTheVeil) {
  const auto veil =
      world.Spawn("props/veil", {0, 0, 6})->GetComponentInChildren<PostProcessVolume>();
  world.Run(1);
  EXPECT_EQ(veil->weight, 1);
  // A wall between the player and the veil, wide and high enough to hide it. Distance alone
  // doesn't count: the veil is as near as before, yet its weight goes to 0.
  Box({0, 4, 3}, {40, 8, 0.6f});
  world.Run(1);
  EXPECT_EQ(veil->weight, 0);
}

TEST_F(Picture, IsDazedOnlyForWhoeverSeesTheCloudOfABurr) {
  // Each call makes a new cloud, so the second answer can't be a remainder of the daze that the
  // first cloud caused.
  const auto dazes = [&] {
    const auto cloud = world.Spawn("enemies/burr/cloud", {0, 1, 4});
    world.Run(0.5f);
    return cloud->GetComponentInChildren<PostProcessVolume>()->weight > 0;
  };
  EXPECT_TRUE(dazes());
  Box({0, 4, 2}, {40, 8, 0.6f});
  EXPECT_FALSE(dazes());
}

TEST_F(Picture, AnswersToWhatIsTheMatterWithThePlayer) {
  const auto holds = [](PlayerCondition condition) { return PlayerStateVolume::Holds(condition); };
  // Goes through the conditions by number up to Veiled, so one that is declared after it would not
  // be covered here.
  for (int i = 0; i <= static_cast<int>(PlayerCondition::Veiled); ++i)
    EXPECT_FALSE(holds(static_cast<PlayerCondition>(i))) << i;
  player->energy = 0;
  EXPECT_TRUE(holds(PlayerCondition::Exhausted));
  // The end of this window is a moment in unscaled time, so it has to be set from that clock and
  // not from the scaled one.
  player->protectionWindowEnd = Time::unscaledTime + 5;
  EXPECT_TRUE(holds(PlayerCondition::LastStand));
  world.Spawn("gadgets/devices/moth");
  world.Step();
  EXPECT_TRUE(holds(PlayerCondition::Cloaked));

  const auto dead = world.Create<PostProcessVolume>();
  // The condition is left at its default, which responds to the player's death below. With a fade
  // of one second the weight is about 0.5 half a second after he dies.
  dead->gameObject->AddComponent<PlayerStateVolume>()->fadeIn = 1;
  world.Run(0.2f);
  EXPECT_EQ(dead->weight, 0);
  player->damageHandler->Die();
  world.Run(0.5f);
  EXPECT_NEAR(dead->weight, 0.5f, 0.1f);
  world.Run(1);
  EXPECT_EQ(dead->weight, 1);
  driver->BeginTransition({});
  world.Run(1);
  EXPECT_EQ(dead->weight, 0) << "it opens into the white";
}

class States : public Darkroom {};

TEST_F(States, AreEachSeenInThePicture) {
  AddCamera()->gameObject->AddComponent<PostProcessLayer>();
  Add(PrimitiveType::Cube, {0.3f, 0.2f, 0}, Color(1, 0.5f, 0.3f));
  const auto volume = world.Create<PostProcessVolume>();
  const auto shoot = [&] {
    world.Step();
    return Screen::ReadPixels();
  };
  // The picture without any profile, against which each state is compared.
  const auto plain = shoot();
  int count = 0;
  for (const auto& profile : Resources::LoadAll<PostProcessProfile>()) {
    if (!profile->Path().starts_with("player/states/")) continue;
    ++count;
    volume->sharedProfile = profile;
    volume->weight = 0.8f;
    bool differs = false;
    // Some effects may not show in each frame, so up to 80 frames are tried and one that differs
    // is enough.
    for (int i = 0; i < 80 && !differs; ++i) differs = shoot() != plain;
    EXPECT_TRUE(differs) << profile->Path();
    volume->weight = 0;
    // Equal to the last pixel: at weight 0 a state must leave no trace, or it would also spoil the
    // comparison for the next one.
    EXPECT_EQ(shoot(), plain) << profile->Path();
  }
  // Without this the test would pass if no profile were found. Whoever adds a state to that folder
  // has to raise the number.
  EXPECT_EQ(count, 21) << "the heartbeat is elsewhere";
}

TEST_F(States, OfThePlaceChangeBehindAPictureThatFades) {
  const auto camera = AddCamera();
  const int middle = kSize / 2;
  camera->backgroundColor = Color::White;
  const int bright = Draw(middle, middle).r;
  FadingPicture::Begin(0.2f);
  camera->backgroundColor = Color::Black;
  // The camera already draws black here, but the bright picture from before still lies over it
  // almost undimmed.
  EXPECT_NEAR(Draw(middle, middle).r, bright, 30);
  world.Run(0.1f);
  EXPECT_NEAR(At(middle, middle).r, bright / 2, 40);
  world.Run(0.2f);
  EXPECT_EQ(At(middle, middle).r, 0);
  // Once it has faded, the picture must also have removed itself from the scene.
  EXPECT_FALSE(Object::FindObjectOfType<FadingPicture>());
}

TEST_F(States, TellTheEndInAPictureWithoutEffectsToo) {
  QualitySettings::SetQualityLevel(0);
  world.Create<ActionInputReader>()->gameObject->AddComponent<InputManager>();
  const auto driver = world.Create<PostProcessFeedbackDriver>();
  const auto player = world.Spawn("player/player");
  player->GetComponent<PlayerEventHub>()->Dead.ActivateFor(0);
  world.Run(1.5f);
  // Two places near opposite corners and one further in show that the whole picture is covered,
  // and not just its middle.
  for (const int place : {2, kSize / 3, kSize - 2}) EXPECT_LT(At(place, place).r, 40) << place;
  driver->BeginTransition({});
  world.Run(1.2f);
  for (const int place : {2, kSize / 3, kSize - 2}) EXPECT_GT(At(place, place).r, 240) << place;
}

TEST_F(States, AreNoStrongerInAWideWindow) {
  // 128 by 72 is 16:9, and the wide picture has twice the width at the same height. An effect
  // measured by the height moves as many pixels in both, while one measured by the width would
  // move twice as many.
  constexpr int kHeight = 72, kUsual = 128, kWide = 256;
  const Ref<Camera> camera = AddCamera();
  camera->gameObject->AddComponent<PostProcessLayer>();
  AddSun({20, 20, 0});
  Add(PrimitiveType::Quad, {0, 0, 5}, Color(0.5f, 0.5f, 0.5f))
      ->transform->SetLocalScale({50, 50, 1});
  Add(PrimitiveType::Cube, {0.3f, 0.2f, 0}, Color::White);
  const auto volume = world.Create<PostProcessVolume>();
  const auto show = [&](std::string_view profile, float weight, int width) {
    volume->sharedProfile = Resources::Load<PostProcessProfile>(profile);
    volume->weight = weight;
    camera->targetTexture = new RenderTexture(width, kHeight, 24);
    world.Step();
    return Screen::ReadPixels(camera->targetTexture);
  };

  // Red slips as many pixels aside.
  volume->sharedProfile = Resources::Load<PostProcessProfile>("player/states/struck");
  volume->profile()->GetSetting<CustomPostEffect06>()->across.Override(0.1f);
  // Counts the pixels in which red and green differ clearly. The things in the scene are grey or
  // white, so such a difference comes from the effect.
  const auto slip = [&](int width) {
    int count = 0;
    for (const Color32 pixel : show("player/states/struck", 1, width))
      count += std::abs(pixel.r - pixel.g) > 30;
    return count;
  };
  const int usual = slip(kUsual);
  EXPECT_GT(usual, 100);
  EXPECT_NEAR(slip(kWide), usual, usual / 10);

  // Death closes in from the corners, and not from where those of 16:9 would be.
  for (const int width : {kUsual, kWide})
    EXPECT_TRUE(show("player/states/dead", 0.02f, width) == show("player/states/dead", 0, width));
}

TEST_F(States, ShowNothingOfWhereTimeLaggedBefore) {
  const Ref<Camera> camera = AddCamera();
  camera->gameObject->AddComponent<PostProcessLayer>();
  camera->targetTexture = new RenderTexture(128, 72, 24);
  const auto volume = world.Create<PostProcessVolume>();
  volume->sharedProfile = Resources::Load<PostProcessProfile>("player/states/lag");
  camera->backgroundColor = Color(1, 0, 0);
  world.Run(1.5f);
  volume->weight = 0;
  world.Run(0.1f);

  // What was red is now blue, and the state comes back at full weight. If it still used pictures
  // kept from its first time, red would show in these frames.
  camera->backgroundColor = Color(0, 0, 1);
  volume->weight = 1;
  for (int frame = 0; frame < 60; ++frame) {
    // The check below ends the test at the first wrong pixel. Otherwise a single frame could
    // report up to 128 * 72 = 9216 of them.
    world.Step();
    for (const Color32 pixel : Screen::ReadPixels(camera->targetTexture))
      ASSERT_LT(pixel.r, pixel.b) << frame;
  }
}

TEST_F(States, RunNoFasterWhileTheyFadeIn) {
  const Ref<Camera> camera = AddCamera();
  camera->gameObject->AddComponent<PostProcessLayer>();
  camera->targetTexture = new RenderTexture(128, 72, 24);
  AddSun({20, 20, 0});
  // A grid of five by five cubes in different colours, so that a moving distortion changes many
  // pixels. The cube with i = 7, for example, is at x = 0 and y = -1.5.
  for (int i = 0; i < 25; ++i)
    Add(PrimitiveType::Cube, {i % 5 * 2 - 4.f, i / 5 * 1.5f - 3, 3}, Color(i * 0.04f, 0.5f, 0.7f));
  const auto volume = world.Create<PostProcessVolume>();
  // If an effect multiplied the time by a speed that depends on its weight, the error would grow
  // with the time: at 500 s, a speed greater by 0.02 would move it by 10 in a single frame.
  Time::timeScale = 100;  // a while after the start other speeds would have led elsewhere
  world.Run(5);
  Time::timeScale = 1;
  for (const char* name : {"shell", "leap", "map"}) {
    volume->sharedProfile = Resources::Load<PostProcessProfile>(Text("player/states/", name));
    std::vector<Color32> last;
    float change = 0;  // of a pixel, from frame to frame
    constexpr int kFrames = 10;
    for (int frame = 0; frame <= kFrames; ++frame) {
      // Rises from 0.4 to 0.6 over the frames, as in a slow fade, so the picture should change
      // only a little each time.
      volume->weight = 0.4f + 0.02f * static_cast<float>(frame);
      world.Step();
      const auto now = Screen::ReadPixels(camera->targetTexture);
      // In the first frame there is no last picture and nothing is compared, so eleven frames give
      // ten differences. Dividing by pixels and frames makes the sum a mean, and the limit of 1 is
      // one step of a colour's 255.
      for (std::size_t i = 0; i < last.size(); ++i)
        change += static_cast<float>(std::abs(now[i].g - last[i].g)) / now.size() / kFrames;
      last = now;
    }
    EXPECT_LT(change, 1) << name;
  }
}

}  // namespace
}  // namespace halvorn
