/*
 * Turns text into a tree of Json and back, and moves described values between such trees and
 * memory. Parse lets the SAX parser of nlohmann::json walk a Cursor, and Builder puts its events
 * together, noting lines for later errors. JsonReader::Read and ToJson are mirror images: both
 * look for a registered Spelling first, then go by the shape of the Kind and recurse into entries
 * and fields. refuseUnknown decides whether unknown fields and references that lead nowhere throw
 * or are passed over. Spellings and the colour lookup are shared by the whole process and have to
 * be registered before they are needed.
 */
#include "engine/scene/Json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <memory>
#include <nlohmann/json.hpp>
#include <typeindex>
#include <unordered_map>

#include "engine/base/Color.h"
#include "engine/base/Quaternion.h"
#include "engine/base/Text.h"
#include "engine/scene/Component.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"

namespace engine {

JsonError::JsonError(int line, std::string_view words)
    : runtime_error(line ? Text("line ", line, ": ", words) : std::string(words)) {}

// ---- Values ------------------------------------------------------------------------------------

Json Json::List(std::vector<Json> items) {
  Json list;
  list.shape = kList;
  list.items = std::move(items);
  return list;
}

Json Json::Object(std::vector<Json> members) {
  Json object = List(std::move(members));
  object.shape = kObject;
  return object;
}

// Anything but an object has no members, so a list gives null. The pointer leads into items and
// lasts only until they change.
const Json* Json::Find(std::string_view key) const {
  for (const Json& item : items)
    if (shape == kObject && item.key == key) return &item;
  return nullptr;
}

// A member that exists is replaced where it stands, so the order stays; a new one goes to the end.
// The key is put on the value first, as the assignment overwrites the old key too.
void Json::Set(std::string key, Json value) {
  value.key = std::move(key);
  for (Json& item : items)
    if (item.key == value.key) return void(item = std::move(value));
  items.push_back(std::move(value));
}

// Append writes null, booleans and integers with these very words, so they have to stay valid
// JSON. Texts are not escaped here, which is why Append quotes them by itself.
std::string Json::Describe() const {
  switch (shape) {
    case kNull:
      return "null";
    case kBool:
      return integer ? "true" : "false";
    case kInteger:
      return Text(integer);
    case kNumber:
      return Text(number);
    case kText:
      return Text('"', text, '"');
    case kList:
      return items.empty() ? "an empty list" : Text("a list of ", items.size());
    default:
      return "{ ... }";
  }
}

// ---- Reading text ------------------------------------------------------------------------------

namespace {

constexpr std::size_t kDeepest = 200;  // levels; a damaged file must not use up the stack

/// Walks a text and knows the line of its last character but one: parsers read one ahead.
struct Cursor {
  const char* at;
  int line = 1;
  bool afterBreak = false;

  void Advance() {
    // A break counts only with the next step. In "1\n2" the step over the break leaves line at 1,
    // and the step over the 2 makes it 2. A number that ends at a break is therefore still
    // reported on its own line.
    line += afterBreak;
    afterBreak = *at++ == '\n';
  }
};

struct CursorIterator {
  using iterator_category = std::input_iterator_tag;
  using value_type = char;
  using difference_type = std::ptrdiff_t;
  using pointer = const char*;
  using reference = const char&;

  // The position lives in the shared Cursor, so copies of the iterator that the parser makes all
  // move together, and Builder sees the current line.
  Cursor* cursor;
  const char* end;

  reference operator*() const { return *cursor->at; }
  CursorIterator& operator++() {
    cursor->Advance();
    return *this;
  }
  CursorIterator operator++(int) { return ++*this; }
  // The other side is ignored: equal means that the text is used up. Any iterator can thus serve
  // as the end, and Parse passes begin twice.
  bool operator==(const CursorIterator&) const { return cursor->at == end; }
  bool operator!=(const CursorIterator& other) const { return !(*this == other); }
};

/// Puts the parser's events together to a Json.
struct Builder {
  explicit Builder(const Cursor& cursor) : cursor(cursor) {}

  const Cursor& cursor;
  Json root;
  // The pointers lead into the items of the entry before. They stay valid because only the
  // innermost list or object grows, and its parent gets no new item until it is closed.
  std::vector<Json*> open;  // lists and objects that aren't closed yet
  std::string name;         // of the next member

