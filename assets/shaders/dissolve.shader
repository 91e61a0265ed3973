// The same for what goes to pieces: paper shards glow and fall out of it, one after another.
#include "lit.glsl"

uniform vec4 dissolveColor = vec4(0, 0, 0, 1);  // black is whole, white is gone
uniform sampler2D dissolveTexture;              // its dark places go first
uniform vec4 edgeColor = vec4(1, 0.953, 0.816, 1);

#ifdef FRAGMENT
// How long the shard stays that a place belongs to; below 0 it is gone.
float Stay() {
  vec2 place = surface.uv * 9, cell = floor(place), part = place - cell;
  float order = Hash(cell + (part.x + part.y > 1 ? 0.5 : 0)) * texture(dissolveTexture, surface.uv).r;
  return order - dissolveColor.r * 1.01;
}
#endif

#pass
#vertex
void main() { PlaceLit(); }
#fragment
void main() {
  float stay = Stay();
  result = LitColor();  // first: beside what is discarded, some cards know no slopes
  if (stay < 0) discard;
  float shine = dissolveColor.r > 0 ? clamp(1 - stay * 8, 0, 1) : 0;
  result.rgb += edgeColor.rgb * (2 * shine * result.a);
}

#pass depth
void main() {
  if (Stay() < 0) discard;
}
