// The way of events to the payslip.
#include "core/database/transaction.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/payslip_events.h"
#include "event_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;

TEST_F(Events, AnAbsenceOfThePeriodLowersThePay)
{
    addEvent("0100", {jan(12), jan(13)}, 14);
    addEvent("0100", {jan(20), jan(20)}, 7,
             [](F_GHRSAL& e) { e.EV_FlagsControl.set(EtatEvenement::Annule); });
    addEvent("0100", {jan(33), jan(33)}, 7);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400), 275.76);
    EXPECT_EQ(cumul(Cumul::Brut), 2757.64); // 20 of the 22 days of January
    EXPECT_EQ(all<F_GHRSAL>().size(), 2u);  // the cancelled one is gone

    changeSheet([](ParametresTemps& temps) { temps.ImpactDirectSurBulletin = 0; });
    changeNature("0100", [](F_GHR& nature) { nature.NE_ImpactDirect = 0; });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 3033.40);
}

TEST_F(Events, APeriodMovedBackNeverTakesWhatAClosedPayslipTook)
{
    addEvent("0100", {jan(27), jan(27)}, 7);
    runMonths(1);
    select("1");
    changeNature("0100", [](F_GHR& nature) { nature.NE_NombreParJour = 1; });
    addEvent("0100", {jan(30), jan(33)}, 1); // entered since: all of it is still to pay
    fiche().FP_Salaire_.DebutPeriodePaie = jan(26);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400, Element::Nombre), 4);
}

TEST_F(Events, AShiftedPeriodTakesWhatTheClosedPayslipLeft)
{
    addEvent("0100", {jan(27), jan(27)}, 7);
    fiche().FP_Salaire_.FinPeriodePaie = jan(25);
    save();
    runMonths(1);
    select("1");
    fiche().FP_Salaire_.DebutPeriodePaie = jan(26);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400, Element::Nombre), 7);
}

TEST_F(Events, AnEventThatThePayslipCannotPayIsNamed)
{
    const auto failures = [&] { return calculate().anomalies.join('|').toStdString(); };
    addEvent("0300", {jan(5), jan(6)}, 3);
    ASSERT_TRUE(calculate());
    fiche().FP_Salaire_.DebutPeriodePaie = jan(10);
    EXPECT_THAT(failures(), testing::ContainsRegex("05/01/2026 au 06/01/2026 non compté"));

    fiche().FP_Salaire_.DebutPeriodePaie = jan(1);
    feedItem("0300", 600, Element::MontantSalarial, AjouteALaRubrique);
    Get_PBulletinSalarie(files()).LireLigne<F_BNSSAL>(200)->RB_Rub_.Sal_Active = 0;
    EXPECT_THAT(failures(), testing::ContainsRegex("rubrique 200 est absente.*rubrique 600 est"));
}

// His payslip pays the hours of the period, whatever his week says.
TEST_F(Events, HoursThatChangeNothingForSomebodyPaidByTheHourAreNamed)
{
    const auto named = [&] {
        return calculate().anomalies.join('|').contains("05/01/2026 ne changent pas son bulletin");
    };
    const auto work = [&](double hours) {
        addEvent(parametresTemps().NatureHTrav, {jan(5), jan(5)}, hours,
                 [](F_GHRSAL& e) { e.EV_FlagsControl.set(EtatEvenement::DeLaGrille); });
    };
    work(2);
    EXPECT_FALSE(named());
    fiche().FP_Salaire_.Type = TypeSalaire::Horaire;
    EXPECT_TRUE(named());
    enterCumul(Cumul::HeuresPeriode, 146.67);
    EXPECT_FALSE(named());
}

TEST_F(Events, TwoAbsencesThatExceedTheirDayAreNamed)
{
    const auto named = [&] { return calculate().anomalies.join('|').contains("jours communs"); };
    addEvent("0100", {jan(12), jan(12)}, 3);
    addEvent("1100", {jan(12), jan(12)}, 4);
    EXPECT_FALSE(named());
    addEvent("0100", {jan(14), jan(14)}, 7);
    addEvent("1100", {jan(14), jan(14)}, 6);
    EXPECT_TRUE(named());
}

