/*
 * Plays a character by his input actions and checks jumping, dashing and hovering by where he gets
 * to, what energy and jumps he has left and which sounds are heard. An action stays held until it
 * is set to 0, and many tests rest on that: a button still down must not start a second move. Time
 * passes only when the world is stepped, so frames of different length and slowed time can be
 * compared. Where a loop tries several cases, it ends with a pause that lets him land, rest and
 * regain his energy.
 */
#include "engine/audio/SoundEngine.h"
#include "engine/scene/Resources.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/platform/sound/SoundLibrary.h"
#include "halvorn/player/PlayerEventHub.h"
#include "halvorn/player/abilities/JumpAbility.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/player/items/TimedStatBuff.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/util/time/TimeScaleUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// What a player can do beyond walking.
class Abilities : public Arena {
 protected:
  // Leaves the action held and returns two frames later, so a position taken afterwards already
  // holds the beginning of the move.
  void Press(std::string_view action) {
    InputEvents::SetAction(action);
    world.Step();
    world.Step();
  }
  void Release(std::string_view action) {
    InputEvents::SetAction(action, 0);
    world.Step();
  }
  // As used here, 0 jumps and pays for its dashes, 1 hovers, 2 dashes for free and 3 doesn't dash.
  void SetMode(int mode) { player->toolHolder->HeldTool()->movementMode = mode; }
};

TEST_F(Abilities, JumpsOnceMoreInTheAirWithEachLanding) {
  // The second round shows that landing has given the jump in the air back.
  for (int jump = 0; jump < 2; ++jump) {
    Press("Jump");
    world.Run(0.2f);
    // The jump from the ground costs none of the jumps in the air, and neither does holding the
    // button on.
    EXPECT_EQ(player->jumpAbility->RemainingJumps(), 1) << "one press is one jump";
    Release("Jump");
    const float before = Position().y;
    Press("Jump");
    EXPECT_EQ(player->jumpAbility->RemainingJumps(), 0);
    EXPECT_GT(Highest(0.6f), before + 1);
    Release("Jump");
    const float height = Position().y;
    Press("Jump");
    EXPECT_LT(Highest(0.2f), height + 0.1f) << "there are no more";
    Release("Jump");
    world.Run(1.5f);
    EXPECT_EQ(player->jumpAbility->RemainingJumps(), 1);
  }
}

TEST_F(Abilities, JumpsOnceForATapWithinALongFrame) {
  for (int tap = 0; tap < 2; ++tap) {
    // Pressed and released before the world moves at all, so the tap must be kept until the step
    // sees it. At 1/25 of a second that step covers two of physics, and only one of them may jump.
    InputEvents::Press(KeyCode::Space);
    InputEvents::Release(KeyCode::Space);
    world.Step(1 / 25.f);
    EXPECT_EQ(player->jumpAbility->RemainingJumps(), 1) << "two steps of physics are one press";
    EXPECT_NEAR(Highest(1.5f), 1.3f, 0.1f);
  }
}

TEST_F(Abilities, JumpsFromTheEdgeAsFromTheGround) {
  // The box reaches up to 3 + 6 / 2 = 6, and he walks off its edge. A quarter of a second later a
  // press must still count as a jump from the ground, which leaves the one in the air.
  Box({0, 3, 0}, {20, 6, 6});
  player->motor->SetPosition({0, 6.1f, 0});
  InputEvents::SetAction("MoveY");
  while (player->motor->Grounded()) world.Step();
  world.Run(0.25f);
  const float before = Position().y;
  Press("Jump");
  EXPECT_EQ(player->jumpAbility->RemainingJumps(), 1) << "it was no jump in the air";
  EXPECT_GT(Highest(0.7f), before + 1.5f);
}

