/*
 * Composes the help of a control as markup and turns such markup into other forms.
 * ComposeControlHelp first finds the control that provides the help, lets the controls from the
 * given one up to the provider write into one XML item, and builds the text from that item and
 * from the help of the provider's children. The remaining functions work on finished text: they
 * make HTML of it, find or remove icons, and pick out the name. They search for exact tags and
 * don't parse, so tags in an unexpected form stay as they are.
 */
#include "gui/dialogs/help_text.h"
#include "data/tree/xml_item.h"
#include "gui/core/caption_button.h"
#include "gui/core/control.h"

// The tags that help texts may use besides those of all markup.
constexpr const char* TagSets = "<tagset name=\"name\"><l1><cred></tagset>"
                                "<tagset name=\"shortcut\"><p><cgreen></tagset>"
                                "<tagset name=\"shortcutnop\"><cgreen></tagset>"
                                "<tagset name=\"control\"><cgreen></tagset>"
                                "<tagset name=\"value\"><cgreen></tagset>"
                                "<tagset name=\"reference\"><cred><i></tagset>"
                                "<tagset name=\"symbol\"><cgreen></tagset>"
                                "<tagset name=\"example\"><i></tagset>"
                                "<tagset name=\"range\"><cgreen></tagset>"
                                "<tagset name=\"module\"><b><cred></tagset>";

static ZString MakeHeading(const ZString& text)
{
    return "<center invert=1 singleline=1><l2>" + text + "</l2></center>";
}

static void ReplaceNoCase(ZString& text, const ZString& sought, const ZString& replacement)
{
    // Goes on behind each replacement, so a replacement that contains the sought text isn't
    // replaced again.
    for (int32_t at = 0; (at = text.FindNoCase(sought, at)) >= 0; at += replacement.Length())
        text.Replace(at, sought.Length(), replacement);
}

ZControl& FindHelpProvider(ZControl& control)
{
    // The root has no parent to ask, so it provides the help even if useParentHelp is set.
    return control.useParentHelp && !control.IsRoot() ? FindHelpProvider(*control.GetParent()) : control;
}

ZString ComposeControlHelp(ZControl& control)
{
    const ZControl& provider = FindHelpProvider(control);
    ZXmlItem help;
    // The provider writes too: the loop stops at its parent, which is null for a root.
    for (const ZControl* writer = &control; writer != provider.GetParent(); writer = writer->GetParent())
        writer->WriteHelpInfo(help);

    ZString text;
    if (help.HasAttribute("info"))
        text = "<p><s/>" + help.GetAttributeText("info");
    // The parts are the provider's, so a control that uses its parent's help also shows its
    // siblings.
    if (const ZString parts = CollectSubControlHelp(provider); !parts.IsEmpty())
        text += parts
            + "<p/><p><i><cgreen>Move mouse cursor on a control and press F1 to get detailed info about it. If the F1 "
              "key is captured by another application, try using Ctrl+F1 or Ctrl+H.</cgreen></i>";

    if (help.HasAttribute("control") || help.HasSubItem("controlitem")) {
        // The meaning needs a heading only to set it apart from the usage that follows.
        if (!text.IsEmpty())
            text = MakeHeading("Control meaning") + "<left>" + text + "<p/>";
        text += MakeHeading("General control usage") + "<tr><td><left>" + help.GetAttributeText("control");
        for (const ZXmlItem& line : help.SubItems("controlitem"))
            text += "<li>" + line.GetValue().ToText() + "</li>";
        text += "</td></tr>";
    }
    // The definitions must stand before the tags that use them. No help stays an empty text, which
    // callers can test for.
    return text.IsEmpty() ? text : TagSets + text;
}

ZString CollectSubControlHelp(const ZControl& control)
{
    if (!control.showSubControlHelp)
        return {};
    ZString text;
    const auto addParagraph = [&](const ZString& help) {
        if (!help.IsEmpty())
            text += "<p><s/><left>" + help;
    };
    for (const auto& button : control.GetCaptionButtons())
        if (button->IsShown())
            addParagraph(button->helpText);
    for (const ZControl* child : control.GetChildren()) {
        if (!child->IsVisible())
            continue;
        // A group is replaced by its children: its own help text isn't listed. A hidden group has
        // already been skipped, together with all it holds.
        if (child->helpGroup) {
            text += CollectSubControlHelp(*child);
        } else if (child->listedInParentHelp) {
            // Each child gets a fresh item, so nothing is carried over from the one before.
            ZXmlItem help;
            child->WriteHelpInfo(help);
            addParagraph(help.GetAttributeText("info"));
        }
    }
    return text;
}

ZString HelpMarkupToHtml(ZString text)
{
    const auto replaceTag = [&](const ZString& tag, const ZString& opening, const ZString& closing) {
        ReplaceNoCase(text, "<" + tag + ">", opening);
        ReplaceNoCase(text, "</" + tag + ">", closing);
    };
    // The order of the replacements doesn't matter, since no HTML put in here contains a bare tag
    // that is sought later.
    for (const ZString tag : {"name", "shortcut", "shortcutnop", "control", "value", "range", "reference", "symbol",
             "example", "cred", "cblue", "cgreen", "module"})
        replaceTag(tag, "<span class=\"" + tag + "\">", "</span>");
    replaceTag("p", "<br />", "");
    for (const char* tag : {"l1", "header1"})
        replaceTag(tag, "<h3>", "</h3>");
    for (const char* tag : {"l2", "l3", "header2"})
        replaceTag(tag, "<h2>", "</h2>");
    return text;
}

ZHelpIcon FindHelpIcon(const ZString& text, int32_t from)
{
    const int32_t start = text.FindNoCase(u"<img icon", from);
    const int32_t end = start < 0 ? -1 : text.Find(u'>', start);
    // The length includes the ">": in "a <img icon=x>" the icon starts at 2, the ">" is at 13, and
    // the length is 12. Without a ">" there is no icon.
    return end < 0 ? ZHelpIcon{} : ZHelpIcon{start, end + 1 - start};
}

void RemoveHelpIcons(ZString& text)
{
    // Each round takes out the first icon left, so the search can begin at the start again and
    // still comes to an end.
    while (const ZHelpIcon icon = FindHelpIcon(text)) {
        // Skips blanks and control characters to reach the first visible character after the icon.
        const char16_t* next
            = std::find_if(text.begin() + icon.start + icon.length, text.end(), [](char16_t c) { return c > ' '; });
        const bool beginsSentence = (*next >= 'A' && *next <= 'Z') || (*next >= '0' && *next <= '9');
        text.Replace(icon.start, icon.length, beginsSentence ? u"" : u"This");
    }
}

ZString FindHelpName(const ZString& text)
{
    constexpr std::u16string_view Opening = u"<name>";
    const int32_t opening = text.FindNoCase(Opening);
    const int32_t start = opening + int32_t(Opening.size());
    const int32_t end = text.FindNoCase(u"</name>");
    // For "<name>Bare</name>" start is 6 and end is 10, which gives the four letters between. A
    // missing closing tag has end -1 and so gives an empty name, as does one that stands before
    // the opening tag.
    return opening < 0 || end < start ? ZString() : text.Mid(start, end - start);
}

ZString WithoutMakerName(ZString text)
{
    // The blank goes as well, so "Corvinta Main" becomes "Main" and can serve as a folder name.
    ReplaceNoCase(text, "Corvinta ", "");
    return text;
}
