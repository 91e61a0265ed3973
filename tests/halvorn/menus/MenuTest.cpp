/*
 * Plays the menu as a player does: events of keys, pointer and controller go in, frames run, and
 * the tests read the chosen row, the shown texts, the options and the profile. The fixture loads
 * the menu and offers the steps that tests chain, above all Choose(), which finds a row by its
 * name, and WaitForScene(), which sees a load through. Tests that look at saved files point the
 * data path at a folder of their own and use Restart(), which ends pending writes before it resets
 * the engine's frame state and loads the menu again.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <set>

#include "engine/World.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Language.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/input/Controller.h"
#include "engine/input/ControllerMap.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Json.h"
#include "engine/scene/SceneManager.h"
#include "engine/services/Console.h"
#include "engine/services/FeedbackForm.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/hud/panels/SmallWidgets.h"
#include "halvorn/lighting/film/MultiModeFilterEffect.h"
#include "halvorn/menus/FeatureSettings.h"
#include "halvorn/menus/MainMenuController.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/bindings/ControlsRemapScreen.h"
#include "halvorn/menus/options/DefaultsResetButton.h"
#include "halvorn/menus/options/DisplayOptions.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/options/SteppedOption.h"
#include "halvorn/menus/options/ToggleOptions.h"
#include "halvorn/menus/pages/EntryListPanel.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/pages/PageScaler.h"
#include "halvorn/menus/pages/ProfileSlotPage.h"
#include "halvorn/menus/pages/SettingsPages.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunStatsScreen.h"
#include "halvorn/menus/results/UnlockedRow.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/FileStorage.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/start/PauseController.h"
#include "tests/halvorn/Run.h"
#include "tests/halvorn/menus/Legible.h"
#include "tests/halvorn/platform/saves/FullDisk.h"

namespace halvorn {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::Pair;

/// A new player in front of the menu.
class Menu : public testing::Test, protected KeyPlayer {
 protected:
  // Set before the first scene loads, so that a new game leads straight to the player. The test
  // about the film switches it back.
  Menu() {
    FeatureSettings::Instance()->skipsIntroduction = true;
    Begin();
  }

  // The second gives the menu time to be seen, as it takes no press from before that.
  void Begin() {
    SceneManager::LoadSceneNow("menu");
    world.Run(1);
  }
  // Down for 0.1 s, which is too short for a held key to walk on. The 0.4 s after it let a page
  // open or close before the next press.
  void Press(KeyCode key) {
    Hold(key, 0.1f);
    world.Run(0.4f);
  }
  // Rows bear their names on the parent of the selectable element. With nothing chosen the name is
  // empty.
  static std::string Selected() {
    const auto element = MenuPage::CurrentPage()->selected;
    return element ? element->transform->Parent()->gameObject->Name() : "";
  }
  /// Goes down to the row of that name and takes it.
  void Choose(std::string_view row) {
    // Walks only downwards and needs S to do so, which tests that change keys must bear in mind. A
    // missing row throws, as going on would confirm whatever happens to be chosen.
    for (int i = 0; i < 12 && Selected() != row; ++i) Press(KeyCode::S);
    if (Selected() != row) throw std::runtime_error(Text("There is no row named ", row));
    Press(KeyCode::Return);
  }
  void WaitForScene() {
    // Three rounds, 1.5 s, always pass, because a load may begin only some time after the choice.
    // The limit of 60 rounds is 30 s.
    for (int i = 0; i < 60 && (i < 3 || SceneLoader::Instance()->isLoading); ++i) world.Run(0.5f);
    EXPECT_FALSE(SceneLoader::Instance()->isLoading);
    // No scene may begin with time still stopped or slowed by the one before.
    EXPECT_EQ(Time::timeScale, 1);
  }
  /// As the next day finds the game.
  void Restart() {
    // Files must be complete before the state is reset, or the next start could read older ones.
    BackgroundWorker::FinishWrites();
    Frame::Reset();
    Begin();
  }
  // The data path leaves the folder before the folder is removed. Where a test has made none,
  // remove_all() simply finds nothing.
  ~Menu() override {
    Application::SetPersistentDataPath("");
    std::filesystem::remove_all(folder);
  }

  // The process id keeps tests that run side by side in several processes out of each other's
  // folders.
  const std::string folder = Text(testing::TempDir(), "menu", getpid());
};

TEST_F(Menu, LeadsIntoTheGameAndBack) {
  Choose("Play");
  EXPECT_EQ(Selected(), "Even") << "is meant for most";
  Choose("Harsh");
  WaitForScene();
  ASSERT_TRUE(PlayerCharacter::Instance());
  EXPECT_EQ(SaveManager::Instance()->profile.difficultyIndex, 2);

  Press(KeyCode::Escape);
  ASSERT_TRUE(MenuScreenSet::IsMenuOpen());
  // Leaving through the pause menu doesn't give the run up. The main menu then has to offer its
  // continuation and hide the row for a new one.
  Choose("End run");
  Choose("Yes");
  WaitForScene();
  EXPECT_FALSE(PlayerCharacter::Instance());
  EXPECT_FALSE(MainMenuController::IsFreshStart()) << "the run waits";
  EXPECT_EQ(MainMenuController::Instance()->startButtonLabel->text, "Continue the run");
  EXPECT_FALSE(MainMenuController::Instance()->newRunRow->activeSelf()) << "it would be no other";

  Choose("Play");
  WaitForScene();
  EXPECT_TRUE(PlayerCharacter::Instance()) << "it goes on without a question";
}

TEST_F(Menu, OpensAndClosesAPageWithAKeyOfItsOwn) {
  // Loaded once more, so that the page can be given its key before the menu's first frame.
  SceneManager::LoadSceneNow("menu");
  const auto menu = MainMenuController::Instance();
  const auto page = menu->shortcutPage = menu->difficultyPage;
  world.Run(1);
  Press(KeyCode::Tab);
  EXPECT_TRUE(page->IsCurrent());
  page->selectionLocked = true;
  Press(KeyCode::Tab);
  EXPECT_TRUE(page->IsCurrent()) << "it may be asking for a key";
  page->selectionLocked = false;
  Press(KeyCode::Tab);
  EXPECT_TRUE(menu->IsCurrent());
}

TEST_F(Menu, AHeldKeyWalksOn) {
  // The key stays down for the whole test. The first 0.3 s are to bring one step, the next 0.3 s
  // at least one more.
  InputEvents::Press(KeyCode::S);
  world.Run(0.3f);
  const std::string next = Selected();
  world.Run(0.3f);
  EXPECT_NE(Selected(), next);

  // Opened while S is still down: a key that was pressed on one page mustn't walk through the
  // next.
  MainMenuController::Instance()->difficultyPage->Open();
  world.Run(0.1f);
  const std::string first = Selected();
  world.Run(1);
  EXPECT_EQ(Selected(), first) << "of another page";
  InputEvents::Release(KeyCode::S);
}

TEST_F(Menu, NothingOpensUnderTheCurtain) {
  Choose("Play");
  Press(KeyCode::Return);
  WaitForScene();
  MainMenuController::ReturnToMainMenu();
  // Single steps stop at the first frame in which the loader is at work, the one in which Escape
  // has to be ignored.
  for (int i = 0; i < 500 && !SceneLoader::Instance()->isLoading; ++i) world.Step();
  ASSERT_TRUE(SceneLoader::Instance()->isLoading);
  InputEvents::Press(KeyCode::Escape);
  world.Step();
  InputEvents::Release(KeyCode::Escape);
  EXPECT_FALSE(MenuScreenSet::IsMenuOpen());
}

TEST_F(Menu, KeysChooseNothingBehindTheCurtain) {
  SceneLoader::Instance()->LoadScene("menu", true);
  // Stops when the new menu is there but still hidden, which is when its rows could already take
  // keys.
  for (int i = 0; i < 500 && !SceneLoader::Instance()->isSceneReady; ++i) world.Step();
  ASSERT_TRUE(SceneLoader::Instance()->isLoading);
  Press(KeyCode::S);
  Press(KeyCode::Return);
  WaitForScene();
  EXPECT_EQ(Selected(), "Play");
  // Shows that S does work once the menu is seen, so the check before it didn't pass for want of a
  // working key.
  Press(KeyCode::S);
  EXPECT_NE(Selected(), "Play");
}

TEST_F(Menu, NothingIsToldBehindTheCurtain) {
  SceneLoader::Instance()->LoadScene("great/walker", true);
  // WaitForScene() would run on in half seconds and miss the moment. Here the steps end with the
  // load, when the sequence is set but no line of it may have been shown.
  for (int i = 0; i < 500 && SceneLoader::Instance()->isLoading; ++i) world.Step();
  const auto panel = OverlayCaptionPanel::Instance();
  ASSERT_TRUE(panel->sequence) << "how to beat it";
  EXPECT_EQ(panel->lineText->text, "");
  world.Run(1);
  EXPECT_NE(panel->lineText->text, "");
}

// Time alone doesn't make a page seen. Two seconds pass in slow pictures, each with a press of
// Return, and the menu must still be current; the same key has to work afterwards.
TEST_F(Menu, TakesNoPressFromBeforeItIsSeen) {
  SceneManager::LoadSceneNow("menu");
  Frame::Run(0.02f);
  for (int slow = 0; slow < 2; ++slow) {  // as the first pictures after a load are
    InputEvents::Press(KeyCode::Return);
    Frame::Run(1);
    InputEvents::Release(KeyCode::Return);
  }
  EXPECT_TRUE(MainMenuController::Instance()->IsCurrent());
  Press(KeyCode::Return);
  EXPECT_FALSE(MainMenuController::Instance()->IsCurrent());
}

/// Walks through all pages and changes each row; then he begins another day.
TEST_F(Menu, EverySettingIsKept) {
  Application::SetPersistentDataPath(folder);
  const auto begin = [&] {
    Restart();
    InputKit::Connect(ControllerKind::Joystick, "Pad");  // or some would be hidden
  };
  begin();
  // Opens each page of options and returns a line such as "label: value" for each row. With
  // changes it moves every row one step on; without, it only reads, and expects that opening a
  // page alters nothing.
  const auto values = [&](bool changes) {
    std::vector<std::string> texts;
    for (const auto& page : Object::FindObjectsOfType<OptionsPage>(true)) {
      page->Open();
      world.Run(0.5f);
      // From below, as the first ones may leave others without a meaning.
      auto options = page->GetComponentsInChildren<OptionBase>();
      std::ranges::reverse(options);
      for (const auto& option : options) {
        const std::string before = option->valueLabel->text;
        const auto element = option->GetComponent<SelectableElement>();
        // Upwards, because the rows are visited from the last to the first.
        for (int i = 0; changes && i < 12 && page->selected != element; ++i) Press(KeyCode::W);
        if (changes) Press(KeyCode::D);
        const bool isSingle(option->GetComponent<ResolutionOption>());  // here is only one
        // One check for both uses: the text must differ when a change was asked for, and must not
        // when it wasn't.
        EXPECT_EQ(option->valueLabel->text != before, changes && !isSingle) << option->label->text;
        texts.push_back(Text(option->label->text, ": ", option->valueLabel->text));
      }
      // This page takes effect only when it is applied; Escape alone would drop the changes.
      if (changes && page->Name() == "Picture") Choose("Apply");
      Press(KeyCode::Escape);
    }
    return texts;
  };
  values(true);
  // Read again instead of taken from the first walk, since a row changed later can alter what an
  // earlier one showed.
  const auto changed = values(false);
  Choose("Settings");
  Press(KeyCode::Escape);
  const auto stored = ToJsonText(SaveManager::Options());

  begin();
  const auto kept = values(false);
  ASSERT_EQ(kept.size(), changed.size());
  for (std::size_t i = 0; i < kept.size(); ++i)
    EXPECT_EQ(kept[i], changed[i]) << "it is saved by its place in the RECORD of GameOptions";
  // Rows show rounded or translated values. The JSON compares the stored options themselves.
  EXPECT_EQ(ToJsonText(SaveManager::Options()), stored);
  // From here on the checks ask whether the kept options were also applied at the start, not just
  // read.
  EXPECT_EQ(*QualitySettings::targetFrameRate, 30);
  EXPECT_EQ(*QualitySettings::vSyncCount, SaveManager::Options().vSync);
  const auto canvas = Object::FindObjectsOfType<PageScaler>().front();
  // One step up makes the scale 110 %. The reference gets smaller as the interface grows: 1920 /
  // 1.1 is about 1745.
  EXPECT_FLOAT_EQ(canvas->referenceResolution.x, 1920 / 1.1f);

  // Set behind the pages' back and followed by quitting, so that only the save on the way out can
  // keep it.
  SaveManager::Instance()->options.volume3 = 10;
  Frame::Quit();  // in the middle of the settings
  Restart();
  EXPECT_EQ(SaveManager::Options().volume3, 10);
}

TEST_F(Menu, OffersNoSettingThatWouldChangeNothing) {
  Choose("Settings");
  Choose("Marks");
  const auto others = [&] {
    std::vector<std::string> rows;
    // Starts on the row of the mode and goes down until that row comes round again, collecting
    // what lies between. So it ends where it began, and the next D changes the mode. The limit of
    // nine rows stops it if the mode is never met again.
    for (Press(KeyCode::S); Selected() != "IndicatorModeOption" && rows.size() < 9;
         Press(KeyCode::S))
      rows.push_back(Selected());
    return rows;
  };
  EXPECT_EQ(others().size(), 6U);
  Press(KeyCode::D);  // a compass draws no frames
  EXPECT_THAT(others(), ElementsAre("IndicatorScaleOption", "CategoryIndicatorToggle",
                                    "DeviceIndicatorToggle", "Back"));
  Press(KeyCode::D);  // off
  EXPECT_THAT(others(), ElementsAre("Back"));
}

TEST_F(Menu, SettingsGoBothWaysWithThePointer) {
  Choose("Settings");
  Choose("Controls");
  const auto option = Object::FindObjectsOfType<SensitivityOption>().front();
  // Points first and lets a few frames pass, so that the row is chosen before the button goes
  // down.
  const auto click = [&](std::string_view part) {
    const Vector3 place = option->transform->Find(part)->Position();
    InputEvents::PointMouse({place.x, place.y});
    world.Run(0.1f);
    Press(KeyCode::Mouse0);
    return option->valueLabel->text;
  };
  EXPECT_EQ(click("Less"), "90 %");
  EXPECT_EQ(click("More"), "100 %");
  EXPECT_EQ(click("Name"), "100 %") << "an amount is changed by its bar and arrows alone";
  // The amount runs from 10 to 300 in steps of ten. The middle is 155, which becomes 160.
  EXPECT_EQ(click("Value"), "160 %") << "the middle of its bar";
  const auto smoothing = Object::FindObjectsOfType<MouseSmoothingToggle>().front();
  const bool was = smoothing->value;
  const Vector3 place = smoothing->transform->Find("Switch")->Position();
  InputEvents::PointMouse({place.x, place.y});
  world.Run(0.1f);
  Press(KeyCode::Mouse0);
  EXPECT_NE(smoothing->value, was);
}

TEST_F(Menu, GrowsOnlyOnceThePointerHasLeftItsRows) {
  Choose("Settings");
  Choose("Display");
  const auto option = Object::FindObjectsOfType<InterfaceScaleOption>().front();
  const auto canvas = option->GetComponentInParent<PageScaler>();
  const Vector3 place = option->transform->Find("Less")->Position();
  InputEvents::PointMouse({place.x, place.y});
  world.Run(0.1f);
  // From 100 to 60 in four clicks. If the page grew after the first, "Less" would move away from
  // under the pointer and the other three would miss.
  for (int i = 0; i < 4; ++i) Press(KeyCode::Mouse0);
  EXPECT_EQ(option->valueLabel->text, "60 %") << "each click meets it";
  EXPECT_FLOAT_EQ(canvas->referenceResolution.x, 1920);

  // The last element is a row too, so moving onto it doesn't count as having left them.
  const auto back = RectTransform::Of(*MenuPage::CurrentPage()->LastElement())->WorldCorners();
  InputEvents::PointMouse(Vector2((back[0] + back[2]) / 2));
  world.Run(1);
  EXPECT_FLOAT_EQ(canvas->referenceResolution.x, 1920) << "he may want that one next";
  InputEvents::PointMouse({place.x, place.y});
  world.Run(0.1f);
  // The corner lies outside the rows, and only now may the scale of 60 % take effect: 1920 / 0.6 =
  // 3200.
  InputEvents::PointMouse({0, 0});
  world.Run(0.5f);
  EXPECT_FLOAT_EQ(canvas->referenceResolution.x, 1920 / 0.6f);
  Press(KeyCode::D);
  EXPECT_FLOAT_EQ(canvas->referenceResolution.x, 1920 / 0.7f) << "keys need no pointer";
}

TEST_F(Menu, ShowsTheLookOfThePictureAsItIsChosen) {
  const auto film = Camera::main()->GetComponent<MultiModeFilterEffect>();
  EXPECT_FALSE(film->enabled());
  Choose("Settings");
  Choose("Picture");
  while (Selected() != "FilmOption") Press(KeyCode::S);
  // One step back from the value with which the filter is off. The camera has to follow while the
  // page is still open, without anything being applied.
  Press(KeyCode::A);
  EXPECT_TRUE(film->enabled());
  EXPECT_EQ(film->variant, FilterVariant::TwoPass);
}

TEST_F(Menu, AHeldKeyChangesAnAmountUpToItsEnd) {
  Choose("Settings");
  Choose("Controls");
  const auto amount = Object::FindObjectsOfType<SensitivityOption>().front();
  // Long enough to get from 100 to 300 and to stay there: a held key stops at the end, while a new
  // press goes round to 10.
  Hold(KeyCode::D, 4);
  EXPECT_EQ(amount->valueLabel->text, "300 %");
  Hold(KeyCode::D, 0.1f);
  EXPECT_EQ(amount->valueLabel->text, "10 %") << "a press of its own begins anew";
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const auto push = [&](float x, float y) {
    for (const auto& [axis, value] : {std::pair("Left Stick X", x), {"Left Stick Y", y}})
      InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, axis)->id, value);
  };
  // A full push that leans to the side and a good deal upwards. The greater part, 0.8, has to
  // decide, or the stick would leave the row instead of changing it.
  push(0.8f, 0.6f);
  world.Run(4);
  EXPECT_EQ(amount->valueLabel->text, "300 %") << "no thumb pushes a stick straight";
  // Let go before S is pressed, so that the stick doesn't act on the row below.
  push(0, 0);
  world.Run(0.1f);
  Press(KeyCode::S);
  const auto flag = Object::FindObjectsOfType<InvertLookToggle>().front();
  // A switch has just two values, so a held key that repeated would turn it over and over. It must
  // turn once.
  Hold(KeyCode::D, 2);
  EXPECT_TRUE(flag->value) << "it doesn't flicker";
}

/// In both languages every text has its translation, and room enough.
TEST_F(Menu, NoTextIsMissingOrCutOffOrTooSmall) {
  // Opened before any page, so that all sizes below are measured on the small screen.
  const SmallScreen screen;
  InputKit::Connect(ControllerKind::Joystick, "Pad");  // for which some rows are there
  for (const char* language : {"English", "German"}) {
    Localizer::SetLanguage(language);
    for (const auto& page : Object::FindObjectsOfType<MenuPage>(true)) {
      if (page->IsCurrent()) continue;
      page->Open();
      world.Run(0.5f);
      for (const auto& label : page->GetComponentsInChildren<Label>()) {
        // Text that wraps can't be too wide and counts as 0. The one unit more allows for
        // rounding.
        EXPECT_LE(label->wrap ? 0 : label->PreferredSize().x,
                  RectTransform::Of(*label)->Width() + 1)
            << language << ": " << label->text;
        EXPECT_GE(CapitalHeight(*label), kLeastCapital) << language << ": " << label->text;
      }
      // Titles of tabs are looked up when a tab is shown, so each has to be visited to find out
      // whether its translation is there.
      if (const auto records = page->GetComponent<EntryListPanel>())
        for (int tab = 0; tab < 4; ++tab) records->NextTab();  // each has a title
      page->Back();
      world.Run(0.5f);
    }
  }
  // Missing terms gather while pages ask for them, so this is asked only after the walk through
  // both languages.
  EXPECT_THAT(*Localizer::MissingTerms, IsEmpty());
}

TEST_F(Menu, NamesEachKeyAsAGermanKeyboardDoes) {
  Localizer::SetLanguage("German");
  int keys = 0;
  for (int id = 0; id < 512; ++id) {
    const std::string name = ToUpper(InputElement{id}.Name(ControllerKind::Keyboard));
    // Single letters and the function keys, F1 for one, read the same in both languages and need
    // no entry.
    if (name.size() < 2 || (name[0] == 'F' && std::isdigit(name[1]))) continue;
    std::string translated;
    EXPECT_TRUE(Localizer::TryTranslate(name, "Keys", translated) ||
                Localizer::TryTranslate(name, Localizer::kDefaultCategory, translated))
        << name;
    ++keys;
  }
  // Guards the loop itself: if names came back empty, all of them would be skipped and nothing
  // would have been checked.
  EXPECT_GT(keys, 40);
}

TEST_F(Menu, AKeyDoesOneThing) {
  Choose("Settings");
  Choose("Keys");
  // Reads the binding that is in force; shownFor() reads what the row says. Both are needed, as
  // the one can be right without the other.
  const auto keyOf = [](std::string_view action) {
    const auto binding = InputManager::FindActionElementMap(ControllerKind::Keyboard, action);
    return binding ? binding->elementName : "";
  };
  const auto shownFor = [](std::string_view action) {
    for (const auto& row : MenuPage::CurrentPage()->GetComponentsInChildren<ControlsBindingRow>())
      if (row->action == action) return row->keyText->text;
    return std::string();
  };
  Choose("Jump");
  Press(KeyCode::Escape);  // thinks better of it
  EXPECT_EQ(keyOf("Jump"), "Space");
  Choose("Jump");
  // The row still waits for its key. X goes to the console and mustn't be taken, and after closing
  // it the wait has to go on until F.
  Console::Instance()->SetOpen(true);
  Press(KeyCode::X);  // a command
  Console::Instance()->SetOpen(false);
  world.Step();
  Press(KeyCode::F);  // was his hand
  EXPECT_EQ(shownFor("Jump"), "F");
  // F belonged to Interact. Jump takes it and hands over its own Space in exchange.
  EXPECT_EQ(shownFor("Interact"), "SPACE") << "nothing is left without a key";
  EXPECT_EQ(keyOf("Confirm"), "Return") << "menus may share keys with the play";
  // Return starts the wait again and is still down when the mouse button comes. That click must be
  // passed over, and the next button taken instead.
  InputEvents::Press(KeyCode::Return);
  world.Run(0.2f);
  Press(KeyCode::Mouse0);  // the other half of a double click
  InputEvents::Release(KeyCode::Return);
  InputEvents::Press(KeyCode::Mouse3);
  world.Run(0.5f);
  // Buttons of the mouse count from 0 in the code and from 1 on the screen, so Mouse3 is shown as
  // 4.
  EXPECT_EQ(shownFor("Jump"), "F · MOUSE 4") << "there is room for two";
  Choose("Jump");
  Press(KeyCode::F);
  EXPECT_EQ(shownFor("Jump"), "MOUSE 4") << "pressed again, it goes";
  Choose("Interact");
  InputEvents::TurnWheel(-1);  // which can't be held
  world.Run(0.1f);
  Press(KeyCode::Escape);
  EXPECT_EQ(shownFor("Interact"), "SPACE");
  // T is added beside W, then W is pressed again and so taken away. What is left of the way
  // forward now stands behind the way back in the map, and the search must still answer with T.
  Choose("MoveY+");
  Press(KeyCode::T);
  Choose("MoveY+");
  Press(KeyCode::W);
  EXPECT_EQ(keyOf("MoveY"), "T") << "not the way back, though that stands first now";

  Press(KeyCode::Escape);
  EXPECT_EQ(Selected(), "Keys") << "as he left it";
  Object::FindObjectsOfType<DefaultsResetButton>(true).front()->ResetAll();
  EXPECT_EQ(keyOf("Jump"), "Space");
}

TEST_F(Menu, KeysThatWalkLeadThroughPagesAndEnterSignsToo) {
  using enum KeyCode;
  Choose("Settings");
  Choose("Keys");
  // Each choice gives a walking direction one more key. On leaving the page these keys are to
  // reach the matching directions of the menus as well.
  for (const auto& [row, key] : {std::pair("MoveY+", E),
                                 {"MoveY-", D},
                                 {"MoveY-", Return},
                                 {"MoveX-", LeftArrow},
                                 {"MoveX+", F}}) {
    Choose(row);
    Press(key);
  }
  Press(Escape);
  auto keys = InputKit::Player()->GetMap(ControllerKind::Keyboard)->Write();
  // Return was given to this direction too, but it confirms in menus. So D alone joins the arrow.
  EXPECT_THAT(keys["SelectDown"], ElementsAre("Down Arrow", "D"));
  EXPECT_THAT(keys["SelectLeft"], ElementsAre("A", "Left Arrow")) << "each once";
  EXPECT_THAT(keys["SelectRight"], ElementsAre("Right Arrow", "F"));
  Press(Return);
  EXPECT_EQ(MenuPage::CurrentPage()->gameObject->Name(), "Keys") << "it chooses, and doesn't walk";
  Press(Escape);
  // D used to walk sideways. That it now leaves the row shows that the menu uses the new map.
  Press(D);
  EXPECT_NE(Selected(), "Keys");
}

TEST_F(Menu, KeysThatWalkMoveNoMapBesideTheList) {
  const auto mapKeys = [] {
    auto keys = InputKit::Player()->GetMap(ControllerKind::Keyboard)->Write();
    return std::pair(keys["MapY+"], keys["MapY-"]);
  };
  // Exchanges one key for another in two choices: the new key is added, then the old one is
  // pressed again, which removes it.
  const auto change = [&](KeyCode from, KeyCode to) {
    Choose("Keys");
    Choose("MoveY+");
    Press(to);
    Choose("MoveY+");
    Press(from);  // it had both
    Press(KeyCode::Escape);
  };
  Choose("Settings");
  change(KeyCode::W, KeyCode::U);
  // U moved the map up until walking took it. The map gets W in return, and its other direction
  // keeps J.
  EXPECT_THAT(mapKeys(), Pair(ElementsAre("W"), ElementsAre("J")));
  change(KeyCode::U, KeyCode::W);
  EXPECT_THAT(mapKeys(), Pair(ElementsAre("U"), ElementsAre("J"))) << "as at first";

  using enum KeyCode;
  Choose("Keys");
  // Moves walking from W, S, A and D to I, K, J and L. For the last three the old key follows the
  // new one and is thereby taken away.
  const std::pair<const char*, KeyCode> changes[] = {{"MoveY+", I},  // what I did before gets W
                                                     {"MoveY-", K}, {"MoveY-", S}, {"MoveX-", J},
                                                     {"MoveX-", A}, {"MoveX+", L}, {"MoveX+", D}};
  for (const auto& [row, key] : changes) {
    Choose(row);
    Press(key);
  }
  Press(Escape);
  auto keys = InputKit::Player()->GetMap(ControllerKind::Keyboard)->Write();
  EXPECT_THAT(mapKeys(), Pair(ElementsAre("W"), ElementsAre("S"))) << "J goes left, not down";
  EXPECT_THAT(keys["MapZoom-"], ElementsAre("Q")) << "L goes right";
}

TEST_F(Menu, NamesKeysInRowsWithoutPictures) {
  const auto row = Object::FindObjectsOfType<ControlsBindingRow>(true).front();
  // With no pictures to show, the row has to fall back on the name of the key.
  row->keyPictures.clear();
  row->GetComponentInParent<ControlsRemapScreen>(true)->Open();
  EXPECT_EQ(row->keyText->text, "W");
}

TEST_F(Menu, AThumbOnItsStickCanJumpAndDashToo) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "Guide")->id, 1);
  Ref<ControlsRemapScreen> page;
  // Keys and buttons have a page each of the same type. The first kind of controller that a page
  // serves tells them apart.
  for (const auto& each : Object::FindObjectsOfType<ControlsRemapScreen>(true))
    if (each->controllerTypes.front() == ControllerKind::Joystick) page = each;
  page->Open();
  std::multiset<std::string> buttons;
  std::map<std::string, std::string> besidePictures;
  Ref<ControlsBindingRow> jump;
  for (const auto& row : page->GetComponentsInChildren<ControlsBindingRow>()) {
    // Gathered over all rows with repetitions kept, so that the set below comes out smaller if a
    // button serves two actions.
    for (const auto& binding : page->CollectElementMaps(*row)) buttons.insert(binding->elementName);
    if (row->keyPictures[0]->gameObject->activeSelf() && row->keyText->gameObject->activeSelf())
      besidePictures[row->action] = row->keyText->text;
    if (row->action == "Jump") jump = row;
  }
  // The map sorts by action, hence Dash before Jump. These two have a button with a picture and a
  // pressed stick that is written out beside it.
  EXPECT_THAT(besidePictures, ElementsAre(Pair("Dash", "LS ·"), Pair("Jump", "RS ·")));
  EXPECT_EQ(std::set(buttons.begin(), buttons.end()).size(), buttons.size())
      << "one does one thing";

  // Jump is given B and then X. Both have pictures, so the text that stood for the stick must
  // vanish.
  for (const char* button : {"B", "X"}) {
    world.Run(0.5f);
    page->StartListening(*jump);
    const int id = InputElement::Find(ControllerKind::Joystick, button)->id;
    InputEvents::Set(pad, id, 1);
    world.Run(0.1f);
    InputEvents::Set(pad, id, 0);
  }
  for (const auto& picture : jump->keyPictures) EXPECT_TRUE(picture->gameObject->activeSelf());
  EXPECT_FALSE(jump->keyText->gameObject->activeSelf()) << "other controllers have other letters";
}

TEST_F(Menu, KeysAreKeptWhenTheWindowIsClosedOverThem) {
  Application::SetPersistentDataPath(folder);
  Restart();
  Choose("Settings");
  Choose("Keys");
  Choose("Jump");
  Press(KeyCode::J);
  // Quits with the page still open, so nothing but quitting can have saved the key.
  Frame::Quit();
  Restart();
  const auto map = InputKit::Player()->GetMap(ControllerKind::Keyboard);
  // Space, which it had from the start, and J.
  EXPECT_EQ(map->ElementMapsOf(InputKit::FindAction("Jump")->id).size(), 2u);
}

TEST_F(Menu, SetsBackOnlyWhatHasToDoWithTheControls) {
  GameOptions& options = SaveManager::Instance()->options;
  // All five differ from their defaults. The first three belong to the controls and have to go
  // back, to 1, false and 50; volume and field of view must stay.
  options.lookSensitivity = 2;
  options.invertLookY = true;
  options.optionValueA = 20;
  options.volume3 = 10;
  options.fieldOfView = 85;
  const auto open = [&](std::string_view row) {
    Choose("Settings");
    Choose(row);
  };
  open("Display");
  EXPECT_EQ(options.fieldOfView, 85) << "looking at it changes nothing";
  Press(KeyCode::Escape);
  Press(KeyCode::Escape);
  open("Reset");
  Choose("Yes");
  EXPECT_EQ(options.lookSensitivity, 1);
  EXPECT_FALSE(options.invertLookY);
  EXPECT_EQ(options.optionValueA, 50);
  EXPECT_EQ(options.volume3, 10);
  EXPECT_EQ(options.fieldOfView, 85);
}

TEST_F(Menu, KeepsAProfileForWhichThereIsNoRoomYet) {
  Application::SetPersistentDataPath(folder);
  Restart();
  const auto saves = SaveManager::Instance();
  const auto choose = [&](std::string_view slot) {
    Choose("Profile");
    Choose(slot);
  };
  {
    // Writing fails for as long as this object lives, up to the end of the block.
    const FullDisk disk;
    saves->AddCurrency(42);
    BackgroundWorker::FinishWrites();
    world.Run(0.5f);
    Press(KeyCode::Return);  // it was said that the disk is full
    for (const char* slot : {"Slot 0", "Slot 1"}) {
      choose(slot);
      // Neither slot may be loaded while the current profile exists only in memory, or the 42
      // would be lost.
      EXPECT_EQ(saves->profile.currency, 42) << slot;
      Press(KeyCode::Return);  // and again
      Press(KeyCode::Escape);
    }
  }
  // With room on the disk again the same choice goes through, and it has to write slot 0 first.
  // The last check finds the 42 there.
  choose("Slot 1");
  EXPECT_EQ(saves->profile.currency, 0);
  choose("Slot 0");
  EXPECT_EQ(saves->profile.currency, 42);
}

/// The first save fails as he chooses, when the menu is about to vanish and a film to begin.
TEST_F(Menu, TellsWhoIsOnHisWayThatNothingIsSaved) {
  Application::SetPersistentDataPath(folder);
  Restart();
  FeatureSettings::Instance()->skipsIntroduction = false;
  const FullDisk disk;
  Choose("Play");
  Choose("Even");
  // Lets the failure come in before the scene changes, so that it has to be carried over to the
  // next one.
  BackgroundWorker::FinishWrites();
  WaitForScene();
  const auto countNotices = [] {
    return HudManager::Instance()->GetComponentsInChildren<FadingNotice>().size();
  };
  ASSERT_TRUE(PresentationSequencer::IsFilmOn());
  EXPECT_EQ(countNotices(), 0u) << "it lies behind the film";
  while (PresentationSequencer::IsFilmOn()) world.Step();
  // The notice was held back, not dropped: it appears once the film is over, and only one of it.
  EXPECT_EQ(countNotices(), 1u);

  MainMenuController::ReturnToMainMenu();
  WaitForScene();
  EXPECT_TRUE(MainMenuController::Instance()->messagePage->IsCurrent()) << "he may have missed it";
}

TEST_F(Menu, AProfileOutlivesItsFilesWhileItIsPlayed) {
  const auto saves = SaveManager::Instance();
  const auto labels = [&] {
    std::vector<std::string> texts;
    const auto page = Object::FindObjectsOfType<ProfileSlotPage>(true).front();
    for (const auto& entry : page->slotEntries) texts.push_back(entry->text);
    return texts;
  };
  saves->AddCurrency(42);
  saves->profile.playTime = 90;
  saves->profile.savedAt = 1000000000;  // in 2001
  RunInventory::Instance()->record.runsLost = 3;
  RunInventory::Instance()->Save();
  BackgroundWorker::FinishWrites();
  // Slot 2 now holds broken JSON, and the folder of slot 0, the one being played, is gone. The
  // list has to report the first and show the second from memory.
  File::Write(FileStorage::StorageFolder() + "slot2/profile.json", "{ torn");
  std::filesystem::remove_all(FileStorage::StorageFolder() + "slot0");

  Choose("Profile");
  EXPECT_FALSE(dynamic_cast<ProfileSlotPage*>(MenuPage::CurrentPage().Get())) << "one is damaged";
  Press(KeyCode::Return);
  EXPECT_THAT(labels(), ElementsAre(AllOf(HasSubstr("<b>42</b>"), HasSubstr("2001")),
                                    HasSubstr("Nobody"), HasSubstr("Nobody")));
  // Changing the slot writes the old profile out again, although its folder was removed. Going
  // back below finds both the currency and the lost runs.
  Choose("Slot 1");
  EXPECT_EQ(saves->profile.currency, 0);
  EXPECT_EQ(RunInventory::Instance()->record.runsLost, 0);
  EXPECT_TRUE(MainMenuController::IsFreshStart());
  const auto row = Object::FindObjectsOfType<SaveSlotLabel>().front();
  EXPECT_EQ(row->label->text, "Profile 2");

  Choose("Profile");
  EXPECT_EQ(Selected(), "Slot 1");
  EXPECT_THAT(labels()[1], HasSubstr("Nobody")) << "he has only chosen it";
  // The same for a slot that was chosen but never played: its vanished folder mustn't hinder the
  // way back.
  std::filesystem::remove_all(FileStorage::StorageFolder() + "slot1");
  Choose("Slot 0");
  EXPECT_EQ(saves->profile.currency, 42);
  EXPECT_EQ(RunInventory::Instance()->record.runsLost, 3);
  EXPECT_FALSE(MainMenuController::IsFreshStart());
  // Reads the options from their file, which shows that the choice of slot was written and not
  // just remembered.
  saves->ReloadOptions();
  EXPECT_EQ(saves->options.saveSlot, 0) << "for the next start";

  EXPECT_THAT(labels().front(), HasSubstr("Floor 1"));
  // A run that is over can't be continued, so its floor must no longer stand in the entry.
  saves->profile.currentRun.runOver = true;
  Choose("Profile");
  EXPECT_THAT(labels().front(), Not(HasSubstr("Floor"))) << "he can't go on there";
  Choose("Anew");
  std::string question;
  for (const auto& label : MenuPage::CurrentPage()->GetComponentsInChildren<Label>())
    question += label->text;
  // Slots count from 0 and profiles from 1, so slot 0 is called "Profile 1".
  EXPECT_THAT(question, HasSubstr("Profile 1")) << "and nobody else's";
  Choose("Yes");
  EXPECT_EQ(saves->profile.currency, 0);
  EXPECT_THAT(labels().front(), Not(HasSubstr("<b>42</b>")));
}

TEST_F(Menu, GoesOnWhenAControllerIsPulledOutWhileAButtonIsChosen) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const auto press = [&](std::string_view element) {
    const int id = InputElement::Find(ControllerKind::Joystick, element)->id;
    InputEvents::Set(pad, id, 1);
    world.Run(0.1f);
    InputEvents::Set(pad, id, 0);
    world.Run(0.5f);
  };
  // Does with the pad what Choose() does with keys, as the pad has to be the device in use when it
  // is pulled out.
  const auto choose = [&](std::string_view row) {
    for (int i = 0; i < 9; ++i) {
      const auto selected = MenuPage::CurrentPage()->selected;
      if (selected && selected->transform->Parent()->gameObject->Name() == row) break;
      press("D-Pad Down");
    }
    press("A");
  };
  choose("Settings");
  choose("Pad");
  press("A");
  // A stick's direction is no button, so the row goes on waiting and the page stays locked.
  press("Left Stick Right");
  const auto page = MenuPage::CurrentPage();
  ASSERT_TRUE(page->selectionLocked) << "a button is awaited, not what he walks with";
  InputKit::Disconnect(pad);
  world.Run(0.5f);
  // A locked page keeps its own way back from working, so without the pad he would be stuck here.
  EXPECT_FALSE(page->selectionLocked);
  Press(KeyCode::Escape);
  EXPECT_NE(MenuPage::CurrentPage(), page);
  Press(KeyCode::Escape);
  EXPECT_TRUE(MainMenuController::Instance()->IsCurrent());
}

TEST_F(Menu, ChoosesTheNextRowWhenTheChosenOneGoes) {
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  world.Run(0.1f);
  Choose("Settings");
  for (int i = 0; i < 9 && Selected() != "Pad"; ++i) Press(KeyCode::S);
  InputKit::Disconnect(pad);
  world.Run(0.1f);
  // The row "Pad" is there only while one is connected. The choice passes to the row that moves up
  // into its place.
  EXPECT_EQ(Selected(), "Display");
}

TEST_F(Menu, KeysGoOnWhereThePointerLeftTheRows) {
  const auto pointAt = [this](const SelectableElement& element) {
    const auto corners = RectTransform::Of(element)->WorldCorners();
    InputEvents::PointMouse(Vector2((corners[0] + corners[2]) / 2));
    world.Run(0.3f);
  };
  pointAt(*MenuPage::CurrentPage()->elements[2]);
  const std::string left = Selected();
  ASSERT_NE(left, "");
  // A place without a row. The choice must stay, so that S has somewhere to go on from.
  InputEvents::PointMouse(Vector2(3, 3));
  world.Run(0.3f);
  EXPECT_EQ(Selected(), left);
  Press(KeyCode::S);
  EXPECT_NE(Selected(), left);
  EXPECT_NE(Selected(), "");

  Choose("Settings");
  Choose("Keys");
  const auto keys = MenuPage::CurrentPage();
  const Ref<SelectableElement> row = keys->elements[5];
  pointAt(*row);
  Press(KeyCode::Mouse0);
  ASSERT_TRUE(keys->selectionLocked) << "a key is awaited";
  // The pointer leaves the rows while a key is awaited. K must still go to the row that asked for
  // it.
  InputEvents::PointMouse(Vector2(3, 3));
  world.Run(0.3f);
  Press(KeyCode::K);
  EXPECT_EQ(keys->selected, row);

  pointAt(*row);
  Press(KeyCode::Mouse0);
  pointAt(*keys->elements.back());  // the way back
  EXPECT_EQ(keys->selected, row) << "it is still the one that gets the key";
  // The button is awaited as a key, so this is no click on the way back, over which the pointer
  // lies.
  Hold(KeyCode::Mouse0, 0.8f);
  EXPECT_TRUE(keys->IsCurrent()) << "he has chosen that button";
  // The wait is over, so the pointer chooses rows again.
  pointAt(*keys->elements[2]);
  EXPECT_EQ(keys->selected, keys->elements[2]);
}

TEST_F(Menu, LeavesNoGapBetweenRowsWhereAClickDoesNothing) {
  const auto middle = [](const SelectableElement& row) {
    const auto corners = RectTransform::Of(row)->WorldCorners();
    return Vector2((corners[0] + corners[2]) / 2);
  };
  const auto expectNoGap = [&] {
    const auto page = MenuPage::CurrentPage();
    const Vector2 last = middle(*page->elements[6]);
    // Goes down pixel by pixel from the middle of one row to that of a later one; y grows upwards.
    // Whatever lies there must belong to a row, the spaces between them included.
    for (Vector2 at = middle(*page->elements[1]); at.y > last.y; --at.y) {
      const auto object = EventSystem::Raycast(at);
      EXPECT_TRUE(object && object->GetComponentInParent<SelectableElement>())
          << page->Name() << " " << at.y;
    }
  };
  Choose("Extras");
  expectNoGap();
  Press(KeyCode::Escape);
  Choose("Settings");
  for (const char* page : {"Controls", "Keys"}) {
    Choose(page);
    expectNoGap();
    Press(KeyCode::Escape);
  }
}

TEST_F(Menu, MakesOneSoundWhenAClickOpensAPage) {
  const auto corners = RectTransform::Of(*MenuPage::CurrentPage()->elements[2])->WorldCorners();
  InputEvents::PointMouse(Vector2((corners[0] + corners[2]) / 2));
  world.Run(0.3f);
  // Begins only when the pointer has come to rest on the row, so that the sound of choosing it
  // isn't among those counted.
  const SoundCapture sounds;
  Press(KeyCode::Mouse0);
  EXPECT_THAT(sounds.Events(), ElementsAre("Menu_Open"));
}

TEST_F(Menu, TellsWhoMadeItUntilHeClicksBack) {
  Choose("Extras");
  Choose("Thanks");
  const auto page = MenuPage::CurrentPage();
  ASSERT_EQ(page->Name(), "Thanks");
  world.Run(5);  // it rolls; the way back doesn't
  // Looked up after five seconds of rolling, so a line that rolled along with the names would be
  // elsewhere by now.
  const auto corners = RectTransform::Of(*page->transform->Find("Key line"))->WorldCorners();
  InputEvents::PointMouse(Vector2((corners[0] + corners[2]) / 2));
  world.Run(0.1f);
  Press(KeyCode::Mouse0);
  EXPECT_EQ(MenuPage::CurrentPage()->Name(), "Extras");
}

TEST_F(Menu, WhatOneTypesIntoTheConsoleMovesNoPage) {
  Choose("Extras");
  const auto page = MenuPage::CurrentPage();
  const std::string chosen = Selected();
  Console::Instance()->SetOpen(true);
  // Each of these would do something on the page: walk, confirm and go back.
  for (const KeyCode key : {KeyCode::S, KeyCode::Return, KeyCode::Escape}) Press(key);
  EXPECT_EQ(MenuPage::CurrentPage(), page);
  EXPECT_EQ(Selected(), chosen);
}

TEST_F(Menu, KeepsTheSizeWhenNoScreenHasTheNewOne) {
  GameOptions& options = SaveManager::Instance()->options;
  options.screenWidth = 90000;
  options.screenHeight = 3;
  const Vector2Int before(Screen::width(), Screen::height());
  options.Apply();
  EXPECT_EQ(Vector2Int(Screen::width(), Screen::height()), before);
  const auto row = Object::FindObjectsOfType<ResolutionOption>(true).front();
  row->Reload();
  // The row must tell the size that is really in use, not the impossible one that the options
  // still hold.
  EXPECT_EQ(row->Size(), before);
}

/// A desktop takes a while to give a window back its size, after the page has asked for it.
TEST_F(Menu, TellsTheSizeThatTheWindowHasComeTo) {
  Choose("Settings");
  Choose("Picture");
  const auto row = Object::FindObjectsOfType<ResolutionOption>().front();
  // Changed past the open page, which has to notice it within one frame.
  Screen::SetResolution(1100, 700, FullScreenMode::Windowed);
  world.Step();
  EXPECT_EQ(row->valueLabel->text, "1100 × 700");
}

TEST_F(Menu, CountsTheRunThatIsGivenUpForANewOne) {
  const auto saves = SaveManager::Instance();
  const auto& record = RunInventory::Instance()->record;
  // Puts a run of that length and floor into the profile, then loads the menu and begins a new run
  // in its place.
  const auto giveUp = [&](float seconds, int floor = 1) {
    saves->profile.currentRun.floor = floor;
    saves->profile.currentRun.definitionId = "Strider";
    saves->profile.currentRun.statistics.elapsed = seconds;
    saves->MarkRunInProgress();
    SceneManager::LoadSceneNow("menu");
    world.Run(0.5f);
    Choose("New run");
    Choose("Yes");
    WaitForScene();
  };
  giveUp(0);
  EXPECT_EQ(record.runsLost, 0) << "he has only chosen who to be";
  giveUp(60);
  EXPECT_EQ(record.runsLost, 1);
  EXPECT_EQ(record.runTally.runsPlayed, 1);
  // Floor 7 is past the end of a run and floor 6 is not, so these two calls mark the line between
  // won and given up.
  giveUp(3000, 7);
  EXPECT_EQ(record.runsLost, 1) << "he has just won, and begins anew";
  giveUp(3000, 6);
  EXPECT_EQ(record.runsLost, 2);
  // Of the four runs, the one of 0 s doesn't count. Those of 60 s, on floor 7 and on floor 6 make
  // three.
  EXPECT_EQ(RunInventory::Instance()->HowOften("Runs"), 3)
      << "deeds count the one that he won, too";
}

TEST_F(Menu, LeadsToASingleLevelWhileTheRunWaits) {
  const auto saves = SaveManager::Instance();
  saves->StartNewRun();
  // The waiting run is on floor 3 and the single level on floor 2, so the two can't be taken for
  // each other below.
  saves->profile.currentRun.floor = 3;
  saves->MarkRunInProgress();
  Choose("One level");
  Choose("Floor 2");
  Choose("Choir");
  WaitForScene();
  const auto choice = RunMapManager::Instance()->selectedChoice;
  EXPECT_EQ(choice->content->titleKey, "The Choir");
  EXPECT_EQ(choice->floor, 2);
  // While the level is played, the current run is one of its own and not the one that waits.
  EXPECT_EQ(SaveManager::Run().floor, 1);
  saves->AddCurrency(5);

  const auto lost = RunStatsScreen::Instance();
  lost->Open();
  world.Run(6);
  EXPECT_EQ(lost->endText->text, "It ended on floor 2");
  EXPECT_EQ(lost->wayOn->text, "To the menu");
  EXPECT_EQ(lost->title->text, "It is over") << "but the run waits";
  EXPECT_FALSE(lost->unlocked->gameObject->activeSelf());
  // The screen is put away by hand and time set back to its normal pace, so that the pause menu
  // can be used as in play.
  lost->Close();
  PauseController::Instance()->SlowTime(lost, 1);
  world.Run(1);

  Press(KeyCode::Escape);
  Choose("End run");
  Choose("Yes");
  WaitForScene();
  EXPECT_TRUE(MainMenuController::Instance());
  EXPECT_EQ(Palette::Key(), "") << "the colours of the level are gone with it";
  saves->ReloadOptions();
  EXPECT_TRUE(saves->HasRunInProgress());
  // The waiting run is in its place again, while the currency earned in the level is kept.
  EXPECT_EQ(SaveManager::Run().floor, 3);
  EXPECT_EQ(saves->profile.currency, 5);

  EXPECT_EQ(Selected(), "Choir") << "the next one stands below it";
  Choose("Crown");
  WaitForScene();
  const auto next = RunMapManager::Instance()->selectedChoice;
  EXPECT_EQ(next->content->titleKey, "The Crown");
  EXPECT_EQ(next->floor, 2);
}

/// The run waits, and nothing of the fight is part of it.
TEST_F(Menu, LeadsToAGreatMachineAndBackWhenItHasFallen) {
  Choose("Extras");
  Choose("Machines");
  Choose("Half ring");
  WaitForScene();
  ASSERT_EQ(EnemyBase::LiveEnemies().size(), 1u);
  const auto machine = EnemyBase::LiveEnemies().front();
  machine->Die();
  // Nobody presses anything here. The fall of the machine has to lead back by itself, within 20 s.
  for (int i = 0; i < 40 && PlayerCharacter::Instance(); ++i) world.Run(0.5f);
  WaitForScene();
  ASSERT_FALSE(PlayerCharacter::Instance());
  EXPECT_EQ(RunInventory::Instance()->record.activity.timerRestarts, 0) << "it was no level";
  EXPECT_FALSE(SaveManager::Instance()->HasRunInProgress()) << "he has none to continue";
  EXPECT_EQ(Selected(), "Half ring") << "the next one stands below it";
  // The pages above the list must be open beneath it as if he had just walked there, so that
  // Escape leads back through them one by one.
  Press(KeyCode::Escape);
  EXPECT_EQ(Selected(), "Machines");
  Press(KeyCode::Escape);
  EXPECT_EQ(Selected(), "Extras");
}

/// Somebody who can't wait holds keys while the game loads.
TEST_F(Menu, DoesNothingInASceneBeforeItIsSeen) {
  SceneLoader& loader = *SceneLoader::Instance();
  loader.LoadScene("run", true);
  world.Run(0.7f);
  for (const KeyCode key : {KeyCode::W, KeyCode::F}) InputEvents::Press(key);
  while (!loader.isSceneReady) world.Step();
  const Vector3 place = Player().transform->Position();
  // W stays down all the time, and F is pressed anew in each hidden frame, so that no single frame
  // can let it through.
  for (; loader.HidesAll(); world.Step()) {
    InputEvents::Release(KeyCode::F);
    InputEvents::Press(KeyCode::F);
  }
  EXPECT_NEAR(Player().transform->Position().x, place.x, 0.02f);
  EXPECT_FALSE(RunFlowController::Instance()->IsActive()) << "the lift was called";
  world.Run(0.5f);
  // The key that was held all along counts once the scene is seen. W leads along x here.
  EXPECT_GT(Player().transform->Position().x, place.x + 0.5f);
}

TEST_F(Menu, HearsNothingOfTheFightThatHeHasLeft) {
  const auto isHeard = [] { return SoundEngine::IsPlaying("Serpent_Announced"); };
  SceneLoader::Instance()->LoadScene("great/serpent", false);
  WaitForScene();
  // Without this the silence after leaving would prove nothing.
  ASSERT_TRUE(isHeard());
  MainMenuController::ReturnToMainMenu();
  WaitForScene();
  EXPECT_FALSE(isHeard());
  EXPECT_TRUE(SoundEngine::IsPlaying("Music_Menu"));
}

// The parameter tells whether he first closes the form that comes up on quitting and opens it
// later from the settings.
struct Testers : Menu, testing::WithParamInterface<bool> {};

TEST_P(Testers, AreAskedWhatTheyThink) {
  FeatureSettings::Instance()->asksForFeedback = true;
  SceneManager::LoadSceneNow("menu");
  world.Run(1);
  EXPECT_TRUE(dynamic_cast<MessagePage*>(MenuPage::CurrentPage().Get())) << "tells of the form";
  Press(KeyCode::Return);
  Choose("Settings");
  Choose("Feedback");
  const auto form = FeedbackForm::Instance();
  EXPECT_TRUE(form->IsShown());
  Press(KeyCode::Escape);
  EXPECT_FALSE(form->IsShown());
  EXPECT_EQ(Selected(), "Feedback") << "only the form is left";
  Press(KeyCode::Escape);

  Choose("Quit");
  Choose("Yes");
  // The form comes before the end, and the game has to wait for it.
  EXPECT_TRUE(form->IsShown());
  EXPECT_FALSE(Application::IsQuitting());
  if (GetParam()) {  // he changes his mind, and writes later
    Press(KeyCode::Escape);
    EXPECT_FALSE(form->IsShown());
    Choose("Settings");
    Choose("Feedback");
  }
  Press(KeyCode::Return);
  EXPECT_FALSE(form->IsShown()) << "it is sent";
  // Sending ends the game only if quitting had brought up the form. Once he closed that one, the
  // wish to quit is forgotten.
  EXPECT_EQ(Application::IsQuitting(), !GetParam());
}
INSTANTIATE_TEST_SUITE_P(, Testers, testing::Bool());

TEST_F(Menu, ASceneThatIsMissingLeadsBackToTheMenu) {
  LogCapture log;
  // The load has to end all the same: WaitForScene() expects the loader to be idle and time to run
  // normally, and an error must tell what went wrong.
  SceneLoader::Instance()->LoadScene("nowhere", true);
  WaitForScene();
  EXPECT_TRUE(MainMenuController::Instance());
  EXPECT_GE(log.Count(LogLevel::Error), 1);
}

}  // namespace
}  // namespace halvorn
