// Events: their way to the payslip, their recording, breakdown, control and generation.
#include "datamodel/records/F_AXE.h"
#include "datamodel/records/F_EVTPOS.h"
#include "datamodel/records/F_HAFF.h"
#include "datamodel/records/F_HBNS.h"
#include "datamodel/records/F_HCOM.h"
#include "datamodel/records/F_HCUM.h"
#include "datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "datamodel/records/F_PLAN.h"
#include "datamodel/records/F_VAN.h"
#include "datamodel/sheets/general_sheets.h"
#include "payroll/constants/predefined_codes.h"
#include "payroll/events/day_table.h"
#include "payroll/events/event_controls.h"
#include "payroll/events/event_records.h"
#include "payroll/events/event_valuation.h"
#include "payroll/events/payslip_events.h"
#include "payroll/events/period_rules.h"
#include "payroll/events/time_generation.h"
#include "runtime/calendar.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;

// Of January 2026, whose 5th is a Monday.
DayNumber jan(int jour)
{
    return JourDepuisDate(jour, 1, 2026);
}

class Events : public PayrollTest {
protected:
    Events() { hirePaid("1", 3033.40); } // 20 an hour

    void changeSheet(const std::function<void(ParametresTemps&)>& change)
    {
        change(SocieteCourante->DonneParforGHR()->PG_.GHR_ParametresGeneraux);
        ASSERT_TRUE(SocieteCourante->DonneParforGHR().Sauve());
    }

    void defineNature(const QString& code, const std::function<void(F_GHR&)>& fill = {})
    {
        create<F_GHR>([&](F_GHR& nature) {
            nature.NE_Code = code;
            if (fill)
                fill(nature);
        });
    }

    F_ACUMULERGHR feedItem(const QString& nature, int rubrique, Element element, int operation)
    {
        return create<F_ACUMULERGHR>([&](F_ACUMULERGHR& cible) {
            PrepareCleNatureACumuler(cible, nature, VersRubrique, rubrique, 0);
            cible.ACG_Element = int(element);
            cible.ACG_Operation = Byte(operation);
        });
    }

    BilanEvenements run(DemandeEvenements demande)
    {
        demande.periode = {jan(1), jan(31)};
        ContexteEvaluation contexte(owner(), &lot);
        EVT_InitContexteEvaluation(contexte, jan(31), demande.periode);
        return EVT_TraiteEvenementsSalarie(contexte, demande);
    }

    // The stored data of a file, without the record numbers, which a rewrite may change.
    template <typename R>
    std::vector<R> contents()
    {
        std::vector<R> stored = all<R>();
        for (R& record : stored)
            record.NoEnreg = 0;
        return stored;
    }

    // Sends 60 % of the absences of assignment "X" to "A???" and 40 % to "B???".
    void breakDownAbsences()
    {
        changeNature("0100", [](F_GHR& nature) {
            nature.NE_BaseDeCalcul.set(OptionNature::VentileConstante);
            nature.NE_CstesAnalytiques.set(100);
            nature.NE_Axes.set(1);
        });
        for (const auto& [code, criterion] : {std::pair<Byte, Byte>(1, 6), {2, 11}})
            create<F_PLAN>([c = code, k = criterion](F_PLAN& plan) {
                plan.PLAN_Code = c;
                plan.PLAN_Critere = k;
                plan.PLAN_Format_.Longueur = 3;
            });
        const auto axes = openFile<F_AXE>();
        PrepareCleAxe(*axes, 1);
        ASSERT_TRUE(found(SCHERCHER(axes, 1)));
        axes->AXE_NombreDePlans = 2;
        axes->AXE_Plans = {1, 2};
        ASSERT_TRUE(written(SMODIFIER(axes)));
        for (const auto& share : {std::pair("A", 60), {"B", 40}})
            create<F_VAN>([&](F_VAN& ligne) {
                PrepareCleVentilationAxe(ligne, 9, "X", 0, 0, share.first, 1);
                ligne.VA_Pourcentage = share.second;
            });
    }

