/*
 * Turns text into typed values for the fields of one class, and back. A Reader strips comments,
 * takes the class from the first line that has words and matches later lines to its fields; the
 * values wait in `entries` until Apply writes them into an object of exactly that class. Capture
 * fills a set from an object instead, and WriteToFile writes a set in the form that the Reader
 * takes. All of them go by the member types of Value, which WithTypeOf compares with the type of a
 * field.
 */
#include "halvorn/core/profiles/TextDataSet.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <sstream>

#include "engine/base/File.h"
#include "engine/base/Kind.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/scene/Component.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"
#include "halvorn/core/Words.h"
#include "halvorn/util/objects/FrameworkUtility.h"

namespace halvorn {
namespace {

using Value = TextDataSet::Value;
using Tokens = std::vector<std::string>;

// ---- Values ------------------------------------------------------------------------------------

/// Calls `use` with the member type of Value that the field has, if it has one.
template <class Use>
void WithTypeOf(const Field& field, Use use) {
  auto test = [&]<class T>(T* type) {
    if (*field.kind->type != typeid(T)) return false;
    use(type);
    return true;
  };
  // Takes the member types out of Value, so a type added there is tried here without a change. The
  // pointers are null and carry nothing but a type. If none fits, `use` isn't called, and Get and
  // ParseField give monostate.
  auto any = [&]<class... T>(std::variant<std::monostate, T...>*) {
    (void)(test(static_cast<T*>(nullptr)) || ...);
  };
  any(static_cast<Value*>(nullptr));
}

Value Get(const Field& field, const Object& object) {
  Value value;
  WithTypeOf(field, [&]<class T>(T*) {
    value = *static_cast<const T*>(field.address(const_cast<Object*>(&object)));
  });
  return value;
}

// Does nothing when the value is of another type than the field, so an entry with monostate leaves
// the object as it is.
void Set(const Field& field, Object& object, const Value& value) {
  WithTypeOf(field, [&]<class T>(T*) {
    if (const T* it = std::get_if<T>(&value)) *static_cast<T*>(field.address(&object)) = *it;
  });
}

/// 1,000.5 becomes 1000.5. False where a comma stands for the point: 0,5 would be ten times that.
bool JoinGroups(std::string& text) {
  // Looked at before the loop takes commas out. After a leading 0 even three digits are no group:
  // 0,500 is refused, while 1,500 becomes 1500.
  const bool isBelowOne = text.starts_with("0,");
  for (std::size_t comma; (comma = text.find(',')) != text.npos; text.erase(comma, 1)) {
    // In 1,000.5 the comma is at 1 and the group ends at 5, which makes 3 digits. In 1,5 it makes
    // 1, and the text is refused. A comma with no digits after it is just dropped, so "1, 2, 3"
    // can be read.
    const std::size_t end = std::min(text.find_first_of(",.eE", comma + 1), text.size());
    const std::size_t digits = end - comma - 1;
    if (digits > 0 && (digits != 3 || isBelowOne)) return false;
  }
  return true;
}

// The whole word must be the number: 5m fails, and so do 2.5 and 1,000 for an int, because
// from_chars stops before the end. Numbers out of range fail too. After a failure `number` may
// have been changed already.
template <class Number>
bool Parse(std::string text, Number& number) {
  if (std::is_same_v<Number, float> && !JoinGroups(text)) return false;
  const auto firstDigit = text.find_first_not_of("+-");
  // Also catches an empty word and one of signs alone, where npos is greater than 1, so the index
  // below stays in range.
  if (firstDigit > 1) return false;                                                      // "+-5"
  if (std::isalpha(text[firstDigit]) && text.substr(firstDigit) != "inf") return false;  // "nan"
  // from_chars takes a minus but no plus, so a leading plus is stepped over.
  const char* begin = text.c_str() + text.starts_with('+');
  const char* end = text.c_str() + text.size();
  const auto [rest, error] = std::from_chars(begin, end, number);
  return error == std::errc() && rest == end;
}

template <class T>
constexpr std::size_t kFloatCount = 0;
template <>
constexpr std::size_t kFloatCount<float> = 1;
template <>
constexpr std::size_t kFloatCount<Vector2> = 2;
template <>
constexpr std::size_t kFloatCount<Vector3> = 3;
template <>
constexpr std::size_t kFloatCount<Vector4> = 4;

/// False when the words don't make a T.
template <class T>
bool ParseValue(const Tokens& words, T& value) {
  // The condition is kFloatCount<T> > 0. Vectors are filled like arrays of float, so their members
  // must lie in order and without gaps. The number of words isn't checked here; ParseField does
  // that first.
  if constexpr (kFloatCount < T >> 0) {
    auto* numbers = reinterpret_cast<float*>(&value);
    for (std::size_t i = 0; i < kFloatCount<T>; ++i)
      if (!Parse(words[i], numbers[i])) return false;
    return true;
  } else if constexpr (std::is_same_v<T, int>) {
    return Parse(words[0], value);
  } else {
    // "false" gives a false value and a true result; a word that is neither gives false for both.
    value = IsSameIgnoringCase(words[0], ParameterWords::kTrue);
    return value || IsSameIgnoringCase(words[0], ParameterWords::kFalse);
  }
}

// Puts one space between words, however many stood in the text, so a text value loses its runs of
// spaces.
std::string Join(const Tokens& words) {
  std::string text;
  for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
  return text;
}

std::string ToText(const Value& value) {
  return std::visit(
      []<class T>(const T& it) -> std::string {
        if constexpr (std::is_same_v<T, std::monostate>) {
          return "";
        } else if constexpr (kFloatCount<T> > 1) {
          std::string text;
          const auto* numbers = reinterpret_cast<const float*>(&it);
          for (std::size_t i = 0; i < kFloatCount<T>; ++i) text += Text(i ? " " : "", numbers[i]);
          return text;
        } else {
          return Text(it);
        }
      },
      value);
}

// ---- Reading -----------------------------------------------------------------------------------

/// Reads one text into a set, line by line.
class Reader {
 public:
  // The set must outlive the reader. Without `reports` the reading is the same, but nothing is
  // logged.
  Reader(TextDataSet& set, std::string_view source, bool reports)
      : set_(set), source_(source), reports_(reports) {}

