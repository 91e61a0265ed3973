// Air that shows light: how thick it is, and how far the eye looks through it.
#include "lighting.glsl"
#ifdef FRAGMENT

uniform sampler2D airDistances;  // of the small picture: metres along the view
uniform float airJitter = 0;     // moves from picture to picture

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
  float distance = texelFetch(airDistances, ivec2(gl_FragCoord.xy), 0).r;
  return distance / -dot(vec3(view[0].z, view[1].z, view[2].z), way);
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
uniform vec4 densitySettings[10];  // density, shape, 1 or -1 for one that takes air away

float DensityIn(int box, vec3 place) {
  vec3 at = (densityMatrices[box] * vec4(place, 1)).xyz, off = abs(at) * 2;
  if (max(off.x, max(off.y, off.z)) > 1) return 0;
  vec4 settings = densitySettings[box];
  float thick = settings.x * settings.z;
  if (settings.y == 0) return thick;
  if (settings.y == 3) return thick * max(1 - dot(off, off), 0);
  vec3 left = 1 - off * off;
  return thick * left.x * left.z * (settings.y == 1 ? left.y : 0.5 - at.y);
}
float DensityAt(vec3 place) {
  float sum = 0;
  for (int i = 0; i < densityCount; ++i) sum += DensityIn(i, place);
  return max(sum, 0);
}
#endif
