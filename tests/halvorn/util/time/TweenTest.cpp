/*
 * Checks easing curves and the coroutines that apply them to positions, rotations, scales, fades
 * and post effects. A tween is started, the world runs for a given time, and the changed value is
 * read shortly before or after a wait or a move should end. Further cases stop a tween, replace it
 * or destroy its target, and look at the values and handles that remain.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/picture/PostProcess.h"
#include "engine/ui/Canvas.h"
#include "halvorn/util/time/EasedCurveSettings.h"
#include "halvorn/util/time/TweenUtility.h"

namespace halvorn {
namespace {

using Tween = TweenUtility;

TEST(TweenUtility, ShapesValues) {
  struct Row {
    float x;
    int type;
    float value;
  };
  // Types 0 to 4 are quadratic in and out, quadratic out, quadratic in, cubic in and out, and
  // linear; 7 and -1 fall back to type 3. The input is not clamped: 1.5 squared gives 2.25.
  for (const Row& row : std::vector<Row>{{0.25f, 0, 0.125f},
                                         {0.75f, 0, 0.875f},
                                         {0.5f, 1, 0.75f},
                                         {0.5f, 2, 0.25f},
                                         {0.25f, 3, 0.0625f},
                                         {0.75f, 3, 0.9375f},
                                         {0.25f, 7, 0.0625f},
                                         {0.25f, -1, 0.0625f},
                                         {0.3f, 4, 0.3f},
                                         {1.5f, 2, 2.25f}})
    EXPECT_FLOAT_EQ(Tween::Ease01(row.x, row.type), row.value) << row.x << " type " << row.type;

  for (const auto curve :
       {Tween::Linear, Tween::EaseInQuad, Tween::EaseOutQuad, Tween::EaseInOutQuad,
        Tween::EaseInCubic, Tween::EaseOutCubic, Tween::EaseInOutCubic, Tween::EaseInBack,
        Tween::EaseOutBack, Tween::EaseInOutBack}) {
    // The third argument is the change, not the end value: at the full duration of 2 the result is
    // 3 + (-5) = -2.
    EXPECT_NEAR(curve(0, 3, -5, 2), 3, 1e-5f);
    EXPECT_NEAR(curve(2, 3, -5, 2), -2, 1e-5f);
  }
  EXPECT_LT(Tween::EaseInBack(0.5f, 0, 1, 1), 0);
  EXPECT_GT(Tween::EaseOutBack(0.5f, 0, 1, 1), 1);
  // An overshoot factor of 2.5 gives this: 0.5 * 0.25 * (3.5 * 0.5 - 2.5) = -0.09375.
  EXPECT_FLOAT_EQ(Tween::EaseInOutBack(0.25f, 0, 1, 1), -0.09375f);
}

struct Counter : Tracked {
  void Count() { ++count; }
  int count = 0;
};

TEST(TweenUtility, MovesToExactlyItsTargetAndTellsOnce) {
  World world;
  Counter arrived;
  const auto host = world.Create<CanvasGroup>();
  const auto lift = world.Create("Lift", {0, 2, 0});
  const Vector3 top(0.1f, 12.3f, 0);
  // One second of moving, with half a second of waiting before it and another before the callback.
  host->StartCoroutine(Tween::MoveDelayedRoutine(lift, top, false, false, 1, 0.5f, 0.5f,
                                                 Bind<&Counter::Count>(&arrived), Easing::Linear));
  lift->transform->SetPosition({0, 4, 0});  // it has begun already, and will be put back
  world.Run(0.45f);
  EXPECT_EQ(lift->transform->Position().y, 4);
  float last = 2;
  for (int frame = 0; frame < 60; ++frame) {
    world.Step();
    const float y = lift->transform->Position().y;
    // The wait ends about three frames into the loop, and until then the lift may still be at 4.
    // Afterwards it climbs from 2, where the routine found it; a climb from 4 would break the 0.7
    // limit at once.
    if (frame < 3) continue;
    EXPECT_GE(y, last);
    EXPECT_LT(y - last, 0.7f);
    last = y;
  }
  world.Run(0.3f);
  // The last frame has to write the target itself, as an eased value may miss it by a rounding
  // error.
  EXPECT_TRUE(ExactlyEqual()(lift->transform->Position(), top));
  EXPECT_EQ(arrived.count, 0);
  world.Run(0.5f);
  EXPECT_EQ(arrived.count, 1);

  // With no duration, the move and its callback are over before StartCoroutine returns.
  host->StartCoroutine(Tween::MoveRoutine(lift, {}, true, false, 0, Bind<&Counter::Count>(&arrived),
                                          Easing::Linear));
  EXPECT_EQ(lift->transform->Position(), Vector3::Zero);
  EXPECT_EQ(arrived.count, 2);
}

TEST(TweenUtility, TurnsAnglesOneByOneAndRotationsTheShortWay) {
  World world;
  const auto host = world.Create<CanvasGroup>();
  const auto byAngle = world.Create(), byRotation = world.Create();
  for (const auto& object : {byAngle, byRotation}) object->transform->SetEulerAngles({0, 350, 0});
  host->StartCoroutine(Tween::RotateRoutine(byAngle, {0, 10, 0}, true, 1, Easing::Linear));
  host->StartCoroutine(Tween::RotateLerpRoutine(byRotation, Quaternion::Euler(0, 10, 0), false,
                                                true, 1, Easing::Linear));
  world.Run(0.5f);
  // The angle counts down from 350 to 10, so halfway it is 180; one frame makes 340 / 60 = 5.7
  // degrees, which the margin allows for.
  EXPECT_NEAR(byAngle->transform->EulerAngles().y, 180, 6);
  // The short way is only 20 degrees and passes 0 halfway.
  EXPECT_LT(Quaternion::Angle(byRotation->transform->Rotation(), Quaternion::Identity), 1);
}

TEST(TweenUtility, FadesInRealOrInGameTime) {
  World world;
  const auto group = world.Create<CanvasGroup>();
  const auto source = world.Create<AudioSource>();
  // Game time stands still: the canvas group fades all the same, in real time, while the audio
  // volume waits.
  Time::timeScale = 0;
  const auto fade = Tween::FadeCanvasGroupDelayed(group, group, 1, 0.5f, 0);
  group->StartCoroutine(Tween::FadeAudioSourceRoutine(source, 0, 1));
  world.Run(0.45f);
  EXPECT_EQ(group->Alpha(), 1);
  world.Run(0.6f);
  EXPECT_NEAR(group->Alpha(), 0.5f, 0.1f);
  EXPECT_EQ(source->volume, 1);

  // Stopped halfway, it stays there; another one goes on from there.
  Behaviour::StopCoroutine(fade);
  const float half = group->Alpha();
  world.Run(1);
  EXPECT_EQ(group->Alpha(), half);
  Tween::FadeCanvasGroup(group, group, 0.5f, 1);
  world.Step();
  EXPECT_NEAR(group->Alpha(), half, 0.05f);
  world.Run(0.6f);
  EXPECT_EQ(group->Alpha(), 1);
}

TEST(TweenUtility, EndsWithItsTarget) {
  World world;
  LogCapture log;
  const auto host = world.Create<CanvasGroup>();
  const auto target = world.Create();
  const auto tween = host->StartCoroutine(Tween::ScaleRoutine(target, Vector3::Zero, 5, 3));
  world.Step();
  EXPECT_TRUE(tween);
  // The routine has to notice the loss, end with one error and let its handle turn false.
  Object::Destroy(target);
  world.Run(0.1f);
  EXPECT_FALSE(tween);
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST(TweenUtility, ReplacesOnlyTheSameFadeOfTheSameVolume) {
  World world;
  LogCapture log;
  const auto first = world.Create<PostProcessVolume>(), second = world.Create<PostProcessVolume>();
  for (const auto& volume : {first, second}) {
    volume->profile()->AddSettings<DepthOfField>()->focalLength.value = 10;
    volume->profile()->AddSettings<ColorGrading>();
  }
  const auto length = [](auto& volume) {
    return volume->profile()->template GetSetting<DepthOfField>()->focalLength.value;
  };
  const auto blur = Tween::FadeBlur(first, 1, 100);
  const auto dim = Tween::FadeBrightness(first, 1, -0.5f);
  const auto other = Tween::FadeBlur(second, 1, 50);
  EXPECT_TRUE(blur && dim && other);
  // Without the replacement the longer fade would end later and leave 50 instead of 20.
  Tween::FadeBlur(second, 0.5f, 20);
  EXPECT_FALSE(other);
  world.Run(1.1f);
  EXPECT_EQ(length(first), 100);
  EXPECT_EQ(length(second), 20);
  // Brightness goes into the fourth part of gain; its fade ran beside the blur of the same volume.
  EXPECT_EQ(first->profile()->GetSetting<ColorGrading>()->gain.value, Vector4(1, 1, 1, -0.5f));

  EXPECT_EQ(log.Count(LogLevel::Error), 0);
  Tween::FadeBlur(world.Create<PostProcessVolume>(), 1, 100);
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST(EasedCurveSettings, AnnouncesThenFlashes) {
  EasedCurveSettings curve;
  curve.startColor = Color::Red;
  EXPECT_FLOAT_EQ(curve.TotalTime(), 0.95f);
  EXPECT_FLOAT_EQ(curve.Scale(0.4f), 0.15f);
  EXPECT_FLOAT_EQ(curve.Scale(0.95f), 1.05f);
  EXPECT_FLOAT_EQ(curve.Progress(0.8f), 0.4f);
  EXPECT_EQ(curve.FadeOut(0), 1);
  EXPECT_EQ(curve.FadeOut(9), 0);
  EXPECT_EQ(curve.FlashColor(0.3f), Color::Red);
  // The colour switches in one go at 0.8: just before that it is still pure red.
  EXPECT_EQ(curve.FlashColor(0.79f), Color::Red);
  EXPECT_EQ(curve.FlashColor(0.8f), curve.baseColor);
}

}  // namespace
}  // namespace halvorn
