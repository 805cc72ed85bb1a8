#pragma once
#include "gui/controls/value_bound_control.h"
#include "gui/core/binding.h"
#include "gui/core/styles.h"

class ZRadioGroup;

// A box with a text beside it. It toggles when the left button or Enter goes down. Whatever the user does to it
// executes OnChange at once; what the program does doesn't.
class ZCheckBox : public ZValueBoundControl {
public:
    // The state is a ZCheckState. The first one is also the default.
    ZCheckBox(ZControl* parent, ZString name, ZCaption caption = {}, ZValueBinding<uint8_t> state = {});
    // For a box with two states.
    ZCheckBox(ZControl* parent, ZString name, ZCaption caption, bool* variable);

    void ReadDescription(const ZXmlItem& item) override;

    ZCheckState GetState() const;
    bool IsChecked() const { return GetState() != ZCheckState::Off; }
    void SetChecked(bool isChecked) { SetStateBinding(uint8_t(isChecked)); }
    // Writes a value, or binds a variable. In a radio group a change chooses this box.
    void SetStateBinding(const ZValueBinding<uint8_t>& state);

    // What the user does.
    void Toggle();
    void ResetValue() override;

    ZCheckState defaultState;
    bool threeState = false;
    bool radioButton = false;
    // By ZCheckState. One that isn't empty replaces the style's box.
    ZCaption stateImages[3];

    ZStyleState GetStyleState() const override;
    ZCursor GetCursorAt(ZPoint) override { return ZCursor::Link; }
    bool TakesReturn() const override { return true; }
    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;
    void LoadDefaultState() override;

protected:
    bool OnMouseDown(const ZMouseInput& input) override;
    bool OnMouseUp(const ZMouseInput& input) override;
    bool OnKeyDown(const ZInputEvent& event) override;
    bool OnKeyUp(const ZInputEvent& event) override;

private:
    friend class ZRadioGroup;

    void Store(ZCheckState state);

    ZValueBinding<uint8_t> m_state;
    // All boxes of the radio group, this one among them.
    std::shared_ptr<std::vector<ZControlPtr<ZCheckBox>>> m_group;
};

// Boxes of which only the last chosen is checked. They stay a group when this object is gone.
class ZRadioGroup {
public:
    // The box is unchecked when the group has a checked one already.
    void Add(ZCheckBox& box);
    // The checked box, or null.
    ZCheckBox* GetCurrent() const;

private:
    using Boxes = std::vector<ZControlPtr<ZCheckBox>>;
    std::shared_ptr<Boxes> m_boxes = std::make_shared<Boxes>();
};
