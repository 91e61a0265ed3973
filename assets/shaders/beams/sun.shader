// What sun and sky add to boxes of dense air, and what these hide. Over the whole small picture.
#include "effect.glsl"
#keywords NOISE HEIGHT SHAPED
#include "air.glsl"

uniform vec4 nearColor;      // the sun's light in such air
uniform vec4 airPhase, discPhase;
uniform vec4 lightSettings;  // how far it is seen, extinction, number of looks
uniform vec4 ownAmbient[3];  // from above, the sides and below; w of the first: the scene's, so strong

#ifdef SHAPED
uniform sampler2D shapedDensity;  // on each look: how much, and that times how far away
#endif

#pass blend=premultiplied
void main() {
  vec3 way = normalize(WorldAt(uv, 0.5) - cameraPosition.xyz);
  float seen = min(SeenAlong(way), lightSettings.x), thick = 0, middle = 0;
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
    sum *= (span.y - span.x) / lightSettings.z;
    thick += sum;
    middle += sum * (span.x + span.y) / 2;
  }
#ifdef SHAPED
  vec2 shaped = max(texelFetch(shapedDensity, ivec2(gl_FragCoord.xy), 0).rg, 0);
  thick += shaped.x;
  middle += shaped.y;
#endif
  middle /= max(thick, 1e-4);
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
  light += nearColor.rgb * toSun.w * (PhaseOf(airPhase, turn) + PhaseOf(discPhase, turn)) + beams;
  float haze = HazeAmount(middle, cameraPosition.y + way.y * middle);
  light = mix(light * exp(-lightSettings.y * middle * 0.1), HazeColor(middle, cameraPosition.y), haze);
  result = vec4(light * hidden, hidden);
}
