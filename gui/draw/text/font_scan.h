#pragma once
#include "gui/draw/text/font_face.h"
#include <mutex>

// Finds the file of a font by its family and style. Two cache files remember what each font file holds and which one
// answered a request, so that a program that starts again opens no font file to find its own.
class ZSystemFonts {
public:
    // Finds the fonts at any depth below the folders.
    ZSystemFonts(ZStringArray fontFolders, ZString cacheFolder)
        : m_fontFolders(std::move(fontFolders))
        , m_cacheFolder(std::move(cacheFolder))
    {
    }
    // The fonts of this machine and this user.
    static ZSystemFonts& Get();

    // Neither case nor accents of the family count. With anyStyle the family's first font will do when it lacks the
    // style. Throws when the font is not installed.
    ZFontDescriptor GetSystemFontDescriptor(const ZString& family, bool bold, bool italic, bool anyStyle);

    // All installed fonts, looked for at the first call. By their family; in each, upright ones before italic ones and
    // regular before bold.
    const std::vector<ZFontDescriptor>& EnsureSystemFonts();

private:
    void ReScanSystemFonts();

    const ZStringArray m_fontFolders;
    const ZString m_cacheFolder;
    std::once_flag m_scanned;
    std::vector<ZFontDescriptor> m_fonts;
};
