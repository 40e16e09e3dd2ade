#pragma once

#include "common/default_keys.h"
#include "platform/result.h"
#include "station/core/records/mess_filter.h"
#include "station/core/records/send_way.h"
#include "station/core/rights/workstation_number.h"
#include "station/core/rights/workstation_record.h"

#include <QDateTime>
#include <QString>

#include <map>
#include <optional>

/// The settings that "default settings" resets. Most members are stored under their own names.
struct ResettableSettings {
    // Station network.
    quint8 m_byWorkStation = kServerWorkstation; ///< Change it through SetWorkStation.
    s_MessFilterEx m_OwnWsRecord;                ///< This workstation's rights and filter, set by the reload.
    QString m_netLogin;                          ///< With which a client introduces itself to the server.
    QString m_netPassword;
    bool m_bEdiObjectsOnly_dntshow__log_Nmessz = false; ///< Only edits objects; loads no journal.

    // Receiver link.
    bool m_IPReceiv_On = true;
    quint16 m_25server_TCP_port = 4461;
    quint16 m_25server_listener_udp_port_of_obxetherdet_ForZorlink = 101; ///< Where devices listen for feedback.
    quint16 m_messageServicePort = 4440;                                  ///< Not stored.

    // Control panel and modems.
    QString m_comport_xxxx = "e_comport_none";
    quint16 m_wVPUlost_whenSayFirstTO = 60; ///< Seconds of silence before the panel's loss is first reported.
    quint16 m_panelLostRepeatSeconds = 300; ///< Not stored.
    struct Modems {
        QString m_Modem_N0_COM;
        QString m_UssdAdr_N0; ///< The USSD number of the balance request.
    } m_ModemsList;

    // Feedback to site devices.
    bool m_bInternetIsPriorityFroFB14 = false;
    bool m_bServer1_forFB14 = false;
    bool m_bServer2_forFB14 = false;
    quint8 m_byModemPodkluchenK_comp0_PKP1 = 0; ///< 0 through the computer's modem, 1 through the control panel.

    // Messages for the technician.
    QString m_technicsAddress; ///< A mail address or a telephone number.
    s_MessFilter m_technicsFilter;

    // Reserve copies of the database file.
    bool m_rescopy_bOn = false;
    quint8 m_rescopy_byHours = 0; ///< Only carried by the document.
    quint8 m_rescopy_byMaxNumOfFiles = 10;
    QDateTime m_nextReserveCopy; ///< Not stored.

    // Journal size, in rows. Change these through SetLogLimit and UpdateLogAutoSave.
    quint32 m_dwdRowsInWatcherGrid = 1000; ///< Kept in the settings store by the console.
    quint32 m_dwdLogAutoSaveValue = 950;
    quint32 m_dwdLogRemainderValue = 475;
    bool m_bLogAutoSave = true;
    QString m_csLogSavePath__ = GetDefaultLogFolder(); ///< A stored path: map it before use.

    // Messages that the station raises itself.
    bool m_ModemDisappMessage = true;
    bool m_IPRecieverDisappMessage = true;
    bool m_bDontShow_PULT_NE_PODKLU4EN = false;
    bool m_bCounterOfEfirIsOn = true;
    quint16 m_wCounterOfEfirTriggerValue = 3600; ///< Seconds without any message.

    // Seconds. Change these through their setters.
    quint16 m_wTMF_4p2_TimeOut = 120;   ///< Repeat window of "4+2" messages.
    quint16 m_wTMF_kyr_TimeOut = 21;    ///< Repeat window of all others.
    quint16 m_wTMF_ITS_TimeOut = 14400; ///< How long an object's alarms are ignored on request.

    // What is shown and acknowledged.
    bool m_bOnceObjectQuiting = false; ///< The lamp menu may start ignoring an object's alarms.
    bool m_bUseBlackChannelsLists = false;
    bool m_bShowTestInWatcherAndBaseLog = false;
    bool m_bShowMinInWatcherAndBaseLog = false; ///< Protection messages.
    bool m_bSEND_UNREGISTRED_OBJ_TO_BASE = false;
    bool m_bDontShowTrevozhIfEmptyMask = false;
    bool m_bDontShowShutedDownZonezMessages = false;
    bool m_bDontShowMaskIn_DOSTUP_POSTANOVKA = false;
    bool m_bShowGPSInLoaderLog = true;
    bool m_bAutoOffFromZorvan_byTest = false; ///< A test message disarms the object.
    bool m_bAutoOffFromZorvan_byAccess = false;
    bool m_bAutoSetWatcherCursorOnTop_byNewMess = false;
    bool m_AutoRemoveFromBottomWhenNoAlarms = false;
    bool m_bDoQuitingForTemperatureSensor = false;
    bool m_bQuitPeriodikaRepeatings = false; ///< Repeated losses of periodic messages need acknowledging.

    // Sounds.
    bool m_bSoundOff = false;
    bool m_bSoundOff_Siren = false;
    bool m_bSoundOff_SirenIfHasOwnSound = false;
    bool m_bSoundOff_Remind = false;
    bool m_bSoundOff_MAttach = false;  ///< Sounds attached to messages.
    bool m_bAlienWSsoundOff = false;   ///< No siren for other workstations' objects.
    bool m_bDontSiren_MinLost = false; ///< No siren when protection messages are lost.
    bool m_bDontSiren_Technic = false;

