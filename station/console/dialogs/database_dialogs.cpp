#include "station/console/dialogs/database_dialogs.h"

#include "station/database/location.h"
#include "station/resources/icons.h"
#include "station/widgets/look.h"
#include "station/widgets/prompts.h"

namespace {

constexpr int kPathWidth = 460;
constexpr int kWarningWidth = 540;
constexpr int kShieldSide = 40;
constexpr int kHeadingPixels = 20;

QLabel* MakeCentredNote(const QString& text)
{
    QLabel* note = MakeNote(text);
    note->setAlignment(Qt::AlignCenter);
    return note;
}

QLabel* MakeShield()
{
    auto* picture = new QLabel;
    picture->setPixmap(DrawIcon(Icon::RedShield).pixmap(kShieldSide));
    picture->setAlignment(Qt::AlignCenter);
    return picture;
}

} // namespace

CConnectToDBase::CConnectToDBase(QWidget* parent, std::function<Status()> connectDatabase)
    : FormDialog(parent, "connectDatabase", "Регистрация базы данных"), m_connect(std::move(connectDatabase))
{
    // The server always opens the installation's own file, so the path is only there to be read.
    QLineEdit* path = MakeEdit("path", 0, s_DBLocation::Default().path);
    path->setReadOnly(true);
    path->setMinimumWidth(kPathWidth);
    Add(path);
    Add("Примечание: Loader без регистрации базы НЕ работает");
    AddOkCancel("Зарегистрировать и открыть базу данных");
}

bool CConnectToDBase::Apply()
{
    const Status connected = m_connect();
    if (!connected)
        ShowError(this, connected.Reason());
    return bool(connected);
}

CScaryMemorizDialog::CScaryMemorizDialog(QWidget* parent)
    : FormDialog(parent, "upgradeWarning", "Техника безопасности при обновлении структуры базы данных")
{
    AddWarning();
    AddConfirmation();
    AddOptimizationChoice();
    Add(InRow({Stretch{}, MakeButton("cancel", "Отмена", [this] { reject(); }), Stretch{}}));
    setFixedSize(kWarningWidth, layout()->totalHeightForWidth(kWarningWidth));
}

void CScaryMemorizDialog::AddWarning()
{
    QLabel* heading = MakeCentredNote("ВНИМАНИЕ!!!");
    heading->setFont(SansFont(kHeadingPixels, QFont::Bold));
    Add(InRow({MakeShield(), MakeShield(), MakeShield()}));
    Add(heading);
    for (const char* text :
         {"Сейчас будет произведена корректировка базы данных",
          "Просьба сделать копию ТЕКУЩЕЙ (то есть ещё не корректированной ) БАЗЫ ДАННЫХ",
          "Тогда в случае ошибки база точно не потеряется и будет работать с предыдущим EXE-файлом программы.",
          "(О возникших ошибках обязательно сообщайте разработчику)"})
        Add(MakeCentredNote(text));
}

void CScaryMemorizDialog::AddConfirmation()
{
    for (std::size_t i = 0; i < m_confirmations.size(); ++i)
        m_confirmations[i] = MakeCheck(QString("confirmation%1").arg(i + 1), {});
    QPushButton* ok = MakeButton("ok", "OK", [this] { accept(); });
    Add(MakeGroup({},
                  InColumn({MakeCentredNote("Для продолжения поставьте все галочки и нажмите ОК"),
                            MakeCentredNote("Если вы ещё не скопировали базу, нажмите \"Отмена\""),
                            InRow({Stretch{}, m_confirmations[0], m_confirmations[1], m_confirmations[2], Stretch{}}),
                            InRow({Stretch{}, ok, Stretch{}})})));
    ok->setDefault(true);
}

void CScaryMemorizDialog::AddOptimizationChoice()
{
    QVBoxLayout* notes = InColumn(
        {MakeNote("Не выполнять сейчас оптимизацию. (Использовать ТОЛЬКО тогда, когда запустить программу нужно очень "
                  "СРОЧНО, а известно, что оптимизация у вас выполняется долго)."),
         MakeNote("Если вы поставили эту галочку сейчас, то позднее рекомендуется произвести оптимизацию базы"),
         MakeNote("Если запуск программы не удаётся с поставленной галочкой, попробуйте со снятой.")});
    auto* row = new QHBoxLayout;
    row->addWidget(m_skipOptimization, 0, Qt::AlignTop);
    row->addLayout(notes, 1);
    Add(row);
}

UpgradeConsent CScaryMemorizDialog::Consent() const
{
    UpgradeConsent consent{.m_bSkipOptimization = m_skipOptimization->isChecked()};
    std::ranges::transform(m_confirmations, consent.confirmations.begin(), &QCheckBox::isChecked);
    return consent;
}