TEST_F(Abilities, JumpsForWhoTapsShortlyBeforeHeLands) {
  // Without jumps in the air, a rise after the press can only be a jump from the ground.
  player->jumpAbility->SetJumpLimitSource(nullptr);
  player->jumpAbility->jumpLimit = 0;
  const auto jumpsAgain = [&](float early, float timeScale) {
    player->motor->SetPosition({0, 5, 0});
    world.Run(0.55f);  // since then there is no ground to jump from
    player->jumpAbility->RefreshJumpLimit();
    while (Position().y > early * timeScale * 10) world.Step();
    // The height at which the loop stops takes a fall of about 10 units a second. For 0.06 seconds
    // that is 0.6, and 0.12 at a time scale of 0.2, so the press is as early for the player's own
    // clock.
    TimeScaleUtility::SetTimeScale(timeScale);
    Press("Jump");
    Release("Jump");
    world.Run(early + 0.05f);  // he has landed
    TimeScaleUtility::SetTimeScale(1);
    const bool jumps = Highest(0.4f) > 0.8f;
    world.Run(1);
    return jumps;
  };
  // A press 0.06 seconds ahead is remembered and one 0.3 seconds ahead is not, at full speed and
  // in slow motion alike.
  for (const float timeScale : {1.f, 0.2f}) {
    EXPECT_TRUE(jumpsAgain(0.06f, timeScale)) << timeScale;
    EXPECT_FALSE(jumpsAgain(0.3f, timeScale)) << timeScale;
  }
}

TEST_F(Abilities, JumpsAgainForWhoHasHitHisHeadOnlyIfHePressesAnew) {
  // The underside is at 3 - 1 / 2 = 2.5, low enough to cut the jump short and bring him down with
  // the button still held.
  Box({0, 3, 0}, {20, 1, 20});
  Press("Jump");
  world.Run(0.5f);
  EXPECT_LT(Highest(2), 0.1f) << "he still holds the button";
  Release("Jump");
  Press("Jump");
  EXPECT_GT(Highest(0.2f), 0.4f);
}

TEST_F(Abilities, JumpOnceForAPressUnderALowCeilingInALongFrame) {
  // The ceiling is at 2.1 now, and the frame lasts 50 milliseconds. Several steps of physics see
  // the same press, and none after the first may take it for a jump in the air.
  Box({0, 2.6f, 0}, {20, 1, 20});
  InputEvents::SetAction("Jump");
  world.Step(1 / 20.f);
  EXPECT_FALSE(player->motor->Grounded());
  EXPECT_EQ(player->jumpAbility->RemainingJumps(), 1);
  while (!player->motor->Grounded()) world.Step();
  EXPECT_LT(Highest(1), 0.1f) << "he still holds the button";
}

TEST_F(Abilities, JumpOnceForATapInTheAirHoweverSoonHeLands) {
  Press("Jump");
  Release("Jump");
  world.Run(0.2f);
  Press("Jump");
  Release("Jump");
  // Puts him on the ground right after the tap. It was spent in the air, so it must not be
  // remembered and lift him again on landing.
  player->motor->SetPosition({0, 0, 0});
  player->motor->Stop();
  EXPECT_LT(Highest(0.5f), 0.1f);
}

TEST_F(Abilities, JumpForNoPressThatWasMeantForAPage) {
  const auto pause = PauseController::Instance();
  // He loses control in two ways, by a menu and by a pause. In both the button is still down when
  // play goes on and must do nothing, while the next press works at once.
  for (const bool isCaption : {false, true}) {  // that waits for him
    SCOPED_TRACE(isCaption);
    isCaption ? pause->AddPauser(level) : player->SetMenuOpen(true);
    world.Step();
    Press("Jump");
    if (!isCaption) InputManager::BlockInputFor(0.2f);  // as pages do when they close
    isCaption ? pause->RemovePauser(level) : player->SetMenuOpen(false);
    EXPECT_LT(Highest(0.6f), 0.1f) << "he still holds the button";
    Release("Jump");
    Press("Jump");
    EXPECT_GT(Highest(0.2f), 0.4f);
    Release("Jump");
    world.Run(1);
  }
}

TEST_F(Abilities, AreSilentOnceHeIsDead) {
  world.Create<SoundEventManager>();
  Press("Jump");
  Release("Jump");
  player->damageHandler->Die();
  // Listens only from here, so the jump before his death isn't counted. He is still in the air,
  // where a living player would be heard to jump again.
  SoundCapture sounds;
  Press("Jump");
  EXPECT_EQ(std::ranges::count(sounds.Events(), "Air_Jump"), 0);
}

TEST_F(Abilities, AnswerAtOnceWhenAPageHasClosed) {
  const auto page = world.Create<GameplayMenuPage>();
  // The button that closes the page stays held when this returns.
  const auto read = [&](std::string_view closing) {
    page->Open();
    world.Run(0.5f);
    Press(closing);
    page->Close();
    world.Step();
  };
  read("Jump");
  EXPECT_LT(Highest(0.3f), 0.1f) << "that press was for the page";
  Release("Jump");
  // Closed with another button, the page must not hold up a jump or a dash that follows at once.
  read("Confirm");
  Press("Jump");
  EXPECT_GT(Highest(0.15f), 0.4f);
  Release("Jump");
  world.Run(1);
  read("Confirm");
  const float before = Position().z;
  Press("Dash");
  world.Run(0.2f);
  EXPECT_GT(Position().z, before + 3);
}