  bool Put(Json value) {
    value.line = cursor.line;
    if (open.empty()) {
      root = std::move(value);
      return true;
    }
    // Entries of a list keep an empty key; name is only filled between a key and its value.
    if (open.back()->shape == Json::kObject) value.key = std::move(name);
    open.back()->items.push_back(std::move(value));
    return true;
  }
  bool Open(Json value) {
    // The root counts as a level: with 200 open, the next list or object throws.
    if (open.size() == kDeepest) throw JsonError(cursor.line, "Too deeply nested");
    Put(std::move(value));
    // Put comes first, while open still ends with the parent. The pointer then has to be to the
    // stored item, not to the value that was moved from.
    open.push_back(open.empty() ? &root : &open.back()->items.back());
    return true;
  }
  // Looks for duplicate keys once the object is complete. Pointers are sorted instead of the
  // items, so the members keep the order of the text. The sort is stable, so the later of two
  // equal keys is blamed: b, a, b becomes a, b, b, and the error has the line of the last b.
  bool Close() {
    Json& closed = *open.back();
    open.pop_back();
    if (closed.shape != Json::kObject) return true;
    std::vector<const Json*> members;
    for (const Json& item : closed.items) members.push_back(&item);
    auto byKey = [](const Json* a, const Json* b) { return a->key < b->key; };
    std::stable_sort(members.begin(), members.end(), byKey);
    for (std::size_t i = 1; i < members.size(); ++i)
      if (members[i]->key == members[i - 1]->key)
        throw JsonError(*members[i], Text('"', members[i]->key, "\" stands here twice"));
    return true;
  }

