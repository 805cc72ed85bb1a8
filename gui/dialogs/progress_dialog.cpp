#include "gui/dialogs/progress_dialog.h"
#include "foundation/text/exception.h"
#include "gui/controls/button.h"
#include "gui/controls/progress_bar.h"
#include "gui/controls/statics.h"
#include "gui/core/layout.h"
#include "gui/dialogs/message_box.h"

ZProgressDialog::ZProgressDialog(ZControl* owner, ZCaption text, const ZProgressOptions& options)
    : ZControl(nullptr, {})
    , m_model(options.minimum, options.maximum)
{
    MakeTopLevelWindow(owner, options.title.IsEmpty() ? "Wait please..." : options.title);
    SetCaptionType(options.title.IsEmpty() ? ZCaptionType::None : ZCaptionType::Normal);
    titleButtons = {.close = false, .maximize = false, .minimize = true, .help = false, .collapse = false};
    windowFlags.queryResizability = windowFlags.autoSaveState = windowFlags.closeOnEscape = false;
    windowFlags.resizable = {false, false};
    // The width only grows: texts that change ten times a second would make the window shake.
    sizeIsMinimal.y = true;
    maximalSize.width = 800;

    AddLayout<ZOccupyBorderLayout>(ZInsets{8, 8, 8, 8});
    auto& cancel = AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZButton>("cancel", ZStdButton::Cancel);
    cancel.modalValue = ZModal_None;
    cancel.SetVisible(options.withCancel);
    cancel.OnClick.AddHandler(this, &ZProgressDialog::OnCancel);
    m_cancel = &cancel;

    auto& panel = AddLayout<ZSideLayout>(ZSide::Bottom).Add<ZPanel>("StatisticsContainer");
    panel.AddLayout<ZSideLayout>(ZSide::Left).Add<ZStatic>("image", MakeMessageIcon(ZStdBitmap::Notice)).captionAlpha
        = 255;
    auto& row = panel.AddLayout<ZLineLayout>(ZAxis::Horizontal);
    m_statistics = &row.Add<ZStatic>("Statistics", ZCaption(), true);
    m_statistics->minimalClientSize.width = 250;
    m_customStatistics = &row.Add<ZStatic>("CustomStatistics", ZCaption(), true);
    m_customStatistics->SetVisible(false);

    auto& column = AddLayout<ZLineLayout>(ZAxis::Vertical);
    for (auto& [info, bar] : m_lines) {
        info = &column.Add<ZStatic>("info", ZCaption(), true);
        info->captionAlpha = 255;
        info->layoutBorder = {10, 10};
        info->minimalClientSize.height = 40;
        bar = &column.Add<ZProgressBar>("progress", options.minimum, options.maximum);
        bar->layoutBorder = {3, 3};
    }
    ReplaceText(std::move(text), 0);
    SetLineCount(options.lineCount);
    UpdateStatistics();
    m_statisticsTimer.OnTick.AddHandler(this, &ZProgressDialog::UpdateStatistics);
}

void ZProgressDialog::Show()
{
    constexpr int32_t StatisticsIntervalMs = 1000;
    m_statisticsTimer.Start(StatisticsIntervalMs);
    ShowWindow();
    RepaintWindow();
}

void ZProgressDialog::SetLineCount(int32_t count)
{
    m_model.SetLineCount(count);
    const ZLayoutPause pause(*this);
    for (int32_t i = 0; auto [text, bar] : m_lines) {
        const bool isShown = i++ < m_model.GetLineCount();
        text->SetVisible(isShown);
        bar->SetVisible(isShown);
    }
}

void ZProgressDialog::SetProgress(double value, int32_t line, bool force)
{
    CheckCancelled();
    m_model.SetValue(line, value);
    ShowProgress(m_nextValuePaint, force);
}

void ZProgressDialog::AddProgress(double delta, int32_t line, bool force)
{
    SetProgress(m_model.GetLine(line).value + delta, line, force);
}

void ZProgressDialog::SetText(ZCaption text, int32_t line, bool force)
{
    CheckCancelled();
    ReplaceText(std::move(text), line);
    ShowProgress(m_nextTextPaint, force);
}

void ZProgressDialog::SetRange(ZCaption text, double minimum, double maximum, double value, int32_t line, bool force)
{
    CheckCancelled();
    m_model.SetRange(line, {minimum, maximum, value});
    SetText(std::move(text), line, force);
}

void ZProgressDialog::ReplaceText(ZCaption text, int32_t line)
{
    ZStatic& info = *m_lines.at(size_t(line)).text;
    info.SetCaption(std::move(text));
    info.InvalidateMinimalSize();
}

void ZProgressDialog::ShowProgress(TimePoint& nextPaint, bool force)
{
    using namespace std::chrono_literals;
    for (int32_t i = 0; i < m_model.GetLineCount(); ++i) {
        const ZProgressModel::Line& line = m_model.GetLine(i);
        m_lines[size_t(i)].bar->SetRangeAndPosition(line.minimum, line.maximum, m_model.GetPosition(i), force);
    }
    const auto now = ZProgressModel::Clock::now();
    if (!force && now < nextPaint)
        return;
    nextPaint = now + 100ms;
    UpdateStatistics();
    FlushMessagesOfThisWindow();
}

void ZProgressDialog::UpdateStatistics()
{
    if (ZString text = m_model.GetStatistics(); text != m_statistics->GetCaptionMember().GetText())
        m_statistics->SetCaption({std::move(text), ZText_Wrapped});
    if (customStatistics != m_customStatistics->GetCaptionMember().GetText()) {
        m_customStatistics->SetCaption({customStatistics, ZText_Wrapped});
        m_customStatistics->SetVisible(!customStatistics.IsEmpty());
        m_customStatistics->InvalidateMinimalSize();
    }
}

void ZProgressDialog::OnCancel()
{
    if (m_isCancelled || !AskYesNo(this, "Are you sure that you want to cancel the operation?"))
        return;
    m_isCancelled = true;
    m_cancel->SetEnabled(false);
    OnCancelled.ExecuteImmediately({this});
}

bool ZProgressDialog::QueryClose()
{
    if (m_cancel->IsVisible())
        OnCancel();
    return false;
}

void ZProgressDialog::CheckCancelled() const
{
    if (m_isCancelled && throwsWhenCancelled)
        throw ZException("Processing has been cancelled.");
}
