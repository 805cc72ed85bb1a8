/*
 * Builds a block of clickable keys and turns each click into a keyboard event for the target edit.
 * The constructor chooses the groups of keys from the character classes of the filter, and the Add
 * methods create the buttons. Their handlers lead to TypeCharacter or TypeKey, which do nothing
 * without a target. The check boxes in the folded panel write the two capitals flags that
 * WantsCapital reads at each click.
 */
#include "gui/controls/on_screen_keyboard.h"
#include "gui/controls/check_box.h"
#include "gui/controls/collapsible_container.h"
#include "gui/controls/statics.h"

// Adds a panel, after a gap unless it is the first, and gives the panel's layout.
static ZLayout& AddColumn(ZLayout& row, const char* name, int32_t ratio)
{
    auto& panel = row.Add<ZPanel>(name, false);
    panel.layoutRatio.x = ratio;
    // The new panel is already among the members here, so a count above 1 means that another one
    // comes before it.
    if (row.GetMembers().size() > 1)
        row.SetSpace(panel, 8);
    return panel.AddLayout<ZLineLayout>(ZAxis::Vertical);
}

ZOnScreenKeyboard::ZOnScreenKeyboard(ZControl* parent, ZString name, ZCharacterFilter filter, bool isMultiLine)
    : ZControl(parent, std::move(name), ZControlType::Empty)
    , m_filter(filter)
{
    tabStop = false;
    // The capitals mode starts anew in each keyboard.
    enableSaveState = false;
    ZLayout* row;
    // The part that gets the line layout is added after the parts at the sides: the edit if it has
    // many lines, otherwise the row of keys.
    if (isMultiLine) {
        m_buttonLayout = &AddLayout<ZSideLayout>(ZSide::Bottom);
        row = &AddLayout<ZSideLayout>(ZSide::Bottom);
        m_editLayout = &AddLayout<ZLineLayout>(ZAxis::Horizontal);
    } else {
        m_editLayout = &AddLayout<ZSideLayout>(ZSide::Top);
        m_buttonLayout = &AddLayout<ZSideLayout>(ZSide::Bottom);
        row = &AddLayout<ZLineLayout>(ZAxis::Horizontal);
    }

    const uint8_t classes = filter.GetClasses();
    const bool hasLetters = classes & ZCharacterFilter::Letters;
    const bool hasSymbols = classes & ZCharacterFilter::Symbols;
    if (hasLetters)
        AddLetters(*row);
    if (classes & ZCharacterFilter::Digits) {
        ZLayout& column = AddColumn(*row, "Numbers", 3);
        // Digits without letters would make a very narrow block, so they get a minimal width of
        // 150.
        column.GetOwner().minimalClientSize.width = hasLetters ? 0 : 150;
        for (const char* line : {"789", "456", "123", ".0-"})
            AddButtonLine(column, line);
    }
    AddEditingKeys(*row, isMultiLine);
    if (hasLetters || hasSymbols)
        AddFoldedPanel(*row, hasLetters, hasSymbols);
}

// The growing insets shift the lines against each other as on a real keyboard. The letters are
// capitals here; TypeCharacter folds them when needed.
void ZOnScreenKeyboard::AddLetters(ZLayout& row)
{
    ZLayout& column = AddColumn(row, "Letters", 10);
    AddButtonLine(column, "QWERTYUIOP");
    AddButtonLine(column, "ASDFGHJKL", 10, 10);
    AddButtonLine(column, "ZXCVBNM", 20, 30);
    AddButtonLine(column, " ", 30, 40);
}

void ZOnScreenKeyboard::AddEditingKeys(ZLayout& row, bool isMultiLine)
{
    ZLayout& column = AddColumn(row, "SpecKeys2", 0);
    const auto add = [&](const char* name, ZCaption caption, ZKey key) {
        auto& button = column.Add<ZButton>(name, std::move(caption));
        button.tabStop = false;
        button.OnClick.AddHandler(this, [this, key] { TypeKey(key); });
    };
    add("BackSpace", {"Backspace", ZStdIcon::Left}, ZKey::Backspace);
    add("Delete", "Delete", ZKey::Delete);
    if (isMultiLine) {
        add("Tab", "Tab", ZKey::Tab);
        add("Enter", {"Enter", ZStdIcon::Down}, ZKey::Return);
    }
}

