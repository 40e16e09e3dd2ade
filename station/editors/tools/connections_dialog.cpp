#include "station/editors/tools/connections_dialog.h"

#include "station/widgets/colors.h"
#include "station/widgets/look.h"
#include "station/widgets/window_layout.h"

#include <QPainter>
#include <QScrollArea>

namespace {

constexpr auto kPlacementKey = R"(NetSpy\WPM)";
constexpr auto kRefreshPeriod = 300ms;
constexpr QSize kFirstSize(760, 360);

constexpr int kLineHeight = 13;
constexpr int kRowHeight = 3 * kLineHeight + 3;
constexpr int kLampWidth = 15;
constexpr int kNumberWidth = 50;
constexpr int kNumberFontPixels = 31;
constexpr int kTextFontPixels = 11;

void PaintRow(QPainter& painter, const ConnectionRow& row, int top, int width)
{
    const ConnectionState& connection = row.connection;
    int left = 0;
    for (const TrafficDirection direction : {TrafficDirection::Received, TrafficDirection::Sent}) {
        painter.fillRect(left, top, kLampWidth - 1, kRowHeight - 2, ColorFromValue(connection.RateToColour(direction)));
        left += kLampWidth;
    }

    painter.setFont(MonoFont(kNumberFontPixels, QFont::Bold));
    painter.setPen(Qt::darkGreen);
    painter.drawText(left, top, kNumberWidth, kRowHeight, Qt::AlignCenter, row.workstationText);
    left += kNumberWidth;

    painter.setFont(MonoFont(kTextFontPixels));
    painter.setPen(Qt::black);
    for (const QString& line : {connection.ConnectionText(), connection.TrafficText() + ' ' + connection.TimerText(),
                                row.authorisationText}) {
        painter.drawText(left, top, width - left, kLineHeight, Qt::AlignVCenter | Qt::TextSingleLine, line);
        top += kLineHeight;
    }
}

} // namespace

void CInOutIndicatorWidgetNew::SetRows(std::vector<ConnectionRow> rows)
{
    m_rows = std::move(rows);
    setMinimumHeight(int(m_rows.size()) * kRowHeight);
    update();
}

void CInOutIndicatorWidgetNew::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    for (int top = 0; const ConnectionRow& row : m_rows) {
        PaintRow(painter, row, top, width());
        top += kRowHeight;
    }
}

CNetSpyDialog::CNetSpyDialog(QWidget* parent, RowSource source)
    : FormDialog(parent, "netSpy", "Сетевые подключения"), m_source(std::move(source)),
      m_table(new CInOutIndicatorWidgetNew), m_refresh(*this, kRefreshPeriod, [this] { Refresh(); })
{
    Add(InRow({MakeChoice(ConnectionChoice::Authorised, "authorised", "Авторизованные"),
               MakeChoice(ConnectionChoice::Pending, "pending", "Ждущие авторизации"),
               MakeChoice(ConnectionChoice::All, "all", "Все"), Stretch{}}));
    m_table->setObjectName("connections");
    auto* area = new QScrollArea;
    area->setWidgetResizable(true);
    area->setWidget(m_table);
    Add(area, 1);
    if (!RestoreWindowPlacement(kPlacementKey, *this))
        resize(kFirstSize);
}

CNetSpyDialog::~CNetSpyDialog()
{
    SaveWindowPlacement(kPlacementKey, *this);
}

QRadioButton* CNetSpyDialog::MakeChoice(ConnectionChoice choice, const QString& name, const QString& caption)
{
    QRadioButton* button = MakeRadio(name, caption, choice == m_choice);
    connect(button, &QRadioButton::clicked, this, [this, choice] {
        m_choice = choice;
        Refresh();
    });
    return button;
}

void CNetSpyDialog::Refresh()
{
    m_table->SetRows(m_source(m_choice));
}
