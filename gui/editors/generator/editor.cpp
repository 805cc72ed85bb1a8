/*
 * Ties one generator to its two mode pages, its extra windows and its presets. Edits in the
 * windows arrive at ApplyChange, which lets the generator work them in before listeners are told.
 * Changes made in the generator come back through its OnRefresh, and Refresh shows them. The
 * generator's mode decides which page is visible. Saved state and presets pass through the same
 * serializing functions of the generator, with the archive giving the direction.
 */
#include "gui/editors/generator/editor.h"
#include "data/tree/settings_archive.h"
#include "gui/controls/button.h"
#include "gui/core/global_settings.h"
#include "gui/core/layout.h"
#include "gui/dialogs/documentation_writer.h"
#include "gui/editors/generator/advanced_settings.h"
#include "gui/editors/generator/custom_shape.h"
#include "gui/editors/generator/harmonics_page.h"
#include "gui/editors/generator/harmonics_window.h"
#include "gui/editors/generator/normal_page.h"
#include "gui/editors/generator/setting_controls.h"
#include "gui/editors/generator/steps_window.h"

ZSignalGeneratorEditor::ZSignalGeneratorEditor(ZControl* parent, ZString name)
    : ZControl(parent, std::move(name), ZControlType::Display)
{
    tabStop = false;
    helpGroup = true;
    stateIsWork = true;

    m_presets.selection = &m_generator.currentPreset;
    m_presets.SetOwner(this, ZSignalGenerator::PresetOwnerName, this);
    m_presets.CreatePresetBar(*this, {.randomSettings = true});
    m_presets.OnPostProcess.AddHandler(this, [this] { m_generator.AfterRandomPreset(); });
    m_presets.OnPresetLoaded.AddHandler(this, [this] { OnChange.ExecuteImmediately({this}); });
    // ApplyPreset refreshes by itself, so the handler above just reports a loaded preset. Random
    // settings still have to be shown and applied here.
    m_presets.OnSettingsRandomized.AddHandler(this, [this] {
        RefreshAll();
        ApplyChange();
    });

    AddModeButtons();
    // Both pages exist from here on and share the same area; UpdateModeStates shows one of them at
    // a time.
    auto& pages = AddLayout<ZOverlayLayout>(true);
    m_normalPage = &pages.Add<ZNormalPage>(*this);
    m_harmonicsPage = &pages.Add<ZHarmonicsPage>(*this);
    // What the children show is saved with the generator.
    for (ZControl* child : GetChildren())
        child->enableSaveState = false;

    m_generator.OnRefresh.AddHandler(this, &ZSignalGeneratorEditor::Refresh);
    ZShapeData& shape = m_generator.shapeData;
    for (ZEnvelope* curve : {&shape.envelope, &shape.transform, &shape.amplitudeTransform})
        curve->OnChange.AddHandler(this, &ZControl::Invalidate);
    // Has to wait until here, because it touches the mode buttons, the convert button and both
    // pages.
    UpdateModeStates();
}

// Children left to the base class would be destroyed after the members of this class. Deleted
// here, the pages go while m_generator is still there.
ZSignalGeneratorEditor::~ZSignalGeneratorEditor()
{
    // The pages are bound to the generator.
    delete m_normalPage;
    delete m_harmonicsPage;
}

