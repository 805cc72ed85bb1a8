#include "install/apply/bundle_draft.h"
#include "data/file/file.h"
#include "data/file/system_path.h"
#include "foundation/text/exception.h"
#include "foundation/text/format.h"
#include "install/apply/file_status.h"
#include "platform/error.h"
#include "platform/folder_exchange.h"

static ZString GetDraftPath(const ZString& bundle)
{
    return ZFile::GetSiblingPath(bundle, "." + GetFileName(bundle) + ".part");
}

bool ZBundleDraft::HasRemains(const ZString& bundle)
{
    return !bundle.IsEmpty() && ZFile::Exists(GetDraftPath(bundle));
}

void ZBundleDraft::DeleteRemains(const ZString& bundle)
{
    if (HasRemains(bundle))
        ZFile::DeleteFolder(GetDraftPath(bundle));
}

ZBundleDraft::ZBundleDraft(const ZString& bundle)
    : m_bundle(bundle)
    , m_draft(GetDraftPath(bundle))
{
    // What has been a single file is deleted once the bundle is complete.
    if (IsGone(m_bundle) || ZFile::IsFile(m_bundle)) {
        DeleteRemains(m_bundle);
        return;
    }
    // While the two are alike, an exchange shows at no risk whether the disk can do it.
    const std::string path = ToSystemPath(m_bundle);
    const std::string draft = ToSystemPath(m_draft);
    if (!Attempt("Delete draft", [this] { DeleteRemains(m_bundle); }) || platform::CloneFolder(path, draft)
        || platform::Exchange(path, draft))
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
    const bool hasDraft = ZFile::Exists(m_draft);
    const bool hasBundle = ZFile::Exists(m_bundle);
    if (hasDraft && hasBundle) {
        if (const int error = platform::Exchange(ToSystemPath(m_draft), ToSystemPath(m_bundle)))
            throw ZException(ZFormat("Could not replace \"{0}\". {1}", m_bundle, platform::ErrorText(error)));
    } else if (hasDraft) {
        ZFile::Rename(m_draft, m_bundle);
    } else if (hasBundle) {
        ZFile::Rename(m_bundle, m_draft);
    }
}
