// Pale doubles of everything go round it, slowly.
#include "answer.glsl"

uniform float amount = 1, distance = 1, doubles = 2;

#pass
void main() {
  vec3 sum = OwnPixel();
  float count = max(floor(min(doubles, 20)), 1);  // more only take time
  for (float i = 0; i < count; ++i) {
    float angle = time.x * 1.3 + i / count * 6.2832;
    float reach = distance * 0.01 * (1 + 0.4 * sin(time.x * 2.1 + i));
    sum += PictureAt(uv + vec2(cos(angle), sin(angle)) / Shape() * reach);
  }
  result = Over(sum / (count + 1) * 1.06, Share() * amount);
}
