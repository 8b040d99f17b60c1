// The hours of Sundays, of public holidays and of the night, and the days with a meal, beside a
// count of them hour by hour. In November 2026 the 1st, a Sunday, and the 11th are holidays.
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/legal_indemnity.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/documents/hiring_declaration.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;
using ::testing::Not;

// The 31st is the 1st of December.
DayNumber nov(int jour)
{
    return addDays(JourDepuisDate(1, 11, 2026), jour - 1);
}

// On the clock; the same twice for a day off. One that ends before it starts goes on the next day.
struct Horaire {
    int debut = 0;
    int fin = 0;

    int heures() const { return fin - debut + (fin < debut ? 24 : 0); }
    bool operator==(const Horaire&) const = default;
};
// From Monday to Sunday.
using Semaine = std::array<Horaire, 7>;

struct Compte {
    int dimanches = 0, feries = 0, nuits = 0, repas = 0;

    bool operator==(const Compte&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Compte& c)
    {
        return out << c.dimanches << " of Sundays, " << c.feries << " of holidays, " << c.nuits
                   << " of nights, " << c.repas << " meals";
    }
};

class Shifts : public ::testing::Test, public MonthCompany {
protected:
    Shifts() : MonthCompany(2026, 11)
    {
        EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
        for (const char* code : {"DIM_COMPTE", "FER_COMPTE", "NUI_COMPTE", "TIT_COMPTE"})
            give(code, 1);
        give("PAN_PRIX", 4.3);
    }

    static void give(const char* code, double value)
    {
        const auto constantes = openFile<F_CST>();
        BSEL_D_PoseCleConstante(*constantes, QString(code), 0);
        ASSERT_TRUE(found(SCHERCHER(constantes, 1))) << code;
        constantes->CT_Constante1 = Operand::ofValue(value);
        ASSERT_TRUE(written(SMODIFIER(constantes)));
    }

    void hire(int numero, const Semaine& semaine, bool feries, Horaire pause = {})
    {
        std::array<THorairesJour, 7> horaires;
        std::ranges::transform(semaine, horaires.begin(), [=](Horaire jour) {
            const auto de = Int16(60 * jour.debut), a = Int16(60 * jour.fin);
            if (de == a)
                return THorairesJour();
            if (pause == Horaire())
                return THorairesJour{de, de, de, de, a, a};
            return THorairesJour{de, de, Int16(60 * pause.debut), Int16(60 * pause.fin), a, a};
        });
        createWeekPlanning(numero, horaires, feries);
        hirePaid(QString::number(numero), 2400);
        fiche().FP_GHR_CodePAM = codeDuPlanning(numero);
        line(meals);
        save();
    }

    Geste follows(int planning, DayNumber since)
    {
        return [=, this](const QString& him) {
            select(him);
            ASSERT_TRUE(since == 0 ||
                        gardeSesSemainesAvant(fiche(), since, codeDuPlanning(planning)));
            fiche().FP_GHR_CodePAM = codeDuPlanning(planning);
            save();
        };
    }

    // Another planning, and the hours that go with it.
    Geste isAmended(int planning, DayNumber since, double hours, double salary)
    {
        return [=, this](const QString& him) {
            follows(planning, since)(him);
            edited([=](SaisieSalarie& saisie) {
                saisie.fiche.FP_Affectation_.DateEntree = since;
                saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salary, Operand::Entered);
                saisie.valeurs.salaire.HoraireBase = Operand::ofValue(hours, Operand::Entered);
            })(him);
        };
    }

    // Paid by the hour, he has no monthly wage. His contract of 35 hours began three months before
    // the 3rd of November.
    void hireForTheSeason(int numero, Horaire planned, bool feries = false)
    {
        hire(numero, {planned, planned, planned, planned, planned}, feries);
        edited([](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(3, 8, 2026));
            saisie.fiche.FP_Contrat_.Nature =
                codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
            saisie.fiche.FP_Contrat_.DateFint = JourDepuisDate(31, 1, 2027);
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
        })(QString::number(numero));
    }

    // What closed payslips of these days paid.
    double brutDe(const QString& matricule, Periode jours)
    {
        select(matricule);
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), jours);
        return paie.cumul(Cumul::Brut, jours);
    }

    // As a time clock tells it.
    Geste clocks(int jour, Horaire horaire) { return clocks(jour, std::vector{horaire}); }
    Geste clocks(int jour, const std::vector<Horaire>& horaires)
    {
        return [=, this](const QString& matricule) {
            select(matricule);
            std::vector<ClockedLine> lines;
            for (const Horaire& horaire : horaires)
                lines.push_back({nov(jour), 60 * horaire.debut, 60 * horaire.fin});
            ASSERT_TRUE(
                editTemps(owner(), [&](ContexteEvaluation& c) { return bringsClock(c, lines); }));
        };
    }

    // For the season, with all of November on his clock.
    void hireClocked(int numero, Horaire day)
    {
        constexpr int holiday = 11;
        hireForTheSeason(numero, day);
        for (int jour = 2; jour <= 30; ++jour) {
            const JourSemaine weekday = JourDeLaSemaine(nov(jour));
            if (weekday != Samedi && weekday != Dimanche && jour != holiday)
                clocks(jour, day)(QString::number(numero));
        }
    }

    // In Heures de la semaine.
    static Geste works(int jour, double heures)
    {
        return [=](const QString& matricule) {
            onTime(matricule, [=](ContexteEvaluation& contexte) {
                GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
                grille.load(contexte, nov(jour));
                grille.enter(contexte, 1, daysBetween(grille.semaine().debut, nov(jour)), heures);
                return grille.save(contexte);
            });
        };
    }

    // As extra hours, with their date.
    static Geste dated(int jour, double heures)
    {
        return [=](const QString& matricule) {
            isAbsent(matricule, "0320", {nov(jour), nov(jour)}, heures);
        };
    }

    Compte counted()
    {
        return {int(constant("DIM_NOMBRE")), int(constant("FER_NOMBRE")),
                int(constant("NUI_NOMBRE")), int(constant("TIT_NOMBRE"))};
    }

    static constexpr int meals = 8130; // in money; each of them has this line
    RecordedInteraction user;
};

Compte countByHour(const Semaine& semaine, bool feries)
{
    const std::vector<DayNumber> fetes = joursFeries(2026);
    const auto isHoliday = [&](DayNumber jour) { return std::ranges::count(fetes, jour) != 0; };
    Compte compte;
    for (int rank = nov(1); rank <= nov(30); ++rank) {
        const auto jour = DayNumber(rank);
        const Horaire horaire = semaine[(JourDeLaSemaine(jour) - Lundi + 7) % 7];
        if (horaire.heures() == 0)
            continue;
        // A holiday off has the premiums of another day.
        const bool off = isHoliday(jour) && !feries;
        compte.repas += !off;
        for (int heure = horaire.debut; heure < horaire.debut + horaire.heures(); ++heure) {
            const DayNumber date = addDays(jour, heure / 24);
            compte.feries += isHoliday(date) && !off;
            compte.dimanches += (off || !isHoliday(date)) && JourDeLaSemaine(date) == Dimanche;
            compte.nuits += heure % 24 < 6 || heure % 24 >= 21;
        }
    }
    return compte;
}

TEST_F(Shifts, EachHourBelongsToItsOwnDay)
{
    const Horaire off, day{9, 17}, early{5, 13}, late{15, 23}, night{20, 8}, short_{22, 6};
    const struct {
        const char* name;
        Semaine semaine;
        bool feries;
    } weeks[] = {
        {"an office", {day, day, day, day, day}, false},
        {"a night of Saturday", {off, off, off, off, off, night, off}, true},
        {"nights of a nursing home", {night, off, off, night, off, night, night}, true},
        {"nights before holidays off", {short_, short_, short_, short_, short_}, false},
        {"nights and Sundays, but for holidays", {off, off, night, off, off, off, night}, false},
        {"a hotel", {off, off, early, early, late, late, late}, true},
        {"up to midnight", {off, {16, 0}, {16, 0}, {16, 0}, {16, 0}, {16, 0}, off}, true},
    };
    int numero = 20;
    for (const auto& week : weeks) {
        hire(++numero, week.semaine, week.feries);
        edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 8, 2026)); })(
            QString::number(numero));
        select(QString::number(numero));
        EXPECT_EQ(counted(), countByHour(week.semaine, week.feries)) << week.name;
    }
    give("FER_COMPTE", 0);
    const auto& hotel = weeks[5];
    hire(++numero, hotel.semaine, true);
    EXPECT_EQ(counted().dimanches, countByHour(hotel.semaine, true).dimanches + 8)
        << "a Sunday is one, though it is a holiday";
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(306, Element::Nombre), counted().dimanches);
}

// Five Sundays, of which he missed two: nobody tells the absences of whoever has his hours typed.
TEST_F(Shifts, APremiumHasNoMoreHoursThanSomebodyTyped)
{
    const Horaire off, sunday{10, 18};
    hire(84, {off, off, off, off, off, off, sunday}, false);
    edited([](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(34.67, Operand::Entered);
    })("84");
    typed(Cumul::HeuresPeriode, 24)("84");
    select("84");
    EXPECT_TRUE(calculate());
    EXPECT_EQ(value(306, Element::Nombre), 24);
}

// A month's pay doesn't depend on its working days (article L3242-1).
TEST_F(Shifts, ARaiseBesideOtherDaysIsBetweenBothSalaries)
{
    const Horaire off, day{9, 16}, longer{8, 18};
    hire(85, {day, day, day, day, day}, false);
    hire(86, {off, off, longer, longer, off, longer}, false);
    for (const auto& [him, planning] : {std::pair("85", 86), std::pair("86", 85)}) {
        follows(planning, nov(16))(him);
        edited([](SaisieSalarie& saisie) {
            saisie.fiche.FP_Affectation_.DateEntree = nov(16);
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2500, Operand::Entered);
        })(him);
        select(him);
        EXPECT_TRUE(calculate());
        EXPECT_GT(value(100), 2430) << him;
        EXPECT_LT(value(100), 2470) << him;
    }
}

// The 16th is a Monday. Without a planning, and on a day off, it is the usual hour.
TEST_F(Shifts, AHiringIsDeclaredForTheHourThatHisPlanningBeginsAt)
{
    const Horaire off, early{5, 12}, night{22, 5};
    hire(82, {off, early, night}, true);
    hirePaid("83", 2400);
    const auto declared = [this](const char* matricule, int jour) {
        hireDateIs(nov(jour))(matricule);
        select(matricule);
        DossierSalarie dossier(*files().file<F_SAL>());
        DeclarationEmbauche declaration(dossier);
        declaration.compute(true);
        return declaration.image.EM_.DUE_HeurePrevisibleEmbauche / 60;
    };
    EXPECT_EQ(declared("82", 16), 8);
    EXPECT_EQ(declared("82", 17), 5);
    EXPECT_EQ(declared("82", 18), 22);
    EXPECT_EQ(declared("83", 17), 8);
}

void isAnExtra(const QString& matricule)
{
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "USAGE");
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
    })(matricule);
}

void hasHisPlanning(const QString& matricule, Periode jours = {nov(1), nov(30)})
{
    onTime(matricule, [=](ContexteEvaluation& contexte) {
        GHR_GenereEtValoriseTemps(contexte, {.periode = jours, .automatique = true});
        return true;
    });
}

// The planning of his month was generated before he left, on his first day.
TEST_F(Shifts, AnExtraWhoComesAgainInTheMonthIsPaidTheHoursOfThatDayAlone)
{
    constexpr auto him = "70";
    hired(nov(7))(him);
    isAnExtra(him);
    hasHisPlanning(him);
    for (const int jour : {7, 14, 21}) {
        hireDateIs(nov(jour))(him);
        clocks(jour, {13, 23})(him);
        leavesOn(nov(jour), "FIN")(him);
        select(him);
        EXPECT_EQ(calculate().anomalies.join('\n').toStdString(), "") << jour;
        EXPECT_EQ(value(100), 130) << jour;
        EXPECT_EQ(value(200) + value(210), 0) << jour;
        EXPECT_EQ(value(308, Element::Nombre), 2) << jour;
        closesAloneOn(him, nov(jour));
    }
}

TEST_F(Shifts, AnExtraWhoDidNotComeIsDueAndOwesNothing)
{
    constexpr auto him = "70";
    hired(nov(7))(him);
    isAnExtra(him);
    leavesOn(nov(7), "FIN")(him);
    select(him);
    EXPECT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_EQ(cumul(Cumul::NetAPayer), 0);
}

// Two short evenings before it, and two long ones since. One more is learnt a month later, and has
// the wage of its day.
TEST_F(Shifts, ARaiseOfAnExtraCountsForTheHoursThatHeWorkedSince)
{
    constexpr auto him = "70";
    hired(nov(7))(him);
    isAnExtra(him);
    for (const int jour : {7, 14})
        clocks(jour, {14, 18})(him);
    for (const int jour : {21, 28})
        clocks(jour, {8, 20})(him);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = nov(21);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(14, Operand::Entered);
    })(him);
    select(him);
    EXPECT_TRUE(calculate());
    EXPECT_NEAR(value(100), 8 * 13 + 24 * 14, 0.01);
    runMonths(1);
    clocks(35, {14, 18})(him);
    clocks(13, {14, 18})(him);
    select(him);
    EXPECT_TRUE(calculate());
    EXPECT_NEAR(value(100), 4 * 14 + 4 * 13, 0.01);
}

// His payslip is closed, and the month is calculated for all.
TEST_F(Shifts, AnExtraWhoIsPaidAlreadyHasNoRemark)
{
    constexpr auto him = "70";
    hired(nov(7))(him);
    isAnExtra(him);
    clocks(7, {13, 23})(him);
    leavesOn(nov(7), "FIN")(him);
    closesAloneOn(him, nov(7));
    EXPECT_EQ(remarksOfAll().toStdString(), "");
}

// An extra of some days, then with a planning: as whoever is hired on that day.
TEST_F(Shifts, WhoComesBackInTheMonthHasThePartOfItByHisNewPlanning)
{
    const Horaire off, day{10, 18};
    hire(81, {off, off, day, day, day, day, day}, true);
    hireDateIs(nov(16))("81");
    constexpr auto him = "70";
    hired(nov(7))(him);
    isAnExtra(him);
    clocks(7, {13, 23})(him);
    leavesOn(nov(7), "FIN")(him);
    closesAloneOn(him, nov(7));
    edited([](SaisieSalarie& saisie) {
        saisie.changeEmbauche(nov(16));
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
        saisie.changeTypeDeSalaire(0);
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2400, Operand::Entered);
        saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(81);
    })(him);
    std::array<double, 2> paid{};
    for (const int who : {0, 1}) {
        select(who == 0 ? "81" : him);
        ASSERT_TRUE(calculate());
        paid[who] = value(100);
    }
    EXPECT_NE(paid[0], 0);
    EXPECT_EQ(paid[0], paid[1]);
}

// Learnt after the payslip of that day, when he comes again in the same week or later.
TEST_F(Shifts, AnHourOfAnExtraLearntLateIsPaidWithHisNextDay)
{
    int matricule = 70;
    for (const int again : {6, 11, 19}) {
        const QString him = QString::number(++matricule);
        hired(nov(5))(him);
        isAnExtra(him);
        clocks(5, {13, 23})(him);
        leavesOn(nov(5), "FIN")(him);
        select(him);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(100), 130) << again;
        closesAloneOn(him, nov(5));
        hireDateIs(nov(again))(him);
        clocks(5, {13, 0})(him);
        clocks(again, {13, 23})(him);
        leavesOn(nov(again), "FIN")(him);
        select(him);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(100), 143) << again;
        EXPECT_EQ(value(200) + value(210), 0) << again;
        EXPECT_EQ(value(308, Element::Nombre), 3) << again;
    }
}

// An hour that was learnt late was paid by a further payslip, which is closed before he comes back.
TEST_F(Shifts, WhoComesBackAfterAFurtherPayslipHasANewDeparture)
{
    constexpr auto him = "79";
    hired(nov(5))(him);
    isAnExtra(him);
    clocks(5, {13, 23})(him);
    leavesOn(nov(5), "FIN")(him);
    runMonths(1);
    clocks(5, {13, 0})(him);
    furtherPayslip(true)(him);
    calculateAll();
    select(him);
    EXPECT_EQ(value(100), 13);
    closesAloneOn(him, nov(35));
    hireDateIs(nov(39))(him);
    leavesOn(nov(43), "FIN")(him);
    select(him);
    EXPECT_FALSE(departDejaPaye(fiche()));
    clocks(40, {13, 23})(him);
    EXPECT_FALSE(remarksOfAll().contains("non compté"));
    select(him);
    EXPECT_EQ(value(100), 130);
}

// An evening of each week, in one contract for the month: he has no other hours than the clocked
// ones, whether a planning was generated or not.
TEST_F(Shifts, AnExtraWithAContractForTheMonthIsPaidHisClockedHours)
{
    int matricule = 70;
    for (const bool planned : {false, true}) {
        const QString him = QString::number(++matricule);
        hired(nov(7))(him);
        isAnExtra(him);
        if (planned)
            hasHisPlanning(him);
        for (const int jour : {7, 14, 21})
            clocks(jour, {18, 0})(him);
        leavesOn(nov(30), "FIN")(him);
        select(him);
        EXPECT_EQ(calculate().anomalies.join('\n').toStdString(), "") << planned;
        EXPECT_EQ(value(100), 18 * 13) << planned;
        EXPECT_EQ(value(200) + value(210), 0) << planned;
        EXPECT_EQ(value(308, Element::Nombre), 9) << planned;
    }
}

// The planned night is on leave, and an hour before the post that follows it is at night.
TEST_F(Shifts, AnEarlyPostAfterANightOnLeaveHasItsOwnHours)
{
    const Horaire night{22, 4};
    hire(81, {night, night, night, night, night}, true);
    hasHisPlanning("81");
    isAbsent("81", "0200", {nov(17), nov(17)}, {});
    select("81");
    const int before = counted().nuits;
    clocks(18, {5, 11})("81"); // in place of its night
    select("81");
    EXPECT_EQ(counted().nuits, before - 6 + 1);
}

// Three days of one contract, with five hours each, and three long ones of another.
TEST_F(Shifts, APartTimerWhoChangesHoursInMidWeekMayWorkAFullOne)
{
    const Horaire off, day{9, 14}, longDay{9, 17};
    hire(81, {day, day, day, day, day}, true);
    hire(82, {off, off, off, longDay, longDay, longDay}, true);
    constexpr auto him = "81";
    hoursAre(108.33, 1500)(him);
    for (int jour = 16; jour <= 18; ++jour)
        clocks(jour, day)(him);
    periodIs({nov(1), nov(18)})(him);
    closesAloneOn(him, 0);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(82); })(him);
    hoursAre(104, 1300)(him);
    for (int jour = 19; jour <= 21; ++jour)
        clocks(jour, longDay)(him);
    EXPECT_THAT(
        remarksOfAll().toStdString(),
        AllOf(HasSubstr("Du 16/11/2026 au 22/11/2026, il travaille autant qu'un temps plein"),
              HasSubstr("font ensemble 4,00 heures de plus que 35")));
    typed(106, Element::Nombre, 4)(him);
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("font ensemble")));
}

TEST_F(Shifts, HoursBeforeAnAmendmentAreExtraBeyondTheFormerContract)
{
    const Horaire day{9, 14};
    constexpr int extraHours = 92;
    hire(81, {day, day, day, day, day}, true);
    hoursAre(108.33, 1500)("81");
    clocks(3, {9, 16})("81");
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = nov(16);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(130, Operand::Entered);
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1800, Operand::Entered);
    })("81");
    calculateAll();
    select("81");
    EXPECT_EQ(cumul(extraHours), 2);
}

// The last day of his week had some by mistake, all of them at the higher premium.
TEST_F(Shifts, AsManyExtraHoursTakenBackAsPaidKeepTheirOwnPrices)
{
    const Horaire off, day{9, 17};
    std::vector<double> paid;
    for (const int numero : {81, 82}) {
        hire(numero, {off, day, day, day, off}, true);
        hoursAre(104, 1300)(QString::number(numero));
        works(18, 13)(QString::number(numero));
    }
    works(19, 13)("82");
    runMonths(1);
    works(19, 8)("82");
    for (const char* him : {"81", "82"}) {
        works(38, 13)(him);
        typed(190, Element::MontantSalarial, 300)(him);
    }
    runMonths(1);
    for (const char* him : {"81", "82"}) {
        select(him);
        const Periode months{nov(1), nov(61)};
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), months);
        paid.push_back(paie.cumul(Cumul::Brut, months));
    }
    EXPECT_NEAR(paid[0], paid[1], 0.02);
}

// Two payslips of a month may have two plannings and two salaries.
TEST_F(Shifts, AnAbsenceLearntLateCostsWhatItWouldHaveByTheContractOfItsDays)
{
    constexpr int office = 81, shop = 82, nights = 83, ceiling = 57;
    const Horaire off, day{9, 16}, night{20, 8};
    hire(office, {day, day, day, day, day}, true);
    hire(shop, {off, day, day, day, day, day}, true);
    hire(nights, {off, night, off, night, off, off, night}, true);
    const Periode inTheFirst{nov(3), nov(10)}, inBoth{nov(12), nov(20)};
    const struct {
        int first, second;
        double salary;
        Periode away;
        int left = 0;
    } lives[] = {{office, shop, 2600, inTheFirst},   {office, shop, 2600, inBoth},
                 {nights, office, 1900, inTheFirst}, {nights, office, 1900, inBoth},
                 {office, office, 1900, inBoth},     {nights, office, 1900, inTheFirst, 25}};
    enum Told { InTime, OnTheNextPayslip, NextMonth };
    const auto follows = [](int planning) {
        return edited(
            [=](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(planning); });
    };
    const auto matricule = [&](std::size_t life, Told told) {
        return QString::number(100 + 3 * life + told);
    };
    for (std::size_t life = 0; life < std::size(lives); ++life) {
        const auto& [first, second, salary, away, left] = lives[life];
        for (const Told told : {InTime, OnTheNextPayslip, NextMonth}) {
            const QString him = matricule(life, told);
            hirePaid(him, 3600);
            follows(first)(him);
            if (first == nights)
                hoursAre(156, 3600)(him);
            if (told == InTime)
                isAbsent(him, "0100", away, std::nullopt);
            periodIs({nov(1), nov(15)})(him);
            closesAloneOn(him, 0);
            follows(second)(him);
            hoursAre(151.67, salary)(him);
            if (left != 0)
                leavesOn(nov(left))(him);
            if (told == OnTheNextPayslip)
                isAbsent(him, "0100", away, std::nullopt);
        }
    }
    runMonths(1);
    for (std::size_t life = 0; life < std::size(lives); ++life) {
        const QString him = matricule(life, NextMonth);
        if (lives[life].left != 0)
            furtherPayslip(true)(him);
        isAbsent(him, "0100", lives[life].away, std::nullopt);
    }
    runMonths(1);
    for (std::size_t life = 0; life < std::size(lives); ++life) {
        std::vector<double> gross, ceilings;
        for (const Told told : {InTime, OnTheNextPayslip, NextMonth}) {
            select(matricule(life, told));
            const Periode months{nov(1), nov(61)};
            HistoriqueDePaie paie;
            paie.readEarlier(*files().file<F_SAL>(), months);
            gross.push_back(paie.cumul(Cumul::Brut, months));
            ceilings.push_back(paie.cumul(ceiling, months));
        }
        EXPECT_THAT(gross, ::testing::Each(::testing::DoubleNear(gross[0], 0.05))) << life;
        EXPECT_THAT(ceilings, ::testing::Each(::testing::DoubleNear(ceilings[0], 0.05))) << life;
    }
}

// One post and two posts in turn: his salary pays the three.
TEST_F(Shifts, AnotherPostOfAPartTimerIsPaidWholeInAnyOfHisWeeks)
{
    constexpr int longWeek = 81, shortWeek = 82;
    const Horaire off, post{7, 19};
    hire(shortWeek, {off, off, post}, true);
    hire(longWeek, {off, off, post, off, post}, true);
    const QString him = QString::number(longWeek);
    hoursAre(78, 1000)(him);
    select(him);
    const PlanningAnnuel his{.type = TypeCalendrier::PlanningSalarie,
                             .modeleHebdomadaire = longWeek,
                             .code = fiche().FP_GHR_CodePAM.text(),
                             .salarie = fiche().SA_No_Salarie};
    const auto calendriers = openFile<F_GHRCAL>();
    CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, his);
    for (SemaineCalendrier& semaine : semaines) {
        if (semaine.debut != 0 && daysBetween(nov(16), semaine.debut) % 14 == 0) {
            semaine.modele = shortWeek;
            semaine.saisie = true;
        }
    }
    ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, his, semaines));
    const auto paid = [&](std::initializer_list<int> items) {
        select(him);
        EXPECT_TRUE(calculate());
        double heures = 0;
        for (const int item : items)
            heures += value(item, Element::Nombre);
        return heures;
    };
    clocks(19, post)(him);
    EXPECT_NEAR(paid({220, 230}), 12, 0.01);
    isAbsent(him, "0100", {nov(27), nov(27)}, std::nullopt);
    clocks(26, post)(him);
    EXPECT_NEAR(paid({220, 230}), 12, 0.01);
    EXPECT_NEAR(paid({107}), 12, 0.01) << "in place of one that is withheld";
}

// Neither has a planning: what the contract proposes from Monday to Friday isn't worked.
TEST_F(Shifts, WhoComesOnDaysOfHisOwnIsPaidForThoseThatAreClocked)
{
    for (const char* nature : {"USAGE", "SAISON"}) {
        const QString him = nature;
        hired(nov(2))(him);
        isAnExtra(him);
        edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, nature);
        })(him);
        for (const int jour : {3, 5, 16, 17, 18, 19, 24, 26})
            clocks(jour, {7, 19})(him);
        EXPECT_EQ(remarksOfAll().toStdString(), "") << nature;
        select(him);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(100, Element::MontantSalarial), (8 * 12 - 13) * 13) << nature;
        EXPECT_EQ(value(200, Element::Nombre) + value(210, Element::Nombre), 13) << nature;
    }
}

// Their contract goes on, and none has a planning. Whoever has worked its hours in a week has had
// his other days off; of others the clock may have some exceptions alone. It is told in time, or a
// month later: all of it, or what follows each Tuesday.
TEST_F(Shifts, AWeekThatHasTheHoursOfItsContractHasNoOtherDays)
{
    const Horaire off, saturday{9, 17}, afternoon{14, 18}, nine{8, 17}, longer{8, 18};
    const Semaine fourDays{nine, nine, nine, nine};
    const struct {
        const char* name;
        Semaine week;
        double overtime;
        std::vector<int> missing = {};
        const char* absence = nullptr; // on these days
        double contract = 0;           // by default 35 hours a week
    } lives[] = {
        {"a student", {off, off, afternoon, off, off, saturday}, 4, {25}, nullptr, 43.33},
        {"on four days", fourDays, 3},
        // A day of leave has 8.75 hours of their contract.
        {"on four days, with leave", fourDays, 2.5, {16, 17}, "0200"},
        {"on the last of them, after leave", fourDays, 2.25, {16, 17, 18}, "0200"},
        {"on four days, with a day without pay", fourDays, 2, {16}, "0100"},
        {"longer on Tuesdays", {off, longer}, 9},
    };
    constexpr std::array inTime{DaysInAWeek, 0, 2}; // days of each week
    int numero = 70;
    std::map<QString, double> paid;
    const auto tell = [&](const auto& life, const QString& him, int first, int last) {
        for (int jour = 2; jour <= 29; ++jour) {
            const int weekday = (jour - 2) % DaysInAWeek;
            const Horaire& his = life.week[weekday];
            if (weekday >= first && weekday < last && his.heures() != 0 && jour != 11 &&
                !std::ranges::count(life.missing, jour))
                clocks(jour, his)(him);
        }
    };
    for (const auto& life : lives) {
        for (const int known : inTime) {
            const QString him = QString::number(numero++);
            hired(nov(1))(him);
            edited([&](SaisieSalarie& saisie) {
                saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
                if (life.contract != 0)
                    saisie.valeurs.salaire.HoraireBase =
                        Operand::ofValue(life.contract, Operand::Entered);
            })(him);
            if (life.absence)
                isAbsent(him, life.absence, {nov(life.missing.front()), nov(life.missing.back())},
                         {});
            tell(life, him, 0, known);
            paid[him] = 0;
        }
    }
    const auto pay = [&] {
        calculateAll();
        for (auto& [him, hours] : paid) {
            select(him);
            for (const int item : {200, 210, 220, 230})
                hours += value(item, Element::Nombre);
        }
    };
    pay();
    runMonths(1);
    numero = 70;
    for (const auto& life : lives) {
        for (const int known : inTime)
            tell(life, QString::number(numero++), known, DaysInAWeek);
    }
    pay();
    numero = 70;
    for (const auto& life : lives) {
        for (const int known : inTime)
            EXPECT_NEAR(paid[QString::number(numero++)], life.overtime, 0.01)
                << life.name << ", in time for " << known << " days of each week";
    }
}

