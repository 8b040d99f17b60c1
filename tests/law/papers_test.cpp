// What the annual declarations and the certificates of drawn lives tell is what they were paid.
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/documents/final_settlement.h"
#include "core/payroll/documents/paid_items.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/documents/work_certificate.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/training/declaration_2483.h"
#include "features/dadsu/rules/annual_company.h"
#include "features/das/rules/das_preparation.h"
#include "features/ducs/rules/ducs_computation.h"
#include "law/calendar.h"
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

// What a paper says, and what his payslips say.
struct Said {
    const char* paper;
    double amount = 0, paid = 0;
};

// By matricule.
struct Papers {
    std::map<QString, Told> payslips; // of 2026
    std::map<QString, Told> das;
    std::map<QString, Told> dadsu;
    std::map<QString, double> certified;       // of who worked until he left
    std::map<QString, std::vector<Said>> said; // by those of each of his stays
};

// --- What a user does with the papers of a leaver

constexpr int variablePay = 305;
constexpr double lateBonus = 130;
constexpr auto observation = "Vu";
constexpr auto outdatedPaper = "whether it is outdated";

void keepPapers(const QString& matricule)
{
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
    DossierSalarie dossier(*salaries);
    if (dossier.fiche().FP_Societe_.DateDepart == 0)
        return; // he goes on with another contract
    AttestationChomage certificate(dossier);
    certificate.propose();
    certificate.compute(true);
    for (auto& month : certificate.image.FA_.Sal_12mois_) {
        if (month.PeriodeDebut != 0)
            month.Observations = observation;
    }
    EXPECT_TRUE(certificate.save());
    SoldeDeToutCompte receipt(dossier);
    receipt.propose();
    receipt.compute(true);
    EXPECT_TRUE(receipt.save());
}

// He makes them once the last payslip is calculated. Then he is told of a bonus, or that it was
// another one.
void learnsOfABonus(const Life& life, test::Recit& telling)
{
    for (const Contract& contract : life.contracts) {
        const std::optional<Day> end = endOf(contract);
        if (!end || contract.leavingTold != 0 || monthOf(*end) > test::ToldLives::lastMonth)
            continue;
        telling.push_back({monthOf(*end), keepPapers, test::apresLeCalcul});
        telling.push_back({monthOf(*end),
                           test::typed(variablePay, Element::MontantSalarial, lateBonus),
                           test::apresLeCalcul});
    }
}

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

// --- What is declared for all of them together

QString matriculeOf(std::size_t rank)
{
    return QString::number(rank + 1).rightJustified(6, '0');
}

bool isEmployedOn(const Life& life, Day day)
{
    return std::ranges::any_of(
        life.contracts, [=](const Contract& contract) { return law::isEmployedOn(contract, day); });
}

// Each quarter, a fund counts who is there on the last day, and asks for what the payslips owe it.
void compareFunds(const std::vector<Life>& lives)
{
    std::map<int, int> funds; // by item
    for (const F_RUB& item : records(openFile<F_RUB>(), 1))
        funds[item.RU_Rubrique] = item.RU_Caisse;
    struct Owed {
        double amount = 0;
        std::set<QString> staff;
    };
    std::map<std::pair<int, int>, Owed> owed; // by fund and quarter
    std::set<QString> there[4];
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        for (int quarter = 0; quarter < 4; ++quarter) {
            if (isEmployedOn(lives[rank], firstDay(3 * quarter + 4) - std::chrono::days(1)))
                there[quarter].insert(matriculeOf(rank));
        }
    }
    for (const F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
        const CalendarDate date = DateDepuisJour(line.HC_Date);
        if (date.annee != 2026)
            continue;
        const int quarter = (date.mois - 1) / 3;
        Owed& ofFund = owed[{funds[line.HC_Rubrique], quarter + 1}];
        const double amount = line.HC_Montant_Salarial + line.HC_Montant_Patronal;
        ofFund.amount += amount;
        if (amount != 0 && there[quarter].contains(line.SA_Matricule))
            ofFund.staff.insert(line.SA_Matricule);
    }
    for (const F_ETA& site : records(openFile<F_ETA>(), 1))
        EXPECT_TRUE(attachToCaisses(site.ET_Code));
    for (int month = 1; month <= 12; month += 3) {
        const BilanDUCS bilan = DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere(),
                                                    .genre = GenreDUCS::Trimestre,
                                                    .periode = periodOfMonths(month, 2026, 3)});
        EXPECT_EQ(bilan.issue, BilanDUCS::Calculee);
    }
    int declarations = 0;
    for (const F_DUCS1& declared : records(openFile<F_DUCS1>(), 1)) {
        if (declared.D1_Trimestre == 0) // it sums up the year
            continue;
        SCOPED_TRACE(QString("fund %1, quarter %2")
                         .arg(int(declared.EC_Caisse))
                         .arg(int(declared.D1_Trimestre))
                         .toStdString());
        const Owed& ofFund = owed[{declared.EC_Caisse, declared.D1_Trimestre}];
        constexpr double roundings = 15; // of each line to the euro
        EXPECT_EQ(std::size_t(declared.D1_Effectifs_.Total), ofFund.staff.size());
        EXPECT_NEAR(declared.D1_MontantAPayer, ofFund.amount, roundings);
        ++declarations;
    }
    EXPECT_GT(declarations, 4);
}

