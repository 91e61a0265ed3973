#pragma once

#include <string>
#include <string_view>

#include "engine/scene/Behaviour.h"
#include "halvorn/Engine.h"

namespace engine {
class Graphic;
class Label;
}  // namespace engine

namespace halvorn {

/// A translated text that ends in three dots, which come one after the other.
class HudTextLabel : public Behaviour {
 public:
  Ref<Label> text;
  Ref<Graphic> plate;         ///< behind the text, seen with it; may be none
  float stepInterval = 0.4f;  ///< seconds from one dot to the next
  bool startEnabled = true;

  void Show();
  void Hide();
  void ShowStored() { Show(); }
  /// Another one; dots are added if it is animated. Instead it may name the button of `action` in
  /// the place of {0}, on whatever he plays with.
  void ShowEntry(std::string_view term, bool animate, std::string_view action = {});
  bool NamesButton() const { return enabled() && !action_.empty(); }

 protected:
  void Start() override;
  void Update() override;

 private:
  void Translate();
  void Write();

  std::string term_, action_, dots_, shownText_;
  float timer_ = 0;
  int visibleCount_ = 0;

  TYPE(HudTextLabel, Behaviour)
};

}  // namespace halvorn
