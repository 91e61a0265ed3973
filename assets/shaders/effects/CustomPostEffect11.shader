// A pattern drifts over the picture; its tiles open and close like wings.
#include "answer.glsl"

uniform sampler2D pattern;
uniform float amount = 1, drift = 0.1, breath = 0.11, tiles = 16;

#pass
void main() {
  vec2 at = FromMiddle() * tiles + vec2(0, time.x * drift), tile = floor(at);
  float open = 1 + breath * sin(time.x * 1.7 + Hash(tile) * 6.2832);
  vec2 within = (fract(at) - 0.5) / vec2(open, 1) + 0.5;
  vec4 over = textureGrad(pattern, clamp(within, 0, 1), dFdx(at), dFdy(at));  // `within` leaps
  result = Over(over.rgb, over.a * Share() * amount);
}
