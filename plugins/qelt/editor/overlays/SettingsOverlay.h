#pragma once
#include "qelt/editor/overlays/AbstractOverlay.h"
#include "qelt/editor/widgets/Pictures.h"

namespace qelt
{

class QeltProcessor;
class VersionCheck;

/** The settings page: a column of tabs, and one section beside it. A control changes its value here and sends an
    action; the editor applies and stores the value. The page opens with the section that was shown last. */
class SettingsOverlay : public WindowOverlay
{
public:
    struct Values
    {
        bool linearDrag;
        int mouseSensitivity;       // per cent
        bool buttonsInverted;
        float uiScale;
        int frameRate;
        bool highestQuality;
        bool checkForUpdate;
    };

    SettingsOverlay (QeltProcessor&, VersionCheck&, const Values&);
    ~SettingsOverlay() override;

    const Values& getValues() const             { return values; }

    /** Shows how the last version check ended; see VersionCheck::onFinished. */
    void setUpdateStatus (const juce::String& error);

    void resized() override;

private:
    class Section;
    class SlidersSection;
    class GraphicsSection;
    class ProcessingSection;
    class LocalDataSection;
    class UpdatesSection;
    class HelpSection;
    class AboutSection;

    enum Tab { sliders, graphics, processing, localData, updates, help, about, numTabs };

    void showSection (Tab);
    std::unique_ptr<Section> makeSection (Tab);

    QeltProcessor& processor;
    VersionCheck& versionCheck;
    Values values;
    juce::String updateError;
    bool isSearchingUpdate = false;

    LfTextEditor textLookAndFeel;
    LookAndFeelOverlayCheckbox checkboxLookAndFeel;
    std::array<juce::ToggleButton, numTabs> tabButtons;
    MenuMarker updateBadge;
    std::unique_ptr<Section> section;

    static inline Tab lastTab = sliders;
};

} // namespace qelt
