/*
 * Drives the menus as a player would, by keys, pointer and controller, and checks which page is
 * current, what is selected and what ends up in the player's hands. The fixture adds a HUD to the
 * world and player of its base. Tests then either build small pages from bare objects and row
 * prefabs or use the pages the HUD brings along. Pages open, fade and close over time, so input is
 * mostly followed by running the world before anything is checked. Current page, pause state and
 * language are reached through static calls, so a test has to leave them as the next one expects
 * them. The last test does without the fixture, because it needs a world with no input manager.
 */
#include <gtest/gtest.h>

#include "engine/audio/SoundEngine.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/SplashScreen.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/options/EquipSlotButton.h"
#include "halvorn/menus/options/OptionBase.h"
#include "halvorn/menus/options/SelectableElement.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/pages/RectFitters.h"
#include "halvorn/menus/pages/RectLayoutHelper.h"
#include "halvorn/menus/pages/SettingsPages.h"
#include "halvorn/menus/pages/SlideAnimation.h"
#include "halvorn/menus/results/RunStatsScreen.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/util/objects/FrameworkUtility.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// Player and HUD, used by keys.
class Pages : public Arena {
 protected:
  Pages() {
    hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
    // One step lets the HUD start before a test sends its first key.
    world.Step();
  }

  // The step between press and release makes the key visible as held for a frame. The half second
  // afterwards lets fades and page changes finish, so two calls in a row count as two separate
  // presses, and checks after a call see the settled state.
  void Tap(KeyCode key) {
    InputEvents::Press(key);
    world.Step();
    InputEvents::Release(key);
    world.Run(0.5f);
  }
  // The CanvasGroup goes on before any page does. No test assigns a page's group, yet some read
  // its alpha, so the page has to find it on its own object.
  Ref<GameObject> Sheet(std::string name) {
    const auto object = world.Create(std::move(name));
    object->AddComponent<RectTransform>();
    object->AddComponent<CanvasGroup>();
    return object;
  }
  Ref<MenuPage> Page(std::string name) { return Sheet(std::move(name))->AddComponent<MenuPage>(); }
  // The selectable element sits below the root of the row prefab. Tests that name, place or hide a
  // whole row therefore go through the element's parent.
  static Ref<SelectableElement> Row(Ref<Transform> parent) {
    return Object::Instantiate(Resources::Load<GameObject>("menus/row"), parent)
        ->GetComponentInChildren<SelectableElement>();
  }

  Ref<HudManager> hud;
};

// Open pages form a stack: opening the second hides the first, and closing it brings the first
// back at full alpha. If the repeated Open had put the first page on the stack twice, a single
// Close would not reach the root at the end.
TEST_F(Pages, ComeBackInTurn) {
  const auto first = Page("First"), second = Page("Second");
  first->Open();
  first->Open();  // once more changes nothing
  second->Open();
  world.Run(0.5f);
  EXPECT_TRUE(second->IsCurrent());
  EXPECT_FALSE(first->gameObject->activeSelf());
  EXPECT_FALSE(MenuPage::IsAtRoot());

  second->Close();
  world.Run(0.5f);
  EXPECT_TRUE(first->IsCurrent());
  EXPECT_EQ(first->group->Alpha(), 1);
  first->Close();
  world.Run(0.5f);
  EXPECT_TRUE(MenuPage::IsAtRoot()) << "and the second one doesn't come back";
  EXPECT_EQ(hud->mainGroup->Alpha(), 1);
}

