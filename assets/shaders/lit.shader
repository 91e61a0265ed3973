// Almost everything in the world: flat colours in sun and shade.
#include "surface.glsl"
#include "lighting.glsl"
#keywords TEXTURED CUTOUT

uniform vec4 color = vec4(1);
uniform vec4 emissionColor = vec4(1);  // multiplies the colour where it glows
uniform float emission = 0;            // 1 is as bright as the screen gets; more blooms
uniform float clarity = 0;             // how much of it the haze leaves, 0 to 1
#ifdef TEXTURED
uniform sampler2D mainTexture;
uniform vec4 mainTextureTiling = vec4(1, 1, 0, 0);
#endif

#pass
void main() {
  vec3 albedo = color.rgb * surface.color.rgb;
#ifdef TEXTURED
  vec4 picture = texture(mainTexture, surface.uv * mainTextureTiling.xy + mainTextureTiling.zw);
#ifdef CUTOUT
  if (picture.a < 0.5) discard;
#endif
  albedo *= ToLight(picture.rgb);
#endif

  vec3 normal = normalize(surface.normal);
  vec3 toEye = cameraPosition.xyz - surface.position;
  float distance = length(toEye);

#ifdef LAMP
  vec3 added = albedo * LampAt(surface.position, normal, surface.shadeless == 1);
  result = vec4(added * (1 - HazeAmount(distance, surface.position.y) * (1 - clarity)), 0);
  return;
#endif

  // White things are machines: they stand out from shadow and haze, more so when far away.
  float brightest = max(albedo.r, max(albedo.g, albedo.b));
  float least = min(albedo.r, min(albedo.g, albedo.b));
  float white = smoothstep(0.7, 0.9, least / max(brightest, 0.001));
  white *= smoothstep(0.4, 0.7, brightest);
  float far = white * smoothstep(8, 35, distance);
  vec3 light = LightAt(surface.position, normal, distance, surface.shadeless == 1,
                       gl_FragCoord.xy, white + 3 * far);
  light += (0.12 * white + 0.48 * far) * max(dot(normal, toEye / distance), 0);

  float amount = HazeAmount(distance, surface.position.y);
  vec3 seen = mix(albedo * light, HazeColor(distance, surface.position.y),
                  amount * (1 - max(clarity, 0.25 * white + 0.2 * far)));
  vec3 glow = albedo * (emissionColor.rgb * emission + (1 - surface.color.a) * 8);
  result = vec4(seen + glow * (1 - amount * (1 - air.z)), 1);
}
