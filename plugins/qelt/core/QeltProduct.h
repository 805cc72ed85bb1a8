#pragma once

namespace qelt
{

/** What the core has to know of a product. */
struct QeltProduct
{
    const char* name;               // "QELT Kelvor"
    const char* version;
    int numDataIds;                 // of its data interface
    const char* (*getOwnResource) (const char* identifier, int& size);

    /** Finds an embedded file by its identifier ("help_json") among the product's resources, then among the shared
        ones. The bytes end with a zero that `size` doesn't count. Gives null and a size of 0 if there is no such
        file. */
    const char* getNamedResource (const char* identifier, int& size) const;
};

} // namespace qelt
