/*
 * Breaks the world's props and checks what is peculiar to each: which part of a lock has to go
 * first, where a hopping body comes down, where coins and drops end up, and how far a bell's
 * stroke reaches. Put sets an item at z = 12 and steps the world once; a test then shoots the item
 * with the weapon from the fixture, or calls Kill on its body to skip the fight. The outcome needs
 * world time to show, so a Step or Run stands between such an act and its checks.
 */
#include "engine/physics/Physics.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/pickups/Pickups.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/world/items/ItemProps.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// What a level is about often takes more than a few shots.
class ItemTricks : public Arena {
 protected:
  ItemTricks() { player->AcquireItem(Resources::Load<WeaponItem>("weapons/finch")); }

  Ref<WorldItem> Put(std::string_view prefab) {
    const auto item = world.Spawn(prefab, {0, 0, 12})->GetComponent<WorldItem>();
    world.Step();
    return item;
  }
  // Takes a Component, so that a bolt can be passed by its Transform. The Ref turns false once its
  // target is destroyed, which ends the loop early; a target that can't be hurt takes all 20
  // bursts.
  void Shoot(Ref<Component> body) {
    for (int i = 0; i < 20 && body; ++i) {
      Aim(body->transform->Position());
      Fire(0.3f);
    }
  }
};

TEST_F(ItemTricks, ALockLosesABoltFirst) {
  const auto lock = Put("props/lock");
  const auto ring = lock->transform->Find("Life/Frame")->gameObject;
  // With both bolts in place all 20 bursts must leave the body full, and the ring stays hidden.
  Shoot(lock->mainBody);
  EXPECT_TRUE(lock->mainBody->IsFull());
  EXPECT_FALSE(ring->activeSelf());
  Shoot(lock->transform->Find("Left bolt"));
  Aim(lock->mainBody->transform->Position());
  // One burst only: the body must be hurt but still be there, as its ring is looked at next.
  Fire(0.3f);
  EXPECT_FALSE(lock->mainBody->IsFull());
  EXPECT_TRUE(ring->activeSelf()) << "it shows how much is left";
  Shoot(lock->mainBody);
  // The right bolt was never shot, so the item must not wait for it.
  EXPECT_FALSE(lock) << "the other bolt goes with it";
}

TEST_F(ItemTricks, ALockLosesItsBoltsToABlastAtItsFoot) {
  const auto lock = Put("props/lock");
  ASSERT_FALSE(lock->mainBody->CanTakeHit());
  // The burst goes off 1 before the lock and near the floor, and still has to reach the bolts on
  // both sides.
  world.Spawn("gadgets/devices/burst", {0, 0.4f, 11});
  world.Run(0.2f);
  for (const char* bolt : {"Left bolt", "Right bolt"}) EXPECT_FALSE(lock->transform->Find(bolt));
  EXPECT_TRUE(lock->mainBody->CanTakeHit());
}

TEST_F(ItemTricks, RoundOnesAreHitWhereTheyAreSeen) {
  for (const auto& [prefab, radius] :
       {std::pair("props/sun", 1.7f), {"props/double", 1.25f}, {"props/lock", 1.45f}}) {
    const auto item = Put(prefab);
    const Vector3 middle = item->mainBody->transform->Position();
    // Each shape is tried just inside and just outside its radius: the sun must be hit at 1.6 and
    // missed at 2.0.
    for (const float aside : {radius - 0.1f, radius + 0.3f}) {
      // The diagonal tells a round collider from a square one. A square around the sun would reach
      // 1.7 * 1.41 = 2.4 this way, and so be hit at 2.0, too.
      const Vector3 corner = middle + Vector3(1, 1, 0).Normalized() * aside;
      const bool isHit(Physics::Linecast(corner + Vector3::Back * 3, corner));
      EXPECT_EQ(isHit, aside < radius) << prefab;
    }
    // The next shape is put at the same place and must not be hidden by this one.
    Object::Destroy(Ref<Object>(item->gameObject));
  }
}

TEST_F(ItemTricks, ACricketHopsFromPlaceToPlace) {
  // It fills the heights from 4 to 10, so a body that lands inside it shows a y of 4 or more
  // below.
  Box({0, 7, 12}, {8, 6, 8});  // around the highest place
  const Ref<Transform> body = Put("props/cricket")->mainBody->transform;
  Vector3 last = body->Position();
  const auto hopper = body->GetComponent<HoppingProp>();
  for (int hop = 0; hop < 8; ++hop) {
    // The first six hops shrink and grow over 0.16 s, the last two take no time; both kinds must
    // end at full scale.
    hopper->scaleTime = hop < 6 ? 0.16f : 0;  // and at once
    world.Run(2.6f);
    EXPECT_LT(body->Position().y, 4) << "it sits in something";
    EXPECT_GT(Vector3::Distance(body->Position(), last), 1);
    EXPECT_EQ(body->LocalScale(), Vector3::One);
    last = body->Position();
  }
  hopper->scaleTime = 0.16f;
  // Stops in the middle of a hop, when the body is less than half its size. The limit of 200
  // frames makes a body that never shrinks fail at the next line instead of running on.
  for (int frame = 0; frame < 200 && body->LocalScale().x > 0.5f; ++frame) world.Step();
  ASSERT_LT(body->LocalScale().x, 0.5f);
  // Something that joins the body while it is small must have its usual size when the body has
  // grown back. LossyScale is checked for that, since it takes in the parent's scale.
  const auto stuck = world.Create<Transform>();
  stuck->SetParent(body);
  // The fall cuts into the unfinished hop, which must not leave the body small.
  body->GetComponent<StunnableBody>()->FallAtLevelEnd();
  world.Run(4);
  EXPECT_EQ(body->LocalScale(), Vector3::One) << "it is seen to rest";
  EXPECT_NEAR(stuck->LossyScale().x, 1, 0.01f);
}

