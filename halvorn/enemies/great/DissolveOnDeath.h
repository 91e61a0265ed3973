#pragma once

#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Material;
class Renderer;
class Texture;
}  // namespace engine

namespace halvorn {

class EnemyBase;
class HatchCycler;
class PoseKeeper;
class TransformPoseSet;

/// How a great machine goes: it burns away shard by shard until its wreck is left. The machine
/// begins it when it dies; begun by itself, it kills the machine.
class RendererDissolveOnDeath : public Behaviour {
 public:
  Ref<EnemyBase> enemy;              ///< none for the one above it
  Ref<TransformPoseSet> poseSource;  ///< whose pose the wreck takes over; none for the machine's
  Ref<GameObject> wreckPrefab;       ///< none for the machine's
  Ref<Texture> dissolveTexture;      ///< its dark places burn first
  float duration = 4;                ///< seconds

  // Inputs of materials that can burn.
  static constexpr const char* kColourProperty = "dissolveColor";  ///< black is whole, white gone
  static constexpr const char* kTextureProperty = "dissolveTexture";

  void Begin();

 protected:
  void FixedUpdate() override;
  virtual void Stop() {}       ///< what goes on no longer, before it dies
  virtual void TakeApart() {}  ///< what doesn't burn, after that
  virtual bool Burns(const Renderer& renderer) const;

  /// Weapons and gunners are off for good, and nothing hurts its bodies.
  void Disarm();

 private:
  void TakeMaterials();
  void Finish();

  std::vector<Ref<Material>> materials_;
  float timer_ = 0;  ///< seconds since it began
  bool begun_ = false, done_ = false;

  TYPE(RendererDissolveOnDeath, Behaviour)
};

/// The same for one that is built of pieces: some fly off whole as it dies.
class DissolveOnDeath : public RendererDissolveOnDeath {
 public:
  Ref<PoseKeeper> poseKeeper;  ///< lets go of its limbs; may be none
  Ref<GameObject> prefabForA, prefabForB;
  std::vector<Ref<Transform>> replacedA, replacedB;  ///< one of those takes the place of each
  std::vector<Ref<Object>> destroyedObjects;
  std::vector<Ref<GameObject>> keptObjects;  ///< stay as they are, with all below them
  Ref<HatchCycler> hatchCycler;              ///< opens nothing more; may be none

 protected:
  void Stop() override;
  void TakeApart() override;
  bool Burns(const Renderer& renderer) const override;

 private:
  TYPE(DissolveOnDeath, RendererDissolveOnDeath)
};

/// The same for one that shows something else while it burns, such as its core.
class EnemyDissolveSequence : public RendererDissolveOnDeath {
 public:
  Ref<PoseKeeper> poseKeeper;  ///< lets go of its limbs; may be none
  std::vector<Ref<GameObject>> shownObjects;
  std::vector<Ref<Behaviour>> disabledBehaviours;
  Ref<Object> destroyedObject;  ///< may be none

 protected:
  void Stop() override;
  bool Burns(const Renderer& renderer) const override;

 private:
  TYPE(EnemyDissolveSequence, RendererDissolveOnDeath)
};

}  // namespace halvorn
