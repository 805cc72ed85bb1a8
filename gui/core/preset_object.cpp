/*
 * Supplies the defaults for presets: no picture, and a header whose name and information come from
 * the user.
 */
#include "gui/core/preset_object.h"
#include "data/tree/xml_item.h"
#include "gui/core/control.h"
#include "gui/core/services.h"

std::shared_ptr<const ZCaptionPainter> ZPresetObject::MakePresetPicture(const ZXmlItem&) const
{
    return nullptr;
}

bool ZPresetObject::SavePresetHeader(ZXmlItem& preset, const ZPresetRequest& request)
{
    if (request.keepHeader)
        return true;
    const auto& edit = ZGuiServices::Get().editTextWithInfo;
    const ZControlPtr parent(request.parent);
    // Number 0 proposes "Preset 1".
    ZString name = request.name.IsEmpty() ? "Preset " + ZString::FromInt(int64_t(request.number) + 1) : request.name;
    ZString info = preset.GetAttributeText("info");
    // An empty name brings the dialog up again, with the information typed so far.
    do {
        if (!edit || !edit(parent, "Enter the name of the new preset", name, "Information", info))
            return false;
    } while (name.IsEmpty());
    // Written only after the user confirms, so cancelling leaves the preset unchanged.
    preset.SetAttribute("name", name);
    preset.SetAttribute("info", info);
    return true;
}
