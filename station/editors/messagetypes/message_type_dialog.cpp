#include "station/editors/messagetypes/message_type_dialog.h"

#include "platform/storage/installation.h"
#include "station/editors/edit_permission.h"
#include "station/editors/lists/entry_dialog.h"
#include "station/objects/storage/mess_sound_file.h"
#include "station/runtime/sound/sound_player.h"
#include "station/widgets/prompts.h"

#include <QFile>

namespace {

constexpr int kSoundFieldWidth = 70;

QLineEdit* MakeReadOnlyEdit(const QString& name, const QString& text = {})
{
    QLineEdit* edit = MakeEdit(name, 0, text);
    edit->setReadOnly(true);
    edit->setFocusPolicy(Qt::ClickFocus);
    QPalette palette = edit->palette();
    palette.setColor(QPalette::Base, palette.color(QPalette::Window));
    edit->setPalette(palette);
    return edit;
}

} // namespace

CEnterWatcherMess_Dialog::CEnterWatcherMess_Dialog(QWidget* parent, StationState& state, ReferenceData& data,
                                                   SoundPlayer& sounds, const s_MessTypeItem& type)
    : FormDialog(parent, "messageType", "Цветов сообщения"), m_state(state), m_data(data), m_sounds(sounds),
      m_type(type), m_playingCopy(s_mess_sound_file::MakeDemoName(type))
{
    Add(MakeTextRows());
    Add(MakeSoundGroup());
    AddOkCancel("Применить (Enter)", "Отмена (Esc)");
    ShowSounds();
}

QLayout* CEnterWatcherMess_Dialog::MakeTextRows()
{
    // What follows the first placeholder is filled in by the station and cannot be changed.
    const QString text = m_type.m_GetText();
    const QString words = text.section('%', 0, 0);
    const QString placeholders = text.mid(words.size());
    m_words = MakeEdit("text", std::max(1, kMessTextLength - int(placeholders.size())), words);
    m_placeholders = MakeReadOnlyEdit("fixedText", placeholders);
    auto* textRow = InRow({});
    textRow->addWidget(m_words, 2);
    textRow->addWidget(m_placeholders, 1);

    m_color = MakeColorCombo("color", m_data, m_type.ColorIndex());
    m_color->setCurrentIndex(std::max(0, m_color->currentIndex()));
    m_acknowledged = MakeCheck("acknowledged", "у всех объектов", m_type.IS_QUIT);
    return FormRows({{"Текст", textRow},
                     {"Заводской текст", MakeReadOnlyEdit("defaultText", m_type.m_GetDefText())},
                     {"Цвет", InRow({m_color, Stretch{}})},
                     {"Квитирование", m_acknowledged}});
}

QGroupBox* CEnterWatcherMess_Dialog::MakeSoundGroup()
{
    m_modes = {MakeRadio("defaultSound", "Звук по умолчанию", m_type.soundMode == MessSoundMode::Default),
               MakeRadio("ownSound", "Использовать звуковой файл", m_type.soundMode == MessSoundMode::Own),
               MakeRadio("noSound", "Всегда выключен", m_type.soundMode == MessSoundMode::Off)};
    m_remove = MakeButton("removeSound", "удалить файл из БД", [this] { RemoveStoredSound(); });
    QPushButton* choose = MakeButton("chooseSound", "выбрать файл для прикрепления", [this] { ChooseSound(); });
    const auto playStored = [this] { PlayStoredSound(); };
    const auto playNew = [this] { m_sounds.Play(m_newSoundPath); };
    return MakeGroup(
        "Звук у всех объектов",
        InColumn({InRow({m_modes[0], m_modes[1], m_modes[2], Stretch{}}),
                  FormRows({{"Файл в базе:", MakeSoundRow(m_storedControls, "stored", playStored, m_remove)},
                            {"Новый файл:", MakeSoundRow(m_newControls, "new", playNew, choose)}})}));
}

