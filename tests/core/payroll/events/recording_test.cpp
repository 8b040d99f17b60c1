// The runs that record events, and that take them back.
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_batch.h"
#include "event_fixture.h"

namespace ravo::test {
namespace {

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

TEST_F(Events, RecordingAndDeregistrationCountTheCompensatoryRestThatWasWorkedOut)
{
    using namespace EtatEvenement;
    F_PARFOR_GHR_PRC repos;
    auto& regles = repos.GR_.RC_;
    regles.HReposAcquis = "0600";
    regles.JReposAcquis = "0610";
    regles.Journee = Operand::ofValue(7);
    defineNature("0600");
    defineNature("0610");
    const auto add = [&](const char* nature, int jour, double valeur, std::vector<int> flags) {
        addEvent(nature, {jan(jour), jan(jour)}, valeur, [&](F_GHRSAL& e) {
            e.EV_Valeur = valeur;
            e.EV_FlagsControl.set(Valorise);
            for (const int flag : flags)
                e.EV_FlagsControl.set(flag);
        });
    };
    add("0600", 5, 1.5, {HeuresCalculees, ReposAcquis});
    add("0600", 6, 2, {HeuresCalculees, ReposAcquis});
    add("0600", 7, 10, {HeuresCalculees});
    add("0600", 8, 20, {ReposAcquis, JoursCalcules});
    add("0610", 9, 1, {JoursCalcules});
    add("0610", 12, 30, {HeuresCalculees, ReposAcquis});
    add("0610", 33, 40, {JoursCalcules});

    const auto counted = [&](ModeEvenements mode) {
        const BilanEvenements bilan = run({.mode = mode, .repos = &repos});
        return std::tuple(bilan.heuresDeRepos, bilan.joursDeRepos, bilan.valeurJournee);
    };
    EXPECT_EQ(counted(ModeEvenements::Cloture), std::tuple(3.5, 1, 7));
    EXPECT_EQ(counted(ModeEvenements::Desenregistrement), std::tuple(3.5, 1, 7));
    EXPECT_EQ(counted(ModeEvenements::Calcul), std::tuple(0, 0, 0));
    regles.Journee = {};
    EXPECT_EQ(counted(ModeEvenements::Cloture), std::tuple(0, 0, 0));
}

// Where events act directly on the payslip, nothing is recorded: the closing settles the time.
TEST_F(Events, TheClosingCarriesTheYearsOvertimeForwardToTheRestThatItEarns)
{
    addEvent("0300", {jan(12), jan(12)}, 230);
    runMonths(1);
    select("1");
    EXPECT_EQ(fiche().FP_GHR_CumulAnnuelHS, 230);

    const Periode semaine{jan(31 + 9), jan(31 + 15)};
    addEvent("1000", {semaine.debut, semaine.debut}, 45);
    ContexteEvaluation contexte(owner());
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche());
    valueEvenements(contexte, semaine.fin);
    GHR_TraiteHSSalarie(contexte, groupe, periodeDesHeuresSup(fiche(), groupe, semaine.fin));
    GHR_TraiteRCSalarie(contexte, groupe, periodeDuRepos(fiche(), groupe, semaine.fin));
    EXPECT_EQ(fiche().FP_GHR_SoldeRCCalcul, 10 - 7); // a day of 7 hours was given
}

TEST_F(Events, OvertimeWorkedOutAfterItsMonthSurvivesThePurgeAndCountsForTheYear)
{
    addEvent("1000", {jan(5), jan(5)}, 30); // a week without any
    addEvent("1000", {jan(12), jan(12)}, 45);
    addEvent("0300", {jan(20), jan(20)}, 3);
    runMonths(1);
    select("1");
    const auto purge = [](ContexteEvaluation& contexte) {
        GHR_PurgeSalarie(contexte, jan(31));
        return true;
    };
    ASSERT_TRUE(editTemps(owner(), purge));
    EXPECT_EQ(all<F_GHRSAL>().size(), 2);

    ASSERT_TRUE(editTemps(owner(), [](ContexteEvaluation& contexte) {
        const F_RENSSAL& fiche = *contexte.fiche;
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche);
        GHR_TraiteHSSalarie(contexte, groupe, periodeDesHeuresSup(fiche, groupe, 0));
        return true;
    }));
    calculateAll();
    select("1");
    EXPECT_EQ(value(200), 8 * 20 * 1.25);
    EXPECT_EQ(value(210), 2 * 20 * 1.5);
    runMonths(1);
    select("1");
    EXPECT_EQ(fiche().FP_GHR_CumulAnnuelHS, 10 + 3);
    ASSERT_TRUE(editTemps(owner(), purge));
    EXPECT_EQ(all<F_GHRSAL>().size(), 2); // the overtime, paid in February
}