void ZSignalGeneratorEditor::AddModeButtons()
{
    auto& column = AddLayout<ZSideLayout>(ZSide::Left);
    const auto addModeButton = [&](const char* name, ZGeneratorMode mode, const char* help) {
        // The words are looked up by the number of the mode, so their order has to match the
        // enumeration.
        ZCaption caption = ZGeneratorModeWords[int32_t(mode)];
        caption.font = ZStdFont::Bold;
        auto& button = column.Add<ZButton>(name, caption);
        button.switchable = true;
        // A click doesn't switch the button by itself. UpdateModeStates sets both buttons from the
        // generator's mode, so they can't disagree with it or with each other.
        button.togglesOnClick = false;
        button.layoutRatio.y = 100;
        button.SetHelpText(help);
        button.OnClick.AddHandler(this, [this, mode] {
            // Has to come before Refresh, which picks the visible page by this value.
            m_generator.mode = mode;
            Refresh();
            ApplyChange();
        });
        return &button;
    };

    m_normalButton = addModeButton("ModeShape", ZGeneratorMode::Normal,
        "<name>Normal</name> button switches the generator into the normal mode, which lets you edit the shape of the "
        "oscillator. This is especially advantageous for low-frequency oscillators, where the shape matters even "
        "though it doesn't have any physical meaning.");

    // Added between the two mode buttons, so that its arrow points from the normal mode to the
    // harmonics.
    m_convertButton = &column.Add<ZButton>("ConvertToHarmonics", ZStdIcon::Down);
    m_convertButton->layoutRatio.y = 0;
    m_convertButton->SetHelpText(
        "<name><img icon=downthick> Convert</name> button converts the current shape into harmonic-based "
        "representation. Please note that since the number of harmonics is limited, the result will not perfectly "
        "resemble the original shape.");
    m_convertButton->OnClick.AddHandler(this, [this] {
        m_generator.ConvertToHarmonics();
        Refresh();
        OnChange.ExecuteImmediately({this});
    });

    m_harmonicsButton = addModeButton("ModeHarmonics", ZGeneratorMode::Harmonics,
        "<name>Harmonics</name> button switches the generator into the harmonics mode, which lets you edit the levels "
        "and phases of individual harmonics. This is especially advantageous for high-frequency oscillators, hence "
        "sound generators.");
}

void ZSignalGeneratorEditor::AddPresetsAndRandomizeButtons(ZLayout& layout)
{
    auto& presets = layout.Add<ZButton>("Presets", ZStdIcon::Presets);
    presets.OnClick.AddHandler(this, [this](ZClickArgs& click) {
        m_presets.RunCommand(this, [&] {
            if (click.modifiers & ZModifier::Control)
                m_presets.LoadRandomPreset();
            else
                m_presets.ShowManagerWindow(this);
        });
    });
    layout.Add<ZButton>("Randomize", ZStdIcon::Randomize).OnClick.AddHandler(this, [this] {
        m_presets.RunCommand(this, [this] { m_presets.RandomizeSettings(); });
    });
}

// The order matters: whoever handles OnChange finds a generator in which the new settings have
// taken effect.
void ZSignalGeneratorEditor::ApplyChange()
{
    m_generator.Apply();
    ReportChange();
}

void ZSignalGeneratorEditor::ReportChange()
{
    Invalidate();
    OnChange.ExecuteImmediately({this});
}

// Works in either mode, because the normal page and its knobs also exist while they are hidden.
void ZSignalGeneratorEditor::LinkParameter(ZGeneratorSetting setting, ZValueBoundControl& parameter)
{
    parameter.LinkToControl(m_normalPage->GetKnob(setting));
    parameter.Refresh();
}

void ZSignalGeneratorEditor::UpdateModeStates()
{
    // Held to the end of the method. Between the two SetVisible calls, both pages or neither can
    // be visible, and no layout should be made for that state.
    const ZLayoutPause pause(*this);
    const bool isNormal = m_generator.mode == ZGeneratorMode::Normal;
    m_normalButton->SetSwitched(isNormal);
    m_harmonicsButton->SetSwitched(!isNormal);
    m_convertButton->SetEnabled(isNormal);
    m_normalPage->SetVisible(isNormal);
    m_harmonicsPage->SetVisible(!isNormal);
}

void ZSignalGeneratorEditor::Refresh()
{
    RefreshControlsBelow(*this);
    UpdateModeStates();
    m_presets.UpdatePresetCaption();
}

