#include "receiver/shell/status_lamps.h"

#include "receiver/engine/receiver_status.h"
#include "receiver/settings/settings.h"
#include "receiver/shell/controls.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QLabel>

#include <span>

namespace {

constexpr int kLampHeight = 16;
constexpr int kToolLabelHeight = 24;
constexpr int kShownHostLength = 25;

struct LampColours {
    const char* up;
    const char* down;
};
constexpr LampColours kLampColours{"#8F8", "#F88"};
constexpr LampColours kRelayColours{"#80F080", "#F08080"};

void Light(QLabel& lamp, const QString& text, bool up, const LampColours& colours = kLampColours)
{
    lamp.setText(text);
    SetStyleSheetIfChanged(lamp, QString("QLabel { background-color : %1; }").arg(up ? colours.up : colours.down));
}

QLabel* MakeLamp(const QString& objectName, const QString& toolTip, Qt::Alignment alignment = Qt::AlignCenter)
{
    auto* lamp = MakeNamed<QLabel>(objectName);
    lamp->setTextFormat(Qt::PlainText);
    lamp->setToolTip(toolTip);
    lamp->setAlignment(alignment);
    lamp->setFixedHeight(kLampHeight);
    return lamp;
}

void AddServerLamps(std::span<QLabel*> lamps, const QString& transport, QLayout& layout)
{
    QFont font("Courier New");
    font.setStyleHint(QFont::Monospace);
    font.setPixelSize(12);
    for (int number = 1; auto& lamp : lamps) {
        const QString name = transport + QString::number(number++);
        lamp = MakeLamp("m_status" + name, name, Qt::AlignLeft | Qt::AlignVCenter);
        lamp->setText("...");
        lamp->setFont(font);
        layout.addWidget(lamp);
    }
}

/// Its first character keeps changing for as long as the server's loop turns.
QString ServerText(const QString& transport, int number, const s_device_server_status& server)
{
    const QChar mark = " .:."[static_cast<unsigned>(server.aliveCounter) % 4];
    return QString("%1%2%3:%4").arg(mark).arg(transport).arg(number).arg(server.port);
}

void UpdateTcpLamp(int number, QLabel& lamp, const s_device_server_status& server)
{
    if (!server.running)
        return Light(lamp, QString("?TCP S%1").arg(number), false);
    QString text = ServerText("TCP", number, server) + QString(" (%1)").arg(server.socketCount);
    if (server.unidentifiedCount != 0)
        text += QString(" <?=%1>)").arg(server.unidentifiedCount);
    Light(lamp, text, server.listening);
}

void UpdateUdpLamp(int number, QLabel& lamp, const s_device_server_status& server)
{
    if (!server.running)
        return Light(lamp, QString("?UDP G%1").arg(number), false);
    Light(lamp, ServerText("UDP", number, server), server.listening);
}

QString EndpointText(const QString& name, const QString& host, int port)
{
    return QString("%1 [%2:%3]").arg(name, host.isEmpty() ? "?" : host, QString::number(port));
}

void UpdateRelayLamp(QLabel& lamp, const QString& name, const s_relay_link& link, bool up)
{
    if (link.mode == e_relay_mode::Com) {
        Light(lamp, EndpointText(name, link.com_name, link.com_rate), up, kRelayColours);
    } else if (link.mode == e_relay_mode::Tcp) {
        Light(lamp, EndpointText(name, link.tcp_host.left(kShownHostLength), link.tcp_port), up, kRelayColours);
    } else {
        lamp.setText(".");
        SetStyleSheetIfChanged(lamp, {});
    }
}

QString ObjectCounterText(const s_receiver_status& status)
{
    const QString text = status.stationConnected ? "Количество объектов:\n%1 из %2" : ".Cтатистика:\n%1 объектов из %2";
    const s_object_count& objects = status.stationConnected ? status.stationObjects : status.ownObjects;
    return text.arg(objects.count).arg(objects.capacity);
}

/// With a frame and a caption, the lamp of a relay that is switched off still shows as an unlit lamp.
void AddLinkLamp(QGridLayout& grid, const QString& caption, QLabel* lamp)
{
    const int row = grid.count() / 2;
    lamp->setFrameShape(QFrame::Panel);
    lamp->setFrameShadow(QFrame::Sunken);
    grid.addWidget(new QLabel(caption), row, 0);
    grid.addWidget(lamp, row, 1);
}

QWidget* MakeToolBox()
{
    QLabel* label = MakeLamp("m_statusFX4", "Состояние подключения FendixKyrel-4");
    label->setText(" FendixKyrel-4 ");
    label->setFixedHeight(kToolLabelHeight);

    auto* box = MakeNamed<QFrame>("m_box_FX4");
    box->setFrameShape(QFrame::StyledPanel);
    (new QHBoxLayout(box))->addWidget(label);
    return box;
}

} // namespace

ServerLamps::ServerLamps()
{
    setObjectName("right_status_widget");
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(2);
    AddServerLamps(m_tcp, "TCP", *layout);
    layout->addSpacing(kLampHeight / 2);
    AddServerLamps(m_udp, "UDP", *layout);
    layout->addStretch();
}

void ServerLamps::Show(const s_receiver_status& status)
{
    for (int i = 0; i < kTcpServerCount; ++i)
        UpdateTcpLamp(i + 1, *m_tcp[i], status.tcp[i]);
    for (int i = 0; i < kUdpServerCount; ++i)
        UpdateUdpLamp(i + 1, *m_udp[i], status.udp[i]);
}

LinkLamps::LinkLamps()
    : m_station(MakeLamp("m_statusZorvan", "Статус подключения к Zorvan3+")),
      m_cidRelay(MakeLamp("m_CRetransCID_status", "Передача в стороннее ПО по протоколу ContactID")),
      m_kyr2000Relay(MakeLamp("m_CRetransKYR2000_status", "Передача в стороннее ПО по протоколу ПКП «Кирел-2000»")),
      m_objectCounter(MakeNamed<QLabel>("m_table_and_statistics_ofIPR"))
{
    setObjectName("bottom_status_widget");
    m_objectCounter->setStyleSheet("QLabel { background-color : #88F;\t}");
    m_objectCounter->setToolTip("Количество объектов");
    m_objectCounter->setMargin(6);

    auto* links = new QGridLayout;
    links->setVerticalSpacing(2);
    links->setColumnStretch(1, 1);
    AddLinkLamp(*links, "Zorvan3+", m_station);
    AddLinkLamp(*links, "Contact-ID", m_cidRelay);
    AddLinkLamp(*links, "ПКП «Кирел-2000»", m_kyr2000Relay);

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addLayout(links, 1);
    layout->addWidget(MakeToolBox());
    layout->addWidget(m_objectCounter);
}

void LinkLamps::Show(const s_receiver_status& status, const s_settings& settings)
{
    m_objectCounter->setText(ObjectCounterText(status));
    const QString station = EndpointText("Zorvan3+", settings.station.host, settings.station.port);
    Light(*m_station, station + (status.stationHasOtherKey ? " - у станции другой ключ связи!" : ""),
          status.stationConnected);
    UpdateRelayLamp(*m_cidRelay, "CID:", settings.cidLink, status.cidRelayUp);
    UpdateRelayLamp(*m_kyr2000Relay, "ПКП К2000:", settings.kyr2000Link, status.kyr2000RelayUp);
}
