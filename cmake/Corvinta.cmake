# How a library, a program and their tests are made. Sources are found by their folder: nobody edits a list of files.
if(CORVINTA_TESTS)
    include(GoogleTest)
    find_package(GTest REQUIRED)
endif()
find_package(Threads REQUIRED)

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release CACHE STRING "" FORCE)
endif()

# Own includes start at the root folder, and are in quotes: for <format> it isn't searched, or the standard library would
# get our script of that name.
add_compile_options(-iquote${PROJECT_SOURCE_DIR})

# Every variant of a computation gives the same bits, so nothing may be fused or reordered.
add_compile_options(-ffp-contract=off)
if(CORVINTA_SANITIZE)
    # The debug information names no folder above ours, so that ccache knows the sources again in a second clone.
    add_compile_options(-O1 -g -fdebug-prefix-map=${PROJECT_SOURCE_DIR}=. -fno-omit-frame-pointer)
endif()
if(CORVINTA_SANITIZE STREQUAL "address")
    add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all)
    add_link_options(-fsanitize=address,undefined)
elseif(CORVINTA_SANITIZE STREQUAL "thread")
    add_compile_options(-fsanitize=thread)
    add_link_options(-fsanitize=thread)
endif()

# Our own code only: what a dependency's headers say is its own matter.
# -Wrestrict: g++ 12 sees overlaps in its own std::string that aren't there. -Wdeprecated-declarations: what a library of
# Debian 13 gives up may be all that Debian 12 has.
set(CORVINTA_WARNINGS -Wall -Wextra -Wno-missing-field-initializers -Wno-restrict -Wno-deprecated-declarations)
# A build folder keeps its first choice, since a change compiles everything anew.
string(COMPARE NOTEQUAL "$ENV{CI}" "" has_ci)
option(CORVINTA_WERROR "warnings are errors, as at first where the variable CI is set" ${has_ci})
if(CORVINTA_WERROR)
    list(APPEND CORVINTA_WARNINGS -Werror)
endif()
if(CORVINTA_SANITIZE OR CMAKE_CXX_COMPILER_VERSION VERSION_GREATER_EQUAL 13)
    # Between a sanitizer's checks the compiler loses sight of what is initialized, and g++ 14 does in std::optional, too.
    list(APPEND CORVINTA_WARNINGS -Wno-maybe-uninitialized)
endif()

# z_unite(LIBRARY): with CORVINTA_UNITED it is compiled as one unit. Left out are sources with the property
# SKIP_UNITY_BUILD_INCLUSION, such as those with a system header whose macros would reach the sources behind them.
function(z_unite library)
    if(CORVINTA_UNITED)
        set_target_properties(${library} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE 0)
        # g++ takes the sources for headers, where a class may have no member whose type is in an unnamed namespace.
        target_compile_options(${library} PRIVATE -Wno-subobject-linkage)
    endif()
endfunction()

# z_tests(TARGET SOURCES... [DEPENDS targets...]): a GoogleTest program, each of its tests known to ctest. Nothing without
# CORVINTA_TESTS.
function(z_tests target)
    if(NOT CORVINTA_TESTS)
        return()
    endif()
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "SOURCES;DEPENDS")
    add_executable(${target} ${ARG_SOURCES})
    target_compile_options(${target} PRIVATE ${CORVINTA_WARNINGS})
    target_link_libraries(${target} PRIVATE ${ARG_DEPENDS} test_main)
    gtest_discover_tests(${target} DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300)
endfunction()

# z_find_sources(SOURCES TESTS): the *.cpp of this folder and its sub-folders, and those of them that end in _test.cpp.
# Left out are folders named "testing", which hold what several test programs link, and sub-folders with a
# CMakeLists.txt, which are libraries of their own.
function(z_find_sources sources_variable tests_variable)
    file(GLOB_RECURSE sources RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS *.cpp)
    file(GLOB libraries RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS */CMakeLists.txt)
    foreach(library IN LISTS libraries)
        cmake_path(GET library PARENT_PATH library)
        list(FILTER sources EXCLUDE REGEX "^${library}/")
    endforeach()
    set(tests ${sources})
    list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
    list(FILTER sources EXCLUDE REGEX "_test\\.cpp$|(^|/)testing/")
    set(${sources_variable} ${sources} PARENT_SCOPE)
    set(${tests_variable} ${tests} PARENT_SCOPE)
endfunction()

