# What ./run, ./test and ./bench share. Sourced; leaves the shell in the project's top folder.
set -euo pipefail
# Tests run in folders of their own.
[ -z "${MIROVO_SHOTS:-}" ] || export MIROVO_SHOTS=$(realpath -m -- "$MIROVO_SHOTS")
cd "$(dirname "${BASH_SOURCE[0]}")/.."

# One for each core, and for each 800 MB: a compiler or linker takes up to 650, and the desktop needs some as well.
count_jobs() {
    local cores fitting
    cores=$(nproc)
    fitting=$(awk '/^MemTotal:/ { print int($2 / 800000) }' /proc/meminfo)
    echo $((fitting < 1 ? 1 : fitting < cores ? fitting : cores))
}
jobs=${MIROVO_JOBS:-$(count_jobs)}

fail() {
    echo "$(basename "$0"): $*" >&2
    exit 1
}

# install_packages PACKAGE...; those that are there already cost nothing.
install_packages() {
    command -v dpkg-query >/dev/null || fail "this is no Debian system: install the likes of scripts/packages.txt, then use cmake --preset dev"
    local missing
    missing=$(comm -23 <(printf '%s\n' "$@" | sort) <(dpkg-query -W -f '${Package} ${db:Status-Status}\n' "$@" 2>/dev/null |
        sed -n 's/ installed$//p' | sort -u) | xargs)
    [ -n "$missing" ] || return 0

    local root=()
    if [ "$(id -u)" != 0 ]; then
        { command -v sudo && sudo -v; } >/dev/null 2>&1 || fail "as root, run: apt-get install $missing"
        root=(sudo)
    fi
    echo "Installing $missing" >&2
    # shellcheck disable=SC2086
    { "${root[@]}" apt-get update -qq &&
        "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qq -y --no-install-recommends $missing; } >&2 ||
        fail "could not install $missing"
}

# install_missing [PRESET]; the preset "run" needs only the first part of the list.
install_missing() {
    # shellcheck disable=SC2046
    install_packages $(sed "$([ "${1:-}" != run ] || echo '/run stops reading/q')" scripts/packages.txt | grep -v '^#')
}

configure() {
    [ -f "build/$1/build.ninja" ] || cmake --preset "$1" --log-level=WARNING >/dev/null || fail "could not configure build/$1"
}

# build PRESET [TARGET...]; its progress goes to the standard error.
build() {
    local preset=$1
    shift
    install_missing "$preset"
    configure "$preset"
    ninja -C "build/$preset" -j "$jobs" $([ -t 2 ] || [ "$preset" = run ] || echo --quiet) "$@" >&2 || fail "the build failed (build/$preset)"
}
