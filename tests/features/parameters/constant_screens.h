// A company on the standard plan, with one employee, and a user in front of its constants.
#pragma once

#include "core/payroll/constants/constant_definition.h"
#include "core/session/commands.h"
#include "features/parameters/constants/constant_list.h"
#include "features/parameters/constants/record/constant_entry.h"
#include "support/payroll/payroll_fixture.h"
#include "support/ui/scenario.h"

namespace ravo::test {

class ConstantScreens : public ::testing::Test, public PayrollCompany {
protected:
    ConstantScreens()
    {
        registerConstantScreens();
        hirePaid("0001", 3000);
    }

    void openList()
    {
        user.run([] { runCommand(118); });
    }

    void create(const QString& type, const QString& code)
    {
        user.run([] { CST_G_GereConstante({}); });
        user.click(type);
        user.click("Continuer");
        user.fill("Code", code);
    }

    void modify(const QString& code)
    {
        user.run([code] {
            const F_CST constante = *readConstante(code);
            CST_G_GereConstante({.mode = ModeFiche::Modification, .constante = &constante});
        });
    }

    // Saves; the constant must then open with nothing to save, and show `shown` in that field.
    void saveAndReopen(const QString& code, const QString& field, const QString& shown)
    {
        user.command("Enregistrer");
        ASSERT_EQ(user.screenNumber(), 0) << qPrintable(user.boxText());
        modify(code);
        EXPECT_THAT(user.text(field), Says(qPrintable(shown)));
        user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 0);
    }

    void typeCell(const QString& text)
    {
        user.type(text);
        user.press(Qt::Key_Return);
    }

    void defineScale(const QString& code, int rows)
    {
        DetailConstante detail;
        for (int row = 1; row <= rows; ++row)
            detail.bareme.push_back(
                {Operand::ofValue(row < rows ? 100 * row : 0), Operand::ofValue(row)});
        defineConstant(code, ConstanteBareme, [&](F_CST& c) {
            c.CT_Operande1 = int(Comparaison::Inferieur);
            c.CT_Constante2 = Operand::ofValue(250);
            rangeBareme(c, detail.bareme);
        });
        ASSERT_TRUE(writeDetail(*readConstante(code), detail));
    }

    // Every byte of the constants and of their side files.
    static QByteArray stored()
    {
        TBaseF set;
        QByteArray bytes;
        const auto add = [&](const auto& file) {
            for (const auto& record : records(file, 1))
                bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
        };
        add(set.add<F_CST>());
        add(set.add<F_CST_CUMUL>());
        add(set.add<F_CST_RUBRIQUE>());
        add(set.add<F_CSTBMOD>());
        return bytes;
    }

    void dismiss(int message)
    {
        ASSERT_FALSE(user.messages().empty());
        EXPECT_EQ(user.messages().back(), message);
        user.press(Qt::Key_Escape);
    }

    Scenario user;
};

} // namespace ravo::test
