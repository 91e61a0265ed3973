// A warm glass before the lens.
#include "picture.glsl"

uniform vec4 filterColor = vec4(1.15, 0.95, 0.45, 1);

#pass
void main() { result = vec4(OwnPixel() * filterColor.rgb, 1); }
