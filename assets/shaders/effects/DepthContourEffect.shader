// Where something near is close by, what is behind gets darker.
#include "picture.glsl"

uniform sampler2D nearTexture;
uniform float intensity = 0.5;

#ifdef FRAGMENT
float NearnessAt(vec2 at) { return 8 / (8 + DistanceAt(at)); }
#endif

#pass blur
void main() { result = vec4(Blurred(), 1); }
#pass nearness
void main() { result = vec4(NearnessAt(uv)); }
#pass over the picture
void main() {
  float behind = max(texture(nearTexture, uv).r - NearnessAt(uv), 0);
  result = vec4(OwnPixel() * (1 - min(behind * intensity * 6, 0.9)), 1);
}
