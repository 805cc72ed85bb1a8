#pragma once
#include "foundation/text/keyword_table.h"

// What every style has, and the words that descriptions and markup use for it. A table lists its words in the order of
// the enumeration.

// clang-format off
enum class ZStdIcon : int32_t {
    Left, Right, Up, Down, LeftThin, RightThin, UpThin, DownThin, RightTriangle, LeftTriangle, UpTriangle, DownTriangle,
    Add, Delete, Duplicate, Report, List, Eye, RotateLeft, RotateRight, Reorder, Sort, SortDown, Minus, Mul, Div, Close,
    Maximize, Unmaximize, Minimize, Help, Collapse, CollapseH, FullScreen, ShowPopup, Load, Save, SaveAs, Download,
    Upload, Export, Import, Directory, DirectoryUp, Drive, Ok, Cancel, Enable, Pencil, Selector, Eraser, Hand, Aim,
    Arrow, Undo, Redo, SnapHorizontal, SnapVertical, Grid, FadeOut, FadeIn, Lock, Unlock, ClipboardCopy, ClipboardPaste,
    Play, Mute, Pause, Record, Start, Stop, Repeat, RewindLeft, RewindRight, NextSong, PrevSong, Input, SideChain,
    Output, InvertPhase, Panic, Sound, ZoomIn, ZoomOut, ZoomDefault, Parallel, Serial, Swap, Feedback, Bullet1, Bullet2,
    Bullet3, CheckBoxOff, CheckBoxOn, CheckBoxGrayed, Www, Mail, Message, Phone, Video, Audio, Midi, Facebook, Twitter,
    Youtube, ThumbUp, ThumbDown, StarFull, StarEmpty, HeartFull, HeartEmpty, Presets, Randomize, Process, Settings,
    Menu, Reset, Meters, MeterVu, Analyse, Normalize, Search, DragNDrop, Keyboard, Tap, Eq, Graph, Clock, Layout,
    Morphing, Network, Link, Bypass, User, Signal, Pin, Bell, Radirarirarir,
};
// clang-format on
extern const ZKeywordTable ZStdIconNames;

// The coloured pictures of message boxes.
enum class ZStdBitmap : int32_t { Yes, No, Notice, Question, Exclamation };
extern const ZKeywordTable ZStdBitmapNames;

// OfControl stands for the font of the control that is painted, and has no word.
enum class ZStdFont : int32_t { OfControl = -1, Normal, Bold, Italic, Small, Large1, Large2, Large3, Large4 };
extern const ZKeywordTable ZStdFontNames;

// Shape is the colour of icons; Green is the style's accent.
enum class ZStdColor : int32_t { Text, Shape, Red, Green, Blue };
extern const ZKeywordTable ZStdColorNames;

enum class ZStdMetric : int32_t {
    // Lengths; a style gives them in pixels of the display.
    XSpaceInZContent,
    YSpaceInZContent,
    XBorderInZContent,
    YBorderInZContent,
    DefLayoutSpace,
    DefGridLayoutSpace,
    ScrollerLayoutSpace,
    LabelSpace,
    // Lengths that a style gives in design pixels: lists and trees scale them.
    DefaultListBoxItemHeight,
    ListBoxItemCheckBoxSize,
    DefaultTreeItemHeight,
    TreeItemCheckBoxSize,
    // Lengths in pixels of the display.
    TabSetLeftSize,
    TabSetRightSize,
    TabSetOverlapSize,
    MenuBarLeftSize,
    MenuBarRightSize,
    MenuBarOverlapSize,
    MaxStdIconSizeX,
    MaxStdIconSizeY,
    MaxStdBitmapSizeX,
    MaxStdBitmapSizeY,
    HSplitterSize,
    VSplitterSize,
    WindowBorderSizeX,
    WindowBorderSizeY,
    // Switches, opacities from 0 to 255, and other numbers that no scale changes.
    NoColor2ForTextAndShapes,
    AutoColorInvertLimit,
    AutoColorInvertPhysical,
    BarMeterLineSize,
    BarMeterAlpha,
    BarMeterBackgroundAlpha,
    BarMeterColorize,
    BarMeterMinLightness,
    SelectorGradient,
    SelectorAlpha,
    ValueButtonAlpha,
    ValueButtonColorize,
    GraphGridAlpha,
    GraphGridSmallAlpha,
    GraphUnitsAlpha,
    PointGraphAlpha,
    PointGraphAxisAlpha,
    UnitAlphaValueButton,
    UnitAlphaSwitcher,
    UnitAlphaTracker,
    UnitAlphaProgressBar,
    UnitColorizeValueButton,
    UnitColorizeSwitcher,
    UnitColorizeTracker,
};
extern const ZKeywordTable ZStdMetricNames;

// The metric at a scale of 1.
int32_t GetDefaultMetric(ZStdMetric metric);
// Whether a style multiplies the metric by its scale.
bool IsMetricScaled(ZStdMetric metric);
