#pragma once
#include "foundation/text/name_map.h"
#include "gui/dialogs/documentation_pictures.h"
#include <set>

class ZStream;
class ZXmlItem;

// Writes the body of one documentation page: a block of HTML for each control and caption button that has help.
//
// With "Doc" in the global settings it also calls ZControl::DocumentExtras and executes OnDocument of the caption
// buttons, for the windows that belong on the page:
//
//     button.OnDocument.AddHandler(this, [this](ZDocumentArgs& args) { args.writer->OpenSubWindow(m_options); });
//
// It clicks nothing, and while it exists ShowModal shows nothing.
class ZDocumentationWriter {
public:
    enum class Placement {
        // Like any other control at this place of the page.
        InPlace,
        // Set off as a sub-window, unless the page begins with it.
        Nested,
        // Under the key as a heading and its picture, even without help of its own: the page of a tab.
        Chapter,
    };
    // A key that is never taken for a repetition.
    static constexpr const char* EveryTime = "#";

    // The kinds of controls are collected in that window; it may be null.
    ZDocumentationWriter(ZStream& page, ZString imagesFolder, ZControl* windowOfKinds);
    ~ZDocumentationWriter();
    ZDocumentationWriter(const ZDocumentationWriter&) = delete;
    ZDocumentationWriter& operator=(const ZDocumentationWriter&) = delete;

    // Documents a control with all below it, unless the page has that key already; an empty key is the control's name.
    // Throws when the control isn't on the screen.
    void DocumentSubWindow(ZControl& control, ZString key = {}, Placement placement = Placement::Nested);
    // Opens the window for that, and closes it again without saving its state.
    void OpenSubWindow(ZControl& window, const ZString& key = {}, Placement placement = Placement::Nested);

    void WriteLines(std::initializer_list<ZString> lines);
    // The HTML that explains each kind of control that was met.
    ZStringArray GetKindSections() const;

private:
    // Whether a control's block is a division of the page, or stands in that of its sub-window.
    enum class Division { Own, OfSubWindow };

    void Write(const ZString& html);
    void PrepareForPicture(ZControl& control);
    void DocumentControl(ZControl& control, const ZString& title = {}, Division division = Division::Own);
    // True when the block has opened a division.
    bool WriteBlock(ZControl& control, const ZString& info, const ZString& title, Division division);
    // The heading is markup. What follows stands a level deeper.
    void OpenSection(ZControl& control, const ZString& heading, Division division);
    void DocumentCaptionButtons(ZControl& control);
    void AddKindSection(ZControl& control, const ZXmlItem& help);
    void DocumentChildren(ZControl& control);
    void DocumentExtras(ZControl& control);

    ZStream& m_page;
    ZDocumentationPictures m_pictures;
    const ZControlPtr<> m_windowOfKinds;
    // Another writer's, whose page this one interrupts.
    const bool m_refusedModalWindows;
    // "Doc" is set.
    const bool m_opensWindows;
    std::set<ZString, ZNameLess> m_documentedWindows;
    ZNameMap<ZString> m_kindSections;
    bool m_isInsideControl = false;
    int32_t m_headingDepth = 1;
};
