#pragma once

#include <functional>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Environment;
}

namespace halvorn {

/// The air of a place, with what others do to it for a while. They may come and go in any order:
/// nobody has to remember what was there before him.
class PlaceAir {
 public:
  using Change = std::function<void(engine::Environment&)>;

  /// What he does to it from now on, in the place of what he did before; none ends that.
  static void Set(const Object& who, Change change);
  /// As it is without them; none for the standard air.
  static Ref<Environment> Get();
  /// Lets another air flow in: 0 leaves this one as it is, 1 makes it the other.
  static void Blend(engine::Environment& air, const engine::Environment& other, float part);
};

/// Lets the air of a new place flow in where one stands and sees it.
class AirFlow : public Behaviour {
 public:
  float seconds = 1.5f;

 protected:
  void Update() override;
  void OnDisable() override;

 private:
  Ref<Environment> place_;
  bool isStandard_ = true;          ///< there is none
  Ref<Environment> here_, before_;  ///< copies, as places may go: it, and what was seen before
  float left_ = 0;                  ///< of that, 1 to 0

  TYPE(AirFlow, Behaviour)
};

}  // namespace halvorn
