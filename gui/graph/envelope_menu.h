#pragma once
#include "foundation/text/string.h"
#include "foundation/threads/event.h"
#include <functional>
#include <optional>
#include <span>

class ZControl;
class ZDocumentationWriter;
class ZEnvelopeGraphElement;
class ZGraphEditor;
class ZPopupMenu;

// The context menu of an envelope element, and its commands. The popup may outlive this object.
class ZEnvelopeGraphMenu : public ZEventTarget {
public:
    explicit ZEnvelopeGraphMenu(ZEnvelopeGraphElement& element)
        : m_element(element)
    {
    }

    // The curve type is that of the selected point, and of those that are added afterwards.
    void Show(ZGraphEditor& graph);
    void Document(ZGraphEditor& graph, ZDocumentationWriter& writer);

    // The step sequencer, which gui/editors hands in: it gives the edited values, from -1 to 1, or none when the user
    // cancels. Unset, the menu lacks the command.
    static inline std::optional<std::vector<double>> (*askForSteps)(ZControl& owner, std::span<const double> values);

private:
    void AddItems(ZPopupMenu& menu);
    void Reset();
    void EditSteps();
    void LoadAudioLevel();

    ZEnvelopeGraphElement& m_element;
    // The graph's own formatter, while its readout shows the time in an audio file.
    std::function<ZString(double)> m_formerFormatX;
    // As the step sequencer last left them. At first it begins with the envelope's levels.
    std::vector<double> m_steps;
    // A weak pointer to it tells whether the menu has survived a dialog.
    const std::shared_ptr<void> m_life = std::make_shared<char>();
};
