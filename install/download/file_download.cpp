#include "install/download/file_download.h"
#include "data/file/atomic_file.h"
#include "data/file/file.h"
#include "data/file/foreign_file.h"
#include "data/file/kept_copy.h"
#include "data/file/room.h"
#include "data/file/system_path.h"
#include "data/stream/memory_stream.h"
#include "foundation/text/format.h"
#include "foundation/text/units.h"
#include "install/download/chunk_verifier.h"
#include "install/download/retry.h"
#include "platform/file.h"
#include "runtime/log.h"
#include <algorithm>
#include <chrono>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

class Download {
public:
    Download(ZServer& server, const ZDownload& download, DownloadProgress& progress)
        : m_server(server)
        , m_download(download)
        , m_progress(progress)
        , m_listPath(download.localPath + ".md5")
    {
    }

    void Run()
    {
        WriteToLog("\nSTARTING DOWNLOAD FOR ITEM " + m_download.name);
        WriteToLog("  url " + m_download.path);
        WriteToLog("  md5 path " + m_listPath);
        for (const ZString& path : {m_download.localPath, m_listPath}) {
            RefuseForeignFile(path);
            if (!m_download.onlyChecks)
                SetForeignLinkAside(path);
        }
        // A file without a list may be the user's.
        const bool hasList = ZFile::Exists(m_listPath);
        if ((m_download.fetchesListAnew || !ReadLocalList()) && !FetchList())
            return FetchUnlisted();
        RequireRoomForMissing();
        ZFile::CreatePath(GetDirectory(m_download.localPath));
        OpenFile();
        KeepVerifiedBytes(hasList);
        const bool wasComplete = m_verified == m_list.size;
        if (wasComplete) {
            SaveFetchedList();
            m_file.Close();
        } else {
            ThrowIfOnlyChecking();
            FetchMissing();
        }
        const char* text = wasComplete ? "Download of {0} finished successfully"
            : m_download.isAddon       ? "Product {0} has been downloaded."
                                       : "Package {0} has been downloaded.";
        m_progress.Report(ZFormat(text, m_download.name), m_download.progressEnd);
    }

private:
    void FetchUnlisted()
    {
        ZFile::CreatePath(GetDirectory(m_download.localPath));
        ZAtomicFileStream file(m_download.localPath);
        m_server.Download(m_download.path, 0, file, m_isAborted, [this](double progress) {
            m_progress.Show(ZFormat("Downloading {0}...", m_download.name),
                m_download.progressStart + (m_download.progressEnd - m_download.progressStart) * progress);
        });
        // It belongs to the former file.
        if (!IsGone(m_listPath))
            ZFile::Delete(m_listPath);
        file.Commit(ZDurability::System);
    }

    void RequireRoomForMissing() const
    {
        const int64_t missing = m_list.size - std::max<int64_t>(ZFile::GetSize(m_download.localPath), 0);
        if (missing <= 0 || m_download.onlyChecks)
            return;
        std::vector<ZNewFile> files = {{m_download.localPath, missing, true}};
        if (!m_download.contentFolder.IsEmpty())
            files.push_back({ZFile::CombinePath(m_download.contentFolder, "content"), m_list.size, true});
        RequireRoom(files, m_download.name);
    }

    void FetchMissing()
    {
        try {
            SaveFetchedList();
            Transfer();
            m_file.Close();
        } catch (const ZException& exception) {
            if (ZRetry::CanHelp(exception.GetCode()))
                throw;
            // The incomplete file waits for no other try, and may take the room that the user needs.
            Attempt("Close download", [&] { m_file.Close(); });
            Attempt(
                "Delete download", [&] { DeleteDownloaded(m_download.localPath, GetDirectory(m_download.localPath)); });
            throw ZException(ZFormat("The download of {0}, which takes {1}, has failed. {2}", m_download.name,
                                 FormatByteSize(m_list.size), exception.GetMessage()),
                exception.GetCode());
        }
    }

