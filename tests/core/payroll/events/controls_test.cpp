// The controls of events and of time sheets.
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/events/event_controls.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/calendar.h"
#include "event_fixture.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;

auto startsWith(const char* text)
{
    return testing::Truly([=](const QString& line) { return line.startsWith(text); });
}

const auto theEnd = startsWith("4 Fin du contrôle");

class Controls : public Events {
protected:
    static constexpr int heures = 4; // a control cumul

    Controls()
    {
        changeNature("0300", [](F_GHR& nature) {
            nature.NE_CtrlAAjouter.set(heures);
            nature.NE_TypeNombre = TypeNature::Repos;
            nature.NE_SousType = 3;
        });
        definePredefined("TOTAL", Predefinie::TotalControle, 2);
        definePredefined("SEUIL", Predefinie::ValeurDuJour, EtatEvenements::Seuil);
    }

    void definePredefined(const QString& code, int numero, int sub)
    {
        defineConstant(code, ConstantePredefinie, [=](F_CST& c) {
            c.CT_CodeOperateur = numero;
            c.CT_Operande1 = sub;
        });
    }

    // A constant that writes its own code in the report when `left` is above `right`.
    Operand alert(const QString& code, const QString& left, const Operand& right)
    {
        defineConstant("M" + code, ConstanteQuestion, [&](F_CST& c) { c.CT_Intitule = code; });
        defineConstant(code, ConstanteTest, [&](F_CST& c) {
            c.CT_Constante1 = Operand::ofCode(left);
            c.CT_Operande1 = int(Comparaison::Superieur);
            c.CT_Constante2 = right;
            c.CT_Constante3 = Operand::ofCode(QString("M" + code));
        });
        return Operand::ofCode(code);
    }

    void control(int portee, int entry, double seuil, const Operand& constante = {})
    {
        auto& fiche = controles.cumuls[portee].GC_.CumulControle_;
        fiche.Cumul[entry].Actif = 1;
        fiche.Cumul[entry].Cumul = constante;
        fiche.Seuil[entry] = Operand::ofValue(seuil);
    }

    ParametresControle controles = parametresDeControle();
};

TEST_F(Controls, ReportDaysWeeksAndWindowsOverTheirThresholds)
{
    changeSheet([](ParametresTemps& temps) { temps.NbSemaineControle = 2; });
    for (const auto& [portee, seuil] : {std::pair(0, 8), {1, 20}, {2, 30}, {3, 40}})
        control(portee, heures, seuil);
    addEvent("0300", {jan(5), jan(7)}, 24); // 8 a day
    addEvent("0300", {jan(13), jan(13)}, 9);
    run({.impactDirect = true});
    addEvent("0300", {jan(20), jan(20)}, 50);

    EXPECT_THAT(reportOf({.mode = ModeEvenements::ControleEvenements, .controles = &controles}),
                ElementsAre("2 ", "1024 Total contrôlé 4 > 8,00", "8192 Total contrôlé 4 > 20,00",
                            "16384 Total contrôlé 4 > 30,00",
                            startsWith("1024 Événements non contrôlés"), theEnd));
    EXPECT_FALSE(isValued(all<F_GHRSAL>().back()));
}

// Twelve hours on its own days (article R3132-11), and ten when it replaces a colleague in the
// week.
TEST_F(Controls, AWeekendTeamHasLongerDays)
{
    control(ParametresControle::Jour, heures, 10);
    const auto report = [this] {
        return reportOf({.mode = ModeEvenements::ControleEvenements, .controles = &controles});
    };
    addEvent("0300", {jan(10), jan(11)}, 24);
    addEvent("0300", {jan(14), jan(14)}, 12);
    run({.impactDirect = true});
    const auto named = [&] { return report().filter("> 10,00").size(); };
    EXPECT_EQ(named(), 3);
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    ASSERT_TRUE(hasRecord(SPREMIERE(modeles, 1)));
    for (const JourSemaine jour : {Lundi, Mardi, Mercredi, Jeudi, Vendredi, Samedi, Dimanche})
        modeles->GS_.P_.Jours_[jour].HTrav = jour == Samedi || jour == Dimanche ? 12 : 0;
    ASSERT_TRUE(written(SMODIFIER(modeles)));
    EXPECT_EQ(named(), 1);
}

TEST_F(Controls, ConstantsSeeTheTotalItsThresholdAndTheControlCumulsOfTheDay)
{
    constexpr int global = 30;
    control(ParametresControle::Semaine, heures, 16,
            alert("SEMAINE", "TOTAL", Operand::ofCode(u"SEUIL")));
    control(ParametresControle::Jour, global, 0, alert("JOUR", "CTRL_04", Operand::ofValue(8)));
    control(ParametresControle::Periode, global, 0, alert("MOIS", "CTRL_04", Operand::ofValue(26)));
    auto& sousType = controles.types[TypeNature::Repos - 1].TT_.SousType.SousTypes[2];
    sousType.ActifJour = 1;
    sousType.ControleJour = alert("TYPE", "TOTAL", Operand::ofValue(9));

    addEvent("0300", {jan(5), jan(5)}, 9);
    addEvent("0300", {jan(6), jan(6)}, 8);
    addEvent("0300", {jan(13), jan(13)}, 10);
    run({.impactDirect = true});
    EXPECT_THAT(reportOf({.mode = ModeEvenements::ControleEvenements, .controles = &controles}),
                ElementsAre("2 ", "1024 JOUR", "1024 TYPE", "1024 JOUR", "8192 SEMAINE",
                            "4096 MOIS", theEnd));
}

