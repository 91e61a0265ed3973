// How light falls on surfaces and what the air adds on the way to the eye.
#include "camera.glsl"

layout(std140, binding = 1) uniform LightBlock {
  vec4 toSun;      // w is 0 when there is none
  vec4 sunColor;   // w: strength of its shadows
  vec4 sunReach;   // how far each of its maps serves
  mat4 sunMatrix[4];
  vec4 ambientSky;
  vec4 ambientEquator;
  vec4 ambientGround;
  vec4 hazeStart;       // the colour of near air, as seen on the screen
  vec4 hazeStep[5];     // how it goes on: the change, and 1 / the length of the way it takes
  vec4 hazeFrom[2];     // where each step begins
  vec4 air;             // 1 / distance of the haze, more near the ground, what it leaves of glow
  vec4 toFill;          // a second sun; w is the bias of the first one's shadows
  vec4 fillColor;
};

uniform sampler2DArrayShadow sunShadows;
uniform sampler2D occlusionTexture;

// Masked branches cost as much as taken ones, so what is rarely needed has a word of its own.
#keywords SUN_COOKIE LAMP LAMP_SHADOWS LAMP_COOKIE
#ifdef SUN_COOKIE
uniform sampler2D sunCookie;
uniform mat4 sunCookieMatrix;
#endif

// Which of the sun's maps serves at a distance.
int SunMapAt(float distance) {
  return int(distance >= sunReach.x) + int(distance >= sunReach.y) + int(distance >= sunReach.z);
}

// 1 in the sun, 0 in shadow.
float SunAt(vec3 place, vec3 normal, float distance) {
  int map = SunMapAt(distance);
  // Lifted off the surface by about a pixel of the map.
  vec3 lifted = place + normal * (toFill.w * 0.04 * sunReach[map]);
  vec3 at = (sunMatrix[map] * vec4(lifted, 1)).xyz;
  float lit = texture(sunShadows, vec4(at.xy, map, at.z));
  return distance < sunReach.w ? mix(1, lit, sunColor.w) : 1;
}

// All light that falls on a place but that of lamps. `white` things are not tinted that much by the
// cool light of shadows, and get more of it: 0 to 1, and up to 4 far away.
vec3 LightAt(vec3 place, vec3 normal, float distance, bool shadeless, vec2 pixel, float white) {
  float dark = texture(occlusionTexture, pixel * targetSize.zw).r;
  vec3 sides = normal.y > 0 ? ambientSky.rgb : ambientGround.rgb;
  vec3 ambient = mix(ambientEquator.rgb, sides, abs(normal.y));
  float grey = dot(ambient, vec3(0.3, 0.5, 0.2));
  ambient = mix(ambient, vec3(grey), 0.4 * min(white, 1)) * (1 + 0.2 * white) * dark;

  float sun = max(dot(normal, toSun.xyz), 0) * toSun.w;
  sun *= shadeless ? 1 : SunAt(place, normal, distance);
#ifdef SUN_COOKIE
  sun *= texture(sunCookie, (sunCookieMatrix * vec4(place, 1)).xy).r;
#endif
  return ambient + sunColor.rgb * sun + fillColor.rgb * max(dot(normal, toFill.xyz), 0);
}

// What the lamp adds whose turn it is. Shaders with the word LAMP draw things once more for each
// lamp that reaches them, and write only this, dimmed by the haze.
#ifdef LAMP
uniform vec4 lamp[4];  // place and 1 for a spot; colour and 1 / range; direction and cosine of the
                       // cone; sharpness of the cone, a shadow map, strength and bias of the shadow
#ifdef LAMP_SHADOWS
uniform sampler2DArrayShadow lampShadows;
uniform mat4 lampMatrix[6];

float LampShadowAt(vec3 place, vec3 normal) {
  int side = 0;
  if (lamp[0].w == 0) {  // the side of the cube around a point light
    vec3 way = place - lamp[0].xyz, size = abs(way);
    if (size.x >= max(size.y, size.z)) side = way.x > 0 ? 0 : 1;
    else if (size.y >= size.z) side = way.y > 0 ? 2 : 3;
    else side = way.z > 0 ? 4 : 5;
  }
  vec4 at = lampMatrix[side] * vec4(place + normal * lamp[3].w, 1);
  return mix(1, texture(lampShadows, vec4(at.xy / at.w, lamp[3].y + side, at.z / at.w)), lamp[3].z);
}
#endif
#ifdef LAMP_COOKIE
uniform sampler2D lampCookie;
uniform mat4 lampCookieMatrix;
#endif

vec3 LampAt(vec3 place, vec3 normal, bool shadeless) {
  vec3 way = lamp[0].xyz - place;
  float distance = length(way), near = distance * lamp[1].w;
  way /= distance;
  float strength = max(1 - near * near, 0);
  strength *= strength * max(dot(normal, way) * 0.9 + 0.1, 0);
  if (lamp[0].w == 1) strength *= clamp((dot(-way, lamp[2].xyz) - lamp[2].w) * lamp[3].x, 0, 1);
#ifdef LAMP_SHADOWS
  if (!shadeless) strength *= LampShadowAt(place, normal);
#endif
#ifdef LAMP_COOKIE
  vec4 at = lampCookieMatrix * vec4(place, 1);
  strength *= texture(lampCookie, at.xy / at.w).r;
#endif
  return lamp[1].rgb * strength;
}
#endif

// The colour of the air over a distance, as light.
vec3 HazeColor(float distance, float height) {
  float along = distance * (1 - 0.25 * clamp(height / 32, 0, 1));
  vec3 color = hazeStart.rgb;
  for (int i = 0; i < 5; ++i)
    color += hazeStep[i].rgb * clamp((along - hazeFrom[i / 4][i & 3]) * hazeStep[i].w, 0, 1);
  return ToLight(color) * (1 + 0.0015 * min(distance, 100));
}

// How much of what is seen the air replaces.
float HazeAmount(float distance, float height) {
  float share = distance * air.x;
  float low = max(distance - 4, 0) * (0.0015 + air.y * exp(-max(height, 0) / 9));
  return air.x > 0 ? 1 - exp(-(share * share + low)) : 0;
}
