#include "station/editors/objectcard/card_pages.h"

#include "station/core/text/number_lists.h"
#include "station/core/time_key.h"
#include "station/editors/notifications/send_way_lists.h"
#include "station/editors/objectcard/card_rules.h"
#include "station/editors/objectcard/schedule/day_strip.h"
#include "station/editors/objectcard/schedule/schedule_editor.h"
#include "station/objects/reference_data.h"
#include "station/widgets/controls/text_panes.h"

#include <QGridLayout>
#include <QKeyEvent>

namespace {

class CObjectEditor_widget_Describe : public CardPage {
public:
    explicit CObjectEditor_widget_Describe(const ObjectConfig& object) : CardPage("Описание")
    {
        m_text->setObjectName("description");
        m_text->setReadOnly(false);
        m_text->setTabChangesFocus(true);
        m_text->setPlainText(object.DESCRIBE_);
        setLayout(InColumn({m_text}));
    }

    CardCheck Store(ObjectConfig& object) const override
    {
        object.DESCRIBE_ = StoredCardText(m_text->toPlainText(), kLength);
        return {};
    }

    /// Stays enabled, so that a long description can still be scrolled and copied.
    void Lock() override { m_text->setReadOnly(true); }

private:
    static constexpr int kLength = 10000;

    CEditRO* m_text = new CEditRO;
};

class CObjectEditor_widget_TimeTable : public CardPage {
public:
    explicit CObjectEditor_widget_TimeTable(const ObjectConfig& object)
        : CardPage("Расписание об."), m_schedule(object.m_TimeTable)
    {
        constexpr const char* kDayLabels[] = {"пн.", "вт.", "ср.", "чт.", "пт.", "субб.", "воскр.", "праздн."};
        auto* days = new QGridLayout;
        for (int row = 0; row < kDayTypeCount; ++row) {
            days->addWidget(MakeLabel({}, kDayLabels[row]), row, 0);
            days->addWidget(new CTimeTableItemView(m_schedule, DayType(row + 1)), row, 1);
        }
        auto* column = InColumn({InRow({QString("Расписание объекта\n(когда объект должен быть поставлен под охрану)"),
                                        Stretch{}, MakeButton("editSchedule", "Редактор", [this] { Edit(); })})});
        column->addLayout(days, 1);
        setLayout(column);
    }

    CardCheck Store(ObjectConfig& object) const override
    {
        object.m_TimeTable = m_schedule;
        return {};
    }

private:
    void Edit()
    {
        CTimeTableEditorDialog editor(this, m_schedule);
        if (editor.Run())
            m_schedule = editor.Schedule();
        update();
    }

    s_WeekTimeTable m_schedule;
};

class CObjectEditor_widget_BlackLists : public CardPage {
public:
    explicit CObjectEditor_widget_BlackLists(const ObjectConfig& object)
        : CardPage("Ч.с."),
          m_direct(MakeEdit("blackDirect", 0, ObjCond_GetBlackChannelsText(object, ChannelDirection::Direct))),
          m_relayed(MakeEdit("blackRelayed", 0, ObjCond_GetBlackChannelsText(object, ChannelDirection::Return))),
          m_users(MakeEdit("blackUsers", 0, ObjCond_UsersBlackListText(object)))
    {
        const QString example = "(пример: 2-6,8,9-13)";
        QLabel* reminder = MakeNote("(+ в общих настройках \"Включить у объектов чёрные списки каналов...\")");
        setLayout(InColumn(
            {MakeGroup("Чёрные списки каналов V1 - V15",
                       InColumn({FormRows({{"Прямой", m_direct}, {"Ретрансл.", m_relayed}}), example, reminder})),
             MakeGroup("Чёрный список пользователей", InColumn({m_users, example})), Stretch{}}));
    }

