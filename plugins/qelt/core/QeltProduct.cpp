#include "qelt/core/QeltProduct.h"
#include <qelt_resources.h>

namespace qelt
{

const char* QeltProduct::getNamedResource (const char* identifier, int& size) const
{
    const auto* own = getOwnResource != nullptr ? getOwnResource (identifier, size) : nullptr;
    return own != nullptr ? own : qelt_resources::getNamedResource (identifier, size);
}

} // namespace qelt
