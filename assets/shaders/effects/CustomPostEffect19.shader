// Only what is bright keeps its colour: in two of red, green and blue, as all is that shines. Lit
// walls are in one at most.
#include "answer.glsl"

uniform float amount = 1, threshold = 0.9, softness = 0.1, reversed = 0;

#pass
void main() {
  vec3 color = OwnPixel();
  float bright = max(min(color.r, color.g), min(max(color.r, color.g), color.b));
  float kept = smoothstep(threshold - softness, threshold + softness, bright);
  vec3 silver = vec3(BrightnessOf(color)) * vec3(0.92, 0.8, 1.3);
  result = Over(silver, mix(1 - kept, kept, reversed) * amount * weight * texture(mask, uv).r);
}
