/*
 * Tries out the gadgets as a player would: Take puts one into his second slot, Use presses the key
 * for a moment, and the tests then look at the charges left, at what was thrown and at what it did
 * to him and to the machines. Hall builds parts of a level for the tests about doors and sleeping
 * halls, and LetPigeonLead returns the drawn line of the guide for some of those that check its
 * corners. Use itself takes time, and some gadgets refuse a second Use that comes too soon, so the
 * waits between the calls matter.
 */
#include "engine/audio/SoundEngine.h"
#include "engine/base/Time.h"
#include "engine/graphics/Light.h"
#include "engine/graphics/SmoothMotion.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/ChainArcLine.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/gadgets/AlarmBeacon.h"
#include "halvorn/combat/gadgets/CloakField.h"
#include "halvorn/combat/gadgets/CountdownCharge.h"
#include "halvorn/combat/projectiles/Explosion.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/ChargeDisc.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/enemies/TargetTracker.h"
#include "halvorn/level/rooms/LookAtDirector.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/lighting/film/ColourCurvesEffect.h"
#include "halvorn/lighting/film/ViewEffects.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/items/TimedStatBuff.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/util/maths/SpatialMath.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Gadget : public Arena {
 protected:
  // The slot belongs to the player: the reference shows whatever a later Take puts there, and must
  // not be used once that player is destroyed.
  WeaponController& Take(std::string_view name) {
    player->slotContainer->EquipSecondary(Resources::Load<StatModifierDefinition>(name));
    return *player->slotContainer;
  }
  // The key is let go after 0.05 s and one more step passes, so that two calls in a row are two
  // presses.
  void Use() {
    Hold("UseGadget", 0.05f);
    world.Step();
  }
  template <class Device>
  int Count() {
    return static_cast<int>(Object::FindObjectsOfType<Device>().size());
  }
  /// A part of the level, 40 metres wide and without walls.
  Ref<Room> Hall(Vector3 middle) {
    const auto volume = world.Create<BoxCollider>(middle);
    volume->SetSize({40, 30, 40});
    // The collider serves as a measure of the hall; switched on, it would be a solid block 40 m
    // wide around the player.
    volume->SetEnabled(false);
    const auto hall = volume->gameObject->AddComponent<Room>();
    hall->volume = volume;
    level->levelRooms.push_back(hall);
    return hall;
  }
  /// From the middle of the floor on; gives its thread after so many seconds.
  const LineRenderer& LetPigeonLead(float seconds) {
    Take("gadgets/pigeon");
    player->motor->SetPosition({0, 0.1f, 0});
    world.Run(0.2f);
    Use();
    world.Run(seconds);
    return *Object::FindObjectOfType<ChainArcLine>()->GetComponent<LineRenderer>();
  }
};

TEST_F(Gadget, HasChargesAndIsGoneWithTheLast) {
  WeaponController& slot = Take("gadgets/rooster");
  Use();
  Use();
  // Three charges at first: one Use leaves 2, the second is refused for coming too soon, and the
  // two below, each after 1.1 s, take the rest.
  EXPECT_EQ(slot.ammo, 2) << "not twice in a second";
  EXPECT_EQ(Count<CountdownCharge>(), 1);
  for (int i = 0; i < 2; ++i) {
    world.Run(1.1f);
    Use();
  }
  EXPECT_TRUE(slot.IsGadgetEmpty());
}

TEST_F(Gadget, IsThrownOffALiftHoweverFastThatRises) {
  const auto lift = world.Spawn("devices/lift", {0, 0, 20})->transform->Find("Disc");
  player->motor->SetPosition({0, 0.5f, 20.8f});
  player->cameraRig->SnapRotation({20, 0});
  Take("gadgets/toad");
  // The bound of 600 frames keeps a lift that doesn't rise from hanging the test; the ASSERT below
  // then reports it.
  for (int frame = 0; frame < 600 && lift->Position().y < 12; ++frame) world.Step();
  ASSERT_GT(lift->Position().y, 12);
  Use();
  world.Run(0.3f);
  const auto toad = Object::FindObjectOfType<CountdownCharge>()->transform;
  // He stands at z = 20.8, so the toad must have got 2.7 m ahead in 0.3 s, although he looks 20
  // degrees down.
  EXPECT_GT(toad->Position().z, 23.5f) << "it fell before his feet";
  Take("gadgets/gannet");
  world.Run(0.8f);
  Use();
  world.Run(1);
  EXPECT_EQ(player->HealthFraction(), 1) << "the disc struck what was still slow";
}

TEST_F(Gadget, WaitsForASecondUse) {
  WeaponController& slot = Take("gadgets/toad");
  const auto crate = world.Create<DamageableBody>({0, 1, 6});
  crate->maxHealth = crate->health = 5;
  crate->gameObject->layer = Layer::Breakable;
  crate->gameObject->AddComponent<SphereCollider>();
  player->motor->SetPosition({0, 0.1f, 3});
  Use();
  EXPECT_EQ(slot.ammo, 4);
  // 33 m from where he threw. The crate must outlast the wait, so that its end can be put down to
  // the second Use, which takes a charge of its own: 4 become 3.
  player->motor->SetPosition({0, 0.1f, -30});
  world.Run(0.5f);
  EXPECT_TRUE(crate);
  Use();
  world.Run(0.2f);
  EXPECT_EQ(slot.ammo, 3);
  EXPECT_FALSE(crate);
  for (const auto& toad : Object::FindObjectsOfType<CountdownCharge>())
    EXPECT_FALSE(toad->GetComponent<Renderer>()->enabled()) << "it flies off whole";
}

