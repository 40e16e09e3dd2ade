#include "station/console/loader/loader_dialog.h"

#include "station/console/loader/levels_dialog.h"
#include "station/console/loader/loader_model.h"
#include "station/widgets/look.h"
#include "station/widgets/window_layout.h"

#include <QCoreApplication>
#include <QKeyEvent>

namespace {

constexpr auto kPlacementKey = R"(Loader\WPM)";
constexpr auto kGridKey = R"(Loader\Grid)";
// Lines come in bursts, and each refresh costs the grid a pass over all of them.
constexpr auto kRefreshDelay = 400ms;
constexpr auto kBlinkPeriod = 500ms;
constexpr QSize kFirstSize(1270, 480);
constexpr QRgb kWindowColor = 0x78F4B8;
constexpr QRgb kGridColor = 0xFDFFFD;
constexpr QRgb kBlinkGreen = 0x32FF32;
constexpr int kRowHeight = 17;
constexpr int kFontPixels = 13;
constexpr int kControlsWidth = 230;
constexpr int kTallButton = 42;

void SetColor(QWidget& widget, QPalette::ColorRole role, const QColor& color)
{
    QPalette palette = widget.palette();
    palette.setColor(role, color);
    widget.setPalette(palette);
}

} // namespace

CLoaderDialog::CLoaderDialog(QWidget* parent)
    : QDialog(parent), m_refreshTimer([this] { ShowNewLines(); }), m_blinkTimer([this] { Blink(); })
{
    setObjectName("loader");
    setWindowTitle("Loader");
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    setAttribute(Qt::WA_QuitOnClose, false);
    SetColor(*this, QPalette::Window, kWindowColor);

    SetUpGrid();
    auto* row = new QHBoxLayout(this);
    row->addWidget(m_grid, 1);
    row->addLayout(MakeControls());
    SetObjectFields({1, 1});
    ApplyFilter({});

    resize(kFirstSize);
    RestoreWindowPlacement(kPlacementKey, *this);
    m_blinkTimer.StartOnBeat(kBlinkPeriod);
}

CLoaderDialog::~CLoaderDialog()
{
    SaveWindowPlacement(kPlacementKey, *this);
    SaveGridLayout(kGridKey, *m_grid);
    // The grid must not outlive the lines.
    delete m_grid;
}

void CLoaderDialog::SetUpGrid()
{
    m_model = new CLoaderGridModel(m_lines, [this](const QModelIndex& index) { SwitchFilterByCell(index); });
    m_grid = new QtLikeQAbstractItemView(this);
    m_grid->setObjectName("grid");
    m_grid->setBackgroundColor(kGridColor);
    m_grid->setModel(m_model);
    m_grid->setRowHeight(kRowHeight);
    const bool restored = RestoreGridLayout(kGridKey, *m_grid);
    m_grid->setLogFont(MonoFont(kFontPixels));
    if (!restored)
        m_model->FitColumns();
}

QLayout* CLoaderDialog::MakeControls()
{
    m_top = MakeButton("top", "верх", [this] { GoToNewest(); });
    m_top->setFixedWidth(kControlsWidth);
    m_repeatFilter = MakeButton("repeatFilter", {}, [this] { SetRepeatFilter(!m_lines.Filter().hideRepeats); });
    m_objectFilter = MakeButton("objectFilter", {}, [this] { SetObjectFilter(!m_lines.Filter().objectOn); });
    QPushButton* levels =
        MakeButton("levels", "График уровней объекта\n(под курсором)", [this] { OpenLevelsDiagram(); });
    for (QPushButton* button : {m_repeatFilter, m_objectFilter, levels})
        button->setFixedSize(kControlsWidth, kTallButton);

    // Devices that are no registered object may have any address.
    m_number = new NumberField("number", 0, std::numeric_limits<quint16>::max());
    m_number->setMaxLength(5);
    m_partition = new NumberField("partition", 0, std::numeric_limits<quint8>::max());
    m_partition->setMaxLength(3);

    return InColumn({m_top, m_repeatFilter, m_objectFilter,
                     InRow({QString("Объект"), m_number, QString("/"), m_partition, Stretch{}}), levels,
                     QString("(статистика - F11)"), Stretch{}});
}

