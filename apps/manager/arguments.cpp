#include "apps/manager/arguments.h"
#include "foundation/fold.h"

namespace {

constexpr struct {
    std::u16string_view name;
    bool ZArguments::*value;
} Switches[] = {
    {u"/help", &ZArguments::help},
    {u"/silent", &ZArguments::silent},
    {u"/uninstall", &ZArguments::uninstall},
    {u"/launchfromplugin", &ZArguments::launchedFromPlugin},
    {u"/flcloud", &ZArguments::cloud},
};

bool ZArguments::*FindSwitch(const ZString& argument)
{
    for (const auto& option : Switches)
        if (EqualNoCaseFolded(argument, option.name))
            return option.value;
    return nullptr;
}

}

ZArguments::ZArguments(const ZStringArray& arguments)
{
    bool listMayFollow = false;
    for (const ZString& argument : arguments) {
        if (bool ZArguments::*option = FindSwitch(argument)) {
            this->*option = true;
            listMayFollow = option == &ZArguments::silent;
            continue;
        }
        if (listMayFollow) {
            ZStringArray names;
            Split(argument, u';', names);
            for (ZString& name : names) {
                name.Trim();
                if (!name.IsEmpty())
                    plugins.push_back(name);
            }
        }
        listMayFollow = false;
    }
}

ZString ZArguments::GetUsage()
{
    return "Usage: {zharborkeep} [/silent {list_of_plugins}] [/uninstall]\n"
           "If list_of_plugins is empty, all will be (un)installed ";
}
