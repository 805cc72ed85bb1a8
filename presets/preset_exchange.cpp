#include "presets/preset_exchange.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "presets/preset_lookup.h"
#include "runtime/folders.h"

constexpr int32_t MaxPackedLength = 8 << 20;
constexpr int32_t MaxMessageLength = 1000;

namespace {

struct Received {
    // Among the preset lines of the answer.
    int32_t position;
    ZString line;
    ZXmlItem preset;
    int64_t time;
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

static Received Unpack(int32_t position, const ZString& line)
{
    ZMemoryStream bytes;
    bytes.WriteHexText(line);
    bytes.Seek(0);
    ZXmlItem preset;
    preset.LoadChecked(bytes);
    if (!IsPreset(preset) || (!preset.HasAttribute("name") && preset.GetSubItemCount()))
        throw ZException("The server has sent something that is not a preset.");
    const int64_t time = ZDateTime::Parse(preset.GetAttributeText("ExchangeIndex")).ToMicroseconds();
    preset.RemoveAttribute("Favourite");
    return {position, line, std::move(preset), time};
}

static std::vector<Received> ReadAnswer(ZMemoryStream& answer, ZString& errors)
{
    ZString line;
    const auto readLine = [&] {
        const bool isRead = answer.ReadLineUtf8(line, true);
        line.Trim();
        return isRead;
    };
    answer.Seek(0);
    if (!readLine() || !EqualNoCase(line, u"OK"))
        throw ZException("Online Preset Exchange server reported an error:\n\n"
            + ZString::FromUtf8(answer.GetBytes().substr(0, MaxMessageLength)));

    std::vector<Received> received;
    for (int32_t position = 0; readLine();) {
        if (line.IsEmpty() || EqualNoCase(line, u"OK"))
            continue;
        try {
            received.push_back(Unpack(position++, line));
        } catch (const ZException& exception) {
            errors = (errors + exception.GetMessage() + u'\n').Left(MaxMessageLength);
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

static void WriteLog(const std::vector<Received>& added)
{
    if (!ZFile::Exists(GetDataPath_File_User("DEBUG.xml")))
        return;
    ZFileStream log(GetDataPath_File_User("OnlinePresetExchangeLog.txt"), ZFileMode::Create);
    for (const Received& each : added) {
        log.WriteLine(ZFormat("PRESET {0}, {1}, src = {2}", each.position, each.preset.GetAttributeText("PresetID"),
            each.preset.GetAttributeText("EMail")));
        log.WriteLine(each.line);
        log.WriteLine({});
    }
}

ZExchangeResult ExchangePresets(
    ZPresetDatabase& database, const ZString& productName, const ZPresetRef& preset, const ZExchangeTransfer& transfer)
{
    const ZString time = ZDateTime::NowUtc().ToText();
    const ZString packed = preset ? Pack(*preset, productName, time) : ZString();
    ZMemoryStream answer;
    transfer({{"id", productName}, {"cmd", "submit"}, {"preset", packed}, {"timestamp", time}, {"email", ""}}, answer);

    ZExchangeResult result;
    std::vector<Received> received = ReadAnswer(answer, result.errors);
    const int64_t lastRun = GetLastRun(*database.GetRoot());
    result.known = int32_t(std::erase_if(received, [&](const Received& each) { return each.time <= lastRun; }));
    result.added = int32_t(received.size());
    Attempt("OnlinePresetExchange log open", [&] { WriteLog(received); });
    if (!preset && received.empty())
        return result;

    database.Change([&](ZXmlItem& root) {
        if (preset && FindAgain(root, *preset))
            MarkSubmitted(GetAgain(root, *preset), productName, time);
        ZXmlItem& folder = root.GetOrAddSubItemWhere("Directory", "Name", ExchangeFolderName);
        folder.SetAttribute("Timestamp", time);
        for (const Received& each : received)
            folder.AddSubItem(each.preset);
    });
    return result;
}
