#include "apps/manager/arguments.h"
#include "foundation/text/fold.h"
#include <optional>

namespace {

constexpr struct {
    std::u16string_view name;
    bool ZArguments::* value;
} Switches[] = {
    {u"/help", &ZArguments::help},
    {u"/silent", &ZArguments::silentMode},
    {u"/uninstall", &ZArguments::uninstallMode},
    {u"/launchfromplugin", &ZArguments::launchedFromPlugin},
    {u"/flcloud", &ZArguments::cloudMode},
};

bool ZArguments::* FindSwitch(const ZString& argument)
{
    for (const auto& option : Switches)
        if (EqualNoCaseFolded(argument, option.name))
            return option.value;
    return nullptr;
}

}

ZArguments::ZArguments(const ZStringArray& arguments)
{
    std::optional<ZString> list;
    bool listMayFollow = false;
    for (const ZString& argument : arguments) {
        // Typed in a terminal, which is where the answer belongs.
        if (argument == "--help") {
            help = silentMode = true;
            continue;
        }
        if (bool ZArguments::* option = FindSwitch(argument)) {
            this->*option = true;
            // People also write the names behind "/uninstall", or another switch between "/silent" and them.
            listMayFollow |= option == &ZArguments::silentMode || (option == &ZArguments::uninstallMode && !list);
            continue;
        }
        if (listMayFollow)
            list = list ? *list + u';' + argument : argument;
        else
            unknown.push_back(argument);
        listMayFollow = false;
    }
    if (!list)
        return;
    Split(*list, u';', silentPluginList);
    for (ZString& name : silentPluginList)
        name.Trim();
    std::erase(silentPluginList, ZString());
    namesNothing = silentPluginList.empty() && (uninstallMode || !list->IsEmpty());
    if (namesNothing)
        unknown = {*list};
}

ZString ZArguments::GetUsage()
{
    return "Usage: {zharborkeep} [/silent {list_of_plugins}] [/uninstall]\nIf list_of_plugins is empty, all will be "
           "(un)installed ";
}
