// How far things are, for those whose shader has no pass "depth" of its own: first for the eye,
// then for lights, each once with and once without back faces hidden.
#include "surface.glsl"

#pass
void main() {}
#pass cull=off
void main() {}
#pass bias=2
void main() {}
#pass cull=off bias=2
void main() {}
