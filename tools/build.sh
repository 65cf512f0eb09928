# Sourced by run, test, bench and format: installs what is missing, then configures and builds.
#   prepare FOLDER [cmake options...]     build_targets FOLDER [targets...]
set -euo pipefail
top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
packages="g++ cmake ninja-build lld python3 openssl opensp libofx-dev libxml2-utils
  libsqlite3-dev libcurl4-openssl-dev libssl-dev libpugixml-dev libcpp-httplib-dev zlib1g-dev
  libboost-dev libgtest-dev libgmock-dev libbenchmark-dev"

install_missing() {
    local found missing="" package
    if ! command -v apt-get >/dev/null; then
        echo "There is no apt-get here. The build needs these packages of Debian, or their like:" $packages >&2
        return
    fi
    # One call for all packages, since each takes about 0.1 s. It also lists removed packages, with another status, and
    # fails if any is unknown, but still lists the others.
    found=" $(dpkg-query -W -f='${Package}=${db:Status-Status} ' $packages 2>/dev/null || true)"
    for package in $packages; do
        case "$found" in
            *" $package=installed "*) ;;
            *) missing="$missing $package" ;;
        esac
    done
    [ -z "$missing" ] && return
    local as=""
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || { echo "Please install these packages first:$missing" >&2; exit 1; }
        as=sudo
    fi
    echo "Installing:$missing" >&2
    $as apt-get update -q >&2
    DEBIAN_FRONTEND=noninteractive $as apt-get install -y -q --no-install-recommends $missing >&2
}

# is_configured FOLDER [-DNAME=VALUE...]: whether the folder was configured with these options, and maybe others.
is_configured() {
    local folder=$1 option
    shift
    [ -f "$folder/build.ninja" ] || return 1
    for option in "$@"; do
        option=${option#-D}
        grep -q "^${option%%=*}:[A-Z]*=${option#*=}\$" "$folder/CMakeCache.txt" || return 1
    done
}

prepare() {
    local folder=$1 log
    shift
    mkdir -p "$folder"
    # One build at a time in a folder; build_targets releases the lock.
    exec 8>"$folder/build.lock"
    flock -n 8 || { echo "Waiting for another build to end." >&2; flock 8; }
    if [ ! -f "$folder/build.ninja" ] || command -v apt-get >/dev/null; then
        install_missing
    fi
    # The files of a checkout that was moved or copied name its former place, and would build the sources there.
    [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null)" -ef "$top" ] ||
        rm -f "$folder/CMakeCache.txt" "$folder/build.ninja"
    is_configured "$folder" "$@" && return
    log=$folder/configure.log
    cmake -S "$top" -B "$folder" -G Ninja "$@" >"$log" 2>&1 || { cat "$log" >&2; rm -f "$folder/build.ninja"; exit 1; }
}

# Prints the compiler's output only if the build fails. A terminal shows the progress in one line, which then goes.
build_targets() {
    local folder=$1 log
    shift
    log=$folder/build.log
    ninja -C "$folder" "$@" 2>&1 | tee "$log" | show_progress || { grep -v '^\[' "$log" | head -n 200 >&2; exit 1; }
    exec 8>&-
}

show_progress() {
    local line columns="" clear=$'\r\e[K'
    [ -t 2 ] && columns=$(tput cols 2>/dev/null || echo 80)
    while read -r line; do
        if [[ -n $columns && $line == \[[1-9]* ]]; then printf '%s%s' "$clear" "${line:0:columns - 1}" >&2; fi
    done
    if [ -n "$columns" ]; then printf '%s' "$clear" >&2; fi
}
