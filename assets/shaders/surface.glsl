// For things in the world: brings a vertex stage along. A pass with a #vertex stage of its own
// fills `surface` and gl_Position itself.
#include "camera.glsl"

#ifdef VERTEX
layout(location = 0) in vec3 vertexPosition;
layout(location = 1) in vec3 vertexNormal;
layout(location = 2) in vec4 vertexTangent;
layout(location = 3) in vec2 vertexUv;
layout(location = 4) in vec2 vertexUv2;
layout(location = 5) in vec4 vertexColor;
layout(location = 6) in vec4 row0;  // of the object's matrix
layout(location = 7) in vec4 row1;
layout(location = 8) in vec4 row2;
layout(location = 9) in uint objectFlags;
#define WAY out
invariant gl_Position;
#else
#define WAY in
#endif

WAY Surface {
  vec3 position;  // in the world
  vec3 normal;
  vec2 uv;
  vec4 color;          // of the vertex, as light; alpha below 1 glows
  flat uint shadeless;  // 1: no shadows fall on it
  flat uint still;      // 1: a part of the place, which never moves
} surface;

#ifdef VERTEX
vec3 ToWorld(vec3 place) {
  vec4 p = vec4(place, 1);
  return vec3(dot(row0, p), dot(row1, p), dot(row2, p));
}
vec3 NormalToWorld(vec3 n) {  // right for uneven and mirrored scales too
  vec3 x = cross(row1.xyz, row2.xyz), y = cross(row2.xyz, row0.xyz), z = cross(row0.xyz, row1.xyz);
  if (dot(row0.xyz, x) < 0) n = -n;
  vec3 turned = vec3(dot(x, n), dot(y, n), dot(z, n));
  return turned == vec3(0) ? vec3(0, 1, 0) : normalize(turned);  // grown shapes may lack some
}
#ifdef LAMP
uniform vec4 lampLow, lampHigh;  // the box that the lamp reaches: nothing else is drawn
out float gl_ClipDistance[6];
#endif
void PlaceSurface(vec3 place, vec3 normal) {
  surface.position = ToWorld(place);
  surface.normal = NormalToWorld(normal);
  surface.uv = vertexUv;
  surface.color = vec4(ToLight(vertexColor.rgb), vertexColor.a);
  surface.shadeless = objectFlags & 1u;
  surface.still = objectFlags >> 1;
  gl_Position = viewProjection * vec4(surface.position, 1);
#ifdef LAMP
  for (int i = 0; i < 3; ++i) {
    gl_ClipDistance[i] = surface.position[i] - lampLow[i];
    gl_ClipDistance[i + 3] = lampHigh[i] - surface.position[i];
  }
#endif
}
#ifndef OWN_VERTEX
void main() { PlaceSurface(vertexPosition, vertexNormal); }
#endif
#else
layout(location = 0) out vec4 result;
#endif
