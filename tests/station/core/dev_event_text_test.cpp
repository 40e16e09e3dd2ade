#include "station/core/text/dev_event_text.h"

#include <gtest/gtest.h>

TEST(DevEventText, NamesPatternsAndSourcesKeepTheirBlanks)
{
    using enum DevEventTextMode;
    const struct {
        std::uint32_t code;
        std::uint32_t data;
        DevEventTextMode mode;
        const char* text;
    } cases[] = {
        {83, 0, NameOrSource, "Восстановление пожарной зоны"},
        {83, 0, PatternOrSource, "Восстановление пожарной зоны  %s"},
        {120, 0, PatternOrSource, "Кнопка \"ТЕСТ\""},
        {74, 70, PatternOrSource, "Пропажа периодич. сообщения от р/у: Радио-расширитель выходов №7 "},
        {74, 70, Name, "Пропажа периодич. сообщения от р/у: "},
        {75, 63, NameOrSource, "Восст. периодич. сообщения от р/y: КЛВ-8 №16"},
        {59, 0, NameOrSource, "Нарушение (на КЛС) ТЕМПЕРА устр. Объектовый прибор"},
        {59, 16, NameOrSource, "Нарушение (на КЛС) ТЕМПЕРА устр. <резерв>"},
        {54, 16, NameOrSource, "Восст. темперной линии: Устройство на RS-485 №16"},
        {60, 114, NameOrSource, "Наруш. темперной линии: КЛВ-2"},
        {54, 256, PatternOrSource, "Восст. темперной линии: "},
        {125, 1, NameOrSource, "Сообщение: <резерв>"},
        {12, 0, NameOrSource, "Неизвестное сообщение 0x0C"},
        {83, 0, SameAsNameOrSource, "Восстановление пожарной зоны"},
        {80, 0x1AB, DevEventTextMode{5}, "Неизвестное сообщение 0x50 data 0x000001AB"},
        {125, 1, DevEventTextMode{0}, "Сообщение: <резерв>"},
        {12, 0, Name, "Неизвестное сообщение ???"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(m_a_DevEventText_ByCode(c.code, c.data, c.mode), c.text);
}