// The roll moves by itself, about one unit a second: y is near 2 after two seconds. Holding W for
// one second takes all of that back, so it runs faster than the roll itself, and the exact 0 shows
// that the position is clamped at the start.
TEST_F(Pages, RollUpAndCloseAtTheirEnd) {
  const auto object = world.Create("Roll");
  const auto place = object->AddComponent<RectTransform>();
  object->AddComponent<CanvasGroup>();
  const auto roll = object->AddComponent<SlideAnimation>();
  roll->Open();
  world.Run(2);
  EXPECT_NEAR(place->AnchoredPosition().y, 2, 0.1f);
  InputEvents::Press(KeyCode::W);  // takes it back, but not beyond its start
  world.Run(1);
  InputEvents::Release(KeyCode::W);
  EXPECT_EQ(place->AnchoredPosition().y, 0);
  InputEvents::Press(KeyCode::S);
  world.Run(2.5f);
  InputEvents::Release(KeyCode::S);
  EXPECT_FALSE(roll->IsCurrent());
}

TEST_F(Pages, PauseTheGameAndLetItGoOn) {
  Tap(KeyCode::Escape);
  EXPECT_TRUE(MenuScreenSet::IsMenuOpen());
  EXPECT_TRUE(PauseController::IsPlayerPaused());
  Tap(KeyCode::Escape);
  EXPECT_FALSE(MenuScreenSet::IsMenuOpen());
  EXPECT_TRUE(MenuPage::IsAtRoot());
  EXPECT_FALSE(PauseController::IsPlayerPaused());

  // The overview pauses the player just as the menu does, but is not the menu. Escape has two uses
  // here, so the press that closes the overview must not open the menu as well, which is why the
  // root is checked next.
  Tap(KeyCode::Tab);
  EXPECT_TRUE(hud->pauseOverlayOpen);
  EXPECT_TRUE(PauseController::IsPlayerPaused());
  Tap(KeyCode::Escape);  // only closes the overview
  EXPECT_TRUE(MenuPage::IsAtRoot());
  EXPECT_FALSE(PauseController::IsPlayerPaused());

  Tap(KeyCode::Tab);
  // Corners 0 and 2 lie opposite each other, so half their sum is the centre of the rectangle. The
  // other pointer tests aim in the same way.
  const auto corners =
      RectTransform::Of(*hud->pauseGroup->transform->Find("Level/Keys"))->WorldCorners();
  InputEvents::PointMouse(Vector2((corners[0] + corners[2]) / 2));
  world.Step();
  Tap(KeyCode::Mouse0);
  EXPECT_TRUE(MenuPage::IsAtRoot());
}

// The fourth step down reaches the row that gives up the run. The question starts on "no", so a
// hasty second Return only leads back to the menu. There the same row is still selected, so the
// next Return asks again, and "yes" is one step further down. The results come up only after a
// delay, hence the longer run.
TEST_F(Pages, AskBeforeARunIsGivenUp) {
  Tap(KeyCode::Escape);
  for (int i = 0; i < 4; ++i) Tap(KeyCode::DownArrow);
  Tap(KeyCode::Return);
  EXPECT_EQ(MenuPage::CurrentPage()->Name(), "Question");
  Tap(KeyCode::Return);  // no
  EXPECT_TRUE(MenuScreenSet::Instance()->IsCurrent());
  Tap(KeyCode::Return);  // he is still where he was
  Tap(KeyCode::DownArrow);
  Tap(KeyCode::Return);
  EXPECT_TRUE(MenuPage::IsAtRoot());
  world.Run(1.5f);
  EXPECT_TRUE(RunStatsScreen::Instance()->IsShown());
}

/// The rows come up under his pointer, and have no places yet.
TEST_F(Pages, ChooseNothingForWhoOnlyClickedToOpenThem) {
  Tap(KeyCode::Escape);
  // Names the row rather than the element, and copes with a page that has nothing selected, so
  // that a failure prints a readable name instead of crashing.
  const auto nameOf = [](const Ref<SelectableElement>& element) {
    return element ? element->transform->Parent()->Name() : "nothing";
  };
  const auto& rows = MenuPage::CurrentPage()->elements;
  const auto row = std::ranges::find(rows, "Difficulty", nameOf);
  ASSERT_NE(row, rows.end());
  const auto corners = RectTransform::Of(**row)->WorldCorners();
  InputEvents::PointMouse(Vector2((corners[0] + corners[2]) / 2));
  // The pointer has to rest on the row for a moment before the click, so that the row is selected
  // when the button goes down.
  world.Run(0.1f);
  Tap(KeyCode::Mouse0);
  ASSERT_EQ(MenuPage::CurrentPage()->Name(), "Difficulty");
  EXPECT_EQ(nameOf(MenuPage::CurrentPage()->selected), "Calm") << "is the first one";
}

