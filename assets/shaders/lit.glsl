// Flat colours in sun and shade: what almost everything in the world is drawn with. What changes
// evenly along a surface is worked out at its corners.
#include "surface.glsl"
#include "lighting.glsl"
#keywords TEXTURED

uniform vec4 color = vec4(1);
uniform vec4 emissionColor = vec4(1);  // multiplies the colour where it glows
uniform float emission = 0;            // 1 is as bright as the screen gets; more blooms
uniform float clarity = 0;             // how much of it the haze leaves, 0 to 1
uniform vec4 highlightColor = vec4(1, 1, 1, 0);  // shines over everything, by its opacity
uniform float beat = 0, beatTime = 1;  // how much of its glow comes and goes, and in which time
#ifdef TEXTURED
uniform sampler2D mainTexture;
uniform vec4 mainTextureTiling = vec4(1, 1, 0, 0);
#endif

WAY Lit {
  vec4 albedo;   // w: how much the haze takes of it
  vec4 ambient;  // w: how far it faces the sun
  vec4 glow;     // w: height
  vec3 toEye;
  vec3 onSun;
  vec2 offSun;
} lit;

#ifdef VERTEX
// Bevels and steps that are narrower than a pixel would break into dashes. So they take on the
// look of what lies beside them: its colour, or where it looks to. So do the rims of thin sheets.
vec3 FromAfar(vec3 toEye, float distance) {
  float wide = vertexUv2.x * length(row1.xyz) * 0.5 * projection[1].y * targetSize.y / distance;
  float seen = vertexUv2.x > 0 ? min(wide * abs(dot(surface.normal, toEye)) / distance, 1) : 1;
  vec3 beside = fract(floor((vertexUv2.y - 1) / vec3(1, 256, 65536)) / 256) * (256.0 / 255);
  if (abs(vertexTangent.w) * (1 - seen) > 0) {
    vec3 other = NormalToWorld(vertexTangent.xyz);
    if (abs(vertexTangent.w) > 1 && dot(other, toEye) < 0) other = -other;
    surface.normal = normalize(mix(other, surface.normal, seen));
  }
  return vertexUv2.y > 0 ? mix(ToLight(beside), surface.color.rgb, seen) : surface.color.rgb;
}

void PlaceLit() {
  PlaceSurface(vertexPosition, vertexNormal);
  vec3 toEye = cameraPosition.xyz - surface.position;
  float distance = length(toEye);
  vec3 albedo = mix(color.rgb * FromAfar(toEye, distance), highlightColor.rgb, highlightColor.a);
  vec3 normal = surface.normal;

  // White things are machines: they stand out from shadow and haze, more so when far away.
  float brightest = max(albedo.r, max(albedo.g, albedo.b));
  float least = min(albedo.r, min(albedo.g, albedo.b));
  float white = smoothstep(0.7, 0.9, least / max(brightest, 0.001));
  white *= smoothstep(0.4, 0.7, brightest);
#ifdef TEXTURED
  white = 0;
#endif
  float far = white * smoothstep(8, 35, distance);

  vec3 sides = normal.y > 0 ? ambientSky.rgb : ambientGround.rgb;
  vec3 ambient = mix(ambientEquator.rgb, sides, abs(normal.y));
  float grey = dot(ambient, vec3(0.3, 0.5, 0.2));
  ambient = mix(ambient, vec3(grey), 0.42 * white) * (1 + 0.75 * white + 0.2 * far);
  ambient += (0.12 * white + 0.48 * far) * max(dot(normal, toEye / distance), 0);
  ambient += fillColor.rgb * max(dot(normal, toFill.xyz), 0);

  lit.albedo = vec4(albedo, 1 - max(clarity, 0.25 * white + 0.2 * far));
  lit.ambient = vec4(ambient, dot(normal, toSun.xyz) * toSun.w);
  vec3 glow = emissionColor.rgb * emission + (1 - surface.color.a) * 8;
  glow *= 1 - beat * (0.5 - 0.5 * cos(time.x / beatTime * 6.2832));
  lit.glow = vec4(albedo * max(glow, highlightColor.a), surface.position.y);
  lit.toEye = toEye;
  lit.onSun = OnSun(surface.position);
  if (surface.shadeless == 1) lit.onSun.z = 0;  // before everything that throws shadows
  lit.offSun = vec2(dot(sunAcross.xyz, normal), dot(sunUp.xyz, normal)) * sunEye.w;
}
#else
// A wall in the shade, or a far one in the haze, would fill the picture with one flat colour. So
// walls that meet in a corner differ, and the place is cut from sheets of paper that lie one behind
// the other, lighter at their edge: thin ones before the eye, large ones far away.
vec3 Papered(vec3 seen, vec3 normal, float distance) {
  bool isFar = distance > 36;
  float amount = isFar ? clamp(distance / 25 - 1.44, 0, 1) : min(1.8 - distance / 20, 1);
  float tone = dot(normal, vec3(0.17, 0, 0.08));
  if (surface.still == 1) {
    vec3 place = surface.position * (isFar ? 0.22 : 1);
    float steep = 1 - abs(normal.y), along = dot(place.xz, vec2(0.11, 0.17));
    float across = 0.7 * along + 0.5 * sin(dot(place.xz, vec2(0.15, -0.1)));
    if (steep > 0.3) {
      float wave = sin(paper.w * along), bent = 0.16 * sin(place.y + 0.4 * along);
      across = paper.x * place.y + paper.y * along;
      across += paper.w < 0 ? paper.z * abs(wave) : paper.z * wave + bent;
    }
    float change = max(fwidth(across), 1e-5);
    float sheet = fract(across), thin = fract(across * 4);
    sheet *= clamp((1 - sheet) / change, 0, 1);
    thin *= clamp((1 - thin) / (4 * change), 0, 1);
    sheet += (thin - 0.5) * clamp(1 - distance / 7, 0, 0.6);
    tone += (0.42 * sheet - 0.21) * clamp(abs(steep - 0.3) * 4, 0, steep > 0.3 ? 1 : isFar ? 0.2 : 0.5);
  }
  // Far below the eye lie steps, narrower than a pixel: with a sheet on each they would flicker.
  if (isFar) amount *= clamp(1 - 40 * lit.toEye.y / distance, 0.25, 1);
  amount = max(amount, 0);
  float inTheDark = isFar ? 0 : 0.35 * amount * max(tone + 0.14, 0);
  return seen * (1 + amount * tone) + lit.ambient.rgb * inTheDark;
}

