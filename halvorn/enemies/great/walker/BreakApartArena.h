#pragma once

#include <array>
#include <string>
#include <vector>

#include "halvorn/enemies/great/EnemyArena.h"

namespace engine {
class Material;
class Texture;
}  // namespace engine

namespace halvorn {

class LocalSlideMover;
class PoseKeeper;

/// The walker's hall: where it comes home to, how high it flies, and between what it wanders.
class BreakApartArena : public EnemyArena {
 public:
  Ref<Transform> homePoint;    ///< where its body begins, and hangs while its eye burns
  Ref<Transform> returnPoint;  ///< where it comes down again

  // Heights.
  Ref<Transform> aimHeightRef;   ///< its legs aim there
  Ref<Transform> floorRef;       ///< joints below it touch the floor
  Ref<Transform> riseHeightRef;  ///< it flies there before it falls
  Ref<Transform> ceilingRef;     ///< nothing of it flies higher
  Ref<Transform> limbHeightRef;  ///< limbs above it are put back below their body

  std::vector<Ref<Transform>> candidatePoints;  ///< where it may wander besides
  Ref<Transform> cornerA, cornerB;              ///< of the floor that it wanders over
  Ref<Transform> boxCornerA, boxCornerB;        ///< of the air through which it chases lights
  Ref<GameObject> startHidden;                  ///< gone as soon as there is a walker; may be none
  Ref<LocalSlideMover> door;                    ///< open at its height A; may be none
  std::string doorSound;                        ///< an event, as it sets off either way

  /// The one whose middle is nearest.
  static Ref<BreakApartArena> Around(Vector3 place);

  Vector3 RandomPointBetweenCorners() const;
  Vector3 RandomPointInBox() const;
  /// So many of its candidate points, in their order; all if there are no more.
  std::vector<Ref<Transform>> RandomSubset(int count) const;
  /// It shuts behind the player, once he is well inside: it neither locks him out nor crushes him.
  void SetDoorShut(bool shut);

 protected:
  void Update() override;

 private:
  bool isToShut_ = false, isShut_ = false, wasShut_ = false;

  TYPE(BreakApartArena, EnemyArena)
};

/// The walker's end: it falls limp, its pieces go one after the other, and the hull pales from
/// black to white. On an object that its death switches on.
class BreakApartDeathSequence : public Behaviour {
 public:
  // At once.
  Ref<PoseKeeper> poseKeeper;                       ///< of the machine
  std::vector<Ref<Transform>> triggerEffectPoints;  ///< where it bursts
  std::vector<Ref<Object>> destroyListB, destroyListA;
  std::vector<Ref<Behaviour>> disableAtTrigger;

  // Then its pieces, one of each group at a time. The first group says when they are through.
  std::vector<Ref<GameObject>> pieceGroup1, pieceGroup2, pieceGroup3, pieceGroup4, pieceGroup5,
      pieceGroup6;
  Ref<GameObject> effectPrefab;  ///< where each was
  float firstDelay = 0.4f;       ///< seconds before the first
  float pieceInterval = 0.3f;    ///< seconds from one to the next

  // Last what is left.
  std::vector<Ref<GameObject>> fadeStartPieces;  ///< go as it turns black
  Ref<Component> fadingBody;                     ///< its object pales, and is gone
  Ref<Texture> fadeTexture;                      ///< on all of it meanwhile; may be none
  float fadeStart = 0.3f, fadeDuration = 1.4f;   ///< seconds
  Ref<GameObject> replacementPrefab;             ///< lies there then
  std::vector<Ref<Transform>> poseSource;        ///< it takes over how these stand

  static constexpr const char *ColourProperty = "highlightColor", *TextureProperty = "mainTexture";

  void Trigger();
  float Duration() const;  ///< seconds from the trigger on
  std::array<const std::vector<Ref<GameObject>>*, 6> PieceGroups() const;

 protected:
  void FixedUpdate() override;

 private:
  bool RemovePieces();  ///< true while there are any
  void Remove(Ref<GameObject> piece);
  void BeginFade();
  void Fade();
  void LeaveReplacement();

  bool running_ = false, fading_ = false;
  float timer_ = 0;  ///< seconds
  std::size_t pieceIndex_ = 0;
  std::vector<Ref<Material>> fadeMaterials_;

  TYPE(BreakApartDeathSequence, Behaviour)
};

}  // namespace halvorn
