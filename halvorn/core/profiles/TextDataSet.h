#pragma once

#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/base/Static.h"
#include "engine/base/TypeInfo.h"
#include "engine/base/Vector.h"
#include "engine/scene/TextAsset.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Values for the fields of one class, as they stand in a text that designers write:
///
///   type FirstPersonMotor   // comments like this, or /* over several lines */
///   acceleration 0.18
///   canFly       true
///   gravity      0 -9.81 0
///
/// Fields may be numbers, texts, true or false, and vectors; all others are left alone.
class TextDataSet {
 public:
  using Value =
      std::variant<std::monostate, float, Vector4, Vector3, Vector2, int, bool, std::string>;
  struct Entry {
    const Field* field;
    Value value;
  };

  const TypeInfo* targetType = nullptr;
  std::vector<Entry> entries;  ///< as they were read; a later one for the same field wins

  // Reading adds to what is there. False when the text is missing or doesn't begin with its type;
  // lines that are wrong are reported and passed over.
  bool ReadFromAsset(const TextAsset& asset);
  bool ReadFromResource(std::string_view name);
  bool ReadFromFile(const std::string& path);

  /// The class that a text is for; null if it doesn't say.
  static const TypeInfo* TypeOfAsset(const TextAsset& asset);
  static const TypeInfo* TypeOfFile(const std::string& path);

  /// Writes the values into an object of exactly this class.
  bool Apply(Ref<Object> target) const;
  /// Becomes a copy of the values of an object.
  void Capture(const Object& object);

  static TextDataSet FromObject(const Object& object);
  /// Reads a text and writes its values into an object.
  static TextDataSet LoadAssetInto(Ref<Object> target, const TextAsset& asset);
  static TextDataSet LoadResourceInto(Ref<Object> target, std::string_view name);
  static bool LoadFileInto(Ref<Object> target, const std::string& path);

  /// The value for a field; null when the set has none.
  const Value* FindEntry(std::string_view name) const;
  const Kind* FindFieldType(std::string_view name) const;

  /// Leaves out what the class doesn't have and what play itself switches. Gives how many are left.
  int PruneEntries(const Object& object);

  // Writing never replaces a file. Empty when it worked, else what is wrong.
  std::string WriteToFile(const std::string& path) const;
  static std::string WriteComponentToFile(const Object& object, const std::string& path);
  /// Only what differs from `baseline`, and what `extra` names.
  static std::string WriteChangesToFile(const TextDataSet& baseline, const Object& object,
                                        const std::string& path,
                                        const TextDataSet* extra = nullptr);

  /// Where fields are now that texts may still know as "OldClass.oldField".
  struct Relocation {
    std::string type, field;
  };
  static inline Static<std::map<std::string, Relocation>> relocatedFields{
      {{"FirstPersonMotor.speed", {"FirstPersonMotor", "speedScale"}},
       {"FirstPersonMotor.gravity", {"FirstPersonMotor", "gravityScale"}},
       {"FirstPersonMotor.jumpForce", {"FirstPersonMotor", "jumpImpulse"}},
       {"FirstPersonCameraRig.roll", {"FirstPersonCameraRig", "restRoll"}},
       {"FirstPersonCameraRig.zoom", {"FirstPersonCameraRig", "fieldOfView"}},
       {"FirstPersonInputHandler.sensitivity", {"FirstPersonInputHandler", "lookSensitivity"}}}};
};

}  // namespace halvorn
