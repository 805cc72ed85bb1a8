# Sourced by ./run and ./test: installs the Debian packages that are missing and makes the build folder.

# explain: prints the comment on top of the script.
explain() {
    sed -n '2,/^[^#]/s/^# \?//p' "${0##*/}"
}
case ${1-} in -h | --help) explain; exit ;; esac

# The plug-ins would be installed for root alone, and nobody else could build here any more. In a container a person is
# root from the start: there is no account with the number of the login.
if [ "$(id -u)" = 0 ] && [ -z "${CI-}" ]; then
    login=$({ id -un "$(cat /proc/self/loginuid)" || echo root; } 2>/dev/null)
    if [ "${SUDO_USER-root}" != root ] || [ "$login" != root ]; then
        echo "Start this as yourself, not as root: it asks for a password when it needs one." >&2
        exit 1
    fi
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
    fst-dev
    libasound2-dev libgl-dev libx11-dev libxext-dev libxrandr-dev libxinerama-dev libxcursor-dev libxrender-dev
    libvorbis-dev libogg-dev
    fonts-dejavu-core fonts-font-awesome fonts-inter fonts-leckerli-one fonts-open-sans fonts-opendin fonts-routed-gothic
)
# The mends in plugins/patches are for JUCE 7.0.5, which only Debian 12 has: elsewhere see provide_juce.
juce_packages=(juce-modules-source juce-modules-source-data)
if grep -q '^12' /etc/debian_version; then
    packages+=("${juce_packages[@]}")
    juce_packages=()
fi
# With CORVINTA_TESTS
test_packages=(
    libgtest-dev libxtst-dev libsndfile1-dev xvfb xauth libgl1-mesa-dri openbox xclip sox flac lame
)
# With CORVINTA_BENCHMARKS: what they compare with
benchmark_packages=(
    libfftw3-dev libsamplerate0-dev libsoxr-dev libpixman-1-dev libcairo2-dev duktape-dev curl pigz zip unzip
)

# check_folder: another account's folder may be there for all to read. What is written goes to its folder "build".
check_folder() {
    local folder=$PWD
    [ ! -e build ] || folder+=/build
    if [ ! -w "$folder" ]; then
        echo "You can't write to $folder, which belongs to $(stat -L -c %U "$folder"). Copy the whole folder into your" \
            "home folder, and start ./${0##*/} in the copy." >&2
        exit 1
    fi
}

# give_up WHAT ERRORS: says what apt-get could not install. Without a connection its errors fill several screens.
give_up() {
    local reason
    if grep -qE '^E: (Failed to fetch|Unable to locate)' <<<"$2"; then
        reason=$(sed -En '/Failed to fetch|Unable to locate/ { s/^.: (Failed to fetch \S+ +)?//p; q }' <<<"$2")
        echo "$1 can't be downloaded: $reason. Is this machine connected to the internet?" >&2
    else
        printf '%s\n' "$2" "$1 could not be installed." >&2
    fi
    exit 1
}