TEST_F(Events, ThePassOfARunReportsOnlyItsFailures)
{
    addEvent("0100", {jan(5), jan(5)}, 7);
    addEvent("9999", {jan(6), jan(6)}, 7);
    QStringList report;
    lot.imprime = [&](const QString& line) { return !(report << line).isEmpty(); };
    ASSERT_TRUE(CALCUL_LotGHRSalarieEcran(owner(), lot, {.periode = {jan(1), jan(31)}}));
    EXPECT_TRUE(isValued(all<F_GHRSAL>().front()));
    ASSERT_EQ(report.size(), 1);
    EXPECT_TRUE(report[0].contains("9999"));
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
    EXPECT_EQ(all<F_HCOM>().at(0).HM_Commentaire1.text(), QString("Du 12/01/26 au 13/01/26"));
    EXPECT_EQ(analyticLines(), QStringList({"A??? 6", "B??? 4"}));

    const auto event = openFile<F_GHRSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(event, 1)));
    event->EV_Commentaire = "Grève";
    ASSERT_TRUE(written(SMODIFIER(event)));
    calculateAll();
    EXPECT_EQ(all<F_HCOM>().at(0).HM_Commentaire1, "Grève");
    EXPECT_TRUE(all<F_HCOM>().at(0).HM_Commentaire2.isEmpty());
    event->EV_FlagsControl.set(EtatEvenement::Annule);
    ASSERT_TRUE(written(SMODIFIER(event)));
    calculateAll();
    EXPECT_TRUE(all<F_HCOM>().empty());
}

TEST_F(Events, OnlyWhatThePayslipTakesIsBrokenDown)
{
    breakDownAbsences();
    addEvent("0100", {jan(5), jan(6)}, 14, inAssignmentX);
    addEvent("0100", {jan(12), jan(13)}, 10, inAssignmentX);
    calculateAll();
    EXPECT_EQ(analyticLines(), QStringList({"A??? 14.4", "B??? 9.6"}));
    select("1");
    fiche().FP_Societe_.DateDEmbauche = jan(8);
    save();
    calculateAll();
    EXPECT_EQ(analyticLines(), QStringList({"A??? 6", "B??? 4"}));
}

TEST_F(Events, ACalculationThatCannotWriteLeavesTheEventsAsTheyWere)
{
    addEvent("0100", {jan(12), jan(13)}, 14);
    EXPECT_GT(failEachWrite([&] { return bool(calculate()); },
                            [&] {
                                EXPECT_FALSE(isValued(all<F_GHRSAL>().at(0)));
                                EXPECT_TRUE(all<F_VALEURSGHRSAL>().empty() &&
                                            all<F_HCUM>().empty());
                            }),
              3);
}

TEST_F(Events, OnlyTheFirstItemOfANatureIsFedAndOnlyWhereItsFormulaAllows)
{
    defineNature("0600");
    feedItem("0600", 200, Element::Nombre, SoustraitDeLaRubrique);
    feedItem("0600", 310, Element::MontantSalarial, AjouteALaRubrique);
    defineNature("0610");
    feedItem("0610", 300, Element::Nombre, AjouteALaRubrique);
    enterCumul(90, 5);
    addEvent("0600", {jan(5), jan(5)}, 2);
    addEvent("0610", {jan(5), jan(5)}, 2);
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
    addEvent("0200", {jan(33), jan(34)}, 2, // of February, and valued when it was typed
             [](F_GHRSAL& e) { e.EV_FlagsControl.set(EtatEvenement::Valorise); });
    ASSERT_TRUE(calculate());
    const auto& c = fiche().FP_Conges_;
    EXPECT_THAT((std::vector<DayNumber>{c.DateDebutConges1, c.DateFinConges1, c.DateDebutConges2,
                                        c.DateFinConges2, c.DateFinConges3}),
                ElementsAre(jan(5), jan(6), jan(19), jan(21), 0));
    EXPECT_EQ(cumul(Cumul::CongesPris), 5);
}

TEST_F(Events, AbsencesOnTheSameDaysAreReported)
{
    const auto said = [this] { return calculate().anomalies.join(' ').toStdString(); };
    addEvent("0200", {jan(5), jan(9)}, 5.5, [](F_GHRSAL& e) { e.EV_Matin = 1; });
    addEvent("0110", {jan(9), jan(9)}, 3.5); // the other half of that day
    addEvent("0300", {jan(5), jan(9)}, 2);
    EXPECT_EQ(said(), "");
    addEvent("0110", {jan(7), jan(8)}, 14);
    EXPECT_THAT(said(), testing::HasSubstr("du 07/01/2026 au 08/01/2026"));
    addEvent("0200", {jan(12), jan(16)}, 6);
    addEvent("0200", {jan(16), jan(16)}, 2);
    EXPECT_THAT(said(), testing::HasSubstr("du 16/01/2026 au 16/01/2026"));
    addEvent("0200", {jan(19), jan(19)}, 1);
    addEvent("0110", {jan(19), jan(19)}, 3.5); // a whole day and a half
    EXPECT_THAT(said(), testing::HasSubstr("du 19/01/2026 au 19/01/2026"));
}

