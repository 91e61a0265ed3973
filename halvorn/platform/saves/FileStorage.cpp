#include "halvorn/platform/saves/FileStorage.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <memory>

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/graphics/Png.h"
#include "engine/graphics/surfaces/Texture.h"
#include "halvorn/platform/saves/SaveNotices.h"

namespace halvorn {
namespace {

constexpr std::string_view kFolder = "/saves/";
constexpr std::string_view kSlot = "slot";
constexpr std::string_view kBackup = ".old";
/// Not `.new`, which File::Write itself makes: restoring a record must not begin by cutting it off.
constexpr std::string_view kTemporary = ".next";

constexpr std::string_view kOlderTaken =
    "A damaged save was put aside. An older one has taken its place.";
constexpr std::string_view kNoneLeft = "A damaged save was put aside, and there was no older one.";

/// Throws when it is none, or no whole one. Somebody may have edited it: his program may have put a
/// mark of its own before it.
Json ParseRecord(std::string_view text) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  Json json = Json::Parse(text);
  if (json.shape != Json::kObject) throw JsonError(1, "this is no record");
  return json;
}

/// Reads a record member by member. One that doesn't fit, since it is damaged or this is another
/// version of the game, keeps its first value and costs the player no other.
class RecordReader : public JsonReader {
 public:
  int members = 0;     ///< that could be read
  std::string losses;  ///< what could not, for the log

 protected:
  void ReadMember(const Json& from, const Field& field, void* owner) override {
    void* const value = field.address(owner);
    const std::unique_ptr<void, void (*)(void*)> before(field.kind->make(), field.kind->destroy);
    field.kind->copy(before.get(), value);
    try {
      JsonReader::ReadMember(from, field, owner);
      Check(from, *field.kind, value);
      ++members;
    } catch (const JsonError& fault) {
      field.kind->copy(value, before.get());
      MeetUnknown(fault);
    }
  }
  bool ReadEntry(const Json& from, const Kind& kind, void* value) override {
    JsonReader::ReadEntry(from, kind, value);
    Check(from, kind, value);
    return true;
  }
  void MeetUnknown(const JsonError& fault) override { losses += Text("; ", fault.what()); }

 private:
  /// What is no number would spread. One larger than anybody reaches comes back to where it still
  /// has a whole part.
  static void Check(const Json& from, const Kind& kind, void* value) {
    constexpr double kMost = 1e8;
    if (kind.shape != Kind::kNumber) return;
    const double number = kind.getNumber(value);
    if (!std::isfinite(number)) throw JsonError(from, Text('"', from.key, "\" is no number"));
    kind.setNumber(value, std::clamp(number, -kMost, kMost));
  }
};

void Move(const std::string& from, const std::string& to) {
  std::error_code error;
  std::filesystem::rename(from, to, error);
  if (error) throw FileError(Text("Can't rename ", from, " to ", to, ": ", error.message()));
}

/// Puts a record back from what lay beside it, so that there are two again.
void Restore(const std::string& path, const std::string& text) {
  std::error_code ignored;
  if (std::filesystem::exists(path, ignored)) return;  // damaged, and could not be renamed
  try {
    File::Write(path, text);
  } catch (const FileError& error) {
    Log::Error(error.what());
  }
}

/// Stores a record anew that could not be read whole, with the text as it was beside it.
void KeepWhatIsLost(const std::string& path, const std::string& text, const Kind& kind,
                    const void* record, std::string_view losses) {
  try {
    const std::string kept = File::WriteBeside(path, text);
    FileStorage::WriteTextAtomic(path, ToJson(kind, record).ToText());
    Log::Warning(Text("Not all of ", path, " could be read", losses, "; it is kept as ", kept));
  } catch (const FileError& error) {
    Log::Error(Text("Not all of ", path, " could be read", losses, ". ", error.what()));
  }
}

}  // namespace

std::string FileStorage::StorageFolder() {
  return Text(Application::persistentDataPath(), kFolder);
}

std::string FileStorage::SlotFileName(int slot) { return Text(kSlot, slot, "/"); }

