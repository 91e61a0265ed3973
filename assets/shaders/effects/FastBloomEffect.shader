// A plain glow.
#include "picture.glsl"

uniform vec4 glow = vec4(0.25, 0.75, 0, 0);  // threshold, intensity
uniform sampler2D softTexture;

#pass soft
void main() { result = vec4(Blurred(), 1); }
#pass even
void main() { result = vec4(EvenlyBlurred(), 1); }
#pass what is bright
void main() { result = vec4(LightAbove(vec3(glow.x)) * glow.y, 1); }
#pass over the picture
void main() { result = vec4(OwnPixel() + texture(softTexture, uv).rgb, 1); }
