/*
 * Moves the interface's switches between memory and the attributes of GpuSettings. Load and Save
 * share the list of keys and members in ForEachSetting, so a setting added there is both read and
 * written. When they get to their ends, both hand two values on, to SetZbxDisabled and the thread
 * pool.
 */
#include "gui/core/global_settings.h"
#include "data/tree/tree_file.h"
#include "foundation/threads/thread_pool.h"
#include "runtime/shared_settings.h"

// Calls visit(key, member) for the settings that are written, too. The file has more attributes: those of the plug-ins,
// and the sample folder, which is the installer's.
template <class Visit> static void ForEachSetting(Visit visit)
{
    visit("Enable", &ZGlobalSettings::gpu);
    visit("HDPI", &ZGlobalSettings::hdpi);
    visit("FPS", &ZGlobalSettings::fps);
    visit("EnablePluginKeyboardInput", &ZGlobalSettings::enablePluginKeyboardInput);
    visit("EnableScrollingWithoutCtrl", &ZGlobalSettings::enableScrollingWithoutCtrl);
    visit("DisableZBX", &ZGlobalSettings::disableZbx);
    visit("TabletMode", &ZGlobalSettings::tabletMode);
    visit("UsePerformanceCores", &ZGlobalSettings::usePerformanceCores);
    visit("Colorize", &ZGlobalSettings::colorize);
    visit("ColorizePanels", &ZGlobalSettings::colorizePanels);
    visit("RightClickDefault", &ZGlobalSettings::rightClickDefault);
}

ZGlobalSettings& ZGlobalSettings::Get()
{
    static ZGlobalSettings settings;
    return settings;
}

void ZGlobalSettings::Load()
{
    const ZXmlItem tree = GpuSettings.Load();
    if (tree.GetAttributes().empty())
        return;
    const ZGlobalSettings defaults;
    // A missing key means the default, not the value held now, because Save removes what equals
    // its default.
    ForEachSetting([&](const char* key, auto member) { this->*member = tree.GetAttributeInt(key, defaults.*member); });
    // Not in ForEachSetting, so Save neither writes nor removes these three.
    doc = tree.GetAttributeInt("Doc");
    secretFeatures = tree.GetAttributeInt("SecretFeatures");
    testFeatures = tree.GetAttributeInt("TestFeatures");
    SetZbxDisabled(disableZbx);
    ZThreadPool::usesPerformanceCores = usePerformanceCores;
}

void ZGlobalSettings::Save() const
{
    const ZGlobalSettings defaults;
    GpuSettings.Change([&](ZXmlItem& tree) {
        ForEachSetting([&](const char* key, auto member) {
            // With fps at 40 the attribute FPS goes; at 60 it is written.
            if (this->*member == defaults.*member)
                tree.RemoveAttribute(key);
            else
                tree.SetAttribute(key, this->*member);
        });
    });
    SetZbxDisabled(disableZbx);
    ZThreadPool::usesPerformanceCores = usePerformanceCores;
}
