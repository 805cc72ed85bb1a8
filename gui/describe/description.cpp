/*
 * Turns a tree of elements into controls and layouts, and controls back into a tree. Reading sets
 * a control's attributes first and then walks its child elements: a registered keyword creates a
 * child control, which reads its own element in the same way, and a layout keyword adds a layout
 * to the parent and takes in the controls inside it. Writing goes down the child controls and
 * keeps just the attributes that differ from those of a bare control. Both directions share the
 * list in VisitFields, and are installed in ZGuiServices when the type registry is first used.
 */
#include "gui/describe/description.h"
#include "data/tree/xml_item.h"
#include "foundation/text/exception.h"
#include "gui/core/layout.h"
#include "gui/core/services.h"

namespace {

// No description makes a length or a count larger than this, so that sums of them fit.
constexpr int32_t LargestNumber = 1 << 14;
// Limits the columns of a grid and the rows that a member spans, more tightly than LargestNumber
// does.
constexpr int32_t MostGridCells = 1024;

// Limits only what is written in the description: with the default least value, -5 gives 0 and
// 99999 gives 16384. The fallback for a missing attribute is returned as it is, so it may lie
// outside the range.
int32_t ReadNumber(const ZXmlItem& item, const char* name, int32_t otherwise, int32_t least = 0)
{
    return item.HasAttribute(name) ? std::clamp(item.GetAttributeInt(name), least, LargestNumber) : otherwise;
}

// --- The attributes of all controls ---

// Reading and writing go through this one list. The visitor gets each attribute's name and field; for a word also its
// table and the value of an unlisted one.
template <class Control, class Visitor> void VisitFields(Control& control, Visitor&& visit)
{
    visit("controltype", control.controlType, ZControlTypeNames, ZControlType::Window);
    visit("font", control.font, ZStdFontNames, ZStdFont::Normal);
    // The cast is needed because the visitors deduce one Word type from both the field and this
    // value.
    visit("layoutplacement", control.layoutPlacement, ZPlacementNames, uint8_t(ZPlace_Center));
    visit("tabstop", control.tabStop);
    visit("minclientsizex", control.minimalClientSize.width);
    visit("minclientsizey", control.minimalClientSize.height);
    visit("layoutratiox", control.layoutRatio.x);
    visit("layoutratioy", control.layoutRatio.y);
    visit("layoutborderx", control.layoutBorder.x);
    visit("layoutbordery", control.layoutBorder.y);
    visit("layoutsaveratiox", control.layoutSaveRatio.x);
    visit("layoutsaveratioy", control.layoutSaveRatio.y);
    visit("plastic", control.plastic);
    visit("plasticadaptsize", control.plasticAdaptSize);
    visit("overlaycontrol", control.overlayControl);
    visit("collapsable", control.collapsable);
    visit("closeonescape", control.windowFlags.closeOnEscape);
    visit("movetoscreencenter", control.windowFlags.moveToScreenCenter);
    visit("autosavestate", control.windowFlags.autoSaveState);
    visit("savewindowpos", control.windowFlags.saveWindowPosition);
    visit("savewindowsize", control.windowFlags.saveWindowSize);
    visit("enablesavestate", control.enableSaveState);
    visit("savesubcontrolstate", control.saveSubcontrolState);
    visit("colorize", control.colorize);
    visit("showhelp", control.titleButtons.help);
    visit("useparenthelp", control.useParentHelp);
}

// Reads into the field that it is given, and the field's type picks the overload. A missing
// attribute leaves the field alone, so what the control's constructor set remains.
struct FieldReader {
    const ZXmlItem& item;

    void operator()(const char* name, bool& field) const { field = item.GetAttributeBool(name, field); }
    void operator()(const char* name, int32_t& field) const { field = ReadNumber(item, name, field); }
    void operator()(const char* name, ZColor& field) const
    {
        if (item.HasAttribute(name))
            field = ZColor::FromHexText(item.GetAttributeText(name));
    }
    template <class Word>
    void operator()(const char* name, Word& field, const ZKeywordTable& words, Word unlisted) const
    {
        if (item.HasAttribute(name)) {
            // The place of a word in its table is the value of the enumeration, so the two must
            // keep the same order. A word that isn't listed gives the fallback, unlike a missing
            // attribute, which changes nothing.
            const int32_t index = words.Find(item.GetAttributeText(name));
            field = index < 0 ? unlisted : Word(index);
        }
    }
};

// The counterpart of FieldReader. A bool takes the int32_t overload and is written as 0 or 1.
struct FieldWriter {
    ZXmlItem& item;

