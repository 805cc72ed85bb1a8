#include "platform/end_request.h"
#include <csignal>
#include <semaphore.h>
#include <thread>

namespace platform {

// All that a signal handler may do is to raise it.
static sem_t requested;

void OnEndRequested(std::function<void()> function)
{
    sem_init(&requested, 0, 0);
    std::thread([function = std::move(function)] {
        while (sem_wait(&requested) != 0) { }
        function();
    }).detach();

    struct sigaction action = {};
    action.sa_handler = [](int) { sem_post(&requested); };
    action.sa_flags = SA_RESTART | SA_RESETHAND;
    for (int signal : {SIGINT, SIGTERM})
        sigaction(signal, &action, nullptr);
    // What was started with nohup goes on without its terminal.
    if (std::signal(SIGHUP, SIG_IGN) != SIG_IGN)
        sigaction(SIGHUP, &action, nullptr);
}

}