TEST_F(Abilities, DashesAsFarOnTheGroundAsInTheAir) {
  // Gives the way he has come, from the press until a quarter of a second after the release.
  const auto dash = [&] {
    const Vector3 before = Position();
    Press("Dash");
    Release("Dash");
    world.Run(0.25f);
    return Position() - before;
  };
  const float level = dash().z;
  EXPECT_GT(level, 4);
  EXPECT_LT(dash().Magnitude(), 0.5f) << "it must rest first";
  world.Run(1);
  // Just short of the rest that a dash needs. The press is kept and the dash starts late, so only
  // part of its way fits into the time measured.
  world.Run(0.22f);
  EXPECT_GT(dash().z, 2) << "for a finger that was a little early";
  world.Run(1);
  Press("Jump");
  world.Run(0.3f);
  Release("Jump");
  EXPECT_NEAR(dash().z, level, 0.3f);
  player->SetRigState("Aloft");  // he who is faster up there, too
  player->motor->SetPosition({0, 15, 0});
  world.Run(1);
  EXPECT_NEAR(dash().z, level, 0.3f);
  world.Run(1.5f);
  InputEvents::SetAction("MoveX", -1);
  world.Step();
  EXPECT_LT(dash().x, -4) << "to where he walks";
}

/// Both keys are pressed in the same frame.
TEST_F(Abilities, DashesAsFarAlongTheGroundWhereverHeLooks) {
  struct Case {
    float pitch, input;
  };
  // Walking with the dash sends it along the ground. At a pitch of 89 a dash along the view would
  // bring only 5.7 * cos(89°), or 0.1, where the full 5.7 are expected.
  for (const auto& [pitch, input] : {Case{0, 1}, Case{45, 1}, Case{89, 1}, Case{-45, -1}}) {
    player->cameraRig->SnapRotation({pitch, 0});
    world.Step();
    const float before = Position().z;
    float astray = 0;
    InputEvents::SetAction("MoveY", input);
    InputEvents::SetAction("Dash");
    for (int frame = 0; frame < 72; ++frame) {
      world.Step(1 / 144.f);
      // The furthest he has been on the wrong side of his start; looking only at the end would
      // miss a short jerk backwards.
      astray = std::max(astray, (before - Position().z) * input);
      // The walking key is let go after six frames, about 42 milliseconds, and the dash must keep
      // its direction. The 72 frames make half a second.
      if (frame == 5) InputEvents::SetAction("MoveY", 0);
    }
    Release("Dash");
    EXPECT_NEAR((Position().z - before) * input, 5.7f, 0.4f) << pitch;
    EXPECT_LT(astray, 0.01f) << pitch;
    world.Run(1);
  }
}

TEST_F(Abilities, DashesNoHigherThanFar) {
  for (const float pitch : {-20.f, -45.f, -89.f}) {
    player->cameraRig->SnapRotation({pitch, 0});
    world.Step();
    Press("Dash");
    Release("Dash");
    // Without a walking key the dash follows his view, and a negative pitch looks up. Its height
    // is the upward part of 5.7: about 1.9 at 20 degrees, 4.0 at 45 and 5.7 at 89.
    EXPECT_NEAR(Highest(1.5f), 5.7f * std::sin(-pitch * Mathf::kDeg2Rad), 0.25f) << pitch;
  }
  // He still looks almost straight up from the last round.
  Press("Dash");
  Press("Jump");
  Release("Jump");
  Release("Dash");
  EXPECT_NEAR(Highest(1.5f), 5.7f, 0.25f) << "a jump that comes with it takes nothing away";
}

TEST_F(Abilities, JumpsAsHighWithADashWhicheverFingerIsFirst) {
  using Presses = std::vector<const char*>;
  const auto height = [&](float start, const Presses& presses) {
    player->motor->SetPosition({0, start, 0});
    // From 0.1 he has landed by then, and from 12 he is still falling, so both starts are covered.
    world.Run(0.6f);
    const float before = Position().y;
    for (const char* press : presses) Press(press);
    const float risen = Highest(0.6f) - before;
    // All buttons stay down until the height has been measured, so letting go can't cut a jump
    // short.
    for (const char* press : presses) Release(press);
    world.Run(2);
    return risen;
  };
  for (const float start : {0.1f, 12.f}) {
    const float usual = height(start, {"Dash", "Jump"});
    EXPECT_GT(usual, 0.5f) << start;
    EXPECT_NEAR(height(start, {"Jump", "Dash"}), usual, 0.4f) << start;
    EXPECT_NEAR(height(start, {"Jump", "Dash", "MoveX"}), usual, 0.4f) << start;
  }
}

