/*
 * Fills JUCE look-and-feels with colour tables, so that components find a colour for each listed
 * id. The palettes are layered: setBaseColours lists every id the other tables use, and each
 * further function first runs its parent and then overwrites some of the rows. One branch goes
 * from the base to the toolbar and on to the overlay buttons, the other from the base to the
 * overlays and on to the overlay texts. Nothing is stored here; the only state is in the
 * look-and-feel passed in, where the last value written for an id wins.
 */
#include "qelt/editor/lookandfeel/Colours.h"
#include <juce_audio_utils/juce_audio_utils.h>
#include <juce_gui_extra/juce_gui_extra.h>

namespace qelt
{

// Writes the rows in list order. JUCE keeps one colour per id in a look-and-feel, so a row
// replaces an earlier value for the same id, and ids without a row keep what they had. That is
// what lets a palette be a parent's table plus a short list of differences. JUCE tells no
// component about such a change, so a look-and-feel that is already in use needs
// sendLookAndFeelChange() on its components afterwards, as some of them copy colours.
void setColours (juce::LookAndFeel& lookAndFeel, std::initializer_list<ColourEntry> entries)
{
    // The number is read as ARGB with alpha in the top byte, not as RGB: 0x38000000 is black at
    // 0x38 = 56 of 255, about 22 %. A value written with six digits would therefore have alpha 0
    // and be invisible.
    for (const auto& [id, argb] : entries)
        lookAndFeel.setColour (id, juce::Colour (argb));
}

// The root of all the palettes. Because it has a row for every id that the other tables set,
// applying any palette to a look-and-feel that already has another leaves none of the other's
// colours behind. To keep this true, an id that is added to one of the other tables needs a row
// here too. A colour that a component sets on itself still goes before the look-and-feel's.
void setBaseColours (juce::LookAndFeel& lookAndFeel)
{
    // A value changed here reaches only the palettes that don't overwrite it on their way. The
    // white scroll bar thumb carries on to the toolbar and the overlay buttons, but not to the
    // overlays, which set their own. The grey text selection 0xffaaaaaa reaches none of the
    // others, since both the toolbar and the overlay table replace it. The lasso's ids sit in a
    // class template and have the same numbers for each type argument, so int is merely a way to
    // name them.
    setColours (lookAndFeel, {
        { juce::TextButton::buttonColourId,                                  0xffffffff },
        { juce::TextButton::buttonOnColourId,                                0xffffffff },
        { juce::TextButton::textColourOnId,                                  0xffffffff },
        { juce::TextButton::textColourOffId,                                 0xffffffff },
        { juce::ToggleButton::textColourId,                                  0xffffffff },
        { juce::TextEditor::backgroundColourId,                              0xffe0e0e0 },
        { juce::TextEditor::textColourId,                                    0xff000000 },
        { juce::TextEditor::highlightColourId,                               0xffaaaaaa },
        { juce::TextEditor::highlightedTextColourId,                         0xff000000 },
        { juce::TextEditor::outlineColourId,                                 0x00000000 },
        { juce::TextEditor::focusedOutlineColourId,                          0x00000000 },
        { juce::TextEditor::shadowColourId,                                  0x38000000 },
        { juce::CaretComponent::caretColourId,                               0xff000000 },
        { juce::Label::backgroundColourId,                                   0x00000000 },
        { juce::Label::textColourId,                                         0xffffffff },
        { juce::Label::outlineColourId,                                      0x00000000 },
        { juce::ScrollBar::backgroundColourId,                               0x00000000 },
        { juce::ScrollBar::thumbColourId,                                    0xffffffff },
        { juce::TreeView::linesColourId,                                     0x4c000000 },
        { juce::TreeView::backgroundColourId,                                0x00000000 },
        { juce::TreeView::dragAndDropIndicatorColourId,                      0x80ff0000 },
        { juce::PopupMenu::backgroundColourId,                               0xffffffff },
        { juce::PopupMenu::textColourId,                                     0xff000000 },
        { juce::PopupMenu::headerTextColourId,                               0xff000000 },
        { juce::PopupMenu::highlightedTextColourId,                          0xff000000 },
        { juce::PopupMenu::highlightedBackgroundColourId,                    0xffe0e0e0 },
        { juce::ComboBox::buttonColourId,                                    0xffbbbbff },
        { juce::ComboBox::outlineColourId,                                   0xb2808080 },
        { juce::ComboBox::textColourId,                                      0xffffffff },
        { juce::ComboBox::backgroundColourId,                                0xff000000 },
        { juce::ComboBox::arrowColourId,                                     0x99000000 },
        { juce::TextPropertyComponent::backgroundColourId,                   0xffffffff },
        { juce::TextPropertyComponent::textColourId,                         0xff000000 },
        { juce::TextPropertyComponent::outlineColourId,                      0xb2808080 },
        { juce::ListBox::backgroundColourId,                                 0xffffffff },
        { juce::ListBox::outlineColourId,                                    0xb2808080 },
        { juce::ListBox::textColourId,                                       0xff000000 },
        { juce::Slider::backgroundColourId,                                  0x00000000 },
        { juce::Slider::thumbColourId,                                       0xffffffff },
        { juce::Slider::trackColourId,                                       0x7fffffff },
        { juce::Slider::rotarySliderFillColourId,                            0x7f0000ff },
        { juce::Slider::rotarySliderOutlineColourId,                         0x66000000 },
        { juce::Slider::textBoxTextColourId,                                 0xff000000 },
        { juce::Slider::textBoxBackgroundColourId,                           0xffffffff },
        { juce::Slider::textBoxHighlightColourId,                            0xffaaaaaa },
        { juce::Slider::textBoxOutlineColourId,                              0xb2808080 },
        { juce::ResizableWindow::backgroundColourId,                         0xff777777 },
        { juce::AlertWindow::backgroundColourId,                             0xffededed },
        { juce::AlertWindow::textColourId,                                   0xff000000 },
        { juce::AlertWindow::outlineColourId,                                0xff666666 },
        { juce::ProgressBar::backgroundColourId,                             0xffeeeeee },
        { juce::ProgressBar::foregroundColourId,                             0xffaaaaee },
        { juce::TooltipWindow::backgroundColourId,                           0xffffffff },
        { juce::TooltipWindow::textColourId,                                 0xff000000 },
        { juce::TooltipWindow::outlineColourId,                              0x4c000000 },
        { juce::TabbedComponent::backgroundColourId,                         0x00000000 },
        { juce::TabbedComponent::outlineColourId,                            0xff777777 },
        { juce::TabbedButtonBar::tabOutlineColourId,                         0x80000000 },
        { juce::TabbedButtonBar::frontOutlineColourId,                       0x90000000 },
        { juce::Toolbar::backgroundColourId,                                 0xfff6f8f9 },
        { juce::Toolbar::separatorColourId,                                  0x4c000000 },
        { juce::Toolbar::buttonMouseOverBackgroundColourId,                  0x4c0000ff },
        { juce::Toolbar::buttonMouseDownBackgroundColourId,                  0x800000ff },
        { juce::Toolbar::labelTextColourId,                                  0xff000000 },
        { juce::Toolbar::editingModeOutlineColourId,                         0xffff0000 },
        { juce::DrawableButton::textColourId,                                0xff000000 },
        { juce::DrawableButton::textColourOnId,                              0xff000000 },
        { juce::DrawableButton::backgroundColourId,                          0x00000000 },
        { juce::DrawableButton::backgroundOnColourId,                        0xaabbbbff },
        { juce::HyperlinkButton::textColourId,                               0xcc1111ee },
        { juce::GroupComponent::outlineColourId,                             0x66000000 },
        { juce::GroupComponent::textColourId,                                0xff000000 },
        { juce::BubbleComponent::backgroundColourId,                         0xeeeeeebb },
        { juce::BubbleComponent::outlineColourId,                            0x77000000 },
        { juce::DirectoryContentsDisplayComponent::highlightColourId,        0xffaaaaaa },
        { juce::DirectoryContentsDisplayComponent::textColourId,             0xff000000 },
        { juce::Label::textWhenEditingColourId,                              0xff000000 },
        { juce::LassoComponent<int>::lassoFillColourId,                      0x66dddddd },
        { juce::LassoComponent<int>::lassoOutlineColourId,                   0x99111111 },
        { juce::MidiKeyboardComponent::whiteNoteColourId,                    0xffffffff },
        { juce::MidiKeyboardComponent::blackNoteColourId,                    0xff000000 },
        { juce::MidiKeyboardComponent::keySeparatorLineColourId,             0x66000000 },
        { juce::MidiKeyboardComponent::mouseOverKeyOverlayColourId,          0x80ffff00 },
        { juce::MidiKeyboardComponent::keyDownOverlayColourId,               0xffb6b600 },
        { juce::MidiKeyboardComponent::textLabelColourId,                    0xff000000 },
        { juce::KeyboardComponentBase::upDownButtonBackgroundColourId,       0xffd3d3d3 },
        { juce::KeyboardComponentBase::upDownButtonArrowColourId,            0xff000000 },
        { juce::CodeEditorComponent::backgroundColourId,                     0xffffffff },
        { juce::CodeEditorComponent::highlightColourId,                      0xffaaaaaa },
        { juce::CodeEditorComponent::defaultTextColourId,                    0xff000000 },
        { juce::CodeEditorComponent::lineNumberBackgroundId,                 0x44999999 },
        { juce::CodeEditorComponent::lineNumberTextId,                       0x44000000 },
        { juce::ColourSelector::backgroundColourId,                          0xffe5e5e5 },
        { juce::ColourSelector::labelTextColourId,                           0xffffffff },
        { juce::KeyMappingEditorComponent::backgroundColourId,               0x00000000 },
        { juce::KeyMappingEditorComponent::textColourId,                     0xff000000 },
        { juce::FileSearchPathListComponent::backgroundColourId,             0xffffffff },
        { juce::FileChooserDialogBox::titleTextColourId,                     0xff000000 },
    });
}

// The base with darker menus and stronger selections. setOverlayButtonColours starts from this
// palette, so a row changed here also changes the overlay buttons, unless their own table has the
// same id.
void setToolbarColours (juce::LookAndFeel& lookAndFeel)
{
    // Has to come first: the base has rows for all the ids below, and run afterwards it would put
    // its own values back over every one of them.
    setBaseColours (lookAndFeel);
    // Some rows belong together. Selected text turns white because its background turns black;
    // with the base's black text it would vanish. The menu needs its light texts for the same
    // reason, as the base has black ones. Translucent values depend on what lies beneath: the
    // highlight 0x99222222 is 60 % of 0x22 over the menu's 0x32, which gives about 0x28, so a
    // highlighted item gets darker, not lighter. The four grey outlines drop from 0xb2 to 0x99,
    // that is from 70 % to 60 % opacity.
    setColours (lookAndFeel, {
        { juce::TextButton::buttonColourId,                                  0xff666666 },
        { juce::TextEditor::backgroundColourId,                              0xffffffff },
        { juce::TextEditor::highlightColourId,                               0xff000000 },
        { juce::TextEditor::highlightedTextColourId,                         0xffffffff },
        { juce::TextEditor::focusedOutlineColourId,                          0xff666666 },
        { juce::PopupMenu::backgroundColourId,                               0xff323232 },
        { juce::PopupMenu::textColourId,                                     0xffffffff },
        { juce::PopupMenu::headerTextColourId,                               0x66ffffff },
        { juce::PopupMenu::highlightedTextColourId,                          0xffffffff },
        { juce::PopupMenu::highlightedBackgroundColourId,                    0x99222222 },
        { juce::ComboBox::outlineColourId,                                   0x99808080 },
        { juce::TextPropertyComponent::outlineColourId,                      0x99808080 },
        { juce::ListBox::outlineColourId,                                    0x99808080 },
        { juce::Slider::thumbColourId,                                       0xff666666 },
        { juce::Slider::textBoxHighlightColourId,                            0xff000000 },
        { juce::Slider::textBoxOutlineColourId,                              0x99808080 },
        { juce::Toolbar::separatorColourId,                                  0x20000000 },
        { juce::DirectoryContentsDisplayComponent::highlightColourId,        0xff000000 },
        { juce::CodeEditorComponent::highlightColourId,                      0xff000000 },
    });
}

// The palette for dark text on light surfaces. It builds on the base and not on the toolbar, so
// changes to the toolbar's table have no effect here. setOverlayTextColours takes over whatever it
// doesn't replace itself.
void setOverlayColours (juce::LookAndFeel& lookAndFeel)
{
    // The rows that are missing below come from this call, such as the black menu header and the
    // black text of a highlighted menu item. Both rely on the menu background staying light.
    setBaseColours (lookAndFeel);
    // The base's white labels, toggle texts and scroll bar thumb turn dark here, and the combo box
    // changes from white on black to 0x10 on 0xf0, so its text and background must be changed as a
    // pair. Rows with alpha 00 switch a part off, whatever their other digits say: the outlines of
    // combo boxes, lists and slider text boxes, and the slider's thumb and track. The menu
    // highlight 0x30222222 is about 19 % of 0x22 over 0xf4, which gives roughly 0xcc, a light grey
    // on which black text stays readable.
    setColours (lookAndFeel, {
        { juce::TextButton::buttonColourId,                                  0xff111111 },
        { juce::TextButton::buttonOnColourId,                                0xff111111 },
        { juce::TextButton::textColourOnId,                                  0xff111111 },
        { juce::TextButton::textColourOffId,                                 0xff111111 },
        { juce::ToggleButton::textColourId,                                  0xff000000 },
        { juce::TextEditor::backgroundColourId,                              0xfff2f2f2 },
        { juce::TextEditor::textColourId,                                    0xff101010 },
        { juce::TextEditor::highlightColourId,                               0x20000000 },
        { juce::TextEditor::shadowColourId,                                  0x30000000 },
        { juce::Label::textColourId,                                         0xff000000 },
        { juce::ScrollBar::thumbColourId,                                    0xaa222222 },
        { juce::PopupMenu::backgroundColourId,                               0xfff4f4f4 },
        { juce::PopupMenu::textColourId,                                     0xff101010 },
        { juce::PopupMenu::highlightedBackgroundColourId,                    0x30222222 },
        { juce::ComboBox::outlineColourId,                                   0x00000000 },
        { juce::ComboBox::textColourId,                                      0xff101010 },
        { juce::ComboBox::backgroundColourId,                                0xfff0f0f0 },
        { juce::TextPropertyComponent::outlineColourId,                      0x00000000 },
        { juce::ListBox::outlineColourId,                                    0x00000000 },
        { juce::Slider::thumbColourId,                                       0x00000000 },
        { juce::Slider::trackColourId,                                       0x00ffffff },
        { juce::Slider::rotarySliderOutlineColourId,                         0x00000000 },
        { juce::Slider::textBoxHighlightColourId,                            0x00000000 },
        { juce::Slider::textBoxOutlineColourId,                              0x00000000 },
        { juce::AlertWindow::textColourId,                                   0xff111111 },
        { juce::AlertWindow::outlineColourId,                                0xffffffff },
        { juce::DirectoryContentsDisplayComponent::highlightColourId,        0xa0000000 },
        { juce::CodeEditorComponent::highlightColourId,                      0x20000000 },
    });
}

// The third layer of its branch: base, toolbar, then these few rows. The button colour shows the
// path: white from the base, 0xff666666 from the toolbar, and white again from here.
void setOverlayButtonColours (juce::LookAndFeel& lookAndFeel)
{
    // Brings the toolbar's white menu texts and its black selection with white text, neither of
    // which is repeated below. It runs the base itself, so no separate call is needed.
    setToolbarColours (lookAndFeel);
    // The button, slider thumb and toolbar separator rows repeat the base's values to undo the
    // toolbar's. They look redundant next to the base, but without them the toolbar's would
    // remain. They are copies, so a new base value has to be entered here as well.
    setColours (lookAndFeel, {
        { juce::TextButton::buttonColourId,                                  0xffffffff },
        { juce::ToggleButton::textColourId,                                  0xff000000 },
        { juce::TextEditor::focusedOutlineColourId,                          0xffffffff },
        { juce::Label::textColourId,                                         0xff000000 },
        { juce::PopupMenu::backgroundColourId,                               0xff383838 },
        { juce::Slider::thumbColourId,                                       0xffffffff },
        { juce::Toolbar::separatorColourId,                                  0x4c000000 },
    });
}

// The third layer of the other branch: base, overlay, then these rows. It ends with the same five
// menu colours as setOverlayButtonColours, but gets them from its own rows and not from the
// toolbar, so the two have to be edited together to stay alike.
void setOverlayTextColours (juce::LookAndFeel& lookAndFeel)
{
    // Still supplies the 0xff111111 button texts that go with the white buttons below, the missing
    // outlines of combo boxes and slider text boxes, and the faint selection 0x20000000 of text
    // and code editors.
    setOverlayColours (lookAndFeel);
    // All five menu rows are needed, since the overlay's menu is light and its dark texts would be
    // hard to read on 0x38. Combo box text and background, the slider's thumb, track and rotary
    // outline, and both alert window rows return to the base's values. The selection colours of
    // slider text boxes and file lists join the 0x20000000 of the editors: black at 32 of 255,
    // about 13 %, which darkens the text editor's 0xe3 to about 0xc7 and leaves 0x11 text legible.
    setColours (lookAndFeel, {
        { juce::TextButton::buttonColourId,                                  0xffffffff },
        { juce::TextButton::buttonOnColourId,                                0xffffffff },
        { juce::TextEditor::backgroundColourId,                              0xffe3e3e3 },
        { juce::TextEditor::textColourId,                                    0xff111111 },
        { juce::TextEditor::highlightedTextColourId,                         0xff111111 },
        { juce::TextEditor::shadowColourId,                                  0x50000000 },
        { juce::CaretComponent::caretColourId,                               0xff111111 },
        { juce::Label::textColourId,                                         0xff111111 },
        { juce::PopupMenu::backgroundColourId,                               0xff383838 },
        { juce::PopupMenu::textColourId,                                     0xffffffff },
        { juce::PopupMenu::headerTextColourId,                               0x66ffffff },
        { juce::PopupMenu::highlightedTextColourId,                          0xffffffff },
        { juce::PopupMenu::highlightedBackgroundColourId,                    0x99222222 },
        { juce::ComboBox::textColourId,                                      0xffffffff },
        { juce::ComboBox::backgroundColourId,                                0xff000000 },
        { juce::Slider::thumbColourId,                                       0xffffffff },
        { juce::Slider::trackColourId,                                       0x7fffffff },
        { juce::Slider::rotarySliderOutlineColourId,                         0x66000000 },
        { juce::Slider::textBoxHighlightColourId,                            0x20000000 },
        { juce::AlertWindow::textColourId,                                   0xff000000 },
        { juce::AlertWindow::outlineColourId,                                0xff666666 },
        { juce::DirectoryContentsDisplayComponent::highlightColourId,        0x20000000 },
    });
}

} // namespace qelt
