/*
 * Reads whole files and replaces them in one step through POSIX calls. Write puts the content in a
 * second file, waits until it is on disk, renames it over the old one and then syncs the folder;
 * that order is what keeps the old content until the new is complete. Damaged files move to a
 * numbered name that is first claimed by creating it. Failed system calls become a FileError
 * through Fail, which reads errno, so nothing may disturb errno before it is called.
 */
#include "engine/base/File.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "engine/base/Log.h"

namespace engine {
namespace {

[[noreturn]] void Fail(std::string_view what, const std::string& path) {
  // Taken first, since building the text may change errno.
  const int reason = errno;
  throw FileError(Text("Can't ", what, " ", path, ": ", std::strerror(reason)));
}

// Owns one open file and closes it at the end of its scope. It can't be copied, or the same number
// would be closed twice. 0 is a valid number; only negative ones mean failure.
class Descriptor {
 public:
  Descriptor(const std::string& path, int flags)
      : number_(open(path.c_str(), flags | O_CLOEXEC, 0666)) {}
  ~Descriptor() {
    if (number_ >= 0) close(number_);
  }
  Descriptor(const Descriptor&) = delete;
  explicit operator bool() const { return number_ >= 0; }
  operator int() const { return number_; }

 private:
  int number_;
};

std::string FolderOf(const std::string& path) {
  const std::string folder = std::filesystem::path(path).parent_path();
  // A bare name such as "save" has no parent path, and an empty path can't be opened.
  return folder.empty() ? "." : folder;
}

/// Comes back when it is all on disk.
void WriteThrough(const std::string& path, std::string_view content) {
  const Descriptor file(path, O_WRONLY | O_CREAT | O_TRUNC);
  if (!file) Fail("write", path);
  while (!content.empty()) {
    // May take only part of the content, so the loop goes on with the rest; a call interrupted by
    // a signal is repeated.
    const ssize_t length = write(file, content.data(), content.size());
    if (length >= 0)
      content.remove_prefix(length);
    else if (errno != EINTR)
      Fail("write", path);
  }
  if (fsync(file)) Fail("write", path);
}

/// Makes an empty file or folder, so that nobody else chooses the same name.
std::string TakeFreeName(const std::string& path, bool isFolder) {
  for (int number = 1;; ++number) {
    const std::string name = Text(path, ".damaged", number);
    // Both ways create the name or fail with EEXIST in a single step, so there is no gap between
    // looking and taking. A Descriptor that failed to open closes nothing, which leaves errno
    // intact for the check below.
    const bool taken = isFolder ? mkdir(name.c_str(), 0777) == 0
                                : bool(Descriptor(name, O_WRONLY | O_CREAT | O_EXCL));
    if (taken) return name;
    if (errno != EEXIST) Fail("set aside", path);
  }
}

}  // namespace

std::optional<std::string> File::Read(const std::string& path, std::size_t atMost) {
  const Descriptor file(path, O_RDONLY | O_NONBLOCK);  // a pipe without a writer would never open
  if (!file) {
    if (errno == ENOENT || errno == ENOTDIR) return {};
    Fail("read", path);
  }
  struct stat what;
  if (fstat(file, &what)) Fail("read", path);
  // Opening a folder for reading succeeds, so it has to be turned away here.
  if (!S_ISREG(what.st_mode)) throw FileError(Text("Can't read ", path, ": it is no file"));
  if (static_cast<std::size_t>(what.st_size) > atMost)
    throw FileError(Text("Can't read ", path, ": it is far larger than it should be"));
  std::string content;
  char block[1 << 16];
  // Ends at 0, the end of the file; -1 counts as true and is dealt with inside.
  while (const ssize_t length = read(file, block, sizeof block)) {
    if (length > 0)
      content.append(block, length);
    else if (errno != EINTR)
      Fail("read", path);
  }
  return content;
}

std::string File::Follow(const std::string& path) {
  namespace fs = std::filesystem;
  constexpr int kMostLinks = 40;  // as the system has it; they may go round
  fs::path end = path;
  std::error_code error;
  // A relative target counts from the link's own folder: /a/b leading to c gives /a/c. An absolute
  // target replaces the whole path.
  for (int i = 0; i < kMostLinks && fs::is_symlink(fs::symlink_status(end, error)); ++i)
    end = end.parent_path() / fs::read_symlink(end, error);
  return end;
}

void File::Write(const std::string& linkOrPath, std::string_view content) {
  // Renaming onto a link would replace the link instead of the file it leads to.
  const std::string path = Follow(linkOrPath);
  std::error_code ignored;  // a folder that could not be made shows when the file is opened
  if (std::filesystem::is_other(path, ignored))  // root would put a file in the place of /dev/null
    throw FileError(Text("Can't write ", path, ": it is no file"));
  std::filesystem::create_directories(FolderOf(path), ignored);

  // In the same folder, because a rename can't cross file systems.
  const std::string unfinished = path + ".new";
  try {
    WriteThrough(unfinished, content);
    if (rename(unfinished.c_str(), path.c_str())) Fail("replace", path);
  } catch (const FileError&) {
    unlink(unfinished.c_str());  // on a full disk it would take what room is left
    throw;
  }
  SyncFolderOf(path);
}

void File::SyncFolderOf(const std::string& path) {
  if (const Descriptor folder(FolderOf(path), O_RDONLY | O_DIRECTORY); folder) fsync(folder);
}

std::string File::WriteBeside(const std::string& path, std::string_view content) {
  const std::string name = TakeFreeName(path, false);
  try {
    // Replaces the empty file that holds the name. When this fails that file is still there, so it
    // is removed below.
    Write(name, content);
  } catch (const FileError&) {
    unlink(name.c_str());
    throw;
  }
  return name;
}

std::string File::SetAside(const std::string& path) {
  std::error_code ignored;
  // Doesn't follow links: a link to a folder is itself moved, as a file. The kind matters because
  // a folder can only be renamed onto an empty folder, and a file only onto something that is no
  // folder.
  const auto what = std::filesystem::symlink_status(path, ignored);
  const std::string name = TakeFreeName(path, std::filesystem::is_directory(what));
  if (rename(path.c_str(), name.c_str())) {
    // remove may change errno, which Fail still needs.
    const int reason = errno;
    remove(name.c_str());
    errno = reason;
    Fail("set aside", path);
  }
  return name;
}

void File::SetAside(const std::string& path, std::string_view reason) {
  std::string outcome;
  // A failed rename is only added to the log entry, so its FileError doesn't reach the caller.
  try {
    outcome = Text("; it is kept as ", SetAside(path));
  } catch (const FileError& error) {
    outcome = Text(". ", error.what());
  }
  Log::Error(Text("Can't use ", path, ": ", reason, outcome));
}

}  // namespace engine
