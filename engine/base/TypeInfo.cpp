/*
 * Keeps the tables in which classes, records and enums are looked up by name or type while the
 * program runs. The enrolling functions and OtherTypeNames fill them. Classes and records are
 * enrolled with a function that makes their description, which is called when a lookup needs it.
 */
#include "engine/base/TypeInfo.h"

#include <atomic>
#include <map>
#include <mutex>
#include <typeindex>

#include "engine/base/Kind.h"
#include "engine/base/Log.h"
#include "engine/base/TypeNames.h"

namespace engine {
namespace {

// Filled by the statics of every library, in any order, and outliving them.
template <class Key, class Value>
std::map<Key, Value>& Table() {
  // Each pair of Key and Value types has a table of its own, so two uses with the same pair would
  // share one.
  static auto* table = new std::map<Key, Value>;
  return *table;
}

using InfoMaker = const TypeInfo& (*)();
struct RecordFields {
  std::vector<Field> (*make)();
  std::vector<Field> fields;  ///< empty until they are asked for
};

}  // namespace

bool TypeInfo::IsA(const TypeInfo& other) const {
  for (const TypeInfo* type = this; type; type = type->base)
    if (type == &other) return true;
  return false;
}

const Field* TypeInfo::FindField(std::string_view name) const {
  // Goes backwards, so that of several fields with one name the last wins.
  for (auto field = fields.rbegin(); field != fields.rend(); ++field)
    if (field->name == name) return &*field;
  return nullptr;
}

const Operation* TypeInfo::FindOperation(std::string_view name) const {
  for (auto operation = operations.rbegin(); operation != operations.rend(); ++operation)
    if (operation->name == name) return &*operation;
  return nullptr;
}

OtherTypeNames::OtherTypeNames(
    std::initializer_list<std::pair<std::string_view, std::string_view>> names) {
  // A name that is already there keeps its first meaning. The views are stored as they are, so
  // their characters must live as long as the table.
  Table<std::string_view, std::string_view>().insert(names.begin(), names.end());
}

std::vector<std::string_view> OtherTypeNames::All() {
  std::vector<std::string_view> all;
  for (const auto& [other, own] : Table<std::string_view, std::string_view>()) all.push_back(other);
  return all;
}

const TypeInfo* TypeInfo::Find(std::string_view name) {
  const auto& others = Table<std::string_view, std::string_view>();
  // Replaced once only: the new name is not looked up among the others again. An other name goes
  // before a class that is enrolled under the same one.
  if (const auto other = others.find(name); other != others.end()) name = other->second;
  auto& table = Table<std::string_view, InfoMaker>();
  const auto found = table.find(name);
  return found == table.end() ? nullptr : &found->second();
}

std::vector<const TypeInfo*> TypeInfo::All() {
  std::vector<const TypeInfo*> all;
  for (const auto& [name, info] : Table<std::string_view, InfoMaker>()) all.push_back(&info());
  return all;
}

bool TypeInfo::Enrol(std::string_view name, const TypeInfo& (*info)()) {
  // The first class keeps the name; emplace leaves the table as it was when the name is taken.
  const bool isNew = Table<std::string_view, InfoMaker>().emplace(name, info).second;
  if (!isNew) Log::Error(Text("Two classes are named ", name, "; DESCRIBE_AS tells them apart"));
  return isNew;
}

const std::vector<Field>& Kind::Fields() const {
  static const std::vector<Field> none;
  static std::mutex making;
  // Files are written, and records described, on several threads at once.
  const std::atomic_ref known(fields_);
  // Pairs with the release below: whoever sees the pointer also sees the finished list, without
  // taking the lock.
  if (const auto* fields = known.load(std::memory_order_acquire)) return *fields;

  const std::lock_guard guard(making);
  auto& table = Table<std::type_index, RecordFields>();
  const auto found = table.find(*type);
  // A type without a record gets the empty list, which is remembered as well, so a record enrolled
  // after that stays unseen by this Kind.
  const std::vector<Field>* fields = &none;
  if (found != table.end()) {
    RecordFields& record = found->second;
    // Runs under the lock, so make() must not call Fields() on a Kind whose list is not yet known.
    // The address taken below stays valid because a map doesn't move its entries.
    if (record.fields.empty()) record.fields = record.make();
    fields = &record.fields;
  }
  known.store(fields, std::memory_order_release);
  return *fields;
}

void EnrolRecord(const std::type_info& type, std::vector<Field> (*fields)()) {
  Table<std::type_index, RecordFields>().emplace(type, RecordFields{fields, {}});
}

const std::vector<EnumName>& EnumNames(const std::type_info& type) {
  static const std::vector<EnumName> none;
  const auto& table = Table<std::type_index, std::vector<EnumName>>();
  const auto found = table.find(type);  // adds nothing: files are read on several threads at once
  return found == table.end() ? none : found->second;
}

void EnrolEnum(const std::type_info& type, std::vector<EnumName> names) {
  // The first list for a type stays; a later one is dropped.
  Table<std::type_index, std::vector<EnumName>>().emplace(type, std::move(names));
}

}  // namespace engine
