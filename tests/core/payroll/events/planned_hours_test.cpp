// Everybody has a week of his own: what an absence or an incomplete month takes is its part of the
// hours that were planned for him, which each case works out from his week alone.
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/payroll/calculation/yearly_arrears.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/event_split.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/payroll/events/week_averages.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/remarks/payslip_remarks.h"
#include "core/runtime/calendar.h"
#include "event_fixture.h"
#include "support/payroll/hands.h"

#include <cmath>

namespace ravo::test {
namespace {

using ::testing::HasSubstr;

// From Monday to Sunday.
using Semaine = std::array<double, 7>;

struct Personne {
    const char* name;
    double contrat; // hours of a month
    double salaire; // or his rate, when he is paid by the hour
    Semaine heures;
    enum Planning { Sans, Le_sien } planning = Le_sien;
    bool horaire = false;

    // Those of the contract beyond 151.67 have their premium.
    double prixDUneHeure() const
    {
        return salaire * (1 + 0.25 * std::max(contrat - 151.67, 0.0) / contrat);
    }
    // That premium is a line of its own, of hours to the hundredth.
    double roundings() const { return horaire && contrat > 151.67 ? 0.03 : 0.011; }
};

constexpr Personne personnes[] = {
    {"35 hours, no planning", 151.67, 2000, {7, 7, 7, 7, 7}, Personne::Sans},
    {"24 hours, no planning", 104, 1500, {4.8, 4.8, 4.8, 4.8, 4.8}, Personne::Sans},
    {"14 hours, no planning", 60.67, 760, {2.8, 2.8, 2.8, 2.8, 2.8}, Personne::Sans},
    {"39 hours, no planning", 169, 2800, {7.8, 7.8, 7.8, 7.8, 7.8}, Personne::Sans},
    {"paid by the hour, no planning", 151.67, 12, {7, 7, 7, 7, 7}, Personne::Sans, true},
    {"a part of it, paid by the hour", 78, 14, {3.6, 3.6, 3.6, 3.6, 3.6}, Personne::Sans, true},
    {"24 hours over 5 days", 104, 1500, {5, 5, 5, 5, 4}},
    {"24 hours over 4 days", 104, 1500, {6, 6, 0, 6, 6}},
    {"24 hours over 3 days", 104, 1500, {8, 0, 8, 0, 8}},
    {"28 hours without Wednesday", 121.33, 2100, {7, 7, 0, 7, 7}},
    {"Tuesday to Saturday", 151.67, 2100, {0, 7, 7, 7, 7, 7}},
    {"Wednesday to Sunday", 151.67, 1900, {0, 0, 7, 7, 7, 7, 7}},
    {"weekends only", 69.33, 1100, {0, 0, 0, 0, 0, 8, 8}},
    {"39 hours, short on Friday", 169, 2480, {8, 8, 8, 8, 7}},
    {"long days", 151.67, 2300, {12, 12, 11}},
    {"paid for more than he is to work", 160, 12, {7, 7, 7, 7, 7}, Personne::Le_sien, true},
    {"weekends, paid by the hour", 69.33, 15, {0, 0, 0, 0, 0, 8, 8}, Personne::Le_sien, true},
};

class Weeks : public Events {
protected:
    Weeks() { EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); }

    void hire(const Personne& personne, int numero, DayNumber embauche = jan(1))
    {
        hirePaid(QString::number(numero), personne.salaire);
        fiche().FP_Societe_.DateDEmbauche = embauche;
        enterCumul(Cumul::HoraireContrat, personne.contrat);
        if (personne.horaire) {
            fiche().FP_Salaire_.Type = TypeSalaire::Horaire;
            enterCumul(Cumul::SalaireHoraire, personne.salaire);
        }
        if (personne.planning == Personne::Sans)
            return;
        F_PARFOR_GHR_PSEM modele;
        PARFOR_PrepareCleGHRPSEM(modele, numero);
        modele.GS_.P_.Jour_Ferie = modele.GS_.P_.Jour_Ferme = 1;
        for (int jour = 0; jour < 7; ++jour)
            modele.GS_.P_.Jours_[(jour + Lundi) % 7].HTrav = personne.heures[jour];
        chomeSelonSesHeures(modele);
        const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
        *modeles = modele;
        ASSERT_TRUE(written(SCREER(modeles)) && accordePlanningDuModele(modele, true));
        fiche().FP_GHR_CodePAM = codeDuPlanning(numero);
    }

    // The weeks that are free have the hours of that model.
    void plansItsYear(int numero, int free,
                      const std::function<bool(const SemaineCalendrier&)>& isFree)
    {
        const PlanningAnnuel hers{.type = TypeCalendrier::PlanningSalarie,
                                  .modeleHebdomadaire = numero,
                                  .code = fiche().FP_GHR_CodePAM.text(),
                                  .salarie = fiche().SA_No_Salarie};
        const auto calendriers = openFile<F_GHRCAL>();
        CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, hers);
        for (SemaineCalendrier& semaine : semaines) {
            if (semaine.debut != 0 && isFree(semaine)) {
                semaine.modele = free;
                semaine.saisie = true;
            }
        }
        ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, hers, semaines));
    }

    void generate()
    {
        ContexteEvaluation contexte(owner());
        GHR_GenereEtValoriseTemps(contexte, {.periode = {jan(1), jan(31)}, .automatique = true});
        save();
    }

    // An absence whose hours are those of its dates.
    F_GHRSAL isAway(const QString& nature, Periode jours)
    {
        return addEvent(nature, jours, 0, [&](F_GHRSAL& e) {
            ContexteEvaluation contexte(owner());
            e.CT_Nombre = contexte.donnees->nature(nature)->NE_NombreDefaut;
            prendLesHeuresDeSesDates(contexte, e);
        });
    }

    void isBack(const F_GHRSAL& absence)
    {
        ContexteEvaluation contexte(owner());
        ASSERT_TRUE(EVT_SupprimeEvenement(*contexte.donnees, absence));
    }

    void isPaidUntil(DayNumber jour)
    {
        const QString matricule = fiche().SA_Matricule;
        save();
        periodIs({jan(1), jour})(matricule);
        closesAloneOn(matricule, 0);
        select(matricule);
    }

    static double heures(const Personne& personne, Periode jours)
    {
        double sum = 0;
        for (int jour = jours.debut; jour <= jours.fin; ++jour)
            sum += personne.heures[(JourDeLaSemaine(DayNumber(jour)) - Lundi + 7) % 7];
        return sum;
    }
};

