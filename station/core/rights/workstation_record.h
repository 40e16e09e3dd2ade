#pragma once

#include "station/core/records/mess_filter.h"

#include <QString>

constexpr int kWorkstationLoginLength = 20;
constexpr int kWorkstationPasswordLength = 10;
constexpr int kWorkstationNameLength = 255;

/// The form of a workstation's login, password and name: quotes, blanks and tabs become '#', and the text is cut.
QString NormalizeWorkstationText(const QString& text, int maxLength);

struct WorkstationRights {
    bool canQuit = false;             ///< CAN_QUIT: acknowledge journal messages.
    bool canOpenConfigurator = false; ///< CAN_OPEN_PCONF
    bool canEditBase = false;         ///< CAN_EDIT_BASE: change and command objects from their lamps.
    bool canReport = false;           ///< CAN_REPORT

    /// What the server grants itself.
    static constexpr WorkstationRights All() { return {true, true, true, true}; }

    bool operator==(const WorkstationRights&) const = default;
};

/// One workstation of the station network: a row of WS_RIGHTS.
struct s_MessFilterEx {
    s_MessFilter filter;             ///< The messages that the server copies to it.
    bool withoutNewMessages = false; ///< Messages of kind 'N' are not passed to it.
    bool enabledToConnect = false;   ///< ISENABLETOCONNECT
    QString login;
    QString passwordHash; ///< Empty: no password.
    QString name;
    WorkstationRights rights;

    void Clear() { *this = {}; }

    // These apply NormalizeWorkstationText.
    void SetLogin(const QString& text);
    void SetName(const QString& text);
    void SetPassword(const QString& typed);
    bool CheckPassword(const QString& typed) const;

    bool operator==(const s_MessFilterEx&) const = default;
};

using s_WorkstationRecord = s_MessFilterEx;

/// The workstation's half of the rights listing in the About box.
QString WorkstationRightsListing(quint8 workstation, const WorkstationRights& rights);
