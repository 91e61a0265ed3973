// Two kinds of blur.
#include "picture.glsl"

#pass soft
void main() { result = vec4(Blurred(), 1); }
#pass even
void main() { result = vec4(EvenlyBlurred(), 1); }
