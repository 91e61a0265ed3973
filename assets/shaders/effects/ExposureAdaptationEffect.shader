// What the eye is used to becomes a middling brightness.
#include "picture.glsl"

uniform vec4 adaptation = vec4(0.02, 0.2, 0.6, 0);  // how fast, from which to which brightness
uniform sampler2D measured, usedTo;

#pass measure
void main() { result = vec4(BrightnessOf(ToScreen(min(PictureAt(uv), 4)))); }
#pass halve
void main() { result = PictureAt(uv).rrrr; }
#pass follow
void main() {
  float wanted = clamp(texture(measured, vec2(0.5)).r, adaptation.y, adaptation.z);
  result = vec4(mix(PictureAt(vec2(0.5)).r, wanted, adaptation.x));
}
#pass see
void main() {
  float middle = (adaptation.y + adaptation.z) / 2, own = texture(usedTo, vec2(0.5)).r;
  result = vec4(OwnPixel() * middle / max(own, adaptation.y * 0.5), 1);
}
