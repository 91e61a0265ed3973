// Air that shows light: how thick it is, and how far the eye looks through it.
#include "lighting.glsl"
#ifdef FRAGMENT

uniform sampler2D airDistances;  // of the small picture: metres along the view
uniform float airJitter = 0;     // moves from picture to picture
uniform float airScale = 1;      // its pixels that stand for one here

// How much of the light of a beam goes on towards the eye; `turn` is 1 where both go the same way.
float PhaseOf(vec4 phase, float turn) {
  float bend = inversesqrt(phase.y + phase.z * turn);
  return phase.x * bend * bend * bend;
}

// Each pixel of a block of 4 x 4 looks elsewhere; the blur puts them together.
float LookOffset() {
  ivec2 pixel = ivec2(gl_FragCoord.xy) & 3;
  return fract((float((pixel.x * 4 + pixel.y * 7) & 15) + 0.5) / 16 + airJitter);
}

// Metres from the eye to what stands behind this pixel, along its look.
float SeenAlong(vec3 way) {
  float distance = texelFetch(airDistances, ivec2(gl_FragCoord.xy * airScale), 0).r;
  return distance / -dot(vec3(view[0].z, view[1].z, view[2].z), way);
}

// 1 in the sun, 0 in shadow, at a place as the sun sees it. A single look: many are put together.
float SunSeenAt(vec3 place) {
  vec2 away = abs(place.xy - sunEye.xy);
  float distance = max(away.x, away.y);
  vec2 map = vec2(sunScale.w, 3);
  for (int i = 2; i >= 0; --i) map = distance < sunReach[i] ? vec2(sunScale[i], i) : map;
  return texture(sunShadows, vec4(place.xy * map.x, map.y, distance < sunReach.w ? place.z : 0));
}

#ifdef NOISE
uniform sampler3D noiseTexture;
uniform vec4 noiseScale, noiseOffset;  // in the texture a metre; w: how much of it is seen
float WispsAt(vec3 place) {
  float noise = texture(noiseTexture, (place + noiseOffset.xyz) * noiseScale.xyz).r;
  return mix(1, clamp(noise * 3 - 0.7, 0, 2), noiseScale.w);
}
#endif
#ifdef HEIGHT
uniform vec4 heightFog;  // metres over which it gathers, its level, how fast it thins out above
float GatheredAt(float height) {
  float above = height - heightFog.y;
  return exp(-heightFog.z * max(above, 0)) * clamp(1 + above / max(heightFog.x, 0.01), 0, 1);
}
#endif

// Boxes of dense air.
uniform int densityCount = 0;
uniform mat4 densityMatrices[10];
uniform vec4 densitySettings[10];  // density, below 0 for one that takes air away; shape

// How thick one is at a place within, from -1 to 1 each way.
float DensityIn(int box, vec3 at) {
  vec3 left = max(1 - at * at, 0);
  float shape = densitySettings[box].y;
  float thick = shape == 1 ? left.x * left.y * left.z
              : shape == 2 ? left.x * left.z * (0.5 - 0.5 * at.y)
              : shape == 3 ? max(1 - dot(at, at), 0)
                           : 1;
  return left.x * left.y * left.z > 0 ? thick * densitySettings[box].x : 0;
}

// A look as a box sees it: where it begins, and how far it goes in a metre.
struct BoxLook {
  vec3 from, way;
};
BoxLook LookFrom(int box, vec3 way) {
  return BoxLook((densityMatrices[box] * vec4(cameraPosition.xyz, 1)).xyz * 2,
                 mat3(densityMatrices[box]) * way * 2);
}
#endif
