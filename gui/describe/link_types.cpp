/*
 * Maps the type names of descriptions to link objects through two tables. One holds a creating
 * function for each number type; the other holds the words and the fallback word of each
 * enumeration, all served by ZNamedValue. ReadValueLink creates the link from the "type" attribute
 * first and then lets it read the rest of the same element.
 */
#include "gui/describe/link_types.h"
#include "data/tree/xml_item.h"
#include "gui/core/control_types.h"
#include "gui/describe/named_value.h"
#include "gui/describe/names.h"
#include "gui/describe/unit_links.h"
#include "gui/draw/style_names.h"

// Gives every link class the same function signature, so that a plain table of pointers can hold
// them. The class needs a constructor that can be called without arguments.
template <class Link> static std::unique_ptr<ZValueLink> Create()
{
    return std::make_unique<Link>();
}

// Several names may lead to one class, as "int" and "int32" do.
static constexpr struct {
    const char16_t* type;
    std::unique_ptr<ZValueLink> (*create)();
} numberTypes[] = {
    {u"int", Create<ZIntegerParameter>},
    {u"int32", Create<ZIntegerParameter>},
    {u"int64", Create<ZInt64Parameter>},
    {u"int16", Create<ZInt16Parameter>},
    {u"float", Create<ZFloatParameter>},
    {u"double", Create<ZDoubleParameter>},
    {u"stepdouble", Create<ZStepDoubleParameter>},
    {u"percents", Create<ZPercentParameter>},
    {u"signalgeneratorshape", Create<ZSignalShapeParameter>},
    {u"frequency", Create<ZFrequencyParameter>},
    {u"frequencylog", Create<ZLogFrequencyParameter>},
    {u"frequencylinear", Create<ZLinearFrequencyParameter>},
    {u"volume", Create<ZVolumeParameter>},
    {u"panorama", Create<ZPanoramaParameter>},
    {u"pitch", Create<ZPitchParameter>},
    {u"timems", Create<ZTimeMsParameter>},
};

// The tables of words are held by reference, so they must outlive any use of this one. The
// fallback is a word rather than a number, and so keeps its meaning when an enumeration is
// reordered.
static constexpr struct {
    const char16_t* type;
    const ZKeywordTable& words;
    const char16_t* fallback;
} namedTypes[] = {
    {u"stdicon", ZStdIconNames, u"left"},
    {u"stdbitmap", ZStdBitmapNames, u"yes"},
    {u"stdcursor", ZStdCursorNames, u"arrow"},
    {u"stdfont", ZStdFontNames, u"normal"},
    {u"stdcolor", ZStdColorNames, u"shape"},
    {u"horizontalobjectlayout", ZHorizontalLayoutNames, u"Center"},
    {u"verticalobjectlayout", ZVerticalLayoutNames, u"Center"},
    {u"language", ZLanguageNames, u"English"},
    {u"country", ZCountryNames, u"Default"},
    {u"threadpriority", ZThreadPriorityNames, u"Normal"},
    {u"controltype", ZControlTypeNames, u"window"},
    {u"captiontype", ZCaptionTypeNames, u"none"},
    {u"modalvalue", ZModalValueNames, u"none"},
    {u"checkboxstate", ZCheckBoxStateNames, u"off"},
};

std::unique_ptr<ZValueLink> CreateValueLink(std::u16string_view type)
{
    for (const auto& number : numberTypes)
        if (EqualNoCase(type, number.type))
            return number.create();
    // The fallback word is looked up anew for each link and becomes both its default and its
    // reading of unknown words.
    for (const auto& named : namedTypes)
        if (EqualNoCase(type, named.type))
            return std::make_unique<ZNamedValue>(named.words, named.words.Find(named.fallback));
    return nullptr;
}

std::unique_ptr<ZValueLink> ReadValueLink(const ZXmlItem& item)
{
    auto link = CreateValueLink(item.GetAttribute("type").ToText());
    // An unknown type has no object that could read the element, and the null goes on to the
    // caller.
    if (link)
        link->ReadDescription(item);
    return link;
}