TEST_F(Abilities, PaysForDashesUnlessTheyAreFree) {
  struct Case {
    int mode;
    float energy, left;
  };
  world.Create<SoundEventManager>();
  world.Create<SoundLibrary>();
  // 10 is just enough and leaves 0, while 9.9 is refused, stays untouched and gives the dry sound.
  // Modes 2 and 3 cost nothing, but only 2 moves him.
  for (const auto& [mode, energy, left] :
       {Case{0, 10, 0}, Case{0, 9.9f, 9.9f}, Case{2, 50, 50}, Case{3, 50, 50}}) {
    SetMode(mode);
    player->energy = energy;
    const Vector3 before = Position();
    SoundCapture sounds;
    Press("Dash");
    Release("Dash");
    EXPECT_NEAR(player->energy, left, 0.01f) << "mode " << mode;
    EXPECT_EQ(std::ranges::count(sounds.Events(), "Dry_Fire"), energy < 10) << "he has no breath";
    const bool dashes = mode != 3 && energy >= 10;
    EXPECT_EQ(Vector3::Distance(Position(), before) > 1, dashes) << "mode " << mode;
    world.Run(1.5f);
  }
}

TEST_F(Abilities, DashesForNothingWithoutEnergyToo) {
  SetMode(0);
  player->dashEnergyCost = 0;
  // Below zero, a plain comparison of energy and cost would refuse: -0.1 is less than 0. A dash
  // that costs nothing must not depend on it.
  player->energy = -0.1f;
  EXPECT_TRUE(player->CanDash());
}

TEST_F(Abilities, TurnsADashForAFingerThatIsLate) {
  for (const float timeScale : {1.f, 0.2f})
    for (const float late : {0.033f, 0.2f}) {
      const float before = Position().x;
      TimeScaleUtility::SetTimeScale(timeScale);
      InputEvents::SetAction("Dash");
      world.Run(late);
      Release("Dash");
      InputEvents::SetAction("MoveX", -1);
      // The dash runs in slowed time, so its 0.3 seconds take 1.5 at a scale of 0.2. The time in
      // which it can still be turned is the player's own: 0.033 seconds late is fine and 0.2 is
      // not, at both scales.
      world.Run(0.3f / timeScale - late);
      InputEvents::SetAction("MoveX", 0);
      EXPECT_EQ(Position().x < before - 3, late < 0.1f) << late << " at " << timeScale;
      TimeScaleUtility::SetTimeScale(1);
      world.Run(1.5f);
    }
}

TEST_F(Abilities, TurnsADashInAFrameThatStutters) {
  const float before = Position().x;
  InputEvents::SetAction("Dash");
  world.Step();
  InputEvents::SetAction("MoveX", -1);
  // One frame of 80 milliseconds brings the new direction. It was there when the frame began, so
  // the length of the frame must not make it too late.
  world.Step(0.08f);
  Release("Dash");
  world.Run(0.2f);
  InputEvents::SetAction("MoveX", 0);
  EXPECT_LT(Position().x, before - 3);
}

TEST_F(Abilities, DashesAheadWhoeverTiltsTheStickAsHePressesIt) {
  const Vector3 before = Position();
  // A stick at a fifth of its way is no direction yet: he must go ahead and hardly aside.
  InputEvents::SetAction("MoveX", -0.2f);
  InputEvents::SetAction("Dash");
  world.Run(0.1f);
  Release("Dash");
  InputEvents::SetAction("MoveX", 0);
  world.Run(0.3f);
  EXPECT_GT(Position().z - before.z, 3);
  EXPECT_NEAR(Position().x, before.x, 0.5f);
}

TEST_F(Abilities, HoversAsFastFromTheGroundAsFromTheAir) {
  SetMode(1);
  const auto rise = [&] {
    Press("Jump");
    // Leaves the start out of the measurement, so that the steady climb is compared and not the
    // way it begins.
    world.Run(0.8f);
    const float before = Position().y;
    world.Run(0.5f);
    const float risen = Position().y - before;
    Release("Jump");
    return risen;
  };
  const float fromGround = rise();
  // Too short to land, so the second climb starts in the air.
  world.Run(0.3f);
  EXPECT_NEAR(rise(), fromGround, 0.1f * fromGround);
}