    quint16 m_wChopNum = 0; ///< Only carried by the document.

    static QString GetDefaultLogFolder() { return R"(C:\ZORVAN2\LOG\)"; }
};

/// A key or password as the last load found it.
struct SecretAsRead {
    QString stored; ///< Empty when its document could not be read.
    QString value;
    QString whyLocked = {}; ///< Empty unless `stored` is sealed and did not open, or there was no reading it.
};

/// The settings of one workstation. A plain value that belongs to the GUI thread: workers get copies of what they need.
struct s_ProgramSettings : ResettableSettings {
    static constexpr quint32 kDefaultLogRemainder = 100000;
    static constexpr int kLogFolderLength = 260;
    static constexpr quint16 kDefaultTunnelPort = 11965;
    static constexpr quint16 kDefaultTunnelClientPort = 3051;
    static constexpr auto kDefaultNetworkPort = "4444";

    QString m_panelPortName = "COM1";
    QString m_panelPortSpeed = "57600";

    QString m_netServerPort = kDefaultNetworkPort; ///< On which the server listens.
    QString m_netClientAddress;                    ///< Where a client finds the server.
    QString m_netClientPort = kDefaultNetworkPort;
    quint16 m_tonnel_port = kDefaultTunnelPort;       ///< Only carried by the document.
    quint16 m_client_port = kDefaultTunnelClientPort; ///< Only carried by the document.

    QString m_cabinetPort = "7777";
    bool m_Cabinet_ison = false;
    bool m_Cabinet_send_unreg_obj = false;

    struct R5TSms {
        QString m_CELL;
        bool m_ON = false;
    } m_SMSforR5T;
    struct BalanceRequest {
        qint32 m_period = 0; ///< 0 never, 1 daily, 2..8 Monday to Sunday. Without effect so far.
        QString m_Address;   ///< Who gets the result.
    } m_AutoAskBalansInfo;

    QString m_rescopy_csPathTo__;   ///< A stored path: map it before use.
    QString m_calltoProgrammString; ///< The program that dials a selected number.

    QString m_databaseUser = "SYSDBA";
    quint16 m_databasePort = 3050;

    // Secrets: stored protected, never logged.
    QString m_databasePassword = "quillfern";
    QString m_chiefPassword = "1"; ///< Given to the emergency chief when a database is made.
    QString m_linkKey = kDefaultLinkKey;
    QString m_deviceKey = kDefaultDeviceKey;
    QString m_programmingPassword = "902119";
    std::map<QString, SecretAsRead> m_secretsAsRead; ///< By their keys in the documents.

    /// Whether this value of a secret is only its sealed text, which did not open, or the default in place of one that
    /// could not be read. It must not be used then.
    bool IsLocked(const QString& secret) const;

    void SetDefaults() { static_cast<ResettableSettings&>(*this) = {}; }
    void SetTunnelDefaults();

    /// Writes or reads "settings_common.json" and "settings_zv3network.json" in the installation folder.
    /// A failed save leaves the old file and must reach the operator; it fails for a document that the last load could
    /// not read. A load always succeeds: what cannot be read keeps its value. `ways` only supplies two GUIDs that are
    /// written and never read back.
    Status SaveLoadJson(bool save, const s_SendWaysSetts& ways = {});

    quint8 GetWorkStation() const { return m_byWorkStation; }
    /// Anything but 1..50 is stored as 0. Returns what was stored.
    quint8 SetWorkStation(int number);

    QString GetNetLogin() const { return m_netLogin; }
    QString GetNetPassword() const { return m_netPassword; }
    void SetNetAccount(const QString& login, const QString& password);

    quint16 Get4p2Timeout() const { return m_wTMF_4p2_TimeOut; }
    quint16 GetKyrTimeout() const { return m_wTMF_kyr_TimeOut; }
    quint16 GetItsTimeout() const { return m_wTMF_ITS_TimeOut; }
    void Set4p2Timeout(int seconds); ///< 21..300
    void SetKyrTimeout(int seconds); ///< 21..180
    void SetItsTimeout(int seconds); ///< 60..14400

    /// Returns the limit within 1000..10000000 and, unless `dryRun`, stores it and moves the auto-save row with it.
    quint32 SetLogLimit(quint32 rows, bool dryRun = false);
    /// Derives the auto-save row from the limit. A remainder that is not below that row becomes half of it.
    void UpdateLogAutoSave(quint32 requestedRemainder = kDefaultLogRemainder);

    /// Frees the log folder's text of doubled separators and creates the folder. One that cannot be created gives way
    /// to the default folder.
    void PrepareLogFolder();

    void SetBalancePeriod(qint32 period);

    /// The way that reaches the technician; null when none does.
    QUuid GetTechnicsWayGuid(const s_SendWaysSetts& ways) const;

    /// The speed of the control-panel port for a row of its list.
    static std::optional<int> BaudRateOfIndex(int index);
};
