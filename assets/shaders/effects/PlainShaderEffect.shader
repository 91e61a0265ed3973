// A warm glass before the lens.
#include "picture.glsl"

uniform vec4 filterColor = vec4(1.12, 0.98, 0.8, 1);

#pass
void main() { result = vec4(OwnPixel() * filterColor.rgb, 1); }