    bool ReadLocalList()
    {
        if (!ZFile::Exists(m_listPath))
            return false;
        try {
            ZFileStream file(m_listPath);
            m_list = ZMd5List::Read(file);
            // While a file was incomplete, the server may have got another edition.
            return ZFile::GetSize(m_download.localPath) == m_list.size;
        } catch (const ZException&) {
            m_progress.Report(ZFormat("Corrupt security info for {0}, trying to re-download!", m_download.name));
            return false;
        }
    }

    // False when the server has none, and may lack it.
    bool FetchList()
    {
        ThrowIfOnlyChecking();
        m_progress.Report(ZFormat("Downloading security info for {0}...", m_download.name), m_download.progressStart);
        try {
            if (!m_download.canLackList)
                m_server.DownloadToStream(m_download.md5Path, m_fetchedList, m_isAborted);
            else if (!m_server.DownloadIfThere(m_download.md5Path, m_fetchedList, m_isAborted))
                return false;
            if (!m_fetchedList.GetSize())
                throw ZException("Security info is empty.");
        } catch (const ZException& exception) {
            throw ZException(
                ZFormat("Cannot download security info for {0} ({1})", m_download.name, exception.GetMessage()),
                ZErrorCode::Transfer);
        }
        try {
            m_list = ZMd5List::Read(m_fetchedList);
        } catch (const ZException&) {
            throw ZException(ZFormat("Corrupt security info for {0}.", m_download.name), ZErrorCode::Transfer);
        }
        return true;
    }

    void SaveFetchedList()
    {
        if (!m_fetchedList.GetSize())
            return;
        ZAtomicFileStream file(m_listPath);
        file.Write(m_fetchedList.GetData(), m_fetchedList.GetSize());
        file.Commit(ZDurability::System);
    }

    void OpenFile()
    {
        const bool exists = ZFile::Exists(m_download.localPath);
        try {
            m_file.Open(m_download.localPath, exists ? ZFileMode::Edit : ZFileMode::Create);
            if (!exists)
                m_file.KeepToOwner();
        } catch (const ZException& exception) {
            throw ZException(
                ZFormat("Failed to open file {0} for writing. {1}", m_download.localPath, exception.GetMessage()),
                exception.GetCode() == ZErrorCode::CannotOpen ? ZErrorCode::Transfer : exception.GetCode());
        }
    }

    // Cuts the file behind the last byte that the list confirms. An addon of the user's gets another name.
    void KeepVerifiedBytes(bool hasList)
    {
        const int64_t before = m_file.GetSize();
        if (!before)
            return;
        WriteToLog(ZFormat("  already exists, {0} bytes", before));
        if (m_download.beginsAnew)
            return m_file.Truncate();
        try {
            ZChunkVerifier verifier(m_list, 0, [this](const char*, int64_t count) {
                m_verified += count;
                m_progress.ThrowIfAborted();
                m_progress.Show(ZFormat("Checking what is there of {0}...", m_download.name), GetProgressValue());
            });
            m_file.CopyTo(verifier, m_list.size);
            verifier.Flush();
        } catch (const ZException&) {
            // A wrong chunk, or one that can't be read, comes from the server again.
            m_progress.ThrowIfAborted();
        }
        if (m_download.isAddon && !hasList && !m_verified) {
            m_file.Close();
            WriteToLog("  another file, kept as " + SetAside(m_download.localPath));
            return OpenFile();
        }
        m_file.Seek(m_verified);
        if (before == m_verified)
            return;
        WriteToLog(ZFormat("  too big or incorrect size, {0} bytes", before));
        WriteToLog(ZFormat("  fixing to {0} bytes", m_verified.load()));
        m_file.Truncate();
    }

