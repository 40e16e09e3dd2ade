#include "station/editors/settings/pages/network_tables.h"

#include "station/editors/filter/filter_dialog.h"
#include "station/editors/settings/page_controls.h"
#include "station/widgets/dialogs/entry_dialogs.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"

namespace {

constexpr ColorValue kWhite = RgbValue(255, 255, 255);
constexpr ColorValue kGrey = RgbValue(200, 200, 200);
constexpr ColorValue kServerRowColor = RgbValue(220, 220, 220);
constexpr ColorValue kInPlaceEditColor = RgbValue(253, 253, 200);

struct GroupColors {
    ColorValue number;
    ColorValue member;
    ColorValue other;
};
constexpr GroupColors kGroupInUse{kNumberColumnColor, RgbValue(255, 0, 0), kWhite};
constexpr GroupColors kGroupNotInUse{RgbValue(150, 200, 150), RgbValue(160, 0, 0), kGrey};

constexpr int kFontPixels = 13;
constexpr int kGroupRowHeight = 17;
constexpr int kRightsRowHeight = 15;

enum RightsColumn { kNumber, kName, kAllowed, kLogin, kPassword, kOptions, kFilter, kRightsColumnCount };

void SetUpGrid(CGridEditVyx& grid, const QString& name, int rows, int rowHeight, const std::vector<GridColumn>& columns)
{
    grid.setObjectName(name);
    grid.setLogFont(SerifFont(kFontPixels));
    grid.setRowHeight(rowHeight);
    grid.SetWheelScrolls(true);
    grid.Init(rows, columns);
}

/// The items of a client's menu that switch something, and the switch of each.
std::vector<std::pair<QString, bool*>> ClientSwitches(s_WorkstationRecord& client)
{
    return {{"Подключение разрешено", &client.enabledToConnect},
            {"Фильтр включен", &client.filter.on},
            {"Квитирование", &client.rights.canQuit},
            {"Управление через лампочки", &client.rights.canEditBase},
            {"Создание отчётов", &client.rights.canReport},
            {"Доступ в Конфигуратор", &client.rights.canOpenConfigurator}};
}

/// A filter that was never set up would silence the client, so it is opened first. False when nothing has changed.
bool SwitchFilter(QWidget* parent, s_MessFilter& filter)
{
    const s_MessFilter neverSetUp;
    if (filter == neverSetUp && (!EditMessageFilter(parent, filter) || filter == neverSetUp))
        return false;
    filter.on = !filter.on;
    return true;
}

bool Switch(s_WorkstationRecord& client, int index, QWidget* parent)
{
    bool& flag = *ClientSwitches(client)[index].second;
    if (&flag == &client.filter.on)
        return SwitchFilter(parent, client.filter);
    flag = !flag;
    return true;
}

constexpr int kEditFilterCommand = -1;

/// An item's id is its index among the client's switches.
std::vector<PopupItem> ClientMenu(quint8 number, s_WorkstationRecord& client)
{
    const auto switches = ClientSwitches(client);
    const auto item = [&](int index) { return PopupItem{switches[index].first, index, true, *switches[index].second}; };
    const auto heading = [](const QString& text) { return PopupItem{.text = text, .enabled = false}; };
    return {heading(QString("%1 станция (клиент)").arg(number)),
            {},
            heading("    -- свойства клиента --"),
            item(0),
            item(1),
            {"   настройка фильтра...", kEditFilterCommand},
            {},
            heading("    -- права клиента --"),
            item(2),
            item(3),
            item(4),
            item(5),
            {},
            {"Выход (Esc)"}};
}

} // namespace

GroupLinksGrid::GroupLinksGrid(std::function<void()> onChange) : m_onChange(std::move(onChange))
{
    std::vector<GridColumn> columns{{{}, 45}};
    for (int workstation = kServerWorkstation; workstation <= kLastWorkstation; ++workstation)
        columns.push_back({QString::number(workstation), 25});
    SetUpGrid(*this, "groups", s_ObjGroupsTable::kGroupCount, kGroupRowHeight, columns);
    On(GridEvent::LeftPress, [this] { ToggleCurrentCell(); });
}

void GroupLinksGrid::SetGroups(const s_ObjGroupsTable& groups)
{
    m_groups = groups;
    for (int group = 1; group <= s_ObjGroupsTable::kGroupCount; ++group)
        ShowGroup(group);
}

void GroupLinksGrid::ShowGroup(int group)
{
    const int row = group - 1;
    const GroupColors& colors = m_groups.ObjGroups_IsEnabled(group) ? kGroupInUse : kGroupNotInUse;
    SetCellInt(row, 0, group);
    SetCellBkColor(row, 0, colors.number);
    for (int workstation = kServerWorkstation; workstation <= kLastWorkstation; ++workstation) {
        const bool isMember = m_groups.ObjGroups_IsWsInGroup(workstation, group);
        SetCellText(row, workstation, isMember ? QString::number(workstation) : QString());
        SetCellBkColor(row, workstation, isMember ? colors.member : colors.other);
    }
}

