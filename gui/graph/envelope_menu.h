#pragma once
#include "foundation/text/string.h"
#include "foundation/threads/event.h"
#include <functional>

class ZEnvelopeGraphElement;
class ZGraphEditor;

// The context menu of an envelope element, and its commands. The popup may outlive this object.
class ZEnvelopeGraphMenu : public ZEventTarget {
public:
    explicit ZEnvelopeGraphMenu(ZEnvelopeGraphElement& element)
        : m_element(element)
    {
    }

    // The curve type is that of the selected point, and of those that are added afterwards.
    void Show(ZGraphEditor& graph);

private:
    void Reset();
    void LoadAudioLevel();

    ZEnvelopeGraphElement& m_element;
    // The graph's own formatter, while its readout shows the time in an audio file.
    std::function<ZString(double)> m_formerFormatX;
    // A weak pointer to it tells whether the menu has survived a dialog.
    const std::shared_ptr<void> m_life = std::make_shared<char>();
};