/// Counts steps to both sides.
class Steps : public OptionBase {
 public:
  int value = 0, clicks = 0;
  // Value is the number of steps up less the number of steps down, so a repeat too many or one
  // that is missed shows up in it.
  void Increase() override { ++value; }
  void Decrease() override { --value; }
  void Click() { ++clicks; }
  TYPE(Steps, OptionBase)
};
DESCRIBE(Steps)

/// A page that reads keys.
class List : public GameplayMenuPage {
 protected:
  // Reads input in every frame the page is active, which lets the tests walk through its rows by
  // keys.
  void Update() override { HandleInput(); }
  TYPE(List, GameplayMenuPage)
};
DESCRIBE(List)

TEST_F(Pages, WalkThroughWhatCanBeChosen) {
  // Rows need a canvas above them here, because the pointer is tested against their places on the
  // screen.
  const auto canvas = world.Create("Canvas");
  canvas->AddComponent<RectTransform>();
  canvas->AddComponent<Canvas>();
  const auto object = GameObject::Create("List", canvas->transform);
  object->AddComponent<RectTransform>();
  object->AddComponent<CanvasGroup>();
  std::vector<Ref<SelectableElement>> rows;
  for (int i = 0; i < 4; ++i) {
    rows.push_back(Row(object->transform));
    RectTransform::Of(*rows[i]->transform->Parent())->SetAnchoredPosition({0, -100.f * i});
  }
  // Two different reasons to be passed over: row 1 is visible but can't be used, row 2 is not
  // there at all. Only rows 0 and 3 can be selected.
  rows[1]->interactable = false;
  rows[2]->transform->Parent()->gameObject->SetActive(false);
  const auto steps = rows[3]->gameObject->AddComponent<Steps>();
  rows[3]->onClick.AddListener(Bind<&Steps::Click>(steps));

  const auto page = object->AddComponent<List>();
  page->showCursor = true;
  page->Open();
  world.Run(0.5f);
  EXPECT_EQ(page->selected, rows[0]);
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(page->selected, rows[3]) << "neither what is off nor what is away";
  InputEvents::Press(KeyCode::RightArrow);
  world.Run(0.5f);
  InputEvents::Release(KeyCode::RightArrow);
  EXPECT_EQ(steps->value, 1) << "once for each press";
  // The arrow is pressed anew and stays down, which makes 2, and D is tapped meanwhile, which
  // makes 3. Treating both keys as one held direction would lose the second press.
  InputEvents::Press(KeyCode::RightArrow);
  world.Step();
  Tap(KeyCode::D);
  InputEvents::Release(KeyCode::RightArrow);
  EXPECT_EQ(steps->value, 3) << "also of the other key, while the first one is held";
  Tap(KeyCode::Return);
  EXPECT_EQ(steps->clicks, 1);
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(page->selected, rows[0]) << "and round again";

  // The pointer chooses, too, and there is only one choice.
  InputEvents::PointMouse({640, 360 - 300});
  world.Run(0.2f);
  EXPECT_EQ(page->selected, rows[3]);
  EXPECT_EQ(rows[0]->CurrentState(), SelectionState::Normal);
  // The pointer still rests on row 3, yet the key wins. A pointer at rest must not take the
  // selection back; moving it by just two pixels does.
  Tap(KeyCode::UpArrow);
  EXPECT_EQ(page->selected, rows[0]);
  InputEvents::PointMouse({642, 360 - 300});
  world.Step();
  EXPECT_EQ(page->selected, rows[3]);

  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  // Setting the element back to 0 and stepping once ends the push, so the next one counts as new.
  // A push of 0.1 seconds moves the selection by one row.
  const auto push = [&](std::string_view element, float value) {
    const int id = InputElement::Find(ControllerKind::Joystick, element)->id;
    InputEvents::Set(pad, id, value);
    world.Run(0.1f);
    InputEvents::Set(pad, id, 0);
    world.Step();
  };
  // Down from row 3 wraps to row 0, and up from row 0 wraps back to row 3, whose click listener
  // then counts the second click.
  push("Left Stick Y", -1);
  EXPECT_EQ(page->selected, rows[0]);
  push("Left Stick Y", 1);
  push("A", 1);
  EXPECT_EQ(steps->clicks, 2);

  page->selectionLocked = true;
  Tap(KeyCode::UpArrow);
  EXPECT_EQ(page->selected, rows[3]);
}

