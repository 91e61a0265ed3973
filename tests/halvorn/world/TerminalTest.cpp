/*
 * Works terminals as a player does: he is set 2 before one, aims at it, holds Interact and enters
 * signs with the direction buttons. The terminal itself is asked for its next sign, so no test
 * depends on a certain sequence. Approach has to come before Return, Press with a next sign, or
 * Enter, since it stores the terminal they work on. Interact stays down after StandBefore until a
 * test sets it to 0. The tests cover how he is held and let go, what a mistake costs, which prompt
 * he sees, and when a solved terminal closes again.
 */
#include "engine/animation/Animator.h"
#include "engine/scene/Resources.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/world/devices/ScriptedSequenceController.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// The player stands before a terminal and holds the button.
class Terminal : public Arena {
 protected:
  Terminal() { world.Spawn("hud/hud"); }

  // A second call replaces thing but doesn't destroy the old one; a test that approaches twice has
  // to do that itself.
  void Approach(std::string_view prefab) {
    thing = world.Spawn(prefab, {0, 0, 20});
    terminal = thing->GetComponentInChildren<ScriptedSequenceController>();
    Return();
  }
  void Return() {
    const Transform& place = *terminal->transform;
    // The terminal's forward points away from him, so he stands in front of it and looks along
    // that direction.
    player->motor->SetPosition(place.Position() - place.Forward() * 2);
    Aim(place.Position() + Vector3::Up * 1.4f);
    world.Run(0.2f);
  }
  void StandBefore(std::string_view prefab) {
    Approach(prefab);
    InputEvents::SetAction("Interact");
    world.Run(0.2f);
  }
  // The sign is an index from 0 to 3 in the order of the buttons below, the same numbers that
  // NextSign gives. One press takes 0.05 + 0.1 = 0.15 s.
  void Press(int sign) {
    constexpr const char* kButtons[] = {"SelectLeft", "SelectUp", "SelectRight", "SelectDown"};
    Hold(kButtons[sign], 0.05f);
    world.Run(0.1f);
  }
  // Stops as soon as the terminal is solved, so asking for more signs than it has does no harm.
  void Enter(int signs) {
    for (int i = 0; i < signs && !terminal->IsSolved(); ++i) Press(terminal->NextSign());
  }

  Ref<GameObject> thing;
  Ref<ScriptedSequenceController> terminal;
};

TEST_F(Terminal, HoldsWhoeverEntersItsSigns) {
  StandBefore("devices/cache");
  const Vector3 place = Position();
  Walk(0.5f);
  EXPECT_LT(Vector3::Distance(Position(), place), 0.2f);
  EXPECT_TRUE(terminal->HasText()) << "nobody would know what the arrows are for";
  EXPECT_EQ(Object::FindObjectOfType<PromptWidget>()->kind, PromptWidget::Text)
      << "he would let go of the key, and they be gone";
  Enter(5);
  // One further than the right sign, so surely wrong, and the remainder keeps it within the four
  // buttons: 3 becomes 0.
  Press((terminal->NextSign() + 1) % 4);
  Walk(0.4f);
  EXPECT_LT(Vector3::Distance(Position(), place), 0.2f) << "the keys that walk enter signs, too";
  // He began more than a second ago, so this holds only if the time is renewed while he works.
  EXPECT_LT(Time::unscaledTime - terminal->LastEngageTime(), 0.1f)
      << "what he enters too early would open a page";
  // A pause after the mistake, before signs are entered from the start again.
  world.Run(0.6f);
  // The cache takes 12 signs. Had any of the five before the mistake been kept, 11 would now be
  // enough.
  Enter(11);
  EXPECT_FALSE(terminal->IsSolved()) << "a mistake costs all stages";
  Enter(1);
  EXPECT_TRUE(terminal->IsSolved());
  world.Run(1.5f);
  EXPECT_LT(thing->transform->Find("Well/Cage/Bars")->Position().y, -2);
  InputEvents::SetAction("Interact", 0);
  world.Step();
  EXPECT_FALSE(player->IsControlLocked()) << "there is nothing more to enter";

  // 79 away from the cache, which stays open. A coffer closes at such a distance, as a later test
  // shows.
  player->motor->SetPosition({0, 0.1f, 99});
  world.Run(0.1f);
  EXPECT_TRUE(terminal->IsSolved()) << "what was in it may still lie there";
}