TEST_F(Events, ANumberThatCannotFitItsDatesIsNamed)
{
    const auto said = [this] { return calculate().anomalies.join(' ').toStdString(); };
    addEvent("0100", {jan(5), jan(6)}, 14);
    addEvent("0200", {jan(12), jan(16)}, 6);
    EXPECT_EQ(said(), "");
    addEvent("0100", {jan(7), jan(7)}, 70);
    EXPECT_THAT(said(), testing::HasSubstr("70,00 heures, pour 7,00 au plus"));
    addEvent("0100", {jan(2), jan(2)}, 7, [](F_GHRSAL& e) { e.EV_ApresMidi = 1; });
    EXPECT_THAT(said(), testing::HasSubstr("7,00 heures, pour 4,00 au plus"));
    addEvent("0200", {jan(19), jan(23)}, 50);
    EXPECT_THAT(said(), testing::HasSubstr("50,00 jours, pour 6,00 au plus"));

    fiche().FP_Societe_.DateDEmbauche = jan(8);
    EXPECT_THAT(said(), testing::HasSubstr("07/01/2026 au 07/01/2026 : non retenue"));
    EXPECT_EQ(value(400, Element::Nombre), 0);

    addEvent("0110", {jan(26), jan(26)}, -7);
    EXPECT_THAT(said(), testing::HasSubstr("du 26/01/2026 au 26/01/2026 : ce nombre négatif"));
    addEvent("0110", {jan(12), jan(12)}, 7); // which it takes back
    EXPECT_THAT(said(), testing::Not(testing::HasSubstr("négatif")));
    addEvent("0110", {jan(12), jan(12)}, -70);
    EXPECT_THAT(said(), testing::HasSubstr("77,00 rendus en tout, pour 7,00"));
}

TEST_F(Events, OnlyDaysWithoutEventHaveTheDefaultOneAndOnce)
{
    defineNature("0000", [](F_GHR& nature) { nature.NE_NombreDefaut = Operand::ofValue(1); });
    fiche().FP_GHR_TypeDeSalarie = 1;
    addEvent("0100", {jan(2), jan(29)}, 7);
    ASSERT_TRUE(calculate());
    ASSERT_TRUE(calculate());
    EXPECT_EQ(all<F_GHRSAL>().size(), 4u);
    addEvent("0100", {jan(30), jan(30)}, 7); // in place of the default one
    ASSERT_TRUE(calculate());
    EXPECT_EQ(all<F_GHRSAL>().size(), 4u);
    addEvent("0300", {jan(31), jan(31)}, 2);                      // beside it
    addEvent("0000", {jan(30), jan(30)}, 0, [](F_GHRSAL& typed) { // the afternoon, by hand
        typed.CT_Nombre = Operand::ofValue(1);
    });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(all<F_GHRSAL>().size(), 6u);
}

TEST_F(Events, ADefaultDayFollowsAnAbsenceThatComesOrGoesOnceItWasPaid)
{
    defineNature("0000", [](F_GHR& nature) { nature.NE_NombreDefaut = Operand::ofValue(1); });
    fiche().FP_GHR_TypeDeSalarie = 1;
    save();
    // The hours typed for 28 January in each month, one after the other.
    const std::pair<std::vector<int>, int> stories[] = {
        {{0, 0, 0}, 90}, {{7, 0, 0}, 89}, {{0, 7, 0}, 89}, {{0, 7, -7}, 90}, {{7, -7, 0}, 90}};
    for (const auto& [months, days] : stories) {
        reopen();
        const Transaction undone;
        for (const int hours : months) {
            select("1");
            if (hours != 0)
                addEvent("0100", {jan(28), jan(28)}, hours, [this](F_GHRSAL& e) {
                    e.EV_DateValidite =
                        std::max(jan(28), fiche().FP_Salaire_.DebutPeriodePaie.get());
                });
            ASSERT_TRUE(calculate());
            runMonths(1);
        }
        double given = 0;
        for (const F_GHRSAL& e : all<F_GHRSAL>())
            given += e.NE_CodeNature == "0000" ? e.EV_Valeur.get() : 0;
        EXPECT_EQ(given, days) << &months - &stories[0].first;
    }
}

