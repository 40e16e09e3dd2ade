#include "platform/storage/files.h"
#include "platform/storage/installation.h"
#include "station/core/operator_interface.h"
#include "station/editors/settings/pages/pages.h"
#include "station/editors/settings/pages/panel_port_box.h"
#include "station/editors/settings/settings_page.h"
#include "station/runtime/parts/database_upkeep.h"

#include <span>

namespace {

using Settings = s_ProgramSettings;

constexpr auto kNextCopyPeriod = 3s;
constexpr int kLargestWord = std::numeric_limits<quint16>::max();
constexpr int kLargestTypedCount = 999'999'999;
constexpr int kShortestPanelCheck = 30;
constexpr int kFewestCopies = 3;
// The page has many rows, and must fit the screen.
constexpr int kOptionSpacing = 2;

struct Option {
    const char* name;
    const char* caption;
    bool Settings::*member;
};

constexpr Option kDisplayOptions[] = {
    {"showTests", "Отображать тестовые в Ватчере", &Settings::m_bShowTestInWatcherAndBaseLog},
    {"showProtection", "Отображать охранные в Ватчере", &Settings::m_bShowMinInWatcherAndBaseLog},
    {"showUnregistered", "Отображать сообщения от незарегистрированных объектов",
     &Settings::m_bSEND_UNREGISTRED_OBJ_TO_BASE},
    {"hideEmptyMask", "Не отображать тревожные, если маска пустая (с учётом отключенных зон)",
     &Settings::m_bDontShowTrevozhIfEmptyMask},
    {"hideZonesOff", "Не отображать сообщения от отключенных зон", &Settings::m_bDontShowShutedDownZonezMessages},
    {"showGps", "Отображать сигналы GPS в Лоадере", &Settings::m_bShowGPSInLoaderLog},
    {"hideZoneMask", "Не показывать маску зон в сообщениях \"Доступ\" и \"Постановка\"",
     &Settings::m_bDontShowMaskIn_DOSTUP_POSTANOVKA},
};

constexpr Option kProcessingOptions[] = {
    {"acknowledgeRepeats", "Требовать квитирования повторов пропадания тестовых и охранных",
     &Settings::m_bQuitPeriodikaRepeatings},
    {"acknowledgeTemperature", "Включить квитирование для сообщений от температурного датчика",
     &Settings::m_bDoQuitingForTemperatureSensor},
    {"blackLists", "Включить у объектов чёрные списки каналов  приёма сообщ.", &Settings::m_bUseBlackChannelsLists},
    {"disarmByTest", "Автоснятие если объект был под охраной, и пришёл тестовый (приоритет)",
     &Settings::m_bAutoOffFromZorvan_byTest},
    {"disarmByAccess", "Автоснятие если  был доступ (сигнал снятия необязателен) (приоритет)",
     &Settings::m_bAutoOffFromZorvan_byAccess},
    {"cursorFollows", "Авто-перемещ. курсора на каждое новое  тревожное сообщение",
     &Settings::m_bAutoSetWatcherCursorOnTop_byNewMess},
    {"clearBottomTable", "Авто-удаление из нижней таблицы, когда все тревоги восстановились",
     &Settings::m_AutoRemoveFromBottomWhenNoAlarms},
};

constexpr Option kSoundOptions[] = {
    {"noSirenProtectionLost", "Не проигрывать сирену при пропадании охранных", &Settings::m_bDontSiren_MinLost},
    {"noSirenTechnician", "Не проигрывать сирену для сообщения <Техник>", &Settings::m_bDontSiren_Technic},
    {"noSirenOtherStations", "Отключить сирену для объектов не с ЭТОЙ станции", &Settings::m_bAlienWSsoundOff},
    {"noSounds", "Отключить ВСЕ звуки", &Settings::m_bSoundOff},
    {"noSiren", "Отключить звук сирены", &Settings::m_bSoundOff_Siren},
    {"noSirenWithOwnSound", "Отключить звук сирены для сообщений с прикреплённым звуком",
     &Settings::m_bSoundOff_SirenIfHasOwnSound},
    {"noReminder", "Отключить звук напоминания неквитированных сообщений", &Settings::m_bSoundOff_Remind},
    {"noOwnSounds", "Отключить звуки, прикреплённые к сообщениям", &Settings::m_bSoundOff_MAttach},
};

constexpr Option kLossOptions[] = {
    {"reportModem", "Генерировать сообщ.'<>ПРОПАЛ/ВОССТАНОВИЛСЯ МОДЕМ'", &Settings::m_ModemDisappMessage},
    {"reportReceiver", "Генерировать сообщ.'<>ПРОПАЛ/ВОССТАНОВИЛСЯ IP-ПРИЁМНИК'", &Settings::m_IPRecieverDisappMessage},
    {"ignorePanelLoss", "Не генерировать сообщение \"<> ПУЛЬТ НЕ ПОДКЛЮЧЕН\"",
     &Settings::m_bDontShow_PULT_NE_PODKLU4EN},
};

class CPropCommonSetsDialog final : public RecordPage {
public:
    explicit CPropCommonSetsDialog(const SettingsContext& context) : RecordPage(context, "common")
    {
        QLayout* left = InColumn({MakeGroup("Отображение", MakeOptions(kDisplayOptions)),
                                  MakeGroup("Обработка сообщений", MakeOptions(kProcessingOptions)),
                                  MakeGroup("Звуки", MakeOptions(kSoundOptions)), MakeLossGroup(), Stretch{}});
        QLayout* right = InColumn({
            MakeTimersGroup(),
            MakeJournalGroup(),
            MakeReserveCopyGroup(),
            MakeGroup("Программа для звонка владельцу объекта",
                      InRow({BindText("dialProgram", &Settings::m_calltoProgrammString)})),
            new PanelPortBox(m_runtime, [this](const Settings& settings) { StoreSettings(settings); }),
            Stretch{},
        });
        setLayout(InColumn({MakeScrolled(InRow({left, right})), MakePageButtons([this] { ShowDefaults(); })}));
        ShowCurrent();
        m_nextCopyTimer.Start(kNextCopyPeriod);
        // The journal's line about it lies behind the sheet, and gives no reason.
        connect(&m_runtime.Upkeep().Copier(), &ReserveCopier::Failed, this, [this](const QString& reason) {
            m_runtime.Ui().Notify(
                {.text = "Не удалось сделать резервную копию базы.\r\n\r\n" + reason, .severity = Severity::Error});
        });
    }

private:
    QVBoxLayout* MakeOptions(std::span<const Option> options)
    {
        QVBoxLayout* column = InColumn({});
        column->setSpacing(kOptionSpacing);
        for (const Option& option : options)
            column->addWidget(BindCheck(option.name, option.caption, option.member));
        return column;
    }