    QStringList analyticLines()
    {
        QStringList lines;
        for (const F_VAN& ligne : all<F_VAN>()) {
            if (ligne.VA_CptGeneraux == "1")
                lines << ligne.VA_CptAnalytique.text() + ' ' + QString::number(ligne.VA_Valeur);
        }
        return lines;
    }

    static void inAssignmentX(F_GHRSAL& evenement) { evenement.GT_Affectation1 = "X"; }
};

TEST_F(Events, AnAbsenceOfThePeriodLowersThePay)
{
    addEvent("0100", {jan(12), jan(13)}, 14);
    addEvent("0100", {jan(20), jan(20)}, 7,
             [](F_GHRSAL& e) { e.EV_FlagsControl.set(EtatEvenement::Annule); });
    addEvent("0100", {jan(33), jan(33)}, 7);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400), 280);
    EXPECT_EQ(cumul(Cumul::Brut), 2753.40);
    EXPECT_EQ(all<F_GHRSAL>().size(), 2u); // the cancelled one is gone

    changeSheet([](ParametresTemps& temps) { temps.ImpactDirectSurBulletin = 0; });
    changeNature("0100", [](F_GHR& nature) { nature.NE_ImpactDirect = 0; });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 3033.40);
}

TEST_F(Events, AnAbsenceIsValuedByTheDaysOfItsMonth)
{
    for (const int sub : {0, 1})
        defineConstant(QString("EVT%1").arg(sub), ConstantePredefinie, [=](F_CST& c) {
            c.CT_CodeOperateur = Predefinie::Evenement;
            c.CT_Operande1 = sub;
        });
    defineConstant("HEURES", ConstanteDate, [](F_CST& c) {
        c.CT_Operande1 = int(FonctionDate::NombreDeJours);
        c.CT_Constante1 = Operand::ofCode(u"EVT0");
        c.CT_Constante2 = Operand::ofCode(u"EVT1");
    });
    addEvent("0100", {jan(22), jan(31)}, 0,
             [](F_GHRSAL& e) { e.CT_Nombre = Operand::ofCode(u"HEURES"); });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400, Element::Nombre), 10);

    defineConstant("ABSENCES", ConstanteEvenements, [](F_CST& c) {
        c.CT_CodeOperateur = int(PeriodeConstante::Mois);
        c.CT_Operande1 = SourceEvenements;
        c.CT_Constante1 = Operand::ofCode(u"0100");
        c.CT_Constante2 = Operand::ofCode(u"AA");
    });
    EXPECT_EQ(constant("ABSENCES"), 10);
}

TEST_F(Events, CalculatingTwiceChangesNothing)
{
    breakDownAbsences();
    feedItem("0100", 310, Element::MontantSalarial, AjouteALaRubrique);
    changeNature("0100", [](F_GHR& nature) {
        nature.NE_NombreParJour = 1;
        nature.NE_EditionApresRUB = 400;
        nature.NE_BaseDeCalcul.set(OptionNature::Commentaire);
    });
    addEvent("0100", {jan(12), jan(13)}, 5, [](F_GHRSAL& e) {
        inAssignmentX(e);
        e.EV_Commentaire = "Du *deb au *FIN";
    });
    const auto stored = [&] {
        EXPECT_EQ(calculateAll().calcules, 1);
        return std::tuple(contents<F_BNSSAL>(), contents<F_COTSAL>(), contents<F_CUMSAL>(),
                          contents<F_RENSSAL>(), contents<F_GHRSAL>(), contents<F_VALEURSGHRSAL>(),
                          contents<F_HCUM>(), contents<F_HBNS>(), contents<F_HAFF>(),
                          contents<F_HCOM>(), contents<F_VAN>());
    };
    const auto first = stored();
    EXPECT_TRUE(stored() == first);
    EXPECT_EQ(all<F_HCUM>().at(0).HU_ValeurCumul, 10);
    EXPECT_EQ(all<F_HBNS>().at(0).HB_Montant, 10);
    EXPECT_EQ(all<F_HCOM>().at(1).HM_Commentaire1.text(), QString("Du 12/01/26 au 13/01/26"));
    EXPECT_EQ(analyticLines(), QStringList({"A??? 6", "B??? 4"}));
}

