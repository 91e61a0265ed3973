// Nothing.
#include "effect.glsl"

#pass
void main() { result = vec4(0, 0, 0, 1); }
