#pragma once

#include "station/core/operator_interface.h"

#include <QMap>
#include <QObject>
#include <QPointer>

class QMessageBox;
class QWidget;

/// Talks to the operator through real windows. Lives on the GUI thread.
class WindowOperator : public QObject, public OperatorInterface {
public:
    explicit WindowOperator(QWidget* owner = nullptr);
    ~WindowOperator() override;

    /// The window over which boxes open while no modal dialog is up.
    void SetOwner(QWidget* owner);

    /// The program is leaving: from now on every operation that the operator could stop is stopped.
    void StopWaiting() { m_leaving = true; }

    /// A notice that is still on the screen is not shown a second time, but comes to the front.
    void Notify(const Notice& notice) override;
    Answer Ask(const Question& question) override;
    std::unique_ptr<Progress> StartProgress(const s_ProgressDialogParams& params) override;
    std::unique_ptr<Banner> ShowBanner(const QString& text) override;

private:
    void ShowNotice(const Notice& notice);
    QWidget* FrontWindow() const;

    QPointer<QWidget> m_owner;
    bool m_leaving = false;
    QMap<std::pair<QString, QString>, QPointer<QMessageBox>> m_openNotices; ///< by caption and text
};