// None has a planning, and their contract proposes 7 hours for Wednesday 11 November.
TEST_F(Shifts, WhoIsClockedOnThatWeekdayIsPaidAPublicHoliday)
{
    const Horaire off, day{8, 16}, longer{8, 18};
    const struct {
        const char* nature;
        Semaine week;
        std::vector<int> missing = {}; // on which he didn't come
        int paid = 0;                  // hours of that day
        std::vector<int> stays = {};   // for an hour more
    } lives[] = {{"SAISON", {day, day, day, day, day}, {}, 8},
                 {"SAISON", {day, day, day, day, day}, {}, 8, {4, 18}},
                 {"SAISON", {off, off, longer, longer, longer}, {18}, 10},
                 {"SAISON", {longer, longer, off, longer}},
                 {"USAGE", {off, off, day, off, off, longer}, {}, 8},
                 {"USAGE", {off, off, off, off, day, day}},
                 {"USAGE", {off, day, day, day, day}, {4, 10, 18}}};
    int numero = 70;
    for (const auto& life : lives) {
        const QString him = QString::number(++numero);
        hireForTheSeason(numero, day);
        edited([&](SaisieSalarie& saisie) {
            saisie.fiche.FP_Contrat_.Nature =
                codeDeTableComplet(TypeTable::NatureContrat, life.nature);
            saisie.fiche.FP_GHR_CodePAM = "";
        })(him);
        int clocked = 0;
        for (int jour = 2; jour <= 30; ++jour) {
            Horaire his = life.week[(jour - 2) % life.week.size()];
            if (his.heures() == 0 || jour == 11 || std::ranges::count(life.missing, jour))
                continue;
            his.fin += int(std::ranges::count(life.stays, jour));
            clocks(jour, his)(him);
            clocked += his.heures();
        }
        select(him);
        EXPECT_EQ(calculate().anomalies.join('\n').toStdString(), "") << numero;
        EXPECT_NEAR(cumul(Cumul::HeuresPeriode) + cumul(Cumul::HeuresSupplementaires),
                    clocked + life.paid, 0.01)
            << numero;
    }
}

// An agreement has the night from 22:00 to 7:00: the default week says so, for whoever has no
// planning too. He comes at weekends as well, which have no times in it.
TEST_F(Shifts, ANightOfTheDefaultWeekIsThatOfWhoeverIsClocked)
{
    constexpr auto him = "71";
    const Horaire day{9, 17};
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    ASSERT_TRUE(hasRecord(SPREMIERE(modeles, 1)));
    for (THorairesJour& horaires : modeles->GS_.P_.JoursH_) {
        horaires.Debut = 7 * 60;
        horaires.Fin = 22 * 60;
    }
    ASSERT_TRUE(written(SMODIFIER(modeles)));
    hireForTheSeason(71, day);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = ""; })(him);
    int evenings = 0;
    for (int jour = 4; jour <= 28; ++jour) {
        const JourSemaine weekday = JourDeLaSemaine(nov(jour));
        if (weekday == Lundi || weekday == Mardi)
            continue;
        if (jour != 11) // which is paid as the others
            clocks(jour, {16, 23})(him);
        ++evenings;
    }
    select(him);
    EXPECT_EQ(constant("NUI_NOMBRE"), evenings);
}

// In a theatre it begins at midnight (article L3122-3), when he leaves.
TEST_F(Shifts, AnEveningUntilMidnightHasNoNightOfATheatre)
{
    const Horaire evening{16, 0};
    hire(71, {evening, evening, evening, evening, evening}, true);
    const auto nights = [this] {
        select("71");
        return constant("NUI_NOMBRE");
    };
    EXPECT_EQ(nights(), 3 * 21);
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    PARFOR_PrepareCleGHRPSEM(*modeles, 71);
    ASSERT_TRUE(found(SCHERCHER(modeles, 1)));
    for (THorairesJour& horaires : modeles->GS_.P_.JoursH_)
        horaires.Debut = 7 * 60;
    ASSERT_TRUE(written(SMODIFIER(modeles)));
    EXPECT_EQ(nights(), 0);
}

// His model stops at noon.
TEST_F(Shifts, AShiftHasItsOwnBreak)
{
    hirePaid("80", 2400);
    const struct {
        int debut, fin;
        double heures, nuits;
    } shifts[] = {{5, 13, 8, 1}, {5, 13, 7.5, 1}, {5, 14, 8, 1}, {14, 22, 8, 1}, {21, 5, 8, 8}};
    for (const auto& shift : shifts) {
        onTime("80", [&](ContexteEvaluation& contexte) {
            F_GHRSAL heures;
            heures.SA_No_Salarie = contexte.salarie->SA_No_Salarie;
            giveNatureTo(heures, *contexte.donnees->nature("1000"));
            heures.EV_PeriodeDebut = heures.EV_PeriodeFin = heures.EV_DateValidite = nov(3);
            heures.EV_HeureDebut = Int16(60 * shift.debut);
            heures.EV_HeureFin = Int16(60 * shift.fin);
            heures.CT_Nombre = Operand::ofValue(shift.heures, Operand::Entered);
            return createEvenementSaisi(contexte, heures, false);
        });
        select("80");
        EXPECT_EQ(constant("NUI_NOMBRE"), shift.nuits) << shift.debut << ' ' << shift.heures;
    }
}

// From 20:00 to 5:00, with a break from midnight to 2:00; and from 14:00 to 23:00, with three hours
// of the night that he sleeps there.
TEST_F(Shifts, AModelMayHaveABreakAtMidnightAndHoursWithoutTimes)
{
    const Horaire off, evening{14, 23}, night{20, 5};
    const auto changes = [](int numero,
                            const std::function<void(THorairesJour&, THeuresJour&)>& f) {
        F_PARFOR_GHR_PSEM modele;
        ASSERT_TRUE(Get_PARFOR(numero, modele));
        f(modele.GS_.P_.JoursH_[Mardi], modele.GS_.P_.Jours_[Mardi]);
        const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
        PARFOR_PrepareCleGHRPSEM(*modeles, numero);
        ASSERT_TRUE(found(SCHERCHER(modeles, 1)));
        *modeles = modele;
        ASSERT_TRUE(written(SMODIFIER(modeles)));
    };
    hire(18, {off, night}, true);
    changes(18, [](THorairesJour& h, THeuresJour& heures) {
        h.DebutDej = 0;
        h.FinDej = 2 * 60;
        heures = heuresDesHoraires(h);
        EXPECT_EQ(heures.HTrav, 7);
    });
    select("18");
    EXPECT_EQ(counted().nuits, 4 * 6);
    hire(19, {off, evening}, true);
    changes(19, [](THorairesJour&, THeuresJour& heures) { heures.HTrav = 12; });
    select("19");
    EXPECT_EQ(counted().nuits, 4 * 2);
    onTime("19", [](ContexteEvaluation& contexte) {
        GHR_GenereEtValoriseTemps(contexte, {.periode = {nov(1), nov(30)}, .automatique = true});
        return true;
    });
    select("19");
    EXPECT_EQ(counted().nuits, 4 * 2);
}

// What is known in time stands on the payslip of the month; what is learnt late comes with the
// next.
TEST_F(Shifts, WhatIsLearntLatePutsRightWhatTheFirstPayslipCounted)
{
    const Horaire off, day{9, 16}, morning{9, 13}, night{20, 8}, early{5, 12};
    const Semaine nights{night, off, off, night, off, night, night},
        office{day, day, day, day, day}, half{morning, morning, morning, morning, morning},
        dawn{early, early, early, early, early};
    const Geste longHere = hireDateIs(JourDepuisDate(1, 8, 2026));
    const auto away = [](const char* nature, Periode jours) -> Geste {
        return [=](const QString& m) { isAbsent(m, nature, jours, {}); };
    };
    const auto takes = [](const char* nature, double number) -> Geste {
        return [=](const QString& m) { isAbsent(m, nature, {nov(16), nov(20)}, number); };
    };
    const auto givesBack = [](const char* nature, double number) -> Geste {
        return [=](const QString& m) { isAbsent(m, nature, {nov(18), nov(20)}, -number); };
    };
    const struct {
        const char* name;
        Semaine semaine;
        std::vector<Geste> facts;
        std::vector<Geste> known = {}; // to both from the start
    } lives[] = {
        {"ill over a weekend", nights, {away("0110", {nov(14), nov(16)})}},
        {"on leave", nights, {away("0200", {nov(19), nov(22)})}},
        {"ill, then there after all",
         nights,
         {away("0100", {nov(7), nov(7)}),
          [](const QString& m) {
              isAbsent(m, "0100", {nov(7), nov(7)}, -12);
          }}},
        {"a first Sunday", office, {works(15, 6)}},
        {"a first Sunday, which was another day", office, {works(15, 6), works(15, 0)}},
        {"a first public holiday", office, {works(11, 7)}},
        {"a first night", office, {clocks(17, {21, 4})}},
        {"the first days of an extra", {}, {clocks(14, {9, 16}), clocks(15, {9, 16})}},
        {"hours that make overtime",
         office,
         {works(16, 9), works(17, 9), clocks(18, {9, 17}), works(20, 12), works(17, 8)}},
        {"fewer hours than made overtime",
         office,
         {works(17, 9), works(19, 7)},
         {works(16, 11), works(17, 11), works(18, 11), works(19, 9)}},
        {"an hour more beside a public holiday", office, {works(10, 8), works(12, 8)}},
        {"the ends of two nights",
         {},
         {clocks(17, {{1, 5}, {20, 23}}), clocks(17, {{1, 6}, {20, 23}})}},
        {"the end of a week that began before the company", office, {works(1, 6)}, {longHere}},
        {"the same of a part-timer", half, {works(1, 6)}, {longHere, hoursAre(86.67, 1200)}},
        {"a clocked day that wasn't worked, of who works at night",
         nights,
         {works(17, 0)},
         {clocks(17, {9, 14})}},
        {"back from leave, with two hours more on a day",
         dawn,
         {givesBack("0200", 4), clocks(19, {5, 14})},
         {away("0200", {nov(16), nov(20)})}},
        {"back from an unpaid absence, an hour earlier on a day",
         dawn,
         {givesBack("0100", 21), clocks(19, {4, 11})},
         {takes("0100", 35)}},
        {"the same after short-time work",
         dawn,
         {givesBack("0160", 21), clocks(19, {4, 11})},
         {takes("0160", 35)}},
        {"fewer days at home, and two hours more on one",
         dawn,
         {givesBack("0510", 21), clocks(19, {5, 14})},
         {away("0510", {nov(16), nov(20)})}},
        {"fewer days at home for a wedding",
         dawn,
         {givesBack("0510", 21)},
         {away("0510", {nov(16), nov(20)})}},
    };
    const std::array lines{107, 200, 210, 306, 307, 308, 8650, meals, 220, 230};
    std::map<QString, std::array<double, 10>> paid; // by employee, over two months
    const auto pay = [&] {
        calculateAll();
        for (auto& [matricule, sums] : paid) {
            select(matricule);
            for (std::size_t line = 0; line < lines.size(); ++line)
                sums[line] += value(lines[line], Element::Nombre);
        }
    };
    const auto learn = [&](std::size_t rank, const QString& matricule) {
        for (const Geste& fact : lives[rank].facts)
            fact(matricule);
    };
    int numero = 30;
    std::vector<std::pair<QString, QString>> pairs; // who told it in time, and who didn't
    for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
        QString both[2];
        for (QString& matricule : both) {
            hire(++numero, lives[rank].semaine, lives[rank].semaine == nights);
            matricule = QString::number(numero);
            paid[matricule] = {};
            for (const Geste& fact : lives[rank].known)
                fact(matricule);
        }
        learn(rank, both[0]);
        pairs.emplace_back(both[0], both[1]);
    }
    pay();
    runMonths(1);
    for (std::size_t rank = 0; rank < std::size(lives); ++rank)
        learn(rank, pairs[rank].second);
    pay();
    for (std::size_t rank = 0; rank < std::size(lives); ++rank)
        EXPECT_EQ(paid[pairs[rank].first], paid[pairs[rank].second]) << lives[rank].name;
    EXPECT_NE(paid[pairs[0].first], paid[pairs[2].first]);
    EXPECT_EQ(paid[pairs[3].first][3], 6);
    EXPECT_EQ(paid[pairs[6].first][5], 7);
    EXPECT_GT(paid[pairs[8].first][1], 0);
    EXPECT_GT(paid[pairs[9].first][2], 0);
    EXPECT_EQ(paid[pairs[10].first][0], 2);
    EXPECT_EQ(paid[pairs[12].first][1], 6);
    EXPECT_EQ(paid[pairs[13].first][8] + paid[pairs[13].first][9], 6);
    for (const auto& [matricule, sums] : paid)
        EXPECT_EQ(sums[7], sums[6]) << matricule.toStdString();
}

// He has a raise in December, when hours of November are learnt: they are worth what they were.
TEST_F(Shifts, WhatIsLearntLateHasThePriceOfItsMonth)
{
    const Horaire off, day{9, 16}, morning{9, 13}, night{20, 8};
    const Semaine nights{night, off, off, night, off, night, night},
        office{day, day, day, day, day}, half{morning, morning, morning, morning, morning};
    const Geste bonus = typed(190, Element::MontantSalarial, 500);
    const Geste away = [](const QString& m) { isAbsent(m, "0100", {nov(19), nov(19)}, {}); };
    const struct {
        const char* name;
        Semaine semaine;
        std::vector<Geste> facts;           // told in time, or late
        std::vector<Geste> known = {};      // to all, in November
        std::vector<Geste> ofDecember = {}; // likewise
    } lives[] = {
        {"a Sunday", office, {works(15, 6)}},
        {"away on a Sunday, of whom December has others", nights, {[](const QString& m) {
             isAbsent(m, "0100", {nov(14), nov(15)}, {});
         }}},
        {"a night", office, {clocks(17, {21, 4})}},
        {"overtime", office, {works(16, 9), works(17, 9), works(20, 12)}},
        {"an hour more beside a public holiday", office, {works(10, 8), works(12, 8)}},
        {"extra hours", half, {works(17, 9), works(25, 7)}},
        {"overtime in the month of a bonus", office, {works(16, 9), works(20, 12)}, {bonus}},
        {"overtime, and a bonus since", office, {works(16, 9), works(20, 12)}, {}, {bonus}},
        {"extra hours in the month of a bonus", half, {works(17, 9)}, {bonus}},
        {"a day away in a week with a meeting", office, {away}, {works(17, 9)}},
        {"a day away in a week with two long days", office, {away}, {works(16, 11), works(17, 11)}},
        {"a part-timer's day away in a week with a meeting", half, {away}, {works(17, 5)}},
        {"a day away in a week with two clocked days",
         office,
         {away, clocks(20, {9, 18}), clocks(21, {9, 14})}},
        {"as many Sunday hours less as December has",
         office,
         {works(15, 0)},
         {works(15, 6)},
         {works(36, 6)}},
        {"a day away that wasn't, in a week with two long days",
         office,
         {[](const QString& m) {
             isAbsent(m, "0100", {nov(19), nov(19)}, -7);
         }},
         {clocks(16, {9, 18}), clocks(17, {9, 18}), away}},
    };
    for (const char* code : {"TX_DIMANCH", "TX_FERIE", "TX_NUIT"})
        give(code, 25);
    std::map<QString, double> paid;
    const auto pay = [&] {
        calculateAll();
        for (auto& [matricule, sum] : paid) {
            select(matricule);
            for (const int line : {107, 200, 210, 220, 230, 306, 307, 308})
                sum += value(line);
        }
    };
    int numero = 200;
    std::vector<std::array<QString, 2>> pairs; // who told it in time, and who didn't
    const auto tell = [](const std::vector<Geste>& facts, const QString& matricule) {
        for (const Geste& fact : facts)
            fact(matricule);
    };
    for (const auto& [name, semaine, facts, known, ofDecember] : lives) {
        auto& pair = pairs.emplace_back();
        for (QString& matricule : pair) {
            hire(++numero, semaine, semaine == nights);
            matricule = QString::number(numero);
            paid[matricule] = 0;
            if (semaine == half)
                hoursAre(86.67, 1200)(matricule);
            tell(known, matricule);
        }
        tell(facts, pair[0]);
    }
    pay();
    runMonths(1);
    for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
        for (const QString& matricule : pairs[rank]) {
            salaryIs(lives[rank].semaine == half ? 1500 : 3000)(matricule);
            tell(lives[rank].ofDecember, matricule);
        }
        tell(lives[rank].facts, pairs[rank][1]);
    }
    pay();
    for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
        EXPECT_NE(paid[pairs[rank][0]], 0) << lives[rank].name;
        EXPECT_NEAR(paid[pairs[rank][0]], paid[pairs[rank][1]], 0.03) << lives[rank].name;
    }
}

// Nor has a premium that nobody counts a difference of prices.
TEST_F(Shifts, ASundayLearntLateHasNoPremiumWhereNoneIsCounted)
{
    const Horaire day{9, 16};
    give("DIM_COMPTE", 0);
    give("TX_DIMANCH", 25);
    hire(81, {day, day, day, day, day}, false);
    runMonths(1);
    salaryIs(3000)("81");
    works(15, 6)("81");
    select("81");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(constant("DIM_PASSEE"), 6);
    EXPECT_EQ(value(306), 0);
}

// Two hours more in the morning are no night, and four less in the evening are one.
TEST_F(Shifts, AClockedNightPutRightLateHasThePremiumsOfItsOwnHours)
{
    const Horaire off, night{20, 8};
    const QString inTime = "61", late = "62";
    for (const QString& matricule : {inTime, late}) {
        hire(matricule.toInt(), {night, night, night, night, night, off, off}, true);
        for (int jour = 9; jour <= 13; ++jour)
            clocks(jour, night)(matricule);
    }
    const auto correct = [&](const QString& matricule) {
        clocks(10, {20, 11})(matricule); // by a first file, and by a second one
        clocks(10, {20, 10})(matricule);
        clocks(12, {0, 8})(matricule);
    };
    std::map<QString, double> nuits;
    const auto pay = [&] {
        calculateAll();
        for (const QString& matricule : {inTime, late}) {
            select(matricule);
            nuits[matricule] += value(308, Element::Nombre);
        }
    };
    correct(inTime);
    pay();
    runMonths(1);
    correct(late);
    pay();
    EXPECT_NEAR(nuits[inTime], nuits[late], 0.02);
}

// The clock had these nights, and his leave is told in December: with a 0 for each of them he is
// paid as if he had been away in time.
TEST_F(Shifts, NightsOnLeaveThatTheClockGaveAreTakenBack)
{
    const Horaire off, night{20, 8};
    const QString inTime = "61", late = "62", zeroFirst = "63";
    for (const QString& him : {inTime, late, zeroFirst})
        hire(him.toInt(), {night, night, night, off, off, off, night}, true);
    const auto onLeave = [](const QString& him) {
        isAbsent(him, "0200", {nov(9), nov(15)}, std::nullopt);
    };
    const auto wasAway = [](const QString& him) {
        for (const int jour : {9, 10, 11, 15})
            works(jour, 0)(him);
    };
    for (const QString& him : {late, zeroFirst}) {
        for (const int jour : {9, 10, 11, 15})
            clocks(jour, night)(him);
    }
    onLeave(inTime);
    std::map<QString, std::array<double, 4>> premiums;
    for (const bool isFirst : {true, false}) {
        calculateAll();
        for (const QString& him : {inTime, late, zeroFirst}) {
            select(him);
            for (int rank = 0; const int item : {306, 307, 308, meals})
                premiums[him][rank++] += value(item, Element::Nombre);
        }
        if (!isFirst)
            break;
        runMonths(1);
        onLeave(late);
        wasAway(late);
        wasAway(zeroFirst);
        onLeave(zeroFirst);
    }
    EXPECT_EQ(premiums[late], premiums[inTime]);
    EXPECT_EQ(premiums[zeroFirst], premiums[inTime]);
}

// His contract names the evening of his last night, or the morning on which it ends.
TEST_F(Shifts, ALastNightIsPaidOnceWhicheverOfItsDaysIsTheLast)
{
    const Horaire day{9, 17}, night{19, 7};
    constexpr int byTheMonth = 61, byTheHour = 63; // the evening, then the morning
    for (const int first : {byTheMonth, byTheHour}) {
        for (const int later : {0, 1}) {
            const QString him = QString::number(first + later);
            hire(first + later, {day, day, day, day, day}, true);
            hireDateIs(nov(30))(him);
            if (first == byTheHour)
                isAnExtra(him);
            clocks(30, night)(him);
            leavesOn(nov(30 + later), "FIN")(him);
        }
    }
    std::map<int, double> gross, mealsOf;
    for (int month = 0; month < 2; ++month) {
        calculateAll();
        for (const int him : {61, 62, 63, 64}) {
            select(QString::number(him));
            gross[him] += cumul(Cumul::Brut);
            mealsOf[him] += value(meals, Element::Nombre);
        }
        runMonths(1);
    }
    for (const int first : {byTheMonth, byTheHour}) {
        EXPECT_GT(gross[first], 100) << first;
        EXPECT_NEAR(gross[first + 1], gross[first], 0.02) << first;
        EXPECT_EQ(mealsOf[first + 1], mealsOf[first]) << first;
    }
}

// Nothing is clocked but an evening that went on after midnight: he comes back on the next day, his
// last, as planned. A watchman, whose night ends on that day, doesn't.
TEST_F(Shifts, ALastDayAfterALateEveningIsPaidAsPlanned)
{
    const Horaire day{9, 17}, evening{16, 23}, bar{18, 2}, night{21, 5};
    struct Case {
        Horaire planned, clocked;
        bool comesBack = true;
    };
    int him = 61;
    for (const auto& [planned, clocked, comesBack] :
         {Case{evening, {16, 1}}, {bar, {18, 3}}, {day, {9, 1}}, {night, {21, 6}, false}}) {
        const QString untold = QString::number(him++), told = QString::number(him++);
        for (const QString& each : {untold, told}) {
            hire(each.toInt(), {planned, planned, planned, planned, planned}, true);
            clocks(26, clocked)(each);
        }
        leavesOn(nov(27), "DEM")(untold);
        leavesOn(nov(comesBack ? 27 : 26), "DEM")(told);
        if (comesBack)
            clocks(27, planned)(told);
        calculateAll();
        select(untold);
        const double salary = value(100);
        select(told);
        EXPECT_NEAR(salary, value(100), 0.02) << untold.toStdString();
    }
}

// The 11th is a public holiday, and he works an hour more on each of the other days: below 35 hours
// they are no overtime (article L3133-2).
// Nobody works on the 11th, and the night of its eve stops at midnight: neither its hours nor their
// premiums are lost.
TEST_F(Shifts, ANightThatAHolidayOffCutsIsPaidWhole)
{
    const Horaire nuit{22, 6};
    hire(81, {nuit, nuit, nuit, nuit, nuit}, false);
    edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 8, 2026)); })("81");
    select("81");
    const int nuits = counted().nuits;
    for (const auto& [jour, horaire] :
         {std::pair(9, nuit), {10, Horaire{22, 0}}, {12, nuit}, {13, nuit}})
        clocks(jour, horaire)("81");
    select("81");
    EXPECT_EQ(counted().nuits, nuits);
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("de moins que son planning")));
    clocks(12, {22, 2})("81");
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("4,00 de moins que son planning"));

    // The place closed early, and paid the evening: that is the whole night.
    hire(82, {nuit, nuit, nuit, nuit, nuit}, false);
    edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 8, 2026)); })("82");
    clocks(10, {22, 23})("82");
    isAbsent("82", "0510", {nov(10), nov(10)}, {});
    calculateAll();
    select("82");
    EXPECT_EQ(value(107, Element::Nombre), 0);
    EXPECT_EQ(counted().nuits, nuits);
}

// The 1st and the 11th are holidays off: leave takes neither, whichever way its dates are told.
TEST_F(Shifts, LeaveLeavesAHolidayItsPremiums)
{
    const Horaire off, nuit{22, 6};
    const Semaine semaine{off, off, nuit, nuit, nuit, nuit, nuit};
    auto countedWith = [&, numero = 80](const std::vector<Periode>& conges) mutable {
        hire(++numero, semaine, false);
        const QString matricule = QString::number(numero);
        hireDateIs(JourDepuisDate(1, 8, 2026))(matricule);
        for (const Periode& conge : conges)
            isAbsent(matricule, "0200", conge, {});
        select(matricule);
        return counted();
    };
    const Compte around = countedWith({{nov(4), nov(8)}, {nov(12), nov(15)}});
    EXPECT_EQ(countedWith({{nov(1), nov(8)}, {nov(11), nov(15)}}), around);
    EXPECT_EQ(countedWith({{nov(1), nov(15)}}), around);
    EXPECT_EQ(countedWith({{nov(1), nov(3)}, {nov(4), nov(8)}, {nov(12), nov(15)}}), around)
        << "the first has days off alone";
    EXPECT_GT(around.nuits, countedWith({{nov(1), nov(22)}}).nuits);
}

// He is away on the 20th, and the 11th is a public holiday that he has off: the night of its eve
// has an hour more. Of the third one December learns both.
TEST_F(Shifts, ANightWithABreakIsTheSameInOneLineOrInTwo)
{
    const Horaire night{20, 3};
    const QString whole = "83", inTwo = "84", late = "85";
    std::map<QString, std::vector<double>> paid;
    for (const QString& matricule : {whole, inTwo, late}) {
        hire(matricule.toInt(), {night, night, night, night, night}, false);
        hireDateIs(JourDepuisDate(1, 8, 2026))(matricule);
        paid[matricule].resize(6);
    }
    const auto isAway = [](const QString& matricule) {
        isAbsent(matricule, "0100", {nov(20), nov(20)}, {});
    };
    const std::set nights{9, 10, 12, 13, 16, 17, 18, 19, 23, 24, 25, 26, 27, 30, 31, 32, 33, 34};
    for (int jour = 9; jour <= 35; ++jour) {
        std::vector<Horaire> parts;
        if (nights.contains(jour - 1))
            parts.push_back({1, 4});
        if (nights.contains(jour)) {
            clocks(jour, {20, jour == 10 ? 4 : 3})(whole);
            parts.push_back({20, 0});
        }
        if (parts.empty())
            continue;
        clocks(jour, parts)(inTwo);
        clocks(jour, parts)(late);
    }
    clocks(11, {1, 5})(inTwo);
    isAway(whole);
    isAway(inTwo);
    const auto pay = [&] {
        calculateAll();
        for (auto& [matricule, sums] : paid) {
            select(matricule);
            int rank = 0;
            for (const int line : {107, 306, 307, 308, 8650, meals})
                sums[rank++] += value(line, Element::Nombre);
        }
    };
    pay();
    runMonths(1);
    clocks(11, {1, 5})(late);
    isAway(late);
    pay();
    EXPECT_EQ(paid[whole], paid[inTwo]);
    EXPECT_EQ(paid[whole], paid[late]);
    EXPECT_EQ(paid[whole].front(), 1);
}