TEST_F(Weeks, AnAbsenceTakesItsPartOfTheHoursOfTheMonth)
{
    const Periode mois{jan(1), jan(31)};
    const struct {
        const char* name;
        const char* nature;
        Periode jours;
    } absences[] = {
        {"ill from Monday to Friday", "0110", {jan(12), jan(16)}},
        {"unpaid over a weekend", "0100", {jan(8), jan(13)}},
        {"away on New Year's Day", "0100", {jan(1), jan(2)}},
        {"an accident, all but the last week", "0120", {jan(1), jan(25)}},
        {"ill all the month", "0110", mois},
    };
    int numero = 20;
    for (const bool generated : {false, true}) {
        for (const Personne& personne : personnes) {
            // What is generated makes no difference: one kind tells.
            for (const auto& absence : std::span(absences).first(generated ? 1 : 5)) {
                SCOPED_TRACE(QString("%1, %2%3")
                                 .arg(personne.name, absence.name, generated ? ", generated" : "")
                                 .toStdString());
                hire(personne, ++numero);
                if (generated)
                    generate();
                isAway(absence.nature, absence.jours);
                const double lost = heures(personne, absence.jours), all = heures(personne, mois);
                const bool isMistake = lost == 0 && absence.nature == QString("0100");
                ASSERT_EQ(bool(calculate()), !isMistake);
                const double brut = lost == all        ? 0
                                    : personne.horaire ? personne.prixDUneHeure() *
                                                             std::max(personne.contrat - lost, 0.0)
                                                       : personne.salaire * (1 - lost / all);
                EXPECT_NEAR(cumul(Cumul::Brut), brut, personne.roundings());
            }
        }
    }
}

TEST_F(Weeks, AnIncompleteMonthPaysItsPartOfTheHoursOfTheMonth)
{
    int numero = 20;
    for (const bool generated : {false, true}) {
        for (const Personne& personne : personnes) {
            for (const int embauche : {6, 12, 24}) {
                SCOPED_TRACE(QString("%1, hired on %2%3")
                                 .arg(personne.name)
                                 .arg(embauche)
                                 .arg(generated ? ", generated" : "")
                                 .toStdString());
                hire(personne, ++numero, jan(embauche));
                fiche().FP_Salaire_.DebutPeriodePaie = jan(embauche);
                if (generated)
                    generate();
                ASSERT_TRUE(calculate());
                const double part = heures(personne, {jan(embauche), jan(31)}) /
                                    heures(personne, {jan(1), jan(31)});
                const double salaire = personne.horaire
                                           ? personne.prixDUneHeure() * personne.contrat
                                           : personne.salaire;
                EXPECT_NEAR(cumul(Cumul::Brut), salaire * part, personne.roundings());
            }
        }
    }
}

// The company is closed on weekends, which is no reason to leave out those that he works.
TEST_F(Weeks, TheSameHoursAreTypedOnEachDayThatTheCompanyOrHisWeekHas)
{
    GenerationSurPeriode demande{.nature = parametresTemps().NatureHTrav,
                                 .nombre = Operand::ofValue(9),
                                 .periode = {jan(5), jan(11)}};
    for (int jour = Samedi; jour <= Vendredi; ++jour)
        demande.joursDeSemaine.set(jour);
    int numero = 20;
    for (const Personne& personne : personnes) {
        SCOPED_TRACE(personne.name);
        hire(personne, ++numero);
        save();
        ASSERT_TRUE(editTemps(owner(), [&](ContexteEvaluation& c) {
            return GHR_GenereSurPeriode(c, GrilleHebdomadaire::Reelle, demande);
        }));
        std::vector<int> typed, due{5, 6, 7, 8, 9};
        for (const F_GHRSAL& e :
             evenementsDeLaPeriode(openFile<F_GHRSAL>(), fiche().SA_No_Salarie, demande.periode))
            if (e.EV_Valeur == 9)
                typed.push_back(e.EV_PeriodeDebut - jan(1) + 1);
        for (const int weekend : {10, 11})
            if (personne.heures[weekend - 5] > 0)
                due.push_back(weekend);
        EXPECT_EQ(typed, due);
    }
}

// With another planning or with the same.
TEST_F(Weeks, NewHoursWithinAMonthPayTheirPartOfItsPlannedHours)
{
    const Personne before{"", 104, 1352, {0, 0, 5, 5, 5, 5, 4}};
    const Personne after{"", 43.33, 563.33, {3, 0, 0, 0, 0, 4, 3}};
    int numero = 20;
    for (const Personne& week : {before, after}) {
        hire(after, ++numero);
        const ShortString<10> weekend = fiche().FP_GHR_CodePAM;
        hire(before, ++numero);
        generate();
        isPaidUntil(jan(11));
        enterCumul(Cumul::SalaireMensuel, after.salaire);
        enterCumul(Cumul::HoraireContrat, after.contrat);
        if (week.contrat == after.contrat)
            fiche().FP_GHR_CodePAM = weekend;
        generate();
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(cumul(Cumul::Brut),
                    after.salaire * heures(week, {jan(12), jan(31)}) /
                        heures(week, {jan(1), jan(31)}),
                    0.011);
    }
}

