/*
 * Holds the names of shared sound events, with a default for each, and short static calls that
 * play them. A call passes the field, not its text, to Play, which finds the library and reads the
 * event at that moment, so a changed name counts from the next call on. Cues for things in the
 * world take the object they sound on; those of the menu take none and are held to one in each
 * frame. PlayCueByType chooses from a list by number instead.
 */
#pragma once

#include <string>
#include <vector>

#include "engine/scene/GameObject.h"
#include "halvorn/core/SingletonBehaviour.h"

namespace halvorn {

/// Sounds that many different things make. The events are found in the sound banks; without a
/// library, or without an object where one is asked for, nothing breaks.
class SoundLibrary : public SingletonBehaviour<SoundLibrary> {
 public:
  // For this and the other cues an empty name means silence, as SoundEventManager drops it.
  std::string spareCue = "Pick_Up";
  std::string breakCue = "Break";  ///< something falls to pieces
  std::string weaponCue = "Dry_Fire";
  float gadgetDropDelay = 0.4f;  ///< seconds until something used up is heard to fall

  // The same default as spareCue, but a field of its own, so that either can be changed without
  // the other.
  std::string objectCueA = "Pick_Up";
  std::string objectCueB = "Denied";
  std::string objectCueC = "Unlock";
  std::string objectCueD = "Locked";
  std::string objectCueE = "Key_Pick_Up";
  std::string objectCueF = "Restored";
  // This, worldCueC and worldCueD begin with the same events as objectCueD, objectCueE and
  // objectCueF. Change both fields of a pair if they are to go on sounding alike.
  std::string worldCueA = "Locked";
  std::string worldCueB = "Stage_Done";
  std::string worldCueC = "Key_Pick_Up";
  std::string worldCueD = "Restored";
  std::string enemyCue = "Seized";
  std::string levelCue = "Alert";
  // The order matters, as PlayCueByType finds them by position. A longer list would make further
  // types heard.
  std::vector<std::string> typeCues{"Rotor_Charge", "Rotor_Spin", "Rotor_Steady"};

  std::string optionCue = "Menu_Option";
  // This and the cues C, D and E are pages to Play, which lets only the first of them through in a
  // frame. B, F and G count by their own events.
  std::string menuCueA = "Menu_Back";
  std::string menuCueB = "Menu_Step";
  std::string menuCueC = "Menu_Open";
  std::string menuCueD = "Menu_Leave";
  std::string menuCueE = "Menu_Enter";
  std::string menuCueF = "Lift_Open";
  std::string menuCueG = "Lift_Close";

  static void PlayWeaponCue(Ref<GameObject> on) { Play(&SoundLibrary::weaponCue, on); }
  static void PlayPickUp(Ref<GameObject> on) { Play(&SoundLibrary::objectCueA, on); }
  // Without an object it is heard everywhere, and once in a frame however often it is called. On
  // an object only the filter in SoundEventManager holds repeats back.
  static void PlayDenied(Ref<GameObject> on = {}) { Play(&SoundLibrary::objectCueB, on); }
  static void PlayUnlock(Ref<GameObject> on) { Play(&SoundLibrary::objectCueC, on); }
  static void PlayObjectCueD(Ref<GameObject> on) { Play(&SoundLibrary::objectCueD, on); }
  static void PlayObjectCueE(Ref<GameObject> on) { Play(&SoundLibrary::objectCueE, on); }
  static void PlayObjectCueF(Ref<GameObject> on) { Play(&SoundLibrary::objectCueF, on); }
  static void PlayLocked(Ref<GameObject> on) { Play(&SoundLibrary::worldCueA, on); }
  static void PlayStageDone(Ref<GameObject> on) { Play(&SoundLibrary::worldCueB, on); }
  static void PlayKeyPickUp(Ref<GameObject> on) { Play(&SoundLibrary::worldCueC, on); }
  static void PlayRestored(Ref<GameObject> on) { Play(&SoundLibrary::worldCueD, on); }
  static void PlayEnemyCue(Ref<GameObject> on) { Play(&SoundLibrary::enemyCue, on); }
  static void PlayLevelCue(Ref<GameObject> on) { Play(&SoundLibrary::levelCue, on); }
  // Doesn't go through Play, so the limit of one in a frame doesn't apply.
  static void PlayCueByType(int type, Ref<GameObject> on);  ///< 1 to 3; others are silent

  // Has no object, so several options that change in one frame make a single sound.
  static void PlayOptionCue() { Play(&SoundLibrary::optionCue); }
  static void PlayMenuBack() { Play(&SoundLibrary::menuCueA); }
  static void PlayMenuStep() { Play(&SoundLibrary::menuCueB); }
  static void PlayMenuOpen() { Play(&SoundLibrary::menuCueC); }
  static void PlayMenuLeave() { Play(&SoundLibrary::menuCueD); }
  static void PlayMenuEnter() { Play(&SoundLibrary::menuCueE); }
  static void PlayLiftOpen() { Play(&SoundLibrary::menuCueF); }
  static void PlayLiftClose() { Play(&SoundLibrary::menuCueG); }

  // Further names for the same; the game uses those above.
  static void PlayObjectCueA(Ref<GameObject> on) { PlayPickUp(on); }
  // The default is repeated here, so that this name too can be called without an object.
  static void PlayObjectCueB(Ref<GameObject> on = {}) { PlayDenied(on); }
  static void PlayObjectCueC(Ref<GameObject> on) { PlayUnlock(on); }
  static void PlayWorldCueA(Ref<GameObject> on) { PlayLocked(on); }
  static void PlayWorldCueB(Ref<GameObject> on) { PlayStageDone(on); }
  static void PlayWorldCueC(Ref<GameObject> on) { PlayKeyPickUp(on); }
  static void PlayWorldCueD(Ref<GameObject> on) { PlayRestored(on); }
  static void PlayMenuCueA() { PlayMenuBack(); }
  static void PlayMenuCueB() { PlayMenuStep(); }
  static void PlayMenuCueC() { PlayMenuOpen(); }
  static void PlayMenuCueD() { PlayMenuLeave(); }
  static void PlayMenuCueE() { PlayMenuEnter(); }
  static void PlayMenuCueF() { PlayLiftOpen(); }
  static void PlayMenuCueG() { PlayLiftClose(); }

 private:
  // Takes the field and not its text, since pages are recognised by which field is meant, whatever
  // event it holds.
  static void Play(std::string SoundLibrary::*cue, Ref<GameObject> on = {});

  TYPE(SoundLibrary, SingletonBehaviour<SoundLibrary>)
};

}  // namespace halvorn
