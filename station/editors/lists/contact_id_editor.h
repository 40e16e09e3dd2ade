#pragma once

#include "station/editors/lists/list_editor.h"
#include "station/objects/storage/contact_id_storage.h"

class QListWidget;
class StationState;

/// The signals of the Contact ID device types from `firstType` to `lastType`. Unlike an object's lists, every change
/// goes to the database at once.
class CEditListDlg_POINTID_ALT : public ListEditorDialog {
    Q_OBJECT

public:
    /// The opener keeps `currentType`, so that the editor comes back on the type used last.
    CEditListDlg_POINTID_ALT(QWidget* parent, StationState& state, ReferenceData& data, quint16 firstType,
                             quint16 lastType, quint16& currentType);

private:
    void keyPressEvent(QKeyEvent* event) override;

    void AddMenus();
    bool IsListed(quint16 type) const;
    std::optional<s_DeviceTypeItem> CurrentDevice() const;
    std::optional<s_CidCode> CurrentKey() const;
    void FillTypes();
    void FillSignals();

    /// Runs the change when it is permitted, tells the operator when it fails, and shows the result.
    bool Change(const std::function<Status(Database&)>& change, const QString& failure);

    void NewEntry() override;
    void EditEntry() override;
    void DeleteEntry() override;
    void SaveSignal(const s_EventCodeEntry& signal);

    /// The current type when it is one of the user's own; otherwise shows the refusal.
    std::optional<s_DeviceTypeItem> CurrentUserDevice(const QString& refusal);
    void EditDevice();
    void DeleteDevice();
    void SaveDeviceToFile();
    void AddDeviceFromFile(DeviceFileFormat format);
    std::optional<QString> AskUniqueName(QString name);

    StationState& m_state;
    ReferenceData& m_tables;
    const quint16 m_firstType;
    const quint16 m_lastType;
    quint16& m_currentType;
    QListWidget* m_types;
};
