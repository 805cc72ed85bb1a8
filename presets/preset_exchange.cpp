#include "presets/preset_exchange.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "presets/preset_lookup.h"
#include "presets/preset_tree.h"
#include "runtime/folders.h"

constexpr int32_t MaxPackedLength = 8 << 20;
constexpr int32_t MaxMessageLength = 1000;

namespace {

// What is new on the server.
struct Received {
    std::vector<ZXmlItem> presets;
    ZStringArray log;
};

}

// Nobody is asked for an address: it would go to all users with the preset.
static void MarkSubmitted(ZXmlItem& preset, const ZString& productName, const ZString& time)
{
    preset.SetAttribute("ExchangeIndex", time);
    preset.SetAttribute("EMail", "");
    preset.SetAttribute("PresetID", productName);
}

static ZString Pack(ZXmlItem preset, const ZString& productName, const ZString& time)
{
    MarkSubmitted(preset, productName, time);
    ZMemoryStream bytes;
    preset.SaveXmlText(bytes, true);
    if (2 * bytes.GetSize() > MaxPackedLength)
        throw ZException("Sorry, your presets exceed the maximum size. Please do not include any audio or other huge "
                         "data in your settings.");
    bytes.Seek(0);
    return bytes.ToHexText();
}

static ZXmlItem Unpack(const ZString& line)
{
    ZMemoryStream bytes;
    bytes.WriteHexText(line);
    bytes.Seek(0);
    ZXmlItem preset;
    preset.LoadChecked(bytes);
    if (!IsPreset(preset) || (!preset.HasAttribute("name") && preset.GetSubItemCount()))
        throw ZException("The server has sent something that is not a preset.");
    preset.RemoveAttribute("Favourite");
    return preset;
}

static Received ReadAnswer(
    ZMemoryStream& answer, int64_t lastRun, const std::function<void()>& onLine, ZExchangeResult& result)
{
    ZString line;
    const auto readLine = [&] {
        onLine();
        const bool isRead = answer.ReadLineUtf8(line, true);
        line.Trim();
        return isRead;
    };
    answer.Seek(0);
    if (!readLine() || !EqualNoCase(line, u"OK"))
        throw ZException("Online Preset Exchange server reported an error:\n\n"
            + ZString::FromUtf8(answer.GetBytes().substr(0, MaxMessageLength)));

    Received received;
    for (int32_t position = -1; readLine();) {
        if (line.IsEmpty() || EqualNoCase(line, u"OK"))
            continue;
        ++position;
        try {
            ZXmlItem preset = Unpack(line);
            if (ZDateTime::Parse(preset.GetAttributeText("ExchangeIndex")).ToMicroseconds() <= lastRun) {
                ++result.known;
                continue;
            }
            const ZString title = ZFormat("PRESET {0}, {1}, src = {2}", position, preset.GetAttributeText("PresetID"),
                preset.GetAttributeText("EMail"));
            // At once: unpacked, a large answer wouldn't fit into memory.
            if (preset.HasAttribute("name") && !preset.HasAttribute("compressed"))
                PackPreset(preset);
            received.presets.push_back(std::move(preset));
            received.log.insert(received.log.end(), {title, line, {}});
            ++result.added;
        } catch (const ZException& exception) {
            result.errors = (result.errors + exception.GetMessage() + u'\n').Left(MaxMessageLength);
        }
    }
    return received;
}

// Before all times when there was none, or its time can't be read.
static int64_t GetLastRun(const ZXmlItem& root)
{
    int64_t time = INT64_MIN;
    for (const ZXmlItem& folder : root.SubItems("Directory")) {
        if (folder.GetAttributeText("Name") != ExchangeFolderName)
            continue;
        Attempt("GetLastRun", [&] { time = ZDateTime::Parse(folder.GetAttributeText("Timestamp")).ToMicroseconds(); });
        break;
    }
    return time;
}

static void WriteLog(const ZStringArray& lines)
{
    if (!ZFile::Exists(GetDataPath_File_User("DEBUG.xml")))
        return;
    ZFileStream log(GetDataPath_File_User("OnlinePresetExchangeLog.txt"), ZFileMode::Create);
    for (const ZString& line : lines)
        log.WriteLine(line);
}

ZExchangeResult ExchangePresets(
    ZPresetDatabase& database, const ZString& productName, const ZPresetRef& preset, const ZExchangeHooks& hooks)
{
    const ZString time = ZDateTime::NowUtc().ToText();
    const ZString packed = preset ? Pack(*preset, productName, time) : ZString();
    ZMemoryStream answer;
    hooks.transfer(
        {{"id", productName}, {"cmd", "submit"}, {"preset", packed}, {"timestamp", time}, {"email", ""}}, answer);

    ZExchangeResult result;
    const Received received = ReadAnswer(answer, GetLastRun(*database.GetRoot()), hooks.onLine, result);
    Attempt("OnlinePresetExchange log open", [&] { WriteLog(received.log); });
    if (!preset && !result.added)
        return result;

    database.Change([&](ZXmlItem& root) {
        if (preset && FindAgain(root, *preset))
            MarkSubmitted(GetAgain(root, *preset), productName, time);
        ZXmlItem& folder = root.GetOrAddSubItemWhere("Directory", "Name", ExchangeFolderName);
        folder.SetAttribute("Timestamp", time);
        for (const ZXmlItem& each : received.presets)
            folder.AddSubItem(each);
    });
    return result;
}
