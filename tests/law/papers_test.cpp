// What the annual declarations and the certificates of drawn lives tell is what they were paid.
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "features/dadsu/rules/annual_company.h"
#include "features/das/rules/das_preparation.h"
#include "law/drawn_life.h"
#include "law/life_text.h"
#include "law/paid_lives.h"

#include <gtest/gtest.h>

namespace ravo::law {
namespace {

struct Told {
    double gross = 0;
    double taxable = 0;
    double hours = 0;
};

// By matricule.
struct Papers {
    std::map<QString, Told> payslips; // of 2026
    std::map<QString, Told> das;
    std::map<QString, Told> dadsu;
    std::map<QString, double> certified; // of who worked until he left
};

void readPayslips(Papers& papers)
{
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        Told& his = papers.payslips[line.SA_Matricule];
        if (DateDepuisJour(line.HU_Date).annee != 2026)
            continue;
        if (line.HU_Constante == Cumul::Brut)
            his.gross += line.HU_ValeurCumul;
        else if (line.HU_Constante == Cumul::NetImposable)
            his.taxable += line.HU_ValeurCumul;
    }
}

void declare(Papers& papers)
{
    const BaseDADSU base{GSOC_CheminBase()};
    EXPECT_EQ(Generateur(test::yearToDeclare(), base).generate(), 0);
    for (const F_TDU_PERIODE& period : records(base.fichier<F_TDU_PERIODE>(), 1)) {
        Told& his = papers.dadsu[period.Matricule];
        his.gross += period.BaseBrute;
        his.taxable += period.NetImposable;
        his.hours += period.HeuresPayees;
    }
    EXPECT_EQ(DAS_X2_PrepareDeclaration({.anneesAvant = 1}).issue, BilanDAS::Preparee);
    for (const F_DAS& declared : records(openFile<F_DAS>(), 1))
        papers.das[declared.SA_Matricule] = {declared.DS_Assiette, declared.DS_RevenusDActivite,
                                             declared.DS_HeureSalarie};
}

void certify(Papers& papers)
{
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        DossierSalarie dossier(salarie);
        AttestationChomage certificate(dossier);
        certificate.propose();
        certificate.compute(true);
        const auto& zones = certificate.image.FA_;
        if (zones.DernierJour != dossier.fiche().FP_Societe_.DateDepart)
            continue;
        double& all = papers.certified[salarie.SA_Matricule];
        all = zones.SalairesBruts + zones.Indem_CongesPayes + zones.Total_IndemRupture;
        for (const auto& month : zones.Sal_12mois_)
            all += month.SalaireBrut;
        for (const auto& bonus : zones.Primes_)
            all += bonus.Montant;
    }
}

// Its certificate has all his pay.
bool isOneStayOfAYear(const Life& life)
{
    const Contract& contract = life.contracts.front();
    const std::optional<Day> end = contract.left        ? contract.left
                                   : contract.prolonged ? contract.prolonged
                                                        : contract.term;
    return life.contracts.size() == 1 && end && *end < contract.hired + std::chrono::days(364);
}

TEST(PapersOfDrawnLives, TellWhatWasPaid)
{
    const char* const differedOnce[] = {
        // A month wholly ill of who is paid by the hour
        "fixed hourly 2026-01-01 2026-12-13, pays 28.3 for 121.33, ill 2026-08-21 2026-10-19",
        // More absence than a month has hours, since a closed month had some of it
        "permanent 2026-01-24, pays 1610 for 60.67, ill 2026-10-10 2026-12-08 told 11",
        "permanent 2026-10-18, pays 3390 for 151.67, left 2026-12-13 resignation, "
        "unpaid 2026-11-12 2026-12-11 told 12",
        // Another planning since
        "permanent 2026-01-01, pays 7760 for 151.67, left 2026-10-19 dismissal, "
        "permanent 2027-01-01, pays 1510 for 104 week 0 0 0 0 8 8 8, unpaid 2026-01-23 2026-02-21",
        // Departures learnt late
        "permanent 2026-01-07, pays 2020 for 151.67, left 2026-04-12 dismissal told 5",
        "permanent 2026-01-01, pays 2640 for 121.33, left 2026-07-31 dismissal told 8",
        "permanent 2026-01-01, pays 2660 for 151.67, left 2026-12-28 dismissal told 13",
    };
    std::vector<Life> lives;
    std::ranges::transform(differedOnce, std::back_inserter(lives), lifeOf);
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    auto rank = std::uint64_t(std::max(1, qEnvironmentVariableIntValue("RAVO_SEED"))) << 32;
    for (int drawn = 0; drawn < (count == 0 ? 60 : count); ++drawn, ++rank)
        lives.push_back(drawLife(rank));

    Papers papers;
    pay(lives, [&] {
        readPayslips(papers);
        declare(papers);
        certify(papers);
    });
    int number = 0;
    for (const Life& life : lives) {
        SCOPED_TRACE(textOf(life).toStdString());
        const QString matricule = QString::number(++number).rightJustified(6, '0');
        const std::vector<Due> due = law::due(life);
        double hours = 0, gross = 0;
        for (std::size_t month = 0; month < due.size(); ++month) {
            hours += month < 12 ? due[month].paidHours : 0;
            gross += due[month].gross();
        }
        const Told& paid = papers.payslips[matricule];
        for (const Told& told : {papers.das[matricule], papers.dadsu[matricule]}) {
            constexpr double ofWholeEuros = 3; // in some periods
            EXPECT_NEAR(told.gross, paid.gross, ofWholeEuros);
            EXPECT_NEAR(told.taxable, paid.taxable, ofWholeEuros);
            // Payslips take an absence from the hours of an average month.
            constexpr double ofAverageMonths = 15;
            EXPECT_NEAR(told.hours, hours, ofAverageMonths);
        }
        const auto certified = papers.certified.find(matricule);
        if (certified != papers.certified.end() && isOneStayOfAYear(life)) {
            EXPECT_NEAR(certified->second, gross, 2);
        }
    }
}

} // namespace
} // namespace ravo::law
