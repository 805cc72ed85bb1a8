#include "platform/error.h"
#include <cstring>

namespace platform {

const char* ErrorText(int error)
{
    const char* text = strerrordesc_np(error);
    return text ? text : "No error description available.";
}

}
