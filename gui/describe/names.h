#pragma once
#include "foundation/text/keyword_table.h"

// The lists of named values, beside those of gui/draw and gui/core. State files hold these words.
extern const ZKeywordTable ZStdCursorNames;
extern const ZKeywordTable ZModalValueNames;
extern const ZKeywordTable ZCheckBoxStateNames;
extern const ZKeywordTable ZHorizontalLayoutNames;
extern const ZKeywordTable ZVerticalLayoutNames;
extern const ZKeywordTable ZThreadPriorityNames;
extern const ZKeywordTable ZLanguageNames;
extern const ZKeywordTable ZCountryNames;
