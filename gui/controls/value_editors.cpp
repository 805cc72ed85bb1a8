/*
 * Turns clicks into text for an edit: a piano and octave buttons for frequencies, a list of notes
 * and a tap button for times. The edit's text holds the value. Clicks write it through WriteText,
 * and the frequency helper parses it again when it needs the current value. So the text has to be
 * written before the piano looks for its key.
 */
#include "gui/controls/value_editors.h"
#include "foundation/text/number.h"
#include "foundation/text/units.h"
#include "gui/controls/button.h"
#include "gui/controls/drag_value_control.h"
#include "gui/controls/edit.h"
#include "gui/controls/piano.h"
#include "gui/controls/selector.h"
#include "gui/controls/statics.h"
#include "gui/core/layout.h"
#include "gui/describe/named_value.h"
#include "gui/describe/unit_links.h"

using namespace std::chrono_literals;

void AddValueEditor(ZValueEditorRequest request, ZControl& panel, ZEdit& edit)
{
    if (request == ZValueEditorRequest::Note)
        panel.AddLayout<ZSideLayout>(ZSide::Top).Add<ZNoteFrequencyEditor>(edit);
    else if (request == ZValueEditorRequest::TimeSync)
        panel.AddLayout<ZSideLayout>(ZSide::Top).Add<ZTimeSyncEditor>(edit);
}

static void MakePassive(ZControl& editor)
{
    editor.tabStop = false;
    editor.noStateRepaint = true;
    editor.useParentHelp = true;
    editor.helpGroup = true;
    editor.saveSubcontrolState = false;
}

// What is typed next replaces the text.
static void WriteText(ZEdit* edit, const ZString& text)
{
    if (!edit)
        return;
    edit->SetText(text);
    edit->SelectAll();
    if (!edit->GetFocusedControl())
        edit->SetFocus();
}

static void WriteNumber(ZEdit* edit, double number)
{
    WriteText(edit, ZString::FromDouble(number, 4));
}

// --- Frequencies ---

static constexpr int32_t TuningKey = 69;

namespace {

// A frequency that offers no piano of its own.
class TuningLink : public ZFrequencyParameter {
public:
    explicit TuningLink(double* hertz)
        : ZFrequencyParameter(hertz, 400, 480)
    {
    }

    ZValueEditorRequest GetEditorRequest() const override { return ZValueEditorRequest::None; }
};

}

ZNoteFrequencyEditor::ZNoteFrequencyEditor(ZControl* parent, ZEdit& edit)
    : ZControl(parent, "NoteToFrequency", ZControlType::Empty)
    , m_edit(&edit)
    , m_piano(new ZPiano(this, "Piano", ZPiano::Scrolling::Zoomer))
{
    MakePassive(*this);
    SetClientControl(m_piano);
    m_piano->layoutBorder = {4, 4};
    // After a click, Enter still confirms the entry.
    m_piano->focusByKeysOnly = true;
    m_piano->keepsCurrentKeyVisible = true;
    m_piano->OnKeyClick.AddHandler(this, [this](const ZEventArgs& key) {
        // Twelve keys double the frequency: at a tuning of 440, key 81 gives 440 * 2^(12/12) =
        // 880, and key 60 about 261.63. A negative key writes nothing.
        if (key.value >= 0)
            WriteNumber(m_edit, m_tuning * std::exp2(double(key.value - TuningKey) / 12));
    });
    SelectNearestKey();

    ZLayout& row = AddLayout<ZSideLayout>(ZSide::Bottom);
    AddLabeledControl(*this, "Tuning", *new ZValueButton(this, "Tuning", std::make_unique<TuningLink>(&m_tuning)));
    for (const auto& [text, factor] : {std::pair{"Octave down", 0.5}, {"Octave up", 2.0}}) {
        auto& button = row.Add<ZButton>(text, text);
        button.focusByKeysOnly = true;
        // The factor is copied, because the list it comes from is gone when the button is clicked.
        button.OnClick.AddHandler(this, [this, factor = factor] {
            // Writing goes first, since SelectNearestKey reads the text back. From 440, "Octave
            // up" writes 880 and the piano goes to key 81.
            WriteNumber(m_edit, GetFrequency() * factor);
            SelectNearestKey();
        });
    }
}

