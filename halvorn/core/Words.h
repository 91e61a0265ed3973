#pragma once

#include <string_view>

namespace halvorn {

/// How the name of an operation begins that a component offers to its MessageRouter. The name of
/// the message follows: `void OnStart_Jump()`, `Vector3 OnGet_Position()`.
struct HandlerWords {
  using Word = std::string_view;
  // Events, requests, questions and values.
  static constexpr Word kEvent = "OnEvent_";  ///< takes what is sent, may give an answer
  static constexpr Word kAsk = "OnAsk_";      ///< takes what is asked about, gives a bool
  static constexpr Word kGet = "OnGet_";      ///< gives the value
  static constexpr Word kSet = "OnSet_";      ///< takes the value
  // Activities. They take nothing; the first two give a bool.
  static constexpr Word kCanStart = "CanStart_";
  static constexpr Word kCanStop = "CanStop_";
  static constexpr Word kStart = "OnStart_";
  static constexpr Word kStop = "OnStop_";
  static constexpr Word kStartRefused = "OnStartRefused_";
  static constexpr Word kStopRefused = "OnStopRefused_";

  static constexpr Word kAll[] = {kEvent,   kAsk,   kGet,  kSet,          kCanStart,
                                  kCanStop, kStart, kStop, kStartRefused, kStopRefused};
};

/// The words of parameter texts: `type FirstPersonMotor`, `canFly true`.
struct ParameterWords {
  static constexpr std::string_view kType = "type";
  static constexpr std::string_view kTrue = "true";
  static constexpr std::string_view kFalse = "false";
  static constexpr std::string_view kDefaultProfile = "Default";  ///< a component's own values
};

/// The names of the events that go through NamedEventRegistry.
struct EventNames {
  static constexpr std::string_view kSpawn = "Spawn";      ///< FrameworkPool::SpawnEvent
  static constexpr std::string_view kDespawn = "Despawn";  ///< FrameworkPool::DespawnEvent
  static constexpr std::string_view kDamage = "Damage";    ///< who is hurt, by what, how much
  static constexpr std::string_view kDeath = "Death";      ///< of the player
};

/// The names of messages to an object that was met: GameObject::SendMessage, or, for kOwner,
/// NamedHandlerRegistry.
struct MessageNames {
  static constexpr std::string_view kDamage = "Damage";  ///< a DamageInfo, or only a float
  static constexpr std::string_view kDeath = "Die";      ///< its hit points have run out
  static constexpr std::string_view kKill = "Kill";      ///< by whom and with what
  static constexpr std::string_view kHit = "Hit";        ///< what hurts by touch has hurt somebody
  static constexpr std::string_view kOwner = "Owner";    ///< whose doing a spawned thing is
};

}  // namespace halvorn
