#include "engine/services/CommandLine.h"

#include <algorithm>
#include <cctype>
#include <memory>
#include <stdexcept>
#include <utility>
#include <vector>

#include "engine/base/Kind.h"
#include "engine/base/Text.h"
#include "engine/base/TypeInfo.h"
#include "engine/scene/Component.h"
#include "engine/scene/Json.h"

namespace engine {
namespace {

[[noreturn]] void Refuse(const std::string& words) { throw std::runtime_error(words); }

/// Splits at spaces; quotes hold words together.
std::vector<std::string> Words(std::string_view line) {
  std::vector<std::string> words;
  bool quoted = false, open = false;
  for (const char letter : line) {
    if (letter == '"') {
      quoted = !quoted;
    } else if (!quoted && std::isspace(static_cast<unsigned char>(letter))) {
      open = false;
      continue;
    }
    if (!std::exchange(open, true)) words.emplace_back();
    if (letter != '"') words.back() += letter;
  }
  if (quoted) Refuse("A quote has no end");
  return words;
}

bool IsSame(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](unsigned char x, unsigned char y) {
    return std::tolower(x) == std::tolower(y);
  });
}

/// Something that a word may mean.
struct Meaning {
  const TypeInfo* type;
  const Operation* operation;  // or else:
  const Field* field;
  bool needsObject;

  std::string Name() const {
    return Text(type->name, ".", operation ? operation->name : field->name);
  }
};

/// Those that a class has itself; inherited ones belong to its base.
template <class Entry>
const Entry* FindOwn(const TypeInfo& type, std::vector<Entry> TypeInfo::*list,
                     std::string_view name) {
  const auto& all = type.*list;
  const std::size_t inherited = type.base ? (type.base->*list).size() : 0;
  for (std::size_t i = all.size(); i-- > inherited;)
    if (IsSame(all[i].name, name)) return &all[i];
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

Meaning Find(std::string_view word) {
  const std::size_t dot = word.find('.');
  const std::string_view name = word.substr(dot == word.npos ? 0 : dot + 1);
  std::vector<Meaning> meanings;
  for (const TypeInfo* type : TypeInfo::All()) {
    if (dot == word.npos) {
      Gather(*type, name, false, meanings);
    } else if (IsSame(type->name, word.substr(0, dot))) {
      for (const TypeInfo* each = type; each && meanings.empty(); each = each->base)
        Gather(*each, name, true, meanings);
      if (!meanings.empty()) meanings[0].type = type;
    }
  }
  if (meanings.empty()) Refuse(Text("There is no command ", word));
  // What needs no object comes first; the others are there by their class's name.
  if (std::any_of(meanings.begin(), meanings.end(),
                  [](const Meaning& meaning) { return !meaning.needsObject; }))
    std::erase_if(meanings, [](const Meaning& meaning) { return meaning.needsObject; });
  if (meanings.size() == 1) return meanings[0];
  std::string names;
  for (const Meaning& meaning : meanings) names += (names.empty() ? "" : ", ") + meaning.Name();
  Refuse(Text("Which one? ", names));
}

Component& FindObject(const TypeInfo& type) {
  for (const Ref<Component>& component : Object::FindObjectsOfType<Component>(true))
    if (component->Type().IsA(type)) return *component;
  Refuse(Text("There is no ", type.name, " in the scenes"));
}

/// A value whose kind is only known now.
struct Value {
  explicit Value(const Kind& kind) : kind(kind), data(kind.make(), kind.destroy) {}
  const Kind& kind;
  std::unique_ptr<void, void (*)(void*)> data;
};

bool IsOn(std::string_view word) {
  for (const char* yes : {"on", "true", "1"})
    if (IsSame(word, yes)) return true;
  for (const char* no : {"off", "false", "0"})
    if (IsSame(word, no)) return false;
  Refuse(Text("Expected on or off, not ", word));
}

Json Spell(const std::string& word, Kind::Shape shape) {
  const bool isRow = shape == Kind::kFloats || shape == Kind::kIntegers || shape == Kind::kList;
  switch (shape) {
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
    return Json::Parse(isRow ? Text("[", word, "]") : word);
  } catch (const JsonError&) {
    Refuse(Text("Can't make sense of ", word));
  }
}

void Read(const std::string& word, const Kind& kind, void* value) {
  Json json = Spell(word, kind.shape);
  json.line = 0;  // there is only one
  JsonReader().Read(json, kind, value);
}

std::string Write(const Kind& kind, const void* value) {
  if (kind.shape == Kind::kText) return *static_cast<const std::string*>(value);
  return ToJson(kind, value).ToText(false);
}

std::string Call(const Meaning& meaning, const std::vector<std::string>& words) {
  const Operation& operation = *meaning.operation;
  if (words.size() - 1 != operation.parameters.size())
    Refuse(Text(meaning.Name(), " wants ", operation.parameters.size(), " arguments"));
  std::vector<Value> values;
  std::vector<void*> arguments;
  for (std::size_t i = 0; i < operation.parameters.size(); ++i) {
    if (!operation.parameters[i]->make) Refuse(Text(meaning.Name(), " can't be called by hand"));
    values.emplace_back(*operation.parameters[i]);
    arguments.push_back(values.back().data.get());
    Read(words[i + 1], *operation.parameters[i], arguments.back());
  }
  static Component nobody;  // whom the operation does not need
  Object& self = meaning.needsObject ? FindObject(*meaning.type) : nobody;
  if (!operation.result || !operation.result->make) {
    operation.invoke(self, arguments.data(), nullptr);
    return {};
  }
  const Value result(*operation.result);
  operation.invoke(self, arguments.data(), result.data.get());
  return Write(result.kind, result.data.get());
}

}  // namespace

std::string RunCommand(std::string_view line) {
  const std::vector<std::string> words = Words(line);
  if (words.empty()) return {};
  const Meaning meaning = Find(words[0]);
  if (meaning.operation) return Call(meaning, words);

  if (words.size() > 2) Refuse(Text(meaning.Name(), " wants one value"));
  Component* owner = meaning.needsObject ? &FindObject(*meaning.type) : nullptr;
  void* value = meaning.field->address(static_cast<Object*>(owner));
  if (words.size() == 2) {
    Read(words[1], *meaning.field->kind, value);
    if (owner) owner->OnFieldsChanged();
  }
  return Text(meaning.Name(), " = ", Write(*meaning.field->kind, value));
}

}  // namespace engine
