/*
 * Keeps what draws read from a material in one shared state that is copied before it is changed.
 * Setters reach it through Change and getters through State, so a draw can hold a Snapshot that
 * later setters leave alone. Values from text arrive in separate fields first; OnLoaded moves them
 * into the state, tells of those the shader lacks and empties the fields.
 */
#include "engine/graphics/surfaces/Material.h"

#include <algorithm>
#include <unordered_map>

#include "engine/base/Text.h"
#include "engine/graphics/Immediate.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"

namespace engine {

DESCRIBE(Material, FIELDS(shader_, keywords_, values_, renderQueue_, state_))

AT_START(Resources::Keep<Material>("shared", "material"));
/// Without a shader it is drawn in magenta.
AT_START(Resources::StandInFor<Material>([] {
  static Ref<Material> missing;
  if (!missing) missing = new Material;
  return Ref<Object>(missing);
}));

namespace {

/// Where a texture's scale (x, y) and offset (z, w) are kept.
PropertyId Tiling(PropertyId texture) {
  // The name is put together once for each texture id and found by number after that:
  // "mainTexture" gives "mainTextureTiling".
  static std::unordered_map<int, PropertyId> known;
  const auto [place, isNew] = known.try_emplace(texture.value);
  if (isNew) place->second = PropertyId(texture.Name() + "Tiling");
  return place->second;
}

}  // namespace

Material::Material(Ref<Shader> shader) {
  SetShader(shader);
  if (shader) SetName(shader->Name());
}

void Material::TellOfUnknownValues() const {
  // Compares what is in the state, not values_, so OnLoaded has to copy the values over before it
  // calls this.
  const Shader* shader = State().shader.Get();
  if (!shader) return;
  std::vector<std::string> known;
  for (const Shader::Input& input : shader->Inputs()) known.push_back(PropertyId(input.id).Name());
  for (const auto& entry : State().values.Entries())
    if (const std::string& name = PropertyId(entry.id).Name();
        entry.type != MaterialPropertyBlock::kBuffer && !std::ranges::count(known, name))
      Resources::TellFault(*this, name,
                           Text("The shader \"", shader->Name(), "\" has no value \"", name, '"',
                                Suggestion(name, known)));
}

void Material::OnLoaded() {
  if (shader_.empty() && values_.IsEmpty() && keywords_.empty()) return;  // a copy: state_ has all
  MaterialState& state = Change();
  if (!shader_.empty()) {
    state.shader = Shader::Find(shader_);
    if (!state.shader)
      Resources::TellFault(*this, shader_, Resources::WhyNone(shader_, typeid(Shader)));
  }
  state.values.CopyFrom(values_);
  TellOfUnknownValues();
  for (const std::string& word : keywords_) EnableKeyword(word);
  // One pixel paints nothing: it tells only what the surface is made of.
  const Ref<Texture> picture = mainTexture();
  if (picture && picture->width() * picture->height() > 1) EnableKeyword("TEXTURED");
  // With the fields empty a second call returns at once, and can't put the old text over values
  // that were set since.
  shader_.clear();
  keywords_.clear();
  values_.Clear();
}

MaterialState& Material::Change() {
  // What draws have kept of it stays as it was.
  if (state_.use_count() > 1) state_ = std::make_shared<MaterialState>(*state_);
  // Allowed because the states are made as non-const MaterialState; only the pointer to them is
  // const.
  return const_cast<MaterialState&>(*state_);
}

void Material::SetShader(Ref<Shader> shader) { Change().shader = shader; }

int Material::passCount() const {
  const Shader* shader = State().shader.Get();
  return shader ? shader->passCount() : 0;
}

int Material::renderQueue() const {
  const Shader* shader = State().shader.Get();
  // The material's own queue wins, even when it is 0, then that of the shader. With neither it is
  // 2000, among the solid ones.
  return renderQueue_ >= 0 ? renderQueue_ : shader ? shader->renderQueue() : 2000;
}

bool Material::HasProperty(PropertyId name) const {
  const Shader* shader = State().shader.Get();
  return shader && shader->FindInput(name);
}

Vector4 Material::GetVector(PropertyId name) const {
  // GetFloat, GetInt and GetColor come through here too, so what was never set falls back on the
  // shader's standard value. GetTexture and GetMatrix don't.
  if (State().values.Has(name)) return State().values.GetVector(name);
  const Shader* shader = State().shader.Get();
  const Shader::Input* input = shader ? shader->FindInput(name) : nullptr;
  return input ? input->standard : Vector4();
}

Vector2 Material::GetTextureOffset(PropertyId name) const {
  const Vector4 tiling = State().values.GetVector(Tiling(name));
  return {tiling.z, tiling.w};
}

Vector2 Material::GetTextureScale(PropertyId name) const {
  const PropertyId tiling = Tiling(name);
  if (!State().values.Has(tiling)) return {1, 1};
  const Vector4 value = State().values.GetVector(tiling);
  return {value.x, value.y};
}

void Material::SetTextureOffset(PropertyId name, Vector2 offset) {
  // Scale and offset share one vector, so the other half must be read and written back: offset
  // (0.5, 0) on a texture without tiling stores (1, 1, 0.5, 0).
  const Vector2 scale = GetTextureScale(name);
  SetVector(Tiling(name), Vector4(scale.x, scale.y, offset.x, offset.y));
}

void Material::SetTextureScale(PropertyId name, Vector2 scale) {
  const Vector2 offset = GetTextureOffset(name);
  SetVector(Tiling(name), Vector4(scale.x, scale.y, offset.x, offset.y));
}

void Material::EnableKeyword(std::string_view word) {
  // Asking first keeps a word from standing there twice, and spares copying a shared state for
  // nothing.
  if (!IsKeywordEnabled(word)) Change().keywords.emplace_back(word);
}
void Material::DisableKeyword(std::string_view word) {
  if (IsKeywordEnabled(word)) std::erase(Change().keywords, word);
}
bool Material::IsKeywordEnabled(std::string_view word) const {
  const auto& words = State().keywords;
  return std::find(words.begin(), words.end(), word) != words.end();
}

void Material::CopyPropertiesFromMaterial(const Material& other) {
  // Both share one state until either is changed, when Change gives that one its own. The queue
  // isn't part of the state and has to be taken over separately.
  state_ = other.state_;
  renderQueue_ = other.renderQueue_;
}

bool Material::SetPass(int pass) const { return GL::SetPass(*this, pass); }

}  // namespace engine
