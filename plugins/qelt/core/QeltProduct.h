#pragma once

namespace qelt
{

/** What the core has to know of a product. */
struct QeltProduct
{
    const char* name;               // "QELT Kelvor"
    const char* version;
    int numDataIds;                 // of its data interface

    /** An embedded file by its identifier ("help_json"), or null. Zero-terminated. */
    const char* (*getNamedResource) (const char* identifier, int& size);
};

} // namespace qelt