void ZSignalGeneratorEditor::Reset()
{
    ZControl::Reset();
    // The values below differ from the generator's own defaults, so they have to be set after this
    // call, which would overwrite them.
    m_generator.ResetSettings(true);
    m_generator.settings.envelopeDepth = m_generator.settings.stepDepth = 0.25;
    m_generator.settings.smoothness = 0.5;
    RefreshAll();
}

// --- Windows ---

std::unique_ptr<ZControl> ZSignalGeneratorEditor::CreateSubWindow(SubWindow kind)
{
    // The last kind leaves the switch and gets its window from the final return. A new kind
    // without a case of its own would end up there, too.
    switch (kind) {
    case SubWindow::CustomShape: return std::make_unique<ZOscillatorCustomShape>(*this, m_generator);
    case SubWindow::Steps: return std::make_unique<ZRadiRarirari>(*this, m_generator);
    case SubWindow::Advanced: return std::make_unique<ZOscillatorAdvancedSettingsWindow>(*this, m_generator);
    case SubWindow::HarmonicsGenerator: break;
    }
    return std::make_unique<ZHarmonicsGeneratorWindow>(*this, m_generator);
}

void ZSignalGeneratorEditor::ToggleSubWindow(SubWindow kind)
{
    // A reference to the slot of this kind, so that closing and creating below change the stored
    // window itself.
    std::unique_ptr<ZControl>& window = m_windows[size_t(kind)];
    // These two begin anew each time: "Cancel" of the step sequencer goes back to what it was opened with.
    const bool isKept = kind != SubWindow::Steps && kind != SubWindow::CustomShape;
    if (window && window->IsShown()) {
        window->CloseWindow();
        if (!isKept)
            window.reset();
        return;
    }
    // A window that isn't kept may still be in its slot, for example when the user closed it by
    // its own button. It is then replaced here. Handlers are connected just for new windows; doing
    // it at each opening would run them several times for one change.
    if (!window || !isKept) {
        window = CreateSubWindow(kind);
        window->OnChange.AddHandler(this, &ZSignalGeneratorEditor::ApplyChange);
        m_generator.OnRefresh.AddHandler(window.get(), &ZControl::Refresh);
        // The window's controls have brought the settings into their ranges.
        m_generator.Apply();
    }
    window->Open();
    // The harmonics generator puts off reading its sample until it is shown.
    window->Refresh();
}

void ZSignalGeneratorEditor::ConnectWindowButton(ZButton& button, SubWindow kind)
{
    button.OnClick.AddHandler(this, [this, kind] { ToggleSubWindow(kind); });
    // The documentation gets a window of its own, which lives until the call returns. The one in
    // m_windows, perhaps open, is left alone.
    if (ZGlobalSettings::Get().doc != 2)
        button.OnDocument.AddHandler(
            this, [this, kind](ZDocumentArgs& args) { args.writer->OpenSubWindow(*CreateSubWindow(kind)); });
}

// --- Help ---

void ZSignalGeneratorEditor::WriteHelpInfo(ZXmlItem& item) const
{
    constexpr const char* GeneratorHelp
        = " The signal generator makes one period of a wave, which an oscillator then repeats. In the normal mode you "
          "edit its shape, in the harmonics mode its spectrum.";
    // The general text is added to an existing help text, hence the space at its start. Without a
    // help text, the attribute stays empty.
    item.SetAttribute("info", GetHelpText().IsEmpty() ? ZString() : GetHelpText() + GeneratorHelp);
}

void ZSignalGeneratorEditor::DocumentExtras(ZDocumentationWriter& writer)
{
    // Gives the harmonics page something to show that matches the current shape. The page is
    // documented in this state, and then the generator is put into the normal mode and applied
    // again.
    m_generator.ConvertToHarmonics();
    Refresh();
    writer.DocumentSubWindow(*m_harmonicsPage, ZDocumentationWriter::EveryTime);
    m_generator.mode = ZGeneratorMode::Normal;
    m_generator.Apply();
    Refresh();
}