// One on a day off has a break of twenty minutes: whoever types its hours means both parts.
TEST_F(Shifts, NightsAreTakenBackAndGivenAgainAsTheyWere)
{
    const Horaire off, night{19, 7};
    const Geste clocks = clocked({{nov(14), 19 * 60, 60}, {nov(14), 80, 7 * 60}});
    const Geste types = [](const QString& matricule) {
        onTime(matricule, [](ContexteEvaluation& contexte) {
            F_GHRSAL heures;
            giveNatureTo(heures, *contexte.donnees->nature(ShortString<4>("1000")));
            heures.EV_PeriodeDebut = heures.EV_PeriodeFin = nov(14);
            heures.EV_HeureDebut = 19 * 60;
            heures.EV_HeureFin = 23 * 60;
            heures.CT_Nombre = Operand::ofValue(4, Operand::Entered);
            return createEvenementSaisi(contexte, heures, false);
        });
    };
    const auto away = [](int first, int last) -> Geste {
        return [=](const QString& m) { isAbsent(m, "0100", {nov(first), nov(last)}, {}); };
    };
    const struct {
        const char* name;
        std::array<std::vector<Geste>, 3> once, again; // month by month
    } lives[] = {
        {"taken back", {{{works(14, 0)}}}, {{{clocks}, {works(14, 0)}}}},
        {"given again", {{{clocks}}}, {{{clocks}, {works(14, 0)}, {clocks}}}},
        {"given again by hand", {{{clocks}}}, {{{clocks}, {works(14, 0)}, {works(14, 11.67)}}}},
        {"shorter than it was",
         {{{this->clocks(14, {19, 1})}}},
         {{{clocks}, {works(14, 0)}, {this->clocks(14, {19, 1})}}}},
        {"typed anew", {{{this->clocks(14, {19, 23})}}}, {{{clocks, types}}}},
        {"worked by day, as the next file tells of a week that was clocked in part",
         {{{this->clocks(16, night), this->clocks(18, {7, 19})}}},
         {{{this->clocks(16, night)}, {this->clocks(18, {7, 19})}}}},
        {"the same, put right by the next one, and by one more",
         {{{this->clocks(16, night)}}},
         {{{this->clocks(16, night)},
           {this->clocks(18, {7, 19}), this->clocks(18, night), this->clocks(18, {7, 19})},
           {this->clocks(18, night)}}}},
        // His second payslip has no premium left.
        {"as many nights away as the next month has, then two of these",
         {{{away(1, 30)}, {away(44, 46)}}},
         {{{}, {away(1, 30)}, {away(44, 46)}}}},
    };
    std::map<QString, std::vector<double>> paid;
    int numero = 100;
    for ([[maybe_unused]] const auto& life : lives) {
        for (int who = 0; who < 2; ++who) {
            hire(++numero, {night, off, night, off, night, off, off}, true);
            paid[QString::number(numero)].resize(6);
        }
    }
    for (int month = 0; month < 3; ++month) {
        numero = 100;
        for (const auto& life : lives) {
            for (const auto* told : {&life.once, &life.again}) {
                ++numero;
                for (const Geste& each : (*told)[month])
                    each(QString::number(numero));
            }
        }
        calculateAll();
        for (auto& [matricule, sums] : paid) {
            select(matricule);
            int rank = 0;
            for (const int line : {200, 210, 306, 307, 308, meals})
                sums[rank++] += value(line, Element::Nombre);
        }
        runMonths(1);
    }
    numero = 100;
    for (const auto& life : lives) {
        const auto &once = paid[QString::number(++numero)],
                   &again = paid[QString::number(++numero)];
        EXPECT_THAT(again, testing::Pointwise(testing::DoubleNear(0.02), once)) << life.name;
    }
}

// He left on the 15th, which is learnt in December. Until then his days were told without work, or
// as paid at home.
TEST_F(Shifts, DaysThatHadNoPremiumHaveNoneToTakeBack)
{
    const Horaire off, morning{5, 13};
    const Geste leaves = leavesOn(nov(15)), isPaidAgain = furtherPayslip(true);
    const auto didNotCome = [](const QString& him) {
        for (const int jour : {18, 19, 20, 21, 22, 25, 26, 27, 28, 29})
            works(jour, 0)(him);
    };
    const auto isPaidAtHome = [](const QString& him) {
        isAbsent(him, "0510", {nov(18), nov(29)}, std::nullopt);
    };
    const std::map<QString, std::array<std::vector<Geste>, 2>> lives{
        {"61", {{{leaves}, {}}}},
        {"62", {{{}, {leaves, isPaidAgain}}}},
        {"63", {{{didNotCome}, {leaves, isPaidAgain}}}},
        {"64", {{{isPaidAtHome}, {leaves, isPaidAgain}}}},
    };
    for (const auto& [him, told] : lives)
        hire(him.toInt(), {off, off, morning, morning, morning, morning, morning}, true);
    std::map<QString, std::array<double, 3>> premiums;
    for (const int month : {0, 1}) {
        for (const auto& [him, told] : lives) {
            for (const Geste& each : told[month])
                each(him);
        }
        calculateAll();
        for (const auto& [him, told] : lives) {
            select(him);
            for (int rank = 0; const int item : {306, 308, meals})
                premiums[him][rank++] += value(item, Element::Nombre);
        }
        runMonths(1);
    }
    EXPECT_GT(premiums["61"][0], 0);
    for (const auto& [him, his] : premiums)
        EXPECT_EQ(his, premiums["61"]) << him.toStdString();
}

// Leave has the premiums of the three months before it (article L3141-24): an absence of November
// is of that month alone, though the payslip of December takes it.
TEST_F(Shifts, ASundayLearntLateLeavesLeaveItsPrice)
{
    const Horaire off, day{9, 16};
    const QString inTime = "61", late = "62";
    const auto isAway = [](const QString& him) {
        isAbsent(him, "0100", {nov(15), nov(15)}, std::nullopt);
    };
    for (const QString& him : {inTime, late})
        hire(him.toInt(), {off, off, day, day, day, day, day}, true);
    isAway(inTime);
    for (int month = 0; month < 5; ++month) {
        if (month == 1)
            isAway(late);
        calculateAll();
        std::map<QString, double> prices;
        for (const QString& him : {inTime, late}) {
            select(him);
            prices[him] = constant("CP_MAJ_PRT");
        }
        if (month > 0) {
            EXPECT_GT(prices[inTime], 0) << month;
            EXPECT_NEAR(prices[late], prices[inTime], 0.01) << month;
        }
        runMonths(1);
    }
}

// Nobody works on Tuesdays, and the 1st of December is one: it counts with the leave of November,
// and is of the salary of December. A day of leave is worth 120 by its tenth, and 92.31 by his pay.
TEST_F(Shifts, ADayOffThatOpensAMonthIsPaidOnceAsLeave)
{
    constexpr double pay = 2400, aDay = pay / 26, tenth = 120;
    const Horaire off, day{9, 16};
    const Semaine usual{day, off, day, day, day, day};
    const struct {
        int ill; // until that day
        Periode leave;
        bool isLate;
        double gross; // of both months
        Semaine week;
    } lives[] = {
        {20, {nov(21), nov(40)}, false, pay - 9 * aDay + 17 * tenth, usual},
        {20, {nov(21), nov(40)}, true, pay - 9 * aDay + 17 * tenth, usual},
        {20, {nov(21), nov(30)}, false, pay - aDay + 9 * tenth, usual},
        // All of December, of which the 25th is one of 22 days, but for that Tuesday.
        {0, {nov(28), nov(61)}, false, 2 * pay - 2 * aDay - pay * 21 / 22 + 28 * tenth, usual},
        // All of November, whose first days off no leave counts, and whose 11th is one of 16 days.
        {0,
         {nov(4), nov(30)},
         false,
         2 * pay - pay * 15 / 16 + 23 * tenth,
         {off, off, day, day, day, day}},
    };
    const auto him = [](std::size_t rank) { return QString::number(81 + rank); };
    for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
        hire(int(81 + rank), lives[rank].week, false);
        edited([](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 8, 2020));
            auto& conges = saisie.fiche.FP_Conges_;
            conges.ResteAPrendre = conges.AcquisPrecedent = 30;
            conges.CumulsBrutPrecedent = 30 * 10 * tenth;
        })(him(rank));
        if (lives[rank].ill != 0)
            isAbsent(him(rank), "0130", {nov(1), nov(lives[rank].ill)}, {});
    }
    std::map<std::size_t, double> gross;
    for (const bool isLate : {false, true}) {
        for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
            if (lives[rank].isLate == isLate)
                isAbsent(him(rank), "0200", lives[rank].leave, {});
        }
        calculateAll();
        for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
            select(him(rank));
            gross[rank] += cumul(Cumul::Brut);
        }
        runMonths(1);
    }
    for (std::size_t rank = 0; rank < std::size(lives); ++rank)
        EXPECT_NEAR(gross[rank], lives[rank].gross, 0.05) << rank;
}

// Months with another team say nothing of what he would have earned.
TEST_F(Shifts, LeaveHasTheSundaysOfTheTeamThatHeIsIn)
{
    constexpr int byDay = 91, onSundays = 92;
    const Horaire off, day{9, 16};
    hire(byDay, {day, day, day, day, day}, false);
    hire(onSundays, {off, off, day, day, day, day, day}, false);
    const std::map<QString, std::pair<int, int>> teams{{"93", {onSundays, byDay}},
                                                       {"94", {byDay, onSundays}}};
    for (const auto& [him, his] : teams) {
        hirePaid(him, 2400);
        hireDateIs(JourDepuisDate(1, 8, 2026))(him);
        follows(his.first, 0)(him);
    }
    runMonths(1);
    for (const auto& [him, his] : teams)
        follows(his.second, nov(31))(him);
    for (const DayNumber monday : {nov(37), JourDepuisDate(11, 1, 2027)}) {
        for (const auto& [him, his] : teams)
            isAbsent(him, "0200", {monday, addDays(monday, 6)}, std::nullopt);
        calculateAll();
        select("93");
        EXPECT_EQ(constant("CP_MAJ_MOI"), 0);
        select("94");
        EXPECT_GT(constant("CP_MAJ_MOI"), 0);
        runMonths(1);
    }
}

// The premiums of a month may be settled by a later payslip, or taken back and paid again.
TEST_F(Shifts, LeaveHasThePremiumsOfItsMonthsWheneverTheirPlanningWasTold)
{
    constexpr int byDay = 91, onSundays = 92, since = 9;
    const Horaire off, day{9, 16};
    hire(byDay, {day, day, day, day, day}, false);
    hire(onSundays, {off, off, day, day, day, day, day}, false);
    struct Step {
        int month, planning;
    };
    const struct {
        int first;
        std::vector<Step> told; // in turn, since that day
    } lives[] = {{byDay, {{1, onSundays}}},
                 {byDay, {{2, onSundays}}},
                 {byDay, {{1, onSundays}, {2, byDay}, {3, onSundays}}},
                 {onSundays, {}},
                 {onSundays, {{2, byDay}, {3, onSundays}}}};
    const auto him = [](std::size_t rank) { return QString::number(93 + rank); };
    for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
        hirePaid(him(rank), 2400);
        edited([](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 8, 2020));
            saisie.fiche.FP_Conges_.ResteAPrendre = saisie.fiche.FP_Conges_.AcquisPrecedent = 30;
        })(him(rank));
        follows(lives[rank].first, 0)(him(rank));
    }
    for (int month = 1; month <= 5; ++month) {
        const DayNumber monday = DonneLundiDeLaSemaine(addDays(AjouteMois(nov(1), month - 1), 14));
        std::vector<double> leave;
        for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
            for (const auto& [told, planning] : lives[rank].told) {
                if (told == month)
                    follows(planning, nov(since))(him(rank));
            }
            if (month > 2)
                isAbsent(him(rank), "0200", {monday, addDays(monday, 6)}, std::nullopt);
        }
        calculateAll();
        for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
            select(him(rank));
            leave.push_back(value(510));
        }
        constexpr double ofRounding = 0.1;
        for (const auto& [one, other] : {std::pair(0, 1), {0, 2}, {3, 4}})
            EXPECT_NEAR(leave[other], leave[one], ofRounding) << month << ", " << other;
        EXPECT_EQ(leave[0] > 600, month > 2);
        runMonths(1);
    }
}

// Nobody tells the hours of the 11th, a public holiday that both teams have off.
TEST_F(Shifts, AHolidayOffFollowsThePlanningThatWasAgreedLate)
{
    constexpr int byDay = 91, byNight = 92;
    const Horaire day{9, 17}, night{21, 5};
    hire(byDay, {day, day, day, day, day}, false);
    hire(byNight, {night, night, night, night, night}, false);
    const QString inTime = "93", late = "94";
    for (const QString& him : {inTime, late}) {
        hirePaid(him, 2400);
        hireDateIs(JourDepuisDate(1, 8, 2026))(him);
        follows(byNight, 0)(him);
    }
    follows(byDay, nov(9))(inTime);
    runMonths(1);
    follows(byDay, nov(9))(late);
    for (const int jour : {9, 10, 12, 13, 16, 17, 18, 19, 20, 23, 24, 25, 26, 27, 30})
        clocks(jour, day)(late);
    runMonths(1);
    std::map<QString, double> nights;
    for (const QString& him : {inTime, late}) {
        select(him);
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), {nov(1), nov(61)});
        nights[him] = paie.rubrique(308, int(Element::Nombre), {nov(1), nov(61)});
    }
    EXPECT_GT(nights[inTime], 0);
    EXPECT_NEAR(nights[late], nights[inTime], 0.01);
}

TEST_F(Shifts, TheNightOfWinterTimeHasAnHourMore)
{
    hirePaid("82", 2400);
    ContexteEvaluation contexte(owner());
    const auto more = [&](int jour, int debut, int fin) {
        return heureDeLHiver(*contexte.donnees, fiche(), JourDepuisDate(jour, 10, 2026), 60 * debut,
                             60 * fin);
    };
    EXPECT_EQ(more(24, 21, 31), 1);
    EXPECT_EQ(more(25, 0, 8), 1);
    for (const auto& [jour, debut, fin] :
         {std::tuple(23, 21, 31), {24, 14, 26}, {25, 3, 11}, {25, 21, 31}})
        EXPECT_EQ(more(jour, debut, fin), 0) << jour << " from " << debut;

    // In two parts, with a break: what both have together.
    const auto ofBoth = [&](int pause, int reprise) {
        F_GHRSAL soir, matin;
        for (F_GHRSAL* each : {&soir, &matin})
            each->EV_PeriodeDebut = each->EV_PeriodeFin = JourDepuisDate(24, 10, 2026);
        soir.EV_HeureDebut = 20 * 60;
        soir.EV_HeureFin = pause;
        matin.EV_HeureDebut = reprise;
        matin.EV_HeureFin = 8 * 60;
        matin.EV_FlagsControl.set(EtatEvenement::FinDeNuit);
        const std::vector night{soir, matin};
        return heureDeLHiver(*contexte.donnees, fiche(), soir, night) +
               heureDeLHiver(*contexte.donnees, fiche(), matin, night);
    };
    for (const auto& [pause, reprise] :
         {std::pair(0, 60), {60, 120}, {90, 150}, {120, 120}, {120, 150}, {120, 180}, {180, 240}})
        EXPECT_EQ(ofBoth(pause, reprise), 1) << "back at " << reprise;
    EXPECT_EQ(ofBoth(60, 180), 0); // his break had that hour
}

// A sheet of a month that another program paid comes with the first one here: its hours are paid as
// those of a closed month are. The week that the first day cuts was settled there.
TEST_F(Shifts, ASundayOfBeforeTheFirstMonthHasItsPremiumAndItsMeal)
{
    const Horaire day{9, 16};
    for (const int who : {91, 92, 93}) {
        hire(who, {day, day, day, day, day}, false);
        edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 8, 2026)); })(
            QString::number(who));
    }
    select("91");
    const Compte usual = counted();
    const double usualMeals = constant("PAN_NOMBRE");
    clocks(-6, {7, 14})("92"); // Sunday 25 October
    clocks(-1, {22, 4})("93"); // Friday 30 October
    select("92");
    EXPECT_EQ(counted().dimanches, usual.dimanches + 7);
    EXPECT_EQ(constant("PAN_NOMBRE"), usualMeals + 1);
    select("93");
    EXPECT_EQ(counted(), usual);
}

TEST_F(Shifts, HoursBeyondThePlanningOfAWeekWithAHolidayArePaid)
{
    const Horaire day{9, 16};
    hire(90, {day, day, day, day, day}, false);
    for (const int jour : {9, 10, 12, 13})
        works(jour, 8)("90");
    const auto paid = [this] {
        const QStringList remarks = remarksOfAll().split('\n', Qt::SkipEmptyParts);
        EXPECT_TRUE(remarks.filter("planning").isEmpty()) << remarks.join('\n').toStdString();
        select("90");
        return value(107);
    };
    constexpr double price = 15.82; // 2400 / 151.67
    EXPECT_EQ(paid(), 4 * price);
    // His certificates take these.
    const double worked = cumul(Cumul::HeuresTravaillees);
    const double counted = cumul(Cumul::HeuresRemunerees);
    enter(107, Element::Nombre, 1);
    save();
    EXPECT_EQ(paid(), price);
    EXPECT_NEAR(cumul(Cumul::HeuresTravaillees), worked - 3, 0.005);
    EXPECT_NEAR(cumul(Cumul::HeuresRemunerees), counted - 3, 0.005);
    runMonths(1);
    EXPECT_EQ(paid(), 0);
}

// Friday the 20th: he works six hours on the Saturday, after a week of work, of leave or of both.
TEST_F(Shifts, ABridgeThatTheCompanyGivesLeavesASaturdayItsPay)
{
    const Horaire day{9, 16};
    ASSERT_TRUE(GHRCAL_MarqueJour(openFile<F_GHRCAL>(), 0, nov(20), JourFerme));
    const Periode none{};
    int numero = 90;
    for (const auto& [nature, away] : {std::pair("", none),
                                       {"0200", Periode{nov(16), nov(20)}},
                                       {"0200", Periode{nov(16), nov(19)}},
                                       {"0100", Periode{nov(17), nov(17)}},
                                       {"0100", Periode{nov(19), nov(20)}}}) {
        hire(++numero, {day, day, day, day, day}, false);
        const QString him = QString::number(numero);
        if (*nature)
            isAbsent(him, nature, away, {});
        clocks(21, {9, 15})(him);
        calculateAll();
        select(him);
        EXPECT_EQ(value(107, Element::Nombre) + value(200, Element::Nombre), 6) << numero;
    }
}

// Seven hours a day by the clock, and one more on the 17th: whoever is paid by the hour has it
// once, with its premium, however it is told, and whenever.
TEST_F(Shifts, AnHourOfOvertimeIsPaidOnceBesideTheClock)
{
    const Horaire day{9, 16};
    const Geste longer = clocks(17, {9, 17});
    const auto entered = [](Periode jours, double hours) {
        return [=](const QString& him) { isAbsent(him, "0300", jours, hours); };
    };
    const Geste onThe17th = entered({nov(17), nov(17)}, 1);
    const Geste takenBack = entered({nov(17), nov(17)}, -1);
    const struct {
        const char* way;
        std::vector<Geste> inNovember, inDecember;
        int hours = 1;
    } ways[] = {
        {"clocked", {longer}, {}},
        {"entered", {onThe17th}, {}},
        {"entered for its week", {entered({nov(16), nov(20)}, 1)}, {}},
        {"both", {longer, onThe17th}, {}},
        {"entered, taken back, and clocked", {onThe17th, takenBack, longer}, {}},
        {"entered, then taken back and clocked", {onThe17th}, {takenBack, longer}},
        {"clocked late", {}, {longer}},
        {"entered late", {}, {onThe17th}},
        {"entered, then clocked late", {onThe17th}, {longer}},
        {"two, of which the clock has one", {longer, entered({nov(17), nov(17)}, 2)}, {}, 2},
        {"one more, entered late", {longer}, {onThe17th}, 2},
    };
    const auto matricule = [](std::size_t rang) { return QString::number(200 + rang); };
    for (std::size_t rang = 0; rang < std::size(ways); ++rang)
        hireClocked(200 + int(rang), day);
    std::vector<std::array<double, 2>> paid(std::size(ways));
    for (const int month : {11, 12}) {
        for (std::size_t rang = 0; rang < std::size(ways); ++rang) {
            for (const Geste& geste : month == 11 ? ways[rang].inNovember : ways[rang].inDecember)
                geste(matricule(rang));
            if (month == 12)
                clocks(31, day)(matricule(rang));
        }
        calculateAll();
        for (std::size_t rang = 0; rang < std::size(ways); ++rang) {
            select(matricule(rang));
            paid[rang][0] += cumul(Cumul::HeuresPeriode);
            paid[rang][1] += value(200, Element::Nombre);
        }
        if (month == 11)
            runMonths(1);
    }
    for (std::size_t rang = 0; rang < std::size(ways); ++rang)
        EXPECT_THAT(paid[rang], testing::ElementsAre(paid[0][0], ways[rang].hours))
            << ways[rang].way;
}

// He had left on the 26th, which is learnt once November is closed: two days are taken back.
TEST_F(Shifts, ADepartureLearntLateLeavesTheOvertimeBesideTheClock)
{
    const Horaire day{9, 16};
    const auto entered = [](int jour) {
        return [=](const QString& him) { isAbsent(him, "0300", {nov(jour), nov(jour)}, 1); };
    };
    const Geste ways[] = {clocks(17, {9, 17}), entered(17), entered(21)};
    QStringList all;
    for (const Geste& way : ways) {
        all << QString::number(200 + all.size());
        hireClocked(all.last().toInt(), day);
        way(all.last());
    }
    runMonths(1);
    for (const QString& him : all) {
        leavesOn(nov(26), "FIN")(him);
        furtherPayslip(true)(him);
    }
    calculateAll();
    for (const QString& him : all) {
        select(him);
        EXPECT_EQ(cumul(Cumul::HeuresPeriode), -14) << him.toStdString();
    }
}

// Of 20 hours a week, two are the tenth. Five more on the 17th, three on the 25th, and six on
// Monday the 30th, whose week is December's, are 6 hours at 10 % and 8 at 25 % however they are
// told, and whenever.
TEST_F(Shifts, ExtraHoursHaveTheTenthOfTheirWeekHoweverTheyAreTold)
{
    const auto total = [](double heures) { return typed(92, heures); };
    const Geste onThe17th = works(17, 9), onThe30th = works(30, 10);
    const struct {
        const char* way;
        std::vector<Geste> inNovember, inDecember;
    } ways[] = {
        {"clocked", {onThe17th, onThe30th}, {}},
        {"dated", {dated(17, 5), dated(30, 6)}, {}},
        {"both", {onThe17th, onThe30th, dated(17, 5), dated(30, 6)}, {}},
        {"clocked, and dated on another day", {works(17, 6), dated(19, 3), onThe30th}, {}},
        {"clocked, then dated late on another day", {works(17, 6), onThe30th}, {dated(19, 3)}},
        {"clocked, and typed in November", {onThe17th, onThe30th, total(14)}, {}},
        {"clocked late", {}, {onThe17th, onThe30th}},
        {"dated late", {}, {dated(17, 5), dated(30, 6)}},
        {"dated, then clocked late", {dated(17, 5)}, {onThe17th, onThe30th}},
        {"clocked by halves", {works(17, 6)}, {onThe17th, onThe30th}},
        {"clocked too much", {works(17, 10), onThe30th}, {onThe17th}},
        {"the same, and nothing else late", {works(17, 10), dated(30, 6)}, {onThe17th}},
    };
    const Horaire morning{9, 13};
    std::vector<std::array<double, 2>> paid(std::size(ways) + 1);
    const auto matricule = [](std::size_t rang) { return QString::number(200 + rang); };
    for (std::size_t rang = 0; rang < paid.size(); ++rang) {
        hire(200 + int(rang), {morning, morning, morning, morning, morning}, false);
        hoursAre(86.67, 1200)(matricule(rang));
        works(25, 7)(matricule(rang));
    }
    total(14)(matricule(std::size(ways))); // without its weeks, which are told in December
    for (const int month : {11, 12, 1}) {
        for (std::size_t rang = 0; rang < std::size(ways); ++rang) {
            const auto& [way, inNovember, inDecember] = ways[rang];
            for (const Geste& geste : month == 11   ? inNovember
                                      : month == 12 ? inDecember
                                                    : std::vector<Geste>())
                geste(matricule(rang));
        }
        if (month == 12) {
            onThe17th(matricule(std::size(ways)));
            onThe30th(matricule(std::size(ways)));
        }
        const QString remarks = remarksOfAll();
        EXPECT_FALSE(remarks.contains("complémentaires") || remarks.contains("au-delà") ||
                     remarks.contains("saisies après"))
            << month << remarks.toStdString();
        for (std::size_t rang = 0; rang < paid.size(); ++rang) {
            select(matricule(rang));
            paid[rang][0] += value(220, Element::Nombre);
            paid[rang][1] += value(230, Element::Nombre);
        }
        if (month != 1)
            runMonths(1);
    }
    for (std::size_t rang = 0; rang < std::size(ways); ++rang) {
        EXPECT_NEAR(paid[rang][0], 6, 0.001) << ways[rang].way;
        EXPECT_NEAR(paid[rang][1], 8, 0.001) << ways[rang].way;
    }
    EXPECT_NEAR(paid.back()[0] + paid.back()[1], 14, 0.001);
}

// On Sunday the 8th and on the 11th, which is a public holiday.
TEST_F(Shifts, ExtraHoursHaveThePremiumsOfTheirDayHoweverTheyAreTold)
{
    const Horaire morning{9, 13}, extra{9, 12};
    const QString pointees = "230", datees = "231", both = "232", late = "233";
    std::map<QString, std::vector<double>> paid;
    for (const QString& matricule : {pointees, datees, both, late}) {
        hire(matricule.toInt(), {morning, morning, morning, morning, morning}, false);
        hoursAre(86.67, 1200)(matricule);
        paid[matricule].resize(5);
    }
    for (const int jour : {8, 11}) {
        for (const QString& matricule : {pointees, both})
            clocks(jour, extra)(matricule);
        for (const QString& matricule : {datees, both})
            dated(jour, 3)(matricule);
    }
    for (const int month : {11, 12}) {
        calculateAll();
        for (auto& [matricule, sums] : paid) {
            select(matricule);
            int rank = 0;
            for (const int line : {306, 307, 308, 8650, meals})
                sums[rank++] += value(line, Element::Nombre);
        }
        if (month == 12)
            break;
        runMonths(1);
        for (const int jour : {8, 11})
            dated(jour, 3)(late);
    }
    EXPECT_EQ(paid[pointees][0], 3);
    EXPECT_EQ(paid[pointees][1], 3);
    for (const QString& matricule : {datees, both, late})
        EXPECT_EQ(paid[matricule], paid[pointees]) << matricule.toStdString();
}

// Hours without times begin with the planned ones: who has more of them stayed longer, and who has
// fewer left earlier.
TEST_F(Shifts, ATotalHasTheNightOfTheHoursThatItStandsFor)
{
    const int jour = 12;
    const auto extra = [=](double heures) {
        return [=](const QString& matricule) {
            isAbsent(matricule, "0300", {nov(jour), nov(jour)}, heures);
        };
    };
    const auto awayUntilNoon = [=](const QString& matricule) {
        isAbsent(matricule, "0100", {nov(jour), nov(jour)}, std::nullopt, true);
    };
    const auto away = [=](int from, int to) {
        return [=](const QString& matricule) {
            onTime(matricule, [=](ContexteEvaluation& contexte) {
                F_GHRSAL absence;
                giveNatureTo(absence, *contexte.donnees->nature(ShortString<4>("0100")));
                absence.EV_PeriodeDebut = absence.EV_PeriodeFin = nov(jour);
                absence.EV_HeureDebut = Int16(60 * from);
                absence.EV_HeureFin = Int16(60 * to);
                prendLesHeuresDeSesDates(contexte, absence);
                return createEvenementSaisi(contexte, absence, false);
            });
        };
    };
    const struct {
        const char* name;
        Horaire planned, done;
        std::vector<Geste> told;
        Horaire noon = {};
    } days[] = {
        {"a baker stays until noon", {2, 9}, {2, 12}, {works(jour, 10), extra(3)}},
        {"a baker leaves earlier", {2, 9}, {2, 8}, {works(jour, 6)}},
        {"an evening goes on after midnight", {15, 22}, {15, 1}, {works(jour, 10), extra(3)}},
        {"an evening ends earlier", {15, 22}, {15, 20}, {works(jour, 5)}},
        {"a baker is away until noon", {2, 10}, {6, 10}, {awayUntilNoon}, {6, 6}},
        {"an evening begins later", {15, 22}, {17, 22}, {away(15, 17)}},
        {"a night begins at midnight", {20, 3}, {0, 3}, {away(20, 0)}},
    };
    int numero = 100;
    for (const auto& day : days) {
        const auto hired = [&, planned = day.planned, noon = day.noon] {
            hire(++numero, {planned, planned, planned, planned, planned}, false, noon);
            return QString::number(numero);
        };
        clocks(jour, day.done)(hired());
        select(QString::number(numero));
        const Compte due = counted();
        for (const Geste& told : day.told) {
            told(hired());
            select(QString::number(numero));
            EXPECT_EQ(counted(), due) << day.name;
        }
    }
}

