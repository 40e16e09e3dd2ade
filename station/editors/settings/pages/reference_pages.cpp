// The pages that list a small table and write every change at once.

#include "station/editors/lists/reference_entry_dialogs.h"
#include "station/editors/settings/page_controls.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/objects/storage/reference_rows.h"
#include "station/widgets/dialogs/entry_dialogs.h"

#include <QLocale>

namespace {

constexpr auto kAddFailed = "ОШИБКА во время добавления";
constexpr auto kEditFailed = "ОШИБКА во время редактирования";
constexpr auto kDeleteFailed = "ОШИБКА во время удаления";

class ReferencePage : public SettingsPage {
protected:
    ReferencePage(const SettingsContext& context, const QString& name, const std::vector<GridColumn>& columns,
                  Action action = Action::EditTables)
        : SettingsPage(context, name), m_grid(MakeGrid("grid", columns)), m_action(action)
    {
    }

    virtual std::vector<QStringList> Rows() const = 0;
    virtual void Add() = 0;
    /// `key` is the number in the current row's first column.
    virtual void Edit(int /*key*/) {}
    virtual void Delete(int key) = 0;

    QPushButton* MakeEditButton()
    {
        return MakeButton("edit", "Редактировать", [this] { EditCurrent(); });
    }

    void EditOnDoubleClick()
    {
        m_grid->On(GridEvent::LeftDoubleClick, [this] { EditCurrent(); });
    }

    /// Puts the commands beside the grid, `note` under them, and fills the grid.
    void Build(QPushButton* edit, QWidget* note = nullptr)
    {
        QVBoxLayout* side = InColumn({MakeButton("new", "Новый", [this] { RunCommand([this] { Add(); }); })});
        for (QWidget* widget : std::initializer_list<QWidget*>{edit, m_delete, note}) {
            if (widget)
                side->addWidget(widget);
        }
        side->addStretch();
        QHBoxLayout* row = InRow({m_grid, side});
        row->setStretch(0, 3);
        row->setStretch(1, 1);
        setLayout(row);
        Fill();
    }

    /// Writes, and then lists the table anew with the row of `key` current.
    void Write(const QString& errorText, const std::function<Status(Database&)>& write, int key = 0)
    {
        if (!WriteRows(errorText, write))
            return;
        Fill(key);
        m_windows.RedrawMainWindow();
    }

    CGridEditVyx* const m_grid;

private:
    void Fill(int key = 0)
    {
        const std::vector<QStringList> rows = Rows();
        m_grid->ResetRows(int(rows.size()));
        for (int row = 0; const QStringList& texts : rows)
            m_grid->SetRowTexts(row++, texts);
        ShowRowOfKey(*m_grid, key);
        m_delete->setEnabled(!rows.empty());
    }

    void RunCommand(const std::function<void()>& command)
    {
        if (!RequireEditPermission(m_action))
            return;
        const LampPanelAway away(*this);
        command();
    }

    void RunOnCurrentRow(void (ReferencePage::*command)(int))
    {
        RunCommand([&] {
            if (const auto key = CurrentRowKey(*m_grid))
                (this->*command)(*key);
        });
    }

    void EditCurrent() { RunOnCurrentRow(&ReferencePage::Edit); }

    const Action m_action;
    QPushButton* m_delete = MakeButton("delete", "Удалить", [this] { RunOnCurrentRow(&ReferencePage::Delete); });
};

class PropBRELOK11_14_DATADialog : public ReferencePage {
public:
    explicit PropBRELOK11_14_DATADialog(const SettingsContext& context)
        : ReferencePage(context, "keyFobs", {{"ID брелка", 80}, {"Имя пользователя", 450}}, Action::EditKeyFobsAndTeams)
    {
        EditOnDoubleClick();
        Build(MakeEditButton());
    }

private:
    std::vector<QStringList> Rows() const override
    {
        std::vector<QStringList> rows;
        for (const auto& [id, user] : m_data.m_a_KeyFobs)
            rows.push_back({QString::number(id), user});
        return rows;
    }

    void Add() override
    {
        KeyFob fob;
        CEnter_BRELOK11_14_DATADialog entry(&m_sheet, fob, true);
        while (entry.Run()) {
            if (!m_data.m_a_KeyFobs.contains(fob.BREL_ID))
                return Store(fob, kAddFailed);
            Tell("ID брелка уже используется");
        }
    }

