#include "station/editors/messagetypes/message_types_editor.h"

#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/editors/edit_permission.h"
#include "station/editors/messagetypes/message_type_dialog.h"
#include "station/events/texts/event_texts.h"
#include "station/objects/exchange/mess_type_file.h"
#include "station/objects/reference_data.h"
#include "station/objects/storage/mess_type_storage.h"
#include "station/widgets/grids/grid_edit.h"
#include "station/widgets/prompts.h"

#include <QMenuBar>

namespace {

enum GridColumnIndex { kCodeColumn, kTextColumn, kAcknowledgementColumn };

constexpr QSize kSize(860, 620);
constexpr ColorValue kAcknowledgementColor = RgbValue(255, 0, 0);

FileFilter ExchangeFileFilter()
{
    return {"файл настроек сообщений  (*.messtypeexp)", "*.messtypeexp"};
}

QString SoundModeText(MessSoundMode mode)
{
    return QStringList{"стандарт", "файл.", "выкл."}.value(int(mode), "-");
}

} // namespace

CEditWatcherMess_Dialog::CEditWatcherMess_Dialog(QWidget* parent, StationState& state, ReferenceData& data,
                                                 SoundPlayer& sounds)
    : FormDialog(parent, "messageTypes", "Редактор сообщений"), m_state(state), m_data(data), m_sounds(sounds),
      m_grid(MakeGrid("types", {{"Код (и заводской цвет)", 180},
                                {"Текст сообщения и установленный цвет текста", 440},
                                {"кв", 30},
                                {"Звук сирены", 150}}))
{
    MakeMenu();
    Add(m_grid, 1);
    m_grid->On(GridEvent::LeftDoubleClick, [this] { EditType(); });
    resize(kSize);
    FillGrid();
}

void CEditWatcherMess_Dialog::MakeMenu()
{
    QMenuBar* bar = MenuBar();
    AddCommand(bar, "edit", "Правка", [this] { EditType(); });
    QMenu* defaults = bar->addMenu("По умолчанию");
    AddCommand(defaults, "reset", "Настроить по умолчанию сообщение под курсором", [this] { ResetType(); });
    AddCommand(defaults, "resetAll", "установить ВСЁ по умолчанию", [this] { ResetAllTypes(); });
    AddCommand(bar, "export", "Экспорт", [this] { Export(); });
    AddCommand(bar, "import", "Импорт", [this] { Import(); });
    AddCommand(bar, "close", "Закрыть", [this] { reject(); });
}

void CEditWatcherMess_Dialog::FillGrid()
{
    const ReferenceData& tables = m_data;
    const std::vector<s_MessTypeItem> types = EditableMessTypes(tables);
    m_grid->ResetRows(int(types.size()));
    for (int row = 0; const s_MessTypeItem& type : types) {
        m_grid->SetRowTexts(row, {QString("%1 ").arg(type.code), type.m_GetText(), {}, SoundModeText(type.soundMode)});
        m_grid->SetCellTextColor(row, kCodeColumn, ColorOfIndex(tables, type.COLOR));
        m_grid->SetCellTextColor(row, kTextColumn, ColorOfIndex(tables, type.ColorIndex()));
        if (type.IS_QUIT)
            m_grid->SetCellBkColor(row, kAcknowledgementColumn, kAcknowledgementColor);
        ++row;
    }
}

std::optional<s_MessTypeItem> CEditWatcherMess_Dialog::CurrentType() const
{
    const s_MessTypeItem type = m_data.MessType(quint16(m_grid->GetCellInt(m_grid->GetCurRow(), kCodeColumn)));
    return IsEditableMessType(type) ? std::optional(type) : std::nullopt;
}

void CEditWatcherMess_Dialog::Change(const std::function<Status(Database&)>& change)
{
    Database* db = DatabaseForEdit(this, m_state);
    if (!db)
        return;
    if (const Status changed = change(*db); !changed)
        ShowError(this, "Ошибка (1) во время сохранения в базу. Действие отменено.\r\n\r\n" + changed.Reason());
    FillGrid();
}

void CEditWatcherMess_Dialog::EditType()
{
    const auto type = CurrentType();
    if (!type)
        return;
    CEnterWatcherMess_Dialog dialog(this, m_state, m_data, m_sounds, *type);
    if (dialog.Run())
        Change([&](Database& db) { return SaveMessType(db, m_data, dialog.Settings(), dialog.NewSound()); });
}

void CEditWatcherMess_Dialog::ResetType()
{
    const auto type = CurrentType();
    if (type && AskYesNo(this, "Действительно хотите установить значение по умолчанию?"))
        Change([&](Database& db) { return SaveMessTypes(db, m_data, {FactorySettings(*type)}); });
}

void CEditWatcherMess_Dialog::ResetAllTypes()
{
    const auto confirm = [this](QMessageBox::Icon icon, const QString& text) {
        return ShowMessageBox(this, icon, text, {}, QMessageBox::Yes | QMessageBox::No, QMessageBox::No) ==
               QMessageBox::Yes;
    };
    if (confirm(QMessageBox::Information,
                "Действительно хотите сбросить ВСЕ цвета сообщений на значения по умолчанию ?") &&
        confirm(QMessageBox::Warning, "ПОДТВЕРДИТЕ ЕЩЁ РАЗ"))
        Change([this](Database& db) { return ResetAllMessTypes(db, m_data); });
}

void CEditWatcherMess_Dialog::Export()
{
    if (m_grid->IsEmpty() || !DatabaseForEdit(this, m_state))
        return;
    const auto path = ChooseFileToSave(this, "Сохранить файл", platform::InstallationFolder(), {ExchangeFileFilter()});
    if (!path)
        return;
    if (const Status written = platform::ReplaceFile(*path, MessTypesFileContent(m_data)); !written)
        ShowError(this, "Не удалось сохранить файл.\r\n\r\n" + written.Reason());
}

void CEditWatcherMess_Dialog::Import()
{
    if (!DatabaseForEdit(this, m_state))
        return;
    const auto path = ChooseFileToOpen(this, "Открыть файл", platform::InstallationFolder(), {ExchangeFileFilter()});
    if (!path)
        return;
    if (const auto settings = ReadMessTypesFile(*path, m_data))
        Change([&](Database& db) { return SaveMessTypes(db, m_data, *settings); });
    else
        ShowError(this, settings.Reason());
}
