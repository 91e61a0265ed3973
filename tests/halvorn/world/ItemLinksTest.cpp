/*
 * Plays out how the items of a level act on one another: they tie, guard, bring back, replace and
 * shuffle each other, and captions explain it. Put places an item together with its spawn point;
 * the items then find each other through the level. So the tests let the world run a moment after
 * placing them, take or hit one, and look at what became of the rest in the level's lists, in
 * positions and in what is left standing around.
 */
#include "halvorn/world/items/ItemLinks.h"

#include <algorithm>
#include <set>

#include "engine/audio/AudioSource.h"
#include "engine/graphics/shapes/LineRenderer.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/bodies/spots/SpawnPoints.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/enemies/spawners/RandomPrefabSpawner.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/world/devices/InteractableDevice.h"
#include "halvorn/world/items/ItemRestorer.h"
#include "halvorn/world/items/ItemShuffler.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class ItemLinks : public Arena {
 protected:
  ItemLinks() {
    world.Create<LevelAlertManager>();
    level->musicStarted = true;
  }
  // Places an item as a level would have it. The prefab is kept so that a copy can be made later,
  // and the point's count of 1 marks it as occupied. All stand at z 60, so the tests can tell
  // places apart by x alone.
  Ref<WorldItem> Put(std::string_view prefab, float x) {
    const auto point = world.Create<ItemSpawnPoint>({x, 0, 60});
    const auto item = world.Spawn(prefab, {x, 0, 60})->GetComponent<WorldItem>();
    item->respawnPrefab = Resources::Load<GameObject>(prefab);
    item->spawnPoint = point;
    point->count = 1;
    return item;
  }
};

TEST_F(ItemLinks, TieOthersAndReplaceWhatIsTaken) {
  const auto sun = Put("props/sun", 0), bell = Put("props/bell", 10), lock = Put("props/lock", 20);
  const auto web = Put("props/web", 30);
  world.Run(0.2f);
  const auto tethers = web->GetComponent<TetherLineSet>();
  // Three others could be tied, but there are two threads. One goes to the sun, and the web
  // doesn't tie itself.
  EXPECT_EQ(tethers->TetherCount(), 2);
  EXPECT_EQ(sun->tetherSet, tethers) << "what the level is about comes first";
  EXPECT_FALSE(web->tetherSet);
  const auto threads = [](const Ref<WorldItem>& on) {
    return on->GetComponentsInChildren<LineRenderer>().size();
  };
  EXPECT_EQ(threads(sun), 1u) << "he has to see it before he shoots";
  for (const auto& line : web->GetComponentsInChildren<LineRenderer>())
    EXPECT_NEAR(line->GetPosition(0).y, 490, 1) << "the map shows nothing that lies lower";
  sun->Collect();
  // With the sun gone its thread passes on, so both of the others are tied now.
  EXPECT_EQ(tethers->TetherCount(), 2);
  EXPECT_TRUE(bell->tetherSet && lock->tetherSet);
  Put("props/double", 40);
  web->Collect();  // and is back at once
  // The returned web is a new object. It needs this step to tie the others, whose tetherSet must
  // then point to it and no longer to the one that was taken.
  world.Step();
  const auto back = level->ItemsOf(WorldItemKind::Tethers).at(0)->GetComponent<TetherLineSet>();
  EXPECT_TRUE(bell->tetherSet == back && lock->tetherSet == back) << "though there is no sun";
  EXPECT_EQ(threads(bell), 1u) << "the old one is gone";
}

/// Machines hit what stands before him, and nobody blames him for that.
TEST_F(ItemLinks, RaiseTheAlarmOnlyForWhatHeDoes) {
  const auto bell = Put("props/bell", 10);
  Put("props/web", 30);
  const auto gunner = world.Spawn("enemies/gunner/gunner", {0, 0, 90});
  world.Run(0.2f);
  ASSERT_TRUE(bell->tetherSet);
  const auto raises = [&](const Ref<Transform>& who) {
    bell->mainBody->ApplyDamage({.amount = 0.1f, .instigator = who});
    return LevelAlertManager::Instance()->HasAlertTime();
  };
  // The gunner has to come first: the time of an alarm raised by the player would still be running
  // and spoil this check.
  EXPECT_FALSE(raises(gunner->transform));
  EXPECT_TRUE(raises(player->transform));
}

