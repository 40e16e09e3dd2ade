#pragma once

#include "common/obj_addr.h"
#include "station/editors/objectcard/card_fields.h"
#include "station/objects/record/object_timers.h"

class CZV3ObjectsList;

/// The card's three intervals, and under them bars that show how far the object's running timers have got.
class IntervalsPanel : public QWidget {
    Q_OBJECT

public:
    IntervalsPanel(const ObjectIntervals& intervals, const CZV3ObjectsList& objects, s_ObjAddr address);

    /// Never touches the running timers.
    CardCheck Store(ObjectIntervals& intervals) const;

private:
    void paintEvent(QPaintEvent* event) override;

    const CZV3ObjectsList& m_objects;
    const s_ObjAddr m_address;
    QCheckBox* m_protectionOn;
    NumberField* m_protection;
    QCheckBox* m_testOn;
    NumberField* m_test;
    NumberField* m_access;
};
