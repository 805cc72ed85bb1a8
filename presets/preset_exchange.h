#pragma once
#include "presets/preset_database.h"

class ZMemoryStream;

using ZExchangeForm = std::vector<std::pair<ZString, ZString>>;

// Both may run a modal loop, and throw to end the exchange.
struct ZExchangeHooks {
    // Posts the form to the exchange server and fills in its answer.
    std::function<void(const ZExchangeForm& form, ZMemoryStream& answer)> transfer;
    // Called before each line of the answer is read.
    std::function<void()> onLine = [] { };
};

struct ZExchangeResult {
    int32_t added = 0;
    // Presets that an earlier run has fetched.
    int32_t known = 0;
    // Why lines of the answer were left out, cut to a length that a message box can show.
    ZString errors;
};

// Submits the preset, unless it is null, and adds what is new on the server to the folder "ONLINE EXCHANGE". When this
// throws, the database is as it was, but for the mark "ExchangeIndex" of a preset that the server has taken.
ZExchangeResult ExchangePresets(
    ZPresetDatabase& database, const ZString& productName, const ZPresetRef& preset, const ZExchangeHooks& hooks);
