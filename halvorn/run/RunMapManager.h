#pragma once

#include <vector>

#include "halvorn/core/SingletonBehaviour.h"

namespace engine {
class RectTransform;
class Scene;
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

/// Leads from level to level: draws the map of the run and loads what is chosen on it.
///
/// Three scenes are open at a time. The run scene, with this manager, stays. The level is built in
/// the base scene, which is thrown away with it. The level scene holds what belongs to the chosen
/// content, whose name it bears.
class RunMapManager : public SingletonBehaviour<RunMapManager> {
 public:
  static constexpr const char* kBaseScene = "base";

  Ref<LevelManager> levelManagerPrefab;
  Ref<RewardItemView> nodePrefab;
  Ref<RectTransform> pathLinkPrefab;  ///< joins the nodes that were chosen
  float nodeRotationRange = 45;       ///< degrees; nodes are rolled by up to this

  std::vector<Ref<ContentDefinition>> runEndItems;  ///< told of when a level is cleared

  Ref<ContentRoller> selectedChoice;  ///< the level that is loaded or being loaded
  Ref<Scene> baseScene, levelScene;   ///< none while they aren't loaded
  bool levelLoading = false;

  /// Draws the map of this segment anew, with what each level within reach offers.
  void BuildRunMap();
  void DrawVisitedPath();
  /// The nodes of the floor that comes next; empty when the map has none for it.
  const std::vector<Ref<RewardItemView>>& CurrentColumnNodes() const;
  /// The node that is chosen there; may be none.
  Ref<RewardItemView> SelectedNode() const;

  /// Loads the level of a choice; with none, only closes the last one.
  void LoadLevelForChoice(Ref<ContentRoller> choice);
  void LoadSelectedLevel();
  /// Throws the level away and makes room for the next one.
  void UnloadBaseScene();
  /// A level was cleared.
  void AdvanceFloor();

  /// For floors beyond the first segment.
  Ref<FloorDefinition> MakeFloorDefinition(int depth, bool lead) const;

 protected:
  void Awake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  std::vector<std::vector<Ref<RewardItemView>>> nodeViews_;  ///< by column and row

  TYPE(RunMapManager, SingletonBehaviour<RunMapManager>)
};

}  // namespace halvorn