    void Edit(int key) override
    {
        if (auto fob = Stored(key); fob && CEnter_BRELOK11_14_DATADialog(&m_sheet, *fob, false).Run())
            Store(*fob, kEditFailed);
    }

    void Delete(int key) override
    {
        const auto fob = Stored(key);
        const QString question = "Действительно хотите удалить брелок ?\r\nID=%1\r\nИмя пользователя: %2";
        if (fob && AskYesNo(&m_sheet, question.arg(key).arg(fob->USER_NAME)))
            Write(kDeleteFailed, [&](Database& db) { return DeleteKeyFob(db, m_data, fob->BREL_ID); });
    }

    std::optional<KeyFob> Stored(int key) const
    {
        const auto found = m_data.m_a_KeyFobs.find(quint16(key));
        return found == m_data.m_a_KeyFobs.end() ? std::nullopt : std::optional(KeyFob{found->first, found->second});
    }

    void Store(const KeyFob& fob, const QString& errorText)
    {
        const auto write = [&](Database& db) { return SaveKeyFob(db, m_data, fob.BREL_ID, fob.USER_NAME); };
        Write(errorText, write, fob.BREL_ID);
    }
};

class PropGBR_Dialog : public ReferencePage {
public:
    explicit PropGBR_Dialog(const SettingsContext& context)
        : ReferencePage(context, "responseTeams", {{"Номер", 80}, {"Название", 400}, {"Адрес", 250}},
                        Action::EditKeyFobsAndTeams)
    {
        EditOnDoubleClick();
        Build(MakeEditButton());
    }

private:
    std::vector<QStringList> Rows() const override
    {
        std::vector<QStringList> rows;
        for (const auto& [number, team] : m_data.m_a_Gbrs)
            rows.push_back({QString::number(number), team.GBR_NAME, team.GBR_CELL});
        return rows;
    }

    void Add() override
    {
        if (const auto number = LowestFreeKey(m_data.m_a_Gbrs, s_GbrItem::kLastNumber))
            Enter({*number}, true);
        else
            TellError("Таблица переполнена");
    }

    void Edit(int key) override
    {
        if (m_data.m_a_Gbrs.contains(quint16(key)))
            Enter(m_data.m_a_Gbrs.at(quint16(key)), false);
    }

    void Delete(int key) override
    {
        const auto team = m_data.m_a_Gbrs.find(quint16(key));
        const QString question = "Действительно хотите удалить ГБР ?\r\nНомер: %1\r\nНазвание: %2";
        if (team != m_data.m_a_Gbrs.end() && AskYesNo(&m_sheet, question.arg(key).arg(team->second.GBR_NAME)))
            Write(kDeleteFailed, [&](Database& db) { return DeleteResponseTeam(db, m_data, quint16(key)); });
    }

    void Enter(s_GbrItem team, bool isNew)
    {
        const auto write = [&](Database& db) { return SaveResponseTeam(db, m_data, team); };
        if (CEnter_GBR_Dialog(&m_sheet, m_data, team, isNew).Run())
            Write(isNew ? kAddFailed : kEditFailed, write, team.GBR_NUM);
    }
};

class CPropHolidaysDialog final : public ReferencePage {
public:
    explicit CPropHolidaysDialog(const SettingsContext& context)
        : ReferencePage(context, "holidays", {{"Месяц", 100}, {"День", 100}})
    {
        Build(nullptr, MakeLabel("months", MonthLegend()));
    }

private:
    static constexpr std::size_t kMostDates = 255;
    static constexpr auto kFailed = "ОШИБКА во время работы с таблицей праздников!\n\nОбратитесь к разработчику";

    static QString MonthLegend()
    {
        QString legend;
        for (int month = 1; month <= 12; ++month) {
            const QString name = QLocale(QLocale::Russian).standaloneMonthName(month).toLower();
            legend += QString("\n%1 - %2").arg(month, 2, 10, QChar('0')).arg(name);
        }
        return legend;
    }

    std::vector<QStringList> Rows() const override
    {
        std::vector<QStringList> rows;
        for (const Holiday& holiday : m_data.m_a_Holidays)
            rows.push_back({QString::number(holiday.month), QString::number(holiday.day)});
        return rows;
    }

