/*
 * Shows objects whose keys are in the run inventory, and switches the targets of all enabled
 * SharedEnableSwitch objects together. MarkDirty only raises a shared counter, which each toggle
 * compares in Update with the value it saw last, so several changes between two frames cost one
 * refresh.
 */
#include "halvorn/menus/station/ActiveStateToggle.h"

#include "engine/base/Language.h"
#include "engine/scene/Describe.h"
#include "engine/ui/Label.h"
#include "halvorn/run/RunInventory.h"

namespace halvorn {

RECORD(OwnedObject, key, object, label)
DESCRIBE(ActiveStateToggle, FIELDS(entries, useInventory), CALLS(HideAll))
DESCRIBE(SharedEnableSwitch, FIELDS(target), MUST_HAVE(target))

void ActiveStateToggle::Start() {
  for (const OwnedObject& entry : entries)
    if (entry.label) entry.label->text = ToUpper(entry.key);
  HideAll();
  Refresh();
}

void ActiveStateToggle::Update() {
  if (seenChanges_ != *changes_) Refresh();
}

void ActiveStateToggle::Refresh() {
  seenChanges_ = *changes_;
  if (!useInventory) return;
  // Hiding everything first lets one owned key suffice; hiding entry by entry could undo what
  // another key has shown.
  HideAll();
  for (const OwnedObject& entry : entries)  // an object may have several keys
    if (RunInventory::Instance()->ContainsId(entry.key)) entry.object->SetActive(true);
}

void ActiveStateToggle::HideAll() {
  for (const OwnedObject& entry : entries) entry.object->SetActive(false);
}

void SharedEnableSwitch::OnEnable() { all_->push_back(this); }
void SharedEnableSwitch::OnDisable() { std::erase(*all_, Ref<SharedEnableSwitch>(this)); }

void SharedEnableSwitch::SetAllEnabled(bool enabled) {
  for (SharedEnableSwitch& each : Alive(*all_)) each.target->SetEnabled(enabled);
}

}  // namespace halvorn
