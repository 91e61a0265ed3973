/*
 * Turns the constant rows written by the macros of Describe.h into the field and operation lists
 * of a type, and instantiates the common kinds once for all users.
 */
#include "engine/scene/Describe.h"

#include <algorithm>

#include "engine/base/Log.h"

namespace engine {

#define ENGINE_DEFINE_KIND(...) template const Kind& KindOf<__VA_ARGS__>();
ENGINE_COMMON_KINDS(ENGINE_DEFINE_KIND)

namespace detail {

void Add(std::vector<Field>& fields, std::initializer_list<FieldRow> rows) {
  for (const FieldRow& row : rows) {
    std::string_view name = row.name;
    if (name.ends_with('_')) name.remove_suffix(1);
    fields.push_back({name, &row.kind(), row.address});
  }
}

void Demand(std::vector<Field>& fields, std::initializer_list<std::string_view> names) {
  for (std::string_view name : names) {
    if (name.ends_with('_')) name.remove_suffix(1);
    // Searches what is listed so far, inherited fields included, so FIELDS has to stand before
    // MUST_HAVE in a DESCRIBE.
    const auto field = std::ranges::find(fields, name, &Field::name);
    if (field == fields.end())
      Log::Error(Text("MUST_HAVE(", name, ") of a class that doesn't list it in FIELDS"));
    else
      field->mustBeFilled = true;
  }
}

void Add(std::vector<Operation>& operations, std::initializer_list<OperationRow> rows) {
  for (const OperationRow& row : rows) {
    Operation operation{
        row.name, {}, row.result ? &row.result() : nullptr, row.invoke, row.isStatic};
    // The array ends with a null, so an operation without parameters adds nothing here.
    for (const GetKind* kind = row.parameters; *kind; ++kind)
      operation.parameters.push_back(&(*kind)());
    operations.push_back(std::move(operation));
  }
}

}  // namespace detail
}  // namespace engine
