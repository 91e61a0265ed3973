/*
 * Measures whether text has room in the menus, the heads-up display and the map's plate, in
 * English and in German. Tests open a page or fill a panel through the game's own singletons, let
 * frames pass or force a layout, and then compare the size a label wishes for with its rectangle,
 * or the screen edges of two neighbours. The fixture begins a run for each test and finally
 * demands that no term was missing. Whole pages go through Expect and ExpectInReach, while tests
 * about a single edge compare corners themselves.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "engine/World.h"
#include "engine/animation/Animator.h"
#include "engine/base/Application.h"
#include "engine/scene/Resources.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Label.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Selectable.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/map/MapViewCamera.h"
#include "halvorn/hud/panels/HudTextLabel.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/kit/CollectionViewer.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/pages/GridScreenBuilder.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunFlowController.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/results/RunStatsScreen.h"
#include "halvorn/menus/shop/RewardPresentation.h"
#include "halvorn/menus/shop/SortedEntryScreen.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/RunMapManager.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Run.h"
#include "tests/halvorn/menus/Legible.h"

namespace halvorn {
namespace {

/// Between levels, in each language; what the menu shows is tried in MenuTest.
class TextRoom : public testing::TestWithParam<const char*> {
 protected:
  // The language is set ahead of BeginRun, so that texts made while the run starts are already
  // asked for in it. The world itself, being a member, exists before this body runs.
  TextRoom() {
    Localizer::SetLanguage(GetParam());
    BeginRun();
    world.Run(1);
  }
  // The language is static and outlives the fixture, so it is put back here for whichever test
  // comes next in the same process.
  ~TextRoom() override {
    EXPECT_THAT(*Localizer::MissingTerms, testing::IsEmpty());
    Localizer::SetLanguage("English");
  }

  /// Every text below it fits its place, and can be read.
  void Expect(const Component& page) {
    // Whatever the caller has just changed gets a moment to be laid out; measured at once, the
    // sizes could be those of the text before.
    world.Run(0.1f);
    for (const Ref<Label>& label : page.GetComponentsInChildren<Label>()) {
      const Vector2 size = label->PreferredSize(), place = RectTransform::Of(*label)->Size();
      // A label that wraps keeps its width and grows downwards, so its height decides; one that
      // doesn't wrap can only run out sideways. One unit is granted for rounding: 41 in 40 passes,
      // 42 doesn't.
      const bool fits = label->wrap ? size.y <= place.y + 1 : size.x <= place.x + 1;
      // The insertion happens only for a text that doesn't fit, and succeeds only the first time,
      // so a text that fails on thirty floors is reported once. The key is the text and not the
      // label.
      if (!fits && told_.insert(label->text).second)
        ADD_FAILURE() << page.Name() << ", " << label->Name() << ", " << size.x << " x " << size.y
                      << " in " << place.x << " x " << place.y << ": " << label->text;
      // The prefix keeps this complaint apart from the one above, so that a text both too large
      // for its place and too small to read is told of twice.
      if (CapitalHeight(*label) < kLeastCapital && told_.insert("small " + label->text).second)
        ADD_FAILURE() << page.Name() << ", " << label->Name() << ", capitals of "
                      << CapitalHeight(*label) << " pixels: " << label->text;
    }
    // Each label may fit its own rectangle while their row as a whole is wider than its place, so
    // rows are measured too. They are remembered by name, so rows of the same name share one
    // report.
    for (const auto& row : page.GetComponentsInChildren<HorizontalLayoutGroup>()) {
      const float wish = row->PreferredSize(Axis::Horizontal);
      const float width = RectTransform::Of(*row)->Width();
      if (wish > width + 1 && told_.insert(row->Name()).second)
        ADD_FAILURE() << page.Name() << ", " << row->Name() << " is " << wish << " in " << width;
    }
  }

  /// The pointer meets every button there, and no text that lies over it.
  static void ExpectInReach(const Component& page) {
    for (const Ref<Selectable>& button : page.GetComponentsInChildren<Selectable>()) {
      const auto place = RectTransform::Of(*button);
      // The middle is taken in the button's own coordinates and then brought into the world's,
      // which are used as pixels from here on, with no camera between.
      const Vector3 middle = place->TransformPoint(Vector3(place->GetRect().Center()));
      // The pointer can't get to a middle that is off the screen, so such a button isn't judged.
      if (!Rect(0, 0, Screen::width(), Screen::height()).Contains(Vector2(middle))) continue;
      const Ref<GameObject> met = EventSystem::Raycast(Vector2(middle));
      // Meeting a part of the button, such as its label, counts as meeting the button. Meeting
      // nothing is a failure as well, which is why the reference is tested first.
      EXPECT_TRUE(met && met->transform->IsChildOf(*place))
          << button->Name() << " lies below " << (met ? met->Name() : "nothing");
    }
  }

  // Declared ahead of the world, so that it is set up before it and taken down after it.
  SmallScreen screen;
  World world;

 private:
  // Texts and row names already complained of. It belongs to the fixture, so each test and each
  // language starts with an empty one.
  std::set<std::string> told_;
};
// The parameter becomes the end of the test's name, as in
// Languages/TextRoom.IsThereForWhatTheMapTellsOf/German, so a further language needs a name of
// letters, digits or underscores.
INSTANTIATE_TEST_SUITE_P(Languages, TextRoom, testing::Values("English", "German"),
                         [](const auto& info) { return std::string(info.param); });

TEST_P(TextRoom, IsThereForWhatLevelsOfferAndPay) {
  const auto board = RunResultsPresenter::Instance();
  const auto result = RunEndSequence::Instance();
  board->MovePlayerToStandPoint();
  const auto map = RunMapManager::Instance();
  const auto settings = ContentRollSettings::Instance();
  const auto& firstFloors = settings->floorDefinitions;
  // A copy, so that adding the first and the last content doesn't change the settings that the
  // game shares.
  std::vector<Ref<RewardDefinition>> places = settings->contentPool;
  places.insert(places.end(), {settings->firstContent, settings->lastContent});
  for (int floor = 1; floor <= 30; ++floor)
    for (const auto& place : places) {
      // The numbers come from the floor alone, so a failure can be repeated. Floors 1 to 6 have
      // ready definitions, floor 6 being at index 5; from floor 7 on the map makes them.
      ContentRoller choice(
          floor * 7, floor,
          floor <= 6 ? firstFloors.at(floor - 1) : map->MakeFloorDefinition(floor, true), place);
      board->BuildStatLines(&choice);
      for (std::size_t i = 0; i < choice.modifiers.size(); ++i)
        result->modifierPanels.at(i)->ShowModifier(choice.modifiers[i]);
      Expect(*board);
    }
}

TEST_P(TextRoom, IsThereForAllThatTheLastFloorCanHold) {
  const auto board = RunResultsPresenter::Instance();
  board->MovePlayerToStandPoint();
  const Ref<RewardDefinition> place = ContentRollSettings::Instance()->lastContent;
  ContentRoller choice(7, 24, RunMapManager::Instance()->MakeFloorDefinition(24, true), place);
  for (const ContentEntry& great : place->leadPool) {
    // Assigning throws out what the roller picked and what the lead before had left. With 2
    // required and 3 optional entries the board gets 7 at once: the lead, the main one and those
    // 5.
    choice.entries = {great, place->mainEntry};
    for (const auto& more : {place->requiredEntries, place->optionalEntries})
      choice.entries.insert(choice.entries.end(), more.begin(), more.end());
    board->BuildStatLines(&choice);
    Expect(*board);
  }
}

TEST_P(TextRoom, IsThereBelowTheKeysOfTheBoard) {
  Screen::SetResolution(1280, 720, FullScreenMode::Windowed);
  SaveManager::Instance()->options.interfaceScale = 1.5f;
  // Writing the option is a plain assignment that tells nobody, so the event is raised by hand for
  // whatever listens to the scale.
  SaveManager::InterfaceScaleChanged.Raise();
  const auto board = RunResultsPresenter::Instance();
  board->MovePlayerToStandPoint();
  board->ShowOutcome(RunResultsPresenter::Outcome::Choices);
  board->ShowChoicePanel();
  // Each tenth of a second is a single frame, so wait(30) lets three seconds pass in 30 frames.
  const auto wait = [this](int tenths) {  // few frames: there are many captions
    for (; tenths > 0; --tenths) world.Step(0.1f);
  };
  wait(30);
  float lowest = Mathf::kInfinity;  // pixels
  // Corner 0 is the bottom left one and y grows upwards, so the smallest value is the lower edge
  // of the lowest key, brought into pixels by the camera.
  for (const auto& key : board->choicePanelAnimator->GetComponentsInChildren<BindingGlyph>())
    lowest = std::min(
        lowest, Camera::main()->WorldToScreenPoint(RectTransform::Of(*key)->WorldCorners()[0]).y);
  // Guards the comparisons below: had no key been found, the value would still be infinite and the
  // next line would stop the test.
  ASSERT_GT(lowest, 0);
  ASSERT_LT(lowest, 720);

  const auto told = OverlayCaptionPanel::Instance();
  const auto settings = CaptionSettings::Instance();
  for (const auto* list :
       {&settings->firstFloorList, &settings->flaggedChoiceList, &settings->plainChoiceList})
    for (const Ref<CaptionSequence>& caption : *list) {
      told->ShowOverlay(caption, false, true);
      wait(10);
      // Corner 1 is the top left one. The panel's upper edge may pass the lowest key by two
      // pixels: with the key at 200, 202 is still accepted.
      EXPECT_LE(RectTransform::Of(*told->panel)->WorldCorners()[1].y, lowest + 2)
          << caption->Name() << ": " << told->lineText->text;
    }

  // What is said of the ride stands there as well, and lower where the screen is less wide.
  Screen::SetResolution(1280, 960, FullScreenMode::Windowed);
  // The height measured for the keys belongs to the former resolution, so the plate of the ride's
  // caption is measured afresh and serves as the limit instead.
  told->ShowOverlay(Resources::Load<CaptionSequence>("captions/first-level"), false, true);
  wait(10);
  const auto ride = RunFlowController::Instance()->captionLabel->plate;
  EXPECT_LE(RectTransform::Of(*told->panel)->WorldCorners()[1].y,
            RectTransform::Of(*ride)->WorldCorners()[0].y + 2);
}

TEST_P(TextRoom, IsThereForWhoSpeaksAboveAPage) {
  Screen::SetResolution(1280, 720, FullScreenMode::Windowed);
  const auto page = HudManager::Instance()->itemInfoPanel;
  page->ShowItem(ItemPoolManager::Instance()->pool.front(), 1, {});
  // The page stays open while the scale changes, so caption and page must both follow it; the
  // caption is shown anew for each scale.
  for (const float scale : {1.f, 1.1f, 1.3f, 1.5f}) {
    SaveManager::Instance()->options.interfaceScale = scale;
    SaveManager::InterfaceScaleChanged.Raise();
    const auto told = OverlayCaptionPanel::Instance();
    told->ShowOverlay(CaptionSettings::Instance()->weaponStand, false, true);
    for (int tenth = 0; tenth < 10; ++tenth) world.Step(0.1f);
    // The first image found below the page stands for its upper edge. Putting another image ahead
    // of it in the hierarchy would change what is measured.
    const auto disc = page->GetComponentInChildren<Image>();
    EXPECT_GE(RectTransform::Of(*told->panel)->WorldCorners()[0].y + 1,
              RectTransform::Of(*disc)->WorldCorners()[1].y)
        << disc->Name() << " at " << scale;
  }
}

TEST_P(TextRoom, IsThereForWhoHeIsAndWhatHeBuys) {
  const auto kits = CollectionViewer::Instance();
  kits->OpenPage();
  for (std::size_t i = 0; i < kits->Kits().size(); ++i) {
    kits->ShowKit(static_cast<int>(i));
    Expect(*kits);
    ExpectInReach(*kits);
  }
  // The qualified name calls the base class's Back directly, passing by any override in the
  // viewer.
  kits->MenuPage::Back();
  world.Run(0.5f);

  const auto shop = RewardPresentation::Instance();
  for (const int coins : {0, 5000}) {
    SaveManager::Instance()->profile.currency = coins;
    shop->OpenPage();
    const auto& list = *shop->entryScreen;
    // The group changes only after all its items were seen. The selection moves on after each
    // look, so a group of 4 is judged 4 times, beginning with the item selected on arrival.
    for (int kind = 0; kind < 6; ++kind, shop->entryScreen->NextGroup())
      for (std::size_t i = 0; i < list.CurrentGroup()->items.size(); ++i) {
        Expect(*shop);
        ExpectInReach(*shop);
        shop->CurrentPanel()->SelectNext();
      }
    shop->Back();
    world.Run(0.5f);
  }
}

TEST_P(TextRoom, IsThereForTheKeysBelowWhoHeIs) {
  Screen::SetResolution(1280, 720, FullScreenMode::Windowed);
  SaveManager::Instance()->options.interfaceScale = 1.5f;
  SaveManager::InterfaceScaleChanged.Raise();
  const auto kits = CollectionViewer::Instance();
  kits->OpenPage();
  world.Run(0.5f);
  for (std::size_t i = 0; i < kits->Kits().size(); ++i) {
    kits->ShowKit(static_cast<int>(i));
    world.Run(0.1f);
    // Zero is the lower rim of the screen, so the status text must end above it for each kit.
    EXPECT_GT(RectTransform::Of(*kits->statusText)->WorldCorners()[0].y, 0)
        << kits->descriptionText->text;
  }
}

TEST_P(TextRoom, IsThereBesideWhatHeCarriesToTheShop) {
  SaveManager::Instance()->options.interfaceScale = 1.5f;
  SaveManager::InterfaceScaleChanged.Raise();
  const auto shop = RewardPresentation::Instance();
  shop->OpenPage();
  world.Run(0.5f);
  // Corner 2 is the top right one, so this is where the shop's text ends; each carried item must
  // begin strictly to the right of it.
  const float end = RectTransform::Of(*shop->entryScreen->textPanel)->WorldCorners()[2].x;
  for (const auto& carried : HudManager::Instance()->itemSlotPanels)
    EXPECT_LT(end, RectTransform::Of(*carried)->WorldCorners()[0].x);
}

TEST_P(TextRoom, IsThereForWhatHeFindsAndCarries) {
  LevelManager::Instance()->gameplayActive = true;
  PlayerCharacter::Instance()->SetupForMode(true);
  const auto found = HudManager::Instance()->itemInfoPanel;
  for (const auto& item : ItemPoolManager::Instance()->pool) {
    if (item->HasKind()) continue;
    found->ShowItem(item, 1, {});
    Expect(*found);
  }
  found->Back();
  world.Run(0.5f);
  const auto carried = ScrollMenuScreen::Instance();
  carried->OpenPage();
  Expect(*carried);
  const auto& told = carried->detailsDescription;
  for (const auto& item : ItemPoolManager::Instance()->pool) {
    const auto gadget = dynamic_cast<const StatModifierDefinition*>(item.Get());
    if (!gadget || !gadget->statFlag) continue;  // only what works by itself is told of there
    // The description is written straight into the label, so no item has to be acquired to measure
    // it. Only the height can fail, since the label keeps its width.
    told->text = gadget->Description();
    EXPECT_LE(told->PreferredSize().y, RectTransform::Of(*told)->Height() + 1) << told->text;
  }
  carried->Back();
  world.Run(0.5f);
  RunStatsScreen::Instance()->Open();
  world.Run(3);
  Expect(*RunStatsScreen::Instance());
}

TEST_P(TextRoom, IsThereForWhatTheMapTellsOf) {
  constexpr float kMost = 200;  // canvas units; more would hide what he looks for
  const auto& label = MapViewCamera::Instance()->descriptionText;
  RectTransform& plate = *RectTransform::Of(*MapViewCamera::Instance()->infoGroup);
  // The rebuild must stand between setting the text and measuring, as no frame passes here. The
  // text must fit its label, the label must not hang below the plate, and the plate must not
  // exceed the limit.
  const auto expectRoom = [&](const std::string& text) {
    label->text = text;
    LayoutRebuilder::ForceRebuildLayoutImmediate(plate);
    EXPECT_LE(label->PreferredSize().y, RectTransform::Of(*label)->Height() + 1) << text;
    EXPECT_GE(RectTransform::Of(*label)->WorldCorners()[0].y, plate.WorldCorners()[0].y) << text;
    EXPECT_LE(plate.Height(), kMost) << text;
  };
  // All notes are joined and added to each item's text, so the longest case is tried, even if they
  // would seldom be shown together.
  std::string more;  // what it may say of a thing besides
  for (const char* note :
       {"Something protects it.", "It hangs on a thread.", "A Candle will show where it stood."})
    more += " " + Localizer::Translate(note, "Hud");

  const std::filesystem::path assets = Application::dataPath();
  int count = 0;
  // Walking the folders takes in a new prefab without its being listed here.
  for (const char* folder : {"enemies", "props"})
    for (const auto& file : std::filesystem::recursive_directory_iterator(assets / folder)) {
      if (file.path().extension() != ".prefab") continue;
      const auto name = file.path().lexically_relative(assets).replace_extension();
      const auto thing = Resources::Load<GameObject>(name.string());
      const auto body = thing->GetComponent<StunnableBody>();
      const auto item = thing->GetComponent<WorldItem>();
      if (!body && !item) continue;
      // Where a prefab has both components, the item's words are used.
      const std::string title = item ? item->GetLocalizedName() : body->GetLocalizedName();
      const std::string text =
          item ? item->GetLocalizedDescription() : body->GetLocalizedDescription();
      EXPECT_TRUE(text.empty() || !title.empty()) << name << " has no name";
      expectRoom(item ? text + more : text);
      count += !text.empty();
    }
  // Without this the test would also pass if hardly any prefab had a description to measure.
  EXPECT_GT(count, 30);
  for (const auto& offer : ItemPoolManager::Instance()->pool) expectRoom(offer->Description());
}

}  // namespace
}  // namespace halvorn
