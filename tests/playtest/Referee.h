#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/base/Tracked.h"
#include "engine/base/Vector.h"
#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace engine {
class Transform;
}

namespace halvorn {

class PlayerEventHub;
class Projectile;
class StunnableBody;
struct DamageInfo;

/// Watches whether machines keep to the rules: none leaves its level, gets into a wall, or fires
/// through one.
class Referee : public Tracked {
 public:
  /// In each frame.
  void Watch();
  /// One for each kind of machine and what it did.
  std::vector<std::string> Faults() const;

 private:
  /// Where something was in the last frame.
  template <class T>
  using Places = std::map<Ref<T>, Vector3>;

  void WatchMachines();
  void WatchShots();
  void OnHurt(DamageInfo damage);
  void Blame(const Transform& who, const char* what, Vector3 place);

  Ref<PlayerEventHub> hub_;
  Places<StunnableBody> machines_;
  Places<Projectile> shots_;
  std::map<Ref<StunnableBody>, int> astray_;  ///< for how many looks
  std::map<std::string, std::string> faults_;
};

}  // namespace halvorn
