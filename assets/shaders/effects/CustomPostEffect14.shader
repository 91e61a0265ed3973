// A mosaic: each stone has one colour and a lit upper edge, and some of them blink.
#include "answer.glsl"

uniform float amount = 1, joint = 1, relief = 1, unevenness = 1, shimmer = 1;
uniform vec4 pixels = vec4(640, 480, 0, 0);

#pass
void main() {
  vec2 stones = max(floor(pixels.xy / 16), 1), at = uv * stones, stone = floor(at), in_ = at - stone;
  float chance = Hash(stone);
  vec3 color = PictureAt((stone + 0.5) / stones) * (1 + (chance - 0.5) * 0.16 * unevenness);
  color *= 1 + 0.2 * shimmer * pow(0.5 + 0.5 * sin(time.x * 3 + chance * 40), 12);
  vec2 side = min(in_, 1 - in_);
  color *= 1 + relief * 0.25 * (smoothstep(0.75, 1, in_.y) - smoothstep(0.25, 0, in_.y));
  color = mix(kInk, color, smoothstep(0.03 * joint, 0.08 * joint, min(side.x, side.y)));
  // The stones are set one after another.
  result = Over(color, step(chance, weight) * amount * texture(mask, uv).r);
}
