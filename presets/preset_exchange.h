#pragma once
#include "presets/preset_database.h"

class ZMemoryStream;

// Posts the form to the exchange server and fills in its answer; throws when that fails. It may run a modal loop.
using ZExchangeForm = std::vector<std::pair<ZString, ZString>>;
using ZExchangeTransfer = std::function<void(const ZExchangeForm& form, ZMemoryStream& answer)>;

struct ZExchangeResult {
    int32_t added = 0;
    // Those that an earlier run has fetched.
    int32_t known = 0;
    // Why lines of the answer were left out, cut to a length that a message box can show.
    ZString errors;
};

// Submits the preset, unless it is null, and adds what is new on the server to the folder "ONLINE EXCHANGE". The preset
// is marked with "ExchangeIndex" only once the server has taken it. When this throws, the database is as it was.
ZExchangeResult ExchangePresets(
    ZPresetDatabase& database, const ZString& productName, const ZPresetRef& preset, const ZExchangeTransfer& transfer);
