#include "gui/style/icons.h"
#include "IconFontFile.h"
#include "data/package/resource_library.h"
#include "gui/draw/text/default_fonts.h"
#include <algorithm>

// The characters of the icon font, with their names there, in the order of ZStdIcon.
static constexpr char16_t iconCodes[] = {
    0xE5CB, // Left: chevron_left
    0xE5CC, // Right: chevron_right
    0xE5CE, // Up: expand_less
    0xE5CF, // Down: expand_more
    0xE5CB, // LeftThin: chevron_left
    0xE5CC, // RightThin: chevron_right
    0xE5CE, // UpThin: expand_less
    0xE5CF, // DownThin: expand_more
    0xE5DF, // RightTriangle: arrow_right
    0xE5DE, // LeftTriangle: arrow_left
    0xE5C7, // UpTriangle: arrow_drop_up
    0xE5C5, // DownTriangle: arrow_drop_down
    0xE145, // Add: add
    0xE872, // Delete: delete
    0xE02E, // Duplicate: library_add
    0xE873, // Report: description
    0xE241, // List: format_list_bulleted
    0xE8F4, // Eye: visibility
    0xE419, // RotateLeft: rotate_left
    0xE41A, // RotateRight: rotate_right
    0xE8FE, // Reorder: reorder
    0xE053, // Sort: sort_by_alpha
    0xE164, // SortDown: sort
    0xE15B, // Minus: remove
    0xE5CD, // Mul: close
    0x00F7, // Div: division sign
    0xE5CD, // Close: close
    0xE3C6, // Maximize: crop_square
    0xE3E0, // Unmaximize: filter_none
    0xE15B, // Minimize: remove
    0xE8FD, // Help: help_outline
    0xE5D6, // Collapse: unfold_less
    0xE5D6, // CollapseH: unfold_less
    0xE5D0, // FullScreen: fullscreen
    0xE89E, // ShowPopup: open_in_new
    0xE2C8, // Load: folder_open
    0xE161, // Save: save
    0xEB60, // SaveAs: save_as
    0xE2C4, // Download: file_download
    0xE2C6, // Upload: file_upload
    0xE9BA, // Export: logout
    0xEA77, // Import: login
    0xE2C7, // Directory: folder
    0xE9A3, // DirectoryUp: drive_folder_upload
    0xE1DB, // Drive: storage
    0xE5CA, // Ok: check
    0xE5CD, // Cancel: close
    0xE8AC, // Enable: power_settings_new
    0xE3C9, // Pencil: edit
    0xEF52, // Selector: highlight_alt
    0xF0FF, // Eraser: cleaning_services
    0xE925, // Hand: pan_tool
    0xE55C, // Aim: my_location
    0xE569, // Arrow: near_me
    0xE166, // Undo: undo
    0xE15A, // Redo: redo
    0xE00D, // SnapHorizontal: align_horizontal_left
    0xE015, // SnapVertical: align_vertical_bottom
    0xE3EC, // Grid: grid_on
    0xE1C8, // FadeOut: signal_cellular_4_bar
    0xE1C8, // FadeIn: signal_cellular_4_bar
    0xE897, // Lock: lock
    0xE898, // Unlock: lock_open
    0xE14D, // ClipboardCopy: content_copy
    0xE14F, // ClipboardPaste: content_paste
    0xE037, // Play: play_arrow
    0xE04F, // Mute: volume_off
    0xE034, // Pause: pause
    0xE061, // Record: fiber_manual_record
    0xE5DC, // Start: first_page
    0xE047, // Stop: stop
    0xE040, // Repeat: repeat
    0xE020, // RewindLeft: fast_rewind
    0xE01F, // RewindRight: fast_forward
    0xE044, // NextSong: skip_next
    0xE045, // PrevSong: skip_previous
    0xE890, // Input: input
    0xE252, // SideChain: merge_type
    0xEBBE, // Output: output
    0xE14B, // InvertPhase: block
    0xE160, // Panic: report
    0xE050, // Sound: volume_up
    0xE8FF, // ZoomIn: zoom_in
    0xE900, // ZoomOut: zoom_out
    0xEA10, // ZoomDefault: fit_screen
    0xE0B6, // Parallel: call_split
    0xE260, // Serial: linear_scale
    0xE8D4, // Swap: swap_horiz
    0xE028, // Feedback: loop
    0xE061, // Bullet1: fiber_manual_record
    0xE836, // Bullet2: radio_button_unchecked
    0xE047, // Bullet3: stop
    0xE835, // CheckBoxOff: check_box_outline_blank
    0xE834, // CheckBoxOn: check_box
    0xE909, // CheckBoxGrayed: indeterminate_check_box
    0xE88A, // Www: home
    0xE158, // Mail: mail
    0xE0CA, // Message: chat_bubble
    0xE0CD, // Phone: phone
    0xE04B, // Video: videocam
    0xE3A1, // Audio: audiotrack
    0xE521, // Midi: piano
    0xF233, // Facebook: groups
    0xE0BF, // Twitter: forum
    0xE63A, // Youtube: ondemand_video
    0xE8DC, // ThumbUp: thumb_up
    0xE8DB, // ThumbDown: thumb_down
    0xE838, // StarFull: star
    0xE83A, // StarEmpty: star_border
    0xE87D, // HeartFull: favorite
    0xE87E, // HeartEmpty: favorite_border
    0xE8EF, // Presets: view_list
    0xEB40, // Randomize: casino
    0xE322, // Process: memory
    0xE8B8, // Settings: settings
    0xE5D2, // Menu: menu
    0xF053, // Reset: restart_alt
    0xE26B, // Meters: bar_chart
    0xE9E4, // MeterVu: speed
    0xF092, // Analyse: insights
    0xE94F, // Normalize: expand
    0xE8B6, // Search: search
    0xE945, // DragNDrop: drag_indicator
    0xE312, // Keyboard: keyboard
    0xE913, // Tap: touch_app
    0xE429, // Eq: tune
    0xE6E1, // Graph: show_chart
    0xE8B5, // Clock: schedule
    0xE871, // Layout: dashboard
    0xE3E9, // Morphing: gradient
    0xE80B, // Network: public
    0xE157, // Link: link
    0xF184, // Bypass: alt_route
    0xE7FD, // User: person
    0xE1B8, // Signal: graphic_eq
    0xF10D, // Pin: push_pin
    0xE7F4, // Bell: notifications
    0xE65F, // Radirarirarir: auto_awesome
};
static_assert(std::size(iconCodes) == size_t(ZStdIcon::Radirarirarir) + 1);

