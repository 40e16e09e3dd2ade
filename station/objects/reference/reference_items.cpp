#include "station/objects/reference/reference_items.h"

#include "common/bytes/byte_io.h"
#include "common/text/cp1251.h"

#include <algorithm>
#include <map>

namespace {

constexpr int kRegionLength = 3;

QString WithoutLeadingSpace(const QString& text)
{
    const auto first = std::ranges::find_if_not(text, [](QChar character) { return character.isSpace(); });
    return text.mid(int(first - text.begin()));
}

} // namespace

void s_MessTypeItem::m_SetTextTrimmed(const QString& text)
{
    MESS_TEXT = WithoutLeadingSpace(text);
}

void s_MessTypeItem::m_SetDefTextTrimmed(const QString& text)
{
    DEF_MESS_TEXT = WithoutLeadingSpace(text);
}

void s_MessTypeItem::m_SetLoaderTextTrimmed(const QString& text)
{
    LOADER_TEXT = WithoutLeadingSpace(text);
}

QString s_MessTypeItem::m_GetDefText() const
{
    // The table is indexed by code, so an item's number in it is its code.
    return DEF_MESS_TEXT.isEmpty() ? QString("Текст DEF_MESS_TEXT не задан,код %1,№ %1").arg(code) : DEF_MESS_TEXT;
}

QString NumberShift::RegionText() const
{
    const QByteArray bytes = ByteWriter().U32(REGIONNAME).Data();
    return FromCp1251(bytes.left(int(qstrnlen(bytes.constData(), kRegionLength))));
}

void NumberShift::SetRegionText(const QString& text)
{
    REGIONNAME = ByteReader(ToCp1251(text.left(kRegionLength)).leftJustified(sizeof REGIONNAME, '\0')).U32();
}

QString BuiltInActionText(int action)
{
    static const std::map<int, const char*> kTexts = {
        {0, "_нет действия_"},
        {1, "Неисправность зоны"},
        {2, "Постановка на охрану"},
        {3, "Снятие"},
        {4, "Нарушение зоны"},
        {5, "Восстановление одного или нескольких зон"},
        {7, "ПОЖАР-1"},
        {8, "_нет действия_"},
        {9, "Тестовые импульсы"},
        {10, "Пропадание 220V"},
        {11, "Восстановление 220V"},
        {12, "Разряд аккумулятора"},
        {13, "Восстановление аккумулятора"},
        {14, "Восстановление всех зон"},
        {255, "Сообщение 255 (пустое)"},
    };
    const auto text = kTexts.find(action);
    return text == kTexts.end() ? QString() : text->second;
}
