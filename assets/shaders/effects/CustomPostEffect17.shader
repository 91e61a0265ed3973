// Thin streaks run past from top to bottom, the near ones faster.
#include "answer.glsl"

uniform float length = 1, scrolled = 0, strength = 1;

#pass
void main() {
  float light = 0, wide = 720 * mainTextureTexel.z / mainTextureTexel.w;  // as told for 720 lines
  for (int layer = 1; layer <= 3; ++layer) {
    float column = uv.x * wide / (14 - 3 * layer), which = floor(column);
    float chance = Hash(vec2(which, layer));
    float at = fract(uv.y + scrolled * (0.5 + 0.5 * layer) * (0.7 + 0.6 * chance) + chance * 17);
    float tail = length * 0.1 * layer;
    float thin = smoothstep(0.5, 0.2, abs(fract(column) - 0.5));
    light += step(chance, 0.12) * thin * smoothstep(tail, 0, at) * step(0.001, at) * layer / 3;
  }
  float edge = smoothstep(0.1, 0.7, abs(FromMiddle().x));
  result = vec4(Screen(OwnPixel(), kPaper * light * strength * edge * Share() * 0.8), 1);
}
