# Shared by ./run and ./test: what a new machine needs, and a build that does only what changed.

# The system's own FFmpeg and CMake are taken, whatever others stand in PATH.
export PATH=/usr/bin:/bin:$PATH

# prepare_packages LIST...: installs what the lists name and the machine lacks, and removes nothing
# for it. "ONE MORE... unless OTHER..." is for packages that would take the place of another: they
# stay away where one of the others is installed and ONE isn't.
prepare_packages() {
    local missing
    missing=$(awk -F ' unless ' 'FILENAME == ARGV[1] { if ($0 ~ /^.i/) there[substr($0, 5)]; next }
        { split($1, wanted, " "); split($2, others, " ") }
        !(wanted[1] in there) { for (i in others) if (others[i] in there) next }
        { for (i in wanted) if (!(wanted[i] in there)) print wanted[i] }' \
        <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n') "$@")
    [ -n "$missing" ] || return 0
    missing=${missing//$'\n'/ }
    local install="apt-get install --no-remove --no-install-recommends $missing"
    local as_root=
    [ "$(id -u)" = 0 ] || as_root=sudo
    if [ -z "$as_root" ] || command -v sudo >/dev/null; then
        echo "Installing: $missing"
        # One shell for all of it, so sudo asks for the password once.
        $as_root bash -c "$(declare -f install_as_root); install_as_root $install" && return
    fi
    echo "Packages are missing. Who looks after this machine installs them with this command:" >&2
    echo "    $install" >&2
    local driven_out
    driven_out=$(awk '$1 == "Remv" { printf " " $2 }' \
        < <(${install/--no-remove/--simulate} 2>/dev/null))
    [ -z "$driven_out" ] || echo "It refuses as long as apt would remove$driven_out for them." >&2
    exit 1
}

# install_as_root apt-get install...: in a shell that knows nothing else of this file.
install_as_root() {
    export DEBIAN_FRONTEND=noninteractive
    # A single dead source fails the update, and what is missing may well come from the others.
    apt-get update -qq || echo "Going on with the package lists that are there."
    # What has come is settled also if the rest fails: the next run would find it installed.
    trap : INT TERM HUP # these end the installation, not what follows it
    local errors result=0
    errors=$("$@" -y -qq 2>&1 >/dev/null) || result=$?
    [ $result = 0 ] || tail <<<"$errors" >&2 # without a network there is a line for each package
    # nginx starts at once, for the whole network. The tests start their own.
    [[ " $* " != *" nginx "* || ! -x /usr/sbin/nginx || ! -d /run/systemd/system ]] ||
        systemctl disable --quiet --now nginx
    # Its package offers openbox as the desktop's session, and the next login of who has only another
    # window manager would start it.
    if [[ " $* " = *" openbox "* ]]; then
        update-alternatives --quiet --remove x-session-manager /usr/bin/openbox-session
        update-alternatives --quiet --remove x-window-manager /usr/bin/openbox
    fi
    return $result
}

check_format() {
    find src local-service tests bench -name '*.h' -o -name '*.cpp' |
        xargs -P "$(nproc)" -n 50 clang-format-16 --dry-run -Werror
}

# configure FOLDER [CMake option...]: without options, a folder that was configured stays as it is.
# One that could not be forgets what it had found, which may have been the reason.
configure() {
    local fresh=
    [ -f "$1/build.ninja" ] || fresh=--fresh
    [ $# = 1 ] && [ -z "$fresh" ] || cmake -S . -B "$@" -G Ninja $fresh >/dev/null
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
    # Of a test that passed ctest shows nothing.
    grep -s "^Left out" "$folder/Testing/Temporary/LastTest.log" || true
}
