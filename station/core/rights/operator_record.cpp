#include "station/core/rights/operator_record.h"

#include "station/core/rights/password_hash.h"

namespace {

constexpr OperatorRightInfo kRights[] = {
    {J_viewonly, "J_viewonly", "ТОЛЬКО ПРОСМОТР"},
    {J_zonez, "J_zonez", "управление зонами (вкл/выкл)"},
    {J_test_zorvan, "J_test_zorvan", "восстановление Тестовых и Охранных"},
    {J_quiting, "J_quiting", "квитирование"},
    {J_patrul, "J_patrul", "сообщение \"Патруль\""},
    {J_alarmed_broken, "J_alarmed_broken", "взятие тревожных зон (с лампочки)"},
    {J_accum, "J_accum", "восстановление/сброс аккумулятора"},
    {J_220, "J_220", "восстановление/сброс 220"},
    {J_fire, "J_fire", "восстановление/сброс \"Внимание Пожар\""},
    {J_postanovka, "J_postanovka", "постановка/снятие объекта"},
    {J_movesortLamps, "J_movesortLamps", "перемещение и сортировка лампочек"},
    {J_sendFBfrLampz, "J_sendFBfrLampz", "отправка сообщений обратной связи"},
    {C_come_in, "C_come_in", "ЕСТЬ ДОСТУП В КОНФИГУРАТОР"},
    {C_obj_create, "C_obj_create", "создание"},
    {C_obj_del, "C_obj_del", "удаление"},
    {C_obj_edit, "C_obj_edit", "изменение"},
    {C_oper_create, "C_oper_create", "создание"},
    {C_oper_del, "C_oper_del", "удаление"},
    {C_oper_edit, "C_oper_edit", "изменение"},
    {C_objtype_create, "C_objtype_create", "создание"},
    {C_objtype_del, "C_objtype_del", "удаление"},
    {C_objtype_edit, "C_objtype_edit", "изменение"},
    {C_net_edit, "C_net_edit", "доступ к сетевым настройкам"},
    {C_GlobalFB_edit, "C_GlobalFB_edit", "доступ к настройкам Обр.связи"},
    {kOperatorSoundsOff, nullptr, "отключить звуки для оператора"},
};

} // namespace

std::span<const OperatorRightInfo> OperatorRightsTable()
{
    return kRights;
}

QString NormalizeOperatorPassword(QString password)
{
    return password.remove(' ').left(kOperatorPasswordLength);
}

void s_OperatorRecord::SetPassword(const QString& typed)
{
    passwordHash = HashPassword(NormalizeOperatorPassword(typed));
}

bool s_OperatorRecord::CheckPassword(const QString& typed) const
{
    return VerifyPassword(NormalizeOperatorPassword(typed), passwordHash);
}

QString OperatorRightsListing(const s_OperatorRecord& record)
{
    QString text = "Права оператора\r\n" + record.name + "\r\n\r\n";
    for (const OperatorRightInfo& info : kRights) {
        if (info.name)
            text += QString("-%1= %2\r\n").arg(info.name).arg(int{record.Has(info.right)});
    }
    return text;
}
