// Reading, writing and hiring an employee as a whole.
#include "core/datamodel/employee/change_notices.h"
#include "core/datamodel/employee/civility.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/session/processings.h"
#include "employee_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

class Employee : public EmployeeTest {};

TEST_F(Employee, ReadsBackEqualAfterTheCompanyIsReopened)
{
    hireWithLines("0001");
    hireWithLines("0002");
    const std::string written = contentOf(files());
    hireWithLines("0003");

    reopen();
    ASSERT_EQ(select("0002"), 2);
    EXPECT_EQ(contentOf(files()), written);
    EXPECT_EQ(bulletin().count(), 3);
    EXPECT_EQ(cumuls().count(), 5);
    EXPECT_EQ(FormateDate(fiche().FP_Naissance_.Date), "14/07/1965");
    EXPECT_EQ(files().file<F_SAL>()->SA_Nom, "DUPONT");

    ASSERT_TRUE(LIRE_SAL(files(), 2, LireSal::Acomptes));
    EXPECT_TRUE(cumuls().contains(262));
    EXPECT_FALSE(cumuls().contains(271));
}

TEST(BirthPlace, IsToldByTheSocialSecurityNumberUnlessItIsTyped)
{
    struct Case {
        const char* typed;
        const char* number;
        int born;
        const char* department;
    };
    for (const auto& [typed, number, born, department] : {Case{"", "1801149007064", 1980, "49"},
                                                          {"75", "1801149007064", 1980, "75"},
                                                          {"", "280112A007064", 1980, "2A"},
                                                          {"", "2801199350064", 1980, "99"},
                                                          {"", "1551192007064", 1955, ""}, // Oran
                                                          {"", "1801192007064", 1980, "92"},
                                                          {"", "1701120007064", 1970, ""},
                                                          {"", "180114", 1980, ""},
                                                          {"", "", 1980, ""}}) {
        F_RENSSAL fiche;
        fiche.FP_Naissance_.Departement = typed;
        fiche.FP_Naissance_.Date = JourDepuisDate(1, 11, born);
        fiche.FP_Secu_.Numero = number;
        EXPECT_EQ(departementDeNaissance(fiche), department) << number;
    }
}

TEST(SocialSecurityNumber, TellsAnotherTitleOrBirthDateOnceOneIsTyped)
{
    const auto remarks = [](const char* number, const F_RENSSAL& before = {}) {
        F_RENSSAL fiche;
        fiche.FP_Identite_.Civilite = 1;
        fiche.FP_Naissance_.Date = JourDepuisDate(21, 11, 1985);
        fiche.FP_Secu_.Numero = number;
        return contradictionsDuNIR(before, fiche).size();
    };
    for (const auto& [number, count] : {std::pair("2851175114092", 0),
                                        {"2850675114092", 1},
                                        {"2841175114092", 1},
                                        {"1850675114092", 2},
                                        {"2853175114092", 0}, // no complete record of the birth
                                        {"2859975114092", 0},
                                        {"2851375114092", 1},
                                        {"7850675114092", 0}, // waiting for his own
                                        {"285", 0},
                                        {"2", 0}})
        EXPECT_EQ(remarks(number), count) << number;

    F_RENSSAL stored;
    stored.FP_Identite_.Civilite = 1;
    stored.FP_Secu_.Numero = "2850675114092";
    EXPECT_EQ(remarks("2850675114092", stored), 1) << "the date was typed";
    stored.FP_Naissance_.Date = JourDepuisDate(21, 11, 1985);
    EXPECT_EQ(remarks("2850675114092", stored), 0);
}

TEST_F(Employee, AFailedWriteChangesNothingAndMayBeTriedAgain)
{
    const int numero = hireWithLines("0001");
    const std::string before = stored(numero);
    select("0001");
    fiche().FP_Identite_.Nom = "DURAND";
    setGain(10, 2600);
    setGain(30, 1);
    deactivate<F_BNSSAL>(20, &F_BNSSAL::RB_Rub_);
    F_CUM2SAL acompte = *cumuls().LireLigne<F_CUM2SAL>(262);
    acompte.VC_Cumul_.ValeurAVerser = 500;
    CSAL_X_Ecr_Cum2_Sal(cumuls(), acompte);

    const auto unchangedAndReported = [&] {
        EXPECT_EQ(stored(numero), before);
        EXPECT_EQ(all<F_SAL>()[0].SA_Nom, "DUPONT");
        EXPECT_TRUE(std::exchange(user.errors, {}).join(' ').contains("0001 DURAND"));
    };
    EXPECT_EQ(failEachWrite([&] { return bool(saveSalarie(files())); }, unchangedAndReported), 6);
    EXPECT_EQ(stored(numero), contentOf(files()));
    EXPECT_THAT(storedGains(), ElementsAre(10, 30));
}