TEST_F(ItemLinks, ProtectUntilTheGuardIsGone) {
  const auto sun = Put("props/sun", 0);
  Put("props/bell", 10);
  const auto warden = Put("props/warden", 30), second = Put("props/warden", 40);
  world.Run(0.2f);
  EXPECT_TRUE(sun->HasLinkedObject());
  EXPECT_FALSE(sun->mainBody->CanTakeHit());
  // Guards don't guard each other, or with two of them neither could be hit and the sun would be
  // out of reach for good.
  EXPECT_FALSE(warden->HasLinkedObject() || second->HasLinkedObject());
  warden->containerSwitch->Sleep();
  // The true also finds a line that is switched off, so the check below covers both a missing line
  // and a hidden one.
  const auto line = warden->GetComponentInChildren<LineRenderer>(true);
  EXPECT_TRUE(line && line->gameObject->activeInHierarchy()) << "the map shows it from everywhere";
  warden->Collect();
  second->Collect();
  // Both wardens have to go before the sun can be hit. The step lets it notice that its last guard
  // is gone.
  world.Step();
  EXPECT_TRUE(sun->mainBody->CanTakeHit());
}

/// He moves in steps and sees himself glide: at 150 frames a second it jerked along after him.
TEST_F(ItemLinks, LookEvenlyAfterWhoeverPasses) {
  const Transform& head = *Put("props/warden", 0)->containerSwitch->transform;
  // He starts 3 metres to the side and 4 in front of the item, and then walks across, so the head
  // has to keep turning after him.
  player->motor->SetPosition({-3, 0, 56});
  world.Run(1);
  InputEvents::SetAction("MoveX");
  float last = head.EulerAngles().y, least = 9, most = 0;  // degrees a frame
  for (int frame = 0; frame < 90; ++frame) {
    world.Step(1 / 150.f);
    const float before = std::exchange(last, head.EulerAngles().y);
    const float turned = std::abs(Mathf::DeltaAngle(before, last));
    if (frame < 45) continue;  // he gathers speed
    least = std::min(least, turned);
    most = std::max(most, turned);
  }
  // A head that followed the bare steps of physics would rest in some frames, and least would be
  // about 0. The slowest frame must turn more than half as far as the fastest.
  EXPECT_GT(least, most / 2);
}

/// At a level's end all that is left falls where he is.
TEST_F(ItemLinks, StandStillOnceStunned) {
  for (const std::string name : {"warden", "web", "carousel", "veil", "hood", "cricket"}) {
    const auto body = Put("props/" + name, 0)->containerSwitch;
    player->motor->SetPosition({-3, 0, 56});
    world.Run(2);
    // Five seconds outlast both runs below, so the stun can't end while the rotation is compared.
    body->StunFor(5, true);
    world.Run(0.5f);  // some swing out
    const Quaternion before = body->transform->Rotation();
    // Seen from the item he changes from 3 metres on one side to 3 on the other, at a depth of 4.
    // That is about 74 degrees, so anything that still looked after him would show it clearly.
    player->motor->SetPosition({3, 0, 56});
    world.Run(1);
    EXPECT_LT(Quaternion::Angle(before, body->transform->Rotation()), 0.1f) << name;
    // Clears the place, as the next one is put at the same x.
    Object::Destroy(body->transform->Root()->gameObject);
  }
}

TEST_F(ItemLinks, BringBackWhatWasTakenLast) {
  const auto drum = Put("props/drum", 0)->GetComponent<ItemRestorer>();
  drum->restoreTime = 2;
  const auto bell = Put("props/bell", 10), lock = Put("props/lock", 20);
  world.Run(0.2f);
  // Taken before the kill, since the bell's body can't be asked for its place afterwards.
  const Vector3 place = bell->mainBody->transform->Position();
  bell->mainBody->Kill();
  world.Run(0.5f);
  const auto count = Object::FindObjectOfType<WorldPercentText>();
  ASSERT_TRUE(count);
  EXPECT_LT(Vector3::Distance(count->transform->Position(), place), 0.1f) << "not in its foot";
  // Taken half a second after the bell, the lock is now the latest and has to come back first,
  // although the bell has waited longer.
  lock->Collect();
  world.Run(2.2f);
  EXPECT_EQ(level->ItemsOf(WorldItemKind::Sealer).size(), 1u);
  const auto beats = drum->GetComponent<AudioSource>();
  // The bell is still missing, so the drum goes on beating.
  EXPECT_TRUE(beats->isPlaying());
  level->gameplayActive = false;
  world.Step();
  EXPECT_FALSE(beats->isPlaying()) << "nothing comes back once the level is over";
  level->gameplayActive = true;
  world.Run(2.2f);
  // Drum, lock and bell. They return one by one, each after its own 2 seconds, and with nothing
  // left to bring back the beats end.
  EXPECT_EQ(level->worldItems.size(), 3u);
  EXPECT_FALSE(beats->isPlaying());
}