bool FileStorage::ExistsInStorage(const std::string& name) {
  return std::filesystem::exists(StorageFolder() + name);
}

bool FileStorage::IsInStorage(const std::string& path) {
  const std::string normal = std::filesystem::path(path).lexically_normal();
  if (normal.starts_with(std::filesystem::path(StorageFolder()).lexically_normal().string()))
    return true;
  Log::Error(Text("This is no place for stored files: ", path));
  return false;
}

void FileStorage::WriteTextAtomic(const std::string& linkOrPath, const std::string& content) {
  const std::string path = File::Follow(linkOrPath);
  const std::string unfinished = Text(path, kTemporary), backup = Text(path, kBackup);
  for (const std::string& file : {unfinished, backup})
    if (std::filesystem::is_directory(file)) File::SetAside(file, "a folder is in its place");
  File::Write(unfinished, content);
  if (!ValidateWritten(unfinished)) throw FileError(Text("Nothing was stored as ", path));

  // At each moment one whole record lies under a name that ReadRecord looks for.
  if (std::filesystem::exists(path)) {
    if (ValidateWritten(path))
      Move(path, backup);
    else
      File::SetAside(path);
  }
  Move(unfinished, path);
  File::SyncFolderOf(path);
  Log::Info(Text("Stored ", path));
}

bool FileStorage::ValidateWritten(const std::string& path) {
  try {
    ParseRecord(File::Read(path).value_or(""));
    return true;
  } catch (const std::exception& fault) {
    Log::Error(Text(path, " holds no whole record: ", fault.what()));
    return false;
  }
}

void FileStorage::Delete(const std::string& path) {
  std::error_code error;
  bool found = false;
  for (const std::string& file : {path, Text(path, kBackup), Text(path, kTemporary)}) {
    found |= std::filesystem::remove(file, error);
    if (error) return Log::Error(Text("Can't delete ", file, ": ", error.message()));
  }
  Log::Info(Text(found ? "Deleted " : "There is nothing to delete as ", path));
}

/// A real one has some thousand; one that was damaged must not keep the game from starting.
constexpr std::size_t kMostBytes = 16 << 20;

bool FileStorage::ReadRecord(const std::string& linkOrPath, const Kind& kind, void* record) {
  const std::string path = File::Follow(linkOrPath);
  bool isDamaged = false;
  for (const std::string& file :
       {path, Text(path, kTemporary), Text(path, kBackup)}) {  // newest first
    try {
      const auto text = File::Read(file, kMostBytes);
      if (!text) continue;
      const std::unique_ptr<void, void (*)(void*)> read(kind.make(), kind.destroy);
      RecordReader reader;
      reader.Read(ParseRecord(*text), kind, read.get());
      if (reader.members == 0 && !kind.Fields().empty())
        throw JsonError(1, Text("this is another record", reader.losses));
      kind.copy(record, read.get());
      Log::Info(Text("Read ", file));
      Restore(path, *text);
      if (!reader.losses.empty()) KeepWhatIsLost(path, *text, kind, record, reader.losses);
      if (isDamaged) SaveNotices::Add(kOlderTaken);
      return true;
    } catch (const std::exception& fault) {
      isDamaged = true;
      File::SetAside(file, fault.what());
    }
  }
  if (isDamaged)
    SaveNotices::Add(kNoneLeft);
  else
    Log::Info(Text("There is no ", path, " yet"));
  return false;
}

void FileStorage::SavePng(const Texture2D& texture, const std::string& name) {
  File::Write(StorageFolder() + name,
              ToPng(texture.width(), texture.height(), texture.Pixels32(), true));
}

Ref<Texture2D> FileStorage::LoadPng(const std::string& name) {
  const std::string path = StorageFolder() + name;
  const auto bytes = File::Read(path);
  if (!bytes) throw FileError(Text("There is no ", path));
  Picture picture = FromPng(*bytes);
  Ref<Texture2D> texture = new Texture2D(picture.width, picture.height);
  texture->SetPixels32(std::move(picture.pixels));
  texture->Apply();
  return texture;
}

}  // namespace halvorn