    /// A number that the record takes through a setter of its own, which knows its range.
    NumberField* BindSeconds(const QString& name, quint16 (Settings::*get)() const, void (Settings::*set)(int))
    {
        NumberField* field = Watched(new NumberField(name, 0, kLargestWord));
        Bind([=](const Settings& settings) { field->SetValue((settings.*get)()); },
             [=](Settings& settings) { (settings.*set)(int(field->Clamped())); });
        return field;
    }

    QLayout* WithFolderButton(QLineEdit* folder, std::function<QString()> initialFolder)
    {
        const auto choose = [=, this] {
            const LampPanelAway away(*this);
            if (const auto chosen = ChooseFolderDialog(&m_sheet, platform::MapStoredPath(initialFolder())))
                folder->setText(*chosen);
        };
        return InRow({folder, MakeSmallButton(folder->objectName() + "Browse", "...", choose)});
    }

    QGroupBox* MakeLossGroup()
    {
        NumberField* panelCheck =
            BindNumber("panelCheckSeconds", &Settings::m_wVPUlost_whenSayFirstTO, kShortestPanelCheck);
        return MakeGroup(
            "Сообщения станции",
            InColumn({m_reportSilence, InRow({m_silenceSeconds, "секунд отсутствовали сообщений в эфире", Stretch{}}),
                      MakeOptions(kLossOptions),
                      InRow({"Интервал проверки пульта", panelCheck, "30...65535 сек", Stretch{}})}));
    }

    QGroupBox* MakeTimersGroup()
    {
        const auto withRange = [](NumberField* field, const QString& range) {
            return InRow({field, range, Stretch{}});
        };
        return MakeGroup(
            "Фильтр повторов и игнорирование тревожных сообщений (ИТС)",
            FormRows({
                {"Таймер повторов обычных сообщений",
                 withRange(BindSeconds("repeatSeconds", &Settings::GetKyrTimeout, &Settings::SetKyrTimeout),
                           "(21...180) сек.")},
                {"Таймер повторов сообщений 4+2",
                 withRange(BindSeconds("repeat4p2Seconds", &Settings::Get4p2Timeout, &Settings::Set4p2Timeout),
                           "(21...300) сек.")},
                {"Длительность ИТС",
                 withRange(BindSeconds("ignoreSeconds", &Settings::GetItsTimeout, &Settings::SetItsTimeout),
                           "(60...14400) сек.")},
                {{},
                 BindCheck("allowIgnoring",
                           "Включить возможность использования ИТС при помощи пункта меню лампочки объекта",
                           &Settings::m_bOnceObjectQuiting)},
            }));
    }

