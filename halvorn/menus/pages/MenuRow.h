#pragma once

#include <string>

#include "engine/scene/Behaviour.h"
#include "engine/scene/WiredEvent.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// What a row of a menu says and does: it hands both to the label and the button below it.
class MenuRow : public Behaviour {
 public:
  std::string text;              ///< in the base language; empty where its page writes it
  std::string category{"Menu"};  ///< of its translation
  float fontSize = 34;           ///< canvas units
  WiredEvent onClick;

 protected:
  void Awake() override;

  TYPE(MenuRow, Behaviour)
};

}  // namespace halvorn
