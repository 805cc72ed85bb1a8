#include "presets/preset_exchange.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "presets/preset_lookup.h"
#include "presets/preset_tree.h"
#include "runtime/folders.h"

constexpr int32_t MaxPackedLength = 8 << 20;

namespace {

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

static ZString Pack(const ZXmlItem& stored, const ZString& productName, const ZString& time)
{
    ZXmlItem preset = ReadPreset(stored);
    // The path of an analysed sample usually holds the user's name.
    for (ZXmlItem& item : preset.Tree())
        if (item.HasAttribute("SampleFilePath"))
            item.SetAttribute("SampleFilePath", "");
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

static void CheckStatus(ZMemoryStream& answer)
{
    ZString status;
    answer.Seek(0);
    answer.ReadLineUtf8(status, true);
    status.Trim();
    if (!EqualNoCase(status, u"OK"))
        throw ZException("Online Preset Exchange server reported an error:\n\n" + status + u'\n'
            + ZString::FromUtf8(answer.GetBytes()));
}

static Received ReadAnswer(ZMemoryStream& answer, int64_t lastRun, ZExchangeResult& result)
{
    ZString line;
    answer.Seek(0);
    Received received;
    for (int32_t position = -1; answer.ReadLineUtf8(line, true);) {
        line.Trim();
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
            result.errors += exception.GetMessage() + u'\n';
        }
    }
    return received;
}

// In microseconds, as of ZDateTime.
static int64_t GetLastRun(const ZXmlItem& root)
{
    for (const ZXmlItem& folder : root.SubItems("Directory"))
        if (folder.GetAttributeText("Name") == ExchangeFolderName && folder.HasAttribute("Timestamp"))
            return ZDateTime::Parse(folder.GetAttributeText("Timestamp")).ToMicroseconds();
    return std::numeric_limits<int64_t>::min();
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
    ZPresetDatabase& database, const ZString& productName, const ZPresetRef& preset, const ZExchangeTransfer& transfer)
{
    const ZString time = ZDateTime::NowUtc().ToText();
    const ZString packed = preset ? Pack(*preset, productName, time) : ZString();
    ZMemoryStream answer;
    transfer({{"id", productName}, {"cmd", "submit"}, {"preset", packed}, {"timestamp", time}, {"email", ""}}, answer);
    CheckStatus(answer);
    if (preset)
        database.Change([&](ZXmlItem& root) { MarkSubmitted(GetAgain(root, *preset), productName, time); });

    ZExchangeResult result;
    const Received received = ReadAnswer(answer, GetLastRun(*database.GetRoot()), result);
    Attempt("OnlinePresetExchange log open", [&] { WriteLog(received.log); });
    if (!result.added)
        return result;

    database.Change([&](ZXmlItem& root) {
        ZXmlItem& folder = root.GetOrAddSubItemWhere("Directory", "Name", ExchangeFolderName);
        folder.SetAttribute("Timestamp", time);
        for (const ZXmlItem& each : received.presets)
            folder.AddSubItem(each);
    });
    return result;
}
