/*
 * Moves settings between an owner object and the preset database of its product. Loading reads a
 * preset, checks that it suits the owner, applies it and announces the result; saving lets the
 * owner fill a separate element, which a change of the database then stores. The current preset is
 * kept as a record of name, reference and index, not as a pointer, and is looked up in a fresh
 * list when it is needed. Since the owner may delete or rebind the manager while it is being
 * called, methods take what they need afterwards into locals and ask a weak pointer to m_life
 * before they go on.
 */
#include "gui/presets/preset_manager.h"
#include "data/tree/settings_archive.h"
#include "foundation/random.h"
#include "foundation/text/format.h"
#include "gui/core/clipboard.h"
#include "gui/core/global_settings.h"
#include "gui/dialogs/message_box.h"
#include "gui/presets/browser.h"
#include "net/website.h"
#include "presets/preset_lookup.h"
#include "presets/preset_randomizer.h"

bool HasSecretFeatures()
{
    return ZGlobalSettings::Get().secretFeatures != 0;
}

// Describes a preset so that it can be found again in a later state of the tree. The list is made
// from the topmost parent, so the preset must already hang in its tree; a detached copy would be
// its own root.
static ZPresetSelection MakeRecord(const ZXmlItem& preset)
{
    const ZXmlItem* root = &preset;
    while (root->GetParent())
        root = root->GetParent();
    const ZPresetPointers presets = CollectPresets(*root, HasSecretFeatures());
    // A preset that the list leaves out gets the list's size as its index, for example 4 beside
    // four listed presets.
    return {preset.GetAttributeText("name"), GetPresetReference(preset, presets),
        int32_t(std::ranges::find(presets, &preset) - presets.begin())};
}

namespace {

// The picture stands before the rest.
class PicturedCaption : public ZCaptionPainter {
public:
    PicturedCaption(std::shared_ptr<const ZCaptionPainter> picture, ZCaption rest)
        : m_picture(std::move(picture))
        , m_rest(std::move(rest))
    {
    }

    ZSize Measure(ZDrawerStyle& style) const override
    {
        const ZSize picture = m_picture->Measure(style), rest = m_rest.Measure(style);
        // The widths add up and the taller part gives the height: a picture of 50 by 20 before a
        // text of 30 by 14 takes 80 by 20.
        return {picture.width + rest.width, std::max(picture.height, rest.height)};
    }
    void Paint(ZDrawer& drawer, const ZRect& rect, uint8_t alpha) const override
    {
        // The right edge belongs to the rectangle, hence the "- 1": a picture of width 50 at 10
        // covers 10 to 59, and the rest begins at 60.
        const int32_t end = rect.left + m_picture->Measure(*drawer.GetStyle()).width;
        m_picture->Paint(drawer, {rect.left, rect.top, end - 1, rect.bottom}, alpha);
        m_rest.Paint(drawer, {end, rect.top, rect.right, rect.bottom}, alpha);
    }

private:
    const std::shared_ptr<const ZCaptionPainter> m_picture;
    const ZCaption m_rest;
};

}

// All that exist.
static std::vector<ZPresetManager*>& GetManagers()
{
    // Allocated and never freed, so that a manager destroyed while the program ends still finds
    // the list from which it removes itself.
    static auto& managers = *new std::vector<ZPresetManager*>;
    return managers;
}

ZPresetManager::ZPresetManager()
    : exchangeAddress(GetWebAddress("/zonlinepresetexchangev11.php"))
{
    GetManagers().push_back(this);
}

ZPresetManager::~ZPresetManager()
{
    std::erase(GetManagers(), this);
    CloseManagerWindow();
}

void ZPresetManager::SetOwner(
    ZPresetObject* owner, const ZString& productName, ZControl* ownerControl, const ZString& filePath)
{
    m_owner = owner;
    m_ownerControl = ownerControl;
    // The same product and file keep the database and an open browser; just the owner and its
    // control are exchanged.
    if (EqualNoCaseFolded(productName, m_productName) && filePath == m_filePath)
        return;
    CloseManagerWindow();
    m_productName = productName;
    m_filePath = filePath;
    // Only when both name and file are empty is the manager unbound. One of them is enough to ask
    // for a database.
    m_database = productName.IsEmpty() && filePath.IsEmpty() ? nullptr : ZPresetDatabase::Get(productName, filePath);
    UpdatePresetCaption();
}

void ZPresetManager::RunCommand(ZControl* control, const std::function<void()>& command)
{
    // Both locals outlive the manager, which the command may delete. After the command, neither a
    // member nor the raw control pointer is used.
    const ZControlPtr owner(control);
    const auto database = m_database;
    if (!database)
        return;
    RunOrShowError(control, command);
    if (const auto warning = database->TakeWarning())
        ShowErrorMessage(owner, *warning);
}