// A page with neither hiding nor fading closes within the Close call itself, so the checks after
// it need no step of the world. The second row is selected by hand because a list starts on its
// first one, and a lost choice would otherwise go unnoticed.
TEST_F(Pages, KeepTheirChoiceBehindOneThatHidesNothing) {
  const auto sheet = Sheet("List");
  Row(sheet->transform);
  const auto second = Row(sheet->transform);
  const auto list = sheet->AddComponent<List>();
  const auto question = Page("Question");
  question->hidePrevious = question->fade = false;
  list->Open();
  list->Select(second);
  question->Open();
  world.Run(0.5f);
  EXPECT_EQ(list->group->Alpha(), 1);
  question->Close();
  EXPECT_FALSE(question->gameObject->activeSelf()) << "though the game stands still";
  EXPECT_EQ(list->selected, second);
}

TEST_F(Pages, ShowOneTabAtATime) {
  const auto object = Sheet("Tabs");
  const auto page = object->AddComponent<TabbedPage>();
  page->marker = world.Create("Marker")->transform;
  for (int i = 0; i < 2; ++i) {
    page->panels.push_back(GameObject::Create("Panel", object->transform));
    page->panels[i]->SetActive(false);
    page->tabAnchors.push_back(world.Create("Tab", {10.f * i, 0, 0})->transform);
    page->elements.push_back(Row(page->panels[i]->transform));
  }
  // Works for exactly two tabs, as 1 - index names the other one. The marker has to stand at the x
  // of the tab's anchor, 0 or 10.
  const auto expectTab = [&](int index) {
    EXPECT_TRUE(page->panels[index]->activeSelf());
    EXPECT_FALSE(page->panels[1 - index]->activeSelf());
    EXPECT_EQ(page->marker->Position().x, 10 * index);
  };
  page->Open();
  world.Run(0.5f);
  expectTab(0);
  page->SelectFirstActive();
  page->ShowTab(1);
  expectTab(1);
  EXPECT_EQ(page->selected, page->elements[1]) << "nobody chooses what he can't see";
  // There are two panels, so index 2 is out of range and must leave tab, panels and marker as they
  // are.
  page->ShowTab(2);
  expectTab(1);

  // Tab 1 was showing when the page closed, but a reopened page starts at tab 0 again.
  page->Back();
  world.Run(0.5f);
  EXPECT_FALSE(object->activeSelf());
  page->Open();
  world.Run(0.5f);
  expectTab(0);
}

