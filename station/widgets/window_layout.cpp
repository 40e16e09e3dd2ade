#include "station/widgets/window_layout.h"

#include "platform/storage/settings_store.h"
#include "station/core/settings/settings_documents.h"
#include "station/widgets/grids/grid_base.h"

#include <QGuiApplication>
#include <QHeaderView>
#include <QScreen>
#include <QtEndian>

#include <vector>

namespace {

constexpr auto kPlacement = "wpm";
constexpr auto kWidths = "wids";
constexpr auto kRowHeight = "pGR->GetRowHeight()";
constexpr auto kFont = "pGR->GetLogFont()";
constexpr int kNumberSize = sizeof(qint32);
constexpr int kTitleBarRoom = 24;
// Its true size is known only once the window is on the screen.
constexpr QMargins kWindowFrame(4, 32, 4, 6);

platform::s_RegistryKey KeyOf(const QString& key)
{
    return platform::s_RegistryKey(kSettingsStoreKey + key);
}

void WriteNumbers(const platform::s_RegistryKey& key, const QString& name, const std::vector<qint32>& numbers)
{
    QByteArray bytes(int(numbers.size()) * kNumberSize, 0);
    qToLittleEndian<qint32>(numbers.data(), qsizetype(numbers.size()), bytes.data());
    key.WriteBinary(name, bytes);
}

/// Empty unless exactly `count` numbers are stored.
std::vector<qint32> ReadNumbers(const platform::s_RegistryKey& key, const QString& name, int count)
{
    const QByteArray bytes = key.ReadBinary(name).value_or(QByteArray());
    if (bytes.size() != count * kNumberSize)
        return {};
    std::vector<qint32> numbers(size_t(count), 0);
    qFromLittleEndian<qint32>(bytes.constData(), count, numbers.data());
    return numbers;
}

/// The monitor that a window was left on, or the primary one if that is gone.
const QScreen* ScreenOf(const QRect& place)
{
    const QScreen* screen = QGuiApplication::screenAt(place.center());
    return screen ? screen : QGuiApplication::primaryScreen();
}

} // namespace

void SaveWindowPlacement(const QString& key, const QWidget& window)
{
    const bool neverPlaced = window.isWindow() && !window.windowHandle() && !window.testAttribute(Qt::WA_Moved);
    if (neverPlaced)
        return;
    const QRect normal = window.isWindow() ? window.normalGeometry() : QRect();
    const QRect place = normal.isValid() ? normal : window.geometry();
    WriteNumbers(KeyOf(key), kPlacement, {place.x(), place.y(), place.width(), place.height()});
}

bool RestoreWindowPlacement(const QString& key, QWidget& window)
{
    const auto numbers = ReadNumbers(KeyOf(key), kPlacement, 4);
    const auto plausible = [](qint32 number) { return number > -QWIDGETSIZE_MAX && number < QWIDGETSIZE_MAX; };
    if (numbers.empty() || !std::ranges::all_of(numbers, plausible))
        return false;
    QRect place(numbers[0], numbers[1], numbers[2], numbers[3]);
    if (!place.isValid())
        return false;
    if (window.isWindow()) {
        const QRect room = ScreenOf(place)->geometry();
        place = FitIntoScreen(place.translated(-room.topLeft()), room.size()).translated(room.topLeft());
        // The title bar lies above this rectangle, and without it the window can be neither moved nor closed.
        place.moveTop(std::max(place.top(), room.top() + kTitleBarRoom));
    }
    window.setGeometry(place);
    if (window.isWindow())
        ShrinkToScreen(window);
    return true;
}

QRect FitIntoScreen(QRect window, const QSize& screen)
{
    // The top left corner wins, so that the title bar of an oversized window stays within reach.
    const auto fit = [](int start, int length, int room) {
        return std::max(0, std::max(0, start) + length > room ? room - 1 - length : start);
    };
    window.moveTo(fit(window.x(), window.width(), screen.width()), fit(window.y(), window.height(), screen.height()));
    return window;
}

void ShrinkToScreen(QWidget& window)
{
    // Before it is shown, a window's screen() is its parent's.
    const QScreen* screen = window.testAttribute(Qt::WA_Moved) ? ScreenOf(window.geometry()) : window.screen();
    const QRect room = screen->availableGeometry().marginsRemoved(kWindowFrame);
    const QSize fitting = window.size().boundedTo(room.size());
    if (fitting == window.size() || window.isMaximized())
        return;
    window.resize(fitting);
    // One that has no place yet is centred when it is shown.
    if (window.testAttribute(Qt::WA_Moved))
        window.setGeometry(
            FitIntoScreen(window.geometry().translated(-room.topLeft()), room.size()).translated(room.topLeft()));
}

void PlaceLeftOfParent(QWidget& dialog)
{
    if (!dialog.parentWidget())
        return;
    dialog.adjustSize();
    const QRect parent = dialog.parentWidget()->window()->frameGeometry();
    const QRect place(QPoint(parent.left() - dialog.width(), parent.top()), dialog.size());
    if (place.left() >= 0)
        dialog.move(place.left(), FitIntoScreen(place, dialog.screen()->virtualSize()).top());
}

void SaveGridLayout(const QString& key, const GridBase& grid)
{
    std::vector<qint32> widths;
    for (int column = 0; column < grid.horizontalHeader()->count(); ++column)
        widths.push_back(grid.columnWidth(column));
    if (widths.empty())
        return;
    const auto store = KeyOf(key);
    WriteNumbers(store, kWidths, widths);
    store.WriteDword(kRowHeight, quint32(grid.rowHeight()));
    store.WriteBinary(kFont, grid.logFont().toString().toUtf8());
}

bool RestoreGridLayout(const QString& key, GridBase& grid)
{
    const int columns = grid.horizontalHeader()->count();
    if (columns == 0)
        return false;
    const auto store = KeyOf(key);
    QFont font = grid.logFont();
    if (const auto text = store.ReadBinary(kFont); text && font.fromString(QString::fromUtf8(*text)))
        grid.setLogFont(font);
    if (const auto height = store.ReadDword(kRowHeight))
        grid.setRowHeight(int(std::min<quint32>(*height, QWIDGETSIZE_MAX)));
    const auto widths = ReadNumbers(store, kWidths, columns);
    for (size_t column = 0; column < widths.size(); ++column)
        grid.setColumnWidth(int(column),
                            std::clamp(widths[column], GridBase::kMinColumnWidth, GridBase::kMaxColumnWidth));
    return !widths.empty();
}
