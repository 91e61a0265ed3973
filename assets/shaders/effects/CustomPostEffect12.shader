// Dark and burning stripes run around the edge.
#include "answer.glsl"

uniform float amount = 1, stripes = 1, speed = 1;

#pass
void main() {
  vec2 off = FromMiddle();
  float at = atan(off.y, off.x) / 6.2832 * round(stripes * 10) * 2 + length(off) * 4 - time.x * speed;
  float band = smoothstep(0.44, 0.5, abs(fract(at) - 0.5) * 2);
  vec3 color = mix(OwnPixel() * vec3(1.3, 0.85, 0.35) + vec3(0.25, 0.12, 0), kInk, band * 0.75);
  result = Over(color, Share() * amount);
}
