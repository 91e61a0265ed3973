#pragma once

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Graphic;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

struct RunModifier;

/// One of the level's objectives and how far it is.
class ObjectiveLine : public Behaviour {
 public:
  int number = 0;          ///< which one; the first is 0
  Ref<CanvasGroup> group;  ///< unseen without such an objective
  Ref<Graphic> disc;       ///< filled when it is met
  Ref<Label> title, progress;
  Ref<Label> description;  ///< may be none
  Ref<Image> sign;         ///< of what it is about, at the plate's end
  bool isHeard = true;     ///< when it is decided

 protected:
  void Update() override;

 private:
  enum class State { None, Pending, Met, Failed };
  static State StateOf(const RunModifier* objective);
  void Show(const RunModifier& objective, State state);
  void Fit();

  State state_ = State::None;
  float edges_ = 0;  ///< of its plate: canvas units that no words take
  float words_ = 0;  ///< canvas units that they take, as far as the plate has come

  TYPE(ObjectiveLine, Behaviour)
};

}  // namespace halvorn
