// Creating and valuing events, yearly plannings, and what hangs on stoppages.
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/control_file.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/sheets/general_sheets.h"
#include "core/runtime/dates.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

#include <gmock/gmock.h>

#include <QDir>

namespace ravo {
namespace {

using ::testing::ElementsAre;

const DayNumber lundi = JourDepuisDate(5, 1, 2026);

double literal(const Operand& operand)
{
    return operand.value();
}

class EventRecords : public test::CompanyTest {
protected:
    using Line = std::pair<DayNumber, double>;

    void addNature(const char* code, const char* suivante)
    {
        create<F_GHR>([&](F_GHR& nature) {
            nature.NE_Code = code;
            nature.NE_Intitule = QString("Nature ") + code;
            nature.NE_CodeSuivante = suivante;
        });
    }

    // Three days from Monday.
    void addEvent(const char* nature, int origine = 0, int numeroOrigine = 0,
                  DayNumber debut = lundi)
    {
        PrepareCleEvenementSalarie(evenements, 1, nature, debut, 0);
        evenements->EV_PeriodeFin = evenements->EV_DateValidite = debut + 2;
        evenements->EV_NombreParJour = 1;
        evenements->EV_Valeur = 3;
        evenements->EV_TypeDeLaFicheDOrigine = origine;
        evenements->EV_NumeroDeLaFicheDOrigine = numeroOrigine;
        ASSERT_TRUE(GHR_CreeEvenement(evenements, horodatage));
    }

    std::optional<double> value(double nombre)
    {
        return GHR_ValoriseEvenement(valorisation(), Operand::ofValue(nombre));
    }
    Valorisation valorisation() { return {*evenements, &nature, fiche, valeurs, literal}; }

    std::vector<Line> lines()
    {
        std::vector<Line> result;
        for (const F_VALEURSGHRSAL& ligne : all<F_VALEURSGHRSAL>())
            result.emplace_back(ligne.VG_DateValeur, ligne.VG_Valeur);
        return result;
    }