TEST_F(ItemLinks, SealAgainWhatALockHasSealed) {
  const auto room = world.Create<Room>({0, 0, 0}), before = world.Create<Room>({0, 0, 100});
  const auto volume = room->gameObject->AddComponent<BoxCollider>();
  volume->SetSize({40, 40, 40});
  // A disabled collider stops nobody. Here it just marks out the room, 40 metres wide around the
  // origin, in which the player is found.
  volume->SetEnabled(false);
  room->volume = volume;
  before->unreached = false;
  level->levelRooms = {room, before};
  // The passage joins his room to the one before it, while the other device belongs to no room.
  // This difference decides below which of them is sealed again.
  const auto passage = world.Create<InteractableDevice>({0, 0, 50}),
             aside = world.Create<InteractableDevice>({50, 0, 100});
  passage->rooms = {room, before};
  room->connections = {passage};
  // Both begin as spent, so that taking the lock has something to open.
  for (const auto& way : {passage, aside}) way->ShowSpent();
  const auto lock = Put("props/lock", 0);
  Put("props/drum", 10)->GetComponent<ItemRestorer>()->restoreTime = 1;
  world.Run(0.2f);
  lock->Collect();
  world.Run(0.5f);
  EXPECT_FALSE(passage->IsSpent() || aside->IsSpent());
  ASSERT_EQ(player->GetCurrentRoom(), room);
  world.Run(1);
  ASSERT_FALSE(level->ItemsOf(WorldItemKind::Sealer).empty());
  EXPECT_TRUE(aside->IsSpent());
  EXPECT_FALSE(passage->IsSpent()) << "he would be shut in";
}

TEST_F(ItemLinks, StandInNothingThatIsLeftOfOthers) {
  // Counts objects without a parent by their exact name. The perch of a living cricket hangs on it
  // and is left out, so what is counted is what was left behind.
  const auto count = [](std::string_view name) {
    return std::ranges::count_if(GameObject::FindObjectsOfType<Transform>(), [&](const auto& it) {
      return !it->Parent() && it->Name() == name;
    });
  };
  const auto cricket = Put("props/cricket", 0), horn = Put("props/horn", 10);
  Put("props/candle", 20);
  const auto drum = Put("props/drum", 30)->GetComponent<ItemRestorer>();
  drum->restoreTime = 2;
  world.Run(0.2f);
  cricket->mainBody->Kill();
  world.Run(0.5f);
  EXPECT_EQ(count("Perch"), 1);
  EXPECT_EQ(count("Flame(Clone)"), 1);
  // Together with the half second above this passes the restoreTime of 2, so the cricket is back
  // and its remains must be gone.
  world.Run(2);
  EXPECT_EQ(level->ItemsOf(WorldItemKind::Plain).size(), 1u);
  EXPECT_EQ(count("Perch"), 0) << "it has its own";
  EXPECT_EQ(count("Flame(Clone)"), 0) << "it isn't mourned any more";

  const auto double_ = Put("props/double", 40);
  const auto spot = horn->spawnPoint;
  horn->mainBody->Kill();  // and is back where its double stood
  world.Run(0.5f);
  // The reference turns empty when its object is destroyed: the double has given up its place to
  // the horn.
  EXPECT_FALSE(double_);
  EXPECT_EQ(count("Foot"), 1);
  // The list holds nothing but the horn's old point, where its foot still stands. The shuffle has
  // that place to fill, and the foot must make way.
  level->itemSpawnPoints = {spot};
  const auto carousel = Put("props/carousel", 50);
  carousel->spawnPoint = nullptr;  // so that it takes the one that is free
  carousel->GetComponent<ItemShuffler>()->Shuffle();
  world.Step();
  EXPECT_EQ(count("Foot"), 0);
}

