#pragma once

#include <string>
#include <string_view>

#include "engine/scene/GameObject.h"
#include "engine/scene/Transform.h"
#include "halvorn/Engine.h"

namespace halvorn {

/// Small things that the player's and the weapons' parts do all the time.
struct FrameworkUtility {
  // Through the scene's FrameworkPool, if there is one, else plainly.
  static Ref<GameObject> Instantiate(Ref<GameObject> prefab, Vector3 position = {},
                                     Quaternion rotation = Quaternion::Identity);
  static void Destroy(Ref<GameObject> object, float delay = 0);

  static void SetActive(Ref<GameObject> object, bool active) { object->SetActive(active); }
  static bool IsActive(Ref<GameObject> object) { return object->activeSelf(); }

  /// False for itself, and when either is missing.
  static bool IsDescendantOf(Ref<Transform> transform, Ref<Transform> ancestor);
  /// Its transform; for a transform the one above.
  static Ref<Transform> TransformOrParent(Ref<Component> component);
  // By name in any case, or by its beginning. Inactive ones only if wanted, and neither those that
  // are reached from an inactive one below.
  static Ref<Transform> FindChildByName(Ref<Transform> root, std::string_view name,
                                        bool includeInactive = false, bool prefixMatch = false);
  static Ref<Transform> FindParentByName(Ref<Transform> transform, std::string_view name,
                                         bool includeInactive = false, bool prefixMatch = false);

  /// A locked cursor is hidden, too.
  static bool CursorLocked();
  static void SetCursorLocked(bool locked);

  /// Drawn at random; no two are the same.
  static int NewUniqueId();
  static void ClearUniqueIds();
  /// Which functions of the game have led here, the outermost first, for the log: what has called
  /// this one is the last. `skipFrames` leaves out so many of the last.
  static std::string DescribeCallStack(int skipFrames = 0, bool innermostOnly = false);
  /// The same for the same place, to a millimetre in height.
  static int PositionHash(Vector3 position);
};

}  // namespace halvorn
