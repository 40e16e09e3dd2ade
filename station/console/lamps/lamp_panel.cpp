#include "station/console/lamps/lamp_panel.h"

#include "station/console/lamps/info_strip.h"
#include "station/console/lamps/lamp_grid.h"
#include "station/events/commands/lamp_commands.h"
#include "station/events/journal/journal.h"
#include "station/events/message_processor.h"
#include "station/objects/reference_data.h"
#include "station/widgets/colors.h"
#include "station/widgets/window_layout.h"

#include <QGuiApplication>
#include <QIcon>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

#include <algorithm>

namespace {

constexpr auto kPlacementKey = R"(Lamps\WPM)";
// No minimise button: it would take the main window along.
constexpr auto kWindowFlags = Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowCloseButtonHint;
constexpr auto kCursorPeriod = 200ms;
constexpr auto kBlinkRepaintPeriod = 800ms;
constexpr auto kBlinkPhase = 1s;
// A burst of messages changes the title once.
constexpr auto kCaptionDelay = 100ms;
constexpr int kFirstHeight = 330;
constexpr int kIconSide = 32;
constexpr QRgb kCursorDark = 0x323232;
constexpr QRgb kCursorLight = 0xFAFAFA;

bool IsOddPhase(std::chrono::milliseconds period)
{
    return platform::MonotonicNow() / period % 2 != 0;
}

/// An important object that has fallen silent blinks instead of showing its lamp.
bool Blinks(const CObjectCondition& object, const s_ObjTimers& timers)
{
    return !object.bObjectIsIgnored && object.IsImportant() && timers.IsPeriodicLost();
}

void PaintBlinkingLamp(QPainter& painter, const QRect& lamp, quint8 importance)
{
    if (IsOddPhase(kBlinkPhase))
        painter.fillRect(lamp, Qt::red);
    else if (importance == kMostImportantObject)
        painter.fillRect(lamp.adjusted(-1, -1, 0, 0), Qt::blue);
    else
        painter.fillRect(lamp, Qt::yellow);
}

/// A line before every `step`-th column and row, from the one numbered `first`.
void PaintGridLines(QPainter& painter, const s_LampLayout& layout, QSize size, int first, int step, int thickness,
                    ColorValue value)
{
    const QColor color = ColorFromValue(value);
    for (int column = first; const auto corner = layout.LampCorner(column, 0); column += step)
        painter.fillRect(corner->x() - thickness + 1, corner->y(), thickness, size.height(), color);
    for (int row = first; const auto corner = layout.LampCorner(0, row); row += step) {
        if (corner->y() >= size.height())
            break;
        painter.fillRect(0, corner->y() - thickness + 1, size.width(), thickness, color);
    }
}

QRect CursorRect(const s_LampLayout& layout, std::optional<quint16> position)
{
    const auto origin = position ? CNewLampDialog_SlotOrigin(layout, *position) : std::nullopt;
    const int side = layout.m_LDlampSlotSize + 2;
    return origin ? QRect(*origin, QSize(side, side)) : QRect();
}

} // namespace

CNewLampDialog::CNewLampDialog(MessageProcessor& processor, QWidget* parent)
    : QWidget(parent, kWindowFlags), m_processor(processor), m_context(processor.Context()),
      m_captionTimer([this] { UpdateCaption(); }), m_cursorTimer([this] { CNewLampDialog_FlashLampCursor(); }),
      m_blinkTimer([this] {
          if (isVisible() && Lamps().mayBlink)
              update();
      })
{
    setObjectName("lampPanel");
    setWindowTitle("Объекты (ZV3+)");
    setWindowIcon(QPixmap::fromImage(CNewLampDialog_DrawLampBitmap(kLampNoTrouble | kLampArmed, kIconSide)));
    setAttribute(Qt::WA_QuitOnClose, false);
    setMouseTracking(true);
    resize(width(), kFirstHeight);
    SetLayout(LoadLampLayout());
    RestorePlacement();

    Journal& journal = m_context.journal;
    connect(&processor, &MessageProcessor::LampsChanged, this, &CNewLampDialog::CNewLampDialog_RepaintLamps);
    connect(&journal, &Journal::LampsChanged, this, &CNewLampDialog::CNewLampDialog_RepaintLamps);
    // The journal's group filter also decides which lamps are shown.
    connect(&journal.Rows(), &JournalRowArray::RowsReset, this, &CNewLampDialog::CNewLampDialog_RepaintLamps);
    const auto noteMonitorGone = [this] { m_monitorGone = true; };
    connect(qApp, &QGuiApplication::screenRemoved, this, noteMonitorGone);
    // When a smaller monitor takes the place of the only one, Qt may keep the screen.
    connect(screen(), &QScreen::geometryChanged, this, noteMonitorGone);
    m_cursorTimer.StartOnBeat(kCursorPeriod);
    m_blinkTimer.StartOnBeat(kBlinkRepaintPeriod);
}

