#pragma once
#include "foundation/text/keyword_table.h"

// The lists of named values that no enumeration of ours stands behind. State files hold these words.
extern const ZKeywordTable ZHorizontalLayoutNames;
extern const ZKeywordTable ZVerticalLayoutNames;
extern const ZKeywordTable ZThreadPriorityNames;
extern const ZKeywordTable ZLanguageNames;
extern const ZKeywordTable ZCountryNames;
