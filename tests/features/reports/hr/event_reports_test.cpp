// The reports on events and on the planning, in February on the demonstration company.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/time_tables.h"
#include "core/report-objects/report_kinds.h"
#include "core/session/start_up.h"
#include "features/reports/hr/events/calendar_report.h"
#include "features/reports/hr/events/planning_reports.h"
#include "features/reports/hr/reference_reports.h"
#include "support/core/recorded_interaction.h"
#include "support/features/report_sheet.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {
namespace {

using namespace GenreEdition;
using ::testing::ElementsAre;

class EventReports : public ::testing::Test {
protected:
    EventReports() { AtStartUp::run(); }

    static Sheet sheet(int genre, int variante = 0, const std::map<QString, double>& options = {},
                       Periode periode = {JourDepuisDate(1, 2, 2026), JourDepuisDate(28, 2, 2026)})
    {
        const std::unique_ptr<TObjetEditionGA> edition = createEdition(genre, variante);
        edition->modePeriode = ModePeriode::Dates;
        edition->setPeriode(periode);
        for (const auto& [name, value] : options) {
            DescripteurChamp champ;
            champ.NomDonnee = name;
            edition->resolve(champ).setNumber(value);
        }
        return sheetOf(*edition);
    }

    // And on no other day.
    static void worksOnSundays(const QString& nom)
    {
        constexpr int numero = 41;
        F_PARFOR_GHR_PSEM modele;
        PARFOR_PrepareCleGHRPSEM(modele, numero);
        modele.GS_.P_.Jour_Ferie = Chomes;
        modele.GS_.P_.Jours_[Dimanche].HTrav = 7;
        chomeSelonSesHeures(modele);
        const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
        *modeles = modele;
        ASSERT_TRUE(written(SCREER(modeles)) && accordePlanningDuModele(modele, true));
        const auto fiches = openFile<F_RENSSAL>();
        for (F_RENSSAL& fiche : records(fiches, 1)) {
            if (fiche.FP_Identite_.Nom.text() != nom)
                continue;
            fiche.FP_GHR_CodePAM = codeDuPlanning(numero);
            ASSERT_TRUE(written(SMODIFIER(fiches)));
        }
    }

    RecordedInteraction user;
    OpenSample sample;
};

TEST_F(EventReports, EachVariantListsItsEvents)
{
    const Periode january{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)};
    const Sheet all = sheet(Evenements, TObjetEvStd::Tous, {}, january);
    EXPECT_THAT(all.rows("0200").front().mid(2, 3),
                ElementsAre("26/01/2026", "31/01/2026", "6,00"));
    EXPECT_EQ(all.rows("0300").size(), 2); // the event, then the total of the nature
    const Sheet absences = sheet(Evenements, TObjetEvStd::Absences, {{"parNature", 1}}, january);
    EXPECT_EQ(cents(absences.rows("0110").front()[4]), 2100);
    const Sheet groups = sheet(Evenements, TObjetEvStd::ParGroupeDeNatures, {}, january);
    EXPECT_EQ(groups.rows("0200").front()[2], "6,00");
}

TEST_F(EventReports, TheListOfRestHasTheBalanceThatThePayslipPrints)
{
    const auto fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    fiches->FP_Conges_.CumulsRC = 8;
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    const Sheet rest = sheet(Evenements, TObjetEvStd::Repos);
    ASSERT_EQ(rest.rows("Repos dû (heures)").size(), 1);
    EXPECT_EQ(cents(rest.rows("Repos dû (heures)").front()[4]), 800);
}

// The history takes the leave that a departure settles off the months that earned it.
TEST_F(EventReports, WhoeverLeftHasNoLeaveRatherThanLessThanNone)
{
    const QString gross = "Brut de référence des congés";
    const Periode january{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)};
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, "0002")));
    const auto history = openFile<F_HCUM>();
    PrepareCleHistoConstante(*history, salaries->SA_No_Salarie, Cumul::BrutConges, january.fin, 0);
    ASSERT_TRUE(found(SCHERCHER(history, 1)));
    history->HU_ValeurCumul = -4900;
    ASSERT_TRUE(written(SMODIFIER(history)));
    const auto ofBenali = [&] {
        return cents(sheet(Constantes, 0, {}, january).rows(gross).front()[2]);
    };
    EXPECT_EQ(ofBenali(), -490000); // he is still there: it was put right

    const auto fiches = openFile<F_RENSSAL>();
    for (F_RENSSAL& fiche : records(fiches, 1)) {
        if (fiche.SA_No_Salarie != salaries->SA_No_Salarie)
            continue;
        fiche.FP_Societe_.DateDepart = january.fin;
        ASSERT_TRUE(written(SMODIFIER(fiches)));
    }
    EXPECT_EQ(ofBenali(), 0);
}