// --- Loading ---

bool ZPresetManager::IsForOwner(const ZXmlItem& settings) const
{
    // A preset without settings passes, as it stands for the defaults. For an owner that knows
    // just "v", a bare name and v='1' pass, and w='1' doesn't.
    return !HasSettings(settings) || m_owner->HoldsSettings(settings);
}

bool ZPresetManager::Apply(const ZXmlItem& settings)
{
    bool isAccepted = false;
    // The answer stays false unless ApplyPreset returns true, so an attempt that fails counts as a
    // refusal.
    Attempt("ZPresetManager::Apply", [&] { isAccepted = m_owner->ApplyPreset(settings); });
    return isAccepted;
}

void ZPresetManager::AnnounceLoaded()
{
    // Copied first, because a handler of the event may delete the manager. What follows the event
    // uses this copy alone.
    const ZControlPtr control = m_ownerControl;
    OnPresetLoaded.ExecuteImmediately({control});
    if (control)
        control->RequestLayout();
}

bool ZPresetManager::LoadPreset(const ZXmlItem& preset)
{
    if (!IsBound())
        return false;
    ZXmlItem settings = ReadPreset(preset);
    // This must come before Apply: once the owner has taken a foreign preset, its former settings
    // are lost.
    if (!IsForOwner(settings))
        throw ZException(ZFormat("The preset \"{0}\" holds no settings for this editor, so nothing has been changed.",
            preset.GetAttributeText("name")));
    settings.SetFlags(ZSettingsArchive::PresetFlag);
    const std::weak_ptr life = m_life;
    const bool isAccepted = Apply(settings);
    if (isAccepted && !life.expired())
        AnnounceLoaded();
    return isAccepted;
}

void ZPresetManager::LoadAsCurrent(ZPresetRef preset)
{
    const std::weak_ptr life = m_life;
    try {
        LoadPreset(*preset);
    } catch (const ZException&) {
        // "Next" must get past a damaged preset.
        SetCurrentPreset(*preset);
        throw;
    }
    if (!life.expired())
        SetCurrentPreset(*preset);
}

// The common frame of stepping and drawing. The callback gets a list that is never empty, and must
// return an index below its size; both callbacks divide by that size.
bool ZPresetManager::LoadFromRow(const std::function<size_t(const ZPresetPointers&)>& choose)
{
    if (!IsBound())
        return false;
    const ZPresetRef root = m_database->GetRoot();
    const ZPresetPointers presets = CollectPresets(*root, HasSecretFeatures());
    if (presets.empty())
        return false;
    CloseManagerWindow();
    LoadAsCurrent({root, presets[choose(presets)]});
    return true;
}

bool ZPresetManager::StepPreset(int32_t step)
{
    return LoadFromRow([&](const ZPresetPointers& presets) {
        const int64_t count = std::ssize(presets);
        const int64_t index = FindPresetIndex(presets, selection->reference, selection->index) + step;
        // A remainder can be negative in C++, hence the second addition. With four presets, -1
        // from index 0 gives -1, then (-1 + 4) % 4 = 3. With none current, the index is -1, and a
        // step of 1 leads to 0.
        return size_t((index % count + count) % count);
    });
}

bool ZPresetManager::LoadRandomPreset()
{
    const std::weak_ptr life = m_life;
    const bool isLoaded = LoadFromRow([&](const ZPresetPointers& presets) {
        // The limit ends the loop where there is no other preset to find: with a single one, all
        // draws give 0.
        constexpr int32_t MaxDraws = 10;
        // When no preset is current, -1 becomes the largest size_t. No draw can equal that, so the
        // first one is taken.
        const auto current = size_t(FindPresetIndex(presets, selection->reference, selection->index));
        size_t index = current;
        for (int32_t draw = 0; draw < MaxDraws && index == current; ++draw)
            index = ZRandomState::Shared().Next() % presets.size();
        return index;
    });
    if (isLoaded && !life.expired())
        OnRandomPresetLoaded.ExecuteImmediately({this});
    return isLoaded;
}

void ZPresetManager::RandomizeSettings()
{
    if (!IsBound())
        return;
    const std::weak_ptr life = m_life;
    auto [settings, allowsPostProcessing]
        = MakeRandomSettings(*m_database->GetRoot(), weightSuffix, ZRandomState::Shared());
    if (settings)
        settings->SetFlags(ZSettingsArchive::PresetFlag);
    // When the randomizer has no settings, nothing is applied, but the events still run as after a
    // success. A refusal by the owner suppresses just the final announcement. Any of these calls
    // may end the manager, so its life is asked anew before each step.
    const bool isAccepted = !settings || Apply(*settings);
    if (!life.expired())
        SetSelection({});
    if (!life.expired() && allowsPostProcessing)
        OnPostProcess.ExecuteImmediately({this});
    if (!life.expired())
        OnSettingsRandomized.ExecuteImmediately({this});
    if (!life.expired() && isAccepted)
        AnnounceLoaded();
}

