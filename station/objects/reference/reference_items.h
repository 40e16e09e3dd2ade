#pragma once

#include <QString>

#include <optional>

// The rows of the small reference tables.

/// MESS_SOUND_ISON.
enum class MessSoundMode : quint8 { Default = 0, Own = 1, Off = 2 };

/// Describes the sound file that MESS_SOUND_BODY holds.
struct StoredMessSound {
    quint32 size = 0;
    quint16 crc16 = 0;
    QString extension = {};

    bool operator==(const StoredMessSound&) const = default;
};

/// How the journal shows one message code: a row of MESS_TYPES. The texts are templates for `FormatText`.
struct s_MessTypeItem {
    quint16 code = 0;
    bool exists = false; ///< False for a code without a row.
    QString MESS_TEXT;   ///< The operator's own text.
    QString DEF_MESS_TEXT;
    QString LOADER_TEXT;
    quint8 COLOR = 0;
    quint8 USER_COLOR_INDX = 0;
    bool USER_COLOR_USED = false;
    bool IS_QUIT = false; ///< The message must be acknowledged.
    bool DEF_IS_QUIT = false;
    MessSoundMode soundMode = MessSoundMode::Default;
    std::optional<StoredMessSound> sound;

    // These drop leading white space.
    void m_SetTextTrimmed(const QString& text);
    void m_SetDefTextTrimmed(const QString& text);
    void m_SetLoaderTextTrimmed(const QString& text);

    /// The operator's text, or else the default one.
    QString m_GetText() const { return MESS_TEXT.isEmpty() ? m_GetDefText() : MESS_TEXT; }
    /// The default text, or a complaint that names the code.
    QString m_GetDefText() const;
    quint8 ColorIndex() const { return USER_COLOR_USED ? USER_COLOR_INDX : COLOR; }

    bool operator==(const s_MessTypeItem&) const = default;
};

/// A rapid-response team: a row of GBRS.
struct s_GbrItem {
    static constexpr int kLastNumber = 255;
    static constexpr int kNameLength = 300;
    static constexpr int kCellLength = 80;

    quint16 GBR_NUM = 0;
    QString GBR_NAME = {};
    QString GBR_CELL = {}; ///< A telephone number or a mail address.

    void m_SetDefaultName() { GBR_NAME = QString("ГБР %1").arg(GBR_NUM); }
    bool operator==(const s_GbrItem&) const = default;
};

/// A row of COLORS.
struct ColorItem {
    quint32 COLOR_CODE = 0; ///< Red in the low byte, then green, then blue.
    QString COLOR_NAME = {};

    bool operator==(const ColorItem&) const = default;
};

/// Moves the object numbers of one region's devices: a row of NUMBERSHIFTS.
struct NumberShift {
    qint16 REGGROUPID = 0;
    qint16 NUMBERSHIFT = 0;
    quint32 REGIONNAME = 0; ///< Up to three characters, the first in the low byte.

    QString RegionText() const;
    void SetRegionText(const QString& text);
    bool operator==(const NumberShift&) const = default;
};

/// The name of an action of the "4+2" and OBX tables that needs no row in OBX_MESS_ACTIONS; empty for the others.
QString BuiltInActionText(int action);
