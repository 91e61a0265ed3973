// Lets somebody made of code play whole runs, seed after seed, and tells where he had trouble.

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <sstream>
#include <stdexcept>
#include <variant>

#include "engine/base/Text.h"
#include "tests/playtest/Restless.h"
#include "tests/playtest/Trip.h"

using namespace halvorn;

namespace {

// The program starts a copy of itself for each seed, at most `--jobs` at a time, and gathers what
// the copies print. Parse splits the command line into what the parent keeps and the words it
// hands on; Start adds `--only`, which makes main play one run itself. The copy prints lines that
// begin with a key word, and Read files them by that word in Run::lines, so writer and reader must
// change together. PlayAll then calls Results::Take and Print for that run, and prints the totals
// at the end. The parent's exit status is 0 without trouble, 1 with trouble and 2 after an
// exception.
constexpr const char* kHelp =
    R"(Plays whole runs by itself, each in a process of its own, and reports trouble.

  --seeds 1-50              which runs; also 3,7,12
  --floor 1                 where they begin
  --levels 2                how many levels are played, won or lost
  --lives 20                whole runs in their place, with all that he earns, unlocks and buys;
                            tells of each as it ends
  --jobs 4                  runs at a time
  --twice                   plays each run twice: the same inputs must give the same run
  --machine FILE            only these machines, such as enemies/gunner/gunner; may be repeated,
  --weapon FILE             as may the next ones: weapons in his hands from the start,
  --item FILE               what the levels are about,
  --objective FILE          what they ask for
  --level levels/kiln       this kind of level
  --level-seed 7            and this one of them, as trouble names it
  --seen Press              with other rooms than this one, which he knows; may be repeated
  --kit characters/Bulwark  who goes; with the Steeplejack he fights from the air
  --runs 6                  how many he has behind him: he chooses who to be, and has more things
  --beaten 2                how often he has beaten each great machine
  --coins 400               what he can spend
  --difficulty 2            0 is calm, 1 even, 2 harsh
  --clumsy                  he sees late, aims aside, hesitates, forgets to dash, walks into
                            things and reads nothing
  --deathless               he heals at once, to see levels to their end
  --scene great/duel        one fight in a scene, in the place of a run
  --controller              he plays with a controller
  --rate 144                frames a second, else 60
  --stutters                every other second a frame takes 0.3 s, as on a busy computer
  --restless                whole evenings from the menu on, of somebody who presses anything
                            whenever something changes; tells what kept him from the next level
  --damaged                 the same with some floors behind him, and his profile is damaged
                            before each start
  --tell                    says every five seconds where he is and what he is after, and who hits
                            him from where
  --pictures FOLDER         a picture every few seconds; --every 2.5 says how often,
                            --size 1280x720 how large
  --flashes                 draws each frame, slowly, and tells under "what leaps" whether the
                            picture flashes as often as can bring on a seizure; no pictures then
  --sound FOLDER            keeps what he hears there, and when each event began
  --data FOLDER             keeps his profile there, for `./play --data FOLDER/SEED` to go on with
  --language German         what the game speaks
)";

// Reads numbers and ranges between commas: "1-3,7" is cut into "1-3" and "7" and gives 1, 2, 3, 7.
// Order and duplicates are kept, and a seed named twice is played twice and compared as with
// `--twice`. A range that runs backwards, such as "5-3", adds nothing; a part that is empty or no
// number makes std::stoi throw, which main reports.
std::vector<int> ParseSeeds(const std::string& text) {
  std::vector<int> seeds;
  for (std::size_t at = 0; at < text.size();) {
    // Without another comma find gives npos, which the minimum turns into the end of the text;
    // `at` then lands one past it and the loop ends.
    std::size_t end = std::min(text.find(',', at), text.size());
    const std::string part = text.substr(at, end - at);
    const std::size_t dash = part.find('-');
    // std::stoi stops at the first character that is no digit, so "12-15" gives 12 here without
    // cutting the dash off.
    const int first = std::stoi(part);
    const int last = dash == part.npos ? first : std::stoi(part.substr(dash + 1));
    for (int seed = first; seed <= last; ++seed) seeds.push_back(seed);
    at = end + 1;
  }
  return seeds;
}

