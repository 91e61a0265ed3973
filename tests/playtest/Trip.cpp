/*
 * Lets a Wanderer play the game as a TripPlan asks and reports how it went. Travel hands a plan
 * with a scene to Duel, a single fight; for others it loads the run, lets Prepare bend the game to
 * the plan and steps a Journey until that is done or in trouble. Both go frame by frame through
 * Company::Step, where the Wanderer acts, the world moves on and the watchers look at the result.
 * The plan is held by reference, so it has to outlive them, and the report is taken while the
 * World still lives, since much of it is read from live objects.
 */
#include "tests/playtest/Trip.h"
#include "tests/halvorn/Run.h"

#include <malloc.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>
#include <optional>
#include <utility>

#include "engine/World.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Application.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"
#include "engine/base/Time.h"
#include "engine/graphics/Screen.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/shapes/recipes/MeshPieces.h"
#include "engine/input/InputKit.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Frame.h"
#include "engine/scene/Resources.h"
#include "engine/scene/SceneManager.h"
#include "halvorn/bodies/StunnableBody.h"
#include "halvorn/combat/damage/DamageableBody.h"
#include "halvorn/combat/damage/HealthComponent.h"
#include "halvorn/combat/damage/PlayerDamageHandler.h"
#include "halvorn/combat/weapons/WeaponController.h"
#include "halvorn/combat/weapons/WeaponItem.h"
#include "halvorn/enemies/great/EnemyBase.h"
#include "halvorn/enemies/great/EnemyPart.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/platform/content/ContentCatalog.h"
#include "halvorn/platform/content/ItemRegistry.h"
#include "halvorn/platform/saves/BackgroundWorker.h"
#include "halvorn/platform/saves/RunRecord.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/ItemPoolManager.h"
#include "halvorn/run/choice/RewardDefinition.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/run/level/ModuleIdentity.h"
#include "halvorn/run/objectives/RunModifier.h"
#include "halvorn/start/LevelFlagSetter.h"
#include "halvorn/world/items/WorldItem.h"
#include "tests/playtest/Career.h"
#include "tests/playtest/Flashes.h"
#include "tests/playtest/Recording.h"
#include "tests/playtest/Referee.h"
#include "tests/playtest/Surroundings.h"
#include "tests/playtest/Tally.h"
#include "tests/playtest/Wanderer.h"

namespace halvorn {
namespace {

// A component is looked up on the prefab of that name, anything else is loaded as itself. Throws
// when the resource is missing or the prefab lacks the component, so the result is not null.
template <class T>
Ref<T> Find(const std::string& name) {
  Ref<T> found;
  if constexpr (std::is_base_of_v<Component, T>) {
    if (const auto prefab = Resources::Load<GameObject>(name)) found = prefab->GetComponent<T>();
  } else {
    found = Resources::Load<T>(name);
  }
  if (!found) throw std::invalid_argument(Resources::WhyNone(name, typeid(T)));
  return found;
}
template <class T>
std::vector<Ref<T>> FindAll(const std::vector<std::string>& names) {
  std::vector<Ref<T>> found;
  for (const std::string& name : names) found.push_back(Find<T>(name));
  return found;
}

/// Takes a picture every few seconds. Nothing is drawn between them, but the screen is as large.
class Album {
 public:
  explicit Album(const TripPlan& plan) : plan_(plan) { Rest(); }

  void BeforeFrame() {
    // Kept for AfterFrame, which must close just what was opened here. next_ starts at 0, so the
    // first frame is drawn.
    draws_ = !plan_.pictures.empty() && Time::unscaledTime >= next_;
    if (draws_) Screen::OpenOffscreen(plan_.pictureSize.x, plan_.pictureSize.y);
  }
  void AfterFrame() {
    if (!draws_) return;
    // The 7th picture gives 1007 and, without its first digit, "007", so names sort by time; this
    // holds up to 999.
    const std::string number = std::to_string(1000 + ++count_).substr(1);
    Screen::SavePicture(Text(plan_.pictures, "/", plan_.seed, "-", number, ".png"));
    Screen::Close();
    Rest();
    // Counted from the planned time and not from now, so late frames don't shift the later
    // pictures.
    next_ += plan_.pictureInterval;
  }