// That of the training has who goes on after the year, and the pay of each stay by its contract.
void compareTraining(const std::vector<Life>& lives)
{
    const Day yearEnd = firstDay(13) - std::chrono::days(1);
    int staff = 0;
    double gross = 0, ofFixedTerms = 0;
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        const Life& life = lives[rank];
        staff += isEmployedOn(life, yearEnd) && isEmployedOn(life, firstDay(13));
        const auto salaries = openFile<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, matriculeOf(rank))));
        HistoriqueDePaie paie;
        paie.readEarlier(*salaries, {PremierJour, fromQDate(dateOf(yearEnd))});
        for (const BulletinPaye& payslip : paie.bulletins()) {
            // The end of a stay may be paid after it.
            const Contract* paid = &life.contracts.front();
            for (const Contract& contract : life.contracts) {
                if (fromQDate(dateOf(contract.hired)) <= payslip.affectation.HA_FinPaiement)
                    paid = &contract;
            }
            const auto known = payslip.cumuls.find(Cumul::Brut);
            const double amount = known == payslip.cumuls.end() ? 0 : known->second;
            gross += amount;
            // A season owes nothing, nor does one that goes on as a permanent contract: then what
            // was paid is given back (L6331-6).
            const Contract* next = paid == &life.contracts.back() ? nullptr : paid + 1;
            const bool goesOn = next && next->nature == Nature::Permanent && paid->term &&
                                next->hired == *paid->term + std::chrono::days(1) &&
                                next->hired <= yearEnd;
            constexpr double withItsLeave = 1.115; // which a fund pays (D243-0-2)
            const double owing = life.hasFund ? amount * withItsLeave : amount;
            ofFixedTerms += paid->nature != Nature::FixedTerm || goesOn ? 0 : owing;
        }
    }
    TForm2483 form;
    ASSERT_TRUE(form.Calcule(
        periodOfMonths(1, 2026, 12), [](const F_FORMATION&) { return true; }, [] { return true; }));
    constexpr double roundings = 5;
    EXPECT_EQ(form.derivees.hommes + form.derivees.femmes, staff);
    EXPECT_NEAR(form.fiche.CER_MontantDesSalarairesVerses, gross, roundings);
    EXPECT_NEAR(form.fiche.CER_SalairesDesCDD, ofFixedTerms, roundings);
}

double total(const AttestationChomage& certificate)
{
    const auto& zones = certificate.image.FA_;
    double all = zones.SalairesBruts + zones.Indem_CongesPayes + zones.Total_IndemRupture;
    for (const auto& month : zones.Sal_12mois_)
        all += month.SalaireBrut;
    for (const auto& bonus : zones.Primes_)
        all += bonus.Montant;
    return all;
}