// In the order of ZStdBitmap: check_circle, cancel, info, help, error.
static constexpr char16_t bitmapCodes[] = {0xE86C, 0xE5C9, 0xE88E, 0xE887, 0xE000};

static ZAlphaMask MakeSquareMask(int32_t size, const ZAlphaMask& glyph, ZPoint position)
{
    ZAlphaMask mask(size, size);
    mask.AddMask(ZRect::OfSize(glyph.GetWidth(), glyph.GetHeight()) + position, glyph, {});
    return mask;
}

// The icon font lacks this sign.
static ZAlphaMask RenderFromTextFont(char16_t code, int32_t size)
{
    ZFont font;
    LoadDefaultFont(font, ZStdFont::Normal, size / 11.0);
    const ZAlphaMask& glyph = font.GetGlyph(code).mask;
    return MakeSquareMask(size, glyph, {(size - glyph.GetWidth()) / 2, (size - glyph.GetHeight()) / 2});
}

ZIconSet::ZIconSet(int32_t size)
    : m_size(std::max(size, 2))
{
}

const ZAlphaMask& ZIconSet::Get(ZStdIcon icon)
{
    ZAlphaMask& mask = m_icons[icon];
    if (!mask.IsEmpty() || size_t(icon) >= std::size(iconCodes))
        return mask;
    const char16_t code = iconCodes[size_t(icon)];
    if (icon == ZStdIcon::CollapseH)
        Render(code).RotateClockwiseInto(mask);
    else
        mask = icon == ZStdIcon::Div ? RenderFromTextFont(code, m_size) : Render(code);
    if (icon == ZStdIcon::Arrow || icon == ZStdIcon::FadeOut || icon == ZStdIcon::InvertPhase)
        for (int32_t y = 0; y < m_size; ++y)
            std::reverse(mask.GetRow(y), mask.GetRow(y) + m_size);
    mask.scalable = false;
    return mask;
}

const ZAlphaMask& ZIconSet::Get(ZStdBitmap bitmap)
{
    ZAlphaMask& mask = m_bitmaps[bitmap];
    if (mask.IsEmpty() && size_t(bitmap) < std::size(bitmapCodes))
        mask = Render(bitmapCodes[size_t(bitmap)]);
    return mask;
}

ZAlphaMask ZIconSet::Render(char16_t code)
{
    if (!m_font.HasFace()) {
        ZResourceLibrary files;
        files.LoadFromMemory(IconFontFile());
        m_font.LoadFromMemory(files.GetBytes("icons"), false, false, m_size);
    }
    // An icon stands on the baseline and fills the square above it.
    const ZGlyph& glyph = m_font.GetGlyph(code);
    ZAlphaMask mask = MakeSquareMask(m_size, glyph.mask, {glyph.left, m_size - glyph.top});
    mask.scalable = false;
    return mask;
}