TEST_F(Weeks, AnHourLearntLateCostsWhatItDidInItsOwnMonth)
{
    hirePaid("201", 2580);
    runMonths(1);
    select("201");
    enterCumul(Cumul::SalaireMensuel, 2838);
    addEvent("0100", {jan(12), jan(13)}, 14,
             [](F_GHRSAL& e) { e.EV_DateValidite = JourDepuisDate(1, 2, 2026); });
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::Brut), 2838 - 234.55, 0.001) << "14 of the 154 hours of January";
}

TEST_F(Weeks, OvertimeStartsWhereTheContractEnds)
{
    const auto overtime = [&] {
        ContexteEvaluation contexte(owner());
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche());
        GHR_TraiteHSSalarie(contexte, groupe, periodeDesHeuresSup(fiche(), groupe, 0));
        double heures = 0;
        for (const F_GHRSAL& e : all<F_GHRSAL>()) {
            if (e.SA_No_Salarie == fiche().SA_No_Salarie &&
                e.EV_FlagsControl.test(EtatEvenement::Impose))
                heures += e.EV_Valeur;
        }
        return heures;
    };
    const auto works = [&](int jour, double heures) {
        const auto evenements = openFile<F_GHRSAL>();
        for (F_GHRSAL e : all<F_GHRSAL>()) {
            if (e.SA_No_Salarie != fiche().SA_No_Salarie || e.EV_PeriodeDebut != jan(jour) ||
                !isGenerated(e))
                continue;
            e.EV_Valeur = heures;
            e.CT_Nombre = Operand::ofValue(heures, Operand::Entered);
            *evenements = e;
            ASSERT_TRUE(written(SMODIFIER(evenements)));
        }
    };
    hire({"", 169, 2480, {8, 8, 8, 8, 7}}, 101);
    generate();
    EXPECT_EQ(overtime(), 0) << "39 hours, all of them in his salary";
    EXPECT_EQ(fiche().FP_GHR_ContingentHSEnCours, 3 * 4) << "the yearly quota counts from 35";
    addEvent("0100", {jan(13), jan(13)}, 8);
    EXPECT_EQ(overtime(), 0);
    EXPECT_EQ(fiche().FP_GHR_ContingentHSEnCours, 2 * 4) << "and no week that he didn't work whole";
    hire({"", 151.67, 2480, {8, 8, 8, 8, 7}}, 102);
    generate();
    EXPECT_EQ(overtime(), 3 * 4) << "a planning of 39 hours for a salary of 35";
    const auto rest = [&] {
        ContexteEvaluation contexte(owner());
        ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, fiche());
        groupe.repos.GR_.RC_.Contingent_AnnuelHS = Operand::ofValue(0); // all of them are beyond it
        GHR_TraiteRCSalarie(contexte, groupe, periodeDuRepos(fiche(), groupe, 0));
        return fiche().FP_GHR_SoldeRCCalcul.get();
    };
    EXPECT_EQ(rest(), 3 * 4 - 7) << "a day of 7 hours was given";
    addEvent("0100", {jan(13), jan(13)}, 8);
    EXPECT_EQ(overtime(), 2 * 4) << "31 hours worked in the second week";
    EXPECT_EQ(rest(), 2 * 4 - 7);

    hire({"", 151.67, 2480, {11.67, 11.67, 11.67}}, 105);
    generate();
    EXPECT_EQ(overtime(), 0) << "three nights of 11 h 40, each rounded";
    const auto evenements = openFile<F_GHRSAL>();
    for (const F_GHRSAL& e : all<F_GHRSAL>()) {
        if (e.SA_No_Salarie == fiche().SA_No_Salarie && e.EV_PeriodeDebut == jan(13)) {
            *evenements = e;
            ASSERT_TRUE(written(SDETRUIRE(evenements)));
        }
    }
    EXPECT_EQ(overtime(), 0) << "one of them not generated yet";

    hire({"", 169, 2480, {}, Personne::Sans}, 103);
    generate();
    works(13, 10);
    EXPECT_NEAR(overtime(), 2.2, 1e-9) << "10 hours for 7.80";
    enterCumul(Cumul::HoraireContrat, 151.67); // his generated days follow the contract
    EXPECT_NEAR(overtime(), 3, 1e-9) << "10 hours for 7";

    hire({"", 169, 2480, {}, Personne::Sans}, 104);
    isPaidUntil(jan(13));
    enterCumul(Cumul::HoraireContrat, 151.67);
    generate();
    EXPECT_NEAR(overtime(), 0, 1e-9) << "two days of 7.8 hours and three of 7, all in his salaries";
}

TEST_F(Weeks, TheOvertimeOfAContractIsFreeOfTaxAndChangesNoGrossPay)
{
    hire({"", 169, 2480, {}, Personne::Sans}, 101);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2480);
    EXPECT_NEAR(cumul(Cumul::SalaireHoraire), 14.31, 0.005);
    EXPECT_EQ(value(105, Element::Nombre), 17.33);
    EXPECT_EQ(value(105), 309.99); // at 125 % of that price
    EXPECT_EQ(value(7510, Element::MontantPatronal), -26);
    EXPECT_EQ(cumul(Cumul::NetImposable), 1778.24);

    hire({"", 169, 2480, {}, Personne::Sans}, 102);
    isAway("0110", {jan(1), jan(31)});
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_EQ(value(105), 0);
}

