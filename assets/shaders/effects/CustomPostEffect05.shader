// The edges glow and close in with a heart that beats twice and rests.
#include "answer.glsl"

uniform float amount = 1, closing = 0, ember = 0, parting = 0.002, beat = 1;

const vec3 kEmber = vec3(0.85, 0.13, 0.12);

#pass
void main() {
  float phase = time.x / 0.9;  // seconds of a beat
  float knock = exp(-7 * fract(phase)) + 0.7 * exp(-7 * fract(phase - 0.25));
  float now = mix(1, knock, beat * 0.6);

  vec2 way = uv * 2 - 1;
  float edge = smoothstep(1.1 - 0.9 * closing - 0.15 * now * (closing + ember), 1.5, length(way));
  vec2 part = way * parting * (edge * 3 + now * ember) * amount * UsualShare();
  vec3 color = vec3(PictureAt(uv - part).r, PictureAt(uv).g, PictureAt(uv + part).b);
  vec3 glow = mix(color * kEmber, kEmber, 0.35 * ember);
  color = mix(color, glow, edge * min(0.5 + ember + 0.3 * now, 1) * amount);
  result = Over(color, Share());
}
