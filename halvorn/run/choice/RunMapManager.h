#pragma once

#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/base/Curve.h"
#include "halvorn/core/SingletonBehaviour.h"
#include "halvorn/level/layout/LayoutParameters.h"

namespace engine {
class Image;
class RectTransform;
class Scene;
class Sprite;
enum class LoadSceneMode;
}  // namespace engine

namespace halvorn {

class ContentDefinition;
class FloorDefinition;
class LevelManager;
class RewardDefinition;
class RewardItemView;
struct ContentRoller;
struct RunMapColumn;
struct RunMapEntry;
struct RunRecord;

/// Something that takes its time.
struct TimedCurve {
  AnimationCurve curve;  ///< over 0 to 1
  float duration = 0;    ///< seconds
};

/// The picture that stands for a kind of layout.
struct LayoutIcon {
  LayoutKind kind = LayoutKind::Standard;
  Ref<Sprite> sprite;
};

/// Leads from level to level: draws the map of the run and loads what is chosen on it.
///
/// Three scenes are open at a time. The run scene, with this manager, stays. The level is built in
/// the stage, which is thrown away with it. The level scene holds what belongs to the chosen
/// content, beside whose file it lies.
class RunMapManager : public SingletonBehaviour<RunMapManager> {
 public:
  static constexpr const char* kBaseScene = "levels/stage";

  Ref<LevelManager> levelManagerPrefab;

  // The map.
  Ref<Transform> mapRoot;  ///< its nodes and ways hang here
  Vector3 pathStart;       ///< from where the first way leads
  Ref<RewardItemView> nodePrefab;
  Ref<RectTransform> pathLinkPrefab;  ///< joins the nodes that were chosen
  Ref<Image> floorArc;                ///< lies round each floor; copied where it is
  float nodeRotationRange = 45;       ///< degrees; nodes are rolled by up to this
  TimedCurve haloShow, haloHide;      ///< opacity of what marks a node
  TimedCurve haloScale;               ///< its size; backwards when it goes
  std::vector<LayoutIcon> layoutIcons;

  std::vector<Ref<ContentDefinition>> runEndItems;  ///< found in this level

  Ref<ContentRoller> selectedChoice;  ///< the level that is loaded or being loaded
  Ref<Scene> baseScene, levelScene;   ///< none while they aren't loaded
  bool levelLoading = false;

  /// Draws the map of this segment anew, with what each level within reach offers.
  void BuildRunMap();
  /// The chosen level shows other things than he was offered; whoever comes back to it finds those.
  void NoteOffer();
  void DrawVisitedPath();
  /// The nodes of the floor that comes next; empty when the map has none for it.
  const std::vector<Ref<RewardItemView>>& CurrentColumnNodes() const;
  /// The node that is chosen there; may be none.
  Ref<RewardItemView> SelectedNode() const;
  /// The node that is chosen in a column, counted from 0; may be none.
  Ref<RewardItemView> ChosenNode(int column) const;

  /// Loads the level of a choice; with none, only closes the last one.
  void LoadLevelForChoice(Ref<ContentRoller> choice);
  void LoadSelectedLevel();
  /// Throws the level away and makes room for the next one.
  void UnloadBaseScene();
  /// A level was cleared.
  void AdvanceFloor();

  /// For floors beyond the first segment.
  Ref<FloorDefinition> MakeFloorDefinition(int depth, bool lead);

 protected:
  void Awake() override;
  void Start() override;

 private:
  std::vector<Ref<FloorDefinition>> SegmentFloors(const RunRecord& run);
  void BuildColumn(RunRecord& run, int column, FloorDefinition& floor, float height);
  void DrawArc(float height);
  RunMapColumn DrawColumn(const RunRecord& run, int column, const FloorDefinition& floor) const;
  Ref<RewardDefinition> ContentOf(const RunRecord& run, int column, const RunMapEntry& entry) const;
  Ref<RewardItemView> PlaceNode(Vector3 position, int column, int row) const;
  Ref<ContentRoller> Keep(std::unique_ptr<ContentRoller> choice);
  void WriteObjectives();
  void UseColours(std::string_view paletteKey, Ref<Object> user = {});
  void UseFirstColours() { UseColours(""); }

  void OnSceneLoaded(Ref<Scene> scene, LoadSceneMode mode);
  void OnSceneUnloaded(Ref<Scene> scene);
  void LoadRequestedLevel();
  void LoadFirstLevel();
  Routine SwitchLevelScene();

  std::vector<std::vector<Ref<RewardItemView>>> nodeViews_;  ///< by column and row
  std::vector<Ref<GameObject>> pathLinks_, floorArcs_;
  std::vector<std::unique_ptr<ContentRoller>> choices_;  ///< of the map, and the one being played
  std::map<std::pair<int, bool>, Ref<FloorDefinition>> madeFloors_;  ///< by depth and lead
  bool firstBaseLoadDone_ = false;
  bool baseReloadPending_ = false;

  TYPE(RunMapManager, SingletonBehaviour<RunMapManager>)
};

}  // namespace halvorn
