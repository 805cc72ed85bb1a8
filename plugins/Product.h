#pragma once

/*  What tells our plug-ins apart. JUCE's wrappers for VST3 and VST2 know it as macros of the build, so they would have
    to be compiled for each plug-in. Here they are compiled once, with this header before them, and read it from
    Product.cpp.
*/
extern const char* const productName;
extern const char* const productManufacturer;
extern const char* const productVersion;
extern const char* const productVst3Category;
extern const unsigned int productManufacturerCode;
extern const unsigned int productCode;
extern const int productVersionCode;

#ifndef JucePlugin_Name
 #define JucePlugin_Name                productName
 #define JucePlugin_Manufacturer        productManufacturer
 #define JucePlugin_VersionString       productVersion
 #define JucePlugin_Vst3Category        productVst3Category
 #define JucePlugin_ManufacturerCode    productManufacturerCode
 #define JucePlugin_PluginCode          productCode
 #define JucePlugin_VSTUniqueID         productCode
 #define JucePlugin_VersionCode         productVersionCode

 // The same for all: effects without MIDI. corvinta_plugin refuses others.
 #define JucePlugin_ManufacturerWebsite ""
 #define JucePlugin_ManufacturerEmail   ""
 #define JucePlugin_VSTCategory         kPlugCategEffect
 #define JucePlugin_IsSynth             0
 #define JucePlugin_IsMidiEffect        0
 #define JucePlugin_WantsMidiInput      0
 #define JucePlugin_ProducesMidiOutput  0
 #define JucePlugin_EditorRequiresKeyboardFocus 0
#endif
