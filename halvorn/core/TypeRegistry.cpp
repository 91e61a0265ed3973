/*
 * Keeps one living manager for each class and clears the mark of a game that is ending when the
 * frame loop resets.
 */
#include "halvorn/core/TypeRegistry.h"

#include "engine/base/Log.h"
#include "engine/scene/Frame.h"

namespace halvorn {

AT_START(Frame::On(Frame::kReset, &TypeRegistry::ResetShutdown));

void TypeRegistry::Register(TypeRegistry& instance) {
  (*instances_)[&instance.Type()] = &instance;
  Registered.Raise(&instance);
}

void TypeRegistry::Unregister(TypeRegistry& instance) {
  const auto found = instances_->find(&instance.Type());
  // A newer manager may have taken the entry already; the older one, destroyed after that, must
  // not remove it.
  if (found != instances_->end() && found->second == Ref<TypeRegistry>(&instance))
    instances_->erase(found);
}

void TypeRegistry::Displace(Ref<TypeRegistry> existing) const {
  // One on an inactive object is neither reported nor destroyed.
  if (!existing || !existing->gameObject->activeInHierarchy()) return;
  Log::Error(Text("There can be only one ", Type().name, ": the one on \"", existing->Name(),
                  "\" gives way to the one on \"", Name(), "\""));
  Object::Destroy(existing);
}

}  // namespace halvorn
