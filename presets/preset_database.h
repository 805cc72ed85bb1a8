#pragma once
#include "data/tree/xml_item.h"
#include "foundation/threads/event.h"
#include "platform/shared_file.h"
#include <functional>
#include <optional>

// A preset, a folder or the root of one version of a database. It keeps that whole version alive, so it may be held
// across a question to the user; FindAgain finds the same element in a later version.
using ZPresetRef = std::shared_ptr<const ZXmlItem>;

// The presets of one file, shared by all who use that file. A version never changes; each change is made to what the
// file holds at that moment, and gives a new version:
//
//     const ZPresetRef preset = ...;
//     if (AskYesNo(...))
//         database->Change([&](ZXmlItem& root) { GetAgainToDestroy(root, *preset).Remove(); });
//
// Main thread only.
class ZPresetDatabase {
public:
    // The product's file in the user's data folder. Until that exists, the presets are those of the product's older
    // XML file, or else of the file for all users. An explicit path replaces all three.
    static std::shared_ptr<ZPresetDatabase> Get(const ZString& productName, const ZString& explicitPath = {});

    const ZString& GetPath() const { return m_path; }

    // The root, read again if the file has changed. Of a damaged file it has what could be read, and with an unreadable
    // one it stays as it was: see TakeWarning.
    ZPresetRef GetRoot();

    // Locks and reads the file, lets the function change the tree, and stores it. The function must not run a modal
    // loop. When anything throws, file and version stay as they were. A damaged file is first copied to its name with
    // ".damaged"; one that can't be read is never replaced.
    void Change(const std::function<void(ZXmlItem& root)>& change);

    // What the user must be told about a damaged or unreadable file, once.
    std::optional<ZString> TakeWarning() { return std::exchange(m_warning, {}); }

    // Posted when there is a new version.
    ZEvent OnChange;

private:
    struct Content {
        ZXmlItem root;
        // The database's own file, and no other that stands in for it.
        bool isOwn = false;
        bool isDamaged = false;
    };

    ZPresetDatabase(ZString path, ZString productName, ZStringArray fallbacks);

    // Of the file that holds the presets now.
    platform::FileStamp GetStamp() const;
    Content Read();
    // Takes the tree, unless it throws.
    void Store(ZXmlItem& root);
    void SetRoot(ZXmlItem root);
    void Warn(const ZString& message);

    const ZString m_path;
    const ZString m_productName;
    const ZStringArray m_fallbacks;
    ZPresetRef m_root;
    // The file's stamps when it was last read or written, and when the last warning was given.
    std::optional<platform::FileStamp> m_stamp, m_warnedStamp;
    std::optional<ZString> m_warning;
};
