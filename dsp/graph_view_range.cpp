/*
 * Stores and loads a view through the same calls, with the archive deciding the direction; only
 * loading corrects an axis.
 */
#include "dsp/graph_view_range.h"
#include "data/tree/settings_archive.h"

static void SerializeAxis(
    const ZSettingsArchive& archive, const char* minimumKey, double& minimum, const char* maximumKey, double& maximum)
{
    archive.Serialize(minimumKey, minimum, 0.0);
    archive.Serialize(maximumKey, maximum, 1.0);
    // Both ends are reset together: 0.6 to 0.4 has a width of -0.2 and becomes 0 to 1.
    if (!archive.IsStoring() && (minimum < 0 || maximum > 1 || maximum - minimum < 1e-10)) {
        minimum = 0;
        maximum = 1;
    }
}

void ZGraphViewRange::Serialize(const ZSettingsArchive& archive, const ZString& name)
{
    archive.SerializeGroup(name, [this](const ZSettingsArchive& range) {
        SerializeAxis(range, "MinX", minX, "MaxX", maxX);
        SerializeAxis(range, "MinY", minY, "MaxY", maxY);
        range.Serialize("LX", toggleX, false);
        range.Serialize("LY", toggleY, false);
    });
}
