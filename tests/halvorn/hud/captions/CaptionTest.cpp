/*
 * Follows captions from the request to the closing of their panel. A test hands a CaptionSequence
 * to the tracker, which lets it be told at once or after the one that is running; the panel then
 * spells out its lines, and goes on by time, by a key, or when the deed named in waitKey is marked
 * as seen. The tests move the clock with Run and Step and read text, alpha and sequence from the
 * panel. One fixture has a panel with nothing but a label, the other the whole HUD with a player.
 * The film at the end stands apart and is watched through its callback.
 */
#include "engine/audio/AudioSource.h"
#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/base/Time.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionPanel.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/IntroductionFilm.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/panels/SmallWidgets.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/pages/MenuPage.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

// A panel with no more than a label for its text, and two sequences: told has two lines, of which
// the second waits for "Ran", and next has none.
class Captions : public testing::Test {
 protected:
  Captions() {
    panel = world.Create<OverlayCaptionPanel>();
    panel->lineText = world.Create<Label>();
    tracker = world.Create<FirstEncounterTracker>();
    told->lines.resize(2);
    told->lines[0].text = "Run!";
    told->lines[1].text = "Faster";
    told->lines[1].waitKey = "Ran";
  }

  // Bind takes the function as a template argument, so it has to be static, and so has its count.
  // That outlives each test, and whoever reads it sets it to 0 first.
  static void CountClosed() { ++timesClosed; }
  static inline int timesClosed;

  World world;
  Ref<OverlayCaptionPanel> panel;
  Ref<FirstEncounterTracker> tracker;
  Ref<CaptionSequence> told = new CaptionSequence, next = new CaptionSequence;
};

TEST_F(Captions, TellLineByLineAndWaitForWhatThePlayerShouldDo) {
  timesClosed = 0;
  panel->onClosed = Bind<&Captions::CountClosed>();
  tracker->Show(told);
  // told is running by now, so next has to wait for its turn.
  tracker->Show(next);
  // 1.5 seconds get the panel past its opening and into the first line; other tests here count on
  // that, too.
  world.Run(1.5f);
  EXPECT_EQ(panel->lineText->text, "Run!");
  // Far more time than the second line needs to be read, and yet it stays, as nobody has marked
  // "Ran" so far. Nothing counts as closed before that.
  world.Run(20);
  EXPECT_EQ(panel->lineText->text, "Faster");
  EXPECT_EQ(panel->sequence, told);
  EXPECT_EQ(timesClosed, 0);

  FirstEncounterTracker::MarkSeen("Ran");
  world.Run(0.6f);
  EXPECT_EQ(panel->sequence, next);  // has no lines, and so is soon over
  world.Run(3);
  EXPECT_FALSE(panel->IsOverlayActive());
  EXPECT_EQ(timesClosed, 1);  // not again for the next one
}

TEST_F(Captions, StandStillUnderAMenu) {
  tracker->Show(told);
  world.Run(1.5f);
  // The two reasons to halt overlap: the focus goes and comes back while the silence lasts. Its
  // return may not set the captions going, so the first line is still there 20 seconds later, and
  // only the end of the silence lets the second one come.
  FirstEncounterTracker::SetSilence(panel, true);
  Frame::SetFocused(false);  // he looks into another window, too
  world.Run(1);
  Frame::SetFocused(true);
  world.Run(20);
  EXPECT_EQ(panel->lineText->text, "Run!");
  FirstEncounterTracker::SetSilence(panel, false);
  world.Run(5);
  EXPECT_EQ(panel->lineText->text, "Faster");
}

/// There are three lines for hundreds of levels.
TEST_F(Captions, DontSayTheSameTwiceInARow) {
  const Ref<CaptionSequence> third(new CaptionSequence);
  for (int i = 0; i < 12; ++i) {
    // Taken before the reset, so that the comparison holds whatever the reset does to the panel's
    // sequence. If the draws were blind, eleven in a row would differ from the one before with a
    // chance of (2/3)^11, about 0.012, so twelve rounds are enough to notice.
    const Ref<CaptionSequence> last = panel->sequence;
    panel->ResetPanels();
    tracker->ShowRandom({told, next, third}, true);
    EXPECT_NE(panel->sequence, last) << i;
  }
}

