# Sourced by ./run and ./test: the Debian packages that the suite is built from and runs with.
packages="g++ cmake ninja-build mold ccache libgtest-dev qt6-base-dev xdg-utils libfreetype-dev libcups2-dev fonts-liberation2 librsvg2-bin libxlsxwriter-dev"
test_packages="zxing-cpp-tools"  # reads barcodes back
test_packages="$test_packages poppler-utils libreoffice-calc-nogui libreoffice-writer-nogui"  # read reports back
test_packages="$test_packages cups cups-client"  # a print service of the tests' own
test_packages="$test_packages hledger"  # adds up the same books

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

# Configures and builds a preset; prints the compiler's output only where something failed.
build() {
  local log
  log=$(mktemp)
  if ! { cmake --preset "$1" && cmake --build --preset "$1"; } >"$log" 2>&1; then
    grep -vE '^\[[0-9]+/[0-9]+\] (Building|Linking)' "$log" | tail -n 80
    rm -f "$log"
    return 1
  fi
  rm -f "$log"
}