TEST_F(Pages, CanBeWalkedThroughInAnOrderOfTheirOwn) {
  const auto object = Sheet("Order");
  // The sheet stays off while the links are set, so the page first comes up with its order
  // complete.
  object->SetActive(false);
  const auto page = object->AddComponent<OrderedMenuPage>();
  std::vector<Ref<SelectableElement>> rows;
  for (int i = 0; i < 4; ++i) rows.push_back(Row(object->transform));
  // 2, 0, then 3 that is away, then 1.
  page->firstElement = rows[2];
  rows[2]->orderedNext = rows[0];
  rows[0]->orderedNext = rows[3];
  rows[3]->orderedNext = rows[1];
  rows[0]->orderedPrevious = rows[2];
  rows[1]->orderedPrevious = rows[3];
  // Going down from row 0 has to follow the link through this inactive row to reach row 1. Going
  // up from row 1 meets it too, but it has no previous link, so the search ends and the selection
  // stays.
  rows[3]->gameObject->SetActive(false);

  page->Open();
  world.Run(0.5f);
  EXPECT_EQ(page->selected, rows[2]);
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(page->selected, rows[0]);
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(page->selected, rows[1]);
  Tap(KeyCode::DownArrow);
  EXPECT_EQ(page->selected, rows[1]) << "the way ends here";
  Tap(KeyCode::UpArrow);
  EXPECT_EQ(page->selected, rows[1]) << "nor does it lead back";
  // The inactive row now points to itself. A search that simply follows links until it finds an
  // active row would not end here.
  rows[3]->orderedPrevious = rows[3];
  Tap(KeyCode::UpArrow);
  EXPECT_EQ(page->selected, rows[1]) << "nor round for ever";
}

TEST_F(Pages, SplashIsOverInTimeOrAtTheSecondPress) {
  const auto loader = world.Spawn("menus/loader")->GetComponent<SceneLoader>();
  const auto begin = [&] {
    const auto splash = world.Create<SplashScreen>();
    splash->sceneName = "start";
    splash->skipPrompt = world.Create("Prompt");
    world.Step();
    return splash;
  };
  // Two taps take little more than a second, well under the two seconds after which the splash
  // ends by itself, so loading here can only come from the second press.
  const auto splash = begin();
  EXPECT_FALSE(splash->skipPrompt->activeSelf());
  Tap(KeyCode::Return);
  EXPECT_TRUE(splash->skipPrompt->activeSelf());
  EXPECT_FALSE(loader->isLoading);
  Tap(KeyCode::Return);
  EXPECT_TRUE(loader->isLoading);

  world.Run(5);
  EXPECT_FALSE(loader->isLoading);
  EXPECT_TRUE(SceneManager::GetSceneByName("start"));
  // A fresh splash without any key: still waiting after 1.9 seconds, loading after 2.1.
  begin();
  world.Run(1.9f);
  EXPECT_FALSE(loader->isLoading);
  world.Run(0.2f);
  EXPECT_TRUE(loader->isLoading);
}

TEST_F(Pages, GiveATakenItemOnce) {
  const auto weapon = Resources::Load<WeaponItem>("weapons/EmptyHand");
  WeaponItem beak;
  beak.SetName("Beak");
  beak.displayNameFallback = "Beak";
  const auto panel = hud->itemInfoPanel;
  // Counts hands rather than looking at one, so an item given twice is noticed wherever the second
  // copy goes.
  const auto holding = [&] {
    int count = 0;
    for (int i = 0; i < 4; ++i)
      count += player->GetEquipSlot(i)->heldItem == Ref<WeaponItem>(&beak);
    return count;
  };
  panel->ShowItem(&beak, 1, {});
  int offered = 0;
  for (const auto& button : panel->slotButtons) offered += button->gameObject->activeInHierarchy();
  EXPECT_EQ(offered, 4);
  world.Run(0.5f);
  // Two steps down from the first hand select hand 2, and Return puts the item there.
  Tap(KeyCode::DownArrow);
  Tap(KeyCode::DownArrow);
  Tap(KeyCode::Return);
  EXPECT_EQ(player->GetEquipSlot(2)->heldItem, Ref<WeaponItem>(&beak));
  EXPECT_EQ(holding(), 1);
  EXPECT_TRUE(MenuPage::IsAtRoot());

  // Empties the hand again, so the count of 1 below can only come from leaving the panel without a
  // choice.
  player->GetEquipSlot(2)->Equip(weapon);
  panel->ShowItem(&beak, 1, {});
  panel->Back();
  EXPECT_EQ(holding(), 1) << "who doesn't choose gets it, too";

  // The world is not run after opening, so the first E comes while the panel is still new and is
  // ignored. That tap lasts half a second, after which the same key counts.
  panel->ShowItem(&beak, 1, {});
  Tap(KeyCode::E);
  EXPECT_FALSE(MenuPage::IsAtRoot()) << "too hasty";
  Tap(KeyCode::E);
  EXPECT_EQ(player->GetEquipSlot(3)->heldItem, Ref<WeaponItem>(&beak))
      << "by the key that fires it";
  EXPECT_TRUE(MenuPage::IsAtRoot());
}

