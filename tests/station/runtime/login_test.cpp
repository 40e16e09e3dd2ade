#include "station/runtime/shift/operator_login.h"

#include <gtest/gtest.h>

namespace {

OperatorLogin Login(quint16 preselected, LoginPurpose purpose)
{
    static const OperatorLogin::Operators operators = [] {
        OperatorLogin::Operators all{{0, {.name = "Нулевой", .number = 0}},
                                     {1, {.rights = C_come_in, .name = "Начальник", .number = 1}},
                                     {2, {.name = "Дежурный", .number = 2}},
                                     {3, {.name = "", .number = 3}}};
        all[1].SetPassword("Пароль");
        return all;
    }();
    return {operators, preselected, purpose, 1};
}

} // namespace

TEST(OperatorLogin, Verdicts)
{
    using enum LoginPurpose;
    using enum LoginVerdict;
    const struct {
        LoginPurpose purpose;
        std::optional<quint16> chosen;
        const char* password;
        LoginVerdict verdict;
    } cases[] = {
        {StartUp, 1, "Пароль", Accepted},      {StartUp, 1, " Пар оль", Accepted},
        {StartUp, 1, "пароль", WrongPassword}, {StartUp, 1, "", WrongPassword},
        {ChangeOperator, 2, "", Accepted},     {ChangeOperator, 2, "x", WrongPassword},
        {StartUp, {}, "", NoOperator},         {StartUp, 3, "", NoOperator},
        {StartUp, 9, "", NoOperator},          {Configurator, 1, "Пароль", Accepted},
        {Configurator, 2, "", NoRights},       {Configurator, 2, "x", WrongPassword},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Login(0, each.purpose).Check(each.chosen, each.password), each.verdict)
            << "operator " << each.chosen.value_or(0) << " with \"" << each.password << '"';
}

TEST(OperatorLogin, OnlyTheStartAcceptsAnOperatorWithoutPasswordUnasked)
{
    EXPECT_EQ(Login(2, LoginPurpose::StartUp).AutomaticChoice(), 2);
    EXPECT_FALSE(Login(2, LoginPurpose::ChangeOperator).AutomaticChoice());
    EXPECT_FALSE(Login(1, LoginPurpose::StartUp).AutomaticChoice());
    EXPECT_FALSE(Login(3, LoginPurpose::StartUp).AutomaticChoice());
    EXPECT_FALSE(Login(3, LoginPurpose::StartUp).Preselected());
    EXPECT_EQ(Login(300, LoginPurpose::ChangeOperator).Preselected(), 0);
    EXPECT_EQ(Login(1, LoginPurpose::StartUp).Choices().size(), 3u);
}