CNewLampDialog::~CNewLampDialog()
{
    // Nobody is left to tell of a failure, and every change of the layout has been saved before.
    static_cast<void>(SaveLampLayout(m_layout));
}

void CNewLampDialog::CNewLampDialog_RepaintLamps()
{
    m_lamps.reset();
    update();
    if (!m_captionTimer.IsActive())
        m_captionTimer.StartOnce(kCaptionDelay);
}

void CNewLampDialog::CNewLampDialog_SetCursorToObject(s_ObjAddr address)
{
    // Even when its lamp is filtered out, or it has none: the strip must not name another object than the description.
    MoveCursor(PositionOf(address));
}

s_ObjAddr CNewLampDialog::SelectedObject() const
{
    return ObjectAt(m_cursor);
}

void CNewLampDialog::SetFilter(LampFilter filter)
{
    m_filter = filter;
    CNewLampDialog_RepaintLamps();
    UpdateCaption();
}

void CNewLampDialog::SetLayout(const s_LampLayout& layout)
{
    m_layout = layout;
    m_layout.Normalize();
    m_pictures.CNewLampDialog_FreeLampBitmaps();

    const int widest = CNewLampDialog_WindowWidthFor(m_layout, m_layout.m_wLDmaxLampsInLine_nzb);
    setMinimumWidth(std::min(widest, CNewLampDialog_WindowWidthFor(m_layout, m_layout.m_wLDmaxLampsInGroup_nzb)));
    setMaximumWidth(widest);
    resize(widest, height());
    CNewLampDialog_RepaintLamps();
}

void CNewLampDialog::SavePlacement() const
{
    SaveWindowPlacement(kPlacementKey, *this);
}

bool CNewLampDialog::RestorePlacement()
{
    return RestoreWindowPlacement(kPlacementKey, *this);
}

void CNewLampDialog::RestorePlacementAndShow()
{
    showNormal();
    RestorePlacement();
}

const CNewLampDialog::ShownLamps& CNewLampDialog::Lamps() const
{
    if (m_lamps)
        return *m_lamps;

    ShownLamps& lamps = m_lamps.emplace(ShownLamps{});
    const ReferenceData& data = m_context.data;
    const int side = m_layout.m_LDlampSlotSize - 1;
    data.m_Objects.ForEach([&](s_ObjAddr address, const CObjectCondition& object, const s_ObjTimers& timers) {
        if (!object.LAMPOS || !m_context.journal.PassesGroupFilter(address) ||
            !PassesLampFilter(m_filter, data, object, timers))
            return;
        if (*object.LAMPOS >= lamps.objects.size())
            lamps.objects.resize(*object.LAMPOS + 1u);
        lamps.objects[*object.LAMPOS] = address;
        // The loss may be only a moment away, so every important object keeps the blinking ready.
        lamps.mayBlink = lamps.mayBlink || object.IsImportant();
        // A lamp below the last line is beyond any window's edge.
        const QPoint origin = CNewLampDialog_SlotOrigin(m_layout, *object.LAMPOS).value_or(QPoint(0, QWIDGETSIZE_MAX));
        lamps.farCorner = {std::max(lamps.farCorner.x(), origin.x() + side),
                           std::max(lamps.farCorner.y(), origin.y() + side)};
    });
    return lamps;
}

s_ObjAddr CNewLampDialog::ObjectAt(std::optional<quint16> position) const
{
    const auto& objects = Lamps().objects;
    return position && *position < objects.size() ? objects[*position] : s_ObjAddr{};
}

std::optional<quint16> CNewLampDialog::PositionOf(s_ObjAddr address) const
{
    const CObjectCondition* object = m_context.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    return object ? object->LAMPOS : std::nullopt;
}

