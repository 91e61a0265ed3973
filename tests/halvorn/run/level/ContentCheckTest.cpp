/*
 * Spoils the game's content in memory and checks that CheckContent tells of each slip in words an
 * author can use. Resources::Load hands out shared objects, so a field changed here is what the
 * check finds later. One test lays many slips at once and compares the whole log, another writes
 * files that can't be parsed and wants a single line, and the last empties the roll settings and
 * wants OnLoaded to fill them again.
 */
#include <gmock/gmock.h>

#include "engine/World.h"
#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/SaveFiles.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/DeedSettings.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/ContentCheck.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/run/objectives/RunModifierDefinition.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/engine/Content.h"

namespace halvorn {

// The slips are laid side by side in one world, so they must not hide each other. Whoever adds one
// has to add its words to the list below as well, because the number of lines is compared, too.
TEST(ContentCheck, TellsOfSlipsThatOnlyShowInPlay) {
  World world;
  // Four slips in one character: empty hands, no hit points, a key that no deed has and more
  // containers than he has pockets.
  const auto kit = Resources::Load<ContentCatalog>("characters/Fencer");
  kit->startingItems.clear();
  kit->hitPoints = 0;
  kit->unlockKey = "Run 99";
  kit->containerCount = 4;
  // A reference into the asset; a copy would grow without the check ever seeing it.
  auto& weapons = Resources::Load<ContentCatalog>("characters/Bulwark")->startingItems;
  // Repeats the first weapon until there are five, one more than he can hold.
  weapons.resize(5, weapons[0]);
  Resources::Load<PlayerModifierAsset>("characters/Kite")->rigState = "Aloof";
  // One past the end of the range, which goes from 0 to 3.
  Resources::Load<PlayerModifierAsset>("characters/Kite")->movementMode = 4;
  const auto weapon = Resources::Load<WeaponItem>("weapons/finch");
  // Close enough to "Beaks" for the check to suggest it. The other misspelt names below are near a
  // real one for the same reason.
  weapon->kind = "Beeks";
  weapon->unlockPrice = 0;
  weapon->projectileSpeed = 0;
  weapon->stickOnHit = weapon->grapple = true;
  Resources::Load<WeaponItem>("weapons/hoopoe")->beamRange = 0;
  Resources::Load<WeaponItem>("weapons/heron")->homing = false;  // as its file might say
  // A number that needs a switch: without bounces, three of them change nothing, and the author
  // should hear of it.
  Resources::Load<WeaponItem>("weapons/heron")->maxBounces = 3;
  Resources::Load<WeaponItem>("weapons/cicada")->fireInterval = 0;
  Resources::Load<WeaponItem>("weapons/lyrebird")->damage = 0;
  // The prefab exists, so loading it tells nobody anything; what counts is whether it suits the
  // weapon. The tint is a value without its switch again, as tintImpactEffect is off.
  const auto jay = Resources::Load<WeaponItem>("weapons/jay");
  jay->projectilePrefab = Resources::Load<GameObject>("weapons/ray");
  jay->impactEffectTint = jay->detonationEffectTint;
  Resources::Load<WeaponItem>("weapons/goldfinch")->projectileTint.rendererRules[0].objectName =
      "Blot";
  Resources::Load<WeaponItem>("weapons/starling")->detonationEffectPrefab = {};
  Resources::Load<WeaponItem>("weapons/oxpecker")->projectilePrefab =
      Resources::Load<GameObject>("weapons/bolt");
  Resources::Load<StatModifierDefinition>("gadgets/hen")->modelPrefab = {};
  Resources::Load<StatModifierDefinition>("gadgets/gannet")->armsProjectile = false;
  // Two slips in one gadget, both of which are expected in the log: the check must not stop at the
  // first.
  Resources::Load<StatModifierDefinition>("gadgets/toad")->waitsForTrigger = false;
  Resources::Load<StatModifierDefinition>("gadgets/toad")->damageBonus = 1;
  const auto wasp = Resources::Load<StatModifierDefinition>("gadgets/wasp");
  // Takes the name that toad has already. The line is expected under wasp and names toad as the
  // other one.
  wasp->displayNameFallback = "Toad";
  wasp->startingCharges = 4;
  Resources::Load<StatModifierDefinition>("gadgets/kestrel")->rigState = "Aloof";
  Resources::Load<RunModifierDefinition>("objectives/quiet")->completeAtLevelEnd = false;
  Resources::Load<RunModifierDefinition>("objectives/hunt")->titleText = "";
  Resources::Load<LevelEventDefinition>("objectives/opener")->count = 0;
  // The bank's file stays where it is, but with its name gone from the list nothing in it is
  // heard.
  Resources::Load<GameObject>("game/sound")
      ->GetComponent<SoundEventManager>()
      ->bankNames.pop_back();
  Resources::Load<DamageTotalDefinition>("objectives/unhurt")->failOverTotal = false;
  Resources::Load<ContentEntryDefinition>("objectives/two-at-once")->comboWindow = 0;
  // Meant as a share, so 75 asks for seventy-five times as many as there are and not for 75
  // percent.
  Resources::Load<ContentEntryDefinition>("objectives/keeper")->countFraction = 75;
  Resources::Load<ActorTypeDefinition>("objectives/truce")->nameFactors[0].name = "Bur";
  Resources::Load<ActorTypeDefinition>("objectives/truce")->counted = true;
  // Drops whatever stands last. The list below expects old-friend here, and lark for the weapons
  // further down, so new entries at the end of the registry change which names are told.
  ItemRegistry::Instance()->modifierDefinitions.pop_back();
  // Kiln loses its main entry and its lists, which is told of the place itself; Walker is then
  // named by no place at all and gets a line of his own.
  const auto place = Resources::Load<RewardDefinition>("levels/kiln");
  place->timeScale = -1;
  place->paletteKey = "ocher";
  place->mainEntry = {};
  place->leadPool.clear();
  place->requiredEntries.clear();
  place->optionalEntries.clear();
  Resources::Load<RewardDefinition>("levels/crown")->leadPool.pop_back();
  // The hall can still be loaded, but without an anchor there is no spot for Ball to stand in.
  Resources::Load<GameObject>("great/ball/hall")->GetComponent<Room>()->fixedItemAnchors.clear();
  Resources::Load<GameObject>("great/kettle/kettle")
      ->GetComponent<WorldItem>()
      ->hostModules.clear();
  // Hood's prefab is untouched and just taken off the roster, which is enough for it never to be
  // met.
  std::erase(Resources::Load<GameObject>("levels/roster")->GetComponent<ItemRoster>()->itemListA,
             Resources::Load<GameObject>("props/hood")->GetComponent<WorldItem>());
  ItemRegistry::Instance()->weapons.pop_back();
  // Two kinds of machine would go by one key, so the check names both prefabs.
  Resources::Load<GameObject>("enemies/dart/wisp")->GetComponent<StunnableBody>()->nameKey = "Dart";
  Resources::Load<FloorDefinition>("levels/floor-2")->layoutParameters.width = -7;
  // Asks for one from a list that has nobody in it, so the number alone is no use.
  Resources::Load<FloorDefinition>("levels/floor-3")->countC = 1;
  // Picks by the name of the body, so Tripwire goes from the list wherever in it he stands.
  std::erase_if(Resources::Load<FloorDefinition>("levels/later")->actorListB,
                [](const auto& machine) { return machine->BodyEntry() == "Tripwire"; });
  ContentRollSettings::Instance()->difficulties[0].hurtFactor = -1;
  DeedSettings::Instance()->deeds[0].ways[0].what = "Walkr";
  // Words in braces stand for an action of the player, and this one is a letter short of
  // "Overview".
  Resources::Load<CaptionSequence>("captions/key")->lines[0].text = "Press {Overviw}.";

  // Made after the slips and right before the check, so that lines written while the assets were
  // loaded don't count.
  LogCapture log;
  CheckContent();
  // Parts of lines, in no order that matters. Some name a line of the asset's own file, so adding
  // or moving lines there changes the number expected here.
  const char* told[] = {
      "characters/Fencer.asset: line 10: His hands are empty",
      "characters/Bulwark.asset: line 8: He can hold four weapons",
      "He dies of anything",
      "Kite.asset: line 3: movementMode goes from 0 to 3",
      "no deed \"Run 99\"",
      "pockets that he doesn't have",
      "called \"Aloof\"; did you mean \"Aloft\"?",
      "finch.asset: There is no kind \"Beeks\"; did you mean \"Beaks\"?",
      "sold for nothing",
      "Its shots stay",
      "stick in isn't hurt",
      "He throws nothing",
      "Its beam reaches nobody without beamRange",
      "Its maxBounces does nothing without bounces",
      "cicada.asset: line 13: It fires in every frame",
      "Its shots harm nobody",
      "hits nobody without a Projectile",
      "jay.asset: Nothing takes on its impactEffectTint without tintImpactEffect",
      "in the namedRenderers of its prefab called \"Blot\"; did you mean \"Bolt\"?",
      "It never splits",
      "It holds on to nobody",
      "Its stand is empty",
      "hangs in the air without armsProjectile",
      "Nobody can set its device off",
      "Its damageBonus does nothing without statFlag",
      "wasp.asset: wasp is called \"Toad\", as toad is",
      "wasp.asset: line 8: With a rechargeTime only one comes back",
      "kestrel.asset: There is no profile",
      "objectives/quiet.asset: line 2: Nobody can meet it",
      "objectives/hunt.asset: line 4: Nobody can read",
      "unhurt.asset: line 2: No damage counts",
      "opener.asset: line 5: It asks for no keys",
      "base.bank: line 3: All of it is silent",
      "Nobody can meet it without a comboWindow",
      "truce.asset: There is no machine called \"Bur\"; did you mean \"Burr\"?",
      "Some are enough only with the mode Eliminate",
      "objectives/old-friend.asset: line 2: Runs don't know it",
      "kiln.asset: timeScale is below 0",
      "called \"ocher\"; did you mean \"ochre\"?",
      "about nothing without a mainEntry",
      "No great machine is ever met there",
      "stay empty without requiredEntries",
      "Walker is never met: no place in levels/ names it",
      "Hood is never met: it isn't in levels/roster.prefab",
      "Kettle stands in any hall without hostModules",
      "Ball is never met: its hall Eclipse has no spot",
      "weapons/lark.asset: line 3: Runs don't know it",
      "width is below 0",
      "Tripwire is never met",
      "enemies/dart/wisp has the nameKey of enemies/dart/dart",
      "keeper.asset: line 5: It asks for more than there are",
      "floor-3.asset: line 9: Nobody of its actorListC is ever met",
      "hurtFactor is below 0",
      "no machine or thing called \"Walkr\"; did you mean \"Walker\"?",
      "key.asset: There is no action \"Overviw\"; did you mean \"Overview\"?",
  };
  for (const char* words : told) EXPECT_TRUE(log.Contains(words)) << words;
  // Words that are found show that nothing was left out; the equal count shows that nothing else
  // was told.
  EXPECT_EQ(log.Lines().size(), std::size(told));
}

class BrokenList : public Content {};

// The registry lacks a comma between its two members and can't be parsed. The other two files
// would give more to tell, a bare roster and a weapon with hardly a field, but those lines would
// only bury the one that matters.
TEST_F(BrokenList, IsToldOfAloneAndNotWhatItNames) {
  Write("levels/roster.prefab", R"({ "components": { "ItemRoster": {} } })");
  Write("settings/ItemRegistry.asset", R"({ "type": "ItemRegistry" "weapons": ["weapons/wren"] })");
  Write("weapons/wren.asset", R"({ "type": "WeaponItem", "descriptionFallback": "Loud." })");
  LogCapture log;
  CheckContent();
  EXPECT_EQ(log.Lines().size(), 1u);
}

/// Or nobody could go on.
TEST(ContentRollSettings, AlwaysHasPlacesAndAKit) {
  World world;
  const auto settings = ContentRollSettings::Instance();
  // Emptied as if the file had named nothing, after which OnLoaded is called by hand to fill the
  // gaps.
  settings->initialDiscoveries.clear();
  settings->contentPool.clear();
  settings->lastContent = {};
  settings->OnLoaded();
  EXPECT_FALSE(settings->contentPool.empty());
  EXPECT_TRUE(settings->lastContent);

  // The managers come after the settings have been mended, so the new profile takes its first
  // discovery from them: Strider and nobody else.
  world.Create<SaveFiles>();
  world.Create<SaveManager>();
  world.Create<RunInventory>();
  world.Create<ItemPoolManager>();
  world.Step();
  EXPECT_EQ(SaveManager::Instance()->profile.discoveredNames, std::vector<std::string>{"Strider"});
}

}  // namespace halvorn
