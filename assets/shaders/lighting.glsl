// How light falls on surfaces and what the air adds on the way to the eye.
#include "camera.glsl"

layout(std140, binding = 1) uniform LightBlock {
  vec4 toSun;         // w is 0 when there is none
  vec4 sunColor;      // w: strength of its shadows
  vec4 sunAcross, sunUp, sunDepth;  // where a place lies for the sun
  vec4 sunReach;      // how far from the eye each of its four maps serves
  vec4 sunScale;      // 1 / width of each. They go on and on: most of one stays when the eye moves
  vec4 sunEye;        // w: how far surfaces keep off their shadow
  vec4 ambientSky;
  vec4 ambientEquator;
  vec4 ambientGround;
  vec4 hazeStart;     // the colour of near air, as seen on the screen; w: where it changes no more
  vec4 hazeChange;    // in a metre
  vec4 hazeBend[3];   // how that changes on the way, and from which distance
  vec4 air;           // 1 / distance of the haze, more near the ground, what it leaves of glow;
                      // w: 1 / width of a lit and a dark band of sunlight
  vec4 toFill;        // a second sun; w: how dark it is between the bands of the first
  vec4 fillColor;
  vec4 beamColor;     // light that the sun's beams add in a metre of air
  vec4 paper;         // sheets in walls: by height, by width, and their waves
};

uniform sampler2DArrayShadow sunShadows;
uniform sampler2D occlusionTexture;  // how far away, in 1/256 m, and behind the point how dark

// Its pixels are four times as large as the picture's: only those of the same surface count.
float OcclusionAt(vec2 at, float distance, float slope) {
  vec2 size = textureSize(occlusionTexture, 0), pixel = at * size - 0.5, part = fract(pixel);
  vec4 seen = textureGather(occlusionTexture, (pixel - part + 1) / size);
  vec4 dark = fract(seen), away = abs((seen - dark) / 256 - distance);
  vec4 share = vec4(1 - part.x, part.x, part.x, 1 - part.x) * vec4(part.yy, 1 - part.yy);
  share *= clamp(2 - away / (0.01 * distance + 4 * slope), 0.001, 1);
  return 1 - dot(share, dark) / dot(share, vec4(1));
}

// Masked branches cost as much as taken ones, so what is rarely needed has a word of its own.
#keywords SUN_COOKIE LAMP LAMP_SHADOWS LAMP_COOKIE
#together LAMP LAMP_SHADOWS
#ifdef SUN_COOKIE
uniform sampler2D sunCookie;
uniform mat4 sunCookieMatrix;
#endif

// Where a place lies for the sun: two metres across its light, and the depth in its maps.
vec3 OnSun(vec3 place) {
  vec4 at = vec4(place, 1);
  return vec3(dot(sunAcross, at), dot(sunUp, at), dot(sunDepth, at));
}

// The sun comes in bands that lie over the whole level, whichever rooms are there. `place` is as
// the sun sees it, whose maps are turned by 32 degrees.
float AcrossSunBands(vec2 place) { return dot(place, vec2(-0.53, 0.848)) * air.w; }
float SunBandAt(float across, float softness) {
  float lit = clamp((abs(fract(across) - 0.5) - 0.25) / max(softness, 1e-5) + 0.5, 0, 1);
  return mix(1, lit, toFill.w);
}

// What the air adds between the eye and a place: the bands seen from the side.
float SunBandsUpTo(float across) {
  float part = fract(across);
  return 0.5 * floor(across) + min(part, 0.25) + max(part - 0.75, 0);
}
vec3 BeamsBefore(vec3 way, float distance, vec2 onSun) {
  float start = AcrossSunBands(sunEye.xy), end = AcrossSunBands(onSun);
  float soft = end > start ? 0.01 : -0.01;
  float lit = (SunBandsUpTo(end + soft) - SunBandsUpTo(start - soft)) / (end - start + 2 * soft);
  lit = mix(1, lit, toFill.w);
  const float g = 0.35;  // scattered forwards; less of what is far arrives
  float turn = inversesqrt(1 + g * g - 2 * g * dot(way, toSun.xyz));
  float phase = (1 - g * g) * turn * turn * turn;
  return beamColor.rgb * (lit * phase * distance / (1 + 0.007 * distance));
}

