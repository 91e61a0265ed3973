#pragma once

#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/base/AtStart.h"
#include "engine/scene/Object.h"

namespace engine {

/// What lies below assets/, by name: read once, then shared by all, until the game ends. Writing to
/// a loaded asset changes it for everybody, but never its file.
///
///   Resources::Load<GameObject>("props/bell")  assets/props/bell.prefab
///   Resources::Load<Mesh>("props/bell")        assets/props/bell.mesh
///   Resources::Load<Material>("paint")         assets/shared/paint.material
///   Resources::Load<Palette>("Palette")        assets/settings/Palette.asset, { "type": ... }
///
/// So a thing's files lie side by side under one name. Each kind has a home besides, where short
/// names are looked up first.
///
/// The files are JSON with comments. Assets list the fields of their class; how scenes and prefabs
/// look is told in assets/README.md.
class Resources {
 public:
  /// None when there is no such file or it holds something else; a broken one is logged once.
  template <class T>
  static Ref<T> Load(std::string_view name) {
    return dynamic_cast<T*>(Load(name, typeid(T)).Get());
  }

  /// The same for a class that is only known at run time. A component or an interface gives the
  /// prefab that may have it.
  static Ref<Object> Load(std::string_view name, const std::type_info& type);

  /// Whether there is one that could not be read; the log has told why.
  static bool IsBroken(std::string_view name, const std::type_info& type);
  /// The same of any that lies where files of that class do. What it would have named seems to be
  /// missing wherever it is asked for: no fault of those who ask.
  static bool IsAnyBroken(const std::type_info& type);

  /// Why Load gives none, with the name that may be meant.
  static std::string WhyNone(std::string_view name, const std::type_info& type);

  /// Everything of that class in a folder and below it, by name.
  template <class T>
  static std::vector<Ref<T>> LoadAll(std::string_view folder = "") {
    std::vector<Ref<T>> found;
    for (const std::string& name : Names(typeid(T), folder))
      if (Ref<T> asset = Load<T>(name)) found.push_back(asset);
    return found;
  }

  /// The names of all that LoadAll would load.
  static std::vector<std::string> Names(const std::type_info& type, std::string_view folder = "");

  /// The names of all that SceneManager can load.
  static std::vector<std::string> Scenes();

  /// Says how the files of a class end and where its short names are at home:
  ///
  ///   AT_START(Resources::Keep<Mesh>("shared", "mesh"));
  ///
  /// Files that are no JSON come with a function that reads their text into a new T; what it throws
  /// is logged as the file's fault.
  template <class T>
  static void Keep(std::string_view home, std::string_view extension,
                   void (*read)(Asset& asset, const std::string& text) = nullptr) {
    Keep(home, extension, &T::Info, read);
  }

  /// Logs what is wrong with an asset that could be read, with file and line: that of the first
  /// value or field which is called `word` there, or else where it is "like" another.
  static void TellFault(const Asset& asset, std::string_view word, std::string_view fault);
  /// Whether its file, or one that it is "like", has such a value or field.
  static bool Says(const Asset& asset, std::string_view word);

  /// What files get that refer to a missing or broken asset of a class, so that it can't be
  /// overlooked; by AT_START, too. Without such a stand-in they can't be read.
  template <class T>
  static void StandInFor(Ref<Object> (*standIn)()) {
    StandInFor(&T::Info, standIn);
  }
  static Ref<Object> StandIn(const std::type_info& type);  ///< may be none

  /// Every asset there is from files, and every object and component of the prefabs.
  static std::vector<Ref<Object>> Loaded();

  /// The name that Load knows an asset or a prefab by; empty when it was made in code.
  static std::string NameOf(const Object& asset);

  /// The path of a file by its name, from assets/ on; whether there is one shows when it is read.
  static std::string Find(std::string_view home, std::string_view name, std::string_view extension);

  /// Reads every file below assets/ and logs what is wrong with them. Gives their number.
  static int LoadEverything();

 private:
  struct Shelf;
  static void Keep(std::string_view home, std::string_view extension, const TypeInfo& (*type)(),
                   void (*read)(Asset&, const std::string&));
  static void StandInFor(const TypeInfo& (*type)(), Ref<Object> (*standIn)());
};

}  // namespace engine
