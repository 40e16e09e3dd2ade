#include "receiver/codetables/device_address_names.h"

#include "common/device_codes.h"

#include <span>

namespace {

/// Neighbouring data values with one name. "%1" is the place in the run, counted from 1.
struct NameRun {
    quint32 first;
    quint32 count;
    const char* name;
};

constexpr NameRun kPanel{0, 1, "Объектовый прибор"};
constexpr NameRun kBusDevices{1, 16, "Устройство на RS-485 №%1"};
constexpr NameRun kConsoles{48, 16, "ДК-520 №%1"};
constexpr NameRun kRadioExpanders{64, 32, "Радио-расширитель выходов №%1"};

constexpr NameRun kTamperDevices[] = {kPanel, kBusDevices, kConsoles, kRadioExpanders, {114, 1, "ДК-18"}};
constexpr NameRun kKeypadLineDevices[] = {kPanel, {1, 15, kBusDevices.name}};
constexpr NameRun kRadioDevices[] = {kConsoles, kRadioExpanders};

constexpr NameRun kInformationMessages[] = {
    {0, 16, "Восстановился прибор на КЛС №%1 (КЛС вос.прб.хх)"},
    {48, 16, "Восстановление неизвестное устройство на RS-485 №%1"},
    {64, 16, "Восстановление ПУ на RS-485 №%1"},
    {80, 16, "Восстановление Кирел-РД на RS-485 №%1"},
    {96, 16, "Восстановление Расширитель зон на RS-485 №%1"},
    {112, 16, "Восстановление Термодатчик на RS-485 №%1"},
    {128, 16, "Восстановление батареи ДК-520 №%1"},
    {244, 1, "Восстановление КЛС (после КЗ)"},
    {245, 1, "Восстановление коммуникационной шины (после КЗ или обрыва)"},
    {246, 1, "Перезагрузка GSM модема"},
    {247, 1, "Вход в режим программирования"},
    {248, 1, "Выход из режима программирования"},
    {254, 1, "Восстановление батареи в радиорасширителе выходов"},
};

constexpr NameRun kErrorMessages[] = {
    {0, 16, "Нет связи прибор на КЛС №%1 (КЛС нет прб.хх)"},
    {16, 16, "На линии связи КЛС №%1 «Двойник»"},
    {32, 16, "Неудачная попытка связаться по телефонному номеру №%1"},
    {48, 16, "Нет связи неизвестное устройство на RS-485 №%1"},
    {64, 16, "Нет связи ПУ на RS-485 №%1"},
    {80, 16, "Нет связи Кирел-РД на RS-485 №%1"},
    {96, 16, "Нет связи Расширитель зон на RS-485 №%1"},
    {112, 16, "Нет связи Термодатчик на RS-485 №%1"},
    {128, 16, "Разряд батареи ДК-520 №%1"},
    {224, 1, "КЗ линии питания +12 В"},
    {241, 1, "Неисправность коммуникационной шины КЗ (КЗ на ОБХ)"},
    {242, 1, "Неисправность коммуникационной шины (Обрыв на ОБХ)"},
    {243, 1, "Нет сигналов контроля ОБХ (ОБХ нет контр.)"},
    {254, 1, "Разряд батареи в радиорасширителе выходов"},
    {255, 1, "Программная ошибка в приборе"},
};

/// A device's name follows the text of its code; an event's name stands alone.
enum class Names { Devices, Events };

struct SourceNames {
    CodeData data;
    Names kind;
    std::span<const NameRun> runs;
};

constexpr SourceNames kSources[] = {
    {CodeData::TamperSource, Names::Devices, kTamperDevices},
    {CodeData::KeypadLineSource, Names::Devices, kKeypadLineDevices},
    {CodeData::RadioSource, Names::Devices, kRadioDevices},
    {CodeData::Information, Names::Events, kInformationMessages},
    {CodeData::Error, Names::Events, kErrorMessages},
};

void AddTexts(DeviceAddressTexts& texts, const DeviceCode& code, const SourceNames& source)
{
    const QString prefix = code.name;
    for (quint32 value = 0; value <= 0xFF; ++value)
        texts[{code.code, value}] = prefix + "<резерв>";
    for (const NameRun& run : source.runs) {
        for (quint32 i = 0; i < run.count; ++i) {
            // Numbers are two characters wide, so that the names of one family line up.
            const QString name = QString(run.name).replace("%1", QString::number(i + 1).leftJustified(2));
            texts[{code.code, run.first + i}] = source.kind == Names::Devices ? prefix + name : name;
        }
    }
}

DeviceAddressTexts BuildTexts()
{
    DeviceAddressTexts texts;
    for (const DeviceCode& code : DeviceCodes()) {
        const auto source = std::ranges::find(kSources, code.data, &SourceNames::data);
        if (source != std::end(kSources))
            AddTexts(texts, code, *source);
    }
    return texts;
}

} // namespace

const DeviceAddressTexts& DeviceAddressNames()
{
    static const auto texts = BuildTexts();
    return texts;
}
