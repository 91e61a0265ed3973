/*
 * Follows damage from the blow to what comes of it: whether it counts, how much health it costs,
 * how the object ends and what it leaves, and how a hit flashes on the model. Blows are dealt by
 * direct calls or messages, without firing a weapon. Health and Body are two names for one fixture
 * and merely sort the tests. Cooldowns, delayed deaths and fading flashes need time, so a test has
 * to step the world before it can see them.
 */
#include <gtest/gtest.h>

#include "engine/World.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Collider.h"
#include "halvorn/combat/damage/DamageEventSettings.h"
#include "halvorn/combat/damage/DamageFactorSource.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/core/Words.h"
#include "halvorn/effects/tints/TintGroup.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/util/objects/RendererStateCache.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

struct DamageTest : testing::Test {
  World world;
  Ref<LevelManager> level = world.Create<LevelManager>();
  Ref<WeaponItem> weapon = new WeaponItem;

  DamageTest() {
    // Without this, damage would be ignored, as IsSafeWhileNobodyMayAct shows.
    level->gameplayActive = true;
    world.Create<ObjectPool>();
    world.Spawn("player/player")->SetActive(false);  // without a player nobody may act
  }

  template <class T>
  Ref<T> Make(float hitPoints) {
    const auto body = world.Create<T>();
    body->health = body->maxHealth = hitPoints;
    return body;
  }
  // Passes on what TakeHit() returns. Where the tests look at it, it is true for the blow that
  // finishes the body and false for one that is survived or refused.
  bool Hit(DamageableBody& body, float amount) {
    return body.TakeHit(amount, Vector3::Forward, Vector3::Forward, weapon);
  }
};

using Health = DamageTest;
using Body = DamageTest;

TEST_F(Health, RunsOutOnceAndEndsItsObject) {
  const auto health = Make<HealthComponent>(10);
  const auto shooter = world.Create();
  health->ApplyDamage({.amount = 7, .instigator = shooter->transform});
  // Negative damage heals: 10 - 7 + 20 would be 23, but the maximum holds it at 10.
  health->ApplyDamage({.amount = -20});
  EXPECT_EQ(health->health, 10);
  EXPECT_EQ(health->LastInstigator(), shooter->transform) << "unnamed ones don't count";
  EXPECT_EQ(health->LastSource(), health->transform);

  // Equal bounds leave nothing to chance: it must still exist after 0.4 s and be gone after 0.6 s.
  health->deathDelayMin = health->deathDelayMax = 0.5f;
  health->ApplyDamage({.amount = 12});
  // The 12 before took it from 10 to -2. It is dead by now, so this blow must not bring it to -3.
  health->ApplyDamage({.amount = 1});
  EXPECT_EQ(health->health, -2);
  world.Run(0.4f);
  EXPECT_TRUE(health);
  world.Run(0.2f);
  EXPECT_FALSE(health);
}

TEST_F(Health, IsCountedOutHoweverBlowsAreRounded) {
  struct Case {
    float hitPoints, blow;
    int blows;
  };
  // Ten times 0.6 taken from 6 need not give exactly 0 in floats. A sliver that is left must count
  // as dead, at the tenth blow and neither sooner nor later.
  for (const Case& it : {Case{6, 0.6f, 10}, {8, 1.6f, 5}, {4, 0.8f, 5}}) {
    const auto body = Make<DamageableBody>(it.hitPoints);
    const auto health = Make<HealthComponent>(it.hitPoints);
    for (int blow = 1; blow <= it.blows; ++blow) {
      EXPECT_FALSE(body->IsDead() || health->IsDead()) << it.hitPoints << ", blow " << blow;
      body->TakeDamage(it.blow);
      health->TakeDamage(it.blow);
    }
    EXPECT_TRUE(body->IsDead() && health->IsDead()) << it.hitPoints << " by " << it.blow;
  }

  const auto health = Make<HealthComponent>(14);
  // Together 3, which Heal(3) gives back. Rounding may leave the sum a trace short of 14, and that
  // still has to count as full.
  for (const float blow : {1.1f, 1.1f, 0.8f}) health->TakeDamage(blow);
  EXPECT_FALSE(health->IsFull());
  health->Heal(3);
  EXPECT_TRUE(health->IsFull()) << "and leaves what heals where it is";
}