// Without direct impact, the events of the other natures wait for the recording.
TEST_F(Events, IndirectEventsArePaidOnceByTheRecordingAndGivenBackByItsUndoing)
{
    const auto letActDirectly = [this](bool direct) {
        changeSheet([=](ParametresTemps& temps) { temps.ImpactDirectSurBulletin = direct; });
    };
    letActDirectly(false);
    changeNature("0100", [](F_GHR& nature) { nature.NE_ImpactDirect = 0; });
    defineNature("0900", [](F_GHR& nature) { nature.NE_NombreDefaut = Operand::ofValue(1); });
    feedItem("0900", 310, Element::MontantSalarial, AjouteALaRubrique);
    line(310);
    save();
    const auto record = [&](DayNumber jour, bool chacunSaDate = false) {
        return editTemps(owner(), [=](ContexteEvaluation& c) {
            return GHR_ClotureSalarie(
                c, {.date = jour, .recalcul = true, .chacunSaDate = chacunSaDate});
        });
    };
    const auto paid = [&] {
        calculateAll();
        select("1");
        return std::pair(std::abs(value(400)), value(310));
    };
    // Before his first payslip is closed too.
    addEvent("0900", {jan(12), jan(12)}, 30);
    ASSERT_TRUE(record(jan(31)));
    EXPECT_EQ(paid().second, 30);
    ASSERT_TRUE(editTemps(owner(), GHR_DesenregistreSalarie));
    EXPECT_EQ(paid().second, 0);
    EXPECT_FALSE(editTemps(owner(), GHR_DesenregistreSalarie));
    ASSERT_TRUE(record(jan(31)));
    EXPECT_EQ(paid().second, 30);
    runMonths(1);
    select("1");

    addEvent("0100", {jan(40), jan(40)}, 7);
    addEvent("0900", {jan(41), jan(41)}, 50);
    EXPECT_EQ(paid(), std::pair(0.0, 0.0));
    for (int pass = 0; pass < 2; ++pass) {
        ASSERT_TRUE(record(jan(59)));
        EXPECT_EQ(paid(), std::pair(151.69, 50.0));
        EXPECT_FALSE(record(jan(59)));
        EXPECT_EQ(paid(), std::pair(151.69, 50.0));
        letActDirectly(true);
        EXPECT_EQ(paid(), std::pair(151.69, 50.0));
        letActDirectly(false);
        ASSERT_TRUE(editTemps(owner(), GHR_DesenregistreSalarie));
        EXPECT_EQ(paid(), std::pair(0.0, 0.0));
    }
    ASSERT_TRUE(record(jan(59), true));
    EXPECT_EQ(fiche().FP_GHR_DateDerEnreg, jan(41)); // that of his last event
    letActDirectly(true);
    addEvent("0900", {jan(50), jan(50)}, 20); // after the recording
    EXPECT_EQ(paid(), std::pair(151.69, 70.0));
    runMonths(1);
    select("1");
    EXPECT_EQ(paid(), std::pair(0.0, 0.0));
}

} // namespace
} // namespace ravo::test
