#pragma once
#include "gui/core/control.h"

struct ZAcceptFilesArgs : ZEventArgs {
    ZStringArray files;
};

// Makes any control one that the user can drop files on: layout.Add<ZControlAcceptFilesT<ZButton>>("Install",
// "Install")
template <class Control> class ZControlAcceptFilesT : public Control {
public:
    template <class... Arguments>
    explicit ZControlAcceptFilesT(Arguments&&... arguments)
        : Control(std::forward<Arguments>(arguments)...)
    {
        this->acceptsFiles = true;
    }

    // Executed at once, with at least one path.
    ZEventOf<ZAcceptFilesArgs> OnAcceptFiles;

    bool AcceptFiles(const ZStringArray& files, ZPoint) override
    {
        return !files.empty() && this->IsEnabledUpToRoot() && OnAcceptFiles.ExecuteImmediately({{this}, files});
    }
};
