#include "qelt/core/PresetStateHistory.h"
#include "qelt/core/NumberText.h"

namespace qelt
{

bool PresetStateHistory::isWithoutEdits() const
{
    return std::all_of (entries.begin(), entries.end(), [] (auto& entry)
    {
        return entry.kind == PresetStateKind::programChange;
    });
}

void PresetStateHistory::push (PresetState entry)
{
    entries.resize (size_t (current));
    entries.push_back (std::move (entry));

    if (int (entries.size()) > capacity)
        entries.erase (entries.begin());

    current = int (entries.size());
}

void PresetStateHistory::removeNewest()
{
    if (! entries.empty())
        entries.pop_back();

    current = int (entries.size());
}

void PresetStateHistory::stepBack (PresetState inverse)
{
    entries[size_t (--current)] = std::move (inverse);
}

void PresetStateHistory::stepForward (PresetState inverse)
{
    entries[size_t (current++)] = std::move (inverse);
}

void PresetStateHistory::mergeIntoOpen (int parameterIndex, float oldValue)
{
    auto& last = *getOpen();

    if (last.kind == PresetStateKind::parameterChange)
    {
        if (last.parameterIndex == parameterIndex)
            return;

        last.kind = PresetStateKind::multiParameterChange;
        last.parameterValues = { { last.parameterIndex, last.value } };
    }

    last.parameterValues.emplace (parameterIndex, oldValue);
}

std::optional<PresetState> PresetStateHistory::findChoice (int currentProgram) const
{
    // Each deletion has taken back one of the choices before it, so who deletes several presets goes back further each
    // time.
    int numTakenBack = 0;

    for (int i = current - 1; i >= 0; --i)
    {
        const auto& entry = entries[size_t (i)];

        if (entry.tookBackChoice)
            ++numTakenBack;
        else if (numTakenBack-- == 0)
            return entry.chosenProgram == currentProgram ? std::optional (entry) : std::nullopt;
    }

    return {};
}

//==============================================================================
static double getNumber (const juce::XmlElement& element, const juce::String& name)
{
    return readNumber (element.getStringAttribute (name)).value_or (0.0);
}

static void writeStrings (const PresetState& entry, juce::XmlElement& element)
{
    auto* strings = element.createNewChildElement ("sp");

    for (const auto& [name, text] : entry.stringValues)
        strings->setAttribute (name, text);
}

static void writeValues (const PresetState& entry, juce::XmlElement& element)
{
    element.setAttribute ("ab", entry.wasLinked ? 1 : 0);

    for (size_t i = 0; i < entry.values.size(); ++i)
        element.setAttribute ("pvl" + juce::String (i), formatExactNumber (entry.values[i]));

    if (! entry.stringValues.empty())
        writeStrings (entry, element);
}

static void writeParameterValues (const PresetState& entry, juce::XmlElement& element)
{
    element.setAttribute ("n", int (entry.parameterValues.size()));
    int number = 0;

    for (const auto& [parameterIndex, value] : entry.parameterValues)
    {
        element.setAttribute ("p" + juce::String (number), parameterIndex);
        element.setAttribute ("v" + juce::String (number++), formatExactNumber (value));
    }
}

static void writeEntry (const PresetState& entry, juce::XmlElement& element)
{
    element.setAttribute ("op", int (entry.kind));

    switch (entry.kind)
    {
        case PresetStateKind::parameterChange:
            element.setAttribute ("pi", entry.parameterIndex);
            return element.setAttribute ("nv", formatExactNumber (entry.value));

        case PresetStateKind::programChange:
            element.setAttribute ("pi", entry.program);

            // The program may have other edits or be deleted before the project is opened again.
            if (entry.values.empty())
                return;

            element.setAttribute ("pn", entry.name);
            return writeValues (entry, element);

        case PresetStateKind::presetRestore:
        case PresetStateKind::copyAToB:
        case PresetStateKind::copyBToA:
            element.setAttribute ("pn", entry.name);
            element.setAttribute ("pi", entry.program);
            return writeValues (entry, element);

        case PresetStateKind::bandAdded:
        case PresetStateKind::bandRemoved:
            element.setAttribute ("pi", entry.index);
            return writeParameterValues (entry, element);

        case PresetStateKind::stringChange:
            writeStrings (entry, element);
            return writeParameterValues (entry, element);

        case PresetStateKind::rename:                   return element.setAttribute ("pn", entry.name);
        case PresetStateKind::abSwitch:                 return element.setAttribute ("is_b", entry.isB ? 1 : 0);
        case PresetStateKind::multiParameterChange:     return writeParameterValues (entry, element);
        case PresetStateKind::none:                     return;
    }
}

void PresetStateHistory::writeXml (juce::XmlElement& parent) const
{
    auto* undo = parent.createNewChildElement ("undo");

    for (const auto& entry : entries)
    {
        auto* element = undo->createNewChildElement ("ui");
        writeEntry (entry, *element);

        if (&entry == getLast())
            element->setAttribute ("active", 1);
    }
}

void PresetStateHistory::readXml (const juce::XmlElement& parent, int numParameters)
{
    // No step of ours has so many. JUCE goes through all attributes to find one, so a hostile state of a megabyte could
    // hold the host up for a minute.
    static constexpr int maxAttributes = 1000;

    const auto* undo = parent.getChildByName ("undo");

    if (undo == nullptr)
        return;

    entries.clear();
    current = 0;
    int active = 0;

    for (auto* element : undo->getChildWithTagNameIterator ("ui"))
    {
        const auto* strings = element->getChildByName ("sp");

        if (element->getNumAttributes() > maxAttributes
            || (strings != nullptr && strings->getNumAttributes() > maxAttributes))
            continue;

        const int kind = element->getIntAttribute ("op");
        PresetState entry (juce::isPositiveAndNotGreaterThan (kind, int (PresetStateKind::bandRemoved))
                               ? PresetStateKind (kind) : PresetStateKind::none);
        const bool isChoice = entry.kind == PresetStateKind::programChange;
        const bool isCopy = entry.kind == PresetStateKind::copyAToB || entry.kind == PresetStateKind::copyBToA;
        entry.wasLinked = isCopy && element->getBoolAttribute ("ab");

        if (entry.kind == PresetStateKind::presetRestore || (isCopy && ! entry.wasLinked)
            || (isChoice && element->hasAttribute ("pvl0")))
        {
            static_cast<PresetSlot&> (entry) = PresetSlot (numParameters);

            for (int i = 0; i < numParameters; ++i)
                entry.values[size_t (i)] = getNumber (*element, "pvl" + juce::String (i));

            entry.savedValues = entry.values;
        }

        if (isChoice || ! entry.values.empty())
            entry.program = element->getIntAttribute ("pi", isChoice ? 0 : -1);
        else
            entry.parameterIndex = entry.index = element->getIntAttribute ("pi");

        entry.value = float (getNumber (*element, "nv"));
        entry.name = element->getStringAttribute ("pn");
        entry.version = PresetSlot::unknownVersion;
        entry.dirty = true;
        entry.fromProject = true;
        entry.isB = element->getBoolAttribute ("is_b");

        for (int number = 0; element->hasAttribute ("p" + juce::String (number)); ++number)
            entry.parameterValues[element->getIntAttribute ("p" + juce::String (number))]
                = float (getNumber (*element, "v" + juce::String (number)));

        if (strings != nullptr)
            for (int s = 0; s < strings->getNumAttributes(); ++s)
                entry.stringValues[strings->getAttributeName (s)] = strings->getAttributeValue (s);

        push (std::move (entry));

        if (element->getBoolAttribute ("active"))
            active = current;
    }

    // When all had been undone, none of them is active.
    current = active;
}

} // namespace qelt