install_packages() {
    local missing=() name states
    # One question for all: each takes a while.
    states=$(dpkg-query -W -f='\n${Package} ${db:Status-Status}\n' "$@" 2>/dev/null || true)
    for name in "$@"; do
        [[ $states$'\n' == *$'\n'"$name installed"$'\n'* ]] || missing+=("$name")
    done
    [ ${#missing[@]} = 0 ] && return
    local errors root=(env DEBIAN_FRONTEND=noninteractive LC_ALL=C)
    if [ "$(id -u)" != 0 ]; then
        # Whoever gave root a password when he installed Debian has no rights with sudo.
        if ! command -v sudo >/dev/null || ! { sudo -n true 2>/dev/null || sudo -v; }; then
            cat >&2 <<END

sudo doesn't install Debian packages for you. If the password was only mistyped, start $0 again.
Otherwise type this first, with the password of root:

    su -c "apt-get update; apt-get install -y --no-install-recommends -o DPkg::Lock::Timeout=300 ${missing[*]}"

END
            exit 1
        fi
        root=(sudo "${root[@]}")
    fi
    echo "Installing ${missing[*]}"
    errors=$({
        # A package list that can't be refreshed may still be good enough.
        "${root[@]}" apt-get update -qq || true
        # Shortly after its start, the desktop looks for updates itself and holds the lock.
        "${root[@]}" apt-get install -y -qq --no-install-recommends -o DPkg::Lock::Timeout=300 "${missing[@]}"
    } 2>&1 >/dev/null) || give_up "The missing Debian packages" "$errors"
}

# provide_juce: where the system has another JUCE than ours, unpacks the packages of Debian 12 in build/juce.
provide_juce() {
    [ ${#juce_packages[@]} != 0 ] && [ ! -e build/juce ] || return 0
    echo "Unpacking JUCE 7.0.5 in build/juce"
    # Of two first runs at once, such as ./run and ./test, the second one finds it done.
    flock 9
    [ ! -e build/juce ] || return 0
    local draft=$PWD/build/juce.new apt errors mirror package
    rm -rf "$draft"
    mkdir -p "$draft/lists/partial"
    mirror=$(apt-get indextargets --format '$(SITE)' 'Label: Debian' | grep -m 1 '^http' || true)
    echo "deb [target=Packages signed-by=/usr/share/keyrings/debian-archive-keyring.gpg]" \
        "${mirror:-http://deb.debian.org/debian} bookworm main" >"$draft/sources.list"
    # apt-get with its own lists needs no rights.
    apt=(env LC_ALL=C apt-get -qq -o Dir::Etc::SourceList="$draft/sources.list" -o Dir::Etc::SourceParts=/dev/null
        -o Dir::State::Lists="$draft/lists" -o Dir::Cache="$draft" -o APT::Sandbox::User=root)
    errors=$({
        cd "$draft" && "${apt[@]}" update && "${apt[@]}" download "${juce_packages[@]/%//bookworm}"
    } 2>&1 >/dev/null) || give_up "JUCE 7.0.5, the package juce-modules-source of Debian 12," "$errors"
    for package in "$draft"/*.deb; do
        dpkg-deb -x "$package" "$draft/juce"
    done
    sed -i 's|"/usr/|"${CMAKE_CURRENT_LIST_DIR}/../../../../|g' "$draft"/juce/usr/lib/*/cmake/JUCE-*/*.cmake
    mv "$draft/juce" build/juce
    rm -r "$draft"
} 9<cmake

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

# turn_on FOLDER SETTING: for a build folder that was made without it.
turn_on() {
    if grep -qs "^$2:BOOL=OFF" "$1/CMakeCache.txt"; then
        cmake "-D$2=ON" "$1" >/dev/null
    fi
}

# configure_tests FOLDER [cmake arguments]
# The same as "configure", with tests and developers' tools, also where ./run has made the folder without them.
configure_tests() {
    configure "$@"
    turn_on "$1" CORVINTA_TESTS
}

# compile FOLDER [arguments of cmake --build]
compile() {
    # A compiler takes about 600 MB. Where the memory doesn't hold one for each core, the system would kill programs.
    local fitting cores
    fitting=$(awk '/^MemAvailable/ { print int($2 / 600000) + 1 }' /proc/meminfo)
    cores=$(nproc)
    # ccache then knows the sources again in another folder, such as a second clone.
    local -x CCACHE_BASEDIR=${CCACHE_BASEDIR-$PWD}
    cmake --build "$@" -j $((fitting < cores ? fitting : cores))
    flock -u 9
}

# build_programs FOLDER: all that ./run needs. A new folder gets no tests, and is quick to build.
build_programs() {
    configure "$1" -DCORVINTA_TESTS=OFF
    compile "$1" --target sample_catalogue testserver plugins
}