// 1 in the sun, 0 in shadow. Surfaces keep `off` their own shadow, more where maps are coarser.
float SunAt(vec3 place, vec2 off) {
  vec2 away = abs(place.xy - sunEye.xy);
  float distance = max(away.x, away.y);
  vec2 map = vec2(sunScale.w, 3);
  for (int i = 2; i >= 0; --i)  // the finest one that reaches there
    map = distance < sunReach[i] ? vec2(sunScale[i], i) : map;
  float depth = distance < sunReach.w ? place.z : 0;  // lit where none does
  off *= max(distance, sunReach.x / 3) * map.x;

  // Four pixels around the place are mostly alike. Where they aren't, the mean of 16 is made
  // sharp again, which leaves a smooth edge instead of their steps.
  float size = textureSize(sunShadows, 0).x;
  vec2 pixel = (place.xy * map.x + off) * size - 0.5, part = fract(pixel), corner = (pixel - part + 1) / size;
  vec2 side = vec2(0);
  float lit, sum = 0;
  bool isEdge, goesOn;
  do {
    vec4 four = textureGather(sunShadows, vec3(corner + side / size, map.y), depth);
    if (side.x == 0) {
      lit = dot(four, vec4(0.25));
      isEdge = lit > 0 && lit < 1;
      goesOn = isEdge;
      side = vec2(1);
    } else {
      vec2 low = mix(1 - part, vec2(1), step(0, side)), high = mix(vec2(1), part, step(0, side));
      vec2 rows = vec2(high.y * four.x + low.y * four.w, high.y * four.y + low.y * four.z);
      sum += low.x * rows.x + high.x * rows.y;
      goesOn = side != vec2(1, -1);
      side = vec2(-side.y, side.x);
    }
  } while (goesOn);
  return isEdge ? smoothstep(0.25, 0.75, sum / 9) : lit;
}
#ifdef SUN_COOKIE
float SunCookieAt(vec3 place) {
  return texture(sunCookie, (sunCookieMatrix * vec4(place, 1)).xy).r;
}
#endif

// What the lamp adds whose turn it is. Shaders with the word LAMP draw things once more for each
// lamp that reaches them, and write only this, dimmed by the haze.
#ifdef LAMP
uniform vec4 lampPlace;   // w: 1 for a spot
uniform vec4 lampColor;   // w: 1 / range
uniform vec4 lampWay;     // w: cosine of the cone
uniform vec4 lampShadow;  // sharpness of the cone, the first map, strength and bias of the shadow
#ifdef LAMP_SHADOWS
uniform sampler2DArrayShadow lampShadows;
uniform mat4 lampMatrix[6];

float LampShadowAt(vec3 place, vec3 normal) {
  int side = 0;
  if (lampPlace.w == 0) {  // the side of the cube around a point light
    vec3 way = place - lampPlace.xyz, size = abs(way);
    if (size.x >= max(size.y, size.z)) side = way.x > 0 ? 0 : 1;
    else if (size.y >= size.z) side = way.y > 0 ? 2 : 3;
    else side = way.z > 0 ? 4 : 5;
  }
  vec4 at = lampMatrix[side] * vec4(place + normal * lampShadow.w, 1);
  float lit = texture(lampShadows, vec4(at.xy / at.w, lampShadow.y + side, at.z / at.w));
  return mix(1, lit, lampShadow.z);
}
#endif
#ifdef LAMP_COOKIE
uniform sampler2D lampCookie;
uniform mat4 lampCookieMatrix;
#endif

vec3 LampAt(vec3 place, vec3 normal, bool shadeless) {
  vec3 way = lampPlace.xyz - place;
  float distance = length(way), near = distance * lampColor.w;
  way /= distance;
  float strength = max(1 - near * near, 0);
  strength *= strength * max(dot(normal, way) * 0.9 + 0.1, 0);
  if (lampPlace.w == 1) strength *= clamp((dot(-way, lampWay.xyz) - lampWay.w) * lampShadow.x, 0, 1);
#ifdef LAMP_SHADOWS
  if (!shadeless) strength *= LampShadowAt(place, normal);
#endif
#ifdef LAMP_COOKIE
  vec4 at = lampCookieMatrix * vec4(place, 1);
  strength *= texture(lampCookie, at.xy / at.w).r;
#endif
  return lampColor.rgb * strength;
}
#endif

// The colour of the air over a distance, as light.
vec3 HazeColor(float distance, float height) {
  float along = min(distance * (1 - 0.25 * clamp(height / 32, 0, 1)), hazeStart.w);
  vec3 color = hazeStart.rgb + hazeChange.rgb * along;
  for (int i = 0; i < 3; ++i) color += hazeBend[i].rgb * max(along - hazeBend[i].w, 0);
  return ToLight(color) * (1 + 0.0015 * min(distance, 100));
}

// The sky is darker away from the sun: so is what stands before it, a little more.
vec3 HazeTowards(vec3 way, float distance, float height) {
  float near = clamp(0.3 + 0.68 * dot(way, toSun.xyz), 0, 1) * step(1e-5, toSun.w);
  vec3 dark = vec3(0.1, 0.34, 0.26) * ((1 - near) * min(distance / 120, 1));
  return HazeColor(min(distance, 150), height) * (1 - dark);
}

// How much of what is seen the air replaces.
float HazeAmount(float distance, float height) {
  float share = distance * air.x;
  float low = max(distance - 4, 0) * (0.0015 + air.y * exp(-max(height, 0) / 9));
  return air.x > 0 ? 1 - exp(-(share * share + low)) : 0;
}
