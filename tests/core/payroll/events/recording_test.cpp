// The runs that record events, and that take them back.
#include "core/datamodel/records/F_PARFOR_GHR_PRC.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/payslip_events.h"
#include "core/payroll/events/period_rules.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/payslips/payslip_lines.h"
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

TEST_F(Events, RecordingNotesWhatThePayslipTakesAndDeregistrationForgetsIt)
{
    breakDownAbsences();
    changeNature("0100", [](F_GHR& nature) { nature.NE_ImpactDirect = 0; });
    feedItem("0100", 310, Element::MontantSalarial, AjouteALaRubrique);
    addEvent("0100", {jan(12), jan(13)}, 10, inAssignmentX);
    run({});
    addEvent("0100", {jan(20), jan(20)}, 99); // not valued, so not recorded
    // The user's own share of the same hours
    create<F_VAN>([](F_VAN& ligne) {
        PrepareCleVentilationAxe(ligne, 12, "1", 0, 100, "A???", 1);
        ligne.VA_Pourcentage = 100;
    });

    BilanEvenements bilan = run({.mode = ModeEvenements::Cloture, .noteDerniereDate = true});
    EXPECT_EQ(bilan.cumuls[100], 10);
    EXPECT_EQ(bilan.derniereDate, jan(13));
    EXPECT_EQ(analyticLines(), QStringList({"A??? 0", "A??? 6", "B??? 4"}));
    const auto plan = donneesDePaie(owner());
    const auto noted = [&] {
        return std::ranges::any_of(
            all<F_GHRSAL>(), [&](const F_GHRSAL& e) { return estNoteSurLeBulletin(*plan, e); });
    };
    EXPECT_TRUE(noted());

    run({.mode = ModeEvenements::Desenregistrement});
    EXPECT_FALSE(noted());
    EXPECT_EQ(analyticLines(), QStringList({"A??? 0"}));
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
        EXPECT_EQ(paid(), std::pair(151.67, 50.0));
        EXPECT_FALSE(record(jan(59)));
        EXPECT_EQ(paid(), std::pair(151.67, 50.0));
        letActDirectly(true);
        EXPECT_EQ(paid(), std::pair(151.67, 50.0));
        letActDirectly(false);
        ASSERT_TRUE(editTemps(owner(), GHR_DesenregistreSalarie));
        EXPECT_EQ(paid(), std::pair(0.0, 0.0));
    }
    ASSERT_TRUE(record(jan(59), true));
    EXPECT_EQ(fiche().FP_GHR_DateDerEnreg, jan(41)); // that of his last event
    letActDirectly(true);
    addEvent("0900", {jan(50), jan(50)}, 20); // after the recording
    EXPECT_EQ(paid(), std::pair(151.67, 70.0));
    runMonths(1);
    select("1");
    EXPECT_EQ(paid(), std::pair(0.0, 0.0));
}

// His payslip ends before the month, and the recording with it.
TEST_F(Events, WhatARecordingPaidStaysPaidOnceEventsActDirectly)
{
    changeSheet([](ParametresTemps& temps) { temps.ImpactDirectSurBulletin = false; });
    changeNature("0100", [](F_GHR& nature) { nature.NE_ImpactDirect = 0; });
    fiche().FP_Salaire_.FinPeriodePaie = jan(25);
    save();
    addEvent("0100", {jan(27), jan(27)}, 7);
    ASSERT_TRUE(editTemps(owner(), [](ContexteEvaluation& c) {
        return GHR_ClotureSalarie(c, {.date = jan(31), .recalcul = true});
    }));
    calculateAll();
    select("1");
    EXPECT_EQ(value(400, Element::Nombre), 7);
    runMonths(1);
    select("1");
    changeSheet([](ParametresTemps& temps) { temps.ImpactDirectSurBulletin = true; });
    fiche().FP_Salaire_.DebutPeriodePaie = jan(26);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400, Element::Nombre), 0);
}