  // Stops when the first line with words doesn't name a known class, since later lines couldn't be
  // matched to fields. A text without words gives true and leaves targetType as it was.
  bool Read(const std::string& text) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
      ++lineNumber_;
      std::istringstream words(StripComments(line));
      Tokens tokens;
      for (std::string word; words >> word;) tokens.push_back(word);
      if (!tokens.empty() && !ParseLine(std::move(tokens))) return false;
    }
    return true;
  }

 private:
  std::string StripComments(const std::string& line) {
    std::string rest;
    for (std::size_t i = 0; i < line.size(); ++i) {
      const std::string_view two = std::string_view(line).substr(i, 2);
      if (inComment_) {
        if (two != "*/") continue;
        inComment_ = false;
        ++i;
      } else if (two == "/*") {
        inComment_ = true;
        ++i;
      } else if (two == "//") {
        break;
      } else {
        rest += line[i];
      }
    }
    return rest;
  }

  // Gives false only while the class is unknown; after that, faults are reported and reading goes
  // on. A further type line is passed over, and its class isn't compared.
  bool ParseLine(Tokens words) {
    const std::string key = words[0];
    if (!set_.targetType) return ParseType(words);
    const Field* field = set_.targetType->FindField(key);
    if (field) {
      words.erase(words.begin());
      // Earlier entries for the field stay. The last one counts because Apply writes in order and
      // LastOf searches from the end.
      set_.entries.push_back({field, ParseField(*field, words)});
    } else if (key != ParameterWords::kType) {
      ReportUnknown(key);
    }
    return true;
  }

  bool ParseType(const Tokens& words) {
    if (words.size() != 2 || words[0] != ParameterWords::kType) {
      Error(Text("the text must begin with \"", ParameterWords::kType, " NameOfTheClass\""));
      return false;
    }
    set_.targetType = TypeInfo::Find(words[1]);
    if (!set_.targetType)
      Error(Text("there is no class ", words[1], Suggestion(words[1], Component::Info())));
    return set_.targetType;
  }

