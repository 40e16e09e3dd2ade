#include "station/devices/programming/device_models.h"

#include "common/bytes/byte_io.h"

namespace {

using Type = s_SDT_ParamInfo::Type;

constexpr quint32 kFactoryInstallerPassword = 902119;
constexpr quint16 kFactoryMenuPassword = 0;
constexpr quint8 kFactoryFilters = 0x80;
constexpr quint8 kFactoryRepeatSeconds = 30;

PageParameter Flag(quint16 number, const char* name, int address, quint8 mask, const QString& caption)
{
    return {{number, name, Type::CheckBox, address, 1, mask}, caption};
}

/// The first choice is the clear bit.
PageParameter Choice(quint16 number, const char* name, int address, quint8 mask, const QString& caption,
                     const QStringList& choices)
{
    return {{number, name, Type::ChoiceInColumn, address, 1, mask}, caption, choices};
}

PageParameter Number(quint16 number, const char* name, int address, int bits, quint64 least, quint64 most,
                     const QString& caption)
{
    return {{number, name, Type::Decimal, address, bits, 0, least, most}, caption};
}

PageParameter List(quint16 number, const char* name, int address, const QString& caption, const QStringList& choices)
{
    return {{number, name, Type::ComboIndex, address, 8, 0, 0, 9}, caption, choices};
}

PageParameter PortSpeed(quint16 number, const char* name, int address, const QString& caption)
{
    return List(number, name, address, caption,
                {"300", "600", "1200", "2400", "4800", "9600", "19200", "38400", "57600", "115200"});
}

// Both panels keep the same four bytes, at different places: a byte of switches, the repeat timer and the password
// of the menu.

ParameterGroup MessagesGroup(int switches, const PageParameter& highestChannel)
{
    const QStringList takeOrNot = {"Не принимать", "Принимать"};
    return {"Сообщения",
            {Choice(2, "periodicFilter", switches, 0x80,
                    "Фильтр для приёма периодических сообщений в память, а также на ЖК-индикатор в ПКП", takeOrNot),
             Choice(10, "modemRegistration", switches, 0x02,
                    "Сообщение о регистрации GSM-модема в память, а также на ЖК-индикатор в ПКП", takeOrNot),
             Number(4, "repeatTimer", switches + 1, 8, 21, 180, "Таймер фильтра повторов сообщений (21…180 сек)"),
             highestChannel,
             Flag(7, "dropRepeats", switches, 0x10, "Не передавать повторы сообщений в программу станции"),
             Flag(8, "lowerObjectNumber", switches, 0x08,
                  "Уменьшить номер объекта на 1, во всех сообщениях с кодировкой 4+2")}};
}

PageParameter Protocol(int switches)
{
    return Choice(9, "protocol", switches, 0x04, "Тип протокола", {"Zorvan", "Кобра"});
}

PageParameter ObxSpeed(int switches)
{
    return Choice(500, "obxSpeed", switches, 0x20, "Скорость на линии OBX", {"4800", "19200"});
}

ParameterGroup PasswordsGroup(int switches, int installerPassword)
{
    return {
        "Пароли",
        {Number(1, "installerPassword", installerPassword, 24, 100000, 999999, "Пароль установщика (100000...999999)"),
         Number(5, "menuPassword", switches + 2, 16, 0, 9999, "Пароль доступа к МЕНЮ с клавиатуры ПКП (0…9999)")}};
}

s_fx2_device_model Kyr2000()
{
    constexpr int kSwitches = 0;
    ByteWriter map;
    map.U8(kFactoryFilters).U8(kFactoryRepeatSeconds).U16(kFactoryMenuPassword).U32(kFactoryInstallerPassword).U8(2);
    return {224,
            "ПКП Кирел2000",
            map.PadTo(24).Data(),
            {PasswordsGroup(kSwitches, 4),
             MessagesGroup(kSwitches, Number(6, "highestChannel", 8, 8, 1, 15,
                                             "Максимально возможный номер канала для прослушивания (1...15)")),
             {"Связь",
              {Choice(3, "comSpeed", kSwitches, 0x40, "Скорость COM-порта станции", {"9600", "57600"}),
               ObxSpeed(kSwitches), Protocol(kSwitches)}}}};
}

s_fx2_device_model Kyr2000Version8()
{
    constexpr int kSwitches = 32;
    ByteWriter map;
    map.U8(9).U8(9).U8(5).U8(9).U8(0x80).U8(0).U32(kFactoryInstallerPassword).PadTo(kSwitches);
    map.U8(kFactoryFilters).U8(kFactoryRepeatSeconds).U16(kFactoryMenuPassword).U8(1);
    return {232,
            "ПКП Кирел2000, версия 8",
            map.PadTo(128).Data(),
            {PasswordsGroup(kSwitches, 6),
             MessagesGroup(kSwitches, Number(6, "highestChannel", 36, 8, 0, 255,
                                             "Максимально возможный номер канала для прослушивания (0...255)")),
             {"USB1", {Flag(310, "usb1On", 4, 0x80, "Порт включен"), PortSpeed(300, "usb1Speed", 0, "Скорость порта")}},
             {"USB2", {Flag(311, "usb2On", 4, 0x40, "Порт включен"), PortSpeed(301, "usb2Speed", 1, "Скорость порта")}},
             {"Внешний COM-порт",
              {Flag(313, "comOn", 4, 0x10, "Порт включен"), PortSpeed(303, "comSpeed", 3, "Скорость порта"),
               Choice(201, "comPeer", 5, 0x01, "Через преобразователь подключен к",
                      {"центральному серверу", "компьютеру с программой мониторинга"})}},
             {"Связь",
              {List(42, "programmingPort", 10, "Выбор порта для программирования", {"USB1", "USB2"}),
               ObxSpeed(kSwitches), Protocol(kSwitches)}},
             {"Contact ID",
              {Choice(10, "contactIdForm", 5, 0x80, "Декодирование",
                      {"Перекодирование в формат \"Кирел\"", "Сообщения остаются в формате \"Contact-ID\""}),
               Choice(200, "deviceTestCode", 5, 0x40, "Тест прибора",
                      {"Передавать тест прибора кодом \"Охранный периодический сигнал\"",
                       "Передавать тест прибора кодом \"Тестовый периодический сигнал\""})}}}};
}

} // namespace

const s_fx2_device_model* FindDeviceModel(quint16 deviceType)
{
    static const std::array models = {Kyr2000(), Kyr2000Version8()};
    const auto found = std::ranges::find(models, deviceType, &s_fx2_device_model::deviceType);
    return found == models.end() ? nullptr : &*found;
}
