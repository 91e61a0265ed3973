// Rings of the picture turn around its middle, each the other way.
#include "answer.glsl"

uniform float pull = 0.0021, speed = 1, rings = 1;

#pass
void main() {
  vec2 off = FromMiddle();
  float far = length(off), wave = sin((far * rings * 3 - time.x * speed) * 6.2832);
  float turn = pull * 6 * wave * smoothstep(0.15, 0.7, far) * weight * texture(mask, uv).r;
  turn /= max(far, 1);  // or the sides of a wide picture would swing far up and down
  mat2 spin = mat2(cos(turn), sin(turn), -sin(turn), cos(turn));
  vec3 color = PictureAt(0.5 + spin * off * (1 - abs(turn) * 0.3) / Shape());
  float line = smoothstep(0.92, 1, wave) * smoothstep(0.3, 0.8, far) * weight;
  result = vec4(Screen(color, kPaper * line * 0.16), 1);
}