TEST_F(EventReports, EventsMayHaveALineADayWithTheirNaturesSideBySide)
{
    const auto natures = openFile<F_GHR>();
    for (F_GHR& nature : records(natures, 1)) {
        nature.NE_CumulEdition = nature.NE_Code == "0200" ? 1 : nature.NE_Code == "0110" ? 2 : 0;
        ASSERT_TRUE(written(SMODIFIER(natures)));
    }
    const Periode january{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)};
    const std::map<QString, double> byDay{{"tri", TriEvenements::ParJour}};
    const Sheet days = sheet(Evenements, TObjetEvStd::AuChoix, byDay, january);
    std::vector<QString> leave;
    for (const QStringList& row : days.rows("0200")) {
        if (!row[2].isEmpty())
            leave.push_back(row[2] + ' ' + row[4]);
    }
    EXPECT_THAT(leave, ElementsAre("26/01/2026 1,00", "27/01/2026 1,00", "28/01/2026 1,00",
                                   "29/01/2026 1,00", "30/01/2026 1,00", "31/01/2026 1,00"));

    std::map<QString, double> inColumns = byDay;
    inColumns["enColonnes"] = 1;
    const Sheet columns = sheet(Evenements, TObjetEvStd::AuChoix, inColumns, january);
    enum { Leave = 4, Illness };
    EXPECT_EQ(cents(columns.rows("Total").back()[Leave]), 600);
    EXPECT_EQ(cents(columns.rows("Total").back()[Illness]), 2100);
}

TEST_F(EventReports, AnAssignmentIsOrderedByItsNumbers)
{
    int number = 12;
    const auto events = openFile<F_GHRSAL>();
    for (F_GHRSAL& event : records(events, 0)) {
        event.SA_No_Salarie = 6;
        event.GT_Affectation1 = "HALLES";
        event.EV_NoAffectation1 = --number; // some of two digits, some of one
        ASSERT_TRUE(written(SMODIFIER(events)));
    }
    const Periode january{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)};
    enum { NumeroAffectation1 = 5 };
    std::vector<int> numbers;
    for (const QStringList& row : sheet(Evenements, TObjetEvStd::ParAffectation,
                                        {{"triSecondaire", NumeroAffectation1}}, january)
                                      .rows("N° Chantier"))
        numbers.push_back(row[0].toInt());
    EXPECT_EQ(numbers.size(), 3);
    EXPECT_TRUE(std::ranges::is_sorted(numbers));
}

TEST_F(EventReports, AssignmentsThatACodeUnitesHaveATotalTogether)
{
    const Periode january{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)};
    constexpr std::array codes{"TILLEUL", "HALLES", "HALTE"};
    std::size_t rank = 0;
    const auto events = openFile<F_GHRSAL>();
    for (F_GHRSAL& event : records(events, 0)) {
        if (event.EV_PeriodeFin > january.fin)
            continue;
        event.SA_No_Salarie = 6;
        event.GT_Affectation1 = codes[rank++ % codes.size()];
        ASSERT_TRUE(written(SMODIFIER(events)));
    }
    const auto tables = openFile<F_GHRTAB>();
    for (const char* code : {"HAL_______", "HAZ_______"}) {
        PrepareCleTableEvenement(*tables, TableTemps::SecondeSerie, code);
        tables->GT_Intitule = "Le port";
        ASSERT_TRUE(written(SCREER(tables)));
    }
    const Sheet list = sheet(Evenements, TObjetEvStd::ParAffectation, {}, january);
    const auto total = [&](const char* code) { return cents(list.rows(code).back()[4]); };
    ASSERT_EQ(list.rows("HAL").size(), 3); // both, and then their total
    EXPECT_GT(total("HALLES"), 0);
    EXPECT_EQ(total("HAL"), total("HALLES") + total("HALTE"));
    EXPECT_TRUE(list.rows("HAZ").empty());
}

TEST_F(EventReports, AbsencesAndOvertimeAddUpToWhatThePayslipsCount)
{
    const Periode january{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)};
    const auto paid = [](int cumul) {
        double sum = 0;
        for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
            if (line.HU_Constante == cumul && line.HU_Date != DateSansFin)
                sum += line.HU_ValeurCumul;
        }
        return sum;
    };
    const Sheet absences = sheet(Evenements, TObjetEvStd::Absences, {}, january);
    const Sheet overtime = sheet(Evenements, TObjetEvStd::HeuresSup, {}, january);
    EXPECT_TRUE(absences.rows("0300").empty());
    for (const auto& [listed, nature, cumul] :
         {std::tuple(&absences, "0110", 101), {&absences, "0200", 51}, {&overtime, "0300", 90}}) {
        EXPECT_GT(paid(cumul), 0);
        EXPECT_EQ(cents(listed->rows(nature).back()[4]), cents(paid(cumul))) << nature;
    }
}

