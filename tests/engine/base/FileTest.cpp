/*
 * Checks that writing, reading and setting files aside never loses content, along with the
 * clean-up of data folders and the gzip helpers. The program defines its own fsync and rename, so
 * the calls made while writing land here, and the shared value cut decides which of them ends the
 * process. Tests of the fixture work in a folder of their own that is removed afterwards. A
 * broken-off write is played in a child process, and the parent then looks at what is left on
 * disk.
 */
#include "engine/base/File.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "engine/base/Application.h"
#include "engine/base/Static.h"
#include "engine/base/Text.h"
#include "engine/services/Gzip.h"

namespace {

// The power fails just before this call of the operating system.
enum class Cut { Never, Sync, Rename } cut = Cut::Never;

}  // namespace

// The engine's own calls arrive here.
extern "C" int fsync(int file) {
  // _exit runs no destructors and no clean-up, so the disk stays just as it was before the call.
  // Status 0 tells the parent that this point was reached.
  if (cut == Cut::Sync) _exit(0);
  // The raw system call is needed, as calling fsync here would call this very function again.
  return static_cast<int>(syscall(SYS_fsync, file));
}
extern "C" int rename(const char* from, const char* to) noexcept {
  if (cut == Cut::Rename) _exit(0);
  return static_cast<int>(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}

namespace engine {
namespace {

class FileTest : public testing::Test {
 protected:
  // Children of the exit tests leave through _exit and skip this, so the parent still finds its
  // files.
  ~FileTest() override { std::filesystem::remove_all(folder); }
  // The process id keeps test programs that run at the same time apart. It must stay above path,
  // which is built from it.
  const std::string folder = testing::TempDir() + "files" + std::to_string(getpid()) + "/";
  const std::string path = folder + "deep/options.json";
};

TEST_F(FileTest, ReadsBackWhatItWrote) {
  EXPECT_EQ(File::Read(path), std::nullopt);
  // The length is given because the text holds a zero byte, at which a string made from the bare
  // literal would end.
  const std::string content("a\0b\xff\n", 5);
  File::Write(path, content);
  EXPECT_EQ(File::Read(path), content);
  File::Write(path, "");
  EXPECT_EQ(File::Read(path), "");
  // Only a missing file gives nullopt; a folder is an error, and so is a path that leads through a
  // plain file.
  EXPECT_THROW(File::Read(folder), FileError);
  EXPECT_THROW(File::Write(path + "/below", "x"), FileError);

  // Renaming a new file onto the pipe would replace it, so Write has to refuse anything of this
  // kind.
  const std::string pipe = folder + "pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_THROW(File::Write(pipe, "x"), FileError);
  EXPECT_TRUE(std::filesystem::is_fifo(pipe)) << "what others use is still there";
}

TEST_F(FileTest, KeepsTheOldContentWhenAWriteIsCutShort) {
  File::Write(path, "old");
  // Runs only in the children, so the limit, the handler and cut stay unchanged in the parent.
  // Status 1 means that Write came to its end without meeting the cut, which fails the test.
  auto write = [&](Cut at, rlim_t room) {
    cut = at;
    const rlimit limit{room, room};
    setrlimit(RLIMIT_FSIZE, &limit);
    // With room for 5 of the 14 bytes, the attempt to write past the limit raises this signal.
    signal(SIGXFSZ, [](int) { _exit(0); });
    File::Write(path, "new and longer");
    _exit(1);
  };
  EXPECT_EXIT(write(Cut::Never, 5), testing::ExitedWithCode(0), "");  // in the middle of the text
  EXPECT_EQ(File::Read(path), "old");
  EXPECT_EXIT(write(Cut::Sync, RLIM_INFINITY), testing::ExitedWithCode(0), "");
  EXPECT_EQ(File::Read(path), "old");
  EXPECT_EXIT(write(Cut::Rename, RLIM_INFINITY), testing::ExitedWithCode(0), "");
  EXPECT_EQ(File::Read(path), "old");

  // What the three broken-off writes left behind must not hinder the next one.
  File::Write(path, "new");
  EXPECT_EQ(File::Read(path), "new");
}

TEST_F(FileTest, SetsDamagedFilesAsideWithoutOverwritingAny) {
  // The second round finds the name with .damaged1 taken and must choose another.
  for (const char* content : {"first", "second"}) {
    File::Write(path, content);
    EXPECT_EQ(File::Read(File::SetAside(path)), content);
    EXPECT_EQ(File::Read(path), std::nullopt);
  }
  EXPECT_EQ(File::Read(path + ".damaged1"), "first");
  // Nothing is at the path any more, and the failed call must not leave a file under the next free
  // name.
  EXPECT_THROW(File::SetAside(path), FileError);
  EXPECT_FALSE(std::filesystem::exists(path + ".damaged3"));
  std::filesystem::create_directory(path);
  EXPECT_TRUE(std::filesystem::is_directory(File::SetAside(path)));
}

TEST_F(FileTest, LeavesNoEmptyFilesOnAFullDisk) {
  File::Write(path, "old");
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // Only the soft limit drops to 0. The hard one stays, or the old limit could not be put back
  // below.
  const rlimit full{0, before.rlim_max};
  // Ignored, the signal no longer ends the process, and the write fails with an error instead.
  const auto usual = signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  EXPECT_THROW(File::WriteBeside(path, "x"), FileError);
  setrlimit(RLIMIT_FSIZE, &before);
  signal(SIGXFSZ, usual);
  EXPECT_FALSE(std::filesystem::exists(path + ".damaged1"));
}

TEST_F(FileTest, AGameThatWasEndedByForceLeavesNoFolderForGood) {
  for (const char* name : {"game-data-left", "game-data-used", "game"})
    File::Write(Text(folder, name, "/saves/a.json"), "{}");
  // A lock by flock belongs to the opened file, not to the process, so this one counts as foreign
  // even within the same program and can stand for a game still running.
  const int used = open((folder + "game-data-used").c_str(), O_RDONLY);
  ASSERT_EQ(flock(used, LOCK_EX), 0);
  ResetStatics();
  setenv("TMPDIR", folder.c_str(), true);
  EXPECT_TRUE(std::filesystem::is_empty(Application::persistentDataPath()));
  unsetenv("TMPDIR");
  EXPECT_FALSE(std::filesystem::exists(folder + "game-data-left"));
  EXPECT_TRUE(std::filesystem::exists(folder + "game-data-used"));
  EXPECT_TRUE(std::filesystem::exists(folder + "game"));
  // Later tests must not keep a data path inside the folder that is about to be removed.
  ResetStatics();
  close(used);
}

TEST(Gzip, GivesBackWhatWasPackedUpToTheLimit) {
  std::string text;
  // The largest square, 19999 * 19999 = 399960001, still fits an int.
  for (int i = 0; i < 20000; ++i) text += std::to_string(i * i);
  const std::string packed = Gzip(text);
  EXPECT_LT(packed.size(), text.size());
  // The second argument is the most bytes that may come out: the exact size is enough, one byte
  // less throws below.
  EXPECT_EQ(Gunzip(packed, text.size()), text);
  EXPECT_EQ(Gunzip(Gzip(""), 0), "");

  EXPECT_THROW(Gunzip(packed, text.size() - 1), std::runtime_error);
  // A stream that stops halfway must throw rather than hand back the part that could be read.
  EXPECT_THROW(Gunzip(packed.substr(0, packed.size() / 2), text.size()), std::runtime_error);
  EXPECT_THROW(Gunzip("no gzip at all", 100), std::runtime_error);
  EXPECT_THROW(Gunzip("", 100), std::runtime_error);
}

}  // namespace
}  // namespace engine
