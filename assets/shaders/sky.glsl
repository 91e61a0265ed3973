// The haze without an end, and in it the sun, a disc within arcs.
#include "lighting.glsl"
#ifdef FRAGMENT

// How much of the sky lies within so many degrees of the sun, here.
float Within(float degrees, float toSunHere) {
  float edge = cos(radians(degrees)), softness = max(fwidth(toSunHere), 1e-5);
  return clamp((toSunHere - edge) / softness + 0.5, 0, 1) * step(1e-5, toSun.w);
}

// Domes on the horizon, cut from paper: how high they stand, as the slope of a look.
float DomesAt(float around, float count) {
  float at = around * count, cell = floor(at);
  float size = mix(0.2, 0.48, Hash(vec2(cell, count))), aside = fract(at) - 0.5;
  return 6.28 / count * sqrt(max(size * size - aside * aside, 0));
}

vec3 SkyTowards(vec3 way) {
  // Pale where it meets the land, and deep overhead and below.
  float steep = smoothstep(0.08, 0.9, abs(way.y));
  vec3 color = air.x > 0 ? HazeColor(mix(160, 44, steep), 0) : ambientSky.rgb;
  float here = dot(way, toSun.xyz);
  vec3 shine = vec3(1, 0.9, 0.68);
  if (air.x > 0) {
    // Long clouds of paper, so that one who looks up there sees himself turn.
    float across = 3.2 * way.y + 0.5 * sin(2.6 * way.x + 1) + 0.4 * sin(3.4 * way.z);
    float sheet = fract(across);
    sheet *= clamp((1 - sheet) / max(fwidth(across), 1e-5), 0, 1);
    color *= 0.82 + 0.28 * sheet;
    float near = Within(50, here) + Within(70, here) + Within(94, here) + Within(122, here);
    color *= mix(vec3(0.9, 0.66, 0.74), vec3(1), near / 4);
    color = mix(color, shine, 0.13 * (Within(34, here) + Within(21, here) + Within(12, here)));
    color = mix(color, shine * 1.5, Within(5.5, here));
    float around = atan(way.z, way.x) / 6.2832 + 0.5, slope = way.y / length(way.xz);
    float soft = max(fwidth(slope), 1e-5);
    int rows = abs(slope) < 0.44 ? 3 : 0;  // only a loop can be left out
    for (int row = 0; row < rows; ++row) {
      float above = DomesAt(around, 7 + 4 * row) - 0.05 * row - slope;
      float there = clamp(above / soft, 0, 1) * clamp(1 + 2.5 * slope, 0, 1);
      color = mix(color, HazeTowards(way, 118 - 14 * row, 0), 0.5 * there);
    }
  }
  return color + BeamsBefore(way, 160, OnSun(cameraPosition.xyz + way * 160).xy);
}
#endif
