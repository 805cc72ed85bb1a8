/*
 * Keeps the chosen preset's reference in an element's attributes and gets its name back from
 * there; the index is left alone.
 */
#include "data/tree/preset_selection.h"
#include "data/tree/settings_archive.h"

static ZString GetLastPart(const ZString& reference)
{
    return reference.Mid(reference.ReverseFind(u'~') + 1);
}

void ZPresetSelection::Serialize(const ZSettingsArchive& archive)
{
    ZXmlItem& element = archive.GetElement();
    if (!archive.IsStoring()) {
        reference = element.GetAttributeText("CurrentPresetID");
        name = element.GetAttributeText("CurrentPresetName", GetLastPart(reference));
        return;
    }
    // Loading prefers this attribute to the reference's last part, so an old one would give a
    // wrong name after the preset has changed.
    element.RemoveAttribute("CurrentPresetName");
    if (reference.IsEmpty())
        element.RemoveAttribute("CurrentPresetID");
    else
        element.SetAttribute("CurrentPresetID", reference);
}
