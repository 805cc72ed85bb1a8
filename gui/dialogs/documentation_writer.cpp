/*
 * Walks through a window's controls and writes their help texts as HTML, with headings that nest
 * as the controls do and pictures beside them. DocumentSubWindow gets a window ready and hands it
 * to DocumentControl, which goes down through the children and lets extras bring in further
 * windows through the same writer. ScopedValue puts the heading depth back after each control, so
 * siblings start equal. Handlers may delete controls on the way, so a ZControlPtr is asked before
 * a control is used again. Kinds of controls are set aside until GetKindSections is called after
 * the walk.
 */
#include "gui/dialogs/documentation_writer.h"
#include "data/stream/stream.h"
#include "data/tree/xml_item.h"
#include "foundation/text/entities.h"
#include "foundation/text/exception.h"
#include "gui/core/caption_button.h"
#include "gui/core/global_settings.h"
#include "gui/core/windows.h"
#include "gui/dialogs/help_text.h"

namespace {

constexpr int32_t DeepestHeading = 5;
// Pixels; a smaller panel is a separator.
constexpr int32_t SmallestSection = 8;

// Gives a variable another value until the end of the scope.
template <class T> class ScopedValue {
public:
    // The type comes from the variable alone, so the value may be of another type that converts to
    // it. The object needs a name, or it would end at once and undo the change.
    ScopedValue(T& variable, std::type_identity_t<T> value)
        : m_variable(variable)
        , m_saved(std::exchange(variable, std::move(value)))
    {
    }
    ~ScopedValue() { m_variable = m_saved; }

private:
    T& m_variable;
    const T m_saved;
};

bool HasHelpInDescendants(const ZControl& control)
{
    return std::ranges::any_of(control.GetChildren(),
        [](const ZControl* child) { return !child->GetHelpText().IsEmpty() || HasHelpInDescendants(*child); });
}

bool IsSectionType(ZControlType type)
{
    using enum ZControlType;
    return type == Window || type == Panel || type == Control || type == Menu;
}

// As markup.
ZString GetHeading(const ZControl& control, const ZString& info, const ZString& title)
{
    // A title with a capital is text for the reader; a key such as "options" falls through to the
    // help's name, the caption and the control's name. The help's name is markup already, so it
    // alone isn't escaped.
    if (!title.IsEmpty() && title[0] >= 'A' && title[0] <= 'Z')
        return EscapeXmlText(title);
    if (const ZString name = FindHelpName(info); !name.IsEmpty())
        return name;
    return EscapeXmlText(control.GetCaptionText().IsEmpty() ? control.name : control.GetCaptionText());
}

// Gives the attributes of a new picture.
using WritePicture = std::function<ZString()>;

ZString WithPicturesForIcons(ZString heading, const WritePicture& writePicture)
{
    // Each icon gets its own call and so its own file. The tag that replaces it is no icon, which
    // lets the loop end.
    while (const ZHelpIcon icon = FindHelpIcon(heading))
        heading.Replace(icon.start, icon.length, "<img" + writePicture() + "/>");
    return heading;
}

ZString MakeItemHeading(const ZString& heading, const WritePicture& writePicture)
{
    if (FindHelpIcon(heading))
        return "\n\n<h6>" + WithPicturesForIcons(heading, writePicture) + "</h6>";
    return "\n\n<h6><img" + writePicture() + "/>\n" + heading + "</h6>";
}

ZString MakeParagraph(const ZString& help)
{
    ZString html = HelpMarkupToHtml(help);
    RemoveHelpIcons(html);
    return html.IsEmpty() ? html : "\n<p>\n" + html + "\n</p>";
}

// Plain ASCII reads the same in whatever encoding a browser takes the page to be.
ZString WithCharacterReferences(const ZString& html)
{
    ZString ascii;
    for (int32_t i = 0; i < html.Length(); ++i) {
        int32_t code = html[i];
        // A pair of surrogates is one character: D83D DE00 gives 0x10000 + 0xF400 + 0x200, which
        // is 128512 and goes out as one reference. The ++i skips the second half.
        if ((code & 0xFC00) == 0xD800 && (html[i + 1] & 0xFC00) == 0xDC00)
            code = 0x10000 + ((code & 0x3FF) << 10) + (html[++i] & 0x3FF);
        if (code <= 126)
            ascii += char16_t(code);
        else
            ascii += "&#" + ZString::FromInt(code) + ";";
    }
    return ascii;
}

}