// The parent uses all of this, the plan too, since Results::Print looks up the wished objectives
// in it. A process that plays one run fills its own copy by parsing the words in `passed` again.
struct Options {
  TripPlan plan;
  std::vector<int> seeds = ParseSeeds("1-20");
  int jobs = 4;
  bool twice = false;
  bool isRestless = false, isDamaged = false;
  bool isOneRun = false;            ///< this process plays it itself
  std::vector<std::string> passed;  ///< to the process of each run
};

// One overload for each type an option can fill; std::visit in Parse picks it by the type of the
// place. A flag has no value, so this one is handed the option's own name and ignores it.
void Take(const std::string&, bool& place) { place = true; }
void Take(const std::string& value, int& place) { place = std::stoi(value); }
void Take(const std::string& value, float& place) { place = std::stof(value); }
void Take(const std::string& value, std::string& place) { place = value; }
// For "1280x720" the first std::stoi stops at the x and gives 1280, the second begins behind it
// and gives 720. Without an x, npos + 1 wraps to 0 and the whole text is read twice, so "720"
// means 720 by 720.
void Take(const std::string& value, Vector2Int& place) {
  place = {std::stoi(value), std::stoi(value.substr(value.find('x') + 1))};
}
// A list of seeds replaces the one before, the default too, while the overload for words below
// adds to its list; that is why `--machine` may be repeated and the last `--seeds` wins.
void Take(const std::string& value, std::vector<int>& place) { place = ParseSeeds(value); }
void Take(const std::string& value, std::vector<std::string>& place) { place.push_back(value); }

// Looks each option up in two tables of pointers into `options`, which serve only while this
// method runs. A new option needs a line in one of them, and an overload of Take if its type is
// new.
Options Parse(int count, char** arguments) {
  Options options;
  TripPlan& plan = options.plan;
  using Place = std::variant<bool*, int*, float*, std::string*, Vector2Int*, std::vector<int>*,
                             std::vector<std::string>*>;
  // Options in this table stay with the parent. `--only` is here because Start writes it for each
  // run itself, with that run's seed.
  const std::map<std::string, Place> forAllRuns = {{"--seeds", &options.seeds},
                                                   {"--jobs", &options.jobs},
                                                   {"--twice", &options.twice},
                                                   {"--only", &plan.seed}};
  // Options in this table are stored here and also handed on, name and value, to the process of
  // each run.
  const std::map<std::string, Place> forEachRun = {{"--floor", &plan.floor},
                                                   {"--levels", &plan.levels},
                                                   {"--lives", &plan.lives},
                                                   {"--machine", &plan.machines},
                                                   {"--weapon", &plan.weapons},
                                                   {"--item", &plan.items},
                                                   {"--objective", &plan.objectives},
                                                   {"--level", &plan.level},
                                                   {"--level-seed", &plan.levelSeed},
                                                   {"--seen", &plan.seenRooms},
                                                   {"--kit", &plan.kit},
                                                   {"--runs", &plan.runs},
                                                   {"--beaten", &plan.beaten},
                                                   {"--coins", &plan.coins},
                                                   {"--difficulty", &plan.difficulty},
                                                   {"--clumsy", &plan.clumsy},
                                                   {"--deathless", &plan.deathless},
                                                   {"--scene", &plan.scene},
                                                   {"--controller", &plan.controller},
                                                   {"--rate", &plan.rate},
                                                   {"--stutters", &plan.stutters},
                                                   {"--restless", &options.isRestless},
                                                   {"--damaged", &options.isDamaged},
                                                   {"--tell", &plan.tells},
                                                   {"--pictures", &plan.pictures},
                                                   {"--every", &plan.pictureInterval},
                                                   {"--size", &plan.pictureSize},
                                                   {"--flashes", &plan.flashes},
                                                   {"--sound", &plan.sound},
                                                   {"--data", &plan.data},
                                                   {"--language", &plan.language}};
  for (int i = 1; i < count; ++i) {
    const std::string name = arguments[i];
    if (name == "--help") {
      std::fputs(kHelp, stdout);
      std::exit(0);
    }
    const auto own = forAllRuns.find(name), passed = forEachRun.find(name);
    const bool isPassed = passed != forEachRun.end();
    if (!isPassed && own == forAllRuns.end())
      throw std::invalid_argument(Text("There is no ", name, "; see --help"));
    const Place& place = isPassed ? passed->second : own->second;
    // Holds the name and, unless the option is a flag, its value; back() is thus what Take reads,
    // and the whole is what the other process gets.
    std::vector<std::string> words = {name};
    if (!std::holds_alternative<bool*>(place)) {
      if (++i == count) throw std::invalid_argument(Text(name, " needs a value; see --help"));
      words.push_back(arguments[i]);
    }
    std::visit([&](auto* it) { Take(words.back(), *it); }, place);
    options.isOneRun |= name == "--only";
    if (isPassed) options.passed.insert(options.passed.end(), words.begin(), words.end());
  }
  // With 0 jobs PlayAll would start nothing and its loop would never end.
  options.jobs = std::max(options.jobs, 1);
  return options;
}