// Of an employee: the last line before the next one.
QStringList totalOf(const Sheet& sheet, const QString& matricule)
{
    const auto begins = [](const QString& text) {
        return [text](const QStringList& row) { return row.value(0).startsWith(text); };
    };
    const auto from = std::ranges::find_if(sheet, begins(matricule + "  "));
    const auto total = std::find_if(from, sheet.end(), begins("Total"));
    return total == sheet.end() ? QStringList() : *total;
}

TEST_F(EventReports, WhatWasDoneStandsBesideThePlanning)
{
    enum { Planned = 6, Done, Difference };
    const Sheet feuille = sheet(FeuilleDeTemps);
    EXPECT_EQ(cents(totalOf(feuille, "0006")[Planned]), 14000);
    EXPECT_EQ(cents(totalOf(feuille, "0005")[Planned]), 11200);
    // Whose hours nobody noted did not stay away.
    EXPECT_THAT(totalOf(feuille, "0007").mid(Done, 2), ElementsAre("", ""));
    EXPECT_TRUE(std::ranges::any_of(feuille.rows("09/02/2026"), [](const QStringList& row) {
        return row.last().startsWith("Absence pour maladie");
    }));
    EXPECT_EQ(cents(feuille.rows("Semaine 7").front()[Planned]), 3500);

    // The weekly models give the dashboard the same hours, in a line for each week.
    const Sheet tableau =
        sheet(TableauDeBord, 0, {{"affichePrevu", 1}, {"ecarts", 1}, {"vueHebdomadaire", 1}});
    for (const char* matricule : {"0005", "0006", "0007"})
        EXPECT_EQ(totalOf(tableau, matricule).mid(Planned, 3),
                  totalOf(feuille, matricule).mid(Planned, 3))
            << matricule;
}

// The sheet of what was done names whoever was away, and has his hours beside those of the grid.
TEST_F(EventReports, ADayOfAbsenceIsNamedOnEachSheetOfHours)
{
    constexpr int unpaid = 7;
    const auto dayOf = [](const Sheet& printed) {
        const Sheet days = printed.rows("09/02/2026");
        const auto away = std::ranges::find_if(
            days, [](const QStringList& row) { return row.last() == u"Absence non rémunérée"; });
        return away == days.end() ? QStringList() : *away;
    };
    EXPECT_EQ(cents(dayOf(sheet(BordereauDesTemps)).value(unpaid)), 700);
    EXPECT_FALSE(dayOf(sheet(TableauDeBord)).isEmpty());
}

// A planning that fills in the hours worked knows nothing of his absences.
TEST_F(EventReports, NobodyWorksOnADayOfAbsenceBecauseItWasPlanned)
{
    enum { Planned = 6, Done };
    const auto evenements = openFile<F_GHRSAL>();
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, "0010")));
    for (const int jour : {9, 23}) { // ill on the first one
        *evenements = {};
        evenements->SA_No_Salarie = salaries->SA_No_Salarie;
        evenements->NE_CodeNature = parametresTemps().NatureHTrav;
        evenements->EV_PeriodeDebut = evenements->EV_PeriodeFin = JourDepuisDate(jour, 2, 2026);
        evenements->EV_Valeur = 7;
        evenements->EV_FlagsControl.set(EtatEvenement::DeLaGrille);
        ASSERT_TRUE(written(SCREER(evenements)));
    }
    EXPECT_EQ(cents(totalOf(sheet(FeuilleDeTemps), "0010")[Done]), 700);
}

// A column for each day, and how many are there.
TEST_F(EventReports, TheCalendarCountsWhoIsThere)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    const Sheet february = sheet(Calendrier);
    EXPECT_EQ(february.row("LE GOFF")[9], "A");
    const QStringList present = february.row("Présents sur");
    EXPECT_EQ(february.row("VIDAL").size(), present.size());
    EXPECT_EQ(present[1], "0"); // a Sunday
    EXPECT_EQ(amountOf(present[9]), amountOf(present[10]) - 1);

    const Periode march{JourDepuisDate(1, 3, 2026), JourDepuisDate(31, 3, 2026)};
    enum { Sunday = 1, Monday };
    const QStringList before = sheet(Calendrier, 0, {}, march).row("Présents sur");
    worksOnSundays("VIDAL");
    const QStringList after = sheet(Calendrier, 0, {}, march).row("Présents sur");
    EXPECT_EQ(amountOf(after[Sunday]), amountOf(before[Sunday]) + 1);
    EXPECT_EQ(amountOf(after[Monday]), amountOf(before[Monday]) - 1);

    const auto tooLong = createEdition(Calendrier);
    tooLong->modePeriode = ModePeriode::Dates;
    tooLong->setPeriode({JourDepuisDate(1, 1, 2026), JourDepuisDate(4, 3, 2026)});
    EXPECT_NE(tooLong->execute(), ResultatEdition::Faite);
    EXPECT_EQ(user.messages.size(), 1);
}

} // namespace
} // namespace ravo::test
