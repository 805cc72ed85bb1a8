#pragma once
#include "data/tree/preset_selection.h"
#include "gui/core/caption.h"
#include "gui/core/control.h"
#include "presets/preset_database.h"
#include "presets/preset_edits.h"

class ZPresetManagerWindow;

struct ZPresetBarOptions {
    // The button "Presets" shows the name of the current preset.
    bool showName = true;
    // The button "Presets" opens a menu in place of the browser.
    bool menuMode = false;
    bool random = true;
    // "Previous" and "Next"; with showName also "Create".
    bool stepButtons = true;
    // "Copy" and "Paste".
    bool clipboard = true;
    // "Random", which runs RandomizeSettings.
    bool randomSettings = false;
};

// Moves settings between an object, the owner, and the preset database of its product. A member of the owner:
//
//     m_presets.SetOwner(this, "ZThing", this);
//     m_presets.CreatePresetBar(*this);
//
// Operations throw, and do nothing while the manager is unbound; the buttons show what is thrown. A control argument
// owns the dialogs, and may be null. The owner may bind the manager anew, or delete it, while it is being called.
class ZPresetManager : public ZEventTarget {
public:
    ZPresetManager();
    ~ZPresetManager() override;
    ZPresetManager(const ZPresetManager&) = delete;
    ZPresetManager& operator=(const ZPresetManager&) = delete;

    // The owner control is laid out after a preset was applied. Another name or file closes the browser.
    void SetOwner(ZPresetObject* owner, const ZString& productName, ZControl* ownerControl = nullptr,
        const ZString& filePath = {});
    bool IsBound() const { return m_database != nullptr; }
    const ZString& GetProductName() const { return m_productName; }
    // Null while the manager is unbound.
    std::shared_ptr<ZPresetDatabase> GetDatabase() const { return m_database; }

    // The text of the button "Presets" while no preset is current, and the browser's title.
    ZString caption = "Presets";
    ZString exchangeAddress;
    // The randomizer's weights are the attributes "Probability" followed by this.
    ZString weightSuffix;
    // The owner may put a record of its own here. After a change, UpdatePresetCaption shows it.
    ZPresetSelection* selection = &m_ownSelection;

    // All are executed at once. The owner has accepted a preset, pasted or random settings; the sender is its control.
    ZEvent OnPresetLoaded;
    ZEvent OnRandomPresetLoaded;
    // After RandomizeSettings, in this order; the first only where the randomizer's folder allows post-processing.
    ZEvent OnPostProcess, OnSettingsRandomized;
    // Posted for the entry "Edit" of the menu.
    ZEvent OnEditRequested;

    // --- Loading. False when there is no preset, or as the owner answers. ---

    bool LoadPreset(const ZXmlItem& preset);
    // The preset also becomes current, whatever the owner answers.
    void LoadAsCurrent(ZPresetRef preset);
    // -1 or 1, and around at the ends.
    bool StepPreset(int32_t step);
    bool LoadRandomPreset();
    // Mixes new settings from the existing presets; none is current afterwards.
    void RandomizeSettings();
    // The complete preset at that place among the root's own.
    ZXmlItem LoadPresetByIndex(int32_t index) const;

    void SetCurrentPreset(const ZXmlItem& preset);
    // Null when there is none, or it is gone.
    ZPresetRef FindCurrentPreset() const;
    // The owner's picture of the preset, a heart and the name, as far as there are any.
    ZCaption GetPresetCaption(const ZXmlItem& preset, bool withHeart = false) const;

    // --- Saving. False when the user or the owner declines. ---

    // To the root; the new preset doesn't become current. The first lets the owner ask for the name.
    bool AddPreset(ZControl* control, const ZString& proposedName = {});
    bool CreatePreset(ZControl* control, const ZString& name);
    // To the folder, as the current preset. With keepHeader it gets the request's name.
    bool AddCurrentPreset(ZPresetRef folder, const ZPresetRequest& request);
    // The preset becomes current.
    bool ReplacePreset(ZControl* control, ZPresetRef preset, ZKeptAttributes kept);
    bool ReplaceCurrentPreset(ZControl* control);
    // For changes that rename, move or delete presets and folders, and add none: the current preset stays current, also
    // in all other rows with this database.
    void Reorganize(const std::function<void(ZXmlItem& root)>& change);
    // Reads an exported folder. Throws when the file is damaged, or holds no presets for the owner.
    ZXmlItem LoadExportedPresets(const ZString& path) const;

    // With Alt held, as readable XML.
    bool ClipboardCopy(ZControl& control);
    // False, and nothing changes, when the clipboard holds no settings for the owner.
    bool ClipboardPaste();

    // --- Buttons and windows (preset_row.cpp). The buttons go into the parent's caption bar. ---

    void CreatePresetBar(ZControl& parent, const ZPresetBarOptions& options = {});
    // Also hides the buttons of an unbound manager.
    void UpdatePresetCaption();

    void ShowPresetsMenu(ZControl& control, bool withEdit = false);
    // Opens the browser, or closes it when it is open. A plain window blocks the control's window meanwhile.
    void ShowManagerWindow(ZControl* control, bool isPlain = false);
    ZPresetManagerWindow* GetManagerWindow() const { return m_window.get(); }

    // Runs a user's command, and shows what it throws and what is wrong with the database's file.
    void RunCommand(ZControl* control, const std::function<void()>& command);

private:
    struct RowButton {
        ZControlPtr<> parent;
        ZCaptionButton* button = nullptr;
    };

    // An import or an older program may have brought another editor's presets, which would leave nothing but defaults.
    bool IsForOwner(const ZXmlItem& settings) const;
    bool Apply(const ZXmlItem& settings);
    void AnnounceLoaded();
    bool LoadFromRow(const std::function<size_t(const std::vector<const ZXmlItem*>&)>& choose);
    std::optional<ZXmlItem> SaveSettings(const ZPresetRequest& request);
    std::optional<ZPresetSelection> Append(ZPresetRef folder, const ZPresetRequest& request);
    void SetSelection(ZPresetSelection current);
    void OnManagerWindowClosed();
    void CloseManagerWindow();
    ZCaptionButton& AddButton(ZControl& parent, const char* name, ZCaption face, int8_t order, const ZString& help,
        std::function<void()> command);

    ZPresetObject* m_owner = nullptr;
    ZControlPtr<> m_ownerControl;
    ZString m_productName, m_filePath;
    std::shared_ptr<ZPresetDatabase> m_database;
    ZPresetSelection m_ownSelection;
    std::vector<RowButton> m_buttons;
    // The button that shows the current preset's name.
    RowButton m_nameButton;
    std::unique_ptr<ZPresetManagerWindow> m_window;
    // A weak pointer to it tells whether the manager has survived a call to its owner.
    const std::shared_ptr<void> m_life = std::make_shared<char>();
};

// Whether the developers' switch shows the randomizer's folders and the extra commands.
bool HasSecretFeatures();
