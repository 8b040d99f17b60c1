#include "datamodel/company/company_folders.h"
#include "datamodel/company/company_opening.h"
#include "datamodel/company/pay_calendar.h"
#include "datamodel/company/rounding.h"
#include "datamodel/helpers/quarters.h"
#include "datamodel/records/F_CPG.h"
#include "datamodel/records/F_ETA.h"
#include "datamodel/records/F_RUB.h"
#include "forms/decimals.h"
#include "platform/switches.h"
#include "support/company/company_fixture.h"
#include "support/core/child_process.h"
#include "support/core/sandbox.h"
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

QString textOf(const Periode& periode)
{
    return FormateDate(periode.debut) + ' ' + FormateDate(periode.fin);
}

TEST_F(Company, StartsWithItsDefaultsAndItsMainEstablishment)
{
    reopen();
    EXPECT_EQ(textOf(pai().DonneMoisDePaie()), "01/01/2026 31/01/2026");
    EXPECT_TRUE(pai().DonneMoisOuvert());
    EXPECT_EQ(pai().DonneMonnaieTenuePaie().Code, "EUR");
    EXPECT_EQ(pai().DonneTabAcomptes()[9], "Acompte 10");
    EXPECT_EQ(pai().DonneMaxiCOTSal(), 50);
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
    EXPECT_EQ(comptes[0].CG_Compte, "47100000");
    EXPECT_EQ(comptes[0].CG_Sens, 2);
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
    setParameters([](F_PAI& p) { p.PP_DerNoPiece = 65534; });
    EXPECT_EQ(DonneNumeroPieceSuivantCourant(), 65535);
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
    EXPECT_EQ(pai().Verrouille(), Status::Done);
    EXPECT_EQ(pai().Deverrouille(), Status::Done);
}

TEST_F(Company, ThePasswordIsNowhereInTheFile)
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

TEST_F(Company, PeriodsHoldTheirDateInAnyYear)
{
    using enum TypePeriode;
    const struct {
        int firstMonth;
        TypePeriode type;
        bool civil;
        CalendarDate date;
        const char* bounds;
    } cases[] = {
        {1, Mois, false, {15, 2, 2020}, "01/02/2020 29/02/2020"},
        {1, Trimestre, false, {31, 12, 2019}, "01/10/2019 31/12/2019"},
        {4, Annee, false, {10, 2, 2026}, "01/04/2025 31/03/2026"},
        {4, Annee, true, {10, 2, 2026}, "01/01/2026 31/12/2026"},
        {7, Semestre, false, {3, 3, 2020}, "01/01/2020 30/06/2020"},
        {12, Trimestre, false, {5, 1, 2020}, "01/12/2019 29/02/2020"},
        {2, Trimestre, true, {5, 1, 2026}, "01/01/2026 31/03/2026"},
        {5, Semestre, true, {5, 8, 2026}, "01/07/2026 31/12/2026"},
    };
    for (const auto& c : cases) {
        pai().FixeDebutAnnee(c.firstMonth);
        const DayNumber date = JourDepuisDate(c.date.jour, c.date.mois, c.date.annee);
        EXPECT_EQ(textOf(TObjetDates::DonneBornesPeriode(c.type, date, c.civil)), c.bounds);
    }
}

TEST_F(Company, ARangeCountsAsCurrentWhenItTouchesThePayrollMonth)
{
    pai().FixeMoisEnCours(2);
    const auto day = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    EXPECT_TRUE(PRG_X_PeriodeDansExercice(day(1, 1), day(1, 2)));
    EXPECT_TRUE(PRG_X_PeriodeDansExercice(day(28, 2), day(30, 6)));
    EXPECT_FALSE(PRG_X_PeriodeDansExercice(day(1, 1), day(31, 1)));
    EXPECT_FALSE(PRG_X_PeriodeDansExercice(day(1, 3), day(31, 3)));
}

