// Draws the edges of the picture inwards.
#include "picture.glsl"

uniform vec4 bend = vec4(0.008);

#pass
void main() {
  vec2 off = uv * 2 - 1;
  result = vec4(PictureAt(uv - (1 - off.yx * off.yx) * bend.xy * off * 1.5), 1);
}
