/*
 * Turns layer names into numbers and back through the map in the Layers asset, and gives LayerMask
 * a JSON spelling of its own. The items of a list pass through Layers::Read, which hands ReadMask
 * a number fit to shift by. Masks are written as one integer, which ReadMask takes back directly.
 */
#include "engine/scene/Layers.h"

#include <map>

#include "engine/base/Text.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"

namespace engine {

/// assets/settings/Layers.asset: { "type": "LayerNames", "layers": { "Player": 30, ... } }
class LayerNames : public Asset {
 public:
  std::map<std::string, int> layers;

  static const std::map<std::string, int>& Get() {
    static const std::map<std::string, int> none{{"Default", 0}};
    const auto names = Resources::Load<LayerNames>("Layers");
    return names ? names->layers : none;
  }

  TYPE(LayerNames, Asset)
};

DESCRIBE(LayerNames, FIELDS(layers))

std::string Layers::NameOf(int layer) {
  for (const auto& [name, number] : LayerNames::Get())
    if (number == layer) return name;
  return {};
}

int Layers::Find(std::string_view name) {
  const auto& layers = LayerNames::Get();
  const auto found = layers.find(std::string(name));
  return found == layers.end() ? -1 : found->second;
}

int Layers::Read(JsonReader& reader, const Json& from) {
  int layer = 0;
  if (from.shape != Json::kText) reader.Read(from, layer);
  if (from.shape == Json::kText && (layer = Find(from.text)) < 0) {
    // When Resources calls the asset broken, an unknown name becomes layer 0 instead of an error
    // here.
    if (Resources::IsBroken("Layers", typeid(LayerNames))) return 0;
    std::vector<std::string> names;
    for (const auto& [name, number] : LayerNames::Get()) names.push_back(name);
    throw JsonError(from,
                    Text("There is no layer ", from.Describe(), Suggestion(from.text, names)));
  }
  // Names come through here too: an asset that gives "Player" the number 40 fails at this test,
  // before ReadMask would shift by it.
  if (layer < 0 || layer >= kCount)
    throw JsonError(from, Text("Layers go from 0 to 31, not to ", layer));
  return layer;
}

static void ReadMask(JsonReader& reader, const Json& from, LayerMask& mask) {
  if (from.shape == Json::kInteger) {
    mask = static_cast<std::uint32_t>(from.integer);
    return;
  }
  if (from.shape != Json::kList)
    throw JsonError(from, "A choice of layers looks like [\"Default\", 12]");
  mask = 0;
  // ["Default", 12] with Default at 0 gives 1 | 4096 = 4097; a layer listed twice changes nothing.
  for (const Json& item : from.items) mask.bits |= 1u << Layers::Read(reader, item);
}

static Json WriteMask(const LayerMask& mask) { return std::int64_t(mask.bits); }

AT_START(SpellAs<LayerMask, &ReadMask, &WriteMask>());

}  // namespace engine