/// Whoever dies in the middle of a lesson would never hear its end.
TEST_F(Captions, AreNewAgainWhenTheyWereCutOff) {
  const auto saves = world.Create<SaveManager>();
  const Ref<CaptionSequence> lesson = Resources::Load<CaptionSequence>("captions/first-level");
  // Tells the lesson for so many seconds, then cuts it off, and returns whether the profile had it
  // as seen by then. That is read before the cut, and the tracker has to agree with it afterwards:
  // the cut itself may neither add the lesson nor take it away.
  const auto tellFor = [&](float seconds) {
    tracker->Show(lesson);
    world.Run(seconds);
    const bool isKept = saves->profile.HasSeen(lesson->Name());  // the game may end here
    panel->ResetPanels();
    EXPECT_EQ(tracker->HasSeen(lesson), isKept);
    return isKept;
  };
  EXPECT_FALSE(tellFor(7));  // its second line
  for (const bool isKnown : {false, true}) {
    tracker->Show(lesson);
    world.Run(1);
    // Here the argument decides, not the time: after a single second the lesson stays new with
    // false and counts as seen with true.
    panel->Hush(isKnown);
    EXPECT_EQ(tracker->HasSeen(lesson), isKnown);
    panel->ResetPanels();
  }
  // Hush(true) has just marked the lesson. It has to be new again, or the 20 seconds that follow
  // would prove nothing.
  saves->profile.seenEncounterNames.clear();
  EXPECT_TRUE(tellFor(20));
  EXPECT_TRUE(tellFor(1)) << "he knows it by now";
}

/// The same panel as players have it, with somebody who presses keys.
class Told : public Arena {
 protected:
  // The HUD is spawned first because the panel is taken from it through Instance().
  Told() {
    world.Spawn("hud/hud");
    panel = OverlayCaptionPanel::Instance();
    tracker = world.Create<FirstEncounterTracker>();
    told->lines.resize(2);
    told->lines[0].text = "This is a line that takes its time.";
    // Only one of these two prompts becomes a BindingGlyph, so Keys() is 1 in this line, and 0 in
    // the next, which has no prompts.
    told->lines[0].prompts = {{true, "Dash"}, {false, "Run"}};
    told->lines[1].text = "And so does the next one.";
  }
  // Holds the key for one frame and leaves it up for another, so that two Taps of the same key are
  // two presses and not one long one.
  void Tap(KeyCode key) {
    InputEvents::Press(key);
    world.Step();
    InputEvents::Release(key);
    world.Step();
  }
  int Keys() const {
    return static_cast<int>(panel->captionPanel->GetComponentsInChildren<BindingGlyph>().size());
  }

  Ref<OverlayCaptionPanel> panel;
  Ref<FirstEncounterTracker> tracker;
  Ref<CaptionSequence> told = new CaptionSequence;
};

TEST_F(Told, ShowsItsKeysThoughItWasAskedForBelowAPage) {
  FirstEncounterTracker::SetSilence(panel, true);
  world.Run(0.1f);
  tracker->Show(told);
  world.Run(0.1f);
  EXPECT_EQ(panel->captionPanel->canvasGroup->Alpha(), 1);
}

/// Else his mouth stays shut, too.
TEST_F(Told, HasAVoiceInEachLineThatTheLiftSays) {
  tracker->Show(Resources::Load<CaptionSequence>("captions/shop"));
  world.Run(1.6f);
  EXPECT_TRUE(panel->voiceSource->isPlaying());
}

