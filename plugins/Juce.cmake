# JUCE, compiled once for all plug-ins, and the mends that it needs.

# Where the system has another version, ./run and ./test unpack this one in build/juce.
find_package(JUCE 7.0.5 EXACT CONFIG REQUIRED PATHS ${PROJECT_SOURCE_DIR}/build/juce/usr)
juce_set_vst2_sdk_path(vst2)
# The free VST2 header is full of #warning lines.
target_compile_options(juce_vst2_sdk INTERFACE -Wno-cpp)

# juce_sanitizer_options(TARGETS...), for targets made of JUCE's sources. Under a sanitizer each compiler takes
# gigabytes, so only two run at once; and undefined behaviour inside JUCE is not ours to mend.
set_property(GLOBAL APPEND PROPERTY JOB_POOLS sanitized_juce=2)
function(juce_sanitizer_options)
    if(CORVINTA_SANITIZE)
        set_target_properties(${ARGN} PROPERTIES JOB_POOL_COMPILE sanitized_juce)
        foreach(target IN LISTS ARGN)
            target_compile_options(${target} PRIVATE -g1 -fno-sanitize=undefined)
        endforeach()
    endif()
endfunction()

# The library passes on JUCE's definitions and include folders, but not its sources. Headers of the modules that it lacks
# can be included, too, for the numbers in them.
add_library(juce_modules STATIC)
# The static library: each Debian has a FLAC of its own, and a plug-in is to open on all.
find_library(LIBFLAC libFLAC.a REQUIRED)
target_link_libraries(juce_modules PRIVATE
    juce::juce_audio_processors juce::juce_dsp juce::juce_opengl
    juce_vst2_sdk png jpeg ${LIBFLAC} vorbisfile vorbisenc vorbis ogg)
target_compile_definitions(juce_modules PRIVATE
    JUCE_WEB_BROWSER=0
    # For HTTPS. Loaded at the first request, so that a plug-in opens without it.
    JUCE_USE_CURL=1
    JUCE_LOAD_CURL_SYMBOLS_LAZILY=1
    JUCE_USE_FLAC=1
    JUCE_USE_OGGVORBIS=1
    JUCE_USE_MP3AUDIOFORMAT=1
    JUCE_DISPLAY_SPLASH_SCREEN=0
    JUCE_VST3_CAN_REPLACE_VST2=0
    # Only plughost and the tests load plug-ins.
    JUCE_PLUGINHOST_VST=$<BOOL:${CORVINTA_TESTS}>
    JUCE_PLUGINHOST_VST3=$<BOOL:${CORVINTA_TESTS}>
    # MessageManager::runDispatchLoopUntil, for hosts and tests.
    JUCE_MODAL_LOOPS_PERMITTED=1)
# JUCE 7.0.5 calls curl by names that curl has since given up.
target_compile_options(juce_modules PRIVATE -DCURL_DISABLE_DEPRECATION)
target_compile_definitions(juce_modules INTERFACE $<TARGET_PROPERTY:juce_modules,COMPILE_DEFINITIONS>)
target_include_directories(juce_modules SYSTEM INTERFACE $<TARGET_PROPERTY:juce_modules,INCLUDE_DIRECTORIES>)
# JUCE's unused parts ask for libraries that nothing else needs.
target_link_options(juce_modules INTERFACE -Wl,--gc-sections)
juce_sanitizer_options(juce_modules)

# JUCE's faults are mended in copies of its files. Each patch in patches/ says on top which fault it mends, and they apply
# in the order of their names; where another JUCE has changed the place, configuring fails and names the patch.
set(mended_juce ${CMAKE_CURRENT_BINARY_DIR}/mended_juce)

# copy_juce(FILE FOLDER): without the line ends of Windows, which the patches haven't either.
function(copy_juce file folder)
    file(READ ${JUCE_MODULES_DIR}/${file} text)
    string(REPLACE "\r" "" text "${text}")
    file(WRITE ${folder}/${file} "${text}")
endfunction()

