#pragma once
#include <array>

namespace qelt
{

/** The maker's pages and servers. The macros are build settings (see CMakeLists.txt). */
struct MakerAddresses
{
    const char* store = VELDENHAUS_STORE;    // answers the version check
    const char* bugReport = VELDENHAUS_WEBSITE "/bugs";
    const char* supportMail = VELDENHAUS_SUPPORT;
    const char* facebook = VELDENHAUS_WEBSITE "/facebook";
    const char* twitter = VELDENHAUS_WEBSITE "/twitter";
};

/** Where the products' editors differ in what they share. */
struct EditorTraits
{
    std::array<int, 3> toolbarHeights { 28, 35, 42 };       // at 100, 125 and 150 %
    int presetBoxWidth = 214;                               // at most, unscaled
    int fixedFrameRate = 0;                                 // 0 leaves the rate to the user

    const char* productPage = "";                           // an empty address opens nothing
    const char* manual = "";
    const char* videoTutorial = "";
    const char* editionPage = nullptr;                      // if there is one, a heart in the toolbar opens it
};

/** What the core and the editor's base have to know of a product. */
struct QeltProduct
{
    const char* name;               // "QELT Kelvor"
    const char* version;
    int numDataIds;                 // of its data interface
    const char* (*getOwnResource) (const char* identifier, int& size);
    EditorTraits editor {};
    MakerAddresses addresses {};

    /** Finds an embedded file by its identifier ("help_json") among the product's resources, then among the shared
        ones. The bytes end with a zero that `size` doesn't count. Gives null and a size of 0 if there is no such
        file. */
    const char* getNamedResource (const char* identifier, int& size) const;
};

} // namespace qelt