TEST_F(Told, CanBeHurriedWhileTheGameWaits) {
  tracker->Show(told, true, false);
  world.Run(0.2f);
  EXPECT_TRUE(player->IsInputPaused());
  EXPECT_EQ(Keys(), 1);
  // A line takes two presses: the first completes the text that is still being spelt out, the
  // second goes on to the next line. Two lines therefore need four, and the last one also gives
  // the player his input back.
  Tap(KeyCode::Return);
  EXPECT_EQ(panel->lineText->text, told->lines[0].text);
  // The text is spelt out by raising maxVisibleCharacters; the line is whole as soon as that has
  // reached the number of its characters.
  EXPECT_GE(panel->lineText->maxVisibleCharacters, panel->lineText->CharacterCount());
  Tap(KeyCode::Return);
  EXPECT_EQ(panel->lineText->text, told->lines[1].text);
  EXPECT_EQ(Keys(), 0);
  Tap(KeyCode::Return);
  Tap(KeyCode::Return);
  world.Run(1);
  EXPECT_FALSE(panel->IsOverlayActive());
  EXPECT_FALSE(player->IsInputPaused());
}

TEST_F(Told, GoesOnOnlyForWhoMeansThat) {
  told->lines[0].advanceByInput = true;
  tracker->Show(told);
  // Just past the opening, 0.15 seconds into the first line. Most of it is still to be spelt out,
  // so a press that counts can be told from one that doesn't.
  world.Run(panel->openTime + panel->openHold + 0.15f);
  const auto isWhole = [&] {
    return panel->lineText->maxVisibleCharacters >= panel->lineText->CharacterCount();
  };
  const auto keys = InputKit::Player()->GetMap(ControllerKind::Keyboard);
  // Return gets a meaning in play as well. While it has that, the press belongs to the play and
  // may not hurry the line, though advanceByInput is set.
  const auto use = keys->Add(*InputKit::FindAction("Interact"), AxisRange::Positive,
                             *InputElement::Find(ControllerKind::Keyboard, "Return"));
  for (const KeyCode key : {KeyCode::Space, KeyCode::Return}) Tap(key);
  EXPECT_FALSE(isWhole()) << "he jumps, and uses something";
  // Only the mapping goes. The same key now means nothing else, and so it completes the line.
  keys->Delete(use->id);
  Tap(KeyCode::Return);
  EXPECT_TRUE(isWhole());
}

TEST_F(Told, LetsWhoeverPlaysReadOn) {
  tracker->Show(told);
  world.Run(panel->openTime + panel->openHold + 0.15f);
  // This line has no advanceByInput, and the play isn't paused for it, so the press changes
  // nothing.
  Tap(KeyCode::Return);
  EXPECT_LT(panel->lineText->maxVisibleCharacters, panel->lineText->CharacterCount());
  // Asked for and cut off before a frame has passed: the pause has to go together with the
  // sequence that wanted it.
  tracker->Show(told, true, false);
  panel->ResetPanels();
  world.Step();
  EXPECT_FALSE(player->IsInputPaused()) << "nobody waits for what isn't told any more";
}

TEST_F(Told, LeavesNobodyWaitingWhereTheHudIsHidden) {
  // The first request has a frame to pause the play before the HUD is hidden, the second comes
  // when it is hidden already. Neither may leave the input paused.
  tracker->Show(told, true, false);
  world.Step();
  CheatCommands::SetHudRootShown(false);
  tracker->Show(told, true, false);
  world.Step();
  EXPECT_FALSE(player->IsInputPaused());
  // Thrown back so that no later test begins with a hidden HUD.
  CheatCommands::SetHudRootShown(true);
}

TEST_F(Told, ShowsNothingOfTheNextOneBeforeItsTime) {
  const Ref<CaptionSequence> next = new CaptionSequence;
  next->lines = told->lines;
  // next has its own copy of the lines, so told is empty now and over without saying anything.
  told->lines.clear();
  tracker->Show(told);
  tracker->Show(next);
  // Stops in the very frame in which next takes over; the limit of 300 keeps the test from
  // hanging. At that moment its glyph exists already, while the group around it has to be
  // invisible still.
  for (int frame = 0; frame < 300 && panel->sequence != next; ++frame) world.Step();
  EXPECT_EQ(Keys(), 1);
  EXPECT_EQ(panel->mainGroup->Alpha(), 0);
  world.Run(0.5f);
  EXPECT_EQ(panel->mainGroup->Alpha(), 1);
}