TEST_F(Weeks, TheOvertimeOfAContractByTheHourHasItsPremiumHoweverItIsTyped)
{
    const Personne hourly{"", 169, 13, {}, Personne::Sans, true};
    hire(hourly, 101);
    const auto gross = [this](double hours, double overtime) {
        enterCumul(Cumul::HeuresPeriode, hours);
        enterCumul(90, overtime);
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    };
    // 22 days of 7.80 hours, 0.80 of them beyond 35 a week
    EXPECT_EQ(gross(171.6, 0), 2288);
    EXPECT_EQ(gross(154, 17.6), 2288);
    EXPECT_EQ(value(105), 0);
    EXPECT_EQ(gross(171.6, 2), 2288 + 32.5);
    isAway("0110", {jan(5), jan(9)});
    EXPECT_EQ(gross(132.6, 2), 1768 + 32.5);
    EXPECT_EQ(gross(119, 13.6), 1768);
}

// Of Monday to Friday; the company is closed from 13 to 25 April, and he leaves on 29 May.
TEST_F(Weeks, LeaveTakesTheDaysThatHeWouldHaveWorkedAndTheSaturdaysAfterThem)
{
    const auto day = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    const auto calendriers = openFile<F_GHRCAL>();
    for (int jour = 13; jour <= 25; ++jour)
        ASSERT_TRUE(GHRCAL_MarqueJour(calendriers, 0, day(jour, 4), JourFerme));
    hirePaid("201", 2000);
    fiche().FP_Societe_.DateDepart = day(29, 5);
    const auto taken = [&](Periode jours, const std::function<void(F_GHRSAL&)>& change = {}) {
        const F_GHRSAL conge = addEvent("0200", jours, 0, [&](F_GHRSAL& e) {
            e.CT_Nombre = Operand::ofCode(u"CG_JOURS");
            if (change)
                change(e);
        });
        ContexteEvaluation contexte(owner());
        return valeurPour(contexte, conge, conge.CT_Nombre);
    };
    EXPECT_EQ(taken({jan(12), jan(16)}), 6);
    EXPECT_EQ(taken({day(6, 4), day(10, 4)}), 5) << "Easter Monday is no leave";
    EXPECT_EQ(taken({day(13, 4), day(24, 4)}), 12) << "a closure is";
    EXPECT_EQ(taken({day(29, 5), day(29, 5)}), 1) << "no day counts after his contract";

    const auto sinceNoon = [](F_GHRSAL& e) {
        e.EV_ApresMidi = 1;
        e.EV_Valeur = 1.5;
        e.EV_FlagsControl.set(EtatEvenement::Valorise);
    };
    const auto goesOn = [](F_GHRSAL& e) { e.EV_FlagsControl.set(EtatEvenement::Suite); };
    EXPECT_EQ(taken({jan(22), jan(23)}, sinceNoon), 1.5);
    EXPECT_EQ(taken({jan(24), jan(27)}, goesOn), 3) << "the Saturday between two payslips too";

    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    ASSERT_TRUE(hasRecord(SPREMIERE(modeles, 1)));
    modeles->GS_.P_.Jour_Ferie = Travailles;
    ASSERT_TRUE(written(SMODIFIER(modeles)));
    EXPECT_EQ(taken({day(6, 4), day(10, 4)}), 6) << "who works on holidays takes them off";
    ASSERT_TRUE(GHRCAL_MarqueJour(calendriers, 0, day(6, 4), JourFerme));
    EXPECT_EQ(taken({day(6, 4), day(10, 4)}), 5) << "unless his company is closed on that one";
    ASSERT_TRUE(GHRCAL_MarqueJour(calendriers, 0, day(8, 3), JourOuvre));
    EXPECT_EQ(taken({day(2, 3), day(13, 3)}), 12) << "a Sunday on which the shop opens is none";
}

// The days off between them are those of the illness, until its hours are given back.
TEST_F(Weeks, LeaveStopsWhereAnIllnessStarts)
{
    hire({"", 151.67, 2100, {7, 7, 7, 7, 7}}, 201);
    const F_GHRSAL conge = addEvent("0200", {jan(12), jan(16)}, 0, [](F_GHRSAL& e) {
        e.CT_Nombre = Operand::ofCode(u"CG_JOURS");
    });
    const auto taken = [&] {
        ContexteEvaluation contexte(owner());
        return valeurPour(contexte, conge, conge.CT_Nombre);
    };
    EXPECT_EQ(taken(), 6);
    const Periode malade{jan(17), jan(20)};
    addEvent("0110", malade, 14);
    EXPECT_EQ(taken(), 5);
    addEvent("0110", malade, -14);
    EXPECT_EQ(taken(), 6);
}

// From Tuesday to Saturday; Easter Monday is one of his days off.
TEST_F(Weeks, AHolidayOnADayOffIsLeaveWhereHolidaysAreWorked)
{
    const Periode conge{JourDepuisDate(31, 3, 2026), JourDepuisDate(11, 4, 2026)};
    const auto taken = [&] {
        const F_GHRSAL leave = addEvent(
            "0200", conge, 0, [](F_GHRSAL& e) { e.CT_Nombre = Operand::ofCode(u"CG_JOURS"); });
        ContexteEvaluation contexte(owner());
        return valeurPour(contexte, leave, leave.CT_Nombre);
    };
    hire({"", 151.67, 2100, {0, 7, 7, 7, 7, 7}}, 201);
    EXPECT_EQ(taken(), 11);
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    PARFOR_PrepareCleGHRPSEM(*modeles, 201);
    ASSERT_TRUE(found(SCHERCHER(modeles, 1)));
    modeles->GS_.P_.Jour_Ferie = Travailles;
    ASSERT_TRUE(written(SMODIFIER(modeles)));
    EXPECT_EQ(taken(), 12);
}