void ZOnScreenKeyboard::AddFoldedPanel(ZLayout& row, bool hasLetters, bool hasSymbols)
{
    auto& panel = row.Add<ZCollapsibleContainer>("RightPanel", "Symbols", ZCollapsibleContainer::Options{});
    row.SetSpace(panel, 8);
    panel.layoutRatio.x = 0;
    // The focus stays in the edit. Only the two fold buttons would take it.
    for (ZControl* child : panel.GetChildren())
        child->tabStop = false;
    panel.collapsed.Set(true);
    panel.Refresh();
    ZLayout& content = panel.GetContent().AddLayout<ZLineLayout>(ZAxis::Horizontal);
    if (hasLetters) {
        ZLayout& column = AddColumn(content, "SpecKeys1", 0);
        column.Add<ZPanel>("Filler", false);
        ZRadioGroup modes;
        // The boxes exclude each other, and the first two are bound to the flags. The third is
        // bound to nothing: choosing it leaves both flags false, which means small letters.
        for (ZCheckBox* box : {&column.Add<ZCheckBox>("AutoCapsLock", " Auto Caps ", &m_autoCaps),
                 &column.Add<ZCheckBox>("CapsLock", " Caps Lock ", &m_capsLock),
                 &column.Add<ZCheckBox>("NoCapsLock", " Disabled ")}) {
            box->tabStop = false;
            modes.Add(*box);
        }
    }
    if (hasSymbols) {
        ZLayout& column = AddColumn(content, "SpecChar", 0);
        for (const char* line : {"+-/*=%", ".,!?:;", "`\"@#$~", "<>()[]"})
            AddButtonLine(column, line);
    }
}

void ZOnScreenKeyboard::AddButtonLine(ZLayout& column, std::string_view characters, int32_t left, int32_t right)
{
    auto& panel = column.Add<ZPanel>("ButtonLine", false);
    panel.AddLayout<ZOccupyBorderLayout>(ZInsets{left, 0, right, 0});
    ZLayout& line = panel.AddLayout<ZLineLayout>(ZAxis::Horizontal);
    for (const char character : characters) {
        const ZString text(std::string_view(&character, 1));
        auto& key = line.Add<ZButton>(character == ' ' ? "Spacebar" : text, text);
        key.tabStop = false;
        key.font = ZStdFont::Large2;
        key.minimalClientSize.width = 16;
        // A character that the filter refuses keeps its place as a disabled key, so the lines look
        // alike for each filter.
        key.SetEnabled(m_filter.Accepts(character));
        key.OnClick.AddHandler(this, [this, character] { TypeCharacter(character); });
    }
}

// Needs a target. With automatic capitals it walks back from the start of the selection to the
// nearest sentence end or the start of the text, and a letter or digit on the way means no
// capital. After "Hi. " it meets a space and the full stop and gives true; after "Hi. y" it meets
// the y and gives false. An empty text gives true.
bool ZOnScreenKeyboard::WantsCapital() const
{
    if (!m_autoCaps)
        return m_capsLock;
    const std::u16string_view before = target->GetText().View().substr(0, target->GetSelectionRange().start);
    for (auto c = before.rbegin(); c != before.rend() && *c != u'.' && *c != u'!' && *c != u'?'; ++c)
        if (ZCharacterFilter(ZCharacterFilter::Alphanumeric).Accepts(*c))
            return false;
    return true;
}

// The keys hold capitals, so a capital is sent as it is and otherwise the folded character.
void ZOnScreenKeyboard::TypeCharacter(char16_t character)
{
    if (target)
        target->ProcessKeyboardEvent(
            {.kind = ZInput::Character, .character = WantsCapital() ? character : FoldAscii(character)});
}

void ZOnScreenKeyboard::TypeKey(ZKey key)
{
    // Without Ctrl, Tab would move the focus.
    const ZModifiers modifiers = key == ZKey::Tab ? ZModifier::Control : 0;
    // The target is tested before each of the two events, as handling KeyDown may change it.
    for (const ZInput kind : {ZInput::KeyDown, ZInput::KeyUp})
        if (target)
            target->ProcessKeyboardEvent({.kind = kind, .modifiers = modifiers, .key = key});
}
