#pragma once

#include "engine/scene/Component.h"
#include "engine/scene/Routine.h"

namespace engine {

class Collider;
class RenderTexture;
struct Collision;
struct ControllerColliderHit;
struct PointerEventData;

/// A component that the engine sends messages to. Override, as protected members, those you want;
/// the others cost nothing. An exception ends that one message and is logged.
///
/// Awake and OnEnable run while the component is added, its prefab instantiated or its object first
/// activated; Start runs later, before its first FixedUpdate, Update or LateUpdate. Fields set in
/// between are seen by Start.
class Behaviour : public Component {
 public:
  Behaviour() { isBehaviour_ = true; }
  static const TypeInfo& Info();
  const TypeInfo& Type() const override { return Info(); }

  /// A disabled one gets no Start, no updates and no OnGUI; contacts, named messages and calls
  /// still reach it, and its routines go on.
  bool enabled() const { return enabled_; }
  void SetEnabled(bool enabled);
  bool isActiveAndEnabled() const { return enabled_ && gameObject->activeInHierarchy(); }

  /// Lets Start run once more, before its next update: for what is used again.
  void StartAgain();

  /// Runs the routine up to its first wait and goes on with it frame by frame. None if it ended.
  RoutineHandle StartCoroutine(Routine routine);
  static void StopCoroutine(RoutineHandle routine);  ///< harmless when it has ended
  void StopAllCoroutines();

 protected:
  virtual void Awake() {}
  virtual void OnEnable() {}
  virtual void Start() {}
  virtual void FixedUpdate() {}
  virtual void Update() {}
  virtual void LateUpdate() {}
  virtual void OnDisable() {}
  virtual void OnDestroy() {}
  virtual void OnApplicationQuit() {}
  virtual void OnApplicationFocus(bool /*focused*/) {}

  virtual void OnTriggerEnter(Collider& /*other*/) {}
  virtual void OnTriggerStay(Collider& /*other*/) {}
  virtual void OnTriggerExit(Collider& /*other*/) {}
  virtual void OnCollisionEnter(const Collision&) {}
  virtual void OnCollisionStay(const Collision&) {}
  virtual void OnCollisionExit(const Collision&) {}
  virtual void OnControllerColliderHit(const ControllerColliderHit&) {}
  virtual void OnParticleCollision(GameObject& /*other*/) {}

  // Sent to components on a camera's object.
  virtual void OnPreCull() {}
  virtual void OnPreRender() {}
  virtual void OnPostRender() {}
  /// Gets the picture so far and writes the next one; a null target is the screen.
  virtual void OnRenderImage(RenderTexture& /*source*/, RenderTexture* /*target*/) {}

  virtual void OnGUI() {}
  /// Shows who builds what it reaches and where it aims: see engine/graphics/Gizmos.h.
  virtual void OnDrawGizmos() {}

  // Sent to canvas elements under the pointer or in focus.
  virtual void OnPointerEnter(const PointerEventData&) {}
  virtual void OnPointerExit(const PointerEventData&) {}
  virtual void OnPointerDown(const PointerEventData&) {}
  virtual void OnPointerUp(const PointerEventData&) {}
  virtual void OnPointerClick(const PointerEventData&) {}
  virtual void OnSelect(const PointerEventData&) {}
  virtual void OnDeselect(const PointerEventData&) {}
  virtual void OnSubmit(const PointerEventData&) {}
  virtual void OnBeginDrag(const PointerEventData&) {}
  virtual void OnDrag(const PointerEventData&) {}
  virtual void OnEndDrag(const PointerEventData&) {}
  virtual void OnScroll(const PointerEventData&) {}

 private:
  friend struct Life;
  friend struct Copier;
  friend class Messenger;
  friend class Routines;

  static constexpr int kPasses = 4;  ///< FixedUpdate, Update, LateUpdate, OnGUI

  bool enabled_ = true;
  bool awoken_ = false;                    ///< Awake has run
  bool live_ = false;                      ///< between OnEnable and OnDisable
  bool started_ = false;                   ///< Start has run
  bool ended_ = false;                     ///< OnDestroy has run, or runs
  bool hosts_ = false;                     ///< may have running routines
  std::uint32_t passPlace_[kPasses] = {};  ///< one more than its place in the list of each pass
};

/// For what also moves or shines by itself, but is there to be touched: who builds it without a
/// collider is told, as with whatever only hears of contacts.
struct ActsOnTouch {
  virtual ~ActsOnTouch() = default;
};

}  // namespace engine
