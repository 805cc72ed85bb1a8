# JUCE, compiled once for all plug-ins, and the mends that it needs.

find_package(JUCE CONFIG REQUIRED)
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

# The library passes on JUCE's definitions and include folders, but not its sources.
add_library(juce_modules STATIC)
target_link_libraries(juce_modules PRIVATE
    juce::juce_audio_utils juce::juce_cryptography juce::juce_dsp juce::juce_opengl
    juce_vst2_sdk png jpeg FLAC vorbisfile vorbisenc vorbis ogg)
target_compile_definitions(juce_modules PRIVATE
    JUCE_WEB_BROWSER=0
    # For HTTPS. Loaded at the first request, so that a plug-in opens without it.
    JUCE_USE_CURL=1
    JUCE_LOAD_CURL_SYMBOLS_LAZILY=1
    JUCE_USE_FLAC=1
    JUCE_USE_OGGVORBIS=1
    JUCE_DISPLAY_SPLASH_SCREEN=0
    JUCE_VST3_CAN_REPLACE_VST2=0
    JUCE_PLUGINHOST_VST=1
    JUCE_PLUGINHOST_VST3=1
    # MessageManager::runDispatchLoopUntil, for hosts and tests.
    JUCE_MODAL_LOOPS_PERMITTED=1)
# JUCE 7.0.5 calls curl by names that curl has since given up.
target_compile_options(juce_modules PRIVATE -DCURL_DISABLE_DEPRECATION)
target_compile_definitions(juce_modules INTERFACE $<TARGET_PROPERTY:juce_modules,COMPILE_DEFINITIONS>)
target_include_directories(juce_modules SYSTEM INTERFACE $<TARGET_PROPERTY:juce_modules,INCLUDE_DIRECTORIES>)
# JUCE's unused parts ask for libraries that nothing else needs.
target_link_options(juce_modules INTERFACE -Wl,--gc-sections)
juce_sanitizer_options(juce_modules)

# mend_juce(FILE FAULTY MENDED [FAULTY MENDED]...): writes a copy of one of JUCE's files with these texts replaced.
set(mended_juce ${CMAKE_CURRENT_BINARY_DIR}/mended_juce)
function(mend_juce file)
    file(READ ${JUCE_MODULES_DIR}/${file} text)
    foreach(faulty RANGE 1 ${ARGC} 2)
        math(EXPR mended "${faulty} + 1")
        if(mended LESS ARGC)
            string(FIND "${text}" "${ARGV${faulty}}" position)
            if(position EQUAL -1)
                message(FATAL_ERROR "This JUCE is not 7.0.5: ${file} lacks the text \"${ARGV${faulty}}\"")
            endif()
            string(REPLACE "${ARGV${faulty}}" "${ARGV${mended}}" text "${text}")
        endif()
    endforeach()
    # Not file(CONFIGURE): it would take the @ of Objective-C for variables.
    set(copy ${mended_juce}/${file})
    file(WRITE ${copy}.new "${text}")
    file(COPY_FILE ${copy}.new ${copy} ONLY_IF_DIFFERENT)
endfunction()

# mend_module(MODULE): compiles a module with its mended files.
function(mend_module module)
    set(source ${module}/${module}.cpp)
    mend_juce(${source} "\"${module}.h\"" "\"${module}/${module}.h\"")
    set_source_files_properties(${JUCE_MODULES_DIR}/${source} PROPERTIES HEADER_FILE_ONLY ON)
    set_source_files_properties(${mended_juce}/${source} PROPERTIES INCLUDE_DIRECTORIES ${JUCE_MODULES_DIR}/${module})
    target_sources(juce_modules PRIVATE ${mended_juce}/${source})
endfunction()

# JUCE serves messages until none is left. Where painting takes longer than an editor's tick, that is never: the host's
# window and all input would starve. While the socket has bytes, the loop around will call again.
mend_juce(juce_events/native/juce_linux_Messaging.cpp
    "while (auto msg = popNextMessage (fd))"
    [[const auto hasTimeLeft = [this, start = Time::getMillisecondCounter()]
      {
          const ScopedLock sl (lock);
          return bytesInSocket == 0 || Time::getMillisecondCounter() - start < 20;
      };
      while (auto msg = hasTimeLeft() ? popNextMessage (fd) : nullptr)]])
mend_module(juce_events)

