#pragma once

#include <string>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class InverseKinematics;
}

namespace halvorn {

class EnemyBase;
class FlyingAgent;
class WeaponController;

/// Answers whether something may begin.
struct Condition {
  virtual ~Condition() = default;
  virtual bool IsMet() const = 0;
};

/// One attack of a great machine: what is on while it lasts, and how long it does.
class EnemyPart : public Behaviour {
 public:
  Ref<WeaponController> weapon;  ///< for the machine's gunner; may be none
  float leadIn = 0;              ///< seconds until it shows itself
  float weaponHoldOff = 0;       ///< seconds until its weapon may fire
  float restTime = 0;            ///< seconds after it in which nothing happens
  float duration = 0;            ///< seconds; 0 for no end of its own
  bool noSalvoHook = false;      ///< goes on when its weapon has fired a volley

  // What the first two of the gunner's arms reach for.
  bool aimEnabled = false;   ///< they do
  bool aimAtPlayer = false;  ///< they do, and for the player where there is no target
  Ref<Transform> aimTarget1, aimTarget2;

  // How the machine moves meanwhile, if it is one that flies.
  Ref<FlyingAgent> settingsTemplate;  ///< as fast and as restless as this one; may be none
  bool notifyOwnerKind = false;       ///< it turns as firmly as ownerVector says
  Vector3 ownerVector;                ///< gains: proportional, integral, derivative

  std::vector<Ref<GameObject>> revealObjects;  ///< there from its lead-in until its end
  std::vector<Ref<Behaviour>> partBehaviours;  ///< on while it lasts
  std::vector<Ref<Behaviour>> switchables;     ///< the same; each is a Switchable
  std::vector<Ref<Behaviour>> endSwitchables;  ///< switched on when it ends
  std::vector<Ref<Behaviour>> conditions;      ///< each is a Condition
  std::vector<std::string> ownerMessages;      ///< sent to the machine; at the end with kEnd after
  std::vector<Ref<GameObject>> requiredObjects;  ///< if there are any, one of them has to be left

  Ref<EnemyBase> owner;  ///< found above it, or else below its root

  // Messages, to the objects that it shows.
  static constexpr const char* kReveal = "Reveal";
  static constexpr const char* kEnd = "End";

  bool CanStart();
  void CopySettingsTo(FlyingAgent& agent) const;
  void AssignAimTargets(const std::vector<Ref<InverseKinematics>>& arms) const;
  void Begin();
  void Reveal();
  void End();
  void HandBack();            ///< it is done before its time
  void HandBackIfRunning() {  ///< for what tells all parts, such as a weapon that several share
    if (running_) HandBack();
  }
  /// When its weapon has fired a volley.
  void AddSalvoListener(const Delegate<void()>& callback);

 protected:
  void Awake() override;
  void Start() override;
  void Update() override;

 private:
  void Switch(bool on);

  bool hasRequired_ = false;
  bool running_ = false;
  float elapsed_ = 0;

  TYPE(EnemyPart, Behaviour)
};

}  // namespace halvorn