    CardCheck Store(ObjectConfig& object) const override
    {
        ObjCond_SetBlackChannelsFromText(object, AsNumberList(m_direct->text()), ChannelDirection::Direct);
        ObjCond_SetBlackChannelsFromText(object, AsNumberList(m_relayed->text()), ChannelDirection::Return);
        ObjCond_SetUsersSetFromText(object, AsNumberList(m_users->text()));
        return {};
    }

private:
    QLineEdit* m_direct;
    QLineEdit* m_relayed;
    QLineEdit* m_users;
};

class CObjectEditor_widget_AddOptions : public CardPage {
public:
    explicit CObjectEditor_widget_AddOptions(const ObjectConfig& object)
        : CardPage("Доп.параметры"), m_options(object),
          m_usesPartitions(MakeCheck("usesPartitions", "Используются разделы вместо зон", object.M_PARTSISUSED)),
          m_partitions(MakeNumberField("partitionCount", 0, s_ObjAddr::kMaxPartition, object.M_PARTSCOUNT)),
          m_technician(MakeNumberField("technician", 1, ObjectConfig::kLastTechnician, object.TECHNIC_NUM))
    {
        using enum ObjectOption;
        QLayout* options = InColumn({
            InRow({m_usesPartitions, m_partitions, QString("(1...16)"), Stretch{}}),
            m_options.Make(CalmTampers, "calmTampers", "Игнорирование нарушения ТЕМПЕРА (автоквитирование)"),
            m_options.Make(CalmRadioBatteries, "calmBatteries",
                           "Игнорирование разряда батареи РД и брелков (автоквитирование)"),
            m_options.Make(HardMin, "showProtection", "Всегда показывать охранные в Ватчере"),
            m_options.Make(HardTest, "showTests", "Всегда показывать тестовые в Ватчере"),
            m_options.Make(DontShowOffedPeriodics, "hideOffMark",
                           "Не показывать на лампе значок отключенной периодики"),
            InRow({m_options.Make(UseTechnician, "usesTechnician", "Техник - пользователь №"), m_technician,
                   QString("(1...32)"), Stretch{}}),
            m_options.Make(AutoOffByTest, "disarmByTest", "Автоснятие если объект был под охраной, и пришёл тестовый"),
            m_options.Make(AutoOffByAccess, "disarmByAccess",
                           "Автоснятие если  был доступ (сигнал снятия необязателен)"),
            m_options.Make(DontWaitForArmSignal, "noArmByProtection",
                           "Не ставить автоматически на охрану по Охранному сигналу"),
        });
        setLayout(InColumn({MakeGroup("Дополнительные параметры", options), Stretch{}}));
    }

    CardCheck Store(ObjectConfig& object) const override
    {
        if (!HoldsValidNumber(m_technician))
            return CardRefusal{m_technician,
                               QString("задайте номер техника от 1 до %1").arg(ObjectConfig::kLastTechnician)};
        if (!HoldsValidNumber(m_partitions))
            return CardRefusal{m_partitions,
                               QString("задайте количество разделов от 0 до %1").arg(s_ObjAddr::kMaxPartition)};
        m_options.Store(object);
        object.TECHNIC_NUM = quint8(m_technician->Clamped());
        object.M_PARTSISUSED = m_usesPartitions->isChecked();
        object.M_PARTSCOUNT = quint8(m_partitions->Clamped());
        return {};
    }

private:
    OptionBoxes m_options;
    QCheckBox* m_usesPartitions;
    NumberField* m_partitions;
    NumberField* m_technician;
};

class CObjectEditor_widget_FIREMONITORING : public CardPage {
public:
    explicit CObjectEditor_widget_FIREMONITORING(const ObjectConfig& object) : CardPage("Безоп.город")
    {
        QLineEdit* lastSent = MakeEdit("fireMonLastSent");
        lastSent->setReadOnly(true);
        if (!object.m_bFireMonAbsent) {
            m_on->setChecked(object.FIREMON_ISON);
            m_position->setText(FireMonPositionText(object));
            lastSent->setText(
                TimeKeyToLocalVariantTime(object.FIREMON_LASTSENT_SERV_UTC).toString("yyyy.MM.dd hh:mm:ss"));
        }
        setLayout(InColumn(
            {MakeGroup("Настройки", InColumn({m_on, QString("Широта, долгота (градусы)"), m_position,
                                              QString("Время последней отправки настроек в сервис"), lastSent})),
             Stretch{}}));
    }

