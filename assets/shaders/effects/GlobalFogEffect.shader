// Fog by distance and by height.
#include "picture.glsl"
#include "lighting.glsl"

uniform vec4 fog = vec4(1, 0.02, 0, 1);   // height, density below it, where it starts, by distance
uniform vec4 flags = vec4(1, 0, 0, 0);    // also where nothing is, by the real distance

#pass
void main() {
  float depth = texture(depthTexture, uv).r;
  vec3 place = WorldAt(uv, depth), eye = cameraPosition.xyz;
  float whole = length(place - eye);
  float distance = max((flags.y == 1 ? whole : DistanceAt(uv)) - fog.z, 0);
  float clear = fog.w == 1 ? exp(-distance * air.x * 0.7) : 1;

  // How deep the way lies in the lake, from its one end to the other.
  vec2 below = max(fog.x - vec2(eye.y, place.y), 0);
  float drop = eye.y - place.y;
  float mean = abs(drop) < 0.01 ? below.x : (below.y * below.y - below.x * below.x) / (2 * drop);
  clear *= exp(-mean * max(whole - fog.z, 0) * fog.y);

  if (depth == 1 && flags.x == 0) clear = 1;
  result = vec4(mix(HazeColor(min(whole, 150), min(place.y, eye.y)), OwnPixel(), clear), 1);
}
