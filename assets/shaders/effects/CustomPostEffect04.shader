// Brightness in steps: everything looks cut from paper.
#include "answer.glsl"

uniform float amount = 1, light = 1, colour = 1, tones = 16;

#pass
void main() {
  vec3 color = OwnPixel();
  float bright = max(BrightnessOf(color), 0.001), step = bright * tones;
  // What is darker than the first tone stays as it is: dark walls would be half black, half bright.
  float flat_ = step < 1 ? bright : (floor(step) + smoothstep(0.42, 0.58, fract(step))) / tones;
  vec3 cut = color * (flat_ / bright) * light;
  cut = mix(vec3(BrightnessOf(cut)), cut, colour);
  result = Over(cut, Share() * amount);
}
