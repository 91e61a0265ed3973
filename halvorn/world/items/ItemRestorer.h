#pragma once

#include <memory>

#include "engine/base/Color.h"
#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Label;
class AudioSource;
class LineRenderer;
class Sprite;
}  // namespace engine

namespace halvorn {

class MapIconView;
class WorldItem;
struct CollectedItemLink;

/// On items of the kind Restorer: brings back what was collected, the last thing first. An
/// AudioSource beside it is heard meanwhile.
class ItemRestorer : public Behaviour {
 public:
  Ref<GameObject> markerPrefab;  ///< where the item will be; has a WorldPercentText
  float restoreTime = 60;        ///< seconds
  Color lineColour = Color::White;

  std::shared_ptr<CollectedItemLink> Current() const { return current_; }
  void UpdateLine();

 protected:
  void Start() override;
  void Update() override;
  void OnDestroy() override;

 private:
  bool Work();  ///< whether there is something that it brings back now
  std::shared_ptr<CollectedItemLink> FindLatest() const;
  void Claim(std::shared_ptr<CollectedItemLink> link);
  void Restore();

  Ref<WorldItem> item_;
  Ref<AudioSource> sound_;
  std::shared_ptr<CollectedItemLink> current_;
  Ref<LineRenderer> line_;

  TYPE(ItemRestorer, Behaviour)
};

/// Says how far the item has come that appears in its place, there and on the map.
class WorldPercentText : public Behaviour {
 public:
  Ref<Label> text;                      ///< where it stands; may be none
  Ref<Sprite> icon;                     ///< what comes back
  Color iconColour = Color::White;      ///< of its sign on the map
  Color rendererColour = Color::White;  ///< and of what surrounds that
  bool showPercent = true;

  void Show(std::weak_ptr<CollectedItemLink> link, Ref<Sprite> what);

 protected:
  void Update() override;

 private:
  std::weak_ptr<CollectedItemLink> link_;
  Ref<MapIconView> sign_;
  int shownPercent_ = -1;

  TYPE(WorldPercentText, Behaviour)
};

}  // namespace halvorn
