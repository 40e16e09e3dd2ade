#pragma once

#include "receiver/devices/device_sessions.h"

#include <QAbstractTableModel>

class QTableView;
class ReceiverEngine;

/// The devices that hold a TCP connection. It sets up the view that owns it, and follows the engine while that is seen.
class CDevicesConnTCP_Model : public QAbstractTableModel {
public:
    CDevicesConnTCP_Model(QTableView& view, const ReceiverEngine& engine);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void RefreshAll();

    const ReceiverEngine& m_engine;
    std::vector<s_session_entry> m_devices; ///< Row 0 is the last.
};
