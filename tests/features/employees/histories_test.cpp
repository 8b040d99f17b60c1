// The forms of an employee's histories.
#include "list_fixture.h"

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::Not;

TEST_F(EmployeeList, WhatABoxOfAHistoryMakesSenselessGoesWithItAndComesBack)
{
    menu(117);
    user.selectRow("FABRE");
    user.command("Accidents du travail");
    user.command("Créer");
    user.click("Le salarié a eu un accident");
    user.fill("Date", "15/01/2026");
    user.click("Le salarié a eu un accident");
    EXPECT_EQ(user.text("Date"), "");
    user.click("Le salarié a eu un accident");
    EXPECT_EQ(user.text("Date"), "15/01/2026");
    user.click("Le salarié a eu un accident");
    user.command("Enregistrer");
    EXPECT_THAT(user.rows(), Not(Contains(Says("15/01/2026"))));
}

} // namespace
} // namespace ravo::test
