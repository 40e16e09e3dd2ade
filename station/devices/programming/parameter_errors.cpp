#include "station/devices/programming/parameter_errors.h"

#include <array>

Failure ParameterFailure(ParameterError error)
{
    static constexpr std::array kTexts = {
        "Нет запрошенной вкладки",
        "Нет запрошенного контрола",
        "указатель на параметр == 0",
        "ID контрола ==0",
        "ID контрола слишком большой",
        "количество бит в параметре ==0",
        "рекурсия > 1",
        "рекурсия для фантомного параметра",
        "SDTerr_BitPoleHasZeroMask",
        "SDTerr_BitPoleMaskDoNotLikeToBitsNum",
        "SDTerr_UnKnownBitsNum",
        "SDTerr_MinValueMoreThanMaxOne",
        "SDTerr_AddressMoreThenMap24",
        "SDTerr_CantInitAParamOfFantomParam",
        "SDTerr_UnknownFantomTypeFound",
        "SDTerr_DialogHasNoCtrlWithThisID",
        "SDTerr_MIrrorDestError",
        "SDTerr_MIrrorSrcError",
        "SDTerr_ChecksGrid_BitsNumNot1",
        "шаг",
        "длина таблицы",
        "выход за край карты",
        "ошибка в описании параметра (SDTerr_ParamInfoSelfCheckError)",
    };
    static_assert(kTexts.size() == std::size_t(ParameterError::UnsoundDescriptor));
    return {kTexts.at(std::size_t(error) - 1)};
}
