/*
 * Leads a great walker through its fight and its death inside a hall. The fixture spawns the hall
 * first, because the walker takes its target from there, then wakes it and waits for a part of the
 * fight to begin. Tests pick a part with Begin and step until the state or the player's health
 * shows what they look for. Two tests at the end need no hall and try a single component in a bare
 * World.
 */
#include <set>

#include "engine/audio/SoundEngine.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/physics/Rigidbody.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/effects/movers/Followers.h"
#include "halvorn/effects/movers/LocalSlideMover.h"
#include "halvorn/effects/movers/TransformPoseSet.h"
#include "halvorn/enemies/great/GroundStrike.h"
#include "halvorn/enemies/great/walker/BreakApartArena.h"
#include "halvorn/enemies/great/walker/BreakApartEnemy.h"
#include "halvorn/enemies/great/walker/WalkerParts.h"
#include "halvorn/enemies/limbs/CubicTrajectory.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "tests/halvorn/enemies/GreatFight.h"

namespace halvorn {
namespace {

using enum BreakApartState;

/// The walker in its hall, awake.
struct BreakApart : Arena {
  // Initialised in the order of declaration: the arena is looked up in the hall, and WakeUp,
  // called in the constructor's body, needs both.
  Ref<GameObject> hall = world.Spawn("great/walker/hall", {0, 28, 0});
  Ref<BreakApartArena> arena = hall->GetComponentInChildren<BreakApartArena>();
  Ref<BreakApartEnemy> walker;