void countOvertimeOf(int semaines, int groupe = 0)
{
    const auto fiches = openFile<F_PARFOR_GHR_PHS>();
    PARFOR_PrepareCleGHRPHS(*fiches, 0);
    ASSERT_TRUE(found(SCHERCHER(fiches, 1)));
    fiches->GH_IndiceFiche = groupe;
    auto& heuresSup = fiches->GH_.GHR_ParametresHS_;
    heuresSup.NbSemaines = semaines;
    heuresSup.Seuils_ = {heuresSup.Seuils_[1]};
    heuresSup.Seuils_[0].SeuilMini = Operand::ofValue(35 * semaines);
    heuresSup.Seuils_[0].SeuilMaxi = Operand::ofValue(43 * semaines);
    ASSERT_TRUE(written(groupe == 0 ? SMODIFIER(fiches) : SCREER(fiches)));
}

void countOvertimeOfTwoWeeks(int groupe = 0)
{
    countOvertimeOf(2, groupe);
}

// Twenty hours a week; the 17th and the 24th are of the same two weeks.
TEST_F(Shifts, DatedExtraHoursHaveTheTenthOfTheWeeksThatGoTogether)
{
    countOvertimeOfTwoWeeks();
    const Horaire morning{9, 13};
    hire(240, {morning, morning, morning, morning, morning}, false);
    hoursAre(86.67, 1200)("240");
    dated(17, 3)("240");
    dated(24, 3)("240");
    calculateAll();
    select("240");
    EXPECT_NEAR(value(220, Element::Nombre), 4, 0.001);
    EXPECT_NEAR(value(230, Element::Nombre), 2, 0.001);
}

// On the 30th one leaves a planning whose weeks go two by two, and the other begins with it.
TEST_F(Shifts, ExtraHoursHaveTheTenthOfThePlanningOfTheirDay)
{
    constexpr int together = 166, alone = 167;
    countOvertimeOfTwoWeeks(1);
    const Horaire morning{9, 13};
    for (const int planning : {together, alone})
        hire(planning, {morning, morning, morning, morning, morning}, false);
    const auto plannings = openFile<F_GHRTAB>();
    PrepareCleTableEvenement(*plannings, TableTemps::Plannings, codeDuPlanning(together));
    ASSERT_TRUE(found(SCHERCHER(plannings, 1)));
    plannings->GT_ParametreHS = 1;
    ASSERT_TRUE(written(SMODIFIER(plannings)));
    for (const int planning : {together, alone}) {
        const QString him = QString::number(planning);
        hoursAre(86.67, 1200)(him);
        dated(17, 4)(him);
        follows(together + alone - planning, nov(30))(him);
    }
    calculateAll();
    for (const auto& [him, lower] : {std::pair(together, 4), {alone, 2}}) {
        select(QString::number(him));
        EXPECT_NEAR(value(220, Element::Nombre), lower, 0.001) << him;
        EXPECT_NEAR(value(230, Element::Nombre), 4 - lower, 0.001) << him;
    }
}

TEST_F(Shifts, DatedExtraHoursBeyondTheLawOrOnADayOfAbsenceAreNamed)
{
    const Horaire morning{9, 13}, day{9, 15};
    const auto away = [](const char* nature, int first, int last) -> Geste {
        return [=](const QString& matricule) {
            isAbsent(matricule, nature, {nov(first), nov(last)}, {});
        };
    };
    const struct {
        Horaire horaire;
        double hours;
        std::vector<Geste> gestes;
        const char* remark; // none for an empty one
    } cases[] = {
        {day, 130, {dated(17, 3), dated(19, 2)}, "temps plein"},
        {day, 130, {dated(17, 3), dated(19, 1)}, ""},
        {morning, 86.67, {dated(17, 4), dated(18, 5)}, "le tiers"},
        {morning, 86.67, {works(17, 8), works(18, 9)}, "le tiers"},
        {morning, 86.67, {dated(17, 4), dated(24, 5)}, ""},
        {morning, 86.67, {away("0110", 16, 18), dated(17, 2)}, "absent le 17/11/2026"},
        {morning, 86.67, {away("0200", 16, 20), dated(17, 2)}, "absent le 17/11/2026"},
        {morning, 86.67, {away("0100", 16, 16), dated(17, 2)}, ""},
    };
    for (int numero = 110; const auto& [horaire, hours, gestes, remark] : cases) {
        const QString him = QString::number(numero++);
        hire(him.toInt(), {horaire, horaire, horaire, horaire, horaire}, false);
        hoursAre(hours, 1800)(him);
        for (const Geste& geste : gestes)
            geste(him);
    }
    const QStringList remarks = remarksOfAll().split('\n');
    qsizetype rank = 0;
    for (const auto& each : cases) {
        if (*each.remark != 0) {
            EXPECT_THAT(remarks.value(rank++).toStdString(), HasSubstr(each.remark)) << rank;
        }
    }
    EXPECT_EQ(remarks.size(), rank) << remarks.join('\n').toStdString();
}

// In December alone he has 25 hours a week. Another one had the hours in November, told late.
TEST_F(Shifts, ExtraHoursBeyondAnAmendmentAreNamedOnceItHasEnded)
{
    const Horaire morning{9, 13};
    const QString him = "130", raised = "131", before = "132";
    for (const QString& matricule : {him, raised, before}) {
        hire(matricule.toInt(), {morning, morning, morning, morning, morning}, false);
        hoursAre(86.67, 1200)(matricule);
    }
    runMonths(1);
    for (const QString& matricule : {him, raised, before}) {
        hoursAre(108.33, 1500)(matricule);
        dated(matricule == before ? 20 : 40, 2)(matricule);
    }
    runMonths(1);
    for (const QString& matricule : {him, before})
        hoursAre(86.67, 1200)(matricule);
    const auto named = [this] {
        return remarksOfAll().split('\n').filter("L3123-22").join('\n').toStdString();
    };
    EXPECT_THAT(named(), HasSubstr("ajoutez 4,16 sur")); // 2 x 13,85 x 15 %
    typed(110, Element::MontantSalarial, 4.16)(him);
    EXPECT_EQ(named(), "");
}

// From 20 to 25 hours a week, or to others, from that day on if it is given.
Geste amendedUntil(DayNumber fin, DayNumber depuis = 0, double horaire = 108.33)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(horaire, Operand::Entered);
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1500, Operand::Entered);
        if (depuis != 0)
            saisie.fiche.FP_Affectation_.DateEntree = depuis;
        saisie.finAvenant = fin;
    });
}

Geste endsOn(DayNumber fin)
{
    return edited([=](SaisieSalarie& saisie) { saisie.finAvenant = fin; });
}

// Each has two hours more on the 10th of December, and two on the 12th of January.
TEST_F(Shifts, HoursBeyondAnAmendmentHaveTheHigherPremiumUntilItsEnd)
{
    const Horaire morning{9, 13};
    const DayNumber newYearsEve = nov(61), january = nov(62);
    const Geste nothing = [](const QString&) {};
    const Geste back = hoursAre(86.67, 1200);
    struct Case {
        const char* what;
        Geste inDecember, inJanuary;
        double higher[2]; // of these hours, on the two payslips
        const char* remark = "";
    };
    const Case cases[] = {
        {"his contract's", hoursAre(108.33, 1500), nothing, {0, 0}},
        {"back in time", amendedUntil(newYearsEve), back, {2, 0}},
        {"for fewer hours", amendedUntil(newYearsEve, 0, 65), back, {0.5, 0}},
        {"forgotten", amendedUntil(newYearsEve), nothing, {2, 0}, "31/12/2026"},
        {"extended", amendedUntil(newYearsEve), endsOn(nov(92)), {2, 2}},
        {"another", amendedUntil(newYearsEve), amendedUntil(nov(92), january), {2, 2}},
        {"brought forward", amendedUntil(nov(92)), back, {2, 0}},
        {"his contract's by now", amendedUntil(newYearsEve), endsOn(0), {2, 0}},
        {"told late", hoursAre(108.33, 1500), endsOn(nov(92)), {0, 2}},
        {"typed in two steps", hoursAre(108.33, 1500), back, {0, 0}, "L3123-22"},
    };
    for (int rank = 0; rank < std::ssize(cases); ++rank) {
        hire(141 + rank, {morning, morning, morning, morning, morning}, false);
        back(QString::number(141 + rank));
    }
    runMonths(1);
    const auto higherOf = [this](int rank) {
        select(QString::number(141 + rank));
        EXPECT_EQ(value(220, Element::Nombre) + value(230, Element::Nombre), 2);
        return value(230, Element::Nombre);
    };
    const auto everybody = [&](Geste Case::*geste, int jour) {
        for (int rank = 0; rank < std::ssize(cases); ++rank) {
            const QString him = QString::number(141 + rank);
            (cases[rank].*geste)(him);
            dated(jour, 2)(him);
        }
        return remarksOfAll();
    };
    everybody(&Case::inDecember, 40);
    for (int rank = 0; rank < std::ssize(cases); ++rank)
        EXPECT_EQ(higherOf(rank), cases[rank].higher[0]) << cases[rank].what;
    runMonths(1);
    const QStringList remarks = everybody(&Case::inJanuary, 73).split('\n').filter("avenant");
    qsizetype named = 0;
    for (int rank = 0; rank < std::ssize(cases); ++rank) {
        EXPECT_EQ(higherOf(rank), cases[rank].higher[1]) << cases[rank].what;
        if (*cases[rank].remark != 0) {
            EXPECT_THAT(remarks.value(named++).toStdString(), HasSubstr(cases[rank].remark));
        }
    }
    EXPECT_EQ(remarks.size(), named) << remarks.join('\n').toStdString();
    EXPECT_THAT(remarks.value(0).toStdString(),
                AllOf(HasSubstr("01/01/2027"), HasSubstr("86,67 h"), HasSubstr("200,00")));
}

// It begins on a Tuesday, and gives him the Wednesdays too. One had two extra hours on the day
// before, which have the tenth of that day, and the other on the Saturday after it.
TEST_F(Shifts, AnAmendmentThatBeginsWithinAWeekHasTheExtraHoursOfItsOwnDays)
{
    constexpr int amended = 163;
    const Horaire off, morning{9, 13};
    const QString before = "161", within = "162";
    hire(amended, {morning, morning, morning, morning, morning}, false);
    for (const QString& him : {before, within}) {
        hire(him.toInt(), {morning, morning, off, morning, morning}, false);
        hoursAre(69.33, 1000)(him);
        clocks(30, him == before ? Horaire{9, 15} : morning)(him);
    }
    runMonths(1);
    for (const QString& him : {before, within}) {
        follows(amended, nov(31))(him);
        amendedUntil(nov(61), nov(31), 86.67)(him);
        for (int jour = 31; jour <= 34; ++jour)
            clocks(jour, morning)(him);
        if (him == within)
            clocks(35, {9, 11})(him);
    }
    calculateAll();
    for (const auto& [him, lower] : {std::pair(before, 0.32), {within, 0.0}}) {
        select(him);
        EXPECT_NEAR(value(220, Element::Nombre), lower, 0.001) << him.toStdString();
        EXPECT_NEAR(value(230, Element::Nombre), 2 - lower, 0.001) << him.toStdString();
    }
    runMonths(1);
    for (const QString& him : {before, within})
        hoursAre(69.33, 1000)(him);
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("L3123-22")));
}

// Whoever is given his contract's hours back has them from the day after it, as if it were typed.
TEST_F(Shifts, AnAmendmentThatEndsWithinAMonthIsPaidUntilThen)
{
    const Horaire morning{9, 13};
    const DayNumber fin = nov(48);
    std::vector<std::tuple<double, double, double>> paid;
    for (const bool told : {false, true}) {
        const QString him = told ? "152" : "151";
        hire(him.toInt(), {morning, morning, morning, morning, morning}, false);
        hoursAre(86.67, 1200)(him);
    }
    runMonths(1);
    for (const bool told : {false, true}) {
        const QString him = told ? "152" : "151";
        amendedUntil(fin)(him);
        EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("à partir du 19/12/2026"));
        edited([=](SaisieSalarie& saisie) {
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(86.67, Operand::Entered);
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1200, Operand::Entered);
            if (told)
                saisie.fiche.FP_Affectation_.DateEntree = addDays(fin, 1);
        })(him);
        dated(40, 1)(him);
        dated(47, 1)(him); // he is off on the weekend that follows its end
        dated(52, 1)(him);
        EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("avenant")));
        select(him);
        paid.emplace_back(value(100), value(220, Element::Nombre), value(230, Element::Nombre));
    }
    EXPECT_EQ(paid[0], paid[1]);
    EXPECT_GT(std::get<0>(paid[0]), 1300);
    EXPECT_LT(std::get<0>(paid[0]), 1450);
    EXPECT_EQ(std::get<1>(paid[0]), 1);
    EXPECT_EQ(std::get<2>(paid[0]), 2);
}

// In November 2026 he has four Sundays and two public holidays, one of which is the fifth Sunday.
TEST_F(Shifts, ASundayAndAHolidayMayHaveAFixedAmount)
{
    const Horaire off, day{9, 16};
    constexpr int sundays = 311, holidays = 312;
    const QString him = "160";
    give("DIM_PRIX", 20);
    give("FER_PRIX", 30);
    hire(160, {off, off, day, off, off, off, day}, true);
    line(sundays);
    line(holidays);
    save();
    const auto paid = [&] {
        calculateAll();
        select(him);
        return std::pair(value(sundays), value(holidays));
    };
    EXPECT_EQ(paid(), std::pair(80.0, 60.0));
    give("FER_PRIX", 0);
    EXPECT_EQ(paid(), std::pair(100.0, 0.0));
    give("FER_PRIX", 30);
    isAbsent(him, "0100", {nov(22), nov(22)}, {});
    EXPECT_EQ(paid(), std::pair(60.0, 60.0));
    runMonths(1);
    // In December he has the 25th in place of the 27th, and he was away on the 11th of November.
    isAbsent(him, "0100", {nov(11), nov(11)}, {});
    clocks(55, day)(him);
    isAbsent(him, "0100", {nov(57), nov(57)}, {});
    EXPECT_EQ(paid(), std::pair(60.0, 0.0));
    typed(sundays, Element::Nombre, 5)(him);
    EXPECT_EQ(paid(), std::pair(100.0, 0.0));
}

// Three hours more on the 4th, three on the 12th, of whose week each payslip has a part, and three
// on the 25th.
TEST_F(Shifts, TwoPayslipsOfAMonthShareItsExtraHours)
{
    const Horaire morning{9, 13};
    const QString him = "220", leaver = "221";
    for (const QString& matricule : {him, leaver}) {
        hire(matricule.toInt(), {morning, morning, morning, morning, morning}, false);
        hoursAre(86.67, 1200)(matricule);
        works(4, 7)(matricule);
        closesAloneOn(matricule, nov(12));
        works(25, 7)(matricule);
    }
    leavesOn(nov(27))(leaver);
    calculateAll();
    for (const QString& matricule : {him, leaver}) {
        select(matricule);
        const Periode month{nov(1), nov(30)};
        HistoriqueDePaie paie;
        paie.read(*files().add<F_SAL>(), month);
        EXPECT_NEAR(paie.rubrique(220, int(Element::Nombre), month), 4, 0.001)
            << matricule.toStdString();
        EXPECT_NEAR(paie.rubrique(230, int(Element::Nombre), month), 2, 0.001)
            << matricule.toStdString();
    }
}

// Monday, 30 November is of his contract of 35 hours, the next days are of that of 39.
TEST_F(Shifts, AWeekOfTwoContractsHasNoOvertimeWithinItsPlanning)
{
    const Horaire seven{9, 16}, eight{9, 17};
    for (const int numero : {94, 95})
        hire(numero, {seven, seven, seven, seven, seven}, false);
    hire(96, {eight, eight, eight, eight, seven}, false);
    for (const char* matricule : {"94", "95"})
        works(30, 7)(matricule);
    runMonths(1);
    for (const char* matricule : {"94", "95"}) {
        hoursAre(169, 2750)(matricule);
        if (matricule == QString("94"))
            edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(96); })(
                matricule);
        for (const int jour : {31, 32, 33})
            works(jour, 8)(matricule);
        works(34, 7)(matricule);
        calculateAll();
        select(matricule);
        EXPECT_EQ(value(200, Element::Nombre), 0) << matricule;
    }
}

// November has four Mondays of twelve hours and four Fridays of eight, and a fifth Monday.
TEST_F(Shifts, AnAbsenceOfALongDayIsOneDay)
{
    const Horaire off, day{9, 17}, night{20, 8};
    hire(96, {night, off, off, off, day}, true);
    isAbsent("96", "0100", {nov(9), nov(9)}, {});
    select("96");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(400, Element::Nombre), 12);
    EXPECT_EQ(constant("J_TRAVAIL"), 8);

    // Learnt in December, of which it takes as much, and given back in January.
    runMonths(1);
    const auto lateDays = [this](int sign) {
        select("96");
        EXPECT_TRUE(calculate());
        EXPECT_EQ(value(400, Element::Nombre), sign * 12);
        EXPECT_EQ(constant("J_TRAVAIL"), constant("J_A_PAYER") - sign);
    };
    isAbsent("96", "0100", {nov(16), nov(16)}, {});
    lateDays(1);
    runMonths(1);
    isAbsent("96", "0100", {nov(16), nov(16)}, -12.0);
    lateDays(-1);
}

// Nobody generated his planning: only the week of the clocked day is stored.
TEST_F(Shifts, OvertimeOfTwoWeeksCountsTheOneAsPlanned)
{
    countOvertimeOfTwoWeeks();
    const Horaire day{9, 16};
    hire(95, {day, day, day, day, day}, true);
    for (const int jour : {16, 18, 19, 20})
        clocks(jour, day)("95");
    clocks(17, {9, 21})("95");
    calculateAll();
    select("95");
    EXPECT_EQ(value(200, Element::Nombre), 5);

    // The hours more and the hours less are of the same two weeks, whenever he came.
    for (const int arrivee : {3, 10}) {
        const int numero = 95 + arrivee;
        hire(numero, {day, day, day, day, day}, true);
        const QString matricule = QString::number(numero);
        edited([=](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(arrivee, 8, 2026));
        })(matricule);
        works(17, 12)(matricule);
        works(24, 2)(matricule);
        calculateAll();
        select(matricule);
        EXPECT_EQ(value(200, Element::Nombre), 0) << arrivee;
    }
}

// In December. Two weeks of the team go together, of 40 hours and of 30; by day each has 35.
class TeamOfTwoWeeks : public Shifts {
protected:
    TeamOfTwoWeeks()
    {
        const Horaire off, day{9, 16}, post{9, 19};
        countOvertimeOfTwoWeeks(1);
        hire(95, {off, post, post, post, post}, true);
        hire(96, {off, post, post, post, off}, true);
        hire(97, {day, day, day, day, day}, true);
        takesTurns(95, 96, 30);
    }

    // That planning, with another week from the 23rd of November on.
    void takesTurns(int modele, int autre, double heures)
    {
        const auto plannings = openFile<F_GHRTAB>();
        PrepareCleTableEvenement(*plannings, TableTemps::Plannings, codeDuPlanning(modele));
        EXPECT_TRUE(found(SCHERCHER(plannings, 1)));
        plannings->GT_ParametreHS = 1;
        EXPECT_TRUE(written(SMODIFIER(plannings)));
        std::vector<SemaineCalendrier> semaines;
        for (const int lundi : {23, 37, 51, 65})
            semaines.push_back({.debut = nov(lundi),
                                .fin = nov(lundi + 6),
                                .modele = autre,
                                .saisie = true,
                                .heures = heures});
        EXPECT_TRUE(GHR_EnregistreCalendrier(
            openFile<F_GHRCAL>(), {.modeleHebdomadaire = modele, .code = codeDuPlanning(modele)},
            semaines));
    }

    Geste follows(int modele, int depuis)
    {
        return [=, this](const QString& matricule) {
            select(matricule);
            ASSERT_TRUE(gardeSesSemainesAvant(fiche(), nov(depuis), codeDuPlanning(modele)));
            fiche().FP_GHR_CodePAM = codeDuPlanning(modele);
            save();
        };
    }

    // Of the hours beyond the first threshold, once everybody is calculated.
    double overtimeOf(const QString& matricule)
    {
        EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("supplémentaires")));
        select(matricule);
        return value(200, Element::Nombre);
    }
};

TEST_F(TeamOfTwoWeeks, WhoLeavesItIsPaidByItsRulesUntilThen)
{
    runMonths(1);
    for (const char* him : {"95", "96"})
        edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(95); })(
            him);
    const Horaire post{9, 19};
    clocks(32, post)("95");
    follows(97, 44)("95");
    EXPECT_EQ(overtimeOf("95"), 0) << "40 hours and 30";
    clocks(33, {9, 21})("95");
    EXPECT_EQ(overtimeOf("95"), 2);
    // Twice, and taken back.
    follows(95, 51)("95");
    EXPECT_EQ(overtimeOf("95"), 2);
    follows(97, 51)("95");
    EXPECT_EQ(overtimeOf("95"), 2);
    // Learnt in January: 38 hours and 30 are no overtime.
    runMonths(1);
    isAbsent("95", "0100", {nov(34), nov(34)}, 4.0);
    EXPECT_EQ(overtimeOf("95"), -2);
}

// He has the first of its weeks, of 40 hours, and then works by day.
TEST_F(TeamOfTwoWeeks, WhoLeavesItBetweenTheTwoIsToldTheOvertimeOfHisOwn)
{
    runMonths(1);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(95); })("95");
    clocks(32, {9, 19})("95");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("D3121-28")));
    follows(97, 37)("95");
    EXPECT_THAT(remarksOfAll().toStdString(),
                HasSubstr("Du 30/11/2026 au 06/12/2026, il n'a qu'une partie d'une période de 2"));
    select("95");
    EXPECT_EQ(value(200, Element::Nombre), 0);
}

// The other days of both weeks went as planned.
TEST_F(TeamOfTwoWeeks, WhoDidNotComeOnADayIsToldIt)
{
    runMonths(1);
    works(39, 0)("95");
    EXPECT_THAT(remarksOfAll().toStdString(),
                HasSubstr("10,00 de moins que son planning (09/12/2026)"));
}

// A Monday of 7 hours by day, then the four posts of the team.
TEST_F(TeamOfTwoWeeks, WhoJoinsItIsPaidTheHoursOfBothPlannings)
{
    runMonths(1);
    follows(95, 31)("97");
    hasHisPlanning("97", {nov(31), nov(61)});
    EXPECT_EQ(overtimeOf("97"), 7);
}

// Two weeks go together, and he came for the second: his salary pays its 40 hours as planned.
TEST_F(Shifts, WhoComesBetweenTwoWeeksIsToldTheOvertimeOfHisOwn)
{
    countOvertimeOfTwoWeeks();
    const Horaire day{9, 17};
    constexpr int rappel = 110;
    hire(95, {day, day, day, day, day}, true);
    const auto told = [&] {
        const QString remarks = remarksOfAll();
        select("95");
        EXPECT_EQ(value(107), 0);
        return remarks.toStdString();
    };
    EXPECT_THAT(told(), Not(HasSubstr("D3121-28")));
    hireDateIs(nov(9))("95");
    EXPECT_THAT(told(), HasSubstr("Du 09/11/2026 au 15/11/2026"));
    EXPECT_THAT(told(), HasSubstr("D3121-28). Ajoutez 19,78 sur"));
    EXPECT_EQ(value(200), 0);
    // What he works beyond his planning is overtime as well.
    clocks(10, {9, 19})("95");
    for (const int jour : {9, 11, 12, 13})
        clocks(jour, day)("95");
    told();
    EXPECT_EQ(value(200, Element::Nombre), 2);
    typed(rappel, Element::MontantSalarial, 19.78)("95");
    EXPECT_THAT(told(), Not(HasSubstr("D3121-28")));
}

// Ten weeks go together, from the 5th of October on, and he came within them. The rota of his team
// is known from the first month here on; the other team always works the same hours.
TEST_F(Shifts, WeeksOfARotaThatNobodyGaveAreNotOwed)
{
    countOvertimeOf(10);
    const Horaire day{9, 16}, longDay{9, 17};
    hire(95, {longDay, longDay, longDay, longDay, longDay}, true);
    hire(96, {day, day, day, day, day}, true);
    hire(97, {longDay, longDay, longDay, longDay, longDay}, true);
    std::vector<SemaineCalendrier> rota;
    for (int monday = -5; monday < nov(61) - nov(0); monday += 7)
        rota.push_back({.debut = nov(monday),
                        .fin = nov(monday + 6),
                        .modele = 96,
                        .saisie = true,
                        .heures = 35});
    ASSERT_TRUE(GHR_EnregistreCalendrier(
        openFile<F_GHRCAL>(), {.modeleHebdomadaire = 95, .code = codeDuPlanning(95)}, rota));
    for (const char* him : {"95", "97"})
        hireDateIs(JourDepuisDate(12, 10, 2026))(him);
    runMonths(1);
    const QString remarks = remarksOfAll();
    EXPECT_EQ(remarks.count("D3121-28"), 1) << remarks.toStdString();
    EXPECT_TRUE(remarks.contains("Du 12/10/2026 au 13/12/2026"));
}

// Ten weeks go together, and they have November alone, with one week of 40 hours. On a holiday off
// nobody works its 8, which are owed after three months only (article L3133-3).
TEST_F(Shifts, AHolidayOffIsOwedToNoNewcomerWhoHasAPartOfThePeriod)
{
    countOvertimeOf(10);
    const Horaire day{9, 16}, longDay{9, 17};
    hire(95, {longDay, longDay, longDay, longDay, longDay}, false);
    for (const int numero : {96, 97})
        hire(numero, {day, day, day, day, day}, false);
    const SemaineCalendrier longWeek{
        .debut = nov(9), .fin = nov(15), .modele = 95, .saisie = true, .heures = 40};
    for (const int numero : {96, 97})
        ASSERT_TRUE(GHR_EnregistreCalendrier(
            openFile<F_GHRCAL>(), {.modeleHebdomadaire = numero, .code = codeDuPlanning(numero)},
            {&longWeek, 1}));
    for (const char* who : {"96", "97"}) {
        hireDateIs(nov(1))(who);
        leavesOn(nov(30))(who);
    }
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Societe_.DateAnciennete = JourDepuisDate(1, 6, 2026);
    })("97");
    const QString remarks = remarksOfAll();
    EXPECT_EQ(remarks.count("D3121-28"), 1) << remarks.toStdString();
}

// Two weeks go together, and he left after the first, or with a month. Who learns it late is told
// the same.
TEST_F(Shifts, WhoLeavesBetweenTwoWeeksIsToldTheOvertimeOfHisOwn)
{
    countOvertimeOfTwoWeeks();
    const Horaire off, day{9, 17}, longDay{9, 19};
    for (const int numero : {96, 97})
        hire(numero, {day, day, day, day, day}, true);
    for (const int numero : {98, 99})
        hire(numero, {longDay, longDay, longDay, longDay, off}, true);
    const auto told = [this](const char* days) {
        const QString remarks = remarksOfAll();
        const qsizetype start = remarks.indexOf(days);
        return remarks.mid(start, remarks.indexOf(" sur «", start) - start).toStdString();
    };
    constexpr const char *firstWeek = "Du 02/11/2026 au 08/11/2026",
                         *endOfYear = "Du 28/12/2026 au 31/12/2026";
    leavesOn(nov(8))("96");
    const std::string inTime = told(firstWeek);
    EXPECT_THAT(inTime, HasSubstr("D3121-28). Ajoutez "));
    runMonths(1);
    leavesOn(nov(8))("97");
    furtherPayslip(true)("97");
    EXPECT_EQ(told(firstWeek), inTime);
    leavesOn(nov(61))("98");
    const std::string withTheYear = told(endOfYear);
    EXPECT_THAT(withTheYear, HasSubstr("D3121-28). Ajoutez "));
    runMonths(1);
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("D3121-28")));
    leavesOn(nov(61))("99");
    furtherPayslip(true)("99");
    EXPECT_EQ(told(endOfYear), withTheYear);
}

// With a break in it: the clock gives its second part the date of the night, or of the morning.
TEST_F(Shifts, ANightInTwoPartsIsTheSameWhateverTheDateOfItsEnd)
{
    const Horaire off, night{19, 7}, evening{19, 1}, morning{2, 7};
    int numero = 95;
    const auto hired = [&] {
        hire(++numero, {off, night, night, night, off, off, off}, true);
        return QString::number(numero);
    };
    const QString byNight = hired(), byMorning = hired();
    for (const int jour : {10, 11, 12}) {
        clocks(jour, std::vector{evening, morning})(byNight);
        clocks(jour, jour == 10 ? std::vector{evening} : std::vector{morning, evening})(byMorning);
    }
    clocks(13, morning)(byMorning);
    // He was clocked on the evening of the holiday alone.
    const QString once = hired();
    hasHisPlanning(once);
    clocks(11, std::vector{evening, morning})(once);
    for (const QString& matricule : {byNight, byMorning, once}) {
        select(matricule);
        const int planned = matricule == once ? 1 : 0; // the night before has no break then
        EXPECT_EQ(counted().feries, 6 + 5 + planned) << matricule.toStdString();
    }
}

