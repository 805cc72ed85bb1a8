/*
 * Ties the keywords of GUI descriptions to the controls they create. The registry gets either just
 * a type or a function that builds the control under a given parent, where constructor arguments
 * or settings have to be chosen. Several keywords share a class and differ only in these choices.
 */
#include "gui/controls/keywords.h"
#include "gui/controls/button.h"
#include "gui/controls/check_box.h"
#include "gui/controls/combo_edit.h"
#include "gui/controls/menu_bar.h"
#include "gui/controls/progress_bar.h"
#include "gui/controls/rotator.h"
#include "gui/controls/scroll_bar.h"
#include "gui/controls/selector.h"
#include "gui/controls/splitter.h"
#include "gui/controls/switcher.h"
#include "gui/controls/tab_set.h"
#include "gui/controls/tracker.h"
#include "gui/controls/tree_control.h"
#include "gui/controls/zoomer.h"
#include "gui/describe/description.h"

void RegisterControlKeywords()
{
    // The functions below capture nothing, so they stay valid for as long as the registry holds
    // them.
    ZGuiTypeRegistry& registry = ZGuiTypeRegistry::Get();
    registry.Register<ZPanel>("panel");
    registry.Register("container", [](ZControl* parent) { return new ZPanel(parent, "", false); });
    registry.Register("static", [](ZControl* parent) { return new ZStatic(parent, "", ZString()); });
    registry.Register("label", [](ZControl* parent) { return new ZLabel(parent, "", ZString()); });
    registry.Register("multilinestatic", [](ZControl* parent) { return new ZStatic(parent, "", {}, true); });
    registry.Register<ZButton>("button");
    registry.Register("repeaterbutton", [](ZControl* parent) { return new ZRepeaterButton(parent, "", ZString()); });
    registry.Register("checkbox", [](ZControl* parent) { return new ZCheckBox(parent, "", ZString()); });
    registry.Register<ZEdit>("edit");
    // The same class as "edit". SetMultiLine also lets it grow in height, five lines are the room
    // it asks for at least, and the layout ratio gives it a share of the spare height.
    registry.Register("multilineedit", [](ZControl* parent) {
        auto* edit = new ZEdit(parent, "");
        edit->SetMultiLine(true);
        edit->lines = 5;
        edit->layoutRatio.y = 100;
        return edit;
    });
    registry.Register<ZComboEdit>("comboedit");
    registry.Register<ZListBox>("listbox");
    registry.Register<ZTreeControl>("treecontrol");
    registry.Register<ZMenuBar>("menubar");
    registry.Register<ZTabSet>("tabset");
    registry.Register<ZProgressBar>("progressbar");
    registry.Register<ZScrollBar>("scrollbar");
    registry.Register<ZTracker>("tracker");
    registry.Register<ZVerticalTracker>("vtracker");
    registry.Register<ZRotator>("knob");
    // The class of "knob" too, which keeps the type and font set by the constructor, while this
    // one replaces both.
    registry.Register("rotator", [](ZControl* parent) {
        auto* rotator = new ZRotator(parent, "");
        rotator->controlType = ZControlType::Rotator;
        rotator->font = ZStdFont::Large1;
        return rotator;
    });
    registry.Register<ZValueButton>("valuebutton");
    registry.Register<ZSwitcher>("switcher");
    registry.Register<ZSelector>("selector");
    registry.Register<ZZoomer>("zoomer");
    registry.Register<ZSplitter>("splitter");
}