void CLoaderDialog::AddMessage(const s_LoaderRowTexts& texts)
{
    const bool wasEmpty = m_lines.All().empty();
    m_lines.AddItem(texts);
    if (wasEmpty)
        GoToNewest();
    else if (isVisible() && !m_refreshTimer.IsActive())
        m_refreshTimer.StartOnce(kRefreshDelay);
}

void CLoaderDialog::SetObjectFields(s_ObjAddr address)
{
    m_number->SetValue(address.NOMER);
    m_partition->SetValue(address.RAZDEL);
}

void CLoaderDialog::SetObjectFilter(bool on)
{
    LoaderFilter filter = m_lines.Filter();
    filter.objectOn = on;
    if (on) {
        filter.address = {static_cast<quint16>(m_number->Clamped()), static_cast<quint8>(m_partition->Clamped())};
        SetObjectFields(filter.address);
    }
    ApplyFilter(filter);
}

void CLoaderDialog::SetRepeatFilter(bool on)
{
    LoaderFilter filter = m_lines.Filter();
    filter.hideRepeats = on;
    ApplyFilter(filter);
    GoToNewest();
}

void CLoaderDialog::ShowObject(s_ObjAddr address)
{
    SetObjectFields(address);
    SetObjectFilter(true);
    showNormal();
    raise();
    activateWindow();
}

void CLoaderDialog::ApplyFilter(const LoaderFilter& filter)
{
    m_model->SetFilter(filter);
    m_objectFilter->setText(filter.objectOn
                                ? QString("ФИЛЬТР № ОБ %1/%2").arg(filter.address.NOMER).arg(filter.address.RAZDEL)
                                : QString("все сообщения (-№об.)"));
    m_repeatFilter->setText(filter.hideRepeats ? "Фильтр повторных сообщений" : "все сообщения (-ФПС)");
    m_objectFilter->setFocus();
}

void CLoaderDialog::SwitchFilterByCell(const QModelIndex& index)
{
    const LoaderFilter filter = m_lines.Filter();
    if (index.column() == CLoaderGridModel::kTime) {
        SetRepeatFilter(!filter.hideRepeats);
    } else if (index.column() == CLoaderGridModel::kObject) {
        SetObjectFields(m_model->itemAtRow(index)->address);
        SetObjectFilter(!filter.objectOn);
    }
}

void CLoaderDialog::ShowNewLines()
{
    const bool onNewest = m_grid->currentIndex().row() <= 0 && !m_grid->Stillness().AreHeld();
    m_model->ShowNewLines();
    if (onNewest)
        m_grid->setCurrentRow(0);
}

void CLoaderDialog::GoToNewest()
{
    m_model->ShowNewLines();
    m_grid->setTopRow(0);
    m_grid->setCurrentRow(0);
    m_objectFilter->setFocus();
    Blink();
}

/// The button blinks while the operator is not looking at the newest line.
void CLoaderDialog::Blink()
{
    const bool atNewest = m_grid->topRow() == 0;
    m_blinkRed = !m_blinkRed;
    const QColor blink = m_blinkRed ? QColor(Qt::red) : QColor(kBlinkGreen);
    SetColor(*m_top, QPalette::Button, atNewest ? palette().color(QPalette::Button) : blink);
}

void CLoaderDialog::OpenLevelsDiagram()
{
    if (const LoaderLine* line = m_model->itemAtRow(m_grid->currentIndex()))
        CLevelsDiagrammDialog(this, LevelsOfLoader(m_lines), line->address).Run();
}

void CLoaderDialog::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        SetObjectFilter(true);
    else if (event->key() == Qt::Key_Escape)
        SetObjectFilter(false);
    else
        QDialog::keyPressEvent(event);
}

void CLoaderDialog::wheelEvent(QWheelEvent* event)
{
    QCoreApplication::sendEvent(m_grid->viewport(), event);
}

void CLoaderDialog::closeEvent(QCloseEvent* event)
{
    event->accept();
    emit Closed();
}

void CLoaderDialog::showEvent(QShowEvent* event)
{
    QDialog::showEvent(event);
    ShowNewLines();
}