// --- State and presets ---

bool ZSignalGeneratorEditor::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    if (SavesGenerator()) {
        m_generator.SerializeSettings(ZSettingsArchive::Storing(item.GetOrAddSubItem("value")));
        // Gives the settings of the mode that isn't in use as a tree of their own, so that two
        // generators can be compared.
        const auto storeUnused = [](ZSignalGenerator& generator) {
            ZXmlItem unused("OtherMode");
            generator.SerializeUnused(ZSettingsArchive::Storing(unused));
            return unused;
        };
        // What nobody has changed isn't stored.
        const auto untouched = std::make_unique<ZSignalGenerator>();
        // This generator has read the same "value" that was just stored, so a difference in the
        // unused part comes from what "value" doesn't hold.
        untouched->SerializeSettings(ZSettingsArchive::Loading(item.GetOrAddSubItem("value")));
        // Otherwise a different seed alone could make the two trees unequal.
        untouched->seed = m_generator.seed;
        // The item may come from an earlier save. Without the removal, an old part would survive
        // when there is nothing to store now, or stand beside the new one.
        if (ZXmlItem* former = item.FindSubItem("OtherMode"))
            former->Remove();
        const ZXmlItem unused = storeUnused(m_generator);
        if (unused.SaveToText() != storeUnused(*untouched).SaveToText())
            item.AddSubItem(unused);
    }
    return true;
}

void ZSignalGeneratorEditor::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    if (!SavesGenerator())
        return;
    // A copy, because GetOrAddSubItem may add to the tree and the item is constant. "defaults"
    // stays an empty tree.
    ZXmlItem state = item, defaults;
    const auto load = [&](ZXmlItem& element, void (ZSignalGenerator::*part)(const ZSettingsArchive&)) {
        return Attempt("ZSignalGeneratorEditor::LoadWindowState",
            [&] { std::invoke(part, m_generator, ZSettingsArchive::Loading(element)); });
    };
    // A missing "value" is added as an empty item and so loads the same as the fallback. The
    // fallback replaces what a failed attempt may have left half loaded.
    if (!load(state.GetOrAddSubItem("value"), &ZSignalGenerator::SerializeSettings))
        load(defaults, &ZSignalGenerator::SerializeSettings);
    // Damage to one of the two leaves the other.
    if (ZXmlItem* other = state.FindSubItem("OtherMode"))
        load(*other, &ZSignalGenerator::SerializeUnused);
    RefreshAll();
}

bool ZSignalGeneratorEditor::SavePreset(ZXmlItem& preset, const ZPresetRequest& request)
{
    // Writing the header can end with this editor destroyed. The pointer notices that, and
    // m_generator is then not touched any more.
    const ZControlPtr self(this);
    if (!SavePresetHeader(preset, request) || !self)
        return false;
    m_generator.SerializeSettings(ZSettingsArchive::Storing(preset));
    return true;
}

// A failed load returns false without a refresh. Listeners are not told from here, but by the
// OnPresetLoaded handler set in the constructor.
bool ZSignalGeneratorEditor::ApplyPreset(const ZXmlItem& preset)
{
    const bool isLoaded = LoadPresetOrShowError(*this, preset, [this](const ZSettingsArchive& archive) {
        SerializeAllOrNothing(m_generator, &ZSignalGenerator::SerializeSettings, archive);
    });
    if (isLoaded)
        RefreshAll();
    return isLoaded;
}

// One of the four names is enough. A tree with nothing but "Operations" and "CustomSample", which
// the advanced settings window accepts, is turned down here.
bool ZSignalGeneratorEditor::HoldsSettings(const ZXmlItem& tree) const
{
    // "Zoom" is always stored. "value" and "Operations" are also in the trees of other editors.
    return std::ranges::any_of(
        std::array{"Zoom", "Harmonics", "Envelope", "Step"}, [&](const char* part) { return tree.HasSubItem(part); });
}
