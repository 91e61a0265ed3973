#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Button;
class Label;
}  // namespace engine

namespace halvorn {

/// Fills a field with copies of a thing, and tells what they cost the motion kit.
class KitBenchmark : public Behaviour {
 public:
  Ref<Button> increaseButton, decreaseButton;
  Ref<Label> statsText;
  Ref<Transform> prefab;
  Vector3 spacing;  ///< metres from one to the next; y is how high they begin
  int count = 0;    ///< on each side of the field

  int Total() const { return total_; }
  void Increase();
  void Decrease();

 protected:
  void Start() override;
  void Update() override;

 private:
  void Respawn();

  int total_ = 0;

  TYPE(KitBenchmark, Behaviour)
};

}  // namespace halvorn
