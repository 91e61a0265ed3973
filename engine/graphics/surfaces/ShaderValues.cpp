/*
 * Gives names of shader inputs lasting numbers and stores the values set under them. A block keeps
 * its floats in one flat row, and an entry for each name tells where its part lies. Setting goes
 * through Write, which makes or resizes that part; textures and buffers take no floats and leave a
 * handle in the entry instead. Text holds names and not numbers, since a number depends on the
 * order in which names first turn up.
 */
#include "engine/graphics/surfaces/ShaderValues.h"

#include <algorithm>
#include <deque>
#include <unordered_map>

#include "engine/graphics/surfaces/ComputeShader.h"
#include "engine/graphics/surfaces/Texture.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"

namespace engine {
namespace {

// The keys of ids view the strings in names, so these must stay unchanged. Index 0 is taken at
// once, so the first new name gets 1.
struct Names {
  std::unordered_map<std::string_view, int> ids;
  std::deque<std::string> names{""};  // a deque never moves what the map points at
};
Names& AllNames() {
  static Names names;
  return names;
}

/// In text: numbers, lists of up to four, colours and names of textures.
void ReadValues(JsonReader& reader, const Json& from, MaterialPropertyBlock& values) {
  if (from.shape != Json::kObject) throw JsonError(from, "Values want names: { \"color\": ... }");
  // Wrapped singly, each item comes back here with size 1 and takes the loop below.
  if (from.items.size() > 1) {  // one that doesn't fit costs none of the others
    for (const Json& item : from.items) {
      MaterialPropertyBlock one;
      if (reader.ReadEntry(Json::Object({item}), KindOf<MaterialPropertyBlock>(), &one))
        values.CopyFrom(one);
    }
    return;
  }
  for (const Json& item : from.items) {
    Color color;
    const Json& first = item.shape == Json::kList && !item.items.empty() ? item.items[0] : item;
    const bool isColor = item.key.ends_with("olor") && first.shape == Json::kText;
    if (isColor) reader.Read(item, color);
    // Under a key that doesn't end in "olor", text that can be read as a colour is still one, so a
    // texture with such a name can't be given here.
    if (isColor || (item.shape == Json::kText && Color::TryParse(item.text.c_str(), color))) {
      values.SetColor(item.key, color);
    } else if (item.shape == Json::kText) {
      Ref<Texture> texture;
      reader.Read(item, texture);
      values.SetTexture(item.key, texture);
    } else if (item.shape == Json::kList) {
      // [1, 2] sets x and y and leaves z and w as Vector4 starts them; four floats are stored
      // either way.
      Vector4 vector;
      if (item.items.size() > 4) throw JsonError(item, "At most four numbers make a value");
      for (std::size_t i = 0; i < item.items.size(); ++i)
        reader.Read(item.items[i], (&vector.x)[i]);
      values.SetVector(item.key, vector);
    } else {
      float number = 0;
      reader.Read(item, number);
      values.SetFloat(item.key, number);
    }
  }
}

Json WriteValues(const MaterialPropertyBlock& values) {
  Json all = Json::Object();
  for (const MaterialPropertyBlock::Entry& entry : values.Entries()) {
    const float* floats = values.Floats(entry);
    const std::string name = PropertyId(entry.id).Name();
    if (entry.type == MaterialPropertyBlock::kTexture) {
      const Texture* texture = Ref<Texture>::From(entry.object).Get();
      all.Set(name, texture ? Json(Resources::NameOf(*texture)) : Json());
    } else if (entry.count == 1) {
      all.Set(name, Json(double(*floats)));
    } else if (entry.type != MaterialPropertyBlock::kBuffer) {
      Json list = Json::List();
      for (std::uint32_t i = 0; i < entry.count; ++i) list.items.emplace_back(double(floats[i]));
      all.Set(name, std::move(list));
    }
  }
  return all;
}

AT_START(SpellAs<MaterialPropertyBlock, &ReadValues, &WriteValues>());

}  // namespace

PropertyId::PropertyId(std::string_view name) {
  auto& [ids, names] = AllNames();
  const auto found = ids.find(name);
  if (found != ids.end()) {
    value = found->second;
    return;
  }
  // Taken before the name is added, so it is the index the name will get. The map must view the
  // stored string, as the caller's may soon be gone.
  value = static_cast<int>(names.size());
  ids.emplace(names.emplace_back(name), value);
}

const std::string& PropertyId::Name() const {
  return AllNames().names.at(static_cast<std::size_t>(value));
}

const MaterialPropertyBlock::Entry* MaterialPropertyBlock::Find(PropertyId name) const {
  for (const Entry& entry : entries_)
    if (entry.id == name.value) return &entry;
  return nullptr;
}

// A new entry owns no floats yet. The reference holds only until another entry is added.
MaterialPropertyBlock::Entry& MaterialPropertyBlock::Make(PropertyId name) {
  for (Entry& entry : entries_)
    if (entry.id == name.value) return entry;
  return entries_.emplace_back(Entry{name.value, kFloats, 0, 0, 0, {}});
}

// Parts never overlap. With A at 0 (1 float) and B at 1 (4 floats), setting 4 floats for A removes
// its old one, moves B to 0 and puts A at 4. When the count changes, values must not point into
// this block's own floats, which move.
void MaterialPropertyBlock::Write(PropertyId name, Type type, int width,
                                  std::span<const float> values) {
  Entry& entry = Make(name);
  const auto count = static_cast<std::uint32_t>(values.size());
  if (entry.count != count) {  // takes another place; the old one closes up
    floats_.erase(floats_.begin() + entry.first, floats_.begin() + entry.first + entry.count);
    for (Entry& other : entries_)
      if (other.first > entry.first) other.first -= entry.count;
    entry.first = static_cast<std::uint32_t>(floats_.size());
    entry.count = count;
    floats_.resize(floats_.size() + count);
  }
  entry.type = type;
  entry.width = static_cast<std::uint8_t>(width);
  entry.object = {};
  std::copy(values.begin(), values.end(), floats_.begin() + entry.first);
}

// The handle comes last, since Write clears it.
void MaterialPropertyBlock::SetTexture(PropertyId name, Ref<Texture> texture) {
  Write(name, kTexture, 0, {});
  Make(name).object = texture.Id();
}

void MaterialPropertyBlock::SetBuffer(PropertyId name, Ref<ComputeBuffer> buffer) {
  Write(name, kBuffer, 0, {});
  Make(name).object = buffer.Id();
}

float MaterialPropertyBlock::GetFloat(PropertyId name) const { return GetVector(name).x; }

Vector4 MaterialPropertyBlock::GetVector(PropertyId name) const {
  Vector4 vector;
  if (const Entry* entry = Find(name))
    std::copy_n(Floats(*entry), std::min(entry->count, 4u), &vector.x);
  return vector;
}

Matrix4x4 MaterialPropertyBlock::GetMatrix(PropertyId name) const {
  Matrix4x4 matrix;
  const Entry* entry = Find(name);
  // An array gives its first matrix; fewer than 16 floats leave the default.
  if (entry && entry->count >= 16) std::copy_n(Floats(*entry), 16, &matrix.columns[0].x);
  return matrix;
}

Ref<Texture> MaterialPropertyBlock::GetTexture(PropertyId name) const {
  const Entry* entry = Find(name);
  return entry && entry->type == kTexture ? Ref<Texture>::From(entry->object) : nullptr;
}

void MaterialPropertyBlock::Clear() {
  entries_.clear();
  floats_.clear();
}

void MaterialPropertyBlock::CopyFrom(const MaterialPropertyBlock& other) {
  for (const Entry& entry : other.entries_) {
    Write(PropertyId(entry.id), entry.type, entry.width, {other.Floats(entry), entry.count});
    Make(PropertyId(entry.id)).object = entry.object;
  }
}

}  // namespace engine
