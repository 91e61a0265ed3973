#include "halvorn/menus/results/RideHaste.h"

#include <string_view>

#include "engine/base/Mathf.h"
#include "engine/base/Time.h"
#include "halvorn/platform/input/InputManager.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/run/RunInventory.h"

namespace halvorn {

constexpr std::string_view kHasteName = "Haste";  // among what he has been told

bool RideHaste::Follow(bool isOnTheWay) {
  constexpr float kFast = 3, kTime = 0.3f;  // times as fast; seconds until it is
  constexpr float kMeant = 0.6f;            // longer than a press
  isPressed_ |= SaveManager::Options().interactHoldAfterUse &&
                InputManager::GetButtonDown(InputActionId::GoOn);
  isPressed_ &= isOnTheWay;
  const bool isHeld = isPressed_ || InputManager::GetButton(InputActionId::GoOn);
  pace_ = Mathf::MoveTowards(pace_, isHeld ? kFast : 1, Time::deltaTime * (kFast - 1) / kTime);
  heldFor_ = isHeld && isOnTheWay ? heldFor_ + Time::deltaTime : 0;
  return heldFor_ >= kMeant && SaveManager::Instance()->profile.MarkSeen(kHasteName);
}

/// Whoever has ended two runs without it wants to look out.
bool RideHaste::IsToBeTold() {
  constexpr int kRuns = 2;
  const auto inventory = RunInventory::Instance();
  return !SaveManager::Instance()->profile.HasSeen(kHasteName) &&
         !(inventory && inventory->GetRunTally().runsPlayed >= kRuns);
}

}  // namespace halvorn