// While the writer lives, modal windows are refused, as one that a handler opens would hold up the
// walk.
ZDocumentationWriter::ZDocumentationWriter(ZStream& page, ZString imagesFolder, ZControl* windowOfKinds)
    : m_page(page)
    , m_pictures(std::move(imagesFolder))
    , m_windowOfKinds(windowOfKinds)
    , m_refusedModalWindows(std::exchange(ZWindows::Get().refusesModalWindows, true))
    , m_opensWindows(ZGlobalSettings::Get().doc)
{
}

ZDocumentationWriter::~ZDocumentationWriter()
{
    ZWindows::Get().refusesModalWindows = m_refusedModalWindows;
}

void ZDocumentationWriter::Write(const ZString& html)
{
    m_page.WriteText(WithCharacterReferences(html));
}

void ZDocumentationWriter::WriteLines(std::initializer_list<ZString> lines)
{
    for (const ZString& line : lines)
        Write(line + "\r\n");
}

ZStringArray ZDocumentationWriter::GetKindSections() const
{
    // In the order of a table with 32 buckets, which the manuals have always had.
    ZStringArray sections;
    for (uint32_t bucket = 0; bucket < 32; ++bucket)
        for (const auto& [kind, html] : m_kindSections)
            if (ZXmlKey::NameHash(kind) % 32 == bucket)
                sections.push_back(html);
    return sections;
}

// --- Windows ---

void ZDocumentationWriter::OpenSubWindow(ZControl& window, const ZString& key, Placement placement)
{
    struct Closer {
        ~Closer()
        {
            if (window)
                window->CancelOwnedModalLoops();
        }
        const ZControlPtr<> window;
    } closer{&window};

    // Has to be set before Open. The window must stay when another becomes active, and the state
    // it gets here isn't the user's.
    window.windowFlags.closeOnDeactivate = window.windowFlags.autoSaveState = false;
    window.Open();
    if (closer.window)
        DocumentSubWindow(window, key, placement);
}

void ZDocumentationWriter::DocumentSubWindow(ZControl& control, ZString key, Placement placement)
{
    if (key.IsEmpty())
        key = control.name;
    // The key is noted before the window is written, so windows that lead to each other end here
    // on the second visit.
    if (key != EveryTime && !m_documentedWindows.insert(key).second)
        return;

    const ZControlPtr alive(&control);
    const ScopedValue gate(ZWindows::Get().exclusiveWindow, &control.GetWindow());
    if (m_opensWindows)
        PrepareForPicture(control);
    // Throws rather than leaving the window out, so that no manual is finished without it.
    if (!alive || !control.IsShown())
        throw ZException("Window has been unexpectedly closed.");
    m_pictures.ForgetScreenshot();

    if (placement == Placement::Chapter) {
        const ScopedValue depth(m_headingDepth, m_headingDepth);
        OpenSection(control, EscapeXmlText(key), Division::Own);
        DocumentControl(control);
        return Write("</div>");
    }
    if (placement == Placement::InPlace || !m_isInsideControl)
        return DocumentControl(control, key);
    const bool isPlainWindow = control.IsRoot() && control.controlType == ZControlType::Window;
    const ScopedValue depth(m_headingDepth, m_headingDepth + !isPlainWindow);
    if (!control.IsRoot())
        return DocumentControl(control);
    WriteLines({"<div class=\"subwindow\">"});
    // The division around it is written already, so the section opens none and WriteBlock asks for
    // no end tag.
    DocumentControl(control, {}, Division::OfSubWindow);
    WriteLines({"</div>"});
}

void ZDocumentationWriter::PrepareForPicture(ZControl& control)
{
    const ZControlPtr alive(&control);
    // Any of these steps may delete the control, so each later one asks first. The repaint is
    // last, for the screenshot to show what the handlers left.
    control.Reset();
    if (alive)
        control.RecalculateWindowLayout();
    if (alive)
        ZWindows::Get().OnDocumentWindow.ExecuteImmediately({&control});
    if (alive)
        control.Reset();
    if (alive)
        control.RepaintWindow();
}

// --- Controls. Any OnDocument and any DocumentExtras may delete any of them. ---

void ZDocumentationWriter::DocumentControl(ZControl& control, const ZString& title, Division division)
{
    const ZControlPtr alive(&control);
    {
        // These end before the extras, so a window that an extra opens is written at the depth
        // around this control, not inside its division.
        const ScopedValue inside(m_isInsideControl, true);
        const ScopedValue depth(m_headingDepth, m_headingDepth);
        ZXmlItem help;
        control.WriteHelpInfo(help);
        const bool hasDivision = WriteBlock(control, help.GetAttributeText("info"), title, division);
        DocumentCaptionButtons(control);
        if (alive) {
            AddKindSection(control, help);
            DocumentChildren(control);
        }
        // Also when the control is gone, or the page would lack an end tag.
        if (hasDivision)
            Write("</div>");
    }
    if (alive)
        DocumentExtras(control);
}

