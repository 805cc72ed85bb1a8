#pragma once
#include "data/tree/xml_item.h"
#include "foundation/text/character_filter.h"
#include "gui/core/control.h"

class ZEdit;

struct ZEditOptions {
    bool withCancel = true;
    ZCharacterFilter filter;
    bool isPassword = false;
};

// Modal windows for entering text, above the owner's window and next to the owner, which may be null. Only "Ok" changes
// the texts and gives true. Without a title there is no caption bar.
bool EditText(ZControl* owner, const ZString& title, ZString& text, const ZEditOptions& options = {});
bool EditMultiLineText(ZControl* owner, const ZString& title, ZString& text, const ZEditOptions& options = {});
// A line, and under the label a longer text.
bool EditTextWithInfo(ZControl* owner, const ZString& title, ZString& text, const ZString& label, ZString& info,
    const ZEditOptions& options = {});
// A report, which the user can select and copy.
void ShowReadOnlyText(ZControl* owner, const ZString& title, const ZString& text);

// The window behind these functions.
class ZEditDialog : public ZControl {
public:
    enum class Mode { Line, MultiLine, LineWithInfo, ReadOnly };

    ZEditDialog(ZControl* owner, Mode mode, const ZString& title, const ZString& text, const ZEditOptions& options);

    ZEdit& GetEdit() const { return *m_edit; }
    // Null but for LineWithInfo.
    ZEdit* GetInfoEdit() const { return m_infoEdit; }

    // Executed when "Ok" has closed a window that isn't modal.
    struct ConfirmArgs : ZEventArgs {
        ZString text;
    };
    ZEventOf<ConfirmArgs> OnConfirm;

    bool SaveWindowState(ZXmlItem& item) override;
    void LoadWindowState(const ZXmlItem& item) override;

protected:
    void PostActivationEvent() override;

private:
    ZEdit& AddEdit(ZLayout& layout, bool isMultiLine, ZCharacterFilter filter);

    ZEdit* m_edit;
    ZEdit* m_infoEdit = nullptr;
    // MultiLine and ReadOnly share a state file, of which only ReadOnly uses the size.
    ZXmlItem m_loadedState;
};

// Opens a window for a line and returns. The caller connects to its OnConfirm.
std::unique_ptr<ZEditDialog> ShowEditWindow(
    ZControl* owner, const ZString& title, const ZString& text, const ZEditOptions& options = {});