// 28 hours a week, and free on Wednesdays. 12 January is a Monday.
TEST_F(Events, AbsencesAreCountedByTheEmployeesOwnPlanning)
{
    const auto withheld = [this](const char* nature, Periode jours, int cumulNumber) {
        const Transaction undone;
        addEvent(nature, jours, 0, [&](F_GHRSAL& e) {
            e.CT_Nombre = Operand::ofCode(QString(nature) == "0200" ? u"CG_JOURS" : u"ARR_HEURES");
        });
        EXPECT_EQ(calculate().anomalies.join('|').toStdString(), "");
        return cumul(cumulNumber);
    };
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    constexpr int illness = 101;
    EXPECT_EQ(withheld("0110", {jan(12), jan(16)}, illness), 35);
    EXPECT_EQ(withheld("0200", {jan(14), jan(16)}, Cumul::CongesPris), 4);
    fiche().FP_GHR_CodePAM = "0001";
    save();
    EXPECT_EQ(withheld("0110", {jan(12), jan(16)}, illness), 28);
    EXPECT_EQ(withheld("0110", {jan(14), jan(14)}, illness), 0);
    EXPECT_EQ(withheld("0200", {jan(14), jan(16)}, Cumul::CongesPris), 3);
    EXPECT_EQ(withheld("0200", {jan(12), jan(16)}, Cumul::CongesPris), 6)
        << "free days count inside";
}

// Seven hours, whatever the times of the weekly model say of the day around them. Its halves part
// at the break, and are no whole days for the ceiling.
TEST_F(Events, ADayOfAbsenceHasItsPlannedHoursAndHalfADayItsPartOfThem)
{
    struct Times {
        const char* name;
        int debut, arrivee, pause, reprise, depart, fin;
        double apresMidi;
    };
    for (const Times& t : {Times{"usual", 9, 9, 12, 13, 17, 17, 4},
                           {"comes and leaves earlier since", 9, 8, 12, 13, 16, 17, 3},
                           {"the day was not typed", 0, 9, 12, 13, 17, 0, 4},
                           {"no times at all", 0, 0, 0, 0, 0, 0, 3.5},
                           {"no break", 9, 9, 0, 0, 16, 16, 3.5},
                           {"until midnight", 16, 16, 20, 21, 0, 0, 3},
                           {"by night", 22, 22, 1, 2, 6, 6, 4},
                           {"by night, without a break", 22, 22, 0, 0, 5, 5, 3.5}}) {
        SCOPED_TRACE(t.name);
        const Transaction undone;
        const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
        ASSERT_TRUE(hasRecord(SPREMIERE(modeles, 1)));
        for (THorairesJour& h : modeles->GS_.P_.JoursH_) {
            h.Debut = t.debut * 60;
            h.DebutTrav = t.arrivee * 60;
            h.DebutDej = t.pause * 60;
            h.FinDej = t.reprise * 60;
            h.FinTrav = t.depart * 60;
            h.Fin = t.fin * 60;
        }
        ASSERT_TRUE(written(SMODIFIER(modeles)));
        // The hours and the days that it takes.
        const auto absence = [&](Periode jours, bool apresMidi, bool matin, const Operand& nombre) {
            const Transaction each;
            addEvent("0110", jours, 0, [&](F_GHRSAL& e) {
                e.CT_Nombre = nombre;
                e.EV_ApresMidi = apresMidi;
                e.EV_Matin = matin;
            });
            EXPECT_EQ(calculate().anomalies.join('|').toStdString(), "");
            return std::pair(cumul(101), cumul(132));
        };
        const Operand planned = Operand::ofCode(u"ARR_HEURES");
        const Periode one{jan(12), jan(12)}, two{jan(12), jan(13)};
        EXPECT_EQ(absence(two, false, false, planned), std::pair(14., 2.));
        EXPECT_EQ(absence(one, true, false, planned), std::pair(t.apresMidi, 0.));
        EXPECT_EQ(absence(one, false, true, planned), std::pair(7 - t.apresMidi, 0.));
        EXPECT_EQ(absence(two, true, true, planned), std::pair(7., 1.));
        EXPECT_EQ(absence(two, true, false, planned),
                  absence(two, false, false, Operand::ofValue(7 + t.apresMidi)));
    }
}