    File<F_GHRSAL> evenements = openFile<F_GHRSAL>();
    File<F_VALEURSGHRSAL> valeurs = openFile<F_VALEURSGHRSAL>();
    F_GHR nature;
    F_RENSSAL fiche;
    Horodatage horodatage;
};

TEST_F(EventRecords, StampsIncreaseWithoutWaitingForTheClock)
{
    constexpr int endOfDay = 24 * 60 * 60 * 100;
    F_GHRSAL evenement;
    HorodateEvenement(evenement, horodatage);
    horodatage.centiemes = endOfDay;

    HorodateEvenement(evenement, horodatage);
    EXPECT_EQ(evenement.EV_HeureCreation, endOfDay + 1);

    --horodatage.jour;
    HorodateEvenement(evenement, horodatage);
    EXPECT_LT(evenement.EV_HeureCreation, endOfDay);
}

TEST(EventTimes, AreRoundedByRuleAndRollOverMidnight)
{
    struct {
        int heure, regle, pas, expected;
    } const cases[] = {{1327, 2, 15, 1335}, {1327, 1, 15, 1320}, {1320, 2, 15, 1320},
                       {7, 3, 15, 0},       {8, 3, 15, 15},      {5, 3, 10, 0},
                       {7, 4, 480, 480},    {7, 5, 15, 0},       {7, 5, 0, 7}};
    for (const auto& [heure, regle, pas, expected] : cases)
        EXPECT_EQ(ArrondiHeure(heure, regle, pas), expected) << heure << " by rule " << regle;

    // The hours after midnight may be given with either day.
    for (const DayNumber fin : {lundi, DayNumber(lundi + 1)}) {
        F_GHRSAL evenement{.EV_PeriodeDebut = lundi, .EV_HeureDebut = 1435, .EV_PeriodeFin = fin};
        GHR_ArrondiHorairesEvenement(literal, evenement,
                                     {.NE_TypeArrondiHeureArrivee = RegleArrondiHeure::Superieur,
                                      .NE_ValeurArrondiHeureArrivee = Operand::ofValue(15)});
        EXPECT_EQ(evenement.EV_HeureDebut, 0);
        EXPECT_EQ(evenement.EV_PeriodeDebut, lundi + 1);
        EXPECT_EQ(evenement.EV_PeriodeFin, lundi + 1);
    }
    EXPECT_EQ(DureeEnHeures(22 * 60, 6 * 60), 8);
}

TEST_F(EventRecords, FollowersAreCreatedTogetherAndTheFileStaysOnItsEvent)
{
    const auto natures = openFile<F_GHR>();
    addNature("0100", "0200");
    addNature("0200", "0300");
    addEvent("0100");
    const F_GHRSAL premier = evenements;
    const auto follow = [&] {
        return GHR_CreeEvenementsSuivants(literal, natures, evenements, true, horodatage);
    };

    EXPECT_FALSE(follow());
    EXPECT_EQ(all<F_GHRSAL>().size(), 1u);

    addNature("0300", "");
    EXPECT_TRUE(follow());
    EXPECT_EQ(*evenements, premier);
    ASSERT_EQ(all<F_GHRSAL>().size(), 3u);
    EXPECT_EQ(all<F_GHRSAL>()[2].EV_Commentaire, "Nature 0300");
}

TEST_F(EventRecords, ValuingAgainReplacesOnlyTheDaysThatAreNotRecorded)
{
    addEvent("0100");
    EXPECT_EQ(value(7), 21);
    const std::vector<Line> before = lines();
    fiche.FP_GHR_DateDerEnreg = lundi;

    test::failEachWrite([&] { return value(8).has_value(); }, [&] { EXPECT_EQ(lines(), before); });

    EXPECT_THAT(lines(), ElementsAre(Line{lundi, 7}, Line{lundi + 1, 8}, Line{lundi + 2, 8}));
    EXPECT_EQ(value(0.0004), 0);
    EXPECT_THAT(lines(), ElementsAre(Line{lundi, 7}));
}

TEST_F(EventRecords, ATargetTakesItsOwnNumberOrTheEvents)
{
    addEvent("0100");
    evenements->CT_Nombre = Operand::ofValue(7);

    EXPECT_EQ(
        GHR_EcritValorisations(valorisation(), {.ACG_Constante = 81}, Operand::ofValue(2), false),
        -2);
    EXPECT_THAT(lines(), ElementsAre(Line{lundi + 2, -2}));

    EXPECT_EQ(GHR_EcritValorisations(valorisation(), {.ACG_Constante = 82}, {}, true), 7);
    EXPECT_EQ(lines().size(), 4u);
}

TEST_F(EventRecords, AreOpenAfterWhatIsRecordedOrWithThePayPeriod)
{
    fiche.FP_Salaire_.DebutPeriodePaie = lundi - 4;
    struct Case {
        int societe, nature, enregistre, ouvert;
    };
    for (const Case& t : {Case{0, 0, lundi, lundi + 1},
                          {0, 1, lundi, lundi - 4},
                          {1, 0, lundi, lundi + 1}, // recorded before all of them acted directly
                          {1, 0, 0, lundi - 4},
                          {1, 1, 0, lundi - 4}}) {
        SCOPED_TRACE(testing::PrintToString(std::pair(t.societe, t.nature)));
        SocieteCourante->DonneParforGHR()->PG_.GHR_ParametresGeneraux.ImpactDirectSurBulletin =
            t.societe;
        nature.NE_ImpactDirect = Byte(t.nature);
        fiche.FP_GHR_DateDerEnreg = DayNumber(t.enregistre);
        EXPECT_EQ(premierJourOuvert(&nature, fiche), t.ouvert);
    }
}

TEST_F(EventRecords, OnlyTheWeeksThatDifferAreStoredAndAnEmployeeInheritsThem)
{
    const auto calendriers = openFile<F_GHRCAL>();
    const PlanningAnnuel modele{TypeCalendrier::PlanningModele, 0, "0000"};
    CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, modele);
    EXPECT_EQ(semaines[1].debut, lundi);
    EXPECT_EQ(semaines[1].heures, 55);
    EXPECT_EQ(GHR_NombreDeSemaines(), 53);
    EXPECT_EQ(GHR_ConstruitCalendrierAnnuel(calendriers, modele, lundi - 30)[0].debut,
              JourDepuisDate(30, 12, 2024));

