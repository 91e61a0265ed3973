// A glow around bright things, built from ever smaller pictures.
#include "effect.glsl"

uniform float threshold = 0.9;
uniform vec4 glowColor = vec4(1);

vec3 Four(vec2 reach) {
  vec2 step = reach * mainTextureTexel.xy;
  return (texture(mainTexture, uv + step).rgb + texture(mainTexture, uv - step).rgb +
          texture(mainTexture, uv + vec2(step.x, -step.y)).rgb +
          texture(mainTexture, uv + vec2(-step.x, step.y)).rgb) / 4;
}

#pass what is bright
void main() {
  vec3 light = min(Four(vec2(1)), 6);
  float brightest = max(light.r, max(light.g, light.b));
  result = vec4(glowColor.rgb * light * max(brightest - threshold, 0) / max(brightest, 0.001), 1);
}

#pass smaller
void main() { result = vec4(Four(vec2(1)), 1); }

#pass larger blend=add
void main() { result = vec4(Four(vec2(1)) * 0.8, 1); }
