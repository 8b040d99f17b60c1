// Creating and opening a company, and its parameter records.
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/forms/decimals.h"
#include "core/platform/switches.h"
#include "core/runtime/calendar.h"
#include "support/company/company_fixture.h"
#include "support/core/child_process.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/database/write_faults.h"

#include <fstream>
#include <set>

namespace ravo::test {
namespace {

class Company : public CompanyTest {
protected:
    static Class_PAI& pai() { return SocieteCourante->DonnePAI(); }
    static Class_PSC& psc() { return SocieteCourante->DonnePSC(); }
};

TEST_F(Company, StartsWithItsDefaultsAndItsMainEstablishment)
{
    reopen();
    EXPECT_EQ(pai().DonneMoisDePaie(),
              (Periode{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)}));
    EXPECT_TRUE(pai().DonneMoisOuvert());
    EXPECT_EQ(pai().DonneMonnaieTenuePaie().Code, "EUR");
    EXPECT_EQ(pai().DonneTabAcomptes()[9], "Acompte 10");
    EXPECT_EQ(pai().DonneMaxiCOTSal(), 80);
    EXPECT_TRUE(pai().DonneDefHeuresRemunerees()[0].Plus.test(82));
    EXPECT_EQ(pai().DonneMasque(NumeroMasque::Matricule), 4);
    EXPECT_EQ(ArrondiSelonDecimales(GenreDecimales::Taux, 1.0005), 1.001);
    EXPECT_EQ(ConvertitEnMonnaieEquivalence(100), 655.96);

    const std::vector<F_ETA> etablissements = all<F_ETA>();
    ASSERT_EQ(etablissements.size(), 1U);
    EXPECT_EQ(etablissements[0].ET_Code, psc().DonneEtablissementPrincipal());
    EXPECT_EQ(etablissements[0].ET_Code, "   1");
    EXPECT_EQ(etablissements[0].ET_Intitule, "Société d'essai");