TEST_F(Events, ACalculationThatCannotWriteLeavesTheEventsAsTheyWere)
{
    addEvent("0100", {jan(12), jan(13)}, 14);
    EXPECT_GT(failEachWrite([&] { return bool(calculate()); },
                            [&] {
                                EXPECT_FALSE(estValorise(all<F_GHRSAL>().at(0)));
                                EXPECT_TRUE(all<F_VALEURSGHRSAL>().empty() &&
                                            all<F_HCUM>().empty());
                            }),
              3);
}

TEST_F(Events, OnlyTheFirstItemOfANatureIsFedAndOnlyWhereItsFormulaAllows)
{
    defineNature("0500");
    feedItem("0500", 200, Element::Nombre, SoustraitDeLaRubrique);
    feedItem("0500", 310, Element::MontantSalarial, AjouteALaRubrique);
    defineNature("0510");
    feedItem("0510", 300, Element::Nombre, AjouteALaRubrique);
    enterCumul(90, 5);
    addEvent("0500", {jan(5), jan(5)}, 2);
    addEvent("0510", {jan(5), jan(5)}, 2);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(200), 75);
    EXPECT_EQ(cumul(Cumul::Brut), 3108.40);
}

TEST_F(Events, AnEventWithoutNatureIsReportedAndTheOthersCount)
{
    addEvent("0100", {jan(5), jan(5)}, 1);
    addEvent("0099", {jan(6), jan(6)}, 50);
    addEvent("0100", {jan(7), jan(7)}, 2);
    const ResultatCalcul resultat = calculate();
    EXPECT_TRUE(resultat.anomalies.join(' ').contains("0099"));
    EXPECT_EQ(value(400, Element::Nombre), 3);
}

TEST_F(Events, LeaveGivesThePayslipItsDates)
{
    fiche().FP_Conges_.DateFinConges3 = jan(1);
    addEvent("0200", {jan(5), jan(6)}, 2);
    addEvent("0200", {jan(19), jan(21)}, 3);
    ASSERT_TRUE(calculate());
    const auto& c = fiche().FP_Conges_;
    EXPECT_THAT((std::vector<DayNumber>{c.DateDebutConges1, c.DateFinConges1, c.DateDebutConges2,
                                        c.DateFinConges2, c.DateFinConges3}),
                ElementsAre(jan(5), jan(6), jan(19), jan(21), 0));
    EXPECT_EQ(cumul(Cumul::CongesPris), 5);
}

TEST_F(Events, DaysWithoutEventGetTheDefaultOneOnce)
{
    defineNature("0000", [](F_GHR& nature) { nature.NE_NombreDefaut = Operand::ofValue(1); });
    fiche().FP_GHR_TypeDeSalarie = 1;
    addEvent("0100", {jan(2), jan(29)}, 7);
    ASSERT_TRUE(calculate());
    ASSERT_TRUE(calculate());
    EXPECT_EQ(all<F_GHRSAL>().size(), 4u);
}

TEST_F(Events, AFixedValueIsKeptExceptByTheOvertimeRun)
{
    addEvent("0300", {jan(5), jan(5)}, 3, [](F_GHRSAL& e) {
        e.EV_Valeur = 9;
        e.EV_FlagsControl.set(EtatEvenement::Impose);
    });
    run({.impactDirect = true});
    EXPECT_EQ(all<F_GHRSAL>()[0].EV_Valeur, 9);
    EXPECT_EQ(run({.mode = ModeEvenements::HeuresSupplementaires, .impactDirect = true}).cumuls[90],
              3);
}