TEST_F(Health, RunsOutThoughNobodyListens) {
  const auto health = Make<HealthComponent>(10);
  health->dieImmediately = true;
  // No listener is added in this test, so the object has to end by the component's own doing.
  DamageEventSettings::broadcastOverride = true;
  health->ApplyDamage({.amount = 12, .instigator = world.Create()->transform});
  world.Step();
  EXPECT_FALSE(health);
}

TEST_F(Health, IsSafeWhileNobodyMayAct) {
  const auto health = Make<HealthComponent>(10);
  level->gameplayActive = false;
  health->ApplyDamage({.amount = 3, .instigator = level->transform});
  EXPECT_EQ(health->health, 10);
  // The refused blow leaves no trace. With none accepted, the component names its own transform.
  EXPECT_EQ(health->LastInstigator(), health->transform);
}

TEST_F(Health, IsHurtByName) {
  const auto health = Make<HealthComponent>(10);
  const auto limb = GameObject::Create("Limb", health->transform);
  // The limb has no health itself, so the message has to climb to its parent. It may carry a
  // DamageInfo or a bare number: 10 - 2 - 3 = 5.
  limb->SendMessageUpwards(MessageNames::kDamage, DamageInfo{.amount = 2});
  limb->SendMessageUpwards(MessageNames::kDamage, 3.f);
  EXPECT_EQ(health->health, 5);
}

TEST_F(Health, IsFoundFromWhateverWasHit) {
  const auto root = world.Create("Machine");
  const auto heart = GameObject::Create("Heart", root->transform)->AddComponent<HealthComponent>();
  const auto inside = GameObject::Create("", heart->transform)->AddComponent<BoxCollider>();
  const auto shell = GameObject::Create("Shell", root->transform)->AddComponent<BoxCollider>();
  // This collider lies below the heart. The shell is only its sibling, so there the search has to
  // go by way of their common root.
  EXPECT_EQ(HealthComponent::FindFor(inside), heart);
  EXPECT_EQ(HealthComponent::FindFor(shell), heart);
  // Closes the way through the root, and a collider beside the heart finds nothing any more.
  heart->excludeFromRootSearch = true;
  const auto plate = GameObject::Create("Plate", root->transform)->AddComponent<BoxCollider>();
  EXPECT_FALSE(HealthComponent::FindFor(plate));
}

TEST_F(Body, WaitsAfterAHitThatCounts) {
  const auto body = Make<DamageableBody>(10);
  body->hitCooldown = 0.5f;
  Hit(*body, 1);
  // Comes at the same moment as the first and falls into the cooldown, so just 1 is lost.
  Hit(*body, 1);
  EXPECT_EQ(body->health, 9);
  world.Run(0.6f);
  Hit(*body, 1);
  EXPECT_EQ(body->health, 8);
  body->itemLocked = true;
  // Waits out the cooldown, so that only the lock can be the reason for the refusal.
  world.Run(0.6f);
  EXPECT_FALSE(Hit(*body, 20));
  EXPECT_EQ(body->health, 8);
}

TEST_F(Body, PassesItsDamageOn) {
  const auto body = Make<DamageableBody>(10), plate = Make<DamageableBody>(3);
  plate->parentBody = body;
  // The plate has 3 and would break under 4, but the body takes it instead: 10, 6, 2. The third
  // blow finishes the body, and the plate's TakeHit() reports that as its own result.
  EXPECT_FALSE(Hit(*plate, 4));
  plate->ApplyDamage(DamageInfo{.amount = 4});
  EXPECT_EQ(plate->health, 3);
  EXPECT_EQ(body->health, 2);
  EXPECT_TRUE(Hit(*plate, 4));
}