# z_library([NAME name] [DEPENDS targets...] [PRIVATE targets...] [TESTS targets...]): the static library of this folder,
# named after its path ("gui/draw" is gui_draw) unless CMake reserves that name, and the program gui_draw_test from the
# files ending in _test.cpp, which also links the last targets.
function(z_library)
    cmake_parse_arguments(PARSE_ARGV 0 ARG "" "NAME" "DEPENDS;PRIVATE;TESTS")
    file(RELATIVE_PATH name ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    string(REPLACE "/" "_" name ${name})
    if(ARG_NAME)
        set(name ${ARG_NAME})
    endif()
    z_find_sources(sources tests)
    add_library(${name} STATIC ${sources})
    target_compile_options(${name} PRIVATE ${CORVINTA_WARNINGS})
    target_link_libraries(${name} PUBLIC ${ARG_DEPENDS} Threads::Threads PRIVATE ${ARG_PRIVATE})
    z_unite(${name})
    if(tests)
        z_tests(${name}_test SOURCES ${tests} DEPENDS ${name} ${ARG_TESTS})
    endif()
endfunction()

# z_variants(TARGET SOURCE SETS avx2 avx512... [OPTIONS flags...]): a source of the target is vectorised whatever the
# build type, and compiled once more for each instruction set. The source tells its variants apart by __AVX2__ and
# __AVX512F__, and the program chooses among them by GetInstructionSetLevel.
function(z_variants target source)
    cmake_parse_arguments(PARSE_ARGV 2 ARG "" "" "SETS;OPTIONS")
    set(avx2 -mavx2 -mfma)
    set(avx512 ${avx2} -mavx512f -mavx512bw -mprefer-vector-width=512 -mtune=skylake-avx512)
    set_property(SOURCE ${source} APPEND PROPERTY COMPILE_OPTIONS -O3 ${ARG_OPTIONS})
    foreach(set IN LISTS ARG_SETS)
        add_library(${target}_${set} OBJECT ${source})
        target_compile_options(${target}_${set} PRIVATE ${CORVINTA_WARNINGS} ${${set}})
        target_sources(${target} PRIVATE $<TARGET_OBJECTS:${target}_${set}>)
    endforeach()
endfunction()

# z_program(NAME SOURCES... DEPENDS targets...): a program in build/bin.
function(z_program target)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "SOURCES;DEPENDS")
    add_executable(${target} ${ARG_SOURCES})
    target_compile_options(${target} PRIVATE ${CORVINTA_WARNINGS})
    target_link_libraries(${target} PRIVATE ${ARG_DEPENDS} Threads::Threads)
endfunction()

# z_resources(TARGET NAME FILES...): packs the files into a resource library and links it into the target. The header
# "NAME.h" then gives its bytes for ZResourceLibrary::LoadFromMemory: std::string_view NAME(). Resources are named after
# their files, or ID with ID=FILE. --tree=FILE begins with a tree that holds more than the resources. The files
# after --stored aren't compressed, and so open sooner.
function(z_resources target name)
    set(library ${CMAKE_CURRENT_BINARY_DIR}/${name}.zrf)
    set(source ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
    list(TRANSFORM ARGN REPLACE "^[^=]*=" "" OUTPUT_VARIABLE files)
    list(REMOVE_ITEM files --stored)
    add_custom_command(OUTPUT ${library}
        COMMAND zpack library ${library} ${ARGN}
        DEPENDS zpack ${files}
        WORKING_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR}
        VERBATIM)
    file(CONFIGURE OUTPUT ${CMAKE_CURRENT_BINARY_DIR}/${name}.h @ONLY CONTENT [[
#pragma once
#include <string_view>

std::string_view @name@();
]])
    file(CONFIGURE OUTPUT ${source} @ONLY CONTENT [[
#include "@name@.h"

asm(R"(
    .pushsection .rodata
    .balign 16
@name@_begin:
    .incbin "@library@"
@name@_end:
    .popsection
)");
extern "C" const char @name@_begin[], @name@_end[];

std::string_view @name@()
{
    return {@name@_begin, size_t(@name@_end - @name@_begin)};
}
]])
    set_source_files_properties(${source} PROPERTIES OBJECT_DEPENDS ${library} SKIP_UNITY_BUILD_INCLUSION ON)
    target_sources(${target} PRIVATE ${source})
    target_include_directories(${target} PRIVATE ${CMAKE_CURRENT_BINARY_DIR})
endfunction()
