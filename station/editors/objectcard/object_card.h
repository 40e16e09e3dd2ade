#pragma once

#include "platform/time/timer.h"
#include "station/editors/objectcard/card_context.h"
#include "station/editors/objectcard/card_fields.h"
#include "station/editors/objectcard/card_rules.h"
#include "station/objects/reference/device_types.h"
#include "station/widgets/form_dialog.h"

class CardPage;
class IntervalsPanel;
class QTabWidget;
class ZoneButtons;

/// The card on which an object is added, edited or viewed. It works on the record alone, which its host saves:
///
///     s_ObjEditRequest record(data.m_Objects, address, address, ObjectCardMode::Edit, rights);
///     const int result = CObjectEditorDialog(this, context, record).exec();
///
/// Unless the result is `Cancelled`, the host has saved the record; after `Applied` it opens a card on it again.
class CObjectEditorDialog : public FormDialog {
    Q_OBJECT

public:
    enum Outcome { Cancelled = 2, Applied = 4, AppliedAndClosed = 6 };

    CObjectEditorDialog(QWidget* parent, const ObjectCardContext& context, s_ObjEditRequest& record);

    /// First tells the operator what is wrong with the object. Returns an `Outcome`.
    int exec() override;
    /// Asks before it drops what has been typed, the lists' entries included.
    void reject() override;

private:
    // object_card.cpp: the controls.
    QGroupBox* MakeIdentityGroup();
    QGroupBox* MakeSupervisionGroup();
    QGroupBox* MakeZoneGroup();
    QTabWidget* MakeTabs();
    QGroupBox* MakeListGroup();
    QGroupBox* MakePlaceGroup();
    QLayout* MakeClosingButtons();
    QPushButton* MakeHelpButton(const QString& name, const QString& text);
    void FillTypeLists();
    void Lock(const std::vector<QWidget*>& groups);
    void EnableListButtons();
    void OnDeviceTypeChosen();
    void ShowLiveData();

    // object_card_store.cpp
    void Finish(Outcome outcome);
    /// Changes the record only when everything is accepted.
    bool CheckAndSaveToBase();
    CardCheck CheckIdentity() const;
    CardCheck StoreControls(s_ObjEditRequest& draft) const;
    /// What would be stored; nothing where that would be refused.
    std::optional<std::pair<ObjectConfig, ObjectIntervals>> Typed() const;
    bool ConfirmRenumbering(s_ObjAddr address);
    bool ShowRefusal(const CardRefusal& refusal);

    // object_card_commands.cpp
    void OpenList(ObjectList list);
    void ShowPicture();
    void AttachPicture();

    const CZV3ObjectsList& Objects() const;
    /// A record without zones when nothing is selected or the type has gone.
    s_DeviceTypeItem SelectedDevice() const;
    bool MayEditZones() const;
    /// Nothing while the number or the partition is out of range.
    std::optional<s_ObjAddr> TypedAddress() const;

    static constexpr int kTextLength = 100;

    const ObjectCardContext m_context;
    s_ObjEditRequest& m_record;
    const Status m_opening;
    const bool m_editable;
    QStringList m_openingNotes;
    bool m_deviceTypeChanged = false;
    std::optional<std::pair<ObjectConfig, ObjectIntervals>> m_typedAtOpening;
    quint32 m_zonesOffAtOpening = 0;

    OptionBoxes m_options;
    NumberField* m_number;
    NumberField* m_partition;
    QCheckBox* m_connected;
    QLineEdit* m_name;
    QLineEdit* m_address;
    QComboBox* m_importance;
    QComboBox* m_deviceType;
    QCheckBox* m_jSeries;
    QComboBox* m_objectType;
    NumberField* m_group;
    IntervalsPanel* m_intervals;
    ZoneButtons* m_zones;
    QLineEdit* m_entryZones;
    QLineEdit* m_commonZones;
    QLineEdit* m_joinedObjects;
    QTabWidget* m_tabs;
    std::vector<CardPage*> m_pages;
    std::map<ObjectList, QPushButton*> m_listButtons;
    QLabel* m_coordinates;
    platform::Timer m_liveData{[this] { ShowLiveData(); }};
};
