// Hot air: the picture trembles in waves that rise, more below than above.
#include "picture.glsl"

uniform vec4 heat = vec4(0.5, 0.2, 1, 0);  // how much, how fast, and how wide

#pass
void main() {
  float rise = time.x * heat.y * 12, wave = uv.y * 46 - rise, x = (uv.x - 0.5) / heat.z;
  vec2 way = vec2(heat.z * sin(wave + 3 * sin(x * 9 + rise * 0.3)), 0.4 * sin(wave * 0.7 + x * 21));
  result = vec4(PictureAt(uv + way * heat.x * 0.02 * (1 - 0.7 * uv.y)), 1);
}
