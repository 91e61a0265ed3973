/*
 * Plays through the life of pooled effects: they are spawned, end by themselves or are handed
 * back, and are spawned again. Most cases use the same prefab several times, because the first use
 * cannot show what an earlier life has left behind, such as timers, offsets or a half-faded
 * colour. Others look at the services beside the pools: EffectCommon, which calls back on a
 * schedule, the sound bank, and the random stream of the game, which effects must leave alone.
 * Worlds are set up with their pools before the first spawn.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/World.h"
#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Scene.h"
#include "halvorn/effects/ParticleEmissionControl.h"
#include "halvorn/effects/debris/Debris.h"
#include "halvorn/effects/debris/DebrisSpawners.h"
#include "halvorn/effects/debris/LooseParts.h"
#include "halvorn/effects/movers/Placers.h"
#include "halvorn/effects/movers/SmallMovers.h"
#include "halvorn/effects/pools/EffectCommon.h"
#include "halvorn/effects/pools/EffectPool.h"
#include "halvorn/effects/pools/EffectSoundBank.h"
#include "halvorn/effects/showcase/ShowcaseAnimators.h"
#include "halvorn/effects/tints/Fades.h"
#include "halvorn/lighting/lamps/ColourFades.h"
#include "halvorn/util/pools/ObjectPool.h"

namespace halvorn {
namespace {

// Every way in which an effect ends: handed out again it is as new; destroyed in the middle it is
// missed by nobody; and a scene takes along what is out.
TEST(Endings, GiveBackWhatCameFromAPool) {
  struct Case {
    const char* prefab;
    float seconds;  ///< after which it has ended
  };
  const Case cases[] = {
      {"props/sound", 0.9f},    // after a while
      {"weapons/hit", 0.9f},    // with its last particle
      {"props/jar-broken", 7},  // with its last piece
      {"effects/sound", 1.9f},  // when it has sounded
      {"effects/ray", 0.12f},   // a beam
  };
  for (const Case& it : cases) {
    SCOPED_TRACE(it.prefab);
    World world;
    LogCapture log;
    world.Create<ObjectPool>();
    world.Create<EffectCommon>();
    const auto prefab = Resources::Load<GameObject>(it.prefab);
    const auto pool = world.Create<EffectPool>();
    // With one allowed at a time, a second spawn can succeed only if the first effect was given
    // back or is no longer counted.
    pool->definition.effects = {{.prefab = prefab, .maxCount = 1}};
    world.Step();
    const auto spawn = [&] { return pool->Spawn(prefab, {0, 5, 0}); };
    const auto first = spawn();
    ASSERT_TRUE(first);
    // Looked at half-way and 0.1 s after its time: the effect with 0.9 s must be active at 0.45 s
    // and put away, but not destroyed, at 1 s.
    world.Run(it.seconds / 2);
    EXPECT_TRUE(first->activeSelf());
    world.Run(it.seconds / 2 + 0.1f);
    ASSERT_TRUE(first);
    EXPECT_FALSE(first->activeSelf());

    const auto second = spawn();
    EXPECT_EQ(second, first);
    world.Run(it.seconds / 2);
    EXPECT_TRUE(second->activeSelf());  // no timer of its first life is left
    // Destroyed while it is out and never given back. The pool must notice, or its only place
    // would stay taken and the third spawn would get nothing.
    Object::Destroy(second);
    world.Step();
    const auto third = spawn();
    EXPECT_TRUE(third);
    world.Run(it.seconds + 0.1f);
    EXPECT_FALSE(third->activeSelf());

    const auto last = spawn();
    // A copy of the list, as the scene loses its roots while the loop runs. The pools go along
    // with the effect that is out, in whatever order they come.
    const auto roots = Scene::Active().Roots();
    for (const Transform* root : roots) Object::DestroyImmediate(root->gameObject);
    world.Step();
    EXPECT_FALSE(last);
    // The message is put together only when the check fails, and then the log has at least one
    // line for back() to return.
    EXPECT_EQ(log.Count(LogLevel::Error), 0) << log.Lines().back().text;
  }
}

/// What a designer lets begin with a blast begins with each of them.
TEST(Endings, LetWhatComesFromAPoolBeginAnew) {
  World world;
  world.Create<ObjectPool>();
  const auto prefab = GameObject::CreatePrefab("Blast");
  prefab->AddComponent<Rigidbody>()->useGravity = false;
  prefab->AddComponent<StartImpulse>();
  prefab->AddComponent<MeshRenderer>()->SetMaterial(Resources::Load<Material>("paint"));
  prefab->AddComponent<MaterialColourFade>()->targetColour = Color::Black;
  for (int use = 0; use < 3; ++use) {
    const auto blast = ObjectPool::Spawn(prefab, {}, use == 1);
    blast->SetActive(true);  // some place it first
    world.Run(0.1f);
    // Without gravity the start impulse alone gives the speed. Were the old speed kept, the second
    // use would show 10 instead of 5.
    EXPECT_EQ(blast->GetComponent<Rigidbody>()->Velocity().y, 5) << use;
    // After 0.1 s the fade to black has hardly begun; a colour left from the use before would
    // already be dark.
    EXPECT_GT(blast->GetComponent<Renderer>()->material()->color().r, 0.5f) << use;
    world.Run(2);
    ObjectPool::End(blast);
  }
  const auto sparks = GameObject::CreatePrefab("Sparks");
  sparks->AddComponent<ParticleSystem>()->emission.rateOverTime = 100;
  sparks->AddComponent<EmissionMuteTimer>()->delay = 0.5f;
  for (int use = 0; use < 3; ++use) {
    const auto flying = ObjectPool::Spawn(sparks);
    world.Run(0.4f);
    // At 100 a second there are 40 sparks after 0.4 s. Emission stops at 0.5 s, so a second later
    // there are 50 and not 140.
    EXPECT_NEAR(flying->GetComponent<ParticleSystem>()->particleCount(), 40, 3) << use;
    world.Run(1);
    EXPECT_NEAR(flying->GetComponent<ParticleSystem>()->particleCount(), 50, 3) << use;
    ObjectPool::End(flying);
  }
  const auto moth = GameObject::CreatePrefab("Moth");
  moth->AddComponent<CircleMotion>()->radius = 1;
  const auto leaves = GameObject::CreatePrefab("Leaves");
  leaves->AddComponent<PlayerOffsetPlacer>()->offset = {0, 4, 0};
  // Both must take their bearings from the present spawn. A moth that kept the centre of its first
  // life would circle about 0 when it is put at 50.
  for (const float x : {0, 50}) {
    const auto blown = ObjectPool::SpawnAt(leaves, {x, 0, 0}, Quaternion::Identity);
    world.Step();
    EXPECT_EQ(blown->transform->Position(), Vector3(x, 4, 0));
    ObjectPool::End(blown);
    const auto circles = ObjectPool::SpawnAt(moth, {x, 0, 0}, Quaternion::Identity);
    world.Run(0.1f);
    EXPECT_NEAR(circles->transform->Position().x, x, 1);
    ObjectPool::End(circles);
  }
}

/// The pool puts the thing itself to another place, but not what hangs on it.
TEST(Endings, LetWhatComesFromAPoolBeginWhereItBelongs) {
  World world;
  world.Create<ObjectPool>();
  const auto kite = GameObject::CreatePrefab("Kite");
  kite->AddComponent<PlayerOffsetPlacer>()->offset = {0, 2, 0};
  kite->AddComponent<SmoothLocalReturn>()->speed = 30;
  const auto tail = GameObject::Create("Tail", kite->transform);
  tail->AddComponent<LocalOffsetOnStart>()->offset = {0, 1, 0};
  tail->AddComponent<LocalRotationOffsetOnStart>()->offset = {0, 90, 0};
  for (const float x : {0, 50, 20}) {
    const auto flying = ObjectPool::SpawnAt(kite, {x, 0, 0}, Quaternion::Identity);
    world.Run(0.2f);
    EXPECT_EQ(flying->transform->Position(), Vector3(x, 2, 0));
    // The kite is moved up by 2 and its tail hangs 1 above it. If the tail's offset were added
    // anew at each use, the second flight would have it at 4 and turned by 180 degrees.
    const Transform& hanging = *flying->transform->Children()[0];
    EXPECT_EQ(hanging.Position(), Vector3(x, 3, 0));
    EXPECT_NEAR(hanging.EulerAngles().y, 90, 0.01f);
    ObjectPool::End(flying);
  }
}

TEST(Endings, LetWhatComesFromAPoolLeaveThingsBehindEachTime) {
  World world;
  world.Create<ObjectPool>();
  const auto crumb = GameObject::CreatePrefab("Crumb");
  crumb->AddComponent<MeshRenderer>();
  const auto egg = GameObject::CreatePrefab("Egg");
  egg->AddComponent<DebrisSpawner>()->prefab = crumb;
  const auto nest = egg->AddComponent<RandomPointSpawner>();
  nest->prefab = crumb;
  nest->spawnPoints = {egg->transform, egg->transform};
  nest->interval = 0.1f;
  const auto hatches = egg->AddComponent<WeightedDebrisSpawner>();
  hatches->delay = 0.5f;
  hatches->entries = {{.prefab = crumb}};
  for (std::size_t use = 1; use <= 3; ++use) {
    const auto laid = ObjectPool::Spawn(egg);
    world.Run(0.4f);
    // The last spawner waits 0.5 s, so the egg must still be there at 0.4 s. By 0.8 s it is back
    // in the pool, inactive but not destroyed.
    EXPECT_TRUE(laid->activeSelf());
    world.Run(0.4f);
    ASSERT_TRUE(laid);
    EXPECT_FALSE(laid->activeSelf());
    // Crumbs stay lying, so their number goes 4, 8, 12: a spawner that worked only in its first
    // life would leave the later counts short.
    EXPECT_EQ(Object::FindObjectsOfType<MeshRenderer>().size(), 4 * use);
  }
}

TEST(EffectPool, LetsSoManyOutAtATime) {
  World world;
  world.Create<ObjectPool>();
  const auto pool = world.Create<EffectPool>();
  const auto spark = GameObject::CreatePrefab("Spark"), other = GameObject::CreatePrefab("Other");
  pool->definition.effects = {{.prefab = spark, .preloadCount = 1, .maxCount = 2}};
  world.Step();
  EXPECT_EQ(EffectPool::Find(), pool);
  EXPECT_FALSE(pool->Spawn(other, {}));

  const auto a = pool->Spawn(spark, {1, 0, 0}), b = pool->Spawn(spark, {});
  EXPECT_EQ(a->transform->Position(), Vector3(1, 0, 0));
  EXPECT_FALSE(pool->Spawn(spark, {}));
  // Giving back works once. The second call must report false and not free another place, and the
  // next spawn gets the same object again.
  EXPECT_TRUE(pool->Despawn(a));
  EXPECT_FALSE(pool->Despawn(a));
  EXPECT_EQ(pool->Spawn(spark, {}), a);
  // Nobody gives b back, yet its place must become free: only a is out then, and the limit is 2.
  Object::DestroyImmediate(b);
  EXPECT_TRUE(pool->Spawn(spark, {}));
}

TEST(PresetEffectPool, TellsWhichSoundsAreNeverHeard) {
  World world;
  world.Create<ObjectPool>();
  const auto crack = Resources::Load<AudioClip>("props/crack");
  const auto mute = world.Create<PresetEffectPool>(), uncounted = world.Create<PresetEffectPool>();
  mute->presetClips = uncounted->presetClips = {crack};
  // One pool has a count but no prefab for its sounds, the other a prefab but no counts. Each must
  // warn once in the first step, so the log is captured before it.
  mute->clipCounts = {1};
  uncounted->audioPrefab = Resources::Load<GameObject>("props/sound");
  LogCapture log;
  world.Step();
  EXPECT_EQ(log.Count(LogLevel::Warning), 2);
  EXPECT_FALSE(mute->SpawnSound(crack, {}));
  EXPECT_FALSE(uncounted->SpawnSound(crack, {}));
}

TEST(SpawnMessageRelay, LetsThingsBeginAnewWhenTheyAreShownAgain) {
  World world;
  world.Create<EffectCommon>();
  const auto slider = world.Create<DelayedSlideFollower>();
  slider->anchor = world.Create("Anchor")->transform;
  slider->anchor->SetParent(slider->transform);
  slider->slideDelay = 1;
  slider->slideSpeed = 9;
  slider->targetLocalPosition = {2, 0, 0};
  slider->gameObject->AddComponent<SpawnMessageRelay>();
  for (int time = 0; time < 2; ++time) {
    world.Run(0.5f);  // not yet
    slider->gameObject->SetActive(false);
    slider->gameObject->SetActive(true);
    // Showing it again must start the delay of 1 s anew. Had the clock run on, 0.5 + 0.8 = 1.3 s
    // would already have moved the anchor. The second round also needs it back at 0, after it
    // ended at 2.
    world.Run(0.8f);
    EXPECT_EQ(slider->anchor->LocalPosition().x, 0);
    world.Run(1.2f);
    EXPECT_NEAR(slider->anchor->LocalPosition().x, 2, 0.01f);
  }
}

TEST(EffectSoundBank, EndsWhatLastsWithItsEffect) {
  World world;
  world.Create<ObjectPool>();
  const auto bank = world.Spawn("effects/services")->GetComponent<EffectSoundBank>();
  // Lets one frame pass and then counts the looping sources. Where the result is not used, the
  // call only gives a sound one more frame to end.
  const auto humming = [&] {
    world.Step();
    return std::ranges::count_if(Object::FindObjectsOfType<AudioSource>(), &AudioSource::loop);
  };
  InputEvents::Press(KeyCode::Mouse0);
  world.Step();
  bank->PlaySustainStart(0, {}, {});
  EXPECT_EQ(humming(), 1);
  bank->PlaySustainEnd(0, {});
  EXPECT_EQ(humming(), 0);
  bank->PlaySustainStart(1, {}, {});
  EXPECT_EQ(humming(), 1);
  // Sound 0 was ended by a call; this one has to end by itself once the button is up.
  InputEvents::Release(KeyCode::Mouse0);
  humming();
  EXPECT_EQ(humming(), 0);
  bank->PlaySustainStart(1, {}, {});  // by a click that was over within a frame
  humming();
  EXPECT_EQ(humming(), 0);

  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const int trigger = InputElement::Find(ControllerKind::Joystick, "Right Trigger")->id;
  InputEvents::Set(pad, trigger, 1);
  world.Step();
  bank->PlaySustainStart(2, {}, {});
  // A trigger that is held must keep its sound going as a mouse button does, and letting go of it
  // must end the sound.
  world.Run(0.5f);
  EXPECT_EQ(humming(), 1);
  InputEvents::Set(pad, trigger, 0);
  humming();
  EXPECT_EQ(humming(), 0);
}

// Counts its calls and fails in the second. The count goes up before the throw, so the failed beat
// is counted too.
struct Drummer : Behaviour {
  int beats = 0;

  void Beat() {
    ++beats;
    if (beats == 2) throw std::runtime_error("cracked");
  }

  TYPE(Drummer, Behaviour)
};
DESCRIBE(Drummer)

/// Each of its beats schedules the next one.
class Chain : public Behaviour {
 public:
  int beats = 0;
  void Beat() {
    ++beats;
    // An interval of 0 makes the next beat due at once. A scheduler that went on until nothing was
    // due would never leave the frame.
    EffectCommon::Instance()->Schedule(0, 1, Bind<&Chain::Beat>(this));
  }
  TYPE(Chain, Behaviour)
};
DESCRIBE(Chain)

TEST(EffectCommon, LetsAFrameEndWhateverIsScheduledInIt) {
  World world;
  world.Create<EffectCommon>();
  const auto chain = world.Create<Chain>();
  chain->Beat();
  for (int i = 0; i < 10; ++i) world.Step(0.3f);
  EXPECT_GE(chain->beats, 10);
  // One beat by hand and at most two in each of the ten frames: 1 + 10 * 2 = 21.
  EXPECT_LE(chain->beats, 21);
}

TEST(EffectCommon, IsMissedAloud) {
  World world;
  LogCapture log;
  // There is no EffectCommon in this world, so the fade has nobody to call it and must log an
  // error.
  world.Create<ScaleColourFade>()->Begin();
  EXPECT_EQ(log.Count(LogLevel::Error), 1) << "it would never fade";
}

TEST(EffectCommon, BeatsAtMostOnceAFrame) {
  World world;
  const auto common = world.Create<EffectCommon>();
  const auto counted = world.Create<Drummer>(), endless = world.Create<Drummer>(),
             gone = world.Create<Drummer>();
  EXPECT_EQ(common->Schedule(0.1f, 2, Bind<&Drummer::Beat>(counted)), 1);
  // A count of 0 means without end, while the drummer above is due twice.
  int id = common->Schedule(0, 0, Bind<&Drummer::Beat>(endless));
  common->Schedule(0, 0, Bind<&Drummer::Beat>(gone));
  // Its beat stays scheduled although the drummer is gone; the next step must get past it and
  // still serve the others.
  Object::DestroyImmediate(gone);

  world.Step(0.5f);  // five times as long as the interval

  EXPECT_EQ(counted->beats, 1);
  for (int i = 0; i < 3; ++i) world.Step(0.11f);
  // The first step gave one beat and the three of 0.11 s could give three more, but the count of
  // two is used up. The endless one gets all four.
  EXPECT_EQ(counted->beats, 2);  // it failed the last time, and is over all the same
  EXPECT_EQ(endless->beats, 4);
  // Drop also resets the variable passed to it, so an old id cannot be dropped twice by mistake.
  EffectCommon::Drop(id);
  EXPECT_EQ(id, EffectCommon::kNone);
  world.Step();
  EXPECT_EQ(endless->beats, 4);
}

TEST(Looks, LeaveTheChanceOfTheGameAlone) {
  World world;
  LogCapture log;
  world.Create<ObjectPool>();
  world.Spawn("props/debris");
  world.Spawn("effects/services");
  world.Step();
  // Taken after the first step, so that what the services draw while starting does not count. From
  // here on a single draw from the game's stream would make the comparison at the end fail.
  const RandomStream before = Random::Stream();
  const auto pool = EffectPool::Find();
  for (const PooledEffect& effect : pool->definition.effects) pool->Spawn(effect.prefab, {});
  for (const char* name : {"props/crate", "props/jars", "props/jar-broken", "props/whirl-sparks"}) {
    const auto thing = world.Spawn(name);
    Debris::Scatter(*thing, {});
    Object::DestroyImmediate(thing);  // what is found in it is the game's chance
  }
  world.Run(2);
  EXPECT_EQ(Random::Stream(), before);
}

}  // namespace
}  // namespace halvorn