TEST_F(Events, RecordingCarriesValuesToThePayslipAndDeregistrationTakesThemBack)
{
    breakDownAbsences();
    changeNature("0100", [](F_GHR& nature) { nature.NE_ImpactDirect = 0; });
    const F_ACUMULERGHR cible = feedItem("0100", 310, Element::MontantSalarial, AjouteALaRubrique);
    addEvent("0100", {jan(12), jan(13)}, 10, inAssignmentX);
    run({});
    addEvent("0100", {jan(20), jan(20)}, 99); // not valued, so not recorded

    BilanEvenements bilan = run({.mode = ModeEvenements::Cloture, .noteDerniereDate = true});
    EXPECT_EQ(bilan.cumuls[100], 10);
    EXPECT_EQ(bilan.derniereDate, jan(13));
    EXPECT_EQ(analyticLines(), QStringList({"A??? 6", "B??? 4"}));
    enter(310, Element::MontantSalarial, 1);
    ContexteEvaluation contexte(owner());
    EVT_ReporteSurBulletin(contexte, cible);
    EXPECT_EQ(line(310).operande(Element::MontantSalarial).value(), 11);

    run({.mode = ModeEvenements::Desenregistrement});
    EXPECT_EQ(line(310).operande(Element::MontantSalarial).value(), 1);
    EXPECT_EQ(analyticLines(), QStringList());
}

TEST_F(Events, ControlsReportDaysWeeksAndWindowsOverTheirThresholds)
{
    changeSheet([](ParametresTemps& temps) { temps.NbSemaineControle = 2; });
    changeNature("0300", [](F_GHR& nature) { nature.NE_CtrlAAjouter.set(4); });
    defineConstant("HS", ConstanteCumulControle, [](F_CST& c) {
        c.CT_Operande1 = 4;
        c.CT_Intitule = "Heures";
    });
    ParametresControle controles = parametresDeControle();
    for (const auto& [portee, seuil] : {std::pair(0, 8), {1, 20}, {2, 30}, {3, 40}}) {
        controles.cumuls[portee].GC_.CumulControle_.Cumul[4].Actif = 1;
        controles.cumuls[portee].GC_.CumulControle_.Seuil[4] = Operand::ofValue(seuil);
    }
    addEvent("0300", {jan(5), jan(7)}, 24); // 8 a day
    addEvent("0300", {jan(13), jan(13)}, 9);
    run({.impactDirect = true});
    addEvent("0300", {jan(20), jan(20)}, 50);

    QStringList report;
    lot.imprime = [&](const QString& line) {
        report << QString("%1 %2").arg(lot.genreDeLigne).arg(line.left(14));
        return true;
    };
    run({.mode = ModeEvenements::ControleEvenements, .controles = &controles});
    EXPECT_EQ(report.join('|'),
              QString("2 |1024 Heures > 8,00|8192 Heures > 20,00|"
                      "16384 Heures > 30,00|1024 Des événements|4 Fin du contrôl"));
    EXPECT_FALSE(estValorise(all<F_GHRSAL>().back()));
}

TEST_F(Events, WeighsTheHoursOfAnEventByTimeBand)
{
    create<F_PARFOR_GHR_TCOEF>([](F_PARFOR_GHR_TCOEF& table) {
        PARFOR_PrepareCleGHRTCOEF(table, 1);
        for (TPonderationJour& p : table.GP_.Coef_.Jours_TH_) {
            p.DT_DD = Operand::ofValue(1.25);
            p.FD_FT = Operand::ofValue(1);
            p.FJ_DJ = Operand::ofValue(2);
        }
    });
    defineConstant("PONDERE", ConstanteDate, [](F_CST& c) {
        c.CT_Operande1 = int(FonctionDate::HeuresPonderees);
        c.CT_Operande2 = 1;
    });
    // From 12:00 to 02:00: an hour before lunch, four after it, and six of night.
    const F_GHRSAL evenement = addEvent("0300", {jan(5), jan(6)}, 0, [](F_GHRSAL& e) {
        e.EV_HeureDebut = 12 * 60;
        e.EV_HeureFin = 2 * 60;
    });
    ContexteEvaluation contexte(owner());
    EXPECT_EQ(valeurPour(contexte, evenement, Operand::ofCode(u"PONDERE")), 1.25 + 4 + 12);
}

