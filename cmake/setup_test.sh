#!/usr/bin/env bash
# setup_test.sh: tests setup.sh.
set -euo pipefail
cd "$(dirname "$0")"
. ./setup.sh
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT

# fail WHAT EXPECTED FOUND
fail() {
    printf '%s\n' "$1" "Expected: $2" "Found: $3" >&2
    exit 1
}

# Root may start the scripts, but nobody who has become root. "none" is a login without an account here, as in a
# container, or root without sudo.
while read -r login_name sudo_user expected; do
    found=$(
        CI=
        unset SUDO_USER
        [ "$sudo_user" = none ] || SUDO_USER=$sudo_user
        id() {
            if [ "$1" = -u ]; then echo 0; else [ "$login_name" != none ] && echo "$login_name"; fi
        }
        . ./setup.sh 2>/dev/null
        echo starts
    ) || found=refused
    [ "$found" = "$expected" ] || fail "Root, logged in as $login_name, sudo by $sudo_user" "$expected" "$found"
done <<'END'
none none starts
root none starts
root root starts
anna none refused
anna root refused
none anna refused
END

# Where nobody may write, the user is told whose folder it is. Not even root writes to /proc/sys.
expect_owner() {
    local found
    found=$(cd "$1" && check_folder 2>&1) && fail "$1 can't be written to" "a failure" "none"
    [[ $found == "You can't write to $2, which belongs to "?* ]] || fail "$1 can't be written to" "$2" "$found"
}
(cd "$folder" && check_folder) || fail "An empty folder" "nothing" "a failure"
expect_owner /proc/sys /proc/sys
mkdir "$folder/built"
ln -s /proc/sys "$folder/built/build"
expect_owner "$folder/built" "$folder/built/build"

# What apt-get says when it fails, and what install_packages makes of it.
mkdir "$folder/bin"
printf '%s\n' '#!/bin/sh' '[ "$1" = update ] || { cat "$ERRORS" >&2; exit 100; }' >"$folder/bin/apt-get"
chmod +x "$folder/bin/apt-get"
# expect_errors EXPECTED, with apt-get's errors as standard input
expect_errors() {
    local found
    cat >"$folder/errors"
    found=$(
        id() { echo 0; }
        export PATH=$folder/bin:$PATH ERRORS=$folder/errors
        install_packages no-such-package 2>&1 >/dev/null
    ) && fail "apt-get has failed" "a failure" "none"
    [ "$found" = "$1" ] || fail "apt-get has failed" "$1" "$found"
}
expect_errors "The missing Debian packages can't be downloaded: Temporary failure resolving 'debian.test'. Is this \
machine connected to the internet?" <<'END'
E: Failed to fetch http://debian.test/a.deb  Temporary failure resolving 'debian.test'
E: Failed to fetch http://debian.test/b.deb  Temporary failure resolving 'debian.test'
E: Unable to fetch some archives, maybe run apt-get update or try with --fix-missing?
END
expect_errors "E: You don't have enough free space in /var/cache/apt/archives/.
The missing Debian packages could not be installed." <<'END'
E: You don't have enough free space in /var/cache/apt/archives/.
END

# What was built, and is then copied or moved, is built again from its own sources, with its settings.
# build NAME [cmake arguments]: its "build/copy" is to hold the name.
build() {
    cd "$folder/$1"
    echo "$1" >source
    configure build "${@:2}"
    compile build >build/log || { cat build/log >&2; exit 1; }
    [ "$(cat build/copy)" = "$1" ] || { echo "$1 was built from $(cat build/copy)." >&2; exit 1; }
    grep -q '^CHOICE:BOOL=OFF' build/CMakeCache.txt || { echo "$1 has lost its settings." >&2; exit 1; }
    grep -q "^PLACE:PATH=$PWD/build/place" build/CMakeCache.txt || { echo "$1 still points elsewhere." >&2; exit 1; }
}

mkdir "$folder/first"
cat >"$folder/first/CMakeLists.txt" <<'END'
cmake_minimum_required(VERSION 3.25)
project(Moved LANGUAGES NONE)
option(CHOICE "" ON)
set(PLACE "${PROJECT_BINARY_DIR}/place" CACHE PATH "")
add_custom_command(OUTPUT copy DEPENDS source VERBATIM
    COMMAND ${CMAKE_COMMAND} -E copy ${PROJECT_SOURCE_DIR}/source copy)
add_custom_target(copies ALL DEPENDS copy)
END
build first -DCHOICE=OFF
cp -r "$folder/first" "$folder/a copy & more"
build "a copy & more"
mv "$folder/first" "$folder/moved"
build moved