  Value ParseField(const Field& field, const Tokens& words) {
    Value value;
    WithTypeOf(field, [&]<class T>(T*) {
      if constexpr (std::is_same_v<T, std::string>) {
        value = Join(words);
      } else {
        T parsed{};
        // int and bool have a float count of 0 but take one word.
        const std::size_t count = std::max<std::size_t>(kFloatCount<T>, 1);
        if (words.size() != count)
          Error(Text(field.name, " takes ", count, count == 1 ? " value" : " values"));
        else if (!ParseValue(words, parsed))
          Error(Text(field.name, " can't be ", Join(words))), parsed = T{};
        // After a failure this is T{}, even if "1 2 x" had filled in two numbers before the third
        // failed.
        value = parsed;
      }
    });
    if (value.index() == 0) Error(Text(field.name, " can't be changed by a text"));
    return value;
  }

  // A field that has moved gets a warning with its new place: speed in a text for FirstPersonMotor
  // is found as FirstPersonMotor.speed and reported as speedScale. Its value isn't carried over.
  void ReportUnknown(const std::string& key) {
    const std::string_view type = set_.targetType->name;
    const auto& moved = *TextDataSet::relocatedFields;
    const auto found = moved.find(Text(type, ".", key));
    if (found == moved.end())
      Error(Text(type, " has no field ", key, Suggestion(key, set_.targetType->fields)));
    else
      Warning(Text(type, ".", key, " is now ", found->second.type, ".", found->second.field));
  }

  std::string Place(std::string_view message) const {
    return Text(source_, ", line ", lineNumber_, ": ", message);
  }
  void Error(std::string_view message) const {
    if (reports_) Log::Error(Place(message));
  }
  void Warning(std::string_view message) const {
    if (reports_) Log::Warning(Place(message));
  }

  TextDataSet& set_;
  const std::string source_;
  const bool reports_;
  int lineNumber_ = 0;
  bool inComment_ = false;
};

}  // namespace

bool TextDataSet::ReadFromAsset(const TextAsset& asset) {
  const std::string source = asset.Path().empty() ? asset.Name() : asset.Path() + ".txt";
  return Reader(*this, source, true).Read(asset.text);
}

bool TextDataSet::ReadFromResource(std::string_view name) {
  if (const auto asset = Resources::Load<TextAsset>(name)) return ReadFromAsset(*asset);
  Log::Error(Text("There is no text ", name));
  return false;
}

bool TextDataSet::ReadFromFile(const std::string& path) {
  if (const auto text = File::Read(path)) return Reader(*this, path, true).Read(*text);
  Log::Error(Text("There is no text ", path));
  return false;
}

// Reads the whole text into a set that is thrown away, with reports off, so faults in it go
// unlogged.
const TypeInfo* TextDataSet::TypeOfAsset(const TextAsset& asset) {
  TextDataSet set;
  Reader(set, "", false).Read(asset.text);
  return set.targetType;
}

const TypeInfo* TextDataSet::TypeOfFile(const std::string& path) {
  TextDataSet set;
  if (const auto text = File::Read(path)) Reader(set, "", false).Read(*text);
  return set.targetType;
}

// ---- Objects -----------------------------------------------------------------------------------

static std::string_view NameOf(const TypeInfo* type) { return type ? type->name : "nothing"; }

// Compares addresses of TypeInfo, so an object of a derived class is refused. So is any object
// while targetType is null.
bool TextDataSet::Apply(Ref<Object> target) const {
  if (!target || &target->Type() != targetType) {
    Log::Error(Text("Parameters for ", NameOf(targetType), " don't fit ",
                    NameOf(target ? &target->Type() : nullptr), ", in ",
                    FrameworkUtility::DescribeCallStack(1)),
               target.Get());
    return false;
  }
  // The component is told once, after the last value is in, so it doesn't react to a half-written
  // state.
  for (const Entry& entry : entries) Set(*entry.field, *target, entry.value);
  if (auto* component = dynamic_cast<Component*>(target.Get())) component->OnFieldsChanged();
  return true;
}

void TextDataSet::Capture(const Object& object) {
  targetType = &object.Type();
  entries.clear();
  for (const Field& field : targetType->fields)
    if (Value value = Get(field, object); value.index() != 0) entries.push_back({&field, value});
}

TextDataSet TextDataSet::FromObject(const Object& object) {
  TextDataSet set;
  set.Capture(object);
  return set;
}

