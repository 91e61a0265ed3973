#pragma once

#include <string>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class CanvasGroup;
class Graphic;
class Image;
class Label;
}  // namespace engine

namespace halvorn {

class EnemyBase;
class WorldItem;

/// Names a great enemy, or an item that is being broken, and shows what is left of it. A second
/// enemy has a bar of its own below the first, and so has what one enemy will have left when its
/// first is used up.
class HudPopup : public Behaviour {
 public:
  /// One bar and what follows it, both as wide as what is left.
  struct Bar {
    Ref<GameObject> root;  ///< there while it is needed
    Ref<Graphic> graphic;
    Ref<Transform> bar, trail;

    Ref<EnemyBase> target{};
    float shown = 0, lastHit = -1;  ///< what was left; game time
    float trailPace = 0;            ///< of its width, a second; 0 while it has arrived
  };

  Ref<CanvasGroup> group;
  Ref<Label> nameText, healthText;
  Ref<Image> icon;
  Bar first, second;
  Color hitColour{1, 0, 0, 1};  ///< right after a hit
  Ref<CanvasGroup> replaced;    ///< stands there otherwise; may be none
  std::string shownSound;       ///< while the bars fill for the first time

  // Seconds.
  float fadeDuration = 0.3f;
  float fillDuration = 1;       ///< of the bar, when it is first seen
  float trailDelay = 0.3f;      ///< from a hit until the trail follows
  float flashDuration = 0.05f;  ///< of the hit's colour
  float itemTimeout = 10;       ///< without a hit, until an item's bar goes
  // Of the bar's width, a second: how its trail follows what a hit took away, and what little one.
  float trailSpeed = 0.6f, slowTrailSpeed = 0.25f;

  void ShowIcon(Ref<EnemyBase> enemy);
  void ShowTextured(Ref<WorldItem> item);
  void Leave(const WorldItem& item);                ///< it stands elsewhere now
  void RestartTimer() { elapsed_ = fadeDuration; }  ///< its bar fills anew

 protected:
  void Start() override;
  void Update() override;

 private:
  bool IsFight() const;
  void TakeUpFight();
  void Title();
  void Fade(bool isVisible);
  void ShowBars();
  void UpdateBar(Bar& bar, float fraction);
  void MoveTrail(Bar& bar, float now) const;
  void ShowHealth();
  void ShowEnd();
  void Forget();

  Ref<WorldItem> item_;
  float elapsed_ = 0;  ///< seconds since it came
  bool isHeard_ = false;
  bool isWatched_ = false;  ///< whose bar was seen last wasn't forgotten before his end
  int shownHealth_ = -1;
  Color normalColour_;

  TYPE(HudPopup, Behaviour)
};

}  // namespace halvorn
