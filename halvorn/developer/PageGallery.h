#pragma once

#include <memory>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

struct ContentRoller;

/// Shows the HUD with everything on it, then one page after the other, for who works on their look.
class PageGallery : public Behaviour {
 public:
  float secondsPerPage = 3;

 protected:
  void Start() override;

 private:
  Routine Show();
  void FillHud();
  void FillRun();

  std::shared_ptr<ContentRoller> choice_;

  TYPE(PageGallery, Behaviour)
};

}  // namespace halvorn
