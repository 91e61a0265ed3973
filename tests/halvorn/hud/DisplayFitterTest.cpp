/*
 * Fills the HUD with as much as a fight can bring and measures whether its pieces leave each other
 * room. Display builds that state anew for each test, Speak() adds what comes and goes, Parts()
 * turns what can be read into rectangles, and ExpectAllApart() compares them in pairs. The tests
 * vary language, picture size, HUD size and key names. Others check that notices show beside
 * captions and prompts, that names fit their plates, and that button hints go and come back.
 */
#include "engine/graphics/Screen.h"
#include "engine/input/InputKit.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "halvorn/bodies/IndicatorTarget.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/HudManager.h"
#include "halvorn/hud/captions/CaptionPanel.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/indicators/IndicatorElement.h"
#include "halvorn/hud/indicators/OffscreenIndicatorManager.h"
#include "halvorn/hud/map/AnimatedEntryScreen.h"
#include "halvorn/hud/panels/HudIconWidget.h"
#include "halvorn/hud/panels/HudPopup.h"
#include "halvorn/hud/panels/HudValueBar.h"
#include "halvorn/hud/panels/LevelStatusHud.h"
#include "halvorn/hud/panels/ObjectiveLine.h"
#include "halvorn/hud/panels/TimedEffectRunner.h"
#include "halvorn/hud/panels/WeaponHudPanel.h"
#include "halvorn/hud/prompts/ButtonHint.h"
#include "halvorn/hud/prompts/PromptWidget.h"
#include "halvorn/menus/bindings/BindingGlyph.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/LevelAlertManager.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/run/objectives/RunModifierDefinition.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

/// All at once that a fight can bring: four weapons and a gadget, two more at work, three wishes, a
/// great machine, an alarm, keys, a list that is too long, somebody who speaks, and marks all
/// round.
class Display : public Arena {
 protected:
  Display() {
    Screen::OpenNull(1280, 720);
    world.Create<SaveFiles>();
    world.Create<SaveManager>();
    choice.floorDefinition = Resources::Load<FloorDefinition>("levels/floor-3");
    for (const char* wish : {"unhurt", "in-time", "no-healing"})
      choice.modifiers.emplace_back(
          choice, Resources::Load<RunModifierDefinition>(Text("objectives/", wish)));
    // The level now points to a member of this fixture, which is why the destructor takes the
    // pointer back.
    level->levelChoice = &choice;
    hud = world.Spawn("hud/hud")->GetComponent<HudManager>();
    player->SetupForMode(true, true);
    for (int i = 0; i < 10; ++i) {
      // A ring of ten, 36 degrees apart and 30 away, by turns 20 above and 20 below, so that marks
      // come up all round the picture.
      const Vector3 way = Quaternion::Euler({0, static_cast<float>(i) * 36, 0}) * Vector3::Forward;
      world.Create<IndicatorTarget>(way * 30 + Vector3(0, i % 2 ? -20 : 20, 0));
    }
    const char* const weapons[] = {"goldfinch", "kingfisher", "flock", "oxpecker"};
    const Ref<WeaponHudPanel> panels[] = {hud->weaponPanel1, hud->weaponPanel2, hud->weaponPanel3,
                                          hud->weaponPanel4};
    for (int i = 0; i < 4; ++i) {
      WeaponController& hand = *player->GetEquipSlot(i);
      hand.hudPanel = panels[i];
      hand.Equip(Resources::Load<WeaponItem>(Text("weapons/", weapons[i])));
      hand.RefreshHud();
    }
    hud->gadgetPanel->ShowFull();
    hud->gadgetPanel->SetValueTextWithSuffix(12, 12);
    // 500 seconds outlast the tests here: the longest, LaysNothingOverAnythingElse, makes 18
    // pictures of 4 s, or 72 s. The same number keeps the alarm, the popup and the notices of
    // Speak() up.
    for (const char* gadget : {"gadgets/cuckoo", "gadgets/moth"})
      hud->timedEffectHost->Run(Resources::Load<ContentDefinition>(gadget), 500);
    for (int i = 0; i < 14; ++i)
      LevelStatusHud::Instance()->AddEntry()->GetComponentInChildren<HudIconWidget>()->ShowName(
          Text("Carousel ", i));
    player->flaggedItemCount = 12;
    world.Create<LevelAlertManager>()->alertEndTime = 500;
    hud->popup->itemTimeout = 500;
    hud->popup->ShowTextured(world.Spawn("props/horn")->GetComponentInChildren<WorldItem>());
  }
  // Runs before choice is destroyed and before Arena is taken down, so the level is not left
  // pointing to a choice that is gone. Language and screen are shared by the whole program and
  // would otherwise pass to the next test.
  ~Display() override {
    level->levelChoice = {};
    Localizer::SetLanguage("English");
    Screen::Close();
  }