// 45 hours worked, and ill all week.
TEST_F(Controls, WorkOnADayOfAbsenceIsNamed)
{
    const auto type = [this](DayNumber lundi, int days, double hours) {
        ASSERT_TRUE(editTemps(owner(), [=](ContexteEvaluation& c) {
            enum { HeuresTravaillees = 1 };
            GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
            grille.load(c, lundi);
            for (int jour = 0; jour < days; ++jour)
                grille.enter(c, HeuresTravaillees, jour, hours);
            return grille.save(c);
        }));
    };
    type(jan(5), 5, 9);
    type(jan(12), 2, 9); // the other days went as planned, but for his absences
    type(jan(19), 2, 9);
    addEvent("0100", {jan(5), jan(9)}, 35);
    addEvent("0100", {jan(14), jan(14)}, 7);
    addEvent("0100", {jan(15), jan(15)}, 3); // and worked the rest of the day
    addEvent("0200", {jan(21), jan(21)}, 1); // counts as work
    run({.impactDirect = true});
    const ModeEvenements mode = ModeEvenements::ControleEvenements;
    EXPECT_THAT(
        reportOf({.mode = mode, .controles = &controles}),
        ElementsAre(
            "2 ", startsWith("1024 Du 05/01/2026 au 09/01/2026 : 45,00 h travaillées, et Absence"),
            theEnd));
    EXPECT_THAT(reportOf({.mode = mode, .controles = &controles, .naturesExclues = {"0100"}}),
                ElementsAre("2 ", theEnd));
}

// A week as planned, of which he is on leave on one day and ill on another.
TEST_F(Controls, PlannedHoursOfADayAwayAreNoWork)
{
    changeNature("1000", [](F_GHR& nature) { nature.NE_CtrlAAjouter.set(heures); });
    control(ParametresControle::Jour, heures, 6);
    ASSERT_TRUE(editTemps(owner(), [](ContexteEvaluation& contexte) {
        GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
        grille.load(contexte, jan(5));
        grille.takePlanning(contexte, 0);
        return grille.save(contexte);
    }));
    const auto named = [this] {
        run({.impactDirect = true});
        return reportOf({.mode = ModeEvenements::ControleEvenements,
                         .controles = &controles,
                         .toutesNatures = true})
            .filter("> 6,00")
            .size();
    };
    EXPECT_EQ(named(), 5);
    addEvent("0200", {jan(6), jan(6)}, 1);
    addEvent("0110", {jan(7), jan(7)}, 7);
    EXPECT_EQ(named(), 3);
}

TEST_F(Controls, ATimeSheetIsItsPlanningUnlessEveryNatureIsAsked)
{
    control(ParametresControle::Jour, heures, 8);
    addEvent("0300", {jan(5), jan(5)}, 7);
    run({.impactDirect = true});
    const auto planning = openFile<F_EVTPOS>().as<F_GHRSAL>();
    *planning = all<F_GHRSAL>().at(0);
    planning->EV_Valeur = 9;
    ASSERT_TRUE(written(SCREER(planning)));

    DemandeEvenements demande{
        .mode = ModeEvenements::ControleFeuilleDeTemps, .controles = &controles, .trace = true};
    EXPECT_THAT(reportOf(demande), ElementsAre("2 ", "1024 --> TRACE : CTRL_04 = 9,000",
                                               "1024 Total contrôlé 4 > 8,00", theEnd));
    demande.toutesNatures = true;
    EXPECT_THAT(reportOf(demande), ElementsAre("2 ", "1024 --> TRACE : CTRL_04 = 7,000", theEnd));
}

TEST_F(Controls, ANatureChecksWhatWasEntered)
{
    definePredefined("VALEUR", Predefinie::Astreinte, 1);
    defineConstant("PAS7", ConstanteCalcul, [](F_CST& c) {
        c.CT_Intitule = "Journée incomplète";
        c.CT_Constante1 = Operand::ofCode(u"VALEUR");
        c.CT_Operande1 = int(Operateur::Moins);
        c.CT_Constante2 = Operand::ofValue(7);
    });
    changeNature("0100", [](F_GHR& nature) { nature.NE_LeControle = Operand::ofCode(u"PAS7"); });
    addEvent("0100", {jan(5), jan(5)}, 7);
    addEvent("0100", {jan(6), jan(6)}, 3);
    EXPECT_THAT(reportOf({.impactDirect = true}), ElementsAre("2 ", "1024 Journée incomplète"));
}

} // namespace
} // namespace ravo::test