    CardCheck Store(ObjectConfig& object) const override
    {
        if (const Status position = SetFireMonPosition(object, m_position->text()); !position)
            return CardRefusal{m_position, position.Reason()};
        object.FIREMON_ISON = m_on->isChecked();
        object.m_bFireMonAbsent = object.m_bFireMonAbsent && !object.FIREMON_ISON;
        return {};
    }

private:
    QCheckBox* m_on = MakeCheck("fireMonOn", "Включена передача сообщений в сервис");
    QLineEdit* m_position = MakeEdit("fireMonPosition");
};

class CObjectEditor_widget_SMSR5T : public CardPage {
public:
    CObjectEditor_widget_SMSR5T(const ObjectConfig& object, const s_SendWaysSetts& ways)
        : CardPage("МЧС"), m_on(MakeCheck("rescueOn", "Включено", object.SMSR5T_ON)),
          m_alarms(MakeCheck("rescueAlarms", "тревожные", object.SMSR5T_A_ON)),
          m_alarmText(MakeEdit("rescueAlarmText", kTextLength, object.SMSR5T_A_TEXT)),
          m_fires(MakeCheck("rescueFires", "пожарные", object.SMSR5T_F_ON)),
          m_fireText(MakeEdit("rescueFireText", kTextLength, object.SMSR5T_F_TEXT))
    {
        // Whoever switches the page on may overlook the rest of it, and a fire would be told to nobody.
        const bool isUnset = !object.SMSR5T_ON && object.SMSR5T_SENDWAY.isNull();
        m_fires->setChecked(object.SMSR5T_F_ON || isUnset);
        m_a_SendWays_FillCombo(
            ways, m_way,
            {isUnset ? m_a_SendWays_GetGuidOfDefaultWay(ways, e_defaultness_byAddress) : object.SMSR5T_SENDWAY});
        auto* texts = new QGridLayout;
        texts->addWidget(MakeLabel({}, "Текст сообщения"), 0, 1);
        texts->addWidget(m_alarms, 1, 0);
        texts->addWidget(m_alarmText, 1, 1);
        texts->addWidget(m_fires, 2, 0);
        texts->addWidget(m_fireText, 2, 1);
        setLayout(InColumn(
            {MakeGroup("Отправка СМС в МЧС", InColumn({m_on, QString("Способ отправки сообщений"), m_way, texts})),
             Stretch{}}));
    }

    CardCheck Store(ObjectConfig& object) const override
    {
        object.SMSR5T_ON = m_on->isChecked();
        // Also a way that was deleted while the card was open: the object's next load puts the default one in its
        // place.
        object.SMSR5T_SENDWAY = m_way->currentData().toUuid();
        object.SMSR5T_A_ON = m_alarms->isChecked();
        object.SMSR5T_A_TEXT = m_alarmText->text().trimmed();
        object.SMSR5T_F_ON = m_fires->isChecked();
        object.SMSR5T_F_TEXT = m_fireText->text().trimmed();
        return {};
    }

private:
    static constexpr int kTextLength = 255;

    QCheckBox* m_on;
    QComboBox* m_way = MakeCombo("rescueWay");
    QCheckBox* m_alarms;
    QLineEdit* m_alarmText;
    QCheckBox* m_fires;
    QLineEdit* m_fireText;
};

} // namespace

void CardPage::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Escape)
        QWidget::keyPressEvent(event);
}

std::vector<CardPage*> MakeCardPages(const ObjectConfig& object, const ReferenceData& data, bool withFireMonitoring)
{
    std::vector<CardPage*> pages = {
        new CObjectEditor_widget_Describe(object), new CObjectEditor_widget_TimeTable(object),
        new CObjectEditor_widget_BlackLists(object), new CObjectEditor_widget_AddOptions(object)};
    if (withFireMonitoring)
        pages.push_back(new CObjectEditor_widget_FIREMONITORING(object));
    pages.push_back(new CObjectEditor_widget_SMSR5T(object, data.m_a_SendWays));
    return pages;
}
