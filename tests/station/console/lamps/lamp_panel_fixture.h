#pragma once

#include "station/console/lamps/lamp_grid.h"
#include "station/console/lamps/lamp_panel.h"
#include "station/objects/lamps/lamp_positions.h"
#include "tests/support/events/processing_station.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"
#include "tests/support/windows/screenshot.h"

#include <QTest>

/// A server with the objects 1 to 3 on the first three slots of its panel.
class LampPanelTest : public EventsTest {
protected:
    static constexpr s_ObjAddr kFirst{1, 1};
    static constexpr s_ObjAddr kSecond{2, 1};
    static constexpr s_ObjAddr kThird{3, 1};
    static constexpr quint16 kEmptySlot = 45;

    LampPanelTest()
    {
        for (const s_ObjAddr address : {kFirst, kSecond, kThird})
            AddObject(address, [](ObjectConfig& object) { object.Set(ObjectOption::DontShowOffedPeriodics); });
        EXPECT_TRUE(CNewLampDialog_SortLampPosesAscending(data, state));
        ShowWindow(panel);
    }

    CObjectCondition& Object(s_ObjAddr address) { return *data.m_Objects.m_a_ConditionsNP_GetRawPtr(address); }

    /// A point of a slot's lamp, in hundredths of its side.
    QPoint PointOf(quint16 position, QPoint percent = {50, 50}) const
    {
        const s_LampLayout& layout = panel.Layout();
        const int shift = layout.m_LDlampCornerShift;
        return *CNewLampDialog_SlotOrigin(layout, position) + QPoint(shift, shift) +
               percent * (layout.m_LDlampSlotSize - 3) / 100;
    }

    void ClickSlot(quint16 position, Qt::MouseButton button = Qt::LeftButton)
    {
        QTest::mouseClick(&panel, button, {}, PointOf(position));
    }

    void Choose(s_ObjAddr address, const QString& item)
    {
        ModalScript script;
        script.Menu(item);
        panel.LampsMenu_ShowObjectMenu(address);
    }

    CNewLampDialog panel{processor};
};