  bool null() { return Put({}); }
  bool boolean(bool value) { return Put(value); }
  bool number_integer(std::int64_t value) { return Put(value); }
  bool number_unsigned(std::uint64_t value) {
    // Beyond the range of int64 the integer wraps: 18446744073709551615 becomes -1. So number is
    // set from the unsigned value and stays near 1.8e19.
    Json json(static_cast<std::int64_t>(value));
    json.number = static_cast<double>(value);
    return Put(std::move(json));
  }
  bool number_float(double value, const std::string&) { return Put(value); }
  bool string(std::string& value) { return Put(std::move(value)); }
  bool binary(std::vector<std::uint8_t>&) { return false; }
  bool start_object(std::size_t) { return Open(Json::Object()); }
  bool key(std::string& text) {
    name = std::move(text);
    return true;
  }
  bool end_object() { return Close(); }
  bool start_array(std::size_t) { return Open(Json::List()); }
  bool end_array() { return Close(); }
  bool parse_error(std::size_t, const std::string&, const nlohmann::json::exception& error) {
    std::string_view words = error.what();  // "[...] parse error at line 1, column 2: ..."
    // Cuts the library's own position, since JsonError puts the line of the cursor in front.
    if (const auto colon = words.find(": "); colon != words.npos) words.remove_prefix(colon + 2);
    // After a value only the end would be expected, though mostly a comma was forgotten.
    const bool afterValue = words.ends_with("expected '}'") || words.ends_with("expected ']'");
    // Throwing leaves sax_parse at once, so Parse has no need to look at its result.
    throw JsonError(cursor.line, Text(words, afterValue ? " or a comma" : ""));
  }
};

}  // namespace

Json Json::Parse(std::string_view text) {
  Cursor cursor{text.data()};
  const CursorIterator begin{&cursor, text.data() + text.size()};
  Builder builder(cursor);
  // The last two arguments make anything after the value an error and let comments pass.
  nlohmann::json::sax_parse(begin, begin, &builder, nlohmann::json::input_format_t::json, true,
                            true);
  // A member is not moved on return by itself; without the move the whole tree would be copied.
  return std::move(builder.root);
}

// ---- Writing text ------------------------------------------------------------------------------

namespace {

// Letters beyond ASCII are written as they are, and broken bytes become the replacement character
// instead of an exception.
void AppendQuoted(std::string& to, const std::string& text) {
  // Also mends what is no UTF-8, which could not be read back.
  to += nlohmann::json(text).dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

void Append(std::string& to, const Json& json, int depth, bool indented) {
  switch (json.shape) {
    case Json::kNumber:
      AppendText(to, json.number);
      return;
    case Json::kText:
      AppendQuoted(to, json.text);
      return;
    case Json::kList:
    case Json::kObject:
      break;
    default:
      to += json.Describe();
      return;
  }

  const bool isObject = json.shape == Json::kObject;
  // An empty list or object stays on one line, and so does a list that begins with a plain value:
  // [1, 2] is kept together, while [[1, 2], [3, 4]] gets a line for each pair. Only the first item
  // decides. The comparison needs kList and kObject to come after the plain shapes.
  const bool hasLines =
      indented && !json.items.empty() && (isObject || json.items[0].shape >= Json::kList);
  auto breakLine = [&](int level) {
    if (hasLines) to.append(1, '\n').append(2 * level, ' ');
  };
  to += isObject ? '{' : '[';
  for (const Json& item : json.items) {
    // A space follows the comma only in indented text that stays on one line; elsewhere the line
    // break or compactness takes its place.
    if (&item != &json.items[0]) to += hasLines || !indented ? "," : ", ";
    breakLine(depth + 1);
    if (isObject) {
      AppendQuoted(to, item.key);
      to += indented ? ": " : ":";
    }
    Append(to, item, depth + 1, indented);
  }
  breakLine(depth);
  to += isObject ? '}' : ']';
}

}  // namespace

std::string Json::ToText(bool indented) const {
  std::string text;
  Append(text, *this, 0, indented);
  return text;
}

// ---- Described values --------------------------------------------------------------------------

namespace {

struct Spelling {
  void (*read)(JsonReader&, const Json&, void*);
  Json (*write)(const void*);
};

std::unordered_map<std::type_index, Spelling>& Spellings() {
  // Made on first use, so that registration at start works in any order of initialisation, and
  // never deleted, so that it can still be used while the process ends.
  static auto* spellings = new std::unordered_map<std::type_index, Spelling>;
  return *spellings;
}

const Spelling* FindSpelling(const Kind& kind) {
  const auto found = Spellings().find(*kind.type);
  return found == Spellings().end() ? nullptr : &found->second;
}

// Never returns, which callers count on by ending without a value. A typical message is "speed":
// "fast" is not a number.
[[noreturn]] void Refuse(const Json& json, std::string_view wanted) {
  throw JsonError(json, Text(json.key.empty() ? "" : Text('"', json.key, "\": "), json.Describe(),
                             " is not ", wanted));
}

// JSON has no words for these.
constexpr std::pair<std::string_view, double> kSpecialNumbers[] = {
    {"Infinity", std::numeric_limits<double>::infinity()},
    {"-Infinity", -std::numeric_limits<double>::infinity()},
    {"NaN", std::numeric_limits<double>::quiet_NaN()}};

double ReadNumber(const Json& json) {
  // An integer has to carry its value in number as well, since that is what is returned for it.
  if (json.shape == Json::kNumber || json.shape == Json::kInteger) return json.number;
  for (const auto& [name, number] : kSpecialNumbers)
    if (json.shape == Json::kText && json.text == name) return number;
  Refuse(json, "a number");
}

std::int64_t ReadInteger(const Json& json) {
  if (json.shape == Json::kInteger) return json.integer;
  // Whole numbers written with a fraction or exponent are accepted: 3.0 gives 3, but 3.5 is
  // refused. Below 9e15, just under 2 to the 53rd, a double still holds every whole number
  // exactly. NaN fails the comparison with itself.
  if (json.shape == Json::kNumber && json.number == std::trunc(json.number) &&
      std::fabs(json.number) < 9e15)
    return static_cast<std::int64_t>(json.number);
  Refuse(json, "a whole number");
}

void ReadEnum(const Json& json, const Kind& kind, void* value) {
  std::string choice;
  // Text is compared with names, anything else has to be an integer with one of the values. The
  // names met on the way are collected for the error, as in "one of Low, High".
  for (const EnumName& name : EnumNames(*kind.type)) {
    if (json.shape == Json::kText ? json.text == name.name : ReadInteger(json) == name.value)
      return kind.setInteger(value, name.value);
    choice += Text(choice.empty() ? "one of " : ", ", name.name);
  }
  // No choice means that the enum has no known names; then any whole number is taken.
  if (choice.empty()) return kind.setInteger(value, ReadInteger(json));
  Refuse(json, choice);
}

/// A float as the double that is written with the same few digits.
double Shortest(float number) {
  if (!std::isfinite(number)) return number;
  char digits[32];
  // Widened directly, 0.1f would be written as 0.10000000149011612. The shortest digits that
  // identify the float are "0.1", and read as a double they give 0.1.
  const auto end = std::to_chars(digits, digits + sizeof digits, number).ptr;
  double shortest = number;
  std::from_chars(digits, end, shortest);
  return shortest;
}

Json WriteNumber(double number) {
  if (std::isfinite(number)) return number;
  // The index follows the order of kSpecialNumbers: 2 for NaN, otherwise 1 for negative and 0 for
  // positive infinity.
  return std::string(kSpecialNumbers[std::isnan(number) ? 2 : number < 0].first);
}

}  // namespace

void SpellAs(const std::type_info& type, void (*read)(JsonReader&, const Json&, void*),
             Json (*write)(const void*)) {
  // emplace keeps what is there, so the first spelling of a type stays and later ones have no
  // effect.
  Spellings().emplace(type, Spelling{read, write});
}

void JsonReader::Read(const Json& from, const Kind& kind, void* value) {
  // Unless the reader is strict, null leaves the value as it was. References go on, because for
  // them null means to point at nothing.
  if (from.shape == Json::kNull && kind.shape != Kind::kReference && !refuseUnknown) return;
  // Has to come before the switch, so that a type with its own spelling is not read by its shape.
  if (const Spelling* spelling = FindSpelling(kind)) return spelling->read(*this, from, value);

  switch (kind.shape) {
    case Kind::kBool:
      if (from.shape != Json::kBool) Refuse(from, "true or false");
      *static_cast<bool*>(value) = from.integer;
      return;
    case Kind::kInteger: {
      const std::int64_t number = ReadInteger(from);
      kind.setInteger(value, number);
      // Reading back shows whether the number was cut: 300 stored in an unsigned byte comes back
      // as 44 and is refused. By then the value has already been overwritten.
      if (kind.getInteger(value) != number) Refuse(from, "a number that fits here");
      return;
    }
    case Kind::kEnum:
      return ReadEnum(from, kind, value);
    case Kind::kNumber:
      return kind.setNumber(value, ReadNumber(from));
    case Kind::kText:
      if (from.shape != Json::kText) Refuse(from, "a text");
      *static_cast<std::string*>(value) = from.text;
      return;
    case Kind::kFloats:
    case Kind::kIntegers:
      if (from.shape != Json::kList || from.items.size() != kind.count)
        Refuse(from, Text("a list of ", kind.count, " numbers"));
      // Integers go through Read and so get the check for range; floats are just narrowed.
      for (std::size_t i = 0; i < kind.count; ++i) {
        if (kind.shape == Kind::kFloats)
          static_cast<float*>(value)[i] = static_cast<float>(ReadNumber(from.items[i]));
        else
          Read(from.items[i], static_cast<int*>(value)[i]);
      }
      return;
    case Kind::kReference:
      return ReadReference(from, kind, value);
    case Kind::kList: {
      if (from.shape != Json::kList) Refuse(from, "a list");
      kind.listResize(value, 0);  // nothing shines through from the entries before
      kind.listResize(value, from.items.size());
      std::size_t count = 0;
      // count moves on only for entries that are kept. If the second of three is dropped, the
      // third is read into slot 1, and the last resize leaves two.
      for (const Json& item : from.items)
        if (ReadEntry(item, *kind.element, kind.listAt(value, count))) ++count;
      return kind.listResize(value, count);
    }
    case Kind::kMap:
      if (from.shape != Json::kObject) Refuse(from, "a map { \"name\": value }");
      kind.mapClear(value);
      for (const Json& item : from.items) {
        // The entry is read outside the map, so one that is dropped never leaves its key behind.
        // The pointer destroys it even when reading throws.
        const std::unique_ptr<void, void (*)(void*)> entry(kind.element->make(),
                                                           kind.element->destroy);
        if (ReadEntry(item, *kind.element, entry.get()))
          kind.element->copy(kind.mapEntry(value, item.key), entry.get());
      }
      return;
    case Kind::kRecord:
      // A record without described fields can't be read and ends at the error below.
      if (kind.Fields().empty()) break;
      return ReadFields(from, kind.Fields(), value, TypeName(*kind.type));
    case Kind::kOther:
      break;
  }
  throw JsonError(from, Text("A ", TypeName(*kind.type), " can't be read from text"));
}

// The result tells lists and maps whether to keep the entry. Here each one is kept, unless reading
// it throws.
bool JsonReader::ReadEntry(const Json& from, const Kind& kind, void* value) {
  Read(from, kind, value);
  return true;
}

void JsonReader::ReadFields(const Json& from, const std::vector<Field>& fields, void* owner,
                            std::string_view ownerName) {
  if (from.shape != Json::kObject) Refuse(from, Text("a ", ownerName, " { \"field\": value }"));
  // Goes by the members of the text, not by the fields, so a field that isn't mentioned keeps its
  // value.
  for (const Json& item : from.items) ReadField(item, fields, owner, ownerName);
}

/// The one that was meant, or else all there are.
static std::string Known(std::string_view unknown, const std::vector<Field>& fields) {
  std::vector<std::string> names;
  for (const Field& field : fields) names.emplace_back(field.name);
  // A close match is preferred. Otherwise all fields are listed, as in "; it has speed, mass".
  if (std::string meant = Suggestion(unknown, names); !meant.empty()) return meant;
  std::string list;
  for (const std::string& name : names) list += Text(list.empty() ? "; it has " : ", ", name);
  return list;
}

void JsonReader::ReadField(const Json& from, const std::vector<Field>& fields, void* owner,
                           std::string_view ownerName) {
  // Searched from the back: of two fields with the same name the later one is used.
  const auto field = std::find_if(fields.rbegin(), fields.rend(),
                                  [&](const Field& field) { return field.name == from.key; });
  if (field != fields.rend()) return ReadMember(from, *field, owner);
  MeetUnknown(
      JsonError(from, Text(ownerName, " has no field \"", from.key, '"', Known(from.key, fields))));
}

void JsonReader::ReadMember(const Json& from, const Field& field, void* owner) {
  Read(from, *field.kind, field.address(owner));
}

// When the reader isn't strict the fault is dropped, and the member has no effect.
void JsonReader::MeetUnknown(const JsonError& fault) {
  if (refuseUnknown) throw fault;
}

void JsonReader::ReadReference(const Json& from, const Kind& kind, void* value) {
  // Cleared first, so that a name which leads nowhere leaves no old target behind. Null and the
  // empty text both stop here and mean no target.
  kind.setReference(value, nullptr);
  if (from.shape == Json::kNull || (from.shape == Json::kText && from.text.empty())) return;
  if (from.shape != Json::kText) Refuse(from, Text("the name of a ", TypeName(*kind.target)));

  const Ref<Object> found = Resources::Load(from.text, *kind.target);
  // A reader that isn't strict accepts the empty reference. A strict one tells apart an object
  // that lacks the wanted type and a name for which nothing was found.
  if ((found && Refer(kind, value, *found)) || !refuseUnknown) return;
  if (found) throw JsonError(from, Text(from.Describe(), " has no ", TypeName(*kind.target)));
  throw JsonError(from, Resources::WhyNone(from.text, *kind.target));
}

// Tries the target itself, then, if it is a game object, its components in order; the first that
// the reference accepts is taken. So the name of an object can fill a field that wants one of its
// components.
bool JsonReader::Refer(const Kind& kind, void* value, Object& target) {
  if (kind.setReference(value, &target)) return true;
  const auto* object = dynamic_cast<GameObject*>(&target);
  if (!object) return false;
  for (Component* component : object->Components())
    if (kind.setReference(value, component)) return true;
  return false;
}

Json ToJson(const Kind& kind, const void* value) {
  if (const Spelling* spelling = FindSpelling(kind)) return spelling->write(value);

  void* const open = const_cast<void*>(value);  // lists and maps only know writable entries
  Json json;
  switch (kind.shape) {
    case Kind::kBool:
      return *static_cast<const bool*>(value);
    case Kind::kInteger:
      return kind.getInteger(value);
    case Kind::kEnum:
      // A value that has no name is written as its number.
      for (const EnumName& name : EnumNames(*kind.type))
        if (name.value == kind.getInteger(value)) return std::string(name.name);
      return kind.getInteger(value);
    case Kind::kNumber:
      // Floats are told from doubles by their size, and only they need Shortest.
      return WriteNumber(kind.size == sizeof(float) ? Shortest(*static_cast<const float*>(value))
                                                    : kind.getNumber(value));
    case Kind::kText:
      return *static_cast<const std::string*>(value);
    case Kind::kFloats:
    case Kind::kIntegers:
      json.shape = Json::kList;
      for (std::size_t i = 0; i < kind.count; ++i)
        json.items.push_back(kind.shape == Kind::kFloats
                                 ? WriteNumber(Shortest(static_cast<const float*>(value)[i]))
                                 : Json(std::int64_t(static_cast<const int*>(value)[i])));
      return json;
    case Kind::kReference: {
      // A target that can't be found or has no resource name is written as null, which
      // ReadReference takes as no target.
      const auto* object = dynamic_cast<const Object*>(Slots::Find(kind.getReference(value)));
      std::string name = object ? Resources::NameOf(*object) : std::string();
      return name.empty() ? Json() : Json(std::move(name));
    }
    case Kind::kList:
      json.shape = Json::kList;
      for (std::size_t i = 0, size = kind.listSize(value); i < size; ++i)
        json.items.push_back(ToJson(*kind.element, kind.listAt(open, i)));
      return json;
    case Kind::kMap:
      json.shape = Json::kObject;
      for (const std::string& key : kind.mapKeys(value)) {
        json.items.push_back(ToJson(*kind.element, kind.mapEntry(open, key)));
        json.items.back().key = key;
      }
      return json;
    case Kind::kRecord:
      if (kind.Fields().empty())  // it could not be read back
        throw std::logic_error(Text("A ", TypeName(*kind.type), " can't be written as text"));
      return ToJson(kind.Fields(), value);
    case Kind::kOther:
      break;
  }
  return json;
}

Json ToJson(const std::vector<Field>& fields, const void* owner) {
  Json json = Json::Object();
  for (const Field& field : fields)
    json.Set(std::string(field.name), ToJson(*field.kind, field.address(const_cast<void*>(owner))));
  return json;
}

// ---- Spellings of value types ------------------------------------------------------------------

namespace {

// Both stay null until NameColors is called, so ReadColor tests each before use.
bool (*findColor)(std::string_view name, Color& color) = nullptr;
std::vector<std::string> (*colorNames)() = nullptr;

void ReadColor(JsonReader& reader, const Json& from, Color& color) {
  if (from.shape == Json::kText && Color::TryParse(from.text.c_str(), color)) return;
  if (from.shape == Json::kText && findColor && findColor(from.text, color)) return;
  // A pair of text and opacity, such as ["#FF0000", 0.5]: the colour is read first, then its alpha
  // is overwritten. As the first item has to be a text, this goes only one level deep.
  if (from.shape == Json::kList && from.items.size() == 2 && from.items[0].shape == Json::kText) {
    ReadColor(reader, from.items[0], color);
    return reader.Read(from.items[1], color.a);
  }
  if (from.shape == Json::kText && colorNames)
    if (const std::string meant = Suggestion(from.text, colorNames()); !meant.empty())
      Refuse(from, Text("a colour", meant));
  // Stays empty for anything but a list, so the check of the size refuses that as well.
  std::vector<float> parts;
  if (from.shape == Json::kList) reader.Read(from, parts);
  if (parts.size() != 3 && parts.size() != 4)
    Refuse(from,
           "a colour: a name of the palette, \"#RRGGBB\", either of them with its opacity in a "
           "list, [red, green, blue] or [red, green, blue, opacity]");
  // Three parts give an opaque colour.
  color = {parts[0], parts[1], parts[2], parts.size() == 4 ? parts[3] : 1};
}
// Reads the colour's memory as a Vector4, so the layout of the two has to stay the same.
Json WriteColor(const Color& color) { return ToJson(KindOf<Vector4>(), &color); }

void ReadQuaternion(JsonReader& reader, const Json& from, Quaternion& rotation) {
  std::vector<float> parts;
  if (from.shape == Json::kList) reader.Read(from, parts);
  // Three parts are angles and are converted; four are taken as they stand, without being
  // normalised.
  if (parts.size() == 3)
    rotation = Quaternion::Euler({parts[0], parts[1], parts[2]});
  else if (parts.size() == 4)
    rotation = {parts[0], parts[1], parts[2], parts[3]};
  else
    Refuse(from, "a rotation: [x, y, z] in degrees or [x, y, z, w]");
}
// Goes out with all four parts, so reading it back needs no angles. The layout has to match
// Vector4 here too.
Json WriteQuaternion(const Quaternion& rotation) { return ToJson(KindOf<Vector4>(), &rotation); }

AT_START(SpellAs<Color, &ReadColor, &WriteColor>());
AT_START(SpellAs<Quaternion, &ReadQuaternion, &WriteQuaternion>());

}  // namespace

void NameColors(bool (*find)(std::string_view name, Color& color),
                std::vector<std::string> (*names)()) {
  // Replaces what was set before; either function may be null, which turns off only its own part.
  findColor = find;
  colorNames = names;
}

}  // namespace engine
