#pragma once
#include "foundation/text/character_filter.h"
#include "foundation/text/string.h"
#include <memory>

class ZXmlItem;

// The helper that a link wants below the edit in which its value is typed.
enum class ZValueEditorRequest { None, Note, TimeSync };

// What a value control knows of the value that it shows: range and default, text, and the "normalised" position from 0
// to 1 on a slider or knob. The kinds are in number_link.h, unit_links.h and named_value.h.
//
// Every setter leaves the value in its range and answers whether it changed.
class ZValueLink {
public:
    virtual ~ZValueLink() = default;

    // --- Descriptions and state files ---

    // An absent attribute changes nothing.
    virtual void ReadDescription(const ZXmlItem& item);
    // As the attribute named by the id, which is absent for the default.
    void SaveState(ZXmlItem& item);
    void LoadState(const ZXmlItem& item);
    // The plain form, without units.
    virtual ZString GetText() const = 0;
    virtual bool SetText(const ZString& text) = 0;

    virtual bool ResetToDefault() = 0;
    virtual bool IsDefault() const = 0;
    // Brings a bound variable that someone else has written back into the range.
    virtual bool Clamp() = 0;

    // --- What users read and type ---

    virtual ZString GetDisplayText() const = 0;
    // Text that can't be read changes nothing.
    virtual bool ParseValue(const ZString& text) = 0;
    virtual ZCharacterFilter GetCharacterFilter() const { return ZCharacterFilter::Any; }
    virtual ZValueEditorRequest GetEditorRequest() const { return ZValueEditorRequest::None; }

    // --- Moving ---

    // By count increments, each doubled shift times, up to the largest increment.
    virtual bool Step(int32_t count, int32_t shift = 0) = 0;
    // Whether an increment leads from one whole number or name to the next.
    virtual bool StepsByOne() const { return false; }
    // By notches of the wheel, or by the arrow keys.
    virtual bool Nudge(int32_t delta) = 0;
    // From a tapped time, for the kinds to which that means something.
    virtual bool SetFromPeriod(double /*seconds*/) { return false; }

    // --- Positions ---

    virtual double GetNormalised() const = 0;
    // Where the control draws the value.
    virtual double GetNormalisedQuantised() const { return GetNormalised(); }
    // Where a bar or arc to the value begins.
    virtual double GetReferenceNormalised() const { return 0; }
    virtual bool SetNormalised(double position) = 0;
    // Display texts to and from positions; the value stays.
    virtual ZString FormatNormalised(double position) const = 0;
    virtual double ParseToNormalised(const ZString& text) const = 0;

    // --- The values as a list ---

    // 0 for a continuous value.
    virtual int32_t GetStepCount() const { return 0; }
    int32_t GetIndex() const;
    virtual ZString GetIndexText(int32_t index) const { return FormatNormalised(IndexToNormalised(index)); }
    virtual bool SetIndex(int32_t index) { return SetNormalised(IndexToNormalised(index)); }

    ZString id = "value";
    // Whatever somebody wants to keep with the link.
    std::shared_ptr<void> attachment;

protected:
    double IndexToNormalised(int32_t index) const;
    // Whole values move by one step for up to 7 notches, and by a quarter of the notches above that.
    static int32_t NotchesToWholeSteps(int32_t delta);
};
