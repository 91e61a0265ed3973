/*
 * Tests how the map is covered and uncovered, how a new level is announced, and how map signs hang
 * and their icons are packed. The fixture gives the level its choice before it bakes the cover,
 * because a bake starts afresh only when that choice has changed. The timed tests call something,
 * run the world a while and ask what is shown; their runs add up, so changing one duration shifts
 * the checks after it.
 */
#include "engine/base/Time.h"
#include "engine/graphics/Camera.h"
#include "engine/ui/Label.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/effects/tints/IconAtlas.h"
#include "halvorn/effects/tints/PropertyBlockTint.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/FirstEncounterTracker.h"
#include "halvorn/hud/captions/OverlayCaptionPanel.h"
#include "halvorn/hud/map/AnimatedEntryScreen.h"
#include "halvorn/hud/map/MapViewCamera.h"
#include "halvorn/hud/map/SpriteEffect.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/world/items/ItemProps.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/halvorn/Arena.h"

namespace halvorn {
namespace {

class Map : public Arena {
 protected:
  Map() {
    level->levelChoice = &choice;
    cover = world.Spawn("hud/map-cover")->GetComponent<SpriteEffect>();
    cover->BakeTexture();
    cover->SetVisible(true);
  }
  ContentRoller choice, next;
  Ref<SpriteEffect> cover;
};

TEST_F(Map, IsUncoveredAsOneWalks) {
  const Vector3 ahead{0, 0, 90}, faraway{9000, 0, -9000};
  world.Run(1.1f);
  EXPECT_TRUE(cover->IsRevealed(Position()));
  EXPECT_FALSE(cover->IsRevealed(ahead));
  EXPECT_FALSE(cover->IsRevealed(faraway));
  // This is 30 metres short of `ahead`, near enough to uncover it. From the start, 90 metres off,
  // it was out of reach.
  player->motor->SetPosition({0, 0.1f, 60});
  world.Run(1.1f);
  EXPECT_TRUE(cover->IsRevealed(ahead));
  cover->BakeTexture();
  EXPECT_TRUE(cover->IsRevealed(ahead)) << "once for each level";
  level->levelChoice = &next;
  cover->BakeTexture();
  EXPECT_FALSE(cover->IsRevealed(ahead));
  // While the cover is hidden, a place counts as revealed even if he was never there. His own
  // whereabouts are still noted meanwhile, so `ahead` stays open when the cover returns and
  // `faraway` is hidden again.
  cover->SetVisible(false);
  EXPECT_TRUE(cover->IsRevealed(ahead));
  world.Run(1.1f);
  cover->SetVisible(true);
  EXPECT_TRUE(cover->IsRevealed(ahead)) << "he was there while no veil hung";
  EXPECT_FALSE(cover->IsRevealed(faraway));
}

TEST_F(Map, StaysCoveredWhileAnyVeilIsAwake) {
  const Vector3 faraway{0, 0, 90};
  const auto one = world.Spawn("props/veil"), other = world.Spawn("props/veil");
  const auto stun = [](const auto& veil, bool stunned) {
    // `veil` has a deduced type in this generic lambda, so `template` is needed for the `<` to be
    // read as the start of a template argument.
    veil->template GetComponent<SpriteEffectItem>()->SetStunned(stunned);
  };
  world.Run(0.1f);
  stun(one, true);
  EXPECT_FALSE(cover->IsRevealed(faraway)) << "the other one still hides it";
  stun(other, true);
  EXPECT_TRUE(cover->IsRevealed(faraway));
  stun(one, false);
  EXPECT_FALSE(cover->IsRevealed(faraway));
  // `other` is still stunned, so once this one is gone no veil is left awake.
  Object::Destroy(one);
  world.Run(0.1f);
  EXPECT_TRUE(cover->IsRevealed(faraway));
}

TEST_F(Map, OfANewLevelWaitsForAQuietMomentAndCanBeRead) {
  const auto card = world.Spawn("hud/entry-card")->GetComponent<AnimatedEntryScreen>();
  const Ref<CaptionSequence> ofThePlace(new CaptionSequence);
  choice.content = new RewardDefinition;
  choice.content->firstEncounterSet = {ofThePlace};
  const auto panel = world.Create<OverlayCaptionPanel>();
  world.Create<FirstEncounterTracker>();
  // Reads the clock at each call, so the waits that follow count from the latest hit.
  const auto isHit = [&] { player->GetComponent<PlayerDamageHandler>()->lastHitTime = Time::time; };
  isHit();
  card->ShowNextEntry();
  // Counted from the hit, neither is up at 1 s, the caption is there by 2.5 s and the card by 4 s.
  world.Run(1);
  EXPECT_FALSE(card->IsShown() || panel->IsOverlayActive());
  world.Run(1.5f);
  EXPECT_EQ(panel->sequence, ofThePlace);
  world.Run(1.5f);
  EXPECT_TRUE(card->IsShown());
  // The shot falls while time stands still. It must not be kept and close the card once time goes
  // on.
  Time::timeScale = 0;
  Fire(0.1f);
  Time::timeScale = 1;
  world.Run(0.4f);
  EXPECT_TRUE(card->IsShown()) << "he clicked in a menu";
  // An empty entry is enough to raise the count. It is taken out again before the longer runs
  // below.
  level->kindZeroTrackers.emplace_back();
  world.Step();
  EXPECT_EQ(card->countText->text, "1") << "it counts on";
  level->kindZeroTrackers.clear();
  // A hit hides a card that is already up. Counted from this one, it is gone at 1 s, back by 4 s,
  // and gone for good by 7 s.
  isHit();
  world.Run(1);
  EXPECT_FALSE(card->IsShown());
  world.Run(3);
  EXPECT_TRUE(card->IsShown());
  world.Run(3);
  EXPECT_FALSE(card->IsShown());
  world.Run(5);
  EXPECT_FALSE(card->IsShown()) << "once is enough";
}

TEST_F(Map, OfANewLevelShowsAllOfItsHallsWhereverHeStands) {
  for (const float x : {-96.f, 0.f, 96.f}) {
    const auto hall = world.Create<Room>(Vector3(x, 0, 0));
    // The size differs on one side only, so the view can't pass by treating the halls as equal.
    hall->moduleVolume.size = x < 0 ? ModuleSize::Huge : ModuleSize::Large;
    hall->Bounds();
    level->levelRooms.push_back(hall);
  }
  const auto card = world.Spawn("hud/entry-card")->GetComponent<AnimatedEntryScreen>();
  card->ShowNextEntry();
  world.Run(5);
  EXPECT_TRUE(card->IsShown());
  EXPECT_NEAR(card->viewPosition.x, 0, 3);
  // A huge hall reaches 64 metres from its middle. The far corner of the one at -96 is thus 160
  // metres across and 64 along, about 172 from the centre of the view.
  EXPECT_GT(card->viewSize, Vector2(96 + 64, 64).Magnitude());
}

TEST_F(Map, OfANewLevelTellsOfNothingThatIsGone) {
  const auto card = world.Spawn("hud/entry-card")->GetComponent<AnimatedEntryScreen>();
  const auto panel = world.Create<OverlayCaptionPanel>();
  world.Create<FirstEncounterTracker>();
  const auto thing = world.Spawn("props/double")->GetComponent<WorldItem>();
  // The hit delays the announcement, which leaves time for the thing to vanish between the call
  // and the showing.
  player->GetComponent<PlayerDamageHandler>()->lastHitTime = Time::time;
  card->ShowNextEntry();
  world.Run(1);
  thing->Consume();  // in the place of another one
  world.Run(2.5f);
  EXPECT_TRUE(card->IsShown());
  // The message is evaluated only if the check fails, when `sequence` is set, so it doesn't follow
  // a null reference.
  EXPECT_FALSE(panel->sequence) << panel->sequence->Name();
}

TEST_F(Map, ShowsHallsOnOtherStoreys) {
  const auto map = world.Spawn("hud/hud")->GetComponentInChildren<MapViewCamera>();
  // The shift binds tighter than `&`: a prefab on layer 3 is tested against bit 8 of the mask.
  EXPECT_TRUE(map->levelCamera->cullingMask & 1 << map->roomPrefab->layer);
}

TEST_F(Map, HangsItsSignsWhereNobodyWhoFliesOverTheHallsSeesThem) {
  constexpr float kHighest = 150;  // metres above the lowest floor
  // Somebody 150 metres up who looks straight up sees as far as the far plane: with one at 500
  // metres, up to 650. What is to stay unseen must hang higher.
  const float sight = kHighest + Camera::main()->farClipPlane;
  EXPECT_GT(MapIconView().iconHeight, sight);
  EXPECT_GT(GameSettings::Props().propsValueA, sight) << "lines";
  EXPECT_GT(GameSettings::Props().propsValueB, sight) << "what covers it";
}

TEST_F(Map, HangsThemThereBeforeTheyAreFirstDrawn) {
  const auto sign = world.Create<MapIconView>(Vector3(3, 0, 5));
  // The world isn't stepped after the sign is created, so the height must be set by the creation
  // itself.
  EXPECT_GT(sign->GetTint()->transform->Position().y, sign->iconHeight);
}

TEST(IconAtlas, GivesEachIconAPartOfItsOwn) {
  World world;
  IconAtlas& atlas = IconAtlas::Instance();
  const Ref<Texture2D> first(new Texture2D(8, 8)), second(new Texture2D(8, 8));
  Rect a, b;
  EXPECT_FALSE(atlas.Register(first, a));
  atlas.Pack();
  EXPECT_TRUE(atlas.Register(first, a)) << "whoever shows it later needn't wait";
  // Packing the first doesn't help a texture that comes later: each has to be registered before a
  // `Pack` that includes it.
  EXPECT_FALSE(atlas.Register(second, b));
  atlas.Pack();
  // Both parts are read again after the second `Pack`, so that the two compared belong to the same
  // packing.
  ASSERT_TRUE(atlas.TryGetRect(first, a) && atlas.TryGetRect(second, b));
  EXPECT_FALSE(a.Overlaps(b));
}

}  // namespace
}  // namespace halvorn