// The result of reading needn't be asked for: if it fails, the new set has no class and Apply
// refuses. The set is returned either way.
TextDataSet TextDataSet::LoadAssetInto(Ref<Object> target, const TextAsset& asset) {
  TextDataSet set;
  set.ReadFromAsset(asset);
  set.Apply(target);
  return set;
}

TextDataSet TextDataSet::LoadResourceInto(Ref<Object> target, std::string_view name) {
  TextDataSet set;
  if (set.ReadFromResource(name)) set.Apply(target);
  return set;
}

bool TextDataSet::LoadFileInto(Ref<Object> target, const std::string& path) {
  TextDataSet set;
  return set.ReadFromFile(path) && set.Apply(target);
}

static const TextDataSet::Entry* LastOf(const std::vector<TextDataSet::Entry>& entries,
                                        std::string_view name) {
  const auto last = std::find_if(entries.rbegin(), entries.rend(),
                                 [&](const auto& entry) { return entry.field->name == name; });
  return last == entries.rend() ? nullptr : &*last;
}

const Value* TextDataSet::FindEntry(std::string_view name) const {
  const Entry* entry = LastOf(entries, name);
  return entry ? &entry->value : nullptr;
}

const Kind* TextDataSet::FindFieldType(std::string_view name) const {
  const Entry* entry = LastOf(entries, name);
  return entry ? entry->field->kind : nullptr;
}

// An entry stays if the class has the very same Field under that name; one from another class goes
// even if the names are equal. Names with Allowed or Free anywhere in them go too, and case
// matters: jumpAllowed would go, canFly would stay. Apply then accepts the set for objects of this
// class.
int TextDataSet::PruneEntries(const Object& object) {
  constexpr std::string_view kSwitchedByPlay[] = {"Allowed", "Free"};
  targetType = &object.Type();
  std::erase_if(entries, [&](const Entry& entry) {
    const std::string_view name = entry.field->name;
    return targetType->FindField(name) != entry.field ||
           std::any_of(std::begin(kSwitchedByPlay), std::end(kSwitchedByPlay),
                       [&](std::string_view words) { return name.find(words) != name.npos; });
  });
  return static_cast<int>(entries.size());
}

// ---- Writing -----------------------------------------------------------------------------------

static constexpr std::string_view kHeader =
    "// The values of a component, one field a line.\n"
    "// A profile needs only those that it changes;\n"
    "// the others can be deleted.\n";

std::string TextDataSet::WriteToFile(const std::string& path) const {
  if (std::filesystem::exists(path)) {
    const TypeInfo* other = TypeOfFile(path);
    const std::string file = std::filesystem::path(path).filename();
    if (other && other != targetType)
      return Text(file, " holds parameters of ", other->name, ", not of ", NameOf(targetType));
    return Text(file, " exists already");
  }
  std::string text = Text(kHeader, ParameterWords::kType, " ", NameOf(targetType), "\n");
  // An entry without a value becomes a comment, so the Reader passes over it. A text field that is
  // empty gets no line, so loading the file leaves that field alone.
  for (const auto& [field, value] : entries)
    if (value.index() == 0)
      text += Text("// ", field->name, " can't stand here: ", TypeName(*field->kind->type), "\n");
    else if (const std::string words = ToText(value); !words.empty())
      text += Text(field->name, " ", words, "\n");
  try {
    File::Write(path, text);
  } catch (const FileError& error) {
    return error.what();
  }
  return "";
}

std::string TextDataSet::WriteComponentToFile(const Object& object, const std::string& path) {
  return FromObject(object).WriteToFile(path);
}

std::string TextDataSet::WriteChangesToFile(const TextDataSet& baseline, const Object& object,
                                            const std::string& path, const TextDataSet* extra) {
  if (baseline.targetType != &object.Type())
    return Text("Parameters of ", NameOf(baseline.targetType), " can't be compared with those of ",
                object.Type().name);
  TextDataSet set = FromObject(object);
  // With acceleration 0.18 in both, the entry goes, unless `extra` names the field; the value
  // written is then the object's, not that of `extra`. A field that the baseline lacks stays.
  std::erase_if(set.entries, [&](const Entry& entry) {
    const Value* before = baseline.FindEntry(entry.field->name);
    return before && *before == entry.value && !(extra && extra->FindEntry(entry.field->name));
  });
  return set.WriteToFile(path);
}

}  // namespace halvorn
