/*
 * Holds the message texts as compile-time constants, so that sender and receiver can name the same
 * one instead of spelling it twice.
 */
#pragma once

/** The action messages that overlays send to the editor. */
namespace qelt::actions
{

// Each name needs its own asterisk, or it would declare a single char. The texts must differ from
// each other, and none may be empty, since AbstractOverlay::close() sends nothing for an empty
// action.
inline constexpr const char
    * addUserPreset             = "addUserPresetOverlay_add",
    * overwriteUserPreset       = "overwriteUserPresetOverlay_add",
    * deleteUserPreset          = "deleteUserPresetOverlay_delete",
    * overwriteDefaultPreset    = "overwriteDefaultPresetOverlay_overwrite",
    * revertDefaultPreset       = "revertDefaultPresetOverlay_revert",
    * renameInstance            = "editInstanceNamerOverlay_rename",
    * changeScale               = "changeSettings_scale",
    * changeFrameRate           = "changeSettings_framerate",
    * changeSliderMode          = "changeSettings_sliderMode",
    * changeIncrementMode       = "changeSettings_sliderIncrementMode",
    * changeMouseSensitivity    = "changeSettings_mouseSensitivity",
    * changeCheckForUpdate      = "changeSettings_checkForUpdate",
    * changeRenderingQuality    = "changeSettings_useHighestQualityRendering",
    * checkForUpdate            = "infoOverlay_checkForUpdate",
    * downloadUpdate            = "updateNotificationBanner_download";

} // namespace qelt::actions
