#include "halvorn/developer/FreeFlyCamera.h"

#include "engine/animation/Animation.h"
#include "engine/base/Time.h"
#include "engine/input/Input.h"
#include "engine/scene/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/ui/Gui.h"
#include "halvorn/animation/springs/SpringBoneChain.h"
#include "halvorn/core/InputService.h"

namespace halvorn {

DESCRIBE(FreeFlyCamera, FIELDS(target))

void FreeFlyCamera::Update() {
  const float turn = Input::GetAxis(InputService::kMoveX) * 200;
  const float speed = Input::GetAxis(InputService::kMoveY) * 4;
  target->transform->Rotate({0, turn * Time::deltaTime, 0});
  target->transform->Translate(transform->Forward() * speed * Time::deltaTime, true);
}

static void ShowToggle(Rect place, std::string_view text, Ref<Behaviour> behaviour) {
  behaviour->SetEnabled(GUI::Toggle(place, behaviour->enabled(), text));
}

void FreeFlyCamera::OnGUI() {
  GUI::Label({50, 50, 200, 20}, "Body");
  if (const auto animation = target->GetComponent<Animation>())
    ShowToggle({50, 70, 200, 20}, "Animation", animation);

  const auto chains = target->GetComponents<SpringBoneChain>();
  if (chains.size() < 3) return;
  GUI::Label({50, 100, 200, 20}, "Loose parts");
  ShowToggle({50, 120, 100, 20}, "First pair", chains[0]);
  chains[1]->SetEnabled(chains[0]->enabled());
  ShowToggle({50, 140, 100, 20}, "Third", chains[2]);
}

}  // namespace halvorn
