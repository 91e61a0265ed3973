// Softens the steps along edges.
#include "effect.glsl"

float Brightness(vec3 color) { return dot(color, vec3(0.3, 0.59, 0.11)); }

#pass
void main() {
  vec2 texel = mainTextureTexel.xy;
  vec3 center = texture(mainTexture, uv).rgb;
  float m = Brightness(center);
  float a = Brightness(texture(mainTexture, uv + vec2(-0.5, 0.5) * texel).rgb);
  float b = Brightness(texture(mainTexture, uv + vec2(0.5, 0.5) * texel).rgb);
  float c = Brightness(texture(mainTexture, uv + vec2(-0.5, -0.5) * texel).rgb);
  float d = Brightness(texture(mainTexture, uv + vec2(0.5, -0.5) * texel).rgb);
  float low = min(m, min(min(a, b), min(c, d))), high = max(m, max(max(a, b), max(c, d)));
  result = vec4(center, 1);
  if (high - low < max(0.03, high * 0.08)) return;

  vec2 along = vec2(c + d - a - b, a + c - b - d);
  float weak = min(abs(along.x), abs(along.y)) + 0.02;
  along = clamp(along / weak, -6, 6) * texel;
  vec3 near = (texture(mainTexture, uv + along / 6).rgb + texture(mainTexture, uv - along / 6).rgb) / 2;
  vec3 far = near / 2 + (texture(mainTexture, uv + along / 2).rgb + texture(mainTexture, uv - along / 2).rgb) / 4;
  float reached = Brightness(far);
  result.rgb = reached < low || reached > high ? near : far;
}