class AbsencesOverMonths : public Events {
protected:
    // What each closed payslip withheld.
    std::vector<double> hours()
    {
        std::vector<double> hours;
        for (const F_HBNS& ligne : all<F_HBNS>()) {
            if (ligne.HB_Rubrique == 400 && ligne.HB_Nombre != 0)
                hours.push_back(ligne.HB_Nombre);
        }
        return hours;
    }

    void leaveOn(DayNumber day)
    {
        select("1");
        fiche().FP_Societe_.DateDepart = day;
        setPeriodeDuMois(fiche(), SocieteCourante->DonnePAI().DonneMoisDePaie());
        save();
    }
};

TEST_F(AbsencesOverMonths, EachPayslipTakesItsDays)
{
    // 26 to 30 January and 2 to 6 February are worked.
    addEvent("0100", {jan(26), jan(37)}, 70);
    runMonths(2);
    EXPECT_THAT(hours(), ElementsAre(35, 35));
}

TEST_F(AbsencesOverMonths, ANumberForEachDayIsNotShared)
{
    changeNature("0100", [](F_GHR& nature) { nature.NE_NombreParJour = 1; });
    addEvent("0100", {jan(12), jan(12)}, 1);
    addEvent("0100", {jan(30), jan(33)}, 7);
    runMonths(3);
    EXPECT_THAT(hours(), ElementsAre(15, 14));
}

// Since January was closed the company lets all its events act directly, whatever their nature
// says.
TEST_F(AbsencesOverMonths, ALateOneThatIsCountedByTheDayIsTakenWhole)
{
    const auto letAllActDirectly = [this](bool all) {
        changeSheet([=](ParametresTemps& temps) { temps.ImpactDirectSurBulletin = all; });
    };
    letAllActDirectly(false);
    runMonths(1);
    letAllActDirectly(true);
    changeNature("0100", [](F_GHR& nature) { nature.NE_NombreParJour = 1; });
    addEvent("0100", {jan(29), jan(33)}, 7);
    for (const Byte direct : {1, 0}) {
        changeNature("0100", [=](F_GHR& nature) { nature.NE_ImpactDirect = direct; });
        EXPECT_EQ(calculateAll().calcules, 1);
        select("1");
        EXPECT_EQ(value(400, Element::Nombre), 35) << int(direct);
    }
}

TEST_F(AbsencesOverMonths, LeaveThatCountsDaysIsCountedAgain)
{
    addEvent("0200", {jan(28), jan(34)}, 6); // from Wednesday to Tuesday, Sunday apart
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::CongesPris), 4);
}

// Before or after the absence was entered; and one that is taken back leaves no trace.
TEST_F(AbsencesOverMonths, ADepartureCutsThem)
{
    const auto withheld = [this] {
        EXPECT_EQ(calculateAll().calcules, 1);
        select("1");
        return value(400, Element::Nombre);
    };
    addEvent("0100", {jan(5), jan(30)}, 140);
    EXPECT_EQ(withheld(), 140);
    leaveOn(jan(16));
    EXPECT_EQ(withheld(), 70);
    leaveOn(jan(23));
    EXPECT_EQ(withheld(), 105);
    leaveOn(0);
    EXPECT_EQ(withheld(), 140);
    EXPECT_EQ(all<F_GHRSAL>().size(), 1u);
}

// Both are learnt once January is closed.
TEST_F(AbsencesOverMonths, ADepartureCutsThoseOfAPaidMonthToo)
{
    runMonths(1);
    leaveOn(jan(21));
    fiche().FP_EtatPaieComplementaire = 1;
    save();
    addEvent("0100", {jan(19), jan(23)}, 35, [](F_GHRSAL& e) { e.EV_DateValidite = jan(32); });
    for (int time = 0; time < 2; ++time) {
        EXPECT_TRUE(calculate());
        EXPECT_EQ(value(400, Element::Nombre), 21);
    }
}

TEST_F(Events, AnEventThatNoPayslipWouldTakeIsReported)
{
    addEvent("0300", {jan(30), jan(33)}, 14, [](F_GHRSAL& e) { e.EV_DateValidite = jan(30); });
    EXPECT_TRUE(calculate().anomalies.join(' ').contains("30/01/2026 au 02/02/2026"));
    EXPECT_EQ(cumul(Cumul::Brut), 3033.40);
}

} // namespace
} // namespace ravo::test
