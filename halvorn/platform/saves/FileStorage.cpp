#include "halvorn/platform/saves/FileStorage.h"

#include <algorithm>
#include <filesystem>
#include <memory>

#include "engine/base/Application.h"
#include "engine/base/File.h"
#include "engine/base/Log.h"
#include "engine/graphics/Png.h"
#include "engine/graphics/surfaces/Texture.h"

namespace halvorn {
namespace {

constexpr std::string_view kFolder = "/saves/";
constexpr std::string_view kSlot = "slot";
constexpr std::string_view kBackup = ".old";
/// Not `.new`, which File::Write itself makes: restoring a record must not begin by cutting it off.
constexpr std::string_view kTemporary = ".next";

/// Throws when it is none, or no whole one.
Json ParseRecord(const std::string& text) {
  if (!FileStorage::StartsWithMarker(text)) throw JsonError(1, "this is no record");
  return Json::Parse(text);
}

/// Throws for a record of another kind, which would read as one without any values.
void ExpectKind(const Json& json, const Kind& kind) {
  const auto& fields = kind.Fields();
  const bool isKnown = std::any_of(fields.begin(), fields.end(), [&](const Field& field) {
    return json.Find(field.name) != nullptr;
  });
  if (!isKnown && !fields.empty()) throw JsonError(1, "this is another record");
}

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

void FileStorage::WriteTextAtomic(const std::string& path, const std::string& content) {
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

bool FileStorage::ReadRecord(const std::string& path, const Kind& kind, void* record) {
  bool isDamaged = false;
  for (const std::string& file : {path, Text(path, kBackup), Text(path, kTemporary)}) {
    try {
      const auto text = File::Read(file);
      if (!text) continue;
      const std::unique_ptr<void, void (*)(void*)> read(kind.make(), kind.destroy);
      const Json json = ParseRecord(*text);
      ExpectKind(json, kind);
      JsonReader().Read(json, kind, read.get());
      kind.copy(record, read.get());
      Log::Info(Text("Read ", file));
      Restore(path, *text);
      return true;
    } catch (const std::exception& fault) {
      isDamaged = true;
      File::SetAside(file, fault.what());
    }
  }
  if (!isDamaged) Log::Info(Text("There is no ", path, " yet"));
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
