// How light falls on surfaces and what the air adds on the way to the eye.
#include "camera.glsl"

struct LocalLight {
  vec4 position;   // w: 0 spot, 1 directional, 2 point
  vec4 color;      // w: 1 / range
  vec4 direction;  // w: cosine of the outer cone
  vec4 more;       // sharpness of the cone, first shadow map or -1, strength and bias of the shadow
};

layout(std140, binding = 1) uniform LightBlock {
  vec4 toSun;      // w is 0 when there is none
  vec4 sunColor;
  vec4 sunShadow;  // strength, reach of the near map, reach of the far one, bias
  mat4 sunMatrix[2];
  vec4 ambientSky;
  vec4 ambientEquator;
  vec4 ambientGround;
  vec4 hazeStart;       // the colour of near air, as seen on the screen
  vec4 hazeStep[5];     // how it goes on: the change, and 1 / the length of the way it takes
  vec4 hazeFrom[2];     // where each step begins
  vec4 air;             // 1 / distance of the haze, more near the ground, what it leaves of glow
  LocalLight lights[32];
  mat4 lightMatrix[16];
};

uniform sampler2DArrayShadow sunShadows;
uniform sampler2DArrayShadow lightShadows;
uniform sampler2D occlusionTexture;

// Masked branches cost as much as taken ones, so what is rarely needed has a word of its own.
#keywords COOKIES LIGHTS LAMP_SHADOWS
#ifdef COOKIES
uniform sampler2D sunCookie, spotCookie;
uniform mat4 sunCookieMatrix, spotCookieMatrix;
uniform float spotCookieLight;
#endif

// 1 in the sun, 0 in shadow.
float SunAt(vec3 place, vec3 normal) {
  float distance = length(place - cameraPosition.xyz);
  int map = distance < sunShadow.y ? 0 : 1;
  vec3 lifted = place + normal * (sunShadow.w * (map == 0 ? 1 : 3));
  vec3 at = (sunMatrix[map] * vec4(lifted, 1)).xyz;
  float lit = texture(sunShadows, vec4(at.xy, map, at.z));
  return distance < sunShadow.z ? mix(1, lit, sunShadow.x) : 1;
}

float LightShadowAt(LocalLight light, vec3 place, vec3 normal) {
  int map = int(light.more.y);
  if (map < 0) return 1;
  if (light.position.w > 1.5) {  // the side of the cube around a point light
    vec3 way = place - light.position.xyz, size = abs(way);
    if (size.x >= max(size.y, size.z)) map += way.x > 0 ? 0 : 1;
    else if (size.y >= size.z) map += way.y > 0 ? 2 : 3;
    else map += way.z > 0 ? 4 : 5;
  }
  vec4 at = lightMatrix[map] * vec4(place + normal * light.more.w, 1);
  at.xyz /= at.w;
  return mix(1, texture(lightShadows, vec4(at.xy, map, at.z)), light.more.z);
}

vec3 LocalLightAt(int index, vec3 place, vec3 normal, bool shadows) {
  LocalLight light = lights[index];
  if (light.position.w == 1) return light.color.rgb * max(dot(normal, -light.direction.xyz), 0);
  vec3 way = light.position.xyz - place;
  float distance = length(way), near = distance * light.color.w;
  float strength = max(1 - near * near, 0);
  strength *= strength * max(dot(normal, way / distance) * 0.9 + 0.1, 0);
  if (light.position.w == 0)
    strength *= clamp((dot(-way / distance, light.direction.xyz) - light.direction.w) * light.more.x, 0, 1);
#ifdef LAMP_SHADOWS
  if (shadows) strength *= LightShadowAt(light, place, normal);
#endif
#ifdef COOKIES
  if (index == int(spotCookieLight)) {
    vec4 at = spotCookieMatrix * vec4(place, 1);
    strength *= texture(spotCookie, at.xy / at.w).r;
  }
#endif
  return light.color.rgb * strength;
}

// All light that falls on a place. `white` things are not tinted that much by the cool light of
// shadows, and get more of it: 0 to 1, and up to 4 far away.
vec3 LightAt(vec3 place, vec3 normal, uvec3 chosen, vec2 pixel, float white) {
  float dark = texture(occlusionTexture, pixel * targetSize.zw).r;
  vec3 sides = normal.y > 0 ? ambientSky.rgb : ambientGround.rgb;
  vec3 ambient = mix(ambientEquator.rgb, sides, abs(normal.y));
  float grey = dot(ambient, vec3(0.3, 0.5, 0.2));
  ambient = mix(ambient, vec3(grey), 0.4 * min(white, 1)) * (1 + 0.2 * white) * dark;

  bool shadows = chosen.z == 0;
  float sun = max(dot(normal, toSun.xyz), 0) * toSun.w * (shadows ? SunAt(place, normal) : 1);
#ifdef COOKIES
  sun *= texture(sunCookie, (sunCookieMatrix * vec4(place, 1)).xy).r;
#endif
  vec3 light = ambient + sunColor.rgb * sun;
#ifdef LIGHTS
  uint rest = chosen.x, more = chosen.y;  // a byte each; there is at least one
  do {
    light += LocalLightAt(int(rest & 255u), place, normal, shadows);
    rest = rest >> 8 | more << 24;
    more = more >> 8 | 255u << 24;
  } while ((rest & 255u) != 255u);
#endif
  return light;
}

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