/// "MOUSE 1" stood beside the first hand, and did nothing wherever else he clicked.
TEST_F(Pages, ShowTheButtonThatClicksOnlyWhereItDoes) {
  hud->itemInfoPanel->ShowItem(Resources::Load<WeaponItem>("weapons/falcon"), 1, {});
  const auto& buttons = hud->itemInfoPanel->slotButtons;
  const auto isShown = [&](int hand) { return buttons[hand]->glyph->gameObject->activeSelf(); };
  world.Run(0.5f);
  EXPECT_FALSE(isShown(0));
  EXPECT_TRUE(isShown(1));

  const auto corners = RectTransform::Of(*buttons[0])->WorldCorners();
  InputEvents::PointMouse(Vector2((corners[0] + corners[2]) / 2));
  world.Run(0.1f);
  EXPECT_TRUE(isShown(0));
  // Pointer away and selection moved by key: clicking would no longer give the item to hand 0, so
  // its glyph has to go again.
  InputEvents::PointMouse({30, 30});
  Tap(KeyCode::UpArrow);
  EXPECT_FALSE(isShown(0));

  // Input from the pad is enough to bring the glyph back, though the pointer is still beside the
  // buttons.
  const auto pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  InputEvents::Set(pad, InputElement::Find(ControllerKind::Joystick, "D-Pad Down")->id, 1);
  world.Run(0.1f);
  EXPECT_TRUE(isShown(0)) << "a trigger clicks at nothing";
}

TEST_F(Pages, KeepWhatIsInAHandWhileAnotherIsFree) {
  const auto finch = Resources::Load<WeaponItem>("weapons/finch");
  player->GetEquipSlot(0)->Equip(finch);
  hud->itemInfoPanel->ShowItem(Resources::Load<WeaponItem>("weapons/falcon"), 1, {});
  world.Run(0.5f);
  // Return without any step takes whatever is selected first. If that were the full hand 0, the
  // finch would be lost.
  Tap(KeyCode::Return);
  EXPECT_EQ(player->GetEquipSlot(0)->heldItem, finch);
}

TEST_F(Pages, KeepWhatIsInFullHandsUntilOneIsChosen) {
  const auto finch = Resources::Load<WeaponItem>("weapons/finch");
  for (const auto& hand : player->equipSlots) hand->Equip(finch);
  hud->itemInfoPanel->ShowItem(Resources::Load<WeaponItem>("weapons/falcon"), 1, {});
  world.Run(0.5f);

  InputEvents::PointMouse({30, 30});  // beside all buttons
  // Press and release both fall before the next step, unlike in Tap, so the button is already up
  // when the world runs.
  InputEvents::Press(KeyCode::Mouse0);
  InputEvents::Release(KeyCode::Mouse0);
  world.Run(0.5f);
  EXPECT_FALSE(MenuPage::IsAtRoot()) << "a short click fires nothing there";

  // With all hands full, the first choice replaces nothing: Return closes the panel and each hand
  // keeps its finch.
  Tap(KeyCode::Return);
  EXPECT_TRUE(MenuPage::IsAtRoot());
  for (const auto& hand : player->equipSlots) EXPECT_EQ(hand->heldItem, finch);
}

