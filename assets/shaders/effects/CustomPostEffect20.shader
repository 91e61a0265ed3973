// Grain shimmers over everything and carries the picture along.
#include "answer.glsl"

uniform float hashX = 127.1, hashScale = 43758.5, hashY = 311.7;
uniform float size = 1, slip = 0.02, strength = 0.5, amount = 1, speed = 1, paleness = 1;
uniform float offset = 0, seconds = 0;

#pass
void main() {
  vec2 grain = floor(gl_FragCoord.xy / max(size * mainTextureTexel.w / 720, 1));
  float beat = floor(seconds * speed * 12) * 0.37 + offset;
  float noise = fract(sin(dot(grain, vec2(hashX, hashY)) * 0.001 + beat) * hashScale);
  vec3 color = PictureAt(uv + (noise - 0.5) * slip * Share() * UsualShare());
  color = mix(color, vec3(BrightnessOf(color)), paleness * 0.5);
  result = Over(color * (1 + (noise - 0.5) * strength), Share() * amount);
}