TEST_F(Gadget, BurstsAmongThoseWhoAreLeftBehindADoorThatHasClosed) {
  world.Create<LookAtDirector>();
  level->stage = LevelManager::Stage::Filled;
  // The hall ends at z = 20. He is moved to z = 60, well outside, before the second Use sets the
  // toad off in there.
  const auto hall = Hall({0, 0, 0});
  const auto machine = world.Spawn("enemies/runner/hatchling", {0, 0, 5});
  world.Spawn("enemies/runner/hatchling", {0, 0, 90});  // or the level would be won
  Take("gadgets/toad");
  Use();
  world.Run(1);
  player->motor->SetPosition({0, 0.1f, 60});
  world.Run(0.5f);
  Use();
  world.Run(0.5f);
  EXPECT_FALSE(machine);
  world.Run(1);
  // Asks for a new decision on which halls sleep; now that the burst is done, nothing holds this
  // one awake.
  level->refreshActivation = true;
  world.Step();
  EXPECT_TRUE(hall->dormant) << "with nothing more to come";
}

/// A Toad, and a Stork's bundle that sticks in whom it has hit.
TEST_F(Gadget, BurstsAmongThoseWhoAreLeftTwoHallsBehind) {
  level->stage = LevelManager::Stage::Filled;
  const auto hall = Hall({0, 0, 0});
  const auto way = world.Create<InteractableDevice>();
  way->rooms = {hall};
  world.Spawn("enemies/runner/hatchling", {0, 0, 90});  // or the level would be won
  for (const bool isBundle : {false, true}) {
    player->motor->SetPosition({0, 0.1f, 0});
    player->RegisterTrackedObject(way);
    const auto machine = world.Spawn("enemies/gunner/gunner", {0, 0, 5});
    // Without its tracker the gunner stays at z = 5, where the throw is aimed.
    machine->GetComponent<TargetTracker>()->SetEnabled(false);
    if (isBundle)
      player->GetEquipSlot(0)->Equip(Resources::Load<WeaponItem>("weapons/stork"));
    else
      Take("gadgets/toad");
    world.Run(0.5f);
    Aim({0, 1, 5});
    isBundle ? Fire(0.1f) : Use();
    world.Run(0.5f);
    player->motor->SetPosition({0, 0.1f, 60});
    world.Run(0.1f);
    // He lets go of the door after the throw and before the burst, so that at the second press it
    // no longer ties him to the hall.
    player->UnregisterTrackedObject(way);
    isBundle ? Fire(0.1f) : Use();
    world.Run(0.5f);
    EXPECT_FALSE(machine) << isBundle;
  }
}

/// It would take him along, as far as it has fallen by then.
TEST_F(Gadget, IsBackInHisHandWhenItHasFallenOutOfTheLevel) {
  level->levelRooms = {world.Create<Room>()};
  player->SetKillHeightBelowRooms();
  const WeaponController& slot = Take("gadgets/flea");
  Use();
  // Put far below the kill height at once, instead of waiting for a real fall.
  Object::FindObjectOfType<CountdownCharge>()->transform->SetPosition({0, -90, 0});
  world.Run(1.1f);
  EXPECT_EQ(Count<CountdownCharge>(), 0);
  Use();
  EXPECT_EQ(Count<CountdownCharge>(), 1) << "he throws it again";
  EXPECT_EQ(slot.ammo, 4);
  // Had the second press still counted for the lost flea, it would have taken him down there.
  EXPECT_GT(Position().y, -1);
}

TEST_F(Gadget, StaysWholeForWhoPressesTwiceByMistake) {
  Take("gadgets/toad");
  Use();
  Use();
  // A burst at his feet would have cost him health, and a second throw would show as a second
  // toad. The hasty press must do neither.
  world.Run(0.5f);
  EXPECT_EQ(player->HealthFraction(), 1);
  EXPECT_EQ(Count<CountdownCharge>(), 1);
}

/// He would believe that he wasn't heard.
TEST_F(Gadget, IsHeardToRefuse) {
  world.Create<SoundEventManager>();
  world.Create<SoundLibrary>();
  // True if the Use gave exactly one dry click. The wait comes before the capture begins, so
  // sounds of earlier presses are not counted.
  const auto isRefused = [&](float wait) {
    world.Run(wait);
    SoundCapture sounds;
    Use();
    return std::ranges::count(sounds.Events(), "Dry_Fire") == 1;
  };
  WeaponController& slot = Take("gadgets/rooster");
  level->timeRunning = false;
  EXPECT_TRUE(isRefused(0)) << "he is still in the lift";
  level->timeRunning = true;
  // A refusal must not start the pause between uses: this press comes right after one and still
  // works.
  EXPECT_FALSE(isRefused(0));
  EXPECT_FALSE(isRefused(0)) << "he only pressed twice at once";
  EXPECT_TRUE(isRefused(0.4f)) << "too soon";
  player->outOfPlay = true;
  EXPECT_TRUE(isRefused(1)) << "no floor";
  player->outOfPlay = false;
  EXPECT_FALSE(isRefused(1));
  // Of 3 charges the two accepted presses took one each, and the three refusals and the ignored
  // press took nothing.
  EXPECT_EQ(slot.ammo, 1);

  // Two charges, so that the second press is refused because the wasp is still at work and not
  // because the slot is empty.
  Take("gadgets/wasp").ammo = 2;
  EXPECT_FALSE(isRefused(1));
  EXPECT_TRUE(isRefused(1.1f)) << "it is still at work";
}

TEST_F(Gadget, ComesBackByItself) {
  WeaponController& slot = Take("gadgets/wasp");
  const float usual = player->body->damageFactor;
  Use();
  EXPECT_EQ(player->body->damageFactor, usual + 1);
  EXPECT_LT(slot.ammo, 0.1f);
  world.Run(5);
  // After 5 s the charge has grown back just in part, so this Use must not add a second buff.
  Use();
  EXPECT_EQ(Count<TimedStatBuff>(), 1) << "not ready";
  world.Run(60);
  EXPECT_EQ(player->body->damageFactor, usual);
  EXPECT_EQ(slot.ammo, 1);

  Use();
  // He goes while the buff runs, and slot goes with him, hence last below. The new player starts
  // with the usual factor, and the old buff's end within the 11 s must take nothing off it.
  Object::DestroyImmediate(player->gameObject);
  player = world.Spawn("player/player")->GetComponent<PlayerCharacter>();
  world.Run(11);
  EXPECT_EQ(player->body->damageFactor, usual) << "it was another's";

  WeaponController& last = Take("gadgets/wasp");
  Use();
  // The dead get no recharge: after 60 s, which filled the slot further up, this one is still
  // nearly empty.
  player->damageHandler->TakeDamageDirect(100);
  world.Run(60);
  EXPECT_LT(last.ammo, 0.1f) << "he would hear it get ready after his death";
}

