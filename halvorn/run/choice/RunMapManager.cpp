/*
 * Builds the map of a run and switches the scenes of its levels. Start brings the saved run into
 * order, builds the map and loads the base scene; once that has arrived, OnSceneLoaded goes on
 * with the requested level or the one already chosen. BuildRunMap takes the floors from bottom to
 * top and draws offers for those reached that have none yet. The rollers behind the nodes belong
 * to choices_, and selectedChoice tells which level scene is wanted. AdvanceFloor closes a level
 * and either builds the map anew or leaves a finished segment for the next Start.
 */
#include "halvorn/run/choice/RunMapManager.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/graphics/shapes/MeshRenderer.h"
#include "engine/graphics/surfaces/Palette.h"
#include "engine/scene/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"
#include "halvorn/hud/captions/PresentationSequencer.h"
#include "halvorn/lighting/screen/FadingPicture.h"
#include "halvorn/menus/SceneLoader.h"
#include "halvorn/menus/pages/RunStartPage.h"
#include "halvorn/menus/results/RunEndSequence.h"
#include "halvorn/menus/results/RunResultsPresenter.h"
#include "halvorn/menus/station/PlayerStartAnchor.h"
#include "halvorn/platform/CheatCommands.h"
#include "halvorn/platform/saves/SaveManager.h"
#include "halvorn/platform/texts/Localizer.h"
#include "halvorn/player/PlayerCharacter.h"
#include "halvorn/run/RunInventory.h"
#include "halvorn/run/choice/ContentRollSettings.h"
#include "halvorn/run/choice/ContentRoller.h"
#include "halvorn/run/choice/FloorDefinition.h"
#include "halvorn/run/choice/RewardItemView.h"
#include "halvorn/run/level/ContentCheck.h"
#include "halvorn/run/level/LevelManager.h"
#include "halvorn/start/PopupRequestQueue.h"
#include "halvorn/util/SharedHelpers.h"

