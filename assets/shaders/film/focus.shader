// Blurs what is not in focus.
#include "effect.glsl"

uniform sampler2D depthTexture;
uniform float focusDistance = 10;
uniform float blurSize = 0;  // of far points, as a share of the picture's height

// How blurred a place is, 0 to 1.
float BlurAt(vec2 at) {
  float distance = length(WorldAt(at, texture(depthTexture, at).r) - cameraPosition.xyz);
  return clamp(abs(distance - focusDistance) / max(distance, 0.01) * blurSize * 40, 0, 1);
}

vec4 Blurred(float share) {
  float own = texture(mainTexture, uv).a;
  float reach = max(own, 0.05) * clamp(blurSize, 0, 0.03) * share;
  vec4 sum = vec4(0);
  for (int i = 0; i < 16; ++i) {
    float angle = float(i) * 2.39996;
    vec2 way = vec2(cos(angle) * mainTextureTexel.w / mainTextureTexel.z, sin(angle));
    vec4 other = texture(mainTexture, uv + way * sqrt((float(i) + 0.5) / 16) * reach);
    sum += vec4(other.rgb, 1) * max(other.a, 0.02);
  }
  return vec4(sum.rgb / sum.a, own);
}

#pass
void main() { result = vec4(texture(mainTexture, uv).rgb, BlurAt(uv)); }

// Twice: the second, smaller one fills the gaps that the first has left.
#pass
void main() { result = Blurred(1); }
#pass
void main() { result = Blurred(0.3); }

#pass blend=alpha
void main() { result = texture(mainTexture, uv); }
