/*
 * Checks what a player finds again after leaving, after a full disk, after damage to his files and
 * after a change of slot. The restart tests let a child process play and end, then make a new
 * World on the same folder in the parent and compare. What the child leaves in memory alone is
 * lost to the parent, so a value found there has been through the disk. The later tests stay in
 * one process and check the rules for currency, difficulty and the JSON round trip of SaveData.
 */
#include "halvorn/platform/saves/SaveManager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/graphics/Screen.h"
#include "engine/input/ControllerMap.h"
#include "engine/input/InputDataStore.h"
#include "engine/input/InputKit.h"
#include "engine/input/InputPlayer.h"
#include "engine/scene/Frame.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "tests/halvorn/platform/saves/FullDisk.h"

namespace halvorn {
namespace {

// Needs a World that the caller has made and keeps. The scene is loaded first, and only then is
// the manager asked for.
Ref<SaveManager> Start() {
  SceneManager::LoadSceneNow("start");
  return SaveManager::Instance();
}

/// A user's folder that outlives the game.
class RestartDeathTest : public testing::Test {
 protected:
  // The path is set before a test forks its child, so both processes use the same folder.
  RestartDeathTest() { Application::SetPersistentDataPath(folder_); }
  ~RestartDeathTest() override {
    std::filesystem::remove_all(folder_);
    Application::SetPersistentDataPath("");
  }
  // The process id keeps test programs that run side by side out of each other's folder. It is
  // read once, in the parent; a child forked in the default style inherits the finished text.
  const std::string folder_ = Text(testing::TempDir(), "restart", getpid());
};

// Runs in the child. It changes options, language, currency and statistics, some with an explicit
// save and some without, so that the parent can tell which of them arrive.
void PlayAndLeave() {
  World world;
  SceneManager::LoadSceneNow("start");
  const auto saves = SaveManager::Instance();
  Localizer::SetLanguage("German");
  saves->options.fieldOfView = 100;
  saves->options.frameRateCap = 2;
  saves->options.Set("hints", 3);
  saves->options.Save();
  saves->AddCurrency(12);
  saves->statistics.Set("jumps", 7);
  saves->WriteStatistics();
  // No save follows this line, so the parent reads 90 only if quitting stores the profile.
  saves->profile.playTime = 90;  // he has played on since
  Frame::Quit();
}

TEST_F(RestartDeathTest, FindsEverythingAsAnotherProcessLeftIt) {
  // _Exit runs no exit handlers and no destructors of statics. Whatever the parent finds was
  // therefore written before PlayAndLeave returned.
  EXPECT_EXIT((PlayAndLeave(), std::_Exit(0)), testing::ExitedWithCode(0), "");

  World world;
  LogCapture log;
  const auto saves = Start();
  EXPECT_EQ(saves->options.fieldOfView, 100);
  EXPECT_EQ(saves->options.Get("hints"), 3);
  // The cap is a choice and not a rate: 2 is stored, and 60 frames per second come out when it is
  // applied.
  EXPECT_EQ(*QualitySettings::targetFrameRate, 60);
  EXPECT_EQ(Localizer::CurrentLanguage(), "German");
  EXPECT_EQ(saves->profile.currency, 12);
  EXPECT_EQ(saves->profile.playTime, 90);
  // Currency that is added counts twice, once in the purse and once in the statistics of the run.
  EXPECT_EQ(saves->profile.currentRun.statistics.currencyGained, 12);
  EXPECT_TRUE(saves->HasRunInProgress());
  EXPECT_EQ(saves->statistics.Get("jumps"), 7);
  EXPECT_EQ(log.Count(LogLevel::Warning) + log.Count(LogLevel::Error), 0);
}

/// All that he can do with the first of his maps.
InputBindings Keys() { return InputKit::Player()->Maps().front()->Write(); }

// Runs in the child. Everything is changed and saved while nothing fits on the disk, so quitting,
// once there is room again, has to store it after all.
void MakeRoomBeforeLeaving() {
  World world;
  Start();
  // What starting the game has queued must be through before the limit comes, or its failures
  // would mix with those that are wanted.
  BackgroundWorker::FinishWrites();
  {
    const FullDisk disk;
    Localizer::SetLanguage("German");
    InputKit::Player()->Maps().front()->Read({{"Jump", {"K"}}});
    InputDataStore::Current()->Save();
    SaveManager::Instance()->AddCurrency(12);
    SaveManager::Instance()->statistics.Set("jumps", 7);
    SaveManager::Instance()->WriteStatistics();
    // Waits inside the block, so that the writes really fail. A worker that came to them later
    // would find room, and the test would show nothing.
    BackgroundWorker::FinishWrites();
  }
  Frame::Quit();
}

TEST_F(RestartDeathTest, FindsWhatTheDiskHadNoRoomForAtFirst) {
  EXPECT_EXIT((MakeRoomBeforeLeaving(), std::_Exit(0)), testing::ExitedWithCode(0), "");

  World world;
  EXPECT_EQ(Start()->profile.currency, 12);
  EXPECT_EQ(SaveManager::Instance()->statistics.Get("jumps"), 7);
  EXPECT_EQ(Localizer::CurrentLanguage(), "German");
  EXPECT_EQ(Keys()["Jump"], std::vector<std::string>{"K"});
}

TEST_F(RestartDeathTest, KeepsARunAsItIsWhileASceneIsTriedByItself) {
  EXPECT_EXIT((PlayAndLeave(), std::_Exit(0)), testing::ExitedWithCode(0), "");
  // This child enters the scene "beams" without passing through "start", and even asks for its run
  // to be saved. The run that PlayAndLeave stored must still be the one on the disk.
  const auto tryOut = [] {
    World world;
    SceneManager::LoadSceneNow("beams");
    world.Run(0.1f);
    SaveManager::Run().statistics.AddToCounter(5);
    SaveManager::Instance()->SaveRun();
    BackgroundWorker::FinishWrites();
    // The World isn't taken down on this path, so only SaveRun and the writes finished above can
    // have touched the stored run.
    std::_Exit(0);  // by force
  };
  EXPECT_EXIT(tryOut(), testing::ExitedWithCode(0), "");

  World world;
  const auto saves = Start();
  EXPECT_TRUE(saves->HasRunInProgress());
  EXPECT_EQ(saves->profile.currentRun.statistics.currencyGained, 12);
}

// What players have on their disks today. Whoever changes these records on purpose adds the files
// of his version; all of them stay readable.
TEST_F(RestartDeathTest, ReadsWhatOlderVersionsHaveStored) {
  const std::string frozen = Application::dataPath() + "/../tests/halvorn/platform/saves/frozen/";
  const std::string saves = FileStorage::StorageFolder(), slot = saves + "slot1/";
  std::filesystem::create_directories(slot);
  // The game gets copies, and they lie in place before the World is made; the frozen files
  // themselves are not written to.
  std::filesystem::copy_file(frozen + "options.json", saves + "options.json");
  std::filesystem::copy_file(frozen + "profile.json", slot + "profile.json");

  World world;
  LogCapture log;
  const auto manager = Start();
  EXPECT_EQ(log.Count(LogLevel::Warning) + log.Count(LogLevel::Error), 0);
  EXPECT_EQ(manager->options.fieldOfView, 100);
  EXPECT_EQ(manager->options.Get("hints"), 3);
  const SaveData& profile = manager->profile;
  EXPECT_EQ(profile.currency, 901);
  EXPECT_EQ(profile.discoveredNames, std::vector<std::string>({"Strider", "Bulwark"}));
  EXPECT_EQ(profile.currentRun.columns.at(1).entries.at(2).levelId, "Level 2");
  EXPECT_EQ(profile.currentRun.statistics.healthSamples.at(1).value, 7);
  EXPECT_EQ(profile.currentRun.newestDiscovery.name, "Scout");
}

TEST_F(RestartDeathTest, TakesBackWhatNobodyCanPlayWith) {
  // Values out of range sit beside good ones, to show that each is judged by itself: a field of
  // view of 0 goes back to 80 and a volume of 700 to 80, while the frame rate cap of 2 stays. The
  // blank line and the comment in front are no reason to reject the file.
  File::Write(FileStorage::StorageFolder() + "options.json",
              "\n// mine\n{ \"fieldOfView\": 0, \"interfaceScale\": \"NaN\", \"volume3\": 700, "
              "\"frameRateCap\": 2, \"screenWidth\": 90000, \"screenHeight\": 3, "
              "\"values\": { \"film\": 9, \"renderScale\": 80 } }");
  // Floor 0 becomes 1, and a selected index of 2 in a column without entries selects nothing. The
  // found currency is the largest int there is, and leaving the level must not let it move the 50
  // in the purse.
  File::Write(FileStorage::StorageFolder() + "slot0/profile.json",
              "{ \"currency\": 50, \"currentRun\": { \"floor\": 0, \"columns\": [{ "
              "\"selectedIndex\": 2 }, {}], \"foundCurrency\": 2147483647 } }");
  World world;
  // Taken before Start, because loading applies the options. A screen of 90000 by 3 must leave
  // this width as it was.
  const int width = Screen::width();
  const GameOptions& options = Start()->options;
  EXPECT_EQ(options.fieldOfView, 80);
  EXPECT_EQ(options.interfaceScale, 1);
  EXPECT_EQ(options.volume3, 80);
  EXPECT_EQ(options.frameRateCap, 2);
  EXPECT_FALSE(options.Has("film"));
  EXPECT_EQ(options.Get("renderScale"), 80);
  EXPECT_EQ(Screen::width(), width);
  EXPECT_EQ(SaveManager::CurrentRun()->floor, 1);
  EXPECT_FALSE(SaveManager::CurrentRun()->HasSelectedLevel());
  SaveManager::Instance()->profile.LeaveLevel();
  EXPECT_EQ(SaveManager::Instance()->profile.currency, 50) << "he owes nothing that he never found";
}

// Counts how often a reload has reported back.
struct Menu : Tracked {
  int reloads = 0;
  void OnReloaded() { ++reloads; }
};

// A profile belongs to its slot: whatever happens to one, nothing of another takes its place.
TEST_F(RestartDeathTest, KeepsProfilesApartAlsoWhenOneCanNotBeRead) {
  World world;
  Menu menu;
  const auto saves = Start();
  // The new slot is named before the old records are written. Those writes must go by the slot
  // that the records came from: if they went by CurrentSlot, the 100 of slot 0 would land in slot
  // 1. Only the reload brings in what belongs to the new slot.
  const auto choose = [&](int slot) {
    SaveFiles::CurrentSlot = slot;
    saves->WriteProfile();  // both still of the slot before
    saves->WriteStatistics();
    saves->ReloadOptions(Bind<&Menu::OnReloaded>(&menu));
  };
  saves->SetCurrency(100);
  saves->statistics.Set("jumps", 7);
  saves->WriteStatistics();
  const std::string broken = FileStorage::StorageFolder() + FileStorage::SlotFileName(1);
  File::Write(broken + "profile.json", "{ \"currency\": 55");
  File::Write(broken + "statistics.json", "?");

  LogCapture log;
  choose(1);
  EXPECT_EQ(menu.reloads, 1);
  // One error for the profile and one for the statistics.
  EXPECT_EQ(log.Count(LogLevel::Error), 2);
  // An unreadable profile starts from nothing. Finding 100 here would mean that slot 0 had leaked
  // into it.
  EXPECT_EQ(saves->profile.currency, 0);
  EXPECT_FALSE(saves->statistics.Has("jumps"));
  saves->SetCurrency(1);
  // The unreadable text is kept word for word beside the new profile, even after that has been
  // changed.
  EXPECT_EQ(File::Read(broken + "profile.json.damaged1"), "{ \"currency\": 55");

  choose(0);
  EXPECT_EQ(saves->profile.currency, 100);
  EXPECT_EQ(saves->statistics.Get("jumps"), 7);
  choose(1);
  EXPECT_EQ(saves->profile.currency, 1);
  EXPECT_EQ(menu.reloads, 3);
}

// A plain function can be bound without an object, so its count is a global, and whoever uses it
// has to reset it.
int raised = 0;
void OnRaised() { ++raised; }

/// While he lies there, no time is counted.
TEST(SaveManager, KeepsWhatHeIsToldOnceHisRunIsOverIfHeLeavesThen) {
  World world;
  const auto saves = Start();
  saves->profile.MarkSeen("death");
  Frame::Quit();
  // Reloading replaces the profile in memory, so the mark seen afterwards must come from what
  // quitting has stored.
  saves->ReloadOptions();
  EXPECT_TRUE(saves->profile.HasSeen("death"));
}

TEST(SaveManager, KeepsCountOfARun) {
  World world;
  SceneManager::LoadSceneNow("start");
  const auto saves = SaveManager::Instance();
  saves->StartNewRun();
  const int seed = saves->profile.currentRun.seed;
  EXPECT_TRUE(seed >= 0 && seed < 10000);
  // A fresh run doesn't count as one in progress. After the currency has moved, further down, it
  // does.
  EXPECT_FALSE(saves->HasRunInProgress());

  SaveManager::CurrencyChanged.AddListener(Bind<&OnRaised>());
  saves->SetCurrency(3);
  // Setting the currency may have raised the event as well, so the count starts over just before
  // the one call that is measured.
  raised = 0;
  saves->SpendCurrency(5);
  // 3 - 5 = -2: spending may lead into debt, and it is reported once.
  EXPECT_EQ(saves->profile.currency, -2);
  EXPECT_EQ(raised, 1);
  EXPECT_TRUE(saves->HasRunInProgress());

  // An index outside the list gives the difficulty at 1 and not the nearest: -3 doesn't become 0.
  for (const int index : {-3, 1, 99}) {
    saves->profile.difficultyIndex = index;
    EXPECT_EQ(SaveManager::CurrentDifficulty(), &ContentRollSettings::Instance()->difficulties[1]);
  }
  auto& difficulties = ContentRollSettings::Instance()->difficulties;
  // The index is still 99 from the loop. With a single difficulty left that one is taken, and with
  // none the answer is null.
  difficulties.resize(1);
  EXPECT_EQ(SaveManager::CurrentDifficulty(), &difficulties[0]);
  difficulties.clear();
  EXPECT_FALSE(SaveManager::CurrentDifficulty());

  const auto first = ContentCatalog::GetAll().at(0);
  EXPECT_FALSE(saves->FindRunDefinition());
  saves->profile.currentRun.definitionId = first->Name();
  EXPECT_EQ(saves->FindRunDefinition(), first);
}

/// Puts something into everything that can hold it.
void Fill(const Kind& kind, void* value) {
  if (kind.shape == Kind::kBool) *static_cast<bool*>(value) = true;
  if (kind.shape == Kind::kInteger || kind.shape == Kind::kEnum) kind.setInteger(value, 1);
  if (kind.shape == Kind::kNumber) kind.setNumber(value, 2.5);
  if (kind.shape == Kind::kText) *static_cast<std::string*>(value) = "text";
  if (kind.shape == Kind::kList) {
    // An empty list would hide whether its elements can be stored, so it gets one, and that is
    // filled too.
    kind.listResize(value, 1);
    Fill(*kind.element, kind.listAt(value, 0));
  }
  // Goes down into nested structs by the address of each field, and ends at kinds that have no
  // fields.
  for (const Field& field : kind.Fields()) Fill(*field.kind, field.address(value));
}

// A struct somewhere in it that nobody has described would lose what it holds.
TEST(SaveData, ComesBackWhole) {
  SaveData full, back;
  Fill(KindOf<SaveData>(), &full);
  const std::string text = FileStorage::ToJson(full);
  ReadJsonText(text, back);
  EXPECT_EQ(FileStorage::ToJson(back), text);
  // A member written as null in both texts would pass the comparison above, so it is looked for
  // separately.
  EXPECT_EQ(text.find("null"), text.npos);
}

TEST(SaveData, TellsWhatItHolds) {
  SaveData profile;
  const auto bell = GameObject::CreatePrefab("Bell");
  EXPECT_TRUE(profile.MarkDiscovered(*bell));
  EXPECT_FALSE(profile.MarkDiscovered(*bell));
  // 3725 seconds are 3600 + 2 * 60 + 5; the five seconds are dropped.
  profile.playTime = 3725;
  EXPECT_EQ(profile.PlayTimeText(), "1 h 2 min");
  profile.savedAt = 9999;
  EXPECT_EQ(profile.LastSavedText(), "Never saved");
  // The first stamp that counts as a save. 10000 seconds after the epoch it is 2:46:40 in UTC, so
  // still the first day.
  profile.savedAt = 10000;
  EXPECT_TRUE(profile.LastSavedText().starts_with("1970-01-01, "));
}

}  // namespace
}  // namespace halvorn
