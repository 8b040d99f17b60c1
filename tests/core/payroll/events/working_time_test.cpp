// Working time: weighted hours, generated days, and where its periods end.
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/time_generation.h"
#include "core/runtime/calendar.h"
#include "event_fixture.h"
#include "support/payroll/long_week.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

using testing::ElementsAre;

TEST_F(Events, WeighsTheHoursOfAnEventByTimeBand)
{
    useTheLongWeek();
    create<F_PARFOR_GHR_TCOEF>([](F_PARFOR_GHR_TCOEF& table) {
        PARFOR_PrepareCleGHRTCOEF(table, 1);
        for (TPonderationJour& p : table.GP_.Coef_.Jours_TH_) {
            p.DT_DD = Operand::ofValue(1.25);
            p.FD_FT = Operand::ofValue(1);
            p.FJ_DJ = Operand::ofValue(2);
        }
        table.GP_.Coef_.Jours_TH_[Vendredi + int(JourFerie)].FJ_DJ = Operand::ofValue(3);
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

    // The 6th becomes a holiday, whose night weighs 3; then so does the evening before it.
    changeSheet([](ParametresTemps& temps) { temps.VeilleFete = 0; });
    create<F_GHRCAL>([](F_GHRCAL& row) {
        PrepareCleCalendrier(row, 0, 0, jan(6), 0);
        row.CL_PeriodeDebut = jan(6);
        row.CL_TypeParametre = 2;
        row.CL_Critere_.EtatJour = JourFerie;
    });
    EXPECT_EQ(valeurPour(contexte, evenement, Operand::ofCode(u"PONDERE")), 1.25 + 4 + 8 + 6);
    changeSheet([](ParametresTemps& temps) { temps.VeilleFete = 6; });
    EXPECT_EQ(valeurPour(contexte, evenement, Operand::ofCode(u"PONDERE")), 1.25 + 4 + 18);
}

TEST_F(Events, GeneratesThePlanningAndTheHoursWorkedLessAbsences)
{
    useTheLongWeek();
    fiche().FP_GHR_CodePAM = "0000";
    changeNature("1000", [](F_GHR& nature) { nature.NE_BaseDeCalcul = {}; });
    defineConstant("PREVU", ConstantePredefinie,
                   [](F_CST& c) { c.CT_CodeOperateur = Predefinie::ValeurDuJour; });
    defineNature("0900", [](F_GHR& nature) {
        nature.NE_NombreDefaut = Operand::ofCode(u"PREVU");
        nature.NE_BaseDeCalcul.set(OptionNature::ValeurConservee);
    });
    changeSheet([](ParametresTemps& temps) { temps.NatureHTrav = "0900"; });
    changeNature("0100", [](F_GHR& nature) {
        nature.NE_BaseDeCalcul.set(OptionNature::DansLaGrille);
        nature.NE_BaseDeCalcul.set(OptionNature::GenereeAuReel);
        nature.NE_TravailASoustraire.set(0);
    });
    const auto hours = [](const std::vector<F_GHRSAL>& records) {
        std::vector<double> values;
        for (const F_GHRSAL& record : records) {
            if (isGenerated(record))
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

TEST_F(Events, TheDayBeingGeneratedKnowsItsListSumsAndItsHours)
{
    defineConstant("ESPION", ConstanteQuestion,
                   [](F_CST& c) { c.CT_Operande1 = int(TypeQuestion::Confirmation); });
    defineNature("0900",
                 [](F_GHR& nature) { nature.NE_NombreDefaut = Operand::ofCode(u"ESPION"); });
    changeSheet([](ParametresTemps& temps) { temps.NatureHTrav = "0900"; });
    for (const auto& [code, list] : {std::pair("0100", 1), {"0110", 1}, {"0300", 2}})
        changeNature(code, [list = list](F_GHR& nature) { nature.NE_Imprimable = Byte(list); });
    addEvent("0100", {jan(8), jan(8)}, 3);
    addEvent("0110", {jan(8), jan(9)}, 2);
    addEvent("0300", {jan(8), jan(8)}, 1);
    addEvent("0300", {jan(9), jan(9)}, 4);
    ASSERT_TRUE(CALCUL_LotGHRSalarie(owner(), {.periode = {jan(1), jan(31)}}));

    ContexteEvaluation contexte(owner());
    EtatEvenements::Journee seen;
    const QScopedValueRollback screens(ecransDuCalcul());
    ecransDuCalcul().confirme = [&](const QString&, DayNumber) {
        seen = contexte.evenements.journee;
        return true;
    };
    GHR_GenereEtValoriseTemps(contexte, {.periode = {jan(8), jan(8)}, .automatique = true});
    EXPECT_THAT(seen.sommesDesListes, ElementsAre(5, 1));
    EXPECT_LT(seen.prevus.debut, seen.prevus.fin);
    EXPECT_EQ(seen.reels.fin, all<F_EVTPOS>().front().PO_HeureFin);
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

TEST_F(Events, CompensatoryRestHasItsOwnPeriodBesideThatOfOvertime)
{
    F_PARFOR_GHR_PHS heuresSup;
    heuresSup.GH_.GHR_ParametresHS_.PeriodiciteDeCalcul = Byte(Periodicite::Semaine);
    heuresSup.GH_.GHR_ParametresHS_.DateFinCalcul = Byte(RegleDeFin::FinDuMois);
    F_PARFOR_GHR_PRC repos;
    repos.GR_.RC_.PeriodiciteCalcul = Byte(Periodicite::Mois);
    repos.GR_.RC_.DateFinCalcul = Byte(RegleDeFin::FinDuMois);
    const auto periodes = EVT_PeriodeReposCompensateur(heuresSup, repos, 0, true);
    ASSERT_TRUE(periodes);
    EXPECT_EQ(periodes->heuresSup, Periode(jan(-2), jan(25)));
    EXPECT_EQ(periodes->repos, Periode(jan(1), jan(31)));
    EXPECT_EQ(periodes->finDAnnee, jan(365));

    repos.GR_.RC_.DateFinCalcul = 9;
    EXPECT_FALSE(EVT_PeriodeReposCompensateur(heuresSup, repos, 0, true));
    EXPECT_THAT(user.messageNumbers(), ElementsAre(379));
}

TEST(PublicHolidays, AreThoseOfFranceEachOnce)
{
    const auto dates = [](int annee) {
        QStringList texts;
        for (const DayNumber jour : joursFeries(annee))
            texts << FormateDate(jour).left(5);
        return texts.join(' ');
    };
    EXPECT_EQ(dates(2026), "01/01 06/04 01/05 08/05 14/05 25/05 14/07 15/08 01/11 11/11 25/12");
    // Ascension Day fell on 1 May.
    EXPECT_EQ(dates(2008), "01/01 24/03 01/05 08/05 12/05 14/07 15/08 01/11 11/11 25/12");
}

} // namespace
} // namespace ravo::test
