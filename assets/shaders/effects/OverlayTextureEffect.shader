// A texture over the picture, where it isn't clear.
#include "picture.glsl"

uniform sampler2D overTexture;
uniform float strength = 1;

#ifdef FRAGMENT
vec4 Over() { return texture(overTexture, uv) * vec4(1, 1, 1, strength); }
vec4 Blended(vec3 color) { return vec4(mix(OwnPixel(), color, Over().a), 1); }
#endif

#pass add
void main() { result = Blended(OwnPixel() + Over().rgb); }
#pass screen
void main() { result = Blended(Screen(OwnPixel(), Over().rgb)); }
#pass multiply
void main() { result = Blended(OwnPixel() * Over().rgb); }
#pass overlay
void main() { result = Blended(Overlay(OwnPixel(), Over().rgb)); }
#pass cover
void main() { result = Blended(Over().rgb); }
