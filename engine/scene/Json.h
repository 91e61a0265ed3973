#pragma once

#include <concepts>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/AtStart.h"
#include "engine/base/Kind.h"
#include "engine/scene/Object.h"

namespace engine {

/// One value of a JSON text, with the line it stood on.
struct Json {
  enum Shape : std::uint8_t { kNull, kBool, kInteger, kNumber, kText, kList, kObject };

  Shape shape = kNull;
  int line = 0;              ///< from 1; 0 when made in code
  std::int64_t integer = 0;  ///< of a kInteger; 1 for true
  double number = 0;         ///< of a kInteger and a kNumber
  std::string key;           ///< its name as a member of an object
  std::string text;
  std::vector<Json> items;  ///< of a list; the members of an object, in order

  Json() = default;
  Json(bool value) : shape(kBool), integer(value) {}
  Json(double value) : shape(kNumber), number(value) {}
  Json(std::int64_t value) : shape(kInteger), integer(value), number(double(value)) {}
  Json(std::string value) : shape(kText), text(std::move(value)) {}
  static Json List(std::vector<Json> items = {});
  static Json Object(std::vector<Json> members = {});

  /// A member by name; null when there is none.
  const Json* Find(std::string_view key) const;
  void Set(std::string key, Json value);

  /// Comments are allowed. Throws JsonError.
  static Json Parse(std::string_view text);
  std::string ToText(bool indented = true) const;

  /// How it reads in a message: "ringTime", 5, a list.
  std::string Describe() const;
};

/// Says in one line what is wrong in a text and where.
struct JsonError : std::runtime_error {
  JsonError(const Json& where, std::string_view words) : JsonError(where.line, words) {}
  JsonError(int line, std::string_view words);
  int line;
};

/// Fills values of any described type from JSON. Members that are missing keep their values.
class JsonReader {
 public:
  virtual ~JsonReader() = default;

  void Read(const Json& from, const Kind& kind, void* value);
  template <class T>
  void Read(const Json& from, T& value) {
    Read(from, KindOf<T>(), &value);
  }
  /// Fields of an object or a record; `owner` is what Field::address takes.
  void ReadFields(const Json& from, const std::vector<Field>& fields, void* owner,
                  std::string_view ownerName);
  void ReadField(const Json& from, const std::vector<Field>& fields, void* owner,
                 std::string_view ownerName);

  /// What a reference means: here, assets and prefabs by name.
  virtual void ReadReference(const Json& from, const Kind& kind, void* value);
  /// One entry of a list; false leaves it out.
  virtual bool ReadEntry(const Json& from, const Kind& kind, void* value);

  bool refuseUnknown = false;  ///< members and names that nobody knows are errors

 protected:
  /// One member of an object or a record. Override it to go on without those that don't fit.
  virtual void ReadMember(const Json& from, const Field& field, void* owner);
  virtual void MeetUnknown(const JsonError& fault);  ///< a member that nobody knows

  /// Sets a reference to an object or to its first fitting component; false if there is none.
  static bool Refer(const Kind& kind, void* value, Object& target);
};

/// The other way round. References are written as names of assets, or null.
Json ToJson(const Kind& kind, const void* value);
Json ToJson(const std::vector<Field>& fields, const void* owner);

/// The text of a value: numbers, lists, maps, structs with RECORD, objects with DESCRIBE.
template <class T>
std::string ToJsonText(const T& value, bool indented = true) {
  if constexpr (std::derived_from<T, Object>) {
    return ToJson(value.Type().fields, static_cast<const Object*>(&value)).ToText(indented);
  } else {
    return ToJson(KindOf<T>(), &value).ToText(indented);
  }
}

/// Reads the text into a value that is there already. Throws JsonError; the value may then be
/// filled in part.
template <class T>
void ReadJsonText(std::string_view text, T& value) {
  JsonReader reader;
  if constexpr (std::derived_from<T, Object>) {
    reader.ReadFields(Json::Parse(text), value.Type().fields, static_cast<Object*>(&value),
                      value.Type().name);
  } else {
    reader.Read(Json::Parse(text), value);
  }
}
template <class T>
T FromJsonText(std::string_view text) {
  T value{};
  ReadJsonText(text, value);
  return value;
}

/// Gives a type a spelling of its own:
///
///   AT_START(SpellAs<Curve, &ReadCurve, &WriteCurve>());
///
/// The reader throws JsonError when the text makes no sense.
void SpellAs(const std::type_info& type, void (*read)(JsonReader&, const Json&, void*),
             Json (*write)(const void*));
template <class T, void (*read)(JsonReader&, const Json&, T&), Json (*write)(const T&)>
void SpellAs() {
  SpellAs(
      typeid(T),
      [](JsonReader& reader, const Json& from, void* value) {
        read(reader, from, *static_cast<T*>(value));
      },
      [](const void* value) { return write(*static_cast<const T*>(value)); });
}

/// Lets colours be written by name; whoever knows the names says so by AT_START.
void NameColors(bool (*find)(std::string_view name, Color& color),
                std::vector<std::string> (*names)());

}  // namespace engine