void CNewLampDialog::UpdateCaption()
{
    if (m_filter == LampFilter::All)
        return setWindowTitle(QString("Объекты: %1 ").arg(m_context.data.m_Objects.m_a_ConditionsNP_size()));
    const auto texts = std::ranges::find(LampFilterTable(), m_filter, &LampFilterTexts::filter);
    const auto shown = std::ranges::count_if(Lamps().objects, std::not_fn(&s_ObjAddr::IsNull));
    setWindowTitle(QString("Объектов: %1 (фильтр - %2)").arg(shown).arg(texts->caption));
}

void CNewLampDialog::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    painter.setClipRegion(event->region());
    CNewLampDialog_new_PaintLamps(painter, event->region());

    const QRect strip(0, 0, width(), m_layout.m_LDtopSpaceForLamps);
    const s_ObjAddr pointed = m_pointer ? ObjectAt(CNewLampDialog_SlotAtPoint(m_layout, *m_pointer)) : s_ObjAddr{};
    painter.fillRect(strip, palette().window());
    CNewLampDialog_PaintLampInfo(painter, strip, m_layout, m_pictures, m_context.data, SelectedObject(), pointed);

    PaintDragLine(painter);
    painter.setPen(QColor(IsOddPhase(kCursorPeriod) ? kCursorDark : kCursorLight));
    if (const QRect cursor = CursorRect(m_layout, m_cursor); cursor.isValid())
        painter.drawRect(cursor.adjusted(0, 0, -1, -1));
}

void CNewLampDialog::CNewLampDialog_new_PaintLamps(QPainter& painter, const QRegion& area)
{
    if (m_dragMode)
        PaintGridLines(painter, m_layout, size(), 0, 1, 1, s_LampLayout::kFirstLampColor);
    const int group = m_layout.m_wLDmaxLampsInGroup_nzb;
    PaintGridLines(painter, m_layout, size(), group, group, m_layout.m_LDlampBlueSeparator,
                   s_LampLayout::kSecondLampColor);

    const int shift = m_layout.m_LDlampCornerShift;
    const int side = m_layout.m_LDlampSlotSize - 2;
    const std::vector<s_ObjAddr>& objects = Lamps().objects;
    for (std::size_t position = 0; position < objects.size(); ++position) {
        const auto origin = CNewLampDialog_SlotOrigin(m_layout, static_cast<quint16>(position));
        if (!origin || origin->y() >= height())
            break;
        const QRect lamp(*origin + QPoint(shift, shift), QSize(side, side));
        if (area.intersects(lamp.adjusted(-1, -1, 0, 0)))
            PaintLamp(painter, lamp, objects[position]);
    }

    // Red bars warn of lamps that the window is too small to show.
    const QPoint needed = Lamps().farCorner - QPoint(shift / 2, shift / 2);
    if (needed.x() > width())
        painter.fillRect(width() - 3, 0, 2, height(), Qt::red);
    if (needed.y() > height())
        painter.fillRect(0, height() - 3, width(), 2, Qt::red);
}

void CNewLampDialog::PaintLamp(QPainter& painter, const QRect& lamp, s_ObjAddr address)
{
    const ReferenceData& data = m_context.data;
    const CObjectCondition* object = data.m_Objects.m_a_ConditionsNP_GetRawPtr(address);
    if (!object)
        return;
    if (Blinks(*object, *data.m_Objects.m_a_ObjTimers_GetRawPtr(address)))
        PaintBlinkingLamp(painter, lamp, object->CHANCTRL_ON);
    else
        painter.drawPixmap(lamp.topLeft(),
                           m_pictures.CNewLampDialog_LoadLampBitmaps(data.LampCodeOf(address), m_layout));
}

void CNewLampDialog::PaintDragLine(QPainter& painter) const
{
    const auto position = PositionOf(m_dragged);
    if (!position || !m_pointer)
        return;
    painter.setPen(QPen(Qt::red, 1, Qt::DashLine));
    painter.drawLine(CursorRect(m_layout, position).center(), *m_pointer);
}

/// The strip's timer bars grow, so they are repainted with the cursor.
void CNewLampDialog::CNewLampDialog_FlashLampCursor()
{
    update(CursorRect(m_layout, m_cursor));
    update(TimerBarsArea(m_layout));
}

bool CNewLampDialog::event(QEvent* event)
{
    if (event->type() != QEvent::NonClientAreaMouseButtonDblClick)
        return QWidget::event(event);
    RestorePlacementAndShow();
    return true;
}

void CNewLampDialog::closeEvent(QCloseEvent* event)
{
    event->ignore();
    StepAside();
}