// ---- One run -----------------------------------------------------------------------------------

/// What another run reads back: a line each, with a word before it that says what it is.
void Print(const TripReport& report) {
  // Read cuts each line at its first space, so the key word must be one word, while the text after
  // it may hold spaces.
  std::printf(
      "result %d won, %d lost, %.0f s of play as %s, %d bought, %d changes of hands, "
      "aims %.1f aside\n",
      report.won, report.lost, report.seconds, report.kit.c_str(), report.bought, report.swapped,
      report.clumsiness);
  std::vector<std::string> troubles = report.faults;
  // What he got stuck on comes before the faults, and the parent prints troubles in the order it
  // reads them.
  if (!report.stuck.empty()) troubles.insert(troubles.begin(), report.stuck);
  for (std::string& trouble : troubles) {
    // A line break inside a trouble would end its line early, and Read would file the rest under a
    // wrong word.
    std::replace(trouble.begin(), trouble.end(), '\n', ' ');
    std::printf("trouble %s\n", trouble.c_str());
  }
  for (const std::string& objective : report.objectives)
    std::printf("objective %s\n", objective.c_str());
  for (const Onlooker::Leap& leap : report.leaps)
    std::printf("leap %d %g %s (%s)\n", leap.times, leap.worst, leap.what.c_str(),
                leap.where.c_str());
  // The words given to Write here are the keys under which Results::Take looks for these lines.
  std::fputs(report.tally.Write("tally").c_str(), stdout);
  std::fputs(report.career.Write("career").c_str(), stdout);
  // Memory and trace are each one line put together from pieces; the break before "trace" ends the
  // memory line, even if that has no numbers.
  std::printf("memory");
  for (const double megabytes : report.megabytes) std::printf(" %.1f", megabytes);
  std::printf("\ntrace");
  for (const std::uint64_t sum : report.trace)
    std::printf(" %llx", static_cast<unsigned long long>(sum));
  std::printf("\n");
}

// ---- Many runs ---------------------------------------------------------------------------------

struct Run {
  int seed = 0;
  pid_t process = 0;
  // Opened by Start and closed by Read, so each run must go through Read exactly once.
  std::FILE* output = nullptr;
  std::map<std::string, std::vector<std::string>> lines;  ///< by their first word
  // Set when Start makes the Run, so the time that Print tells includes the start of the process.
  std::chrono::steady_clock::time_point begin = std::chrono::steady_clock::now();

  /// The first line of its kind, or nothing.
  std::string First(const std::string& word) { return lines[word].empty() ? "" : lines[word][0]; }
};

// Starts this same program again with `--only` and the words that Parse kept, its standard output
// going into a temporary file. A file takes any amount while the parent waits for other runs; a
// pipe that nobody reads until the end could fill up and stall the run.
Run Start(const Options& options, int seed) {
  Run run;
  run.seed = seed;
  run.output = std::tmpfile();
  std::vector<std::string> words = {"playtest", "--only", std::to_string(seed)};
  words.insert(words.end(), options.passed.begin(), options.passed.end());
  std::vector<char*> arguments;
  // These pointers lead into `words`, which must neither change nor go before execv has used them;
  // execv also needs the null pointer at the end.
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  run.process = fork();
  if (run.process == 0) {
    dup2(fileno(run.output), STDOUT_FILENO);
    execv("/proc/self/exe", arguments.data());
    // Reached only if execv fails. Unlike exit, _exit doesn't write out buffered text that fork
    // copied from the parent.
    _exit(127);
  }
  return run;
}