  BreakApart() { WakeUp(true); }
  void WakeUp(bool sleptBefore) {
    player->motor->SetPosition({0, 0.2f, -18});
    const auto item = world.Spawn("great/walker/walker");
    walker = item->GetComponentInChildren<BreakApartEnemy>();
    // Set before the world runs again, so that it is in place when the walker first acts.
    walker->startsDormant = sleptBefore;
    walker->targets = {hall->GetComponentInChildren<EnemyTarget>()};
    world.Run(0.3f);
    // A walker that is halted already needs no announcement. The loop below then waits up to 600
    // frames, 20 seconds, for the first part, and the last second lets it get under way.
    if (!walker->IsHalted()) walker->Announce();
    for (int frame = 0; frame < 600 && !walker->CurrentPart(); ++frame) Step();
    world.Run(1);
  }
  void Step() {
    // Healed before the frame and not after it, so that a health below full after Step() means a
    // hit in this very frame. Several tests count hits that way, and he can't die on them.
    player->damageHandler->ResetHealth();
    world.Step(1 / 30.f);
  }
  void Begin(std::string_view name) { BeginPart(*walker, name); }
  std::vector<Ref<DamageableBody>> Shown() const {
    // A weak point counts as shown while it can be hurt. Destroyed ones leave an empty Ref behind,
    // which is passed over.
    std::vector<Ref<DamageableBody>> shown;
    for (const auto& point : walker->weakPoints)
      if (point && !point->invulnerable) shown.push_back(point);
    return shown;
  }
};

TEST_F(BreakApart, ShowsItsWeakPointsOneAtATime) {
  const float each = walker->MaxHealth() / 5;
  for (int left = 5; left > 0; --left) {
    ASSERT_EQ(Shown().size(), 1u) << left;
    EXPECT_EQ(walker->indicator->MarkerTransform(), Shown()[0]->transform);
    EXPECT_NEAR(walker->CurrentHealth(), each * left, 0.1f);
    // Gives the point time to grow to its full size, which is checked next.
    world.Run(1.2f);
    EXPECT_NEAR(Shown()[0]->transform->LocalScale().x, 1, 0.01f);
    // If the whole health were 100, each point would hold 20 and this hit of 40 would leave 80,
    // not 60. The next round checks that against each * left.
    Shown()[0]->TakeDamage(each * 2);  // the rest is lost, no other point pays for it
    EXPECT_EQ(walker->IsDead(), left == 1);
    // After a point is lost there is a pause in which nothing can be hurt; the next one shows up
    // between 2.5 and 3.3 seconds after the hit.
    world.Run(2.5f);
    EXPECT_EQ(Shown().size(), 0u);
    world.Run(0.8f);
  }
}

/// Of what hangs on a foot, its fight wakes the first.
TEST_F(BreakApart, IsFeltToTread) {
  Begin("Wander");
  bool isFelt = false;
  for (int frame = 0; frame < 150 && !isFelt; ++frame) {
    Step();
    isFelt = bool(GameObject::Find("Tread(Clone)"));
  }
  EXPECT_TRUE(isFelt);
}

/// Its light beats for as long as it can be hurt.
TEST_F(BreakApart, ShowsAWeakPointThatWasHitAsBefore) {
  const auto look = Shown().at(0)->GetComponentInChildren<Renderer>();
  EXPECT_EQ(look->sharedMaterial(), walker->weakPointMaterials[0]);
  Shown()[0]->TakeDamage(1);
  world.Run(0.5f);
  // The material itself is compared, not its colour, so a flash that left a copy behind would fail
  // here.
  EXPECT_EQ(look->sharedMaterial(), walker->weakPointMaterials[0]);
}

TEST_F(BreakApart, FallsOnWhomItHangsOverUntilItGoesHome) {
  Begin("Hover");
  std::vector<BreakApartState> states;
  Ref<GroundStrike> mark;
  float seen = 0, shortest = 99;
  int strikes = 0;
  // It is still Idle when the part begins, so the first two seconds don't count as having come
  // home. The 40 seconds bound the loop if it never does.
  for (float now = 0; now < 40 && (now < 2 || walker->state != Idle); now += 1 / 30.f) {
    Step();
    // Noted only when it changes, so states holds the order of the states and not their length.
    if (states.empty() || states.back() != walker->state) states.push_back(walker->state);
    for (const auto& strike : Object::FindObjectsOfType<GroundStrike>())
      if (!mark && !strike->HasStruck()) mark = strike;
    if (!mark) continue;
    // Adds up how long the chosen mark is on the floor before it strikes. When it does, the time
    // goes into shortest and starts again from zero for the next mark.
    seen += 1 / 30.f;
    if (!mark->HasStruck()) continue;
    shortest = std::min(shortest, std::exchange(seen, 0.f));
    mark = nullptr;
    ++strikes;
  }
  // At least nine entries, so that the first six and the last four can be taken without reading
  // past the ends.
  ASSERT_GT(states.size(), 8u);
  EXPECT_EQ(std::vector(states.begin(), states.begin() + 6),
            (std::vector{Idle, Lift, Rise, Chase, Slam, Rise}));
  // How many falls lie in between is left open; just the beginning and the way home are fixed.
  EXPECT_EQ(std::vector(states.end() - 4, states.end()),
            (std::vector{Slam, ReturnHome, Settle, Idle}));
  EXPECT_GE(strikes, 2);
  EXPECT_GT(shortest, 0.5f);
  EXPECT_LT(Vector3::Distance(walker->transform->Position(), arena->returnPoint->Position()), 1.5f);
}

TEST_F(BreakApart, BurnsFromItsHomeAfterALineHasRestedThere) {
  Begin("Grab");
  std::vector<BreakApartState> states;
  float burnsAt = 0, held = 0, leap = 0, jerk = 0;
  int hits = 0;  // on who stands still
  Vector3 last = walker->transform->Position();
  const auto hull = walker->head->GetComponent<Renderer>();
  Vector3 look, turn;  // as they are seen
  for (float now = 0; now < 40 && (now < 2 || walker->state != Idle); now += 1 / 30.f) {
    Step();
    leap = std::max(leap, Vector3::Distance(last, walker->transform->Position()));
    last = walker->transform->Position();
    const Vector3 ahead = hull->DrawnMatrix().MultiplyVector(Vector3::Forward);
    const Vector3 turned = ahead - std::exchange(look, ahead);
    // turned is how far the view moved in this frame, and jerk how much that differs from the
    // frame before. A steady turn gives almost nothing, while trembling gives much even if the
    // view stays nearly the same.
    if (walker->state == GrabReturn) jerk = std::max(jerk, (turned - turn).Magnitude());
    turn = turned;
    if (states.empty() || states.back() != walker->state) states.push_back(walker->state);
    if (walker->state != GrabHold) continue;
    EXPECT_LT(Vector3::Distance(walker->transform->Position(), arena->homePoint->Position()), 0.5f);
    // Time spent in GrabHold alone, so burnsAt is measured from its arrival and not from the
    // beginning of the part.
    held += 1 / 30.f;
    if (burnsAt == 0 && walker->beam->IsBurning()) burnsAt = held;
    hits += player->HealthFraction() < 1;
  }
  EXPECT_EQ(states, (std::vector{Idle, GrabApproach, GrabHold, GrabReturn, Settle, Idle}));
  // In one frame of 1/30 s, which is 21 metres a second: it has to fly both ways instead of being
  // set there.
  EXPECT_LT(leap, 0.7f);  // there and back
  EXPECT_LT(jerk, 0.01f) << "it trembles as it looks ahead again";
  EXPECT_GT(burnsAt, walker->flapTime + walker->grabOpenTime + 0.5f);
  EXPECT_GE(hits, 5);
  EXPECT_FALSE(walker->beam->IsBurning());
}

TEST_F(BreakApart, KeepsItsLightsOnItsCables) {
  const auto check = [&](const char* where, std::size_t lit) {
    SCOPED_TRACE(where);
    const auto lights = Object::FindObjectsOfType<CurveStepMover>();
    EXPECT_EQ(lights.size(), lit);
    for (const auto& light : lights) {
      // Place and step value are read together before Step() moves the light on. Each light steps
      // the whole world, so values read earlier for the other lights would no longer fit.
      const Vector3 place = SmoothMotion::SeenPlace(*light->transform);
      const float before = light->stepValue;
      EXPECT_LT(Vector3::Distance(place, light->trajectory->PointAt(before)), 0.01f);  // metres
      Step();
      EXPECT_NE(light->stepValue, before) << "it stands still";
    }
  };
  check("on its legs", 8);
  Begin("Grab");
  for (int frame = 0; frame < 300 && walker->state != GrabHold; ++frame) Step();
  // Two more seconds at its home, as the number of lights goes down from eight to four on the way
  // there.
  for (int frame = 0; frame < 60; ++frame) Step();
  check("at its home", 4);
}

TEST_F(BreakApart, BeginsWithAnotherPartIfItNeverSlept) {
  // The walker that the fixture woke has to be gone at once, or the second would share the hall
  // with it and be found beside it.
  Object::DestroyImmediate(walker->gameObject);
  WakeUp(false);
  ASSERT_EQ(walker->openingParts.size(), 2u);
  for (int frame = 0; frame < 90; ++frame) Step();
  EXPECT_EQ(walker->CurrentPart(), walker->openingParts[0]);
  EXPECT_EQ(walker->CurrentPart()->Name(), "Legs");
}

TEST_F(BreakApart, StampsOnWhoStandsStillThoughItHasBeenFarAway) {
  Begin("Sweep");  // from afar
  for (int frame = 0; frame < 200; ++frame) Step();
  Begin("Legs");
  int hits = 0;
  for (int frame = 0; frame < 330; ++frame) {
    Step();
    // Counts frames with a hit over 11 seconds. He doesn't move, so the walker has to come back to
    // him after it has been far away.
    hits += player->HealthFraction() < 1;
  }
  EXPECT_GE(hits, 3);
}

/// Wherever the player runs.
TEST_F(BreakApart, StaysInItsHall) {
  const Vector3 home = walker->transform->Position();
  // Taken from home like the way below, so both distances start at the same point and can be
  // compared.
  const Vector3 corner = arena->boxCornerB->Position() - home;  // of what it may fly through
  for (const char* part : {"Legs", "Sweep", "Hover"}) {
    Begin(part);
    for (int frame = 0; frame < 240; ++frame) {
      // Far outside the hall and leaping by ten metres from frame to frame, so that following him
      // blindly would lead the walker out.
      player->motor->SetPosition({90, 0.2f, frame % 2 ? 90.f : 80.f});
      Step();
      const Vector3 way = walker->transform->Position() - home;
      ASSERT_LT(std::hypot(way.x, way.z), std::hypot(corner.x, corner.z) + 1) << part;
    }
  }
}

/// Nothing else that it has reaches him there.
TEST_F(BreakApart, FiresAtWhoeverStandsOnTheSlopesInPlaceOfStampingOrHangingThere) {
  for (const char* part : {"Legs", "Hover"}) {
    Begin(part);
    float time = 0;
    for (; time < 20 && walker->CurrentPart()->Name() == part; time += 1 / 30.f) {
      // Put back in each frame, as he might slide down the slope otherwise.
      player->motor->SetPosition({0, 5, -42});
      Step();
    }
    // The loop goes on for 20 seconds, so a part that holds on too long shows up as a time and not
    // as an endless wait.
    EXPECT_LT(time, 10) << part;
  }
}

/// Having fallen on a slope, it may have slid out of there.
TEST_F(BreakApart, FliesBackIntoItsHall) {
  Begin("Hover");
  for (int frame = 0; frame < 900 && walker->state != Rise; ++frame) Step();
  const Vector3 middle = arena->transform->Position();
  // Five metres beyond the radius round the middle of the hall, with its height unchanged.
  walker->body->SetPosition({middle.x, walker->body->Position().y, middle.z - arena->radius - 5});
  Vector3 last = walker->body->Position();
  for (int frame = 0; frame < 30; ++frame) {
    world.Step(1 / 50.f);
    const Vector3 now = walker->body->Position();
    // In 1/50 s it may cover a fiftieth of chaseSpeed, plus 5 centimetres to spare. Being clamped
    // back into the hall in one go would break this bound.
    ASSERT_LT(std::hypot(now.x - last.x, now.z - last.z), walker->chaseSpeed / 50 + 0.05f);
    last = now;
  }
  EXPECT_LT(std::hypot(last.x - middle.x, last.z - middle.z), arena->radius + 0.1f);
}

TEST_F(BreakApart, ShutsItsHallBehindWhoeverIsInsideAndOpensItAtItsDeath) {
  // The door may still be on its way here; three seconds later it must have arrived.
  EXPECT_TRUE(arena->door->atB || arena->door->IsRunning());
  world.Run(3);
  EXPECT_TRUE(arena->door->atB);

  world.Create<SoundEventManager>();
  // Created once the door is shut, so that first closing isn't among the sounds counted at the
  // end.
  SoundCapture sounds;
  // A room outside the hall for him to be in when he is moved away.
  world.Create<Room>({0, 0, -100})->moduleVolume.size = ModuleSize::Large;
  player->motor->SetPosition({0, 0.1f, -90});  // he got out after all
  world.Run(3);
  EXPECT_FALSE(arena->door->atB);
  player->motor->SetPosition({0, 0.2f, -18});
  world.Run(3);
  EXPECT_TRUE(arena->door->atB);

  walker->mainBody->Kill();
  world.Run(3);
  EXPECT_FALSE(arena->door->atB);
  player->motor->SetPosition({0, 8.2f, -60});  // in the doorway
  // The walker is dead and he stands in the doorway; ordered to shut, the door must stay open
  // nevertheless.
  arena->SetDoorShut(true);
  world.Run(3);
  EXPECT_FALSE(arena->door->atB);
  // It opened when he got out, shut when he came back and opened at the death. The order that was
  // refused makes no sound.
  EXPECT_EQ(std::ranges::count(sounds.Events(), "Walker_Gates"), 3);
}

/// First its legs bear it once more.
TEST_F(BreakApart, IsHeardToStrikeTheFloorTwice) {
  world.Create<SoundEventManager>();
  SoundCapture sounds;
  walker->mainBody->Kill();
  std::vector<float> heights;
  for (int frame = 0; frame < 200; ++frame) {
    world.Step(1 / 50.f);
    // One more sound than heights noted means that it has just struck, so the height of this frame
    // belongs to that blow. ssize is signed like the count, which keeps the comparison sound.
    if (std::ranges::count(sounds.Events(), "Great_Lands") > std::ssize(heights))
      heights.push_back(walker->body->Position().y);
  }
  ASSERT_EQ(heights.size(), 2u);
  // The first blow comes with the body still high up on its legs, the second with it almost three
  // metres lower.
  EXPECT_NEAR(heights[0], 6, 0.5f);
  EXPECT_NEAR(heights[1], 3.2f, 0.2f);
}

TEST_F(BreakApart, StandsThereUntilItsWreckLiesThere) {
  const auto hull = walker->mainBody->GetComponent<Renderer>();
  walker->mainBody->Kill();
  const auto isWrecked = [] {
    const auto poses = Object::FindObjectsOfType<TransformPoseSet>();
    return std::ranges::any_of(poses, [](const auto& it) { return it->Name() == "Wreck(Clone)"; });
  };
  for (int frame = 0; frame < 600 && !isWrecked(); ++frame) {
    // Checked in every frame until the wreck appears, so there is no moment in which neither can
    // be seen. The Ref is asked first, as the hull may have been destroyed.
    ASSERT_TRUE(hull && hull->enabled()) << frame;
    world.Step();
  }
  EXPECT_TRUE(isWrecked());
}

TEST(BreakApartDeathSequence, TakesOnePieceOfEachGroupAtATimeAndLeavesTheRest) {
  World world;
  const auto sequence = world.Create<BreakApartDeathSequence>();
  const auto fading = world.Create("Body");
  sequence->fadingBody = fading->transform;
  sequence->firstDelay = 0;
  sequence->pieceInterval = 0.5f;
  for (int i = 0; i < 2; ++i) sequence->pieceGroup1.push_back(world.Create("Leg"));
  for (int i = 0; i < 3; ++i) sequence->pieceGroup4.push_back(world.Create("Plate"));
  const auto left = [](const auto& pieces) {
    return std::count_if(pieces.begin(), pieces.end(), [](const auto& it) { return bool(it); });
  };
  sequence->Trigger();
  // With no first delay and an interval of 0.5, nothing is gone at 0.4 seconds, and at 0.6 one
  // piece of each group is.
  world.Run(0.4f);
  EXPECT_EQ(left(sequence->pieceGroup1), 2);
  world.Run(0.2f);
  EXPECT_EQ(left(sequence->pieceGroup1), 1);
  EXPECT_EQ(left(sequence->pieceGroup4), 2);
  // This leads to 0.2 seconds before the end, and the run after it to 0.2 seconds past it. The
  // first group's two pieces make two rounds, so the fourth group goes from 3 to 1 and keeps its
  // last plate.
  world.Run(sequence->Duration() - 0.8f);
  EXPECT_EQ(left(sequence->pieceGroup4), 1);
  EXPECT_TRUE(fading);
  world.Run(0.4f);
  // The body itself goes at the very end, after the pieces.
  EXPECT_FALSE(fading);
}

TEST(PullToTarget, FliesToItsGoalAndComesToRestWithoutOne) {
  World world;
  const auto pull = world.Create<PullToTarget>();
  pull->pulledBody = pull->gameObject->AddComponent<Rigidbody>();
  pull->pulledBody->useGravity = false;
  pull->pulledBody->drag = 0.8f;
  pull->useFixedPoint = true;
  pull->fixedPoint = {12, 3, 0};
  float nearest = 99;
  for (int frame = 0; frame < 300; ++frame) {
    world.Step();
    // The nearest approach is kept, because it may fly past its goal and needn't be close to it in
    // the last frame.
    nearest = std::min(nearest, Vector3::Distance(pull->transform->Position(), pull->fixedPoint));
  }
  EXPECT_LT(nearest, 1.5f);
  pull->useFixedPoint = false;
  // Without a goal nothing pulls any more. A drag of 0.8 over four seconds leaves about 4 percent
  // of the speed, e to the power of -3.2.
  world.Run(4);
  EXPECT_LT(pull->pulledBody->Velocity().Magnitude(), 0.1f);
}

}  // namespace
}  // namespace halvorn