// Hits the player for 1 at each fixed step, without end. The Ref is taken by value because the
// coroutine outlives the call and so keeps a copy of its own.
static Routine Strike(Ref<PlayerCharacter> player) {
  for (;;) {
    co_await FixedStep();
    player->damageHandler->ApplyDamage({.amount = 1});
  }
}

TEST_F(Gadget, ProtectsFromAllThatComesInALongFrame) {
  Take("gadgets/snail");
  Use();
  player->StartCoroutine(Strike(player));
  // Twelve frames of 0.3 s make 3.6 s, within the gadget's five. A frame this long may hold
  // several fixed steps, and protection that was renewed once a frame could let some of their
  // strikes through.
  for (int frame = 0; frame < 12; ++frame) world.Step(0.3f);
  EXPECT_EQ(player->HealthFraction(), 1);
  world.Run(2);
  EXPECT_LT(player->HealthFraction(), 1);
}

TEST_F(Gadget, WorksOutsideTheHallsUnlessItNeedsAFloor) {
  player->outOfPlay = true;
  for (const auto& [name, works] : {std::pair{"gadgets/moth", true}, {"gadgets/rooster", false}}) {
    WeaponController& slot = Take(name);
    const float before = slot.ammo;
    Use();
    EXPECT_EQ(slot.ammo < before, works) << name;
    // Longer than the pause of a second between uses, or the rooster could be refused for the
    // wrong reason.
    world.Run(1.1f);
  }
}

TEST_F(Gadget, FliesAheadOfWhoRunsAfterIt) {
  Take("gadgets/toad");
  InputEvents::SetAction("MoveY");
  world.Run(1);
  Use();
  world.Run(0.4f);
  const auto toad = Object::FindObjectsOfType<CountdownCharge>().at(0);
  // Measured against where he is by now and not against where he threw, since he keeps running.
  EXPECT_GT(toad->transform->Position().z - Position().z, 2.5f);
}

TEST_F(Gadget, FliesThroughNoThinWall) {
  Box({0, 5, 10}, {30, 10, 0.2f});
  player->motor->SetPosition({0, 0.1f, 8});
  // Brings him up against the wall, so that the throws start as close to it as he can get.
  Walk(1);
  Take("gadgets/rooster");
  for (const float up : {0.f, 30.f, 70.f}) {
    player->cameraRig->SnapRotation({-up, 0});
    world.Run(1);
    Use();
  }
  world.Run(1);
  // Counted first, because one that got through and was lost would not show in the loop below.
  EXPECT_EQ(Count<CountdownCharge>(), 3);
  for (const auto& rooster : Object::FindObjectsOfType<CountdownCharge>())
    EXPECT_LT(rooster->transform->Position().z, 10);
}

TEST_F(Gadget, ShowsHowFarItHurts) {
  constexpr std::pair<const char*, const char*> kBlasts[] = {
      {"weapons/blast", "weapons/wave"},
      {"gadgets/devices/burst", "gadgets/devices/gust"},
      {"gadgets/devices/sunrise", "gadgets/devices/daylight"}};
  for (const auto& [name, ring] : kBlasts) {
    const auto blast = Resources::Load<GameObject>(name)->GetComponent<Explosion>();
    const auto shown = Resources::Load<GameObject>(ring);
    EXPECT_EQ(std::ranges::count(blast->effectPrefabs, shown), 1) << name;
    float widest = 0;
    // The ring takes itself away when it is done; the Ref then turns false and ends the loop.
    // extents are half the size, so the widest can be compared with a radius.
    for (const auto light = world.Spawn(ring); light; world.Step())
      widest = std::max(widest, light->GetComponentInChildren<MeshRenderer>()->bounds().extents.x);
    EXPECT_NEAR(widest, blast->radius, 1) << name;
  }
}

TEST_F(Gadget, LightsTheHallWithoutABreakAsTheSunComesUp) {
  world.Spawn("gadgets/devices/dawn", {0, 1, 20});
  world.Run(1);
  // 66 frames are 1.1 s. A single one without a bright point light fails, and ASSERT stops there,
  // so the first gap is the one named.
  for (int frame = 0; frame < 66; ++frame) {
    world.Step();
    ASSERT_TRUE(std::ranges::any_of(Light::All(), [](const Light* it) {
      return it->type == LightType::Point && it->intensity > 1;
    })) << frame;
  }
  EXPECT_EQ(Count<CountdownCharge>(), 1) << "its voice rings out";
}

/// It is drawn between two steps, and its number would shake with it.
TEST_F(Gadget, CountsUprightAboveItselfHoweverItRolls) {
  Take("gadgets/rooster");
  Use();
  const auto rooster = Object::FindObjectsOfType<CountdownCharge>().at(0);
  const auto number = rooster->GetComponentInChildren<Canvas>()->GetComponent<Renderer>();
  float fastest = 0;
  for (int frame = 0; frame < 300; ++frame) {
    // Short frames of 1/150 s, 300 of them in 2 s, fall between the physics steps, where the drawn
    // place differs from the transform's. That is why the number is compared with SeenPlace and
    // not with the rooster's position.
    world.Step(1 / 150.f);
    fastest = std::max(fastest, rooster->GetComponent<Rigidbody>()->AngularVelocity().Magnitude());
    const Vector3 above =
        number->DrawnMatrix().Position() - SmoothMotion::SeenPlace(*rooster->transform);
    // Flatten drops the height, which leaves how far the number is off to the side.
    ASSERT_LT(SpatialMath::Flatten(above).Magnitude(), 0.01f);
    const Vector3 up = number->DrawnMatrix().MultiplyVector(Vector3::Up);
    ASSERT_LT(Vector3::Angle(up, player->cameraRig->transform->Up()), 1);
  }
  // Had it lain still, an upright number would prove nothing.
  EXPECT_GT(fastest, 5);
}

