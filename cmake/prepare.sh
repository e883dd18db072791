# Shared by ./run and ./test: what a new machine needs, and a build that does only what changed.

prepare_packages() {
    local missing
    missing=$(comm -23 <(sort packages.txt) \
        <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' | awk '$1 == "ii" { print $2 }' | sort))
    [ -n "$missing" ] || return 0
    echo "Installing:" $missing
    local as_root=()
    [ "$(id -u)" = 0 ] || as_root=(sudo)
    "${as_root[@]}" apt-get update -qq
    # shellcheck disable=SC2086
    DEBIAN_FRONTEND=noninteractive "${as_root[@]}" apt-get install -y -qq --no-install-recommends \
        $missing >/dev/null
}

# build FOLDER [CMake option...]
build() {
    local folder=$1
    shift
    [ -f "$folder/build.ninja" ] || cmake -S . -B "$folder" -G Ninja "$@" >/dev/null
    cmake --build "$folder" ${JOBS:+-j "$JOBS"}
}

# run_tests FOLDER [CTest option...]
run_tests() {
    local folder=$1
    shift
    ctest --test-dir "$folder" --output-on-failure --progress -j "${JOBS:-$(nproc)}" "$@"
}
