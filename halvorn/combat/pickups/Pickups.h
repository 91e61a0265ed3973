#pragma once

#include "halvorn/combat/pickups/ItemPickup.h"

namespace engine {
class Sprite;
}

namespace halvorn {

/// Gives hit points back to who has lost some.
class HealPickup : public ItemPickup {
 public:
  float healAmount = 1;  ///< hit points

 protected:
  bool TryGive(PlayerCharacter& recipient) override;

  TYPE(HealPickup, ItemPickup)
};

/// Money, for whoever lives.
class TokenPickup : public ItemPickup {
 public:
  int tokenCount = 1;

  /// What flies to whoever has won is his though he leaves before it arrives. Gives the sum.
  static int PayAhead();

 protected:
  bool TryGive(PlayerCharacter& recipient) override;

 private:
  bool isPaid_ = false;

  TYPE(TokenPickup, ItemPickup)
};

/// Slows the time for as long as it is away, which is its `respawnTime`.
class SlowMotionPickup : public ItemPickup {
 public:
  Ref<GameObject> view;  ///< there for as long: what is away can't show how it looks; may be none

 protected:
  void Tick() override;
  void OnDisable() override;
  void OnDestroy() override { LetTimeGoOn(); }  ///< nobody else would
  void Remove() override;
  void Respawn() override;
  bool TryGive(PlayerCharacter& recipient) override;

 private:
  void WatchHolder();
  void SetTimeScale(float scale);
  void StepTowards(float scale, float speed);
  void LetTimeGoOn();

  bool slowsTime_ = false;
  Ref<GameObject> shown_;  ///< the view
  Ref<PlayerCharacter> holder_;
  ScheduledCallbackHandle watch_;

  TYPE(SlowMotionPickup, ItemPickup)
};

/// Switches a state of the player's rig on for as long as it is away.
class TimedEffectPickup : public ItemPickup {
 public:
  std::string effect;    ///< the state's name
  std::string endSound;  ///< an event: it has worn off
  Ref<Sprite> icon;      ///< counts down on the HUD meanwhile; may be none

 protected:
  void Tick() override;
  void OnDestroy() override;
  bool TryGive(PlayerCharacter& recipient) override;

 private:
  void End();

  Ref<PlayerCharacter> holder_;
  ScheduledCallbackHandle effectTimer_;

  TYPE(TimedEffectPickup, ItemPickup)
};

}  // namespace halvorn
