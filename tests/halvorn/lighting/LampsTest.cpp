/*
 * Tests the components that flash, fade and animate lamps and the colours of renderers beside
 * them. The fixture gives each test a new world with one lamp of intensity 4. Most tests add a
 * component to that lamp's game object, let the world pass some frames or seconds, and then read
 * the light, the material or the property block. The line fade and the pooled flash work on
 * objects of their own.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/particles/ParticleSystem.h"
#include "halvorn/lighting/lamps/ColourFades.h"
#include "halvorn/lighting/lamps/LightFlashPulse.h"
#include "halvorn/lighting/lamps/LightFlickers.h"
#include "halvorn/lighting/lamps/ParticleLightFollower.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

struct Lamps : testing::Test {
  Lamps() : lamp(world.Create<Light>()) { lamp->intensity = 4; }
  /// A renderer beside the lamp, with a material that has a colour.
  Ref<MeshRenderer> Glass() {
    const auto glass = lamp->gameObject->AddComponent<MeshRenderer>();
    glass->SetMaterial(Ref<Material>(new Material("unlit")));
    return glass;
  }

  // Must stay declared above the lamp: members are initialised in the order of their declaration,
  // and the lamp is created in this world.
  World world;
  Ref<Light> lamp;
};

TEST_F(Lamps, FlashAndFadeByThemselves) {
  const auto glass = Glass();
  const auto flash = lamp->gameObject->AddComponent<LightFlashPulse>();
  // Once the first frame has passed both are dark, although nothing here switched them off, so a
  // flash starts from darkness.
  world.Step(1 / 60.f);
  EXPECT_FALSE(lamp->enabled() || glass->enabled());
  flash->FlashLightOnly();
  EXPECT_TRUE(lamp->enabled());
  EXPECT_FALSE(glass->enabled());
  flash->Flash();
  EXPECT_EQ(lamp->intensity, 4);
  EXPECT_TRUE(glass->enabled());
  world.Step(1 / 60.f);
  EXPECT_NEAR(lamp->intensity, 4 * 0.85f, 0.01f);
  // These make seven frames since the flash, about 0.12 s, by which time both must be switched off
  // and not just dim.
  for (int i = 0; i < 6; ++i) world.Step(1 / 60.f);
  EXPECT_FALSE(lamp->enabled() || glass->enabled());
  flash->SetHoldFlash(true);
  world.Run(1);
  EXPECT_EQ(lamp->intensity, 4);
}

TEST_F(Lamps, FollowTheirCurveAndEndAsTold) {
  const auto animator = lamp->gameObject->AddComponent<LightGradientAnimator>();
  animator->intensityCurve = AnimationCurve::Linear(0, 0, 1, 1);
  const auto run = [&](bool loop) {
    animator->loop = loop;
    animator->Restart();
    // Five quarters of a second are one step more than the curve lasts. When it loops, the fifth
    // step shows the very beginning, 0, and not a value 0.25 s into the next round.
    for (int i = 0; i < 5; ++i) world.Step(0.25f);
  };
  world.Step(0.25f);
  run(true);
  EXPECT_EQ(lamp->intensity, 0) << "it begins anew";
  run(false);
  EXPECT_EQ(lamp->intensity, 4) << "it stays as it ended";
  EXPECT_FALSE(animator->playing);
  animator->Restart();
  // The step below adds 0.25 to this, and the curve gives 0.75 there, so the lamp has 4 * 0.75 =
  // 3.
  animator->elapsedTime = 0.5f;
  world.Step(0.25f);
  EXPECT_EQ(lamp->intensity, 3) << "it goes on from where it was put";
  // Being destroyed goes before looping: the run asks for both, and the lamp is gone after it.
  animator->destroyWhenDone = true;
  run(true);
  EXPECT_FALSE(lamp);
}

TEST_F(Lamps, FollowTheirCurveAgainWhenTheirPoolGivesThemOut) {
  world.Create<ObjectPool>();
  const auto prefab = GameObject::CreatePrefab("Flash");
  prefab->AddComponent<Light>()->intensity = 4;
  const auto course = prefab->AddComponent<LightGradientAnimator>();
  course->loop = false;
  course->intensityCurve = AnimationCurve::Linear(0, 1, 1, 0);
  // The curve ends at 0, so a reused flash that took its full intensity from the light as it was
  // left would stay dark. Each use must give 4 * 0.75 = 3 after a quarter of a second.
  for (int use = 0; use < 3; ++use) {
    const auto flash = ObjectPool::Spawn(prefab);
    world.Step(0.25f);
    EXPECT_EQ(flash->GetComponent<Light>()->intensity, 3) << use;
    world.Run(1);
    EXPECT_EQ(flash->GetComponent<Light>()->intensity, 0) << use;
    ObjectPool::DespawnObject(flash);
  }
}

TEST_F(Lamps, WarnEverFasterAndStayLit) {
  const auto glass = Glass();
  const auto flash = lamp->gameObject->AddComponent<MaterialFlash>();
  flash->onColour = Color::Red;
  flash->offColour = Color::Black;
  const auto switches = [&](float seconds) {
    int count = 0;
    for (Color last = glass->material()->color(); seconds > 0; seconds -= 0.01f) {
      world.Step(0.01f);
      // The exchange hands back the colour of the frame before and stores the present one, so this
      // adds one for each frame in which the colour changed.
      count += std::exchange(last, glass->material()->color()) != last;
    }
    return count;
  };
  // The first call is finished before the second begins, so these are two successive seconds of
  // the same warning.
  const int slow = switches(1), fast = switches(1);
  EXPECT_GT(slow, 1);
  EXPECT_GT(fast, slow);
  // Some slack at the end of the warning, so that a late last switch isn't counted in the second
  // that must have none.
  switches(0.1f);
  EXPECT_EQ(switches(1), 0);
  EXPECT_EQ(glass->material()->color(), Color::Red);
}

TEST_F(Lamps, ThatAreUsedAgainFadeAgain) {
  const auto glass = Glass();
  glass->material()->SetColor(Color::White);
  const auto fade = lamp->gameObject->AddComponent<DelayedColourFade>();
  fade->delay = fade->duration = 0.5f;
  fade->endColour = Color::Clear;
  // The first use leaves the glass clear. That it is white again 0.4 s into the second shows that
  // switching the object on restores the colour and starts the delay anew.
  for (int use = 0; use < 2; ++use) {
    lamp->gameObject->SetActive(true);
    world.Run(0.4f);
    EXPECT_EQ(glass->material()->color(), Color::White);
    world.Run(0.7f);
    EXPECT_EQ(glass->material()->color(), Color::Clear);
    lamp->gameObject->SetActive(false);
  }
}

TEST_F(Lamps, ChangeAtOnceWithoutADuration) {
  const auto glass = Glass();
  glass->material()->SetColor(Color::White);
  const auto colour = lamp->gameObject->AddComponent<MaterialColourFade>();
  const auto number = lamp->gameObject->AddComponent<PropertyBlockFloatFade>();
  number->propertyName = "emission";
  colour->delay = number->delay = 0.5f;
  // There is no length to divide the elapsed time by, so both must jump to their end once the
  // delay of 0.5 s is over.
  colour->duration = number->fadeDuration = 0;
  colour->targetColour = Color::Red;
  const auto emission = [&] {
    MaterialPropertyBlock block;
    glass->GetPropertyBlock(block);
    return block.GetFloat("emission");
  };
  world.Run(0.4f);
  EXPECT_EQ(glass->material()->color(), Color::White);
  EXPECT_EQ(emission(), 0);
  world.Run(0.2f);
  EXPECT_EQ(glass->material()->color(), Color::Red);
  EXPECT_EQ(emission(), 1);
}

TEST_F(Lamps, LeadLinesToAnotherColourAndBackToTheirOwn) {
  const auto fade = world.Create<GradientLineFade>();
  fade->targetColour = Color::White;
  for (const Color own : {Color::Red, Color::Blue}) {  // the second comes when it has begun
    const auto line = world.Create<LineRenderer>();
    line->SetMaterial(Ref<Material>(new Material("unlit")));
    line->material()->SetColor(own);
    // In the second round the fade has already run, so it must learn the colour of a line that
    // joins late, or blue would not come back.
    fade->lines.push_back(line);
    fade->FadeToTarget();
    world.Run(0.5f);
    // Green is 0 in both red and blue and 1 in white, so it shows the progress for either line.
    EXPECT_NEAR(line->material()->color().g, 0.5f, 0.05f);
    world.Run(0.6f);
    EXPECT_EQ(line->material()->color(), Color::White);
    fade->FadeBack();
    world.Run(1.1f);
    EXPECT_EQ(line->material()->color(), own);
  }
}

TEST_F(Lamps, FollowTheLargestParticlesAndNoMore) {
  const auto sparks = lamp->gameObject->AddComponent<ParticleSystem>();
  sparks->emission.enabled = false;
  const auto lights = lamp->gameObject->AddComponent<ParticleLightFollower>();
  const auto lit = [&] {
    lights->Refresh();
    int count = 0;
    // The search also finds the lamp on the object itself, which is left out of the count.
    for (const auto& light : lamp->GetComponentsInChildren<Light>())
      count += light != lamp && light->enabled();
    return count;
  };
  // Size and place are the same number, so a light's position tells which spark it follows. The
  // largest come last, so taking the first ones added would fail.
  for (int i = 1; i <= 12; ++i) {
    Particle spark;
    spark.position = {static_cast<float>(i), 0, 0};
    spark.startSize = static_cast<float>(i);
    sparks->Add(spark);
  }
  EXPECT_EQ(lit(), ParticleLightFollower::kMostLights);
  const auto first = lamp->transform->GetChild(0)->GetComponent<Light>();
  EXPECT_EQ(first->range, 24) << "the largest";
  EXPECT_EQ(first->transform->Position(), Vector3(12, 0, 0));
  sparks->Clear();
  EXPECT_EQ(lit(), 0);
}

}  // namespace
}  // namespace halvorn