 private:
  void Rest() const {
    if (!plan_.pictures.empty())
      Screen::SetResolution(plan_.pictureSize.x, plan_.pictureSize.y, FullScreenMode::Windowed);
  }

  const TripPlan& plan_;
  float next_ = 0;
  int count_ = 0;
  bool draws_ = false;
};

/// Whatever he chooses on his first floor, it is that level.
void OfferOnly(int seed, const std::string& levelId, RunRecord& run) {
  RunMapColumn column;
  column.entries.assign(3, {seed, levelId});
  // One column more than the index makes it a valid one: index 2 needs 3 columns. The three
  // entries of a column are the same level, so his choice makes no difference.
  run.columns.assign(run.IndexInSegment() + 1, column);
}

void BeatGreatMachines(int times) {
  const auto settings = ContentRollSettings::Instance();
  auto places = settings->contentPool;
  places.push_back(settings->lastContent);
  // Sorted by name to keep a machine that stands in several pools from being reported more than
  // the wished number of times.
  std::map<std::string, Ref<WorldItem>> machines;
  for (const Ref<RewardDefinition>& place : places)
    for (const auto* pool : {&place->leadPool, &place->leadPoolFloorFive})
      for (const ContentEntry& machine : *pool) machines[machine.nameKey] = machine.source;
  for (const auto& [name, machine] : machines)
    for (int i = 0; i < times; ++i) RunInventory::ReportDefeat(machine);
  SaveManager::Run().newestDiscovery = {};
}

/// Before the run draws its first levels. All that is changed here is gone with the game.
void Prepare(const TripPlan& plan) {
  const auto wishes = GameObject::Create("Wishes")->AddComponent<LevelFlagSetter>();
  wishes->overridesActors = !plan.machines.empty();
  wishes->actorListA = wishes->actorListB = wishes->actorListC =
      FindAll<ModuleIdentity>(plan.machines);
  wishes->items = FindAll<WorldItem>(plan.items);
  if (!plan.kit.empty()) {
    const auto kit = Find<ContentCatalog>(plan.kit);
    ItemRegistry::Instance()->characters = {kit};
    SaveManager::Instance()->profile.discoveredNames.push_back(kit->Name());  // it is his
  }
  if (!plan.weapons.empty())
    for (const auto& character : ContentCatalog::GetAll())
      character->startingItems = FindAll<WeaponItem>(plan.weapons);
  if (!plan.objectives.empty())
    ItemRegistry::Instance()->modifierDefinitions = FindAll<RunModifierDefinition>(plan.objectives);

  for (int i = 0; i < plan.runs; ++i) RunInventory::CountRunLost();
  // Has to come before the pool is cut down to plan.level below, because it gathers the machines
  // from the pool.
  BeatGreatMachines(plan.beaten);
  ItemPoolManager::Instance()->TakeGifts();
  SaveManager::Instance()->profile.currency += plan.coins;
  SaveManager::Instance()->profile.difficultyIndex = plan.difficulty;

  const auto settings = ContentRollSettings::Instance();
  if (!plan.level.empty()) {
    const auto level = Find<RewardDefinition>(plan.level);
    settings->contentPool = {level};
    settings->firstContent = settings->lastContent = level;
  }

  RunRecord& run = SaveManager::Run();
  run.seed = plan.seed;
  run.floor = plan.floor;
  run.latestRooms = plan.seenRooms;
  // 0 asks for no certain seed. Another number needs plan.level as well, since the id is taken
  // from it.
  if (plan.levelSeed) OfferOnly(plan.levelSeed, Find<RewardDefinition>(plan.level)->Id(), run);
}

/// For trying the level again in which he is now.
std::string DescribeLevel() {
  const auto level = LevelManager::Instance();
  const auto choice = level ? level->levelChoice : nullptr;
  if (!choice) return "";
  std::string again = Text("; again: --levels 1 --floor ", choice->floor, " --level levels/",
                           choice->content->Id(), " --level-seed ", choice->seed);
  for (const std::string& room : SaveManager::Run().latestRooms) again += " --seen " + room;
  return again;
}

std::uint64_t Fingerprint() {
  // Folds the bits of each value into one number, where order counts, so the traces of two trips
  // can be compared second by second and the first difference shows where they part.
  std::uint64_t sum = 14695981039346656037u;
  const auto add = [&](float value) {
    std::uint32_t bits = 0;
    std::memcpy(&bits, &value, sizeof bits);
    sum = (sum ^ bits) * 1099511628211u;
  };
  const auto addPlace = [&](const Component& thing) {
    const Vector3 place = thing.transform->Position();
    add(place.x);
    add(place.y);
    add(place.z);
  };
  if (const auto player = PlayerCharacter::Instance()) {
    addPlace(*player);
    add(player->HealthFraction());
  }
  if (const auto level = LevelManager::Instance())
    for (const StunnableBody& body : Alive(level->allBodies)) addPlace(body);
  for (const Ref<AudioSource>& source : Object::FindObjectsOfType<AudioSource>())
    add(source->pitch);
  return sum;
}

double MegabytesInUse() {
  // Large blocks are mapped on their own and don't show in uordblks, so hblkhd adds them.
  const auto info = mallinfo2();
  return static_cast<double>(info.uordblks + info.hblkhd) / 1e6;
}

constexpr std::ptrdiff_t kAllSeen = 24;  // levels; before them much is new to him, and stays

/// What is made of a mesh when it is first needed stays for later levels: its shape for bodies, and
/// its shards. Made for all at once, it can't be taken for something that levels leave behind.
void MakeAllThatStays() {
  for (const Ref<Object>& object : Resources::Loaded()) {
    const auto* top = dynamic_cast<const Transform*>(object.Get());
    if (!top || top->Parent()) continue;
    MeshCollider::Prepare(*top->gameObject);
    for (const auto& body : top->GetComponentsInChildren<DamageableBody>(true)) {
      const auto whole = body->rootTransform ? body->rootTransform : body->transform;
      for (const auto& shown : whole->GetComponentsInChildren<MeshRenderer>(true))
        if (shown->sharedMesh()) PiecesOf(*shown->sharedMesh());
    }
  }
}

/// Megabytes that each level leaves behind. How much is in use depends on the last level, so the
/// least of each half counts.
double Growth(const std::vector<double>& megabytes) {
  // Leaves at least 4 levels for each half; with fewer, nothing is said about growth.
  constexpr std::size_t kFewest = kAllSeen + 8;
  if (megabytes.size() < kFewest) return 0;
  const auto first = megabytes.begin() + kAllSeen;
  const auto middle = first + (megabytes.end() - first) / 2;
  // With 40 levels the halves are 24 to 31 and 32 to 39, counted from 0. If the least is 200 MB in
  // the first and 204 in the second, growth is 4 / 8 = 0.5 MB a level, the halves lying 8 levels
  // apart.
  return (*std::min_element(middle, megabytes.end()) - *std::min_element(first, middle)) /
         static_cast<double>(middle - first);
}

/// The parts of a great machine's fight: how often each came, and what it cost him.
class Parts {
 public:
  explicit Parts(const HealthComponent& player) : last_(player.health) {}

