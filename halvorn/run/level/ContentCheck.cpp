/*
 * Goes through the game's content and reports what loads but makes no sense in play: names that
 * match nothing, numbers without effect, things that can't be met, read or used. CheckContent is
 * the way in. It takes machines and things from the roster prefab, gathers their names and hands
 * them to the checks for places, floors, deeds, items, kits and objectives. Those build on the
 * small Expect functions, which compare one value or list and tell of what is wrong. Faults of
 * settings assets go to Resources::TellFault, those of roster and enemy prefabs to Log::Error. The
 * list of names grows on the way, so the order of the calls in CheckContent matters.
 */
#include "halvorn/run/level/ContentCheck.h"

#include <algorithm>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "engine/audio/SoundBank.h"
#include "engine/base/Kind.h"
#include "engine/base/Log.h"
#include "engine/base/TypeInfo.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/input/InputKit.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Suggestion.h"
#include "halvorn/Layers.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/gadgets/CountdownCharge.h"
#include "halvorn/combat/projectiles/AttachedPushForce.h"
#include "halvorn/combat/projectiles/BeamWeaponEffect.h"
#include "halvorn/combat/projectiles/GrappleHook.h"
#include "halvorn/combat/projectiles/HitscanBullet.h"
#include "halvorn/combat/projectiles/Projectile.h"
#include "halvorn/combat/projectiles/ProjectileSpawner.h"
#include "halvorn/combat/weapons/ReturningThrownWeapon.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/combat/weapons/view/FirstPersonWeaponRig.h"
#include "halvorn/combat/weapons/view/ItemViewModel.h"
#include "halvorn/core/FrameworkBehaviour.h"
#include "halvorn/hud/captions/CaptionSequence.h"
#include "halvorn/hud/captions/CaptionSettings.h"
#include "halvorn/level/rooms/Room.h"
#include "halvorn/platform/GameSettings.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/sound/SoundEventManager.h"
#include "halvorn/player/items/PlayerModifierAsset.h"
#include "halvorn/run/DeedSettings.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/choice/StatModifierDefinition.h"
#include "halvorn/run/level/ItemRoster.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/run/objectives/RunModifierDefinition.h"
#include "halvorn/util/TextFormat.h"
#include "halvorn/world/items/MapIconView.h"
#include "halvorn/world/items/WorldItem.h"