ZXmlItem ZPresetManager::LoadPresetByIndex(int32_t index) const
{
    return ReadPreset(FindPresetByIndex(IsBound() ? *m_database->GetRoot() : ZXmlItem(), index));
}

// --- The current preset ---

void ZPresetManager::SetSelection(ZPresetSelection current)
{
    *selection = std::move(current);
    UpdatePresetCaption();
}

void ZPresetManager::SetCurrentPreset(const ZXmlItem& preset)
{
    SetSelection(MakeRecord(preset));
}

ZPresetRef ZPresetManager::FindCurrentPreset() const
{
    if (!IsBound())
        return nullptr;
    const ZPresetRef root = m_database->GetRoot();
    const ZPresetPointers presets = CollectPresets(*root, HasSecretFeatures());
    const int32_t index = FindPresetIndex(presets, selection->reference, selection->index);
    return index < 0 ? nullptr : ZPresetRef(root, presets[size_t(index)]);
}

ZCaption ZPresetManager::GetPresetCaption(const ZXmlItem& preset, bool withHeart) const
{
    std::shared_ptr<const ZCaptionPainter> picture;
    Attempt("ZPresetManager::GetPresetCaption", [&] { picture = m_owner->MakePresetPicture(preset); });
    ZCaption caption(ZCaption::KeepNumberSigns(preset.GetAttributeText("name")));
    if (caption.GetText().IsEmpty() && !picture)
        caption.SetText("Unnamed preset");
    if (withHeart)
        caption.SetStdIcon(ZStdIcon::HeartFull);
    // The painter gets a copy of the caption with heart and name before the caption gets the
    // painter. So the copy doesn't contain itself, and the text can still be read from the result.
    if (picture)
        caption.SetPainter(std::make_shared<PicturedCaption>(std::move(picture), caption));
    return caption;
}

// --- Saving ---

// The element stands alone, since the database may change while the owner asks. None also when the manager is gone.
std::optional<ZXmlItem> ZPresetManager::SaveSettings(const ZPresetRequest& request)
{
    const std::weak_ptr life = m_life;
    ZXmlItem settings("preset");
    settings.SetFlags(ZSettingsArchive::PresetFlag);
    if (!IsBound() || !m_owner->SavePreset(settings, request) || life.expired())
        return {};
    return settings;
}

// Null is the root.
std::optional<ZPresetSelection> ZPresetManager::Append(ZPresetRef folder, const ZPresetRequest& request)
{
    // Taken before the owner is called, so the preset goes to the database with which the command
    // began, even if the owner rebinds the manager. For an unbound manager it is null, but then
    // SaveSettings returns nothing and it isn't used.
    const auto database = m_database;
    const std::weak_ptr life = m_life;
    const ZControlPtr parent(request.parent);
    std::optional<ZXmlItem> settings = SaveSettings(request);
    if (!settings)
        return {};
    ZPresetSelection added;
    const auto store = [&] {
        database->Change([&](ZXmlItem& root) {
            // The root takes what the user has saved into a folder that has gone meanwhile.
            ZXmlItem& target = folder && FindAgain(root, *folder) ? GetAgain(root, *folder) : root;
            // The record is made from the element in the tree, as the separate one has no
            // neighbours from which an index could follow.
            added = MakeRecord(target.AddSubItem(*settings));
        });
    };
    // The owner has asked for a name, unless its presets have none.
    const bool isNameEntered = !request.keepHeader && settings->HasAttribute("name");
    if (request.keepHeader)
        settings->SetAttribute("name", request.name);
    // Without an entered name there is no question to repeat, so an error goes straight to the
    // caller.
    if (!isNameEntered) {
        store();
        return added;
    }
    // What can't be stored comes back with the question.
    while (!RunOrShowError(parent, store))
        if (life.expired()
            || !ZPresetObject::SavePresetHeader(
                *settings, {.parent = parent, .name = settings->GetAttributeText("name")})
            || life.expired())
            return {};
    return added;
}

bool ZPresetManager::AddPreset(ZControl* control, const ZString& proposedName)
{
    return Append(nullptr, {.parent = control, .name = proposedName}).has_value();
}

bool ZPresetManager::CreatePreset(ZControl* control, const ZString& name)
{
    return Append(nullptr, {.parent = control, .keepHeader = true, .name = name}).has_value();
}

