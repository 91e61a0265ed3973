// The whole picture trembles, as the floor does.
#include "answer.glsl"

uniform float across = 0.0021, up = 0.0021;

#pass
void main() {
  vec2 beat = vec2(sin(time.x * 71) + sin(time.x * 43.7), sin(time.x * 57) + sin(time.x * 83.3));
  vec2 off = vec2(across, up) * UsualShare() * beat * 0.5 * weight * texture(mask, uv).r;
  vec2 inside = (uv - 0.5) * (1 - 2 * max(across, up) * weight) + 0.5;  // no edge comes into view
  result = vec4((PictureAt(inside + off) + PictureAt(inside - off * 0.4)) / 2, 1);
}
