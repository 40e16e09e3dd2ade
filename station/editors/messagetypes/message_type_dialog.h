#pragma once

#include "station/objects/storage/mess_type_storage.h"
#include "station/widgets/form_dialog.h"

#include <array>

class ReferenceData;
class SoundPlayer;
class StationState;

/// The text, colour, acknowledgement and sound of one message type. It stores nothing itself.
class CEnterWatcherMess_Dialog : public FormDialog {
public:
    CEnterWatcherMess_Dialog(QWidget* parent, StationState& state, ReferenceData& data, SoundPlayer& sounds,
                             const s_MessTypeItem& type);

    MessTypeSettings Settings() const;
    /// Nothing when the stored sound stays; one without bytes when it is to be removed.
    const std::optional<MessSoundFile>& NewSound() const { return m_newSound; }

    void done(int result) override;

private:
    /// The fields that describe one sound, and the buttons that need it.
    struct SoundControls {
        QLineEdit* size = nullptr;
        QLineEdit* extension = nullptr;
        QLineEdit* crc = nullptr;
        QPushButton* play = nullptr;
        QPushButton* stop = nullptr;

        void Show(const std::optional<StoredMessSound>& sound) const;
    };

    bool Apply() override;

    QLayout* MakeTextRows();
    QGroupBox* MakeSoundGroup();
    QLayout* MakeSoundRow(SoundControls& controls, const QString& name, std::function<void()> play, QWidget* command);
    QRadioButton* ModeButton(MessSoundMode mode) const { return m_modes.at(size_t(mode)); }
    MessSoundMode ChosenMode() const;
    bool HasNewSound() const { return m_newSound && !m_newSound->bytes.isEmpty(); }
    void ShowSounds();

    void ChooseSound();
    void RemoveStoredSound();
    void PlayStoredSound();
    void StopPlayback();

    StationState& m_state;
    ReferenceData& m_data;
    SoundPlayer& m_sounds;
    s_MessTypeItem m_type;
    const QString m_playingCopy; ///< Where the stored sound is put to be heard.
    std::optional<MessSoundFile> m_newSound;
    QString m_newSoundPath;

    QLineEdit* m_words = nullptr;
    QLineEdit* m_placeholders = nullptr;
    QComboBox* m_color = nullptr;
    QCheckBox* m_acknowledged = nullptr;
    std::array<QRadioButton*, 3> m_modes{};
    QPushButton* m_remove = nullptr;
    SoundControls m_storedControls;
    SoundControls m_newControls;
};