    void operator()(const char* name, int32_t field) const { item.SetAttribute(name, field); }
    void operator()(const char* name, ZColor field) const { item.SetAttribute(name, field.ToHexText()); }
    template <class Word> void operator()(const char* name, Word field, const ZKeywordTable& words, Word) const
    {
        // As an unsigned number a negative value is huge, so one comparison rules out both ends. A
        // value without a word is left out.
        if (uint32_t(field) < uint32_t(words.GetCount()))
            item.SetAttribute(name, words[int32_t(field)]);
    }
};

void ReadAttributes(ZControl& control, const ZXmlItem& item)
{
    control.name = item.GetAttributeText("id", control.name);
    // Before the fields, two of which it changes.
    if (item.HasAttribute("help"))
        control.SetHelpText(item.GetAttributeText("help"));
    const FieldReader read{item};
    VisitFields(control, read);

    // The caption type isn't a plain field: it is read into a copy that starts with the present
    // type, and set together with the text.
    ZCaptionType captionType = control.GetCaptionType();
    read("captiontype", captionType, ZCaptionTypeNames, ZCaptionType::None);
    control.SetCaption(item.GetAttributeText("caption", control.GetCaptionText()), captionType);
    control.SetVisible(item.GetAttributeBool("visible", control.IsVisible()));
    control.SetEnabled(item.GetAttributeBool("enabled", control.IsEnabled()));
    // A window that is given no position opens in the middle of the screen.
    if (item.HasAttribute("posx") || item.HasAttribute("posy")) {
        // Only a number from the description is scaled, and only for a child control. If lengths
        // were scaled by 1.5, posx 100 alone would move a child to x 150, while its y, already a
        // real position, must stay as it is.
        const auto readPosition = [&](const char* name, int32_t otherwise) {
            const int32_t position = ReadNumber(item, name, otherwise, -LargestNumber);
            return item.HasAttribute(name) && control.GetParent() ? control.ScaleLength(position) : position;
        };
        control.SetPosition(
            {readPosition("posx", control.GetPosition().x), readPosition("posy", control.GetPosition().y)});
    }
    // One of the two is enough to set the size; the missing one then counts as 0.
    if (item.HasAttribute("sizex") || item.HasAttribute("sizey")) {
        control.SetPlacementSize(
            {control.ScaleLength(ReadNumber(item, "sizex", 0)), control.ScaleLength(ReadNumber(item, "sizey", 0))});
    }
    if (item.HasAttribute("collapsed"))
        control.SetSizeMode(item.GetAttributeBool("collapsed") ? ZSizeMode::Alternative : ZSizeMode::Normal);
    // This has to happen while the control reads its own attributes: BuildChildren looks
    // afterwards whether the control became the client, and then keeps it out of the layout.
    if (item.GetAttributeBool("clientlayout") && control.GetParent())
        control.GetParent()->SetClientControl(&control);
}

void WriteAttributes(const ZControl& control, ZXmlItem& item)
{
    const FieldWriter write{item};
    item.SetAttribute("id", control.name);
    VisitFields(control, write);
    write("captiontype", control.GetCaptionType(), ZCaptionTypeNames, {});
    item.SetAttribute("caption", control.GetCaptionText());
    item.SetAttribute("help", control.GetHelpText());
    write("visible", control.IsVisible());
    write("enabled", control.IsEnabled());
    write("posx", control.GetPosition().x);
    write("posy", control.GetPosition().y);
    write("sizex", control.GetWidth());
    write("sizey", control.GetHeight());
    write("collapsed", control.IsCollapsed());
    write("clientlayout", control.GetParent() && control.GetParent()->GetClientControl() == &control);
    write("HelpRoot", control.helpGroup);
    write("ShowSubControlHelp", control.showSubControlHelp);
}

// Writes every attribute first and then removes those whose text equals the default, so an
// attribute that the defaults lack always stays. The loop runs over the defaults, not over the
// item that it removes from.
void WriteTree(const ZControl& control, const ZXmlItem& defaults, ZXmlItem& item)
{
    item.SetName(ZGuiTypeRegistry::Get().GetKeywordOf(control));
    WriteAttributes(control, item);
    for (const ZXmlAttribute& attribute : defaults.GetAttributes())
        if (item.GetAttributeText(attribute.key) == attribute.value.ToText())
            item.RemoveAttribute(attribute.key);
    // Each child element is added as "control" and gets its real keyword when the call for it sets
    // the name.
    for (const ZControl* child : control.GetChildren())
        if (!child->styleOverlay)
            WriteTree(*child, defaults, item.AddSubItem("control"));
}

void WriteControlStructure(const ZControl& control, ZXmlItem& item)
{
    // The attributes of a bare control, taken once for the whole tree and compared with each
    // control in it, whatever its class.
    ZXmlItem defaults;
    WriteAttributes(ZControl(nullptr), defaults);
    WriteTree(control, defaults, item);
}

// --- Layouts ---

// Null when the element is no layout.
ZLayout* CreateLayout(ZControl& parent, const ZXmlItem& item)
{
    const auto is = [&](const char16_t* keyword) { return EqualNoCase(item.GetName(), keyword); };
    for (const auto& [keyword, side] :
        {std::pair{u"left", ZSide::Left}, {u"right", ZSide::Right}, {u"top", ZSide::Top}, {u"bottom", ZSide::Bottom}}) {
        if (is(keyword))
            return &parent.AddLayout<ZSideLayout>(side);
    }
    if (is(u"horizontal") || is(u"vertical"))
        return &parent.AddLayout<ZLineLayout>(is(u"vertical") ? ZAxis::Vertical : ZAxis::Horizontal);
    if (is(u"grid")) {
        // At least one column, also when the description says 0 or less.
        return &parent.AddLayout<ZGridLayout>(
            std::min(ReadNumber(item, "columns", 1, 1), MostGridCells), item.GetAttributeBool("verticalfill"));
    }
    if (is(u"corner"))
        return &parent.AddLayout<ZCornerLayout>();
    if (is(u"overlay"))
        return &parent.AddLayout<ZOverlayLayout>(true);
    if (is(u"occupyborder")) {
        return &parent.AddLayout<ZOccupyBorderLayout>(ZInsets{ReadNumber(item, "x1", 0), ReadNumber(item, "y1", 0),
            ReadNumber(item, "x2", 0), ReadNumber(item, "y2", 0)});
    }
    return nullptr;
}

void AttachMember(ZLayout& layout, ZControl& control, const ZXmlItem& item)
{
    if (auto* corners = dynamic_cast<ZCornerLayout*>(&layout)) {
        static constexpr const char* targets[]
            = {"corner0", "corner1", "corner2", "corner3", "left", "top", "right", "bottom"};
        // The index is cast to ZCornerLayout::Target, so these words must stay in the order of
        // that enumeration.
        const int32_t target = ZKeywordTable(targets).Find(item.GetAttribute("target").ToText());
        if (target < 0)
            throw ZException("Invalid target for corner layout.");
        corners->AttachControl(control, ZCornerLayout::Target(target));
    } else if (dynamic_cast<ZOccupyBorderLayout*>(&layout)) {
        // Descriptions put free children into such an element.
        return;
    } else {
        layout.AttachControl(control);
    }
    // Space and span belong to a control within this layout, so they are set after it was
    // attached.
    if (item.HasAttribute("space"))
        layout.SetSpace(control, ReadNumber(item, "space", 0));
    // Either attribute is enough; the other then counts as a span of 1.
    if (item.HasAttribute("hspan") || item.HasAttribute("vspan"))
        layout.SetSpan(
            control, ReadNumber(item, "hspan", 1, 1), true, std::min(ReadNumber(item, "vspan", 1, 1), MostGridCells));
    // A member's own border goes before the layout's default.
    control.layoutBorder = {ReadNumber(item, "layoutborderx", control.layoutBorder.x),
        ReadNumber(item, "layoutbordery", control.layoutBorder.y)};
}

// A layout is no control of its own: its element is walked with the same parent, and the flag says
// that the controls found there also have to be attached to a layout.
void BuildChildren(ZControl& parent, const ZXmlItem& item, bool isLayoutElement)
{
    for (const ZXmlItem& element : item) {
        // Control types are looked up before layouts, so a type registered as "grid" would hide
        // the grid layout. An element that is neither is skipped with all it contains.
        if (const auto* create = ZGuiTypeRegistry::Get().FindByElementName(element)) {
            ZControl& control = *(*create)(&parent);
            control.ReadDescription(element);
            if (isLayoutElement && parent.GetClientControl() != &control)
                AttachMember(*parent.GetLastLayout(), control, element);
        } else if (ZLayout* layout = CreateLayout(parent, element)) {
            layout->spacing = ReadNumber(element, "layoutspace", 0);
            // Here -1 is allowed and also stands for a missing attribute, so that it can be told
            // from a border of 0.
            layout->defaultBorder
                = {ReadNumber(element, "deflayoutborderx", -1, -1), ReadNumber(element, "deflayoutbordery", -1, -1)};
            BuildChildren(parent, element, true);
        }
    }
}

}