# mend_juce(MODULES...): makes the copies, and compiles these modules from theirs.
function(mend_juce)
    set(draft ${mended_juce}.new)
    file(REMOVE_RECURSE ${draft})
    # What is compiled from its copy: the wrappers below with this header, and the sources of these modules.
    set(compiled "juce_audio_plugin_client/.*/juce_VST3?_Wrapper\\.cpp|juce_audio_processors/.*/juce_VST3Common\\.h")
    foreach(module IN LISTS ARGN)
        string(APPEND compiled "|${module}/.*\\.cpp")
        set(source ${module}/${module}.cpp)
        copy_juce(${source} ${draft})
        set_source_files_properties(${JUCE_MODULES_DIR}/${source} PROPERTIES HEADER_FILE_ONLY ON)
        set_source_files_properties(${mended_juce}/${source} PROPERTIES INCLUDE_DIRECTORIES ${JUCE_MODULES_DIR}/${module})
        target_sources(juce_modules PRIVATE ${mended_juce}/${source})
    endforeach()

    file(GLOB patches CONFIGURE_DEPENDS patches/*.patch)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${patches})
    foreach(patch IN LISTS patches)
        file(STRINGS ${patch} files REGEX "^--- a/")
        list(TRANSFORM files REPLACE "^--- a/" "")
        cmake_path(GET patch FILENAME name)
        set(base "JUCE 7.0.5")
        foreach(file IN LISTS files)
            if(NOT file MATCHES "^(${compiled})$")
                message(SEND_ERROR "${patch} would do nothing: ${file} isn't compiled from its copy.")
            endif()
            if(NOT EXISTS ${draft}/${file})
                copy_juce(${file} ${draft})
            endif()
            list(APPEND base ${patches_of_${file}})
            list(APPEND patches_of_${file} ${name})
        endforeach()
        execute_process(COMMAND patch --strip=1 --force --no-backup-if-mismatch --reject-file=- --input=${patch}
            WORKING_DIRECTORY ${draft} RESULT_VARIABLE failure OUTPUT_VARIABLE output ERROR_VARIABLE output)
        if(failure)
            list(REMOVE_DUPLICATES base)
            list(JOIN base " + " base)
            message(SEND_ERROR "${patch} doesn't fit ${base}:\n${output}")
        endif()
    endforeach()

    # Neither Ninja nor ccache notices that a file includes a new copy in place of JUCE's own, so each names all copies.
    file(GLOB_RECURSE files RELATIVE ${draft} ${draft}/*)
    foreach(file IN LISTS files)
        file(APPEND ${draft}/${file} "// Mended: ${files}\n")
    endforeach()

    # What stays the same keeps its time, so that it isn't compiled again.
    file(GLOB_RECURSE left_over ${mended_juce}/*)
    list(TRANSFORM files PREPEND ${mended_juce}/ OUTPUT_VARIABLE copies)
    list(REMOVE_ITEM left_over ${copies})
    foreach(file IN LISTS files)
        cmake_path(GET file PARENT_PATH folder)
        file(MAKE_DIRECTORY ${mended_juce}/${folder})
        file(COPY_FILE ${draft}/${file} ${mended_juce}/${file} ONLY_IF_DIFFERENT)
    endforeach()
    file(REMOVE_RECURSE ${draft} ${left_over})
endfunction()
mend_juce(juce_core juce_events juce_gui_basics)
target_sources(juce_modules PRIVATE XErrors.cpp HostKeys.cpp)

# The wrappers that make a VST3 and a VST2 of a processor, compiled once for all plug-ins (see Product.h).
set(client ${JUCE_MODULES_DIR}/juce_audio_plugin_client)
foreach(format VST3 VST)
    set(wrapper juce_${format}_wrapper)
    add_library(${wrapper} OBJECT ${mended_juce}/juce_audio_plugin_client/${format}/juce_${format}_Wrapper.cpp)
    target_link_libraries(${wrapper} PRIVATE juce_modules juce_vst2_sdk)
    target_compile_definitions(${wrapper} PRIVATE
        $<TARGET_PROPERTY:juce_audio_plugin_client_${format},INTERFACE_COMPILE_DEFINITIONS>)
    target_compile_options(${wrapper} PRIVATE -include ${CMAKE_CURRENT_SOURCE_DIR}/Product.h)
    # From the second the copies find "../utility/...".
    target_include_directories(${wrapper} SYSTEM BEFORE PRIVATE ${mended_juce} ${client}/${format})
    juce_sanitizer_options(${wrapper})
endforeach()
target_sources(juce_VST_wrapper PRIVATE ${client}/juce_audio_plugin_client_utils.cpp)

# use_shared_wrappers(TARGET): a plug-in from juce_add_plugin takes them in place of its own.
function(use_shared_wrappers target)
    foreach(property IS_SYNTH IS_MIDI_EFFECT IS_ARA_EFFECT NEEDS_MIDI_INPUT NEEDS_MIDI_OUTPUT
            EDITOR_WANTS_KEYBOARD_FOCUS COMPANY_WEBSITE COMPANY_EMAIL)
        get_target_property(value ${target} JUCE_${property})
        if(value)
            message(FATAL_ERROR "${target} asks for ${property}, which the shared wrappers don't have: see Product.h.")
        endif()
    endforeach()
    file(GLOB own_wrappers ${client}/*.cpp)
    set_source_files_properties(${own_wrappers} PROPERTIES HEADER_FILE_ONLY ON)
    target_sources(${target} PRIVATE ${PROJECT_SOURCE_DIR}/plugins/Product.cpp)
    foreach(format VST3 VST)
        target_sources(${target}_${format} PRIVATE $<TARGET_OBJECTS:juce_${format}_wrapper>)
        set_target_properties(${target}_${format} PROPERTIES LINKER_LANGUAGE CXX)
    endforeach()
endfunction()
