// Behind everything: the haze without an end.
#include "surface.glsl"
#include "lighting.glsl"

#pass cull=off depth=keep
#vertex
void main() {
  vec2 corner = vec2(gl_VertexID == 2 ? 3 : -1, gl_VertexID == 1 ? 3 : -1);
  surface.position = WorldAt(corner * 0.5 + 0.5, 1);
  gl_Position = vec4(corner, 1, 1);
}
#fragment
void main() {
  vec3 way = normalize(surface.position - cameraPosition.xyz);
  vec3 color = air.x > 0 ? HazeColor(160, max(way.y, 0) * 160) : ambientSky.rgb;
  result = vec4(color + BeamsBefore(way, 160, OnSun(cameraPosition.xyz + way * 160).xy), 1);
}
