#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/AtStart.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/CommandBuffer.h"
#include "engine/scene/Behaviour.h"

namespace engine {

/// A setting of an effect. Its value counts only where it is overridden, and is blended with that
/// of other volumes.
template <class T>
struct EffectParameter {
  T value{};
  bool overrideState = false;
  bool isWhole = false;  ///< the last volume's counts alone; for numbers of things and speeds,
                         ///< which would race through all between while a volume fades in

  EffectParameter() = default;
  EffectParameter(T value) : value(value) {}
  static EffectParameter Whole(T value) {
    EffectParameter parameter(value);
    parameter.isWhole = true;
    return parameter;
  }
  void Override(T newValue) {
    value = newValue;
    overrideState = true;
  }
  operator const T&() const { return value; }
};

using FloatParameter = EffectParameter<float>;
using IntParameter = EffectParameter<int>;
using BoolParameter = EffectParameter<bool>;
using ColorParameter = EffectParameter<Color>;
using Vector2Parameter = EffectParameter<Vector2>;
using Vector4Parameter = EffectParameter<Vector4>;
using TextureParameter = EffectParameter<Ref<Texture>>;

/// What an effect works with while it draws.
struct PostProcessContext {
  CommandBuffer& commands;
  RenderTarget source, destination;
  int width, height;
  Camera& camera;

  /// The shader's values and keywords, kept for this effect from frame to frame.
  Material& Sheet(std::string_view shader);
  /// Source to destination through one pass of the sheet.
  void BlitFullscreenTriangle(RenderTarget from, RenderTarget to, const Material& sheet,
                              int pass = 0);
  void BlitFullscreenTriangle(RenderTarget from, RenderTarget to);  ///< a plain copy

  std::map<std::string, Ref<Material>, std::less<>>& sheets;
};

/// An effect over the whole picture, as profiles set it. A new one takes a class with parameters
/// and a shader file of the same name below assets/shaders/effects, which finds the parameters by
/// their names:
///
///   class Sepia : public PostProcessEffectSettings {
///    public:
///     FloatParameter strength = 1;
///     TYPE(Sepia, PostProcessEffectSettings)
///   };
///   // .cpp
///   DESCRIBE(Sepia, FIELDS(strength))
///
/// It also finds "weight", 0 to 1: how much of the effect the volumes have where the camera is. One
/// that needs more has a PostProcessEffectRenderer.
class PostProcessEffectSettings : public Asset {
 public:
  /// Before: on light as it is. After: on the colours of the finished picture.
  enum Stage { BeforeStack, AfterStack, BuiltIn };

  bool active = true;
  float weight = 1;  ///< of all volumes together; written while they are blended

  virtual Stage stage() const { return AfterStack; }
  /// Whether there is anything to do with these values.
  virtual bool IsEnabledAndSupported() const { return true; }

  TYPE(PostProcessEffectSettings, Asset)
};

/// Draws one effect; made once for each layer and kept, so that it may remember things.
class PostProcessEffectRenderer {
 public:
  virtual ~PostProcessEffectRenderer() = default;
  virtual void Render(PostProcessContext& context) = 0;

  PostProcessEffectSettings* settings = nullptr;  ///< blended from all volumes; set before Render

  /// Gives a settings class its renderer:
  ///
  ///   AT_START(PostProcessEffectRenderer::For<Sepia, SepiaRenderer>());
  template <class Settings, class Renderer>
  static void For() {
    Register(typeid(Settings), [] {
      return std::unique_ptr<PostProcessEffectRenderer>(std::make_unique<Renderer>());
    });
  }

 private:
  static void Register(const std::type_info& settings,
                       std::unique_ptr<PostProcessEffectRenderer> (*make)());
};

/// What effects without a renderer of their own are drawn by: the shader of their name, with their
/// parameters as its inputs. Others may add to that.
class PostProcessSheetRenderer : public PostProcessEffectRenderer {
 public:
  void Render(PostProcessContext& context) override;

 protected:
  /// Sets further inputs and gives the pass to run.
  virtual int Prepare(PostProcessContext& /*context*/, Material& /*sheet*/) { return 0; }

 private:
  std::string shader_;  ///< the name of its settings, in the folder of effects
};

/// Effects and their values. As text: { "ColorGrading": { "saturation": -20 } }, where what is
/// named is overridden.
class PostProcessProfile : public Asset {
 public:
  std::vector<Ref<PostProcessEffectSettings>> settings;

  /// The settings of one effect; none when the profile has none.
  template <class T>
  Ref<T> GetSetting() const {
    for (const auto& setting : settings)
      if (T* found = dynamic_cast<T*>(setting.Get())) return found;
    return {};
  }
  template <class T>
  Ref<T> AddSettings() {
    T* added = new T;
    settings.push_back(added);
    return added;
  }

