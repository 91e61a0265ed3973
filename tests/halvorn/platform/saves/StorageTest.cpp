/*
 * Checks how records get to the disk and back, with real files in a real folder. Most tests store
 * a small Purse through SaveFiles, whose writes run on the BackgroundWorker, and then look at the
 * files, at the log or at what is read back. FinishWrites is the point from which the disk may be
 * looked at. Others put damaged files, links, pipes or a full disk in the way, or hold the worker
 * up to see in which order and how often it works.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "engine/World.h"
#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Describe.h"
#include "engine/services/SteamClient.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveNotices.h"
#include "halvorn/platform/saves/TextCompression.h"
#include "tests/halvorn/platform/saves/FullDisk.h"

namespace halvorn {
namespace {

using testing::ElementsAre;

// Members of three types, so that they can fail one by one. The weight starts at 2, which tells a
// member that fell back to its default from one that became zero.
struct Purse {
  int coins = 0;
  std::string owner;
  float weight = 2;
};
RECORD(Purse, coins, owner, weight)

std::string Whole(int coins) { return FileStorage::ToJson(Purse{coins, "Ada"}); }

class Storage : public testing::Test {
 protected:
  Storage() { world_.Create<SaveFiles>(); }

  /// What is read back; -1 for nothing.
  static int Read() {
    int coins = -1;
    // The callback gets null when no record can be read. It fills a local by reference, so this
    // helper works only while a read is done before ReadAsync returns.
    SaveFiles::ReadAsync<Purse>("purse", [&](const Purse* purse) {
      if (purse) coins = purse->coins;
    });
    return coins;
  }
  static void Store(int coins) {
    SaveFiles::WriteAsync("purse", Purse{coins, "Ada"});
    // Without the wait, a test could look at the disk before the worker has been there.
    BackgroundWorker::FinishWrites();
  }

  // Declared first, so the World is there when the next member asks for the folder, and goes after
  // it.
  World world_;
  const std::string folder_ = FileStorage::StorageFolder(), path_ = folder_ + "purse.json";
};

// Each of the three files may be missing, whole or damaged. The first whole one counts, damaged
// ones in its way are kept under another name, and storing goes on as if nothing had happened.
TEST_F(Storage, FindsAWholeRecordInWhateverIsLeft) {
  // The foreign sample is given its length, as the zero in it would otherwise end the text early.
  // "a folder" is a mark for damage() and is not written as text.
  const std::string damaged[] = {
      "",                                  // truncated to nothing
      Whole(7).substr(0, 12),              // truncated
      std::string("\x7f\x45LF\0\1\2", 7),  // foreign
      "[1, 2]",
      R"({ "coins": "many" })",
      R"({ "fieldOfView": 80 })",  // another record
      "a folder",
  };
  // The number may be as large as it likes, since it wraps around the list. The folder has
  // something in it, so a file can't simply take its place.
  const auto damage = [&](const std::string& file, int how) {
    if (damaged[how % std::size(damaged)] == "a folder")
      std::filesystem::create_directories(file + "/with/more");
    else
      File::Write(file, damaged[how % std::size(damaged)]);
  };
  const std::string files[] = {path_, path_ + ".next", path_ + ".old"};
  enum State { kMissing, kWhole, kDamaged, kStates };
  // The code holds the three states as digits to base 3, which gives 27 cases. 14 is 2 + 1 * 3 + 1
  // * 9: the target is damaged, the two others are whole, so 2 is expected and one file goes
  // aside.
  for (int code = 0; code < kStates * kStates * kStates; ++code) {
    const int states[] = {code % kStates, code / kStates % kStates, code / kStates / kStates};
    SCOPED_TRACE(Text("target ", states[0], ", new ", states[1], ", old ", states[2]));
    std::filesystem::remove_all(folder_);
    int expected = -1, aside = 0;
    for (int i = 0; i < 3; ++i) {
      if (states[i] == kMissing) continue;
      if (states[i] == kWhole) File::Write(files[i], Whole(i + 1));
      if (states[i] == kDamaged) damage(files[i], code + i);
      // Behind the first whole record nothing is looked at, so a damaged file there is neither
      // reported nor renamed.
      if (expected >= 0) continue;
      if (states[i] == kWhole) expected = i + 1;
      if (states[i] == kDamaged) ++aside;
    }

    LogCapture log;
    EXPECT_EQ(Read(), expected);
    EXPECT_EQ(log.Count(LogLevel::Error), aside);
    // A record found under another ending is put in its place by reading it. Where there is none,
    // nothing damaged may stay there either.
    EXPECT_EQ(std::filesystem::exists(path_), expected >= 0) << "there are two again";
    // Takes one off for each renamed file, so zero means that exactly the expected number was
    // kept.
    for (int i = 0; i < 3; ++i) aside -= std::filesystem::exists(files[i] + ".damaged1");
    EXPECT_EQ(aside, 0);
    Store(9);
    EXPECT_EQ(Read(), 9);
  }
  // The 9 stored last in the loop becomes the spare copy when 10 replaces it, and is found once
  // the target is broken.
  Store(10);
  File::Write(path_, "{");
  EXPECT_EQ(Read(), 9) << "the one before is still there";
}

// What doesn't fit costs its own member; the file is put right, and what it was is kept.
TEST_F(Storage, ReadsMemberByMember) {
  // Two members have the wrong type and one is unknown, which leaves only the coins.
  const std::string other =
      R"({ "coins": 5, "owner": ["Ada", "Bob"], "gems": 3, "weight": "NaN" })";
  File::Write(path_, other);
  LogCapture log;
  EXPECT_EQ(Read(), 5);
  EXPECT_TRUE(log.Contains("owner") && log.Contains("gems") && log.Contains("weight"));
  EXPECT_EQ(File::Read(path_ + ".damaged1"), other);
  EXPECT_EQ(File::Read(path_), FileStorage::ToJson(Purse{5, ""}));
  log.Clear();
  // The first read has rewritten the file, so the second has nothing to complain about.
  EXPECT_EQ(Read(), 5);
  EXPECT_EQ(log.Count(LogLevel::Warning), 0);

  // A byte order mark and a comment, as editors and people leave them, are no damage.
  File::Write(path_, "\xEF\xBB\xBF // by hand\n" + Whole(6));
  EXPECT_EQ(Read(), 6);
  EXPECT_EQ(log.Count(LogLevel::Warning), 0);
}

TEST_F(Storage, FollowsLinksAndWaitsForNoPipe) {
  std::filesystem::create_directories(folder_ + "cloud");
  // The link points to a file that doesn't exist yet. The first store has to create it and the
  // second to replace it, both without turning the link into a plain file.
  std::filesystem::create_symlink("cloud/mine.json", path_);
  Store(1);
  Store(2);
  EXPECT_TRUE(std::filesystem::is_symlink(path_));
  EXPECT_EQ(File::Read(folder_ + "cloud/mine.json"), Whole(2));
  EXPECT_EQ(Read(), 2);

  std::filesystem::remove_all(folder_);
  std::filesystem::create_directories(folder_);
  ASSERT_EQ(mkfifo(path_.c_str(), 0600), 0);
  LogCapture log;
  // Opening a pipe to read waits until somebody writes to it. That this call returns at all is
  // what counts.
  EXPECT_EQ(Read(), -1);
}

// Wherever an interruption has left the only record.
TEST_F(Storage, KeepsTheRecordWhenTheDiskIsFull) {
  for (const char* ending : {"", ".old", ".next"}) {
    SCOPED_TRACE(ending);
    std::filesystem::remove_all(folder_);
    File::Write(path_ + ending, Whole(1));
    LogCapture log;
    {
      // The limit stops bytes from being written, but no file from being renamed or removed.
      // Storing that cleared the old record away first would lose it here.
      const FullDisk disk;
      EXPECT_EQ(Read(), 1);
      Store(2);
    }
    EXPECT_EQ(log.Count(LogLevel::Error), *ending ? 2 : 1);
    EXPECT_EQ(Read(), 1);
    // There may be two errors in the log, but the player gets a single notice.
    EXPECT_EQ(SaveNotices::Take().size(), 1u) << "the player should know";
    Store(3);
    EXPECT_EQ(Read(), 3);
  }
}

TEST_F(Storage, GoesOnWhereNothingCanBeStored) {
  File::Write(Application::persistentDataPath() + "/saves", "a file where the folder should be");
  LogCapture log;
  EXPECT_EQ(Read(), -1);
  Store(1);
  // Reading and storing together make one error.
  EXPECT_EQ(log.Count(LogLevel::Error), 1);
}

TEST_F(Storage, RefusesWhatIsNoRecord) {
  FileStorage::WriteTextAtomic(path_, Whole(1));
  LogCapture log;
  EXPECT_THROW(FileStorage::WriteTextAtomic(path_, ""), FileError);
  EXPECT_THROW(FileStorage::WriteTextAtomic(path_, "[1]"), FileError);
  EXPECT_EQ(Read(), 1);

  EXPECT_TRUE(FileStorage::IsInStorage(path_));
  // The path begins with the folder and still leads out of it, so comparing the beginnings isn't
  // enough.
  EXPECT_FALSE(FileStorage::IsInStorage(folder_ + "../../purse.json"));
  EXPECT_TRUE(FileStorage::ExistsInStorage("purse.json"));
  SaveFiles::Delete("purse");
  // Reading also tries the two other endings, so deleting may leave no record under them.
  EXPECT_EQ(Read(), -1);
}

TEST_F(Storage, KeepsPictures) {
  Texture2D texture(1, 2);
  // Eight different bytes in two rows: swapped channels or rows would show.
  texture.SetPixels32({{1, 2, 3, 4}, {5, 6, 7, 8}});
  FileStorage::SavePng(texture, "slot.png");
  EXPECT_EQ(FileStorage::LoadPng("slot.png")->Pixels32(), texture.Pixels32());
  EXPECT_THROW(FileStorage::LoadPng("nothing.png"), FileError);
}

TEST_F(Storage, ReadsInOrderWhateverFails) {
  const auto worker = BackgroundWorker::Instance();
  std::vector<std::string> heard;
  const auto read = [](const std::string& path) {
    return path == "bad" ? throw std::runtime_error("bad luck") : path;
  };
  const auto hear = [&](const std::string& text) { heard.push_back(text); };
  LogCapture log;
  BackgroundWorker::EnqueueRead("first", read, [&](const std::string& text) {
    world_.Create<SaveFiles>();  // goes on with the same worker
    // Both are queued from within a callback and must wait until it has returned. That is why
    // "first" is heard before "second", although it is added last.
    BackgroundWorker::EnqueueRead("bad", read, hear);
    BackgroundWorker::EnqueueRead("second", read, hear);
    hear(text);
  });
  EXPECT_THAT(heard, ElementsAre("first", "second"));
  EXPECT_TRUE(log.Contains("bad luck"));

  // From here on the reads run on a thread of their own, and the answer may come later than the
  // call.
  worker->threaded = true;
  BackgroundWorker::EnqueueRead("third", read, hear);
  Object::DestroyImmediate(worker);  // waits for it
  EXPECT_EQ(heard.back(), "third");
  BackgroundWorker::EnqueueRead("fourth", read, hear);  // whatever outlives it can still save
  EXPECT_EQ(heard.back(), "fourth");
}

// Counts how often it was called, whoever called.
struct Doorman : Behaviour {
  int calls = 0;
  void Open() { ++calls; }
  TYPE(Doorman, Behaviour)
};
DESCRIBE(Doorman)

TEST_F(Storage, TellsWhenItIsDone) {
  const auto doorman = world_.Create<Doorman>();
  // One call for the whole queue and one for this record make the 2 below.
  BackgroundWorker::Instance()->writesDrained = Bind<&Doorman::Open>(doorman);
  SaveFiles::WriteAsync("purse", Purse(), Bind<&Doorman::Open>(doorman));
  BackgroundWorker::FinishWrites();
  EXPECT_EQ(doorman->calls, 0);  // not before the next frame
  world_.Step();
  EXPECT_EQ(doorman->calls, 2);
}

TEST_F(Storage, WritesOnlyTheNewestOfMany) {
  std::atomic<bool> diskIsBusy = true;
  std::vector<int> written;
  // The first write is held up while the others queue under the same name and replace one another.
  // Only the worker touches the list until FinishWrites, so it needs no lock.
  const auto write = [&](const std::string&, int content) {
    while (diskIsBusy) std::this_thread::yield();
    written.push_back(content);
  };
  for (int i = 1; i <= 50; ++i) BackgroundWorker::EnqueueWrite("purse", i, write);
  diskIsBusy = false;
  BackgroundWorker::FinishWrites();
  EXPECT_THAT(written, ElementsAre(1, 50));
}

TEST_F(Storage, KeepsAchievementsWithoutHoldingUpTheGame) {
  std::atomic<bool> diskIsBusy = true;
  BackgroundWorker::EnqueueWrite("purse", 1, [&](const std::string&, int) {
    while (diskIsBusy) std::this_thread::yield();
  });
  // Two of them, so that the second can't push out the first while both wait. Neither call may
  // wait for the disk, or the loop would not end: it is freed only afterwards.
  for (const char* name : {"First", "Second"}) SaveFiles::Platform().UnlockAchievement(name);
  EXPECT_FALSE(SteamClient::IsAchieved("First"));
  diskIsBusy = false;
  BackgroundWorker::FinishWrites();
  EXPECT_TRUE(SteamClient::IsAchieved("First"));
  EXPECT_TRUE(SteamClient::IsAchieved("Second"));
}

TEST(TextCompression, GivesBackWhatItWasGiven) {
  for (const std::string& text :
       {std::string(), std::string("a"), std::string("für"), std::string(100000, 'x') + "y"})
    EXPECT_EQ(TextCompression::DecompressText(TextCompression::CompressText(text)), text);
  EXPECT_LT(TextCompression::CompressText(std::string(100000, 'x')).size(), 400u);

  std::string packed = TextCompression::Compress("a long way to go");
  EXPECT_THROW(TextCompression::Decompress(packed.substr(0, 12)), std::runtime_error);
  // The top byte of the length: with 0x7f it claims at least 2,130,706,432 bytes, which must end
  // in an exception.
  packed[3] = '\x7f';  // two gigabytes, it says
  EXPECT_THROW(TextCompression::Decompress(packed), std::runtime_error);
  EXPECT_THROW(TextCompression::DecompressText("no, not this"), std::runtime_error);
}

}  // namespace
}  // namespace halvorn
