#pragma once

#include "platform/time/timer.h"
#include "station/core/settings/program_settings.h"
#include "station/devices/panelport/comport_shared.h"
#include "station/widgets/form_kit.h"

class StationRuntime;

/// The port of the station's control panel. Its kind, name and speed are stored as soon as they are chosen.
class PanelPortBox : public QGroupBox {
public:
    /// `store` makes changed settings the live ones, if it can save them.
    PanelPortBox(StationRuntime& runtime, std::function<void(const s_ProgramSettings&)> store);

private:
    QLayout* MakeKindButtons();
    bool IsServer() const;
    void Change(QString s_ProgramSettings::*member, const QString& value);
    void ShowChoice();
    void ShowStatus();

    void ChoosePort();
    void ChooseSpeed();
    void SetPanelClock();
    void OpenProgrammer();

    StationRuntime& m_runtime;
    const s_ProgramSettings& m_settings;
    const std::function<void(const s_ProgramSettings&)> m_store;

    std::map<e_comport, QRadioButton*> m_kinds;
    QPushButton* m_choosePort = MakeButton("choosePort", "Выбор номера COM порта", [this] { ChoosePort(); });
    QComboBox* m_speed = MakeCombo("portSpeed");
    QPushButton* m_programmer = MakeButton("programmer", "Открыть программатор", [this] { OpenProgrammer(); });
    QPlainTextEdit* m_status = MakeTextBox("portStatus");
    platform::Timer m_statusTimer{[this] { ShowStatus(); }};
};
