/*
 * Checks the things a player collects: what they do when touched, when they refuse, how they
 * return and how their effects end. Tests either build a bare pickup with Make or spawn a finished
 * prop, move the player onto it with GoTo and compare health, currency, time scale or speed.
 * Several effects outlast the touch, so the tests run the world on and also cut them short by
 * pause, death, victory, destruction or a sleeping room. Time scale is shared by the whole game,
 * and a good part of the checks is about giving it back.
 */
#include "halvorn/combat/pickups/Pickups.h"

#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Renderer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/effects/movers/Followers.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/panels/TimedEffectRunner.h"
#include "halvorn/lighting/film/ColourCurvesEffect.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/start/PauseController.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Pickups : public Arena {
 protected:
  // Puts the pickup on a bare sphere of one metre radius without a rigid body, so it stays where
  // it is made. Respawn time and messages are set by the test afterwards.
  template <class Pickup>
  Ref<Pickup> Make(Vector3 place) {
    const auto volume = world.Create<SphereCollider>(place);
    volume->SetRadius(1);
    return volume->gameObject->template AddComponent<Pickup>();
  }
  // Sets him down there directly, so he touches nothing on the way. The short run lets the overlap
  // be noticed before the test looks.
  void GoTo(float z) {
    player->motor->SetPosition({0, 0.1f, z});
    world.Run(0.2f);
  }
  /// How much of the colours of slow time he sees.
  static float SlowColours() {
    // A camera without the effect counts as showing none of the colours.
    const auto colours = Camera::main()->GetComponent<ColourLookupEffect>();
    return colours ? colours->amount : 0;
  }
};

TEST_F(Pickups, HealWhoNeedsItAndComeBack) {
  const auto heal = Make<HealPickup>({0, 1, 20});
  heal->respawnTime = 2;
  // A reference, so the assignments below change the player's own health.
  float& health = player->damageHandler->health;
  player->damageHandler->maxHealth = health = 10;
  GoTo(20);
  EXPECT_FALSE(heal->IsTaken()) << "he was well";
  // The pickup heals by 1, as the step from 5 to 6 further down shows, but here it stops at the
  // maximum: 9.5 becomes 10, not 10.5. He hasn't moved, so it must keep checking whoever stands in
  // it.
  health = 9.5f;
  world.Run(0.1f);
  EXPECT_EQ(health, 10) << "and has waited there";
  EXPECT_FALSE(heal->gameObject->activeSelf());
  GoTo(0);
  world.Run(2);
  EXPECT_TRUE(heal->gameObject->activeSelf());

  // With no respawn time the pickup is destroyed when taken, whereas before it was only
  // deactivated.
  heal->respawnTime = 0;
  health = 5;
  GoTo(20);
  EXPECT_EQ(health, 6);
  EXPECT_FALSE(heal) << "for good";
}

TEST_F(Pickups, TellOnceWhoeverStandsThereAndFiresThatHeIsWell) {
  world.Spawn("hud/hud");
  const auto heal = Make<HealPickup>({0, 1, 0});
  heal->refusedMessage = "You are well";
  player->GetEquipSlot(0)->Equip(Resources::Load<WeaponItem>("weapons/cicada"));
  LogCapture log;
  const auto timesTold = [&] {
    return std::ranges::count(log.Lines(), "Notice: You are well", &LogCapture::Line::text);
  };
  Fire(1);
  world.Run(1);
  EXPECT_EQ(timesTold(), 1) << "its casings have fallen through it";
  // Leaving and coming back counts as a new visit, so he is told a second time.
  GoTo(20);
  GoTo(0);
  EXPECT_EQ(timesTold(), 2);
}