// Called once the process has ended, with the status from wait. Files each line under its first
// word: "trouble fell down" becomes "fell down" under "trouble". A last line without a line break
// is dropped.
void Read(Run& run, int status) {
  // Both processes share one position in the file, which stands at the end of what the run wrote.
  std::rewind(run.output);
  std::string text;
  for (int letter; (letter = std::fgetc(run.output)) != EOF;) {
    if (letter != '\n') {
      text += static_cast<char>(letter);
      continue;
    }
    const std::size_t space = std::min(text.find(' '), text.size());
    // What it says on the way begins with a time.
    if (text.starts_with("duel") ||
        std::isdigit(text[std::min(text.find_first_not_of(' '), text.size())]))
      std::printf("%s\n", text.c_str());
    // For a line of a single word the minimum keeps substr within the text, and an empty text is
    // stored.
    run.lines[text.substr(0, space)].push_back(text.substr(std::min(space + 1, text.size())));
    text.clear();
  }
  std::fclose(run.output);
  // A death by signal is added to whatever the run told before. An exit status other than 0 counts
  // only if the run named no trouble itself, for instance 127 when execv failed.
  auto& troubles = run.lines["trouble"];
  if (WIFSIGNALED(status))
    troubles.push_back(Text("Crashed: ", strsignal(WTERMSIG(status))));
  else if (WEXITSTATUS(status) != 0 && troubles.empty())
    troubles.push_back(Text("Ended with ", WEXITSTATUS(status)));
}

/// What leapt in all runs, the most frequent first.
class LeapList {
 public:
  // Takes apart what Print wrote after "leap": "3 0.5 lamp (hall)" gives 3 times, worst 0.5, "lamp
  // " and "hall". The space after "lamp" stays, and Print below relies on it to part the name from
  // the number.
  void Read(int seed, const std::string& line) {
    std::istringstream words(line);
    int times = 0;
    float worst = 0;
    std::string what, where;
    words >> times >> worst >> std::ws;
    std::getline(words, what, '(');
    std::getline(words, where, ')');
    Entry& entry = entries_[what];
    entry.times += times;
    // Times add up over all runs, but the worst value and its place come from one run. The place
    // is empty only for a new entry, so the first is taken whatever its value, and on a tie the
    // earlier stays.
    if (!entry.where.empty() && worst <= entry.worst) return;
    entry.worst = worst;
    entry.where = Text("seed ", seed, ", ", where);
  }
  void Print() const {
    std::vector<std::pair<std::string, Entry>> sorted(entries_.begin(), entries_.end());
    // Sorted by times, downwards; entries with equal times keep the alphabetical order of the map.
    std::ranges::stable_sort(sorted, std::ranges::greater(),
                             [](const auto& entry) { return entry.second.times; });
    if (!sorted.empty()) std::printf("\nwhat leaps\n");
    for (const auto& [what, entry] : sorted)
      std::printf("%6d times  %s%g (%s)\n", entry.times, what.c_str(), entry.worst,
                  entry.where.c_str());
  }

 private:
  struct Entry {
    int times = 0;
    float worst = 0;
    std::string where;
  };
  std::map<std::string, Entry> entries_;
};

/// How many seconds two runs were the same.
std::size_t SameSeconds(const std::string& a, const std::string& b) {
  const auto end = std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first;
  return static_cast<std::size_t>(std::count(a.begin(), end, ' '));
}