TEST_F(Pages, KeepNoRoomForHandsThatAGadgetHasNoUseFor) {
  const auto panel = hud->itemInfoPanel;
  panel->ShowItem(Resources::Load<ContentDefinition>("gadgets/snail"), 1, {});
  world.Run(0.5f);
  // One row and the space below it make 72 + 8 = 80. Hidden buttons for hands must not add to that
  // height.
  constexpr float kRow = 72, kBelow = 8;  // canvas units
  EXPECT_EQ(RectTransform::Of(*panel->slotButtonsRoot->transform)->Height(), kRow + kBelow);
}

TEST_F(Pages, TellOfASecondThingThatHeCarries) {
  const auto beetle = Resources::Load<ContentDefinition>("gadgets/beetle");
  // The log is captured across both rounds. The first round must not yet tell of two, and the
  // second does, as leaving the panel hands over the beetle each time.
  const LogCapture log;
  for (const bool isSecond : {false, true}) {
    hud->itemInfoPanel->ShowItem(beetle, 1, {});
    world.Run(0.5f);
    hud->itemInfoPanel->Back();
    EXPECT_EQ(log.Contains("Notice: Beetle × 2"), isSecond);
  }
}

/// Whatever is said of it.
TEST_F(Pages, KeepThePictureOfAFindOffTheEdge) {
  const auto corner = [&](std::string_view name) {
    const auto found = FrameworkUtility::FindChildByName(hud->itemInfoPanel->transform, name);
    return RectTransform::Of(*found)->WorldCorners()[1].y;
  };
  // World corners include the canvas scale, so the margin of 20 canvas units is multiplied by it
  // before comparing.
  const float unit = hud->itemInfoPanel->GetComponentInParent<Canvas>()->transform->LocalScale().y;
  for (const char* language : {"English", "German"})
    for (const auto& weapon : Resources::LoadAll<WeaponItem>("weapons")) {
      // The language is set before the panel is filled, since the length of the texts decides how
      // much room is left for the picture.
      Localizer::SetLanguage(language);
      hud->itemInfoPanel->ShowItem(weapon, 1, {});
      world.Run(0.5f);
      EXPECT_GT(corner("Edge") - corner("Taken"), 20 * unit) << weapon->Name() << ", " << language;
      hud->itemInfoPanel->Back();
      world.Run(0.5f);
    }
  // The language outlives this test, so it is set back for those that follow.
  Localizer::SetLanguage("English");
}

TEST_F(Pages, TickOnlyAsAnotherRowIsChosen) {
  world.Spawn("game/sound");
  hud->itemInfoPanel->ShowItem(Resources::Load<ContentDefinition>("gadgets/hen"), 1, {});
  world.Run(0.5f);
  // Capturing starts after the panel has opened, so sounds of the opening don't count.
  const SoundCapture sounds;
  Tap(KeyCode::DownArrow);
  EXPECT_TRUE(sounds.Events().empty()) << "there is no other";
}

