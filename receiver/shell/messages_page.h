#pragma once

#include "platform/time/timer.h"

#include <QWidget>

class CLoaderDlgMessModel;
class QCheckBox;
class QLabel;
class QLayout;
class QLineEdit;
class QTableView;
class QToolButton;
class ReceiverEngine;
struct s_message_criteria;

/// The tab of received messages: the table with its filter, its pause switch and its counters.
class MessagesPage : public QWidget {
public:
    explicit MessagesPage(ReceiverEngine& engine);

    CLoaderDlgMessModel& Model() { return *m_messagesModel; }

private:
    QLayout* MakeToolRow();
    QLayout* MakeCounterRow();
    s_message_criteria ReadMessageFilterFromUi() const;
    void ApplyFilter();
    void ShowCounters();
    void SetPaused(bool paused);
    void Blink();

    ReceiverEngine& m_engine;
    QTableView* const m_table;
    CLoaderDlgMessModel* const m_messagesModel;
    QToolButton* const m_toTop;
    QLineEdit* const m_number;
    QLineEdit* const m_partition;
    QLineEdit* const m_district;
    QLineEdit* const m_group;
    QLineEdit* const m_imei;
    QCheckBox* const m_showPeriodics;
    QCheckBox* const m_showRepeats;
    QCheckBox* const m_freeze;
    QLabel* const m_tableCounter;
    QLabel* const m_pendingCounter;

    platform::Timer m_refreshTimer;
    platform::Timer m_blinkTimer;
    bool m_blinkPhase = false;
};