// A guard sleeps on the site, from Wednesday to Sunday. The Monday after it is in his week of
// leave.
TEST_F(Shifts, ANightWithALongPlannedBreakIsTheSameInTwoParts)
{
    const Horaire off, night{20, 7}, evening{20, 0};
    int numero = 95;
    for (const auto& [pause, morning] :
         {std::pair(Horaire{0, 4}, Horaire{4, 7}), {Horaire{0, 6}, Horaire{6, 7}}}) {
        const auto paid = [&](const Geste& told) {
            hire(++numero, {off, off, night, night, night, night, night}, true, pause);
            const QString matricule = QString::number(numero);
            isAbsent(matricule, "0200", {nov(18), nov(22)}, {});
            told(matricule);
            select(matricule);
            EXPECT_TRUE(calculate());
            return std::tuple(counted(), value(200, Element::Nombre), cumul(Cumul::Brut));
        };
        const auto asPlanned = paid([](const QString&) {});
        const auto byNight = paid([&](const QString& matricule) {
            for (const int jour : {11, 12, 13, 14, 15})
                clocks(jour, std::vector{evening, morning})(matricule);
        });
        const auto byMorning = paid([&](const QString& matricule) {
            clocks(11, evening)(matricule);
            for (const int jour : {12, 13, 14, 15})
                clocks(jour, std::vector{morning, evening})(matricule);
            clocks(16, morning)(matricule);
        });
        EXPECT_EQ(byNight, asPlanned) << "back at " << morning.debut;
        EXPECT_EQ(byMorning, asPlanned) << "back at " << morning.debut;
    }
}

// His absence of the whole day was paid before the clock told what he had worked until he left.
TEST_F(Shifts, HoursClockedOnceADayOfIllnessIsPaidHaveTheirPremiums)
{
    const Horaire late{15, 23};
    int numero = 95;
    const auto ill = [&] {
        hire(++numero, {late, late, late, late, late}, false);
        isAbsent(QString::number(numero), "0110", {nov(30), nov(30)}, {});
        return QString::number(numero);
    };
    const QString other = ill(), him = ill();
    runMonths(1);
    clocks(30, {15, 22})(him);
    select(other);
    const Compte usual = counted();
    select(him);
    EXPECT_EQ(counted().nuits, usual.nuits + 1);
    EXPECT_EQ(counted().repas, usual.repas + 1);
}

// The 11th is a holiday. He had gone home at one, and came back in the afternoon of the 10th.
TEST_F(Shifts, TheEndOfANightMayBePutRightByHandToADayOfWork)
{
    const Horaire off, night{19, 7}, evening{19, 1}, morning{2, 7};
    hire(99, {off, night}, true);
    clocks(10, std::vector{evening, morning})("99");
    select("99");
    EXPECT_EQ(counted().feries, 1 + 5);
    onTime("99", [](ContexteEvaluation& contexte) {
        const auto siens =
            evenementsDuJour(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                             ShortString<4>("1000"), nov(10));
        const auto fin = std::ranges::find_if(siens, estFinDeNuit);
        F_GHRSAL saisi = *fin;
        saisi.EV_HeureDebut = 14 * 60;
        saisi.EV_HeureFin = 18 * 60;
        saisi.CT_Nombre = Operand::ofValue(4, Operand::Entered);
        return editEvenementSaisi(contexte, *fin, saisi) &&
               finishSaisie(contexte, std::array{*fin, saisi});
    });
    select("99");
    EXPECT_EQ(counted().feries, 1);
}

// The 11th is a holiday that he has off.
TEST_F(Shifts, ASeasonalWorkerIsPaidTheHoursOfHisClock)
{
    const auto him = "96";
    const Horaire planned{9, 16}, day{9, 17};
    hireForTheSeason(96, planned);
    const auto clocksUntil = [&](int first, int last) {
        for (int jour = first; jour <= last; ++jour) {
            if (nov(jour) != nov(11) && nov(jour) != JourDepuisDate(25, 12, 2026) &&
                JourDeLaSemaine(nov(jour)) != Samedi && JourDeLaSemaine(nov(jour)) != Dimanche)
                clocks(jour, day)(him);
        }
    };
    const auto paid = [&] {
        const QStringList remarks = remarksOfAll().split('\n', Qt::SkipEmptyParts);
        EXPECT_TRUE(remarks.filter("eures").isEmpty()) << remarks.join('\n').toStdString();
        select(him);
        return std::pair(cumul(Cumul::HeuresPeriode), value(200, Element::Nombre));
    };
    clocksUntil(2, 30);
    EXPECT_EQ(paid(), std::pair(20 * 8 + 7 - 15.0, 15.0));
    typed(Cumul::HeuresPeriode, 160)(him);
    EXPECT_TRUE(remarksOfAll().contains("ses pointages en donnent 152,00"));
    typed(Cumul::HeuresPeriode, 152)(him);
    EXPECT_EQ(paid().first, 152);

    // The week that began on the 30th has its overtime now, and the 12th was an hour longer.
    runMonths(1);
    clocksUntil(31, 61);
    clocks(12, {9, 18})(him);
    EXPECT_EQ(paid(), std::pair(22 * 8 + 7 + 1 - 15.0, 15.0));
}

// Who isn't paid by it types his hours: those that have a premium are on a line of their own. He
// may have been away, so that their total is no more than the contract's.
TEST_F(Shifts, ATypedTotalLeavesOutTheOvertimeOfTheClock)
{
    const auto him = "97";
    const Horaire day{9, 16}, longer{9, 17};
    hireForTheSeason(97, day);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
    })(him);
    for (int jour = 2; jour <= 27; ++jour) {
        if (jour != 11 && JourDeLaSemaine(nov(jour)) >= Lundi)
            clocks(jour, jour >= 16 && jour <= 20 ? longer : day)(him);
    }
    isAbsent(him, "0100", {nov(30), nov(30)}, {});
    constexpr double all = 20 * 7 + 5;
    typed(Cumul::HeuresPeriode, all)(him);
    EXPECT_TRUE(remarksOfAll().contains("dont 5,00 que le bulletin paie à part, avec leur "
                                        "majoration : tapez 140,00"))
        << remarksOfAll().toStdString();
    typed(Cumul::HeuresPeriode, all - 5)(him);
    EXPECT_FALSE(remarksOfAll().contains("paie à part"));
}

void isPaidByTheHour(const QString& matricule)
{
    edited([](SaisieSalarie& saisie) {
        saisie.changeEmbauche(JourDepuisDate(3, 8, 2026));
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
    })(matricule);
}

// A rota: he comes on most Wednesdays, but not at the hours that he had in the week of the 11th.
TEST_F(Shifts, AHolidayThatARotaMayHaveOffIsNamed)
{
    const Horaire morning{6, 14}, evening{14, 22}, night{22, 6};
    for (const auto& [him, ofThatWeek] : {std::pair("70", morning), {"71", night}}) {
        hired(JourDepuisDate(3, 8, 2026))(him);
        isPaidByTheHour(him);
        edited([](SaisieSalarie& saisie) {
            saisie.fiche.FP_Contrat_.Nature =
                codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
        })(him);
        for (const int monday : {2, 9, 16, 23}) {
            for (const int jour : {monday, monday + 1, monday + 2, monday + 3}) {
                if (jour != 11)
                    clocks(jour, monday == 9 ? ofThatWeek : monday == 16 ? evening : morning)(him);
            }
        }
        clocks(30, morning)(him);
        const bool named = remarksOfAll().contains("Le 11/11/2026, férié, lui est payé 8,00 h");
        EXPECT_EQ(named, ofThatWeek == night) << him;
    }
    select("71");
    typed(Cumul::HeuresPeriode, cumul(Cumul::HeuresPeriode) - 8)("71");
    EXPECT_THAT(remarksOfAll().toStdString(),
                AllOf(Not(HasSubstr("férié")), Not(HasSubstr("pointages"))));
}

// The total of the month says whether he worked on other days than those that are clocked. The 7th
// is a Saturday.
TEST_F(Shifts, ATotalOfHoursLeavesRoomForPlannedDaysOrForNone)
{
    const Horaire off, day{9, 16}, evening{14, 24};
    const Semaine office{day, day, day, day, day}, saturdays{off, off, off, off, off, evening};
    const struct {
        const char* name;
        Semaine semaine;
        std::vector<int> clocked;
        double typed;
        int meals;
    } ways[] = {
        {"no hour", office, {}, 0, 0},
        {"no hour of his Saturdays", saturdays, {}, 0, 0},
        {"some of his Saturdays", saturdays, {7, 28}, 20, 2},
        {"other days than his", saturdays, {8, 15, 22}, 30, 3},
        {"two Saturdays beside his week", office, {7, 28}, 147 + 20, 22},
        {"two Saturdays and no other day", office, {7, 28}, 20, 2},
    };
    int numero = 50;
    for (const auto& way : ways) {
        hire(++numero, way.semaine, false);
        const QString him = QString::number(numero);
        isPaidByTheHour(him);
        for (const int jour : way.clocked)
            clocks(jour, evening)(him);
        typed(Cumul::HeuresPeriode, way.typed)(him);
        select(him);
        EXPECT_EQ(counted().repas, way.meals) << way.name;
        ASSERT_TRUE(calculate()) << way.name;
        EXPECT_EQ(value(100), 13 * way.typed) << way.name;
    }
}

// Whoever types his hours knew it at once, or a month later.
TEST_F(Shifts, HoursLearntLateCostTheSameWhoeverTypesTheirTotal)
{
    const Horaire day{9, 16}, shorter{9, 13};
    const struct {
        const char* name;
        double before, after; // the totals of November, as they are known then and by December
        Geste known, learnt;
        double rounding = 0.05;
    } events[] = {
        {"leave", 147, 112, [](const QString&) {},
         [](const QString& him) {
             isAbsent(him, "0200", {nov(16), nov(21)}, {});
         },
         5}, // a day of leave has the price of its payslip
        {"an unpaid day", 147, 140, [](const QString&) {},
         [](const QString& him) {
             isAbsent(him, "0100", {nov(17), nov(17)}, {});
         }},
        {"a shorter day", 147, 144, clocks(17, day), clocks(17, shorter)},
        {"a longer day", 144, 147, clocks(17, shorter), clocks(17, day)},
        {"a day that he missed", 147, 140, clocks(17, day), works(17, 0)},
    };
    int numero = 60;
    std::vector<std::pair<QString, QString>> twins;
    for (const auto& event : events) {
        const QString inTime = QString::number(++numero), late = QString::number(++numero);
        for (const QString& him : {inTime, late}) {
            hire(him.toInt(), {day, day, day, day, day}, false);
            isPaidByTheHour(him);
            event.known(him);
        }
        event.learnt(inTime);
        typed(Cumul::HeuresPeriode, event.after)(inTime);
        typed(Cumul::HeuresPeriode, event.before)(late);
        twins.emplace_back(inTime, late);
    }
    runMonths(1);
    for (std::size_t rang = 0; rang < twins.size(); ++rang) {
        events[rang].learnt(twins[rang].second);
        for (const QString& him : {twins[rang].first, twins[rang].second})
            typed(Cumul::HeuresPeriode, 161)(him);
    }
    runMonths(1);
    const auto paid = [this](const QString& him) {
        select(him);
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), {nov(1), nov(61)});
        return paie.cumul(Cumul::Brut, {nov(1), nov(61)});
    };
    for (std::size_t rang = 0; rang < twins.size(); ++rang)
        EXPECT_NEAR(paid(twins[rang].first), paid(twins[rang].second), events[rang].rounding)
            << events[rang].name;
}

// He comes twice in the month, from the 2nd and from the 16th. What is learnt of the first stay
// once both are paid costs what it would have then, whatever he is paid by since.
TEST_F(Shifts, HoursOfAFormerStayLearntLateHaveItsContract)
{
    const Horaire off, day{8, 16}, shorter{8, 12};
    const auto byTheHour = [](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
    };
    const auto byTheMonth = [](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
        saisie.changeTypeDeSalaire(0);
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2100, Operand::Entered);
    };
    using Contract = std::function<void(SaisieSalarie&)>;
    const struct {
        const char* name;
        Contract first, second; // without a second stay he is paid by the month from December on
        int learnt;             // a day of the stay by the hour
        Horaire before, after;
        bool stays = false; // in December
    } lives[] = {
        {"a day more", byTheHour, byTheHour, 5, off, day},
        {"a day less", byTheHour, byTheHour, 5, day, off},
        {"a day more, by the month since", byTheHour, byTheMonth, 5, off, day, true},
        {"a day less, by the month since", byTheHour, byTheMonth, 5, day, off, true},
        {"a longer day, by the month since", byTheHour, byTheMonth, 5, shorter, day, true},
        {"a day more, by the month before", byTheMonth, byTheHour, 19, off, day},
        {"a day less, by the month before", byTheMonth, byTheHour, 19, day, off},
        {"a day more, in the same stay", byTheHour, {}, 5, off, day, true},
    };
    constexpr int firstDays[] = {2, 16}, lastDays[] = {6, 20};
    std::vector<std::array<QString, 2>> twins;
    int numero = 70;
    for (const auto& life : lives) {
        std::array<QString, 2>& both = twins.emplace_back();
        for (const bool late : {false, true}) {
            const QString him = both[late] = QString::number(++numero);
            hired(nov(2))(him);
            for (int stay = 0; stay < (life.second ? 2 : 1); ++stay) {
                const bool isLast = stay == 1 || !life.second;
                const Contract& contract = stay == 1 ? life.second : life.first;
                edited([&](SaisieSalarie& saisie) {
                    saisie.changeEmbauche(nov(firstDays[stay]));
                    contract(saisie);
                })(him);
                select(him);
                const bool clocked = fiche().FP_Salaire_.Type == TypeSalaire::Horaire;
                for (int jour = firstDays[stay]; clocked && jour <= lastDays[stay]; ++jour) {
                    const Horaire& his = jour != life.learnt ? day
                                         : late              ? life.before
                                                             : life.after;
                    if (his.heures() != 0)
                        clocks(jour, his)(him);
                }
                if (isLast && life.stays)
                    continue;
                leavesOn(nov(lastDays[stay]), "FIN")(him);
                if (!isLast)
                    closesAloneOn(him, nov(lastDays[stay]));
            }
        }
    }
    runMonths(1);
    for (std::size_t rang = 0; rang < std::size(lives); ++rang) {
        const auto& life = lives[rang];
        const QString& him = twins[rang][1];
        for (const QString& each : twins[rang]) {
            if (!life.second)
                edited(byTheMonth)(each);
        }
        if (!life.stays)
            furtherPayslip(true)(him);
        if (life.after.heures() != 0)
            clocks(life.learnt, life.after)(him);
        else
            works(life.learnt, 0)(him);
    }
    runMonths(1);
    const auto paid = [this](const QString& him) {
        select(him);
        const Periode months{nov(1), nov(61)};
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), months);
        double montant = 0;
        for (const int item : {100, 107, 200, 210, 415})
            montant += paie.rubrique(item, int(Element::MontantSalarial), months);
        return montant;
    };
    for (std::size_t rang = 0; rang < std::size(lives); ++rang)
        EXPECT_NEAR(paid(twins[rang][0]), paid(twins[rang][1]), 0.05) << lives[rang].name;
}

// On a fixed term from Thursday to Sunday, he has no month of a mean.
TEST_F(Shifts, WhoCameForSomeDaysIsPaidThoseOfHisClock)
{
    const Horaire day{10, 20};
    constexpr auto him = "70";
    hired(nov(12))(him);
    isPaidByTheHour(him);
    hireDateIs(nov(12))(him);
    for (const int jour : {12, 13, 14, 15})
        clocks(jour, day)(him);
    leavesOn(nov(15), "FIN")(him);
    const auto check = [&](const char* name) {
        EXPECT_EQ(remarksOfAll().toStdString(), "") << name;
        select(him);
        EXPECT_EQ(value(100), 35 * 13) << name;
        EXPECT_EQ(value(200, Element::Nombre), 5) << name;
        EXPECT_EQ(counted().repas, 4) << name;
    };
    check("clocked");
    typed(Cumul::HeuresPeriode, 35)(him);
    check("typed");
}

// The payroll is made before the month's last days, whose clock comes with the next, or once he has
// left. Meanwhile he has the hours of his contract, or those that somebody typed.
TEST_F(Shifts, WeeksThatAreClockedAfterTheirPayslipArePaidWhatTheClockGives)
{
    const Horaire day{9, 16};
    const struct {
        const char* name;
        int late, last;              // the days of November that are clocked a month later
        std::array<double, 2> typed; // 0 for none
        int lateNext = 62;           // from there on those of December
    } ways[] = {
        {"in time", 31, 30, {}},
        {"a week late", 23, 30, {}},
        {"a week late, the others typed", 23, 30, {16 * 7.0}},
        {"a week late, typed as planned", 23, 30, {21 * 7.0}},
        {"the end of a week late, the others typed", 26, 27, {15 * 7.0}},
        {"all late", 2, 30, {}},
        {"each month its last week", 23, 30, {}, 58},
        {"each month its last week, typed", 23, 30, {16 * 7.0, 22 * 7.0}, 58},
        {"each month its last week, the second typed", 23, 30, {0, 14 * 7.0}, 58},
    };
    // Whoever has no planning comes on the same days.
    constexpr int first = 60, sansPlanning = 80;
    const auto forEachOfThem = [&](const auto& visit) {
        for (const int before : {first, sansPlanning}) {
            int numero = before;
            for (const auto& way : ways)
                visit(way, QString::number(++numero));
        }
    };
    const auto clocksDays = [&](const QString& him, int first, int last) {
        for (int jour = first; jour <= last; ++jour) {
            const JourSemaine weekday = JourDeLaSemaine(nov(jour));
            if (weekday != Samedi && weekday != Dimanche &&
                std::ranges::count(std::array{10, 11, 17, 55, 62}, jour) == 0)
                clocks(jour, jour == 24 ? Horaire{9, 19} : jour == 25 ? Horaire{9, 14} : day)(him);
        }
    };
    forEachOfThem([&](const auto& way, const QString& him) {
        hireForTheSeason(him.toInt(), day);
        if (him.toInt() > sansPlanning)
            edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = ""; })(him);
        isAbsent(him, "0100", {nov(10), nov(10)}, {});
        isAbsent(him, "0200", {nov(17), nov(17)}, {});
        clocksDays(him, 2, way.late - 1);
        clocksDays(him, way.last + 1, 30);
        if (way.typed[0] != 0)
            typed(Cumul::HeuresPeriode, way.typed[0])(him);
    });
    runMonths(1);
    forEachOfThem([&](const auto& way, const QString& him) {
        clocksDays(him, way.late, way.last);
        clocksDays(him, 31, way.lateNext - 1);
        if (way.typed[1] != 0)
            typed(Cumul::HeuresPeriode, way.typed[1])(him);
    });
    runMonths(1);
    forEachOfThem([&](const auto& way, const QString& him) { clocksDays(him, way.lateNext, 92); });
    runMonths(1);
    constexpr double ofAnHour = 0.13; // a hundredth
    double whole = 0;
    forEachOfThem([&](const auto& way, const QString& him) {
        const double brut = brutDe(him, {nov(1), nov(120)});
        whole = whole == 0 ? brut : whole;
        EXPECT_NEAR(brut, whole, ofAnHour) << way.name << ", " << him.toStdString();
    });
}

// One has a planning, the other none: both have the hours of their contract until the rest comes.
TEST_F(Shifts, AClockThatEndsBeforeTheMonthDoesntTellThatNobodyCame)
{
    constexpr double ofAnHour = 0.13;
    const Horaire day{9, 16};
    for (const int number : {61, 62}) {
        const QString him = QString::number(number);
        hireForTheSeason(number, day);
        if (number == 62)
            edited([](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = ""; })(him);
        for (const int monday : {2, 9, 16}) {
            for (int jour = monday; jour < monday + 5; ++jour) {
                if (jour != 11)
                    clocks(jour, day)(him);
            }
        }
    }
    runMonths(1);
    EXPECT_NEAR(brutDe("62", {nov(1), nov(30)}), brutDe("61", {nov(1), nov(30)}), ofAnHour);
}

// None has a planning. The last days of each month are clocked after it is closed, and its total
// that was typed by then counts them.
TEST_F(Shifts, WeekendsThatATypedTotalHasCountedArePaidOnce)
{
    constexpr std::array ends{0, 30, 61, 92};
    const Horaire day{9, 16};
    enum Way { InTime, Late, Typed };
    const struct {
        JourSemaine first; // that he comes on, up to Sunday or alone
        bool isAlone;
        double contract;
    } lives[] = {{Samedi, false, 60.67}, {Samedi, true, 30.33}, {Mercredi, true, 30.33}};
    std::map<std::pair<int, int>, QString> people;
    int numero = 60;
    for (int life = 0; life < int(std::size(lives)); ++life) {
        for (const Way way : {InTime, Late, Typed}) {
            hireForTheSeason(++numero, day);
            const QString& him = people[{life, way}] = QString::number(numero);
            edited([&](SaisieSalarie& saisie) {
                saisie.changeEmbauche(nov(2));
                saisie.fiche.FP_GHR_CodePAM = "";
                saisie.valeurs.salaire.HoraireBase =
                    Operand::ofValue(lives[life].contract, Operand::Entered);
            })(him);
        }
    }
    for (std::size_t month = 1; month < ends.size(); ++month) {
        for (const auto& [how, him] : people) {
            const auto& [life, way] = how;
            const auto& [first, isAlone, contract] = lives[life];
            const auto comes = [&](int jour) {
                const JourSemaine weekday = JourDeLaSemaine(nov(jour));
                return jour != 11 && (weekday == first || (!isAlone && weekday == Dimanche));
            };
            constexpr int untold = 7;
            const bool isLast = month + 1 == ends.size();
            const int before = way == InTime || month == 1 ? 0 : untold;
            const int after = way == InTime || isLast ? 0 : untold;
            int days = 0;
            for (int jour = std::max(2, ends[month - 1] + 1 - before); jour <= ends[month];
                 ++jour) {
                if (comes(jour) && jour <= ends[month] - after)
                    clocks(jour, day)(him);
                days += comes(jour) && jour > ends[month - 1];
            }
            if (way == Typed && !isLast)
                typed(Cumul::HeuresPeriode, 7.0 * days)(him);
        }
        runMonths(1);
    }
    const auto paid = [this](const QString& him) {
        select(him);
        HistoriqueDePaie paie;
        const Periode months{nov(1), nov(92)};
        paie.readEarlier(*files().file<F_SAL>(), months);
        return std::pair(paie.cumul(Cumul::Brut, months),
                         paie.rubrique(meals, int(Element::Nombre), months));
    };
    for (const auto& [how, him] : people) {
        const auto [brut, repas] = paid(him);
        const auto [brutInTime, repasInTime] = paid(people[{how.first, InTime}]);
        EXPECT_NEAR(brut, brutInTime, 0.26) << "life " << how.first << ", way " << how.second;
        EXPECT_EQ(repas, repasInTime) << "life " << how.first << ", way " << how.second;
    }
}

// His last payslip was made before his last days were clocked: a further one settles them.
TEST_F(Shifts, TheLastDaysOfASeasonAreSettledByAFurtherPayslip)
{
    const Horaire day{9, 16}, shorter{9, 12};
    const struct {
        const char* him;
        int last;      // of the days that were clocked in time
        Horaire first; // what the clock said then of the 27th
        int late;      // from there on it came later
    } ways[] = {{"60", 27, shorter, 28},
                {"61", 27, day, 27},
                {"62", 26, day, 27},
                {"63", 20, day, 23},
                {"64", 1, day, 2}};
    const auto clocksDays = [&](const QString& him, int first, int last, Horaire ofTheLast) {
        for (int jour = first; jour <= last; ++jour) {
            const JourSemaine weekday = JourDeLaSemaine(nov(jour));
            if (weekday != Samedi && weekday != Dimanche && jour != 11)
                clocks(jour, jour == 27 ? ofTheLast : day)(him);
        }
    };
    for (const auto& way : ways) {
        hireForTheSeason(QString(way.him).toInt(), day);
        leavesOn(nov(27), "FIN")(way.him);
        clocksDays(way.him, 2, way.last, way.first);
    }
    runMonths(1);
    for (const auto& way : ways) {
        if (way.late > 27)
            continue;
        furtherPayslip(true)(way.him);
        clocksDays(way.him, way.late, 27, shorter);
    }
    runMonths(1);
    std::optional<double> whole, eaten;
    for (const auto& way : ways) {
        select(way.him);
        HistoriqueDePaie paie;
        const Periode months{nov(1), nov(61)};
        paie.readEarlier(*files().file<F_SAL>(), months);
        const double salary = paie.rubrique(100, int(Element::MontantSalarial), months);
        whole = whole.value_or(salary);
        EXPECT_NEAR(salary, *whole, 0.13) << way.him;
        const double his = paie.rubrique(meals, int(Element::Nombre), months);
        EXPECT_GT(his, 0) << way.him;
        eaten = eaten.value_or(his);
        EXPECT_EQ(his, *eaten) << way.him;
    }
}

// A delegate or a trainee, by the month or by the hour. All worked two hours longer on the 18th,
// and are paid as one who has worked the whole month.
TEST_F(Shifts, HoursPaidAsWorkCountHoweverTheyAreTold)
{
    const Horaire day{9, 16}, left{9, 14}, away;
    const struct {
        const char* name;
        Periode jours;
        Horaire clocked;
        const char* nature;
        std::optional<double> nombre;
    } ways[] = {
        {"at work", {nov(20), nov(20)}, day, nullptr, {}},
        {"two hours", {nov(20), nov(20)}, left, "0510", 2},
        {"what is missing", {nov(20), nov(20)}, left, "0500", {}},
        {"a day that nobody clocked", {nov(20), nov(20)}, away, "0510", 7},
        {"two days, of which one was begun", {nov(19), nov(20)}, left, "0510", {}},
        {"a week", {nov(23), nov(27)}, away, "0500", {}},
    };
    int numero = 30;
    for (const bool byTheHour : {false, true}) {
        std::array<double, 3> whole{};
        for (const auto& way : ways) {
            const QString him = QString::number(++numero);
            byTheHour ? hireForTheSeason(numero, day)
                      : hire(numero, {day, day, day, day, day}, false);
            for (int jour = 2; jour <= 30; ++jour) {
                const bool isTold = contient(way.jours, nov(jour));
                const Horaire his = jour == 18 ? Horaire{9, 18}
                                    : isTold && nov(jour) != way.jours.debut
                                        ? (way.nature ? away : day)
                                    : isTold ? way.clocked
                                             : day;
                const JourSemaine weekday = JourDeLaSemaine(nov(jour));
                if (weekday != Samedi && weekday != Dimanche && jour != 11 && his != away)
                    clocks(jour, his)(him);
            }
            if (way.nature)
                isAbsent(him, way.nature, way.jours, way.nombre);
            EXPECT_FALSE(remarksOfAll().contains("son planning")) << way.name;
            select(him);
            const std::array paid{value(100), value(107), value(200)};
            if (!way.nature)
                whole = paid;
            EXPECT_GT(paid[2], 0) << way.name;
            EXPECT_EQ(paid, whole) << way.name << (byTheHour ? " by the hour" : "");
        }
    }
    works(20, 0)("37"); // his clock was told nothing, and then the day
    isAbsent("37", "0510", {nov(20), nov(20)}, {});
    calculateAll();
    select("37");
    EXPECT_EQ(value(100), 13 * (21 * 7.0));

    hire(43, {day, day, day, day, day}, false);
    for (int jour = 16; jour <= 20; ++jour)
        clocks(jour, jour == 18 ? Horaire{9, 18} : jour == 20 ? left : day)("43");
    runMonths(1);
    isAbsent("43", "0510", {nov(20), nov(20)}, 2); // learnt late
    calculateAll();
    select("43");
    EXPECT_EQ(value(200, Element::Nombre), 2);
}

// Closed days keep the planning of 39 hours, though he had a contract of 35 by then.
TEST_F(Shifts, HoursOfAContractLearntLateAreNoneThatHeMissed)
{
    const Horaire day{9, 17};
    hire(44, {day, day, day, day, {9, 16}}, false);
    const auto has = [](double heures, double salaire, DayNumber depuis) {
        return edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Affectation_.DateEntree = depuis;
            auto& valeurs = saisie.valeurs.salaire;
            valeurs.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
            valeurs.HoraireBase = Operand::ofValue(heures, Operand::Entered);
        });
    };
    has(169, 2400, fiche().FP_Societe_.DateDEmbauche)("44");
    runMonths(1);
    for (int jour = 16; jour <= 20; ++jour)
        works(jour, jour == 20 ? 3 : 8)("44");
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("4,00 de moins que son planning"));
    has(151.67, 2080, nov(16))("44");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("de moins que son planning")));
}

