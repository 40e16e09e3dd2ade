#include "station/editors/tools/statistics_dialog.h"

#include "platform/system_info.h"
#include "station/core/settings/program_settings.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/events/journal/journal.h"
#include "station/widgets/controls/color_bar.h"

#include <QPlainTextEdit>

namespace {

constexpr auto kRefreshPeriod = 500ms;
constexpr QSize kSize(600, 460);
constexpr quint64 kMegabyte = 1024 * 1024;
constexpr quint32 kFull = 100;

/// 0 of a whole that is 0, as the swap space often is.
quint32 Percent(quint64 share, quint64 whole)
{
    return whole == 0 ? 0 : quint32(std::min(share, whole) * kFull / whole);
}

QString PercentText(quint64 share, quint64 whole)
{
    return QString::number(Percent(share, whole)) + '%';
}

CColorProBarVyx* MakeBar(const QString& name, const QColor& color)
{
    auto* bar = new CColorProBarVyx;
    bar->setObjectName(name);
    bar->SetColour(color);
    bar->SetMax(kFull);
    return bar;
}

} // namespace

CMemoStatsDlg::CMemoStatsDlg(QWidget* parent, const Journal& journal, const s_ProgramSettings& settings,
                             const s_comport_shared& panelPort, std::function<LoaderFill()> loaderFill,
                             std::function<void()> showLogs)
    : FormDialog(parent, "statistics", "Информация об использовании памяти и другая статистика"), m_events(journal),
      m_settings(settings), m_panelPort(panelPort), m_loaderFill(std::move(loaderFill)),
      m_panelSilence(MakeBar("panelSilence", {255, 50, 50})),
      m_systemSilence(MakeBar("systemSilence", {255, 100, 100})), m_refresh(*this, kRefreshPeriod, [this] {
          ShowFills();
          ShowPanelPort();
      })
{
    Add(FormRows({{"ОЗУ:", InRow({m_memory, Stretch{}, m_memoryLoad})},
                  {"Файл подкачки:", InRow({Stretch{}, m_swapLoad})},
                  {"Ватчер:", InRow({m_journal, Stretch{}, m_journalLoad})},
                  {"Лоадер:", InRow({m_loader, Stretch{}, m_loaderLoad})},
                  {"Пропадание ВПУ:", m_panelSilence},
                  {"Проп.эфира:", m_systemSilence}}));
    Add("приём с коммуникационного порта:");
    Add(m_port, 1);
    Add(InRow({Stretch{}, MakeButton("logs", "Показать окно отладочных логов", [this, showLogs = std::move(showLogs)] {
                   hide();
                   showLogs();
               })}));
    resize(kSize);
}

void CMemoStatsDlg::ShowFills()
{
    const platform::MemoryStatus memory = platform::ReadMemoryStatus();
    m_memory->setText(QString("%1 МБ").arg(memory.physicalTotal / kMegabyte));
    m_memoryLoad->setText(PercentText(memory.physicalTotal - memory.physicalAvailable, memory.physicalTotal));
    m_swapLoad->setText(PercentText(memory.swapTotal - memory.swapAvailable, memory.swapTotal));

    const JournalRowArray& rows = m_events.Rows();
    m_journal->setText(QString("%1 строк").arg(rows.MaxCount()));
    m_journalLoad->setText(PercentText(rows.TotalCount(), rows.MaxCount()));

    const LoaderFill loader = m_loaderFill();
    m_loader->setText(QString("%1 строк из %2").arg(loader.lines).arg(loader.capacity));
    m_loaderLoad->setText(PercentText(loader.lines, loader.capacity));
}

void CMemoStatsDlg::ShowPanelPort()
{
    m_panelSilence->SetPos(Percent(m_panelPort.silentTicks, m_settings.m_wVPUlost_whenSayFirstTO));
    m_systemSilence->SetPos(m_settings.m_bCounterOfEfirIsOn
                                ? Percent(m_panelPort.ticksSinceActivity, m_settings.m_wCounterOfEfirTriggerValue)
                                : 0);

    if (const QString text = m_panelPort.PortStatusLong().remove('\r'); text != m_port->toPlainText())
        m_port->setPlainText(text);
}
