// The VST2 interface for JUCE's wrapper and JUCE's hosts: the free header of Debian's fst-dev, put right where it
// leaves numbers open or lays out a struct differently from what hosts and plug-ins exchange.
// JUCE includes this inside a namespace, so nothing but the free header may be included here.
#pragma once

#define FST_DONT_DEPRECATE_UNKNOWN

// The names that are redefined below are renamed while the free header is read.
#define audioMasterIOChanged     fst_audioMasterIOChanged
#define audioMasterUpdateDisplay fst_audioMasterUpdateDisplay
#define effSetBypass             fst_effSetBypass
#define effGetTailSize           fst_effGetTailSize
#define VstSpeakerArrangement    fst_VstSpeakerArrangement
#define VstTimeInfo              fst_VstTimeInfo
#define VstPinProperties         fst_VstPinProperties
#define kVstPinIsActive          fst_kVstPinIsActive
#define kVstPinIsStereo          fst_kVstPinIsStereo
#define kVstPinUseSpeaker        fst_kVstPinUseSpeaker

#include <pluginterfaces/fst/aeffectx.h>

#undef audioMasterIOChanged
#undef audioMasterUpdateDisplay
#undef effSetBypass
#undef effGetTailSize
#undef VstSpeakerArrangement
#undef VstTimeInfo
#undef VstPinProperties
#undef kVstPinIsActive
#undef kVstPinIsStereo
#undef kVstPinUseSpeaker

// Without these a host never hears of a new latency, and its bypass does nothing.
constexpr auto audioMasterIOChanged = static_cast<AudioMasterOpcodesX> (13);
constexpr auto audioMasterUpdateDisplay = static_cast<AudioMasterOpcodesX> (42);
constexpr auto effSetBypass = static_cast<t_fstPluginOpcode> (44);
constexpr auto effGetTailSize = static_cast<t_fstPluginOpcode> (52);

// Without these a host takes a plug-in with a side chain for one with mono buses only.
enum VstPinPropertiesFlags
{
    kVstPinIsActive = 1,
    kVstPinIsStereo = 2,
    kVstPinUseSpeaker = 4
};

// JUCE allocates this struct by its size and fills in up to eight speakers.
struct VstSpeakerArrangement
{
    VstInt32 type;
    VstInt32 numChannels;
    VstSpeakerProperties speakers[8];
};

struct VstTimeInfo
{
    double samplePos;
    double sampleRate;
    double nanoSeconds;
    double ppqPos;
    double tempo;
    double barStartPos;
    double cycleStartPos;
    double cycleEndPos;
    VstInt32 timeSigNumerator;
    VstInt32 timeSigDenominator;
    VstInt32 smpteOffset;
    VstInt32 smpteFrameRate;
    VstInt32 samplesToNextClock;
    VstInt32 flags;
};

struct VstPinProperties
{
    char label[64];
    VstInt32 flags;
    VstInt32 arrangementType;
    char shortLabel[8];
    char future[48];
};