TEST_F(Gadget, CallsWithItsHornsUpHoweverItLands) {
  for (const float turn : {70.f, 110.f, 150.f}) {
    const auto cuckoo = world.Spawn("gadgets/devices/cuckoo", {0, 1, 8});
    cuckoo->transform->SetEulerAngles({turn, 0, 0});
    world.Run(4);
    // Up().y is the cosine of its tilt, so 0.5 allows a lean of up to 60 degrees.
    EXPECT_GT(cuckoo->transform->Up().y, 0.5f) << turn;
    Object::Destroy(cuckoo);
  }
}

/// They came back down to whoever had thrown them uphill, and burst there.
TEST_F(Gadget, StaysOnASlopeOnceItHasRolled) {
  Box({0, 50, 0}, {60, 1, 60}, {-15, 0, 0});
  constexpr struct {
    const char* name;
    float time;  // seconds
  } devices[] = {{"rooster", 3.8f}, {"flea", 6}, {"cuckoo", 6}};
  for (const auto& [name, time] : devices) {
    const auto device = world.Spawn("gadgets/devices/" + std::string(name), {0, 51, 0});
    device->GetComponent<Rigidbody>()->SetVelocity({0, 0, 8});
    world.Run(time);
    // At rest, and by the next check still uphill of z = 0, where it was pushed off at 8 m/s: it
    // must not come back to its start.
    EXPECT_LT(device->GetComponent<Rigidbody>()->Velocity().Magnitude(), 0.1f) << name;
    EXPECT_GT(device->transform->Position().z, 0.5f) << name;
    Object::Destroy(device);
  }
}

TEST_F(Gadget, FliesOverTheRailBeforeHim) {
  // A rail of 1.4 m with a level look, and a lower one with a look 30 degrees down: in the 0.8 m
  // to that rail the line of sight sinks by 0.46 m, yet the flea has to clear it.
  constexpr struct {
    float high, place, pitch, farther;  // than that, in metres
  } kCases[] = {{1.4f, -1.2f, 0, 9}, {1.1f, -0.8f, 30, 5}};
  for (const auto& [high, place, pitch, farther] : kCases) {
    SCOPED_TRACE(pitch);
    const auto rail = Box({0, high / 2, 0}, {20, high, 0.2f});
    Take("gadgets/flea");
    player->motor->SetPosition({0, 0.1f, place});
    player->cameraRig->SnapRotation({pitch, 0});
    world.Run(0.2f);
    Use();
    world.Run(1.2f);
    const auto flea = Object::FindObjectOfType<CountdownCharge>();
    ASSERT_TRUE(flea);
    EXPECT_GT(flea->transform->Position().z, farther);
    // Removed at once, so that the next case finds its own flea and no second rail.
    Object::DestroyImmediate(flea->gameObject);
    Object::DestroyImmediate(rail->gameObject);
  }
}

TEST_F(Gadget, HidesWhoDoesNotFire) {
  Take("gadgets/moth");
  Use();
  const auto cloak = CloakField::Current();
  ASSERT_TRUE(cloak);
  // Also checks at each call that the effect before his eyes agrees with his being hidden.
  const auto isHidden = [&] {
    EXPECT_EQ(cloak->GetComponent<ViewEffects>()->enabled(), player->noiseSuppressed)
        << "he sees it";
    return player->noiseSuppressed;
  };
  EXPECT_TRUE(isHidden());
  player->GetEquipSlot(0)->EquipPrimary(Resources::Load<WeaponItem>("weapons/finch"));
  Fire(0.1f);
  EXPECT_FALSE(isHidden());
  // The shot opened the cloak for rearmDelay, and 0.2 s more let it close again. A full duration
  // on top of that must outlast it.
  world.Run(cloak->rearmDelay + 0.2f);
  EXPECT_TRUE(isHidden());
  world.Run(cloak->duration);
  EXPECT_FALSE(cloak);
  EXPECT_FALSE(player->noiseSuppressed);
}

/// A new player takes his place after each level, and would see the board through its wings.
TEST_F(Gadget, HidesNobodyWhoComesAfterHim) {
  Take("gadgets/moth");
  Use();
  ASSERT_EQ(Count<ViewEffects>(), 1);
  // No step follows before the count, so the effect has to go together with the player and not a
  // frame later.
  Object::DestroyImmediate(player->gameObject);
  EXPECT_EQ(Count<ViewEffects>(), 0);
}

/// Time stands still there, so they would stay over the page that tells how it ended.
TEST_F(Gadget, TakesItsWingsFromTheEyesOfWhoFalls) {
  Take("gadgets/moth");
  Use();
  const auto seenThrough = [&] {
    return bool(player->cameraRig->GetComponent<ColourCurvesEffect>());
  };
  world.Run(1);
  // Without this the check after his death could pass because the effect had not been there at
  // all.
  EXPECT_TRUE(seenThrough());
  player->damageHandler->Die();
  world.Run(1);
  EXPECT_FALSE(seenThrough());
}

TEST_F(Gadget, LetsNobodyHearWhomItHides) {
  const auto machine = world.Create<TargetTracker>({0, 1, -8});  // looks the other way
  machine->transform->SetRotation(Quaternion::Euler(0, 180, 0));
  world.Step();
  Take("gadgets/moth");
  Use();
  Hold("Jump", 0.2f);
  Walk(1);
  EXPECT_FALSE(machine->target);
  world.Run(CloakField::Current()->duration);
  // The same jump without the cloak, which shows that the machine does hear it when nothing hides
  // him.
  Hold("Jump", 0.2f);
  EXPECT_TRUE(machine->target);
}

TEST_F(Gadget, LetsNoTripwireFeelWhomItHides) {
  const auto alerts = world.Create<LevelAlertManager>();
  world.Spawn("enemies/wire/wire", {-8, 0, 0}, Quaternion::Euler(0, 90, 0));
  player->motor->SetPosition({0, 0.1f, -6});
  Take("gadgets/moth");
  Use();
  // Put into the wire once he is hidden, and left standing there. Nothing may happen until 1 s
  // before the cloak ends; within 1.2 s more the alarm has to come without his moving again.
  player->motor->SetPosition({0, 0.1f, 0});
  world.Run(CloakField::Current()->duration - 1);
  EXPECT_FALSE(alerts->HasAlertTime());
  world.Run(1.2f);
  EXPECT_TRUE(alerts->HasAlertTime());
}

