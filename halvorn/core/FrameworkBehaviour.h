#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "engine/base/Time.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/core/ScheduledCallbackHandle.h"
#include "halvorn/core/profiles/ParameterRegistry.h"

namespace engine {
class AudioSource;
class Camera;
class Renderer;
}  // namespace engine

namespace halvorn {

class MessageRouter;

/// Base of the parts of the player and of weapons: components whose values can be switched between
/// named profiles while they run, and that know the parts around them.
///
/// Each switch of a profile writes all described fields of the component anew: first its own
/// values, as they were before the first switch, then those of the profiles that are on. What code
/// has written to such a field is gone then. Whoever wants it to last writes it again in
/// OnParametersChanged, or keeps it in a field that isn't described.
class FrameworkBehaviour : public Behaviour {
 public:
  std::vector<ParameterProfile> profiles;

  // What belongs to its object, looked up once; none when missing.
  Ref<Transform> CachedTransform() const { return transform; }
  Ref<Transform> CachedParent();
  Ref<Transform> CachedRoot();
  Ref<AudioSource> CachedAudioSource();
  Ref<Collider> CachedCollider();
  Ref<Camera> CachedCamera();
  /// The message router of the whole tree.
  Ref<MessageRouter> Router();
  void RegisterWithRouter();
  void UnregisterFromRouter();

  /// The length of this frame in sixtieths of a second.
  static float FrameDelta() { return Time::deltaTime * 60; }
  static float SmoothFrameDelta() { return Time::smoothDeltaTime * 60; }

  // The parts around it, as GatherParts has found them; inactive ones too.
  std::vector<Ref<FrameworkBehaviour>> childParts;    ///< on direct children
  std::vector<Ref<FrameworkBehaviour>> siblingParts;  ///< on the same object
  std::vector<Ref<FrameworkBehaviour>> rootParts;     ///< in the whole tree
  std::vector<Ref<Renderer>> renderers;               ///< on its object and below
  std::vector<Ref<AudioSource>> audioSources;         ///< the same
  /// Done when it wakes. Writes the values of the active profiles, too.
  void GatherParts();
  /// Gathers the renderers again if they hang somewhere else by now.
  void RefreshRenderers();
  bool RenderersEnabled() const;  ///< as the first one is
  void SetRenderersEnabled(bool enabled);

  /// Calls Initialize the first time.
  void InitializeOnce();

  // Profiles. The component's own values, as they were before the first switch, are the base.
  ParameterRegistry& Parameters();
  bool IsProfileActive(std::string_view name) { return Parameters().IsProfileActive(name); }
  /// Switches the profile of that name if it has one; if `recursive`, on the parts below too, but
  /// for those that are switched off unless they are included.
  virtual void SetProfileActive(std::string_view name, bool active, bool recursive = false,
                                bool includeInactive = false);
  /// Back to its own values.
  void ReloadParameters();
  /// Takes values over as its own.
  void ApplyDataSet(const TextDataSet& values);
  TextDataSet LoadParametersFromAsset(const TextAsset& asset);
  TextDataSet LoadParametersFromResource(std::string_view name);
  /// Its values have been changed by a profile.
  virtual void OnParametersChanged() {}

  void ActivateObject();
  void DeactivateObject();
  /// For whoever switches its object: tells it and its siblings. When switched off, it vanishes at
  /// once, but OnDeactivated waits until its sounds have ended.
  void NotifyActiveChanged(bool active);

 protected:
  // Subclasses that have such steps of their own call these first.
  void Awake() override { GatherParts(); }
  void OnEnable() override { RegisterWithRouter(); }
  void OnDisable() override { UnregisterFromRouter(); }
  void OnCopied(const Component& original) override;

  virtual void Initialize() {}
  virtual void OnActivated() {}
  virtual void OnDeactivated() {}

 private:
  void FinishDeactivation();
  void ComeBack();

  std::unique_ptr<ParameterRegistry> parameters_;
  Ref<MessageRouter> router_;
  Ref<Transform> parent_, root_;
  Ref<AudioSource> audioSource_;
  Ref<Collider> collider_;
  Ref<Camera> camera_;
  ScheduledCallbackHandle deactivation_;  ///< the next look at whether it is silent
  bool initialized_ = false;
  std::vector<Ref<Renderer>> vanished_;  ///< hidden by FinishDeactivation

  TYPE(FrameworkBehaviour, Behaviour)
};

}  // namespace halvorn