    const std::vector<F_CPG> comptes = all<F_CPG>();
    ASSERT_EQ(comptes.size(), 1U);
    EXPECT_EQ(comptes[0].CG_Compte, "42100000");
    EXPECT_EQ(comptes[0].CG_Sens, 1);
}

TEST_F(Company, CompletingTheDefaultsKeepsThePeriodAndTheMasks)
{
    setParameters([](F_PAI& p) {
        p.PP_MoisEnCours = 7;
        p.PP_.Masque[9].Forme = "AAAAAA";
        p.PP_MaxiCumul2 = 3;
    });
    ASSERT_TRUE(pai().ValeursParDefaut(ModeDefauts::Complement));
    reopen();
    EXPECT_EQ(pai().DonneMoisEnCours(), 7);
    EXPECT_EQ(pai().DonneMasques()[9].Forme, "AAAAAA");
    EXPECT_EQ(pai().DonneMaxiCumul2(), 20);
}

TEST_F(Company, SavingKeepsWhatTheObjectDoesNotHoldAndReportsAFailure)
{
    const File<F_PAI> file = openFile<F_PAI>();
    SPREMIERE(file, 1);
    file->PP_DerDUE_URSSAFDest = "750";
    ASSERT_TRUE(written(SMODIFIER(file)));

    pai().FixeCollectifSalarie("42100000000000000000");
    pai().FixeNumeroEnregistrement(99);
    ASSERT_TRUE(pai().Sauve());
    SPREMIERE(file, 1);
    EXPECT_EQ(file->PP_DerDUE_URSSAFDest, "750");
    EXPECT_EQ(file->PP_CollectifSalarie, "4210000000000");

    const FailingWrite failure(1);
    EXPECT_FALSE(pai().Sauve());
}

TEST_F(Company, FieldNumbersDifferFromThoseOfACopy)
{
    EXPECT_EQ(pai().ChampParNumero(197), ValueRef(pai()->PP_ChangementSituationActif));
    EXPECT_EQ(pai().ChampParNumero(242), ValueRef(pai()->PP_CstAncienneteEpargne));
    EXPECT_EQ(pai().ChampParNumero(23), ValueRef(pai()->PP_.Masque[1].Justification));
    EXPECT_EQ(pai().ChampParNumero(27), ValueRef());
    for (const int unknown : {0, 10, 116, 132, 155, 173})
        EXPECT_FALSE(pai().ChampParNumero(unknown)) << unknown;
    EXPECT_EQ(psc().ChampParNumero(55), ValueRef(psc()->PS_DASEnvoi[2].TypeEnvoi));
    EXPECT_FALSE(psc().ChampParNumero(4));
}

TEST_F(Company, PieceNumbersWrapAndAreNotGivenWhenTheyCannotBeSaved)
{
    const int highest = GSOC_ModeSQL() ? 32767 : 65535;
    setParameters([&](F_PAI& p) { p.PP_DerNoPiece = highest - 1; });
    EXPECT_EQ(DonneNumeroPieceSuivantCourant(), highest);
    EXPECT_EQ(DonneNumeroPieceSuivantCourant(), 1);
    {
        const FailingWrite failure(1);
        EXPECT_FALSE(DonneNumeroPieceSuivantCourant());
    }
    EXPECT_EQ(DonneNumeroPieceSuivantCourant(), 2);
    EXPECT_EQ(DonneNumeroLienSuivantCourant(), 1);

    Class_PAI elsewhere;
    EXPECT_EQ(elsewhere.DonneNumeroPieceSuivant(), 3);
    ASSERT_TRUE(pai().Sauve());
    EXPECT_EQ(DonneNumeroPieceSuivantCourant(), 4);
}

TEST_F(Company, TwoProcessesNeverDrawTheSamePieceNumber)
{
    constexpr int draws = 40;
    closeCompany();
    std::vector<pid_t> workstations;
    for (const char* log : {"first", "second"}) {
        workstations.push_back(fork());
        if (workstations.back() != 0)
            continue;
        if (!openCompany(companyPath()))
            _exit(1);
        std::ofstream numbers(log);
        for (int i = 0; i < draws; ++i)
            numbers << DonneNumeroPieceSuivantCourant().value_or(0) << std::endl;
        _exit(0);
    }
    for (const pid_t workstation : workstations)
        waitpid(workstation, nullptr, 0);

    std::set<int> drawn;
    for (const char* log : {"first", "second"}) {
        std::ifstream numbers(log);
        drawn.insert(std::istream_iterator<int>(numbers), {});
    }
    ASSERT_EQ(drawn.size(), std::size_t(2 * draws));
    EXPECT_EQ(*drawn.begin(), 1);
}

TEST_F(Company, TheParameterLockLastsUntilItIsReleased)
{
    closeCompany();
    ChildProcess other([&](const auto& ready) {
        if (openCompany(companyPath()) && VerrouilleParametresPaie() == Status::Done)
            ready();
    });
    ASSERT_TRUE(other.isReady());
    reopen();
    EXPECT_EQ(pai().Verrouille(), Status::Locked);
    other.kill();
    waitForKilledSessions();
    EXPECT_EQ(pai().Verrouille(), Status::Done);
    EXPECT_EQ(pai().Deverrouille(), Status::Done);
}

class CompanyFile : public OnTheEngine, public Company {};

TEST_F(CompanyFile, HoldsThePasswordNowhere)
{
    ASSERT_TRUE(createCompany("SECRET.RVB", {.raison = "Secret", .motPasse = "Xq7!zK"}));
    psc()->PS_MotPasse = "Xq7!zK";
    ASSERT_TRUE(psc().Sauve());
    ASSERT_TRUE(openCompany("SECRET.RVB"));

    EXPECT_TRUE(psc().hasPassword());
    EXPECT_FALSE(psc().checkPassword(""));
    EXPECT_EQ(psc().DonneMotPasse(), "");
    EXPECT_TRUE(psc().checkPassword("Xq7!zK"));
    EXPECT_EQ(psc().DonneMotPasse(), "Xq7!zK");

    closeCompany();
    const QByteArray stored = contentOf("SECRET.RVB");
    EXPECT_TRUE(stored.contains("Secret"));
    EXPECT_FALSE(stored.contains("Xq7!zK"));

    ASSERT_TRUE(openCompany("SECRET.RVB") && psc().FixeMotPasse({}));
    EXPECT_FALSE(psc().hasPassword());
}

TEST_F(Company, AnEmptyBaseIsNoCompanyAndAFailedCreationLeavesItEmpty)
{
    closeCompany();
    ASSERT_TRUE(createBases(nullptr, "VIDE.RVB"));
    EXPECT_FALSE(openCompany("VIDE.RVB"));
    EXPECT_FALSE(GSOC_BasesOuvertes());

    ASSERT_TRUE(openBases(nullptr, "VIDE.RVB"));
    failEachWrite([] { return initialiseCompany({.raison = "Neuve"}); },
                  [&] { EXPECT_TRUE(all<F_PAI>().empty() && all<F_ETA>().empty()); });
}

TEST_F(Company, UserSettingsStayInTheCompanyFolder)
{
    EXPECT_FALSE(LitParametresUtilisateurSociete());
    ParametresUtilisateurSociete.reglage = 513;
    ASSERT_TRUE(EcritParametresUtilisateurSociete());
    ParametresUtilisateurSociete = {};
    EXPECT_TRUE(LitParametresUtilisateurSociete());
    EXPECT_EQ(ParametresUtilisateurSociete.reglage, 513);
    EXPECT_EQ(contentOf("ESSAI.SOCIETE/DATASSOC.___").size(), 36);

    setArguments({"/SUP=/../../x"});
    EXPECT_ANY_THROW(LitParametresUtilisateurSociete());
    setArguments({});
}

} // namespace
} // namespace ravo::test