TEST_F(Events, GeneratesThePlanningAndTheHoursWorkedLessAbsences)
{
    defineConstant("PREVU", ConstantePredefinie,
                   [](F_CST& c) { c.CT_CodeOperateur = Predefinie::ValeurDuJour; });
    defineNature("0900", [](F_GHR& nature) {
        nature.NE_NombreDefaut = Operand::ofCode(u"PREVU");
        nature.NE_BaseDeCalcul.set(OptionNature::ValeurConservee);
    });
    changeSheet([](ParametresTemps& temps) { temps.NatureHTrav = "0900"; });
    changeNature("0100", [](F_GHR& nature) {
        nature.NE_BaseDeCalcul.set(OptionNature::Automatique);
        nature.NE_BaseDeCalcul.set(OptionNature::GenereeAuReel);
        nature.NE_TravailASoustraire.set(0);
    });
    const auto hours = [](const std::vector<F_GHRSAL>& records) {
        std::vector<double> values;
        for (const F_GHRSAL& record : records) {
            if (estGenere(record))
                values.push_back(record.EV_Valeur);
        }
        return values;
    };
    const auto generate = [&] {
        ContexteEvaluation contexte(owner());
        GHR_GenereEtValoriseTemps(contexte, {.periode = {jan(7), jan(9)}, .automatique = true});
    };
    generate();
    generate();
    EXPECT_THAT(hours(all<F_GHRSAL>()), ElementsAre(8, 8, 7));
    EXPECT_EQ(all<F_EVTPOS>().size(), 3u);

    addEvent("0100", {jan(8), jan(8)}, 3);
    for (int pass = 0; pass < 2; ++pass) {
        ASSERT_TRUE(
            CALCUL_LotGHRSalarie(owner(), {.periode = {jan(1), jan(31)}, .generation = true}));
        EXPECT_THAT(hours(all<F_GHRSAL>()), ElementsAre(8, 5, 7));
    }

    fiche().FP_Etab_.MiseEnSommeil = 1;
    generate();
    EXPECT_EQ(all<F_GHRSAL>().size(), 1u);
    EXPECT_TRUE(all<F_EVTPOS>().empty());
}

TEST_F(Events, PeriodsEndByTheirRule)
{
    using enum RegleDeFin;
    const auto end = [](Periodicite periodicite, int weeks, RegleDeFin regle, int rang, int mois) {
        return EVT_DateFinSelonRegle({periodicite, weeks, regle, rang}, mois, 2026, Dimanche,
                                     jan(5));
    };
    EXPECT_EQ(end(Periodicite::Jour, 0, NiemeFinDeSemaine, 2, 1), jan(11));
    EXPECT_EQ(end(Periodicite::Jour, 0, NiemeFinDeSemaine, 1, 2), jan(32));
    EXPECT_EQ(end(Periodicite::Jour, 0, DerniereFinDeSemaine, 0, 1), jan(25));
    EXPECT_EQ(end(Periodicite::Jour, 0, JourDuMois, 31, 2), jan(59));
    EXPECT_EQ(end(Periodicite::Semaine, 2, FinDuMois, 0, 1), jan(18));
    EXPECT_EQ(end(Periodicite::Mois, 0, JourDuMois, 15, 3), jan(59));
    EXPECT_EQ(EVT_FinDePeriode(jan(5), {Periodicite::Semaine, 3}, Vendredi), jan(23));
    EXPECT_EQ(EVT_PeriodeHeuresSup({Periodicite::Semaine}, jan(14)), Periode(jan(-2), jan(11)));

    changeSheet([](ParametresTemps& temps) {
        temps.PeriodeEditionCalendrier = 1;
        temps.FinPeriodeEditionCalendrier = Byte(JourDuMois);
        temps.JrFinPerEditionCalendrier = 20;
    });
    EXPECT_EQ(CALCUL_PeriodeCalendrier(fiche()), Periode(jan(-10), jan(20)));
    EXPECT_EQ(CALCUL_DebutTempsPaie(fiche(), jan(1)), jan(-10));
}

} // namespace
} // namespace ravo::test
