/*
 * Fetches files from the download server or from a folder that stands in for it. FindLocalFile
 * makes that choice for every transfer. Small files go through Fetch, which fills a memory stream
 * under a time limit and refuses web pages; Download streams a large file from an offset and has
 * no time limit here. Both report failure by exceptions, which TestConnection turns into false.
 */
#include "install/download/server.h"
#include "data/file/file.h"
#include "data/file/file_stream.h"
#include "data/file/safe_path.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "net/http.h"
#include "runtime/log.h"

using namespace std::chrono_literals;

static constexpr const char* ConnectionTest = "/download/ConnectionTest.pkgm";
// Enough for a small file on the slowest line, and an end for a server that sends a byte now and then.
static constexpr auto SmallFileLimit = 600s;

ZString GetServerPath(const ZString& file)
{
    return "/download/" + EscapeName(file);
}

static bool IsEncrypted(const ZString& address)
{
    return address.FindNoCase(u"https:") == 0;
}

static ZString CheckAddress(ZString address)
{
    while (address.EndsWith(u"/"))
        address.Resize(address.Length() - 1);
    if (!IsSafeUrl(address))
        throw ZException("The address \"" + address + "\" of the download server must begin with \"https://\".");
    return address;
}

ZServer::ZServer(const ZString& address, const ZString& overrideFolder)
    : m_address(CheckAddress(address))
    , m_overrideFolder(overrideFolder)
{
}

void ZServer::SetAddress(const ZString& address)
{
    // Checked before anything is assigned, so a refused address leaves the old one in use.
    const ZString checked = CheckAddress(address);
    // Going from http to https is allowed, as is staying with http.
    if (IsEncrypted(m_address) && !IsEncrypted(checked))
        throw ZException("The catalogue leads to \"" + address
            + "\", which is less secure than the server that it "
              "comes from.");
    m_address = checked;
}

bool ZServer::TestConnection(const std::function<bool()>& isAborted)
{
    try {
        ZMemoryStream stream;
        Fetch(ConnectionTest, stream, isAborted, 30s);
        // An empty answer counts as no connection.
        return stream.GetSize() > 0;
    } catch (const ZException&) {
        return false;
    }
}

void ZServer::DownloadToStream(const ZString& path, ZMemoryStream& stream, const std::function<bool()>& isAborted)
{
    Fetch(path, stream, isAborted, SmallFileLimit);
}

bool ZServer::DownloadIfThere(const ZString& path, ZMemoryStream& stream, const std::function<bool()>& isAborted)
{
    return Fetch(path, stream, isAborted, SmallFileLimit, true);
}

// Until somebody has logged in, the network of a hotel sends its log-in page in place of everything.
static bool IsWebPage(const ZMemoryStream& answer)
{
    constexpr size_t Beginning = 1000;
    // The beginning is enough to recognize a page and spares converting a whole file to text.
    const ZString text = ZString::FromUtf8(answer.GetBytes().substr(0, Beginning));
    return text.ContainsNoCase(u"<!doctype html") || text.ContainsNoCase(u"<html");
}

bool ZServer::Fetch(const ZString& path, ZMemoryStream& stream, const std::function<bool()>& isAborted,
    std::chrono::seconds timeLimit, bool canBeMissing)
{
    if (const ZString file = FindLocalFile(path); !file.IsEmpty()) {
        // Only a caller that accepts a missing file gets false; for the others, opening the file
        // below has to report it.
        if (canBeMissing && !ZFile::IsFile(file))
            return false;
        stream.FreeBuffer();
        ZFileStream(file).CopyTo(stream);
        // The copy leaves the position at the end, and callers read from the start.
        stream.Seek(0);
        return true;
    }
    WriteToLog("\nDownloading file " + path);
    // The log's line is about the encryption of another system.
    if (path == ConnectionTest)
        WriteToLog("TLS available: 0");
    // Constructed outside the try block because the handler asks it for the status.
    ZHttpRequest request(m_address + path, isAborted);
    request.SetTimeLimit(timeLimit);
    try {
        request.Perform(stream);
        // Such a page can arrive as a successful answer, so the status alone wouldn't reveal it.
        // Thrown inside the try block, it is logged like any failed transfer.
        if (IsWebPage(stream))
            throw ZException("The answer is a web page, not the file. If this network has a log-in page, open any page "
                             "in your browser and log in first.",
                ZErrorCode::Transfer);
    } catch (const ZException& exception) {
        WriteToLog("  Exception " + exception.GetMessage());
        // A status from 400 to 499, such as 404, counts as missing. A 503 or a broken connection
        // says nothing about whether the file exists and is thrown on.
        if (canBeMissing && request.GetStatus() >= 400 && request.GetStatus() <= 499)
            return false;
        throw;
    }
    WriteToLog("  success");
    return true;
}

void ZServer::Download(const ZString& path, int64_t offset, ZStream& target, const std::function<bool()>& isAborted,
    const std::function<void(double progress)>& onProgress)
{
    const ZString local = FindLocalFile(path);
    if (local.IsEmpty()) {
        WriteToLog(ZFormat("\nDownloading file {0} from byte {1}", m_address + path, offset));
        // The callback refers to the request that owns it, which works because it is called during
        // Perform, while the request is alive. Unlike in the other methods, isAborted has no
        // default and is called unchecked, so it must not be empty.
        ZHttpRequest request(m_address + path, [&] {
            if (onProgress)
                onProgress(request.GetProgress());
            return isAborted();
        });
        return request.Perform(target, offset);
    }
    if (!ZFile::IsFile(local))
        throw ZException(ZFormat("Local file {0} does not exist!", local), ZErrorCode::Transfer);
    ZFileStream file(local);
    file.Seek(offset);
    // Copies 1 MiB at a time so that an abort is noticed between pieces. A local copy doesn't call
    // onProgress.
    while (file.CopyTo(target, 1 << 20))
        if (isAborted())
            throw ZException(AbortedMessage, ZErrorCode::Transfer);
}

ZString ZServer::FindLocalFile(const ZString& path) const
{
    constexpr std::u16string_view prefix = u"/download/";
    if (m_overrideFolder.IsEmpty() || !EqualNoCase(path.Left(int32_t(prefix.size())), prefix))
        return {};
    // Undoes the escaping of GetServerPath, since the folder holds the plain names: "a%20b.pkgm"
    // is looked up as "a b.pkgm".
    const ZString file = JoinUntrustedPath(m_overrideFolder, UnescapeUrl(path.Mid(int32_t(prefix.size()))));
    // An installation would ask for a missing package again and again.
    const bool isPackage = path != ConnectionTest && (path.EndsWith(u".pkgm") || path.EndsWith(u".pkgm.md5"));
    // A missing package gives an empty path and so comes from the server; any other missing file
    // keeps its local path, and the caller deals with its absence.
    return isPackage && !ZFile::IsFile(file) ? ZString() : file;
}