TEST_F(Gadget, LetsEveryShotBeHeardOfWhomItHides) {
  const auto machine = world.Create<TargetTracker>({0, 1, -8});  // looks the other way
  machine->transform->SetRotation(Quaternion::Euler(0, 180, 0));
  player->GetEquipSlot(0)->EquipPrimary(Resources::Load<WeaponItem>("weapons/falcon"));
  Take("gadgets/moth");
  Use();
  // Using the moth must itself stay unheard, so that the target below can be put down to the shot.
  ASSERT_FALSE(machine->target);
  Fire(0.05f);
  EXPECT_TRUE(machine->target);
}

TEST_F(Gadget, HidesFromThoseWhoFightHim) {
  world.Spawn("enemies/gunner/gunner", {0, 0.1f, 18});
  world.Spawn("enemies/runner/runner", {4, 0.1f, 18});
  const auto isHurt = [&] {
    player->damageHandler->ResetHealth();
    const float whole = player->damageHandler->health;
    world.Run(6);
    return player->damageHandler->health < whole;
  };
  world.Step();
  // Wakes both, 18 m away. They have to hurt him first, or being spared under the cloak would mean
  // nothing.
  player->MakeNoise(60);
  EXPECT_TRUE(isHurt());
  Take("gadgets/moth");
  Use();
  world.Run(1);  // what was in the air has landed
  EXPECT_FALSE(isHurt());
}

TEST_F(Gadget, HidesAWeaponThatChargesOnMeanwhile) {
  const auto hand = player->GetEquipSlot(0);
  hand->EquipPrimary(Resources::Load<WeaponItem>("weapons/cicada"));
  Take("gadgets/moth");
  Use();
  Fire(3);
  const auto cloak = CloakField::Current();
  world.Run(cloak->rearmDelay + 0.2f);
  ASSERT_TRUE(cloak->IsHiding());
  // Still charging while hidden, so the rest of the charge happens unseen. Once the cloak has
  // gone, the disc must show the full 1 and not the value it had when it vanished.
  ASSERT_LT(hand->ChargeFraction(), 0.9f);
  world.Run(cloak->duration);
  ASSERT_FALSE(cloak);
  MaterialPropertyBlock shown;
  hand->Model()->GetComponentInChildren<ChargeDisc>()->GetComponent<Renderer>()->GetPropertyBlock(
      shown);
  EXPECT_EQ(shown.GetFloat("charge"), 1);
}

TEST_F(Gadget, KeepsAllHarmOffForAWhile) {
  Take("gadgets/snail");
  Use();
  const auto blast = [&] {
    // A new bomb for each call, right where he is, so that distance can't be what saves him.
    const auto bomb = world.Create("Bomb", Position() + Vector3::Up)->AddComponent<Explosion>();
    bomb->damage = 2;
    world.Run(0.1f);
  };
  blast();
  EXPECT_EQ(player->HealthFraction(), 1);
  world.Run(5);
  blast();
  EXPECT_LT(player->HealthFraction(), 1);
}

TEST_F(Gadget, CallsMachinesAndBursts) {
  const auto machine = world.Create<TargetTracker>({0, 1, 80});
  world.Step();
  Take("gadgets/cuckoo");
  Use();
  world.Run(0.5f);
  const auto beacon = Object::FindObjectsOfType<AlarmBeacon>().at(0);
  // The call has to carry about 80 m within half a second, and it must draw the machine to the
  // beacon and not to the player.
  EXPECT_EQ(machine->target, beacon->gameObject);
  world.Run(beacon->lifetime);
  EXPECT_FALSE(beacon);
}

/// Its blast alone reaches 8 m, and Darts keep farther away from whom they hunt.
TEST_F(Gadget, BurstsAmongWhatFlies) {
  Take("gadgets/cuckoo");
  Use();
  world.Run(3);
  const auto beacon = Object::FindObjectOfType<AlarmBeacon>();
  // 10 m aside and 2 m up are 10.2 m, more than the 8 m of the blast, so the burst needs something
  // besides to bring the dart down.
  const auto dart =
      world.Spawn("enemies/dart/dart", beacon->transform->Position() + Vector3(10, 2, 0));
  dart->GetComponent<TargetTracker>()->SetEnabled(false);  // and so it stays there
  world.Run(beacon->lifetime);
  EXPECT_FALSE(dart);
}

TEST_F(Gadget, TakesThePlayerToWhereItLies) {
  Take("gadgets/flea");
  // Aims above the wall, whose top is at 3 m. Its far side is at z = 8.1, so 8.3 below means that
  // he has arrived behind it.
  Aim({0, 12, 14});
  Box({0, 1.5f, 8}, {20, 3, 0.2f});
  Use();
  world.Run(4);
  EXPECT_LT(Position().z, 1);
  Use();
  world.Run(0.5f);
  EXPECT_GT(Position().z, 8.3f) << "over the wall";
  EXPECT_NEAR(Position().y, 0, 0.1f);
}

TEST_F(Gadget, TakesNobodyThroughACeiling) {
  Take("gadgets/flea");
  // Its underside is at y = 5 and its top at 5.4. The second press comes while the flea is up
  // there, and he has to end on the floor below and not on the roof.
  Box({0, 5.2f, 10}, {30, 0.4f, 30});
  Aim({0, 8, 4});
  Use();
  world.Run(0.35f);  // it is up there
  Use();
  world.Run(1);
  EXPECT_GT(Position().z, 3);
  EXPECT_NEAR(Position().y, 0, 0.2f);

  player->motor->SetPosition({0, 0.1f, -20});
  // Its underside is at 1 m and its top at 1.4 m, and it begins at z = -15. The aim at a height of
  // 0.9 m sends the flea in beneath it from z = -20.
  Box({0, 1.2f, -5}, {30, 0.4f, 20});  // room for it, but not for him
  Aim({0, 0.9f, -15});
  world.Run(1);
  Use();
  world.Run(3);
  Use();
  world.Run(1);
  EXPECT_GT(Position().z, -19);
  EXPECT_NEAR(Position().y, 0, 0.2f) << "he stands before it, not on top";
}

