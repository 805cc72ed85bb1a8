/*
 * Holds the program's one table of services, which is never destroyed and so stays usable during
 * exit.
 */
#include "gui/core/services.h"
#include <cstdio>

ZGuiServices& ZGuiServices::Get()
{
    static ZGuiServices& services = *new ZGuiServices;
    return services;
}

void ShowGuiError(ZControl* owner, const ZString& message)
{
    if (const auto& show = ZGuiServices::Get().showError)
        show(owner, message);
    else
        std::fprintf(stderr, "%s\n", message.ToUtf8().c_str());
}
