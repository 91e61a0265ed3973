// The sun's rays in the air: steps along the view through the sun's shadow maps, at a fraction
// of the size, smoothed and added to the glow.
#include "effect.glsl"
#include "lighting.glsl"

uniform sampler2D depthTexture;
uniform vec4 beamColor = vec4(1);
uniform float density = 0.008;

#pass
void main() {
  vec3 way = WorldAt(uv, texture(depthTexture, uv).r) - cameraPosition.xyz;
  float distance = min(length(way), sunReach.w);
  way = normalize(way);
  const int kSteps = 8;
  ivec2 pixel = ivec2(gl_FragCoord.xy) & 3;
  float start = (float((pixel.x * 4 + pixel.y * 7) & 15) + 0.5) / 16;

  // The widest of the maps shows all of the way; on it steps are even.
  vec3 scale = vec3(sunScale.ww, 1), at = OnSun(cameraPosition.xyz) * scale;
  vec3 step = OnSun(cameraPosition.xyz + way * (distance / kSteps)) * scale - at;
  at += step * start;
  float lit = 0, clear = exp(-start * distance / kSteps * 0.012);
  float fade = exp(-distance / kSteps * 0.012);
  for (int i = 0; i < kSteps; ++i) {
    lit += texture(sunShadows, vec4(at.xy, 3, at.z)) * clear;
    clear *= fade;
    at += step;
  }
  const float g = 0.35;  // scattered forwards
  float phase = (1 - g * g) / pow(1 + g * g - 2 * g * dot(way, toSun.xyz), 1.5);
  result = vec4(lit / kSteps * distance * phase);
}

#pass smoothed blend=add
void main() {
  float sum = 0;
  for (float y = -0.5; y < 2; y += 2)  // between pixels: each look takes in four
    for (float x = -0.5; x < 2; x += 2)
      sum += texture(mainTexture, uv + vec2(x, y) * mainTextureTexel.xy).r;
  result = vec4(beamColor.rgb * sunColor.rgb * (sum / 4 * density), 0);
}
