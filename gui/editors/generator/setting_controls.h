#pragma once
#include "audio/generator/signal_generator.h"
#include "gui/controls/statics.h"
#include "gui/controls/value_control.h"

// One number of a signal generator as a control shows it: a row of an editor's table of controls.
struct ZNumberSetting {
    enum class Display { Percent, CenteredPercent, Phase, CenteredPhase, Factor };

    ZString name;
    const char* label;
    double* value;
    double minimum, maximum, resetValue;
    Display display;
    // What the generator's host is told of a change, and the index that goes with that.
    std::optional<ZGeneratorSetting> reported;
    const char* help = "";
    int32_t index = 0;
};

struct ZSwitchSetting {
    const char* name;
    const char* label;
    bool* value;
    const char* help;
    std::optional<ZGeneratorSetting> reported;
};

// Makes the controls of such tables, in the last layout of their parent. A control writes into the generator; then the
// host is told, and onChange runs.
class ZSettingControls {
public:
    ZSettingControls(ZSignalGenerator& generator, std::function<void()> onChange)
        : m_generator(generator)
        , m_onChange(std::move(onChange))
    {
    }

    ZControl& AddKnob(ZControl& parent, const ZNumberSetting& setting) const;
    void AddKnobs(ZControl& parent, std::initializer_list<ZNumberSetting> settings) const;
    ZControl& AddValueButton(ZControl& parent, const ZNumberSetting& setting) const;
    void AddCheckBox(ZControl& parent, const ZSwitchSetting& setting) const;
    // For a control that was made elsewhere.
    void Connect(ZControl& control, std::optional<ZGeneratorSetting> reported = {}, int32_t index = 0) const;

private:
    ZSignalGenerator& m_generator;
    std::function<void()> m_onChange;
};

// A captioned panel with a grid of so many columns; a knob takes two.
ZPanel& AddSection(ZLayout& layout, const char* name, const char* caption, int32_t columns, const char* help);
// All of them show their data anew.
void RefreshControlsBelow(ZControl& parent);