  void Watch(const EnemyBase* enemy, const HealthComponent& player) {
    const std::string now = enemy && enemy->CurrentPart() ? enemy->CurrentPart()->Name() : "none";
    // now_ starts empty, so the first part counts too. The frames none, A, A, none make "none" 2
    // and A 1.
    if (std::exchange(now_, now) != now) ++times_[now];
    const float before = std::exchange(last_, player.health);
    // Healing doesn't lower the cost. The loss goes to the part that runs when the frame is over.
    if (player.health < before) cost_[now] += before - player.health;
  }
  const std::string& Now() const { return now_; }
  std::string Describe() const {
    std::string text;
    for (const auto& [name, times] : times_) {
      const auto cost = cost_.find(name);
      text += Text(name, " ", times, "x -", cost == cost_.end() ? 0 : cost->second, "; ");
    }
    return text;
  }

 private:
  std::string now_;
  float last_;  ///< his health
  std::map<std::string, int> times_;
  std::map<std::string, float> cost_;  ///< hit points
};

static void Arm(const PlayerCharacter& player, const std::vector<Ref<WeaponItem>>& weapons) {
  // No weapons at all leaves his hands as they are; otherwise hands beyond the list are emptied.
  // With two weapons, hands 0 and 1 get them and 2 and 3 get nothing.
  for (int hand = 0; !weapons.empty() && hand < 4; ++hand)
    if (const auto slot = player.GetEquipSlot(hand))
      slot->Equip(hand < static_cast<int>(weapons.size()) ? weapons[hand] : nullptr);
}

static void TakeController(const TripPlan& plan, Wanderer& wanderer) {
  if (plan.controller) wanderer.Take(InputKit::Connect(ControllerKind::Joystick, "Controller"));
}

/// How long each frame takes.
class FrameTimes {
 public:
  explicit FrameTimes(const TripPlan& plan) : plan_(plan), dice_(plan.seed) {}

