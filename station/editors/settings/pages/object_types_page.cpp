#include "station/editors/settings/page_controls.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/settings_page.h"
#include "station/objects/storage/reference_rows.h"
#include "station/widgets/dialogs/entry_dialogs.h"

namespace {

constexpr ColorValue kTypeInUseColor = RgbValue(255, 0, 0);

constexpr auto kSaveFailed =
    "ОШИБКА 1 OnbnSAVE_OTP(objtype):\nво время записи в базу произошла ошибка!\n\nОбратитесь к разработчику";
constexpr auto kCreateFailed =
    "ОШИБКА9:\nво время создания нового типа объекта произошла ошибка!\n\nОбратитесь к разработчику";
constexpr auto kDeleteFailed = "ОШИБКА во время удаления типа объекта";

class CPropObjTypesDialog final : public SavedPage {
public:
    explicit CPropObjTypesDialog(const SettingsContext& context) : SavedPage(context, "objectTypes")
    {
        m_grid->On(GridEvent::CellPressed, [this] { FollowGrid(); });
        QHBoxLayout* row = InRow(
            {m_grid, InColumn({"Название типа объекта", m_name, SaveButton(), m_new, m_delete,
                               MakeNote("\nКрасным цветом отмечены типы, назначенные объектам: их нельзя удалить"),
                               Stretch{}})});
        row->setStretch(0, 3);
        row->setStretch(1, 1);
        setLayout(row);
        Refresh();
    }

private:
    static constexpr qint16 kNoType = 0;

    std::optional<QString> ShownName() const
    {
        const auto found = m_data.m_a_ObjectTypes.find(m_shown);
        return found == m_data.m_a_ObjectTypes.end() ? std::nullopt : std::optional(found->second);
    }

    bool MaySave() const override { return HasRight(Action::EditObjectType) && ShownName(); }

    void Refresh()
    {
        m_inUse = m_data.m_Objects.ObjectTypesInUse();
        m_grid->ResetRows(int(m_data.m_a_ObjectTypes.size()));
        for (int row = 0; const auto& [type, name] : m_data.m_a_ObjectTypes) {
            m_grid->SetRowTexts(row, {QString::number(type), name});
            m_grid->SetCellBkColor(row, 0, kNumberColumnColor);
            if (m_inUse.contains(type))
                m_grid->SetCellTextColor(row, 1, kTypeInUseColor);
            ++row;
        }
        ShowRowOfKey(*m_grid, m_shown);
        ShowCurrent();
    }

    void FollowGrid()
    {
        if (const auto type = CurrentRowKey(*m_grid); type && *type != m_shown) {
            if (!MayDropChanges())
                return ShowRowOfKey(*m_grid, m_shown);
            m_shown = qint16(*type);
            ShowCurrent();
        }
    }

    void ShowCurrent() override
    {
        m_name->setText(ShownName().value_or(QString()));
        m_new->setEnabled(HasRight(Action::CreateObjectType));
        m_delete->setEnabled(HasRight(Action::DeleteObjectType) && ShownName() && !m_inUse.contains(m_shown));
        SetChanged(false);
    }

    void Save() override
    {
        if (!RequireEditPermission(Action::EditObjectType))
            return;
        if (const auto name = ShownName(); name && ConfirmChange("типа объекта: " + *name))
            WriteRows(kSaveFailed, [&](Database& db) { return SaveObjectType(db, m_data, m_shown, m_name->text()); });
        Refresh();
    }

    void Create()
    {
        if (!RequireEditPermission(Action::CreateObjectType) || !MayDropChanges())
            return;
        const LampPanelAway away(*this);
        const auto name = AskString(&m_sheet, {}, "Имя нового типа объекта", kObjectTypeNameLength);
        if (!name)
            return;
        const auto type = LowestFreeKey(m_data.m_a_ObjectTypes, kLastObjectType);
        if (!type)
            return TellError("Таблица переполнена");
        if (WriteRows(kCreateFailed, [&](Database& db) { return SaveObjectType(db, m_data, *type, *name); }))
            m_shown = *type;
        Refresh();
    }

    void Delete()
    {
        const auto name = ShownName();
        if (!name || !RequireEditPermission(Action::DeleteObjectType))
            return;
        const LampPanelAway away(*this);
        if (!AskString(&m_sheet, *name, "Имя удаляемого типа объекта", kObjectTypeNameLength))
            return;
        if (WriteRows(kDeleteFailed, [&](Database& db) { return DeleteObjectType(db, m_data, m_shown); }))
            m_shown = kNoType;
        Refresh();
    }

    qint16 m_shown = kNoType;
    std::set<qint16> m_inUse;
    CGridEditVyx* m_grid = MakeGrid("grid", {{"Тип объекта", 100}, {"Название", 450}});
    QLineEdit* m_name = Watched(MakeEdit("name", kObjectTypeNameLength));
    QPushButton* m_new = MakeButton("new", "Новый", [this] { Create(); });
    QPushButton* m_delete = MakeButton("delete", "Удалить", [this] { Delete(); });
};

} // namespace

QWidget* MakeObjectTypesPage(const SettingsContext& context)
{
    return new CPropObjTypesDialog(context);
}
