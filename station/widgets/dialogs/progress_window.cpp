#include "station/widgets/dialogs/progress_window.h"

#include "platform/time/clock.h"
#include "station/widgets/form_kit.h"

#include <QApplication>
#include <QCloseEvent>
#include <QProgressBar>
#include <QScreen>

namespace {

constexpr int kProgressWidth = 500;
constexpr int kBannerMargin = 24;

void ShowCentred(QWidget* window)
{
    const QWidget* parent = window->parentWidget();
    const QRect area = parent && parent->isVisible() ? parent->window()->frameGeometry() : window->screen()->geometry();
    window->adjustSize();
    window->move(area.center() - window->rect().center());
    window->show();
}

} // namespace

class CProgressDialogWidget::Window : public QWidget {
public:
    Window(QWidget* parent, std::function<void()> onStop)
        : QWidget(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
          m_stop(MakeButton("stop", "Остановить", std::move(onStop)))
    {
        setObjectName("progress");
        setMinimumWidth(kProgressWidth);
        m_bar->setObjectName("percent");
        m_bar->setRange(0, 100);
        m_caption->setWordWrap(true);
        setLayout(InColumn({m_caption, m_bar, m_stop}));
    }

    void Display(const s_ProgressDialogParams& params)
    {
        setWindowTitle(params.caption);
        m_caption->setText(params.caption);
        m_bar->setValue(params.percent);
        m_stop->setEnabled(params.stopEnabled);
        // No window grows by itself for a caption that is broken into more lines.
        if (isVisible())
            resize(width(), layout()->totalHeightForWidth(width()));
    }

private:
    void closeEvent(QCloseEvent* event) override { event->setAccepted(!event->spontaneous()); }

    QLabel* m_caption = MakeLabel("caption");
    QProgressBar* m_bar = new QProgressBar;
    QPushButton* m_stop;
};

CProgressDialogWidget::CProgressDialogWidget(QWidget* parent, const s_ProgressDialogParams& params,
                                             std::function<bool()> stopAll)
    : m_parent(parent), m_params(params), m_stopAll(std::move(stopAll)),
      m_showAt(platform::MonotonicNow() + params.delay)
{
}

CProgressDialogWidget::~CProgressDialogWidget()
{
    delete m_window;
}

void CProgressDialogWidget::SetText(const QString& caption)
{
    m_params.caption = caption;
    Refresh();
}

void CProgressDialogWidget::SetPercent(int percent)
{
    m_params.percent = std::clamp(percent, 0, 100);
    PumpAndIsStopped();
}

void CProgressDialogWidget::EnableStop(bool enabled)
{
    m_params.stopEnabled = enabled;
    Refresh();
}

bool CProgressDialogWidget::PumpAndIsStopped()
{
    Refresh();
    // Until the window guards its parent, clicks wait: they could start the same operation a second time.
    const bool shown = m_window && m_window->isVisible();
    QApplication::processEvents(shown ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    return m_stopped || (m_params.stopEnabled && m_stopAll && m_stopAll());
}

void CProgressDialogWidget::Show(bool visible)
{
    m_hidden = !visible;
    if (visible)
        m_showAt = platform::MonotonicNow();
    Refresh();
}

void CProgressDialogWidget::Refresh()
{
    const bool wanted = !m_hidden && platform::MonotonicNow() >= m_showAt;
    if (wanted && !m_window)
        MakeWindow();
    if (!m_window)
        return;
    m_window->Display(m_params);
    if (!wanted)
        m_window->hide();
    else if (!m_window->isVisible())
        ShowCentred(m_window);
}

void CProgressDialogWidget::MakeWindow()
{
    m_window = new Window(m_parent, [this] { m_stopped = true; });
    m_window->setWindowModality(m_params.disableParent ? Qt::WindowModal : Qt::NonModal);
}

void CProgressDialogWidget::GuardParent(bool guarded)
{
    // The modality of a window that is on the screen cannot be changed.
    if (std::exchange(m_params.disableParent, guarded) != guarded)
        delete m_window;
    Refresh();
}

CBannerDialog::CBannerDialog(QWidget* parent, const QString& text)
{
    auto* label = MakeLabel("banner", text.trimmed());
    label->setParent(parent, Qt::Dialog | Qt::FramelessWindowHint);
    label->setAttribute(Qt::WA_ShowWithoutActivating);
    label->setFrameShape(QFrame::Box);
    label->setAlignment(Qt::AlignCenter);
    label->setMargin(kBannerMargin);
    m_window = label;
    ShowCentred(label);
    // The work that follows may not return to the event loop for a while.
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

CBannerDialog::~CBannerDialog()
{
    delete m_window;
}