TEST_F(Events, ANatureThatIsNoLongerAutomaticTakesBackWhatItMade)
{
    const auto generate = [this](bool automatic) {
        changeNature("0300", [=](F_GHR& nature) {
            nature.NE_BaseDeCalcul.set(OptionNature::GenerationAutomatique, automatic);
            nature.NE_PeriodiciteAuto = Byte(Periodicite::Mois);
            nature.NE_NombreDefaut = Operand::ofValue(8);
        });
        EXPECT_TRUE(editTemps(owner(), [](ContexteEvaluation& c) {
            GHR_RegenerationAutomatique(c, {jan(1), jan(31)}, {});
            return true;
        }));
        calculateAll();
        select("1");
        return value(200, Element::Nombre);
    };
    addEvent("0300", {jan(12), jan(12)}, 2); // typed, and so his
    for (const auto& [automatic, hours] : {std::pair(true, 10), {true, 10}, {false, 2}, {false, 2}})
        EXPECT_EQ(generate(automatic), hours);
}

TEST_F(Events, WhatARecordingLeftOutIsNamedAndDoingItAgainTakesIt)
{
    changeSheet([](ParametresTemps& temps) { temps.ImpactDirectSurBulletin = false; });
    changeNature("0100", [](F_GHR& nature) { nature.NE_ImpactDirect = 0; });
    const auto absent = [this](int jour, int fin) {
        ASSERT_TRUE(editTemps(owner(), [=](ContexteEvaluation& c) {
            F_GHRSAL absence = evenementDuJour(c, *c.donnees->nature("0100"), jan(jour));
            absence.EV_PeriodeFin = jan(fin);
            absence.CT_Nombre = Operand::ofValue(7 * (fin - jour + 1), Operand::Entered);
            return createEvenementSaisi(c, absence, false);
        }));
    };
    const auto record = [this] {
        ASSERT_TRUE(editTemps(owner(), [](ContexteEvaluation& c) {
            return GHR_ClotureSalarie(c, {.date = jan(31), .recalcul = true});
        }));
    };
    const auto hours = [this](const char* said) {
        lot.anomalies.clear();
        calculateAll();
        select("1");
        EXPECT_EQ(lot.anomalies.isEmpty(), !*said);
        EXPECT_TRUE(lot.anomalies.join('|').contains(said))
            << lot.anomalies.join('|').toStdString();
        return value(400, Element::Nombre);
    };
    absent(12, 12);
    EXPECT_EQ(hours("pas encore enregistrés"), 0);
    BulletinEnSaisie ouvert;
    ouvert.load(files().add<F_SAL>().recordNumber());
    ouvert.absences.setNombre(0, Operand::ofValue(6));
    record();
    EXPECT_FALSE(ouvert.save());
    ASSERT_FALSE(user.messages.empty());
    EXPECT_TRUE(user.messages[0].text().contains("déjà payé ou enregistré"));
    EXPECT_EQ(hours(""), 7);
    ouvert.recharge();
    EXPECT_FALSE(ouvert.absences.validiteModifiable(0));

    absent(14, 15);
    EXPECT_EQ(hours("saisis après l'enregistrement"), 7);
    ASSERT_TRUE(editTemps(owner(), GHR_DesenregistreSalarie));
    record();
    EXPECT_EQ(hours(""), 7 + 14);
    fiche().FP_Societe_.DateDepart = jan(14);
    save();
    hours("avant que son départ ne la coupe");

    fiche().FP_Societe_.DateDepart = 0;
    save();
    absent(20, 20);
    calculateAndPrint();
    EXPECT_EQ(closeMois().evenementsAEnregistrer, QStringList({"1 : 1 événement"}));
}

// Two employees live the same months. The events of one act directly, those of the other wait for
// the recording.
class RecordedAsDirect : public Events {
protected:
    static constexpr auto Direct = "1";
    static constexpr auto Recorded = "2";