TEST_F(Gadget, CountsForAllToSee) {
  const auto charge = world.Create<CountdownCharge>();
  charge->countdown = 5;
  // The number is the time left, rounded to the nearest second: after 0.4 s 4.6 are left and show
  // as 5, after 0.6 s 4.4 show as 4, and after 4.6 s 0.4 show as 0.
  const std::pair<float, int> expected[] = {{0.4f, 5}, {0.6f, 4}, {1.4f, 4}, {1.6f, 3}, {4.6f, 0}};
  const float start = Time::time;
  for (const auto& [time, shown] : expected) {
    // Runs to a moment counted from start and not for a further length, so that rounding to whole
    // steps doesn't add up.
    world.Run(start + time - Time::time);
    EXPECT_EQ(charge->ShownSeconds(), shown) << time;
  }
}

TEST_F(Gadget, DivesOnTheNearestMachineThatIsSeen) {
  Take("gadgets/gannet");
  const auto unseen = world.Spawn("enemies/burr/burr", {0, 0, -12});
  // At about 23 m it is the farthest of the lot, and yet the one to be struck: the others are
  // behind him, behind the wall, in the floor, no machine at all or invulnerable.
  const auto near = world.Spawn("enemies/burr/burr", {7, 0, 22});
  const auto behindAWall = world.Spawn("enemies/burr/burr", {-7, 0, 16});
  const auto inTheFloor = world.Spawn("enemies/mole/mole", {2, 0, 15});
  inTheFloor->GetComponent<TargetTracker>()->SetEnabled(false);  // and so it stays there
  const auto thing = world.Spawn("props/bell", {1, 0, 14});
  const auto shut = world.Spawn("enemies/burr/burr", {-1, 0, 16});
  shut->GetComponent<DamageableBody>()->invulnerable = true;
  // Covers x from -9 to -3 at z = 12. The line from the middle to the machine at x = -7, z = 16
  // crosses there at x = -5.25.
  Box({-6, 3, 12}, {6, 6, 0.4f});
  Aim({0, 2, 30});
  Use();
  world.Run(5);
  EXPECT_FALSE(near);
  EXPECT_TRUE(thing);
  EXPECT_TRUE(unseen);
  EXPECT_TRUE(behindAWall);
}

TEST_F(Gadget, DivesOnWhomHeSeesAndNotIntoTheFloorBeforeHim) {
  // He stands on the floor or on the gallery, whose top is at y = 8, and looks down. In the first
  // case a look 30 degrees down sinks 4.6 m on the 8 m to the machine, so it meets the floor well
  // short of it; the gannet has to steer for the machine and not along his look.
  constexpr struct {
    float height, place, run, pitch, distance, rail;
  } kCases[] = {{0, 0, 0, 30, 8, 0},        {8, 0, 0, 38, 12, 0},    {8, 1.5f, 0, 72, 4.5f, 0},
                {8, 0.3f, 0, 20, 25, 0.9f}, {8, 1, 0, 40, 12, 1.1f}, {0, 0, 1, 30, 25, 0}};
  Box({0, 7.5f, -6}, {20, 1, 16});  // a gallery that ends 2 m before him
  const auto fence = Box({0, 0, 1.95f}, {20, 1, 0.1f});
  for (const auto& [height, place, run, pitch, distance, rail] : kCases) {
    // The fence is 1 m high, so its top is rail metres above the gallery; with 0 it is level with
    // the floor there and in nobody's way.
    fence->transform->SetPosition({0, 7.5f + rail, 1.95f});
    Take("gadgets/gannet");
    const auto near = world.Spawn("enemies/burr/burr", {0, 0, distance});
    player->motor->SetPosition({0, height + 0.1f, place});
    player->cameraRig->SnapRotation({pitch, 0});
    InputEvents::SetAction("MoveY", run);
    world.Run(0.2f);
    Use();
    world.Run(2);
    EXPECT_FALSE(near) << distance;
    EXPECT_GT(player->HealthFraction(), 0.9f) << distance;
  }
}

/// It burst on the Walker's sole, which nobody sees.
TEST_F(Gadget, FliesThroughWhatNoShotMeets) {
  const auto body =
      world.Spawn("enemies/gunner/gunner", {0, 0, 16})->GetComponent<DamageableBody>();
  body->health = body->maxHealth = 100;
  const auto sole = world.Create<SphereCollider>(body->transform->Position() + Vector3::Up);
  // A burst on the outside of this ball would happen up to 4 m from the gunner's middle; the check
  // below asks for more than 14 of his 100 points.
  sole->SetRadius(4);
  sole->gameObject->layer = Layer::Shell;
  Take("gadgets/gannet");
  Aim({0, 2, 16});
  Use();
  world.Run(4);
  EXPECT_LT(body->health, 86);
}

TEST_F(Gadget, IsNoGroundForWhoLetsItFlyInTheMiddleOfAJump) {
  Take("gadgets/gannet");
  // The steep look sends it off beneath his feet, where it could be taken for ground.
  player->cameraRig->SnapRotation({60, 0});
  Hold("Jump", 0.1f);
  Use();
  EXPECT_GT(Highest(0.5f), 1.3f);
}