void CNewLampDialog::StepAside()
{
    m_aside = m_aside || isVisible();
    hide();
}

bool CNewLampDialog::ComeBack()
{
    // KWin offers a button that minimises the panel, and no taskbar shows it.
    const bool wasAway = std::exchange(m_aside, false) || isMinimized();
    if (wasAway)
        showNormal();
    // When its monitor is switched off, many a desktop leaves only a strip of the panel on the screen. When none was,
    // the operator has pushed it over the edge himself.
    const bool monitorGone = std::exchange(m_monitorGone, false);
    const bool wasLost = monitorGone && isVisible() && !QGuiApplication::screenAt(geometry().center());
    if (wasLost) {
        SavePlacement();
        RestorePlacement();
    }
    return wasAway || wasLost;
}

void CNewLampDialog::leaveEvent(QEvent*)
{
    m_pointer.reset();
    update();
}

void CNewLampDialog::mousePressEvent(QMouseEvent* event)
{
    const auto position = CNewLampDialog_SlotAtPoint(m_layout, event->pos());
    const s_ObjAddr address = ObjectAt(position);
    if (event->button() == Qt::LeftButton) {
        PressLeft(position);
    } else if (event->button() == Qt::MiddleButton) {
        m_middlePressScreenY = event->globalPosition().toPoint().y();
    } else if (event->button() == Qt::RightButton && !address.IsNull()) {
        MoveCursor(position);
        emit ObjectSelected(address);
    }
}

void CNewLampDialog::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return mousePressEvent(event);
    if (const s_ObjAddr address = ObjectAt(CNewLampDialog_SlotAtPoint(m_layout, event->pos())); !address.IsNull()) {
        m_dragged = {};
        CNewLampDialog_SetCursorToObject(address);
        emit ObjectSelected(address);
        SetJournalFilter(address);
    }
}

void CNewLampDialog::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::RightButton)
        return;
    const s_ObjAddr address = ObjectAt(CNewLampDialog_SlotAtPoint(m_layout, event->pos()));
    if (m_dragMode)
        SetDragMode(false);
    else if (address.IsNull())
        LampsMenu_ShowPanelMenu();
    else
        LampsMenu_ShowObjectMenu(address);
}

void CNewLampDialog::mouseMoveEvent(QMouseEvent* event)
{
    // The middle button holds the pointer on its line, to read the names of a line of lamps one by one.
    const QPoint onScreen = event->globalPosition().toPoint();
    if (event->buttons().testFlag(Qt::MiddleButton) && onScreen.y() != m_middlePressScreenY)
        QCursor::setPos(onScreen.x(), m_middlePressScreenY);

    m_pointer = event->pos();
    // The strip names the lamp under the pointer.
    if (m_dragged.IsNull())
        update(0, 0, width(), m_layout.m_LDtopSpaceForLamps);
    else
        update();
}

void CNewLampDialog::PressLeft(std::optional<quint16> position)
{
    const s_ObjAddr address = ObjectAt(position);
    if (address.IsNull()) {
        SetJournalFilter({});
    } else {
        MoveCursor(position);
        // Also in drag mode, which an earlier shift may have left on: this object's name needs its own address.
        emit ObjectSelected(address);
        if (m_dragMode && m_dragged.IsNull()) {
            m_dragged = address;
            return;
        }
    }
    if (m_dragMode && position)
        DropLamp(*position);
}

void CNewLampDialog::DropLamp(quint16 position)
{
    const s_ObjAddr dragged = std::exchange(m_dragged, {});
    const auto from = PositionOf(dragged);
    if (from && *from != position && ExchangeLamps(m_context, *from, position)) {
        m_cursor = position;
        emit ObjectSelected(dragged);
    }
    CNewLampDialog_RepaintLamps();
}

void CNewLampDialog::MoveCursor(std::optional<quint16> position)
{
    m_cursor = position;
    update();
}

/// The null address turns the filter off.
void CNewLampDialog::SetJournalFilter(s_ObjAddr address)
{
    Journal& journal = m_context.journal;
    if (!address.IsNull() || journal.Rows().Filter().objectOn)
        journal.Rows().SetFilterObject(address, !address.IsNull());
    journal.safe_LoadNewWatcherMessagesFromBase();
}

void CNewLampDialog::SetDragMode(bool on)
{
    m_dragMode = on;
    m_dragged = {};
    update();
}
