/*
 * Hooks the map manager into the singleton life cycle: Awake and OnDestroy hand over to the base
 * class, which keeps track of the instance. The steps of the map have empty bodies, and what can
 * be asked of it answers with nothing, so callers must cope with an empty column and null
 * references.
 */
#include "halvorn/run/RunMapManager.h"

#include "engine/scene/Describe.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/platform/content/ContentDefinition.h"
#include "halvorn/run/ContentRoller.h"
#include "halvorn/run/FloorDefinition.h"
#include "halvorn/run/LevelManager.h"
#include "halvorn/run/RewardItemView.h"

namespace halvorn {

DESCRIBE(RunMapManager,
         FIELDS(levelManagerPrefab, nodePrefab, pathLinkPrefab, nodeRotationRange, runEndItems))

void RunMapManager::Awake() { SingletonBehaviour::Awake(); }
void RunMapManager::Start() {}
void RunMapManager::OnDestroy() { SingletonBehaviour::OnDestroy(); }
void RunMapManager::BuildRunMap() {}
void RunMapManager::DrawVisitedPath() {}
// The list is static because a reference is returned, which has to outlive the call.
const std::vector<Ref<RewardItemView>>& RunMapManager::CurrentColumnNodes() const {
  static const std::vector<Ref<RewardItemView>> none;
  return none;
}
Ref<RewardItemView> RunMapManager::SelectedNode() const { return {}; }
void RunMapManager::LoadLevelForChoice(Ref<ContentRoller>) {}
void RunMapManager::LoadSelectedLevel() {}
void RunMapManager::UnloadBaseScene() {}
void RunMapManager::AdvanceFloor() {}
Ref<FloorDefinition> RunMapManager::MakeFloorDefinition(int, bool) const { return {}; }

}  // namespace halvorn
