#pragma once

#include "station/editors/settings/settings_sheet.h"
#include "station/widgets/grids/grid_edit.h"
#include "tests/station/editors/settings/recorded_windows.h"
#include "tests/support/runtime/running_station.h"
#include "tests/support/wait_for.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"

#include <QTabWidget>

#include <gmock/gmock.h>

/// A running server whose configurator the emergency chief has opened.
class SettingsSheet : public testing::Test {
protected:
    using Mode = CProp_ertiesTabDialog::Mode;

    SettingsSheet()
    {
        station.Start();
        state.m_configuratorOperator = state.m_curOperator;
    }

    /// Opens the sheet anew.
    void OpenSheet(Mode mode = Mode::AllSettings)
    {
        sheet = std::make_unique<CProp_ertiesTabDialog>(nullptr, station.runtime, windows, mode);
        ShowWindow(*sheet);
    }

    QTabWidget& Tabs() const { return Find<QTabWidget>(*sheet, "tabs"); }

    /// Turns to a page of the open sheet, or of a new one.
    QWidget& Page(const QString& name)
    {
        if (!sheet)
            OpenSheet();
        QWidget& page = Find(*sheet, name);
        Tabs().setCurrentWidget(&page);
        return page;
    }

    /// Answers the next dialog: types into its fields and presses OK.
    void WillEnter(const std::map<QString, QString>& fields)
    {
        script.Dialog([fields](QWidget& entry) {
            for (const auto& [name, text] : fields)
                Type(entry, name, text);
            Click(entry, "ok");
        });
    }

    /// What the next start would read.
    static s_ProgramSettings StoredSettings()
    {
        s_ProgramSettings stored;
        EXPECT_TRUE(stored.SaveLoadJson(false));
        return stored;
    }

    /// Makes the database refuse every change of the table.
    void BreakTable(const QString& table)
    {
        station.db.Execute(QString("create exception NO_%1 'refused'").arg(table));
        station.db.Execute(
            QString("create trigger BREAK_%1 for %1 before insert or update as begin exception NO_%1; end").arg(table));
    }

    RunningStation station{{.fireMonitoring = true, .modemTimeoutScale = 10}};
    StationState& state = station.state;
    s_ProgramSettings& settings = state.m_settings;
    ReferenceData& data = station.data;
    RecordedWindows windows;
    std::unique_ptr<CProp_ertiesTabDialog> sheet;
    ModalScript script;
};

inline CGridEditVyx& GridOf(const QWidget& page, const QString& name = "grid")
{
    return Find<CGridEditVyx>(page, name);
}

inline bool IsEnabled(const QWidget& page, const QString& name)
{
    return Find(page, name).isEnabled();
}

/// Another workstation's view of the reference tables.
struct SecondWorkstation {
    SecondWorkstation();
    /// What its next poll does.
    const ReferenceData& Follow();

    StationState state;
    ReferenceData data;
    ScriptedOperator ui;
};
