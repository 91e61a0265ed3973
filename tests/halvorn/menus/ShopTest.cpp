/*
 * Plays a visitor of the shop through simulated keys, mouse and controller, then checks his coins,
 * what he carries and what the pages show. ShopVisit is the player in a freshly begun run;
 * ShopTest gives the tests that need it a folder for saves of their own and empties it around
 * them. Both kinds of purchase are also tried against a killed game: the rename below notes what
 * is stored, DisksWhileBuying turns the notes into states of the folder, and a new ShopVisit is
 * built on each of them. That works only if background writes are finished before the folder is
 * read, replaced or removed.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>

#include "engine/World.h"
#include "engine/audio/SoundEngine.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/input/InputEvents.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/gadgets/CountdownCharge.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/Notices.h"
#include "halvorn/hud/indicators/IndicatorElement.h"
#include "halvorn/hud/indicators/OffscreenIndicatorEntry.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/hud/panels/IconTextGroup.h"
#include "halvorn/hud/panels/SmallWidgets.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/menus/kit/CollectionViewer.h"
#include "halvorn/menus/kit/EquipmentSlotPanel.h"
#include "halvorn/menus/kit/ScrollMenuScreen.h"
#include "halvorn/menus/options/EquipSlotButton.h"
#include "halvorn/menus/pages/ChosenLook.h"
#include "halvorn/menus/pages/ItemInfoPanel.h"
#include "halvorn/menus/pages/MenuScreenSet.h"
#include "halvorn/menus/pages/PointerAction.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/TimedEntryPage.h"
#include "halvorn/menus/results/UnlockedRow.h"
#include "halvorn/menus/shop/EntryDetailPanel.h"
#include "halvorn/menus/shop/RewardPresentation.h"
#include "halvorn/menus/shop/SortedEntryScreen.h"
#include "halvorn/menus/station/PageViewStation.h"
#include "halvorn/menus/station/PlayerDockStation.h"
#include "halvorn/menus/station/ShopCounter.h"
#include "halvorn/menus/station/WeaponSlotsView.h"
#include "halvorn/platform/DebugCommands.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/player/motor/FirstPersonInputHandler.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/level/LevelManager.h"
#include "tests/halvorn/Run.h"

namespace {

// One call of rename. The content is kept as a copy because the file under the old name is gone
// afterwards and the one under the new name may be overwritten by a later call.
struct Renaming {
  std::string from, to, content;
};
/// While it is set, each that stores a file or sets one aside, in their order.
std::vector<Renaming>* renamings = nullptr;

}  // namespace

// The engine's own calls arrive here.
extern "C" int rename(const char* from, const char* to) noexcept {
  // The source is read before it is moved, since nothing lies at that path afterwards.
  if (renamings) renamings->push_back({from, to, engine::File::Read(from).value()});
  // This definition stands in for the C library's function of the same name, so calling rename
  // here would call itself. The system call with no flags does the same work: relative paths start
  // at the current directory, an existing target is replaced, and a failure gives -1 with errno
  // set.
  return static_cast<int>(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}

namespace halvorn {
namespace {

// What most purchases start from, so that the remainder proves the price: a kit for 100 leaves
// 400.
constexpr int kCoins = 500;

/// A player with some coins at the base, whose profile outlives him.
struct ShopVisit : KeyPlayer {
  // The run has to exist before time passes. The second after it lets whatever starts with the run
  // settle before a test sends its first input.
  ShopVisit() {
    BeginRun();
    world.Run(1);
  }

  // Far shorter than the hold that buys something, so a tap can move the mark or confirm without
  // paying by accident.
  void Tap(KeyCode key) { Hold(key, 0.05f); }
  /// With nothing but the mouse.
  void Click(const Component& thing, float seconds = 0.05f) {
    // Corners 0 and 2 lie opposite each other, so half their sum is the centre: (10, 20) and (30,
    // 60) give (20, 40).
    const auto corners = RectTransform::Of(thing)->WorldCorners();
    InputEvents::PointMouse(Vector2((corners[0] + corners[2]) / 2));
    // The pointer rests here for a moment before the button goes down, so that the press finds the
    // thing already under it.
    world.Run(0.1f);
    Hold(KeyCode::Mouse0, seconds);
  }
  /// On the keys' line of a page.
  void Click(const MenuPage& page, InputActionId action, float seconds = 0.05f) {
    // The first line with the wanted action is clicked. Lines that carry a PanelLookupHelper are
    // passed over, even if their action matches.
    for (const auto& line : page.GetComponentsInChildren<PointerAction>())
      if (line->action == action && !line->GetComponent<PanelLookupHelper>())
        return Click(*line, seconds);
    // FAIL leaves just this helper. The test that called it is marked as failed but goes on with
    // its next line.
    FAIL() << "Nothing there does that";
  }
  /// With nothing but a controller.
  void Push(std::string_view button, float seconds = 0.05f) {
    // The pad must have been connected by the test before this is called. The button is looked up
    // by its name and held down at full value 1.
    const int id = InputElement::Find(ControllerKind::Joystick, button)->id;
    InputEvents::Set(pad, id, 1);
    world.Run(seconds);
    InputEvents::Set(pad, id, 0);
    // The pause after the release separates two presses of the same button, such as the two steps
    // to the right on the way to a kit.
    world.Run(0.1f);
  }

  /// With nothing but keys.
  void GoTo(const char* id) {
    // Starts at the group that is marked now and looks through up to six of them, one step to the
    // right at a time. In the group that has the item it steps down until the mark is on it. If
    // the mark is there already, no key is touched. It works on the shop's list and needs that
    // page to be open.
    const auto& list = *RewardPresentation::Instance()->entryScreen;
    for (int kind = 0; kind < 6; ++kind, Tap(KeyCode::RightArrow)) {
      const auto& items = list.CurrentGroup()->items;
      // The continue still runs the loop's last part, so the tap to the right happens for a group
      // without the item.
      if (std::ranges::find(items, Item(id)) == items.end()) continue;
      // As many checks as there are items, with a tap down after each miss, so a mark that never
      // arrives ends in the failure below instead of an endless loop.
      for (std::size_t i = 0; i < items.size(); ++i, Tap(KeyCode::DownArrow))
        if (list.CurrentItem() == Item(id)) return;
    }
    FAIL() << "There is no " << id;
  }
  void Open(Ref<MenuPage> page) {
    page->OpenPage();
    // Long enough for the page to come in, so that the next key or click is meant for it and not
    // for what lay beneath.
    world.Run(0.6f);
  }
  void OpenShop() { Open(RewardPresentation::Instance()); }
  /// With a third weapon, as if he had found one.
  void BeginLevel() {
    // The level counts as being played before the player is set up for it. The jay comes last and
    // lands in the third hand, after the finch and the flock; the fourth stays empty.
    LevelManager::Instance()->gameplayActive = true;
    Player().SetupForMode(true);
    Player().AcquireItem(Item("jay"));
  }
  // Hands in their order, first to last. An empty one holds something too, named EmptyHand, so the
  // list keeps its length. The pocket is a slot of its own and isn't among them.
  std::vector<std::string> Held() {
    std::vector<std::string> names;
    for (const auto& slot : Player().equipSlots) names.push_back(slot->heldItem->Name());
    return names;
  }

  // Stays unset unless a test connects a controller; Push can't be used before that.
  Ref<Controller> pad;
};

// The folder is set in the constructor, before a test's body builds its ShopVisit, and removed in
// the destructor, after that ShopVisit is gone. Tests that touch the disk or must start from an
// empty profile belong here and not in the plain suite.
class ShopTest : public testing::Test {
 protected:
  ShopTest() { Application::SetPersistentDataPath(folder_); }
  ~ShopTest() override {
    // The files go while the path still points at them; the path is reset last, for the tests that
    // follow in the same process.
    Forget();
    Application::SetPersistentDataPath("");
  }
  void Forget() const {
    // A write that is still under way could put a file back after the folder has been removed, so
    // it is waited for. Removing a folder that doesn't exist is no error.
    BackgroundWorker::FinishWrites();
    std::filesystem::remove_all(folder_);
  }

  using Disk = std::map<std::string, std::string>;  ///< files by path
  /// As it is before, between and after all that is stored while he holds the button: the game may
  /// be killed at any time.
  std::vector<Disk> DisksWhileBuying(ShopVisit& base) const {
    // Older writes must be over before the folder is read. Otherwise the first state would be half
    // of something, and their renames would be noted as part of the purchase.
    BackgroundWorker::FinishWrites();
    // Starts with one empty state, which the loop fills with the files as they are before he pays.
    std::vector<Disk> disks(1);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder_))
      if (entry.is_regular_file()) disks[0][entry.path()] = File::Read(entry.path()).value();
    std::vector<Renaming> all;
    renamings = &all;
    base.Hold(KeyCode::Return, 1.1f);
    // The notes go into a local vector, so the last write has to be done before the pointer is
    // cleared and the vector goes out of scope.
    BackgroundWorker::FinishWrites();
    renamings = nullptr;
    // Replays the renames one by one, each on a copy of the state before it. Two of them give
    // three states: before, between and after. The purchase itself is made once.
    for (const auto& [from, to, content] : all) {
      disks.push_back(disks.back());
      // The file under its old name is usually a new one that the first state doesn't have;
      // erasing a missing key does nothing.
      disks.back().erase(from);
      disks.back()[to] = content;
    }
    return disks;
  }
  void PutBack(const Disk& disk) const {
    // Emptied first, or files that came later than the wanted state would remain beside it.
    Forget();
    for (const auto& [path, content] : disk) File::Write(path, content);
  }
  // The process id keeps test programs that run at the same time out of each other's files.
  const std::string folder_ = Text(testing::TempDir(), "shop", getpid());
};

TEST(Shop, ClosesForWhoeverThinksBetterOfItOnHisWay) {
  ShopVisit base;
  ShopCounter::Instance()->station->Activate();
  // He is still on his way to the page when he presses Escape, as it comes a fifth of a second
  // after he has set out.
  base.world.Run(0.2f);
  base.Tap(KeyCode::Escape);
  EXPECT_FALSE(MenuScreenSet::IsMenuOpen());
  // Waits longer than the way would have taken, because a page that opened late would otherwise go
  // unnoticed.
  base.world.Run(1.5f);
  EXPECT_FALSE(RewardPresentation::Instance()->IsCurrent());
  EXPECT_TRUE(base.Player().inputHandler->inputAllowed);
}

TEST(Shop, TellsWhatIsHisAsHeComesBackFromIt) {
  ShopVisit base;
  base.Profile().currency = kCoins;
  ShopCounter::Instance()->station->Activate();
  base.world.Run(2);
  base.Hold(KeyCode::Return, 1.1f);
  // The notice is gone four seconds after the display is back, as the end of this test shows.
  // Staying that long in the shop proves that its time doesn't run out while he can't see it.
  base.world.Run(4);  // he looks at other things
  base.Tap(KeyCode::Escape);
  const auto notices = Object::FindObjectsOfType<FadingNotice>();
  ASSERT_EQ(notices.size(), 1u);
  // The display's own group tells when the page has made room. Below, frames are stepped until it
  // is at 0.8 or more, and the notice must still be hidden at that moment.
  const auto hud = HudManager::Instance()->mainGroup;
  while (hud->Alpha() < 0.8f) base.world.Step();
  EXPECT_EQ(notices[0]->group->Alpha(), 0) << "it would stand across the page that goes";
  base.world.Run(1);
  EXPECT_EQ(notices[0]->group->Alpha(), 1);
  base.world.Run(3);
  EXPECT_FALSE(notices[0]->gameObject->activeSelf());
}

// With the whole pool in his hands a kit is what remains to save for. Fencer costs 100, so 60
// coins leave 40 to go and 99 leave one, which has a wording of its own.
TEST(Shop, LeavesAKitToSaveForWhenAllThingsAreHis) {
  ShopVisit base;
  for (const auto& item : ItemPoolManager::Instance()->pool)
    base.Profile().ownedNames.push_back(item->Id());
  const auto row = RunEndSequence::Instance()->unlocked;
  base.Profile().currency = 60;
  row->Show();
  EXPECT_EQ(row->offerText->text, "40 more coins buy: Fencer");
  base.Profile().currency = 99;
  row->Show();
  EXPECT_EQ(row->offerText->text, "One more coin buys: Fencer");
  base.Profile().currency = 100;
  row->Show();
  EXPECT_THAT(row->offerText->text, testing::HasSubstr("you can take along"))
      << "he is another one";
  // During a run he is already somebody, so a kit he could pay for isn't offered and the row
  // speaks of things to take along. Once the run is over he may choose again, and the kit comes up
  // with its price.
  base.Profile().currentRun.runOver = true;
  row->Show();
  EXPECT_EQ(row->offerText->text, "Among the kits: Fencer, for 100 of your 100 coins");
  // A kit among the discovered names is his, so the row goes back to things he can take along.
  base.Profile().discoveredNames.push_back("Fencer");
  row->Show();
  EXPECT_THAT(row->offerText->text, testing::HasSubstr("you can take along"));
}

TEST(Shop, SuggestsAnotherOfHisThingsOnEachFloor) {
  ShopVisit base;
  const auto pools = ItemPoolManager::Instance();
  for (const auto& item : pools->pool) base.Profile().ownedNames.push_back(item->Id());
  base.Profile().currency = 5000;
  std::set<std::string> names;
  // The loop variable is a reference into the profile: counting it up moves the run itself to the
  // next floor. It stands at 11 when the loop is done.
  for (int& floor = base.Profile().currentRun.floor; floor <= 10; ++floor)
    names.insert(pools->FindCompanion()->Id());
  EXPECT_EQ(names.size(), 10u);

  base.Profile().currentRun.runOver = true;
  // Just what is asked of an owner for a thing with few uses, so there is something he can afford
  // and much that he can't.
  base.Profile().currency = 150;
  // Goes on at floor 11, where the loop above has left the same counter, and runs through floor
  // 50.
  for (int& floor = base.Profile().currentRun.floor; floor <= 50; ++floor) {
    const auto thing = pools->FindCompanion();
    // What the character he went with last brings along must not be suggested, since the next run
    // would have it without paying.
    EXPECT_FALSE(SaveManager::Instance()->FindLastCharacter()->Contains(*thing))
        << "he gets that anyway";
    EXPECT_LE(pools->PriceOf(thing), 150) << "he couldn't pay for it";
  }
}

TEST(Shop, PromisesNothingThatAKitHasBrought) {
  ShopVisit base;
  const auto pools = ItemPoolManager::Instance();
  // The offer is remembered first and then put into the run by hand, as a kit would bring it.
  const auto cheapest = pools->FindCheapestOffer();
  base.Profile().currentRun.AddOrUpdateEntry(cheapest, 1);
  EXPECT_NE(pools->FindCheapestOffer(), cheapest) << "it lies with him";
  // What lies in a finished run is of no use for the next, so the same thing is the cheapest offer
  // again.
  base.Profile().currentRun.runOver = true;
  EXPECT_EQ(pools->FindCheapestOffer(), cheapest);
}

TEST(Shop, NamesAllThatIsNewAtOnce) {
  ShopVisit base;
  // The weapon is put among his things directly, as if the goal had been reached; the news name
  // the goals and not what they bring.
  base.Profile().ownedNames.push_back("oxpecker");
  RunInventory::Instance()->record.news = {"Run 6", "10 Darts"};
  const auto row = RunEndSequence::Instance()->unlocked;
  row->Show();
  std::string shown;
  // The texts are joined with nothing between them, so the line break expected below has to be in
  // the text of a label.
  for (const auto& label : row->entryParent->GetComponentsInChildren<Label>()) shown += label->text;
  EXPECT_THAT(shown, testing::HasSubstr("Oxpecker, a weapon\nFalconer, a kit"));
}

TEST(Shop, SendsNobodyIntoLevelsForAKit) {
  ShopVisit base;
  const auto row = TimedEntryPage::Instance()->unlocked;
  // Either goal brings something new, so the header shows both times. The hint about where to find
  // it belongs to the first test's weapon and must be hidden when the goal has brought a kit.
  for (const char* news : {"10 Darts", "Run 6"}) {
    RunInventory::Instance()->record.news = {news};
    row->Show();
    EXPECT_TRUE(row->header->activeSelf());
    EXPECT_EQ(row->whereFound->activeSelf(), std::string_view(news) == "Run 6");
  }
}

TEST(Shop, KeepsAllThatIsNewOnItsPage) {
  ShopVisit base;
  // Passing true finds rows on inactive pages as well. Each one is then switched on along with its
  // parents up to the root, because places are compared in the world and a hidden page might not
  // be laid out.
  for (const auto& row : Object::FindObjectsOfType<UnlockedRow>(true)) {
    for (Transform* at = row->transform; at; at = at->Parent().Get())
      at->gameObject->SetActive(true);
    const auto room = RectTransform::Of(row->entryParent.Get());
    // Brings world corners into the space of the room's parent, so that rectangles from different
    // depths can be compared. Corners at (-50, -20) and (50, 20) give a rectangle of 100 by 40.
    const auto cornersOf = [&](const RectTransform& place) {
      const auto corners = place.WorldCorners();
      const Vector2 low(room->Parent()->InverseTransformPoint(corners[0]));
      return Rect(low, Vector2(room->Parent()->InverseTransformPoint(corners[2])) - low);
    };
    base.world.Step();
    // Measured before the row is filled. A room that grew with its content would otherwise excuse
    // whatever sticks out.
    const Rect whole = cornersOf(*room);
    // Eight goals at once, far more than the one or two of the other tests, to fill the list.
    RunInventory::Instance()->record.news = {"Run 1", "Run 2", "Run 3", "Run 4",
                                             "Run 5", "Run 6", "Run 8", "Run 9"};
    row->Show();
    base.world.Step();
    for (Transform* thing : row->entryParent->Children()) {
      // The centre of an entry is compared, so one that reaches slightly over the edge still
      // passes; one that lies mostly outside doesn't.
      const Rect its = cornersOf(*RectTransform::Of(thing));
      EXPECT_TRUE(whole.Contains(its.Center())) << row->transform->Root()->Name();
    }
  }
}

/// Nothing costs more than half of all that he has spent before, but for what he begins with.
TEST(Shop, HasSomethingToSaveForInTwentyRuns) {
  World world;
  std::vector<int> prices;
  // Left out are things he begins with, things kept out of the pools, those with a kind or a
  // discovery that they depend on, and those without a price. None of them is something to save
  // for.
  for (const auto& item : Resources::LoadAll<ContentDefinition>())
    if (!item->unlockedByDefault && !item->excludedFromPools && !item->HasKind() &&
        item->requiredDiscovery.empty() && item->unlockPrice > 0)
      prices.push_back(item->unlockPrice);
  for (const auto& kit : ContentCatalog::GetAll())
    if (kit->valueA > 0) prices.push_back(kit->valueA);
  // He is taken to buy the cheapest first, so the running sum is the least he can have spent when
  // he gets to a price.
  std::ranges::sort(prices);
  // Twenty runs at 400 make 8000 coins, which all prices together must reach. The 300 are the
  // limit for as long as half of what he has spent is less, that is up to 600 coins.
  constexpr int kRuns = 20, kEarned = 400, kFirstRuns = 300;  // coins, of a middling player
  int spent = 0;
  for (const int price : prices) {
    // After 1000 coins the next thing may cost 500; after 200 it may cost 300 and not 100.
    EXPECT_LE(price, std::max(kFirstRuns, spent / 2)) << "after " << spent << " coins";
    spent += price;
  }
  EXPECT_GE(spent, kRuns * kEarned);
}

TEST(Shop, HasASignForEachKind) {
  World world;
  for (const auto& item : Resources::LoadAll<ContentDefinition>()) {
    // Things without a kind have nothing to show, and HasKind takes out others before the sign is
    // asked for.
    if (item->kind.empty() || item->HasKind()) continue;
    EXPECT_TRUE(item->KindValue()) << item->Name() << " is of the kind " << item->kind;
  }
}

TEST_F(ShopTest, CallsWhoeverCanPay) {
  ShopVisit base;
  // Half a second passes before each look, as the sign may need time to come or go. The entry and
  // its element are checked before they are used because there may be none while nothing calls
  // him.
  const auto isMarked = [&] {
    base.world.Run(0.5f);
    const auto& entry = ShopCounter::Instance()->mark->entry;
    return entry && entry->element && entry->element->gameObject->activeInHierarchy() &&
           OffscreenIndicatorManager::Instance()->canvasGroup->Alpha() == 1;
  };
  EXPECT_FALSE(isMarked());
  base.Profile().currency = kCoins;
  EXPECT_TRUE(isMarked()) << "it stands behind him";
  LevelManager::Instance()->levelCleared = true;
  EXPECT_TRUE(isMarked()) << "he comes back with what the level has paid";
  base.OpenShop();
  // The sign would lead him to a page that he is already on.
  EXPECT_FALSE(isMarked());
}

TEST_F(ShopTest, TellsWhichPartOfALongListHeSees) {
  ShopVisit base;
  DebugCommands::GrantFixedEntries();
  base.OpenShop();
  base.GoTo("finch");
  const auto& list = *RewardPresentation::Instance()->entryScreen;
  // This group fits on the page, so there is nothing to scroll and the track is hidden.
  EXPECT_FALSE(list.scrollTrack->gameObject->activeSelf());
  base.GoTo("beetle");
  base.GoTo(list.CurrentGroup()->items.front()->Id().c_str());
  base.world.Run(1);
  // The count is kept as a float so that the share isn't cut to a whole number. With 8 of 20 rows
  // visible the part is 0.4: the thumb reaches from 0.6 to 1 at the top of the list and from 0 to
  // 0.4 at its end.
  const float rows = list.CurrentGroup()->rows.size(), part = list.visibleRows / rows;
  // Without a list longer than the page the checks below would say nothing, so the test stops
  // here.
  ASSERT_LT(part, 1);
  EXPECT_TRUE(list.scrollTrack->gameObject->activeSelf());
  EXPECT_FLOAT_EQ(list.scrollThumb->AnchorMax().y, 1);
  EXPECT_FLOAT_EQ(list.scrollThumb->AnchorMin().y, 1 - part);
  base.Tap(KeyCode::UpArrow);  // on to the last one
  base.world.Run(1);
  EXPECT_NEAR(list.scrollThumb->AnchorMin().y, 0, 0.001f);
  EXPECT_NEAR(list.scrollThumb->AnchorMax().y, part, 0.001f);
}

TEST_F(ShopTest, SellsToWhoHoldsTheButton) {
  ShopVisit base;
  base.Profile().currency = kCoins;
  base.OpenShop();
  base.GoTo("pigeon");
  const int price = base.Item("pigeon")->unlockPrice;
  const auto isMarked = [] {
    return RewardPresentation::Instance()->entryScreen->CurrentRow()->offer->activeSelf();
  };
  EXPECT_TRUE(isMarked());

  // One coin short, held for longer than a purchase takes: nothing may be taken from him.
  base.Profile().currency = price - 1;
  base.Hold(KeyCode::Return, 1.5f);
  EXPECT_EQ(base.Profile().currency, price - 1) << "he has too little";
  base.Profile().currency = kCoins;

  base.Hold(KeyCode::Return, 0.8f);
  EXPECT_EQ(base.Profile().currency, kCoins) << "let go too early";
  // Pressed and released by hand instead of through Hold, since another key has to come in
  // between. In all the button is down for 1.35 seconds, which would be enough for a purchase if
  // the mark hadn't moved.
  InputEvents::Press(KeyCode::Return);
  base.world.Run(0.8f);
  base.Tap(KeyCode::DownArrow);  // something else: it must not be bought in its place
  base.world.Run(0.5f);
  InputEvents::Release(KeyCode::Return);
  EXPECT_EQ(base.Profile().currency, kCoins);

  base.GoTo("pigeon");
  // Held for more than twice the time and then once again. Neither may take the price a second
  // time.
  base.Hold(KeyCode::Return, 2.5f);
  base.Hold(KeyCode::Return, 1.5f);
  EXPECT_EQ(base.Profile().currency, kCoins - price) << "once";
  EXPECT_FALSE(ItemPoolManager::IsLocked(base.Item("pigeon")));
  EXPECT_FALSE(isMarked());
  EXPECT_TRUE(base.Player().SequenceContains(base.Item("pigeon")));

  base.GoTo("ibis");  // a great machine keeps it
  EXPECT_FALSE(isMarked());
  base.Hold(KeyCode::Return, 1.5f);
  EXPECT_EQ(base.Profile().currency, kCoins - price);
  // Both are his already. What holding the button on them does is seen at the end of the test,
  // where they stand at the front of their rows on the page of kits.
  for (const char* owned : {"jay", "beetle"}) {
    base.GoTo(owned);
    base.Hold(KeyCode::Return, 2.5f);
  }
  base.Tap(KeyCode::Escape);
  base.world.Run(0.5f);
  EXPECT_FALSE(RewardPresentation::Instance()->IsCurrent());

  const auto kits = CollectionViewer::Instance();  // all of it goes with whoever he will be
  base.Open(kits);
  // Takes a row of any type and gives the text under the icon at that place. What he chose in the
  // shop is expected at place 0, ahead of the Finch and the Hen.
  const auto named = [](const auto& icons, int place) { return icons[place]->label->text; };
  EXPECT_EQ(named(kits->secondRowIcons, 0), "Pigeon");
  EXPECT_EQ(named(kits->firstRowIcons, 0), "Jay");
  EXPECT_EQ(named(kits->firstRowIcons, 1), "Finch");
  EXPECT_EQ(named(kits->thirdRowIcons, 0), "Beetle");
  EXPECT_EQ(named(kits->thirdRowIcons, 1), "Hen");
}

TEST_F(ShopTest, AsksWhoOwnsADearThingForLessToTakeItAlong) {
  ShopVisit base;
  // Owning a thing and having it on this run are different: he still pays to take it along, but
  // 300, which leaves 200 of his 500.
  base.Profile().ownedNames.push_back("moth");
  base.Profile().currency = kCoins;
  base.OpenShop();
  base.GoTo("moth");
  EXPECT_THAT(RewardPresentation::Instance()->entryScreen->detailPanel->priceText->text,
              testing::HasSubstr("300"));
  base.Hold(KeyCode::Return, 2.5f);
  EXPECT_EQ(base.Profile().currency, kCoins - 300);
  EXPECT_TRUE(base.Player().SequenceContains(base.Item("moth")));

  // Four leaps or forty shots aren't worth as much as what lasts.
  for (const char* fewUses : {"flea", "rooster", "goldfinch"}) {
    // The price depends on whether the thing is his. It is above 150 before the name is added and
    // exactly 150 after, half of what the moth costs its owner.
    EXPECT_GT(ItemPoolManager::PriceOf(base.Item(fewUses)), 150) << fewUses << " isn't his yet";
    base.Profile().ownedNames.push_back(fewUses);
    EXPECT_EQ(ItemPoolManager::PriceOf(base.Item(fewUses)), 150) << fewUses;
  }
}

TEST_F(ShopTest, SellsAtAPressToWhoCannotHold) {
  ShopVisit base;
  // With this option a press starts the purchase and it goes on by itself, so there must be a time
  // in which he can still stop it.
  SaveManager::Instance()->options.interactHoldAfterUse = true;
  base.Profile().currency = kCoins;
  base.OpenShop();
  // Three ways to stop it: another item, another group and leaving. Escape comes last because it
  // closes the page that GoTo needs, which is why the shop is opened anew below.
  for (const KeyCode otherwise : {KeyCode::DownArrow, KeyCode::RightArrow, KeyCode::Escape}) {
    base.GoTo("pigeon");
    EXPECT_EQ(RewardPresentation::Instance()->entryScreen->detailPanel->actionText->text, "Buy");
    base.Tap(KeyCode::Return);
    // The purchase is under way but not done. The three seconds after the other key would be
    // enough to finish it if it hadn't been stopped.
    base.world.Run(0.4f);
    base.Tap(otherwise);
    base.world.Run(3);
    EXPECT_EQ(base.Profile().currency, kCoins) << "he thought better of it";
  }
  base.OpenShop();
  base.GoTo("pigeon");
  base.Tap(KeyCode::Return);
  // The same press without anything after it, to show that three seconds do complete a purchase.
  base.world.Run(3);
  EXPECT_EQ(base.Profile().currency, kCoins - base.Item("pigeon")->unlockPrice);
}

TEST_F(ShopTest, AllPagesCanBeUsedWithTheMouseAlone) {
  ShopVisit base;
  base.Profile().currency = kCoins;
  const auto shop = RewardPresentation::Instance();
  base.Open(shop);
  const auto& list = *shop->entryScreen;
  base.Click(*list.GetComponentsInChildren<SortedEntryGroup>().at(2));
  EXPECT_EQ(list.CurrentGroup()->key, "Gadgets");
  const auto& rows = list.CurrentGroup()->rows;
  // Searches the rows by the item each one stands for; the result is an iterator to a reference,
  // hence the two stars when it is clicked.
  const auto pigeon = std::ranges::find(rows, base.Item("pigeon"), &SortedEntryRow::item);
  ASSERT_NE(pigeon, rows.end());
  // Turns the wheel a notch at a time until the mark is on the item. The bound is the number of
  // rows, so a wheel that does nothing ends the loop, and the price check then fails.
  for (int i = 0; i < std::ssize(rows) && list.CurrentItem() != base.Item("pigeon"); ++i) {
    InputEvents::TurnWheel(-1);
    base.world.Run(0.2f);
  }
  base.Click(**pigeon, 1.3f);
  const int coins = kCoins - base.Item("pigeon")->unlockPrice;
  EXPECT_EQ(base.Profile().currency, coins);
  base.Click(*shop, InputActionId::Back);
  base.world.Run(0.5f);
  EXPECT_FALSE(shop->IsCurrent());

  const auto viewer = CollectionViewer::Instance();
  base.Open(viewer);
  base.Click(*viewer, InputActionId::NavigateRight);
  EXPECT_EQ(viewer->Index(), 1);
  base.world.Run(0.5f);
  // The third icon, at index 2, is picked directly. The click on the line above has moved the
  // choice to index 1, so this also shows that an icon needn't be next to the current one.
  base.Click(*viewer->iconParent->GetChild(2));
  EXPECT_EQ(viewer->Kits()[viewer->Index()]->Name(), "Fencer");
  const auto hand = viewer->previewHolder->GetComponentInChildren<WeaponSlotsView>();
  ASSERT_TRUE(hand);
  EXPECT_EQ(hand->slots[0]->ChildCount(), 1) << "he carries a weapon";
  // Two clicks with different meanings: the long one pays 100 for the kit, and the short one sets
  // out as that character.
  base.Click(*viewer, InputActionId::Confirm, 1.3f);
  EXPECT_EQ(base.Profile().currency, coins - 100);
  base.Click(*viewer, InputActionId::Confirm);
  EXPECT_EQ(base.Profile().currentRun.definitionId, "Fencer");

  base.BeginLevel();
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  // Kept to show that the two hands are exchanged. The same names must be there afterwards in
  // another order, with nothing lost or doubled.
  const auto before = base.Held();
  const auto shown = page->modelObject->GetComponentInChildren<WeaponSlotsView>();
  EXPECT_EQ(shown->slots[0]->ChildCount(), 1) << "he holds what is marked";
  base.Click(*page->weaponSlots[0]);
  ASSERT_TRUE(page->IsListOpen());
  const auto& mine = *page->entryScreen;
  base.Click(*mine.GetComponentsInChildren<SortedEntryGroup>().at(0));
  const auto jay =
      std::ranges::find(mine.CurrentGroup()->rows, base.Item("jay"), &SortedEntryRow::item);
  base.Click(**jay, 0);  // so quick that it is over within a frame
  EXPECT_FALSE(page->IsListOpen());
  EXPECT_EQ(base.Held()[0], "jay");
  EXPECT_THAT(base.Held(), testing::UnorderedElementsAreArray(before))
      << "they have changed places";
  base.world.Run(0.2f);
  base.Click(*page, InputActionId::Back);
  base.world.Run(0.5f);
  EXPECT_FALSE(ScrollMenuScreen::IsOpen());
}

TEST_F(ShopTest, LetsWhatItOffersComeAndGoLikeTheCoinInItsPlace) {
  ShopVisit base;
  const auto shop = RewardPresentation::Instance();
  // The offer stands on one of three places depending on what it is; the first that has a child is
  // measured. With nothing there the size is 0, so that coming and going can be followed through
  // the change of place.
  const auto size = [&] {
    for (const auto& stand :
         {shop->weaponPedestal, shop->otherPedestal, Ref(shop->placeholder->transform)})
      if (stand->ChildCount()) return stand->GetChild(0)->LocalScale().x;
    return 0.f;
  };
  float last = size(), greatest = 0;
  // Takes the largest change from one frame to the next. The previous size is updated after each
  // comparison, in the loop's last part: going from 0.4 to 0.55 counts as 0.15.
  const auto watch = [&](int frames) {
    for (int i = 0; i < frames; ++i, last = size()) {
      base.world.Step();
      greatest = std::max(greatest, std::abs(size() - last));
    }
  };
  const auto leave = [&] { shop->Back(); };
  // Opens, turns back after 8 frames and opens again 4 frames later, so both movements are cut off
  // halfway. A movement that began from its usual start instead of the present size would make a
  // jump.
  shop->OpenPage();
  watch(8);  // and thinks better of it
  leave();
  watch(4);
  shop->OpenPage();
  watch(30);
  EXPECT_EQ(last, 1);
  leave();
  watch(30);
  EXPECT_EQ(last, 0);
  // A size that sprang from nothing to full would count as 1. Staying under a quarter means that
  // it took several frames.
  EXPECT_LT(greatest, 0.25f);
}

TEST_F(ShopTest, GoesOnInTheListAfterAClickThatBuysNothing) {
  ShopVisit base;
  base.Profile().currency = kCoins;
  base.OpenShop();
  const auto shop = RewardPresentation::Instance();
  const auto& list = *shop->entryScreen;
  const auto click = [&] { base.Click(*shop, InputActionId::Confirm); };
  // The button goes down over an item, the mark moves away after 0.3 seconds, and the button is
  // released when something else is marked. That is a purchase begun and dropped.
  const auto letGoForAnother = [&] {
    InputEvents::Press(KeyCode::Mouse0);
    base.world.Run(0.3f);
    base.Tap(KeyCode::UpArrow);
    InputEvents::Release(KeyCode::Mouse0);
  };
  for (const char* item : {"ibis", "finch", "pigeon"}) {  // locked, his already, for sale
    base.GoTo(item);
    click();
    if (item == std::string_view("pigeon")) letGoForAnother();
    // The list may be dimmed while he is buying and must be fully back, whatever the click came
    // to.
    EXPECT_EQ(list.backgroundGroups[0]->Alpha(), 1) << item;
    base.Tap(KeyCode::DownArrow);
    // Counts the highlighted rows, as an old mark that stays beside the new one would give two.
    // The word template is needed because the type of the row isn't known inside this generic
    // lambda.
    const auto marked = std::ranges::count_if(list.CurrentGroup()->rows, [](const auto& row) {
      return row->template GetComponent<ChosenLook>()->highlight->activeSelf();
    });
    EXPECT_EQ(marked, 1) << item;
  }
}

TEST_F(ShopTest, AllPagesCanBeUsedWithAControllerAlone) {
  ShopVisit base;
  base.Profile().currency = kCoins;
  // Connected before the first Push, which sends its input to this pad.
  base.pad = InputKit::Connect(ControllerKind::Joystick, "Pad");
  const auto shop = RewardPresentation::Instance();
  base.Open(shop);
  const auto& list = *shop->entryScreen;
  const auto first = list.CurrentItem();
  EXPECT_TRUE(ItemPoolManager::IsLocked(first)) << "something new";
  base.Push("D-Pad Up");
  // Whatever stands above the first item is bought, and its own price is used below, so the test
  // doesn't depend on a particular thing.
  const auto item = list.CurrentItem();
  EXPECT_NE(item, first);
  base.Push("A", 1.3f);
  const int coins = kCoins - item->unlockPrice;
  EXPECT_EQ(base.Profile().currency, coins);
  EXPECT_TRUE(base.Player().SequenceContains(item));
  base.Push("B");
  base.world.Run(0.5f);
  EXPECT_FALSE(shop->IsCurrent());

  const auto viewer = CollectionViewer::Instance();
  base.Open(viewer);
  // Two steps from the first kit to Fencer, the same place the mouse reaches by its icon.
  base.Push("D-Pad Right");
  base.Push("D-Pad Right");
  base.Push("A", 1.3f);
  EXPECT_EQ(base.Profile().currency, coins - 100);
  base.Push("A");
  EXPECT_EQ(base.Profile().currentRun.definitionId, "Fencer");

  base.BeginLevel();
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  const auto before = base.Held();
  base.Push("D-Pad Down");
  base.Push("A");
  ASSERT_TRUE(page->IsListOpen());
  base.Push("D-Pad Right");
  const auto chosen = page->entryScreen->CurrentItem()->Name();
  // If the choice were what the second hand holds already, the check after it would pass without
  // any change.
  ASSERT_NE(chosen, before[1]);
  base.Push("A");
  EXPECT_EQ(base.Held()[1], chosen);
  base.world.Run(0.2f);
  base.Push("B");
  base.world.Run(0.5f);
  EXPECT_FALSE(ScrollMenuScreen::IsOpen());
}

TEST_F(ShopTest, LosesNoCoinsWhenTheGameIsKilled) {
  std::vector<Disk> disks;
  {
    ShopVisit base;
    base.Profile().currency = kCoins;
    // The coins are stored before the purchase starts. The earliest state on the disk then has 500
    // coins in it, and not a profile without any.
    SaveManager::Instance()->WriteProfile();
    base.OpenShop();
    base.GoTo("pigeon");
    disks = DisksWhileBuying(base);
  }
  bool isBought = false;
  // For each state the folder is replaced before a new game is started on it, so that the game
  // finds it as it would after being killed.
  for (const Disk& disk : disks) {
    PutBack(disk);
    ShopVisit base;
    const auto pigeon = base.Item("pigeon");
    isBought = !ItemPoolManager::IsLocked(pigeon);
    // The flag counts as 0 or 1, so he has either 500 coins and no pigeon or the pigeon and its
    // price less. Coins gone without it, or the thing for nothing, would fail here.
    EXPECT_EQ(base.Profile().currency, kCoins - isBought * pigeon->unlockPrice);
    LevelManager::Instance()->gameplayActive = true;
    base.Player().SetupForMode(true);
    // Beyond the coins, the run has to agree: a pigeon that is bought comes with him into the
    // level, and one that isn't bought doesn't.
    EXPECT_EQ(base.Player().SequenceContains(pigeon), isBought) << "he takes it along all the same";
  }
  // The flag is left from the last state, after every noted rename. Without this a purchase that
  // never happened would pass all the checks above.
  EXPECT_TRUE(isBought) << "once all of it is on the disk";
}

TEST_F(ShopTest, LosesNoKitWhenTheGameIsKilled) {
  std::vector<Disk> disks;
  {
    ShopVisit base;
    base.Profile().currency = kCoins;
    SaveManager::Instance()->WriteProfile();
    base.Open(CollectionViewer::Instance());
    // Two steps lead from the first kit to Fencer, which is what the loop below asks for by name.
    base.Tap(KeyCode::RightArrow);
    base.Tap(KeyCode::RightArrow);
    disks = DisksWhileBuying(base);
  }
  bool isBought = false;
  for (const Disk& disk : disks) {
    PutBack(disk);
    ShopVisit base;
    const auto fencer = Resources::Load<ContentCatalog>("characters/Fencer");
    // Ownership of a kit is in the profile, and its price is valueA. As with a weapon, both must
    // change together in what is stored.
    isBought = fencer->IsOwned();
    EXPECT_EQ(base.Profile().currency, kCoins - isBought * fencer->valueA);
  }
  EXPECT_TRUE(isBought) << "once all of it is on the disk";
}

TEST_F(ShopTest, BuildsAKitFromItsFeetUp) {
  ShopVisit base;
  base.Profile().currency = kCoins;
  const auto viewer = CollectionViewer::Instance();
  viewer->OpenPage();
  base.world.Run(0.5f);
  const auto kit = [&] { return viewer->Kits().at(viewer->Index())->Name(); };
  base.Tap(KeyCode::LeftArrow);
  EXPECT_EQ(kit(), "Strider") << "there is nobody before him";
  base.Tap(KeyCode::RightArrow);
  base.Tap(KeyCode::RightArrow);
  ASSERT_EQ(kit(), "Fencer");
  // Too short to buy. The full hold further down starts from nothing and isn't helped by this one.
  base.Hold(KeyCode::Return, 0.6f);
  EXPECT_EQ(base.Profile().currency, kCoins);
  // A reference to one of the icons, taken before the purchase. It turns false if the page
  // destroys that icon to build the row again, so it shows that the icons survive.
  const Ref<Transform> other = viewer->iconParent->GetChild(4);
  const SoundCapture sounds;
  base.Hold(KeyCode::Return, 1.3f);
  EXPECT_EQ(base.Profile().currency, kCoins - 100);
  EXPECT_TRUE(other) << "a new sign flashes up before it is dim";
  EXPECT_TRUE(viewer->IsCurrent()) << "he may still go as somebody else";
  // Buying leaves him on the page; a separate press is what sets him out as the new character and
  // puts that kit's weapon into his first hand.
  base.Tap(KeyCode::Return);
  EXPECT_FALSE(viewer->IsCurrent());
  EXPECT_EQ(base.Profile().currentRun.definitionId, "Fencer");
  EXPECT_EQ(base.Player().GetEquipSlot(0)->heldItem, base.Item("shrike"));
  EXPECT_THAT(sounds.Events(), testing::Contains("Paid")) << "his coins fall, as at the counter";
}

TEST_F(ShopTest, LetsWhoeverDoesNotChooseGoAsLastTime) {
  ShopVisit base;
  base.Profile().lastCharacter = "Bulwark";
  base.Open(CollectionViewer::Instance());
  // Looking at another kit isn't choosing it. Leaving with Escape gives him the last character,
  // not the one marked.
  base.Tap(KeyCode::RightArrow);
  base.Tap(KeyCode::Escape);
  EXPECT_EQ(base.Profile().currentRun.definitionId, "Bulwark");
}

TEST_F(ShopTest, ShowsWhoTakesSomethingAllThatHeCarries) {
  ShopVisit base;
  base.BeginLevel();
  const auto page = HudManager::Instance()->itemInfoPanel;
  page->ShowItem(base.Item("cicada"), 1, {});
  base.world.Run(0.5f);
  // Goes to the equipment instead of answering where the weapon should go. It must be in the run
  // all the same and not be lost with the page.
  base.Click(*page, InputActionId::Equipment);
  base.world.Run(0.5f);
  EXPECT_TRUE(ScrollMenuScreen::IsOpen());
  EXPECT_TRUE(SaveManager::Run().HasEntryFor(base.Item("cicada")));
}

/// Deep in a run he carries more of them than the page has places.
TEST_F(ShopTest, ShowsEachKindOfCarriedGadgetOnceAndSaysHowMany) {
  ShopVisit base;
  base.BeginLevel();
  // Nine things are picked up here, among them two hens. The text shows three because one came
  // with his kit. Ten things thus fill six panels, in the order in which each kind first came to
  // him, and a single one has no number beside it.
  for (const char* name :
       {"owl", "owl", "hen", "owl", "hen", "beetle", "woodpecker", "kestrel", "magpie"})
    base.Player().AcquireItem(base.Item(name));
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  std::string shown;
  for (const auto& panel : page->itemPanels)
    if (panel->gameObject->activeSelf())
      shown += Text(panel->ShownItem()->Name(), panel->infoText->text, "; ");
  EXPECT_EQ(shown, "hen× 3; owl× 3; beetle; woodpecker; kestrel; magpie; ");
}

TEST_F(ShopTest, ShowsHimWholeBesideWhatHeCarriesInHalfAScreen) {
  // Set before the game is built, so the page is laid out for the narrow window from the start.
  Screen::SetResolution(960, 1080, FullScreenMode::Windowed);
  ShopVisit base;
  base.BeginLevel();
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  base.world.Run(1);
  float right = 0;
  // In the viewport 0 is the left edge and 1 the right. The part that reaches furthest right must
  // lie past 0.6, so he isn't too small or too far left, and below 1, so he isn't cut off.
  for (const auto& part : page->modelObject->GetComponentsInChildren<MeshRenderer>())
    right = std::max(right, page->modelCamera->WorldToViewportPoint(part->bounds().Max()).x);
  EXPECT_GT(right, 0.6f);
  EXPECT_LT(right, 1);
  // The size outlives this test, so it is set back for the next. The checks above don't end the
  // test when they fail, so this line is reached.
  Screen::SetResolution(1280, 720, FullScreenMode::Windowed);
}

TEST_F(ShopTest, PutsWhatIsBoughtBetweenLevelsWhereItStays) {
  ShopVisit base;
  auto& run = SaveManager::Run();
  run.loadoutSaved = true;
  run.items = {{"finch", 0}, {"flock", 0}, {"wasp", 0}};
  // The marks 5 and 6 stand for the first two hands and 9 for the pocket. The jay finds the third
  // hand free, while the rooster takes the pocket and the wasp is put away without leaving the
  // run.
  run.loadout = {{"finch", "5"}, {"flock", "6"}, {"wasp", "9"}};  // two hands and the pocket
  base.Player().AcquireItem(base.Item("jay"));
  base.Player().AcquireItem(base.Item("rooster"));
  EXPECT_EQ(base.Player().GetEquipSlot(2)->heldItem, base.Item("jay"));
  // The level is set up from the run. Things must be where they were seen at the base, not be
  // dealt out anew.
  LevelManager::Instance()->gameplayActive = true;
  base.Player().SetupForMode(true);
  EXPECT_THAT(base.Held(), testing::ElementsAre("finch", "flock", "jay", "EmptyHand"));
  EXPECT_EQ(base.Player().slotContainer->heldItem, base.Item("rooster"));
  EXPECT_TRUE(run.HasEntryFor(base.Item("wasp"))) << "put away";
}

TEST_F(ShopTest, TellsWhoHasHisHandsFullWhereTheThingIs) {
  ShopVisit base;
  auto& run = SaveManager::Run();
  run.loadoutSaved = true;
  run.items = {{"finch", 0}, {"flock", 0}, {"jay", 0}};
  // Three hands are taken, one is free and so is the pocket. The cicada gets the hand and the
  // hoopoe finds none; the toad gets the pocket and the snail finds it full. The hen needs
  // neither.
  run.loadout = {{"finch", "5"}, {"flock", "6"}, {"jay", "7"}};
  base.Profile().currency = kCoins;
  base.OpenShop();
  // Buys and gives back the line that stands in the button's place afterwards, which tells where
  // the thing has gone.
  const auto buy = [&](const char* item) {
    base.GoTo(item);
    base.Hold(KeyCode::Return, 1.5f);
    return RewardPresentation::Instance()->entryScreen->detailPanel->actionText->text;
  };
  const auto inList = [] {
    return RewardPresentation::Instance()->entryScreen->CurrentRow()->valueText->text;
  };
  EXPECT_EQ(buy("cicada"), "You have it with you");
  EXPECT_EQ(inList(), "With you");
  EXPECT_EQ(buy("hoopoe"), "Put away. Press I in a level to take it in hand");
  EXPECT_EQ(inList(), "Put away");
  EXPECT_EQ(buy("toad"), "You have it with you");
  EXPECT_EQ(buy("snail"), "Put away. Press I in a level to take it in hand");
  EXPECT_EQ(buy("hen"), "You have it with you");

  run.items.push_back({"wasp", 0});
  run.loadout = {{"finch", "5"}, {"wasp", "9"}};
  // The slot itself is emptied, so the saved loadout alone says that the wasp is in the pocket.
  // The cuckoo takes its place, and he has to be told about the wasp.
  base.Player().slotContainer->Equip(nullptr);
  LogCapture log;
  EXPECT_EQ(buy("cuckoo"), "You have it with you");
  EXPECT_TRUE(log.Contains("Wasp is put away")) << "it was in his pocket";

  // A 0 means that he has put it away himself. Hands are free in this loadout, and still the flock
  // mustn't be moved into one.
  run.loadout = {{"finch", "5"}, {"flock", "0"}};
  EXPECT_EQ(buy("flock"), "Put away. Press I in a level to take it in hand") << "as he wants it";
}

// Two gadgets that he has put away, and a third one in his pocket or bought for it.
TEST_F(ShopTest, KeepsHisPocketAsItWasWhenHeLeavesTheGame) {
  for (const char* inPocket : {"wasp", "rooster", "toad"}) {
    // Each case starts with an empty folder, or the run stored by the one before would be found.
    Forget();
    {
      ShopVisit base;
      auto& run = SaveManager::Run();
      run.loadoutSaved = true;
      run.items = {{"finch", 0}, {"toad", 1}, {"snail", 1}, {"wasp", 1}};
      run.loadout = {{"finch", "5"}, {"wasp", "9"}};
      // Without the entry for the wasp nothing is marked for the pocket, and the toad is the first
      // gadget in the list. The comparison is made with a string because two character pointers
      // would be compared by address.
      if (inPocket == std::string("toad")) run.loadout.pop_back();  // the first of them takes it
      // The rooster isn't in the run yet. Picking it up puts it into the pocket in place of the
      // wasp.
      if (inPocket == std::string("rooster")) base.Player().AcquireItem(base.Item(inPocket));
      SaveManager::Instance()->MarkRunInProgress();
      BackgroundWorker::FinishWrites();
    }
    ShopVisit base;
    base.OpenShop();
    std::string along;
    // Joins the names of all gadgets that are said to be with him. It equals the expected name
    // only if that one is there and none of the other three.
    for (const char* gadget : {"toad", "snail", "wasp", "rooster"}) {
      base.GoTo(gadget);
      const auto& panel = *RewardPresentation::Instance()->entryScreen->detailPanel;
      if (panel.actionText->text == "You have it with you") along += gadget;
    }
    EXPECT_EQ(along, inPocket);
    // Taken before the level is set up, so that the slot and the run can both be compared with it.
    // Entering a level must neither refill the gadget nor use it up.
    const float left = SaveManager::Run().AmountLeft(inPocket);
    LevelManager::Instance()->gameplayActive = true;
    base.Player().SetupForMode(true);
    EXPECT_EQ(base.Player().slotContainer->heldItem, base.Item(inPocket));
    EXPECT_EQ(base.Player().slotContainer->ammo, left);
    EXPECT_EQ(SaveManager::Run().AmountLeft(inPocket), left) << "or leaving the level refills it";
  }
}

TEST_F(ShopTest, KeepsWhatHeHasChangedBeforeHisLevelHoweverHeLeaves) {
  // Function pointers can't hold a lambda that captures something, so the ways reach the player
  // and the items through static functions and not through the base of the loop.
  const std::map<std::string, void (*)()> ways{
      {"back to the counter", [] { PlayerDockStation::Instance()->ReturnToBase(); }},
      {"out of the game", &Frame::Quit},
      {"out of a level that had begun", [] {
         // Once the level has begun, changes belong to it. The shrike in the second hand must be
         // forgotten, while the heron he took before is kept.
         PlayerCharacter::LevelStarted.Raise();
         ShopVisit::Player().GetEquipSlot(1)->Equip(ShopVisit::Item("shrike"));
       }}};
  for (const auto& [way, leave] : ways) {
    {
      ShopVisit base;
      base.BeginLevel();
      base.Player().GetEquipSlot(0)->Equip(base.Item("heron"));
      leave();
      BackgroundWorker::FinishWrites();
    }
    ShopVisit base;
    LevelManager::Instance()->gameplayActive = true;
    base.Player().SetupForMode(true);
    // The heron has replaced the finch from before the level; the flock is back in the second hand
    // whichever way he left.
    EXPECT_THAT(base.Held(), testing::ElementsAre("heron", "flock", "jay", "EmptyHand")) << way;
    Forget();
  }
}

TEST_F(ShopTest, GivesBackWhatHeUsedUpInALevelThatHeLeaves) {
  {
    ShopVisit base;
    auto& run = SaveManager::Run();
    run.loadoutSaved = true;
    run.items = {{"finch", 0}, {"toad", 1}, {"rooster", 1}};
    run.loadout = {{"finch", "5"}, {"rooster", "9"}};
    LevelManager::Instance()->gameplayActive = true;
    base.Player().SetupForMode(true);
    LevelManager::Instance()->timeRunning = true;
    // Copies what he has as the level begins, the state he is to get back. It has to be taken
    // before the gadget is used, which removes the last rooster from the run.
    run.itemsBefore = run.items;
    base.Player().slotContainer->UseGadget();
    // Makes sure that it is really used up; otherwise finding it again in the next game would
    // prove nothing.
    ASSERT_FALSE(run.HasEntryFor(base.Item("rooster")));
    SaveManager::Instance()->WriteProfile();
    BackgroundWorker::FinishWrites();
  }
  ShopVisit base;
  LevelManager::Instance()->gameplayActive = true;
  base.Player().SetupForMode(true);
  EXPECT_EQ(base.Player().slotContainer->heldItem, base.Item("rooster")) << "as he came";
  EXPECT_EQ(base.Player().slotContainer->ammo, 1);
}

TEST_F(ShopTest, PutsAwayWhatIsLeftOfAWeapon) {
  ShopVisit base;
  base.BeginLevel();
  const auto hand = base.Player().GetEquipSlot(1);
  const auto weapon = hand->heldItem;
  // Three shots are a number that a fresh weapon is unlikely to be mistaken for. They must go with
  // it into the run when the cicada takes its hand.
  hand->SetAmmo(3);
  HudManager::Instance()->itemInfoPanel->ShowItem(base.Item("cicada"), 1, {});
  base.world.Run(1);
  base.Tap(KeyCode::Mouse1);
  ASSERT_EQ(hand->heldItem, base.Item("cicada"));
  const auto& kept = SaveManager::Run().items;
  EXPECT_EQ(std::ranges::find(kept, weapon->Id(), &RunItemEntry::itemId)->amount, 3);
}

/// As he may have chosen on the page of keys.
static void BindKey(const std::string& action, const std::string& key) {
  const auto map = InputKit::Player()->GetMap(ControllerKind::Keyboard);
  // The whole map is written out, one action gets the new key as its single binding, and the map
  // is read back. Other actions keep theirs.
  auto bindings = map->Write();
  bindings[action] = {key};
  map->Read(bindings);
}

TEST_F(ShopTest, TakesAWeaponInTheLitHandWithWhatConfirmsThoughItFires) {
  ShopVisit base;
  // These two keys also confirm and step down on a page. There the page's meaning has to win over
  // firing.
  BindKey("Fire1", "Space");
  BindKey("Fire2", "Down Arrow");
  base.BeginLevel();
  const auto page = HudManager::Instance()->itemInfoPanel;
  page->ShowItem(base.Item("cicada"), 1, {});
  base.world.Run(1);
  std::vector<bool> named;
  for (int i = 0; i < 4; ++i)
    named.push_back(page->slotButtons[i]->glyph->gameObject->activeInHierarchy());
  // The first two hands go without their sign, since pressing those keys here would do something
  // else. The other two can still be taken directly.
  EXPECT_THAT(named, testing::ElementsAre(false, false, true, true));
  base.Tap(KeyCode::DownArrow);
  ASSERT_TRUE(page->IsCurrent()) << "he only looks at the next one";
  base.Tap(KeyCode::Space);
  // One step down has lit the fourth hand, so confirming puts the weapon there. Taken as the key
  // for firing, Space would have put it into the first.
  EXPECT_EQ(base.Player().GetEquipSlot(3)->heldItem, base.Item("cicada"));
}

TEST_F(ShopTest, TellsNobodyWhereAWeaponIsWhoGoesToSee) {
  ShopVisit base;
  base.BeginLevel();
  // With four hands full the cicada can only be put away, which is what a notice would tell him
  // about.
  base.Player().AcquireItem(base.Item("heron"));  // the last free hand
  HudManager::Instance()->itemInfoPanel->ShowItem(base.Item("cicada"), 1, {});
  base.world.Run(1);
  base.Tap(KeyCode::I);
  ASSERT_TRUE(ScrollMenuScreen::Instance()->IsCurrent());
  EXPECT_TRUE(SaveManager::Run().HasEntryFor(base.Item("cicada")));
  EXPECT_THAT(Object::FindObjectsOfType<FadingNotice>(), testing::IsEmpty())
      << "he may have taken it in hand as he comes back";

  ScrollMenuScreen::Instance()->Back();
  base.world.Run(1);
  HudManager::Instance()->itemInfoPanel->ShowItem(base.Item("ibis"), 1, {});
  base.world.Run(1);
  // This time he leaves without going to look, so the notice about the ibis is due. The other
  // notice is shown for comparison and must stay when the first one goes.
  base.Tap(KeyCode::Escape);
  ShowNotice("Something else", 9);
  base.world.Run(1);
  ASSERT_EQ(Object::FindObjectsOfType<FadingNotice>().size(), 2);
  // Once the ibis is in a hand its notice is no longer true and is taken down, before its time is
  // up.
  base.Player().GetEquipSlot(1)->Equip(base.Item("ibis"), -1);
  base.world.Run(1);
  EXPECT_EQ(Object::FindObjectsOfType<FadingNotice>().size(), 1) << "it isn't put away any more";
}

TEST_F(ShopTest, AddsWhatIsFoundToWhatIsLeftOfIt) {
  ShopVisit base;
  base.BeginLevel();
  WeaponController& slot = *base.Player().slotContainer;
  // Finds one more of a gadget, takes it into the pocket and gives the amount that is then in the
  // slot.
  const auto find = [&](const char* gadget) {
    HudManager::Instance()->itemInfoPanel->ShowItem(base.Item(gadget), 1, {});
    base.world.Run(1);
    base.Tap(KeyCode::R);
    EXPECT_EQ(slot.heldItem, base.Item(gadget));
    return slot.ammo;
  };
  EXPECT_EQ(find("rooster"), 3);
  // One of three is left, and a find brings three more: 4. Put away and found again it becomes 7,
  // and 10 at the end. The toad goes from 4 to 8 in the same way.
  slot.ammo = 1;
  EXPECT_EQ(find("rooster"), 4);
  EXPECT_EQ(find("toad"), 4);
  EXPECT_EQ(find("rooster"), 7) << "put away meanwhile";
  EXPECT_EQ(find("toad"), 8);
  EXPECT_EQ(find("snail"), 1);
  EXPECT_EQ(find("snail"), 2) << "though one would recharge";
  // Empties the pocket, so the rooster is added through AcquireItem without the page, and what was
  // put away must be counted there as well.
  slot.EquipSecondary({});  // the last one is used
  base.Player().AcquireItem(base.Item("rooster"));
  EXPECT_EQ(slot.ammo, 10) << "into a free place, too";
}

TEST_F(ShopTest, ChangesHands) {
  ShopVisit base;
  base.BeginLevel();
  ASSERT_THAT(base.Held(), testing::ElementsAre("finch", "flock", "jay", "EmptyHand"));
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  // The page has to go on working while the game's time stands still; the waits and keys below
  // depend on that.
  EXPECT_EQ(Time::timeScale, 0) << "the level waits";
  base.Tap(KeyCode::DownArrow);  // the second hand
  base.Tap(KeyCode::Return);
  ASSERT_TRUE(page->IsListOpen());
  EXPECT_EQ(page->entryScreen->CurrentItem(), base.Item("flock"));
  base.Tap(KeyCode::RightArrow);  // from the swarms to an empty hand, and on to the beaks
  base.Tap(KeyCode::RightArrow);
  EXPECT_EQ(page->entryScreen->CurrentItem(), base.Item("finch"));
  base.Tap(KeyCode::Return);
  EXPECT_FALSE(page->IsListOpen());
  // Choosing the finch for the second hand sends the flock to the first, since a weapon can't be
  // in two hands.
  EXPECT_THAT(base.Held(), testing::ElementsAre("flock", "finch", "jay", "EmptyHand"));
  base.world.Run(0.2f);
  base.Tap(KeyCode::Escape);
  base.world.Run(0.5f);
  EXPECT_FALSE(ScrollMenuScreen::IsOpen());
  EXPECT_EQ(Time::timeScale, 1);
}

TEST_F(ShopTest, ChangesWhatHeHoldsWithTheKeyThatHasShownIt) {
  ShopVisit base;
  base.BeginLevel();
  // The same key now opens the page and confirms on it. The second press must open the list of the
  // marked hand and not count as closing the page.
  BindKey("Equipment", "Return");
  base.Tap(KeyCode::Return);
  base.world.Run(0.5f);
  ASSERT_TRUE(ScrollMenuScreen::IsOpen());
  base.Tap(KeyCode::Return);
  EXPECT_TRUE(ScrollMenuScreen::Instance()->IsListOpen());
}

TEST_F(ShopTest, LetsHimSetOffWhatHePlacedBeforeHeLookedAtIt) {
  ShopVisit base;
  base.BeginLevel();
  LevelManager::Instance()->timeRunning = true;
  base.Player().AcquireItem(base.Item("toad"));
  base.Player().AcquireItem(base.Item("pigeon"));
  base.world.Run(3);
  const auto place = base.Player().slotContainer;
  const auto placed = [] { return Object::FindObjectsOfType<CountdownCharge>().size(); };
  // Opens the page, goes to the pocket's list and confirms, after one step if a key is given. With
  // None the same gadget is chosen again, which must change nothing.
  const auto choose = [&](KeyCode step) {
    base.Open(ScrollMenuScreen::Instance());
    base.Click(*ScrollMenuScreen::Instance()->gadgetSlots[0]);
    if (step != KeyCode::None) base.Tap(step);
    base.Tap(KeyCode::Return);
    base.world.Run(0.2f);
    base.Tap(KeyCode::Escape);
    base.world.Run(0.6f);
  };
  base.Tap(KeyCode::R);
  base.world.Run(1);
  ASSERT_EQ(placed(), 1);
  choose(KeyCode::None);
  // The second press sets off what the first has placed. He had four of them and has used one, so
  // three are left; choosing it again on the page hasn't refilled or lost any.
  base.Tap(KeyCode::R);
  base.world.Run(1.5f);
  EXPECT_EQ(placed(), 0);
  EXPECT_EQ(place->ammo, 3);

  base.Tap(KeyCode::R);
  ASSERT_EQ(placed(), 1);
  // One step down is the pigeon. With another gadget in the pocket nothing could set off the
  // charge, so it is taken away.
  choose(KeyCode::DownArrow);
  EXPECT_EQ(place->heldItem, base.Item("pigeon"));
  EXPECT_EQ(placed(), 0) << "it would lie there for ever";
}

TEST_F(ShopTest, LowersWhatHeHoldsBeforeWhatHeCarriesIsShown) {
  ShopVisit game;
  game.BeginLevel();
  game.world.Run(0.5f);
  const Transform& hands = *game.Player().viewModelHolder;
  const auto page = ScrollMenuScreen::Instance();
  const float before = hands.LocalPosition().y;
  float greatest = 0, last = before;  // step, while it can be seen
  // Follows the height over 40 frames and keeps the largest step. With steps below 0.1, a drop of
  // more than 0.5 takes at least six frames.
  const auto watch = [&] {
    for (int i = 0; i < 40; ++i, last = hands.LocalPosition().y) {
      game.world.Step();
      greatest = std::max(greatest, std::abs(hands.LocalPosition().y - last));
    }
  };
  page->OpenPage();
  watch();
  EXPECT_FALSE(game.Player().overlayCamera->enabled());
  EXPECT_LT(last, before - 0.5f);
  page->Back();
  watch();
  EXPECT_TRUE(game.Player().overlayCamera->enabled());
  // Compared exactly: a small remainder would add up each time he opens the page.
  EXPECT_EQ(last, before);
  EXPECT_LT(greatest, 0.1f);
}

TEST_F(ShopTest, ShowsAllThatAnybodyCanCarry) {
  ShopVisit base;
  base.BeginLevel();
  // Adds what he doesn't have yet, so that everything in the pool is carried and nothing twice.
  for (const auto& item : ItemPoolManager::Instance()->pool)
    if (!base.Player().SequenceContains(item)) base.Player().AcquireItem(item);
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  const auto& carried = base.Player().carriedItems;
  // The loop takes panels by the index of what he carries, so there must be at least as many. The
  // test stops here if there are fewer.
  ASSERT_GE(page->itemPanels.size(), carried.size());
  for (std::size_t i = 0; i < carried.size(); ++i) {
    EXPECT_TRUE(page->itemPanels[i]->gameObject->activeInHierarchy());
    EXPECT_EQ(page->itemPanels[i]->ShownItem(), carried[i]->heldItem);
  }
}

TEST_F(ShopTest, PaintsWhatWasChosenLikeTheRestOfThePlace) {
  ShopVisit base;
  base.BeginLevel();
  Palette::UseKey("violet", base.Player().gameObject);
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  // Moves the mark over the hands and away again. Each edge that was lit must return to the
  // palette's colour, not to one remembered from before the palette was changed.
  for (int i = 0; i < 4; ++i) base.Tap(KeyCode::DownArrow);
  const auto edge = [&](int place) {
    return page->weaponSlots[place]->transform->Find("Disc/Edge")->GetComponent<Image>()->color;
  };
  for (int place = 0; place < 4; ++place) EXPECT_EQ(edge(place), Palette::Find("path")) << place;
}

TEST_F(ShopTest, ShowsEachHitPointThatAnybodyCanHave) {
  ShopVisit base;
  base.BeginLevel();
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  for (const auto& kit : ContentCatalog::GetAll()) {
    base.Player().AssignProfile(kit);
    // Added anew for each kit. This relies on AssignProfile setting the maximum from the kit, or
    // the threes would pile up.
    base.Player().damageHandler->maxHealth += 3;  // by the Beetle
    // Health is set apart from the maximum because lost points must still have their place in the
    // row.
    base.Player().damageHandler->health = 5;
    page->health->Refresh();
    EXPECT_EQ(
        std::ranges::count_if(page->health->pips,
                              [](const auto& pip) { return pip->gameObject->activeInHierarchy(); }),
        kit->hitPoints + 3)
        << kit->Name();
  }
}

TEST_F(ShopTest, NamesWhatAKitBroughtThoughItIsNotForSaleYet) {
  ShopVisit base;
  const auto falcon = base.Item("falcon");
  // Fails early if the falcon should be for sale, as its name would then be shown anyway.
  ASSERT_FALSE(ItemPoolManager::IsForSale(falcon));
  base.Player().AcquireItem(falcon);
  base.OpenShop();
  base.GoTo("falcon");
  const SortedEntryScreen& list = *RewardPresentation::Instance()->entryScreen;
  EXPECT_EQ(list.CurrentRow()->nameText->text, falcon->DisplayName());
  EXPECT_EQ(list.nameText->text, falcon->DisplayName());
  EXPECT_FALSE(RewardPresentation::Instance()->placeholder->activeSelf());
}

TEST_F(ShopTest, TellsWhatHeGetsAnyway) {
  ShopVisit base;
  const auto told = [&](const char* id) {
    base.GoTo(id);
    return RewardPresentation::Instance()->detailPanel->statusText->text;
  };
  // With nobody chosen for the run the last character decides, and Strider brings the flock. Once
  // a character is set for the run, that one counts instead.
  base.Profile().currentRun.definitionId.clear();
  base.Profile().lastCharacter = "Strider";
  base.OpenShop();
  EXPECT_EQ(told("flock"), "Strider brings it");
  EXPECT_EQ(told("cicada"), "Found in levels");
  base.Profile().currentRun.definitionId = "Bulwark";
  EXPECT_EQ(told("flock"), "Found in levels") << "somebody else goes";
}

TEST_F(ShopTest, PutsSomethingElseWhereAWeaponIsSpent) {
  ShopVisit base;
  base.BeginLevel();
  base.Player().AcquireItem(base.Item("goldfinch"));
  base.Player().AcquireItem(base.Item("cicada"));  // and all his hands are full
  // The goldfinch is in the fourth hand and the cicada is put away. Without a shot left, the hand
  // must still be on the page and lead to the list, where the cicada can take its place.
  base.Player().GetEquipSlot(3)->SetAmmo(0);
  const auto page = ScrollMenuScreen::Instance();
  base.Open(page);
  for (int i = 0; i < 3; ++i) base.Tap(KeyCode::DownArrow);
  EXPECT_TRUE(page->weaponSlots[3]->IsSelected());
  base.Click(*page->weaponSlots[3]);
  base.Tap(KeyCode::RightArrow);
  ASSERT_EQ(page->entryScreen->CurrentItem(), base.Item("cicada"));
  base.Tap(KeyCode::Return);
  EXPECT_THAT(base.Held(), testing::ElementsAre("finch", "flock", "jay", "cicada"));
}

}  // namespace
}  // namespace halvorn
