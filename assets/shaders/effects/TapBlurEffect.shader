// The mean of four places.
#include "picture.glsl"

uniform vec4 tapOffsets[4];

#pass
void main() {
  vec3 sum = vec3(0);
  for (int i = 0; i < 4; ++i) sum += PictureAt(uv + tapOffsets[i].xy);
  result = vec4(sum / 4, 1);
}
