// Turns the picture around a place, by less and less towards the rim.
#include "picture.glsl"

uniform vec4 place = vec4(0.5, 0.5, 0.3, 0.3);  // middle and radius
uniform float angle = 0.87;

#pass
void main() {
  vec2 off = (uv - place.xy) / place.zw;
  float turn = 1 - min(length(off), 1);
  turn *= turn * angle;
  off = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * off;
  result = vec4(PictureAt(off * place.zw + place.xy), 1);
}
