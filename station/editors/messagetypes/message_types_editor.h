#pragma once

#include "platform/result.h"
#include "station/objects/reference/reference_items.h"
#include "station/widgets/form_dialog.h"

class CGridEditVyx;
class Database;
class ReferenceData;
class SoundPlayer;
class StationState;

/// "Редактор сообщений": the text, colour, acknowledgement and sound of the devices' messages. Every change goes to
/// the database at once; the opener repaints the journal afterwards.
class CEditWatcherMess_Dialog : public FormDialog {
public:
    CEditWatcherMess_Dialog(QWidget* parent, StationState& state, ReferenceData& data, SoundPlayer& sounds);

private:
    void MakeMenu();
    void FillGrid();
    std::optional<s_MessTypeItem> CurrentType() const;
    /// Runs the change when it is permitted, tells the operator when it fails, and shows the result.
    void Change(const std::function<Status(Database&)>& change);

    void EditType();
    void ResetType();
    void ResetAllTypes();
    void Export();
    void Import();

    StationState& m_state;
    ReferenceData& m_data;
    SoundPlayer& m_sounds;
    CGridEditVyx* m_grid;
};
