#include "runtime/installed_software.h"
#include "data/file/file.h"
#include "foundation/text/exception.h"
#include "runtime/folders.h"
#include "runtime/registry_key.h"

static bool HasSetupState(const ZString& folder)
{
    return ZFile::Exists(ZFile::CombinePath(folder, "setup.state"));
}

ZString GetSoftwareInstallationPath(const ZString& product)
{
    ZString folder;
    Attempt("ZFile::GetSoftwareInstallationPath", [&] {
        ZRegistryKey key;
        key.Open({}, "software\\microsoft\\windows\\currentversion\\uninstall");
        key.Open(key.GetHandle(), product);
        folder = GetDirectory(ZFile::NormalizePath(key.GetValue("UninstallString")));
    });
    if (!folder.IsEmpty() && HasSetupState(folder))
        return folder;

    folder = ZFile::CombinePath(ZFile::CombinePath(GetSystemPath(ZFolder::Programs), "Corvinta"), product);
    if (HasSetupState(folder))
        return folder;
    // The folder may go without the maker's name.
    const ZString maker = "Corvinta ";
    for (int32_t i; (i = folder.FindNoCase(maker)) >= 0;)
        folder.Erase(i, maker.Length());
    if (HasSetupState(folder))
        return folder;
    throw ZException("Software installation has not been found. Please use the newest installer.");
}
