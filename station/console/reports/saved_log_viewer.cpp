#include "station/console/reports/saved_log_viewer.h"

#include "station/console/journal/journal_models.h"
#include "station/console/reports/report_dialog.h"
#include "station/database/station_state.h"
#include "station/editors/journals/saved_journal_choice.h"
#include "station/events/archive/saved_journal_loading.h"
#include "station/resources/icons.h"
#include "station/widgets/window_layout.h"

namespace {

constexpr auto kPlacementKey = R"(SLVD\WPM)";
constexpr auto kGridKey = R"(SLVD\Grid)";
constexpr QSize kFirstSize(1200, 600);
constexpr int kMargin = 4;

} // namespace

CSavedLogViewDialog::CSavedLogViewDialog(QWidget* parent, const StationState& state, const ReferenceData& data,
                                         OperatorInterface& ui, ReportLauncher& reports)
    : FormDialog(parent, "savedJournal", {}), m_state(state), m_ui(ui), m_grid(new QtLikeQAbstractItemView),
      m_model(new CSavedLogGridModel(m_rows, state, data))
{
    setWindowIcon(DrawIcon(Icon::Archive));
    setWindowFlag(Qt::WindowMinMaxButtonsHint);
    layout()->setContentsMargins(kMargin, kMargin, kMargin, kMargin);
    m_number->setToolTip("Номер объекта");
    m_partition->setToolTip("Раздел");
    m_number->setMaxLength(5);
    m_partition->setMaxLength(2);
    m_grid->setObjectName("grid");
    m_grid->setModel(m_model);
    m_commands->setLayout(InRow(
        {MakeWaitingButton("load", "Загрузить файл журнала (*.ws)", [this] { OnLoad(); }),
         MakeWaitingButton("report", "Гибкий отчёт", [this, &reports] { reports.FlexReport_RunDialog(this, m_rows); }),
         MakeButton("sort", "Сортировать по номеру --->", [this] { OnSortByObject(); }), m_number, m_partition,
         MakeButton("unsort", "Несорт.", [this] { m_rows.SetFilter({}); }), Stretch{}}));
    m_commands->layout()->setContentsMargins({});
    Add(m_commands);
    Add(m_grid, 1);

    if (!RestoreGridLayout(kGridKey, *m_grid))
        m_model->FitColumns();
    if (!RestoreWindowPlacement(kPlacementKey, *this))
        resize(kFirstSize);
    connect(&m_rows, &JournalRowSource::RowsReset, this, &CSavedLogViewDialog::ShowCaption);
    ShowCaption();
}

CSavedLogViewDialog::~CSavedLogViewDialog()
{
    SaveWindowPlacement(kPlacementKey, *this);
    SaveGridLayout(kGridKey, *m_grid);
    delete m_grid; // Before the rows that it shows.
}

void CSavedLogViewDialog::done(int result)
{
    m_closed.request_stop();
    for (QDialog* dialog : findChildren<QDialog*>())
        dialog->reject();
    FormDialog::done(result);
    if (!m_inCommand)
        deleteLater();
}

QPushButton* CSavedLogViewDialog::MakeWaitingButton(const QString& name, const QString& caption,
                                                    std::function<void()> command)
{
    return MakeButton(name, caption, [this, command = std::move(command)] {
        m_inCommand = true;
        command();
        m_inCommand = false;
        if (m_closed.stop_requested())
            deleteLater();
    });
}

void CSavedLogViewDialog::OnLoad()
{
    // Only the server writes journals into the log folder; a client finds them wherever they were copied.
    const auto path = ChooseSavedJournal(this, m_state.IsClient());
    if (!path)
        return;
    setCursor(Qt::WaitCursor);
    m_commands->setEnabled(false);
    LoadSavedJournal(*path, m_rows, m_ui, m_closed.get_token());
    m_commands->setEnabled(true);
    unsetCursor();
    m_grid->setTopRow(0);
    raise();
}

void CSavedLogViewDialog::OnSortByObject()
{
    s_ObjAddr object{static_cast<quint16>(m_number->Clamped()), static_cast<quint8>(m_partition->Clamped())};
    // The journal shows an object of partition 1 as its number alone, and so people type it.
    if (object.NOMER != 0 && object.RAZDEL == 0)
        object.RAZDEL = 1;
    m_rows.SetFilterObject(object, true);
}

void CSavedLogViewDialog::ShowCaption()
{
    setWindowTitle(QString("Просмотр сохранённого журнала. (Загружено записей: %1 )").arg(m_rows.Count()));
}
