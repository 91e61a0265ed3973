// How much dense air with a shape lies on each look, slice by slice. A closed one is what lies before
// its far sides less what lies before its near ones: whoever stands within sees the far ones alone.
#include "surface.glsl"
#include "air.glsl"
#include "slices.glsl"

uniform float weight = 1;
layout(location = 1) out vec4 middleSlices;
layout(location = 2) out vec4 farSlices;

// Metres from the eye to the surface, and to what stands behind it; the nearer one first.
vec2 Distances() {
  vec3 way = surface.position - cameraPosition.xyz;
  float distance = length(way), seen = SeenAlong(way / distance);
  return vec2(min(distance, seen), seen);
}
void Fill(float amount, float from, float to) {
  vec4 slices[3];
  for (int i = 0; i < 3; ++i)
    slices[i] = (PartBefore(to, densitySliceStarts[i], densitySliceThickness[i]) -
                 PartBefore(from, densitySliceStarts[i], densitySliceThickness[i])) *
                densitySliceThickness[i] * amount;
  result = slices[0];
  middleSlices = slices[1];
  farSlices = slices[2];
}

#defaults blend=add cull=off depth=off
#pass hollow
void main() { Fill(gl_FrontFacing ? weight : -weight, 0, Distances().x); }
#pass closed
void main() { Fill(gl_FrontFacing ? -weight : weight, 0, Distances().x); }
#pass behind
void main() { Fill(weight, Distances().x, Distances().y); }
#pass before
void main() { Fill(weight, 0, Distances().x); }
