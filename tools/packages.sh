# Sourced by ./run and ./test: the Debian packages that the suite is built from and runs with.
packages="g++ cmake ninja-build mold ccache libgtest-dev qt6-base-dev xdg-utils libfreetype-dev libcups2-dev fonts-liberation2 librsvg2-bin libxlsxwriter-dev libcurl4-openssl-dev"
test_packages="zxing-cpp-tools"  # reads barcodes back
test_packages="$test_packages poppler-utils libreoffice-calc-nogui libreoffice-writer-nogui"  # read reports back
test_packages="$test_packages cups cups-client"  # a print service of the tests' own
test_packages="$test_packages hledger"  # adds up the same books
test_packages="$test_packages python3-pyftpdlib"  # a partner's FTP server

# Installs what is missing of the packages named, through sudo where the user isn't root.
install_missing() {
  local missing="" name
  for name in "$@"; do
    dpkg-query -W -f='${db:Status-Status}' "$name" 2>/dev/null | grep -qx installed || missing="$missing $name"
  done
  [ -z "$missing" ] && return 0
  echo "Installing:$missing"
  local as_root=""
  [ "$(id -u)" = 0 ] || as_root="sudo"
  $as_root apt-get update -q >/dev/null || true
  # shellcheck disable=SC2086
  $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends $missing >/dev/null
}

# Configures and builds a preset, all of it or the targets named. Shows how far it is, and the compiler's output
# only where something failed.
build() {
  local preset=$1 log
  shift
  log=$(mktemp)
  if ! (set -o pipefail
        { cmake --preset "$preset" && cmake --build --preset "$preset" ${1:+--target "$@"}; } 2>&1 |
          tee "$log" | show_progress); then
    grep -vE '^\[[0-9]+/[0-9]+\] (Building|Linking)' "$log" | tail -n 80
    rm -f "$log"
    return 1
  fi
  rm -f "$log"
}

# Reads the lines of a build, "[12/480] Building ...". Where nobody watches, each tenth is a line.
show_progress() {
  local line percent shown=-1
  while IFS= read -r line; do
    [[ $line =~ ^\[([0-9]+)/([0-9]+)\]\ [^R] ]] || continue  # "Re-checking" builds nothing
    percent=$((100 * BASH_REMATCH[1] / BASH_REMATCH[2]))
    [ -t 1 ] || percent=$((percent / 10 * 10))
    [ "$percent" = "$shown" ] && continue
    shown=$percent
    if [ -t 1 ]; then printf '\rBuilding: %d %%' "$shown"; else echo "Building: $shown %"; fi
  done
  if [ -t 1 ] && [ "$shown" != -1 ]; then printf '\r\033[K'; fi
}
