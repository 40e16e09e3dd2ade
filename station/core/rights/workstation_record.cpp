#include "station/core/rights/workstation_record.h"

#include "station/core/rights/password_hash.h"

QString NormalizeWorkstationText(const QString& text, int maxLength)
{
    QString result = text.left(maxLength);
    for (const char unwanted : {'\'', '"', ' ', '\t'})
        result.replace(unwanted, '#');
    return result;
}

void s_MessFilterEx::SetLogin(const QString& text)
{
    login = NormalizeWorkstationText(text, kWorkstationLoginLength);
}

void s_MessFilterEx::SetName(const QString& text)
{
    name = NormalizeWorkstationText(text, kWorkstationNameLength);
}

void s_MessFilterEx::SetPassword(const QString& typed)
{
    passwordHash = HashPassword(NormalizeWorkstationText(typed, kWorkstationPasswordLength));
}

bool s_MessFilterEx::CheckPassword(const QString& typed) const
{
    return VerifyPassword(NormalizeWorkstationText(typed, kWorkstationPasswordLength), passwordHash);
}

QString WorkstationRightsListing(quint8 workstation, const WorkstationRights& rights)
{
    return QString("Права станции № %1\r\n"
                   "- доступ к базе = %2\r\n"
                   "- конфигуратор = %3\r\n"
                   "- квитирование = %4\r\n"
                   "- созд. отчётов = %5\r\n")
        .arg(int{workstation})
        .arg(int{rights.canEditBase})
        .arg(int{rights.canOpenConfigurator})
        .arg(int{rights.canQuit})
        .arg(int{rights.canReport});
}