TEST_F(Company, ThePayrollYearMayStartInAnyMonth)
{
    pai().FixeDebutAnnee(4);
    pai().FixeMoisEnCours(2);
    EXPECT_EQ(textOf(pai().DonneDatesPeriode()), "01/04/2025 31/03/2026");
    EXPECT_EQ(textOf(pai().DonneDatesPeriode(1)), "01/04/2026 31/03/2027");
    EXPECT_EQ(FormateDate(pai().DonneDateDebutTrimestre(12, 2)), "01/12/2025");
    EXPECT_EQ(TObjetDates::DonneNumeroTrimestre(2, false), 4);
    EXPECT_EQ(FormateDate(TObjetDates::DonneDebutTrimestre(3, 2, 2026)), "01/10/2025");

    const auto position = [](int jour, int mois, int annee) {
        return pai().DonnePositionPeriode(JourDepuisDate(jour, mois, annee), 4);
    };
    EXPECT_EQ(position(28, 2, 2026), PositionPeriode::Mois);
    EXPECT_EQ(position(31, 3, 2026), PositionPeriode::Trimestre);
    EXPECT_EQ(position(1, 4, 2025), PositionPeriode::Annee);
    EXPECT_EQ(position(1, 4, 2026), PositionPeriode::HorsAnnee);
    EXPECT_TRUE(EstDansMoisDePaie(JourDepuisDate(1, 1, 1965), JourDepuisDate(1, 2, 2026)));
    EXPECT_FALSE(EstDansMoisDePaie(JourDepuisDate(1, 3, 2026), DateSansFin));
}

TEST_F(Company, DatesKeepTheirCenturyAsTextsAndAsNumbers)
{
    for (const int year : {1965, 2019, 2020, 2026}) {
        const DayNumber date = JourDepuisDate(5, 3, year);
        const QString y = QString::number(year);
        EXPECT_EQ(TFSSDates::FormateDateAAAAMMJJ(date, u'-'), y + "-03-05");
        EXPECT_EQ(TFSSDates::FormateDateJJMMAAAA(date, u'.'), "05.03." + y);
        EXPECT_EQ(TFSSDates::FormateDateEnLettres(date), "05 mars " + y);
        EXPECT_EQ(DonneDateEnNombre(date), year * 10000 + 305);
        EXPECT_EQ(ConvertitNombreEnDate(DonneDateEnNombre(date)), date);
        EXPECT_EQ(FormateDate(DonneFinMoisPrecedent(DonneDebutDeMois(date), 33)), "31/03/" + y);
    }
    pai().FixeFormatAAAAMMJJ(0);
    EXPECT_EQ(DonneDateEnNombre(JourDepuisDate(5, 3, 1965)), 650305);

    // December 1979 has five Mondays, the last on the day that has a number of its own.
    const Periode december = periodOfMonths(12, 1979, 1);
    EXPECT_EQ(TFSSDates::NombreJoursDeLaSemaine(Lundi, december.debut, december.fin), 5);
    EXPECT_EQ(TFSSDates::NombreJoursDeLaSemaine(Mardi, december.debut, december.fin), 4);
    EXPECT_EQ(TFSSDates::NombreJoursDeLaSemaine(Lundi, 1, 6), 0);
}

TEST_F(Company, TheLeaveYearIsTheEmployeesThenHisEstablishmentsThenTheCompanys)
{
    files().add<F_RUB>()->RU_Cloture = 1;
    hire("0001", "PROPRE", [](F_RENSSAL& fiche) { fiche.FP_Conges_.MoisCloture = 12; });
    EXPECT_EQ(pai().DonneMoisDeReference(owner(), true), 1);
    hire("0002");
    EXPECT_EQ(pai().DonneMoisDeReference(owner(), true), 6);

    const File<F_ETA> etablissement = files().file<F_ETA>();
    etablissement->ET_ClotureConges[0] = 3;
    ASSERT_TRUE(written(SMODIFIER(etablissement)));
    EXPECT_EQ(pai().DonneMoisDeReference(owner(), true), 4);

    ChercheSalarie(files().file<F_SAL>(), "0001");
    EXPECT_EQ(pai().DonneMoisDeReference(owner(), true), 1);

    for (const auto& [mode, month] : {std::pair{0, 1}, {2, 0}, {4, 2}, {14, 12}, {15, 1}, {16, 0}})
        EXPECT_EQ(pai().DonneMoisDeReference(mode, 5), month) << mode;
}

} // namespace
} // namespace ravo::test