TEST_F(ItemLinks, ExplainADoubleThoughTheLiftStillTellsOfSomethingElse) {
  world.Create<SaveManager>();
  const auto panel = world.Create<OverlayCaptionPanel>();
  const auto captions = world.Create<FirstEncounterTracker>();
  const auto explains = [&] { return panel->sequence && panel->sequence->Name() == "replaced"; };
  for (const char* told : {"captions/met-bell", "captions/introduction-alarm"}) {
    // An empty profile forgets which captions were shown, so the second round can explain the
    // double anew.
    SaveManager::Instance()->profile = {};
    captions->Show(Resources::Load<CaptionSequence>(told), false, true);
    const auto bell = Put("props/bell", 0);
    Put("props/double", 40);
    world.Run(0.2f);
    bell->mainBody->Kill();
    // Waits up to 15 seconds, since the caption that is already on the panel may have to finish
    // first.
    for (int second = 0; second < 15 && !explains(); ++second) world.Run(1);
    EXPECT_TRUE(explains()) << "after " << told;
  }
}

/// He sees only what comes of it.
TEST_F(ItemLinks, ExplainWhatTheyDoFromAfar) {
  world.Create<SaveManager>();
  world.Create<FirstEncounterTracker>();
  const auto panel = world.Create<OverlayCaptionPanel>();
  const auto explains = [&](std::string_view caption) {
    // Looks before each run of a tenth, 150 times, which makes 15 seconds. A caption that already
    // shows counts at once, and one that shows for a short while isn't missed.
    for (int tenth = 0; tenth < 150; ++tenth, world.Run(0.1f))
      if (panel->sequence && panel->sequence->Name() == caption) return true;
    return false;
  };
  const auto bell = Put("props/bell", 0);
  const auto horn = Put("props/horn", 20)->GetComponentInChildren<RandomPrefabSpawner>();
  // One machine a second, and of a single kind, so that their number soon grows.
  horn->interval = 1;
  horn->ownList = {
      Resources::Load<GameObject>("enemies/mole/mole")->GetComponent<ModuleIdentity>()};
  EXPECT_TRUE(explains("met-horn")) << "there are more and more machines";

  world.Run(10);
  Put("props/web", 40);
  world.Run(0.2f);
  // The web has tied the bell by now, so a hit by the player himself raises the alarm. The same
  // hit from a machine would not.
  bell->mainBody->ApplyDamage({.amount = 0.1f, .instigator = player->transform});
  EXPECT_TRUE(explains("met-web")) << "an alarm follows";

  Put("props/drum", 60);
  bell->mainBody->Kill();
  EXPECT_TRUE(explains("met-drum")) << "the bell comes back";

  world.Run(10);
  Put("props/hood", 80);
  world.Spawn("devices/spring", player->transform->Position());
  EXPECT_TRUE(explains("met-hood")) << "the spring doesn't throw him";
}

TEST_F(ItemLinks, AppearOnNobody) {
  const auto drum = Put("props/drum", 0)->GetComponent<ItemRestorer>();
  const auto shuffler = Put("props/carousel", 10)->GetComponent<ItemShuffler>();
  const auto bell = Put("props/bell", 20), lock = Put("props/lock", 30);
  world.Run(0.2f);
  drum->restoreTime = 1;
  bell->Collect();
  for (int i = 0; i < 15; ++i) {  // its toll pushes him away
    // Puts him back one metre from the bell's place 15 times, which makes 1.5 seconds. The bell is
    // due after 1, so it is his presence that holds it back, and three items remain.
    player->motor->SetPosition({21, 0.1f, 60});
    world.Run(0.1f);
  }
  EXPECT_EQ(level->worldItems.size(), 3u);
  player->motor->SetPosition({28, 0.1f, 60});  // to the lock
  world.Run(0.1f);
  // Eight metres away is enough. The bell comes within a tenth of a second, as its time was
  // already up.
  EXPECT_EQ(level->worldItems.size(), 4u);

  shuffler->period = 1;
  world.Run(0.5f);
  // The lock stays because he stands 2 metres from it. The change is merely put off: it follows
  // within a tenth of a second once he has gone.
  EXPECT_EQ(lock->transform->Position().x, 30);
  player->motor->SetPosition({0, 0.1f, 0});
  world.Run(0.1f);
  EXPECT_NE(lock->transform->Position().x, 30);
}

