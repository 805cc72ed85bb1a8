#pragma once

#include "sorrelton/common/SettingsFolder.h"

#include <tuple>

namespace sorrelton
{

/** A member of a record of preferences, and the attribute that keeps it in the settings file. */
template <typename Record, typename Value>
struct SettingsAttribute
{
    const char* name;
    Value Record::* member;
    Value lowest = std::numeric_limits<Value>::lowest(), highest = std::numeric_limits<Value>::max();
};

/** The user's preferences of one product: a record for all its instances in the process. Hold it in a
    juce::SharedResourcePointer. For any thread.

    The record's own values hold until a settings file is read. It names the product and lists what is stored:

        struct GlobalSettings
        {
            bool showValues = true;
            static constexpr auto product = "Corvel";
            static constexpr std::tuple attributes { SettingsAttribute { "showValues", &GlobalSettings::showValues } };
        }; */
template <typename Record>
class SharedSettings
{
public:
    Record get() const
    {
        const juce::ScopedLock lock (mutex);
        return record;
    }

    /** Reads the settings file. Returns false, and changes nothing, if there is none that can be read. */
    bool load()
    {
        const auto xml = readSettings (Record::product);

        if (xml != nullptr)
            set (read (*xml));

        return xml != nullptr;
    }

    /** Saves what differs between the two records, and leaves the rest as the file has it. A failure changes nothing,
        and its message says why. */
    juce::Result save (const Record& before, const Record& after)
    {
        auto saved = get();
        const auto result = changeSettings (Record::product, [&] (const juce::XmlElement* file)
        {
            saved = withChanges (file != nullptr ? read (*file) : saved, before, after);
            return write (saved, file);
        });

        if (result.wasOk())
            set (saved);

        return result;
    }

    /** The record with what differs between the two others. */
    static Record withChanges (Record target, const Record& before, const Record& after)
    {
        forEachAttribute ([&] (const auto& a)
        {
            if (after.*a.member != before.*a.member)
                target.*a.member = after.*a.member;
        });

        return target;
    }

private:
    template <typename Visit>
    static void forEachAttribute (Visit&& visit)
    {
        std::apply ([&] (const auto&... attributes) { (visit (attributes), ...); }, Record::attributes);
    }

    /** What the file lacks is off, or 0. */
    static Record read (const juce::XmlElement& xml)
    {
        Record result;

        forEachAttribute ([&]<typename Value> (const SettingsAttribute<Record, Value>& a)
        {
            if constexpr (std::is_same_v<Value, bool>)
                result.*a.member = xml.getBoolAttribute (a.name);
            else if constexpr (std::is_same_v<Value, int>)
                result.*a.member = xml.getIntAttribute (a.name);
            else
                result.*a.member = xml.getDoubleAttribute (a.name);

            // In this order, a "nan" becomes the lower limit.
            result.*a.member = std::min (a.highest, std::max (a.lowest, result.*a.member));
        });

        return result;
    }

    /** What else the file has stays: it may be a later version's. */
    static juce::XmlElement write (const Record& source, const juce::XmlElement* file)
    {
        const auto name = "Sorrelton" + juce::String (Record::product) + "Settings";
        auto xml = file != nullptr ? *file : juce::XmlElement (name);
        xml.setTagName (name);
        forEachAttribute ([&] (const auto& a) { xml.setAttribute (a.name, juce::var (source.*a.member).toString()); });
        return xml;
    }

    void set (const Record& newRecord)
    {
        const juce::ScopedLock lock (mutex);
        record = newRecord;
    }

    juce::CriticalSection mutex;
    Record record;
};

/** What a settings page shows: the saved preferences, and the user's changes to them. */
template <typename Record>
class SettingsDraft
{
public:
    SettingsDraft()     { update(); }

    Record chosen;

    /** Takes over what other windows have saved in the meantime. What was changed here stays. */
    void update()
    {
        settings->load();
        const auto current = settings->get();
        chosen = settings->withChanges (current, saved, chosen);
        saved = current;
    }

    /** Saves the changes, and nothing else. */
    juce::Result save()
    {
        const auto result = settings->save (saved, chosen);

        if (result.wasOk())
            chosen = saved = settings->get();

        return result;
    }

    /** Drops the changes if there is a settings file. */
    void revert()
    {
        if (settings->load())
            chosen = saved = settings->get();
    }

private:
    juce::SharedResourcePointer<SharedSettings<Record>> settings;
    Record saved;
};

} // namespace sorrelton
