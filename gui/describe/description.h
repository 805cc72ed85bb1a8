#pragma once
#include "gui/core/control.h"
#include <functional>
#include <typeindex>
#include <unordered_map>

// Windows from XML. An element is a layout or a control; its name is the keyword, in any case, and unknown ones are
// skipped. tools/guiview/all.xml shows them all.
//
//     <control caption="Filter">
//       <grid columns="2">
//         <label text="Cutoff"/><knob id="Cutoff"><value type="frequency" default="1000"/></knob>
//       </grid>
//     </control>
//
// The controls inside a layout element become children of the enclosing control and members of its last layout. So
// layouts don't nest; a "container" with a layout of its own does.

// The keywords of controls. It knows no class: each folder registers its own.
class ZGuiTypeRegistry {
public:
    // Makes a child of the parent, before it reads its element.
    using Factory = std::function<ZControl*(ZControl* parent)>;

    // The first call also lets ZControl::ReadDescription and ExportControlStructure work.
    static ZGuiTypeRegistry& Get();

    // The keyword is in lower case. The first one registered for a class names it in written descriptions.
    template <class Create> void Register(const char* keyword, Create create)
    {
        m_factories[keyword] = create;
        m_keywords.emplace(typeid(std::remove_pointer_t<std::invoke_result_t<Create, ZControl*>>), keyword);
    }
    // For a class whose constructor needs only the parent and a name.
    template <class Control> void Register(const char* keyword)
    {
        Register(keyword, [](ZControl* parent) { return new Control(parent, ZString()); });
    }

    // Null for a name that is no keyword of a control.
    const Factory* FindByElementName(const ZXmlItem& item) const;
    // "control" for a class without a keyword.
    ZString GetKeywordOf(const ZControl& control) const;
    ZStringArray GetKeywords() const;

private:
    ZGuiTypeRegistry();

    std::unordered_map<ZString, Factory> m_factories;
    std::unordered_map<std::type_index, ZString> m_keywords;
};

// A window, not yet shown, from the root element of a description. Throws for a description that can't be built.
std::unique_ptr<ZControl> BuildWindow(ZControl* owner, const ZXmlItem& item);
