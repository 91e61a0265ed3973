#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Rigidbody;
class Sprite;
}  // namespace engine

namespace halvorn {

/// Groups that bodies are counted and treated by. The numbers are fixed, since data rests on them.
enum class BodyKind : int {
  None = 0,
  Prop = 1,  ///< of a world item; only force stuns it
  Machine = 2,
  Switch = 4,  ///< of a shield; sleeps with its room
  GreatMachine = 5,
  AtStart = 9,  ///< where the player waits for his level
  Sealed = 12,  ///< no blast of the player's reaches it
};

/// Hears when its object falls asleep and wakes.
struct IDormancyListener {
  virtual ~IDormancyListener() = default;
  virtual void OnSleep() = 0;
  virtual void OnWake() = 0;
};

/// On everything in a level that can be put to sleep, so that it costs nothing while nobody is
/// near. Also says what the thing is called.
class DormancySwitch : public Behaviour {
 public:
  std::string nameKey;              ///< what the thing is called; a key to be translated
  bool nameIsLiteral = false;       ///< the name is shown as it stands
  std::string nameKeyOverride;      ///< used where the key itself is asked for; may be empty
  std::string descriptionFallback;  ///< shown untranslated; without it there is no description
  BodyKind kind{};
  Ref<Sprite> icon;

  bool dormancyDisabled = false;       ///< it never sleeps
  bool sleepFlagOnly = false;          ///< it only counts as asleep
  bool deactivateWholeObject = false;  ///< instead of its parts
  bool stayPutWhileAsleep = false;     ///< otherwise it may travel on while it sleeps

  std::vector<Ref<Behaviour>> roomBehaviours;   ///< on only while the player is in its room
  std::vector<Ref<Behaviour>> keepBehaviours;   ///< of its own object; sleep leaves them alone
  std::vector<Ref<Behaviour>> extraBehaviours;  ///< elsewhere; they sleep with it
  std::vector<Ref<GameObject>> keepChildren;    ///< direct ones; sleep leaves them alone
  Ref<Rigidbody> body;                          ///< may be none

  bool isAsleep = false;
  bool roomBehavioursOn = true;

  void Sleep();
  void Wake();

  /// One of the kinds that are actors to be reckoned with.
  bool IsListedId() const;
  bool IsKindFour() const { return kind == BodyKind::Switch; }

  /// For who switches a part of it by himself: what keeps it off, such as sleep, ends first.
  virtual void SwitchPart(Behaviour& script, bool on);

  std::string GetLocalizedName() const;
  std::string GetLocalizedDescription() const;
  const std::string& GetNameKey() const {
    return nameKeyOverride.empty() ? nameKey : nameKeyOverride;
  }

 protected:
  /// Whether it comes back with waking. What was off before stays so.
  bool HasPutAway(const Behaviour& script) const;

 private:
  bool PutsAway(const Behaviour& script) const;  ///< as it falls asleep

  bool savedKinematic_ = false;                 ///< of the body, from before it fell asleep
  std::vector<Ref<GameObject>> sleptChildren_;  ///< all that sleep has ever switched off
  std::vector<Ref<Behaviour>> putAway_;         ///< in this sleep

  TYPE(DormancySwitch, Behaviour)
};

}  // namespace halvorn