TEST_F(Pickups, ComeBackAsTheyWereThoughTakenAsTheyRoll) {
  const auto heal = Make<HealPickup>({0, 1, 20});
  heal->respawnTime = 1;
  heal->GetComponent<SphereCollider>()->SetRadius(0.3f);
  const auto body = heal->gameObject->AddComponent<Rigidbody>();
  body->useGravity = false;
  world.Step();
  player->damageHandler->health = 5;
  // At 30 m/s it covers the 20 m to him in about two thirds of a second and is taken on the way.
  body->SetVelocity({0, 0, -30});
  body->SetAngularVelocity({3, 0, 0});
  world.Run(1);
  ASSERT_EQ(player->damageHandler->health, 6);
  world.Run(1.5f);
  EXPECT_TRUE(heal->gameObject->activeSelf());
  // It returns roughly a second after it was taken, which leaves most of another second before
  // this check. Any speed or spin kept from before would have carried it off its starting place by
  // then.
  EXPECT_EQ(heal->transform->Position(), Vector3(0, 1, 20));
  EXPECT_EQ(heal->transform->Rotation(), Quaternion::Identity);
}

/// A shot or a broken plate may leave one.
TEST_F(Pickups, CanBeTakenEachTimeThoughTheyComeFromAPool) {
  const auto drop = Resources::Load<GameObject>("props/drop");
  // Each round takes one drop and must gain exactly one point. A drop reused from the pool that
  // still believed itself taken would fail from the second round on.
  for (const float health : {6, 7, 8}) {
    ObjectPool::SpawnAt(drop, {0, 0.3f, 20}, Quaternion::Identity);
    player->damageHandler->health = health - 1;
    GoTo(20);
    EXPECT_EQ(player->damageHandler->health, health);
    GoTo(0);
  }
}

TEST_F(Pickups, SlowTheTimeWhileTheyAreAway) {
  const auto slow = Make<SlowMotionPickup>({0, 1, 20});
  slow->respawnTime = 1;
  TimeScaleUtility::SetTimeScale(0.5f);
  world.Run(1);
  EXPECT_EQ(Time::timeScale, 0.5f) << "somebody else wants it to be slow";
  // He stands right on it, but it isn't used up while the time scale is already changed by
  // something else.
  GoTo(20);
  EXPECT_FALSE(slow->IsTaken());
  TimeScaleUtility::SetTimeScale(1);
  GoTo(0);
  GoTo(20);
  GoTo(0);
  world.Run(2);
  EXPECT_FLOAT_EQ(Time::timeScale, 0.2f);
  // Ending the pause must bring back the slow time that was there before it, not the normal speed.
  PauseController::Instance()->AddPauser(slow);
  PauseController::Instance()->RemovePauser(slow);
  EXPECT_FLOAT_EQ(Time::timeScale, 0.2f) << "a pause doesn't end it";
  world.Run(12);
  EXPECT_EQ(Time::timeScale, 1);

  GoTo(20);
  world.Run(1);
  ASSERT_LT(Time::timeScale, 1);
  // The pickup is destroyed in the middle of its effect, so it has to restore the time scale as it
  // goes.
  Object::Destroy(Ref<Object>(slow->gameObject));
  world.Step();
  EXPECT_EQ(Time::timeScale, 1) << "the level it lay in is gone";

  Make<SlowMotionPickup>({0, 1, 30})->respawnTime = 1;
  GoTo(30);
  ASSERT_LT(Time::timeScale, 1);
  level->levelCleared = true;
  world.Run(1);
  EXPECT_EQ(Time::timeScale, 1);
}

/// Or he would lie there for seven seconds before he is told, and a victory would drag on.
TEST_F(Pickups, SlowTheTimeForNobodyWhoHasDiedOrWon) {
  // Death comes first because it is undone at the end of its round. The cleared level is never
  // reset and would spoil a round after it.
  const std::function<void()> ends[] = {[this] { player->hub->Dead.TryActivate(); },
                                        [this] { level->levelCleared = true; }};
  for (const auto& end : ends) {
    const auto hourglass = world.Spawn("props/hourglass", {0, 0, 20});
    GoTo(20);
    GoTo(0);
    world.Run(3);
    EXPECT_LT(Time::timeScale, 0.4f);
    end();
    world.Run(2);
    EXPECT_GT(Time::timeScale, 0.9f);
    EXPECT_EQ(SlowColours(), 0);
    player->hub->Dead.Deactivate();
    Object::DestroyImmediate(hourglass);
  }
}

