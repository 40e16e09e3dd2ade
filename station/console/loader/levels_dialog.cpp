#include "station/console/loader/levels_dialog.h"

#include "station/console/loader/levels_diagram.h"

CLevelsDiagrammDialog::CLevelsDiagrammDialog(QWidget* parent, LevelSource source, s_ObjAddr address)
    : FormDialog(parent, "levels", "Анализатор уровня сигнала"), m_source(std::move(source)),
      m_diagram(new CLevelsDiagramm)
{
    Add(MakeObjectRow());
    Add(m_diagram, 1);
    Add(MakeRangeRow());
    connect(m_diagram, &CLevelsDiagramm::RangeSelected, this, [this](LevelIdRange range) { ZoomToIds(range); });

    m_number->SetValue(address.NOMER);
    m_partition->SetValue(address.RAZDEL);
    Rebuild({});
    UpdateTexts();
}

QLayout* CLevelsDiagrammDialog::MakeObjectRow()
{
    m_number = new NumberField("number", 1, s_ObjAddr::kMaxObjectNumber);
    m_partition = new NumberField("partition", 1, s_ObjAddr::kMaxPartition);
    QPushButton* build =
        MakeButton("build", "Построить график для выбранного объекта (Enter)", [this] { RebuildFromFields(); });
    build->setDefault(true);

    m_repeaterOnTop = MakeCheck("topLayer", {});
    connect(m_repeaterOnTop, &QCheckBox::toggled, this, [this](bool onTop) {
        m_diagram->SetRepeaterOnTop(onTop);
        UpdateTexts();
    });
    return InColumn(
        {InRow({QString("Номер объекта /"), m_number, QString("Раздел объекта"), m_partition, build, Stretch{}}),
         InRow({QString("на верхнем (ярком) слое графике сейчас отображается:"), m_repeaterOnTop, Stretch{}})});
}

QLayout* CLevelsDiagrammDialog::MakeRangeRow()
{
    m_firstId = new NumberField("firstId", 0, LevelIdRange().last);
    m_lastId = new NumberField("lastId", 0, LevelIdRange().last);
    m_previous = MakeButton("previous", "<<<\nпредыдущий масштаб", [this] { StepHistory(true); });
    m_next = MakeButton("next", ">>>\nследующий масштаб", [this] { StepHistory(false); });
    QPushButton* all = MakeButton("all", "<<<показать все точки>>>", [this] { ZoomToIds({}); });
    all->setMinimumHeight(m_next->sizeHint().height());
    return InRow({MakeGroup(m_source.caption, FormRows({{"ID min", m_firstId}, {"ID max", m_lastId}})),
                  MakeGroup("переходы по масштабам", InRow({m_previous, all, m_next}))});
}

void CLevelsDiagrammDialog::RebuildFromFields()
{
    const qint64 first = m_firstId->Clamped();
    const qint64 last = m_lastId->Clamped();
    Rebuild({std::min(first, last), std::max(first, last)});
}

/// For the object in the fields. Another object is shown whole, because the ids were the old one's.
void CLevelsDiagrammDialog::Rebuild(LevelIdRange range)
{
    const auto number = m_number->Value();
    const auto partition = m_partition->Value();
    if (!number || !partition)
        return;
    const s_ObjAddr address{static_cast<quint16>(*number), static_cast<quint8>(*partition)};
    if (std::exchange(m_address, address) != address) {
        m_history.ClearAll();
        range = {};
    }
    m_diagram->Reset(m_source.points(address, range));
    UpdateTexts();
}

void CLevelsDiagrammDialog::ZoomToIds(LevelIdRange range)
{
    m_history.Push(ShownRange());
    Rebuild(range);
}

void CLevelsDiagrammDialog::StepHistory(bool back)
{
    LevelIdRange range = ShownRange();
    if (back ? m_history.Undo(range) : m_history.Redo(range))
        Rebuild(range);
}

LevelIdRange CLevelsDiagrammDialog::ShownRange() const
{
    const auto& points = m_diagram->Points();
    return points.empty() ? LevelIdRange{} : LevelIdRange{points.front().id, points.back().id};
}

void CLevelsDiagrammDialog::UpdateTexts()
{
    m_repeaterOnTop->setText(m_repeaterOnTop->isChecked() ? "Сигнал с ретранслятора" : "Прямой сигнал");
    m_firstId->SetValue(ShownRange().first);
    m_lastId->SetValue(ShownRange().last);
    m_previous->setEnabled(m_history.UndoCount() > 0);
    m_next->setEnabled(m_history.RedoCount() > 0);
}