TEST_F(Terminal, IsWorkedFromAnySideButNotThroughAWallOrFloor) {
  Approach("props/coffer");
  const Vector3 place = terminal->transform->Position();
  // Nothing is pressed: HasText alone tells whether the terminal answers someone standing there.
  const auto asksAt = [&](Vector3 feet) {
    player->motor->SetPosition(place + feet);
    world.Run(0.4f);
    return terminal->HasText();
  };
  for (const Vector3 way : {Vector3::Forward, Vector3::Back, Vector3::Left})
    EXPECT_TRUE(asksAt(way * 1.8f + Vector3::Up * 0.1f)) << way.x << " " << way.z;
  // A slab from 3.5 to 3.9 above the terminal's foot; he is set on top of it, right over the
  // terminal.
  Box(place + Vector3::Up * 3.7f, {8, 0.4f, 8});
  EXPECT_FALSE(asksAt({0, 4, 0}));
  // A wall at his left side, 0.9 to 1.1 from the terminal. He stands 2 away behind it, about as
  // near as on the open sides.
  Box(place + Vector3(-1, 1.5f, 0), {0.2f, 3, 8});
  EXPECT_FALSE(asksAt({-2, 0.1f, 0}));
}

TEST_F(Terminal, KeepsHandsOffWhatIsBehindItsBars) {
  Approach("devices/cache");
  const Vector3 key = thing->transform->Find("Inside/Key/Thing")->Position();
  // Stands and aims the same both times, so only the bars can make the difference between 0 and 1.
  const auto CountKeys = [&] {
    player->motor->SetPosition(key + Vector3(0, -1, 1.6f));
    Aim(key);
    world.Run(0.3f);
    Hold("Interact", 1.5f);
    return player->flaggedItemCount;
  };
  EXPECT_EQ(CountKeys(), 0);
  // CountKeys has moved him to the bars, and signs are entered at the terminal.
  Return();
  InputEvents::SetAction("Interact");
  world.Run(0.2f);
  Enter(12);
  InputEvents::SetAction("Interact", 0);
  world.Run(1.5f);
  EXPECT_EQ(CountKeys(), 1);
}

TEST_F(Terminal, GuardsAgainWhatWasLeftWhole) {
  StandBefore("props/coffer");
  const auto heart = terminal->GetComponentInChildren<DamageableBody>();
  // Waits a second, so that the Animator has reached its new state when its name is read.
  const auto lamps = [&] {
    world.Run(1);
    return terminal->GetComponent<Animator>()->GetCurrentState().name;
  };
  EXPECT_FALSE(heart->CanTakeHit());
  Enter(3);
  EXPECT_EQ(lamps(), "First") << "a lamp for each stage";
  // Seven signs at most open the coffer, as Enter stops once it is solved.
  Enter(4);
  EXPECT_EQ(lamps(), "Third") << "and all when it is open";
  EXPECT_TRUE(heart->CanTakeHit());
  InputEvents::SetAction("Interact", 0);
  // 65 away it stays open, and 75 away it closes, so the limit lies between the two.
  player->motor->SetPosition({0, 0.1f, 85});
  world.Run(0.1f);
  EXPECT_TRUE(terminal->IsSolved());
  player->motor->SetPosition({0, 0.1f, 95});
  world.Run(1.5f);
  // Both have to be false: the terminal is locked again and the heart protected again.
  EXPECT_FALSE(terminal->IsSolved() || heart->CanTakeHit());
  EXPECT_EQ(lamps(), "None");
  EXPECT_NEAR(thing->transform->Find("Well/Slide/Shell")->Position().y, 0, 0.01f);
}

