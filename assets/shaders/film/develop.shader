// From light to the colours of the screen: glow, grading, tone curve, vignette.
#include "effect.glsl"
#keywords GRADE FRINGE CURVE SMOOTHED
#together CURVE SMOOTHED
#together GRADE CURVE SMOOTHED

uniform sampler2D glowTexture;
uniform float exposure = 1, fringe = 0;

uniform vec4 colorFilter = vec4(1);
uniform vec4 balance = vec4(1);
uniform vec4 grade = vec4(1, 1, 0, 0);  // saturation, contrast, turn of the hue
uniform vec4 gradeLift = vec4(1, 1, 1, 0), gradeGamma = vec4(1, 1, 1, 0);
uniform vec4 gradeGain = vec4(1, 1, 1, 0);

uniform vec4 liftColor = vec4(0);
uniform vec4 darkTone = vec4(0), brightTone = vec4(0);
uniform float lift = 0, saturation = 1, contrast = 0, vignette = 0;

vec3 Saturate(vec3 color, float amount) {
  return mix(vec3(dot(color, vec3(0.2126, 0.7152, 0.0722))), color, amount);
}

// Straight up to 0.6, then ever flatter.
vec3 Curve(vec3 light) {
  vec3 over = max(light - 0.6, 0);
  return min(light, 0.6) + 0.4 * (1 - exp(-2.25 * over));
}

vec3 Grade(vec3 light) {
  light *= colorFilter.rgb * balance.rgb;
  light = light * (gradeGain.rgb + gradeGain.w) + (gradeLift.rgb - 1 + gradeLift.w) * 0.1;
  light = pow(max(light, 0), 1 / max(gradeGamma.rgb + gradeGamma.w, 0.01));
  if (grade.z != 0) {  // around the grey axis
    float c = cos(grade.z), s = sin(grade.z) * 0.57735;
    light = light * c + cross(vec3(1), light) * s + dot(vec3(1), light) / 3 * (1 - c);
  }
  // Where colours go, what is cyan stays so: one must still see who attacks.
  float brightest = max(light.r, max(light.g, light.b));
  float cyan = clamp(2 * (min(light.g, light.b) - 1.2 * light.r) / max(brightest, 1e-4), 0, 1);
  light = Saturate(light, mix(grade.x, max(grade.x, 1), cyan));
  return 0.18 * pow(max(light, 0) / 0.18, vec3(grade.y));  // in stops: the dark keeps its steps
}

#pass
void main() {
  vec4 source = texelFetch(mainTexture, ivec2(uv * mainTextureTexel.zw), 0);
  vec3 light = source.rgb;
#ifdef FRINGE
  vec2 way = (uv - 0.5) * dot(uv - 0.5, uv - 0.5) * fringe * 0.1;
  light.r = texture(mainTexture, uv + way).r;
  light.b = texture(mainTexture, uv - way).b;
#endif
  light = (light + texture(glowTexture, uv).rgb) * exposure;
  light = max(light, 0);  // else an effect's slip shows as a speck
#ifdef GRADE
  light = Grade(light);
#endif
#ifdef CURVE
  light += lift * liftColor.rgb * max(1 - light, 0);
  float brightest = max(light.r, max(light.g, light.b));
  vec3 each = Curve(light);
  float most = max(each.r, max(each.g, each.b));
  light = mix(each, light * (most / max(brightest, 1e-4)), 0.6);
#endif
  vec3 color = clamp(Saturate(ToScreen(light), saturation), 0, 1);
#ifdef GRADE  // a picture that drowns in light drowns in that of the sun
  color *= mix(vec3(1), vec3(1, 0.953, 0.816), clamp(colorFilter.g / 32 - 0.1, 0, 1));
#endif
  color = mix(color, color * color * (3 - 2 * color), contrast);
  color += color * (1 - color) * mix(darkTone.rgb, brightTone.rgb, color);
  vec2 off = uv - 0.5;
  color *= 1 - vignette * smoothstep(0.1, 0.5, dot(off, off));
  // Less than one step of the screen, so that soft changes show no bands.
  float noise = fract(52.98292 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715))));
  color += (noise - 0.5) / 255;
#ifdef SMOOTHED  // the next pass finds edges by the shade, and by the red
  result = vec4(color, dot(color, vec3(0.3, 0.6, 0.1)));
#else
  result = vec4(color, source.a);
#endif
}