// An agreement may have put a full time below the legal one (article L3123-9).
TEST_F(Shifts, APartTimerNeverReachesTheFullTimeOfTheCompany)
{
    hire(45, {Horaire{9, 15}, {9, 15}, {9, 15}, {9, 15}}, false);
    edited([](SaisieSalarie& saisie) {
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1500, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(104, Operand::Entered);
        saisie.proposeExercice(saisie.valeurs.salaire.HoraireBase);
    })("45");
    for (int jour = 16; jour <= 19; ++jour)
        works(jour, 8.25)("45");
    const auto fullTimeIs = [](double heures) {
        const auto site = openFile<F_ETA>();
        ASSERT_TRUE(hasRecord(SPREMIERE(site, 1)));
        site->ET_HeureCollectif = Operand::ofValue(heures);
        ASSERT_TRUE(written(SMODIFIER(site)));
    };
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("autant qu'un temps plein")));
    fullTimeIs(138.67);
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("autant qu'un temps plein"));
}

// The 11th costs nobody his pay: who stayed at home, who came for two hours, and whose line works
// on public holidays and stood still. But who worked on the Saturday has only moved his day.
TEST_F(Shifts, SomeHoursOfAPublicHolidayLeaveThePayOfTheOthers)
{
    const Horaire day{9, 16};
    const std::map<int, Geste> ways{{51, [](const QString&) {}},
                                    {52, clocks(11, {9, 11})},
                                    {53, works(11, 0)},
                                    {54, works(11, 0)}};
    for (const auto& [numero, way] : ways) {
        const QString him = QString::number(numero);
        hireForTheSeason(numero, day, numero > 52);
        for (int jour = 2; jour <= 30; ++jour) {
            const JourSemaine weekday = JourDeLaSemaine(nov(jour));
            if (weekday != Samedi && weekday != Dimanche && jour != 11)
                clocks(jour, day)(him);
        }
        way(him);
        if (numero == 54)
            clocks(14, day)(him);
        EXPECT_FALSE(remarksOfAll().contains("de moins que son planning"));
        select(him);
        EXPECT_EQ(cumul(Cumul::HeuresPeriode), 21 * 7) << numero;
    }
}

// Article L3123-33: the hours of his contract are a mean that no month has.
TEST_F(Shifts, WhoAlternatesWeeksWithAndWithoutWorkIsPaidAsASeasonalWorker)
{
    const Geste alternates = edited([](SaisieSalarie& saisie) {
        constexpr Byte intermittent = 2;
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDI");
        saisie.fiche.FP_Contrat_.DateFint = 0;
        changeExerciceDuTravail(saisie.fiche, intermittent);
    });
    for (const int numero : {95, 96, 97})
        hireForTheSeason(numero, {9, 16});
    for (const char* matricule : {"96", "97"})
        alternates(matricule);
    EXPECT_THAT(remarksOfAll().toStdString(),
                HasSubstr("« Travail intermittent », payé à l'heure : personne n'a tapé"));
    const auto paid = [&](const char* matricule) {
        select(matricule);
        return std::pair(cumul(Cumul::HeuresPeriode), value(200, Element::Nombre));
    };
    for (const int monday : {2, 9, 16, 23, 30}) {
        for (const char* matricule : {"95", "96"})
            clocks(monday, {8, 18})(matricule);
    }
    typed(Cumul::HeuresPeriode, 0)("97"); // a month without work
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("personne n'a tapé")));
    EXPECT_EQ(paid("97").first, 0);
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_EQ(paid("96"), paid("95"));
    EXPECT_NE(paid("96").first, 151.67);
}

// Christmas is a Friday, and the 1st of May 2027 a Saturday. Whoever works on holidays, has such a
// day off and comes on a day off of the same week may have moved his day; but nobody works the
// hours of the 1st of May on another one (articles L3133-2 and L3133-4).
TEST_F(Shifts, AHolidayMayBeMovedButTheFirstOfMay)
{
    const Horaire off, day{9, 16};
    const QString planned = "55", told = "56"; // by his planning, or by a 0
    for (const QString& him : {planned, told}) {
        hire(him.toInt(), {off, day, day, day, day, day}, him == told);
        edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 8, 2026)); })(
            him);
    }
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    PARFOR_PrepareCleGHRPSEM(*modeles, told.toInt());
    ASSERT_TRUE(found(SCHERCHER(modeles, 1)));
    modeles->GS_.P_.Jour_Ferme = ChomesAUneDate; // as a new one has it
    ASSERT_TRUE(written(SMODIFIER(modeles)));
    const auto beyond = [this](const QString& him, int holiday, int dayOff) {
        clocks(dayOff, {9, 16})(him);
        if (him == "56")
            works(holiday, 0)(him);
        calculateAll();
        select(him);
        return value(107, Element::Nombre);
    };
    const auto moved = [this] { return remarksOfAll().contains("a donc changé de jour"); };
    runMonths(1);
    EXPECT_EQ(beyond(planned, 55, 51), 7);
    EXPECT_FALSE(moved());
    EXPECT_EQ(beyond(told, 55, 51), 0);
    EXPECT_TRUE(moved());
    select(told);
    const int his = fiche().SA_No_Salarie;
    ASSERT_TRUE(GHRCAL_MarqueJour(openFile<F_GHRCAL>(), his, nov(55), JourFerme));
    EXPECT_FALSE(moved());
    select(told);
    EXPECT_EQ(value(107, Element::Nombre), 7);
    runMonths(5);
    EXPECT_EQ(beyond(planned, 182, 183), 7);
    EXPECT_EQ(beyond(told, 182, 183), 7);
    EXPECT_FALSE(moved());
}

// His clock has 20 days of 7 hours, and 0 on the 11th, on which he is paid all the same.
TEST_F(Shifts, TypedHoursThatLackSomeOfTheClockAreNamed)
{
    const Horaire day{9, 16};
    const QString him = "57";
    hire(57, {day, day, day, day, day}, true);
    edited([](SaisieSalarie& saisie) {
        saisie.changeEmbauche(JourDepuisDate(1, 6, 2026));
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
    })(him);
    for (int jour = 2; jour <= 30; ++jour) {
        const JourSemaine weekday = JourDeLaSemaine(nov(jour));
        if (weekday != Samedi && weekday != Dimanche)
            jour == 11 ? works(jour, 0)(him) : clocks(jour, day)(him);
    }
    const auto named = [&](double hours) {
        typed(Cumul::HeuresPeriode, hours)(him);
        const QString said = remarksOfAll();
        return std::pair(said.contains("celles des jours fériés"),
                         said.contains("ses pointages en donnent 147,00"));
    };
    EXPECT_EQ(named(140), std::pair(true, false));
    EXPECT_EQ(named(145), std::pair(false, true));
    EXPECT_EQ(named(147), std::pair(false, false));
}

// His planning has the Monday, and he came on the Saturday: his rota has another week.
TEST_F(Shifts, APlannedDayWithoutAClockIsNamedBesideADayOff)
{
    const Horaire day{9, 16};
    const QString him = "58";
    hire(58, {day, day, day, day, day}, false);
    hasHisPlanning(him);
    for (int jour = 2; jour <= 30; ++jour) {
        const JourSemaine weekday = JourDeLaSemaine(nov(jour));
        if (weekday != Dimanche && jour != 11 && (weekday == Samedi ? jour == 21 : jour != 16))
            clocks(jour, day)(him);
    }
    const auto named = [this] { return remarksOfAll().contains("sans pointage"); };
    EXPECT_TRUE(named());
    select(him);
    EXPECT_EQ(value(200, Element::Nombre), 7);
    works(16, 0)(him);
    EXPECT_FALSE(named());
    select(him);
    EXPECT_EQ(value(200, Element::Nombre), 0);
}

// He stopped coming after the 13th, and was paid the hours of his contract. He is owed 9 days and
// the holiday, of which 5 hours were paid as overtime.
TEST_F(Shifts, HoursPaidToASeasonalWorkerWhoHadLeftAreTakenBack)
{
    hireForTheSeason(98, {9, 16});
    for (const int jour : {2, 3, 4, 5, 6, 9, 10, 12, 13})
        clocks(jour, {9, 17})("98");
    runMonths(1);
    leavesOn(nov(13))("98");
    furtherPayslip(true)("98");
    EXPECT_FALSE(remarksOfAll().contains("en dehors de son contrat"));
    select("98");
    EXPECT_EQ(cumul(Cumul::HeuresPeriode), -77.67);
    EXPECT_EQ(value(100), -1009.71);
}

// He left on the 28th, a Saturday, and was paid to the end.
TEST_F(Shifts, PremiumsPaidBeyondADepartureAreTakenBack)
{
    constexpr auto him = "97";
    const Horaire off, late{15, 23};
    hire(97, {late, late, late, late, off, off, late}, false);
    runMonths(1);
    leavesOn(nov(28))(him);
    furtherPayslip(true)(him);
    remarksOfAll();
    select(him);
    EXPECT_EQ(value(306, Element::Nombre), -8);
    EXPECT_EQ(value(308, Element::Nombre), -4);
    // What is typed is kept, now or once another month is closed.
    for (int month = 0; month < 2; ++month) {
        typed(Cumul::HeuresPeriode, -14)(him);
        typed(Cumul::CongesAcquis, -0.17)(him);
        EXPECT_FALSE(remarksOfAll().contains("est négatif dans « Variables du mois »")) << month;
        typed(Cumul::HeuresPeriode, 0)(him);
        typed(Cumul::CongesAcquis, 0)(him);
        runMonths(1);
    }
}

// Articles R323-8, R433-6 and R436-1 of the social security code: as if he had worked, with a
// twelfth of what is for a year.
TEST_F(Shifts, AMonthWithAnAbsenceCountsItsSundaysNightsAndMealsForTheAllowances)
{
    constexpr auto him = "98", colleague = "99";
    constexpr double ofTheYear = 900;
    const Horaire off, late{15, 23};
    for (const char* who : {him, colleague}) {
        hire(QString(who).toInt(), {late, late, late, off, off, late, late}, false);
        typed(604, Element::Base, 4)(who);
        typed(310, Element::MontantSalarial, ofTheYear)(who);
    }
    isAbsent(him, "0110", {nov(16), nov(22)}, std::nullopt);
    runMonths(1);
    const auto december = [](int jour) { return nov(30 + jour); };
    std::vector<double> restored, ofTheMonth, allowances, afterAnAccident;
    for (const char* who : {him, colleague}) {
        isAbsent(who, "0110", {december(14), december(27)}, std::nullopt);
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie maladie(dossier);
        maladie.propose();
        maladie.compute(true);
        restored.push_back(maladie.image.FM_.AM_.back().SalBrutRetabli);
        AttestationAccident accident(dossier);
        accident.corrige({.dernierJour = december(13)});
        accident.proposeReference();
        accident.compute(true);
        const auto& zones = accident.image.AAT_;
        ofTheMonth.push_back(accident.paie() + zones.AAT_TabSalRef_[0].IndPrGrat +
                             zones.AAT_TabSalRef_[0].AvPourb + zones.AAT_TabPerRefNAcc_[0].MtBrut);
        ContexteEvaluation contexte(dossier);
        const auto estimated = [&](CauseDArret cause) {
            return indemnitesJournalieres(contexte, cause, december(14),
                                          {december(17), december(26)})
                .value_or(0);
        };
        allowances.push_back(estimated(CauseDArret::Maladie));
        afterAnAccident.push_back(estimated(CauseDArret::AccidentDuTravail));
    }
    constexpr double roundings = 0.05; // of the price of an hour
    EXPECT_GT(restored[1], 2400 + 8 * 4 * 15);
    EXPECT_NEAR(restored[0], restored[1], roundings);
    EXPECT_NEAR(ofTheMonth[0], ofTheMonth[1], roundings);
    EXPECT_GT(allowances[0], 0);
    EXPECT_NEAR(allowances[0], allowances[1], roundings);
    for (const double tenDays : afterAnAccident)
        EXPECT_NEAR(tenDays, 10 * 0.6 * (ofTheMonth[1] + ofTheYear / 12) / 30.42, roundings);
}

// Article L3133-6, where the other holidays have half of it. In May 2026 there are four of them.
TEST(FirstOfMay, IsPaidDoubleWhateverTheOthersAre)
{
    const RecordedInteraction user;
    MonthCompany company(2026, 5);
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    constantIs("FER_COMPTE", 1);
    constantIs("TX_FERIE", 50);
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    ASSERT_TRUE(hasRecord(SPREMIERE(modeles, 1)));
    modeles->GS_.P_.Jour_Ferie = Travailles;
    ASSERT_TRUE(written(SMODIFIER(modeles)));
    company.hirePaid("1", 1516.70);
    ASSERT_TRUE(company.calculate());
    EXPECT_EQ(company.value(307), 10 * 7 * (1 + 3 * 0.5));
}

// It is as much again as the pay of that work, of which two hours are overtime: on time or a month
// later, and whatever the other holidays have.
TEST(FirstOfMay, PaysItsOvertimeTwice)
{
    const RecordedInteraction user;
    const struct {
        bool areCounted;
        double percent;
    } others[] = {{false, 100}, {false, 0}, {true, 0}, {true, 50}, {true, 100}};
    for (const auto& [areCounted, percent] : others) {
        const auto which = testing::Message() << areCounted << " at " << percent;
        MonthCompany company(2026, 5);
        ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
        constantIs("FER_COMPTE", areCounted);
        constantIs("TX_FERIE", percent);
        const Geste works = clocked({{JourDepuisDate(1, 5, 2026), 9 * 60, 18 * 60}});
        for (const char* him : {"1", "2"}) {
            company.hirePaid(him, 1516.70);
            hireDateIs(JourDepuisDate(1, 9, 2025))(him);
        }
        works("1");
        company.calculateAll();
        company.select("1");
        EXPECT_NEAR(company.value(307), 10 * (7 + 2 * 1.25), 0.05) << which;
        company.runMonths(1);
        works("2");
        company.calculateAll();
        company.select("2");
        EXPECT_NEAR(company.value(307), 10 * (7 + 2 * 1.25), 0.05) << which;
    }
}

// Article L3132-27, where the others have half of it. In November he works four, and a holiday.
TEST_F(Shifts, ASundayThatTheTownGrantsIsPaidDouble)
{
    const Horaire off, day{9, 16};
    const auto calendriers = openFile<F_GHRCAL>();
    ASSERT_TRUE(GHRCAL_MarqueJour(calendriers, 0, nov(15), JourOuvre));
    hire(90, {off, off, off, off, off, off, day}, true);
    const auto paidAt = [this](double percent) {
        give("TX_DIMANCH", percent);
        EXPECT_TRUE(calculate());
        return value(306, Element::Nombre);
    };
    EXPECT_EQ(paidAt(50), 7 * (3 + 2));
    EXPECT_EQ(paidAt(0), 7);
    EXPECT_DOUBLE_EQ(value(306), 7 * value(306, Element::Base));
    EXPECT_EQ(paidAt(100), 7 * 4);
    EXPECT_EQ(paidAt(120), 7 * 4);
    ASSERT_TRUE(GHRCAL_MarqueJour(calendriers, 0, nov(15), JourFerie));
    EXPECT_EQ(paidAt(50), 7 * 4);
    // A company may be open on all of them.
    for (const F_GHRCAL& row : records(calendriers, 1)) {
        if (row.CL_PeriodeFin == DateSansFin && row.CL_TypeJour == Dimanche + 1) {
            calendriers->CL_Critere_.EtatJour = JourOuvre;
            ASSERT_TRUE(written(SMODIFIER(calendriers)));
            break;
        }
    }
    EXPECT_EQ(paidAt(50), 7 * 4);
}

TEST_F(Shifts, OvertimeThatIsGivenBackAsRestIsNamedUntilItsPayIsTyped)
{
    const Horaire day{9, 16};
    hire(90, {day, day, day, day, day}, true);
    clocks(17, {9, 18})("90");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("L3121-33")));
    typed(Cumul::ReposAcquis, 2.5)("90");
    const auto items = openFile<F_RUB>(); // an older plan has no such item
    PrepareCleRubrique(*items, 195);
    ASSERT_TRUE(found(SCHERCHER(items, 2)) && written(SDETRUIRE(items)));
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("lui rend 2,50 h en repos"));
    typed(200, Element::Nombre, 0)("90");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("L3121-33")));
}

// The number of the line may be typed before the calculation has counted his hours, and before
// these are told.
TEST_F(Shifts, OvertimeTypedOnItsLineIsItsWholeNumberWheneverItIsTyped)
{
    const Horaire day{9, 16}, off;
    const Geste clocksFiveMore = clocks(17, {9, 21});
    for (const double paid : {0.0, 2.0}) {
        const Geste types = typed(200, Element::Nombre, paid);
        const std::vector<Geste> orders[] = {{clocksFiveMore, types}, {types, clocksFiveMore}};
        for (int order = 0; order < 3; ++order) {
            const int numero = 91 + order + (paid == 0 ? 0 : 3);
            const QString him = QString::number(numero);
            hire(numero, {day, day, day, day, day, off, off}, true);
            if (order == 2) { // once it is calculated
                clocksFiveMore(him);
                calculateAll();
                types(him);
            } else {
                for (const Geste& geste : orders[order])
                    geste(him);
            }
        }
    }
    for (int run = 0; run < 2; ++run) {
        EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("en a d'autres")));
        for (int numero = 91; numero < 97; ++numero) {
            select(QString::number(numero));
            EXPECT_EQ(value(200, Element::Nombre), numero < 94 ? 0 : 2) << numero << " in " << run;
        }
    }
    runMonths(1);
    calculateAll();
    for (int numero = 91; numero < 97; ++numero) {
        select(QString::number(numero));
        EXPECT_EQ(value(200), 0) << numero;
    }
}

// Early posts have one hour of it. The last night of the month ends in the next one.
TEST_F(Shifts, AMealMayBeForPostsOfTheNightAlone)
{
    const Horaire off, early{5, 13}, night{21, 5};
    hire(90, {night, early, early, early, early, off, off}, true);
    EXPECT_EQ(constant("PAN_NOMBRE"), 21);
    give("PAN_NUIT", 3);
    hire(91, {night, early, early, early, early, off, off}, true);
    EXPECT_EQ(constant("PAN_NOMBRE"), 5);
    isAbsent("91", "0510", {nov(9), nov(9)}, {}); // a wedding
    select("91");
    EXPECT_EQ(constant("PAN_NOMBRE"), 4);
    hire(92, {early, early, early, early, early, off, off}, true);
    EXPECT_EQ(constant("PAN_NOMBRE"), 0);
    runMonths(1);
    isAbsent("91", "0100", {nov(16), nov(16)}, {});
    isAbsent("92", "0100", {nov(16), nov(16)}, {});
    select("91");
    EXPECT_EQ(constant("PAN_NOMBRE"), 4 - 1);
    select("92");
    EXPECT_EQ(constant("PAN_NOMBRE"), 0);
}

TEST_F(Shifts, WhatIsTypedWinsAndNothingIsCountedUntilItIsAsked)
{
    const Horaire off, night{20, 8};
    hire(60, {night, off, off, night, off, night, night}, true);
    enter(306, Element::Nombre, 5);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(306, Element::Nombre), 5);
    EXPECT_GT(value(308), 0);
    for (const char* code : {"DIM_COMPTE", "FER_COMPTE", "NUI_COMPTE", "TIT_COMPTE"})
        give(code, 0);
    hire(61, {night, off, off, night, off, night, night}, true);
    ASSERT_TRUE(calculate());
    for (const int line : {306, 307, 308, 8650})
        EXPECT_EQ(value(line), 0) << line;
    // Nor is the month before put right.
    runMonths(1);
    for (const char* code : {"DIM_COMPTE", "FER_COMPTE", "NUI_COMPTE", "TIT_COMPTE"})
        give(code, 1);
    select("61");
    const Compte december = counted();
    clocks(17, {20, 8})("61");
    select("61");
    EXPECT_EQ(counted(), december);
}

// Article D1226-1: a part of all that he would have had. In November he misses 28 hours of Sundays
// and 20 of the early morning, one of them on the holiday that he has off.
TEST_F(Shifts, TheSalaryThatTheLawKeepsHasTheirPremiums)
{
    const Horaire off, early{5, 12};
    hire(80, {off, off, early, early, early, early, early}, false);
    edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 9, 2024)); })("80");
    isAbsent("80", "0120", {nov(2), nov(30)}, std::nullopt);
    const auto due = [this] {
        static const QRegularExpression amount("demande ([^à]+) à l'employeur");
        QString text = amount.match(remarksOfAll()).captured(1);
        text.remove(QRegularExpression("[^\\d,]"));
        return text.replace(',', '.').toDouble();
    };
    const double withThem = due();
    // Whose payslip has no line for his Sundays never has their premium.
    enterPayslip("80", [](BulletinEnSaisie& b) { b.removeRubrique(itemOf(306)); });
    const double withoutSundays = due();
    EXPECT_NEAR(withThem - withoutSundays, 0.9 * 2400 / 151.67 * 28, 0.15);
    for (const char* code : {"DIM_COMPTE", "FER_COMPTE", "NUI_COMPTE"})
        give(code, 0);
    EXPECT_NEAR(withoutSundays - due(), 0.9 * 2400 / 151.67 * 20 * 0.25, 0.15);
}

// To the tenth of his leave (articles L3141-5 and L3141-24), in time or late, by the month or by
// the hour, and though he may turn out to have worked.
TEST_F(Shifts, AStoppageCountsTheirPremiumsAsWorkDoes)
{
    const Horaire off, night{21, 4};
    const Periode aWhile{nov(9), nov(37)}, both{nov(1), nov(61)}, twoWeeks{nov(9), nov(20)};
    constexpr double hoursOfTwoWeeks = 56;
    const struct {
        const char* nature;
        Periode away;
        double part;
        bool isKept = false; // his salary
    } cases[] = {{"0120", aWhile, 1}, {"0120", aWhile, 1, true}, {"0130", aWhile, 1},
                 {"0170", aWhile, 1}, {"0120", both, 1},         {"0110", both, 0.8}};
    const auto forEach = [&](const auto& tell) {
        for (const int atWork : {60, 80}) {
            int numero = atWork + 1;
            for (const auto& c : cases) {
                for (const bool isLate : {false, true})
                    tell(c, isLate, QString::number(++numero), QString::number(atWork));
            }
        }
    };
    const QStringList cameBack{"61", "81"};
    for (int numero = 60; numero < 100; ++numero) {
        if (numero % 20 >= 14)
            continue;
        hire(numero, {night, off, night, night, off, night, night}, true);
        if (numero >= 80)
            edited([](SaisieSalarie& saisie) {
                saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(16, Operand::Entered);
            })(QString::number(numero));
    }
    const auto isTold = [&](bool late) {
        for (const QString& matricule : cameBack)
            isAbsent(matricule, "0120", twoWeeks, late ? -hoursOfTwoWeeks : hoursOfTwoWeeks);
        forEach([&](const auto& c, bool isLate, const QString& matricule, const QString&) {
            if (isLate != late)
                return;
            isAbsent(matricule, c.nature, c.away, std::nullopt);
            if (c.isKept)
                enterPayslip(matricule, [](BulletinEnSaisie& b) {
                    for (const int item : {420, 430, 8200})
                        EXPECT_TRUE(b.addRubrique(itemOf(item)));
                });
        });
    };
    isTold(false);
    runMonths(1);
    isTold(true);
    runMonths(1);
    const auto ofHisLeave = [this](const QString& matricule) {
        return totalsOf(matricule, Cumul::BrutConges).Annee.get();
    };
    constexpr double rounding = 1; // an hour has a price in whole cents on their lines
    EXPECT_GT(ofHisLeave("60"), 2 * 2400 + 500);
    for (const QString& matricule : cameBack)
        EXPECT_NEAR(ofHisLeave(matricule), ofHisLeave(matricule == "61" ? "60" : "80"), rounding);
    forEach([&](const auto& c, bool isLate, const QString& matricule, const QString& atWork) {
        EXPECT_NEAR(ofHisLeave(matricule), c.part * ofHisLeave(atWork), rounding)
            << c.nature << (isLate ? " late, " : " in time, ") << matricule.toStdString();
    });
}

// A stoppage that was shorter gives their part back with the salary, which the bonus follows.
TEST_F(Shifts, AMonthlyBonusIsAsMuchWheneverAStoppageIsCorrected)
{
    constexpr int bonus = 300;
    const Horaire off, night{21, 28};
    double paid[2] = {};
    for (const int who : {81, 82}) {
        const QString matricule = QString::number(who);
        hire(who, {night, night, night, night, off, off, night}, false);
        edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 9, 2024)); })(
            matricule);
        enterPayslip(matricule, [](BulletinEnSaisie& b) {
            for (const int item : {420, 435, 8210})
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
        });
        typed(bonus, Element::Base, 700)(matricule);
        isAbsent(matricule, "0120", {nov(16), nov(who == 81 ? 20 : 27)}, std::nullopt);
    }
    for (int month = 0; month < 2; ++month) {
        if (month == 1) {
            runMonths(1);
            isAbsent("82", "0120", {nov(21), nov(27)}, -35);
        }
        calculateAll();
        for (const int who : {81, 82}) {
            select(QString::number(who));
            paid[who - 81] += value(bonus);
        }
    }
    EXPECT_LT(paid[0], 1400);
    EXPECT_NEAR(paid[1], paid[0], 0.05);
}

// His hours of November are corrected while he has no payslip, or once he has one again.
TEST_F(Shifts, WhatIsToldBetweenTwoStaysIsSettledByTheSecond)
{
    const Horaire off, day{9, 16};
    const std::array people{"81", "82", "83"};
    for (const char* who : people) {
        hire(QString(who).toInt(), {day, day, day, day, day, off, off}, false);
        leavesOn(nov(13), "FIN")(who);
    }
    runMonths(1);
    const Geste isBack = hireDateIs(nov(38));
    clocks(10, {9, 19})("81");
    for (const char* who : people)
        isBack(who);
    clocks(10, {9, 19})("82");
    calculateAll();
    std::vector<double> gross;
    for (const char* who : people) {
        select(who);
        gross.push_back(cumul(Cumul::Brut));
    }
    EXPECT_NEAR(gross[0], gross[1], 0.02);
    EXPECT_GT(gross[0], gross[2] + 10);
}

// A departure that is learnt late takes back the baskets of the nights after it, and no other.
TEST_F(Shifts, BasketsOfNightsBeforeADepartureStay)
{
    constexpr int baskets = 8130;
    const Horaire off, day{9, 16}, night{21, 28};
    give("PAN_NUIT", 3);
    double given[2] = {};
    for (const int who : {81, 82})
        hire(who, {night, day, day, day, day, off, off}, false);
    leavesOn(nov(10))("81");
    calculateAll();
    for (const int who : {81, 82}) {
        select(QString::number(who));
        given[who - 81] += value(baskets, Element::Nombre);
    }
    runMonths(1);
    leavesOn(nov(10))("82");
    furtherPayslip(true)("82");
    calculateAll();
    select("82");
    given[1] += value(baskets, Element::Nombre);
    EXPECT_GT(given[0], 0);
    EXPECT_EQ(given[1], given[0]);
}

// One that is learnt late takes vouchers back, from as many payslips as it needs.
TEST_F(Shifts, VouchersOfDaysOfAbsenceAreTakenBackOnceHeHasSome)
{
    constexpr int vouchers = 8650;
    const Horaire off, day{9, 16};
    const Periode away{nov(11), nov(61)}; // until the end of the year
    double given[2] = {};
    for (const int who : {81, 82}) {
        hire(who, {day, day, day, day, day, off, off}, false);
        enterPayslip(QString::number(who),
                     [](BulletinEnSaisie& b) { EXPECT_TRUE(b.addRubrique(itemOf(vouchers))); });
    }
    isAbsent("81", "0110", away, std::nullopt);
    for (int month = 0; month < 3; ++month) {
        calculateAll();
        for (const int who : {81, 82}) {
            select(QString::number(who));
            EXPECT_GE(value(vouchers, Element::Nombre), 0);
            given[who - 81] += value(vouchers, Element::Nombre);
        }
        runMonths(1);
        if (month == 0)
            isAbsent("82", "0110", away, std::nullopt);
    }
    EXPECT_GT(given[0], 0);
    EXPECT_EQ(given[1], given[0]);
}

