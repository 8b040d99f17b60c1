// What happened before a company's first month here, and is learnt in that month or the next one:
// it is paid, or named with the way to pay it.
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "support/import/workbooks.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

struct Person {
    const char* matricule;
    int salary;
    const char* hours = "151,67";
};

class TakeoverLearntLate : public ::testing::Test {
protected:
    TakeoverLearntLate() { EXPECT_TRUE(installImportFormats()); }

    // Open in July, with the pay of the months before.
    void start(const std::vector<Person>& people)
    {
        company.reset();
        company.emplace(2026, 7);
        QString staff = "Matricule;Nom;Date d'embauche;Modèle de bulletin;Salaire;Horaire mensuel;"
                        "Reste à prendre;Brut de l'année précédente;Congés acquis cette année\n";
        QString items = "Matricule;Date;Rubrique;Montant salarial\n";
        QString cumuls = "Matricule;Date;Constante;Valeur\n";
        for (const auto& [matricule, salary, hours] : people) {
            staff += QString("%1;ROUX;01/03/2021;1;%2;%3;10;%4;2,5\n")
                         .arg(matricule)
                         .arg(salary)
                         .arg(hours)
                         .arg(12 * salary);
            for (int month = 1; month < 7; ++month) {
                const QString row = QString("%1;%2;").arg(
                    matricule, FormateDate(DonneFinDeMois(JourDepuisDate(1, month, 2026))));
                items += row + QString("100;%1\n").arg(salary);
                for (const char* cumul : {"BRUT", "BRUT_CONGE"})
                    cumuls += row + QString("%1;%2\n").arg(cumul).arg(salary);
                for (const char* cumul : {"H_PERIODE", "H_PAYEES", "H_TRAVAIL"})
                    cumuls += row + QString("%1;%2\n").arg(cumul, hours);
            }
        }
        importWorkbook("SALARIES", staff);
        importWorkbook("HR", items);
        importWorkbook("HC", cumuls);
    }

    std::string remarks() { return company->remarksOfAll().toStdString(); }

    double gross(const char* matricule)
    {
        company->select(matricule);
        return company->cumul(Cumul::Brut);
    }

    std::optional<MonthCompany> company;
    RecordedInteraction user;
};

// Clocked, or entered as what they are: both are paid, once.
TEST_F(TakeoverLearntLate, HoursOfTheFormerMonthsArePaid)
{
    const std::vector<Person> people{
        {"0001", 1300, "104"}, {"0002", 1300, "104"}, {"0003", 2200}, {"0004", 2200}};
    for (const bool onceClosed : {false, true}) {
        SCOPED_TRACE(onceClosed);
        start(people);
        if (onceClosed)
            company->runMonths(1);
        QString clock = "Matricule;Nature;Du;De;Au;À\n";
        for (DayNumber day = JourDepuisDate(8, 6, 2026); day <= JourDepuisDate(12, 6, 2026); ++day)
            clock += QString("0001;1000;%1;08:00;%1;14:00\n0003;1000;%1;08:00;%1;17:00\n")
                         .arg(FormateDate(day));
        importWorkbook("PT", clock);
        importWorkbook("ABSENCES", "Matricule;Nature;Du;Au;Nombre\n"
                                   "0002;0320;12/06/2026;12/06/2026;6\n"
                                   "0004;0300;12/06/2026;12/06/2026;8\n"
                                   "0004;0310;12/06/2026;12/06/2026;2\n");
        for (const bool isPaid : {true, false}) {
            EXPECT_EQ(remarks(), "");
            EXPECT_EQ(gross("0001"), gross("0002"));
            EXPECT_EQ(gross("0003"), gross("0004"));
            EXPECT_EQ(gross("0001") > 1300, isPaid);
            EXPECT_EQ(gross("0003") > 2200, isPaid);
            company->runMonths(1);
        }
    }
}

// A clock may come for days whose hours the former payslip had already paid.
TEST_F(TakeoverLearntLate, HoursThatTheFormerProgramPaidAreNotPaidAgain)
{
    for (const int closed : {0, 1}) {
        SCOPED_TRACE(closed);
        start({{"0001", 1300, "104"}});
        importWorkbook("HR", "Matricule;Date;Rubrique;Nombre;Base;Montant salarial\n"
                             "0001;30/06/2026;220;2,4;12,5;33\n"
                             "0001;30/06/2026;230;3,6;12,5;56,25\n");
        company->runMonths(closed);
        QString clock = "Matricule;Nature;Du;De;Au;À\n";
        for (DayNumber day = JourDepuisDate(8, 6, 2026); day <= JourDepuisDate(12, 6, 2026); ++day)
            clock += QString("0001;1000;%1;08:00;%1;14:00\n").arg(FormateDate(day));
        importWorkbook("PT", clock);
        remarks(); // calculates
        EXPECT_EQ(gross("0001"), 1300);
    }
}

