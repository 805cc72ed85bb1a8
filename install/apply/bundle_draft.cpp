#include "install/apply/bundle_draft.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "platform/error.h"
#include "platform/folder_exchange.h"

static ZString GetDraftPath(const ZString& bundle)
{
    return ZString::FromFileName(platform::GetDraftPath(ToSystemPath(bundle)));
}

bool ZBundleDraft::HasRemains(const ZString& bundle)
{
    return !bundle.IsEmpty() && !IsGone(GetDraftPath(bundle));
}

void ZBundleDraft::DeleteRemains(const ZString& bundle)
{
    if (bundle.IsEmpty())
        return;
    const ZString draft = GetDraftPath(bundle);
    if (HasRemains(bundle))
        ZFile::DeleteFolder(draft);
    // The last draft takes the folder around it along.
    platform::RemoveFolder(ToSystemPath(GetDirectory(draft)));
}

ZBundleDraft::ZBundleDraft(const ZString& bundle)
    : m_bundle(bundle)
    , m_draft(GetDraftPath(bundle))
{
    const std::string path = ToSystemPath(m_bundle);
    const std::string draft = ToSystemPath(m_draft);
    const auto prepare = [&] {
        if (!Attempt("Delete draft", [this] { DeleteRemains(m_bundle); }))
            return false;
        ZFile::CreatePath(GetDirectory(m_bundle));
        if (platform::PrepareDraft(draft))
            return false;
        // What has been a single file is deleted once the bundle is complete.
        if (IsGone(m_bundle) || ZFile::IsFile(m_bundle))
            return true;
        // While the two are alike, an exchange shows at no risk whether the disk can do it.
        return !platform::CloneFolder(path, draft) && !platform::Exchange(draft, path);
    };
    if (!prepare())
        m_draft = m_bundle;
}

ZBundleDraft::~ZBundleDraft()
{
    Attempt("Delete draft", [this] { DeleteRemains(m_bundle); });
}

void ZBundleDraft::Publish()
{
    if (m_draft == m_bundle)
        return;
    if (!ZFile::Exists(m_bundle)) {
        if (ZFile::Exists(m_draft))
            ZFile::Rename(m_draft, m_bundle);
    } else if (const int error = platform::Exchange(ToSystemPath(m_draft), ToSystemPath(m_bundle))) {
        throw ZException(ZFormat("Could not replace \"{0}\". {1}", m_bundle, platform::ErrorText(error)));
    }
}
