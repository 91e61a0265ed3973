#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace engine {

/// A file or folder could not be read or written; the text names it and says why.
struct FileError : std::runtime_error {
  using runtime_error::runtime_error;
};

/// Whole files, read and written so that nothing is ever lost halfway. Any thread.
struct File {
  /// None when there is no such file. Throws FileError when there is one that can't be read, or
  /// something else in its place, or one of more than so many bytes.
  static std::optional<std::string> Read(const std::string& path,
                                         std::size_t atMost = std::string::npos);

  /// Puts the content under that name as a whole or not at all, also when the power fails: what was
  /// there before stays until the new content is safe on disk. Makes missing folders and follows
  /// links. Throws FileError.
  static void Write(const std::string& path, std::string_view content);
  /// A new name is safe only once its folder is on disk.
  static void SyncFolderOf(const std::string& path);
  /// The same as Write under a free name beside the path, which it gives.
  static std::string WriteBeside(const std::string& path, std::string_view content);
  /// Where the path leads if it is a link, else the path itself.
  static std::string Follow(const std::string& path);

  /// Renames a damaged file, or a folder in its place, to a free name beside it, so that nothing
  /// overwrites it, and gives that name. Throws FileError.
  static std::string SetAside(const std::string& path);
  /// The same for a file that can't be used: the log tells why, and what became of it.
  static void SetAside(const std::string& path, std::string_view reason);
};

}  // namespace engine