# An X error on JUCE's connection would end the host, whose handler gets it: JUCE has one only for programs of its own.
# Windows of others come and go, so a question about the one that has the focus fails now and then. JUCE must have tried
# shared memory before: it learns by an error that a display is on another machine.
mend_juce(juce_gui_basics/native/x11/juce_linux_XWindowSystem.cpp
    "bool XWindowSystem::initialiseXDisplay()"
    [[void ignoreErrorsOf (::Display*);
      void passKeyToHost (ComponentPeer&, const XKeyEvent&);
      bool XWindowSystem::initialiseXDisplay()]]
    "// Setup input event handler" "ignoreErrorsOf (display);"

    # Whoever names no display wants none. JUCE joined the first one of the machine, and ended with it.
    [[displayName = ":0.0";]] "return false;"

    # An editor keeps the keyboard after a click, and with it the host's space bar. Keys that it doesn't use go on to the
    # host's window.
    "peer->handleKeyPress (keyCode, unicodeChar);"
    [[keyPressed = peer->handleKeyPress (keyCode, unicodeChar);

    if (! keyPressed && ComponentPeer::isValidPeer (peer) && peer->getParentWindow() != 0)
        passKeyToHost (*peer, keyEvent);]]
    [[            peer->handleKeyUpOrDown (false);
    }
]]
    [[            peer->handleKeyUpOrDown (false);
    }

    if (ComponentPeer::isValidPeer (peer) && peer->getParentWindow() != 0)
        passKeyToHost (*peer, keyEvent);
]]

    # The window may get the keyboard after a click has given it to one of the components inside, such as a value's text
    # field. JUCE took it away again, for whichever component had it last.
    "peer->handleFocusGain();"
    "if (! peer->getComponent().hasKeyboardFocus (true)) peer->handleFocusGain();")
mend_module(juce_gui_basics)
target_sources(juce_modules PRIVATE XErrors.cpp HostKeys.cpp)

mend_juce(juce_audio_processors/format_types/juce_VST3Common.h
    # Copying this list in every block allocates on the audio thread.
    "const auto mapping = map[busIndex];" "const auto& mapping = map[busIndex];"

    # A block longer than the host has announced would be copied beyond the end of this buffer.
    "void clear() { channelCounter = 0; }"
    [[void clear (int blockSize)
      {
          channelCounter = 0;

          if (blockSize > buffer.getNumSamples())
              buffer.setSize (buffer.getNumChannels(), blockSize);
      }]]
    "scratchBuffer.clear();" "scratchBuffer.clear ((int) data.numSamples);")

set(vst3_wrapper juce_audio_plugin_client/VST3/juce_VST3_Wrapper.cpp)
mend_juce(${vst3_wrapper}
    [["../utility/]] [["juce_audio_plugin_client/utility/]]

    # A damaged state ends the host: the size of JUCE's private data at its end is believed, and so are the sizes
    # inside that data. All it holds is the bypass switch, so the bytes of "Bypass = true" are looked for instead.
    "size -= privateDataSize + jucePrivDataIdentifierSize + sizeof (uint64);"
    [[size -= jucePrivDataIdentifierSize + sizeof (uint64);
      privateDataSize = privateDataSize <= size ? privateDataSize : 0;
      size -= privateDataSize;]]
    "size -= sizeof (uint64);"
    "size -= jmin (size, (uint64) sizeof (uint64));"
    "ValueTree::readFromData (data, static_cast<size_t> (sizeInBytes));"
    "std::string_view (static_cast<const char*> (data), static_cast<size_t> (sizeInBytes));"
    [[static_cast<bool> (privateData.getProperty ("Bypass", var (false)))]]
    [[privateData.ends_with (std::string_view ("Bypass\0\1\1\2\0", 11))]]

    # Each open editor lists the host's event loop, which is mostly the same one. Closing an editor removed all entries
    # of its loop, and the product's other editors froze.
    "hostRunLoops.erase (runLoop)" "hostRunLoops.extract (runLoop)"

    # A parameter answers -1 for a text that means nothing, which hosts would clamp to the minimum. Keep the value.
    "outValueNormalized = param.getValueForText (getStringFromVstTChars (text));"
    [[const auto value = param.getValueForText (getStringFromVstTChars (text));
      outValueNormalized = value < 0 ? getNormalized() : value;]])

set(vst2_wrapper juce_audio_plugin_client/VST/juce_VST_Wrapper.cpp)
mend_juce(${vst2_wrapper}
    [["../utility/]] [["juce_audio_plugin_client/utility/]]

    # With a dialog open, JUCE puts off deleting a closed editor until its next timer call. But the editor has stopped
    # the message thread and the host sends no more idle calls, so the host hangs when it removes the plug-in.
    # Only a modal loop would need the delay, and our editors run none.
    "deleteEditor (true);" "deleteEditor (false);")

# use_mended_juce(TARGET): builds a plug-in's VST3 and VST2 from the mended copies.
function(use_mended_juce target)
    set(client ${JUCE_MODULES_DIR}/juce_audio_plugin_client/juce_audio_plugin_client)
    set_source_files_properties(${client}_VST3.cpp ${client}_VST2.cpp PROPERTIES HEADER_FILE_ONLY ON)
    target_sources(${target}_VST3 PRIVATE ${mended_juce}/${vst3_wrapper})
    target_sources(${target}_VST PRIVATE ${mended_juce}/${vst2_wrapper})
    target_include_directories(${target}_VST3 SYSTEM BEFORE PRIVATE ${mended_juce})
endfunction()
