#pragma once
#include "gui/core/control_ptr.h"
#include "gui/draw/image.h"

class ZCaptionButton;
class ZScrollBar;

// The pictures of a documentation page, cut from screenshots and saved under the controls' path names. Each Write
// gives the attributes of an "img" tag, or nothing when there is no picture, and throws when the file can't be saved.
class ZDocumentationPictures {
public:
    explicit ZDocumentationPictures(ZString folder)
        : m_folder(std::move(folder))
    {
    }
    // Scrolls back to where the user was.
    ~ZDocumentationPictures();

    // With the control's label. One that is scrolled out of view is brought in.
    ZString WriteControlPicture(ZControl& control, const ZString& prefix = {});
    ZString WriteCaptionButtonPicture(const ZCaptionButton& button);

    // After anything that may have changed what a window shows.
    void ForgetScreenshot() { m_window = nullptr; }

private:
    void ScrollIntoView(ZControl& control);
    const ZBitmap& GetScreenshot(ZControl& window);
    ZString Save(const ZBitmap& picture, ZString title) const;

    const ZString m_folder;
    // The window that the screenshot shows.
    ZControlPtr<> m_window;
    ZBitmap m_screenshot;
    // Each with its position before a move.
    std::vector<std::pair<ZControlPtr<ZScrollBar>, int32_t>> m_scrolled;
};