TEST_F(Body, IsProtectedByKind) {
  const auto body = Make<DamageableBody>(10), other = Make<DamageableBody>(10);
  body->damageKind = 2;
  // Two sources of one kind both count. The blow of 8 costs 4.5, as if it were multiplied by 0.75
  // twice: 8, 6, 4.5. The other body isn't of that kind and loses all 8.
  for (int i = 0; i < 2; ++i) world.Create<DamageFactorSource>()->damageKind = 2;
  Hit(*body, 8);
  Hit(*other, 8);
  EXPECT_EQ(body->health, 5.5f);
  EXPECT_EQ(other->health, 2);
}

// Counts the calls of both callbacks together, so the test can tell from the number which have
// come.
struct Deaths : Tracked {
  int count = 0;
  void Add() { ++count; }
};

TEST_F(Body, BreaksIntoWhatItsListsSay) {
  const auto body = Make<DamageableBody>(3);
  const auto hidden = GameObject::Create("Core", body->transform);
  hidden->SetActive(false);
  // The list may have gaps, and an empty entry must not keep the body from breaking.
  body->revealOnBreak = {hidden, nullptr};
  const auto lamp = world.Create("Lamp"), piece = GameObject::CreatePrefab("Piece");
  body->destroyWithBody = {lamp};
  body->breakPrefab = piece;
  // Chances of 0 and 1 make the outcome certain: the first gives no piece and the second gives
  // one. With the one from breakPrefab that makes two.
  body->spawnChances = {{piece, 0}, {piece, 1}};
  Deaths deaths;
  body->AddDeathCallback(Bind<&Deaths::Add>(&deaths));
  body->AddDestroyedCallback(Bind<&Deaths::Add>(&deaths));

  EXPECT_TRUE(Hit(*body, 5));
  // It is already dead, so this must not report a second death.
  body->Kill();
  EXPECT_EQ(deaths.count, 1);
  world.Step();
  EXPECT_EQ(deaths.count, 2) << "gone for good";
  EXPECT_FALSE(body);
  EXPECT_FALSE(lamp);
  // The core was a child of the body, which no longer exists. To be still there, it must have been
  // taken out from under it in time.
  EXPECT_TRUE(hidden && hidden->activeInHierarchy());
  int pieces = 0;
  // The prefab itself is called "Piece", so the longer name counts only its copies.
  for (const auto& it : Object::FindObjectsOfType<Transform>())
    pieces += it->Name() == "Piece(Clone)";
  EXPECT_EQ(pieces, 2);
}

TEST_F(Body, FlashesAndLooksAsBefore) {
  const auto object = world.Create();
  const auto renderer = object->AddComponent<MeshRenderer>();
  const Ref<Material> paint = new Material("lit"), light = new Material("unlit");
  paint->SetColor(Color::Red);
  renderer->SetMaterial(paint);
  object->AddComponent<TintGroup>();
  const auto body = object->AddComponent<DamageableBody>();
  body->health = body->maxHealth = 10;
  body->flashOnHit = true;
  world.Step();

  Hit(*body, 1);
  world.Step();
  EXPECT_EQ(renderer->sharedMaterial()->color(), Color::Black);
  // The paint is pure red, so the red channel tells how far the flash has faded back, from 0 for
  // black to 1. Half a second after the hit it must be exactly red again.
  world.Run(0.2f);
  const float halfway = renderer->sharedMaterial()->color().r;
  EXPECT_TRUE(halfway > 0.1f && halfway < 0.9f) << halfway;
  world.Run(0.3f);
  EXPECT_EQ(renderer->sharedMaterial()->color(), Color::Red);

  // With a material of its own, the flash shows that first, then a darkened copy, and in the end
  // the very paint it began with.
  body->flashMaterial = light;
  Hit(*body, 1);
  world.Step();
  EXPECT_EQ(renderer->sharedMaterial(), light);
  world.Run(0.15f);
  const float dark = renderer->sharedMaterial()->color().r;
  EXPECT_TRUE(dark > 0 && dark < 0.9f) << dark;
  const auto copy = renderer->sharedMaterial();
  world.Run(0.3f);
  EXPECT_EQ(renderer->sharedMaterial(), paint);
  Hit(*body, 1);
  world.Run(0.17f);
  EXPECT_EQ(renderer->sharedMaterial(), copy) << "else each hit leaves one behind";
  world.Run(0.3f);
  Hit(*body, 1);
  world.Step(0.1f);
  EXPECT_EQ(renderer->sharedMaterial(), light) << "once, however few frames there are";
  world.Run(0.6f);

  RendererStateCache::PutOn(*renderer, {paint});
  const auto own = RendererStateCache::OwnMaterials(*renderer)[0];
  Hit(*body, 1);
  world.Run(0.6f);
  EXPECT_EQ(renderer->sharedMaterial(), own);
  EXPECT_EQ(own->color(), Color::Red) << "not a little darker";
  // Changed between two flashes. The next one has to return to this blue, and not to a red
  // remembered from before.
  RendererStateCache::Recolour(*renderer, *own, "color", Color::Blue);
  Hit(*body, 1);
  world.Run(0.6f);
  EXPECT_EQ(own->color(), Color::Blue) << "or the stunned would look awake";
}