    semaines[1].saisie = semaines[2].saisie = true; // the second still equals the default
    semaines[1].modele = 3;
    semaines[1].heures = 28;
    ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, modele, semaines));
    semaines = GHR_ConstruitCalendrierAnnuel(calendriers, modele);
    ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, modele, semaines));
    EXPECT_EQ(all<F_GHRCAL>().size(), 1u);

    setParameters([](F_PAI& parametres) { parametres.PP_MoisEnCours = 2; });
    fiche.SA_No_Salarie = 7;
    fiche.FP_GHR_CodePAM = modele.code;
    fiche.FP_Salaire_.DateDeCloture = JourDepuisDate(31, 1, 2026);
    fiche.FP_Societe_.DateDEmbauche = JourDepuisDate(15, 12, 2025);
    ASSERT_TRUE(GHR_CreeCalendrierSalarie(fiche));
    EXPECT_EQ(all<F_GHRCAL>().size(),
              1u + 9); // from the month of his hiring; the last stops with January
    const PlanningAnnuel salarie{TypeCalendrier::PlanningSalarie, 0, "", 7};
    EXPECT_EQ(GHR_ConstruitCalendrierAnnuel(calendriers, salarie)[1].heures, 28);
}

TEST(EventControls, TheWorkFileLastsForTheRun)
{
    QDir().mkdir("UTIL");
    {
        const FichierControle controle;
        ASSERT_TRUE(controle.file());
        PrepareCleControle(controle.file(), 255, 3, lundi);
        EXPECT_TRUE(written(SCREER(controle.file())));
    }
    EXPECT_TRUE(QDir("UTIL").isEmpty());
}

TEST_F(EventRecords, AStoppageOwnsItsEventsAndThoseOfItsRegularisations)
{
    const F_ArretDeTravail arret{.IdArretDeTravail = 1, .SA_NumeroSal = 1, .NE_CodeNature = "0100"};
    const auto regularisation =
        create<F_ArretRegul>([](F_ArretRegul& regul) { regul.ARG_IdArretDeTravail = 1; });
    addEvent("0100", OrigineEvenement::Arret, 1);
    addEvent("0100", OrigineEvenement::Arret, 2); // of another stoppage
    addEvent("0200", OrigineEvenement::Regularisation, regularisation.IdArretRegul);
    addEvent("0100", OrigineEvenement::ArretIndemnise, 1, lundi + 7);
    ASSERT_TRUE(value(1));

    const TotauxArret totaux = TotaliseEvenementsArret(arret, evenements, lundi + 9);
    EXPECT_EQ(std::tuple(totaux.valeur, totaux.premierJour, totaux.dernierJour),
              std::tuple(6, lundi, lundi + 9));
    EXPECT_FALSE(ArretAEvenementValideAvant(arret, evenements, lundi + 1));
    EXPECT_TRUE(ArretAEvenementType3(arret, evenements));

    ASSERT_TRUE(SupprimeEvenementsArretApres(arret, evenements, valeurs, lundi + 2));
    EXPECT_EQ(all<F_GHRSAL>().size(), 3u);
    EXPECT_TRUE(lines().empty());

    ASSERT_TRUE(SupprimeEvenementsArret(arret, evenements, valeurs));
    ASSERT_TRUE(SupprimeRegularisationsArret(arret, openFile<F_ArretRegul>(), evenements, valeurs));
    ASSERT_EQ(all<F_GHRSAL>().size(), 1u);
    EXPECT_EQ(all<F_GHRSAL>()[0].EV_NumeroDeLaFicheDOrigine, 2);
    EXPECT_TRUE(all<F_ArretRegul>().empty());
    EXPECT_THAT((std::array{DonneEtatArret(0), DonneEtatArret(6), DonneEtatArret(0x21)}),
                ElementsAre(5, 2, 0));
}

} // namespace
} // namespace ravo
