// Compiled for each plug-in, with the macros that juce_add_plugin gives it.
#include "Product.h"

const char* const productName = JucePlugin_Name;
const char* const productManufacturer = JucePlugin_Manufacturer;
const char* const productVersion = JucePlugin_VersionString;
const char* const productVst3Category = JucePlugin_Vst3Category;
const unsigned int productManufacturerCode = JucePlugin_ManufacturerCode;
const unsigned int productCode = JucePlugin_PluginCode;
const int productVersionCode = JucePlugin_VersionCode;
