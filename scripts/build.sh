# What ./play, ./test and bench/run share: installing what is missing, and building.
# Debian has had all of it since its version 12.
packages=(
  g++ cmake ninja-build pkg-config ccache mold
  libbullet-dev libsdl2-dev libepoxy-dev libegl-dev libgl1-mesa-dri libfreetype-dev
  nlohmann-json3-dev zlib1g-dev
  fonts-manrope fonts-dejavu-core
  libgtest-dev libgmock-dev libbenchmark-dev
)

set -euo pipefail
trap 'exit 130' INT  # ninja ends by itself then, as if the code didn't build
cd "$(dirname "${BASH_SOURCE[0]}")/.."

say() { printf '%s\n' "$*" >&2; }
fail() {
  say "$*"
  exit 1
}

install() {
  command -v dpkg-query >/dev/null ||
    fail "This is no Debian. Install what matches these packages and run cmake yourself: ${packages[*]}"
  local package missing=()
  for package in "${packages[@]}"; do
    [[ $(dpkg-query -W -f '${Status}' "$package" 2>/dev/null) == *' installed' ]] || missing+=("$package")
  done
  ((${#missing[@]})) || return 0

  say "Installing ${missing[*]}"
  local sudo=()
  if ((EUID)); then
    command -v sudo >/dev/null || fail "Only root can do that. Run as root: apt-get install ${missing[*]}"
    sudo=(sudo)
  fi
  local apt=("${sudo[@]}" env DEBIAN_FRONTEND=noninteractive apt-get -qq -o DPkg::Lock::Timeout=300)
  { "${apt[@]}" update && "${apt[@]}" install --no-install-recommends "${missing[@]}"; } \
    </dev/null >/dev/null ||
    fail "That failed. Look at the lines above, or try: apt-get install ${missing[*]}"
}

# build FOLDER TARGET [cmake options]
build() {
  local folder=$1 target=$2 quiet=() home
  shift 2
  home=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null) || true
  if [[ ! -f $folder/build.ninja || ! $home -ef . ]]; then
    say "Preparing $folder/"
    rm -rf "$folder"  # what was built elsewhere, before all this was moved or copied, is of no use
    cmake -G Ninja -S . -B "$folder" "$@" >"$folder.log" 2>&1 || {
      cat "$folder.log" >&2
      rm -f "$folder.log"
      fail "Preparing the build failed. If it names a missing package, add it to scripts/build.sh."
    }
    rm -f "$folder.log"
  fi
  say "Building in $folder/"
  [[ -t 2 ]] || quiet=(--quiet)
  ninja -C "$folder" "${quiet[@]}" "$target" >&2 || fail "The code doesn't build; the first error above says why."
}
