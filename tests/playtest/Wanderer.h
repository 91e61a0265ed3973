#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/base/Random.h"
#include "engine/scene/Object.h"
#include "tests/playtest/Hands.h"
#include "tests/playtest/Manners.h"
#include "tests/playtest/Shopper.h"

namespace halvorn {

class AnimatedSwitchable;
class InteractableDevice;
class Room;
class ScriptedSequenceController;
class StunnableBody;

/// Somebody who plays by himself: from the base through level after level, as long as one lets him.
/// He sees what the game knows, but acts with keyboard and mouse alone, or with a controller.
///
///   SceneManager::LoadSceneNow("run");
///   Wanderer wanderer(17);
///   while (wanderer.trouble.empty() && wanderer.levelsWon < 3) {
///     wanderer.Act();
///     world.Step();
///   }
class Wanderer {
 public:
  /// His manners follow from the seed: how well he aims, and whether he looks at all there is.
  explicit Wanderer(int seed, bool isClumsy = false);

  /// Does what the next frame needs.
  void Act();
  /// Plays with that from now on.
  void Take(Ref<Controller> controller) { hands_.Take(controller); }
  float Clumsiness() const { return manners_.aimsAside; }  ///< degrees that he aims aside
  /// Where he is and what he is after.
  std::string Describe() const;
  /// What he walks for, in a word or two.
  std::string Purpose() const;
  /// Whom he fights, or walks to in the same room; may be none.
  Ref<StunnableBody> Prey() const { return foe_ ? foe_ : door_ ? nullptr : errand_.foe; }

  const Shopper& GetShopper() const { return shopper_; }

  std::string trouble;  ///< why he can't go on
  int levelsWon = 0, levelsLost = 0;
  bool atBoard = false;  ///< he may choose the next level

 private:
  static constexpr float kErrandTime = 60;             ///< seconds for one errand
  static constexpr float kSight = 55, kNearSight = 5;  ///< metres

  /// Something he walks to in a level.
  struct Errand {
    std::string name;  ///< empty for none
    Vector3 place;
    Ref<AnimatedSwitchable> thing;                  ///< to be used there
    Ref<StunnableBody> foe;                         ///< to be met there
    Ref<ScriptedSequenceController> terminal = {};  ///< whose signs he enters there
    bool tried = false;                             ///< he has been there
    bool hadFoe = false;                            ///< `foe` is gone if it is none
    float until = 0;                                ///< game time; then he gives up
    float latest = Mathf::kInfinity;                ///< so long it may become from room to room
  };

  void Watch();
  void GoOn(std::string_view what);  ///< he gets on
  void LeaveBase();
  void UseBase();
  void HoldNowAndThen(KeyCode key);
  void AnswerPage();
  void Choose();

  void PlayLevel();
  bool Fight();
  void ChooseFoe();
  Vector3 Lead(Vector3 spot);
  bool KeepsAtIt();
  bool IsOutOfReach() const;
  void RunBefore(Vector3 spot);
  bool IsNearGreat() const;
  void Circle(Vector3 way);
  Ref<AnimatedSwitchable> FindHelp() const;
  void CallTheLast();
  Ref<StunnableBody> FindFoe();
  bool Notices(Vector3 place) const;
  bool IsAtBlast() const;
  void UseGadgetOrDash(float distance);
  int ChooseHand(std::vector<int> hands) const;
  void Fire(bool aims);
  void Travel();
  void FindErrand();
  void Consider(Errand errand, float cost);
  void ConsiderThings();
  void ConsiderTerminals();
  void ConsiderFoes();
  bool NeedsKey() const;
  void FindWay();
  void FlyTo(const InteractableDevice& exit);
  void Fly();
  void OpenSeal();
  void Follow();
  bool IsThrown();
  bool IsFreeRun() const;
  Vector3 Dodge();
  void RunTo(Vector3 place);
  void Press();
  void ComeNearer();
  void PassPlaces();
  void Struggle();
  void StepAside(float seconds);
  void UseThings();
  void EnterSigns(const ScriptedSequenceController& terminal);

  bool Refuses(const Object& thing) const;

  RandomStream dice_;
  Manners manners_;

  Hands hands_;
  Shopper shopper_;
  Ref<Object> level_;
  bool levelOver_ = false;
  float lastGain_ = 0;  ///< unscaled time at which he got on
  std::string lastGainOf_;

  Errand errand_;
  float errandCost_ = 0;
  std::vector<Vector3> way_;  ///< what is left of it
  std::set<Ref<Room>> seen_;
  Ref<Room> wayFrom_;
  Ref<InteractableDevice> door_;  ///< that it leads through; may be none
  float nextSearch_ = 0, nextWay_ = 0;
  std::vector<std::pair<Ref<Object>, float>> refused_;  ///< what he leaves alone until then

  Ref<StunnableBody> foe_;
  Ref<StunnableBody> lastFoe_;
  int used_ = -1;            ///< which hand he fires with
  bool fearsBlast_ = false;  ///< his weapons would hurt him from here
  float missing_ = 0;        ///< seconds that he has fought it without hurting it
  bool walksThere_ = false, hasFarToGo_ = false;     ///< along a way, not straight at it
  std::map<Ref<StunnableBody>, float> leastHealth_;  ///< that he has seen each foe with
  float nextLook_ = 0;
  float heedsFoeFrom_ = 0;           ///< game time
  float lastAttack_ = 0;             ///< on him; game time
  float health_ = 1, hurtAt_ = -10;  ///< the player's when he last looked; game time
  float sight_ = 0;  ///< metres from which he wants to see his foe; less when he misses
  std::size_t foesLeft_ = 0;
  int keys_ = 0;
  Vector3 miss_, lastSpot_;
  float sideways_ = 1, nextTurn_ = 0;
  float mindsUntil_ = 0, dodgesFrom_ = 0;  ///< game time; a danger, and when he runs from it

  Vector3 lastPlace_;
  float lastPlaceTime_ = 0;
  bool isThrown_ = false;
  float landedAt_ = -Mathf::kInfinity;  ///< when he last came down from a throw
  int struggles_ = 0;
  float struggleUntil_ = 0;
};

}  // namespace halvorn