TEST_F(Employee, AFailedHireLeavesNobody)
{
    hireWithLines("0001");
    select("0001");
    fiche().SA_Matricule = "0002";
    failEachWrite([&] { return bool(createSalarie(files())); },
                  [&] { EXPECT_EQ(all<F_SAL>().size() + all<F_RENSSAL>().size(), 2U); });
    EXPECT_THAT(storedGains(), ElementsAre(10, 20, 10, 20));
    EXPECT_FALSE(createSalarie(files())) << "the matricule is taken";
}

TEST_F(Employee, NumberZeroAndNumbersBeyondSixteenBitsAreRefused)
{
    LIRE_SAL(files(), 0, LireSal::Tout);
    EXPECT_EQ(ecrire_Sal_0(files(), 0, LireSal::Tout).erreur, 101);
    EXPECT_EQ(user.errors.size(), 1);

    create<F_SAL>([](F_SAL& last) { last.SA_CompteurNumero = 65535; });
    fiche().SA_Matricule = "0001";
    EXPECT_EQ(createSalarie(files()).erreur, ResultatEcriture::Numero);
    EXPECT_EQ(all<F_SAL>().size(), 1U);
    EXPECT_TRUE(all<F_RENSSAL>().empty());
}

TEST_F(Employee, AMissingOneNeverLeavesTheNextInTheBuffer)
{
    hire("0001");
    hire("0002");
    ASSERT_TRUE(detruire_Sal_0(files(), 1));
    EXPECT_FALSE(LIRE_SAL(files(), 1, LireSal::Tout));
    EXPECT_EQ(fiche(), F_RENSSAL());
}

TEST_F(Employee, AFailedReadIsNotTakenForAnAbsence)
{
    const int numero = hire("0001");
    EXPECT_FALSE(LIRE_SAL(files(), numero + 1, LireSal::Fiche));
    EXPECT_EQ(StatutFichier(), Status::None);

    GSOC_FermeBases();
    EXPECT_FALSE(LIRE_SAL(files(), numero, LireSal::Fiche));
    EXPECT_EQ(StatutFichier(), Status::Failed);
}

TEST_F(Employee, OtherUsersOfTheCompanyAreToldOfAChange)
{
    hire("0001");
    ASSERT_TRUE(PRCI_Ouvre());
    PRCI_FixeSociete("001");
    {
        DemandeTraitement session;
        const Reservation own = PRCI_DebutTraitement(session);
        session.utilisateur = "ANA";
        const Reservation colleague = PRCI_DebutTraitement(session);
        session.utilisateur = "BOB";
        session.proprietaire = "002";
        const Reservation elsewhere = PRCI_DebutTraitement(session);
        EXPECT_TRUE(SignaleModificationSalarieReseau(
            files().add<F_MAILRES>(), *files().file<F_SAL>(), ChangementSalarie::Creation));
    }
    PRCI_Ferme();
    const std::vector<F_MAILRES> notices = all<F_MAILRES>();
    ASSERT_EQ(notices.size(), 1U);
    EXPECT_EQ(notices[0].MR_User, "ANA");
    EXPECT_EQ(notices[0].MR_Traitement, 113);
    EXPECT_EQ(notices[0].MR_Infos, "0001");
}

TEST(PayrollState, ALeaverWithAComplementaryPayslipKeepsAWorkingState)
{
    EXPECT_EQ(DonneEtatPaieAffiche(5, true, 0, 0), 5);
    EXPECT_EQ(DonneEtatPaieAffiche(3, true, 0, 0), 7);
    EXPECT_EQ(DonneEtatPaieAffiche(3, true, 0, 2), 19);
    EXPECT_EQ(libelleEtatPaie(DonneEtatPaieAffiche(1, false, 1, 2)),
              "Clôture intermédiaire (complémentaire)");

    const struct {
        Byte state, complementary;
        std::optional<Byte> previous;
        Byte stateAfter, complementaryAfter;
    } cases[] = {{2, 0, {}, 5, 0}, {2, 1, {}, 2, 2}, {5, 1, {}, 1, 2}, {2, 2, 1, 5, 0}};
    for (auto c : cases) {
        FixeEtatPaieSalarie(c.state, c.complementary, EtatPaie::Parti, c.previous);
        EXPECT_EQ(std::pair(c.state, c.complementary),
                  std::pair(c.stateAfter, c.complementaryAfter));
    }
}

} // namespace
} // namespace ravo::test