QLayout* CEnterWatcherMess_Dialog::MakeSoundRow(SoundControls& controls, const QString& name,
                                                std::function<void()> play, QWidget* command)
{
    controls = {.size = MakeReadOnlyEdit(name + "Size"),
                .extension = MakeReadOnlyEdit(name + "Extension"),
                .crc = MakeReadOnlyEdit(name + "Crc"),
                .play = MakeSmallButton(name + "Play", "|>", std::move(play)),
                .stop = MakeSmallButton(name + "Stop", "| |", [this] { StopPlayback(); })};
    for (QLineEdit* field : {controls.size, controls.extension, controls.crc})
        field->setFixedWidth(kSoundFieldWidth);
    auto* row =
        InRow({"байт", controls.size, "тип", controls.extension, "CRC", controls.crc, controls.play, controls.stop});
    row->addWidget(command, 1);
    return row;
}

void CEnterWatcherMess_Dialog::SoundControls::Show(const std::optional<StoredMessSound>& sound) const
{
    size->setText(sound ? QString::number(sound->size) : QString());
    extension->setText(sound ? sound->extension : QString());
    crc->setText(sound ? QString::number(sound->crc16) : QString());
    play->setEnabled(sound.has_value());
    stop->setEnabled(sound.has_value());
}

void CEnterWatcherMess_Dialog::ShowSounds()
{
    m_storedControls.Show(m_type.sound);
    m_newControls.Show(m_newSound ? m_newSound->Description() : std::nullopt);
    m_remove->setEnabled(m_type.sound.has_value());
}

void CEnterWatcherMess_Dialog::ChooseSound()
{
    StopPlayback();
    const auto path = ChooseFileToOpen(this, "Прикрепить звуковой файл к сообщению", platform::InstallationFolder(),
                                       {{"звуковые файлы", "*.wav;*.mp3"}});
    if (!path)
        return;
    const auto sound = ReadMessSoundFile(*path);
    if (!sound) {
        ShowInfo(this, sound.Reason());
        return;
    }
    m_newSound = *sound;
    m_newSoundPath = *path;
    ShowSounds();
}

void CEnterWatcherMess_Dialog::RemoveStoredSound()
{
    StopPlayback();
    if (!AskYesNo(this, "Подтвердите удаление файла из базы данных", {}, EnterMeans::Yes))
        return;
    m_newSound = MessSoundFile{};
    m_newSoundPath.clear();
    m_type.sound.reset();
    if (ChosenMode() == MessSoundMode::Own)
        ModeButton(MessSoundMode::Default)->setChecked(true);
    ShowSounds();
}

void CEnterWatcherMess_Dialog::PlayStoredSound()
{
    Database* db = DatabaseForEdit(this, m_state);
    if (!db)
        return;
    if (s_mess_sound_file::ExtractDemoFile(m_type, *db, false))
        m_sounds.Play(m_playingCopy);
    else
        ShowError(this, "Не удалось получить звуковой файл из базы данных");
}

void CEnterWatcherMess_Dialog::StopPlayback()
{
    if (HasNewSound())
        m_sounds.Close(m_newSoundPath);
    if (!m_playingCopy.isEmpty()) {
        m_sounds.Close(m_playingCopy);
        QFile::remove(m_playingCopy);
    }
}

MessSoundMode CEnterWatcherMess_Dialog::ChosenMode() const
{
    for (const MessSoundMode mode : {MessSoundMode::Own, MessSoundMode::Off}) {
        if (ModeButton(mode)->isChecked())
            return mode;
    }
    return MessSoundMode::Default;
}

MessTypeSettings CEnterWatcherMess_Dialog::Settings() const
{
    const auto color = quint8(ComboGetSelectedItemData(m_color));
    return {.code = m_type.code,
            .text = m_words->text().replace('%', '_') + m_placeholders->text(),
            .color = color,
            .colorUsed = color != m_type.COLOR,
            .acknowledged = m_acknowledged->isChecked(),
            .soundMode = ChosenMode()};
}

bool CEnterWatcherMess_Dialog::Apply()
{
    return m_color->currentIndex() >= 0 || Refuse(m_color, "не выбран цвет");
}

void CEnterWatcherMess_Dialog::done(int result)
{
    StopPlayback();
    FormDialog::done(result);
}
