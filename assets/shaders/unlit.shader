// See-through things that shine by themselves: sprites, lines, trails, sparks.
#include "surface.glsl"
#include "lighting.glsl"
#include "slices.glsl"
#queue 3000
#keywords AIR

uniform vec4 color = vec4(1);
uniform float emission = 1;  // above 1 it blooms
uniform float clarity = 0.5; // how much of it the haze leaves, 0 to 1
uniform float nearFade = 0;  // metres from the eye within which it thins out, so that nobody is blinded
uniform sampler2D mainTexture;
uniform vec4 mainTextureTiling = vec4(1, 1, 0, 0);

#ifdef AIR
uniform sampler2D airLight, lightSlices0, lightSlices1;  // beams and mist, up to what is solid
uniform vec4 airCovered;  // the part of the picture where there are any

// What of them lies before a see-through thing.
vec4 AirBefore(float distance) {
  vec2 at = gl_FragCoord.xy * targetSize.zw;
  vec4 near = texture(lightSlices0, at), far = texture(lightSlices1, at);
  float before = dot(near, PartBefore(distance, lightSliceStarts[0], lightSliceThickness[0])) +
                 dot(far, PartBefore(distance, lightSliceStarts[1], lightSliceThickness[1]));
  vec2 within = step(airCovered.xy, at) * step(at, airCovered.zw);
  return texture(airLight, at) * (within.x * within.y * before / max(dot(near + far, vec4(1)), 1e-4));
}
#endif

#pass blend=alpha cull=off depth=keep
void main() {
  vec4 picture = texture(mainTexture, surface.uv * mainTextureTiling.xy + mainTextureTiling.zw);
  float distance = length(surface.position - cameraPosition.xyz);
  float amount = HazeAmount(distance, surface.position.y) * (1 - clarity);
  vec3 light = color.rgb * surface.color.rgb * ToLight(picture.rgb) * emission;
  light = mix(light, HazeColor(distance, surface.position.y), amount);
#ifdef AIR
  vec4 before = AirBefore(distance) * (1 - clarity);
  light = light * (1 - before.a) + before.rgb;
#endif
  float thinned = nearFade > 0 ? smoothstep(0.3 * nearFade, nearFade, distance) : 1;
  result = vec4(light, picture.a * surface.color.a * color.a * max(thinned, 0.15));
}