// Once they are worked out again, the papers that were kept say what new ones do, and they knew
// whether they needed it. What was typed stays.
void lookAtKept(DossierSalarie& dossier, std::vector<Said>& said)
{
    AttestationChomage certificate(dossier), fresh(dossier);
    SoldeDeToutCompte receipt(dossier), freshReceipt(dossier);
    if (!certificate.load() || !receipt.load())
        return;
    const DayNumber end = fresh.image.FA_.DernierJour = certificate.image.FA_.DernierJour;
    fresh.compute(true);
    const bool isOutdated = std::abs(total(certificate) - total(fresh)) > 0.005;
    said.push_back(
        {outdatedPaper, double(!certificate.controle().ecarts.empty()), double(isOutdated)});
    certificate.compute(false);
    said.push_back({"a certificate that is worked out again", total(certificate), total(fresh)});
    for (const auto& month : certificate.image.FA_.Sal_12mois_) {
        if (month.PeriodeDebut != 0 && month.PeriodeFin < DonneDebutDeMois(end)) {
            EXPECT_EQ(month.Observations, observation);
        }
    }
    freshReceipt.image.SC_.SC_DernierJour = receipt.image.SC_.SC_DernierJour;
    freshReceipt.compute(true);
    receipt.compute(false);
    if (freshReceipt.seulementApres() == 0)
        said.push_back({"a receipt that is worked out again", receipt.image.SC_.NetAPayer,
                        freshReceipt.image.SC_.NetAPayer});
}

void lookAtStays(DossierSalarie& dossier, std::vector<Said>& said)
{
    const PaieDesDocuments paie(dossier, PremierJour);
    const auto stays = presencesDe(dossier.fiche());
    for (std::size_t rank = 0; rank < stays.size(); ++rank) {
        constexpr int monthsOfACertificate = 364;
        const DayNumber hired = stays[rank].DateDEmbauche, left = stays[rank].DateDepart;
        const DayNumber next =
            rank + 1 < stays.size() ? stays[rank + 1].DateDEmbauche.get() : DernierJour;
        if (left == 0 || daysBetween(hired, left) > monthsOfACertificate)
            continue;
        double gross = 0, net = 0, hours = 0;
        for (const BulletinDeDocument& payslip : paie.bulletins()) {
            if (payslip.HA_FinPaiement < hired || payslip.HA_FinPaiement >= next)
                continue;
            if (payslip.HA_DebutPaiement <= left)
                hours = paie.cumul(Cumul::HoraireContrat, payslip);
            gross += paie.cumul(Cumul::Brut, payslip);
            net = paie.cumul(Cumul::NetAPayer, payslip);
        }
        AttestationChomage certificate(dossier);
        certificate.image.FA_.DernierJour = left;
        certificate.compute(true);
        if (dernierJourTravaille(dossier, left) == left)
            said.push_back({"the certificate of a stay",
                            total(certificate) + certificate.payeEnsuite().brut, gross});
        said.push_back({"the weekly hours of a stay", certificate.image.FA_.Horaire_Interesse,
                        std::round(hours * 1200 / 52) / 100});
        SoldeDeToutCompte receipt(dossier);
        receipt.image.SC_.SC_DernierJour = left;
        receipt.compute(true);
        said.push_back({"the receipt of a stay", receipt.image.SC_.NetAPayer, net});
        CertificatDeTravail work(dossier);
        work.auPlusTard = left;
        work.compute(true);
        said.push_back({"the first day that his employer certifies", double(work.image.entree),
                        double(hired)});
        said.push_back({"the last one", double(work.image.sortie), double(left)});
    }

    // Whoever came in the month of the stoppage has his first days before it, which the payslip of
    // that month pays with others.
    const auto ofHisFirstDays = [&](DayNumber start, DayNumber end) -> const BulletinDeDocument* {
        const auto& payslips = paie.bulletins();
        const auto first = std::ranges::find_if(payslips, [=](const BulletinDeDocument& payslip) {
            return payslip.HA_DebutPaiement == start && payslip.HA_Date > end;
        });
        return paie.entre(start, end).empty() && first != payslips.end() ? &*first : nullptr;
    };
    AttestationMaladie illness(dossier);
    illness.propose();
    illness.compute(true);
    const auto& zones = illness.image.FM_;
    double certified = 0, paid = 0;
    for (const auto& month : zones.AM_)
        certified += month.MontantSoumis;
    // What came between two stays is of the one before it.
    const auto isBetween = [&](const BulletinDeDocument& payslip) {
        for (std::size_t rank = 1; rank < stays.size(); ++rank) {
            if (stays[rank - 1].DateDepart < payslip.HA_DebutPaiement &&
                payslip.HA_FinPaiement < stays[rank].DateDEmbauche &&
                stays[rank].DateDEmbauche <= addDays(zones.AM_DernierJour, 1))
                return true;
        }
        return false;
    };
    for (const BulletinDeDocument& payslip : paie.entre(zones.AM_Debut, zones.AM_Fin))
        paid += isBetween(payslip) ? 0 : paie.cumul(Cumul::Brut, payslip);
    if (!ofHisFirstDays(zones.AM_Debut, zones.AM_Fin))
        said.push_back({"the certificate of an illness", certified, paid});

    AttestationAccident accident(dossier);
    accident.propose();
    accident.compute(true);
    const auto& reference = accident.image.AAT_;
    const DayNumber after = addDays(reference.AAT_Fin, 1);
    if (!estPresent(sejourDu(dossier.fiche(), reference.AAT_Fin).FP_Societe_, after))
        return; // what ends a contract is no pay of reference
    const auto& line = reference.AAT_TabSalRef_[0];
    paid = 0;
    constexpr int yearlyBonus = 310; // stands on the line of what is paid once a year
    for (const BulletinDeDocument& payslip : paie.entre(reference.AAT_Debut, reference.AAT_Fin)) {
        const LignePayee* bonus = payslip.paye->ligne(yearlyBonus);
        paid += paie.cumul(Cumul::Brut, payslip) -
                (bonus ? bonus->valeurs[std::size_t(Element::MontantSalarial)] : 0);
    }
    double certifiedGross = line.MtBrut + line.IndPrGrat + line.AvPourb;
    if (const BulletinDeDocument* first = ofHisFirstDays(reference.AAT_Debut, reference.AAT_Fin)) {
        certifiedGross = line.MtBrut; // the others are those of a whole month
        const double monthly = paie.cumul(Cumul::SalaireMensuel, *first);
        paid = monthly != 0 ? monthly
                            : paie.cumul(Cumul::HoraireContrat, *first) *
                                  paie.cumul(Cumul::SalaireHoraire, *first);
    }
    said.push_back({"the certificate of an accident", certifiedGross, paid});
}

