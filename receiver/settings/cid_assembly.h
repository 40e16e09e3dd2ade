#pragma once

#include <QVariantMap>

#include <vector>

// A hand-edited config.json can put any number into these four; an unknown one acts like value 0.

/// Content of the two-digit slot after the prefix.
enum class s_cid_assemb_par1__constlist : quint32 { none, siglevel, part_old };
/// Content of the one-digit slot.
enum class s_cid_assemb_par2__constlist : quint32 { none, SIMcardID };
/// Whether the qualifier is a letter or a digit.
enum class s_cid_assemb_Q__constlist : quint32 { _R_E, _1_3 };
/// What ends a line.
enum class s_cid_assemb_postfix__constlist : quint32 { none, x14, x0dx0a };

/// How the configurable pieces of a relayed Contact ID line are filled.
struct s_CID_converter_new_stream {
    QString m_cid_assemb_prefix = "5";
    s_cid_assemb_par1__constlist m_cid_assemb_par1 = s_cid_assemb_par1__constlist::siglevel;
    s_cid_assemb_par2__constlist m_cid_assemb_par2 = s_cid_assemb_par2__constlist::none;
    QString m_cid_assemb_const18 = "18";
    s_cid_assemb_Q__constlist m_cid_assemb_Q = s_cid_assemb_Q__constlist::_R_E;
    s_cid_assemb_postfix__constlist m_cid_assemb_postfix = s_cid_assemb_postfix__constlist::x14;
    bool m_cid_options_resend_reg_modem = false; ///< Also relay "Регистрация модема".

    // Only kept and saved: a line always takes these four from its message.
    quint32 m_cid_assemb_objnum = 0;
    quint32 m_cid_assemb_codeXYZ = 0;
    quint32 m_cid_assemb_partitionGG = 0;
    quint32 m_cid_assemb_dataCCC = 0;

    bool operator==(const s_CID_converter_new_stream&) const = default;
};

s_CID_converter_new_stream ReadCidAssembly(const QVariant& section);
QVariantMap WriteCidAssembly(const s_CID_converter_new_stream& assembly);

/// One entry of a choice list of the settings dialog.
struct s_cid_choice {
    quint32 value;
    QString text;
    QString characters = {}; ///< Terminators only: what goes on the line.
};

const std::vector<s_cid_choice>& CidPar1Choices();
const std::vector<s_cid_choice>& CidPar2Choices();
const std::vector<s_cid_choice>& CidQualifierChoices();
const std::vector<s_cid_choice>& CidPostfixChoices();

/// The characters that end a line; none for an unknown value.
QString CidPostfixCharacters(s_cid_assemb_postfix__constlist postfix);

/// Ready-made line settings for a known monitoring program.
struct s_cid_template {
    s_CID_converter_new_stream assembly;
    QString name;
};

const std::vector<s_cid_template>& CidStandardTemplates();