TEST_F(ItemTricks, TheirCoinsLieWhereTheyBreak) {
  // Removes the coins it has checked, so that a second call sees only those of the second item. A
  // failed ASSERT leaves just this lambda, and the test goes on.
  const auto expectCoinsAt = [&](Vector3 place) {
    world.Step();
    world.Step();
    const auto coins = Object::FindObjectsOfType<TokenPickup>();
    ASSERT_FALSE(coins.empty());
    for (TokenPickup& coin : Alive(coins)) {
      EXPECT_LT(Vector3::Distance(coin.transform->Position(), place), 1);
      Object::Destroy(coin.gameObject);
    }
  };
  const auto cricket = Put("props/cricket")->mainBody;
  // The loop below waits until the cricket is at least 1 away from here. Coins dropped at its
  // first place would then miss the limit of less than 1.
  const Vector3 before = cricket->transform->Position();
  while (Vector3::Distance(cricket->transform->Position(), before) < 1) world.Step();
  const Vector3 place = cricket->transform->Position();
  cricket->Kill();
  expectCoinsAt(place);

  const auto lock = Put("props/lock");
  lock->transform->Find("Left bolt")->GetComponent<DamageableBody>()->Kill();
  world.Step();
  lock->transform->SetPosition({0, 0, 60});  // a Carousel has turned
  world.Step();
  // Read before Kill, since the body may be gone afterwards. Coins at the lock's old place would
  // lie 48 away.
  const Vector3 there = lock->mainBody->transform->Position();
  lock->mainBody->Kill();
  expectCoinsAt(there);
}

TEST_F(ItemTricks, TheirDropsLieBesideWhatIsLeftOfThem) {
  world.Create<SaveManager>();
  // Each difficulty is changed, so it doesn't matter which one is in force.
  for (DifficultyLevel& level : ContentRollSettings::Instance()->difficulties)
    level.bonusChance = 2;  // always
  for (const char* item : {"props/drum", "props/bell", "props/cricket"}) {
    Put(item)->mainBody->Kill();
    world.Run(4);
    const auto drop = Object::FindObjectOfType<HealPickup>();
    ASSERT_TRUE(drop) << item;
    // Measured from where Put has set the item; it is killed at once, before the cricket can hop
    // away.
    const Vector3 way = drop->transform->Position() - Vector3(0, 0, 12);
    // Height is left out here, or a drop floating right above the remains would pass. The next
    // line wants it between 0 and 0.4, near the floor.
    EXPECT_GT(std::hypot(way.x, way.z), 1) << item;
    EXPECT_NEAR(way.y, 0.2f, 0.2f) << item;
    Object::Destroy(drop->gameObject);
  }
}

TEST_F(ItemTricks, ABellThrowsAllAwayThatStandsByIt) {
  const auto bell = Put("props/bell");
  const auto gunner =
      world.Spawn("enemies/gunner/gunner", {4, 0, 12})->GetComponent<StunnableBody>();
  // He stands 4 before the bell, and the gunner 4 beside it. The stroke has to push him from z = 8
  // to below 7.
  player->motor->SetPosition({0, 0.1f, 8});
  world.Run(0.5f);
  bell->mainBody->Kill();
  world.Run(0.8f);
  EXPECT_LT(Position().z, 7);
  EXPECT_TRUE(gunner->isStunned);
  world.Run(1);
  // The stroke's own object must be gone 1.8 s after the bell broke.
  EXPECT_FALSE(GameObject::Find("Toll(Clone)"));
}

TEST_F(ItemTricks, TheStrokeOfABellEndsAtAWall) {
  const auto bell = Put("props/bell");
  // The wall fills z from 9.7 to 10.3, between the bell at 12 and the player at 8, and is too wide
  // and high for him to be reached around it. The timing is that of the test above, where he is
  // thrown.
  Box({0, 4, 10}, {40, 8, 0.6f});
  player->motor->SetPosition({0, 0.1f, 8});
  world.Run(0.5f);
  bell->mainBody->Kill();
  world.Run(0.8f);
  EXPECT_NEAR(Position().z, 8, 0.1f);
}

}  // namespace
}  // namespace halvorn