TEST_F(Pages, StackRectanglesAndSqueezeThemWhereThereIsLittleRoom) {
  const auto rect = [&](float height) {
    const auto made = world.Create("Row")->AddComponent<RectTransform>();
    made->SetSize({50, height});
    return made;
  };
  const std::vector rows{rect(10), rect(20), rect(99), rect(30)};
  rows[2]->gameObject->SetActive(false);  // takes no room
  const auto stack = world.Create<RectLayoutHelper>();
  stack->container = rect(0);
  stack->trailingRect = rect(5);
  stack->trailingOffset = 2;
  stack->spacing = 5;
  for (const auto& row : rows) stack->items.push_back({.rect = row});

  // Places are the y of the three active rows and of the trailing rectangle; heights are those of
  // the first row, the last row and the container.
  const auto expect = [&](std::array<float, 4> places, std::array<float, 3> heights) {
    stack->Layout();
    EXPECT_FLOAT_EQ(rows[0]->AnchoredPosition().y, places[0]);
    EXPECT_FLOAT_EQ(rows[1]->AnchoredPosition().y, places[1]);
    EXPECT_FLOAT_EQ(rows[3]->AnchoredPosition().y, places[2]);
    EXPECT_FLOAT_EQ(stack->trailingRect->AnchoredPosition().y, places[3]);
    EXPECT_FLOAT_EQ(rows[0]->Height(), heights[0]);
    EXPECT_FLOAT_EQ(rows[3]->Height(), heights[1]);
    EXPECT_FLOAT_EQ(stack->container->Height(), heights[2]);
  };
  // Each row starts below the one before plus a gap of 5: 0, -(10 + 5) = -15, -(15 + 20 + 5) =
  // -40. The last one ends at 40 + 30 = 70, the container's height, and the trailing rectangle
  // follows 2 below, at -72.
  expect({0, -15, -40, -72}, {10, 30, 70});
  // Now three rows share 40: they start 15 apart, and the last keeps the remaining 40 - 30 = 10.
  // The first is stretched from 10 to 15, so it reaches to the next row. The trailing rectangle
  // stands at -(40 + 2) = -42.
  stack->maxHeight = 40;
  expect({0, -15, -30, -42}, {15, 10, 40});
}

TEST_F(Pages, KeepRectanglesInStepWithOthers) {
  const auto rect = [&](Vector3 at, Vector2 size) {
    const auto made = world.Create("Row", at)->AddComponent<RectTransform>();
    made->SetSize(size);
    return made;
  };
  const auto low = rect({0, -30, 0}, {20, 40}), high = rect({0, 50, 0}, {30, 40});
  const auto follower = world.Create<HeightFollower>();
  follower->target = rect({}, {10, 10});
  follower->source = low;
  const auto span = world.Create<SpanHeightFitter>();
  span->target = rect({}, {10, 10});
  span->top = high;
  span->bottom = low;
  span->extra = 5;
  const auto sum = world.Create<WidthSumFitter>();
  sum->target = rect({}, {10, 10});
  sum->parts = {low, high, rect({}, {99, 1})};
  sum->parts.back()->gameObject->SetActive(false);
  world.Step();
  EXPECT_FLOAT_EQ(follower->target->Height(), 40);
  // The span is measured between the positions of both rectangles, not their outer edges: 50 -
  // (-30) = 80, plus 5 extra. The width sum below is 20 + 30 = 50, as the inactive part doesn't
  // count.
  EXPECT_FLOAT_EQ(span->target->Height(), 85);
  EXPECT_FLOAT_EQ(sum->target->Width(), 50);

  // The distance is divided by the target's own scale, and the extra is added afterwards: 80 / 0.5
  // + 5 = 165.
  span->target->SetLocalScale(Vector3::One * 0.5f);  // as on a small screen
  world.Step();
  EXPECT_FLOAT_EQ(span->target->Height(), 165);

  // A change of half a unit is below what the follower reacts to, so it keeps its old height.
  low->SetSize({20, 40.5f});
  world.Step();
  EXPECT_FLOAT_EQ(follower->target->Height(), 40) << "so little is let be";
}

TEST(BindingGlyph, TellsItsKeyAsSoonAsKeysAreKnown) {
  // A bare world has no input manager yet, so the glyph is given its action before it can look up
  // a key. It has to try again once the manager exists, without a second SetAction.
  World world;
  const auto object = world.Create("Glyph");
  object->SetActive(false);
  const auto glyph = object->AddComponent<BindingGlyph>();
  glyph->picture = world.Create<Image>();
  glyph->text = world.Create<Label>();
  object->SetActive(true);
  glyph->SetAction("Jump");
  world.Step();
  world.Create<InputManager>();
  world.Step();
  EXPECT_EQ(glyph->text->text, "SPACE");
}

}  // namespace
}  // namespace halvorn
