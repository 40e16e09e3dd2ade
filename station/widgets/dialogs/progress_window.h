#pragma once

#include "station/core/operator_interface.h"

#include <QPointer>
#include <QWidget>

/// The progress window of one long operation. It appears at the first call after its delay, so quick work shows
/// nothing, and it may safely outlive its parent.
class CProgressDialogWidget : public Progress {
public:
    /// Once `stopAll` answers true, the stop button counts as pressed whenever it is enabled.
    CProgressDialogWidget(QWidget* parent, const s_ProgressDialogParams& params, std::function<bool()> stopAll = {});
    ~CProgressDialogWidget() override;
    Q_DISABLE_COPY_MOVE(CProgressDialogWidget)

    void SetText(const QString& caption) override;
    void SetPercent(int percent) override;
    int GetPos() const override { return m_params.percent; }
    void EnableStop(bool enabled) override;
    void ResetStop() override { m_stopped = false; }
    bool PumpAndIsStopped() override;
    void Show(bool visible) override;

    /// Whether the parent takes clicks and keys while this window is shown.
    void DisableParent() { GuardParent(true); }
    void RestoreParent() { GuardParent(false); }

private:
    class Window;

    void Refresh();
    void MakeWindow();
    void GuardParent(bool guarded);

    QPointer<QWidget> m_parent;
    QPointer<Window> m_window;
    s_ProgressDialogParams m_params;
    std::function<bool()> m_stopAll;
    std::chrono::milliseconds m_showAt;
    bool m_hidden = false;
    bool m_stopped = false;
};

/// A framed text over its parent for as long as this object lives.
class CBannerDialog : public Banner {
public:
    CBannerDialog(QWidget* parent, const QString& text);
    ~CBannerDialog() override;
    Q_DISABLE_COPY_MOVE(CBannerDialog)

private:
    QPointer<QWidget> m_window;
};
