// See-through things that shine by themselves: sprites, lines, trails, sparks.
#include "surface.glsl"
#include "lighting.glsl"
#queue 3000

uniform vec4 color = vec4(1);
uniform float emission = 1;  // above 1 it blooms
uniform float clarity = 0.5; // how much of it the haze leaves, 0 to 1
uniform sampler2D mainTexture;
uniform vec4 mainTextureTiling = vec4(1, 1, 0, 0);

#pass blend=alpha cull=off depth=keep
void main() {
  vec4 picture = texture(mainTexture, surface.uv * mainTextureTiling.xy + mainTextureTiling.zw);
  float distance = length(surface.position - cameraPosition.xyz);
  float amount = HazeAmount(distance, surface.position.y) * (1 - clarity);
  vec3 light = color.rgb * surface.color.rgb * ToLight(picture.rgb) * emission;
  result = vec4(mix(light, HazeColor(distance, surface.position.y), amount),
                picture.a * surface.color.a * color.a);
}