    void Add() override
    {
        if (m_data.m_a_Holidays.size() >= kMostDates)
            return TellError("Таблица переполнена");
        CEnter_HolidayDateDialog entry(&m_sheet);
        if (!entry.Run())
            return;
        const Holiday holiday{quint8(entry.Month()), quint8(entry.Day())};
        Write(kFailed, [&](Database& db) { return SaveHoliday(db, m_data, holiday); });
    }

    void Delete(int month) override
    {
        const Holiday holiday{quint8(month), quint8(m_grid->GetCellInt(m_grid->GetCurRow(), 1))};
        const QString question = "Удалить дату [месяц=%1, число=%2] из списка?";
        if (AskOkCancel(&m_sheet, question.arg(holiday.month).arg(holiday.day), "Удаление даты"))
            Write(kFailed, [&](Database& db) { return DeleteHoliday(db, m_data, holiday); });
    }
};

class CPropObjectNumberShiftDialog final : public ReferencePage {
public:
    explicit CPropObjectNumberShiftDialog(const SettingsContext& context)
        : ReferencePage(
              context, "numberShifts",
              {{"ID группы в модеме", 150}, {"Смещение (увеличение) физ.номера объекта", 320}, {"Имя \"района\"", 120}})
    {
        EditOnDoubleClick();
        Build(nullptr, MakeNote("\nЗадание смещения номеров объектов для идентификации районов.\n\n"
                                "Имя района и физический номер объекта будут показаны в соотвествующих колонках "
                                "таблицы Rizezov\n\n"
                                "Действует только на сообщения с пульта, а не с приёмника"));
    }

private:
    static QString ErrorText(int number)
    {
        return QString("ОШИБКА во время работы с таблицей смещений (%1)!\n\nОбратитесь к разработчику").arg(number);
    }

    std::vector<QStringList> Rows() const override
    {
        std::map<quint16, QStringList> byGroup;
        for (const auto& [group, shift] : m_data.m_a_NumberShifts)
            byGroup[group] =
                QStringList{QString::number(quint16(group)), QString::number(shift.NUMBERSHIFT), shift.RegionText()};
        std::vector<QStringList> rows;
        for (const auto& [group, texts] : byGroup)
            rows.push_back(texts);
        return rows;
    }

    void Add() override { Enter({}, std::nullopt, ErrorText(3)); }

    void Edit(int key) override
    {
        const auto group = qint16(key);
        if (m_data.m_a_NumberShifts.contains(group))
            Enter(m_data.m_a_NumberShifts.at(group), group, ErrorText(2));
    }

    void Delete(int key) override
    {
        if (AskOkCancel(&m_sheet, QString("Удалить смещение для ID группы=%1 из списка?").arg(key),
                        "Удаление смещения"))
            Write(ErrorText(4), [&](Database& db) { return DeleteNumberShift(db, m_data, qint16(key)); });
    }

    void Enter(NumberShift shift, std::optional<qint16> formerGroup, const QString& errorText)
    {
        CEnter_NumberShiftDialog entry(&m_sheet, quint16(shift.REGGROUPID), shift.NUMBERSHIFT, shift.RegionText());
        const auto write = [&](Database& db) { return SaveNumberShift(db, m_data, shift, formerGroup); };
        while (entry.Run()) {
            shift = {qint16(entry.GroupId()), qint16(entry.Shift())};
            shift.SetRegionText(entry.Region());
            if (shift.REGGROUPID == formerGroup || !m_data.m_a_NumberShifts.contains(shift.REGGROUPID))
                return Write(errorText, write, entry.GroupId());
            Tell("ID группы уже используется");
        }
    }
};

} // namespace

QWidget* MakeKeyFobsPage(const SettingsContext& context)
{
    return new PropBRELOK11_14_DATADialog(context);
}

QWidget* MakeResponseTeamsPage(const SettingsContext& context)
{
    return new PropGBR_Dialog(context);
}

QWidget* MakeHolidaysPage(const SettingsContext& context)
{
    return new CPropHolidaysDialog(context);
}

QWidget* MakeNumberShiftsPage(const SettingsContext& context)
{
    return new CPropObjectNumberShiftDialog(context);
}
