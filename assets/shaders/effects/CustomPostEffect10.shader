// The coil of a shell grows in from the edge and turns.
#include "answer.glsl"

uniform float amount = 1, coils = 1, speed = 1;

#pass
void main() {
  vec2 off = FromMiddle();
  float far = length(off), angle = atan(off.y, off.x) / 6.2832;
  float coil = fract(log2(max(far, 0.01)) * coils * 2 + angle - time.x * speed * 0.1);
  float pixel = coils * 4 * mainTextureTexel.y / max(far, 0.05);
  float line = smoothstep(0, pixel, coil) * smoothstep(0.16 + pixel, 0.16, coil);
  float shade = smoothstep(0.16, 1, coil) * 0.35;
  vec3 color = mix(OwnPixel() * (1 - shade), kPaper, line * 0.8);
  result = Over(color, Share() * amount);
}
