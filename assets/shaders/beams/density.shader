// How much dense air lies on each look through a closed shape: where it ends less where it begins, and
// the same for how far away that is. Whoever stands within sees the ends alone.
#include "surface.glsl"
#include "air.glsl"

uniform float weight = 1;

#pass blend=add cull=off depth=off
void main() {
  vec3 way = surface.position - cameraPosition.xyz;
  float distance = length(way);
  distance = min(distance, SeenAlong(way / distance));
  float side = gl_FrontFacing ? -weight : weight;
  result = vec4(distance, distance * distance / 2, 0, 0) * side;
}