// Of one or two days, or with a day off within. Days off go with the days of work before them, and
// a holiday that is all of his week has its own.
TEST_F(Weeks, AHolidayThatIsAllOfAWeekEndsALeaveAsWorkDoes)
{
    const auto day = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    const Semaine mondays{7}, fridays{0, 0, 0, 0, 7}, saturdays{0, 0, 0, 0, 0, 7},
        sundays{0, 0, 0, 0, 0, 0, 7}, mondayAndThursday{7, 0, 0, 7}, weekends{0, 0, 0, 0, 0, 7, 7},
        thursdayAndFriday{0, 0, 0, 7, 7}, everyOtherDay{7, 0, 7, 0, 7}, coach{4, 0, 8, 0, 0, 8, 8},
        fourDays{8, 0, 0, 8, 8, 8};
    const struct {
        const char* name;
        Semaine semaine;
        Periode conge;
        double pris;
    } cases[] = {
        {"15 August is a Saturday", saturdays, {day(8, 8), day(8, 8)}, 6},
        {"told to the eve of his return", saturdays, {day(8, 8), day(21, 8)}, 6},
        {"the Saturdays around it", saturdays, {day(8, 8), day(22, 8)}, 12},
        {"from the holiday on", saturdays, {day(15, 8), day(22, 8)}, 6},
        {"an ordinary Saturday", saturdays, {day(22, 8), day(22, 8)}, 6},
        {"Easter Monday", mondays, {day(30, 3), day(30, 3)}, 6},
        {"two holidays in a row", fridays, {day(24, 4), day(24, 4)}, 6},
        {"1 November is a Sunday", sundays, {day(25, 10), day(25, 10)}, 6},
        {"Ascension", mondayAndThursday, {day(11, 5), day(11, 5)}, 5},
        {"back on the Sunday", weekends, {day(8, 8), day(9, 8)}, 6},
        {"a week of leave with a holiday", thursdayAndFriday, {day(30, 4), day(1, 5)}, 5},
        {"two weeks around Easter Monday", everyOtherDay, {day(30, 3), day(10, 4)}, 11},
        {"the first of them", everyOtherDay, {day(30, 3), day(3, 4)}, 6},
        {"the second of them", everyOtherDay, {day(6, 4), day(10, 4)}, 4},
        {"1 May and the Saturday after it", everyOtherDay, {day(20, 4), day(2, 5)}, 11},
        {"told to the eve of 1 May", everyOtherDay, {day(20, 4), day(30, 4)}, 11},
        {"a Sunday of who rests on Fridays", coach, {day(18, 10), day(18, 10)}, 1},
        {"his weekend", coach, {day(17, 10), day(18, 10)}, 2},
        {"his week", coach, {day(12, 10), day(18, 10)}, 6},
        {"his Sunday, a holiday", coach, {day(31, 10), day(1, 11)}, 1},
        {"to the eve of Whit Monday", fourDays, {day(15, 5), day(23, 5)}, 8},
        {"with Whit Monday and the days off after it", fourDays, {day(15, 5), day(27, 5)}, 8},
        {"and the Thursday", fourDays, {day(15, 5), day(28, 5)}, 11},
    };
    const auto taken = [&](Periode jours) {
        const F_GHRSAL conge = addEvent(
            "0200", jours, 0, [](F_GHRSAL& e) { e.CT_Nombre = Operand::ofCode(u"CG_JOURS"); });
        ContexteEvaluation contexte(owner());
        return valeurPour(contexte, conge, conge.CT_Nombre);
    };
    int numero = 200;
    for (const auto& [name, semaine, jours, pris] : cases) {
        hire({name, 30.33, 400, semaine}, ++numero);
        EXPECT_EQ(taken(jours), pris) << name;
    }
    hire({"two weeks, each told for itself", 30.33, 400, everyOtherDay}, ++numero);
    EXPECT_EQ(taken({day(6, 4), day(10, 4)}) + taken({day(30, 3), day(3, 4)}), 11);

    // Every other Saturday, from 4 July: a day of work takes two weeks.
    constexpr int free = 250, hers = 251;
    hire({"", 15.17, 200, {}}, free);
    hire({"", 15.17, 200, saturdays}, hers);
    const PlanningAnnuel planning{.type = TypeCalendrier::PlanningSalarie,
                                  .modeleHebdomadaire = hers,
                                  .code = fiche().FP_GHR_CodePAM.text(),
                                  .salarie = fiche().SA_No_Salarie};
    const auto calendriers = openFile<F_GHRCAL>();
    CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, planning);
    for (SemaineCalendrier& semaine : semaines) {
        if (semaine.debut != 0 && daysBetween(day(29, 6), semaine.debut) % 14 != 0) {
            semaine.modele = free;
            semaine.saisie = true;
        }
    }
    ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, planning, semaines));
    EXPECT_EQ(taken({day(4, 7), day(4, 7)}), 11) << "14 July is a Tuesday";
    EXPECT_EQ(taken({day(1, 8), day(1, 8)}), 12);
}

// Four weeks earn a month of leave (article L3141-4). A Sunday and most of another week are none.
TEST_F(Weeks, ThePartsOfTwoWeeksMakeNoMoreThanTheirDays)
{
    constexpr int usual = 201, weekend = 202, office = 203;
    const auto worked = [&](Periode stay) {
        fiche().FP_Societe_.DateDEmbauche = fiche().FP_Contrat_.DateDebutt = stay.debut;
        fiche().FP_Societe_.DateDepart = stay.fin;
        return constant("CP_SEM_TOU");
    };
    hire({"", 104, 1500, {6, 0, 6, 0, 0, 6, 6}}, weekend);
    hire({"", 104, 1500, {6, 6, 0, 6, 6}}, usual);
    const PlanningAnnuel hers{.type = TypeCalendrier::PlanningSalarie,
                              .modeleHebdomadaire = usual,
                              .code = fiche().FP_GHR_CodePAM.text(),
                              .salarie = fiche().SA_No_Salarie};
    const auto calendriers = openFile<F_GHRCAL>();
    CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, hers);
    for (SemaineCalendrier& semaine : semaines) {
        if (semaine.debut != 0 && daysBetween(jan(12), semaine.debut) % 14 == 0) {
            semaine.modele = weekend;
            semaine.saisie = true;
        }
    }
    ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, hers, semaines));
    EXPECT_NEAR(worked({jan(18), jan(22)}), 5 / 7., 0.001);
    EXPECT_NEAR(worked({jan(12), jan(23)}), 2, 0.001) << "with the weekend after them";
    hire({"", 151.67, 2000, {7, 7, 7, 7, 7}}, office);
    EXPECT_NEAR(worked({jan(7), jan(20)}), 2, 0.001);
    EXPECT_NEAR(worked({jan(5), jan(30)}), 4, 0.001);
}