    QGroupBox* MakeJournalGroup()
    {
        NumberField* size = Watched(new NumberField("journalSize", 0, kLargestTypedCount));
        NumberField* remainder = Watched(new NumberField("journalRemainder", 0, kLargestTypedCount));
        Bind(
            [=](const Settings& settings) {
                size->SetValue(settings.m_dwdRowsInWatcherGrid);
                remainder->SetValue(settings.m_dwdLogRemainderValue);
            },
            [=](Settings& settings) {
                settings.SetLogLimit(quint32(size->Clamped()));
                settings.UpdateLogAutoSave(quint32(remainder->Clamped()));
            });
        QLineEdit* folder = BindText("journalFolder", &Settings::m_csLogSavePath__);
        folder->setMaxLength(Settings::kLogFolderLength);

        // The server saves the journal for all workstations.
        QWidget* autoSave = Panel(
            FormRows({{"Оставлять сообщений после автосохранения:", remainder},
                      {"Папка для файлов журнала (*.ws):", WithFolderButton(folder, Settings::GetDefaultLogFolder)}}));
        autoSave->setEnabled(!m_state.IsClient());
        return MakeGroup("Журнал событий",
                         InColumn({InRow({"Размер журнала событий:", size, "сообщений", Stretch{}}), autoSave}));
    }

    QGroupBox* MakeReserveCopyGroup()
    {
        QLayout* folder = WithFolderButton(BindText("copyFolder", &Settings::m_rescopy_csPathTo__),
                                           [this] { return m_state.m_settings.m_rescopy_csPathTo__; });
        QLayout* count =
            InRow({BindNumber("copyCount", &Settings::m_rescopy_byMaxNumOfFiles, kFewestCopies), "(3...255)", Stretch{},
                   MakeButton("copyNow", "Сделать копию сейчас", [this] { CopyNow(); })});
        m_copyDetails = Panel(FormRows({{"Папка для копий:", folder}, {"Хранить копий:", count}}));
        return MakeGroup("Резервное копирование базы данных каждый час",
                         InColumn({InRow({m_copyOn, Stretch{}, "Следующая копия:", m_nextCopy}), m_copyDetails}));
    }

    /// Controls that are enabled together.
    static QWidget* Panel(QLayout* controls)
    {
        auto* panel = new QWidget;
        panel->setLayout(controls);
        controls->setContentsMargins({});
        return panel;
    }

    bool MakesCopies() const { return m_copyOn->isChecked() && m_state.IsServer(); }

    void EnableControls() override
    {
        m_copyDetails->setEnabled(MakesCopies());
        m_silenceSeconds->setEnabled(m_reportSilence->isChecked());
        ShowNextCopy();
    }

    void ShowNextCopy()
    {
        const QDateTime& next = m_state.m_settings.m_nextReserveCopy;
        m_nextCopy->setText(MakesCopies() && next.isValid() ? next.toString("h:mm:ss") : "---");
    }

    void CopyNow()
    {
        if (RequireSaved())
            m_runtime.Upkeep().Copier().CopyNow();
    }

    void Save() override
    {
        Settings settings = EditedSettings();
        // Making it would hang. The journal goes into the default folder as long as this one is missing.
        if (platform::IsAnswering(platform::MapStoredPath(settings.m_csLogSavePath__)))
            settings.PrepareLogFolder();
        if (settings.m_dwdRowsInWatcherGrid != m_state.m_settings.m_dwdRowsInWatcherGrid) {
            RestartWith(settings);
            ShowCurrent();
        } else if (StoreSettings(settings)) {
            m_runtime.Upkeep().Copier().Schedule();
            RefilterJournal();
            ShowCurrent();
        }
    }

    QCheckBox* m_reportSilence =
        BindCheck("reportSilence", "Генерировать сообщ.'<>ПРОПАДАНИЕ СООБЩЕНИЙ СИСТЕМЫ!!!' , если",
                  &Settings::m_bCounterOfEfirIsOn);
    NumberField* m_silenceSeconds = BindNumber("silenceSeconds", &Settings::m_wCounterOfEfirTriggerValue);
    QCheckBox* m_copyOn = BindCheck("copyOn", "Включить", &Settings::m_rescopy_bOn);
    QWidget* m_copyDetails = nullptr;
    QLabel* m_nextCopy = MakeLabel("nextCopy");
    platform::Timer m_nextCopyTimer{[this] { ShowNextCopy(); }};
};

} // namespace

QWidget* MakeCommonPage(const SettingsContext& context)
{
    return new CPropCommonSetsDialog(context);
}
