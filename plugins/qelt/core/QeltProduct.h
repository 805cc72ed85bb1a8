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

    /** An embedded file by its identifier ("help_json"): the product's own, or one that all products share. It ends with
        a zero that doesn't count. Null and a size of 0 if there is none. */
    const char* getNamedResource (const char* identifier, int& size) const;
};

} // namespace qelt