// Also when all of the month is generated again.
TEST_F(Weeks, AnotherPlanningWithinAMonthLeavesTheDaysBeforeItAsTheyWere)
{
    constexpr int formerTeam = 201, newTeam = 202;
    hire({"", 151.67, 2000, {7, 7, 7, 7, 7}}, newTeam);
    hire({"", 151.67, 2000, {12, 12, 11}}, formerTeam);
    ASSERT_TRUE(gardeSesSemainesAvant(fiche(), jan(20), codeDuPlanning(newTeam)));
    fiche().FP_GHR_CodePAM = codeDuPlanning(newTeam);
    EXPECT_EQ(gardeDeSonAncienPlanning(fiche(), jan(20)), QStringList());
    generate();
    ContexteEvaluation contexte(owner());
    const HeuresPrevues prevues(contexte, {jan(1), jan(31)});
    for (const auto& [jour, heures] :
         {std::pair(5, 12), {8, 0}, {14, 11}, {19, 12}, {20, 7}, {23, 7}, {26, 7}})
        EXPECT_EQ(prevues(jan(jour)), heures) << jour;
}

// Worked as the new one says: his contract has 26 hours, and its two parts have 19.
TEST_F(Weeks, AWeekThatAnotherPlanningCutsMakesNoExtraHours)
{
    constexpr int formerRota = 201, newRota = 202;
    hire({"", 112.67, 1402.74, {7, 7, 0, 0, 6, 6}}, newRota);
    hire({"", 112.67, 1402.74, {7, 0, 0, 0, 7, 8, 4}}, formerRota);
    ASSERT_TRUE(gardeSesSemainesAvant(fiche(), jan(21), codeDuPlanning(newRota)));
    fiche().FP_GHR_CodePAM = codeDuPlanning(newRota);
    const QString matricule = fiche().SA_Matricule;
    save();
    for (const auto& [jour, heures] : {std::pair(19, 7), {20, 7}, {23, 6}, {24, 6}})
        clocked({{jan(jour), 8 * 60, (8 + heures) * 60}})(matricule);
    select(matricule);
    ContexteEvaluation contexte(owner());
    EXPECT_EQ(HeuresPrevues(contexte, {jan(19), jan(25)}).somme({jan(19), jan(25)}), 19);
    const HeuresNonPayees heures = heuresNonPayees(
        contexte, parametresHeuresSup(*contexte.donnees, fiche()), {jan(19), jan(25)});
    EXPECT_EQ(heures.auDelaDuContrat.heures, 0);
}

TEST_F(Weeks, TheCalendarOfSomebodyShowsHisOwnDaysOff)
{
    int numero = 201;
    for (const Personne& personne : personnes) {
        SCOPED_TRACE(personne.name);
        hire(personne, numero++, jan(5));
        ContexteEvaluation contexte(owner());
        const std::vector<JourDessine> jours =
            GHRCAL_ConstruitJours(contexte, {jan(1), jan(11)}, {});
        EXPECT_EQ(jours[3].code, CodeJour::HorsEmploi);
        EXPECT_FALSE(jours[1].travail);
        for (int jour = 0; jour < 7; ++jour) {
            const JourDessine& dessine = jours[4 + jour];
            EXPECT_EQ(dessine.travail, personne.heures[jour] > 0) << jour;
            EXPECT_EQ(dessine.code == JourOuvre, dessine.travail) << jour;
            EXPECT_NE(dessine.code, JourFerme) << "no day was closed";
        }
    }
}

// Cut on a Friday, the first part counts the Saturday.
TEST_F(Weeks, ALeaveThatGoesOnGivesTheDatesThatEachPayslipCounts)
{
    const DayNumber mondayAfter = JourDepuisDate(2, 2, 2026);
    hirePaid("201", 2000);
    fiche().FP_Salaire_.FinPeriodePaie = jan(30);
    addEvent("0200", {jan(19), JourDepuisDate(6, 2, 2026)}, 0,
             [](F_GHRSAL& e) { e.CT_Nombre = Operand::ofCode(u"CG_JOURS"); });
    ASSERT_TRUE(calculate());
    ContexteEvaluation contexte(owner());
    std::map<DayNumber, double> counted;
    for (const F_GHRSAL& part : all<F_GHRSAL>()) {
        const Periode jours = joursComptes(contexte, part);
        counted[jours.debut] = valeurPour(contexte, part, part.CT_Nombre);
        EXPECT_TRUE(jours.fin == jan(31) || jours.debut == mondayAfter);
    }
    EXPECT_EQ(counted, (std::map<DayNumber, double>{{jan(19), 12}, {mondayAfter, 6}}));
}

TEST_F(Weeks, TrainingHasTheHoursOfItsDatesToo)
{
    const F_GHRSAL formation = isAway("0500", {jan(12), jan(13)});
    ContexteEvaluation contexte(owner());
    EXPECT_NEAR(valeurPour(contexte, formation, formation.CT_Nombre), 14, 0.01);
}