  float Next() {
    constexpr float kLong = 0.33f, kOften = 0.5f;  // seconds; times a second
    const float usual = 1 / plan_.rate;
    // The chance grows with the length of the usual frame, to give the same number of long ones a
    // second: at 60 frames it is 1/60 * 0.5 = 1/120 per frame, about one in two seconds. The dice
    // are seeded by the plan, so a trip stutters alike when repeated.
    return plan_.stutters && dice_.Range(0.f, 1.f) < usual * kOften ? kLong : usual;
  }

 private:
  const TripPlan& plan_;
  RandomStream dice_;
};

// Fills him up before the world steps and not after, so the watchers still see what the step cost
// him.
void HealIfDeathless(const TripPlan& plan) {
  if (const auto player = PlayerCharacter::Instance(); plan.deathless && player)
    player->damageHandler->health = player->damageHandler->maxHealth;
}

/// He who plays, and all who watch whatever he plays.
class Company {
 public:
  explicit Company(const TripPlan& plan) : wanderer(plan.seed, plan.clumsy), plan_(plan) {
    onlooker_.tells = plan.tells;
    TakeController(plan, wanderer);
    if (plan.flashes) flashes_.emplace();
    if (!plan.sound.empty()) recording_.emplace(plan.sound, plan.seed);
  }

  void Step(World& world);  ///< by a frame
  std::vector<Onlooker::Leap> Leaps() const;

  Wanderer wanderer;

 private:
  // Stays above times_ and album_, which are made from it in the order of declaration.
  const TripPlan& plan_;
  Onlooker onlooker_;
  FrameTimes times_{plan_};
  Album album_{plan_};
  std::optional<Flashes> flashes_;
  std::optional<Recording> recording_;
};

// The order matters: he acts before the step so that his input belongs to this frame, the picture
// is opened before it and saved after it, and the watchers look when it is done. The recording
// gets the same length of time as the world, or sound and game would drift apart.
void Company::Step(World& world) {
  wanderer.Act();
  album_.BeforeFrame();
  HealIfDeathless(plan_);
  const float time = times_.Next();
  world.Step(time);
  onlooker_.Watch();
  if (flashes_) flashes_->Watch();
  if (recording_) recording_->Listen(time);
  album_.AfterFrame();
}

std::vector<Onlooker::Leap> Company::Leaps() const {
  auto leaps = onlooker_.Leaps();
  if (!flashes_) return leaps;
  const auto more = flashes_->Leaps();
  leaps.insert(leaps.end(), more.begin(), more.end());
  return leaps;
}

/// Until either of them has fallen.
TripReport Duel(const TripPlan& plan) {
  TripReport report;
  World world;
  SceneManager::LoadSceneNow(plan.scene);
  if (!plan.language.empty()) Localizer::SetLanguage(plan.language);
  Random::InitState(plan.seed);
  // Gives the scene a moment to start; the player is used right after without a check for null.
  world.Run(0.2f);
  const auto player = PlayerCharacter::Instance();
  player->runMode = true;
  SaveManager::Instance()->profile.difficultyIndex = plan.difficulty;
  auto weapons = FindAll<WeaponItem>(plan.weapons);
  if (!plan.kit.empty()) {
    const auto kit = Find<ContentCatalog>(plan.kit);
    if (weapons.empty()) weapons = kit->startingItems;
    SaveManager::Run().items.clear();  // what the scene has given him
    player->AssignProfile(kit);
    player->SetupForMode(true, true);
  }
  // After the kit is set up, so that the weapons wished for are what he ends up holding.
  Arm(*player, weapons);
  const float begin = Time::time;
  const auto health = player->GetComponent<HealthComponent>();
  Parts parts(*health);
  Company company(plan);
  const auto level = LevelManager::Instance();
  const auto goesOn = [&] {
    // Game time ends it too; if that runs out with the level not cleared, the duel counts as lost.
    return player && !player->IsDead() && !level->levelCleared && Time::time - begin < plan.longest;
  };
  while (goesOn()) {
    company.Step(world);
    const auto& enemies = EnemyBase::LiveEnemies();
    const auto enemy = enemies.empty() ? nullptr : enemies.front();
    parts.Watch(enemy.Get(), *health);
    if (plan.tells && Time::frameCount % 300 == 0)
      std::printf("%4.0f s  %s %.0f, he %.1f  %s\n", Time::time - begin, parts.Now().c_str(),
                  enemy ? enemy->CurrentHealth() : 0, health->health,
                  company.wanderer.Describe().c_str());
  }
  report.won = level->levelCleared;
  report.lost = !report.won;
  report.seconds = Time::time - begin;
  report.leaps = company.Leaps();
  std::string text =
      Text(report.won ? "won" : "lost", " in ", Mathf::RoundToInt(report.seconds), " s, ");
  const auto& enemies = EnemyBase::LiveEnemies();
  if (!report.won && !enemies.empty())
    text += Text(Mathf::RoundToInt(enemies.front()->HealthFraction() * 100), " % left; ");
  text += parts.Describe();
  std::printf("duel seed %d %s aims %.1f aside\n", plan.seed, text.c_str(),
              company.wanderer.Clumsiness());
  // Comes last, since the lines above still read the living enemies and the company.
  Frame::Quit();
  return report;
}

/// A run that somebody plays.
class Journey {
 public:
  explicit Journey(const TripPlan& plan) : plan_(plan) { scorer_.tells = plan.tells; }

