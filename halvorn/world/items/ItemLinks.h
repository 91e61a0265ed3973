#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vector.h"
#include "halvorn/bodies/StunnableBody.h"

namespace engine {
class LineRenderer;
}

namespace halvorn {

class SimpleRotator;
class WorldItem;

/// Lines between items are for the map: level, and high above both.
struct ItemLine {
  static Ref<LineRenderer> Spawn(Ref<Transform> parent, Color colour);
  static void Place(LineRenderer& line, const WorldItem& from, const WorldItem& to);
  static void Place(LineRenderer& line, Vector3 from, Vector3 to);
};

/// On items of the kind Tethers: ties its item to two others. Whoever hits one of those raises the
/// alarm, and when one is collected another takes its place.
class TetherLineSet : public Behaviour {
 public:
  Color lineColour = Color::White;
  Ref<GameObject> threadPrefab;  ///< shows in its hall what is tied; may be none

  void Link(bool onlyKindZero);
  void RemoveTarget(Ref<WorldItem> item);
  void Release();  ///< all of them; another one may take them
  void UpdateLines();
  int TetherCount() const { return static_cast<int>(tethers_.size()); }

 protected:
  void Start() override;
  void OnDestroy() override { Release(); }

 private:
  struct Tether {
    Ref<WorldItem> target;
    Ref<LineRenderer> line;
    Ref<GameObject> thread;
  };
  void FillUp();

  Ref<WorldItem> ownItem_;
  std::vector<Tether> tethers_;

  TYPE(TetherLineSet, Behaviour)
};

/// On items of the kind BeamGuard: nothing hurts another item while it stands.
class TrackingBeamProp : public StunPart {
 public:
  Color lineColour = Color::White;
  Ref<GameObject> linkPrefab;                       ///< hangs on what it protects; may be none
  Ref<Transform> head;                              ///< turns to the player; may be none
  float farTurnStep = 0.01f, nearTurnStep = 0.01f;  ///< degrees in 1/60 s
  float nearDistance = 0, farDistance = 0;          ///< metres, between which they blend

  /// Only while nothing is linked; `preferred` takes what the level is about.
  void Link(bool preferred);
  void Release();
  void UpdateBeamLines();
  void SetFrozen(bool frozen) { frozen_ = frozen; }

 protected:
  void Start() override;
  void Update() override;
  void OnDestroy() override { Release(); }

 private:
  void FillUp();
  void Attach(WorldItem& item);

  Ref<WorldItem> ownItem_;
  Ref<LineRenderer> line_;
  Ref<SimpleRotator> rotator_;
  std::vector<Ref<WorldItem>> linkedItems_;
  bool frozen_ = false;

  TYPE(TrackingBeamProp, StunPart)
};

}  // namespace halvorn
