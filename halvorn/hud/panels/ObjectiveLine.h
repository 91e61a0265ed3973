#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Graphic;
class Label;
}  // namespace engine

namespace halvorn {

struct RunModifier;

/// One of the level's objectives and how far it is; what it is about is told while that is new.
class ObjectiveLine : public Behaviour {
 public:
  int number = 0;          ///< which one; the first is 0
  Ref<CanvasGroup> group;  ///< unseen without such an objective
  Ref<Graphic> disc;       ///< filled when it is met
  Ref<Label> title, progress;
  Ref<Label> description;  ///< may be none
  bool isHeard = true;     ///< when it is decided

 protected:
  void Update() override;

 private:
  enum class State { None, Pending, Met, Failed };
  static State StateOf(const RunModifier* objective);
  void Show(const RunModifier& objective, State state);
  void Fit();
  bool HasNews(const std::string& told);

  State state_ = State::None;
  std::string shown_;             ///< its title
  float edges_ = 0;               ///< of its plate: canvas units that no words take
  float wholeness_ = 1;           ///< 0 without its title, 1 with it
  float least_ = 0;               ///< canvas units that its words take without the title
  float newsEnd_ = 0, told_ = 0;  ///< game time: until when it is new, and when it was told last

  TYPE(ObjectiveLine, Behaviour)
};

}  // namespace halvorn