TEST_F(Pickups, ShowTheWorldInOtherColoursAsLongAsTimeIsSlow) {
  const auto hourglass = world.Spawn("props/hourglass", {0, 0, 20})->transform;
  GoTo(20);
  EXPECT_FALSE(hourglass->Find("Thing")->GetComponent<Renderer>()->enabled());
  GoTo(0);
  world.Run(1);
  // Seven checks, one second apart, show that speed and colours hold together throughout and don't
  // fade early.
  for (int second = 1; second < 8; ++second, world.Run(1)) {
    EXPECT_LT(Time::timeScale, 0.4f) << second;
    EXPECT_EQ(SlowColours(), 1) << second;
  }
  world.Run(6);
  EXPECT_EQ(Time::timeScale, 1);
  EXPECT_EQ(SlowColours(), 0);
}

TEST_F(Pickups, SlowTheTimeNoLongerThoughTheirRoomSleeps) {
  const auto slow = Make<SlowMotionPickup>({0, 1, 20});
  slow->respawnTime = 1;
  const auto room = world.Create("Room");
  slow->transform->SetParent(room->transform);
  GoTo(20);
  ASSERT_LT(Time::timeScale, 1);
  // The pickup sleeps with its room from here on, so the end of the slow time can't depend on the
  // pickup being updated.
  room->SetActive(false);
  world.Run(12);
  EXPECT_EQ(Time::timeScale, 1);
}

TEST_F(Pickups, PayWhoTakesACoin) {
  world.Create<SaveFiles>();
  const auto saves = world.Create<SaveManager>();
  world.Spawn("props/coins", {0, 0, 20});
  const int before = saves->profile.currency;
  // GoTo jumps, so he stops at every metre along the row to touch the coins that lie between z 20
  // and 25.
  for (const float z : {20, 21, 22, 23, 24, 25}) GoTo(z);
  EXPECT_EQ(saves->profile.currency, before + 4);
}

TEST_F(Pickups, SettleWhereTheyFall) {
  const auto drop = world.Spawn("props/drop", {0, 3, 20});
  world.Run(6);
  const Vector3 place = drop->transform->Position();
  EXPECT_LT(place.y, 1);
  player->damageHandler->health = 5;
  // He goes to where the drop came to rest, since it may have rolled away from where it was
  // dropped.
  player->motor->SetPosition(place);
  world.Run(0.2f);
  EXPECT_GT(player->damageHandler->health, 5);
}

TEST_F(Pickups, FallOnWhenWhatTheyLieOnBreaks) {
  const auto crate = world.Spawn("props/crate", {0, 0.6f, 20});
  const auto drop = world.Spawn("props/drop", {0, 2.5f, 20});
  world.Run(5);
  // The crate's top is 1.2 m high, so the drop is shown to lie on it before the crate is broken.
  EXPECT_GT(drop->transform->Position().y, 1.2f);
  crate->GetComponent<DamageableBody>()->Kill();
  world.Run(3);
  EXPECT_LT(drop->transform->Position().y, 0.4f);
}