TEST_F(Gadget, LeadsRoundCornersToWhatTheLevelIsAbout) {
  const auto first = world.Create<NavNode>({20, 2, 0}), second = world.Create<NavNode>({20, 2, 30});
  first->links = {second};
  second->links = {first};
  level->navNodes = {first, second};
  world.Spawn("props/sun", {0, 0, 30});
  Take("gadgets/pigeon");
  player->motor->SetPosition({18, 0.1f, 0});
  world.Run(0.2f);
  Use();
  const auto thread = Object::FindObjectOfType<ChainArcLine>();
  ASSERT_TRUE(thread);
  world.Run(0.6f);
  EXPECT_EQ(thread->Path(), NodePath::Nodes({first, second}));
  const auto& line = *thread->GetComponent<LineRenderer>();
  EXPECT_TRUE(line.enabled());
  // Both nodes are on the path, but the line skips the first while the second is in plain sight.
  EXPECT_GT(line.GetPosition(1).z, 29) << "nothing is in the way";
  // Reaches from x = -19.6 to 19.6. From x = 18 the second node is now hidden, while the way
  // between the nodes at x = 20 passes the edge by 0.4 m, so the line has to bend at the first
  // node, at z = 0.
  Box({0, 5, 15}, {39.2f, 30, 1});
  world.Run(2);
  EXPECT_NEAR(line.GetPosition(1).z, 0, 0.1f) << "round the wall";
  world.Run(13);
  EXPECT_FALSE(thread);
}

TEST_F(Gadget, LeadsToTheMachinesThatAreLeftOnceAllElseIsDone) {
  const auto sun = world.Spawn("props/sun", {0, 0, 30});
  const auto near = world.Spawn("enemies/mole/mole", {-12, 0, 0});
  const auto far = world.Spawn("enemies/mole/mole", {0, 0, -30});
  for (const auto& machine : {near, far})
    machine->GetComponent<TargetTracker>()->SetEnabled(false);  // and so it stays there
  Take("gadgets/pigeon");
  Use();
  const auto& line = *Object::FindObjectOfType<ChainArcLine>()->GetComponent<LineRenderer>();
  // Gives the thread a second to follow, then measures on the level from its end to the place.
  // Infinity stands for a line that isn't drawn, which is how the last check tells that no goal is
  // left.
  const auto distanceTo = [&](Vector3 place) {
    world.Run(1);
    const Vector3 end = line.GetPosition(line.positionCount() - 1);
    return line.enabled() ? SpatialMath::Flatten(end - place).Magnitude() : Mathf::kInfinity;
  };
  EXPECT_LT(distanceTo({0, 0, 30}), 3);
  // Each goal is removed to uncover the next: the sun comes first, then the machine at 12 m, then
  // the one at 30 m.
  Object::Destroy(sun);
  EXPECT_LT(distanceTo({-12, 0, 0}), 3);
  Object::Destroy(near);
  EXPECT_LT(distanceTo({0, 0, -30}), 3);
  Object::Destroy(far);
  EXPECT_EQ(distanceTo({}), Mathf::kInfinity);
}

/// Its nodes are made for what flies: the first of them may lie behind something that stands here.
TEST_F(Gadget, LeadsPastWhatStandsBeforeHim) {
  world.Spawn("props/sun", {0, 0, 30});
  Box({0, 3, 8}, {10, 6, 1});
  level->navNodes = {world.Create<NavNode>({0, 1, 1})};  // he is there
  const LineRenderer& line = LetPigeonLead(2);
  // Three points are his end, a single corner and the goal. Both stretches are then tried against
  // solid things, so the corner has to clear a wall 10 m wide and 6 m high.
  ASSERT_EQ(line.positionCount(), 3);
  const Vector3 eye = player->cameraRig->transform->Position(), corner = line.GetPosition(1);
  EXPECT_FALSE(Physics::Linecast(eye, corner, 1 << Layer::Solid));
  EXPECT_FALSE(Physics::Linecast(corner, line.GetPosition(2), 1 << Layer::Solid));
}

/// Nodes of halls that sleep are out of play, so these alone would lead him up or astray.
TEST_F(Gadget, LeadsFromDoorToDoorToWhatTheLevelIsAbout) {
  // Each hall is 40 m wide, so first meets aside at x = 20 and aside meets last at z = 20, just
  // where the two doors between them are put.
  const auto first = Hall({0, 10, 0}), aside = Hall({40, 10, 0}), last = Hall({40, 10, 40});
  const auto join = [&](Vector3 place, std::vector<Ref<Room>> rooms) {
    const auto door = world.Create<InteractableDevice>(place);
    door->rooms = std::move(rooms);
    // As a child of the door the box belongs to it: the line has to run through the closed doors,
    // solid as they are.
    Box(place, {4, 8, 4})->transform->SetParent(door->transform);  // it is closed
  };
  level->navNodes = {world.Create<NavNode>({-5, 4, 5})};  // behind him
  join({20, 4, 0}, {first, aside});
  join({40, 4, 20}, {aside, last});
  // A door that joins the first hall to nothing; the line must make no corner of it.
  join({0, 4, -20}, {first});
  world.Spawn("props/sun", {50, 0, 50});
  const LineRenderer& line = LetPigeonLead(0.2f);
  ASSERT_EQ(line.positionCount(), 4);
  EXPECT_EQ(line.GetPosition(1), Vector3(20, 4, 0));
  EXPECT_EQ(line.GetPosition(2), Vector3(40, 4, 20));
  player->motor->SetPosition({19, 0.1f, 0});
  world.Run(2);
  EXPECT_EQ(line.positionCount(), 3) << "he stands in the first door";
}

TEST_F(Gadget, LeadsUpStairsToADoorAboveHim) {
  const auto door = world.Create<InteractableDevice>({-4, 13.8f, 16});
  door->rooms = {Hall({0, 10, 0}), Hall({0, 10, 40})};
  Box({-4, 9.5f, 16}, {8, 1, 8});
  // The top of each step is at half a metre times its number, so the stairs climb from x = 20
  // towards 0 and step 20 ends at y = 10, level with the landing above.
  for (int step = 1; step <= 20; ++step) Box({20.f - step, step * 0.25f, 16}, {1, step * 0.5f, 4});
  world.Spawn("props/sun", {0, 10, 50});
  const LineRenderer& line = LetPigeonLead(2);
  const auto leadsUpStairs = [&] {
    float steepest = 0;
    // Leaves out the first stretch and the last two, which may be steep at his end and at the
    // door. way.y over the length is the sine of the climb: these stairs make 0.45, and 0.7 is
    // about 44 degrees.
    for (int i = 2; i < line.positionCount() - 2; ++i) {
      const Vector3 way = line.GetPosition(i) - line.GetPosition(i - 1);
      steepest = Mathf::Max(steepest, way.y / way.Magnitude());
    }
    return line.positionCount() > 8 && steepest < 0.7f;
  };
  EXPECT_TRUE(leadsUpStairs());
  // In the air and away from the foot of the stairs; the thread has to find them again and not
  // rise straight to the door.
  player->motor->SetPosition({0, 5, -10});
  world.Run(2);
  EXPECT_TRUE(leadsUpStairs()) << "after a leap";
}

