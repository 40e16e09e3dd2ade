#pragma once

#include "station/core/rights/permission.h"
#include "station/editors/objectcard/card_context.h"

#include <functional>

class SettingsWindows;
class StationRuntime;

/// What the configurator does to objects, with the cards, the questions and the rights of the configurator's operator.
/// A command for which that operator has no right does nothing.
class ObjectCommands : private ObjectCardHost {
public:
    ObjectCommands(QWidget& window, StationRuntime& runtime, SettingsWindows& windows, ObjectCardMemory& cardMemory,
                   std::function<void(s_ObjAddr)> showPicture);

    /// The new object starts from the settings of `model`. Returns its address; the null one when none was saved.
    s_ObjAddr Create(s_ObjAddr model);
    /// Returns the address that the object has afterwards.
    s_ObjAddr Edit(s_ObjAddr address);
    void View(s_ObjAddr address);
    void Delete(s_ObjAddr address);

    void EditAll();
    void EditContactIdSignals();
    void ExportAll();
    void Import();

private:
    bool Save(const s_ObjEditRequest& record) override;
    bool HasFireMonitoring() const override;
    void SetLampPanelHidden(bool hidden) override;
    void RequestCoordinates(s_ObjAddr address) override;
    void ShowPicture(s_ObjAddr address) override { m_showPicture(address); }
    void ExportObject(QWidget* parent, s_ObjAddr address) override;

    quint32 Rights() const;
    /// Spares the operator a card whose save would be refused, and says why.
    bool May(Action action) const;
    bool Exists(s_ObjAddr address) const;
    bool Confirm(const QString& question, const QString& title, bool grave = false);
    int RunCard(s_ObjEditRequest& record);
    void AnnounceImport();

    QWidget& m_window;
    StationRuntime& m_runtime;
    SettingsWindows& m_windows;
    ObjectCardMemory& m_cardMemory;
    const std::function<void(s_ObjAddr)> m_showPicture;
};
