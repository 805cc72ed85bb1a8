#pragma once
#include "foundation/text/keyword_table.h"
#include "gui/core/binding.h"
#include "gui/describe/value_link.h"
#include <optional>

// A link to a position in a list of names. Descriptions, typed text and state files carry the name, never the number;
// neither case nor accents count.
class ZNamedValue : public ZValueLink {
public:
    // The words of an enumeration. The fallback is the default, and what an unknown word stands for.
    ZNamedValue(const ZKeywordTable& words, int32_t fallback, ZValueBinding<int32_t> index = {});
    // A list made by the program. The index found is the default, and an unknown name changes nothing.
    explicit ZNamedValue(ZStringArray names, ZValueBinding<int32_t> index = {});

    void SetNames(ZStringArray names);
    ZValueBinding<int32_t>& GetBinding() { return m_index; }

    // "default" and "value".
    void ReadDescription(const ZXmlItem& item) override;
    ZString GetText() const override { return GetDisplayText(); }
    bool SetText(const ZString& text) override { return ParseValue(text); }
    bool ResetToDefault() override { return SetIndex(defaultIndex); }
    bool IsDefault() const override { return m_index.Get() == defaultIndex; }
    bool Clamp() override;

    ZString GetDisplayText() const override { return GetIndexText(m_index.Get()); }
    bool ParseValue(const ZString& text) override;

    bool Step(int32_t count, int32_t shift = 0) override;
    bool StepsByOne() const override { return true; }
    bool Nudge(int32_t delta) override { return Step(NotchesToWholeSteps(delta)); }

    double GetNormalised() const override { return IndexToNormalised(m_index.Get()); }
    bool SetNormalised(double position) override { return SetIndex(NormalisedToIndex(position)); }
    ZString FormatNormalised(double position) const override { return GetIndexText(NormalisedToIndex(position)); }
    double ParseToNormalised(const ZString& text) const override { return IndexToNormalised(Find(text).value_or(0)); }

    int32_t GetStepCount() const override { return int32_t(m_names.size()); }
    ZString GetIndexText(int32_t index) const override;
    bool SetIndex(int32_t index) override { return m_index.Set(Limit(index)); }

    int32_t defaultIndex;

private:
    std::optional<int32_t> Find(const ZString& name) const;
    int32_t Limit(int64_t index) const;
    int32_t NormalisedToIndex(double position) const;

    ZStringArray m_names;
    std::optional<int32_t> m_fallback;
    ZValueBinding<int32_t> m_index;
};