void GroupLinksGrid::ToggleCurrentCell()
{
    const int group = GetCurRow() + 1;
    if (GetCurColumn() == 0)
        m_groups.ObjGroups_ToggleEnabled(group);
    else if (!m_groups.ObjGroups_IsEnabled(group) || !m_groups.ObjGroups_ToggleWs(GetCurColumn(), group))
        return;
    ShowGroup(group);
    m_onChange();
}

WorkstationRightsGrid::WorkstationRightsGrid(std::function<void()> onChange) : m_onChange(std::move(onChange))
{
    SetUpGrid(*this, "rights", kLastWorkstation, kRightsRowHeight,
              {{"№ станции", 80},
               {"Имя станции", 100},
               {"Разрешена", 80},
               {"логин", 120},
               {"пароль", 120},
               {"Опции", 100},
               {"Фильтр", 80}});
    ShowServer();
    On(GridEvent::LeftDoubleClick, [this] { EditCurrentCell(); });
    On(GridEvent::RightPress, [this] { RunClientMenu(); });
}

void WorkstationRightsGrid::SetWorkstations(const WorkstationTable& workstations)
{
    m_workstations = workstations;
    for (quint8 number = kFirstClientWorkstation; number <= kLastWorkstation; ++number)
        ShowClient(number);
}

void WorkstationRightsGrid::ShowServer()
{
    SetRowTexts(0, {"1", "СЕРВЕР", "*", "---", "---", "---", "---"});
    for (int column = 0; column < kRightsColumnCount; ++column)
        SetCellBkColor(0, column, kServerRowColor);
}

void WorkstationRightsGrid::ShowClient(quint8 number)
{
    const s_WorkstationRecord& client = *m_workstations.GetOrInsert(number);
    const int row = number - 1;
    SetRowTexts(row, {QString::number(number), client.name, client.enabledToConnect ? "*" : "", client.login,
                      client.passwordHash.isEmpty() ? "" : "********", "прав.кн.мыши", client.filter.on ? "Вкл." : ""});
    SetCellBkColor(row, kNumber, kGrey);
    for (const int column : {kName, kLogin, kPassword})
        SetCellBkColor(row, column, client.enabledToConnect ? kWhite : kGrey);
}

void WorkstationRightsGrid::NoteChange()
{
    ShowClient(CurrentNumber());
    m_onChange();
}

void WorkstationRightsGrid::EditCurrentCell()
{
    if (s_WorkstationRecord* client = m_workstations.Find(CurrentNumber()); client && EditCell(*client))
        NoteChange();
}

bool WorkstationRightsGrid::EditCell(s_WorkstationRecord& client)
{
    const int column = GetCurColumn();
    if (column == kFilter)
        return SwitchFilter(window(), client.filter);
    if (column == kAllowed) {
        client.enabledToConnect = !client.enabledToConnect;
        return true;
    }
    if (!client.enabledToConnect)
        return false;

    std::optional<QString> text;
    if (column == kName || column == kLogin)
        text = AskText(column == kName ? client.name : client.login);
    else if (column == kPassword)
        text = AskPassword(!client.passwordHash.isEmpty());
    if (!text)
        return false;

    if (column == kName)
        client.SetName(*text);
    else if (column == kLogin)
        client.SetLogin(*text);
    else
        client.SetPassword(*text);
    return true;
}

std::optional<QString> WorkstationRightsGrid::AskText(const QString& text)
{
    CEnterEditDialog editor(window(), GetCellRect(GetCurRow(), GetCurColumn()), logFont(),
                            ColorFromValue(kInPlaceEditColor));
    editor.SetText(text);
    return editor.exec() == QDialog::Accepted ? std::optional(editor.Text()) : std::nullopt;
}

std::optional<QString> WorkstationRightsGrid::AskPassword(bool hasPassword)
{
    PasswordField* field = MakeWorkstationPasswordField("text");
    field->ShowStored(hasPassword);
    field->selectAll();
    CEnterEditDialog editor(window(), GetCellRect(GetCurRow(), GetCurColumn()), logFont(),
                            ColorFromValue(kInPlaceEditColor), field);
    return editor.exec() == QDialog::Accepted ? field->Typed() : std::nullopt;
}

/// The menu opens again after every choice, so that several rights can be set in a row.
void WorkstationRightsGrid::RunClientMenu()
{
    s_WorkstationRecord* client = m_workstations.Find(CurrentNumber());
    if (!client)
        return;
    const QPoint position = GetCellRect(GetCurRow(), GetCurColumn()).center();
    while (const auto command = ChooseFromPopup(window(), ClientMenu(CurrentNumber(), *client), position)) {
        if (*command == kEditFilterCommand ? EditMessageFilter(window(), client->filter)
                                           : Switch(*client, *command, window()))
            NoteChange();
    }
}
