/*
 * Finds colours by name and exchanges them everywhere when another key comes into use. A name is
 * looked up in the key first and then among the palette's common colours. UseKey switches the key,
 * has Since work out which old colour becomes which new one, and sends that exchange through the
 * fields of assets and components, while meshes are repainted by a call of their own. Classes with
 * colours in a form of their own register a visit through PaintsIn, and KeptColor catches up on
 * exchanges when it is asked.
 */
#include "engine/graphics/surfaces/Palette.h"

#include <algorithm>
#include <set>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Log.h"
#include "engine/base/Static.h"
#include "engine/graphics/shapes/recipes/MeshRecipe.h"
#include "engine/graphics/surfaces/Material.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Component.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Json.h"
#include "engine/scene/Life.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"

namespace engine {

DESCRIBE(Palette, FIELDS(colors, keys))

namespace {

// Empty while no key is in use; lookups then end up at the palette's `colors`.
Static<std::string> currentKey;
Static<Ref<Object>> keyUser;
Static<bool> isKeyBorrowed;  ///< and goes with its user
Static<Ref<Palette>> inUse;  ///< looked up once: each colour of each mesh asks for it

bool FindNamedIn(const std::string& keyName, std::string_view name, Color& color) {
  // A load that gave nothing is tried again at the next lookup, since only a palette that was
  // found stays here.
  if (!*inUse) *inUse = Resources::Load<Palette>("Palette");
  const Palette* palette = inUse->Get();
  if (!palette)
    return Resources::IsBroken("Palette", typeid(Palette));  // else all would be told of
  const auto key = palette->keys.find(keyName);
  // The key comes first and needs to name only what it changes. A text in it that can't be read as
  // a colour counts as missing, so the common colour steps in.
  for (const auto* colors : {key != palette->keys.end() ? &key->second : nullptr, &palette->colors})
    if (colors)
      if (const auto found = colors->find(std::string(name));
          found != colors->end() && Color::TryParse(found->second.c_str(), color))
        return true;
  return false;
}
bool FindNamed(std::string_view name, Color& color) {
  return FindNamedIn(*currentKey, name, color);
}
template <class T>
std::vector<std::string> NamesIn(const std::map<std::string, T>& map) {
  std::vector<std::string> names;
  for (const auto& [name, value] : map) names.push_back(name);
  return names;
}

std::vector<std::string> NamesInUse() {
  // Loads nothing by itself: until a lookup has brought the palette in, there are no names.
  return *inUse ? NamesIn((*inUse)->colors) : std::vector<std::string>();
}
AT_START(NameColors(&FindNamed, &NamesInUse));

// ---- Exchanging colours

using Visit = void (*)(const Palette::Exchange&, void*);
auto& Visits() {
  // Made at the first call, so classes can register in whatever order they start, and never
  // deleted.
  static auto* visits = new std::unordered_map<std::type_index, Visit>;
  return *visits;
}

/// False when there are none in such a value.
bool Repaint(const Palette::Exchange& exchange, const Kind& kind, void* value) {
  // A registered visit goes before the fields: the value is handed over whole and not taken apart
  // any further.
  if (const auto visit = Visits().find(*kind.type); visit != Visits().end()) {
    visit->second(exchange, value);
    return true;
  }
  // True means that there are colours in it, not that one of them has changed.
  bool may = false;
  if (kind.shape == Kind::kRecord)
    for (const Field& field : kind.Fields())
      may |= Repaint(exchange, *field.kind, field.address(value));
  if (kind.shape == Kind::kList)
    for (std::size_t i = 0; i < kind.listSize(value); ++i)
      if (!(may = Repaint(exchange, *kind.element, kind.listAt(value, i)))) break;
  return may;
}

bool MayHoldColors(const Kind& kind, std::set<const Kind*>& seen) {
  if (!seen.insert(&kind).second) return false;  // a record that holds others of its kind
  // Looks at kinds alone and never at a value, so that one answer serves all objects of a class. A
  // list counts even while it is empty.
  if (Visits().contains(*kind.type)) return true;
  if (kind.shape == Kind::kList) return MayHoldColors(*kind.element, seen);
  return kind.shape == Kind::kRecord && std::ranges::any_of(kind.Fields(), [&](const Field& field) {
           return MayHoldColors(*field.kind, seen);
         });
}

/// Most classes have no colours.
const std::vector<const Field*>& ColoredFields(const TypeInfo& type) {
  // Filled at the first question about a class. Each field starts with its own `seen`, or a second
  // field of the same kind would be taken for one without colours. The reference returned stays
  // good, as an unordered_map doesn't move its elements when it grows.
  static std::unordered_map<const TypeInfo*, std::vector<const Field*>> known;
  const auto [found, isNew] = known.try_emplace(&type);
  if (isNew && !type.IsA(Texture::Info()))  // a picture stays as it is, painted or not
    for (const Field& field : type.fields)
      if (std::set<const Kind*> seen; MayHoldColors(*field.kind, seen))
        found->second.push_back(&field);
  return found->second;
}

void Repaint(const Palette::Exchange& exchange, Object& object) {
  const TypeInfo& type = object.Type();
  bool may = false;
  for (const Field* field : ColoredFields(type))
    may |= Repaint(exchange, *field->kind, field->address(&object));
  // Components are told whenever they have colours, even if none of them was in the exchange.
  if (may)
    if (auto* component = dynamic_cast<Component*>(&object)) component->OnFieldsChanged();
  if (type.IsA(Material::Info())) {
    auto* material = static_cast<Material*>(&object);
    // A copy, because SetColor below changes the material's state, or replaces it, while the
    // entries are being walked through.
    const MaterialPropertyBlock values = material->State().values;
    for (const MaterialPropertyBlock::Entry& entry : values.Entries()) {
      // Only what was set as a colour is exchanged; a plain vector with the same numbers stays.
      if (entry.type != MaterialPropertyBlock::kColor) continue;
      const PropertyId name(entry.id);
      Color color = values.GetColor(name);
      Palette::Apply(exchange, color);
      material->SetColor(name, color);
    }
  }
}

/// Of tens of thousands of components some hundreds are.
bool IsColored(Component* component) { return !ColoredFields(component->Type()).empty(); }

void VisitColor(const Palette::Exchange& exchange, Color& color) {
  Palette::Apply(exchange, color);
}
void VisitGradient(const Palette::Exchange& exchange, Gradient& gradient) {
  for (Gradient::ColorKey& key : gradient.colorKeys) Palette::Apply(exchange, key.color);
}
AT_START(Palette::PaintsIn<Color, &VisitColor>());

// Reads and writes like any Color, but has no visit registered under its own type. That is what
// keeps it out of the exchanges.
void ReadOwnColor(JsonReader& reader, const Json& from, OwnColor& color) {
  reader.Read(from, static_cast<Color&>(color));
}
Json WriteOwnColor(const OwnColor& color) { return ToJson(KindOf<Color>(), &color); }
AT_START(SpellAs<OwnColor, &ReadOwnColor, &WriteOwnColor>());
AT_START(Palette::PaintsIn<Gradient, &VisitGradient>());

}  // namespace

bool Palette::Has(std::string_view name) {
  Color color;
  // The text is tried as a colour by itself first, so only what can't be read as one is looked for
  // in the palette.
  return Color::TryParse(std::string(name).c_str(), color) || FindNamed(name, color);
}

Color Palette::Find(std::string_view name, const Asset* user) {
  Color color = Color::White;
  if (Color::TryParse(std::string(name).c_str(), color) || FindNamed(name, color)) return color;
  const std::vector<std::string> names = NamesInUse();
  if (std::ranges::count(names, name)) return color;  // a broken one, as was told when it was read
  const std::string fault =
      Text("No colour named \"", name, "\" in the palette", Suggestion(name, names));
  // With a user the fault is told as that asset's; without one it can only go to the log.
  if (user)
    Resources::TellFault(*user, name, fault);
  else
    Log::Error(fault);
  return color;
}

void Palette::OnLoaded() {
  // Names in a key must also stand in `colors`, because Since walks through those alone: a name
  // that only a key has would never be exchanged. For `colors` itself this second test can't fail.
  const auto check = [&](const std::map<std::string, std::string>& some, std::string_view where) {
    for (const auto& [name, text] : some) {
      Color color;
      if (!Color::TryParse(text.c_str(), color))
        Resources::TellFault(*this, text,
                             Text(where, '"', name, "\": \"", text, "\" is not \"#RRGGBB\""));
      if (!colors.contains(name))
        Resources::TellFault(
            *this, name,
            Text(where, "No colour is named \"", name, '"', Suggestion(name, NamesIn(colors))));
    }
  };
  check(colors, "");
  for (const auto& [key, some] : keys) check(some, Text("key \"", key, "\": "));
}

// The first visit for a type stays; emplace passes over a later one.
void Palette::PaintsIn(const std::type_info& type, Visit visit) { Visits().emplace(type, visit); }

void Palette::Apply(const Exchange& exchange, Color& color) {
  // Red, green and blue must match exactly, and alpha is no part of the match: a colour at alpha
  // 0.5 gets the new shade and keeps its 0.5. Each colour is looked up once, so two that trade
  // places come out right.
  const auto found = exchange.find({color.r, color.g, color.b});
  if (found != exchange.end()) color = found->second.WithAlpha(color.a);
}

AT_START(Frame::On(Frame::kLayout, [] {
  // UseKey without a user clears isKeyBorrowed, so this happens once and not in each frame after.
  if (*isKeyBorrowed && !*keyUser) Palette::UseKey("");
}));

void Palette::UseKey(std::string_view key, Ref<Object> user) {
  // Set before the early return, so that asking for the key already in use still hands it to the
  // new user, or makes it stay when there is none.
  keyUser = user;
  isKeyBorrowed = bool(user);
  if (*currentKey == key) return;
  const Ref<Palette> palette = Resources::Load<Palette>("Palette");
  // An unknown key is told of but used all the same; its lookups then give the common colours.
  if (palette && !key.empty() && !palette->keys.contains(std::string(key)))
    Log::Error(
        Text("The palette has no key \"", key, '"', Suggestion(key, NamesIn(palette->keys))));
  // The key has to change before Since is called, which compares the old key with the one in use.
  const std::string before = std::exchange(*currentKey, std::string(key));
  const Exchange exchange = Since(before);
  for (const Ref<Asset>& asset : Life::AssetsFromFiles()) Repaint(exchange, *asset);
  for (const Ref<Component>& component : Life::FindClasses(&IsColored))
    if (component) Repaint(exchange, *component);
  RepaintMeshes();
}

const std::string& Palette::Key() { return *currentKey; }

Palette::Exchange Palette::Since(const std::string& key) {
  Exchange exchange;
  const Ref<Palette> palette = Resources::Load<Palette>("Palette");
  if (!palette) return exchange;
  for (const auto& [name, text] : palette->colors) {
    Color before, now;
    // Names that look the same under both keys are left out, which keeps the exchange small. Two
    // names with the same old colour share one entry, and the later one in the order of names
    // wins.
    if (FindNamedIn(key, name, before) && FindNamed(name, now) && now != before)
      exchange[{before.r, before.g, before.b}] = now;
  }
  return exchange;
}

Color KeptColor::Now() const {
  Color color = color_;
  // Starts from the colour and key as they were put by and stores nothing, so however many keys
  // have come and gone, a single exchange leads to the present one.
  if (key_ != Palette::Key()) Palette::Apply(Palette::Since(key_), color);
  return color;
}

}  // namespace engine
