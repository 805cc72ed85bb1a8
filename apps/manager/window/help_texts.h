#pragma once

// The help of the main window's controls, as markup.
namespace help {

using Text = const char16_t*;

// --- The frame ---

constexpr Text Window
    = u"<name>Download & Install</name> feature on addons tab lets you easily download and install various addons from "
      u"our servers. Simply select which addons you want and let it run, and it will do all the magic ensuring data "
      u"has been downloaded and installed correctly.";
constexpr Text ScaleDown = u"<name>Scale down</name> zooms the GUI out.";
constexpr Text ScaleUp = u"<name>Scale up</name> zooms the GUI in.";
constexpr Text Tabs = u"<name>Tab selector</name> switches between subsections.";
constexpr Text Close = u"<name>Close</name> button closes ZHarborkeep. It makes any download and installation stop. "
                       u"Addons downloads will be automatically resumed when you run ZHarborkeep later.";

// --- Plugins ---

constexpr Text PluginTile = u"<name>Plugin</name> tile shows whether the plugin is installed. Click its image to "
                            u"select or de-select it for installation, and the 'home' icon to open its web page.";
constexpr Text Search = u"<name>Search</name> filters the list of available plugins to those containing the keywords "
                        u"in their name.";
constexpr Text Clear = u"<name>Clear</name> button deletes all text in the search field.";
constexpr Text SelectedCount = u"<name>Selected plugin count</name> shows total count of selected plugins.";
constexpr Text SelectAll = u"<name>Select all</name> selects all plugins for install / change process.";
constexpr Text SelectNone = u"<name>Select none</name> de-selects all plugins.";
constexpr Text PluginVersion = u"<name>Plugin version number</name> refers to the currently installed Corvinta plugin "
                               u"version number. If no version is installed, v17 will be shown by default.";
constexpr Text InstallerVersion = u"<name>Harborkeep version number</name> refers to version number of this installer.";
constexpr Text VersionMode
    = u"<name>Version mode</name> allows you to select a specific version of the plugins. ZHarborkeep will reinstall "
      u"all plugins to match the selected version.\nThere are three available modes :\nManual - Refers to a specific "
      u"available plugin version. This version remains fixed until you change it again, either to another manual "
      u"version or by switching to one of the automatic modes.\nAutomatic - ZHarborkeep will use only the most recent "
      u"stable plugin packages. Beta packages are not used.\nAutomatic + Beta - ZHarborkeep will use the latest stable "
      u"packages and, if newer beta packages are available, they will also be used.\n\nWhen ZHarborkeep is in manual "
      u"mode, no updates will be performed. When it is in Latest or Latest + beta mode, it will check for updates.\nIf "
      u"updates are available, they will either be :\nInstalled automatically - if the 'Auto plugin updates' option in "
      u"the settings tab is enabled.\nPrompted for confirmation - if the option is disabled, you will be asked whether "
      u"to proceed with the update.";
constexpr Text Install
    = u"<name>INSTALL / CHANGE</name> installs all selected plugins or instruments.<p>If you "
      u"de-select some plugin or instrument and click on this button, such item will be uninstalled. "
      u"You can install and uninstall plugins at the same time.";
constexpr Text Repair
    = u"<name>Repair installation</name> reinstalls (repairs) all installed plugin and instrument packages. This may "
      u"be useful i.e. if you deleted by accident some of the installations files, or your computer was restarted "
      u"during installation process etc.<p>You have option to repair the installation using currently downloaded "
      u"installation packages (faster) or re-download installation packages again, which is slower, but recommended in "
      u"case of malfunctioning installation. Note, that if you select new or de-select already installed plugin(s), "
      u"repair process will take this into account as well and installs respectively uninstalls de-selected plugins.";
constexpr Text UninstallAll
    = u"<name>Uninstall all</name> uninstalls all installed plugins or instruments.<p>If you want to uninstall just "
      u"one plugin or instrument, de-select it and use the <reference>INSTALL / CHANGE</reference> button instead.";

// --- Addons ---

constexpr Text InstallAddon = u"<name>Download & Install</name> button puts the addon to the download queue. The "
                              u"engine then downloads the addons one by one and after one has been downloaded, it is "
                              u"also immediately installed.\nYou can also stop/pause the addon download if you need "
                              u"to. When you click on this button again, it will resume previous download.";
constexpr Text InstalledAddon
    = u"<name>Installed version</name> shows which version of the addon is installed. To install it again, such as "
      u"after some of its sounds were lost, double-click this text.";
constexpr Text InstallAllAddons = u"<name>Install all</name> lets you install all ZTonewright or Thrumwell addons at "
                                  u"once. They will be put into download queue and after download will be installed.";
constexpr Text InstallAddonFiles
    = u"<name>Install manually/3rd party addons</name> lets you install multiple ZTonewright or Thrumwell addons you "
      u"have already downloaded. This gets handy if you download some 3rd party addons, download Corvinta addons "
      u"manually, or if you backup the downloaded files and want to use them again. Simply select all the files you "
      u"want to install and let the engine do the magic.";
constexpr Text UninstallAddons = u"<name>Uninstall addons</name> button displays all installed addons including 3rd "
                                 u"party stuff and lets you uninstall them.";

// --- Settings ---

constexpr Text VstFolder
    = u"<name>VST plugins directory (64bit)</name> specifies directory containing 64-bit VST plugins. If you specify "
      u"an invalid directory, the VST plugins will not be available.\nIf in doubt, set this folder to ~/.vst/Corvinta";
// The catalogue's list of hosts follows each of these two.
constexpr Text Vst
    = u"Installs all VST plugins. You can disable this if you do not need VST plugins.<p>VST is supported by: ";
constexpr Text Vst3
    = u"Installs all VST3 plugins. You can disable this if you do not need VST3 plugins.<p>VST3 is supported by: ";
constexpr Text Instruments = u"Installs the main set of ZTonewright instruments, which can be used with ZTonewright "
                             u"and its light edition. You do not need them if you only install the free player.";
constexpr Text AutoUpdate = u"This option applies only to 'Latest' or 'Latest + beta' modes. It has no effect in "
                            u"Manual mode (when a specific plugin version is used). In either automatic mode, this "
                            u"option acts as a safeguard : If enabled, updates will be installed automatically without "
                            u"prompting you. If disabled, you will be asked whether to proceed with the update.";
constexpr Text AutoSelfUpdate
    = u"Will ZHarborkeep itself be updated automatically without your prompt?<p>If automatic update is disabled, you "
      u"can choose whether to update ZHarborkeep to the newest version or not. Note: It is strongly recommended to "
      u"keep this option set to ON, as it brings all essential bug fixes and security updates to ZHarborkeep.";
constexpr Text AutoClear
    = u"Automatic delete of installation packages<p>If enabled ZHarborkeep will automatically manage to clear unused "
      u"installation packages - older or other versions packages. Disabling it is useful in case you want to compare "
      u"(performing installation) of some older plugin version behaviour with the current plugin version behaviour and "
      u"did not want to download all the packages again on each version change. Note: It is recommended to keep this "
      u"option set to ON unless you test different plugin versions, which can save a lot of disc space.";
constexpr Text DeletePackages
    = u"<name>Delete installation packages</name> allows you to delete ALL installation package files (package cache). "
      u"While it is generally not recommended, as the installer maintains this cache with minimal size, it can be "
      u"helpful for users with very limited disk space. You can use this option after completing the plugin or "
      u"instrument installation. In other words, it’s best to clear the cache only when no further installations or "
      u"updates are expected. Please note that clearing the cache can free up to 700MB of disk space, but future "
      u"plugin installations will require re-downloading the necessary packages";
constexpr Text DownloadFolder
    = u"<name>Download to</name> specifies the folder to download the addons to. All downloaded addons are stored in "
      u"this folder, with a subfolder named Corvinta always created by ZHarborkeep for better organization. For this "
      u"reason, it is only possible to set this folder via the browse button. An addon is just a huge file containing "
      u"all the resources in highly compressed form. Once the engine downloads it, it will install all the resources "
      u"it holds into proper folders. After that you can delete the addon file, but it is recommended to keep it, just "
      u"in case you want to use them in the future";
constexpr Text FactoryFolder
    = u"<name>Thrumwell factory path</name> controls the location of all the Thrumwell data, from samples to rhythms. "
      u"However note that some of the Thrumwell addons may require dozens of gigabytes of space.";
constexpr Text SampleFolder
    = u"<name>ZTonewright sample path</name> controls the location of all samples for ZTonewright. It is highly "
      u"recommended to use a fast SSD drive, so that the streaming is quick enough. However note that some of the "
      u"ZTonewright addons may require dozens of gigabytes of space.";

// --- Offline installation ---

constexpr Text OfflineFolder
    = u"<name>Download offline installation data to</name> specifies the folder where all downloaded offline data are "
      u"saved. By default, this folder is set to the same location as the 'Download to' folder. This allows addons to "
      u"share the same location when transferred to another machine, saving disk space. If you set this folder to a "
      u"different location than the 'Download to' folder, a copy of all selected addons will be made during the "
      u"download of offline installation data.";
constexpr Text PrepareOffline
    = u"<name>Download offline installation data</name> creates a full offline installation folder for another "
      u"machine, with all packages: plugins, addons and the ZHarborkeep installers. This is particularly useful for "
      u"computers without an internet connection. Note that you must prepare the offline install folder on a computer "
      u"with an active internet connection. The offline installation data will be prepared using the same version "
      u"settings as your current ZHarborkeep mode. For example, if you are using Manual mode with version 17.05, the "
      u"offline installation packages will match that version. In Automatic mode, the latest stable (or beta, if "
      u"Latest + beta is enabled) packages will be included. If you need to include addons like "
      u"ZTonewrightEssentials, click the 'addons' button first and select the ones you want to include. This is the "
      u"first part of the offline installation. Once the preparation process is complete, copy the folder with the "
      u"offline installation data to an external drive, then select it on the target computer to load the offline "
      u"installation data.";
constexpr Text LoadOffline
    = u"<name>Load offline installation data</name> loads the offline installation data, with all packages needed for "
      u"effects, instruments and addons. Note that you have to prepare the folder with offline installation data on a "
      u"computer with an active internet connection first.";
constexpr Text PcInstaller = u"Include the ZHarborkeep installer for PC (Linux). If not checked, you can alternatively "
                             u"download the installer for each platform from our website.";
constexpr Text MacInstaller = u"Include the ZHarborkeep installer for Apple macOS. If not checked, you can "
                              u"alternatively download the installer for each platform from our website.";
constexpr Text OfflineAddons = u"Here you can select which addons will be included in the offline installation data.\n "
                               u"Pay attention to ZTonewright and Thrumwell instruments, as these require the "
                               u"essential addons (ZTonewright essentials and Thrumwell essentials).";

}
