// What sun and sky add to boxes of dense air, and what these hide. Over the whole small picture.
#include "effect.glsl"
#keywords NOISE HEIGHT SHAPED SHADED
#together SHADED SHAPED
#together SHADED NOISE
#together SHADED NOISE SHAPED
#include "air.glsl"
#include "slices.glsl"

uniform vec4 nearColor, farColor;  // the sun's light in such air; w: how sudden that changes
uniform vec4 airPhase, discPhase;
uniform vec4 lightSettings;  // how far it is seen, extinction, number of looks
uniform vec4 ownAmbient[3];  // from above, the sides and below; w of the first: the scene's, so strong
uniform float shadowShare = 1;

layout(location = 1) out vec4 nearLight;  // how much of it lies in each slice
layout(location = 2) out vec4 farLight;

#pass blend=premultiplied
void main() {
  vec3 way = normalize(WorldAt(uv, 0.5) - cameraPosition.xyz);
  float seen = min(SeenAlong(way), lightSettings.x), thick = 0, middle = 0, shaded = 0;
  vec4 nearThick = vec4(0), farThick = vec4(0);  // up to the end of each slice
  vec4 nearEnds = lightSliceStarts[0] + lightSliceThickness[0];
  vec4 farEnds = lightSliceStarts[1] + lightSliceThickness[1];
  for (int box = 0; box < densityCount; ++box) {
    BoxLook through = LookFrom(box, way);
    vec3 a = (-1 - through.from) / through.way, b = (1 - through.from) / through.way;
    vec3 low = min(a, b), high = max(a, b);
    vec2 span = vec2(max(low.x, max(low.y, low.z)), min(high.x, min(high.y, high.z)));
    span = clamp(span, 0, seen);
    float sum = 0, offset = LookOffset(), looks = span.y > span.x ? lightSettings.z : 0;
    for (float i = 0; i < looks; ++i) {  // none beside the box
      float at = mix(span.x, span.y, (i + offset) / lightSettings.z);
      float here = DensityIn(box, through.from + through.way * at);
#if defined(HEIGHT) || defined(NOISE)
      vec3 place = cameraPosition.xyz + way * at;
#endif
#ifdef HEIGHT
      here *= GatheredAt(place.y);
#endif
#ifdef NOISE
      here *= WispsAt(place);
#endif
      sum += here;
    }
    float length = span.y - span.x;
    sum *= length / lightSettings.z;
#ifdef SHADED
    // Half as many for its shadows: they are dear, and as even as the air.
    float shadows = ceil(looks / 2), dark = 0;
    for (float i = 0; i < shadows; ++i) {
      float at = mix(span.x, span.y, (i + offset) / shadows);
      dark += 1 - SunSeenAt(OnSun(cameraPosition.xyz + way * at));
    }
    shaded += sum * dark / max(shadows, 1);
#endif
    thick += sum;
    middle += sum * (span.x + span.y) / 2;
    nearThick += sum * clamp((nearEnds - span.x) / max(length, 1e-4), 0, 1);
    farThick += sum * clamp((farEnds - span.x) / max(length, 1e-4), 0, 1);
  }
#ifdef SHAPED
  for (int i = 0; i < 12; ++i) {
    float here = max(Shaped(i / 4)[i % 4], 0);
    float place = min(densitySliceStarts[i / 4][i % 4] + densitySliceThickness[i / 4][i % 4] / 2, seen);
    thick += here;
    middle += here * place;
#ifdef SHADED
    shaded += here * (1 - SunSeenAt(OnSun(cameraPosition.xyz + way * place)));
#endif
    nearThick += here * step(place, nearEnds);
    farThick += here * step(place, farEnds);
  }
#endif
  middle = clamp(middle / max(thick, 1e-4), 0, seen);  // less than none may be left
  float hidden = 1 - exp(-max(thick, 0));

  vec3 sides = way.y > 0 ? ownAmbient[0].rgb : ownAmbient[2].rgb;
  vec3 light = mix(ownAmbient[1].rgb, sides, abs(way.y));
  sides = way.y > 0 ? ambientSky.rgb : ambientGround.rgb;
  // The scene's: as bright as its shade, or as the air is far away.
  vec3 far = max(mix(ambientEquator.rgb, sides, abs(way.y)), HazeColor(75, cameraPosition.y));
  light = mix(light, far, ownAmbient[0].w);
  // The sun comes in the same bands as everywhere, here without sharp sides.
  float turn = dot(way, toSun.xyz) * -1, end = min(middle * 2, seen);
  vec3 beams = BeamsBefore(way, end, OnSun(cameraPosition.xyz + way * end).xy);
  float far01 = clamp((middle / lightSettings.x - 0.5) * farColor.w * 2 + 0.5, 0, 1);
  vec3 sun = mix(nearColor.rgb, farColor.rgb, far01) * toSun.w;
  sun = sun * (PhaseOf(airPhase, turn) + PhaseOf(discPhase, turn)) + beams;
  light += sun * (1 - shadowShare * clamp(shaded / max(thick, 1e-4), 0, 1));
  float haze = HazeAmount(middle, cameraPosition.y + way.y * middle);
  light = mix(light * exp(-lightSettings.y * middle * 0.1), HazeColor(middle, cameraPosition.y), haze);
  result = vec4(light * hidden, hidden);
  vec4 nearHidden = 1 - exp(-max(nearThick, 0)), farHidden = 1 - exp(-max(farThick, 0));
  nearLight = nearHidden - vec4(0, nearHidden.xyz);
  farLight = farHidden - vec4(nearHidden.w, farHidden.xyz);
}