TEST_F(Gadget, BeginsAboveTheStepsBeforeHim) {
  world.Spawn("props/sun", {0, 20, 40});
  // Eight steps 0.7 m deep whose tops rise by 0.6 m each, the first beginning at z = 1.05, right
  // before him. A line that began at a fixed spot ahead of him could start inside one.
  for (int i = 1; i <= 8; ++i) Box({0, i * 0.3f, i * 0.7f + 0.7f}, {6, i * 0.6f, 0.7f});
  const Vector3 begin = LetPigeonLead(2).GetPosition(0);
  EXPECT_FALSE(Physics::CheckSphere(begin, 0.1f, 1 << Layer::Solid));
}

TEST_F(Gadget, LeadsBackPastHimBelowHisEyes) {
  world.Spawn("props/sun", {0, 0, 0});
  const LineRenderer& line = LetPigeonLead(1);
  // The goal lies once near the floor and once at 4 m, so the line comes to him from low down and
  // from high up.
  for (const float height : {0.1f, 4.f}) {
    player->motor->SetPosition({0, 0.1f, 8});
    Object::FindObjectOfType<WorldItem>()->transform->SetPosition({0, height, 0});
    world.Run(2);
    const Vector3 eye = player->cameraRig->transform->Position();
    // Each stretch is tried at every hundredth of its length, since its ends may be far from his
    // eye while its middle passes right through it.
    for (int i = 1; i < line.positionCount(); ++i)
      for (float part = 0; part <= 1; part += 0.01f)
        ASSERT_GT(Vector3::Distance(
                      Vector3::Lerp(line.GetPosition(i - 1), line.GetPosition(i), part), eye),
                  0.6f);
  }
}

TEST_F(Gadget, LeadsWhoeverFliesOutsideRoundAHallToItsDoor) {
  // A solid block from z = 41 to 79 with its door on the far side, at 80. He flies at z = 10, so
  // the straight way to the door would lead right through it.
  const auto hall = Box({0, 20, 60}, {40, 40, 38})->gameObject->AddComponent<Room>();
  hall->volume = hall->GetComponent<Collider>();
  const auto door = world.Create<InteractableDevice>({0, 20, 80});
  door->deviceType = InteractableDevice::Type::WayOut;
  door->rooms = {hall};
  level->levelRooms = {hall};
  level->navNodes = {world.Create<NavNode>({0, 2, -20})};  // of the hall that he has left
  world.Spawn("props/sun", {0, 10, 60});
  Take("gadgets/pigeon");
  Use();
  player->SetActiveState(true);
  player->motor->SetPosition({0, 20, 10});
  world.Run(3);
  const auto& line = *Object::FindObjectOfType<ChainArcLine>()->GetComponent<LineRenderer>();
  // The point before the last has to be the door. The stretch after it goes into the solid hall to
  // the sun and is left out of the check below.
  const int end = line.positionCount() - 2;
  ASSERT_GE(end, 2);
  EXPECT_EQ(line.GetPosition(end), Vector3(0, 20, 80));
  for (int i = 1; i <= end; ++i)
    EXPECT_FALSE(Physics::Linecast(line.GetPosition(i - 1), line.GetPosition(i), 1 << Layer::Solid))
        << i;
}

/// Seen from inside it went on through whatever halls lie between.
TEST_F(Gadget, LeadsOutOfTheDoorWhereTheWayGoesOnOutside) {
  // Two halls around z = 0 and 200 with 160 m of open space between them. The sun is in the
  // second, so he has to leave the first by its way out at z = 20.
  for (const float z : {0.f, 200.f}) {
    const auto exit = world.Create<InteractableDevice>({0, 4, z + 20});
    exit->deviceType = InteractableDevice::Type::WayOut;
    exit->rooms = {Hall({0, 10, z})};
  }
  world.Spawn("props/sun", {0, 0, 200});
  Take("gadgets/pigeon");
  Use();
  world.Run(1);
  const auto& line = *Object::FindObjectOfType<ChainArcLine>()->GetComponent<LineRenderer>();
  ASSERT_EQ(line.positionCount(), 3);
  EXPECT_EQ(line.GetPosition(1), Vector3(0, 4, 20));
  // 15 m straight out from the door, and not the sun, which is 180 m on from there.
  EXPECT_EQ(line.GetPosition(2), Vector3(0, 4, 35));
}

TEST_F(Gadget, ForFiveSecondsNothingHurtsHim) {
  // Sends a bullet at him from 8 m away. The last check of the test shows that 0.2 s are enough
  // for it to arrive.
  const auto isHurt = [&] {
    const float before = player->damageHandler->health;
    world.Spawn("enemies/sweeper/bullet", Position() + Vector3(0, 1.2f, 8),
                Quaternion::Euler(0, 180, 0));
    world.Run(0.2f);
    return player->damageHandler->health < before;
  };
  Take("gadgets/snail");
  Use();
  const float whole = player->damageHandler->health;
  // Dropped from 30 m while he is protected, so the landing is covered as well.
  player->motor->SetPosition({0, 30, 0});
  world.Run(3);
  EXPECT_EQ(player->damageHandler->health, whole) << "after a fall";
  EXPECT_FALSE(isHurt());
  // With the 3 s of the fall and the 0.2 s of the first bullet, more than 6 s have passed since
  // the use, so the five are over.
  world.Run(3);
  EXPECT_TRUE(isHurt());
}

}  // namespace
}  // namespace halvorn
