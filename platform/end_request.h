#pragma once
#include <functional>

namespace platform {

// Calls the function when the user or the system asks this program to end (Ctrl+C, a shutdown), on a thread of its own.
// A second request then ends the program at once. To be set once.
void OnEndRequested(std::function<void()> function);

}
