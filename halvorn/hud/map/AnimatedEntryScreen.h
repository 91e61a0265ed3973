#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Random.h"
#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class Image;
class Label;
}  // namespace engine

namespace halvorn {

class CaptionSequence;
class WorldItem;
enum class WorldItemKind;

/// The card of a level that has just begun: a view from above, which flies to its middle, on to
/// whatever is new to the player while that is being told of, and back. It is gone when all is
/// said, or when a fight begins; it waits for the end of one.
class AnimatedEntryScreen : public SingletonBehaviour<AnimatedEntryScreen> {
 public:
  Ref<GameObject> card;
  float scaleSpeed = 3.5f;  ///< of its size, a second
  float showDelay = 0.35f;  ///< seconds, the first time
  float moveDelay = 0.4f;   ///< seconds from then on until the view moves
  float moveSpeed = 90;     ///< metres a second
  float stayTime = 3;       ///< seconds over the middle, when there is nothing more to show
  float arrivedSize = 45;   ///< metres from the middle to the edge, over a thing
  float sizeRate = 3;       ///< how fast that is taken, a second

  // Its rim while it travels, and over a thing.
  Ref<Image> frameImage;
  Color travellingColour, arrivedColour;
  float travellingWidth = 10, arrivedWidth = 20;  ///< canvas units
  Ref<GameObject> thingSign;                      ///< over a thing: its picture
  Ref<Image> thingImage;
  Ref<GameObject> badge;  ///< there if something in the level covers its map
  Ref<Label> countText;   ///< the machines that are left

  // What the map's camera draws.
  Vector3 viewPosition;
  float viewSize = 200;

  bool IsShown() const { return state_ != State::Hidden && state_ != State::Waiting; }

  void ShowNextEntry();
  void HideImmediate();
  void CentreOnLevel();
  void FocusOnKind(WorldItemKind kind);

 protected:
  void Awake() override;
  void Update() override;

 private:
  enum class State { PoppingIn, Waiting, Moving, PoppingOut, Hidden };

  void OnLevelReady();
  void OnEncounterKey(const std::string& key);
  bool HasArrived() const;
  void Choose();
  void Begin();
  void PopIn();
  void CountMachines();
  void PopOut();
  void MoveView();
  void Arrive();
  void SetFramed(bool travels);
  void SetMoving(bool moves);
  bool MayGo() const;
  void SetScale(float scale);

  State state_ = State::Hidden;
  bool levelReady_ = false;
  bool centred_ = false;  ///< it flies to the middle of the level, not to a thing
  bool arrived_ = false, moving_ = false;
  bool comesBack_ = false;  ///< a fight took it away before it could be read
  Vector3 target_;
  float travelSize_ = 200;
  float nextTime_ = 0;    ///< game time: when it pops in, and then moves
  float quietSince_ = 0;  ///< game time, since there has been nothing to show
  struct Entry {
    Ref<CaptionSequence> caption;
    Ref<WorldItem> item;  ///< that it is about
  };
  Entry chosen_;  ///< something new; may be none

  RandomStream looks_;

  TYPE(AnimatedEntryScreen, SingletonBehaviour<AnimatedEntryScreen>)
};

}  // namespace halvorn
