/*
 * Narrows modal blocking to one editor: a component is traced through the owners of its windows up
 * to an editor window, and modal windows concern it only if they lead to the same one.
 */
#include "qelt/editor/overlays/OwnedWindow.h"

namespace qelt
{

const juce::Component* OwnedWindow::findEditorWindow (const juce::Component& component)
{
    const auto* window = component.getTopLevelComponent();
    const auto* owned = dynamic_cast<const OwnedWindow*> (window);

    if (owned == nullptr)
        return window;

    // The SafePointer turns null once the owner is deleted, and then the trail ends without an
    // editor.
    return owned->owner != nullptr ? findEditorWindow (*owned->owner) : nullptr;
}

juce::Component* OwnedWindow::findNewest (const juce::Component& component)
{
    const auto* editor = findEditorWindow (component);

    // JUCE numbers modal components from 0 for the newest, so the first match is the newest of
    // this editor.
    for (int i = 0; auto* modal = juce::Component::getCurrentlyModalComponent (i); ++i)
        if (dynamic_cast<OwnedWindow*> (modal) != nullptr && findEditorWindow (*modal) == editor)
            return modal;

    return nullptr;
}

bool OwnedWindow::isBlocked (const juce::Component& component)
{
    const auto* newest = findNewest (component);
    return newest != nullptr && newest != component.getTopLevelComponent();
}

void OwnedWindow::raiseBlockingWindow()
{
    if (const auto* clicked = juce::Desktop::getInstance().getMainMouseSource().getComponentUnderMouse())
        if (auto* window = findNewest (*clicked))
            window->toFront (true);
}

} // namespace qelt