bool ZDocumentationWriter::WriteBlock(ZControl& control, const ZString& info, const ZString& title, Division division)
{
    const bool isSectionType = IsSectionType(control.controlType);
    if (info.IsEmpty() && !(isSectionType && HasHelpInDescendants(control)))
        return false;
    const ZString heading = GetHeading(control, info, title);
    if ((heading.IsEmpty() && info.IsEmpty()) || EqualNoCaseFolded(info, "<name>" + heading + "</name>"))
        return false;

    const bool isSection
        = (isSectionType || control.helpGroup) && std::max(control.GetWidth(), control.GetHeight()) >= SmallestSection;
    if (isSection)
        OpenSection(control, heading, division);
    else
        Write(MakeItemHeading(heading, [&] { return m_pictures.WriteControlPicture(control); }));
    Write(MakeParagraph(info));
    return isSection && division == Division::Own;
}

void ZDocumentationWriter::OpenSection(ZControl& control, const ZString& heading, Division division)
{
    const WritePicture writePicture = [&] { return m_pictures.WriteControlPicture(control); };
    // The depth stays raised for the children; the caller's ScopedValue takes it back. At depth 4
    // this is h4 and the next is h5, and so are those below.
    const ZString level = ZString::FromInt(std::min(m_headingDepth++, DeepestHeading));
    if (division == Division::Own)
        Write("\n\n\n<div class=\"container" + level + "\">");
    Write("\n<h" + level + ">" + WithPicturesForIcons(heading, writePicture) + "</h" + level + ">\n");
    Write("<div align=\"center\"><img class=\"mainscreenshot\" " + writePicture() + "/></div>\n");
}

void ZDocumentationWriter::DocumentCaptionButtons(ZControl& control)
{
    if (control.GetCaptionType() == ZCaptionType::None)
        return;
    const ZControlPtr alive(&control);
    // The size is read afresh each time, as a handler may add or remove buttons.
    for (size_t i = 0; alive && i < control.GetCaptionButtons().size(); ++i) {
        ZCaptionButton& button = *control.GetCaptionButtons()[i];
        if (!button.IsShown())
            continue;
        if (!button.helpText.IsEmpty()) {
            const ZString heading = FindHelpName(button.helpText);
            // A help text without a name leaves out the handler too; a button without any help
            // text still gets it run.
            if (heading.IsEmpty())
                continue;
            Write(MakeItemHeading(heading, [&] { return m_pictures.WriteCaptionButtonPicture(button); }));
            Write((FindHelpIcon(heading) ? "\n" : "") + MakeParagraph(button.helpText));
        }
        if (m_opensWindows) {
            button.OnDocument.ExecuteImmediately({{&button}, this});
            m_pictures.ForgetScreenshot();
        }
    }
}

void ZDocumentationWriter::AddKindSection(ZControl& control, const ZXmlItem& help)
{
    const ZString kind = help.GetAttributeText("controlname");
    // Only the page's own window counts, and the first control of a kind stands for the rest. A
    // null window matches nothing.
    if (&control.GetWindow() != m_windowOfKinds || kind.IsEmpty() || m_kindSections.contains(kind))
        return;
    ZString text = "<h3>" + kind + "</h3>\n\n<div align=\"center\"><img"
        + m_pictures.WriteControlPicture(control, "CONTROLS_") + "/></div>\n\n<div class=\"controltypeinfo\">"
        + help.GetAttributeText("control") + "</div>\n\n<ul>";
    for (const ZXmlItem& line : help.SubItems("controlitem"))
        text += "<li>" + line.GetValue().ToText() + "</li>\n";
    m_kindSections.emplace(kind, HelpMarkupToHtml(text + "</ul>"));
}

void ZDocumentationWriter::DocumentChildren(ZControl& control)
{
    // A copy, as writing a child may delete it or its siblings and change the list.
    const std::vector<ZControlPtr<>> children(control.GetChildren().begin(), control.GetChildren().end());
    for (const ZControlPtr<>& child : children) {
        if (!child || child->styleOverlay || !child->IsShown())
            continue;
        // A child that isn't listed gets no text, and its own children aren't visited from here,
        // but its extras still run.
        if (child->listedInParentHelp)
            DocumentControl(*child);
        else
            DocumentExtras(*child);
    }
}

void ZDocumentationWriter::DocumentExtras(ZControl& control)
{
    if (!m_opensWindows)
        return;
    control.DocumentExtras(*this);
    m_pictures.ForgetScreenshot();
}
