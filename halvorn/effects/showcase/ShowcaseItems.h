#pragma once

#include <string>
#include <vector>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace halvorn {

class ParticleSystemController;

/// Effects on show, one of them chosen: those below it, and some from elsewhere.
class ShowcaseItemList : public Behaviour {
 public:
  std::vector<Ref<ParticleSystemController>> extraItems;
  int namePartsToStrip = 0;     ///< words that labels leave out of an item's name
  bool hideItemsOnInit = true;  ///< off: all of them stay in sight

  /// Finds them. Runs by itself when it begins.
  void Initialise();
  virtual void Next() { Move(1); }
  virtual void Previous() { Move(-1); }
  virtual int ParticleCount() const { return 0; }
  std::string LabelText(bool strip = true) const;  ///< "2/9  Embers"
  void SetLightsActive(bool active);

 protected:
  void Start() override;

  Ref<ParticleSystemController> Current() const;
  void Move(int step);
  int Count() const { return static_cast<int>(items_.size()); }
  int current_ = 0;
  bool lightsActive_ = true;

 private:
  std::vector<Ref<ParticleSystemController>> items_;
  std::vector<Ref<GameObject>> lights_;
  bool initialised_ = false;

  TYPE(ShowcaseItemList, Behaviour)
};

/// Shows the chosen one.
class ShowcaseItemCycler : public ShowcaseItemList {
 public:
  void Next() override { Switch(1); }
  void Previous() override { Switch(-1); }
  int ParticleCount() const override;

 protected:
  void Start() override;

 private:
  void Switch(int step);

  TYPE(ShowcaseItemCycler, ShowcaseItemList)
};

/// Steps through the list beside it with the wheel, and tells its name, where there is no
/// ShowcaseCameraOrbit.
class ShowcaseItemPanel : public Behaviour {
 public:
  void ShowNextItem();
  void ShowPreviousItem();

 protected:
  void Awake() override;
  void Update() override;
  void OnGUI() override;

 private:
  Ref<ShowcaseItemList> items_;

  TYPE(ShowcaseItemPanel, Behaviour)
};

/// Leaves copies of the chosen one wherever one clicks. With a CloneRing in the scene there are at
/// most eight of each: the oldest goes where it is needed next, even while it still plays.
class ShowcaseClickSpawner : public ShowcaseItemList {
 public:
  bool spawnLocked = false;

  void SpawnAtScreenPoint(Vector2 point, float distance);
  void PickRandom();
  void DestroyAllSpawned();
  int ParticleCount() const override;

 private:
  Ref<GameObject> Copy(const ParticleSystemController& item);

  std::vector<Ref<ParticleSystemController>> spawned_;
  std::vector<Ref<GameObject>> prepared_;  ///< those of which the ring has copies

  TYPE(ShowcaseClickSpawner, ShowcaseItemList)
};

}  // namespace halvorn
