/*
 * Passes a shot on, either to the receivers that Start gathers once from the children or to the
 * first target alone.
 */
#include "halvorn/combat/weapons/InterfaceTargetBinding.h"

#include "engine/scene/Describe.h"

namespace halvorn {

DESCRIBE(InterfaceTargetBinding, FIELDS(broadcast, targets))

void InterfaceTargetBinding::Start() {
  if (broadcast) receivers_ = GetComponentsInChildren<BindingReceiver>();
}

void InterfaceTargetBinding::Fire(Ref<Object> source) {
  if (broadcast) {
    for (BindingReceiver& receiver : Alive(receivers_)) receiver.Receive();
  } else if (source && !targets.empty()) {
    // A target that is no BindingReceiver is passed over.
    if (auto* receiver = dynamic_cast<BindingReceiver*>(targets.front().Get())) receiver->Receive();
  }
}

}  // namespace halvorn