// A school's: 30 hours a week in term time, 25 a week paid all year, and none from 12 January to
// 1 February. Another works every other week.
TEST_F(Weeks, WeeksWithoutHoursAreNoLeaveAndMakeNoHourDearer)
{
    constexpr int free = 201, term = 202, rotation = 203;
    const double hours = 108.33, salary = 1420;
    hire({"", hours, salary, {}}, free);
    const auto plan = [&](int numero, auto isFree) { plansItsYear(numero, free, isFree); };
    const auto leave = [&](Periode jours, const Operand& nombre) {
        F_GHRSAL conge;
        PrepareCleEvenement(conge, fiche().SA_No_Salarie, "0200", jours.debut, 0);
        conge.EV_PeriodeFin = conge.EV_DateValidite = jours.fin;
        conge.CT_Nombre = nombre;
        ContexteEvaluation contexte(owner());
        const QString doubts =
            textesDesDoutes(doutesSurLesAbsences(contexte, std::span(&conge, 1))).join('\n');
        return std::pair(valeurPour(contexte, conge, nombre), doubts.toStdString());
    };
    const Operand itsDates = Operand::ofCode(u"CG_JOURS");
    const auto lost = [&](Periode jours) {
        const F_GHRSAL absence = isAway("0100", jours);
        EXPECT_TRUE(calculate());
        const double brut = cumul(Cumul::Brut);
        isBack(absence);
        return salary - brut;
    };

    hire({"", hours, salary, {7.5, 7.5, 0, 7.5, 7.5}}, term);
    plan(term, [&](const SemaineCalendrier& semaine) {
        return semaine.debut >= jan(12) && semaine.debut <= jan(26);
    });
    EXPECT_EQ(leave({jan(5), jan(9)}, itsDates), std::pair(6., std::string()));
    EXPECT_EQ(leave({jan(12), jan(17)}, itsDates).first, 0);
    EXPECT_THAT(leave({jan(12), jan(17)}, itsDates).second, HasSubstr("aucun jour compté"));
    EXPECT_EQ(leave({jan(12), jan(17)}, Operand::ofValue(6, Operand::Entered)).second, "");
    EXPECT_NEAR(lost({jan(8), jan(8)}), 7.5 * salary / hours, 0.01);
    EXPECT_NEAR(lost({jan(1), jan(31)}), salary, 0.001) << "with its 45 hours";
    // An outing in a week without school: its salary pays those of the others.
    const QString matricule = fiche().SA_Matricule;
    save();
    clocked({{jan(14), 8 * 60, 16 * 60}})(matricule);
    select(matricule);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::Brut) - salary, (2.5 * 1.10 + 5.5 * 1.25) * salary / hours, 0.02);
    EXPECT_EQ(remarquesDuBulletin(owner(), {jan(1), jan(31)}).filter("tiers").join('|'), "");

    const auto startsIn = [](DayNumber first, DayNumber last) {
        return [=](const SemaineCalendrier& semaine) {
            return semaine.debut >= first && semaine.debut <= last;
        };
    };
    const Semaine fourDays{7.5, 7.5, 0, 7.5, 7.5};
    hire({"", hours, salary, fourDays}, 204);
    plan(204, startsIn(JourDepuisDate(29, 12, 2025), jan(26)));
    EXPECT_NEAR(lost({jan(1), jan(31)}), salary, 0.001) << "of a month without hours";
    hire({"", hours, salary, fourDays}, 207);
    plan(207, startsIn(JourDepuisDate(29, 12, 2025), jan(19)));
    EXPECT_NEAR(lost({jan(26), jan(31)}), 30 * salary / hours, 0.01) << "of its only week";
    hire({"", hours, salary, fourDays}, 205);
    plan(205, startsIn(JourDepuisDate(6, 7, 2026), JourDepuisDate(24, 8, 2026)));
    EXPECT_NEAR(lost({jan(5), jan(31)}), salary * 16 / 18, 0.01) << "he has worked for two days";
    hire({"", hours, salary, fourDays}, 206, jan(29));
    plan(206, startsIn(jan(1), jan(19)));
    fiche().FP_Salaire_.DebutPeriodePaie = jan(29);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::Brut), salary * 2 / 22, 0.01) << "of the weekdays, not of six days";

    // A coach, who works for two weeks between his free ones of the summer
    const DayNumber august = JourDepuisDate(3, 8, 2026);
    hire({"", 52, 858, {5, 0, 7, 5, 0}}, 208);
    plan(208, [&](const SemaineCalendrier& semaine) {
        return semaine.debut >= JourDepuisDate(6, 7, 2026) &&
               semaine.debut <= addDays(august, 21) && semaine.debut != august &&
               semaine.debut != addDays(august, 7);
    });
    EXPECT_EQ(leave({august, addDays(august, 12)}, itsDates).first, 11) << "without 15 August";
    fiche().FP_Societe_.DateDepart = jan(31);
    ASSERT_TRUE(calculate());
    const auto saidToLeaver = [&] {
        return remarquesDuBulletin(owner(), {jan(1), jan(31)}).filter("avant la fin").join('|');
    };
    EXPECT_TRUE(saidToLeaver().contains("Ajoutez 346,50")) << saidToLeaver().toStdString();
    enter(110, Element::MontantSalarial, 346.50);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(saidToLeaver(), "");
    fiche().FP_Contrat_.DateDebutt = JourDepuisDate(1, 9, 2023);
    enter(110, Element::MontantSalarial, 0);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(saidToLeaver(), "");
    line(110).operande(Element::MontantSalarial) = {};
    ASSERT_TRUE(calculate());
    EXPECT_TRUE(saidToLeaver().contains("comparez les heures")) << "another program paid him";

    hire({"", hours, salary, {10, 10, 10, 10, 10}}, rotation);
    plan(rotation, [](const SemaineCalendrier& semaine) { return semaine.numero % 2 == 1; });
    EXPECT_EQ(leave({jan(5), jan(9)}, itsDates), std::pair(12., std::string()));
    EXPECT_NEAR(lost({jan(5), jan(5)}), salary / 10, 0.01) << "of ten days";
}

