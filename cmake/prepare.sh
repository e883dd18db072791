# Shared by ./run and ./test: what a new machine needs, and a build that does only what changed.

prepare_packages() {
    local missing
    missing=$(comm -23 <(sort packages.txt) \
        <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' | awk '$1 ~ /^.i$/ { print $2 }' | sort))
    [ -n "$missing" ] || return 0
    missing=${missing//$'\n'/ }
    local as_root=
    [ "$(id -u)" = 0 ] || as_root=sudo
    if [ -z "$as_root" ] || command -v sudo >/dev/null; then
        echo "Installing: $missing"
        # shellcheck disable=SC2086
        $as_root apt-get update -qq && $as_root env DEBIAN_FRONTEND=noninteractive \
            apt-get install -y -qq --no-install-recommends $missing >/dev/null && return
    fi
    echo "Packages are missing. Ask who looks after this machine to run this command:" >&2
    echo "    apt-get install --no-install-recommends $missing" >&2
    exit 1
}

check_format() {
    find src local-service tests bench -name '*.h' -o -name '*.cpp' |
        xargs -P "$(nproc)" -n 50 clang-format-16 --dry-run -Werror
}

# configure FOLDER [CMake option...]: without options, a folder that was configured stays as it is.
configure() {
    [ $# = 1 ] && [ -f "$1/build.ninja" ] || cmake -S . -B "$@" -G Ninja >/dev/null
}

# build FOLDER [target...]
build() {
    local folder=$1
    shift
    configure "$folder"
    cmake --build "$folder" ${JOBS:+-j "$JOBS"} ${1:+--target "$@"}
}

# run_tests FOLDER [CTest option...]
run_tests() {
    local folder=$1
    shift
    ctest --test-dir "$folder" --output-on-failure --progress -j "${JOBS:-$(nproc)}" "$@"
}