void certify(Papers& papers)
{
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        DossierSalarie dossier(salarie);
        lookAtStays(dossier, papers.said[salarie.SA_Matricule]);
        lookAtKept(dossier, papers.said[salarie.SA_Matricule]);
        AttestationChomage certificate(dossier);
        certificate.propose();
        certificate.compute(true);
        if (certificate.image.FA_.DernierJour == dossier.fiche().FP_Societe_.DateDepart)
            papers.certified[salarie.SA_Matricule] = total(certificate);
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
        // Three stays, with other hours
        "seasonal 2026-02-02 2026-03-31, pays 1900 for 151.67, "
        "fixed 2026-05-04 2026-06-30, pays 1350 for 104, "
        "permanent 2026-09-01, pays 2100 for 151.67, left 2026-12-31 resignation",
    };
    std::vector<Life> lives;
    std::ranges::transform(differedOnce, std::back_inserter(lives), lifeOf);
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    auto rank = std::uint64_t(std::max(1, qEnvironmentVariableIntValue("RAVO_SEED"))) << 32;
    for (int drawn = 0; drawn < (count == 0 ? 60 : count); ++drawn, ++rank)
        lives.push_back(drawLife(rank));

    Papers papers;
    const auto hasLateBonus = [&](const Life& life) { return (&life - lives.data()) % 2 == 0; };
    pay(
        lives,
        [&] {
            readPayslips(papers);
            declare(papers);
            certify(papers);
            compareFunds(lives);
            compareTraining(lives);
        },
        law::Told::ByHand,
        [&](const Life& life, test::Recit& telling) {
            if (hasLateBonus(life))
                learnsOfABonus(life, telling);
        });
    int outdated = 0;
    for (const Life& life : lives) {
        SCOPED_TRACE(textOf(life).toStdString());
        const QString matricule = matriculeOf(&life - lives.data());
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
            constexpr double ofAverageMonths = 20;
            EXPECT_NEAR(told.hours, hours, ofAverageMonths);
        }
        const auto certified = papers.certified.find(matricule);
        if (certified != papers.certified.end() && isOneStayOfAYear(life) && !hasLateBonus(life)) {
            EXPECT_NEAR(certified->second, gross, 2);
        }
        for (const auto& [paper, amount, inPayslips] : papers.said[matricule]) {
            EXPECT_NEAR(amount, inPayslips, 0.015) << paper;
            outdated += paper == outdatedPaper && inPayslips != 0;
        }
    }
    EXPECT_GT(outdated, 0);
}

} // namespace
} // namespace ravo::law
