/*
 * Cuts pictures of controls out of a screenshot of their window, saves them as PNG files and gives
 * the attributes that show them. WriteControlPicture scrolls first, then takes the screenshot,
 * then cuts, since scrolling changes what the window shows. One screenshot serves the pictures of
 * a window until another window is asked for or ForgetScreenshot is called, so a caller that
 * changes a window has to call that. The scroll positions from before each move are noted in
 * m_scrolled and set again by the destructor.
 */
#include "gui/dialogs/documentation_pictures.h"
#include "data/file/file.h"
#include "gui/controls/scroller_container.h"
#include "gui/core/caption_button.h"
#include "gui/core/styles.h"
#include "gui/raster/drawer_to_bitmap.h"
#include <cmath>
#include <ranges>

constexpr int32_t LongestPath = 250;
// File systems take 255, of which the number and ".png" need seven.
constexpr size_t MostTitleBytes = 248;
constexpr double ShownScale = 0.75;
constexpr int64_t LargestShownWidth = 800;

// Beyond a scroller's edge the screenshot shows other controls.
static ZRect GetPlace(const ZControl& control)
{
    return control.GetVisibleRect() + control.GetWindowPosition();
}

// In the window's coordinates.
static ZRect GetPictureArea(const ZControl& control)
{
    if (const ZControl* label = control.enableFollower)
        return GetPlace(control).United(GetPlace(*label));
    if (control.controlType != ZControlType::Empty || control.GetChildren().empty())
        return GetPlace(control);
    // The picture shrinks to the children, without the blank space around them: those at 0 to 50
    // and 60 to 100 in a row of 300 give a width of 100.
    ZRect children;
    for (const ZControl* child : control.GetChildren())
        children = children.United(GetPlace(*child));
    return children.Intersected(GetPlace(control));
}

// Names may come from a catalogue. Cutting one may have left half a character, which no file name can hold.
static ZString FitToFileSystem(const ZString& title)
{
    std::string bytes = title.ToStoredUtf8();
    std::erase_if(bytes, [](unsigned char byte) { return byte < ' '; });
    size_t length = std::min(bytes.size(), MostTitleBytes);
    // The first byte that is cut off tells whether the cut is inside a character. With 247 plain
    // letters before "é", the byte at 248 is its second one, so the length goes back to 247 and
    // the "é" is left out whole.
    while ((bytes[length] & 0xC0) == 0x80)
        --length;
    return ZString::FromUtf8(bytes.substr(0, length));
}

static ZString WithoutSlashes(ZString name)
{
    name.ReplaceAll(u"/", u"");
    return name;
}

static ZString GetPictureName(const ZControl& control)
{
    return control.GetPathName(56);
}

// Escapes what would end the address or the attribute.
static ZString ToAddress(const ZString& fileName)
{
    ZString address;
    for (const char16_t character : fileName)
        if (std::u16string_view(u"\"#%&<>?\\").find(character) == std::u16string_view::npos)
            address += character;
        else
            address += "%" + ZString::FromInt(character, 16);
    return address;
}

ZDocumentationPictures::~ZDocumentationPictures()
{
    // Newest first: a bar that was moved twice is noted twice, and its first position, the user's,
    // has to be set last.
    for (const auto& [bar, position] : m_scrolled | std::views::reverse)
        if (bar)
            bar->SetPosition(position, true);
}

ZString ZDocumentationPictures::WriteControlPicture(ZControl& control, const ZString& prefix)
{
    ScrollIntoView(control);
    const ZBitmap& screenshot = GetScreenshot(control.GetWindow());
    const ZRect area = GetPictureArea(control);
    if (screenshot.IsEmpty() || area.IsEmpty())
        return {};
    ZBitmap picture(area.Width(), area.Height());
    picture.CopyRect(ZRect::OfSize(area.Width(), area.Height()), screenshot, area.TopLeft());

    const ZString title = WithoutSlashes(prefix + GetPictureName(control));
    // A picture 400 wide is shown at 300; one of 1200 would come to 900 and is held at 800.
    const int64_t width = std::min<int64_t>(std::llround(picture.GetWidth() * ShownScale), LargestShownWidth);
    return Save(picture, title.Left(std::max(LongestPath - m_folder.Length(), 0))) + "width=\""
        + ZString::FromInt(width) + "\" ";
}

ZString ZDocumentationPictures::WriteCaptionButtonPicture(const ZCaptionButton& button)
{
    ZControl& owner = *button.GetOwner();
    if (ZControl* face = owner.GetStyle().FindCaptionButtonControl(button))
        return WriteControlPicture(*face);

    ZControlStyle style = owner.GetDrawerStyle();
    const ZSize size = button.caption.Measure(style);
    ZBitmap picture(size.width, size.height);
    if (picture.IsEmpty() || GetScreenshot(owner.GetWindow()).IsEmpty())
        return {};
    ZDrawerToZBitmap drawer(&picture, &style);
    button.caption.Paint(drawer, ZRect::OfSize(size.width, size.height));
    return Save(picture, WithoutSlashes(GetPictureName(owner) + "_" + button.name));
}

void ZDocumentationPictures::ScrollIntoView(ZControl& control)
{
    if (control.GetVisibleRect() == control.GetRect())
        return;
    // Goes through every ancestor, as scrollers may be nested. Positions are noted before the
    // move.
    for (ZControl* ancestor = &control; (ancestor = ancestor->GetParent());) {
        if (auto* scroller = dynamic_cast<ZScrollerContainer*>(ancestor)) {
            for (const ZAxis axis : {ZAxis::Horizontal, ZAxis::Vertical})
                m_scrolled.emplace_back(&scroller->GetScrollBar(axis), scroller->GetScrollBar(axis).GetPosition());
            scroller->RevealDescendant(control);
        }
    }
    ForgetScreenshot();
}

const ZBitmap& ZDocumentationPictures::GetScreenshot(ZControl& window)
{
    // The pointer turns null when its window is deleted, so a new window at the same address isn't
    // taken for the old one.
    if (std::exchange(m_window, &window) != &window)
        m_screenshot = window.GetScreenShot();
    return m_screenshot;
}

ZString ZDocumentationPictures::Save(const ZBitmap& picture, ZString title) const
{
    title = FitToFileSystem(title);
    ZString name = title + ".png";
    // Tries "x.png", then "x0.png", "x1.png" and so on to "x999.png", which is taken without a
    // check.
    for (int32_t number = 0; number <= 999 && ZFile::Exists(ZFile::CombinePath(m_folder, name)); ++number)
        name = title + ZString::FromInt(number) + ".png";
    picture.SavePngFile(ZFile::CombinePath(m_folder, name));
    return " src=\"images/" + ToAddress(name) + "\" ";
}
