#pragma once
#include "data/tree/xml_item.h"

// Appends lines on how to use a control. A null line is left out.
inline void AddHelpLines(ZXmlItem& item, std::initializer_list<const char*> usage)
{
    for (const char* line : usage)
        if (line)
            item.AddSubItem("controlitem").SetValue(line);
}

// For overrides of WriteHelpInfo: the name of the kind of control, what it is for, and further lines on how to use it.
inline void WriteControlHelp(
    ZXmlItem& item, const char* kind, const char* description, std::initializer_list<const char*> usage = {})
{
    item.SetAttribute("controlname", kind);
    item.SetAttribute("control", description);
    AddHelpLines(item, usage);
}
