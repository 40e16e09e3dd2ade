#pragma once

#include "station/editors/configurator/configurator_dialog.h"
#include "station/widgets/grids/item_view.h"
#include "tests/station/editors/settings/recorded_windows.h"
#include "tests/support/runtime/running_station.h"
#include "tests/support/widgets/modal_script.h"
#include "tests/support/widgets/widget_driver.h"

constexpr s_ObjAddr kShop{12, 1};
constexpr s_ObjAddr kShopStore{12, 2};
constexpr s_ObjAddr kBank{13, 1};

/// A working station with three objects beside its own control panel, and an operator with every right.
class ConfiguratorFixture : public testing::Test {
protected:
    void SetUp() override
    {
        station.Start();
        station.state.m_configuratorOperator = station.state.m_curOperator;
        Add(kShop, "Магазин \"Заря\"", "ул. Ленина, 5");
        Add(kShopStore, "Склад", "ул. Ленина, 7");
        Add(kBank, "Банк", "пр. Мира, 5");
    }

    void Add(s_ObjAddr address, const QString& name, const QString& street)
    {
        ObjectConfig object;
        object.NAME = name;
        object.ADDRESS = street;
        object.DESCRIBE_ = "Вход со двора";
        object.OBJECT_TYPE = ObjectType().first;
        object.DEVICE_TYPE = address == kBank ? 7 : 1;
        station.AddObject(address, object);
    }

    std::pair<qint16, QString> ObjectType() const { return *station.data.m_a_ObjectTypes.begin(); }
    CObjectCondition* Object(s_ObjAddr address) { return station.data.m_Objects.m_a_ConditionsNP_GetRawPtr(address); }

    static QtLikeQAbstractItemView& Table(const QWidget& window)
    {
        return Find<QtLikeQAbstractItemView>(window, "objects");
    }

    /// "12/1" for each row.
    static QStringList Listed(const QWidget& window)
    {
        QStringList addresses;
        for (int row = 0; row < Table(window).model()->rowCount(); ++row)
            addresses << RowTexts(Table(window), row).mid(0, 2).join('/');
        return addresses;
    }

    RunningStation station;
    RecordedWindows windows;
    ObjectCardMemory cardMemory;
    ModalScript script;
};