namespace halvorn {
namespace {

using Names = std::vector<std::string>;

// Compares by the exact name. The fault is filed under the name itself rather than under a field,
// and Suggestion gets the same list to add its hint from.
void ExpectKnown(const Asset& user, const std::string& name, std::string_view what,
                 const Names& known) {
  // An empty name passes, because many of these fields may stay empty. Where one is needed, as
  // with an item's kind, the caller uses ExpectText as well.
  if (name.empty() || std::ranges::count(known, name)) return;
  Resources::TellFault(user, name,
                       Text("There is no ", what, " \"", name, '"', Suggestion(name, known)));
}

// The field's name serves twice, as the place of the fault and as the last word of its message, so
// it has to be spelled as in the asset.
void ExpectText(const Asset& asset, std::string_view field, const std::string& text) {
  if (TextFormat::IsBlank(text))
    Resources::TellFault(asset, field, Text("Nobody can read what it is without a ", field));
}

/// Of things that are offered side by side. What has "{0}" in its name is told apart by that.
using NamedThings = std::map<std::string, std::string>;  ///< by what he reads
// The caller keeps one map for each group within which names must differ, and passes it for every
// member of that group.
void ExpectOwnName(const Asset& asset, const std::string& name, NamedThings& taken) {
  if (name.empty() || name.find('{') != name.npos) return;
  // An entry that is already there stays as it is. With three assets of one name, the second and
  // the third are both reported against the first.
  const auto [other, isNew] = taken.try_emplace(name, asset.Name());
  if (!isNew)
    Resources::TellFault(
        asset, name, Text(asset.Name(), " is called \"", name, "\", as ", other->second, " is"));
}

/// What has a number for something, and isn't told to do it. Who says that it shan't knows that.
struct Switch {
  // Whether the feature works, which needn't be a plain flag: callers also pass conditions such as
  // volleySize > 0 or Refills().
  bool isOn;
  std::string_view flag;
  // Anything but 0 counts as given. References, texts and flags are turned into 0 or 1 for this.
  float number;
  std::string_view name;
};
// With maxBounces at 3, bounces off and no word of bounces in the asset, it tells that maxBounces
// does nothing without bounces. If the asset does say bounces, the number is taken as parked there
// on purpose and nothing is told.
void ExpectSwitches(const Asset& asset, std::span<const Switch> switches) {
  for (const auto& [isOn, flag, number, name] : switches)
    if (!isOn && number != 0 && !Resources::Says(asset, flag))
      Resources::TellFault(asset, name, Text("Its ", name, " does nothing without ", flag));
}

/// In what is checked here no number means anything below 0, but the order of kits.
void ExpectNoNegatives(const Asset& asset, const std::vector<Field>& fields, void* owner) {
  // Walks the fields by their type information, so a field that is added to a described type is
  // checked without a change here. The owner must be the very object that the fields belong to,
  // since each address is worked out from it.
  for (const Field& field : fields) {
    const Kind& kind = *field.kind;
    void* value = field.address(owner);
    // Whatever is neither a number nor an integer counts as 0 here and so is never reported
    // itself; records and lists are gone into further down.
    const double number = kind.shape == Kind::kNumber    ? kind.getNumber(value)
                          : kind.shape == Kind::kInteger ? double(kind.getInteger(value))
                                                         : 0;
    // A fault in a nested record is told with the name of the inner field, but always for the
    // asset that holds it all.
    if (number < 0 && field.name != "sortOrder")
      Resources::TellFault(asset, field.name, Text(field.name, " is below 0"));
    if (kind.shape == Kind::kRecord) ExpectNoNegatives(asset, kind.Fields(), value);
    // Only lists of records are gone into. The elements of a list of bare numbers aren't looked
    // at.
    if (kind.shape == Kind::kList && kind.element->shape == Kind::kRecord)
      for (std::size_t i = 0; i < kind.listSize(value); ++i)
        ExpectNoNegatives(asset, kind.element->Fields(), kind.listAt(value, i));
  }
}
// Starts the walk at the asset itself, with the fields of its own type. It takes the asset as not
// const because the walk needs a plain pointer to it.
void ExpectNoNegatives(Asset& asset) { ExpectNoNegatives(asset, asset.Type().fields, &asset); }

/// A file that no list names is never offered.
template <class T>
void ExpectListed(std::string_view folder, std::string_view where,
                  std::initializer_list<const std::vector<Ref<T>>*> lists) {
  // An asset passes if at least one of the lists has it. Callers give the list that is offered and
  // the one of extras together, so that extras aren't reported.
  for (const Ref<T>& asset : Resources::LoadAll<T>(folder)) {
    // Weapons without a description are passed over. The test is compiled for WeaponItem only, as
    // the other types needn't have that field.
    if constexpr (std::is_same_v<T, WeaponItem>)
      if (asset->descriptionFallback.empty()) continue;  // others are like it, or fire it
    const auto names = [&](const auto* list) { return std::ranges::count(*list, asset) > 0; };
    if (std::ranges::none_of(lists, names))
      Resources::TellFault(*asset, "type", Text("Runs don't know it: it isn't in ", where));
  }
}

// ---- What players own --------------------------------------------------------------------------

Names DeedNames() {
  // These are what items and kits may name as the condition for unlocking them.
  Names names;
  for (const Deed& deed : DeedSettings::Instance()->deeds) names.push_back(deed.name);
  return names;
}

/// Or nobody could ever do them.
void CheckDeeds(const Names& machinesAndThings) {
  // Three words that are counted besides the names of machines and things. A deed that names one
  // of them in its ways would be reported if it were missing here.
  Names counted = {"Runs", "Floor", "Keys"};
  counted.insert(counted.end(), machinesAndThings.begin(), machinesAndThings.end());
  const DeedSettings& settings = *DeedSettings::Instance();
  for (const Deed& deed : settings.deeds) {
    if (deed.ways.empty())
      Resources::TellFault(settings, deed.name,
                           Text("Nobody can do \"", deed.name, "\" without ways"));
    // A way that leaves its what empty passes, as ExpectKnown lets empty names through.
    for (const DeedWay& way : deed.ways)
      ExpectKnown(settings, way.what, "machine or thing called", counted);
  }
}

// The part that weapons and gadgets have in common. What is peculiar to either follows in
// CheckWeapon and CheckGadget.
void CheckItem(const ContentDefinition& item, const Names& deeds) {
  Names kinds;
  // An item's kind has to be the key of a tuning entry, so a new kind needs its entry in
  // GameSettings first.
  for (const TuningEntry& entry : GameSettings::Instance()->tuningEntries)
    kinds.push_back(entry.key);
  ExpectText(item, "displayNameFallback", item.displayNameFallback);
  ExpectText(item, "descriptionFallback", item.descriptionFallback);
  ExpectText(item, "kind", item.kind);
  ExpectKnown(item, item.kind, "kind", kinds);
  ExpectKnown(item, item.requiredDiscovery, "deed", deeds);
  // Prices below 0 are caught here too, because weapons and gadgets don't go through
  // ExpectNoNegatives.
  if (item.unlockPrice <= 0)
    Resources::TellFault(item, "unlockPrice", "Without an unlockPrice it is sold for nothing");
}

/// What it is said to do, and lacks a number for.
void ExpectNumbers(const WeaponItem& weapon) {
  // Shots that home on the player or on the aim point have their target already, so only the
  // others need a radius to search in.
  const bool seeks = weapon.homing && !weapon.homeOnPlayer && !weapon.homeOnAimPoint;
  // A continuous contact zone doesn't need a duration.
  const bool touches = weapon.contactZone && !weapon.continuousContactZone;
  // Only automatic weapons that send out projectiles need an interval between shots; a beam is
  // left out.
  const bool pours = weapon.automatic && weapon.projectilePrefab && !weapon.beam;
  // A beam that grabs may do without damage. A contact zone may not.
  const bool hurts = weapon.contactZone || (weapon.beam && !weapon.beamGrabMode);
  // One row for each need: when it applies, the number that must be there, its field and what goes
  // wrong. To add a need, add a row.
  const struct {
    bool isOn;
    float number;
    std::string_view name, fault;
  } needs[] = {
      {weapon.beam, weapon.beamRange, "beamRange", "Its beam reaches nobody"},
      {weapon.homing, weapon.homingTurnRate, "homingTurnRate", "Its shots turn to nobody"},
      {seeks, weapon.homingSearchRadius, "homingSearchRadius", "Its shots find nobody"},
      {weapon.bounces, float(weapon.maxBounces), "maxBounces", "Its shots end at the first wall"},
      {weapon.accelerate, weapon.rampDelay, "rampDelay", "Its shots have their full speed at once"},
      {touches, weapon.contactZoneDuration, "contactZoneDuration", "It touches nobody"},
      {hurts, weapon.damage, "damage", "It hurts nobody"},
      {pours, weapon.fireInterval, "fireInterval", "It fires in every frame"},
      {weapon.overrideLookSensitivity, weapon.heldLookSensitivity.Magnitude(),
       "heldLookSensitivity", "Nobody can look around while he fires it"},
  };
  // Only an exact 0 is taken as lacking. A vector such as heldLookSensitivity goes in by its
  // length, so it is lacking only when all its parts are 0.
  for (const auto& [isOn, number, name, fault] : needs)
    if (isOn && number == 0) Resources::TellFault(weapon, name, Text(fault, " without ", name));
}

// The reverse of ExpectNumbers: there a feature is on and its number is missing, here the number
// is given and the feature is off. Some pairs, such as homing with homingTurnRate, stand in both
// tables.
void ExpectSwitches(const WeaponItem& weapon) {
  // The second column must name the field that turns the feature on, as it is looked up in the
  // asset. The last rows have no flag of their own: a count above 0 or Refills() stands in for it.
  const Switch switches[] = {
      {weapon.homing, "homing", weapon.homingTurnRate, "homingTurnRate"},
      {weapon.bounces, "bounces", float(weapon.maxBounces), "maxBounces"},
      {weapon.accelerate, "accelerate", weapon.rampDuration, "rampDuration"},
      {weapon.spiral, "spiral", weapon.spiralRate, "spiralRate"},
      {weapon.randomRotation, "randomRotation", weapon.spinRate, "spinRate"},
      {weapon.splits, "splits", float(bool(weapon.splitWeapon)), "splitWeapon"},
      {weapon.splitOverrideSpeed, "splitOverrideSpeed", weapon.splitSpeed, "splitSpeed"},
      {weapon.splitFan, "splitFan", weapon.splitFanScale, "splitFanScale"},
      {weapon.attachedForce, "attachedForce", weapon.attachedPushStrength, "attachedPushStrength"},
      {weapon.beam, "beam", weapon.beamRange, "beamRange"},
      {weapon.contactZone, "contactZone", weapon.contactZoneDuration, "contactZoneDuration"},
      {weapon.jumpOnShot, "jumpOnShot", weapon.jumpSpeed, "jumpSpeed"},
      {weapon.pushAlongFacing, "pushAlongFacing", weapon.pushAlongFacingAmount,
       "pushAlongFacingAmount"},
      {weapon.overrideLookSensitivity, "overrideLookSensitivity",
       weapon.heldLookSensitivity.Magnitude(), "heldLookSensitivity"},
      {weapon.sustainedKick, "sustainedKick", weapon.sustainedKickOffset.Magnitude(),
       "sustainedKickOffset"},
      {weapon.volleySize > 0, "volleySize", weapon.volleyCooldown, "volleyCooldown"},
      {weapon.salvoCount > 0, "salvoCount", weapon.salvoInterval, "salvoInterval"},
      {weapon.Refills(), "reloadRate", weapon.reloadDelay, "reloadDelay"},
      {weapon.Refills(), "reloadRate", weapon.magazineSize, "magazineSize"},
  };
  // This calls the general version above, which takes the table as a second argument, not this
  // function again.
  ExpectSwitches(weapon, switches);
}

// A beam is judged by its BeamWeaponEffect alone. A Projectile on a beam's prefab doesn't make up
// for a missing one.
bool HitsAnybody(const GameObject& shot, bool isBeam) {
  if (isBeam) return bool(shot.GetComponent<BeamWeaponEffect>());
  return shot.GetComponent<Projectile>() || shot.GetComponent<HitscanBullet>() ||
         shot.GetComponent<GrappleHook>();
}

/// Its own colours, which nothing may take on.
void CheckTints(const WeaponItem& weapon) {
  // Each row ties a colour scheme to its flag and to the prefab that it would colour. Schemes and
  // prefabs are held by reference, so the table is good only while the weapon is.
  const struct {
    std::string_view name, flag;
    bool isOn;
    const EffectColourScheme& scheme;
    const Ref<GameObject>& prefab;
  } tints[] = {
      {"projectileTint", "tintProjectile", weapon.tintProjectile, weapon.projectileTint,
       weapon.projectilePrefab},
      {"muzzleEffectTint", "tintMuzzleEffect", weapon.tintMuzzleEffect, weapon.muzzleEffectTint,
       weapon.muzzleEffectPrefab},
      {"hitEffectTint", "tintHitEffect", weapon.tintHitEffect, weapon.hitEffectTint,
       weapon.hitEffectPrefab},
      {"detonationEffectTint", "tintDetonationEffect", weapon.tintDetonationEffect,
       weapon.detonationEffectTint, weapon.detonationEffectPrefab},
      {"impactEffectTint", "tintImpactEffect", weapon.tintImpactEffect, weapon.impactEffectTint,
       weapon.impactEffectPrefab},
      {"spawnedObjectTint", "tintSpawnedObject", weapon.tintSpawnedObject, weapon.spawnedObjectTint,
       weapon.spawnedObjectPrefab},
  };
  for (const auto& [name, flag, isOn, scheme, prefab] : tints) {
    // A scheme counts as given when it tints as a whole or has at least one rule for renderers or
    // particles.
    const bool isGiven =
        scheme.tints || !scheme.rendererRules.empty() || !scheme.particleRules.empty();
    if (!isOn && isGiven && !Resources::Says(weapon, flag))
      Resources::TellFault(weapon, name, Text("Nothing takes on its ", name, " without ", flag));
    // Names in the rules can be compared only with a prefab at hand, and they matter only while
    // the tint is on.
    if (!isOn || !prefab) continue;
    const auto shot = prefab->GetComponent<Projectile>();
    const auto effect = prefab->GetComponent<EffectTint>();
    // A Projectile's own parts go before those of an EffectTint. With neither component there are
    // no parts, so every rule that names an object is reported.
    const TintedParts parts = shot ? shot->tintedParts : effect ? effect->parts : TintedParts();
    // For an effect, a part whose name contains the rule's is entered under the rule's own name,
    // so that the exact comparison in ExpectKnown finds it. A rule "Glow" thus fits a part
    // "OuterGlow" of an effect, but on a projectile only a part called just "Glow".
    const auto expect = [&](const std::string& rule, const auto& things, std::string_view list) {
      Names known;  // a part of the name is enough for effects
      for (const auto& thing : Alive(things))
        known.push_back(!shot && thing.Name().find(rule) != std::string::npos ? rule
                                                                              : thing.Name());
      ExpectKnown(weapon, rule, Text("thing in the ", list, " of its prefab called"), known);
    };
    for (const ProjectileColourRule& rule : scheme.rendererRules)
      expect(rule.objectName, parts.namedRenderers, "namedRenderers");
    for (const ParticleColourRule& rule : scheme.particleRules)
      expect(rule.objectName, parts.namedParticles, "namedParticles");
  }
}

/// What it fires, whoever holds it.
void CheckShots(const WeaponItem& weapon) {
  // Used for the player's weapons through CheckWeapon and for those in the hands of machines
  // through CheckMachine, so nothing in here may ask for a view model in general.
  ExpectNumbers(weapon);
  ExpectSwitches(weapon);
  CheckTints(weapon);
  constexpr LayerMask kBodies = 1 << Layer::Breakable | 1 << Layer::Actor;
  // No stickLayers at all is taken as every layer. Otherwise one bit in common with kBodies is
  // enough: a mask of Actor and some wall layer counts, one of the wall layer alone doesn't.
  const bool sticksInBodies = weapon.stickOnHit && !weapon.stickOnlyIfSurvives &&
                              (!weapon.stickLayers || weapon.stickLayers & kBodies);
  if (sticksInBodies && weapon.damage > 0)
    Resources::TellFault(weapon, "stickOnHit",
                         "What its shots stick in isn't hurt, unless stickOnlyIfSurvives is true");
  const auto& shot = weapon.projectilePrefab;
  // Either speed is enough, so a weapon that sets only projectileSpeedMax isn't reported.
  const bool flies = weapon.projectileSpeed > 0 || weapon.projectileSpeedMax > 0;
  if (!flies && !weapon.beam && shot && shot->GetComponent<Projectile>())
    Resources::TellFault(weapon, "projectileSpeed", "Its shots stay where they are");
  if (shot && !HitsAnybody(*shot, weapon.beam))
    Resources::TellFault(weapon, "projectilePrefab",
                         Text("Its projectilePrefab hits nobody without a ",
                              weapon.beam ? "BeamWeaponEffect" : "Projectile"));
  // What is left behind by a hit or at the end of the flight has to carry the ProjectileSpawner;
  // one of the two prefabs is enough for a weapon that splits.
  const auto opens = [](const Ref<GameObject>& rest) {
    return rest && rest->GetComponent<ProjectileSpawner>();
  };
  if (weapon.splits && !opens(weapon.detonationEffectPrefab) && !opens(weapon.expirySpawnPrefab))
    Resources::TellFault(weapon, "splits",
                         "It never splits: its detonationEffectPrefab needs a ProjectileSpawner");
  if (weapon.attachedForce && shot && !shot->GetComponent<AttachedPushForce>())
    Resources::TellFault(weapon, "attachedForce",
                         "It holds on to nobody: its projectilePrefab needs an AttachedPushForce");
  // Damage isn't the only harm. Stunning, a push that holds on, splitting or something that
  // detonates lets a weapon do without damage of its own.
  const bool harms = weapon.damage > 0 || weapon.stunDuration > 0 || weapon.attachedForce ||
                     weapon.splits || weapon.detonationEffectPrefab;
  if (!harms && shot && shot->GetComponent<Projectile>())
    Resources::TellFault(weapon, "damage", "Its shots harm nobody without damage");
  const auto& model = weapon.viewModelPrefab;
  // A weapon with a FirstPersonWeaponRig somewhere in its view model is taken as one that strikes,
  // and needs no projectile.
  const bool strikes = model && model->GetComponentInChildren<FirstPersonWeaponRig>(true);
  // A weapon is reported only if it lacks all five ways of doing something: a projectile, a
  // strike, a contact zone, a grapple and a spawned object.
  if (!shot && !strikes && !weapon.contactZone && !weapon.grapple && !weapon.spawnedObjectPrefab)
    Resources::TellFault(weapon, "projectilePrefab", "It fires nothing without projectilePrefab");
}

// Adds to CheckShots what matters only for weapons that the player holds, namely how they look in
// his hand.
void CheckWeapon(const WeaponItem& weapon) {
  CheckShots(weapon);
  const auto& model = weapon.viewModelPrefab;
  // The first branch also takes the case of no model at all, so the second one can use the model
  // without asking again.
  if (!model || !model->GetComponentInChildren<ItemViewModel>(true))
    Resources::TellFault(weapon, "viewModelPrefab",
                         "It isn't seen in his hand: its viewModelPrefab needs an ItemViewModel");
  else if (weapon.grapple && !model->GetComponentInChildren<ReturningThrownWeapon>(true))
    Resources::TellFault(weapon, "grapple",
                         "He throws nothing: its viewModelPrefab needs a ReturningThrownWeapon");
}

/// The states for which some part of the player has other values.
Names StateNames() {
  // Gathers the profile names from all parts of the player prefab. If that can't be loaded the
  // list is empty, and every rigState is then reported as unknown.
  Names names;
  if (const auto player = Resources::Load<GameObject>("player/player"))
    for (const auto& part : player->GetComponentsInChildren<FrameworkBehaviour>(true))
      for (const ParameterProfile& profile : part->profiles) names.push_back(profile.name);
  return names;
}

void CheckGadget(const StatModifierDefinition& gadget) {
  if (!gadget.modelPrefab)
    Resources::TellFault(gadget, "modelPrefab", "Its stand is empty without a modelPrefab");
  const auto& device = gadget.devicePrefab;
  // Both are needed. A device that is a Projectile is reported if either armsProjectile or
  // deviceWeapon is missing.
  const bool flies = gadget.armsProjectile && gadget.deviceWeapon;
  if (device && device->GetComponent<Projectile>() && !flies)
    Resources::TellFault(gadget, "devicePrefab",
                         "Its device is a shot: it hangs in the air without armsProjectile and "
                         "deviceWeapon");
  const auto body = device ? device->GetComponent<Rigidbody>() : nullptr;
  // Only a body with gravity can fall, so a device that floats or has no Rigidbody may go without
  // a collider.
  if (body && body->useGravity && !device->GetComponentInChildren<Collider>(true))
    Resources::TellFault(gadget, "devicePrefab",
                         "Its device falls through the floor without a collider");
  const auto charge = device ? device->GetComponent<CountdownCharge>() : nullptr;
  // With a countdown of 0 or less, only a second use is left to set the charge off, and
  // waitsForTrigger is what allows that.
  if (charge && charge->countdown <= 0 && !gadget.waitsForTrigger)
    Resources::TellFault(gadget, "devicePrefab",
                         "Nobody can set its device off without waitsForTrigger");
  if (gadget.rechargeTime > 0 && gadget.startingCharges > 1)
    Resources::TellFault(gadget, "startingCharges",
                         "With a rechargeTime only one comes back: startingCharges is 1 then");
  const bool isWorn = gadget.statFlag, isCounted = gadget.runsHudEffect;
  // hudEffectTime starts at 5, not 0, so its value would report every gadget without
  // runsHudEffect. Its row therefore holds 1 if the asset itself states the time and 0 if it
  // doesn't.
  const Switch switches[] = {
      {isWorn, "statFlag", gadget.damageBonus, "damageBonus"},
      {isWorn, "statFlag", gadget.pushBonus, "pushBonus"},
      {isWorn, "statFlag", gadget.fireRateBonus, "fireRateBonus"},
      {isWorn, "statFlag", gadget.accuracyBonus, "accuracyBonus"},
      {isWorn, "statFlag", gadget.revealBonus, "revealBonus"},
      {isWorn, "statFlag", gadget.noiseReduction, "noiseReduction"},
      {isWorn, "statFlag", float(gadget.hitPointBonus), "hitPointBonus"},
      {isWorn, "statFlag", float(!gadget.rigState.empty()), "rigState"},
      {isCounted, "runsHudEffect", float(Resources::Says(gadget, "hudEffectTime")),
       "hudEffectTime"},
  };
  ExpectSwitches(gadget, switches);
  // ExpectKnown would let an empty state pass anyway. Asking first saves loading the player prefab
  // and gathering its profiles for nothing.
  if (!gadget.rigState.empty())
    ExpectKnown(gadget, gadget.rigState, "profile in player/player.prefab called", StateNames());
}

void CheckKit(ContentCatalog& kit, const Names& deeds) {
  ExpectText(kit, "displayNameFallback", kit.displayNameFallback);
  ExpectKnown(kit, kit.unlockKey, "deed", deeds);
  // Numbers below 0 are told of here, so the checks for hitPoints and speedMultiplier further down
  // ask only for exactly 0.
  ExpectNoNegatives(kit);
  if (kit.startingItems.empty())
    Resources::TellFault(kit, "startingItems", "His hands are empty without startingItems");
  if (kit.startingItems.size() > 4)
    Resources::TellFault(kit, "startingItems", "He can hold four weapons, and his page shows four");
  if (kit.hitPoints == 0) Resources::TellFault(kit, "hitPoints", "He dies of anything");
  if (kit.speedMultiplier == 0)
    Resources::TellFault(kit, "speedMultiplier", "He never moves from where he is");
  if (kit.containerCount > 1)
    Resources::TellFault(kit, "containerCount",
                         "His page shows pockets that he doesn't have unless containerCount is 1");
  // The signed size keeps the comparison from turning unsigned. With containerCount 1, a second
  // item is one too many.
  if (std::ssize(kit.containerItems) > kit.containerCount)
    Resources::TellFault(kit, "containerItems",
                         Text("He has a place for ", kit.containerCount, " of them"));
  // Faults of the movement modifier are filed under that asset and not under the kit. The rigState
  // matters only while hasRigState is on.
  if (const auto& legs = kit.movementModifier; legs && legs->hasRigState)
    ExpectKnown(*legs, legs->rigState, "profile in player/player.prefab called", StateNames());
  if (const auto& legs = kit.movementModifier; legs && legs->movementMode > 3)
    Resources::TellFault(*legs, "movementMode", "movementMode goes from 0 to 3");
}

// What all objectives share comes first, then the rules of single kinds. A dynamic_cast that
// doesn't fit gives null, and that block is skipped.
void CheckObjective(RunModifierDefinition& objective, const Names& machinesAndThings) {
  ExpectText(objective, "titleText", objective.titleText);
  ExpectNoNegatives(objective);
  // The limit differs by kind: a countFraction of 1.5 is fine for an ActorTypeDefinition, which
  // may go up to 2, but too much for a ContentEntryDefinition, which ends at 1.
  const auto expectShare = [&](float share, float most) {
    if (share > most)
      Resources::TellFault(
          objective, "countFraction",
          Text("It asks for more than there are: countFraction goes up to ", most));
  };
  if (const auto* kind = dynamic_cast<const ActorTypeDefinition*>(&objective)) {
    for (const NamedRewardFactor& each : kind->nameFactors)
      ExpectKnown(objective, each.name, "machine called", machinesAndThings);
    expectShare(kind->countFraction, 2);  // of half of them
    if (kind->counted && kind->mode == ActorTypeDefinition::Spare && !kind->weapon)
      Resources::TellFault(objective, "counted",
                           "Some are enough only with the mode Eliminate: he is to spare all");
  }
  if (const auto* kind = dynamic_cast<const LevelEventDefinition*>(&objective))
    if (kind->mode == LevelEventDefinition::UseKeys && kind->count <= 0)
      Resources::TellFault(objective, "mode", "It asks for no keys without a count");
  // An objective that only forbids has nothing that could complete it during play, so it has to
  // count as met when the level ends.
  if (objective.OnlyForbids() && !objective.completeAtLevelEnd)
    Resources::TellFault(objective, "type", "Nobody can meet it without completeAtLevelEnd");
  if (const auto* kind = dynamic_cast<const DamageTotalDefinition*>(&objective))
    if (!kind->completeOnTotal && !kind->failOverTotal)
      Resources::TellFault(objective, "type",
                           "No damage counts for it without completeOnTotal or failOverTotal");
  if (const auto* kind = dynamic_cast<const ContentEntryDefinition*>(&objective)) {
    expectShare(kind->countFraction, 1);
    if (kind->comboMode && kind->comboWindow <= 0)
      Resources::TellFault(objective, "comboMode", "Nobody can meet it without a comboWindow");
  }
}

/// All of its events would be silent.
void CheckSoundBanks() {
  // Two sources make a bank known: the bankNames of the sound prefab, and the soundBank of any
  // weapon in the weapons folder. Without the prefab or its manager there is nothing to compare
  // with, and the check ends.
  const auto sound = Resources::Load<GameObject>("game/sound");
  const auto manager = sound ? sound->GetComponent<SoundEventManager>() : nullptr;
  if (!manager) return;
  Names loaded = manager->bankNames;
  for (const auto& weapon : Resources::LoadAll<WeaponItem>("weapons"))
    loaded.push_back(weapon->soundBank);
  // Banks are gone through by name, and only one that neither source names is loaded, to have an
  // asset for the fault.
  for (const std::string& name : Resources::Names(typeid(SoundBank))) {
    if (std::ranges::count(loaded, name)) continue;
    if (const auto bank = Resources::Load<SoundBank>(name))
      Resources::TellFault(*bank, "events",
                           "All of it is silent: it isn't in the bankNames of game/sound.prefab");
  }
}

/// What it says "{Dash}" for; otherwise only who waits for that line would see it.
void CheckCaptions() {
  for (const auto& caption : Resources::LoadAll<CaptionSequence>("captions"))
    for (const CaptionLine& line : caption->lines) {
      const std::string& text = line.text;
      ExpectText(*caption, "text", text);
      // Takes out each name between braces. In "Press {Dash} now" the brace is at 6 and its end at
      // 11, so substr(7, 4) gives "Dash". If the closing brace is missing, the length becomes huge
      // and substr stops at the end of the text, so all the rest is looked up as an action.
      for (auto at = text.find('{'); at != text.npos; at = text.find('{', at + 1)) {
        const std::string action = text.substr(at + 1, text.find('}', at) - at - 1);
        if (!InputKit::FindAction(action))
          Resources::TellFault(*caption, text, InputKit::WhyNone(action));
      }
    }
}

// Full checks are for what the registry offers. The lists of extras are used only to tell which
// files are known, and for the names of kits.
void CheckRegistry(const Names& machinesAndThings) {
  const ItemRegistry& registry = *ItemRegistry::Instance();
  const Names deeds = DeedNames();
  // Weapons and gadgets share one map, so a gadget can't have the name of a weapon either. Kits
  // and objectives are each compared among themselves.
  NamedThings items, objectives, people;
  for (const WeaponItem& weapon : Alive(registry.weapons)) {
    ExpectOwnName(weapon, weapon.displayNameFallback, items);
    CheckItem(weapon, deeds);
    CheckWeapon(weapon);
  }
  for (const StatModifierDefinition& gadget : Alive(registry.statItems)) {
    ExpectOwnName(gadget, gadget.displayNameFallback, items);
    CheckItem(gadget, deeds);
    CheckGadget(gadget);
  }
  Names kits;
  for (ContentCatalog& kit : Alive(registry.characters)) {
    ExpectOwnName(kit, kit.displayNameFallback, people);
    CheckKit(kit, deeds);
    kits.push_back(kit.Name());
  }
  // Extra kits aren't checked, but they may stand among the initialDiscoveries, so their names
  // must be known before the loop below.
  for (const ContentCatalog& kit : Alive(registry.extraCharacters)) kits.push_back(kit.Name());
  const ContentRollSettings& settings = *ContentRollSettings::Instance();
  for (const std::string& name : settings.initialDiscoveries)
    ExpectKnown(settings, name, "kit in characters/ called", kits);
  for (RunModifierDefinition& objective : Alive(registry.modifierDefinitions)) {
    ExpectOwnName(objective, objective.titleText, objectives);
    CheckObjective(objective, machinesAndThings);
  }
  // Only named in the message, so that whoever reads it knows which asset to add the file to.
  constexpr std::string_view kFile = "settings/ItemRegistry.asset";
  ExpectListed<ContentCatalog>("characters", kFile,
                               {&registry.characters, &registry.extraCharacters});
  ExpectListed<WeaponItem>("weapons", kFile, {&registry.weapons, &registry.extraWeapons});
  ExpectListed<StatModifierDefinition>("gadgets", kFile,
                                       {&registry.statItems, &registry.extraStatItems});
  ExpectListed<RunModifierDefinition>(
      "objectives", kFile, {&registry.modifierDefinitions, &registry.extraModifierDefinitions});
}

// ---- What levels hold --------------------------------------------------------------------------

/// Whoever is new to the player is told of, and found on the map.
void CheckThings(const std::vector<Ref<WorldItem>>& things) {
  // Looks from the files to the roster: a prefab in either folder that has a WorldItem must be
  // among the things. The loop further down looks at the things themselves.
  for (const char* folder : {"great", "props"})
    for (const Ref<GameObject>& prefab : Resources::LoadAll<GameObject>(folder))
      if (const auto thing = prefab->GetComponent<WorldItem>();
          thing && !std::ranges::count(things, thing))
        Log::Error(Text(thing->Name(), " is never met: it isn't in levels/roster.prefab"),
                   prefab.Get());
  Names names, great;
  for (const WorldItem& thing : Alive(things)) {
    const auto tell = [&](std::string_view fault) {
      Log::Error(Text(thing.Name(), ' ', fault), &thing);
    };
    // Asked before the thing's own key is added, or each thing would clash with itself. Of two
    // with the same key, the second is reported.
    if (std::ranges::count(names, thing.nameKey)) tell("has the nameKey of another thing");
    names.push_back(thing.nameKey);
    if (!thing.GetComponent<MapIconView>()) tell("isn't on the map without a MapIconView");
    if (thing.firstEncounterSet.empty()) tell("is never spoken of: it has no firstEncounterSet");
    if (thing.IsGreatMachine()) {
      great.push_back(thing.nameKey);
      if (thing.hostModules.empty()) tell("stands in any hall without hostModules, and gets stuck");
    }
    // Each hall that a thing names must have an anchor for this very thing, and the anchor needs a
    // spot. An anchor whose spot is empty counts as none.
    for (const Room& hall : Alive(thing.hostModules))
      if (std::ranges::none_of(hall.fixedItemAnchors, [&](const FixedItemAnchor& anchor) {
            return anchor.item.Get() == &thing && anchor.spot;
          }))
        tell(Text("is never met: its hall ", hall.Name(),
                  " has no spot for it in fixedItemAnchors"));
  }
  const CaptionSettings& captions = *CaptionSettings::Instance();
  // Compared both ways: a caption must name a great machine that exists, and each great machine
  // must have a caption.
  Names praised;
  for (const UnlockCaption& caption : captions.unlockCaptions) {
    ExpectKnown(captions, caption.unlockKey, "great machine called", great);
    praised.push_back(caption.unlockKey);
  }
  for (const std::string& name : great)
    if (!std::ranges::count(praised, name))
      Resources::TellFault(captions, "unlockCaptions",
                           Text("Nobody is told that a ", name, " fell"));
}

/// Places name what their levels hold.
void CheckWhatIsFound(const std::vector<Ref<WorldItem>>& things) {
  // Gathers every nameKey that a place mentions, in its main entry or in any of its five lists.
  // One mention anywhere is enough for a thing to count as found.
  Names found;
  for (const auto& place : Resources::LoadAll<RewardDefinition>("levels")) {
    found.push_back(place->mainEntry.nameKey);
    for (const auto* list : {&place->fixedEntries, &place->requiredEntries, &place->optionalEntries,
                             &place->leadPool, &place->leadPoolFloorFive})
      for (const ContentEntry& entry : *list) found.push_back(entry.nameKey);
  }
  for (const WorldItem& thing : Alive(things))
    if (!std::ranges::count(found, thing.nameKey))
      Log::Error(Text(thing.Name(), " is never met: no place in levels/ names it"), &thing);
}

void CheckMachine(const ModuleIdentity& machine) {
  if (machine.GetDisplayName().empty() || machine.GetDescription().empty())
    Log::Error(Text(machine.Name(), " has no nameKey or no descriptionFallback to be told of by"),
               machine.gameObject);
  const auto sign = machine.GetComponentInChildren<MapIconView>(true);
  if (!sign || !sign->iconTexture)
    Log::Error(Text(machine.Name(), " has no MapIconView with an iconTexture: nobody finds it"),
               machine.gameObject);
  // CheckShots and not CheckWeapon, since a machine's weapon needs no view model in the player's
  // hand. Held items that aren't a WeaponItem are passed over.
  for (const auto& hand : machine.GetComponentsInChildren<WeaponController>(true))
    if (const auto* weapon = dynamic_cast<const WeaponItem*>(hand->heldItem.Get()))
      CheckShots(*weapon);
}

void ExpectContent(const RewardDefinition& place) {
  if (place.mainEntry.IsEmpty())
    Resources::TellFault(place, "mainEntry", "Its levels are about nothing without a mainEntry");
  if (place.requiredEntries.empty() && place.optionalEntries.empty())
    Resources::TellFault(place, "optionalEntries",
                         "Its levels stay empty without requiredEntries or optionalEntries");
  // The first content may go without a leadPool. It is recognised by being the same object, not by
  // its name.
  const bool isOnlyFirst = &place == ContentRollSettings::Instance()->firstContent.Get();
  if (place.leadPool.empty() && !isOnlyFirst)
    Resources::TellFault(place, "leadPool",
                         "No great machine is ever met there without a leadPool");
}

// Needs the names of machines alone, so it has to run before CheckContent adds those of things to
// the same list.
void CheckPlaces(const Names& machines) {
  ContentRollSettings& settings = *ContentRollSettings::Instance();
  ExpectNoNegatives(settings);
  // A copy, so that the first and the last content can be added without changing the pool in the
  // settings.
  std::vector<Ref<RewardDefinition>> places = settings.contentPool;
  places.insert(places.end(), {settings.firstContent, settings.lastContent});
  Names colours;
  NamedThings names;
  // Without the palette no key is known, and every place that names one is reported.
  if (const auto palette = Resources::Load<Palette>("Palette"))
    for (const auto& [key, changed] : palette->keys) colours.push_back(key);
  for (RewardDefinition& place : Alive(places)) {
    ExpectOwnName(place, place.titleKey, names);
    ExpectText(place, "titleKey", place.titleKey);
    ExpectContent(place);
    ExpectKnown(place, place.paletteKey, "key in settings/Palette.asset called", colours);
    ExpectNoNegatives(place);
  }
  std::vector<Ref<FloorDefinition>> floors = settings.floorDefinitions;
  floors.push_back(settings.singleChoiceFloor);
  for (FloorDefinition& floor : Alive(floors)) ExpectNoNegatives(floor);
  // Added only after the check for negative numbers, so that this floor is spared that but still
  // has its machines compared below.
  floors.push_back(settings.laterFloor);  // its numbers count from floor 0
  for (const FloorDefinition& floor : Alive(floors))
    for (const auto* list : {&floor.actorListB, &floor.actorListC})
      for (const ModuleIdentity& machine : Alive(*list))
        if (machine.actorBody)
          ExpectKnown(floor, machine.BodyEntry(), "machine in levels/roster.prefab called",
                      machines);
  ExpectListed<RewardDefinition>("levels", "settings/ContentRollSettings.asset", {&places});
}

/// Who guards things on a floor. Levels take a share of the count, and of that only whole ones.
void CheckGuards() {
  const ContentRollSettings& settings = *ContentRollSettings::Instance();
  // The highest spawnScale of all places gives each floor its best chance. If not even that brings
  // one guard, no level on the floor has any.
  float fullest = settings.lastContent->spawnScale;
  for (const RewardDefinition& place : Alive(settings.contentPool))
    fullest = std::max(fullest, place.spawnScale);
  for (const FloorDefinition& floor : Alive(settings.floorDefinitions)) {
    // With a highest spawnScale of 0.8, a crowd of 0.5 and no lead from the pool, the share is
    // 0.4. A countC of 2 gives 0.8 and is reported, one of 3 gives 1.2 and passes.
    const float share = fullest * floor.crowd * (floor.leadFromPool ? floor.escort : 1);
    if (!floor.actorListC.empty() && floor.countC * share < 1)
      Resources::TellFault(floor, "actorListC",
                           "Nobody of its actorListC is ever met: its countC is too low");
  }
}

/// But what all begin as, which has no shape.
void CheckWhoIsLeftOut(const Names& machines) {
  NamedThings taken;
  for (const Ref<GameObject>& prefab : Resources::LoadAll<GameObject>("enemies")) {
    const auto machine = prefab->GetComponent<ModuleIdentity>();
    // A prefab without an identity, a body or a collider isn't taken as a machine that could be
    // met.
    if (!machine || !machine->actorBody || !prefab->GetComponentInChildren<Collider>(true))
      continue;
    const std::string& key = machine->BodyEntry();
    const std::string name = Resources::NameOf(*prefab);
    // The second prefab with a key is reported against the first. The check after this one still
    // runs for it.
    if (const auto [other, isNew] = taken.try_emplace(key, name); !isNew)
      Log::Error(Text(name, " has the nameKey of ", other->second, " and is taken for it"),
                 prefab.Get());
    if (!std::ranges::count(machines, key))
      Log::Error(Text(machine->Name(), " is never met: it isn't in levels/roster.prefab"),
                 prefab.Get());
  }
}

/// Floors have lists of their own in place of the roster's second one.
void CheckWhoIsMet(const ItemRoster& roster) {
  const ContentRollSettings& settings = *ContentRollSettings::Instance();
  std::vector<Ref<FloorDefinition>> floors = settings.floorDefinitions;
  floors.push_back(settings.laterFloor);
  Names met;
  for (const FloorDefinition& floor : Alive(floors)) {
    // One floor without a list of its own falls back on the roster's, where everybody can be met,
    // so there is nobody left to report.
    if (floor.actorListB.empty()) return;
    for (const auto* list : {&floor.actorListB, &floor.actorListC})
      for (const ModuleIdentity& machine : Alive(*list))
        if (machine.actorBody) met.push_back(machine.BodyEntry());
    // Machines that are called in need something to show beforehand, so this asks for a
    // previewPrefab, which the other lists don't need.
    for (const ModuleIdentity& machine : Alive(floor.called))
      if (machine.actorBody && !machine.previewPrefab)
        Resources::TellFault(floor, "called",
                             Text("Nobody sees that a ", machine.Name(),
                                  " is being called: it has no previewPrefab"));
  }
  // Only the roster's second list is compared, by BodyEntry. Being in either list of any floor is
  // enough.
  for (const ModuleIdentity& machine : Alive(roster.actorListB))
    if (machine.actorBody && !std::ranges::count(met, machine.BodyEntry()))
      Log::Error(Text(machine.Name(), " is never met: no floor in levels/ has it in actorListB"),
                 machine.gameObject);
}

}  // namespace

void CheckContent() {
  const auto prefab = Resources::Load<GameObject>("levels/roster");
  const auto roster = prefab ? prefab->GetComponent<ItemRoster>() : nullptr;
  // Has to come before the questions about broken assets below, which can tell only of what was
  // opened.
  Resources::LoadAll<ItemRegistry>();  // opens all there is to check
  if (!roster || Resources::IsAnyBroken(typeid(ItemRegistry)) ||
      Resources::IsAnyBroken(typeid(GameObject)))
    return;  // else all that names those would be told of, too
  // Holds the keys of machines only until the things are added further down. CheckWhoIsLeftOut and
  // CheckPlaces rely on that: with things in it, a floor could name a thing as a machine
  // unnoticed.
  Names names;
  for (const Ref<ModuleIdentity>& machine : roster->AllMachines()) {
    if (!machine->actorBody) continue;  // the roster tells of those
    names.push_back(machine->BodyEntry());
    CheckMachine(*machine);
  }
  CheckWhoIsLeftOut(names);
  CheckPlaces(names);
  CheckWhoIsMet(*roster);
  CheckGuards();
  const std::vector<Ref<WorldItem>> things = roster->AllItems();
  CheckThings(things);
  CheckWhatIsFound(things);
  // From here on the list has both, since deeds and objectives may name machines as well as
  // things.
  for (const WorldItem& thing : Alive(things)) names.push_back(thing.nameKey);
  CheckDeeds(names);
  CheckRegistry(names);
  CheckSoundBanks();
  CheckCaptions();
}

}  // namespace halvorn
