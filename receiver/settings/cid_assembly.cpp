#include "receiver/settings/cid_assembly.h"

#include "receiver/settings/section_reader.h"

namespace {

constexpr s_constant_name kPar1Names[] = {{0, "none"}, {1, "siglevel"}, {2, "part_old"}};
constexpr s_constant_name kPar2Names[] = {{0, "none"}, {1, "SIMcardID"}};
constexpr s_constant_name kQualifierNames[] = {{0, "_R_E"}, {1, "_1_3"}};
constexpr s_constant_name kPostfixNames[] = {{0, "none"}, {1, "x14"}, {2, "x0dx0a"}};

s_cid_template TemplateWithPrefix(const QString& prefix, const QString& name)
{
    s_cid_template result{{}, name};
    result.assembly.m_cid_assemb_prefix = prefix;
    return result;
}

} // namespace

s_CID_converter_new_stream ReadCidAssembly(const QVariant& section)
{
    const CSectionReader reader(section);
    s_CID_converter_new_stream assembly;
    reader.Read("m_cid_assemb_prefix", assembly.m_cid_assemb_prefix);
    reader.ReadConstant("m_cid_assemb_par1", assembly.m_cid_assemb_par1, kPar1Names);
    reader.ReadConstant("m_cid_assemb_par2", assembly.m_cid_assemb_par2, kPar2Names);
    reader.Read("m_cid_assemb_const18", assembly.m_cid_assemb_const18);
    reader.Read("m_cid_assemb_objnum", assembly.m_cid_assemb_objnum);
    reader.ReadConstant("m_cid_assemb_Q", assembly.m_cid_assemb_Q, kQualifierNames);
    reader.Read("m_cid_assemb_codeXYZ", assembly.m_cid_assemb_codeXYZ);
    reader.Read("m_cid_assemb_partitionGG", assembly.m_cid_assemb_partitionGG);
    reader.Read("m_cid_assemb_dataCCC", assembly.m_cid_assemb_dataCCC);
    reader.ReadConstant("m_cid_assemb_postfix", assembly.m_cid_assemb_postfix, kPostfixNames);
    reader.Read("m_cid_options_resend_reg_modem", assembly.m_cid_options_resend_reg_modem);
    return assembly;
}

QVariantMap WriteCidAssembly(const s_CID_converter_new_stream& assembly)
{
    return {{"m_cid_assemb_prefix", assembly.m_cid_assemb_prefix},
            {"m_cid_assemb_par1", StoredConstant(assembly.m_cid_assemb_par1, kPar1Names)},
            {"m_cid_assemb_par2", StoredConstant(assembly.m_cid_assemb_par2, kPar2Names)},
            {"m_cid_assemb_const18", assembly.m_cid_assemb_const18},
            {"m_cid_assemb_objnum", assembly.m_cid_assemb_objnum},
            {"m_cid_assemb_Q", StoredConstant(assembly.m_cid_assemb_Q, kQualifierNames)},
            {"m_cid_assemb_codeXYZ", assembly.m_cid_assemb_codeXYZ},
            {"m_cid_assemb_partitionGG", assembly.m_cid_assemb_partitionGG},
            {"m_cid_assemb_dataCCC", assembly.m_cid_assemb_dataCCC},
            {"m_cid_assemb_postfix", StoredConstant(assembly.m_cid_assemb_postfix, kPostfixNames)},
            {"m_cid_options_resend_reg_modem", assembly.m_cid_options_resend_reg_modem}};
}

const std::vector<s_cid_choice>& CidPar1Choices()
{
    static const std::vector<s_cid_choice> choices{{0, "0"}, {1, "Уровень сигнала с объекта"}, {2, "Раздел 'Кирел'"}};
    return choices;
}

const std::vector<s_cid_choice>& CidPar2Choices()
{
    static const std::vector<s_cid_choice> choices{{0, "0"}, {1, "Номер SIM-карты объекта"}};
    return choices;
}

const std::vector<s_cid_choice>& CidQualifierChoices()
{
    static const std::vector<s_cid_choice> choices{
        {0, "\"R\" - восстановление, постановка / \"E\" - новое, тревога, снятие"},
        {1, "\"1\" - восстановление, постановка / \"3\" - новое, тревога, снятие"}};
    return choices;
}

const std::vector<s_cid_choice>& CidPostfixChoices()
{
    static const std::vector<s_cid_choice> choices{{0, "<нет>"}, {1, "[DC4]", "\x14"}, {2, "[CR][LF]", "\r\n"}};
    return choices;
}

QString CidPostfixCharacters(s_cid_assemb_postfix__constlist postfix)
{
    for (const auto& choice : CidPostfixChoices()) {
        if (choice.value == static_cast<quint32>(postfix))
            return choice.characters;
    }
    return {};
}

const std::vector<s_cid_template>& CidStandardTemplates()
{
    static const std::vector<s_cid_template> templates{TemplateWithPrefix("5", "ПО \"Кобра\""),
                                                       TemplateWithPrefix("1", "ПО \"Абстрактное приложение 1"),
                                                       TemplateWithPrefix("2", "ПО \"Абстрактное приложение 2")};
    return templates;
}
