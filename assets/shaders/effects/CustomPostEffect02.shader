// An iris of ink closes, with the bright rim of cut paper.
#include "answer.glsl"

uniform float closing = 0.0021, amount = 1;

#pass
void main() {
  float radius = mix(length(Shape()) / 2 + 0.03, 0.4 - closing, smoothstep(0, 1, weight));
  float off = length(FromMiddle()) - radius, pixel = 1.5 * mainTextureTexel.y;
  vec3 color = mix(kInk, kPaper * vec3(1, 0.8, 0.6), smoothstep(0.008, 0.008 - pixel, off));
  result = Over(color, smoothstep(-pixel, pixel, off) * amount * texture(mask, uv).r);
}
