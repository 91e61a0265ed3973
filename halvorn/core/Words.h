#pragma once

#include <string_view>

namespace halvorn {

/// How the name of an operation begins that a component offers to its MessageRouter. The name of
/// the message follows: `void OnStart_Jump()`, `Vector3 OnGet_Position()`.
struct HandlerWords {
  static constexpr std::string_view kEvent = "OnEvent_",  // void or a result; takes what is sent
      kAsk = "OnAsk_",                                    // bool; takes what is asked about
      kGet = "OnGet_",                                    // the value
      kSet = "OnSet_",                                    // void; takes the value
      kCanStart = "CanStart_",                            // bool
      kCanStop = "CanStop_",                              // bool
      kStart = "OnStart_",                                // void, as the rest
      kStop = "OnStop_",                                  //
      kStartRefused = "OnStartRefused_",                  //
      kStopRefused = "OnStopRefused_";
  static constexpr std::string_view kAll[] = {
      kEvent, kCanStart, kCanStop, kStart, kStop, kAsk, kGet, kSet, kStartRefused, kStopRefused};
};

/// The words of parameter texts: `type FirstPersonMotor`, `canFly true`.
struct ParameterWords {
  static constexpr std::string_view kType = "type", kTrue = "true", kFalse = "false";
  /// The profile that holds a component's own values.
  static constexpr std::string_view kDefaultProfile = "Default";
};

/// What the named event registry is used for.
struct EventNames {
  static constexpr std::string_view
      kSpawn = "Spawn",      // (prefab, position, rotation) gives the new object
      kDespawn = "Despawn",  // (object, delay in seconds)
      kDamage = "Damage";    // (target, instigator, amount)
};

}  // namespace halvorn
