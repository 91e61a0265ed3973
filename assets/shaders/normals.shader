// Which way surfaces face, seen from the camera, and how far away they are.
#include "surface.glsl"

#pass depth=equal
void main() {
  result = vec4(normalize(mat3(view) * surface.normal),
                length(surface.position - cameraPosition.xyz));
}