TEST_F(Told, StandsAboveAPageAndBelowInAFight) {
  const auto page = world.Create<MenuPage>();
  // A lower anchor of 1 hangs the panel from the top edge of its parent.
  const auto isAbove = [&] { return panel->panel->AnchorMin().y == 1; };
  told->lines[0].label = "Ball";
  // Both lines need prompts, or the keys would be missing from the second for want of any, and not
  // because of the page.
  told->lines[1].prompts = told->lines[0].prompts;
  page->Open();
  tracker->Show(told);
  world.Run(1);
  EXPECT_TRUE(isAbove());
  EXPECT_EQ(panel->labelGroup->Alpha(), 0) << "the edge of the screen would cut it off";
  const auto keys = panel->captionPanel->canvasGroup;
  EXPECT_EQ(keys->Alpha(), 0) << "they do something else there";
  // The order matters: with true at the end, the focus is back for the rest of the test.
  for (const bool isLookedAt : {false, true}) {
    Application::isFocused = isLookedAt;
    world.Run(0.2f);
    EXPECT_EQ(keys->Alpha(), 0) << "nor as he comes back from another window";
  }
  page->Close();
  world.Run(0.5f);
  EXPECT_EQ(keys->Alpha(), 1);
  EXPECT_EQ(panel->labelGroup->Alpha(), 1);
  EXPECT_FALSE(isAbove());
  EXPECT_EQ(panel->mainGroup->Alpha(), 1);

  page->Open();
  world.Step();
  // CurrentLine() is null once the last line is over. Each frame until then is looked at, so that
  // keys which flash up for a moment between two lines are noticed.
  for (; panel->CurrentLine(); world.Step())
    ASSERT_EQ(keys->Alpha(), 0) << "in the next line neither";
  world.Step();
  // The group has to be visible still, or the 0 after the page has closed would prove nothing.
  ASSERT_GT(panel->openGroup->Alpha(), 0.5f);
  page->Close();
  world.Step();
  EXPECT_EQ(panel->openGroup->Alpha(), 0) << "it closes, and would do so over the play";
}

TEST_F(Told, TeachesNobodyToFightWhoHasWon) {
  const Ref<CaptionSequence> alarm = new CaptionSequence;
  alarm->lines = told->lines;
  told->titleKey = "The lift";
  tracker->Show(told);
  // alarm waits behind told. The end of the level has to stop the voice within the call, and pass
  // over alarm as well, so that a second later the panel has the sequence for a cleared level.
  tracker->Show(alarm);
  world.Run(1.5f);
  ASSERT_TRUE(panel->voiceSource->isPlaying());
  level->AbortLevel();
  EXPECT_FALSE(panel->voiceSource->isPlaying());
  world.Run(1);
  EXPECT_EQ(panel->sequence, CaptionSettings::Instance()->levelCleared);
}

TEST_F(Told, SaysOnceThatAPlaceIsSilent) {
  world.Create<SaveFiles>();
  const auto saves = world.Create<SaveManager>();
  ContentRoller choice;
  choice.content = Resources::Load<RewardDefinition>("levels/gate");
  level->levelChoice = &choice;
  // Ends the level once more and counts the notices in the HUD. levelCleared is taken back first,
  // so that the second call is a win like the first.
  const auto win = [this] {
    level->levelCleared = false;
    level->AbortLevel();
    return HudManager::Instance()->GetComponentsInChildren<FadingNotice>().size();
  };
  EXPECT_EQ(win(), 0) << "the lift does";
  // The first win is told by a caption, and so needs no notice. With that caption marked as seen,
  // the notice has to take its place.
  saves->profile.MarkSeen(CaptionSettings::Instance()->levelCleared->Name());
  EXPECT_EQ(win(), 1);
  // choice ends with this function, while the level is still there when the fixture is taken down;
  // it may not keep the pointer.
  level->levelChoice = {};
}

TEST_F(Told, TeachesNewPlayersThoughTheLiftStillSpeaksAsTheirLevelBegins) {
  tracker->Show(told);
  world.Run(1);
  PlayerCharacter::LevelStarted.Raise();
  // Goes on by whole seconds until told gives way, so the test needn't know how long that takes.
  // What comes next has to be the sequence that LevelStarted asked for while told was running.
  for (int second = 0; second < 20 && panel->sequence == told; ++second) world.Run(1);
  EXPECT_EQ(panel->sequence, CaptionSettings::Instance()->levelBegun);
}