TEST_F(Body, LeavesWhatFlashesByItselfAsItIs) {
  const auto body = world.Create<DamageableBody>();
  const auto shield = world.Create<MeshRenderer>();
  // A child of the body, but with a TintGroup of its own, which is where the body's flash has to
  // stop.
  shield->transform->SetParent(body->transform);
  shield->SetMaterial(new Material("lit"));
  shield->gameObject->AddComponent<TintGroup>();
  body->gameObject->AddComponent<TintGroup>();
  body->health = body->maxHealth = 10;
  body->flashOnHit = true;
  body->flashMaterial = new Material("unlit");
  world.Step();
  const Color before = shield->sharedMaterial()->color();
  Hit(*body, 1);
  // Looks at every frame, since a flash that came and went would not show at the end.
  for (int frame = 0; frame < 30; ++frame) {
    world.Step();
    ASSERT_EQ(shield->sharedMaterial()->color(), before) << frame;
  }
}

TEST_F(Body, FlashesSlowlyWhereItFillsTheView) {
  const auto eye = world.Create<Camera>();
  eye->gameObject->tag = "MainCamera";
  const Ref<Material> light = new Material("unlit");
  const auto flashesAt = [&](float distance) {
    const auto renderer = world.Create<MeshRenderer>({0, 0, distance});
    renderer->SetSharedMesh(Mesh::Primitive(PrimitiveType::Cube));
    renderer->SetMaterial(new Material("lit"));
    renderer->gameObject->AddComponent<TintGroup>();
    const auto body = renderer->gameObject->AddComponent<DamageableBody>();
    body->maxHealth = 100;
    body->flashOnHit = true;
    body->flashMaterial = light;
    // Short enough that a flash is over before the next hit, some 0.16 s later, so each of the ten
    // could be seen.
    body->fadeDuration = 0.05f;
    world.Step();
    int flashes = 0;
    for (int hit = 0; hit < 10; ++hit) {
      Hit(*body, 1);
      world.Step();
      // Counts the hits that show the bright material in the very next frame. From 20 away all ten
      // do, from 3.5 no more than three may.
      flashes += renderer->sharedMaterial() == light;
      world.Run(0.14f);
    }
    return flashes;
  };
  EXPECT_EQ(flashesAt(20), 10);
  EXPECT_LE(flashesAt(3.5f), 3) << "in a second and a half";
}

TEST_F(Body, IsHurtLessTheHarderTheRunIs) {
  world.Create<SaveFiles>();
  const auto saves = world.Create<SaveManager>();
  std::vector<float> left;
  for (int difficulty = 0; difficulty < 3; ++difficulty) {
    saves->profile.difficultyIndex = difficulty;
    const auto body = Make<DamageableBody>(10);
    Hit(*body, 2);
    left.push_back(body->health);
  }
  // Only the order is checked, not the amounts, so the factors can change without touching this
  // test as long as each step up protects more.
  EXPECT_LT(left[0], left[1]);
  EXPECT_LT(left[1], left[2]);
}

}  // namespace
}  // namespace halvorn
