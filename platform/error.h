#pragma once

namespace platform {

// What the system says about an error number, in English, without a line break. Take errno right after the failing
// call: anything in between may change it.
const char* ErrorText(int error);

}
