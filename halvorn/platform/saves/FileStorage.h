#pragma once

#include <string>
#include <string_view>

#include "engine/scene/Json.h"
#include "halvorn/Engine.h"

namespace engine {
class Texture2D;
}

namespace halvorn {

/// What is stored: each record is a JSON file of its own, below one folder.
///
/// Beside a record lies the one before it (`.old`), so that there always is a whole one, whatever
/// happens to the game or to a file. Nothing that can't be read is ever overwritten: it is renamed.
///
/// Paths are whole ones, names are those below the folder. Any thread, unless said otherwise.
struct FileStorage {
  /// Below the user's folder; ends with a slash. Main thread.
  static std::string StorageFolder();
  /// The folder of a profile, as the first part of a name.
  static std::string SlotFileName(int slot);
  static bool ExistsInStorage(const std::string& name);
  /// Whether the path leads into the folder; if not, with an error.
  static bool IsInStorage(const std::string& path);

  /// Replaces the file as a whole or not at all. Throws FileError.
  static void WriteTextAtomic(const std::string& path, const std::string& content);
  /// Whether the file holds a whole record; if not, with an error.
  static bool ValidateWritten(const std::string& path);
  /// With what lies beside it.
  static void Delete(const std::string& path);

  /// Fills the record from the file or, when that is damaged or missing, from the one before it.
  /// Members that don't fit keep their first values. False, and the record as it was, when there is
  /// none that can be read.
  static bool ReadRecord(const std::string& path, const Kind& kind, void* record);

  /// How a record stands in its file.
  template <class T>
  static std::string ToJson(const T& record) {
    return ToJsonText(record);
  }

  // Pictures, by name. Both throw when they fail. Main thread.
  static void SavePng(const Texture2D& texture, const std::string& name);
  static Ref<Texture2D> LoadPng(const std::string& name);
};

}  // namespace halvorn
