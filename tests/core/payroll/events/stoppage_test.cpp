// Work stoppages: one event for each month, which its payslip pays once.
#include "core/datamodel/records/F_ArretRembo.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/documents/certified_stoppage.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/entry/absence_table.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/payslips/payslip_lines.h"
#include "support/database/write_faults.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

constexpr int heuresDeMaladie = 101;

DayNumber date(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

class Stoppages : public MonthTest {
protected:
    Stoppages() { hirePaid("1", 3000); }

    F_ArretDeTravail stoppage(DayNumber debut, DayNumber fin)
    {
        F_ArretDeTravail arret;
        arret.SA_NumeroSal = fiche().SA_No_Salarie;
        arret.NE_CodeNature = "0110";
        arret.ARR_DateDeDebut = debut;
        arret.ARR_DateDeFin = fin;
        arret.ARR_JoursIndemnises = 9;
        return arret;
    }

    bool work(const std::function<bool(ContexteEvaluation&)>& travail)
    {
        select("1");
        const bool done = editTemps(owner(), travail);
        select("1");
        return done;
    }
    bool store(F_ArretDeTravail& arret, const NombresArret& nombres = {})
    {
        return work([&](ContexteEvaluation& c) { return saveArret(c, arret, nombres); });
    }
    bool erase(const F_ArretDeTravail& arret)
    {
        return work([&](ContexteEvaluation& c) { return deleteArret(c, arret); });
    }

    ArretConnu lastStoppage()
    {
        select("1");
        DossierSalarie dossier(*files().file<F_SAL>());
        return dernierArret(dossier).value_or(ArretConnu());
    }

    QStringList events()
    {
        QStringList lines;
        for (const F_GHRSAL& e : all<F_GHRSAL>())
            lines << QString("%1-%2 %3%4")
                         .arg(FormateDate(e.EV_PeriodeDebut).left(5),
                              FormateDate(e.EV_PeriodeFin).left(5))
                         .arg(e.EV_Valeur)
                         .arg(e.EV_FinArretDeTravail
                                  ? QString(" fin %1").arg(e.EV_JoursIndemnisesArret)
                                  : QString());
        return lines;
    }
    double hours()
    {
        const auto r = calculate();
        EXPECT_TRUE(r) << r.anomalies.join('|').toStdString();
        return cumul(heuresDeMaladie);
    }
};

TEST_F(Stoppages, EachMonthsPayslipLosesItsOwnHours)
{
    F_ArretDeTravail arret = stoppage(date(26, 1), date(4, 3));
    ASSERT_TRUE(store(arret));
    EXPECT_THAT(events(), ElementsAre("26/01-31/01 35", "01/02-28/02 140", "01/03-04/03 21 fin 9"));
    EXPECT_EQ(hours(), 35);
    runMonths(1);
    select("1");
    EXPECT_EQ(hours(), 140);
}

// From 26 January to 4 March, and he may leave on 13 February.
TEST_F(Stoppages, AnAbsenceCostsTheSameHoweverItWasEntered)
{
    const Periode whole{date(26, 1), date(4, 3)};
    const auto inTheTimeSheet = [&](std::vector<Periode> rows, double total) {
        return work([&](ContexteEvaluation& c) {
            for (const Periode& row : rows) {
                F_GHRSAL event;
                giveNatureTo(event, *c.donnees->nature("0110"));
                event.EV_PeriodeDebut = row.debut;
                event.EV_PeriodeFin = row.fin;
                if (total != 0)
                    event.CT_Nombre = Operand::ofValue(total, Operand::Entered);
                if (!createEvenementSaisi(c, event, false))
                    return false;
            }
            valueEvenementsSaisis(c);
            return true;
        });
    };
    const auto onThePayslip = [&] {
        select("1");
        TTabABS absences(owner(), OptionNature::AbsenceReelle);
        absences.TABABS_ChargeAbsences();
        absences.setNature(0, *absences.nature("0110"));
        absences.setDebut(0, whole.debut);
        return absences.setFin(0, whole.fin) && absences.TABABS_EnregistreAbsences() &&
               absences.valorise(owner());
    };
    const std::function<bool()> roads[] = {
        [&] {
            F_ArretDeTravail arret = stoppage(whole.debut, whole.fin);
            return store(arret);
        },
        [&] { return inTheTimeSheet({whole}, 0); }, [&] { return inTheTimeSheet({whole}, 196); },
        [&] { return inTheTimeSheet(moisDeLArret(whole.debut, whole.fin), 0); }, onThePayslip};
    const auto leave = [this] {
        select("1");
        fiche().FP_Societe_.DateDepart = date(13, 2);
        setPeriodeDuMois(fiche(), SocieteCourante->DonnePAI().DonneMoisDePaie());
        save();
        return true;
    };
    enum Departure { Never, Before, After };
    for (const Departure departure : {Never, Before, After}) {
        for (const auto& enter : roads) {
            reopen(); // in January, which the company goes back to
            select("1");
            const Transaction undone;
            ASSERT_TRUE(departure != Before || leave());
            ASSERT_TRUE(enter());
            ASSERT_TRUE(departure != After || leave());
            std::vector<double> months;
            for (int month = 1; month <= (departure == Never ? 3 : 2); ++month) {
                select("1");
                months.push_back(hours());
                runMonths(1);
            }
            if (departure == Never)
                EXPECT_THAT(months, ElementsAre(35, 140, 21)) << &enter - roads;
            else
                EXPECT_THAT(months, ElementsAre(35, 70)) << &enter - roads << departure;
        }
    }
}

TEST_F(Stoppages, WhatAPayslipHasTakenIsOnlyPutRightByARegularisation)
{
    F_ArretDeTravail arret = stoppage(date(26, 1), date(10, 2));
    ASSERT_TRUE(store(arret, {{date(26, 1), 30}}));
    EXPECT_EQ(hours(), 30);
    runMonths(1);

    EXPECT_FALSE(erase(arret));
    arret.ARR_DateDeFin = date(6, 2);
    EXPECT_TRUE(store(arret));
    EXPECT_EQ(arret.ARR_Statut, StatutArret::EnPaie);
    EXPECT_THAT(events(), ElementsAre("26/01-31/01 30", "01/02-06/02 35 fin 9"));

    F_ArretRegul regularisation;
    regularisation.ARG_MontantDeLaRegul = 5;
    ASSERT_TRUE(work([&](auto& c) { return regulariseArret(c, arret, regularisation); }));
    EXPECT_EQ(hours(), 40);
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    EXPECT_THAT(datesDuBulletin(salarie).autres.join('\n').toStdString(),
                testing::HasSubstr("5,00, d'un bulletin précédent"));
    ASSERT_TRUE(
        work([&](auto& c) { return removeRegularisation(c, arret, all<F_ArretRegul>().at(0)); }));
    EXPECT_EQ(hours(), 35);

    // It may have a nature of its own, which feeds something else.
    setParameters([](F_PAI& pai) { pai.PP_NatureDeRegularisationIJSS = "0100"; });
    ASSERT_TRUE(work([&](auto& c) { return regulariseArret(c, arret, regularisation); }));
    setParameters([](F_PAI& pai) { pai.PP_NatureDeRegularisationIJSS = ""; });
    EXPECT_EQ(hours(), 35);
    EXPECT_EQ(std::ranges::count(all<F_GHRSAL>(), ShortString<4>("0100"), &F_GHRSAL::NE_CodeNature),
              1);
    ASSERT_TRUE(
        work([&](auto& c) { return removeRegularisation(c, arret, all<F_ArretRegul>().at(0)); }));
    EXPECT_EQ(std::ranges::count(all<F_GHRSAL>(), ShortString<4>("0100"), &F_GHRSAL::NE_CodeNature),
              0);
    runMonths(1);
    arret.ARR_DateDeFin = date(13, 2);
    EXPECT_FALSE(store(arret)) << "a prolongation is another stoppage";
}

TEST_F(Stoppages, APaidOneIsCancelledOnceAllThatItWithheldWasGivenBack)
{
    F_ArretDeTravail arret = stoppage(date(12, 1), date(16, 1));
    ASSERT_TRUE(store(arret));
    runMonths(1);
    F_ArretDeTravail cancelled = arret;
    cancelled.ARR_Statut |= StatutArret::Annule;
    F_ArretRegul regularisation;
    for (const int hours : {30, 5}) {
        EXPECT_FALSE(store(cancelled)) << hours;
        regularisation.ARG_MontantDeLaRegul = -hours;
        EXPECT_TRUE(confirmeRegularisation(owner(), arret, regularisation)) << hours;
        ASSERT_TRUE(work([&](auto& c) { return regulariseArret(c, arret, regularisation); }));
    }
    EXPECT_FALSE(confirmeRegularisation(owner(), arret, regularisation))
        << "nothing is left to give back";
    EXPECT_TRUE(store(cancelled));
    EXPECT_EQ(hours(), -35);
    EXPECT_FALSE(confirmeArret(owner(), arret, {})) << "it was the wrong person";
    EXPECT_THAT(user.messages.back().text().toStdString(), testing::HasSubstr("35,00"));
}

// He was back on a Saturday, which the payslip of January didn't know.
TEST_F(Stoppages, WorkOnADayOffIsNamedUntilItsEndIsCorrected)
{
    F_ArretDeTravail arret = stoppage(date(12, 1), date(23, 1));
    ASSERT_TRUE(store(arret));
    runMonths(1);
    clocked({{date(17, 1), 9 * 60, 12 * 60}})("1");
    EXPECT_THAT(remarksOfAll().toStdString(),
                testing::HasSubstr("3,00 h pointées ou tapées le 17/01/2026, pendant son arrêt"));
    arret.ARR_DateDeFin = date(16, 1);
    EXPECT_TRUE(store(arret));
    EXPECT_THAT(remarksOfAll().toStdString(), testing::Not(testing::HasSubstr("pointées")));
}

TEST_F(Stoppages, DaysOfAClosedMonthAreGivenBackOnceAndFreeAgain)
{
    QString said;
    const auto enter = [&](const char* nature, Periode jours, double hours) {
        return work([&](ContexteEvaluation& c) {
            F_GHRSAL event;
            giveNatureTo(event, *c.donnees->nature(ShortString<4>(nature)));
            event.EV_PeriodeDebut = jours.debut;
            event.EV_PeriodeFin = jours.fin;
            event.CT_Nombre = Operand::ofValue(hours, Operand::Entered);
            const bool done = createEvenementSaisi(c, event, false) && finishSaisie(c, {&event, 1});
            said = c.anomalies.join('|');
            return done;
        });
    };
    F_ArretDeTravail arrets[] = {stoppage(date(12, 1), date(16, 1)),
                                 stoppage(date(26, 1), date(13, 2))};
    for (F_ArretDeTravail& arret : arrets)
        ASSERT_TRUE(store(arret));
    runMonths(1);
    F_ArretRegul regularisation;
    regularisation.ARG_MontantDeLaRegul = -35;
    regularisation.ARG_DateDeValidite = date(28, 2);
    for (const F_ArretDeTravail& arret : arrets) {
        const DayNumber monday = arret.ARR_DateDeDebut;
        const Periode week{monday, addDays(monday, 4)};
        const auto regularise = [&] {
            return confirmeRegularisation(owner(), arret, regularisation) &&
                   work([&](auto& c) { return regulariseArret(c, arret, regularisation); });
        };
        ASSERT_TRUE(&arret == arrets ? enter("0110", week, -35) : regularise());
        EXPECT_EQ(said.toStdString(), "");
        EXPECT_FALSE(regularise()) << "February's hours are not withheld yet";
        ASSERT_TRUE(enter("0100", week, 35)); // which it was in fact
        EXPECT_EQ(said.toStdString(), "");
        ASSERT_TRUE(enter("0110", {monday, monday}, -7));
        EXPECT_THAT(said.toStdString(), testing::HasSubstr("déjà rendus"));
        said.clear();
    }
}

TEST_F(Stoppages, OneMayTurnOutToHaveEndedWithTheLastClosedPayslip)
{
    F_ArretDeTravail arret = stoppage(date(26, 1), date(10, 2));
    ASSERT_TRUE(store(arret));
    runMonths(1);
    arret.ARR_DateDeFin = date(31, 1);
    for (int again = 0; again < 2; ++again) {
        EXPECT_TRUE(store(arret));
        EXPECT_THAT(events(), ElementsAre("26/01-31/01 35", "31/01-31/01 0 fin 9"));
        EXPECT_EQ(hours(), 0);
    }
    EXPECT_EQ(arret.ARR_Statut, StatutArret::EnPaie | StatutArret::Termine);
}

// What another program withheld of it before the first month here is its own matter.
TEST_F(Stoppages, OnlyTheDaysThatWerePaidHereAreGivenBack)
{
    F_ArretDeTravail arret = stoppage(JourDepuisDate(15, 12, 2025), date(16, 1));
    ASSERT_TRUE(store(arret));
    runMonths(1);
    arret.ARR_DateDeFin = date(9, 1);
    ASSERT_TRUE(store(arret));
    EXPECT_EQ(hours(), -35);
}

TEST_F(Stoppages, OneThatWasSentIsDueAgainOnceItsDaysAreCorrected)
{
    F_ArretDeTravail arret = stoppage(date(12, 1), date(16, 1));
    ASSERT_TRUE(store(arret));
    arret.ARR_Statut |= StatutArret::Transmis;
    arret.ARR_JoursIndemnises = 5;
    ASSERT_TRUE(store(arret));
    EXPECT_TRUE(arret.ARR_Statut & StatutArret::Transmis);
    arret.ARR_DateDeFin = date(20, 1);
    ASSERT_TRUE(store(arret));
    EXPECT_FALSE(arret.ARR_Statut & StatutArret::Transmis);
}

TEST_F(Stoppages, TwoStoppagesNeverOverlapUnlessOneIsCancelled)
{
    F_ArretDeTravail arret = stoppage(date(5, 1), date(9, 1));
    ASSERT_TRUE(store(arret));
    F_ArretDeTravail autre = stoppage(date(9, 1), date(12, 1));
    EXPECT_FALSE(store(autre));
    autre = stoppage(date(12, 1), date(9, 1));
    EXPECT_FALSE(store(autre)) << "it ends before it starts";
    arret.ARR_Statut |= StatutArret::Annule;
    ASSERT_TRUE(store(arret));
    EXPECT_THAT(events(), IsEmpty());
    autre = stoppage(date(9, 1), date(12, 1));
    EXPECT_TRUE(store(autre));
}

// It would withhold these days again when it is saved.
TEST_F(Stoppages, ItsAbsenceIsChangedInTheStoppageAlone)
{
    F_ArretDeTravail arret = stoppage(date(12, 1), date(16, 1));
    ASSERT_TRUE(store(arret));
    const F_GHRSAL absence = all<F_GHRSAL>().at(0);
    F_GHRSAL shorter = absence;
    shorter.EV_PeriodeFin = date(13, 1);
    EXPECT_FALSE(work([&](auto& c) { return editEvenementSaisi(c, absence, shorter); }));
    EXPECT_FALSE(work([&](auto& c) { return cancelEvenement(c, absence); }));
    EXPECT_THAT(user.messages.back().text().toStdString(), testing::HasSubstr("arrêts"));
    EXPECT_EQ(hours(), 35);
    const auto arrets = openFile<F_ArretDeTravail>();
    ASSERT_TRUE(hasRecord(SPREMIERE(arrets, 1)) && written(SDETRUIRE(arrets)));
    EXPECT_TRUE(work([&](auto& c) { return cancelEvenement(c, all<F_GHRSAL>().at(0)); }))
        << "nothing else could change it";
}

TEST_F(Stoppages, TheCertificatesKnowWhenHeStoppedWorking)
{
    fiche().FP_Arret[0].Debut = date(5, 1);
    fiche().FP_Arret[0].Fin = date(6, 1);
    save();
    EXPECT_EQ(lastStoppage().jours, Periode(date(5, 1), date(6, 1)));
    F_ArretDeTravail arret = stoppage(date(12, 1), date(16, 1));
    ASSERT_TRUE(store(arret));
    F_ArretDeTravail suite = stoppage(date(17, 1), date(23, 1));
    suite.ARR_TypeDeFiche = Prolongation;
    EXPECT_EQ(debutDeLArretInitial(owner(), suite), date(12, 1));
    ASSERT_TRUE(store(suite));
    EXPECT_EQ(lastStoppage().jours, Periode(date(12, 1), date(23, 1)));

    // 10 of the 22 days of January.
    EXPECT_EQ(hours(), 70);
    EXPECT_EQ(cumul(parametresPaie().PP_EA_ASSEDIC_NbJours), 12);
}

TEST_F(Stoppages, TheCertificatesKnowThoseOfThePayslipToo)
{
    const auto type = [this](const char* nature, DayNumber debut, DayNumber fin, double heures) {
        F_GHRSAL absence;
        absence.NE_CodeNature = nature;
        absence.EV_PeriodeDebut = debut;
        absence.EV_PeriodeFin = fin;
        absence.CT_Nombre = Operand::ofValue(heures, Operand::Entered);
        ASSERT_TRUE(work([&](auto& c) { return createEvenementSaisi(c, absence, false); }));
    };
    type("0110", date(12, 1), date(16, 1), 35);
    type("0100", date(28, 1), date(28, 1), 7); // no stoppage
    EXPECT_EQ(lastStoppage().jours, Periode(date(12, 1), date(16, 1)));
    F_ArretDeTravail suite = stoppage(date(19, 1), date(21, 1)); // after the week-end
    suite.ARR_TypeDeFiche = Prolongation;
    EXPECT_EQ(debutDeLArretInitial(owner(), suite), date(12, 1));
    ASSERT_TRUE(store(suite));
    EXPECT_EQ(lastStoppage().jours, Periode(date(12, 1), date(21, 1)));

    type("0130", date(26, 1), date(27, 1), 14);
    EXPECT_EQ(lastStoppage().jours, Periode(date(26, 1), date(27, 1)));
    EXPECT_EQ(lastStoppage().motif.text().trimmed(), "MATERNITE");
    type("0130", date(26, 1), date(27, 1), -14); // a mistake
    EXPECT_EQ(lastStoppage().jours, Periode(date(12, 1), date(21, 1)));
}

TEST_F(Stoppages, AStoppageIsStoredAndDeletedWithItsEventsOrNotAtAll)
{
    F_ArretDeTravail arret = stoppage(date(26, 1), date(6, 2));
    const auto count = [&] { return all<F_ArretDeTravail>().size() + all<F_GHRSAL>().size(); };
    failEachWrite(
        [&] {
            F_ArretDeTravail essai = arret;
            return store(essai);
        },
        [&] { EXPECT_EQ(count(), 0u); });
    arret = all<F_ArretDeTravail>().at(0);
    create<F_ArretRembo>([&](auto& r) { r.ARE_IdArretDeTravail = arret.IdArretDeTravail; });
    failEachWrite([&] { return erase(arret); }, [&] { EXPECT_EQ(count(), 3u); });
    EXPECT_EQ(count() + all<F_ArretRembo>().size(), 0u);
}

} // namespace
} // namespace ravo::test
