// Each colour is a place in a cube, where the new one lies.
#include "picture.glsl"

uniform sampler3D cube;
uniform vec4 place = vec4(0.9375, 0.03125, 0, 0);  // scale and offset: from middle to middle of its pixels

#pass
void main() { result = vec4(texture(cube, clamp(OwnPixel(), 0, 1) * place.x + place.y).rgb, 1); }
