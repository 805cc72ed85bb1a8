#pragma once
#include "gui/controls/tree_item.h"
#include "presets/preset_index.h"

// A folder in the browser's tree. The index must outlive it.
class ZPresetFolderNode : public ZTreeItem {
public:
    // Makes the nodes of all folders below, too.
    explicit ZPresetFolderNode(const ZPresetIndex::Folder& folder)
        : folder(folder)
    {
        for (const ZPresetIndex::Folder& sub : folder.folders)
            Add<ZPresetFolderNode>(sub);
    }

    ZString GetName() const override { return GetParent() ? folder.element->GetAttributeText("Name") : ZString(); }

    // This node or one below it; null when none shows the element.
    ZPresetFolderNode* FindByItem(const ZXmlItem* element)
    {
        if (folder.element == element)
            return this;
        for (const auto& child : GetChildren())
            if (ZPresetFolderNode* found = static_cast<ZPresetFolderNode&>(*child).FindByItem(element))
                return found;
        return nullptr;
    }

    const ZPresetIndex::Folder& folder;
};
