// What lies along a look through the air, in slices that grow with the distance: how much light it
// shows, and how much dense air with a shape there is.
#ifdef FRAGMENT

uniform vec4 lightSliceStarts[2], lightSliceThickness[2];  // metres from the eye, and on from there
uniform vec4 densitySliceStarts[3], densitySliceThickness[3];

// Which part of each slice lies before a distance.
vec4 PartBefore(float distance, vec4 starts, vec4 thickness) {
  return clamp((distance - starts) / thickness, 0, 1);
}
// Which part of a way lies in each of them.
vec4 PartWithin(vec2 way, vec4 starts, vec4 thickness) {
  float length = max(way.y - way.x, 1e-4);
  return clamp((starts + thickness - way.x) / length, 0, 1) - clamp((starts - way.x) / length, 0, 1);
}

#ifdef SHAPED
uniform sampler2D densitySlices0, densitySlices1, densitySlices2;  // as the small picture, or coarser
// Metres of it in each slice, times how dense they are.
vec4 Shaped(int four) {
  vec2 at = gl_FragCoord.xy / textureSize(airDistances, 0);
  return four == 0   ? textureLod(densitySlices0, at, 0)
         : four == 1 ? textureLod(densitySlices1, at, 0)
                     : textureLod(densitySlices2, at, 0);
}
// The same between two distances.
float ShapedWithin(vec2 way) {
  float sum = 0;
  for (int i = 0; i < 3; ++i)
    sum += dot(Shaped(i), PartBefore(way.y, densitySliceStarts[i], densitySliceThickness[i]) -
                              PartBefore(way.x, densitySliceStarts[i], densitySliceThickness[i]));
  return sum;
}
#endif
#endif