// An absence that he makes up for on the Saturday of its week is no loss, whenever it is learnt
// (article D241-7).
TEST_F(Shifts, HoursMadeUpKeepTheReductionWhicheverMonthPaysThem)
{
    constexpr int reduction = 7600;
    const Horaire off, day{9, 16};
    double reduced[3] = {};
    for (const int who : {81, 82, 83}) {
        hire(who, {day, day, day, day, day, off, off}, false);
        isAbsent(QString::number(who), "0100", {nov(17), nov(17)}, std::nullopt);
    }
    const auto pay = [&] {
        calculateAll();
        for (const int who : {81, 82, 83}) {
            select(QString::number(who));
            reduced[who - 81] += value(reduction, Element::MontantPatronal);
        }
    };
    clocks(21, {9, 14})("81");
    pay();
    runMonths(1);
    clocks(21, {9, 14})("82");
    pay();
    EXPECT_NEAR(reduced[1], reduced[0], 0.5);
    EXPECT_GT(std::abs(reduced[0] - reduced[2]), 5);
}

// They are kept with it, and have their own lines on the nights that he worked after all.
TEST_F(Shifts, PremiumsThatWereKeptGoBackWithTheSalary)
{
    const Horaire off, night{21, 28};
    double kept[2] = {};
    for (const int who : {81, 82}) {
        hire(who, {night, night, night, night, off, off, night}, false);
        enterPayslip(QString::number(who), [](BulletinEnSaisie& b) {
            for (const int item : {420, 430, 8200})
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
        });
        isAbsent(QString::number(who), "0110", {nov(16), nov(who == 81 ? 20 : 27)}, std::nullopt);
    }
    const auto pay = [&] {
        calculateAll();
        for (const int who : {81, 82}) {
            select(QString::number(who));
            kept[who - 81] += value(420);
        }
    };
    pay();
    runMonths(1);
    isAbsent("82", "0110", {nov(21), nov(27)}, -35);
    pay();
    EXPECT_GT(kept[0], 0);
    EXPECT_NEAR(kept[1], kept[0], 0.05);
}

// With them, it may be more than the whole salary that the month before kept.
TEST_F(Shifts, AWholeSalaryIsNotAskedForWhereTheLawKeepsMore)
{
    const Horaire off, early{5, 12};
    hire(80, {off, off, early, early, early, early, early}, false);
    edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 9, 2024)); })("80");
    isAbsent("80", "0120", {nov(16), nov(30)}, std::nullopt);
    enterPayslip("80", [](BulletinEnSaisie& b) { EXPECT_TRUE(b.addRubrique(itemOf(420))); });
    runMonths(1);
    isAbsent("80", "0120", {nov(31), nov(43)}, std::nullopt);
    const QString said = remarksOfAll();
    EXPECT_TRUE(said.contains("la loi (article D1226-1) demande")) << said.toStdString();
    EXPECT_FALSE(said.contains("était payé le mois dernier")) << said.toStdString();
}

// A call-out that was learnt late: its further payslip pays it, and is the last.
TEST_F(Shifts, LateHoursOfWhoLeftArePaidOnce)
{
    constexpr auto him = "84";
    const Horaire off, day{9, 16};
    hire(84, {day, day, day, day, day, off, off}, false);
    leavesOn(nov(27))(him);
    runMonths(1);
    clocks(25, {{9, 16}, {19, 22}})(him);
    furtherPayslip(true)(him);
    calculateAll();
    select(him);
    EXPECT_GT(cumul(Cumul::Brut), 40);
    runMonths(1);
    select(him);
    EXPECT_EQ(fiche().FP_EtatPaieComplementaire, EtatComplementaire::Aucun);
}

// He leaves on a Monday, the last day of a month, and joined a night team in it: whoever learns
// that two months later pays him its nights, the last one too.
TEST_F(Shifts, NightsOfALastMonthArePaidWheneverHisTeamIsLearnt)
{
    const Horaire off, day{9, 16}, night{21, 4};
    hire(81, {day, day, day, day, day, off, off}, false);
    hire(82, {night, night, night, night, night, off, off}, false);
    const QString inTime = "83", late = "84";
    for (const QString& him : {inTime, late}) {
        hirePaid(him, 2400);
        follows(81, 0)(him);
        hireDateIs(JourDepuisDate(1, 8, 2020))(him);
        leavesOn(nov(30), "RET")(him);
    }
    follows(82, nov(16))(inTime);
    std::map<QString, double> nights;
    for (int month = 0; month < 3; ++month) {
        if (month == 2) {
            follows(82, nov(16))(late);
            const QString says = gardeSesJoursPayes(fiche(), nov(16));
            EXPECT_TRUE(says.contains("Un bulletin complémentaire suivra")) << says.toStdString();
            furtherPayslip(true)(late);
            select(late);
            EXPECT_TRUE(gardeSesJoursPayes(fiche(), nov(16)).contains("le bulletin suivant"));
        }
        calculateAll();
        for (const QString& him : {inTime, late}) {
            select(him);
            nights[him] += stateOf(him) == EtatPaie::Parti ? 0 : value(308, Element::Nombre);
        }
        runMonths(1);
    }
    EXPECT_EQ(nights[inTime], 77);
    EXPECT_EQ(nights[late], 77);
}

// The car that he gives back is a part of his pay; one that he keeps stays a benefit. A tenth of
// both ends in half a cent, and is paid once.
TEST_F(Shifts, ANoticeThatIsNotWorkedHasItsBenefitsInKind)
{
    constexpr auto him = "85";
    constexpr int car = 600, notice = 530, itsLeave = 525;
    const Horaire off, day{9, 16};
    hire(85, {day, day, day, day, day, off, off}, false);
    leavesOn(nov(15), "LIC")(him);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_TypeReaEtPaiementPreavis = Byte(Preavis::NonEffectuePaye);
        saisie.fiche.FP_DateFinTypeDePreavis = nov(61);
    })(him);
    const auto paid = [&](int item) {
        calculateAll();
        select(him);
        return value(item);
    };
    const double without = paid(notice);
    typed(car, Element::Base, 110)(him);
    EXPECT_NEAR(paid(notice) - without, 110 * 1.5, 0.01);
    typed(car, Element::MontantSalarial, 110 * 2)(him);
    EXPECT_NEAR(paid(notice), without, 0.01);

    typed(notice, Element::MontantSalarial, 3507.15)(him);
    EXPECT_EQ(paid(itsLeave), 350.72);
    runMonths(1);
    furtherPayslip(true)(him);
    EXPECT_EQ(paid(itsLeave), 0);
}

// Article L1234-5: so has a notice that he doesn't work. From 15 November to 13 December he would
// have had 35 hours of Sundays and 21 of the early morning.
TEST_F(Shifts, ANoticeThatIsNotWorkedHasTheirPremiums)
{
    const Horaire off, early{5, 12};
    hire(81, {off, off, early, early, early, early, early}, false);
    leavesOn(nov(14))("81");
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_TypeReaEtPaiementPreavis = Byte(Preavis::NonEffectuePaye);
        saisie.fiche.FP_DateFinTypeDePreavis = nov(43);
    })("81");
    const auto due = [this] {
        calculateAll();
        select("81");
        ContexteEvaluation contexte(owner());
        EXPECT_GT(value(530), 0);
        EXPECT_EQ(value(530), indemniteDePreavis(contexte));
        return value(530);
    };
    const double withThem = due();
    for (const char* code : {"DIM_COMPTE", "FER_COMPTE", "NUI_COMPTE"})
        give(code, 0);
    EXPECT_NEAR(withThem - due(), 2400 / 151.67 * (35 + 21 * 0.25), 0.05);
}

// Of the 36th to the 39th hour of a week, of the next four, and of the others. A contract has those
// of its week, which its salary pays.
TEST_F(Shifts, OvertimeHasThePremiumsOfItsTrade)
{
    const Horaire day{9, 16};
    const struct {
        const char* trade;
        double until, first, next;
        double contracts[4]; // the average of those of 39, 43, 45 and 48 hours
    } trades[] = {
        {"any", 35, 110, 125, {125, 125, 130, 134.62}},
        {"hotels and restaurants", 39, 110, 120, {110, 115, 122, 128.46}},
    };
    int numero = 70;
    for (const auto& trade : trades) {
        give("HS_A_10", trade.until);
        give("TX_HS10", trade.first);
        give("TX_HS25", trade.next);
        const double weeks[] = {39, 43, 45, 48};
        for (int rank = 0; rank < 4; ++rank) {
            hire(++numero, {day, day, day, day, day}, false);
            enterCumul(Cumul::HoraireContrat, std::round(weeks[rank] * 52 / 12 * 100) / 100);
            ASSERT_TRUE(calculate());
            EXPECT_NEAR(value(105, Element::TauxSalarial), trade.contracts[rank], 0.005)
                << trade.trade << ' ' << weeks[rank];
        }
        for (const auto& [contract, due] :
             {std::pair(151.67, std::array<double, 3>{trade.until - 35, 43 - trade.until, 1}),
              std::pair(169.0, std::array<double, 3>{0, 4, 1}),
              std::pair(186.33, std::array<double, 3>{0, 0, 1})}) {
            hire(++numero, {day, day, day, day, day}, false);
            enterCumul(Cumul::HoraireContrat, contract);
            save();
            onTime(QString::number(numero), [](ContexteEvaluation& contexte) {
                GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
                grille.load(contexte, nov(16));
                for (const auto& [jour, heures] :
                     {std::pair(0, 9.0), {1, 9.0}, {2, 9.0}, {3, 9.0}, {4, 8.0}})
                    grille.enter(contexte, 1, jour, heures);
                return grille.save(contexte);
            });
            calculateAll();
            select(QString::number(numero));
            EXPECT_EQ((std::array{cumul(147), cumul(90), cumul(91)}), due)
                << trade.trade << ' ' << contract;
        }
    }
}

// Of a week that is paid: the same hours and absences give the same overtime, whenever they are
// known.
TEST_F(Shifts, OvertimeThatWasPaidFollowsWhatIsLearntOfItsWeek)
{
    const Horaire off, usual{9, 16}, longDay{8, 19};
    const auto clocks = [this](const QString& matricule, int jour, double heures) {
        select(matricule);
        ASSERT_TRUE(editTemps(owner(), [=](ContexteEvaluation& c) {
            F_GHRSAL pointage;
            giveNatureTo(pointage, *c.donnees->nature(ShortString<4>("1000")));
            pointage.EV_PeriodeDebut = pointage.EV_PeriodeFin = pointage.EV_DateValidite =
                nov(jour);
            pointage.CT_Nombre = Operand::ofValue(heures, Operand::Entered);
            std::vector<F_GHRSAL> saisis;
            return enregistreLesPointages(c, {&pointage, 1}, saisis) && finishSaisie(c, saisis);
        }));
    };
    const struct {
        const char* name;
        Geste learnt;
        double overtime; // 4 days of 11 hours make 16 with the usual Friday
    } cases[] = {
        {"away on Friday",
         [](const QString& m) {
             isAbsent(m, "0100", {nov(20), nov(20)}, {});
         },
         9},
        {"ill from Friday on",
         [](const QString& m) {
             isAbsent(m, "0110", {nov(20), nov(24)}, {});
         },
         9},
        {"away for two hours",
         [](const QString& m) {
             isAbsent(m, "0100", {nov(20), nov(20)}, 2);
         },
         14},
        {"there for four hours more", [&](const QString& m) { clocks(m, 20, 11); }, 20},
        {"away, then there after all",
         [](const QString& m) {
             isAbsent(m, "0100", {nov(20), nov(20)}, {});
             isAbsent(m, "0100", {nov(20), nov(20)}, -7);
         },
         16},
    };
    int numero = 70;
    std::vector<std::pair<QString, QString>> pairs; // who learnt it in time, and who didn't
    std::map<QString, double> paid;
    for (const auto& c : cases) {
        QString both[2];
        for (QString& matricule : both) {
            hire(++numero, {usual, usual, usual, usual, usual, off, off}, true);
            matricule = QString::number(numero);
            for (int jour = 16; jour <= 19; ++jour)
                clocks(matricule, jour, longDay.heures());
            paid[matricule] = 0;
        }
        c.learnt(both[0]);
        pairs.emplace_back(both[0], both[1]);
    }
    const auto pay = [&] {
        calculateAll();
        calculateAll(); // which changes nothing
        for (auto& [matricule, hours] : paid) {
            select(matricule);
            hours += value(200, Element::Nombre) + value(210, Element::Nombre);
        }
    };
    pay();
    runMonths(1);
    for (std::size_t rank = 0; rank < std::size(cases); ++rank)
        cases[rank].learnt(pairs[rank].second);
    pay();
    runMonths(1);
    pay();
    for (std::size_t rank = 0; rank < std::size(cases); ++rank) {
        EXPECT_NEAR(paid[pairs[rank].first], cases[rank].overtime, 0.01) << cases[rank].name;
        EXPECT_NEAR(paid[pairs[rank].second], cases[rank].overtime, 0.01) << cases[rank].name;
    }
}

// Of somebody's month, as the command does it.
void generates(const QString& matricule)
{
    onTime(matricule, [](ContexteEvaluation& contexte) {
        GHR_GenereEtValoriseTemps(
            contexte,
            {.periode = SocieteCourante->DonnePAI().DonneMoisDePaie(), .automatique = true});
        return true;
    });
}

Geste followsThePlanning(int numero)
{
    return edited(
        [=](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(numero); });
}

// A student who works at weekends is paid by the hour; the other one works an hour more on the eve
// of 25 December, and nobody hears of it before January.
TEST_F(Shifts, HoursThatThePayslipHasByItselfAreNotAskedFor)
{
    const Horaire off, day{9, 16};
    hire(41, {off, off, off, off, off, {13, 19}, {7, 12}}, false);
    edited([](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(47.67, Operand::Entered);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
    })("41");
    hire(42, {day, day, day, day, day}, false);
    works(8, 7)("41");
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    select("41");
    EXPECT_NEAR(value(220, Element::Nombre) + value(230, Element::Nombre), 2, 0.001);
    works(15, 3)("41");
    EXPECT_TRUE(remarksOfAll().contains("ses heures du 15/11/2026 ne changent pas son bulletin"));
    works(15, 5)("41");
    runMonths(2);
    works(54, 8)("42");
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    select("42");
    EXPECT_EQ(value(107, Element::Nombre), 1);
    works(22, 3)("41"); // told two months late
    EXPECT_TRUE(remarksOfAll().contains("ses heures du 22/11/2026 ne changent pas son bulletin"));
}

// The clock of a closed month is put right: one of them wasn't there on the 20th, and the other one
// was sent home after two hours, which are paid.
TEST_F(Shifts, HoursMissingFromAClockAreNamedWithTheirDayUntilTheyAreSettled)
{
    const Horaire morning{9, 13}, day{9, 16};
    hire(43, {day, day, day, day, day}, false);
    hire(44, {morning, morning, morning, morning, morning}, false);
    hoursAre(86.67, 1200)("44");
    isAbsent("43", "0200", {nov(16), nov(16)}, {}); // nothing is missing of a day of leave
    for (int jour = 16; jour <= 20; ++jour) {
        if (jour != 16)
            clocks(jour, day)("43");
        clocks(jour, morning)("44");
    }
    runMonths(1);
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    works(20, 0)("43");
    works(20, 2)("44");
    for (const char* hours : {"7,00", "2,00"})
        EXPECT_EQ(remarksOfAll().count(hours + QString(" de moins que son planning (20/11/2026)")),
                  1);
    isAbsent("43", "0100", {nov(20), nov(20)}, {});
    isAbsent("44", "0510", {nov(20), nov(20)}, 2);
    EXPECT_EQ(remarksOfAll().toStdString(), "");
}

// The clock of one extra day says nothing of the other days of its week.
TEST_F(Shifts, ADayOffThatWasClockedLeavesItsWeekAsPlanned)
{
    const Horaire day{9, 16};
    hire(47, {day, day, day, day, day}, false);
    const int usual = counted().repas;
    clocks(21, {9, 17})("47");
    calculateAll();
    select("47");
    EXPECT_EQ(counted().repas, usual + 1);
    EXPECT_EQ(value(200, Element::Nombre), 8);
}

// He has an accident after two hours, and the rest of his night is paid; or he comes for the end.
TEST_F(Shifts, APostPaidInPartAtHomeHasItsPremiums)
{
    const Horaire night{19, 4};
    hire(81, {night, night, night, night, night}, true);
    select("81");
    const int nuits = counted().nuits;
    clocks(17, {19, 21})("81");
    isAbsent("81", "0510", {nov(17), nov(17)}, 7);
    clocks(19, {23, 4})("81");
    isAbsent("81", "0510", {nov(19), nov(19)}, 4);
    select("81");
    EXPECT_EQ(counted().nuits, nuits);
}

// He goes home after two hours, and his stoppage begins on the next day.
TEST_F(Shifts, TheDayOfAnAccidentIsPaidWhole)
{
    const Horaire night{19, 4};
    for (const int numero : {82, 83}) {
        hire(numero, {night, night, night, night, night}, true);
        isAbsent(QString::number(numero), "0120", {nov(18), nov(20)}, std::nullopt);
    }
    clocks(17, {19, 21})("83");
    select("82");
    const int nuits = counted().nuits;
    select("83");
    EXPECT_EQ(counted().nuits, nuits);
    clocks(16, {19, 21})("83"); // on another day he has no accident
    select("83");
    EXPECT_LT(counted().nuits, nuits);

    // By the hour too, as in a season.
    const Horaire day{9, 16};
    std::array<double, 2> heures{};
    for (const int who : {0, 1}) {
        const QString matricule = QString::number(86 + who);
        hire(86 + who, {day, day, day, day, day}, true);
        edited([](SaisieSalarie& saisie) {
            saisie.fiche.FP_Contrat_.Nature =
                codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
        })(matricule);
        for (const int jour : {2, 3, 4, 5, 6, 9, 10, 11, 12, 13, 16})
            clocks(jour, day)(matricule);
        clocks(17, who == 0 ? day : Horaire{9, 11})(matricule);
        isAbsent(matricule, "0120", {nov(18), nov(30)}, std::nullopt);
        select(matricule);
        ASSERT_TRUE(calculate());
        heures[who] = cumul(Cumul::HeuresPeriode);
    }
    EXPECT_EQ(heures[1], heures[0]);
}

// A Sunday of November, known at once or when he is back for Christmas.
TEST_F(Shifts, AnAbsenceOfTheFormerSeasonCostsWhatItDidThen)
{
    const Horaire off, day{9, 16};
    std::map<const char*, std::vector<double>> paid{{"84", {}}, {"85", {}}};
    for (const char* who : {"84", "85"}) {
        hire(QString(who).toInt(), {off, off, day, day, day, day, day}, true);
        leavesOn(nov(29), "FIN")(who);
    }
    const auto absent = [](const char* who) {
        isAbsent(who, "0100", {nov(22), nov(22)}, std::nullopt);
    };
    const auto pay = [&] {
        calculateAll();
        for (auto& [who, sums] : paid) {
            select(who);
            sums.resize(3);
            sums[0] += value(400) - value(415); // with the difference in price
            sums[1] += value(306, Element::Nombre);
            sums[2] += value(meals, Element::Nombre);
        }
        runMonths(1);
    };
    absent("84");
    pay();
    for (const char* who : {"84", "85"})
        hireDateIs(nov(44))(who);
    absent("85");
    pay();
    EXPECT_THAT(paid["85"], testing::Pointwise(testing::DoubleNear(0.02), paid["84"]));
}

// A death in the family, from Thursday to Tuesday: four of his days. Two hours for a doctor leave
// the day its meal, and so do a training and most of a day at work.
TEST_F(Shifts, ADayPaidAtHomeHasNoMeal)
{
    const Horaire day{9, 16};
    hire(45, {day, day, day, day, day}, false);
    const int usual = counted().repas;
    isAbsent("45", "0510", {nov(5), nov(10)}, {});
    select("45");
    EXPECT_EQ(counted().repas, usual - 4);
    isAbsent("45", "0510", {nov(12), nov(12)}, 2);
    isAbsent("45", "0500", {nov(13), nov(13)}, {});
    clocks(19, {9, 13})("45");
    isAbsent("45", "0510", {nov(19), nov(19)}, {});
    select("45");
    EXPECT_EQ(counted().repas, usual - 4);
    runMonths(1);
    isAbsent("45", "0510", {nov(16), nov(16)}, {}); // learnt late
    select("45");
    EXPECT_EQ(constant("REP_TARD"), -1);
}

// The second one is told in December to have begun on the 16th, and not on the 18th. His two days
// have a payslip of their own.
TEST_F(Shifts, DaysBeforeAFirstPayslipArePaidOnce)
{
    const Horaire off, evening{16, 23};
    std::map<QString, std::vector<double>> paid{{"60", {0, 0}}, {"61", {0, 0}}};
    const auto pay = [&](const QString& matricule) {
        select(matricule);
        calculate();
        save();
        paid[matricule][0] += value(100) + value(200) + value(107);
        paid[matricule][1] += value(308, Element::Nombre);
    };
    for (const auto& [matricule, begins] : {std::pair("60", 16), {"61", 18}}) {
        hire(QString(matricule).toInt(), {evening, evening, evening, evening, evening, off, off},
             false);
        hireDateIs(nov(begins))(matricule);
        for (int jour = begins; jour <= 20; ++jour)
            clocks(jour, {16, jour == 17 ? 24 : 23})(matricule);
        pay(matricule);
    }
    runMonths(1);
    hireDateIs(nov(16))("61");
    clocks(16, evening)("61");
    clocks(17, {16, 24})("61");
    enterPayslip("61", [](BulletinEnSaisie& payslip) {
        payslip.entete.debut = nov(16);
        payslip.entete.fin = payslip.entete.dateDePaie = nov(17);
    });
    pay("61");
    closesAloneOn("61", nov(17));
    for (const char* matricule : {"60", "61"})
        pay(matricule);
    EXPECT_THAT(paid["61"], testing::Pointwise(testing::DoubleNear(0.02), paid["60"]));
}

// But who has nothing else keeps the meals of his days.
TEST_F(Shifts, AMorningAmongWholeDaysHasNoMeal)
{
    const Horaire off, day{9, 16}, morning{9, 12};
    hire(46, {day, day, morning, day, off, off, off}, false);
    EXPECT_EQ(counted().repas, 13);
    hire(47, {off, morning, off, morning, off, off, off}, false);
    EXPECT_EQ(counted().repas, 8);
}

// From Wednesday to Sunday, and no more from Monday to Friday: the last week of November has six
// days of December.
TEST_F(Shifts, AWeekThatWasClockedFollowsThePlanningThatHeHasByNow)
{
    const Horaire off, day{9, 16};
    for (const int numero : {50, 51})
        hire(numero, {day, day, day, day, day, off, off}, false);
    hire(52, {off, off, day, day, day, day, day}, false);
    clocks(30, day)("50");
    for (const char* matricule : {"50", "51"}) {
        followsThePlanning(52)(matricule);
        generates(matricule);
    }
    runMonths(1);
    calculateAll();
    for (const char* matricule : {"50", "51"}) {
        select(matricule);
        EXPECT_EQ(value(306, Element::Nombre), 4 * 7) << matricule;
    }
}

// Their days of November keep the former planning, and 30 November is a Monday. One of them was
// away on a Tuesday, which only his new team works: the payslip of November withheld nothing.
TEST_F(Shifts, WhoWasAwayInATeamThatIsLearntLateIsNamed)
{
    const Horaire off, day{9, 16};
    hire(55, {off, off, day, day, day, day, day}, false);
    hire(56, {day, day, day, day, day, off, off}, false);
    hire(57, {off, off, day, day, day, day, day}, false);
    hire(58, {day, day, day, day, day, off, off}, false);
    isAbsent("57", "0100", {nov(24), nov(24)}, {});
    runMonths(1);
    followsThePlanning(56)("57");
    followsThePlanning(55)("58");
    for (const int jour : {23, 25, 26, 27, 30})
        clocks(jour, day)("57");
    for (const int jour : {28, 29})
        works(jour, 0)("57");
    for (const int jour : {23, 24, 30})
        works(jour, 0)("58");
    for (const int jour : {25, 26, 27, 28, 29})
        clocks(jour, day)("58");
    const std::string said = remarksOfAll().toStdString();
    EXPECT_THAT(said, HasSubstr("7,00 de moins que son planning (28/11/2026, 29/11/2026)"));
    EXPECT_THAT(said, Not(HasSubstr("30/11/2026")));
    isAbsent("57", "0100", {nov(28), nov(28)}, {});
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("de moins que son planning")));
}

// A night more, and a week of illness: who told them in November, and who told them once the
// company had raised its premiums and its meals, are paid the same.
TEST_F(Shifts, LateNightsHaveThePremiumsAndTheMealsOfTheirMonth)
{
    const Horaire off, night{22, 5};
    const std::array<Geste, 2> facts{
        clocks(9, night),
        [](const QString& m) {
            isAbsent(m, "0100", {nov(16), nov(22)}, {});
        },
    };
    std::map<QString, std::map<int, double>> paid;
    for (const char* him : {"71", "72", "73", "74"}) {
        hire(QString(him).toInt(), {off, off, night, night, night, night, night}, true);
        paid[him];
    }
    const auto pay = [&] {
        calculateAll();
        for (auto& [matricule, lines] : paid) {
            select(matricule);
            for (const int line : {306, 308, 604, 8130, 8650})
                lines[line] += value(line);
        }
    };
    facts[0]("71");
    facts[1]("73");
    pay();
    runMonths(1);
    for (const auto& [code, value] : {std::pair("TX_NUIT", 40.0),
                                      {"TX_DIMANCH", 60.0},
                                      {"PRIX_REPAS", 6.0},
                                      {"PAN_PRIX", 8.0},
                                      {"PRIX_TITRE", 11.0}})
        constantIs(code, value);
    facts[0]("72");
    facts[1]("74");
    pay();
    for (const auto& [first, second] : {std::pair("71", "72"), {"73", "74"}}) {
        for (const auto& [line, sum] : paid[first])
            EXPECT_NEAR(paid[second][line], sum, 0.02) << second << ' ' << line;
    }
    EXPECT_GT(paid["71"][308], paid["73"][308]);
}

// His clock has nights, which look like call-outs until payroll hears that he works at night.
TEST_F(Shifts, NightsClockedBeforeTheirPlanningIsKnownAreNoCallOuts)
{
    const Horaire off, day{9, 16}, night{21, 2};
    hire(52, {night, off, night, off, night, off, night}, true);
    hire(50, {day, day, day, day, day, off, off}, true);
    hire(51, {day, day, day, day, day, off, off}, true);
    followsThePlanning(52)("50");
    for (const char* matricule : {"50", "51"}) {
        for (const int jour : {16, 25})
            clocked({{nov(jour), 60 * night.debut, 60 * night.fin}}, true)(matricule);
    }
    select("51");
    EXPECT_TRUE(std::ranges::any_of(evenementsDuJour(openFile<F_GHRSAL>(), fiche().SA_No_Salarie,
                                                     ShortString<4>("1000"), nov(16)),
                                    estUneIntervention));
    followsThePlanning(52)("51");
    calculateAll();
    std::array<double, 2> gross{};
    for (const int rank : {0, 1}) {
        select(QString::number(50 + rank));
        gross[rank] = cumul(Cumul::Brut);
    }
    EXPECT_EQ(gross[1], gross[0]);
}

// From the 9th to the end of November she has a day more each week, and then her former weeks
// again.
TEST_F(Shifts, AnAbsenceBetweenTwoChangesOfPlanningCostsTheSameWheneverItIsTold)
{
    constexpr int fewer = 55, more = 56;
    const Horaire off, day{9, 17};
    hire(fewer, {off, off, off, off, day, day, day}, false);
    hire(more, {off, off, off, day, day, day, day}, false);
    constexpr std::array told{"57", "58"};
    const auto isAway = [](const char* him) { isAbsent(him, "0100", {nov(20), nov(20)}, {}); };
    for (const char* him : told) {
        hirePaid(him, 1320);
        followsThePlanning(fewer)(him);
        hoursAre(104, 1320)(him);
        hireDateIs(JourDepuisDate(1, 3, 2022))(him);
        isAmended(more, nov(9), 138.67, 1760)(him);
    }
    isAway(told[0]);
    runMonths(1);
    for (const char* him : told)
        isAmended(fewer, nov(31), 104, 1320)(him);
    isAway(told[1]);
    runMonths(1);
    std::vector<double> paid;
    for (const char* him : told) {
        select(him);
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), {nov(1), nov(61)});
        paid.push_back(paie.cumul(Cumul::Brut, {nov(1), nov(61)}));
    }
    EXPECT_NEAR(paid[1], paid[0], 0.03);
}

