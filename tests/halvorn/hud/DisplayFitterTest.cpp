#include <memory>

#include "engine/graphics/Screen.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/hud/DisplayFitter.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionPanel.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/hud/panels/HudValueBar.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/hud/panels/ObjectiveLine.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Display : public Arena {
 protected:
  ~Display() override { Screen::Close(); }

  void Fill() {
    hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
    world.Step();
    for (const auto& panel : Weapons()) {
      panel->ShowFull();
      panel->SetNameText("GOLDFINCH");
      panel->SetLabelText("Charging");
    }
    for (int i = 0; i < 14; ++i)
      LevelStatusHud::Instance()->AddEntry()->GetComponentInChildren<HudIconWidget>()->ShowName(
          Text("Carousel ", i));
    player->flaggedItemCount = 2;
    hud->SpawnPromptA()->SetText("Take the Goldfinch");
    told->lines.resize(1);
    told->lines[0].text =
        "This is about as long as anything that somebody says to the player, who reads it on the "
        "way.";
    told->lines[0].prompts = {{true, "Dash"}, {false, "Dash away"}};
    OverlayCaptionPanel::Instance()->ShowOverlay(told, false, true);
  }
  std::vector<Ref<WeaponHudPanel>> Weapons() const {
    return {hud->weaponPanel1, hud->weaponPanel2, hud->weaponPanel3, hud->weaponPanel4,
            hud->gadgetPanel};
  }

  /// Each with its name, in pixels.
  std::vector<std::pair<std::string, Rect>> Parts() const {
    std::vector<std::pair<std::string, Rect>> parts;
    const auto add = [&](const Component& part) {
      const auto corners = RectTransform::Of(part)->WorldCorners();
      const Vector2 low(corners[0]), high(corners[2]);
      parts.emplace_back(part.Name(), Rect(low, high - low));
    };
    add(*hud->GetComponentInChildren<HudValueBar>());
    add(*hud->jumpGroup);
    for (const auto& panel : Weapons()) add(*panel);
    for (const auto& line : hud->GetComponentsInChildren<ObjectiveLine>()) add(*line);
    const auto status = LevelStatusHud::Instance();
    add(*status->counterGroup);
    for (const Transform* entry : status->entryParent->Children())
      if (entry->gameObject->activeSelf()) add(*entry);
    const auto captions = OverlayCaptionPanel::Instance();
    add(*captions->panel);
    add(*captions->captionPanel);
    add(*hud->GetComponentInChildren<PromptWidget>());
    add(*hud->popup);
    const Vector2 middle(Screen::width() / 2.f, Screen::height() / 2.f);
    parts.emplace_back("the crosshair", Rect(middle - Vector2(20, 20), {40, 40}));
    return parts;
  }

  Ref<HudManager> hud;
  Ref<CaptionSequence> told = new CaptionSequence;
};

TEST_F(Display, LaysNothingOverAnythingElse) {
  Screen::OpenNull(1920, 1080);
  Fill();
  for (const Vector2Int size : {Vector2Int(1920, 1080), {1600, 1200}, {2520, 1080}})
    for (const float scale : {1.f, 1.1f, 1.3f, 1.5f}) {
      OverlayCaptionPanel::Instance()->ShowOverlay(told, false, true);
      world.Run(1.5f);
      Screen::SetResolution(size.x, size.y, FullScreenMode::Windowed);  // while somebody speaks
      hud->canvasScaler->referenceResolution = Vector2(1920, 1080) / scale;
      world.Run(1);
      const auto parts = Parts();
      for (std::size_t i = 0; i < parts.size(); ++i)
        for (std::size_t j = 0; j < i; ++j)
          EXPECT_FALSE(parts[i].second.Overlaps(parts[j].second))
              << parts[i].first << " and " << parts[j].first << " at " << size.x << " x " << size.y
              << ", " << scale << ": " << parts[i].second.y << " to " << parts[i].second.Max().y
              << ", " << parts[j].second.y << " to " << parts[j].second.Max().y;
    }
}

}  // namespace
}  // namespace halvorn
