#pragma once

#include "engine/base/Color.h"
#include "halvorn/core/SingletonAsset.h"

namespace engine {
class Font;
class Label;
}  // namespace engine

namespace halvorn {

/// A colour for texts, and their fonts on the screen and on boards in the world; without a font
/// they keep their own.
struct TextStyle {
  Ref<Font> worldFont, screenFont;
  Color colour;

  void Apply(Label& text) const;
};

/// The looks that results and collections share; `assets/settings/TextStyleSettings.asset`.
class TextStyleSettings : public SingletonAsset<TextStyleSettings> {
 public:
  float outcomeSoundDelay = 1;  ///< seconds until the board is heard
  float mapSoundThreshold = 1;  ///< metres in a sixtieth of a second; faster, the map is heard
  TextStyle firstStyle;         ///< reached
  TextStyle secondStyle;        ///< missed
  TextStyle thirdStyle, fourthStyle;

  TYPE(TextStyleSettings, SingletonAsset<TextStyleSettings>)
};

struct TextStyleHelper {
  static void ShowAsReached(Label& text);
  static void ShowAsMissed(Label& text);
  static void ShowAsChosen(Label& text);
  static void ApplyStyleD(Label& text);

  // Further names for the same; the game uses those above.
  static void ApplyStyleA(Label& text) { ShowAsReached(text); }
  static void ApplyStyleB(Label& text) { ShowAsMissed(text); }
  static void ApplyStyleC(Label& text) { ShowAsChosen(text); }
};

}  // namespace halvorn