vec4 LitColor() {
  vec3 albedo = lit.albedo.rgb, glow = lit.glow.rgb;
#ifdef TEXTURED
  vec4 picture = texture(mainTexture, surface.uv * mainTextureTiling.xy + mainTextureTiling.zw);
  albedo *= ToLight(picture.rgb);
  glow *= ToLight(picture.rgb);
#endif
  float distance = length(lit.toEye), height = lit.glow.w;
  float haze = HazeAmount(distance, height);

#ifdef LAMP
  vec3 added = albedo * LampAt(surface.position, normalize(surface.normal), surface.shadeless == 1);
  // No lamp burns out the place beside it, and none behind his back what somebody holds.
  added /= 1 + max(added.r, max(added.g, added.b)) / (surface.shadeless == 1 ? 0.3 : 0.9);
  return vec4(added * (1 - haze * lit.albedo.w), 0);
#else
  float sun = max(lit.ambient.w, 0);
  sun *= mix(1, SunAt(lit.onSun, lit.offSun), sunColor.w);
  float across = AcrossSunBands(lit.onSun.xy);
  vec3 normal = normalize(surface.normal);
  sun *= surface.shadeless == 1 ? 1 : SunBandAt(across, fwidth(across) + 0.5 - 0.5 * abs(normal.y));
#ifdef SUN_COOKIE
  sun *= SunCookieAt(surface.position);
#endif
  float dark = OcclusionAt(gl_FragCoord.xy * targetSize.zw, distance, fwidth(distance));
  vec3 seen = albedo * (lit.ambient.rgb * dark + sunColor.rgb * sun);
  seen /= max(max(seen.r, max(seen.g, seen.b)) / 1.1, 1);  // only what shines by itself may bloom
  vec3 way = -lit.toEye / distance;
  seen = mix(seen, HazeTowards(way, distance, height), haze * lit.albedo.w);
  seen += BeamsBefore(way, distance, lit.onSun.xy);
  if (surface.shadeless == 0) {
    seen = Papered(seen, normal, distance);
    // Large lights blind nobody who passes them.
    glow *= min((0.7 + 0.14 * distance) / max(max(glow.r, max(glow.g, glow.b)), 1e-3), 1);
  }
  return vec4(seen + glow * (1 - haze * (1 - air.z)), 1);
#endif
}
#endif
