# Sourced by ./run and ./test: installs the Debian packages that are missing and makes the build folder.

# The plug-ins would be installed for root alone, and nobody else could build here any more.
if [ "$(id -u)" = 0 ] && [ -z "${CI-}" ] && { [ "${SUDO_USER-root}" != root ] || [ ! -O . ]; }; then
    echo "Start this as yourself, not as root: it asks for a password when it needs one." >&2
    exit 1
fi

packages=(
    g++ cmake ninja-build ccache pkg-config patch
    # ZHarborkeep
    zlib1g-dev libdeflate-dev libbz2-dev libcurl4-openssl-dev ca-certificates
    libfreetype-dev libpng-dev libjpeg-dev libtiff-dev libgif-dev fonts-roboto-unhinted
    libsdl2-dev fonts-material-design-icons-iconfont libflac-dev libmad0-dev
    xdg-utils
    # The server that ./run starts, and its catalogue
    libssl-dev libexpat1-dev
    # The plug-ins and their art
    juce-modules-source juce-modules-source-data juce-tools fst-dev
    libasound2-dev libgl-dev libx11-dev libxext-dev libxrandr-dev libxinerama-dev libxcursor-dev libxrender-dev
    libvorbis-dev libogg-dev
    fonts-dejavu-core fonts-font-awesome fonts-inter fonts-leckerli-one fonts-open-sans fonts-opendin fonts-routed-gothic
)
# With CORVINTA_TESTS
test_packages=(
    # Tests and their tools
    libgtest-dev libxtst-dev xvfb xauth libgl1-mesa-dri openbox xclip sox flac lame
    # What the benchmarks compare with
    libfftw3-dev libsndfile1-dev libsamplerate0-dev libsoxr-dev libpixman-1-dev libcairo2-dev duktape-dev
    curl pigz zip unzip
)

# explain: prints the comment on top of the script.
explain() {
    sed -n '2,/^[^#]/s/^# \?//p' "$0"
}

install_packages() {
    local missing=() name states
    # One question for all: each takes a while.
    states=$(dpkg-query -W -f='\n${Package} ${db:Status-Status}\n' "$@" 2>/dev/null || true)
    for name in "$@"; do
        [[ $states$'\n' == *$'\n'"$name installed"$'\n'* ]] || missing+=("$name")
    done
    [ ${#missing[@]} = 0 ] && return
    local root=()
    if [ "$(id -u)" != 0 ]; then
        # Whoever gave root a password when he installed Debian has no rights with sudo.
        if ! command -v sudo >/dev/null || ! { sudo -n true 2>/dev/null || sudo -v; }; then
            cat >&2 <<END

You may not install Debian packages with sudo here. Type this, with the password of root, and then start $0 again:

    su -c "apt-get update; apt-get install -y --no-install-recommends ${missing[*]}"

END
            exit 1
        fi
        root=(sudo)
    fi
    echo "Installing ${missing[*]}"
    # A package list that can't be refreshed may still be good enough.
    "${root[@]}" apt-get update -qq || true
    # Shortly after its start, the desktop looks for updates itself and holds the lock.
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
        -o DPkg::Lock::Timeout=300 "${missing[@]}" >/dev/null ||
        { echo "These Debian packages could not be installed: ${missing[*]}" >&2; exit 1; }
}

# follow_sources BUILD: for sources that were moved or copied together with that folder. CMake refuses it until its
# cache names the new place, and then keeps the settings.
follow_sources() {
    local cache former
    former=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$1/CMakeCache.txt" 2>/dev/null) || return 0
    [ -n "$former" ] && [ ! "$former" -ef . ] || return 0
    rm -f "$1/build.ninja"
    cache=$(<"$1/CMakeCache.txt")
    printf '%s\n' "${cache//"=$former"/"=$PWD"}" >"$1/CMakeCache.txt"
}

# configure FOLDER [cmake arguments]
# Makes a new build folder. Later, each build calls CMake itself when something has changed. Until "compile" has ended,
# others wait for the folder: two builds at once would break each other's files.
configure() {
    local folder=$1
    shift
    mkdir -p "$folder"
    exec 9<"$folder"
    flock -n 9 || { echo "Waiting for another build in $folder"; flock 9; }
    follow_sources "$folder"
    [ ! -e "$folder/build.ninja" ] || return 0
    export CMAKE_C_COMPILER_LAUNCHER=${CMAKE_C_COMPILER_LAUNCHER-ccache}
    export CMAKE_CXX_COMPILER_LAUNCHER=${CMAKE_CXX_COMPILER_LAUNCHER-ccache}
    cmake -S . -B "$folder" -G Ninja "$@" >"$folder/configure.log" 2>&1 || { cat "$folder/configure.log" >&2; exit 1; }
}

# configure_tests FOLDER [cmake arguments]
# The same, with tests and developers' tools, also where ./run has made the folder without them.
configure_tests() {
    configure "$@"
    if grep -qs '^CORVINTA_TESTS:BOOL=OFF' "$1/CMakeCache.txt"; then
        cmake -DCORVINTA_TESTS=ON "$1" >/dev/null
    fi
}

# compile FOLDER [arguments of cmake --build]
compile() {
    # A compiler takes about 600 MB. Where the memory doesn't hold one for each core, the system would kill programs.
    local fitting cores
    fitting=$(awk '/^MemAvailable/ { print int($2 / 600000) + 1 }' /proc/meminfo)
    cores=$(nproc)
    cmake --build "$@" -j $((fitting < cores ? fitting : cores))
    flock -u 9
}

# build_programs FOLDER: all that ./run needs. A new folder gets no tests, and is quick to build.
build_programs() {
    # ccache then knows the sources again where the folder has been moved to.
    local -x CCACHE_BASEDIR=${CCACHE_BASEDIR-$PWD}
    configure "$1" -DCORVINTA_TESTS=OFF
    compile "$1" --target sample_catalogue testserver plugins
}