TEST_F(Abilities, IsSilentWhenNothingLiftsHimAnyMore) {
  world.Create<SoundEventManager>();
  SetMode(1);
  using Hold = void (*)(PlayerCharacter&, bool);
  // Two ways to take control from him while the button stays down. The hover has to end by itself,
  // and its sound with it.
  const Hold holds[] = {[](PlayerCharacter& he, bool on) { he.SetMenuOpen(on); },
                        [](PlayerCharacter& he, bool on) { he.hub->InputAllowed.Set(!on); }};
  for (const Hold hold : holds) {
    SoundCapture sounds;
    Press("Jump");
    world.Run(0.3f);
    EXPECT_EQ(sounds.Events().back(), "Hover_Start");
    hold(*player, true);
    for (int frame = 0; frame < 10; ++frame) world.Step();
    EXPECT_EQ(sounds.Events().back(), "Hover_Stop");
    hold(*player, false);
    Release("Jump");
    world.Run(2);
  }
}

TEST_F(Abilities, ChangeWithWhatHeWears) {
  const auto jumps = [&] {
    Press("Jump");
    // Tells a jump from a hover, which would lift him too.
    const bool jumps = player->hub->Jump.IsActive();
    Release("Jump");
    world.Run(2);
    return jumps;
  };
  const Ref<PlayerModifierAsset> wings = new PlayerModifierAsset;
  wings->movementMode = 1;
  wings->replacesJump = wings->keepsJumpLimit = wings->hasRigState = true;
  wings->rigState = "Aloft";
  player->SetTool(wings);
  EXPECT_FALSE(jumps()) << "he hovers instead";
  EXPECT_TRUE(player->motor->IsProfileActive("Aloft"));
  // Taking the wings off must give the jump back and also withdraw the state that they brought.
  player->SetTool(nullptr);
  EXPECT_TRUE(jumps());
  EXPECT_FALSE(player->motor->IsProfileActive("Aloft"));
}

TEST_F(Abilities, KeepAStateUntilTheLastThingThatGivesItIsGone) {
  const Ref<StatModifierDefinition> feather = new StatModifierDefinition;
  feather->statFlag = true;
  feather->rigState = "Aloft";
  const auto isAloft = [&] { return player->motor->IsProfileActive("Aloft"); };
  // The same item twice has to count twice, or removing one would take the state away. The gust
  // gives it a third time, for one second.
  for (int i = 0; i < 2; ++i) player->AddCarriedItem(feather);
  const auto gust = world.Create<TimedStatBuff>();
  gust->rigState = "Aloft";
  gust->duration = 1;
  world.Run(0.1f);
  player->RemoveCarriedItem(feather);
  EXPECT_TRUE(isAloft()) << "he has another one";
  world.Run(1.1f);
  EXPECT_TRUE(isAloft());
  player->RemoveCarriedItem(feather);
  EXPECT_FALSE(isAloft());
}

TEST_F(Abilities, HoversUntilItsEnergyIsSpent) {
  SetMode(1);
  Press("Jump");
  world.Run(2);
  EXPECT_TRUE(player->hoverEngaged);
  EXPECT_GT(Position().y, 4);
  // As long as the energy left will last, and a little more.
  world.Run(player->energy / player->hoverDrainRate + 0.1f);
  EXPECT_FALSE(player->motor->Grounded());
  const float height = Position().y;
  world.Run(1);
  EXPECT_LT(Position().y, height);
  // The button is held all the while. He lands and regains more than 10, and still must not take
  // off before he presses anew.
  world.Run(4);
  EXPECT_TRUE(player->motor->Grounded()) << "he doesn't hop on";
  EXPECT_GT(player->energy, 10);
  Release("Jump");
  world.Run(4);
  EXPECT_NEAR(player->energy, player->maxEnergy, 1);
}

TEST_F(Abilities, CatchHimInTheNextFrame) {
  player->SetTool(Resources::Load<PlayerModifierAsset>("characters/Jets"));
  player->motor->SetPosition({0, 40, 0});
  world.Run(1.5f);
  InputEvents::SetAction("Jump");
  world.Step(0.05f);
  const float height = Position().y;
  // The frame of the press may still fall, but this one may not.
  world.Step(0.05f);
  EXPECT_GE(Position().y, height);
}