  bool GoesOn() const { return wanderer_.trouble.empty() && !IsDone(); }
  void Step(World& world);
  TripReport Report();

 private:
  int Levels() const { return wanderer_.levelsWon + wanderer_.levelsLost; }
  bool IsDone() const;
  void Watch();
  void KeepTrace();
  void NoteMilestones();

  // company_ and career_ are made from it, and wanderer_ refers into company_, so their order must
  // stay.
  const TripPlan& plan_;
  TripReport report_;
  Company company_{plan_};
  Wanderer& wanderer_ = company_.wanderer;
  Referee referee_;
  Scorer scorer_;
  Career career_{plan_.seed};

  float nextTrace_ = 0, levelBegin_ = 0;  ///< real time
  int levels_ = 0;                        ///< that were over in the last frame
  bool isAtBoard_ = false, isSettled_ = false;
};

/// He is done when he has been told how it went, or the next level is offered to him.
bool Journey::IsDone() const {
  constexpr float kRideHome = 40;  // seconds
  if (plan_.lives > 0) return career_.runs >= plan_.lives;
  if (Levels() < plan_.levels) return false;
  // levelBegin_ was set when the last level was over, so the time here is that of his way home. It
  // ends the trip if neither the board nor a result comes up.
  return wanderer_.atBoard || isSettled_ || Time::unscaledTime - levelBegin_ > kRideHome;
}

void Journey::Step(World& world) {
  company_.Step(world);
  Watch();
  KeepTrace();
  NoteMilestones();
}

void Journey::Watch() {
  referee_.Watch();
  // Purpose and prey have to be set before Look, which books this frame's quiet seconds and hunts
  // by them.
  scorer_.purpose = wanderer_.Purpose();
  scorer_.prey = wanderer_.Prey();
  scorer_.Look();
  if (plan_.lives > 0) career_.Look();
}

void Journey::KeepTrace() {
  if (Time::unscaledTime < nextTrace_) return;
  // Added to the planned time and not to now: while frames are shorter than a second, entry 12 of
  // the trace, counted from 0, is of the first frame at 12 s or later, whatever the frame rate.
  nextTrace_ += 1;
  report_.trace.push_back(Fingerprint());
  if (plan_.tells && report_.trace.size() % 5 == 0)
    std::printf("%4.0f s  %s\n", Time::unscaledTime, wanderer_.Describe().c_str());
}

void Journey::NoteMilestones() {
  if (!std::exchange(isAtBoard_, wanderer_.atBoard) && isAtBoard_) {
    // Runs just before the 24th measurement, so what it makes is in use before the ones Growth
    // compares, which begin with the 25th.
    if (std::ssize(report_.megabytes) == kAllSeen - 1) MakeAllThatStays();
    report_.megabytes.push_back(MegabytesInUse());
  }

  const auto result = RunEndSequence::Instance();
  // Noted once, when the result appears, while the level and its objectives are still there.
  if (!std::exchange(isSettled_, result && result->IsActive()) && isSettled_)
    for (const RunModifier& goal : LevelManager::Instance()->levelChoice->modifiers)
      report_.objectives.push_back(
          Text(goal.definition->Name(), goal.IsAchieved() ? " met" : " missed"));

  // The clock starts anew when a level is over, so plan.longest limits a single level and not the
  // trip. The trouble set below makes GoesOn() false.
  if (std::exchange(levels_, Levels()) != Levels()) levelBegin_ = Time::unscaledTime;
  if (Time::unscaledTime - levelBegin_ > plan_.longest)
    wanderer_.trouble = Text("No end after ", plan_.longest, " s: ", wanderer_.Describe());
}

// Reads from live objects, so it has to be called before the game quits. The report is moved out
// at the end, which leaves the journey without one: call it once.
TripReport Journey::Report() {
  report_.won = wanderer_.levelsWon;
  report_.lost = wanderer_.levelsLost;
  report_.seconds = Time::unscaledTime;
  report_.kit = SaveManager::Instance()->profile.lastCharacter;
  report_.bought = wanderer_.GetShopper().bought;
  report_.swapped = wanderer_.GetShopper().swapped;
  if (!wanderer_.trouble.empty()) report_.stuck = wanderer_.trouble + DescribeLevel();
  report_.faults = referee_.Faults();
  report_.leaps = company_.Leaps();
  report_.tally = scorer_.tally;
  report_.clumsiness = wanderer_.Clumsiness();
  report_.career = career_.tally;
  if (const std::string duel = scorer_.DescribeDuel(); !duel.empty())
    std::printf("duel seed %d: %s, %s\n", plan_.seed, report_.won ? "won" : "lost", duel.c_str());
  return std::move(report_);
}

/// What went wrong without stopping him.
void AddFaults(TripReport& report, const LogCapture& log) {
  constexpr double kMostGrowth = 0.3;
  if (const double growth = Growth(report.megabytes); growth > kMostGrowth)
    report.faults.push_back(Text("Each level leaves ", growth, " MB in use"));
  for (const LogLine& line : log.Lines()) {
    // Looks at what has been added so far, so a warning that was logged 50 times is listed once.
    const bool isKnown = std::count(report.faults.begin(), report.faults.end(), line.text);
    if (line.level != LogLevel::Info && !isKnown) report.faults.push_back(line.text);
  }
}

}  // namespace

TripReport Travel(const TripPlan& plan) {
  if (!plan.scene.empty()) return Duel(plan);
  TripReport report;
  // Outlives the World below, so what is logged while that is taken down is captured too.
  LogCapture log;
  {
    World world;
    // A folder for each seed keeps trips with other seeds from sharing saves; it is set before the
    // run scene loads.
    if (!plan.data.empty()) Application::SetPersistentDataPath(Text(plan.data, "/", plan.seed));
    FeatureSettings::Instance()->skipsIntroduction =
        plan.lives == 0 || plan.runs > 0;  // else all is new to him
    SceneManager::LoadSceneNow("run");
    if (!plan.language.empty()) Localizer::SetLanguage(plan.language);
    try {
      Prepare(plan);
    } catch (const std::invalid_argument&) {
      for (const LogLine& line : log.Lines())  // why something can't be read
        if (line.level == LogLevel::Error) std::fprintf(stderr, "%s\n", line.text.c_str());
      // Thrown on after the reasons are printed, so the caller still learns that the plan can't be
      // played.
      throw;
    }

    Journey journey(plan);
    while (journey.GoesOn()) journey.Step(world);
    report = journey.Report();
    Frame::Quit();  // or the last machine to go would win the level
    // Waits for saves that are still being written before the World goes.
    BackgroundWorker::FinishWrites();
  }
  AddFaults(report, log);
  return report;
}

}  // namespace halvorn
