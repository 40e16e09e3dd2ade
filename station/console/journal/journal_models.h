#pragma once

// The tables of the journal. Each follows its rows by itself: `view.setModel(new CWatcherGridModel(processor))`.

#include "common/obj_addr.h"
#include "station/console/journal/newest_first_model.h"
#include "station/events/journal/journal_element.h"

class JournalRowSource;
class MessageProcessor;
class ReferenceData;
class StationState;

/// The thirteen cells of a journal row.
class JournalGridModel : public NewestFirstModel {
    Q_OBJECT

public:
    QVariant data(const QModelIndex& index, int role) const override;
    std::optional<CJournalElement> itemAtRow(const QModelIndex& index) const;

signals:
    /// The operator pressed a row: show the object's description and put the lamp cursor on it.
    void ObjectSelected(s_ObjAddr address);
    /// For `CNewLampDialog::LampsMenu_ShowObjectMenu`.
    void ObjectMenuRequested(s_ObjAddr address, QPoint screenPoint);

protected:
    /// The bottom table fills only the columns that say when, where and what.
    enum class Detail { Full, Brief };

    JournalGridModel(JournalRowSource& rows, const StationState& state, const ReferenceData& data, Detail detail,
                     QObject* parent);

    /// A double click on an object switches the object filter; one below the rows turns it off.
    void SwitchObjectFilter(const QModelIndex& index);
    QPoint MenuPoint(const QModelIndex& index) const;

    JournalRowSource& m_rows;
    const StationState& m_state;
    const ReferenceData& m_data;

private:
    Detail m_detail;
};

/// The main journal. A left press on the object of a waiting row acknowledges it.
class CWatcherGridModel : public JournalGridModel {
    Q_OBJECT

public:
    explicit CWatcherGridModel(MessageProcessor& processor, QObject* parent = nullptr);

    void setupColumns() override;
    void itemActivated(const QModelIndex& index, ActivationReason reason) override;

signals:
    /// Follows `ObjectSelected`, for an object that exists.
    void SchemeRequested(s_ObjAddr address);
    void SearchRequested(s_ObjAddr address);
    /// For `CLoaderDialog::ShowObject`.
    void LoaderRequested(s_ObjAddr address);
    /// A left press acknowledged nothing: the moment to bring the lamp panel back, if that is pending.
    void PressedWithoutAcknowledging();

private:
    /// At once, or when the mouse rests.
    void ShowRow(qint64 id);

    MessageProcessor& m_processor;
    std::optional<qint64> m_wantedId;
};

/// The open alarms under the main journal. A double click switches the main journal's object filter.
class CWatcherBottomModel : public JournalGridModel {
public:
    explicit CWatcherBottomModel(MessageProcessor& processor, QObject* parent = nullptr);

    void itemActivated(const QModelIndex& index, ActivationReason reason) override;

private:
    void SwitchMainFilter(std::optional<s_ObjAddr> address);

    MessageProcessor& m_processor;
};

/// A journal that was read from a file. The rows must outlive the model.
class CSavedLogGridModel : public JournalGridModel {
public:
    CSavedLogGridModel(JournalRowSource& rows, const StationState& state, const ReferenceData& data,
                       QObject* parent = nullptr);

    void itemActivated(const QModelIndex& index, ActivationReason reason) override;
};
