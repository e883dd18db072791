# Shared by ./run and ./test: what a new machine needs, and a build that does only what changed.

# prepare_packages LIST...: installs what the lists name and the machine lacks, and removes nothing
# for it. "ONE unless OTHER..." is for a package that would drive out another which does as well.
prepare_packages() {
    local missing
    missing=$(awk 'FILENAME == ARGV[1] { if ($1 ~ /^.i$/) there[$2]; next }
        { for (i = 1; i <= NF; ++i) if ($i in there) next; print $1 }' \
        <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n') "$@")
    [ -n "$missing" ] || return 0
    missing=${missing//$'\n'/ }
    local install="apt-get install --no-remove --no-install-recommends $missing"
    local as_root=
    [ "$(id -u)" = 0 ] || as_root=sudo
    if [ -z "$as_root" ] || command -v sudo >/dev/null; then
        echo "Installing: $missing"
        # shellcheck disable=SC2086
        if $as_root apt-get update -qq &&
            $as_root env DEBIAN_FRONTEND=noninteractive $install -y -qq >/dev/null; then
            # nginx starts at once, for the whole network. The tests start their own.
            [[ " $missing " != *" nginx "* || ! -d /run/systemd/system ]] ||
                $as_root systemctl disable --quiet --now nginx
            return
        fi
    fi
    echo "Packages are missing. Who looks after this machine installs them with this command:" >&2
    echo "    $install" >&2
    local driven_out
    driven_out=$(awk '$1 == "Remv" { printf " " $2 }' \
        < <(${install/--no-remove/--simulate} 2>/dev/null))
    [ -z "$driven_out" ] || echo "It refuses as long as apt would remove$driven_out for them." >&2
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