TEST_F(Pickups, HideNoFightAsTheyFlyToHim) {
  const auto coins =
      world.Spawn("props/spill", {0, 1.6f, 2})->GetComponentsInChildren<PlayerMagnet>();
  ASSERT_EQ(coins.size(), 3u);
  const Transform& eye = *player->cameraRig->transform;
  float widest = 0;  // for each metre of distance
  for (int frame = 0; frame < 40; ++frame, world.Step())
    for (const PlayerMagnet& coin : Alive(coins)) {
      const Bounds seen = coin.GetComponentInChildren<Renderer>()->bounds();
      // The width divided by the distance tells how large a coin looks: 0.2 m wide and 1 m away
      // gives 0.2. Coins behind the eye are left out, as he can't see them.
      if (eye.InverseTransformPoint(seen.center).z > 0)
        widest = std::max(widest, seen.Size().x / Vector3::Distance(eye.Position(), seen.center));
    }
  EXPECT_LT(widest, 0.3f);
  // Without this lower bound the test would also pass if no coin had ever come before his eye.
  EXPECT_GT(widest, 0.1f);
}

/// The last machine pays as the level ends.
TEST_F(Pickups, ComeToWhoeverHasWon) {
  constexpr float kFinale = 1.2f;  // seconds of the game's own time
  // The wall stands between him and the coins, and one of them lies still while the other is in
  // the air. Neither may keep them from reaching him.
  Box({0, 5, 20}, {20, 10, 1});
  const auto lies = world.Spawn("props/loose-coin", {3, 1, 45});
  world.Run(3);
  const auto flies = world.Spawn("props/loose-coin", {-3, 12, 45});
  world.Run(0.2f);
  level->levelCleared = true;
  const auto saves = world.Create<SaveManager>();
  // Both coins are the same prop, so each is worth 3. The sum is only returned here, and the
  // profile must still be at 0 once they have arrived.
  EXPECT_EQ(TokenPickup::PayAhead(), 6) << "for both";
  world.Run(kFinale);
  EXPECT_FALSE(lies);
  EXPECT_FALSE(flies);
  EXPECT_EQ(saves->profile.currency, 0) << "nor are they paid for twice";
}

TEST_F(Pickups, FallWhenWhoDrewThemHasLeaptOn) {
  const auto coin = world.Spawn("props/loose-coin", {0, 1, 30});
  world.Run(4);
  float highest = 0;
  // He passes over the coin at a height of 3.4 m, 0.3 m further with each step, so that it is
  // drawn upwards but can't catch him.
  for (float z = 20; z < 45; z += 0.3f) {
    player->motor->SetPosition({0, 3.4f, z});
    world.Step();
    ASSERT_TRUE(coin) << "he is too quick for it";
    highest = std::max(highest, coin->transform->Position().y);
  }
  // This shows that the coin did leave the floor. Otherwise its lying there at the end would prove
  // nothing.
  EXPECT_GT(highest, 1);
  world.Run(2);
  EXPECT_LT(coin->transform->Position().y, 0.4f);
}

TEST_F(Pickups, LastAsLongAsTheSecondOne) {
  for (const float z : {20, 40}) world.Spawn("props/feather", {0, 0, z});
  // The distance along z that he walks in one second, which makes the runs with and without a
  // feather comparable.
  const auto speed = [this] {
    const float from = Position().z;
    Walk(1);
    return Position().z - from;
  };
  const float plain = speed();
  GoTo(20);
  world.Run(8);
  GoTo(40);
  // The first feather was taken some 14 seconds ago by now and the second some 6. The end of the
  // first must not take the speed of the second with it.
  world.Run(6);
  EXPECT_GT(speed(), plain * 1.3f) << "the first has run out by now";
  world.Run(6);
  EXPECT_LT(speed(), plain * 1.2f);
}

TEST_F(Pickups, ShowHowLongTheyLast) {
  world.Spawn("hud/hud");
  const Transform& shown = *HudManager::Instance()->timedEffectHost->transform;
  world.Spawn("props/feather", {0, 0, 20});
  GoTo(20);
  GoTo(0);
  world.Run(10);
  EXPECT_EQ(shown.ChildCount(), 1);
  // Ten seconds after the feather its display is still there, and after thirteen it has to be gone
  // from the host.
  world.Run(3);
  EXPECT_EQ(shown.ChildCount(), 0);
}

}  // namespace
}  // namespace halvorn
