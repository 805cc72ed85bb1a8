#pragma once
#include <juce_gui_basics/juce_gui_basics.h>

namespace qelt
{

/** For tests: notes what a component and its children ask to repaint. The component owns it. */
class RepaintSpy : public juce::CachedComponentImage
{
public:
    static RepaintSpy& attach (juce::Component& component)
    {
        auto* spy = new RepaintSpy (component);
        component.setVisible (true);
        component.setCachedComponentImage (spy);
        spy->take();
        return *spy;
    }

    /** Around all that was asked for since the last call. */
    juce::Rectangle<int> take()                 { return std::exchange (area, {}); }

private:
    explicit RepaintSpy (juce::Component& c) : component (c) {}

    bool invalidate (const juce::Rectangle<int>& more) override
    {
        area = area.getUnion (more);
        return false;
    }

    bool invalidateAll() override               { return invalidate (component.getLocalBounds()); }
    void paint (juce::Graphics&) override {}
    void releaseResources() override {}

    juce::Component& component;
    juce::Rectangle<int> area;
};

} // namespace qelt