/// He would enter all signs, and then read that nothing hurts it.
TEST_F(Terminal, NamesWhatProtectsTheThingInIt) {
  const auto warden = world.Spawn("props/warden", {30, 0, 60});
  // The warden stands only in the first round. It is destroyed at the end of that, and the second
  // coffer then asks for signs.
  for (const bool isProtected : {true, false}) {
    Approach("props/coffer");
    world.Run(0.2f);
    const auto prompt = Object::FindObjectOfType<PromptWidget>();
    ASSERT_TRUE(prompt);
    EXPECT_EQ(prompt->kind, isProtected ? PromptWidget::Plain : PromptWidget::Text);
    Object::Destroy(thing);
    Object::Destroy(warden);
    world.Run(1);
  }
}

TEST_F(Terminal, LetsWhoeverJumpsLandFirst) {
  thing = world.Spawn("devices/cache", {0, 0, 20});
  const Transform& place = *thing->GetComponentInChildren<ScriptedSequenceController>()->transform;
  // Set 2 above the floor with the button already down. He has to come down first and be held only
  // then, not hang in the air.
  player->motor->SetPosition(place.Position() - place.Forward() * 1.5f + Vector3::Up * 2);
  Aim(place.Position() + Vector3::Up * 1.4f);
  InputEvents::SetAction("Interact");
  world.Run(1);
  EXPECT_LT(Position().y - place.Position().y, 0.2f);
  EXPECT_TRUE(player->IsControlLocked());
}

TEST_F(Terminal, LetsWhoNeedNotHoldTheButtonGoAtTheNextPress) {
  world.Create<SaveManager>()->options.interactHoldAfterUse = true;
  StandBefore("devices/cache");
  InputEvents::SetAction("Interact", 0);
  // The button is up, yet he is held. The short press at the end of each round changes that: held,
  // free, held again.
  for (const bool works : {true, false, true}) {
    world.Run(0.5f);
    EXPECT_EQ(player->IsControlLocked(), works);
    EXPECT_EQ(Object::FindObjectOfType<PromptWidget>()->kind, PromptWidget::Text) << "with the key";
    Hold("Interact", 0.1f);
  }
}

/// Machines come from all sides, and other things stand there, too.
TEST_F(Terminal, StaysWithWhoLooksAbout) {
  StandBefore("devices/cache");
  const Vector3 place = Position() + Vector3::Right * 3;
  // Stands 3 to his right, and he turns to it with Interact still down. The terminal must not lose
  // him to it.
  world.Spawn("devices/stand", place);
  Aim(place + Vector3::Up * 1.5f);
  world.Run(1);
  EXPECT_TRUE(player->IsControlLocked());
}

/// His fingers are no slower then.
TEST_F(Terminal, IsAsQuickInSlowMotion) {
  StandBefore("devices/cache");
  PauseController::Instance()->SlowTime(terminal, 0.2f);
  // A mistake and a full run of 12 signs at a fifth of the speed, with about the same waits as at
  // normal speed. If the terminal's pauses were stretched by the slow motion, signs would get
  // lost.
  Press((terminal->NextSign() + 1) % 4);
  world.Run(0.7f);
  Enter(12);
  EXPECT_TRUE(terminal->IsSolved());
}

TEST_F(Terminal, TakesItsPromptAlongWhenNobodyStandsThere) {
  Approach("devices/cache");
  ASSERT_TRUE(terminal->HasText());
  EXPECT_EQ(Object::FindObjectOfType<PromptWidget>()->kind, PromptWidget::Text) << "with the key";
  // He never pressed the button; walking 30 away alone must take the prompt off.
  player->motor->SetPosition({0, 0.1f, 50});
  world.Run(1);
  EXPECT_FALSE(terminal->HasText());
}

}  // namespace
}  // namespace halvorn