TEST_F(Abilities, LiftWhoTapsAsHighOnASlowComputer) {
  player->SetTool(Resources::Load<PlayerModifierAsset>("characters/Kite"));
  float heights[2] = {};
  for (const int steps : {1, 3}) {  // in each frame
    player->motor->SetPosition({0, 0.1f, 0});
    world.Run(1);
    // Both rounds last 1.2 seconds, as 72 frames of 1/60 or 24 of 1/20. The button is down for 0.1
    // seconds and up for 0.1 in both, so the heights can be compared.
    for (int frame = 0; frame < 72 / steps; ++frame) {
      InputEvents::SetAction("Jump", frame * steps % 12 < 6);
      world.Step(static_cast<float>(steps) / 60);
    }
    heights[steps == 3] = Position().y;
  }
  EXPECT_NEAR(heights[1], heights[0], 0.3f);
}

TEST_F(Abilities, HoversNoMoreOnWhatItGainsInTheAir) {
  world.Create<SoundEventManager>();
  SetMode(1);
  player->energy = 10;
  SoundCapture sounds;
  InputEvents::SetAction("Jump");
  // The button is held for 1.5 seconds, longer than the energy lasts. What comes back in the air
  // must not start the hover again, which would be heard as a second start.
  for (int frame = 0; frame < 45; ++frame) world.Step(1 / 30.f);
  EXPECT_EQ(std::ranges::count(sounds.Events(), "Hover_Start"), 1);
}

TEST_F(Abilities, FlyAsFastWhileTimeSlowsAndGoesOn) {
  SetMode(1);
  InputEvents::SetAction("Jump");
  world.Run(1.5f);
  const float usual = player->motor->Velocity().y;
  for (const float scale : {0.2f, 1.f})
    while (Time::timeScale != scale) {
      // The loop ends only because the last step meets the scale exactly; a step past it or just
      // short would go on for ever.
      TimeScaleUtility::StepTowards(scale, 0.1f);
      world.Step();
      EXPECT_NEAR(player->motor->Velocity().y, usual, 1) << Time::timeScale;
    }
}

TEST_F(Abilities, CarryNobodyWithAnEmptyTankWhoTaps) {
  SetMode(1);
  player->motor->SetPosition({0, 30, 0});
  player->energy = 3;
  float aloft = 0;
  // Each round is a tap of 0.05 seconds and a break of 0.15. He may not stay up on what he regains
  // between the taps; the limit of 20 ends the loop if he does.
  for (; aloft < 20 && !player->motor->Grounded(); aloft += 0.2f) {
    Hold("Jump", 0.05f);
    world.Run(0.15f);
  }
  EXPECT_LT(aloft, 10);
}

TEST_F(Abilities, JumpForWhoPressesJustBeforeHeLandsWithAnEmptyTank) {
  SetMode(1);
  player->motor->SetPosition({0, 2, 0});
  while (Position().y > 0.5f) world.Step();
  // Half a unit above the ground with nothing to hover on, so the press has to wait for the
  // landing and become a jump there.
  player->energy = 0;
  InputEvents::SetAction("Jump");
  world.Run(0.1f);
  EXPECT_GT(Highest(0.5f), 1);
}

TEST_F(Abilities, DashOutOfNoPauseInWhichTheirButtonWasPressed) {
  PauseController::Instance()->AddPauser(player);
  Press("Dash");
  Release("Dash");
  PauseController::Instance()->RemovePauser(player);
  world.Run(0.2f);
  // The rest after a dash would show that one had begun, even if he had hardly moved.
  EXPECT_FALSE(player->IsDashCoolingDown());
}

TEST_F(Abilities, AreAsGreatInSlowMotion) {
  TimeScaleUtility::SetTimeScale(0.5f);
  const Vector3 before = Position();
  Press("Dash");
  Release("Dash");
  // 0.6 seconds at half speed are 0.3 of the game's, enough for the dash to go its usual way.
  world.Run(0.6f);
  EXPECT_NEAR(Position().z - before.z, 5.4f, 0.8f);
  Press("Jump");
  Release("Jump");
  // The jump takes twice as long in slow motion, and its length must not be mistaken for a fall.
  while (!player->motor->Grounded()) {
    EXPECT_FALSE(player->hub->OutOfControl.IsActive()) << "it is a jump, and no fall";
    world.Step();
  }
}

}  // namespace
}  // namespace halvorn
