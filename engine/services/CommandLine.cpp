/*
 * Turns a line of text into a call or a field access by means of the registered type descriptions.
 * RunCommand splits the line, Find resolves the first word to a single Meaning, and then either
 * Call turns the other words into arguments, or one further word is read into the field. Values
 * pass through Json on the way in, and the kind of the target decides how a word is spelled.
 * Completion and search walk the same descriptions, and Find draws on completion for its
 * suggestions.
 */
#include "engine/services/CommandLine.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <memory>
#include <stdexcept>
#include <utility>
#include <vector>

#include "engine/base/Kind.h"
#include "engine/base/Text.h"
#include "engine/base/TypeInfo.h"
#include "engine/scene/Component.h"
#include "engine/scene/Json.h"
#include "engine/scene/Suggestion.h"
#include "engine/scene/Transform.h"

namespace engine {
namespace {

[[noreturn]] void Refuse(const std::string& words) { throw std::runtime_error(words); }

/// Splits at spaces; quotes hold words together. Lists and records keep theirs.
std::vector<std::string> Words(std::string_view line) {
  std::vector<std::string> words;
  // `open` tells that the last word still takes letters. `isJson` tells that this word began with
  // a bracket or brace, so its quotes are kept for the parser.
  bool quoted = false, open = false, isJson = false;
  for (const char letter : line) {
    if (letter == '"') {
      quoted = !quoted;
    } else if (!quoted && std::isspace(static_cast<unsigned char>(letter))) {
      open = false;
      continue;
    }
    // A quote opens a word as well, so `""` gives an empty argument rather than none. Brackets
    // don't hold words together: `[1,2]` is one word, but `[1, 2]` is two.
    if (!std::exchange(open, true)) {
      words.emplace_back();
      isJson = letter == '[' || letter == '{';
    }
    if (letter != '"' || isJson) words.back() += letter;
  }
  if (quoted) Refuse("A quote has no end");
  return words;
}

/// Something that a word may mean.
struct Meaning {
  const TypeInfo* type;
  const Operation* operation;  // or else:
  const Field* field;
  bool needsObject;
  // A view into the text given to Find, which has to outlive the Meaning.
  std::string_view place = {};  ///< the name of the object that is meant; empty for any