    RecordedAsDirect()
    {
        changeSheet([](ParametresTemps& temps) { temps.ImpactDirectSurBulletin = false; });
        changeItem(310, [](F_RUB& prime) {
            Operand& montant = operandeDeRubrique(prime, Element::MontantSalarial);
            montant = Operand::ofValue(100, montant.flags | Operand::Entered);
        });
        hirePaid(Recorded, 3033.40);
        for (const char* way : {Direct, Recorded}) {
            const auto define = [&](int number) {
                const QString code = way + QString::number(number);
                defineNature(code, [&](F_GHR& nature) { nature.NE_ImpactDirect = way == Direct; });
                return code;
            };
            feedItem(define(910), 310, Element::MontantSalarial, AjouteALaRubrique);
            feedItem(define(920), 300, Element::MontantSalarial, AjouteALaRubrique);
            feedItem(define(930), 300, Element::MontantSalarial, SoustraitDeLaRubrique);
            feedItem(define(940), 210, Element::Nombre, AjouteALaRubrique);
            create<F_ACUMULERGHR>([code = define(950)](F_ACUMULERGHR& cible) {
                PrepareCleNatureACumuler(cible, code, VersCumul, 0, 90);
                cible.ACG_Operation = AjouteAuCumul;
            });
            select(way);
            line(310);
            enter(300, Element::MontantSalarial, 250);
            save();
        }
        typeNumbers();
    }

    // A constant for the hours at 25 %, and a number for those at 50 %.
    void typeNumbers()
    {
        for (const char* way : {Direct, Recorded}) {
            select(way);
            enterCumul(91, 2);
            ContexteEvaluation contexte(owner());
            cumulAModifier(contexte, 90)->VB_.ElementCum =
                Operand::ofCode(u"JRSOUVSAL", Operand::Entered);
            save();
        }
    }

    void addEvents(int jour)
    {
        for (const QString way : {Direct, Recorded}) {
            select(way);
            for (const auto& [number, value] :
                 {std::pair(910, 50), {920, 70}, {930, 20}, {940, 4}, {950, 3}})
                addEvent(way + QString::number(number), {jan(jour), jan(jour)}, value);
        }
    }

    void record(DayNumber jour)
    {
        select(Recorded);
        ASSERT_TRUE(editTemps(owner(), [=](ContexteEvaluation& c) {
            return GHR_ClotureSalarie(c, {.date = jour, .recalcul = true});
        }));
    }

    void undo()
    {
        select(Recorded);
        ASSERT_TRUE(editTemps(owner(), GHR_DesenregistreSalarie));
    }

    std::string payslip(const QString& matricule)
    {
        calculateAll();
        select(matricule);
        QStringList values;
        for (const F_RUB& rubrique : all<F_RUB>()) {
            const LigneBulletin ligne = LigneBulletin(Get_PBulletinSalarie(files()), rubrique);
            for (int element = 0; ligne.has(Element(element)); ++element)
                values << QString("%1/%2 %3")
                              .arg(rubrique.RU_Rubrique.get())
                              .arg(element)
                              .arg(value(rubrique.RU_Rubrique, Element(element)));
        }
        for (int numero = 1; numero < Cumul::DernierStandard; ++numero)
            values << QString("C%1 %2").arg(numero).arg(cumul(numero));
        DonneesDePaie donnees;
        SalarieEnPaie salarie(owner(), donnees);
        const DatesDuBulletin dates = datesDuBulletin(salarie);
        return (values + dates.conges + dates.autres).join('\n').toStdString();
    }
};

