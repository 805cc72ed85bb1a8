#pragma once
#include "presets/preset_database.h"

class ZMemoryStream;

using ZExchangeForm = std::vector<std::pair<ZString, ZString>>;
// Posts the form to the exchange server and fills in its answer. It may run a modal loop, and throw to end the
// exchange.
using ZExchangeTransfer = std::function<void(const ZExchangeForm& form, ZMemoryStream& answer)>;

struct ZExchangeResult {
    int32_t added = 0;
    // Presets that are no later than the last run.
    int32_t known = 0;
    // Why lines of the answer were left out.
    ZString errors;
};

// Submits the preset, unless it is null, and adds what is new on the server to the folder "ONLINE EXCHANGE". When this
// throws, the database is as it was, but for the mark "ExchangeIndex" of a preset that the server has taken.
ZExchangeResult ExchangePresets(
    ZPresetDatabase& database, const ZString& productName, const ZPresetRef& preset, const ZExchangeTransfer& transfer);
