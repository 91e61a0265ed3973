/*
 * Gives labels their shared looks. The helpers take one of four styles from the settings asset,
 * and Apply sets its colour and the font that suits the label's canvas.
 */
#include "halvorn/menus/results/TextStyleSettings.h"

#include "engine/scene/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Font.h"
#include "engine/ui/Label.h"

namespace halvorn {

RECORD(TextStyle, worldFont, screenFont, colour)
DESCRIBE(TextStyleSettings, FIELDS(outcomeSoundDelay, mapSoundThreshold, firstStyle, secondStyle,
                                   thirdStyle, fourthStyle))

void TextStyle::Apply(Label& text) const {
  // A label outside of any canvas gets the screen's font, as do those on canvases that aren't in
  // world space.
  const Ref<Canvas> canvas = Canvas::Of(text);
  const bool isInWorld = canvas && canvas->renderMode == RenderMode::WorldSpace;
  if (const Ref<Font> font = isInWorld ? worldFont : screenFont) text.font = font;
  text.color = colour;
}

void TextStyleHelper::ShowAsReached(Label& text) {
  TextStyleSettings::Instance()->firstStyle.Apply(text);
}
void TextStyleHelper::ShowAsMissed(Label& text) {
  TextStyleSettings::Instance()->secondStyle.Apply(text);
}
void TextStyleHelper::ShowAsChosen(Label& text) {
  TextStyleSettings::Instance()->thirdStyle.Apply(text);
}
void TextStyleHelper::ApplyStyleD(Label& text) {
  TextStyleSettings::Instance()->fourthStyle.Apply(text);
}

}  // namespace halvorn