  TYPE(PostProcessProfile, Asset)
};

/// Where a profile holds: everywhere, or inside the colliders of its object and `blendDistance`
/// around.
class PostProcessVolume : public Behaviour {
 public:
  Ref<PostProcessProfile> sharedProfile;
  bool isGlobal = true;
  float blendDistance = 0;
  float weight = 1;    ///< 0 to 1
  float priority = 0;  ///< higher ones count over lower ones

  /// Its own copy, made when first asked for; the shared one stays as it is. Another shared one has
  /// another copy.
  Ref<PostProcessProfile> profile();
  /// The copy if there is one, else the shared one.
  Ref<PostProcessProfile> ProfileInUse() const {
    const auto own = own_.find(sharedProfile);
    return own != own_.end() ? own->second : sharedProfile;
  }

  static const std::vector<PostProcessVolume*>& All();

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  std::map<Ref<PostProcessProfile>, Ref<PostProcessProfile>> own_;  ///< by the shared ones

  TYPE(PostProcessVolume, Behaviour)
};

/// Lets the volumes act on the camera of its object.
class PostProcessLayer : public Behaviour {
 public:
  LayerMask volumeLayer = ~0u;  ///< of the objects whose volumes count

  // For the camera's drawing.
  void Blend(const Camera& camera);  ///< works the settings out for where the camera is now
  /// Runs the effects of one stage over the picture.
  void Render(PostProcessEffectSettings::Stage stage, CommandBuffer& commands, Camera& camera,
              Ref<RenderTexture> picture);
  /// Does once to a small picture what a profile does, so that its programs are there when it is
  /// first needed.
  void Rehearse(const PostProcessProfile& profile, Camera& camera);
  /// The blended settings of one effect; none when no volume has it.
  template <class T>
  const T* Find() const {
    for (const auto& effect : effects_)
      if (const T* found = dynamic_cast<const T*>(effect.settings.get()); found && effect.active)
        return found;
    return nullptr;
  }

  PostProcessLayer();
  ~PostProcessLayer() override;

 private:
  struct Effect {
    std::unique_ptr<PostProcessEffectSettings> settings;
    std::unique_ptr<PostProcessEffectSettings> standard;  ///< what they are without any volume
    std::unique_ptr<PostProcessEffectRenderer> renderer;
    std::map<std::string, Ref<Material>, std::less<>> sheets;
    bool active = false;  ///< in some volume, this frame
  };
  Effect& EffectOf(const TypeInfo& type);  ///< made when it is missing
  void Apply(const PostProcessProfile& profile, float weight);

  std::vector<Effect> effects_;

  TYPE(PostProcessLayer, Behaviour)
};

// The effects that the stack brings along.

class ColorGrading : public PostProcessEffectSettings {
 public:
  ColorParameter colorFilter = Color::White;  ///< multiplies the picture; may be above 1
  FloatParameter postExposure = 0.f;          ///< stops
  FloatParameter saturation = 0.f;            ///< -100 to 100
  FloatParameter contrast = 0.f;              ///< -100 to 100
  FloatParameter hueShift = 0.f;              ///< degrees
  FloatParameter temperature = 0.f;           ///< -100 blue to 100 yellow
  // Red, green, blue, and a fourth that is added to all three.
  Vector4Parameter lift = Vector4(1, 1, 1, 0);   ///< dark tones
  Vector4Parameter gamma = Vector4(1, 1, 1, 0);  ///< middle tones
  Vector4Parameter gain = Vector4(1, 1, 1, 0);   ///< light tones

  Stage stage() const override { return BuiltIn; }
  bool IsEnabledAndSupported() const override;
  TYPE(ColorGrading, PostProcessEffectSettings)
};

class ChromaticAberration : public PostProcessEffectSettings {
 public:
  FloatParameter intensity = 0.f;  ///< 0 to 1

  Stage stage() const override { return BuiltIn; }
  TYPE(ChromaticAberration, PostProcessEffectSettings)
};

class DepthOfField : public PostProcessEffectSettings {
 public:
  FloatParameter focusDistance = 10.f;  ///< metres
  FloatParameter aperture = 0.5f;       ///< f-stops: smaller ones blur more
  FloatParameter focalLength = 1.f;     ///< millimetres: 1 is sharp, longer ones blur more

  Stage stage() const override { return BuiltIn; }
  TYPE(DepthOfField, PostProcessEffectSettings)
};

class Bloom : public PostProcessEffectSettings {
 public:
  FloatParameter intensity = 0.f;  ///< added to the environment's
  FloatParameter threshold = 0.9f;
  ColorParameter color = Color::White;

  Stage stage() const override { return BuiltIn; }
  TYPE(Bloom, PostProcessEffectSettings)
};

}  // namespace engine