// Who leaves before his free weeks is paid four months of hours at once. An indemnity counts his
// last three months (article R1234-4), whether they are on his payslip yet or not.
TEST_F(Weeks, ArrearsOfAYearCountInEachOfItsMonths)
{
    constexpr int free = 201, coach = 208, rappel = 110;
    constexpr double salary = 858;
    hire({"", 52, salary, {}}, free);
    hire({"", 52, salary, {5, 0, 7, 5, 0}}, coach);
    plansItsYear(coach, free, [](const SemaineCalendrier& semaine) {
        return semaine.debut >= JourDepuisDate(6, 7, 2026) &&
               semaine.debut <= JourDepuisDate(24, 8, 2026);
    });
    fiche().FP_Societe_.DateAnciennete = JourDepuisDate(1, 1, 2010);
    fiche().FP_Conges_.AncienneteSociete = 16 * 12; // a month of salary
    save();
    runMonths(3);
    leavesOn(JourDepuisDate(30, 4, 2026), "RET")(QString::number(coach));
    select(QString::number(coach));
    ASSERT_TRUE(calculate());
    save();
    ContexteEvaluation contexte(owner());
    const double due = rappelDeLAnnee(contexte).montant;
    EXPECT_GT(due, 100);
    const auto minimum = [this] {
        return minimumDuDepart(owner(), {JourDepuisDate(1, 4, 2026), JourDepuisDate(30, 4, 2026)})
            .montant;
    };
    EXPECT_NEAR(minimum(), salary + due / 4, 0.02);
    enter(rappel, Element::MontantSalarial, due);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(minimum(), salary + due / 4, 0.02);
}

TEST_F(Weeks, AnAbsenceOnDaysOffIsNamed)
{
    hire({"", 151.67, 2000, {0, 7, 7, 7, 7, 7}}, 201);
    const auto said = [&](const QString& nature, Periode jours) {
        const F_GHRSAL absence = isAway(nature, jours);
        const std::string doubts = [&] {
            ContexteEvaluation contexte(owner());
            return textesDesDoutes(doutesSurLesAbsences(contexte, std::span(&absence, 1)))
                .join('\n')
                .toStdString();
        }();
        isBack(absence);
        return doubts;
    };
    EXPECT_THAT(said("0100", {jan(12), jan(12)}), HasSubstr("aucune heure comptée"));
    EXPECT_EQ(said("0100", {jan(12), jan(13)}), "");
    EXPECT_EQ(said("0110", {jan(11), jan(12)}), "") << "an illness may go on over them";
}

TEST_F(Weeks, WhatIsKeptOrPaidMeanwhileCounts)
{
    hirePaid("201", 4005);
    enter(600, Element::MontantSalarial, 200);
    isAway("0110", {jan(1), jan(19)});
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(2200, Element::Plafond), 4005) << "he keeps his car";
    EXPECT_EQ(cumul(Cumul::PlafondSalarie), 4005) << "and the payslip shows it";

    hire({"", 151.67, 12, {}, Personne::Sans, true}, 202);
    enterCumul(Cumul::HeuresPeriode, 81.67);
    enterCumul(Cumul::CongesPris, 12);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::HeuresRemunerees), 151.67, 0.005) << "with two weeks of leave";
}

// Guards have 140 hours in each four weeks, in another order each time, and know them up to the end
// of the month. The other weeks have the usual hours.
TEST(WeeksThatAlternate, HaveTheHoursOfTheirContractWhicheverAreKnown)
{
    std::vector<double> order{48, 24, 36, 32}, heures;
    for (int period = 0; period < 12; ++period) {
        std::ranges::next_permutation(order);
        heures.insert(heures.end(), order.begin(), order.end());
    }
    for (int premiere = 8; premiere < 30; ++premiere) {
        for (const int weeks : {4, 5}) {
            std::vector<double> connues(heures.begin(), heures.begin() + premiere + weeks);
            connues.resize(premiere + 15, 28);
            const MoyenneDesSemaines moyenne =
                moyenneDesSemaines(connues, premiere, premiere + weeks - 1);
            EXPECT_LE(moyenne.moins, 35) << premiere;
            EXPECT_GE(moyenne.plus, 35) << premiere;
        }
    }
    const std::vector<double> toujours(20, 28);
    EXPECT_EQ(moyenneDesSemaines(toujours, 5, -1).plus, 28);
    EXPECT_EQ(moyenneDesSemaines(toujours, 5, 9).plus, 28);
}

// Five teams take turns in five weeks, 33.60 hours on average. One of them may be another for once.
TEST(WeeksThatAlternate, HaveTheHoursOfTheirContractWhateverTheirOrderAndOneShortWeek)
{
    for (int first = 0; first < 5; ++first) {
        for (int changed = 0; changed < 15; ++changed) {
            std::vector<double> heures;
            for (int week = 0; week < 15; ++week)
                heures.push_back((week + first) % 5 == 0 ? 40 : 32);
            heures[changed] -= 8;
            const MoyenneDesSemaines moyenne = moyenneDesSemaines(heures, 0, -1);
            EXPECT_LE(moyenne.moins, 33.61) << first << ' ' << changed;
            EXPECT_GE(moyenne.plus, 33.59) << first << ' ' << changed;
        }
    }
}

} // namespace
} // namespace ravo::test
