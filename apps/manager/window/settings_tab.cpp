/*
 * Builds the settings page as rows in a scroller: plug-in options, addon folders and the offline
 * panel. The boxes and folders get either a pair of functions to read and write a value or the
 * option itself; some writes go straight to the model's options, others through the manager.
 * Refresh later renews the help of the two format boxes from the catalogue, then the page and the
 * offline panel. It uses pointers that the constructor fills, so it must not run before that is
 * done.
 */
#include "apps/manager/window/settings_tab.h"
#include "apps/manager/window/help_texts.h"
#include "apps/manager/window/offline_panel.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "gui/controls/check_box.h"
#include "gui/controls/edit.h"
#include "gui/controls/scroller_container.h"
#include "gui/dialogs/select_path.h"

ZSettingsTab::ZSettingsTab(ZControl* parent, ZManager& manager)
    : ZManagerPage(parent, "Settings", manager)
{
    ZScrollerContainer& scroller = AddScroller(*this, "Scroller", ZControlType::Empty);
    ZControl& page = scroller.GetContent();
    AddPluginSettings(AddRow(page).Add<ZPanel>("PluginSettingsPanel"));
    AddAddonSettings(AddRow(page).Add<ZPanel>("AddonSettingsPanel"));
    m_offline = &AddRow(page).Add<ZOfflinePanel>(manager);
    // The panel unfolds below the window's edge.
    m_offline->OnChange.AddHandler(this, [this, &scroller] {
        if (!m_offline->IsCollapsed())
            scroller.RevealDescendant(*m_offline);
    });
}

void ZSettingsTab::AddPluginSettings(ZControl& panel)
{
    // The lambdas below run after this function has returned. They may hold options by reference
    // because it names an object of m_model and not a local one.
    ZInstallOptions& options = m_model.options;
    panel.SetCaption("Plugin settings", ZCaptionType::Normal);
    panel.AddLayout<ZGridLayout>(2);
    EnableWith(Commands::PluginSettings,
        AddFolder(
            panel, "VstFolder", "VST plugins directory (64bit)", help::VstFolder,
            [&] { return options.GetVstFolder(); }, [&](const ZString& folder) { options.SetVstFolder(folder); }));

    AddHeading(panel, "Audio plugins installation type");
    // The member pointer picks the flag, so one lambda serves both formats. As a parameter it ends
    // with the call, so get and set must copy it.
    const auto addFormat = [&](const char* name, const ZString& help, bool ZPluginFormats::* format) {
        const auto get = [&options, format] { return options.GetFormats().*format; };
        const auto set = [this, format](bool isOn) {
            // Reads the formats anew at each change, so the other flag keeps its present value:
            // with VST on and VST3 off, ticking VST3 hands the manager both as on.
            ZPluginFormats formats = m_model.options.GetFormats();
            formats.*format = isOn;
            m_manager.SetFormats(formats);
            m_model.Save();
        };
        ZCheckBox& box = AddCheckBox(AddRow(panel), name, name, help, get, set);
        EnableWith(Commands::PluginSettings, box);
        return &box;
    };
    m_vst = addFormat("VST", help::Vst, &ZPluginFormats::vst);
    m_vst3 = addFormat("VST3", help::Vst3, &ZPluginFormats::vst3);

    AddGap(panel, 4);
    AddHeading(panel, "Additional installation settings");
    EnableWith(Commands::PluginSettings,
        AddCheckBox(AddRow(panel), "ZTWInstr", "Install ZTonewright factory instruments", help::Instruments,
            options.checkZtwInstr));
    AddCheckBox(AddRow(panel), "AutoPkgUpdate", "Auto plugin updates", help::AutoUpdate, options.checkAutoPkgUpdate);
    AddCheckBox(
        AddRow(panel), "AutoSelfUpdate", "Auto installer updates", help::AutoSelfUpdate, options.checkAutoSelfUpdate);
    AddCheckBox(AddRow(panel), "AutoClearPkgs", "Auto clear packages", help::AutoClear, options.checkAutoClearPkgs);

    AddGap(panel, 4);
    ZButton& deletePackages = AddButton(AddRow(panel), "DeletePackages", "Delete installation packages",
        help::DeletePackages, [this] { m_manager.installer.DeletePackages(); });
    deletePackages.layoutRatio.x = 0;
    EnableWith(Commands::DeletePackages, deletePackages);
}

void ZSettingsTab::AddAddonSettings(ZControl& panel)
{
    panel.SetCaption("Addon settings", ZCaptionType::Normal);
    panel.AddLayout<ZGridLayout>(2);
    ZPathSelector& downloads = AddFolder(
        panel, "DownloadFolder", "Download to", help::DownloadFolder,
        [this] { return m_model.options.GetAddonFolder(); },
        [this](const ZString& folder) { m_manager.SetAddonFolder(folder); });
    downloads.GetEdit().SetReadOnly(true);
    // Of settings that can't be read the folder is unknown, and can be chosen anew.
    const auto orNone = [](ZString (*get)()) {
        return [get] {
            // Stays empty when get() throws, as the assignment is then never reached.
            ZString folder;
            Attempt("Get folder", [&] { folder = get(); });
            return folder;
        };
    };
    AddFolder(panel, "FactoryFolder", "Thrumwell factory path", help::FactoryFolder, orNone(GetThrumwellFactoryPath),
        [this](const ZString& folder) {
            // Takes the plain getter, not the one wrapped by orNone, so a failure to read the old
            // folder is not turned into an empty path here.
            m_manager.addons.ChangeFolder(GetThrumwellFactoryPath, SetThrumwellFactoryPath, folder);
        });
    AddFolder(panel, "SampleFolder", "ZTonewright sample path", help::SampleFolder, orNone(GetSampleRoot),
        [this](const ZString& folder) { m_manager.addons.ChangeFolder(GetSampleRoot, SetSampleRoot, folder); });
}

void ZSettingsTab::Refresh()
{
    if (TakeNewCatalogue()) {
        const ZXmlItem& definition = m_model.GetCatalogue().installerDefinition;
        // Starts from the constant text each time, so a second catalogue replaces the hosts of the
        // first instead of adding to them. The attribute is plain text and must be escaped: "A &
        // B" becomes "A &amp; B".
        m_vst->SetHelpText(help::Vst + EscapeXmlText(definition.GetAttributeText("hostsVST")));
        m_vst3->SetHelpText(help::Vst3 + EscapeXmlText(definition.GetAttributeText("hostsVST3")));
    }
    ZManagerPage::Refresh();
    m_offline->Refresh();
}