TEST_F(TakeoverLearntLate, ARaiseNamesWhatTheFormerMonthsLack)
{
    constexpr double aMonth = 200;
    for (const int closed : {0, 1}) {
        SCOPED_TRACE(closed);
        start({{"0001", 2200}});
        company->runMonths(closed);
        importWorkbook("SALARIES",
                       "Matricule;Salaire;Entrée dans le poste\n0001;2400;01/05/2026\n");
        const double due = (2 + closed) * aMonth;
        EXPECT_THAT(remarks(), HasSubstr("tapez " + formatAmount(due).toStdString()));
        typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, due)("0001");
        EXPECT_EQ(remarks(), "");
        company->runMonths(1);
        EXPECT_EQ(remarks(), "");
    }
    // The former program had paid it.
    start({{"0001", 2400}});
    importWorkbook("SALARIES", "Matricule;Entrée dans le poste\n0001;01/05/2026\n");
    EXPECT_EQ(remarks(), "");
}

TEST_F(TakeoverLearntLate, ADepartureNamesTheLeaveThatIsLeft)
{
    const auto named = [] {
        DonneesDePaie plan;
        return departsASolder(plan).toStdString();
    };
    for (const bool isPaidHere : {true, false}) {
        start({{"0001", 2200}});
        EXPECT_EQ(named(), "");
        leavesOn(JourDepuisDate(19, 6, 2026))("0001");
        EXPECT_THAT(named(), HasSubstr("12,50 jours"));
        if (isPaidHere)
            furtherPayslip(true)("0001");
        else
            importWorkbook("S4", "Matricule;Reste à prendre;Congés acquis cette année\n0001;0;0\n");
        EXPECT_EQ(named(), "");
        remarks(); // calculates
        company->select("0001");
        EXPECT_EQ(company->value(Rubrique::CongesAuDepart) > 0, isPaidHere);
        company->runMonths(1);
        EXPECT_EQ(named(), "");
    }
}

// Ill or on leave without pay since January, he has only had his health cover.
TEST_F(TakeoverLearntLate, WhoHasEarnedNothingLacksNoCumul)
{
    const auto remarksWith = [this](const char* salary) {
        start({});
        importWorkbook("SALARIES", "Matricule;Nom;Date d'embauche;Modèle de bulletin;Salaire;"
                                   "Reste à prendre;Brut de l'année précédente\n"
                                   "0001;ROUX;01/03/2021;1;2200;10;26400\n");
        importWorkbook("HR", QString("Matricule;Date;Rubrique;Montant salarial;Montant patronal\n"
                                     "0001;30/06/2026;6200;20;30\n%1")
                                 .arg(salary));
        return remarks();
    };
    const auto lacksSome = HasSubstr("pas ces cumuls");
    EXPECT_THAT(remarksWith(""), Not(lacksSome));
    EXPECT_THAT(remarksWith("0001;30/06/2026;100;2200;\n0001;30/06/2026;400;2200;\n"),
                Not(lacksSome));
}

// His gross pay is all that the guide asks of a season, and his new contract is paid by itself.
TEST_F(TakeoverLearntLate, AFormerSeasonNeedsNoItems)
{
    std::vector<double> nets;
    for (const bool brought : {false, true}) {
        start({});
        importWorkbook("SALARIES", "Matricule;Nom;Date d'embauche;Fin du contrat;"
                                   "Nature du contrat;Modèle de bulletin;Salaire;"
                                   "Date d'ancienneté\n"
                                   "0001;MERLE;01/07/2026;30/10/2026;SAISON;1;1930;01/12/2025\n");
        if (brought)
            importWorkbook("HC", "Matricule;Date;Constante;Valeur\n0001;31/01/2026;BRUT;1900\n"
                                 "0001;28/02/2026;BRUT;1900\n");
        EXPECT_EQ(remarks(), "");
        company->select("0001");
        nets.push_back(company->cumul(Cumul::NetAPayer));
    }
    EXPECT_EQ(nets[0], nets[1]);
}

} // namespace
} // namespace ravo::test
