#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace engine {
class Animator;
class Material;
class ParticleSystem;
class Renderer;
class SpriteRenderer;
}  // namespace engine

namespace halvorn {

class ContentDefinition;
class WeaponController;

/// What an item looks like in the hand, on a machine, on a stand and in menus. Says where its shots
/// leave: from one point after the other, if there are several.
class ItemViewModel : public Behaviour {
 public:
  Ref<Transform> defaultFirePoint;                 ///< shots are aimed from here,
  Ref<Transform> defaultMuzzle;                    ///< and seen to leave here
  std::vector<Ref<Transform>> firePoints;          ///< in place of the first one
  std::vector<Ref<Transform>> muzzles;             ///< one for each of them, or by turns
  std::vector<Ref<ParticleSystem>> muzzleEffects;  ///< the same
  bool randomFirePointOrder = false;

  Ref<Animator> animator;  ///< may be none; parameters without a name are left alone
  std::string aimBoolParameter;
  std::string aimStartTrigger, aimEndTrigger;
  std::string fireTrigger;
  std::string readyTrigger;  ///< after a shot, if there is one more

  Ref<SpriteRenderer> iconRenderer;                   ///< the sign of its kind, and those below it
  std::vector<Ref<GameObject>> displayHiddenObjects;  ///< are no part of it on a stand
  std::vector<Ref<GameObject>> previewHiddenObjects;  ///< neither there nor in menus

  Ref<WeaponController> owner;

  Ref<Transform> NextFirePoint();
  Ref<Transform> MuzzlePoint() const;
  void PlayMuzzleEffect();
  void BeginAim();  ///< the trigger is held
  void EndAim();
  void PlayFire();
  void PlayReady() { SetTrigger(readyTrigger); }

  /// All of it in what can hardly be seen, until it is restored.
  void ApplyOverrideMaterial();
  void RestoreMaterials();
  /// As hidden as he is: for what he takes in hand meanwhile.
  void JoinCloak();
  /// On a stand, all of one material. There is no way back.
  void ApplyDisplayMode(Ref<Material> material);
  void ShowForPreview();
  /// On all of its materials that have such inputs; each name with its value.
  void SetFloatOnRenderers(const std::vector<std::string>& names, const std::vector<float>& values);
  void SetIcon(const ContentDefinition& item);

 private:
  struct SavedMaterials {
    Ref<Renderer> renderer;
    std::vector<Ref<Material>> materials;
  };
  void SetTrigger(std::string_view name);

  int index_ = 0;  ///< of the fire point in use
  std::vector<SavedMaterials> saved_;

  TYPE(ItemViewModel, Behaviour)
};

}  // namespace halvorn
