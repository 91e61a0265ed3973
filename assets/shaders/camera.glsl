// What every shader knows of the camera and the time.
layout(std140, binding = 0) uniform CameraBlock {
  mat4 view, projection, viewProjection, inverseViewProjection;
  vec4 cameraPosition;  // w is 1 for orthographic cameras
  vec4 targetSize;      // width, height and their inverses
  vec4 time;            // game time, real time, frame length, frame number
};

// Colours are amounts of light while they are mixed. These take them from and to the screen.
vec3 ToLight(vec3 shown) {
  return shown * (shown * (shown * 0.305306 + 0.682171) + 0.012523);
}
vec3 ToScreen(vec3 light) {  // a root is cheaper than a power
  light = max(light, 0);
  return 1.181342 * sqrt(light + 0.000057) - 0.172457 * light - 0.008919;
}

// The place in the world of a point of the screen (0 to 1) whose depth was sampled.
vec3 WorldAt(vec2 screen, float depth) {
  vec4 place = inverseViewProjection * vec4(vec3(screen, depth) * 2 - 1, 1);
  return place.xyz / place.w;
}

// 0 to 1, another for each place. Not by a sine: many cards know that of large numbers only roughly,
// and two shaders might not agree on where something is.
float Hash(vec2 at) {
  uvec2 bits = floatBitsToUint(at) * uvec2(0x8da6b343u, 0xd8163841u);
  uint hash = bits.x + bits.y;
  hash = (hash ^ (hash >> 15)) * 0x85ebca6bu;
  hash = (hash ^ (hash >> 13)) * 0xc2b2ae35u;
  return float(hash >> 8) / 16777216;
}
