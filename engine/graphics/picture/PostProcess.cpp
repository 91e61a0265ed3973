/*
 * Blends the effect settings of volumes into one set per camera and records the draws that put
 * them on a picture. Profiles are read from JSON, and enabled volumes add themselves to a list
 * shared by all layers. Blend has to come before Render: it resets the layer's effects and applies
 * the profile of each volume that counts at the camera, lowest priority first. Render then takes
 * one stage at a time and lets each active effect's renderer record commands, which are executed
 * later. Parameters are handled through a table of functions per type, so blending and handing
 * values to shaders need no code per effect.
 */
#include "engine/graphics/picture/PostProcess.h"

#include <algorithm>
#include <map>
#include <typeindex>

#include "engine/base/Log.h"
#include "engine/base/Scratch.h"
#include "engine/base/Sort.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/picture/Film.h"
#include "engine/graphics/picture/UsualWidth.h"
#include "engine/physics/Collider.h"
#include "engine/scene/ContentRules.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Json.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"
#include "engine/scene/Transform.h"

namespace engine {

DESCRIBE(PostProcessEffectSettings, FIELDS(active))
DESCRIBE(PostProcessProfile, FIELDS(settings))
DESCRIBE(PostProcessVolume, FIELDS(sharedProfile, isGlobal, blendDistance, weight, priority),
         MUST_HAVE(sharedProfile))
DESCRIBE(PostProcessLayer, FIELDS(volumeLayer))
DESCRIBE(ColorGrading, FIELDS(colorFilter, postExposure, saturation, contrast, hueShift,
                              temperature, lift, gamma, gain))
DESCRIBE(ChromaticAberration, FIELDS(intensity))
DESCRIBE(DepthOfField, FIELDS(focusDistance, aperture, focalLength))
DESCRIBE(Bloom, FIELDS(intensity, threshold, color))

bool ColorGrading::IsEnabledAndSupported() const {
  // The values of lift, gamma and gain that change nothing. Render skips an effect that answers
  // false, so a grading left wholly neutral costs no pass.
  constexpr Vector4 kPlain(1, 1, 1, 0);
  return colorFilter.value != Color::White || postExposure != 0 || saturation != 0 ||
         contrast != 0 || hueShift != 0 || temperature != 0 || lift.value != kPlain ||
         gamma.value != kPlain || gain.value != kPlain;
}

namespace {

// ---- As text: a value that is written down is overridden.

template <class T>
void ReadParameter(JsonReader& reader, const Json& from, EffectParameter<T>& parameter) {
  reader.Read(from, parameter.value);
  parameter.overrideState = true;
}
template <class T>
Json WriteParameter(const EffectParameter<T>& parameter) {
  return ToJson(KindOf<T>(), &parameter.value);
}
template <class... T>
void Spell() {
  (SpellAs<EffectParameter<T>, &ReadParameter<T>, &WriteParameter<T>>(), ...);
}
AT_START(Spell<float, int, bool, Color, Vector2, Vector4, Ref<Texture>>());

/// A mistake costs the effect that it is in, not the others.
void ReadProfile(Asset& asset, const std::string& text) {
  const Json all = Json::Parse(text);
  JsonReader reader;
  reader.refuseUnknown = true;
  for (const Json& item : all.items) {
    try {
      const TypeInfo& any = PostProcessEffectSettings::Info();
      const TypeInfo* type = TypeInfo::Find(item.key);
      // A type without a make function is refused like an unknown name, because no object could be
      // created from it.
      if (!type || !type->make || !type->IsA(any))
        throw JsonError(item,
                        Text("There is no effect \"", item.key, '"', Suggestion(item.key, any)));
      auto* settings = static_cast<PostProcessEffectSettings*>(type->make());
      // Goes into the profile before its fields are read, so that the profile already holds the
      // object if ReadFields throws.
      static_cast<PostProcessProfile&>(asset).settings.push_back(settings);
      reader.ReadFields(item, type->fields, static_cast<Object*>(settings), type->name);
    } catch (const JsonError& fault) {
      TellOnce(ContentError(Text(asset.Path(), ".profile"), fault));
    }
  }
}
AT_START(Resources::Keep<PostProcessProfile>("shared", "profile", &ReadProfile));

// ---- Parameters of any type

/// How to blend a parameter, and how to hand it to a shader.
struct ParameterKind {
  const Kind* kind;
  void (*blend)(void* to, const void* from, float weight);
  void (*set)(Material& sheet, PropertyId name, const void* parameter);
};

template <class T>
ParameterKind Describe(void (*set)(Material&, PropertyId, const T&)) {
  // The lambdas below have to become plain function pointers and so cannot capture `set`; a static
  // can be used without capturing. There is one per T and the first call fixes it, so a T can have
  // only one setter.
  static void (*const setter)(Material&, PropertyId, const T&) = set;
  return {&KindOf<EffectParameter<T>>(),
          [](void* to, const void* from, float weight) {
            const auto& source = *static_cast<const EffectParameter<T>*>(from);
            auto& target = *static_cast<EffectParameter<T>*>(to);
            if (!source.overrideState) return;
            target.overrideState = true;
            // A whole parameter is taken completely as soon as its volume counts at all.
            if (source.isWhole) weight = 1;
            // Going from 2 to 6 with weight 0.25 gives 3 for a float, but 6 for an int. Integers
            // and bools could be multiplied too, but are kept out and switch over like textures.
            if constexpr (requires { source.value* weight; } && !std::is_integral_v<T>)
              target.value = target.value + (source.value - target.value) * weight;
            else if (weight > 0)
              target.value = source.value;
          },
          [](Material& sheet, PropertyId name, const void* parameter) {
            setter(sheet, name, static_cast<const EffectParameter<T>*>(parameter)->value);
          }};
}

// Null for a field that is not an EffectParameter of a listed type, such as a plain bool; callers
// pass over those fields.
const ParameterKind* FindParameter(const Kind& kind) {
  static const ParameterKind kKinds[] = {
      Describe<float>([](Material& s, PropertyId n, const float& v) { s.SetFloat(n, v); }),
      Describe<int>([](Material& s, PropertyId n, const int& v) { s.SetInt(n, v); }),
      Describe<bool>([](Material& s, PropertyId n, const bool& v) { s.SetInt(n, v); }),
      Describe<Color>(
          [](Material& s, PropertyId n, const Color& v) { s.SetVector(n, Vector4(v)); }),
      Describe<Vector2>(
          [](Material& s, PropertyId n, const Vector2& v) { s.SetVector(n, Vector4(v.x, v.y)); }),
      Describe<Vector4>([](Material& s, PropertyId n, const Vector4& v) { s.SetVector(n, v); }),
      Describe<Ref<Texture>>(
          [](Material& s, PropertyId n, const Ref<Texture>& v) { s.SetTexture(n, v); })};
  for (const ParameterKind& known : kKinds)
    if (kind.Is(*known.kind)) return &known;
  return nullptr;
}

// The address function expects an Object, hence the cast to the base. Const is dropped because
// Blend and Apply also write through this address, though only into the layer's own settings.
void* AddressOf(const Field& field, const PostProcessEffectSettings& settings) {
  return field.address(static_cast<Object*>(const_cast<PostProcessEffectSettings*>(&settings)));
}

using MakeRenderer = std::unique_ptr<PostProcessEffectRenderer> (*)();
// Created on first use, so Register also works while the globals of other source files are still
// being initialised.
std::map<std::type_index, MakeRenderer>& Renderers() {
  static std::map<std::type_index, MakeRenderer> renderers;
  return renderers;
}

// In order of enabling. The pointers own nothing; OnDisable has to take a volume out before it
// goes away.
std::vector<PostProcessVolume*> enabledVolumes;

/// How much of a volume counts at a place, 0 to 1.
float WeightAt(const PostProcessVolume& volume, Vector3 place) {
  if (volume.isGlobal) return Mathf::Clamp01(volume.weight);
  float nearest = Mathf::kInfinity;
  for (const Component* component : volume.gameObject->Components()) {
    if (!component->Type().IsA(Collider::Info())) continue;
    const auto& collider = static_cast<const Collider&>(*component);
    if (collider.enabled())
      nearest = Mathf::Min(nearest, Vector3::Distance(collider.ClosestPoint(place), place));
  }
  // With no enabled collider the distance is still infinite, so a finite blendDistance gives 0.
  // Otherwise, with blendDistance 4, distance 1 and weight 0.8, the share is 0.75 and the result
  // 0.6. A blendDistance of 0 lets only distance 0 through and is never divided by.
  if (nearest > volume.blendDistance) return 0;
  const float share = volume.blendDistance > 0 ? 1 - nearest / volume.blendDistance : 1;
  return Mathf::Clamp01(volume.weight * share);
}

// Looks only at commands from `first` on, since earlier effects have used the same two targets.
bool WritesTo(const CommandBuffer& commands, std::size_t first, const RenderTarget& target) {
  for (std::size_t i = first; i < commands.Commands().size(); ++i) {
    const Command& command = commands.Commands()[i];
    if (const auto* blit = std::get_if<command::Blit>(&command); blit && blit->target == target)
      return true;
    if (const auto* set = std::get_if<command::SetTarget>(&command))
      if (std::find(set->colors.begin(), set->colors.end(), target) != set->colors.end())
        return true;
  }
  return false;
}

}  // namespace

Material& PostProcessContext::Sheet(std::string_view shader) {
  const auto found = sheets.find(shader);
  if (found != sheets.end() && found->second) return *found->second;
  // The material is stored even if its shader is missing, so the error is logged once and not at
  // every use.
  Ref<Material>& sheet = sheets[std::string(shader)];
  sheet = new Material(shader);
  if (!sheet->shader()) Log::Error(Text("No shader named ", shader, " for an effect"));
  return *sheet;
}

void PostProcessContext::BlitFullscreenTriangle(RenderTarget from, RenderTarget to,
                                                const Material& sheet, int pass) {
  if (!sheet.shader()) return;  // the picture passes on as it is
  // Takes a snapshot because the command runs later, while the same sheet is filled again the next
  // time the effect is drawn.
  commands.Add(command::Blit{from, to, sheet.Snapshot(), pass, {}, {}});
}

void PostProcessContext::BlitFullscreenTriangle(RenderTarget from, RenderTarget to) {
  commands.Blit(from, to);
}

void PostProcessSheetRenderer::Render(PostProcessContext& context) {
  const TypeInfo& type = settings->Type();
  if (shader_.empty()) shader_ = Text("effects/", type.name);
  Material& sheet = context.Sheet(shader_);
  for (const Field& field : type.fields)
    if (const ParameterKind* kind = FindParameter(*field.kind))
      kind->set(sheet, field.name, AddressOf(field, *settings));
  sheet.SetFloat("weight", settings->weight);
  sheet.SetFloat("usualWidth", UsualWidth(context.width, context.height));
  // Comes after the parameters are set, so Prepare can still change them on the sheet before it
  // picks the pass.
  const int pass = Prepare(context, sheet);
  context.BlitFullscreenTriangle(context.source, context.destination, sheet, pass);
}

// A later registration for the same type replaces the earlier one, but a layer that has already
// made its effect keeps the renderer it has.
void PostProcessEffectRenderer::Register(const std::type_info& settings, MakeRenderer make) {
  Renderers()[settings] = make;
}

// ---- Volumes

Ref<PostProcessProfile> PostProcessVolume::profile() {
  // One copy for each shared profile: changing the copy leaves the shared one alone, and returning
  // to an earlier sharedProfile finds its copy again. Without a shared profile the copy starts
  // empty.
  Ref<PostProcessProfile>& own = own_[sharedProfile];
  if (own) return own;
  own = new PostProcessProfile;
  if (sharedProfile) {
    own->SetName(sharedProfile->Name());
    for (const auto& settings : sharedProfile->settings)
      if (settings) own->settings.push_back(Instantiate(settings));
  }
  return own;
}

const std::vector<PostProcessVolume*>& PostProcessVolume::All() { return enabledVolumes; }
void PostProcessVolume::OnEnable() { enabledVolumes.push_back(this); }
void PostProcessVolume::OnDisable() { std::erase(enabledVolumes, this); }

// ---- Layers

PostProcessLayer::PostProcessLayer() = default;
PostProcessLayer::~PostProcessLayer() = default;

void PostProcessLayer::Blend(const Camera& camera) {
  Scratch<std::vector<PostProcessVolume*>> volumes;
  for (PostProcessVolume* volume : enabledVolumes)
    if (volumeLayer.Contains(volume->gameObject->layer)) volumes->push_back(volume);
  // Later volumes blend over earlier ones, so the highest priority has the last word.
  InsertionSort(*volumes, [](auto* a, auto* b) { return a->priority < b->priority; });

  for (Effect& effect : effects_) {
    effect.active = false;
    effect.settings->weight = 0;
    // Starts again from the standard values, or the result for the previous camera would leak into
    // this one.
    for (const Field& field : effect.settings->Type().fields)
      field.kind->copy(AddressOf(field, *effect.settings), AddressOf(field, *effect.standard));
  }
  for (PostProcessVolume* volume : *volumes) {
    const Ref<PostProcessProfile> profile = volume->ProfileInUse();
    const float weight = profile ? WeightAt(*volume, camera.transform->Position()) : 0;
    // A weight of 0 must not reach Apply, which would mark the effects active and take whole
    // parameters completely.
    if (weight <= 0) continue;
    Apply(*profile, weight);
  }
}

PostProcessLayer::Effect& PostProcessLayer::EffectOf(const TypeInfo& type) {
  for (Effect& known : effects_)
    if (&known.settings->Type() == &type) return known;
  Effect& effect = effects_.emplace_back();
  // One object is blended into; the other keeps the standard values that Blend resets from.
  for (auto* made : {&effect.settings, &effect.standard})
    made->reset(static_cast<PostProcessEffectSettings*>(type.make()));
  const auto own = Renderers().find(*type.type);
  effect.renderer =
      own != Renderers().end() ? own->second() : std::make_unique<PostProcessSheetRenderer>();
  // The renderer points at the settings object itself, so the pointer stays good when the vector
  // grows and moves its effects. A reference returned from here does not survive the next new
  // effect.
  effect.renderer->settings = effect.settings.get();
  effect.settings->weight = 0;
  return effect;
}

void PostProcessLayer::Apply(const PostProcessProfile& profile, float weight) {
  for (const auto& settings : profile.settings) {
    // An inactive entry is passed over; it does not switch off what a volume of lower priority has
    // turned on.
    if (!settings || !settings->active) continue;
    Effect& effect = EffectOf(settings->Type());
    effect.active = true;
    // Covers part of what is left: two volumes of weight 0.5 give 0.5 and then 0.75, never more
    // than 1 for weights up to 1.
    effect.settings->weight += (1 - effect.settings->weight) * weight;
    for (const Field& field : settings->Type().fields)
      if (const ParameterKind* kind = FindParameter(*field.kind))
        kind->blend(AddressOf(field, *effect.settings), AddressOf(field, *settings), weight);
  }
}

// Draws everything in the profile once, at a tiny size, through the same steps as a real picture.
// The layer's own effects are set aside meanwhile and come back unchanged at the end.
void PostProcessLayer::Rehearse(const PostProcessProfile& profile, Camera& camera) {
  std::vector<Effect> own;
  own.swap(effects_);
  Apply(profile, 1);
  // Drivers have other programs for pictures whose sides are powers of two.
  constexpr int kWidth = 37, kHeight = 23;
  const auto light =
      RenderTexture::GetTemporary(kWidth, kHeight, 0, RenderTextureFormat::DefaultHDR);
  const auto depth = RenderTexture::GetTemporary(kWidth, kHeight, 32, RenderTextureFormat::Depth);
  const auto shown = RenderTexture::GetTemporary(kWidth, kHeight);
  CommandBuffer commands;
  commands.SetGlobalTexture("depthTexture", depth);
  if (const auto* lens = Find<DepthOfField>()) Film::Focus(commands, light, depth, *lens);
  Render(PostProcessEffectSettings::BeforeStack, commands, camera, light);
  Film::Develop(commands, light, shown, Rect(0, 0, kWidth, kHeight), Environment::Active(), camera,
                this);
  Render(PostProcessEffectSettings::AfterStack, commands, camera, shown);
  // Must run before the pictures are released, because the recorded commands still refer to them.
  Device::Get().Execute(commands);
  for (const auto& picture : {light, depth, shown}) RenderTexture::ReleaseTemporary(picture);
  effects_.swap(own);
}

// Effects draw in the order in which the layer first met them, back and forth between the picture
// and one spare, which is fetched only when an effect needs it. The result always ends up in
// `picture`.
void PostProcessLayer::Render(PostProcessEffectSettings::Stage stage, CommandBuffer& commands,
                              Camera& camera, Ref<RenderTexture> picture) {
  Ref<RenderTexture> source = picture, spare;
  for (Effect& effect : effects_) {
    if (!effect.active || effect.settings->stage() != stage ||
        !effect.settings->IsEnabledAndSupported())
      continue;
    if (!spare)
      spare =
          RenderTexture::GetTemporary(picture->width(), picture->height(), 0, picture->format());
    PostProcessContext context{commands,          source, spare,        picture->width(),
                               picture->height(), camera, effect.sheets};
    const std::size_t first = commands.Commands().size();
    Log::Guard(effect.settings->Type().name, this, [&] { effect.renderer->Render(context); });
    // An effect that wrote nothing, for example for want of a shader, leaves source as it is, so
    // the next one reads the last good picture.
    if (WritesTo(commands, first, context.destination)) std::swap(source, spare);
  }
  // After an odd number of writing effects the result lies in the spare and is copied back; after
  // an even number it is already in place. The swap makes `spare` name the temporary again, so
  // that the caller's picture is not the one released.
  if (source != picture) {
    commands.Blit(source, picture);
    std::swap(source, spare);
  }
  RenderTexture::ReleaseTemporary(spare);
}

}  // namespace engine