  /// The longest that is ever said in a fight, and what else comes and goes.
  void Speak() {
    // The texts are translated at each call, so a test has to set its language before it calls
    // Speak().
    const auto told = Resources::Load<CaptionSequence>("captions/introduction-dash");
    OverlayCaptionPanel::Instance()->ShowOverlay(told, false, true);
    for (const char* notice : {"All finds have changed places", "Alarm! Ways are closing"})
      hud->SpawnUiElement(Localizer::Translate(notice, "Hud"), false, 500, false);
    // Kept from one call to the next, with a new text. Another is spawned only if there is none
    // yet or the last one is gone.
    if (!prompt) prompt = hud->SpawnTextPrompt();
    prompt->SetText(Localizer::Translate("Barred until the alarm ends", "Hud"));
  }

  /// What can be read, each with its name, in pixels.
  std::vector<std::pair<std::string, Rect>> Parts() const {
    std::vector<std::pair<std::string, Rect>> parts;
    // What is switched off takes no room and is left out. Corner 0 is the lower left and corner 2
    // the upper right, so their difference is the size.
    const auto add = [&](const Component& part) {
      if (!part.gameObject->activeInHierarchy()) return;
      const auto corners = RectTransform::Of(part)->WorldCorners();
      const Vector2 low(corners[0]), high(corners[2]);
      parts.emplace_back(part.Name(), Rect(low, high - low));
    };
    // Takes direct children only, so the pieces within one child are not held against each other.
    const auto addAll = [&](const Component& parent) {
      for (const Transform* child : parent.transform->Children()) add(*child);
    };
    add(*hud->GetComponentInChildren<HudValueBar>());
    add(*hud->jumpGroup);
    for (const auto& hand : {hud->leftPanelParent, hud->rightPanelParent}) addAll(*hand);
    for (const auto& hint : hud->GetComponentsInChildren<ButtonHint>())
      if (hint->IsShown()) add(*hint->key);
    addAll(*hud->timedEffectHost);
    for (const auto& line : hud->GetComponentsInChildren<ObjectiveLine>()) add(*line);
    const auto status = LevelStatusHud::Instance();
    add(*status->counterGroup);
    addAll(*status->entryParent);
    add(*status->alertWidget);
    const auto captions = OverlayCaptionPanel::Instance();
    if (captions->IsOverlayActive()) {
      add(*captions->panel);
      add(*captions->captionPanel);
    }
    addAll(*hud->noticeParent);
    add(*hud->popup);
    for (const auto& mark :
         OffscreenIndicatorManager::Instance()->GetComponentsInChildren<IndicatorElement>())
      add(*mark);
    // The crosshair counts as a square of 28 pixels whatever the HUD's size, at 1280 x 720 from
    // (626, 346) to (654, 374).
    const Vector2 middle(Screen::width() / 2.f, Screen::height() / 2.f);
    parts.emplace_back("the crosshair", Rect(middle - Vector2(14, 14), {28, 28}));
    return parts;
  }

