// A picture as it is.
#include "effect.glsl"

#pass
void main() { result = texture(mainTexture, uv); }
