// Behind everything.
#include "surface.glsl"
#include "sky.glsl"

#pass cull=off depth=keep
#vertex
void main() {
  vec2 corner = vec2(gl_VertexID == 2 ? 3 : -1, gl_VertexID == 1 ? 3 : -1);
  surface.position = WorldAt(corner * 0.5 + 0.5, 1);
  gl_Position = vec4(corner, 1, 1);
}
#fragment
void main() { result = vec4(SkyTowards(normalize(surface.position - cameraPosition.xyz)), 1); }
