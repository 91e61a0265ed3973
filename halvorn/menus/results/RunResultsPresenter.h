#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "engine/base/Vector.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/menus/results/Ride.h"

namespace engine {
class Animator;
class CanvasGroup;
class Image;
class Label;
class RectTransform;
class Sprite;
}  // namespace engine

namespace halvorn {

struct ContentEntry;
struct ContentRoller;

/// An objective of the level that is shown on the board.
struct ModifierLine {
  Ref<Label> title, value;
  Ref<Image> ring, sign;  ///< the sign of what it is about takes the ring's place
};

/// The board that shows how a level ended, the map of the run and what each choice offers. The
/// nodes of the map are children of its root, which slides so that the place of interest lies
/// before the player.
class RunResultsPresenter : public SingletonBehaviour<RunResultsPresenter> {
 public:
  enum class Outcome { Choices, Level, Event };

  Ref<Transform> boardRoot;
  Ref<CanvasGroup> floorArcs;    ///< of the map
  Ref<Transform> standPoint;     ///< the player stands here
  Ref<Transform> viewReference;  ///< and looks like this
  Ref<Transform> pointer;        ///< turned to where the lift will go
  Ref<RectTransform> mapMarker;

  // One of these is seen at a time.
  Ref<CanvasGroup> choicesGroup, levelResultsGroup, eventGroup, entryGroup;
  Ref<Animator> boardAnimator, choicePanelAnimator;
  int slideEasing = Easing::InOutCubic;

  // What the selected choice offers.
  Ref<CanvasGroup> detailsGroup;
  Ref<RectTransform> detailsLayout;
  Ref<Label> levelLabel, rewardTitle, description, contentName, contentCount, totals;
  Ref<Label> healingCount, machineCount, guardCount;
  std::vector<ModifierLine> modifierLines;
  Ref<Image> contentIconTemplate, weaponIconTemplate;  ///< copied for each

  void ShowOutcome(Outcome outcome);
  void CloseBoard();
  bool IsShown() const { return isShown_; }
  bool IsSeen() const;  ///< also while it goes back into its wall
  void BeginRoutine();
  void FadeToEntryGroup() { FadeTo(entryGroup); }
  void FadeToEventGroup() { FadeTo(eventGroup); }
  void ShowChoicePanel();
  void ShowOnlyWay(Ref<ContentRoller> choice);  ///< for who has nothing to choose yet
  void KeepChosen();                            ///< what it offers stays to be read, its keys go
  void HideChoicePanel();
  void BuildStatLines(Ref<ContentRoller> choice);
  void Translate();  ///< what the choice offers, into the language that there is now

  // Where the board lies.
  /// The point of the map that shall lie before the player.
  static Vector3 BoardOffset();
  static float SlideDuration();  ///< seconds
  void PlaceForMode();
  void PlaceLeft();
  void PlaceRight();
  Ride<Vector3> SlideToOffset(float seconds) const;  ///< which the lift takes at its own pace
  /// Where the pointer is, on the map.
  Vector2 MarkerAnchoredPosition();
  void RotatePointer(float yaw, float seconds);

  static void MovePlayerToStandPoint();
  /// Turns the player to the board and keeps him there.
  void FocusPlayerOnBoard(float seconds);

 protected:
  void Update() override;

 private:
  void ShowOffer(Ref<ContentRoller> choice);
  void WriteOffer();
  void WriteList(std::vector<ContentEntry> entries);
  void FadeTo(Ref<CanvasGroup> shown);
  void ShowIcons(std::vector<Ref<Image>>& icons, Ref<Image> pattern,
                 const std::vector<Ref<Sprite>>& sprites);
  void ShowCaption(const ContentRoller& choice);

  Ref<ContentRoller> choice_;  ///< whose offer one reads
  bool isShown_ = false;
  bool isPanelShown_ = false;  ///< or the animator would keep a needless trigger for the next time
  std::vector<Ref<Image>> contentIcons_, weaponIcons_;

  TYPE(RunResultsPresenter, SingletonBehaviour<RunResultsPresenter>)
};

}  // namespace halvorn
