#include "platform/error.h"
#include <cerrno>
#include <cstring>

namespace platform {

const char* ErrorText(int error)
{
    if (error == ForeignLink)
        return "A link on the way there belongs to another user, or leads out of a shared folder";
    if (error == ForeignFile)
        return "It belongs to another user";
    const char* text = strerrordesc_np(error);
    return text ? text : "No error description available.";
}

bool IsNoRoom(int error)
{
    return error == ENOSPC || error == EDQUOT || error == EFBIG;
}

}
