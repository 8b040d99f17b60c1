#include "core/payroll/alerts/alerts.h"

#include "core/database/own-format/own_files.h"
#include "core/runtime/calendar.h"
#include "core/runtime/program.h"
#include "core/session/users.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

class Alerts : public PayrollTest {
protected:
    Alerts()
    {
        for (const auto& [matricule, delai] : {std::pair("0001", 10), {"0002", 90}}) {
            hirePaid(matricule, 2000);
            fiche().FP_Medecine_.DateVisite = addDays(DonneDateDuJour(), delai);
            save();
        }
        defineConstant("VISITE", ConstantePredefinie, [](F_CST& k) {
            k.CT_CodeOperateur = 58; // the medical visit
            k.CT_Operande1 = 1;
        });
    }

    F_ALRT define(const std::function<void(F_ALRT&)>& fill)
    {
        return create<F_ALRT>([&](F_ALRT& definition) {
            definition.AL_Etat = DefinitionAlerte;
            definition.AL_UserDestinataire = ToutUtilisateur;
            definition.AL_NbreJoursAff = 30;
            fill(definition);
        });
    }
    static void onVisit(F_ALRT& definition)
    {
        definition.AL_TypeDAlerte = AlerteCalculee;
        definition.AL_DateDebutCst = Operand::ofCode(u"VISITE");
    }
    // As on another day, when the last run was the day before.
    static bool generateAgain(const std::function<void(F_ALRT&)>& change = {})
    {
        const auto definitions = openFile<F_ALRT>();
        for (F_ALRT& definition : records(definitions, 3)) {
            definition.AL_DateDernierTraitement = addDays(DonneDateDuJour(), -1);
            if (change)
                change(definition);
            EXPECT_TRUE(written(SMODIFIER(definitions)));
        }
        return generateAlertes();
    }
};

TEST_F(Alerts, AnAlertComesWhenItsDateIsNearAndNotAgainOnceDone)
{
    define(onVisit);
    ASSERT_TRUE(generateAlertes() && generateAgain());
    EXPECT_THAT(salariesEnAlerte(), ElementsAre("0001"));
    EXPECT_EQ(nombreAlertesNouvelles(), 1);
    ASSERT_TRUE(changeEtatAlerte(alertesOuvertes()[0].detail, AlerteVue));
    EXPECT_THAT(salariesEnAlerte(), ElementsAre("0001"));
    ASSERT_TRUE(changeEtatAlerte(alertesOuvertes()[0].detail, AlerteFaite));
    ASSERT_TRUE(generateAgain());
    EXPECT_THAT(salariesEnAlerte(), IsEmpty());
}

TEST_F(Alerts, AnAlertFollowsItsDateAndStaysUntilItIsDone)
{
    define([](F_ALRT& definition) {
        onVisit(definition);
        definition.AL_Decalage = 5;
    });
    ASSERT_TRUE(generateAlertes());
    EXPECT_THAT(salariesEnAlerte(), ElementsAre("0001"));
    for (const auto& [day, told] :
         {std::pair(12, 1), {200, 0}, {-60, 1}, {-61, 1}, {400, 0}, {-2000, 1}}) {
        select("0001");
        fiche().FP_Medecine_.DateVisite = addDays(DonneDateDuJour(), day);
        save();
        ASSERT_TRUE(generateAgain());
        EXPECT_EQ(alertesOuvertes("0001").size(), std::size_t(told)) << day;
    }
}

// Whoever comes after it has nothing to do about it.
TEST_F(Alerts, ADateForAllIsForThoseWhoWereThere)
{
    define([](F_ALRT& definition) { definition.AL_DateDebut = DonneDateDuJour(); });
    ASSERT_TRUE(generateAlertes());
    hirePaid("0003", 2000);
    ASSERT_TRUE(generateAgain(
        [](F_ALRT& definition) { definition.AL_DateDebut = addDays(DonneDateDuJour(), -60); }));
    EXPECT_THAT(salariesEnAlerte(), ElementsAre("0001", "0002"));
}

TEST_F(Alerts, WhatAnOlderVersionToldStays)
{
    const F_ALRT undated = define([](F_ALRT&) {});
    create<F_ALRTDETAIL>([&](F_ALRTDETAIL& told) {
        told.IdAlerte = undated.IdAlerte;
        told.SA_Matricule = "0001";
        told.ALD_DateReelle = DonneDateDuJour();
    });
    ASSERT_TRUE(generateAgain());
    EXPECT_EQ(all<F_ALRTDETAIL>().size(), 1u);
}

TEST_F(Alerts, ADefinitionMayConcernOneEmployeeOrOneUser)
{
    const DayNumber tomorrow = addDays(DonneDateDuJour(), 1);
    define([&](F_ALRT& definition) {
        definition.SA_Matricule = "0002";
        definition.AL_DateDebut = tomorrow;
    });
    define([&](F_ALRT& definition) {
        definition.ET_Etablissement = "AILLE";
        definition.AL_DateDebut = tomorrow;
    });
    const auto defineFor = [&](const char* user) {
        return define([&](F_ALRT& definition) {
            definition.AL_UserDestinataire = user;
            definition.AL_DateDebut = tomorrow;
        });
    };
    ASSERT_TRUE(opened(SCREERFICHIER(F_USER::table(), nomFichierUtilisateurs(), 100)) &&
                OPUT_CreeUtilisateur("ABD", "Somebody else", {}));
    const F_ALRT autre = defineFor("ABD");
    ASSERT_TRUE(generateAlertes());
    EXPECT_THAT(salariesEnAlerte(), ElementsAre("0002"));
    EXPECT_EQ(all<F_ALRTDETAIL>().size(), 3u);

    ASSERT_TRUE(deleteAlertesDe(autre.IdAlerte));
    EXPECT_EQ(all<F_ALRTDETAIL>().size(), 1u);

    defineFor("ZZZ"); // who is unknown, so nobody else would see it
    ASSERT_TRUE(generateAlertes());
    EXPECT_THAT(salariesEnAlerte(), ElementsAre("0002", "0001", "0002"));
}

} // namespace
} // namespace ravo::test
