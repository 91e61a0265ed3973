#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class TetherEnemy;
class TetherSegment;

/// A disc of ink that the serpent comes out of or dives into, one segment after the other. Its z
/// axis points the way out.
class TetherPortal : public Behaviour {
 public:
  float radius = 5;       ///< metres from its middle at which a segment is through
  float interval = 0.8f;  ///< seconds after which the next one is through in any case
  float growTime = 0.4f;  ///< seconds in which it opens, and closes
  std::string openSound;

  Ref<TetherEnemy> owner;
  bool hideMode = false;  ///< they go in; otherwise they come out

 protected:
  void Start() override;
  void FixedUpdate() override;

 private:
  void Process(TetherSegment& segment);
  bool IsNextThrough() const;
  void Close();

  std::size_t next_ = 0;  ///< of the machine's segments
  float sinceLast_ = 0;   ///< seconds
  float age_ = 0, closedAt_ = 0;

  TYPE(TetherPortal, Behaviour)
};

}  // namespace halvorn
