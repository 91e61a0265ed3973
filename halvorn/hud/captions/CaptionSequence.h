#pragma once

#include <string>
#include <vector>

#include "engine/scene/Object.h"
#include "halvorn/Engine.h"

namespace engine {
class AudioClip;
class Sprite;
}  // namespace engine

namespace halvorn {

/// A piece of what is shown above a line: a word, or the key of an action.
struct CaptionPrompt {
  bool isBinding = false;
  std::string value;  ///< a text to be translated, or the name of an action

  std::string GetText() const;
};

/// A picture that differs with what the player has in his hands.
struct DeviceVariant {
  bool enabled = false;
  Ref<Sprite> joystick{}, keyboard{};

  Ref<Sprite> Current() const;  ///< none while it isn't enabled
};

struct CaptionLine {
  std::string text;             ///< in English; translations are found by sequence and number
  float speed = 1;              ///< of typing; 0 counts as 1
  float minTimeFactor = 1;      ///< how long it stays, times what is usual; 0 counts as 1
  std::string waitKey{};        ///< it stays until the player has done this
  Ref<AudioClip> voice{};       ///< may be none
  std::string label{};          ///< stands in a box of its own; empty for no box
  Ref<Sprite> image{};          ///< in that box
  DeviceVariant deviceImage{};  ///< in place of it
  bool useQueuedImage = false;  ///< the one that somebody has left at the panel instead
  std::vector<CaptionPrompt> prompts{};
  bool advanceByInput = false;  ///< who is in a hurry may confirm it
  std::string advanceKey{};     ///< it is over once the player does this

  // What he knows when it is shown, when it stands there in full, and when it goes.
  std::string firstKey{}, secondKey{}, thirdKey{};

  float SpeedOrDefault() const { return speed == 0 ? 1 : speed; }
  float StayOrDefault() const { return minTimeFactor == 0 ? 1 : minTimeFactor; }
  bool HasLabel() const { return !label.empty(); }
  bool HasPrompts() const { return !prompts.empty(); }
  void MarkFirstKeySeen() const { MarkKeySeen(firstKey); }
  void MarkSecondKeySeen() const { MarkKeySeen(secondKey); }
  void MarkThirdKeySeen() const { MarkKeySeen(thirdKey); }

 private:
  static void MarkKeySeen(const std::string& key);
};

/// Something to be told on the caption panel, line by line.
class CaptionSequence : public Asset {
 public:
  std::string titleKey;  ///< who speaks
  float startDelay = 0;  ///< seconds
  float speedFactor = 1;
  Ref<CaptionSequence> followUp;  ///< told next; may be none
  std::string endKey;             ///< what the player knows at its end
  std::vector<CaptionLine> lines;

  std::string GetTitle() const;
  std::string GetLineText(int line) const;
  std::string GetLineLabel(int line) const;

  TYPE(CaptionSequence, Asset)
};

}  // namespace halvorn