bool ZPresetManager::AddCurrentPreset(ZPresetRef folder, const ZPresetRequest& request)
{
    const auto added = Append(std::move(folder), request);
    if (added)
        SetSelection(*added);
    return added.has_value();
}

bool ZPresetManager::ReplacePreset(ZControl* control, ZPresetRef preset, ZKeptAttributes kept)
{
    const auto database = m_database;
    std::optional<ZXmlItem> settings = SaveSettings({.parent = control, .keepHeader = true});
    if (!settings)
        return false;
    ZPresetSelection replaced;
    database->Change([&](ZXmlItem& root) {
        // The owner may have shown a dialog meanwhile, so the preset is looked up in the root that
        // is being changed. If that throws, the current preset stays as it was.
        ZXmlItem& stored = GetAgainToDestroy(root, *preset);
        ReplacePresetSettings(stored, std::move(*settings), kept);
        replaced = MakeRecord(stored);
    });
    SetSelection(replaced);
    return true;
}

bool ZPresetManager::ReplaceCurrentPreset(ZControl* control)
{
    if (!IsBound())
        return false;
    const ZPresetRef preset = FindCurrentPreset();
    if (!preset)
        throw ZException("No preset is selected.");
    return ReplacePreset(control, preset, ZKeptAttributes::All);
}

void ZPresetManager::Reorganize(const std::function<void(ZXmlItem& root)>& change)
{
    if (!IsBound())
        return;
    struct Row {
        ZPresetManager* manager;
        ZPresetRef current;
        const ZXmlItem* stored = nullptr;
        ZPresetSelection now = {};
    };
    std::vector<Row> rows;
    for (ZPresetManager* manager : GetManagers())
        if (manager->m_database == m_database)
            if (ZPresetRef current = manager->FindCurrentPreset())
                rows.push_back({manager, std::move(current)});
    m_database->Change([&](ZXmlItem& root) {
        // Done before the change, while the elements still are as the managers know them. From
        // here on the pointer follows an element through renaming and moving.
        for (Row& row : rows)
            row.stored = FindAgain(root, *row.current);
        std::erase_if(rows, [](const Row& row) { return !row.stored; });
        change(root);
        // Hidden folders are listed too, so a preset moved into one counts as still there. A
        // deleted preset's pointer is merely compared with those that are left, and not followed.
        const ZPresetPointers left = CollectPresets(root, true);
        for (Row& row : rows)
            if (std::ranges::count(left, row.stored))
                row.now = MakeRecord(*row.stored);
    });
    // Reached only when the change has succeeded. A manager whose preset was deleted gets an empty
    // record here.
    for (Row& row : rows)
        row.manager->SetSelection(std::move(row.now));
}

ZXmlItem ZPresetManager::LoadExportedPresets(const ZString& path) const
{
    ZXmlItem folder = LoadExportedFolder(path);
    const ZPresetPointers presets = CollectPresets(folder, true);
    const auto isForOwner = [&](const ZXmlItem* preset) {
        bool isReadable = false;
        // A preset that can't be read counts as unsuitable instead of ending the import. One
        // suitable preset is enough for the whole folder.
        return Attempt("LoadExportedPresets", [&] { isReadable = IsForOwner(ReadPreset(*preset)); }) && isReadable;
    };
    if (!presets.empty() && std::ranges::none_of(presets, isForOwner))
        throw ZException(ZFormat("The file \"{0}\" contains no presets for this editor.", path));
    return folder;
}

// --- Clipboard ---

bool ZPresetManager::ClipboardCopy(ZControl& control)
{
    if (!IsBound())
        return false;
    const bool isCompact = !(control.GetModifierKeys() & ZModifier::Alt);
    // The product's name as the root lets ClipboardPaste recognize a copy that has no settings in
    // it.
    ZXmlItem settings(m_productName);
    m_owner->SavePreset(settings, {.parent = &control, .keepHeader = true});
    CopyToClipboard(settings, isCompact);
    return true;
}

bool ZPresetManager::ClipboardPaste()
{
    if (!IsBound())
        return false;
    ZXmlItem settings;
    Attempt("ZPresetManager::ClipboardPaste", [&] { PasteFromClipboard(settings); });
    // A copy of default settings may hold nothing but the name of its root.
    const bool isNamedForOwner = !m_productName.IsEmpty() && settings.GetName() == m_productName;
    // For the product "T" and an owner that knows "v", <T/> passes by its name and <other v="5"/>
    // by its setting; <p w='1'/> passes neither way.
    if (!isNamedForOwner && !m_owner->HoldsSettings(settings))
        return false;
    const std::weak_ptr life = m_life;
    const bool isAccepted = Apply(settings);
    if (isAccepted && !life.expired())
        AnnounceLoaded();
    return isAccepted;
}
