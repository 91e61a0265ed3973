// A share of the new picture over the old ones.
#include "picture.glsl"

uniform float share = 0.2;

#pass new blend=alpha write=rgb
void main() { result = vec4(OwnPixel(), share); }

// Of a smaller picture.
#pass soft blend=alpha write=rgb
void main() { result = vec4(PictureAt(uv), share); }