    void Transfer()
    {
        const int64_t offset = m_verified;
        const auto start = Clock::now();
        const auto showProgress = [&](int64_t position) {
            const std::chrono::duration<double> elapsed = Clock::now() - start;
            ShowProgress(m_list.size - position, double(position - offset) / elapsed.count());
        };
        ZChunkVerifier verifier(m_list, offset, [&](const char* bytes, int64_t count) {
            m_file.Write(bytes, count);
            showProgress(m_verified += count);
        });
        // On a slow line a chunk takes minutes, and from a stalled server none comes.
        auto nextLook = start + 1s;
        m_received = offset;
        const auto watch = [&] {
            if (const auto now = Clock::now(); now >= nextLook) {
                nextLook = now + 1s;
                const int64_t position = m_list.size - verifier.CountMissingBytes();
                if (m_received.exchange(position) != position)
                    showProgress(position);
                else
                    ShowDownloading("waiting for the server");
            }
            return m_progress.IsAbortRequested();
        };
        try {
            m_server.Download(m_download.path, offset, verifier, watch);
        } catch (...) {
            // Whatever has arrived whole stays.
            verifier.Flush();
            throw;
        }
        verifier.Flush();
        if (m_verified < m_list.size)
            throw ZException(
                ZFormat("The server ended the download of {0} too early.", m_download.name), ZErrorCode::Transfer);
    }

    void ShowProgress(int64_t missingBytes, double bytesPerSecond)
    {
        constexpr double MiB = 1 << 20;
        ShowDownloading(ZFormat("{0.2} MB/s, downloaded {1.1} MB, remaining {2}", bytesPerSecond / MiB,
            m_verified >> 20, FormatTimeSpan(int64_t(double(missingBytes) / bytesPerSecond + 0.5))));
    }

    void ShowDownloading(const ZString& details)
    {
        m_progress.Show(
            ZFormat("Downloading {0} {1} ... {2}", m_download.isAddon ? "addon" : "package", m_download.name, details),
            GetProgressValue());
    }

    double GetProgressValue() const
    {
        const double done = double(std::max<int64_t>(m_verified, m_received)) / double(m_list.size);
        return m_download.progressStart + (m_download.progressEnd - m_download.progressStart) * done;
    }

    void ThrowIfOnlyChecking() const
    {
        if (m_download.onlyChecks)
            throw ZException(ZFormat("The file {0} is incomplete or damaged.", m_download.localPath));
    }

    ZServer& m_server;
    const ZDownload& m_download;
    DownloadProgress& m_progress;
    const ZString m_listPath;
    const std::function<bool()> m_isAborted = [this] { return m_progress.IsAbortRequested(); };
    const platform::ConfinedFolder m_confined{ToSystemPath(GetDirectory(m_download.localPath))};
    ZMd5List m_list;
    // As the server has sent it.
    ZMemoryStream m_fetchedList;
    ZFileStream m_file;
    // The file's length, once its old bytes are checked.
    std::atomic<int64_t> m_verified = 0;
    // The same with the bytes that wait for the end of their chunk, as of the last look.
    std::atomic<int64_t> m_received = 0;
};

}

void DownloadFile(ZServer& server, const ZDownload& download, DownloadProgress& progress)
{
    try {
        Download(server, download, progress).Run();
    } catch (const ZException& exception) {
        WriteToLog(ZFormat("  Exception {0} ", exception.GetMessage()));
        throw;
    }
}

void RequireRoomForAll(const std::vector<ZDownload>& downloads, const ZString& what)
{
    std::vector<ZNewFile> files;
    for (const ZDownload& download : downloads) {
        const int64_t present = std::max<int64_t>(ZFile::GetSize(download.localPath), 0);
        files.push_back({download.localPath, std::max<int64_t>(download.size - present, 0), true});
    }
    RequireRoom(files, what);
}

void DeleteDownloaded(const ZString& path, const ZString& root)
{
    for (const ZString& file : {path, path + ".md5"})
        if (!IsGone(file))
            ZFile::Delete(file);
    for (ZString folder = GetDirectory(path); folder.Length() > root.Length(); folder = GetDirectory(folder))
        if (!Attempt("Remove folder", [&] { ZFile::RemoveFolder(folder); }))
            break;
}

void SetForeignLinkAside(const ZString& path)
{
    platform::FileStatus status;
    if (!platform::GetStatus(ToSystemPath(path), status, platform::Links::Stay) && status.isLink
        && platform::IsOpenToOthers(ToSystemPath(GetDirectory(path))))
        WriteToLog("  a link, kept as " + SetAside(path));
}