// It began on the 16th. The planning that came with it moves too, and an hour keeps its price.
TEST_F(Shifts, AnAmendmentThatWasToldForAnotherDayIsPaidFromItsOwn)
{
    constexpr int fewer = 55, more = 56;
    const auto december = [](int jour) { return JourDepuisDate(jour, 12, 2026); };
    const Horaire off, day{9, 17};
    hire(fewer, {off, off, off, off, day, day, day}, false);
    hire(more, {off, off, off, day, day, day, day}, false);
    constexpr std::pair<const char*, int> told[] = {{"57", 16}, {"58", 9}, {"59", 25}, {"60", 25}};
    const Geste beganOnThe16th = edited(
        [=](SaisieSalarie& saisie) { saisie.fiche.FP_Affectation_.DateEntree = december(16); });
    for (const auto& [him, since] : told) {
        hirePaid(him, 1320);
        followsThePlanning(fewer)(him);
        hoursAre(104, 1320)(him);
        hireDateIs(JourDepuisDate(1, 3, 2022))(him);
    }
    runMonths(1);
    for (const auto& [him, since] : told)
        isAmended(more, december(since), 138.67, 1760)(him);
    for (const char* him : {"58", "59"})
        beganOnThe16th(him);
    calculateAll();
    std::map<QString, double> salary;
    for (const auto& [him, since] : told) {
        select(him);
        salary[him] = value(100);
        EXPECT_NEAR(cumul(Cumul::SalaireHoraire), 1320 / 104., 0.001) << him;
    }
    EXPECT_EQ(salary["58"], salary["57"]);
    EXPECT_EQ(salary["59"], salary["57"]);
    runMonths(1);
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    beganOnThe16th("60");
    EXPECT_THAT(
        remarksOfAll().toStdString(),
        HasSubstr("tapez " + formatAmount(salary["57"] - salary["60"]).toStdString() + " sur"));
}

// Weeks of 20 and of 28 hours go together, those of 24 are counted alone. The clock tells the hours
// of whoever changed from one planning to the other a month before payroll hears of it.
TEST_F(TeamOfTwoWeeks, PartTimersWhoJoinOrLeaveItAreOwedNoExtraHoursForBeingToldLate)
{
    constexpr int low = 60, high = 61, steady = 62, since = 16;
    const Horaire five{9, 14}, six{9, 15}, seven{9, 16};
    hire(low, {five, five, five, five}, true);
    hire(high, {seven, seven, seven, seven}, true);
    hire(steady, {six, six, six, six}, true);
    takesTurns(low, high, 28);
    struct Twins {
        const char *inTime, *late;
        int before, after;
        std::array<Horaire, 2> weeks; // in turns
    };
    const std::array both{Twins{"63", "64", steady, low, {five, seven}},
                          Twins{"65", "66", low, steady, {six, six}}};
    for (const Twins& twins : both) {
        for (const char* him : {twins.inTime, twins.late}) {
            hirePaid(him, 1345);
            followsThePlanning(twins.before)(him);
            hoursAre(104, 1345)(him);
            hireDateIs(JourDepuisDate(1, 3, 2022))(him);
        }
        follows(twins.after, since)(twins.inTime);
    }
    runMonths(1);
    for (const Twins& twins : both) {
        follows(twins.after, since)(twins.late);
        for (const int week : {0, 1}) {
            for (int day = 0; day < 4; ++day)
                clocks(since + 7 * week + day, twins.weeks[week])(twins.late);
        }
    }
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("de moins que son planning")));
    runMonths(1);
    const auto paid = [this](const char* him) {
        select(him);
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), {nov(1), nov(61)});
        return paie.cumul(Cumul::Brut, {nov(1), nov(61)});
    };
    for (const Twins& twins : both)
        EXPECT_NEAR(paid(twins.late), paid(twins.inTime), 0.02) << twins.late;
}

// 20 hours a week until the 8th, then 28. Three hours more on the 6th, and four on the 16th.
TEST_F(Shifts, DaysOfAFirstPayslipKeepTheirPlanning)
{
    const Horaire off, morning{9, 13}, day{9, 16};
    hire(45, {morning, morning, morning, morning, morning}, false);
    hire(46, {off, day, day, day, day}, false);
    hoursAre(86.67, 1200)("45");
    works(6, 7)("45");
    periodIs({nov(1), nov(8)})("45");
    closesAloneOn("45", nov(8));
    hoursAre(121.33, 1680)("45");
    followsThePlanning(46)("45");
    generates("45");
    works(16, 4)("45");
    calculateAll();
    select("45");
    EXPECT_NEAR(value(220, Element::Nombre), 2.8, 0.001);
    EXPECT_NEAR(value(230, Element::Nombre), 1.2, 0.001);
    ContexteEvaluation contexte(owner());
    EXPECT_EQ(HeuresPrevues(contexte, {nov(2), nov(8)}).somme({nov(2), nov(8)}), 20);
}

// From Wednesday 2 December on he works on Sundays, after a Monday and a Tuesday of his former
// weeks.
TEST_F(Shifts, TheWeekInWhichHisDaysChangeHasItsOvertime)
{
    const Horaire off, day{9, 16};
    hire(53, {day, day, day, day, day, off, off}, false);
    hire(54, {off, off, day, day, day, day, day}, false);
    runMonths(1);
    followsThePlanning(54)("53");
    generates("53");
    works(46, 9)("53");
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    select("53");
    EXPECT_EQ(value(200, Element::Nombre), 7 + 2);
}

// Their contracts have 35 hours, and two of them work 40 each month. What his week had without them
// counts in its own overtime, and one month of them was an exception.
TEST_F(Shifts, LeaveHasTheOvertimeOfEachMonth)
{
    constexpr int mondayOfJanuary = 72, leavePaid = 510;
    const Horaire day{9, 17};
    const std::array people{"61", "62", "63"};
    const auto clocksTheWeekdays = [&](const char* matricule, int first, int last) {
        for (int jour = first; jour <= last; ++jour) {
            const int weekday = JourDeLaSemaine(nov(jour));
            if (weekday != Samedi && weekday != Dimanche)
                clocks(jour, day)(matricule);
        }
    };
    for (const char* matricule : people) {
        hire(QString(matricule).toInt(), {day, day, day, day, day}, false);
        edited([](SaisieSalarie& saisie) {
            auto& leave = saisie.fiche.FP_Conges_;
            leave.ResteAPrendre = leave.AcquisPrecedent = 30;
        })(matricule);
        clocksTheWeekdays(matricule, 2, 27);
    }
    runMonths(1);
    for (const char* matricule : {"61", "62"})
        clocksTheWeekdays(matricule, 31, 61);
    runMonths(1);
    clocksTheWeekdays("62", mondayOfJanuary, mondayOfJanuary + 1);
    for (const char* matricule : people)
        isAbsent(
            matricule, "0200",
            {nov(mondayOfJanuary + (QString(matricule) == "62" ? 2 : 0)), nov(mondayOfJanuary + 4)},
            std::nullopt);
    calculateAll();
    const auto priceOfADay = [this](const char* matricule) {
        select(matricule);
        return value(leavePaid) / value(leavePaid, Element::Nombre);
    };
    const double salary = 2400 / 26.0;
    EXPECT_NEAR(priceOfADay("62"), salary, 0.01);
    EXPECT_NEAR(value(200, Element::Nombre), 5, 0.005);
    EXPECT_NEAR(priceOfADay("63"), salary, 0.01);
    EXPECT_GT(priceOfADay("61"), salary * 1.1);
}

// He has what his colleague has, who works the same week (article L3141-24).
TEST_F(Shifts, LeaveHasThePublicHolidayThatHisTeamWorks)
{
    constexpr int mondayBeforeChristmas = 51;
    const Horaire day{9, 16};
    const std::array people{"64", "65"};
    for (const char* matricule : people) {
        hire(QString(matricule).toInt(), {day, day, day, day, day}, true);
        edited([](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 9, 2024));
            auto& leave = saisie.fiche.FP_Conges_;
            leave.ResteAPrendre = leave.AcquisPrecedent = 30;
        })(matricule);
    }
    runMonths(1);
    isAbsent("64", "0200", {nov(mondayBeforeChristmas), nov(mondayBeforeChristmas + 4)},
             std::nullopt);
    calculateAll();
    const auto gross = [this](const char* matricule) {
        select(matricule);
        return constant("BRUT");
    };
    EXPECT_NEAR(gross("64"), gross("65"), 0.05);
    EXPECT_GT(gross("65"), 2500);
}

// He rests on a Friday, which is typed in hours: his clock has left that day out already.
TEST_F(Shifts, ADayOfRestTakesOneMealWhoeverIsClocked)
{
    constexpr int restTaken = 54;
    const Horaire day{9, 16};
    for (const int numero : {55, 56})
        hire(numero, {day, day, day, day, day}, false);
    const int usual = counted().repas;
    for (int jour = 2; jour <= 30; ++jour) {
        if (const int weekday = JourDeLaSemaine(nov(jour));
            weekday != Samedi && weekday != Dimanche && jour != 11 && jour != 13)
            clocks(jour, day)("55");
    }
    for (const char* matricule : {"55", "56"})
        typed(restTaken, 7)(matricule);
    calculateAll();
    for (const char* matricule : {"55", "56"}) {
        select(matricule);
        EXPECT_EQ(value(meals, Element::Nombre), usual - 1) << matricule;
    }
}

// After an illness he comes to every second one of his 16 nights. Nobody types 0 for the others.
TEST_F(Shifts, AHalfTimeByWholeNightsHasThePremiumsOfTheNightsWorked)
{
    const Horaire off, night{20, 8};
    const std::array people{"57", "58"};
    for (const char* matricule : people) {
        hire(QString(matricule).toInt(), {night, off, off, night, off, night, night}, true);
        generates(matricule);
        isAbsent(matricule, "0110", {nov(2), nov(29)}, 96);
        for (const int jour : {2, 7, 9, 14, 16, 21, 23, 28})
            clocks(jour, night)(matricule);
    }
    for (const int jour : {5, 8, 12, 15, 19, 22, 26, 29})
        works(jour, 0)("58");
    calculateAll();
    std::array<std::array<double, 3>, 2> paid;
    for (std::size_t rank = 0; rank < people.size(); ++rank) {
        select(people[rank]);
        paid[rank] = {value(306, Element::Nombre), value(308, Element::Nombre),
                      value(meals, Element::Nombre)};
    }
    EXPECT_EQ(paid[0], paid[1]);
    EXPECT_GT(paid[0][1], 0);
}

// Two evenings of a week that he is away from without pay; the 11th is a public holiday.
TEST_F(Shifts, WhoIsCalledInDuringAnAbsenceHasThePremiumsOfTheseHours)
{
    const Horaire day{9, 16};
    hire(59, {day, day, day, day, day}, false);
    isAbsent("59", "0100", {nov(9), nov(13)}, {});
    select("59");
    const Compte away = counted();
    clocks(11, {18, 21})("59");
    clocks(12, {21, 23})("59");
    select("59");
    EXPECT_EQ(counted(), (Compte{away.dimanches, away.feries + 3, away.nuits + 2, away.repas}));
}

// Away across the end of November, when he had joined another team: payroll hears of that in
// December, or believes it for a month.
TEST_F(TeamOfTwoWeeks, AbsencesFollowATeamThatIsToldOrTakenBackLate)
{
    constexpr int office = 101, untilSunday = 102, withMondays = 103, untilSaturday = 104;
    const Horaire off, day{9, 16};
    hire(office, {day, day, day, day, day, off, off}, false);
    hire(untilSunday, {off, off, day, day, day, day, day}, false);
    hire(withMondays, {day, off, off, day, day, day, day}, false);
    hire(untilSaturday, {off, day, day, day, day, day, off}, false);
    struct Life {
        QString matricule;
        int from, to;
        const char* nature;
        Periode away;
        enum Telling { InTime, Late, Unchanged, TakenBack } told;
        int since = 9;
    };
    const auto tellings = {Life::InTime, Life::Late, Life::Unchanged, Life::TakenBack};
    std::vector<Life> lives;
    for (const auto& [from, to] : {std::pair(office, untilSunday),
                                   {untilSunday, office},
                                   {office, withMondays},
                                   {untilSaturday, office}}) {
        for (const char* nature : {"0200", "0100"}) {
            for (const Periode away :
                 {Periode{nov(20), nov(41)}, {nov(25), nov(36)}, {nov(17), nov(27)}}) {
                for (const auto told : tellings)
                    lives.push_back(
                        {QString::number(1000 + lives.size()), from, to, nature, away, told});
            }
        }
    }
    // Only in December: he comes back on another day, and no closed day has another planning.
    for (const auto& [from, to, since, end] : {std::tuple(untilSunday, office, 32, 29),
                                               {withMondays, office, 31, 30},
                                               {untilSaturday, withMondays, 31, 28},
                                               {untilSunday, untilSaturday, 32, 33}}) {
        for (const auto told : tellings)
            lives.push_back({QString::number(1000 + lives.size()),
                             from,
                             to,
                             "0200",
                             {nov(23), nov(end)},
                             told,
                             since});
    }
    for (const Life& life : lives) {
        hirePaid(life.matricule, 2000);
        followsThePlanning(life.from)(life.matricule);
        edited([](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 9, 2020));
            saisie.fiche.FP_Conges_.ResteAPrendre = saisie.fiche.FP_Conges_.AcquisPrecedent = 30;
        })(life.matricule);
        if (life.told == Life::InTime)
            follows(life.to, life.since)(life.matricule);
        isAbsent(life.matricule, life.nature, life.away, std::nullopt);
    }
    runMonths(1);
    for (const Life& life : lives) {
        if (life.told == Life::Late || life.told == Life::TakenBack)
            follows(life.to, life.since)(life.matricule);
    }
    runMonths(1);
    for (const Life& life : lives) {
        if (life.told == Life::TakenBack)
            follows(life.from, life.since)(life.matricule);
    }
    runMonths(1);
    const auto paid = [this](const Life& life) {
        constexpr int leave = 510, withheld = 400, pastPay = 415;
        const Periode months{nov(1), nov(92)};
        select(life.matricule);
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), months);
        return std::pair(paie.rubrique(leave, int(Element::Nombre), months),
                         paie.rubrique(withheld, int(Element::MontantSalarial), months) -
                             paie.rubrique(pastPay, int(Element::MontantSalarial), months));
    };
    for (std::size_t rank = 0; rank < lives.size(); rank += 2) {
        const Life& life = lives[rank + 1];
        const auto [days, amount] = paid(lives[rank]);
        const auto [daysThen, amountThen] = paid(life);
        const std::string which = QString("%1 to %2, %3 from %4, %5")
                                      .arg(life.from)
                                      .arg(life.to)
                                      .arg(life.nature)
                                      .arg(life.away.debut - nov(0))
                                      .arg(life.told == Life::Late ? "late" : "taken back")
                                      .toStdString();
        EXPECT_EQ(daysThen, days) << which;
        EXPECT_NEAR(amountThen, amount, 0.05) << which;
    }
}

// With a record of its own.
void isStopped(const QString& matricule, const char* nature, Periode jours)
{
    onTime(matricule, [=](ContexteEvaluation& contexte) {
        F_ArretDeTravail arret;
        arret.SA_NumeroSal = contexte.salarie->SA_No_Salarie;
        arret.NE_CodeNature = nature;
        arret.ARR_DateDeDebut = jours.debut;
        arret.ARR_DateDeFin = jours.fin;
        proposeJours(arret, contexte.donnees->nature(arret.NE_CodeNature));
        return saveArret(contexte, arret, {});
    });
}

// By its events alone.
void isAway(const QString& matricule, const char* nature, Periode jours)
{
    isAbsent(matricule, nature, jours, std::nullopt);
}

// He had joined a night team, or left it, when he was on leave, ill or hurt at work: both are paid
// as the nights that he would have worked (articles L3141-24 and D1226-1). Payroll hears of the
// team a month late, or believes it for a month.
TEST_F(TeamOfTwoWeeks, WhatIsPaidWithoutWorkFollowsATeamThatIsToldOrTakenBackLate)
{
    constexpr int byDay = 101, byNight = 102, since = 9;
    const Horaire day{9, 16}, night{21, 28};
    give("TX_NUIT", 20);
    hire(byDay, {day, day, day, day, day}, false);
    hire(byNight, {night, night, night, night, night}, false);
    struct Lives {
        int from, to;
        const char* nature;
        std::vector<int> lines;
        void (*tells)(const QString&, const char*, Periode);
        int end = 27;
        std::array<QString, 4> who = {}; // told in time, late, unchanged, taken back
    };
    std::vector<Lives> all;
    for (const auto& [from, to] : {std::pair(byDay, byNight), {byNight, byDay}}) {
        for (const auto tells : {&isStopped, &isAway}) {
            all.push_back({from, to, "0120", {420, 435, 8210}, tells});
            all.push_back({from, to, "0120", {420, 430, 8200}, tells}); // the whole salary
        }
        all.push_back({from, to, "0110", {420, 435, 8210}, &isStopped});
        all.push_back({from, to, "0120", {}, &isStopped}); // none
        all.push_back({from, to, "0200", {}, &isAway});
        all.push_back({from, to, "0120", {420, 435, 8210}, &isStopped, 41});
    }
    int next = 1000;
    for (Lives& lives : all) {
        for (QString& him : lives.who) {
            him = QString::number(next++);
            hirePaid(him, 2000);
            followsThePlanning(lives.from)(him);
            edited([](SaisieSalarie& saisie) {
                saisie.changeEmbauche(JourDepuisDate(1, 9, 2019));
                saisie.fiche.FP_Conges_.ResteAPrendre = saisie.fiche.FP_Conges_.AcquisPrecedent =
                    30;
            })(him);
            if (&him == &lives.who[0])
                follows(lives.to, since)(him);
            enterPayslip(him, [&](BulletinEnSaisie& b) {
                for (const int item : lives.lines)
                    EXPECT_TRUE(b.addRubrique(itemOf(item)));
            });
            lives.tells(him, lives.nature, {nov(12), nov(lives.end)});
        }
    }
    runMonths(1);
    for (const Lives& lives : all) {
        for (const int late : {1, 3})
            follows(lives.to, since)(lives.who[late]);
    }
    runMonths(1);
    for (const Lives& lives : all)
        follows(lives.from, since)(lives.who[3]);
    runMonths(1);
    for (const Lives& lives : all) {
        const auto paid = [&](int which) { return brutDe(lives.who[which], {nov(1), nov(92)}); };
        for (const int late : {1, 3})
            EXPECT_NEAR(paid(late), paid(late - 1), 0.05)
                << lives.nature << " with " << lives.lines.size() << " lines until " << lives.end
                << ", from " << lives.from << (late == 1 ? ", late" : ", taken back");
        EXPECT_GT(std::abs(paid(0) - paid(2)), 50);
    }
}

// Whoever typed more than the law asks for knows what that has.
TEST_F(Shifts, ASalaryThatWasTypedForAnIllnessStaysWhenHisTeamIsLearntLate)
{
    constexpr auto him = "103";
    const Horaire day{9, 16}, night{21, 28};
    give("TX_NUIT", 20);
    hire(101, {day, day, day, day, day}, false);
    hire(102, {night, night, night, night, night}, false);
    hirePaid(him, 2000);
    follows(101, 0)(him);
    hireDateIs(JourDepuisDate(1, 9, 2019))(him);
    enterPayslip(him, [](BulletinEnSaisie& b) {
        for (const int item : {420, 435, 8210})
            EXPECT_TRUE(b.addRubrique(itemOf(item)));
    });
    isStopped(him, "0120", {nov(12), nov(27)});
    typed(420, Element::MontantSalarial, 1100)(him);
    runMonths(1);
    follows(102, nov(9))(him);
    calculateAll();
    select(him);
    EXPECT_GT(value(308), 0);
    EXPECT_EQ(value(420), 0);
}

// In the week of a public holiday, of which he worked two hours more, or came back for three.
// Payroll hears of his team a month late, or believes it for a month.
TEST_F(TeamOfTwoWeeks, HoursThatAreKnownCountByATeamThatIsToldOrTakenBackLate)
{
    constexpr int office = 101, withSundays = 102, since = 9;
    const Horaire off, day{9, 16}, longer{9, 18}, evening{18, 21};
    hire(office, {day, day, day, day, day, off, off}, false);
    hire(withSundays, {off, off, day, day, day, day, day}, true);
    const Geste callOut = clocked({{nov(11), 60 * evening.debut, 60 * evening.fin}}, true);
    struct Lives {
        int from, to;
        std::array<QString, 4> who; // told in time, late, unchanged, taken back
    };
    std::vector<Lives> all;
    int next = 1000;
    for (const auto& [from, to] : {std::pair(office, withSundays), {withSundays, office}}) {
        for (const Geste& works : {clocks(11, longer), callOut}) {
            Lives& lives = all.emplace_back(Lives{from, to, {}});
            for (QString& him : lives.who) {
                him = QString::number(next++);
                hirePaid(him, 2000);
                followsThePlanning(from)(him);
                hireDateIs(JourDepuisDate(1, 9, 2020))(him);
                if (&him == &lives.who[0])
                    follows(to, since)(him);
                works(him);
            }
        }
    }
    runMonths(1);
    for (const Lives& lives : all) {
        for (const int late : {1, 3})
            follows(lives.to, since)(lives.who[late]);
    }
    runMonths(1);
    for (const Lives& lives : all)
        follows(lives.from, since)(lives.who[3]);
    runMonths(1);
    for (const Lives& lives : all) {
        for (const int late : {1, 3})
            EXPECT_NEAR(brutDe(lives.who[late], {nov(1), nov(92)}),
                        brutDe(lives.who[late - 1], {nov(1), nov(92)}), 0.05)
                << lives.from << (late == 1 ? " late" : " taken back");
    }
}

// The 22nd is a Sunday. Two colleagues take each other's week of 35 hours, from its night on: the
// civil week ends at midnight (article L3121-35).
TEST_F(Shifts, WhoSwapsAWeekWithANightTeamHasTheOvertimeOfItsSunday)
{
    const Horaire off, day{9, 16}, night{21, 4};
    hire(91, {day, day, day, day, day, off, off}, false);
    hire(92, {night, night, night, night, off, off, night}, false);
    for (const int jour : {22, 23, 24, 25, 26})
        clocks(jour, night)("91");
    works(27, 0)("91");
    works(22, 0)("92");
    for (const int jour : {23, 24, 25, 26, 27})
        clocks(jour, day)("92");
    const std::string said = remarksOfAll().toStdString();
    for (const char* him : {"91", "92"}) {
        select(him);
        EXPECT_EQ(value(200, Element::Nombre), 3) << him << said;
    }
    // Who comes on a Sunday night more has all of it, before a week as usual or one of leave.
    for (const char* him : {"93", "94"}) {
        hire(QString(him).toInt(), {day, day, day, day, day, off, off}, false);
        clocks(15, night)(him);
    }
    isAbsent("94", "0200", {nov(16), nov(20)}, {});
    calculateAll();
    for (const char* him : {"93", "94"}) {
        select(him);
        EXPECT_EQ(value(107, Element::Nombre), 7) << him; // in the week of a public holiday
    }
}

// Nights of 7 hours, 4 of them after midnight. The next week has these only in place of a day that
// he was free on.
TEST_F(Shifts, ANightOnASundayOffIsPaidWhateverTheNextWeekLacks)
{
    const Horaire off, day{9, 16}, night{21, 4};
    const struct {
        const char* name;
        std::vector<int> sundays;
        std::vector<Geste> between;
        double overtime = 0;
        double beyondPlanning = 0;
    } cases[] = {
        {"ill",
         {22, 29},
         {[](const QString& him) {
             isAbsent(him, "0110", {nov(24), nov(26)}, {});
         }},
         7,
         7},
        {"away",
         {22},
         {clocks(23, day),
          [](const QString& him) {
              isAbsent(him, "0100", {nov(24), nov(24)}, {});
          }},
         7,
         0},
        {"a public holiday", {8}, {clocks(9, day)}, 7, 0},
        {"leaves", {22}, {clocks(23, day), leavesOn(nov(25))}, 7, 0},
        {"two weeks of a night team", {15, 22}, {works(20, 0), works(27, 0)}, 0, 3},
    };
    int next = 90;
    for (const auto& each : cases) {
        const QString him = QString::number(++next);
        hire(next, {day, day, day, day, day, off, off}, false);
        for (const int sunday : each.sundays)
            clocks(sunday, night)(him);
        for (const Geste& geste : each.between)
            geste(him);
    }
    const std::string said = remarksOfAll().toStdString();
    next = 90;
    for (const auto& each : cases) {
        select(QString::number(++next));
        EXPECT_EQ(value(200, Element::Nombre), each.overtime) << each.name << said;
        EXPECT_EQ(value(107, Element::Nombre), each.beyondPlanning) << each.name;
    }
}

// Absences and leave follow a planning that nobody generated, and a run counts none of its
// overtime.
TEST_F(Shifts, OvertimeOfAPlanningThatNobodyGeneratedIsNamedUntilItIsPaid)
{
    constexpr auto named = "Du 02/11/2026 au 08/11/2026, son planning a des heures supplémentaires";
    const Horaire day{9, 16}, longDay{9, 17}, shortDay{9, 15};
    hire(91, {longDay, longDay, longDay, longDay, longDay}, false);
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr(named));
    generates("91");
    onTime("91", [](ContexteEvaluation& contexte) {
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, *contexte.fiche);
        GHR_TraiteHSSalarie(contexte, groupe, periodeDesHeuresSup(*contexte.fiche, groupe, 0));
        return true;
    });
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    select("91");
    EXPECT_EQ(value(200, Element::Nombre), 15); // the 11th is a holiday

    hire(92, {longDay, longDay, longDay, longDay, longDay}, false);
    edited([](SaisieSalarie& saisie) {
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(173.33, Operand::Entered);
    })("92");
    hire(93, {day, day, day, day, day}, false);
    hire(94, {shortDay, shortDay, shortDay, shortDay, shortDay}, false);
    // The month that was closed has the long days of the week that ends on the 1st.
    hire(95, {day, day, day, day, day}, false);
    edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 8, 2026)); })("95");
    const SemaineCalendrier longWeek{
        .debut = nov(-5), .fin = nov(1), .modele = 91, .saisie = true, .heures = 40};
    ASSERT_TRUE(GHR_EnregistreCalendrier(openFile<F_GHRCAL>(),
                                         {.modeleHebdomadaire = 95, .code = codeDuPlanning(95)},
                                         {&longWeek, 1}));
    // A school: the summer off makes up for the other weeks.
    hire(96, {}, false);
    hire(97, {longDay, longDay, longDay, longDay, longDay}, false);
    const SemaineCalendrier summer{.debut = JourDepuisDate(29, 6, 2026),
                                   .fin = JourDepuisDate(30, 8, 2026),
                                   .modele = 96,
                                   .saisie = true};
    ASSERT_TRUE(GHR_EnregistreCalendrier(openFile<F_GHRCAL>(),
                                         {.modeleHebdomadaire = 97, .code = codeDuPlanning(97)},
                                         {&summer, 1}));
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("son planning a des heures")));
}

// 4 of the 7 hours of a night on a Sunday off are those of the next week, once it has a day off in
// place of them, whenever that is told. The first night is beyond the planning of a week with a
// public holiday, the other one is overtime.
TEST_F(Shifts, ADayOffAfterANightOnASundayCountsTheSameWhenItIsToldLate)
{
    const Horaire off, day{9, 16}, night{21, 4};
    for (const auto& [sunday, dayOff] : {std::pair(15, 20), std::pair(22, 27)}) {
        const QString known = QString::number(80 + sunday), late = QString::number(81 + sunday);
        for (const QString& him : {known, late}) {
            hire(him.toInt(), {day, day, day, day, day, off, off}, false);
            clocks(sunday, night)(him);
        }
        works(dayOff, 0)(known);
    }
    std::map<QString, double> paid;
    const auto pay = [&] {
        calculateAll();
        for (const char* him : {"95", "96", "102", "103"}) {
            select(him);
            paid[him] += cumul(Cumul::Brut);
        }
    };
    pay();
    EXPECT_GT(paid["96"], paid["95"] + 60);
    EXPECT_GT(paid["103"], paid["102"] + 75);
    runMonths(1);
    works(20, 0)("96");
    works(27, 0)("103");
    pay();
    EXPECT_NEAR(paid["96"], paid["95"], 0.01);
    EXPECT_NEAR(paid["103"], paid["102"], 0.01);
}

} // namespace
} // namespace ravo::test
