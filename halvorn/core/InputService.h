#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Static.h"
#include "engine/input/KeyCode.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct KeyAxis {
  KeyCode positiveKey{}, negativeKey{};
};

/// Answers named buttons and axes. By itself it reads keyboard and mouse with a table of default
/// keys; a subclass that registers itself in Awake answers in its place.
class InputService : public Behaviour {
 public:
  // Actions that the game reads by name; the same names stand in assets/settings/Input.asset.
  static constexpr std::string_view kMoveX = "MoveX", kMoveY = "MoveY";
  static constexpr std::string_view kLookX = "LookX", kLookY = "LookY";

  bool useEngineAxes = false;  ///< leaves the key axes out
  std::vector<std::string> buttonNames;
  std::vector<KeyCode> buttonKeys;  ///< of the names at the same places
  std::vector<std::string> keyAxisNames;
  std::vector<KeyAxis> keyAxisKeys;
  std::vector<std::string> engineAxisNames;  ///< axes that the engine answers

  static bool GetButton(std::string_view name) { return Instance().Held(name); }
  static bool GetButtonDown(std::string_view name) { return Instance().Down(name); }
  static bool GetButtonUp(std::string_view name) { return Instance().Up(name); }
  /// Held, or pressed or released in this frame.
  static bool GetButtonActive(std::string_view name) { return Instance().Active(name); }
  static float GetAxis(std::string_view name) { return Instance().Axis(name); }

  /// Changes a binding that is there. Without `keep` it lasts until the tables are built anew.
  static void RebindButton(const std::string& name, KeyCode key, bool keep);
  static void RebindAxis(const std::string& name, KeyCode positive, KeyCode negative, bool keep);

  /// The one that answers; made, or taken from the prefab "InputService", when there is none.
  static InputService& Instance();
  static void EnsureInstance() { Instance(); }
  /// The next question looks for an instance and fills in missing defaults again.
  static void Reinitialize() { needsInit_ = true; }

 protected:
  enum class Group { All, Buttons, KeyAxes, EngineAxes };
  /// Fills the lists that are empty.
  virtual void RegisterDefaults(Group group = Group::All);
  virtual void SetButton(const std::string& name, KeyCode key);
  virtual void SetAxis(const std::string& name, KeyCode positive, KeyCode negative);
  virtual void AddEngineAxis(const std::string& name);
  virtual void Rebuild();

  virtual bool Active(std::string_view name);
  virtual bool Held(std::string_view name);
  virtual bool Down(std::string_view name);
  virtual bool Up(std::string_view name);
  virtual float Axis(std::string_view name);

  void BecomeInstance() { instance_ = this; }

 private:
  bool Ask(std::string_view name, bool (*question)(KeyCode));

  std::map<std::string, KeyCode, std::less<>> buttons_;
  std::map<std::string, KeyAxis, std::less<>> keyAxes_;
  static inline Static<Ref<InputService>> instance_;
  static inline Static<bool> needsInit_{true};

  TYPE(InputService, Behaviour)
};

}  // namespace halvorn
