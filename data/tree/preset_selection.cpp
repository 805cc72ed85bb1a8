#include "data/tree/preset_selection.h"
#include "data/tree/settings_archive.h"

void ZPresetSelection::Serialize(const ZSettingsArchive& archive)
{
    ZXmlItem& element = archive.GetElement();
    if (!archive.IsStoring()) {
        reference = element.GetAttributeText("CurrentPresetID");
        name = element.GetAttributeText("CurrentPresetName", reference.Mid(reference.ReverseFind(u'~') + 1));
        return;
    }
    element.RemoveAttribute("CurrentPresetName");
    if (reference.IsEmpty())
        element.RemoveAttribute("CurrentPresetID");
    else
        element.SetAttribute("CurrentPresetID", reference);
}