  void ExpectAllApart() const {
    // Below, j stays under i, so a pair is compared once and nothing with itself. A failure names
    // both parts with their lower left and upper right corners.
    const auto parts = Parts();
    for (std::size_t i = 0; i < parts.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        EXPECT_FALSE(parts[i].second.Overlaps(parts[j].second))
            << parts[i].first << " and " << parts[j].first << ": " << parts[i].second.x << ", "
            << parts[i].second.y << " to " << parts[i].second.Max().x << ", "
            << parts[i].second.Max().y << " and " << parts[j].second.x << ", " << parts[j].second.y
            << " to " << parts[j].second.Max().x << ", " << parts[j].second.Max().y;
  }

  ContentRoller choice;
  Ref<HudManager> hud;
  Ref<PromptWidget> prompt;
};

TEST_F(Display, LaysNothingOverAnythingElse) {
  const struct {
    Vector2Int size;
    float capitals;  ///< pixels that they are high at least
  } kPictures[] = {{{1280, 720}, 10}, {{960, 720}, 8}, {{1720, 720}, 10}};
  const auto wait = [this](int tenths) {  // few frames: there are many pictures
    // A tenth is two frames of 0.05 s, so wait(15) takes 30 frames for its 1.5 s.
    for (int frame = 0; frame < 2 * tenths; ++frame) world.Step(0.05f);
  };
  for (const char* language : {"English", "German"})
    for (const auto& [size, capitals] : kPictures)
      for (const float scale : {1.f, 1.3f, 1.5f}) {
        SCOPED_TRACE(Text(language, ", ", size.x, " x ", size.y, ", ", scale));
        Localizer::SetLanguage(language);
        Speak();
        wait(15);
        Screen::SetResolution(size.x, size.y, FullScreenMode::Windowed);  // while somebody speaks
        // A smaller reference makes everything larger. At 1.5 it is 1280 x 720, so on a picture of
        // that size a canvas unit is one pixel, against two thirds of a pixel at scale 1.
        hud->canvasScaler->referenceResolution = Vector2(1920, 1080) / scale;
        wait(15);
        if (scale < 1.5f) ExpectAllApart();  // the largest has no room for all marks, too
        OverlayCaptionPanel::Instance()->ResetPanels();  // notices come down
        wait(10);
        // This second look is taken at all three scales, since the notices now stand in another
        // place.
        ExpectAllApart();
        constexpr float kCapital = 0.7f;  // of a letter's size
        // Turns canvas units into pixels. At two thirds of a pixel to the unit, a font of 22 has
        // capitals of 22 x 0.7 x 2/3 = 10.3 pixels and passes for 10, while one of 20 has 9.3 and
        // fails.
        const float unit = hud->canvasScaler->transform->LocalScale().y;
        for (const auto& text : hud->mainGroup->GetComponentsInChildren<Label>())
          EXPECT_GE(text->fontSize * kCapital * unit, capitals) << text->Name() << text->text;
      }
}

TEST_F(Display, LaysNothingOverTheSignsOfATerminal) {
  world.Step();  // which takes the size from his options
  hud->BuildIconRow({0, 1, 2, 3});
  for (const float scale : {1.f, 1.3f, 1.5f}) {
    SCOPED_TRACE(scale);
    hud->canvasScaler->referenceResolution = Vector2(1920, 1080) / scale;
    Speak();
    OverlayCaptionPanel::Instance()->ResetPanels();
    world.Run(1);
    const auto signs = RectTransform::Of(*hud->iconRowParent)->WorldCorners();
    // Heights count from the bottom. In 720 pixels the limit is 360 - 14 = 346, the lower edge of
    // the crosshair's square in Parts(). The notices must then end under the row's own lower edge.
    EXPECT_LT(signs[2].y, Screen::height() / 2.f - 14) << "over the crosshair";
    for (const Transform* line : hud->noticeParent->Children())
      EXPECT_LT(RectTransform::Of(*line)->WorldCorners()[2].y, signs[0].y);
  }
}

TEST_F(Display, TellsWhatAButtonHasDoneWhileTheLiftSpeaks) {
  Localizer::SetLanguage("German");
  world.Step();  // which takes the size from his options
  // The largest size goes with the German texts here. It has to be set after the first step, which
  // would overwrite it.
  hud->canvasScaler->referenceResolution = Vector2(1920, 1080) / 1.5f;
  OverlayCaptionPanel::Instance()->ShowOverlay(
      Resources::Load<CaptionSequence>("captions/introduction-dash"), false, true);
  prompt = hud->SpawnTextPrompt();
  prompt->SetText(Localizer::Translate("Take the key", "Hud"));
  world.Run(2);
  prompt->Close();
  const auto notice =
      hud->SpawnUiElement(Localizer::Translate("It opens a sealed way", "Hud"), false, 2.5f, false);
  world.Run(1);
  // The notice still has 1.5 s of its 2.5 s left, so if it were off here, its time would not be
  // the reason.
  EXPECT_TRUE(notice->isActiveAndEnabled());
}

TEST_F(Display, TellsOfAnAlarmWhileTheLiftSpeaksOfAGreatMachine) {
  Localizer::SetLanguage("German");
  world.Step();  // which takes the size from his options
  hud->canvasScaler->referenceResolution = Vector2(1920, 1080) / 1.5f;
  for (const char* machine :
       {"half-ring", "ring-pair", "ball", "kettle", "serpent", "chandelier", "walker"}) {
    OverlayCaptionPanel::Instance()->ShowOverlay(
        Resources::Load<CaptionSequence>(Text("captions/met-", machine)), false, true);
    world.Run(1.5f);
    // The next round runs for 1.5 s before it spawns its own notice. With the 1 s below that makes
    // 2.5 s, so this one is at its end by then and they do not pile up.
    const auto notice = hud->SpawnUiElement("Alarm! Wege schließen sich", false, 2.5f, false);
    world.Run(1);
    EXPECT_TRUE(notice->isActiveAndEnabled()) << machine;
  }
}

TEST_F(Display, TellsWhatHappensWhereAButtonDoesSomething) {
  world.Step();  // which takes the size from his options
  hud->canvasScaler->referenceResolution = Vector2(1920, 1080) / 1.5f;
  // Unlike the prompt in the test of the lift's speech, this one stays open, and the notice has to
  // show beside it.
  hud->SpawnMarkerUnderParent()->SetText("Take the key");
  world.Run(1);
  const auto notice = hud->SpawnUiElement("Alarm! Ways are closing", false, 2.5f, false);
  world.Run(1);
  EXPECT_TRUE(notice->isActiveAndEnabled());
}

TEST_F(Display, LaysNoLongNameOfAKeyOverAnother) {
  const auto keys = InputKit::Player()->GetMap(ControllerKind::Keyboard);
  const KeyCode chosen[] = {KeyCode::LeftControl, KeyCode::RightControl, KeyCode::KeypadEnter,
                            KeyCode::CapsLock, KeyCode::LeftShift};
  // The mouse's bindings are emptied, so that the hints have the keyboard's names to show.
  InputKit::Player()->GetMap(ControllerKind::Mouse)->Read({});
  for (int i = 0; const char* use : {"Fire1", "Fire2", "Fire3", "Fire4", "UseGadget"}) {
    const InputAction& action = *InputKit::FindAction(use);
    // The old key goes first, which leaves the action with the long name alone. The keys run along
    // with the uses: Fire1 gets LeftControl and UseGadget, the last, LeftShift.
    keys->DeleteOf(action.id);
    keys->Add(action, AxisRange::Full, {static_cast<int>(chosen[i++])});
  }
  // The bindings were changed behind the glyphs' backs, so they are told to read them again before
  // the world runs.
  BindingGlyph::MarkAllDirty();
  for (const float hitPoints : {10.f, 30.f}) {  // his health's disc grows with them
    PlayerCharacter::Instance()->damageHandler->maxHealth = hitPoints;
    world.Run(1);
    ExpectAllApart();
  }
}

TEST_F(Display, CutsNoLongNameOfAKeyOff) {
  Localizer::SetLanguage("German");
  InputKit::Player()->GetMap(ControllerKind::Mouse)->Read({});
  InputKit::Player()->GetMap(ControllerKind::Keyboard)->Read({{"Fire1", {"Right Shift"}}});
  BindingGlyph::MarkAllDirty();
  const Transform* plate = hud->weaponPanel1->transform;
  // Leaves this plate alone in its row, so that it is judged without its neighbours.
  for (const Transform* other : plate->Parent()->Children())
    other->gameObject->SetActive(other == plate);
  world.Run(1);
  const auto& key = *plate->GetComponentInChildren<ButtonHint>()->key;
  // Both checks are needed: a name that was cut short would lie within the picture too.
  EXPECT_EQ(key.text->text, "UMSCHALT RECHTS");
  EXPECT_LT(RectTransform::Of(key)->WorldCorners()[2].x, Screen::width());
}

TEST_F(Display, LaysNoNameBelowWhatIsSaid) {
  Localizer::SetLanguage("German");
  world.Step();  // which takes the size from his options
  hud->canvasScaler->referenceResolution = Vector2(1920, 1080) / 1.5f;
  Speak();
  world.Run(1.5f);
  const auto keys =
      RectTransform::Of(*OverlayCaptionPanel::Instance()->captionPanel)->WorldCorners();
  // Compared by their sides only: a name must end left of the captions or begin right of them, so
  // that it stands neither above nor below them at any height.
  for (const auto& hint : hud->GetComponentsInChildren<ButtonHint>()) {
    const auto name = RectTransform::Of(*hint->key)->WorldCorners();
    EXPECT_TRUE(name[2].x < keys[0].x || keys[2].x < name[0].x) << hint->key->actionName;
  }
  OverlayCaptionPanel::Instance()->ResetPanels();
  world.Run(1);

  const Transform* plate = hud->weaponPanel2->transform;
  for (const Transform* other : plate->Parent()->Children())
    other->gameObject->SetActive(other == plate);
  world.Run(1);
  // Makes sure that the plate is spread out before the captions come, so that the check against
  // their left edge shows that it makes way.
  EXPECT_GT(RectTransform::Of(*plate)->Width(), 200) << "it tells its name";
  OverlayCaptionPanel::Instance()->ShowOverlay(
      Resources::Load<CaptionSequence>("captions/introduction-dash"), false, true);
  world.Run(1.5f);
  const RectTransform& told = *OverlayCaptionPanel::Instance()->panel;
  EXPECT_LT(RectTransform::Of(*plate)->WorldCorners()[2].x, told.WorldCorners()[0].x);

  // The card is put up by hand and at full scale, and its aim has to keep to the right of the same
  // captions.
  const Ref<GameObject> card = AnimatedEntryScreen::Instance()->card;
  card->transform->SetLocalScale(Vector3::One);
  card->SetActive(true);
  world.Run(0.1f);
  const RectTransform& aim = *RectTransform::Of(*card->transform->Find("Aim"));
  EXPECT_GT(aim.WorldCorners()[0].x, told.WorldCorners()[2].x);
}

TEST_F(Display, HoldsEachNameOnItsPlate) {
  constexpr float kRing = 112, kEnd = 36;  // canvas units
  WeaponHudPanel& panel = *hud->weaponPanel1;
  for (const Transform* other : panel.transform->Parent()->Children())
    other->gameObject->SetActive(other == panel.transform);
  world.Run(1);
  for (const char* language : {"English", "German"}) {
    Localizer::SetLanguage(language);
    for (const auto& weapon : ItemRegistry::Instance()->AllWeapons()) {
      // No step lies between this and the measuring, so the plate has to take its new width at
      // once.
      player->GetEquipSlot(0)->Equip(weapon);
      panel.SetLabelText(Localizer::Translate("Set it off", "Weapons"));
      // A plate of 400 units leaves 400 - 112 - 36 = 252, and the name and the value must each fit
      // into that.
      const float room = RectTransform::Of(panel)->Width() - kRing - kEnd;
      EXPECT_GE(room, panel.nameText->PreferredSize().x) << panel.nameText->text;
      EXPECT_GE(room, panel.valueText->PreferredSize().x) << panel.valueText->text;
    }
  }
}

TEST_F(Display, TellsNamesAndButtonsOnlyWhileTheyAreNew) {
  const Transform& first = *LevelStatusHud::Instance()->entryParent->Children().at(0);
  const auto width = [&] {
    return RectTransform::Of(*first.GetComponent<HudIconWidget>())->Width();
  };
  const auto button = hud->weaponPanel1->GetComponentInChildren<ButtonHint>();
  world.Run(3);
  const float whole = width();
  // The shot pressed in this state must not count as the first one, or the hint would be missing
  // once the weapons are enabled.
  player->SetActiveState(true);
  Fire(0.1f);
  world.Run(0.1f);
  EXPECT_FALSE(button->IsShown()) << "it does nothing outside a level";
  player->SetActiveState(false);
  player->EnableWeapons();
  world.Run(0.1f);
  EXPECT_TRUE(button->IsShown()) << "nothing was fired yet";
  Fire(0.1f);
  // Long enough for the first entry to shrink to less than a third. Only the weapon that was fired
  // loses its hint; the second keeps its own.
  world.Run(7);
  EXPECT_LT(width(), whole / 3);
  EXPECT_FALSE(button->IsShown());
  EXPECT_TRUE(hud->weaponPanel2->GetComponentInChildren<ButtonHint>()->IsShown());
}

TEST_F(Display, NamesTheButtonAgainThatSetsOffWhatHeHasPutDown) {
  const auto button = hud->gadgetPanel->GetComponentInChildren<ButtonHint>();
  const auto gadget = player->slotContainer;
  // The fixture links only the four weapon slots to their panels, so the gadget's slot gets its
  // panel here, before it equips.
  gadget->hudPanel = hud->gadgetPanel;
  gadget->Equip(Resources::Load<StatModifierDefinition>("gadgets/toad"));
  // The first press puts the gadget down and its button is named; the second sets it off and the
  // name goes. The third shows that the hint comes back after it has been followed once.
  for (const bool waits : {true, false, true}) {
    Hold("UseGadget", 0.05f);
    world.Run(1);
    EXPECT_EQ(button->IsShown(), waits);
  }
}

}  // namespace
}  // namespace halvorn
