#include "receiver/shell/devices_model.h"

#include "receiver/devices/session_forms.h"
#include "receiver/engine/receiver_engine.h"
#include "receiver/shell/controls.h"

#include <QEvent>
#include <QTableView>

namespace {

using Device = const s_session_entry&;

struct Column {
    const char* title;
    int width;
    QVariant (*content)(Device);
};

constexpr Column kColumns[] = {
    {"Объект", 55, [](Device d) { return QVariant(d.m_ident.address.n); }},
    {"Раздел (старый)", 55, [](Device d) { return QVariant(d.m_ident.address.p); }},
    {"Группа", 55, [](Device d) { return QVariant(d.m_ident.address.gr); }},
    {"Район", 55, [](Device d) { return QVariant(d.m_ident.address.d); }},
    {"IMEI/MAC", 125, [](Device d) { return QVariant(quint64{d.m_ident.IMEIorMAC}); }},
    {"описание рабочего сокета", 300, [](Device d) { return QVariant(Session_WorkingSocketText(d)); }},
    {"рабочий сокет", 100, [](Device d) { return QVariant(Session_WorkingSocketUidText(d)); }},
    {"список всех сокетов", 150, [](Device d) { return QVariant(Session_SocketUidsText(d)); }},
};

} // namespace

CDevicesConnTCP_Model::CDevicesConnTCP_Model(QTableView& view, const ReceiverEngine& engine)
    : QAbstractTableModel(&view), m_engine(engine)
{
    view.setModel(this);
    SetUpTable(view);
    for (int column = 0; const Column& description : kColumns)
        SetColumnWidth(view, column++, description.width);

    view.installEventFilter(this);
    connect(&engine, &ReceiverEngine::DevicesChanged, this, [this, &view] {
        if (view.isVisible())
            RefreshAll();
    });
}

int CDevicesConnTCP_Model::rowCount(const QModelIndex&) const
{
    return static_cast<int>(m_devices.size());
}

int CDevicesConnTCP_Model::columnCount(const QModelIndex&) const
{
    return std::size(kColumns);
}

QVariant CDevicesConnTCP_Model::data(const QModelIndex& index, int role) const
{
    if (role != Qt::DisplayRole || !index.isValid() || index.row() >= rowCount())
        return {};
    return kColumns[index.column()].content(m_devices.rbegin()[index.row()]);
}

QVariant CDevicesConnTCP_Model::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role != Qt::DisplayRole || orientation != Qt::Horizontal || section < 0 || section >= columnCount())
        return {};
    return kColumns[section].title;
}

bool CDevicesConnTCP_Model::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Show)
        RefreshAll();
    return false;
}

/// A reset costs the operator the selection, so it is kept for when devices have come or gone.
void CDevicesConnTCP_Model::RefreshAll()
{
    const std::vector<s_session_entry>& fresh = m_engine.Devices();
    if (!std::ranges::equal(m_devices, fresh, {}, &s_session_entry::m_ident, &s_session_entry::m_ident)) {
        beginResetModel();
        m_devices = fresh;
        endResetModel();
    } else if (!fresh.empty()) {
        m_devices = fresh;
        emit dataChanged(index(0, 0), index(rowCount() - 1, columnCount() - 1));
    }
}