ZGuiTypeRegistry& ZGuiTypeRegistry::Get()
{
    // Never deleted, so it can still be used while other static objects are destroyed at the end
    // of the program. The constructor must not call Get, which would enter this initialization
    // again.
    static auto& registry = *new ZGuiTypeRegistry;
    return registry;
}

ZGuiTypeRegistry::ZGuiTypeRegistry()
{
    ZGuiServices::Get().writeControlStructure = WriteControlStructure;
    ZGuiServices::Get().readDescription = [](ZControl& control, const ZXmlItem& item) {
        // Lives until the children are built too, not just until the attributes are read.
        const ZLayoutPause pause(control);
        ReadAttributes(control, item);
        BuildChildren(control, item, false);
    };
    Register<ZControl>("control");
    // These two have the same class as "control", so the class can't tell them apart when writing;
    // the "controltype" attribute does.
    Register("display", [](ZControl* parent) { return new ZControl(parent, "", ZControlType::Display); });
    Register("editor", [](ZControl* parent) { return new ZControl(parent, "", ZControlType::Editor); });
}

const ZGuiTypeRegistry::Factory* ZGuiTypeRegistry::FindByElementName(const ZXmlItem& item) const
{
    // The lookup is made in lower case, so a keyword registered with capitals would not be found.
    ZString keyword = item.GetName();
    keyword.MakeLower();
    const auto found = m_factories.find(keyword);
    return found == m_factories.end() ? nullptr : &found->second;
}

ZString ZGuiTypeRegistry::GetKeywordOf(const ZControl& control) const
{
    // Looks for the exact class of the object: a derived class that isn't registered is written as
    // "control", not under the keyword of its base.
    const auto found = m_keywords.find(typeid(control));
    return found == m_keywords.end() ? "control" : found->second;
}

ZStringArray ZGuiTypeRegistry::GetKeywords() const
{
    ZStringArray keywords;
    for (const auto& [keyword, factory] : m_factories)
        keywords.push_back(keyword);
    return keywords;
}

std::unique_ptr<ZControl> BuildWindow(ZControl* owner, const ZXmlItem& item)
{
    // Called for its effect: the first call runs the constructor, which installs the function that
    // reads descriptions.
    ZGuiTypeRegistry::Get();
    auto window = std::make_unique<ZControl>(nullptr, "IDNotDefined", ZControlType::Window);
    window->ReadDescription(item);
    // Comes after reading, since the caption is known only then. While it is read the window has
    // no parent, so its position isn't scaled and "clientlayout" has no effect on it.
    window->MakeTopLevelWindow(owner, window->GetCaptionText());
    return window;
}
