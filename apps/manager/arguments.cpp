#include "apps/manager/arguments.h"
#include "foundation/text/fold.h"

namespace {

constexpr struct {
    std::u16string_view name;
    bool ZArguments::*value;
} Switches[] = {
    {u"/help", &ZArguments::help},
    {u"/silent", &ZArguments::silentMode},
    {u"/uninstall", &ZArguments::uninstallMode},
    {u"/launchfromplugin", &ZArguments::launchedFromPlugin},
    {u"/flcloud", &ZArguments::cloudMode},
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
            // Overlooked behind "/uninstall", a name would mean all.
            listMayFollow = option == &ZArguments::silentMode || option == &ZArguments::uninstallMode;
            continue;
        }
        if (listMayFollow) {
            Split(argument, u';', silentPluginList);
            // Empty names stay: a list that names nothing must not be taken for none, which means all.
            for (ZString& name : silentPluginList)
                name.Trim();
        } else {
            unknown.push_back(argument);
        }
        listMayFollow = false;
    }
}

ZString ZArguments::GetUsage()
{
    return "Usage: {zharborkeep} [/silent {list_of_plugins}] [/uninstall]\nIf list_of_plugins is empty, all will be "
           "(un)installed ";
}