TEST_F(ItemLinks, ChangePlacesSoThatNoneStays) {
  const auto hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
  const auto shuffler = Put("props/carousel", 0)->GetComponent<ItemShuffler>();
  Put("props/bell", 10);
  const auto lock = Put("props/lock", 20);
  Put("props/sun", 30);
  world.Step();
  hud->popup->ShowTextured(lock);
  world.Run(0.5f);
  EXPECT_EQ(hud->popup->group->Alpha(), 1);
  shuffler->period = 1;
  std::vector<float> before;
  for (const auto& item : level->worldItems) before.push_back(item->transform->Position().x);
  // A little more than one period, so the places change once. After a second change an item could
  // stand where it began.
  world.Run(1.1f);
  std::set<float> places;
  for (std::size_t i = 0; i < before.size(); ++i) {
    // The comparison by index relies on the list keeping its order while the items move.
    const float x = level->worldItems[i]->transform->Position().x;
    EXPECT_NE(x, before[i]);
    places.insert(x);
  }
  // A set drops duplicates, so equal sizes mean that no two items share a place.
  EXPECT_EQ(places.size(), before.size());
  world.Run(0.5f);
  EXPECT_EQ(hud->popup->group->Alpha(), 0) << "another thing stands where the lock was";
}

/// Or somebody would wait for what never comes.
TEST_F(ItemLinks, CountDownOnlyWhileThereIsSomethingToChangeWith) {
  const auto shuffler = Put("props/carousel", 0)->GetComponent<ItemShuffler>();
  const auto sun = Put("props/sun", 30);
  world.Run(5);
  // Of 5 seconds at least 4 must have been counted; the rest is leeway for the start.
  EXPECT_LT(shuffler->TimeLeft(), shuffler->period - 4);
  sun->Collect();
  world.Run(5);
  // Alone, the carousel goes back to the full period instead of merely stopping. A new partner
  // then starts the count from the beginning.
  EXPECT_EQ(shuffler->TimeLeft(), shuffler->period);
  Put("props/sun", 30);
  world.Run(5);
  EXPECT_LT(shuffler->TimeLeft(), shuffler->period - 4);
}

/// Also the last but one, which has nothing to change with any more.
TEST_F(ItemLinks, TakeTheirCountWithThem) {
  const auto carousel = Put("props/carousel", 0);
  Put("props/sun", 30);
  const auto sign = world.Spawn("hud/entry")->GetComponentInChildren<HudIconWidget>();
  carousel->hudIcon = sign;
  world.Run(0.2f);
  // Only the sun is left after this, so no further change will come, and the sign must go all the
  // same.
  carousel->mainBody->Kill();
  world.Run(0.2f);
  EXPECT_TRUE(sign->dismissed);
}

TEST_F(ItemLinks, ChangePlacesWithoutStickingInAWall) {
  const auto shuffler = Put("props/carousel", 0)->GetComponent<ItemShuffler>();
  const auto lock = Put("props/lock", 10), sun = Put("props/sun", 20);
  const auto narrow = sun->spawnPoint, free = world.Create<ItemSpawnPoint>({30, 0, 60});
  // Closes the sun's own point at x 20 to the lock, while the sun may stay there or return.
  narrow->excludesFlaggedItems = true;
  level->itemSpawnPoints = {lock->spawnPoint, narrow, free};
  std::set<float> places;
  // The places are drawn at random, so it takes many rounds to see each one that is allowed.
  for (int i = 0; i < 20; ++i) {
    shuffler->Shuffle();
    places.insert(lock->transform->Position().x);
    // Leaving a point must lower its count and arriving must raise it. A slip in either would add
    // up over the rounds and show here as something other than 1.
    EXPECT_EQ(lock->spawnPoint->count, 1);
  }
  // 0 is where the carousel stood, 10 the lock's own place and 30 the free point. The narrow one
  // at 20 must be missing.
  EXPECT_EQ(places, (std::set<float>{0, 10, 30}));
}

}  // namespace
}  // namespace halvorn
