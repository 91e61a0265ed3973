// Sharp in a band or a disc, and ever softer beyond.
#include "picture.glsl"

uniform vec4 focus = vec4(1, 0.007, 0, 0);  // how narrow, and the largest blur as a share of the height
uniform sampler2D softTexture;

#ifdef FRAGMENT
float InBand() { return abs(uv.y * 2 - 1); }
float InDisc() { return length((uv * 2 - 1) * vec2(mainTextureTexel.z / mainTextureTexel.w, 1)); }
float BlurAt(float off) { return clamp(off * off * focus.x, 0, 1); }

vec4 Tilted(float off, int looks) {
  float size = BlurAt(off) * focus.y;
  vec3 sum = vec3(0);
  for (int i = 0; i < looks; ++i) sum += PictureAt(uv + OnDisc(i, looks) * size);
  return vec4(sum / looks, 1);
}
vec4 Over(float off) {
  return vec4(mix(OwnPixel(), texture(softTexture, uv).rgb, smoothstep(0, 0.3, BlurAt(off))), 1);
}
#endif

#pass band, rough
void main() { result = Tilted(InBand(), 6); }
#pass disc, rough
void main() { result = Tilted(InDisc(), 6); }
#pass band
void main() { result = Tilted(InBand(), 13); }
#pass disc
void main() { result = Tilted(InDisc(), 13); }
#pass band, fine
void main() { result = Tilted(InBand(), 24); }
#pass disc, fine
void main() { result = Tilted(InDisc(), 24); }
#pass over the picture in a band
void main() { result = Over(InBand()); }
#pass over the picture in a disc
void main() { result = Over(InDisc()); }