/// What all runs have told.
class Results {
 public:
  // Needs the lines that Read has filed, and must come before the run is printed, as it may add a
  // trouble to it.
  void Take(Run& run) {
    for (const std::string& line : run.lines["tally"]) tally_.Read(line);
    for (const std::string& line : run.lines["career"]) career_.Read(line);
    for (const std::string& line : run.lines["leap"]) leaps_.Read(run.seed, line);
    for (const std::string& objective : run.lines["objective"]) ++objectives_[objective];

    auto& troubles = run.lines["trouble"];
    const std::string trace = run.First("trace");
    // The first run of a seed to end sets the trace, and later ones are compared with it. A run
    // that ended before it told its trace counts as an empty one, so it differs from a run that
    // did tell.
    if (const auto [first, isNew] = traces_.try_emplace(run.seed, trace);
        !isNew && first->second != trace)
      troubles.push_back(Text("Went differently the second time, after ",
                              SameSeconds(first->second, trace), " s"));
    ++runs_;
    troubled_ += !troubles.empty();
  }
  void Print(const TripPlan& plan) const {
    for (const auto& [objective, times] : objectives_)
      std::printf("%s %d times\n", objective.c_str(), times);
    for (const std::string& wished : plan.objectives) {
      // Cuts the folder off, or nothing if there is no slash, as npos + 1 is 0. The space at the
      // end keeps "key" from matching an objective that begins with "keys".
      const std::string name = wished.substr(wished.rfind('/') + 1) + " ";
      // The map is sorted, so if any objective begins with the name, the first one not less than
      // the name does.
      const auto next = objectives_.lower_bound(name);
      if (next == objectives_.end() || !next->first.starts_with(name))
        std::printf(
            "%sfitted none of the levels that he won; about a weapon, it needs that one "
            "(--weapon) and a second level, and about keys Locks (--item props/lock)\n",
            name.c_str());
    }
    leaps_.Print();
    std::printf("\n%s\n%s\n%d runs, %d with trouble\n", tally_.Describe("a level on floor").c_str(),
                career_.Describe("in run").c_str(), runs_, troubled_);
  }
  bool HasTrouble() const { return troubled_ > 0; }

 private:
  std::map<int, std::string> traces_;      ///< by seed
  std::map<std::string, int> objectives_;  ///< how often each was met or missed
  Tally tally_, career_;
  LeapList leaps_;
  int runs_ = 0, troubled_ = 0;
};

// Takes the run as not const because First and operator[] add an empty list for a word that the
// run never told.
void Print(Run& run) {
  const std::chrono::duration<double> took = std::chrono::steady_clock::now() - run.begin;
  const std::string result = run.First("result"), memory = run.First("memory");
  std::printf("seed %d: %s, in %.1f s%s\n", run.seed, result.empty() ? "no result" : result.c_str(),
              took.count(), memory.empty() ? "" : (", MB " + memory).c_str());
  for (const std::string& trouble : run.lines["trouble"]) std::printf("  %s\n", trouble.c_str());
  // Shows each run as it ends even if the output goes to a file, and leaves nothing in the buffer
  // for the next fork to copy.
  std::fflush(stdout);
}

// Keeps up to `jobs` processes going and deals with each as it ends, so runs are told in the order
// they end, not the order of their seeds.
int PlayAll(const Options& options) {
  std::vector<int> waiting = options.seeds;
  if (options.twice) waiting.insert(waiting.end(), options.seeds.begin(), options.seeds.end());
  // Seeds are taken from the back, so the reversed list starts them in the order given: seeds 1
  // and 2 with `--twice` go 1, 2, 1, 2.
  std::reverse(waiting.begin(), waiting.end());
  std::vector<Run> running;
  Results results;
  while (!waiting.empty() || !running.empty()) {
    while (!waiting.empty() && static_cast<int>(running.size()) < options.jobs) {
      running.push_back(Start(options, waiting.back()));
      waiting.pop_back();
    }
    int status = 0;
    const pid_t ended = wait(&status);
    const auto found = std::find_if(running.begin(), running.end(),
                                    [=](const Run& run) { return run.process == ended; });
    if (found == running.end()) continue;
    // Moved out before erase, which fills the gap with the runs behind it.
    Run run = std::move(*found);
    running.erase(found);
    Read(run, status);
    results.Take(run);
    Print(run);
  }
  results.Print(options.plan);
  return results.HasTrouble() ? 1 : 0;
}

}  // namespace

int main(int count, char** arguments) {
  try {
    const Options options = Parse(count, arguments);
    if (!options.isOneRun) return PlayAll(options);
    // `--damaged` alone is enough for a restless evening; the flag also goes along as the last
    // argument.
    if (options.isRestless || options.isDamaged) {
      const std::string trouble =
          PlayRestlessly(options.plan.seed, options.plan.levels, options.isDamaged);
      std::printf(trouble.empty() ? "result a whole evening\n" : "trouble %s\n", trouble.c_str());
      // Trouble goes to the parent as a line, not as an exit status, so the run itself still ends
      // with 0.
      return 0;
    }
    Print(Travel(options.plan));
    return 0;
  } catch (const std::exception& fault) {
    // Only standard output goes to the temporary file, so a fault in the process of a run shows at
    // once on the shared error output; Read then sees status 2.
    std::fprintf(stderr, "%s\n", fault.what());
    return 2;
  }
}
