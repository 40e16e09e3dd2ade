#pragma once

#include <QDialog>

#include <array>
#include <functional>

/// The station's inner switches, as a technician reads them in the clock window.
struct StationSwitches {
    quint32 operatorId = 0;
    bool databaseOpen = false;
    bool serviceView = false;
    bool messageFlow = false;
    bool holdsN = false;
    bool holdsU = false;
    bool holdsA = false;
    bool isServer = false;
    int workstation = 0;
    bool logAutoSave = false;
    quint32 logAutoSaveValue = 0;
    quint32 logRemainder = 0;
    quint32 logRowLimit = 0;
    bool softRestart = false;
    std::array<qint32, 15> commandRing{}; ///< one value per entry of the control panel's command ring; 0 is free
    quint16 commandRingFlags = 0;
};

QString StatusSheetText(const StationSwitches& switches);

/// A large clock; the wheel changes its size. A middle double click with both other buttons and Ctrl held turns it
/// into the status sheet and back. Closing only hides it.
class CClockDialog : public QDialog {
    Q_OBJECT

public:
    CClockDialog(QWidget* parent, std::function<StationSwitches()> readSwitches);

    void UpdateClock(const QString& time);
    QString ShownText() const { return m_text; }

private:
    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

    QFont ClockFont() const;
    QSize ClockSize() const;

    std::function<StationSwitches()> m_readSwitches;
    QString m_time;
    QString m_text;
    QSize m_compactSize;
    int m_fontSize = 28;
    bool m_expanded = false;
};
