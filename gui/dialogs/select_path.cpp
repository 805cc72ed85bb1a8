/*
 * Lets the user choose a folder, in a window built around a directory tree or through an edit
 * whose button opens that window. The selector turns the typed text into a full path, starts the
 * window there, and writes the choice back relative to its base folder. The window restores its
 * last root and path unless SetPath has been called.
 */
#include "gui/dialogs/select_path.h"
#include "data/tree/xml_item.h"
#include "gui/controls/button.h"
#include "gui/controls/edit.h"
#include "gui/core/layout.h"
#include "gui/dialogs/directory_tree.h"
#include "gui/dialogs/places.h"

// --- ZSelectPathDialog ---

ZSelectPathDialog::ZSelectPathDialog(
    ZControl* owner, const ZString& name, const ZString& title, const ZString& rootFolder)
    : ZControl(nullptr, "Directory_" + name)
{
    MakeTopLevelWindow(owner, title, {.size = {560, 560}});
    m_tree = new ZDirectoryTree(this, "tree", rootFolder);
    m_tree->minimalClientSize = {300, 300};
    // The window saves root and path itself.
    m_tree->enableSaveState = false;
    m_tree->CreateCommandBar();
    m_tree->OnSelectionChange.AddHandler(this, &ZSelectPathDialog::UpdateOkButton);
    SetClientControl(m_tree);
    m_custom = &AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZPanel>("custom", false);
    m_ok = &AddCancelButton(*this).ok;
    UpdateOkButton();
}

void ZSelectPathDialog::SetPath(const ZString& path)
{
    // LoadWindowState looks at this and leaves the tree alone, so a remembered folder cannot
    // replace the one asked for.
    m_isPathExplicit = true;
    m_tree->SelectPlannedPath(path);
    UpdateOkButton();
}

ZString ZSelectPathDialog::GetPath() const
{
    return m_tree->GetSelectedPath();
}

void ZSelectPathDialog::UpdateOkButton()
{
    // This keeps the promise that the path is not empty after "Ok".
    m_ok->SetEnabled(!GetPath().IsEmpty());
}

bool ZSelectPathDialog::SaveWindowState(ZXmlItem& item)
{
    ZControl::SaveWindowState(item);
    item.SetAttribute("Root", m_tree->GetRootPath());
    item.SetAttribute("Path", GetPath());
    return true;
}

void ZSelectPathDialog::LoadWindowState(const ZXmlItem& item)
{
    // The base class restores its part even when the path was set explicitly; only root and path
    // are skipped then.
    ZControl::LoadWindowState(item);
    if (m_isPathExplicit)
        return;
    // The root comes first, because the path is selected in the tree that hangs from it. A fixed
    // root wins over the saved one, and a saved root that can no longer be reached is ignored.
    if (const ZString root = item.GetAttributeText("Root"); !m_tree->HasFixedRoot() && ZFile::IsAccessibleFolder(root))
        m_tree->SetRootPath(root);
    m_tree->SelectPath(item.GetAttributeText("Path"));
    UpdateOkButton();
}

// --- ZPathSelector ---

ZPathSelector::ZPathSelector(ZControl* parent, ZString name, ZValueBinding<ZString> path, ZString baseFolder)
    : ZPanel(parent, std::move(name), false)
    , m_edit(new ZEdit(this, "path", std::move(path)))
    , m_select(&AddLayout<ZSideLayout>(ZSide::Right).Add<ZButton>("select", ZStdIcon::Search))
    , m_baseFolder(ResolveTypedPath(baseFolder, {}))
{
    layoutRatio.y = 0;
    // The path is a setting of the program: a stale state file must not replace it.
    m_edit->enableSaveState = false;
    m_edit->useParentHelp = m_select->useParentHelp = true;
    SetClientControl(m_edit);
    m_edit->OnChange.AddHandler(this, [this] { OnChange.Post({this}); });
    m_select->layoutRatio.x = 0;
    m_select->minimalClientSize.width = 50;
    m_select->OnClick.AddHandler(this, &ZPathSelector::OnSelect);
}

void ZPathSelector::OnSelect()
{
    // Made absolute first, so that it can be compared with what the dialog returns.
    const ZString old = ResolveTypedPath(m_edit->GetText(), m_baseFolder);
    // The selector's own name goes into the dialog's name, so selectors with different names
    // remember their windows separately.
    ZSelectPathDialog dialog(this, name, "Select path", m_baseFolder);
    dialog.SetPath(old);
    if (dialog.ShowModal() != ZModal_Ok || dialog.GetPath() == old)
        return;
    m_edit->AssignText(ZFile::RelativePath(dialog.GetPath(), m_baseFolder));
    // Another spelling of the same folder replaces the text, but is no reason for this event.
    if (!IsSameFolder(dialog.GetPath(), old))
        OnChange.Post({this});
}