TEST_F(Told, TellsNobodyOfAnAlarmWhomTheLiftHasJustToldOfIt) {
  world.Create<LevelAlertManager>()->TriggerAlert({}, {});
  const auto notices = [] {
    return HudManager::Instance()->GetComponentsInChildren<FadingNotice>().size();
  };
  world.Step();
  EXPECT_EQ(notices(), 1);
  // The notice is on the screen as the caption begins. After the caption has been cut off it may
  // not come back, for he has been told already.
  tracker->Show(CaptionSettings::Instance()->introductionAlarm, true);
  world.Run(1);
  panel->ResetPanels();  // play goes on
  world.Run(0.1f);
  EXPECT_EQ(notices(), 0);
}

TEST_F(Told, ExplainsNoAlarmThatIsOver) {
  // The alarm ends in a second, while told still has the panel. When the turn of introductionAlarm
  // comes there is nothing left to explain, so it is passed over and the panel closes.
  world.Create<LevelAlertManager>()->alertEndTime = Time::time + 1;
  tracker->Show(told);
  tracker->Show(CaptionSettings::Instance()->introductionAlarm);
  world.Run(12);
  EXPECT_FALSE(panel->IsOverlayActive());
}

TEST_F(Told, NamesTheButtonsOfWhatHeHolds) {
  const auto pads = Resources::Load<Sprite>("hud/lift"), keys = Resources::Load<Sprite>("hud/coin");
  // The name in braces is replaced by the button that has this action on the device in use: MOUSE
  // 1 at first, and RT once the pad has been touched. Pressing A is enough for that, though it
  // isn't the button that fires. The picture changes in the same way.
  told->lines[0].text = "Fire with {Fire1}.";
  told->lines[0].label = "These";
  told->lines[0].deviceImage = {true, pads, keys};
  tracker->Show(told);
  world.Run(1.5f);
  EXPECT_EQ(panel->lineText->text, "Fire with MOUSE 1.");
  EXPECT_EQ(panel->lineImage->sprite, keys);
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "A")->id, 1);
  world.Run(0.1f);
  EXPECT_EQ(panel->lineText->text, "Fire with RT.");
  EXPECT_EQ(panel->lineImage->sprite, pads);
}

TEST_F(Told, SaysWhatToDoInTheLanguageThatHeChoosesMeanwhile) {
  // Keeps the line on the panel, so that the same label is there when the language changes. No
  // step follows that change: the word has to be another within the call.
  told->lines[0].waitKey = "Mapped";
  told->lines[0].prompts = {{.value = "Map"}};
  tracker->Show(told);
  world.Run(1.5f);
  const auto word = panel->captionPanel->GetComponentInChildren<Label>();
  EXPECT_EQ(word->text, "Map");
  Localizer::SetLanguage("German");
  EXPECT_EQ(word->text, "Karte");
}

TEST_F(Told, GrowsForALongerLanguage) {
  told->lines.resize(1);
  told->lines[0] = {};
  told->lines[0].text = "It is short.";
  tracker->Show(told);
  world.Run(1.5f);
  // The height that the text would like to have less the height that it has. Above 0 something is
  // cut off; half a unit is left for rounding.
  const auto lacks = [this] {
    return panel->lineText->PreferredSize().y - RectTransform::Of(*panel->lineText)->Height();
  };
  EXPECT_LE(lacks(), 0.5f);
  told->lines[0].text =
      "All that was short before has become a line that goes on and on, as lines "
      "do in some languages, and still nothing of it may be cut off.";
  // The text was changed without the panel's knowledge. The event makes it read the line again, as
  // it does for a translation of another length.
  Localizer::LanguageChanged.Raise();
  world.Run(0.5f);
  EXPECT_LE(lacks(), 0.5f);
}