namespace halvorn {

RECORD(TimedCurve, curve, duration)
RECORD(LayoutIcon, kind, sprite)
DESCRIBE(RunMapManager,
         FIELDS(levelManagerPrefab, mapRoot, pathStart, nodePrefab, pathLinkPrefab, floorArc,
                nodeRotationRange, haloShow, haloHide, haloScale, layoutIcons))

constexpr int kChoices = 3;
// ContentOf knows it by its address, so it must be passed itself; a copy would count as a drawn
// entry.
static const RunMapEntry kNotDrawn;  ///< no damaged record is taken for it
constexpr float kLargeNode = 1.7f, kSmallNode = 0.8f;
constexpr float kColumnGap = 3.25f;
constexpr float kCurtainTime = 0.25f;  ///< seconds until the last level may vanish
constexpr float kColoursTime = 0.2f;   ///< seconds in which the lift takes on those of the level

/// How much room the nodes of a floor take on the map; deeper floors have larger ones.
struct NodeSpacing {
  int beyondDepth;
  float before, betweenRows, aside;
};
// Searched from the front, so the deepest limit comes first and the last one catches the rest.
// Depth 6 takes the first, depths 3 to 5 the second, depth 2 and less the third.
constexpr NodeSpacing kSpacings[] = {{5, 2.5f, 3.6f, 0}, {2, 1.3f, 3.3f, 0.6f}, {-99, 0, 3.3f, 0}};

static const NodeSpacing& SpacingOf(const FloorDefinition& floor) {
  return *std::find_if(std::begin(kSpacings), std::end(kSpacings),
                       [&](const NodeSpacing& it) { return floor.depth > it.beyondDepth; });
}

static RunRecord& Run() {
  RunRecord* run = SaveManager::CurrentRun();
  if (!run) throw MissingReference("There is no run without a SaveManager");
  return *run;
}

void RunMapManager::Awake() {
  SingletonBehaviour::Awake();
  CheckContent();
  // Must come before LevelManager::Instance() is used below.
  Instantiate(levelManagerPrefab);
  // Cleared as it is read, so that one request from the start page is not carried out twice.
  // LoadRequestedLevel takes it up when the base scene is there.
  if (!std::exchange(*RunStartPage::isPending, false)) return;
  const auto request = gameObject->AddComponent<PopupRequestQueue>();
  request->content = *RunStartPage::chosenPlace;
  request->floorDefinition = *RunStartPage::chosenFloor;
  LevelManager::Instance()->holdPlayer = true;
}

void RunMapManager::Start() {
  RunRecord& run = Run();
  // Whoever left before the lift could bring him on finds what it would have brought him to.
  if (run.runOver) SaveManager::Instance()->StartNewRun();
  // AdvanceFloor has only marked the segment as complete; the new one has to begin before its map
  // is built.
  if (run.segmentComplete) run.BeginSegment();
  // What he took in a level that he has left lies there again.
  if (!run.itemsBefore.empty()) run.items = std::exchange(run.itemsBefore, {});
  run.newestDiscovery = {};  // or the next level's end would tell of it
  // A seed of 0 stands for none. The map needs one, as its draws start from it.
  if (run.seed == 0) run.NewSeed();
  Log::Info(Text("The seed of this run is ", run.seed));
  BuildRunMap();
  // Needs the columns that BuildRunMap has just filled.
  if (PresentationSequencer::IsSpecialLevelKind()) run.columns.back().selectedIndex = 0;
  Localizer::LanguageChanged.AddListener(Bind<&RunMapManager::WriteObjectives>(this));
  PlayerCharacter::ReturnedToBase.AddListener(Bind<&RunMapManager::UseFirstColours>(this));
  // The listeners come before the load, or the arrival of the base scene could be missed.
  SceneManager::sceneLoaded->Add(Bind<&RunMapManager::OnSceneLoaded>(this));
  SceneManager::sceneUnloaded->Add(Bind<&RunMapManager::OnSceneUnloaded>(this));
  SceneManager::LoadScene(kBaseScene, LoadSceneMode::Additive);
}

// ---- The map -----------------------------------------------------------------------------------

void RunMapManager::BuildRunMap() {
  RunRecord& run = Run();
  // Sets the draws on the run's own seed, whatever has used Random before.
  Random::InitState(run.seed);
  for (const auto& column : nodeViews_)
    for (RewardItemView& view : Alive(column)) Destroy(view.gameObject);
  nodeViews_.clear();
  for (GameObject& arc : Alive(floorArcs_)) Destroy(&arc);
  floorArcs_.clear();
  // Destroys the rollers of the old nodes. The selected one stays, since the level that is loaded
  // or played still refers to it.
  std::erase_if(choices_, [&](const auto& choice) {
    return Ref<ContentRoller>(choice.get()) != selectedChoice;
  });
  // Set before SegmentFloors and ContentOf, which both go by it.
  if (PresentationSequencer::IsSpecialLevelKind()) run.extraFirstFloor = true;

  const auto floors = SegmentFloors(run);
  float height = 0;
  for (int column = 0; column < run.SegmentLength(); ++column) {
    FloorDefinition& floor = *floors.at(column);
    // The room before a floor depends on its depth, the gap after it does not. Floors of depth 1,
    // 2 and 3 lie at 0, 3.25 and 7.8, the last being 6.5 and its 1.3 before.
    height += SpacingOf(floor).before;
    BuildColumn(run, column, floor, height);
    DrawArc(height);
    height += kColumnGap;
  }
  DrawVisitedPath();
}

std::vector<Ref<FloorDefinition>> RunMapManager::SegmentFloors(const RunRecord& run) {
  const auto settings = ContentRollSettings::Instance();
  std::vector<Ref<FloorDefinition>> floors;
  if (run.SegmentNumber() <= 1) {
    floors = settings->floorDefinitions;
    // The list is a copy, so the settings keep theirs without the extra floor.
    if (run.extraFirstFloor) floors.insert(floors.begin(), settings->singleChoiceFloor);
    // One whose file can't be read has told so, and is missing.
    while (std::ssize(floors) < run.SegmentLength())
      floors.push_back(MakeFloorDefinition(static_cast<int>(floors.size()) + 1, false));
    return floors;
  }
  // Later segments have no list of their own: their floors are made from one pattern, and the
  // third, fifth and sixth get their lead from the pool.
  for (int i = 0; i < run.SegmentLength(); ++i)
    floors.push_back(MakeFloorDefinition(run.SegmentStartFloor() + i, i == 2 || i == 4 || i == 5));
  return floors;
}

Ref<FloorDefinition> RunMapManager::MakeFloorDefinition(int depth, bool lead) {
  // Limited before the lookup, so all floors beyond the limit share one definition for each value
  // of lead.
  depth = std::min(depth, *CheatCommands::maxChoiceSize);
  // A reference into the cache: what is assigned to it below is found by the next call with the
  // same depth and lead.
  Ref<FloorDefinition>& floor = madeFloors_[{depth, lead}];
  if (floor) return floor;
  const auto original = ContentRollSettings::Instance()->laterFloor;
  floor = original ? Instantiate(original) : Ref<FloorDefinition>(new FloorDefinition);
  floor->SetName(Text("Floor ", depth));
  floor->depth = depth;
  floor->leadFromPool = lead;
  if (!original) return floor;
  floor->ScaleFrom(*original);
  floor->ScaleNested(*original);
  return floor;
}

void RunMapManager::BuildColumn(RunRecord& run, int column, FloorDefinition& floor, float height) {
  const int number = run.SegmentStartFloor() + column;
  const bool isReached = run.floor >= number;
  // One new column is enough, because BuildRunMap goes through them in order and the earlier ones
  // exist by now.
  if (isReached && column >= std::ssize(run.columns)) run.columns.emplace_back();
  // A column with entries is left alone, so a run that is taken up again offers what it did
  // before.
  if (isReached && run.columns[column].entries.empty())
    run.columns[column] = DrawColumn(run, column, floor);
  // A floor that lies behind him needs a chosen node, or the path would end there.
  if (isReached && number < run.floor && run.columns[column].selectedIndex < 0)
    run.columns[column].selectedIndex = 0;

  const bool isSingle = &floor == ContentRollSettings::Instance()->singleChoiceFloor.Get();
  // A floor still ahead shows bare nodes, without a choice, in the number it is going to have.
  const int rows =
      isReached ? static_cast<int>(run.columns[column].entries.size()) : (isSingle ? 1 : kChoices);
  const NodeSpacing& spacing = SpacingOf(floor);
  // The first node stands furthest out, and the others follow in steps of betweenRows. Three nodes
  // at depth 3 stand at 3.9, 0.6 and -2.7; a single one stands at 0.6.
  float aside = spacing.aside + (rows > 1 ? spacing.betweenRows : 0);
  auto& views = nodeViews_.emplace_back();
  for (int row = 0; row < rows; ++row) {
    const auto view = PlaceNode({aside, height, 0}, column, row);
    if (isReached) {
      RunMapEntry& entry = run.columns[column].entries[row];
      // The choice is set before ApplyChoice and Place, which take colour, badge, size and icon
      // from it.
      view->choice = Keep(std::make_unique<ContentRoller>(entry.seed, number, &floor,
                                                          ContentOf(run, column, entry)));
      view->choice->KeepOffer(entry);
      view->ApplyChoice();
    }
    view->Place(number, kLargeNode, kSmallNode);
    if (isReached && number == run.floor && run.columns[column].selectedIndex == row)
      view->ShowNow();  // the board is built anew, and he has chosen before
    views.push_back(view);
    aside -= spacing.betweenRows;
  }
  const auto heightOf = [](const auto& view) { return view->transform->LocalPosition().y; };
  // There is at least one view here: a drawn column has one entry or more, and a floor ahead has
  // one or three rows. The heights differ by the random shift in PlaceNode, and FadeAtRim uses the
  // difference to fade the floor as one.
  const float highest = heightOf(std::ranges::max(views, {}, heightOf));
  for (const auto& view : views) view->belowHighest = highest - heightOf(view);
}

void RunMapManager::DrawArc(float height) {
  if (!floorArc) return;
  constexpr float kAbove = 1.8f;  // of the middle of its nodes, so that it shows between them
  const auto arc = Instantiate(floorArc, Ref(floorArc->transform->Parent()));
  const auto place = RectTransform::Of(*arc);
  // Divided by the scale, because the size is set in the arc's own units. From a place at y -10
  // with scale 0.01, a floor at height 3.2 gives (3.2 + 1.8 + 10) / 0.01 = 1500.
  const float radius = (height + kAbove - place->AnchoredPosition().y) / place->LocalScale().x;
  place->SetSize(Vector2::One * (2 * radius));
  // Half the side as corner radius makes the square a circle.
  arc->cornerRadius = radius;
  arc->gameObject->SetActive(true);
  floorArcs_.push_back(arc->gameObject);
}

/// Where he may come again once he has seen the rest: not where he has just been, nor to the same
/// place on each way.
static std::vector<Ref<RewardDefinition>> OthersThan(const RunMapColumn& drawn,
                                                     const RunRecord& run) {
  // A copy, since entries are struck from it and the pool itself has to stay whole.
  std::vector<Ref<RewardDefinition>> others = ContentRollSettings::Instance()->contentPool;
  std::erase_if(others, [&](const Ref<RewardDefinition>& content) {
    const std::string& id = content->Id();
    return (!run.visitedLevelIds.empty() && id == run.visitedLevelIds.back()) ||
           std::ranges::any_of(drawn.entries, [&](const auto& it) { return it.levelId == id; });
  });
  // A small pool may have nothing left after this; then repeats are allowed, rather than giving
  // the caller an empty bag.
  return others.empty() ? ContentRollSettings::Instance()->contentPool : others;
}

RunMapColumn RunMapManager::DrawColumn(const RunRecord& run, int column,
                                       const FloorDefinition& floor) const {
  const auto settings = ContentRollSettings::Instance();
  const auto& visited = run.visitedLevelIds;
  // Holds the places not yet visited. Each one drawn is taken out, so the ways of a floor differ
  // as long as the bag lasts.
  std::vector<Ref<RewardDefinition>> bag = settings->contentPool;
  std::erase_if(bag, [&](const Ref<RewardDefinition>& content) {
    return std::find(visited.begin(), visited.end(), content->Id()) != visited.end();
  });

  RunMapColumn drawn;
  // Each choice has one of its own, or the next floor would offer what this one did.
  int seed = run.seed + kChoices * (run.SegmentStartFloor() + column);
  const int rows = &floor == settings->singleChoiceFloor.Get() ? 1 : kChoices;
  for (int row = 0; row < rows; ++row) {
    // Floors with fixed content take a seed from the list instead, so theirs don't follow from the
    // run's number.
    seed = floor.fixedContent ? SharedHelpers::RandomElement(settings->seedList) : seed + 1;
    // Answers only for the extra first floor and the last one. On a last floor with several rows
    // they all lead to the same place, with different seeds.
    Ref<RewardDefinition> content = ContentOf(run, column, kNotDrawn);
    if (!content) {
      if (bag.empty()) bag = OthersThan(drawn, run);
      content = SharedHelpers::TakeRandomElement(bag);
    }
    drawn.entries.push_back({seed, content->Id()});
  }
  return drawn;
}

/// The content that is meant; for an entry that isn't drawn yet only where there is no choice.
Ref<RewardDefinition> RunMapManager::ContentOf(const RunRecord& run, int column,
                                               const RunMapEntry& entry) const {
  const auto settings = ContentRollSettings::Instance();
  // The fixed places go before the recorded id, so a first or last floor follows the settings even
  // if its entry names another.
  if (column == 0 && run.extraFirstFloor) return settings->firstContent;
  if (column == run.SegmentLength() - 1) return settings->lastContent;
  if (&entry == &kNotDrawn) return {};
  const auto& pool = settings->contentPool;
  for (const Ref<RewardDefinition>& content : pool)
    if (content->Id() == entry.levelId) return content;
  Log::Warning(Text("There is no level ", entry.levelId, " any more; another takes its place"));
  // Chosen by the seed and not at random, so the same entry finds the same substitute each time
  // while the pool is unchanged.
  return pool.at(entry.seed % pool.size());
}

Ref<RewardItemView> RunMapManager::PlaceNode(Vector3 position, int column, int row) const {
  const auto view = Instantiate(nodePrefab, mapRoot);
  position.x += Random::Range(-0.15f, 0.15f);  // more, and the largest would overlap
  position.y += Random::Range(-0.5f, 0.5f);
  view->transform->SetLocalPosition(position);
  view->transform->SetLocalRotation(
      Quaternion::Euler({0, 0, Random::Range(0.f, nodeRotationRange)}));
  view->gameObject->SetName(Text("Node ", column, ".", row));
  return view;
}

void RunMapManager::NoteOffer() {
  if (RunRecord& run = Run(); run.HasSelectedLevel()) {
    RunMapColumn& floor = *run.CurrentFloorChoice();
    RunMapEntry& entry = floor.entries[floor.selectedIndex];
    // Keeps only the seed and the place, so that nothing of an earlier offer is left in the record
    // when KeepOffer gets it.
    entry = {entry.seed, entry.levelId};
    selectedChoice->KeepOffer(entry);
  }
  WriteObjectives();
}

/// As they are by now, and in the language that the player has chosen.
void RunMapManager::WriteObjectives() {
  // The texts are written first; the boards that translate themselves afterwards may show them.
  for (const auto& choice : choices_)
    for (RunModifier& objective : choice->modifiers)
      objective.definition->Write(objective, *choice);
  if (const auto board = RunResultsPresenter::Instance()) board->Translate();
  if (const auto result = RunEndSequence::Instance()) result->Translate();
}

Ref<ContentRoller> RunMapManager::Keep(std::unique_ptr<ContentRoller> choice) {
  // The roller belongs to choices_ and the returned reference doesn't keep it alive: unless it is
  // selected, it goes with the next BuildRunMap. As it is held by pointer, it stays in place when
  // the list grows.
  return choices_.emplace_back(std::move(choice)).get();
}

void RunMapManager::DrawVisitedPath() {
  constexpr Vector3 kFootOfNode{0, -0.75f, 0};
  constexpr float kWidth = 0.1f;
  for (GameObject& link : Alive(pathLinks_)) Destroy(&link);
  pathLinks_.clear();
  if (PresentationSequencer::IsSpecialLevelKind()) return;

  Vector3 previous = pathStart;
  // Ends at the first column without a chosen node, so the path has no gaps.
  for (int column = 0; const Ref<RewardItemView> node = ChosenNode(column); ++column) {
    const auto link = Instantiate(pathLinkPrefab, mapRoot);
    pathLinks_.push_back(link->gameObject);
    const Vector3 place = node->transform->LocalPosition() + kFootOfNode;
    const Vector3 back = previous - place;
    link->SetSiblingIndex(0);  // the nodes cover it
    link->SetLocalPosition(place);
    // Turns the link's upward axis towards the previous place, hence the 90 degrees. If that lies
    // straight below, atan2 gives -90 and the link is turned by -180.
    link->SetLocalRotation(
        Quaternion::Euler({0, 0, std::atan2(back.y, back.x) * Mathf::kRad2Deg - 90}));
    link->SetLocalScale(Vector3::One * RewardItemView::kUnit);
    // Undoes the scale set above: a way of length 3 gets a size of 300 at scale 0.01.
    link->SetSize(Vector2(kWidth, back.Magnitude()) / RewardItemView::kUnit);
    previous = place;
  }
}

const std::vector<Ref<RewardItemView>>& RunMapManager::CurrentColumnNodes() const {
  // Lets the method return a reference even where there is no such column.
  static const std::vector<Ref<RewardItemView>> none;
  const int column = Run().IndexInSegment();
  const bool isThere = column >= 0 && column < static_cast<int>(nodeViews_.size());
  return isThere ? nodeViews_[column] : none;
}

Ref<RewardItemView> RunMapManager::ChosenNode(int column) const {
  const auto& columns = Run().columns;
  // The two lists differ in length: floors ahead have nodes but no record yet, and before the map
  // is built there are no nodes at all.
  if (column < 0 || column >= static_cast<int>(std::min(columns.size(), nodeViews_.size())))
    return {};
  const int row = columns[column].selectedIndex;
  const auto& views = nodeViews_[column];
  return row >= 0 && row < static_cast<int>(views.size()) ? views[row] : Ref<RewardItemView>();
}

Ref<RewardItemView> RunMapManager::SelectedNode() const {
  return ChosenNode(Run().IndexInSegment());
}

// ---- Scenes ------------------------------------------------------------------------------------

/// Those of a level end with it; the white in which he comes back hides the change. A place keeps
/// its own on the map, though it is one that the key exchanges.
void RunMapManager::UseColours(std::string_view paletteKey, Ref<Object> user) {
  // The key comes first, as ShowColour then gives the nodes the colours of their places again.
  Palette::UseKey(paletteKey, user);
  for (const auto& column : nodeViews_)
    for (RewardItemView& view : Alive(column))
      if (view.choice) view.ShowColour();
}

void RunMapManager::OnSceneLoaded(Ref<Scene> scene, LoadSceneMode) {
  if (scene->name == kBaseScene) {
    baseScene = scene;
    // When the base scene comes back after UnloadBaseScene, only the reference is renewed; the
    // level is not chosen and loaded a second time.
    if (std::exchange(firstBaseLoadDone_, true)) return;
    return PopupRequestQueue::Exists() ? LoadRequestedLevel() : LoadFirstLevel();
  }
  // Passes over scenes that aren't wanted, such as one that arrives after the choice has changed.
  if (!selectedChoice || scene->name != selectedChoice->content->SceneName()) return;
  levelScene = scene;
  levelLoading = false;
  if (baseScene) LevelManager::Instance()->BeginLevel();
}

/// Goes on where the player has left his run, or lets him choose first.
void RunMapManager::LoadFirstLevel() {
  const auto anchor = PlayerStartAnchor::Instance();
  const bool isChosen = Run().HasSelectedLevel();
  if (isChosen && !PresentationSequencer::IsSpecialLevelKind())
    LevelManager::Instance()->holdPlayer = true;
  else if (anchor)
    anchor->HoldPlayer();
  if (isChosen) LoadSelectedLevel();
  if (const auto board = RunResultsPresenter::Instance()) board->PlaceForMode();
}

void RunMapManager::LoadRequestedLevel() {
  const auto request = PopupRequestQueue::Instance();
  Ref<FloorDefinition> floor = request->floorDefinition;
  const auto& usual = ContentRollSettings::Instance()->floorDefinitions;
  // Here the depth is an index from 0, and a negative one counts as 0. With five usual floors, 4
  // takes the last of them and 5 has one made.
  if (!floor)
    floor = request->depth < static_cast<int>(usual.size())
                ? usual[std::max(request->depth, 0)]
                : MakeFloorDefinition(request->depth, request->lead);
  if (!request->content) return Log::Error("A level is asked for, but not which", request.Get());

  // The request's seed goes before the one from the cheat commands; 0 means none in both.
  int seed = request->seed ? request->seed : *CheatCommands::startChoiceValue;
  if (!seed) {
    // BuildRunMap has set Random by the run's seed, so without the clock the same run would lead
    // to the same draw.
    Random::InitState(Random::ClockSeed());
    seed = Random::Range(1, 10000);
  }
  const Ref<ContentRoller> choice =
      Keep(std::make_unique<ContentRoller>(seed, floor->depth, floor, request->content));
  for (RunModifier& wish : choice->modifiers) wish.reward = 0;  // only a run pays for them
  Run().seed = seed;  // is told, and leads to this level again
  LoadLevelForChoice(choice);
}

void RunMapManager::LoadLevelForChoice(Ref<ContentRoller> choice) {
  // An empty choice is allowed: it unloads the level that stands and loads no other.
  selectedChoice = choice;
  if (choice) Log::Info(Text("Loading the level of ", choice->floorDefinition->Name()));
  // The scene is there already, so it is not loaded again; the level only begins, if it hasn't and
  // the base scene is present.
  if (choice && levelScene && levelScene->name == choice->content->SceneName()) {
    const auto level = LevelManager::Instance();
    // A new player's first level stands before he is brought to it.
    if (baseScene && !level->HasBegun()) level->BeginLevel();
    return;
  }
  const auto loader = SceneLoader::Instance();
  if (loader && !loader->isLoading) loader->LoadWithoutFirstElement();
  levelLoading = bool(choice);
  StartCoroutine(SwitchLevelScene());
}

Routine RunMapManager::SwitchLevelScene() {
  if (levelScene) SceneManager::UnloadSceneAsync(levelScene);
  // Emptied so that the check after the wait can tell whether the new scene has arrived.
  levelScene = nullptr;
  if (!selectedChoice) co_return;
  // Compared before UseColours, which makes the two keys equal.
  if (selectedChoice->content->paletteKey != Palette::Key()) FadingPicture::Begin(kColoursTime);
  UseColours(selectedChoice->content->paletteKey, this);
  // A copy, because selectedChoice may change during the waits; the check below then finds another
  // name and gives up.
  const std::string name = selectedChoice->content->SceneName();
  co_await RealSeconds(kCurtainTime);
  SceneManager::LoadScene(name, LoadSceneMode::Additive);
  // Leaves the scene two frames to report itself through OnSceneLoaded before an empty one is put
  // in its place.
  for (int frame = 0; frame < 2; ++frame) co_await NextFrame();
  if (levelScene || !selectedChoice || selectedChoice->content->SceneName() != name) co_return;
  // The log has told what is wrong with its file: the level stands without an air of its own.
  const Ref<Scene> empty = &Scene::Open(name);
  empty->isLoaded = true;
  // Called by hand, so that the level begins on the same way as with a loaded scene.
  OnSceneLoaded(empty, LoadSceneMode::Additive);
}

void RunMapManager::LoadSelectedLevel() {
  const auto node = SelectedNode();
  LoadLevelForChoice(node ? node->choice : Ref<ContentRoller>());
}

void RunMapManager::UnloadBaseScene() {
  // Tells OnSceneUnloaded that this unloading is meant to be followed by a fresh load.
  baseReloadPending_ = true;
  SceneManager::SetActiveScene(gameObject->GetScene());
  SceneManager::UnloadSceneAsync(baseScene);
  // While it is empty, a level scene that arrives is noted but its level doesn't begin.
  baseScene = nullptr;
}

void RunMapManager::OnSceneUnloaded(Ref<Scene> scene) {
  // The name is tested first, so the end of a level scene doesn't use up the flag.
  if (scene->name != kBaseScene || !std::exchange(baseReloadPending_, false)) return;
  Instantiate(levelManagerPrefab);
  SceneManager::LoadScene(kBaseScene, LoadSceneMode::Additive);
}

void RunMapManager::AdvanceFloor() {
  RunRecord& run = Run();
  const auto& pool = ContentRollSettings::Instance()->contentPool;
  // Places outside the pool are not noted, since the list only serves to keep DrawColumn from
  // offering a place again.
  if (std::find(pool.begin(), pool.end(), selectedChoice->content) != pool.end())
    run.visitedLevelIds.push_back(selectedChoice->content->Id());
  run.startYaw = 0;
  ++run.floor;
  run.lowestDifficulty =
      std::min(run.lowestDifficulty, SaveManager::Instance()->profile.difficultyIndex);
  run.floorCaptionShown = false;
  // The floor has been raised already, so index 0 means that the level just left was the last of
  // its segment.
  if (run.IndexInSegment() == 0) {
    run.segmentComplete = true;
    if (const auto inventory = RunInventory::Instance()) inventory->CountRunWon();
  }
  // A finished segment keeps its old map; Start begins the next one and builds for it.
  if (!run.segmentComplete) BuildRunMap();
}

}  // namespace halvorn
