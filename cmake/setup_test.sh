#!/usr/bin/env bash
# setup_test.sh: what was built, and is then copied or moved, is built again from its own sources, with its settings.
set -euo pipefail
. "$(dirname "$0")/setup.sh"
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT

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