double ZNoteFrequencyEditor::GetFrequency() const
{
    // The lower bound keeps the logarithm in SelectNearestKey finite where the text gives 0 or the
    // edit is gone.
    return std::clamp(m_edit ? ParseFrequency(m_edit->GetText()) : 0, 0.00001, 20000.0);
}

void ZNoteFrequencyEditor::SelectNearestKey()
{
    // The click's formula turned round and rounded: 450 Hz at a tuning of 440 lies 0.39 keys above
    // 69, so key 69 is chosen. A frequency beyond the keyboard gets the first or last key.
    const int32_t key = RoundToInt(12 * std::log2(GetFrequency() / m_tuning) + TuningKey);
    m_piano->SetCurrentKey(std::clamp(key, 0, m_piano->keyCount - 1), true);
}

void ZNoteFrequencyEditor::LoadWindowState(const ZXmlItem& item)
{
    ZControl::LoadWindowState(item);
    SelectNearestKey();
}

// --- Times ---

// Each is twice as long as the one before, and comes in all three kinds.
static constexpr const char* noteValues[]
    = {"1/128", "1/64", "1/32", "1/16", "1/8", "1/4", "1/2", "1", "2", "4", "8", "16", "32"};
static constexpr struct {
    const char* suffix;
    double factor;
} noteKinds[] = {{" T", 2.0 / 3}, {"", 1}, {" D", 1.5}};
static constexpr int32_t KindCount = std::size(noteKinds);
// The plain "1/4": note 5 of the list, counted from 0, times three kinds, plus kind 1. A note or
// kind added before it moves this index.
static constexpr int32_t QuarterNoteIndex = 16;
static constexpr double ShortestNoteMs = 2000.0 / 128;

ZTimeSyncEditor::ZTimeSyncEditor(ZControl* parent, ZEdit& edit)
    : ZControl(parent, "NoteToFrequency", ZControlType::Empty)
    , m_edit(&edit)
{
    MakePassive(*this);
    ZLayout& row = AddLayout<ZSideLayout>(ZSide::Top);

    // The nesting of these loops fixes the index that writeLength takes apart: the quotient is the
    // note, the remainder the kind.
    ZStringArray names;
    for (const char* value : noteValues)
        for (const auto& kind : noteKinds)
            names.push_back(ZString(value) + kind.suffix);
    auto* sync = new ZSelector(this, "Sync", std::make_unique<ZNamedValue>(names, QuarterNoteIndex));
    sync->gridColumns = KindCount;
    sync->focusByKeysOnly = true;
    AddLabeledControl(*this, "Sync", *sync);
    const auto writeLength = [this, sync] {
        // Index 14 is note 4, "1/8", with kind 2: 15.625 * 2^4 * 1.5 = 375 ms.
        const auto [value, kind] = std::div(sync->GetIndex(), KindCount);
        WriteNumber(m_edit, std::ldexp(ShortestNoteMs, value) * noteKinds[kind].factor);
    };
    sync->OnChange.AddHandler(this, writeLength);
    // A click on the note that is chosen already is no change.
    sync->OnClick.AddHandler(this, writeLength);

    auto& tap = row.Add<ZButton>("Tap", "Tap");
    tap.layoutRatio.x = 0;
    tap.focusByKeysOnly = true;
    tap.minimalClientSize.width = 150;
    tap.font = ZStdFont::Large1;
    tap.OnClick.AddHandler(this, [this] {
        Tap(std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch()));
    });
}

void ZTimeSyncEditor::Tap(std::chrono::milliseconds now)
{
    const auto previous = std::exchange(m_lastTap, now);
    // The first tap, or one after a pause of more than two seconds, starts a new series and leaves
    // the text alone.
    if (!previous || now - *previous > 2000ms) {
        m_firstTap = now;
        m_intervalCount = 0;
        return;
    }
    // Anything quicker is a bouncing switch.
    if (now - *previous >= 10ms)
        ++m_intervalCount;
    // The mean is the time since the first tap over the count: taps at 0, 500 and 1020 ms give
    // 1020 / 2 = 510. If the first press bounces, no interval is counted yet and there is nothing
    // to divide by.
    if (m_intervalCount > 0)
        WriteText(m_edit, ZString::FromInt((now - m_firstTap).count() / m_intervalCount) + " ms");
}