TEST_F(Told, IsNoHigherThanWhatIsSaidUntilHeActs) {
  told->lines[0].waitKey = "Ran";
  told->lines[1].text =
      "Then it has a lot to say, and none of that is short. It goes on and on, and "
      "nobody knows when it will end, or why it ever began.";
  tracker->Show(told);
  // Without waitKey the long line could have its turn by now. As it is, the height measured here
  // belongs to the first line alone, though the long one is already known.
  world.Run(8);
  const float before = panel->panel->Height();
  EXPECT_LT(before, 130);  // two lines
  FirstEncounterTracker::MarkSeen("Ran");
  world.Run(8);
  EXPECT_GT(panel->panel->Height(), before + 20);
  EXPECT_LE(panel->lineText->PreferredSize().y, RectTransform::Of(*panel->lineText)->Height() + 1);
}

TEST_F(Told, WaitsForTheDeedWhateverIsPressed) {
  told->lines[0].waitKey = "Dashed";
  // Set as well, to show that waitKey outweighs it: four presses don't get past the line.
  told->lines[0].advanceByInput = true;
  tracker->Show(told);
  world.Run(1.5f);
  for (int i = 0; i < 4; ++i) Tap(KeyCode::Return);
  // Close to the right name, but not the same. The line goes on waiting, and the warning has
  // something to suggest.
  FirstEncounterTracker::MarkSeen("Dash");
  engine::LogCapture log;
  // Over a minute of waiting has to give exactly one warning; one that is repeated would make it
  // two lines or more.
  world.Run(62);
  EXPECT_EQ(panel->lineText->text, told->lines[0].text);
  ASSERT_EQ(log.Lines().size(), 1u) << "who has misspelt it looks for this";
  EXPECT_TRUE(log.Contains("waits for \"Dashed\"; did you mean \"Dash\"?"));
  FirstEncounterTracker::MarkSeen("Dashed");
  world.Run(0.1f);
  EXPECT_EQ(panel->lineText->text, told->lines[1].text);
}

int timesEnded;
// The callback passes a bool, which doesn't matter to the count.
void CountEnded(bool) { ++timesEnded; }

// Gives the film just the parts that it works with. The hint starts out invisible so that a test
// can see it appear, and timesEnded starts from 0 because it outlives the world.
Ref<IntroductionFilm> ShowFilm(World& world, float length) {
  world.Create<InputManager>();
  const auto film = world.Create<IntroductionFilm>();
  film->length = length;
  film->stage = world.Create();
  film->veil = world.Create<CanvasGroup>();
  film->skipHint = world.Create<CanvasGroup>();
  film->skipHint->SetAlpha(0);
  film->skipRing = world.Create<Image>();
  film->onEnded = Bind<&CountEnded>();
  timesEnded = 0;
  return film;
}

TEST(IntroductionFilm, GivesWayHoweverLongAFrameTakesMeanwhile) {
  // A film of length 0 gives way from the start. The slow frame of 0.33 seconds comes after 1 to
  // 40 ordinary ones, up to about 0.67 seconds in, and so falls on another moment each time. The
  // film has to end once wherever it falls, and be gone afterwards.
  for (int frames = 1; frames <= 40; ++frames) {
    World world;
    const auto film = ShowFilm(world, 0);
    world.Run(frames / 60.f);
    world.Step(0.33f);
    world.Run(1);
    EXPECT_EQ(timesEnded, 1) << "after frame " << frames;
    EXPECT_FALSE(film);
  }
}

TEST(IntroductionFilm, IsSkippedByThePressAfterTheOneThatTellsHow) {
  World world;
  world.Create<SaveManager>()->options.interactHoldAfterUse = true;
  const auto film = ShowFilm(world, 20);
  for (int presses = 0; presses < 2; ++presses) {
    // The count of presses is also what is expected: the hint has alpha 0 before the first and 1
    // before the second, and the film has ended 0 times after the first and once after the second.
    // Both rounds take 3.2 seconds together, so a film of 20 can't have ended by itself.
    EXPECT_EQ(film->skipHint->Alpha(), presses);
    InputEvents::Press(KeyCode::Return);
    world.Run(0.1f);
    InputEvents::Release(KeyCode::Return);
    world.Run(1.5f);
    EXPECT_EQ(timesEnded, presses);
  }
}

}  // namespace
}  // namespace halvorn