TEST_F(RecordedAsDirect, PaysTheSameThisMonthAndTheNextAndNothingOnceUndone)
{
    const std::string without = payslip(Recorded);
    const double jours = value(200, Element::Nombre);
    EXPECT_EQ(jours, 22);
    addEvents(12);
    EXPECT_EQ(payslip(Recorded), without);
    record(jan(31));
    EXPECT_EQ(payslip(Recorded), payslip(Direct));
    EXPECT_EQ(value(310), 100 + 50);
    EXPECT_EQ(value(300), 250 + 70 - 20);
    EXPECT_EQ(value(210, Element::Nombre), 2 + 4);
    EXPECT_EQ(value(200, Element::Nombre), jours + 3);

    // The hours at 25 % should have been at 50 %.
    for (const char* nature : {"1950", "2950"}) {
        const auto cibles = openFile<F_ACUMULERGHR>();
        PrepareCleNatureACumuler(*cibles, ShortString<4>(nature), VersCumul, 0, 90);
        ASSERT_TRUE(found(SCHERCHER(cibles, 1)));
        cibles->ACG_Constante = 91;
        ASSERT_TRUE(written(SMODIFIER(cibles)));
    }
    payslip(Recorded);
    EXPECT_EQ(value(200, Element::Nombre), jours + 3);
    undo();
    EXPECT_EQ(payslip(Recorded), without);
    record(jan(31));
    EXPECT_EQ(payslip(Recorded), payslip(Direct));
    EXPECT_EQ(value(200, Element::Nombre), jours);
    EXPECT_EQ(value(210, Element::Nombre), 2 + 4 + 3);

    runMonths(1);
    EXPECT_EQ(payslip(Recorded), payslip(Direct));
    EXPECT_EQ(value(310), 100);
    EXPECT_EQ(value(300), 250);
    addEvents(40);
    record(jan(59));
    EXPECT_EQ(payslip(Recorded), payslip(Direct));
    EXPECT_EQ(value(300), 250 + 70 - 20);
    undo();
    payslip(Recorded);
    EXPECT_EQ(value(300), 250);
}

TEST_F(RecordedAsDirect, WhatAnEarlierVersionTypedOnThePayslipIsTakenBack)
{
    addEvents(12);
    record(jan(31));
    const auto valeurs = openFile<F_VALEURSGHRSAL>();
    for (const F_VALEURSGHRSAL& ligne : all<F_VALEURSGHRSAL>()) {
        *valeurs = ligne;
        valeurs->VG_AncConstante = 0;
        ASSERT_TRUE(written(SMODIFIER(valeurs)));
    }
    select(Recorded);
    enter(300, Element::MontantSalarial, 250 + 70 - 20);
    enter(310, Element::MontantSalarial, 50);
    enterCumul(90, 3);
    save();
    payslip(Recorded);
    EXPECT_EQ(value(300), 250 + 70 - 20);
    EXPECT_EQ(value(310), 50);
    EXPECT_EQ(value(200, Element::Nombre), 3);
    undo();
    payslip(Recorded);
    EXPECT_EQ(value(300), 250);
    EXPECT_EQ(value(310), 100);
    EXPECT_EQ(value(200, Element::Nombre), 0);
}

// The payslip still needs them.
TEST_F(RecordedAsDirect, RecordedEventsAreNeitherCancelledNorPurgedBeforeTheyArePaid)
{
    addEvents(12);
    record(jan(31));
    const std::string paid = payslip(Recorded);
    const std::vector<F_GHRSAL> evenements = all<F_GHRSAL>();
    ASSERT_TRUE(editTemps(owner(), [](ContexteEvaluation& contexte) {
        GHR_PurgeSalarie(contexte, jan(31));
        return true;
    }));
    for (const F_GHRSAL& evenement : evenements) {
        if (evenement.SA_No_Salarie == fiche().SA_No_Salarie) {
            EXPECT_FALSE(editTemps(owner(), [&](ContexteEvaluation& contexte) {
                return cancelEvenement(contexte, evenement);
            }));
        }
    }
    EXPECT_EQ(payslip(Recorded), paid);
}

} // namespace
} // namespace ravo::test
