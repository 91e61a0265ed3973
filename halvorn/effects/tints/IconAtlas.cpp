/*
 * Collects icons and packs them into one texture on request, then tells its listeners, who look up
 * their new rectangles.
 */
#include "halvorn/effects/tints/IconAtlas.h"

#include <algorithm>

#include "engine/base/Static.h"

namespace halvorn {

constexpr int kPadding = 2, kLargest = 4096;  // pixels

IconAtlas& IconAtlas::Instance() {
  static Static<IconAtlas> instance;
  return *instance;
}

bool IconAtlas::Register(Ref<Texture2D> texture, Rect& rect) {
  if (std::ranges::find(textures_, texture) == textures_.end()) textures_.push_back(texture);
  return TryGetRect(texture, rect);
}

bool IconAtlas::TryGetRect(Ref<Texture2D> texture, Rect& rect) const {
  const auto found = rects_.find(texture);
  if (found == rects_.end()) return false;
  rect = found->second;
  return true;
}

void IconAtlas::Pack() {
  // Register adds no texture twice, so equal counts mean that none waits for a place.
  if (textures_.size() == rects_.size()) return;
  std::erase(textures_, nullptr);
  if (!atlas_) atlas_ = new Texture2D;
  const std::vector<Rect> places = atlas_->PackTextures(textures_, kPadding, kLargest);
  atlas_->Apply();
  rects_.clear();
  for (std::size_t i = 0; i < textures_.size(); ++i) rects_[textures_[i]] = places[i];
  // Listeners ask for their rectangles during this call, so the map has to be complete before it.
  Packed(atlas_);
}

}  // namespace halvorn