  std::string Name() const {
    return Text(type->name, ".", operation ? operation->name : field->name);
  }
};

/// Those that a class has itself; inherited ones belong to its base.
template <class Entry>
const Entry* FindOwn(const TypeInfo& type, std::vector<Entry> TypeInfo::*list,
                     std::string_view name) {
  // This counts on a class's list beginning with the entries of its base. With 5 entries of which
  // 3 are inherited, it looks at index 4, then 3, and stops.
  const auto& all = type.*list;
  const std::size_t inherited = type.base ? (type.base->*list).size() : 0;
  for (std::size_t i = all.size(); i-- > inherited;)
    if (IsSameIgnoringCase(all[i].name, name)) return &all[i];
  return nullptr;
}

void Gather(const TypeInfo& type, std::string_view name, bool named,
            std::vector<Meaning>& meanings) {
  if (const Operation* operation = FindOwn(type, &TypeInfo::operations, name))
    meanings.push_back({&type, operation, nullptr, !operation->isStatic});
  if (const Field* field = FindOwn(type, &TypeInfo::statics, name))
    meanings.push_back({&type, nullptr, field, false});
  // Every component has fields, so these want their class named.
  if (named)
    if (const Field* field = FindOwn(type, &TypeInfo::fields, name))
      meanings.push_back({&type, nullptr, field, true});
}

/// "Gate:Lantern" as "Gate" and "Lantern".
std::pair<std::string_view, std::string_view> SplitPlace(std::string_view word) {
  // Only the first colon splits. Without one the place stays empty, and StandsAt then accepts any
  // object.
  const std::size_t colon = word.find(':');
  if (colon == word.npos) return {{}, word};
  return {word.substr(0, colon), word.substr(colon + 1)};
}

Meaning Find(std::string_view whole) {
  const auto [place, word] = SplitPlace(whole);
  const std::size_t dot = word.find('.');
  const std::string_view name = word.substr(dot == word.npos ? 0 : dot + 1);
  std::vector<Meaning> meanings;
  for (const TypeInfo* type : TypeInfo::All()) {
    // A bare name is looked up among what each class has itself, so an inherited operation isn't
    // found again in every derived class and taken for ambiguous.
    if (dot == word.npos) {
      Gather(*type, name, false, meanings);
    } else if (IsSameIgnoringCase(type->name, word.substr(0, dot))) {
      // The nearest class in the chain that knows the name wins, which lets a derived class hide
      // an entry of its base. The type is then set back to the class that was typed; otherwise
      // FindObject would accept any object of the base that declares the entry.
      for (const TypeInfo* each = type; each && meanings.empty(); each = each->base)
        Gather(*each, name, true, meanings);
      if (!meanings.empty()) meanings[0].type = type;
    }
  }
  // The candidates for a suggestion come from completing the word up to its dot, as `Lantern.` for
  // `Lantern.color`, or just its first letter when it has no dot.
  if (meanings.empty())
    Refuse(Text("There is no command ", word,
                Suggestion(word, CompleteCommand(word.substr(0, dot == word.npos ? 0 : dot + 1)))));
  // What needs no object comes first; the others are there by their class's name.
  if (std::any_of(meanings.begin(), meanings.end(),
                  [](const Meaning& meaning) { return !meaning.needsObject; }))
    std::erase_if(meanings, [](const Meaning& meaning) { return meaning.needsObject; });
  // Setting the place on the first is enough, since more than one meaning ends in the question
  // below.
  meanings[0].place = place;
  if (meanings.size() == 1) return meanings[0];
  std::string names;
  for (const Meaning& meaning : meanings) names += (names.empty() ? "" : ", ") + meaning.Name();
  Refuse(Text("Which one? ", names));
}

// Climbs from the component's own object through its parents, so `Gate:Lantern` also finds a
// Lantern deep below Gate. An object named `Gate(Clone)` answers to `Gate` too.
bool StandsAt(const Component& component, std::string_view place) {
  if (place.empty()) return true;
  for (const Transform* at = component.transform; at; at = at->Parent().Get())
    if (IsSameIgnoringCase(at->Name(), place) ||
        IsSameIgnoringCase(at->Name(), Text(place, "(Clone)")))
      return true;
  return false;
}

// The first match that is active ends the search. The first inactive one is only remembered, and
// serves when no active one turns up.
Component& FindObject(const TypeInfo& type, std::string_view place) {
  Component* found = nullptr;
  for (const Ref<Component>& component : Object::FindObjectsOfType<Component>(true)) {
    if (!component->Type().IsA(type) || !StandsAt(*component, place)) continue;
    if (component->gameObject->activeInHierarchy()) return *component;
    if (!found) found = component.Get();
  }
  if (found) return *found;
  Refuse(place.empty() ? Text("There is no ", type.name, " in the scenes")
                       : Text("There is no ", type.name, " on an object called ", place));
}

/// A value whose kind is only known now.
struct Value {
  // The kind must have a `make`, which Call checks beforehand. Pairing it with `destroy` frees the
  // value even when reading or invoking throws.
  explicit Value(const Kind& kind) : kind(kind), data(kind.make(), kind.destroy) {}
  const Kind& kind;
  std::unique_ptr<void, void (*)(void*)> data;
};

bool IsOn(std::string_view word) {
  for (const char* yes : {"on", "true", "1"})
    if (IsSameIgnoringCase(word, yes)) return true;
  for (const char* no : {"off", "false", "0"})
    if (IsSameIgnoringCase(word, no)) return false;
  // Any other word is an error, so a typing mistake is not taken for off.
  Refuse(Text("Expected on or off, not ", word));
}

/// How many brackets a value of this kind begins with.
int DepthOf(const Kind& kind) {
  // A list of kFloats has depth 2, a single kFloats has 1 and a plain number 0. Spell compares
  // this with the brackets that were typed.
  if (kind.shape == Kind::kList) return 1 + DepthOf(*kind.element);
  return kind.shape == Kind::kFloats || kind.shape == Kind::kIntegers;
}

bool IsRowOfWords(const Kind& kind) {
  if (kind.shape != Kind::kList) return false;
  const Kind::Shape shape = kind.element->shape;
  return shape == Kind::kText || shape == Kind::kEnum || shape == Kind::kReference;
}

/// A list that is typed by hand needs no quotes.
Json SpellWords(std::string_view row) {
  // `a,b` and `[a,b]` give the same two words. An empty row gives an empty list, `a,,b` keeps an
  // empty word in the middle, and a comma at the end adds nothing.
  if (row.starts_with('[') && row.ends_with(']')) row = row.substr(1, row.size() - 2);
  std::vector<Json> words;
  while (!row.empty()) {
    const std::size_t end = std::min(row.find(','), row.size());
    words.emplace_back(std::string(row.substr(0, end)));
    row.remove_prefix(std::min(end + 1, row.size()));
  }
  return Json::List(std::move(words));
}

/// A row may be typed as it is printed, or without its outer brackets.
Json Spell(const std::string& word, const Kind& kind) {
  // A quote in the row means that it is proper JSON and goes to the parser, which allows a comma
  // within a name.
  if (IsRowOfWords(kind) && word.find('"') == word.npos) return SpellWords(word);
  const int depth = DepthOf(kind);
  // At depth 2, `[1,2],[3,4]` begins with one bracket instead of two and gets an outer pair, while
  // `[[1,2],[3,4]]` stays as it is. `[]` is exempt, as it would otherwise become a list with an
  // empty list in it.
  const bool isBare = depth > 0 && word != "[]" && !word.starts_with(std::string(depth, '['));
  switch (kind.shape) {
    case Kind::kBool:
      return IsOn(word);
    case Kind::kText:
    case Kind::kEnum:
    case Kind::kReference:
      return word;
    default:
      break;
  }
  try {
    return Json::Parse(isBare ? Text("[", word, "]") : word);
  } catch (const JsonError&) {
    if (depth == 0) return word;  // as Infinity, or the name of a colour
    Refuse(Text("Can't make sense of ", word));
  }
}

void Read(const std::string& word, const Kind& kind, void* value) {
  Json json = Spell(word, kind);
  json.line = 0;  // there is only one
  JsonReader().Read(json, kind, value);
}

std::string Write(const Kind& kind, const void* value) {
  // A text is printed bare, without passing through Json.
  if (kind.shape == Kind::kText) return *static_cast<const std::string*>(value);
  return ToJson(kind, value).ToText(false);
}

/// How one would write a value of this kind.
std::string_view WordFor(const Kind& kind) {
  switch (kind.shape) {
    case Kind::kBool:
      return "on|off";
    case Kind::kInteger:
    case Kind::kNumber:
      return "number";
    case Kind::kEnum:
    case Kind::kText:
      return "word";
    case Kind::kFloats:
    case Kind::kIntegers:
    case Kind::kList:
      return IsRowOfWords(kind) ? "word,word" : "1,2,3";
    default:
      return "name";
  }
}

// Each word brings its own leading space, so the result can directly follow a name or a colon, and
// is empty when there are no parameters.
std::string WordsFor(const Operation& operation) {
  std::string words;
  for (const Kind* parameter : operation.parameters) words += Text(" ", WordFor(*parameter));
  return words;
}

std::string Call(const Meaning& meaning, const std::vector<std::string>& words) {
  const Operation& operation = *meaning.operation;
  const std::size_t count = operation.parameters.size();
  // The first word is the command itself and doesn't count as an argument.
  if (words.size() - 1 != count)
    Refuse(Text(meaning.Name(), " wants ", count, count == 1 ? " argument" : " arguments",
                count ? ":" : "", WordsFor(operation)));
  std::vector<Value> values;
  std::vector<void*> arguments;
  for (std::size_t i = 0; i < operation.parameters.size(); ++i) {
    if (!operation.parameters[i]->make) Refuse(Text(meaning.Name(), " can't be called by hand"));
    values.emplace_back(*operation.parameters[i]);
    // The pointer stays valid while `values` grows, because moving a Value hands over its
    // allocation and leaves the data where it is. All arguments are read before the invocation, so
    // a word that makes no sense stops the command before anything is called.
    arguments.push_back(values.back().data.get());
    Read(words[i + 1], *operation.parameters[i], arguments.back());
  }
  static Component nobody;  // whom the operation does not need
  Object& self = meaning.needsObject ? FindObject(*meaning.type, meaning.place) : nobody;
  // An operation without a result, or with one that can't be made, gets null for it and prints
  // nothing.
  if (!operation.result || !operation.result->make) {
    operation.invoke(self, arguments.data(), nullptr);
    return {};
  }
  const Value result(*operation.result);
  operation.invoke(self, arguments.data(), result.data.get());
  return Write(result.kind, result.data.get());
}

/// Calls `use` with each operation and value that needs no object, under the name that is enough
/// for it. The others answer to data; who builds rarely calls them by hand.
template <class Use>
void ForEachCommand(Use use) {
  std::map<std::string_view, int> classes;  // that have one of this name
  const auto each = [](auto visit) {
    for (const TypeInfo* type : TypeInfo::All()) {
      const TypeInfo* base = type->base;
      // Begins behind the inherited entries, as FindOwn does, so that each is visited with the
      // class that declares it.
      for (std::size_t i = base ? base->operations.size() : 0; i < type->operations.size(); ++i)
        if (type->operations[i].isStatic)
          visit(Meaning{type, &type->operations[i], nullptr, false});
      for (std::size_t i = base ? base->statics.size() : 0; i < type->statics.size(); ++i)
        visit(Meaning{type, nullptr, &type->statics[i], false});
    }
  };
  const auto nameOf = [](const Meaning& it) -> std::string_view {
    return it.operation ? it.operation->name : it.field->name;
  };
  // The names can't be settled in one walk, since a later class may have the same one. The first
  // walk counts; the second gives `SetFloor` when one class has it, and `CheatCommands.SetFloor`
  // when several do.
  each([&](const Meaning& it) { ++classes[nameOf(it)]; });
  each([&](const Meaning& it) {
    use(it, classes[nameOf(it)] > 1 ? it.Name() : std::string(nameOf(it)));
  });
}

bool BeginsWith(std::string_view text, std::string_view begin) {
  return text.size() >= begin.size() && IsSameIgnoringCase(text.substr(0, begin.size()), begin);
}

}  // namespace

std::vector<std::string> CompleteCommand(std::string_view whole) {
  const auto split = SplitPlace(whole);
  const std::string_view place = split.first, begin = split.second;
  // The place is put back in front of each name, because the caller replaces the whole typed text
  // with the result.
  const std::string before = place.empty() ? "" : Text(place, ":");
  std::vector<std::string> names;
  const auto offer = [&](const std::string& name) {
    if (BeginsWith(name, begin)) names.push_back(before + name);
  };
  const std::size_t dot = begin.find('.');
  // Before a dot, commands that need no object are offered only without a place. Component classes
  // come with a trailing dot, as their members have to follow, and only once a letter is typed, so
  // an empty line doesn't list them all.
  if (dot == begin.npos) {
    if (place.empty())
      ForEachCommand([&](const Meaning&, const std::string& name) { offer(name); });
    for (const TypeInfo* type : TypeInfo::All())
      if (type->IsA(Component::Info()) && !begin.empty()) offer(Text(type->name, "."));
  } else {
    for (const TypeInfo* type : TypeInfo::All()) {
      if (!IsSameIgnoringCase(type->name, begin.substr(0, dot))) continue;
      // Inherited entries are offered here too, since Find follows the bases when the class is
      // named.
      for (const Field& field : type->fields) offer(Text(type->name, ".", field.name));
      for (const Field& field : type->statics) offer(Text(type->name, ".", field.name));
      for (const Operation& it : type->operations) offer(Text(type->name, ".", it.name));
    }
  }
  // A name can turn up twice, for instance when a class redeclares an entry of its base. Sorting
  // brings equal names together, which std::unique needs.
  std::sort(names.begin(), names.end());
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

std::vector<std::string> FindCommands(std::string_view letters) {
  std::vector<std::string> found;
  ForEachCommand([&](const Meaning& it, std::string line) {
    // Tries the letters at each position, so `door` finds `OpenDoor`, and no letters at all fit
    // everything. The parameters are appended afterwards and thus never match.
    bool fits = false;
    for (std::size_t i = 0; i + letters.size() <= line.size() && !fits; ++i)
      fits = BeginsWith(std::string_view(line).substr(i), letters);
    if (!fits) return;
    if (it.field) line += Text(" ", WordFor(*it.field->kind));
    if (it.operation) line += WordsFor(*it.operation);
    found.push_back(std::move(line));
  });
  std::sort(found.begin(), found.end());
  return found;
}

Component& FindByClass(std::string_view whole) {
  const auto [place, name] = SplitPlace(whole);
  for (const TypeInfo* type : TypeInfo::All())
    if (IsSameIgnoringCase(type->name, name) && type->IsA(Component::Info()))
      return FindObject(*type, place);
  Refuse(Text("There is no class ", name, Suggestion(name, Component::Info())));
}

std::string RunCommand(std::string_view line) {
  const std::vector<std::string> words = Words(line);
  if (words.empty()) return {};
  const Meaning meaning = Find(words[0]);
  if (meaning.operation) return Call(meaning, words);

  if (words.size() > 2)
    Refuse(Text(meaning.Name(), " wants one value: ", WordFor(*meaning.field->kind)));
  // A static has no owner, so its address is asked for with null. A field's address lies within
  // the object found here.
  Component* owner = meaning.needsObject ? &FindObject(*meaning.type, meaning.place) : nullptr;
  void* value = meaning.field->address(static_cast<Object*>(owner));
  // OnFieldsChanged comes after the value is in place, and is not called when Read throws.
  const auto set = [&] {
    Read(words[1], *meaning.field->kind, value);
    if (owner) owner->OnFieldsChanged();
  };
  // Only fields of an object go through fieldSetting, which needs an owner to report. The line
  // printed below is read back from the field, so it shows what was stored rather than what was
  // typed.
  if (words.size() == 2) owner ? fieldSetting(*owner, *meaning.field, set) : set();
  return Text(meaning.Name(), " = ", Write(*meaning.field->kind, value));
}

}  // namespace engine
