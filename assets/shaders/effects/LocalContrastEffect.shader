// What is brighter than around it gets brighter still, and what is darker gets darker.
#include "picture.glsl"

uniform vec4 contrast = vec4(0.5, 0, 0, 0);  // how much, from which difference on
uniform sampler2D softTexture;

#pass blur
void main() { result = vec4(Blurred(), 1); }
#pass over the picture
void main() {
  vec3 color = OwnPixel(), away = color - texture(softTexture, uv).rgb;
  float most = max(abs(away.r), max(abs(away.g), abs(away.b)));
  result = vec4(max(color + away * contrast.x * 2 * step(contrast.y, most), 0), 1);
}
