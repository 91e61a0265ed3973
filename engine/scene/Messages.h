#pragma once

#include <cstdint>

namespace engine {

/// Every message that the engine sends to a component by itself: a virtual function of Behaviour.
// clang-format off
#define ENGINE_MESSAGES(M)                                                                       \
  M(Awake) M(OnEnable) M(Start) M(FixedUpdate) M(Update) M(LateUpdate) M(OnDisable) M(OnDestroy) \
  M(OnApplicationQuit) M(OnApplicationFocus)                                                     \
  M(OnTriggerEnter) M(OnTriggerStay) M(OnTriggerExit)                                            \
  M(OnCollisionEnter) M(OnCollisionStay) M(OnCollisionExit)                                      \
  M(OnControllerColliderHit) M(OnParticleCollision)                                              \
  M(OnPreCull) M(OnPreRender) M(OnPostRender) M(OnRenderImage) M(OnGUI) M(OnDrawGizmos)          \
  M(OnPointerEnter) M(OnPointerExit) M(OnPointerDown) M(OnPointerUp) M(OnPointerClick)           \
  M(OnSelect) M(OnDeselect) M(OnSubmit)                                                          \
  M(OnBeginDrag) M(OnDrag) M(OnEndDrag) M(OnScroll)
// clang-format on

enum class MessageIndex : std::uint8_t {
#define ENGINE_MESSAGE(name) name,
  ENGINE_MESSAGES(ENGINE_MESSAGE)
#undef ENGINE_MESSAGE
};

/// The bit of a message in TypeInfo::messages.
constexpr std::uint64_t Bit(MessageIndex message) {
  return std::uint64_t(1) << static_cast<int>(message);
}

}  // namespace engine
