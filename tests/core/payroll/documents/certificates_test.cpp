#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/lists/file_position.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/documents/final_settlement.h"
#include "core/payroll/documents/hiring_declaration.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/documents/work_certificate.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/system_record.h"
#include "core/runtime/texts.h"
#include "support/database/write_faults.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

class Certificates : public CompanyTest {};

TEST_F(Certificates, OneIsKeptWithItsNumberOrNotAtAll)
{
    hire("0001");
    const auto stored = [this] {
        const auto kept = all<F_SALIV_A>();
        return std::pair(int(kept.size()), int(all<F_PAI>()[0].PP_DerNoOrdreAssedic));
    };
    const auto before = stored();
    const auto save = [this] {
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        return attestation.save();
    };
    const auto oldOrNew = [&] {
        const auto now = stored();
        EXPECT_TRUE(now == before || now == std::pair(1, before.second + 1));
    };
    EXPECT_GT(killAtEachWrite(save, oldOrNew, Writes::Disk), 0);
    EXPECT_EQ(failEachWrite(save, [&] { oldOrNew(); }), 2);
    EXPECT_EQ(stored().first, 1);
}

TEST_F(Certificates, ANumberIsGivenOnceWhetherItsCertificateIsKeptOrOnlyPrinted)
{
    hire("0001");
    hire("0002");
    const auto begin = [this](const char* matricule) {
        select(matricule);
        auto dossier = std::make_unique<DossierSalarie>(*files().file<F_SAL>());
        auto certificate = std::make_unique<AttestationChomage>(*dossier);
        certificate->propose();
        certificate->compute(true);
        return std::pair(std::move(dossier), std::move(certificate));
    };
    const auto [first, kept] = begin("0001");
    const auto [second, printed] = begin("0002");
    ASSERT_EQ(kept->image.FA_.NoOrdre, printed->image.FA_.NoOrdre);
    for (int times = 0; times < 2; ++times) {
        EXPECT_EQ(kept->numeroSuivant(), 0) << "its own is free to it";
        ASSERT_TRUE(kept->save());
    }
    const int next = printed->numeroSuivant();
    EXPECT_EQ(next, kept->image.FA_.NoOrdre + 1);
    printed->image.FA_.NoOrdre = next;
    ASSERT_TRUE(printed->noteSortie());
    EXPECT_EQ(printed->numeroSuivant(), 0);
    EXPECT_EQ(begin("0001").second->image.FA_.NoOrdre, next + 1);
}

class PapersOfAStay : public MonthTest {
protected:
    void edit(const std::function<void(SaisieSalarie&)>& change)
    {
        FileOwner owner;
        const auto salaries = owner.files().add<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salaries, "0001")));
        SaisieSalarie saisie(owner);
        ASSERT_TRUE(saisie.load());
        change(saisie);
        ASSERT_FALSE(saisie.prepare());
        ASSERT_TRUE(saisie.write(salaries.recordNumber()));
        saisie.finish();
    }

    // His new certificate, once he has left.
    auto proposed()
    {
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        return attestation.image.FA_;
    }

    // The twelve months, what his leave gave, the net of the settlement, and the months before a
    // stoppage that follows.
    std::vector<double> amountsOf(DayNumber dernierJour)
    {
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.image.FA_.DernierJour = dernierJour;
        attestation.compute(true);
        SoldeDeToutCompte solde(dossier);
        solde.image.SC_.SC_DernierJour = dernierJour;
        solde.compute(true);
        std::vector<double> amounts{attestation.image.FA_.Indem_CongesPayes,
                                    solde.image.SC_.NetAPayer};
        for (const auto& month : attestation.image.FA_.Sal_12mois_)
            amounts.push_back(month.SalaireBrut);
        AttestationMaladie maladie(dossier);
        maladie.corrige({.dernierJour = dernierJour});
        maladie.proposePeriodes();
        maladie.compute(true);
        for (const auto& month : maladie.image.FM_.AM_) {
            amounts.push_back(month.MontantSoumis);
            amounts.push_back(month.SalBrutRetabli);
        }
        AttestationAccident accident(dossier);
        accident.image.AAT_.AAT_TypePaie = AttestationAccident::Bimensuelle;
        accident.corrige({.dernierJour = dernierJour});
        accident.proposeReference();
        accident.compute(true);
        amounts.push_back(accident.paie());
        amounts.push_back(maladie.incompletAvant());
        amounts.push_back(accident.incompletAvant());
        return amounts;
    }

    // Where each of his papers about that day is signed.
    QStringList placesOf(DayNumber dernierJour)
    {
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        QStringList places;
        const auto sign = [&](DocumentSalarie& paper, const ShortString<26>& place) {
            paper.compute(true);
            places << place.text();
        };
        AttestationChomage attestation(dossier);
        attestation.image.FA_.DernierJour = dernierJour;
        sign(attestation, attestation.image.FA_.LieuAttestation);
        SoldeDeToutCompte solde(dossier);
        solde.image.SC_.SC_DernierJour = dernierJour;
        sign(solde, solde.image.SC_.LieuAttestation);
        CertificatDeTravail certificat(dossier);
        certificat.auPlusTard = dernierJour;
        sign(certificat, certificat.image.LieuAttestation);
        AttestationMaladie maladie(dossier);
        maladie.corrige({.dernierJour = addDays(dernierJour, -7)});
        sign(maladie, maladie.image.FM_.LieuAttestation);
        AttestationAccident accident(dossier);
        accident.corrige({.dernierJour = addDays(dernierJour, -7)});
        sign(accident, accident.image.AAT_.LieuAttestation);
        return places;
    }

    int colleaguesBefore(const QString& matricule)
    {
        select(matricule);
        DossierSalarie dossier(*files().file<F_SAL>());
        DeclarationEmbauche declaration(dossier);
        declaration.compute(true);
        EXPECT_EQ(declaration.image.EM_.DUE_1erSalarieEtab, matricule == "0001");
        return declaration.image.EM_.DUE_EffEtab_AvantLEmbauche;
    }
};

// His payslip was closed when it was learnt.
TEST_F(PapersOfAStay, EndTheLastMonthWithHimThoughItWasPaidToItsEnd)
{
    const DayNumber left = JourDepuisDate(20, 2, 2026);
    hirePaid("0001", 2000);
    runMonths(2);
    leavesOn(left, "DEM")("0001");
    runMonths(1);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.propose();
    attestation.compute(true);
    const auto& month = attestation.image.FA_.DernierMois_;
    EXPECT_EQ(std::pair(month.Debut.get(), month.Fin.get()),
              std::pair(JourDepuisDate(1, 2, 2026), left));
}

// Article L1224-1: the contract goes on, also when he changes his establishment since.
TEST_F(PapersOfAStay, BeginWithTheContractThatWasTransferred)
{
    const DayNumber hired = JourDepuisDate(1, 1, 2026), before = JourDepuisDate(1, 6, 1998);
    const auto entree = [this] {
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        CertificatDeTravail certificate(dossier);
        certificate.compute(true);
        EXPECT_EQ(certificate.image.periodes[0].debut, certificate.image.entree);
        return certificate.image.entree.get();
    };
    const auto comesBy = [this](const char* kind) {
        edit([=](SaisieSalarie& saisie) { saisie.fiche.FP_Etab_.TypeDEntree = kind; });
    };
    hirePaid("0001", 2000);
    edit([=](SaisieSalarie& saisie) {
        saisie.changeEmbauche(hired);
        saisie.fiche.FP_Societe_.DateAnciennete = before;
    });
    EXPECT_EQ(entree(), hired) << "an agreed seniority";
    comesBy(entreeParTransfert);
    EXPECT_EQ(entree(), before);
    runMonths(1);
    comesBy(entreeParMutation);
    EXPECT_EQ(entree(), before);
}

// Its first employer's payslips were brought here.
TEST_F(PapersOfAStay, HaveThePayOfATransferredContractFromItsFirstEmployer)
{
    const DayNumber january = JourDepuisDate(31, 1, 2026), end = JourDepuisDate(28, 2, 2026);
    hirePaid("0001", 3000);
    edit([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 1, 2026)); });
    runMonths(2);
    const std::vector<double> before = amountsOf(end);
    const auto payslips = openFile<F_HAFF>();
    PrepareCleHistoAffectation(payslips, 1, january, 0);
    ASSERT_TRUE(found(SCHERCHER(payslips, 1)));
    payslips->HA_No_Cloture = 0;
    ASSERT_TRUE(written(SMODIFIER(payslips)));
    edit([](SaisieSalarie& saisie) {
        saisie.changeEmbauche(JourDepuisDate(1, 2, 2026));
        saisie.fiche.FP_Societe_.DateAnciennete = JourDepuisDate(1, 1, 2026);
        saisie.fiche.FP_Etab_.TypeDEntree = entreeParTransfert;
    });
    EXPECT_EQ(amountsOf(end), before);
}

// He asks for the certificate of his first stay after he has come back.
TEST_F(PapersOfAStay, StayTheSameOnceHeHasComeBack)
{
    const DayNumber left = JourDepuisDate(28, 2, 2026);
    const auto sites = openFile<F_ETA>();
    F_ETA other = all<F_ETA>()[0];
    ASSERT_TRUE(readAt(sites, other.NoEnreg));
    sites->ET_Adr.Commune = "Saumur";
    ASSERT_TRUE(written(SMODIFIER(sites)));
    other.NoEnreg = 0;
    other.ET_Code = "  77";
    other.ET_Adr.Commune = "Brest";
    *sites = other;
    ASSERT_TRUE(written(SCREER(sites)));
    hirePaid("0001", 3000);
    EXPECT_EQ(colleaguesBefore("0001"), 0);
    runMonths(1);
    hirePaid("0002", 2000);
    hireDateIs(JourDepuisDate(16, 2, 2026))("0002");
    edit([=](SaisieSalarie& saisie) {
        saisie.changeDepart(left);
        saisie.fiche.FP_Societe_.MotifDepart = "59";
        saisie.fiche.FP_Societe_.DernierJTravEtPaye = addDays(left, -8);
        saisie.fiche.FP_DateNotificationRupture = addDays(left, -20);
    });
    runMonths(2);
    const std::vector<double> before = amountsOf(left);
    EXPECT_EQ(before[13], 3000);
    EXPECT_GT(before[1], 0);
    EXPECT_EQ(placesOf(left), QStringList(5, "Saumur"));
    EXPECT_EQ(colleaguesBefore("0002"), 1);

    edit([&](SaisieSalarie& saisie) {
        saisie.changeDepart(0);
        saisie.fiche.FP_Societe_.MotifDepart = "";
        saisie.changeEmbauche(JourDepuisDate(1, 4, 2026));
        saisie.fiche.FP_Etab_.Code = other.ET_Code;
        saisie.changeEtablissement(other);
    });
    runMonths(1);
    EXPECT_EQ(amountsOf(left), before);
    EXPECT_EQ(placesOf(left), QStringList(5, "Saumur"));
    EXPECT_EQ(colleaguesBefore("0002"), 1);

    // Nothing of his first departure is on the certificate of the second.
    const DayNumber leavesAgain = JourDepuisDate(20, 5, 2026);
    leavesOn(leavesAgain, "LIC")("0001");
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage second(dossier);
    second.propose();
    second.compute(true);
    EXPECT_EQ(second.image.FA_.DernierJour, leavesAgain);
    EXPECT_EQ(second.image.FA_.DateNotification, 0);
    EXPECT_EQ(placesOf(leavesAgain), QStringList(5, "Brest"));

    // Unless its dates are typed on his work certificate.
    CertificatDeTravail work(dossier);
    work.compute(true);
    EXPECT_TRUE(work.image.portabilite);
    work.image.sortie = left;
    work.followDates();
    EXPECT_EQ(work.image.LieuAttestation.text(), "Saumur");
    EXPECT_FALSE(work.image.portabilite); // he had resigned
}

// As a company brings them from another program.
TEST_F(PapersOfAStay, TakeTheGrossOfAMonthWhoseItemsAreUnknown)
{
    const DayNumber january = JourDepuisDate(31, 1, 2026), end = JourDepuisDate(28, 2, 2026);
    hirePaid("0001", 3000);
    runMonths(2);
    const std::vector<double> before = amountsOf(end);
    const auto forget = [=](const auto& lines, auto date) {
        for (const auto& line : records(lines, 1)) {
            if (line.*date == january) {
                ASSERT_TRUE(written(SDETRUIRE(lines)));
            }
        }
    };
    forget(openFile<F_HBNS>(), &F_HBNS::HB_Date);
    forget(openFile<F_HCOT>(), &F_HCOT::HC_Date);
    EXPECT_EQ(amountsOf(end), before);
}

// Another program's sum of three months is the pay of none of them.
TEST_F(PapersOfAStay, GiveNoMonthTheSumOfSeveral)
{
    const DayNumber january = JourDepuisDate(31, 1, 2026), february = JourDepuisDate(1, 2, 2026);
    hirePaid("0001", 3000);
    runMonths(2);
    const auto payslips = openFile<F_HAFF>();
    PrepareCleHistoAffectation(payslips, 1, january, 0);
    ASSERT_TRUE(found(SCHERCHER(payslips, 1)));
    payslips->HA_No_Cloture = 0;
    payslips->HA_DebutPaiement = JourDepuisDate(1, 11, 2025);
    ASSERT_TRUE(written(SMODIFIER(payslips)));
    const std::vector<double> amounts = amountsOf(JourDepuisDate(28, 2, 2026));
    EXPECT_EQ(amounts[12], 0);
    EXPECT_EQ(amounts[13], 3000);
    EXPECT_EQ(amounts[amounts.size() - 3], 3000) << "after an accident";
    EXPECT_EQ(amounts[amounts.size() - 2], february);
    EXPECT_EQ(amounts.back(), february);
}

TEST_F(PapersOfAStay, KeepTheNameOfEachBonusWhenPrintedAndWorkedOutAgain)
{
    constexpr int bonus = 310, firstLine = 13, secondLine = 14;
    setParameters([](F_PAI& pai) {
        pai.PP_EA_ASSEDIC_PrimesIndem[0] = "Treizième mois";
        pai.PP_EA_ASSEDIC_PrimesIndem[1] = "Prime de bilan";
    });
    changeItem(bonus, [](F_RUB& item) {
        item.RU_Divers_EnPlus.set(firstLine, false);
        item.RU_Divers_EnPlus.set(secondLine, true);
    });
    hirePaid("0001", 3000);
    enter(bonus, Element::MontantSalarial, 500);
    save();
    runMonths(1);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.image.FA_.DernierJour = JourDepuisDate(31, 1, 2026);
    for (const bool fresh : {true, false}) {
        attestation.compute(fresh);
        attestation.compacte();
        const auto& line = attestation.image.FA_.Primes_[1];
        EXPECT_EQ(line.Nature, "Prime de bilan");
        EXPECT_EQ(line.Montant, 500);
    }
}

// Article D3141-12: the fund that has the contribution, and not the employer, pays what is left.
TEST_F(PapersOfAStay, NameTheFundThatPaysHisLeave)
{
    constexpr int contribution = 5100;
    hirePaid("0001", 2000);
    edit([](SaisieSalarie& saisie) { saisie.fiche.FP_CodeCaisseDeCongesPayes = 1; });
    runMonths(1);
    EXPECT_EQ(proposed().CodeCaisseCongesPayes, 0) << "no contribution says which";
    int fund = 0;
    changeItem(contribution, [&fund](F_RUB& item) {
        item.RU_Divers_EnPlus2.set(compteurDeLaCotisation);
        fund = item.RU_Caisse;
    });
    const auto zones = proposed();
    EXPECT_EQ(zones.CodeCaisseCongesPayes, fund);
    EXPECT_EQ(zones.Motif_NonIndem_CongesPayes, programText(u"DOCCCP"));
}

TEST_F(PapersOfAStay, CountAnIndemnityInTheirTotalThoughItsItemOnlyNamesThePart)
{
    constexpr int paid = 310, otherLegal = 27;
    changeItem(paid, [](F_RUB& item) { item.RU_Divers_EnPlus2.set(otherLegal); });
    hirePaid("0001", 3000);
    enter(paid, Element::MontantSalarial, 500);
    save();
    runMonths(1);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.image.FA_.DernierJour = JourDepuisDate(31, 1, 2026);
    attestation.compute(true);
    EXPECT_EQ(attestation.image.FA_.AutresLegales, 500);
    EXPECT_EQ(attestation.image.FA_.Total_IndemRupture, 500);
    EXPECT_EQ(attestation.image.FA_.TOTAL_BMoinsC, 0);
}

// Half a year, of a quarter of a month: the second one had a raise in March.
TEST_F(PapersOfAStay, TellWhatHeHadAboveTheLegalIndemnity)
{
    const std::map<QString, double> legal{{"0001", 375}, {"0002", 412.5}};
    for (const auto& [matricule, unused] : legal) {
        hirePaid(matricule, 3000);
        edit([](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 1, 2026));
            saisie.fiche.FP_Societe_.DateAnciennete = JourDepuisDate(1, 1, 2026);
            saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDI");
        });
    }
    runMonths(2);
    salaryIs(3300)("0002");
    runMonths(3);
    for (const auto& [matricule, unused] : legal) {
        leavesOn(JourDepuisDate(30, 6, 2026), "RUP")(matricule);
        typed(540, Element::MontantSalarial, 1000)(matricule);
    }
    EXPECT_EQ(calculateAll().calcules, 2);
    for (const char* month : {"open", "closed"}) {
        for (const auto& [matricule, due] : legal) {
            select(matricule);
            DossierSalarie dossier(*files().file<F_SAL>());
            AttestationChomage attestation(dossier);
            attestation.propose();
            attestation.compute(true);
            const auto& zones = attestation.image.FA_;
            EXPECT_EQ(zones.IndemniteSpecifDeRuptConv, due) << month;
            EXPECT_EQ(zones.Total_Indem_LegalOblig, due) << month;
            EXPECT_EQ(zones.Total_IndemRupture, 1000) << month;
            EXPECT_EQ(zones.TOTAL_BMoinsC, 1000 - due) << month;
        }
        runMonths(1);
    }
}

// 169 hours a month, ill from 12 January until he is dismissed on 10 March.
TEST_F(PapersOfAStay, EndWithTheLastDayBeforeAnIllnessAndHaveItsIndemnities)
{
    constexpr auto him = "0001";
    const DayNumber ill = JourDepuisDate(12, 1, 2026), left = JourDepuisDate(10, 3, 2026);
    hirePaid(him, 2600);
    hoursAre(169, 2600)(him);
    isAbsent(him, "0110", {ill, left}, std::nullopt);
    runMonths(2);
    edit([=](SaisieSalarie& saisie) {
        saisie.changeDepart(left);
        saisie.fiche.FP_Societe_.MotifDepart = codeDeTableComplet(TypeTable::MotifDepart, "LIC");
    });
    typed(8050, Element::MontantSalarial, 900)(him);
    runMonths(1);

    select(him);
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.propose();
    const auto& zones = attestation.image.FA_;
    EXPECT_EQ(zones.DernierJour, addDays(ill, -3)); // a Friday
    attestation.compute(true);
    EXPECT_EQ(zones.DernierMois_.NbHTrav, 54.6); // 7 days of 7.8 hours
    EXPECT_EQ(zones.Indem_LegalLicenciement, 900);
    EXPECT_EQ(attestation.payeEnsuite().date, 0);
    EXPECT_EQ(zones.MotifDifferenceS, "Heures supplémentaires");

    // Whoever types the end of the contract has the month without any work.
    attestation.image.FA_.DernierJour = left;
    attestation.compute(true);
    EXPECT_EQ(zones.Sal_12mois_.back().NbHeuresTrav, 0);
}

// His last payslip has the mean of both contracts.
TEST_F(PapersOfAStay, HaveTheHoursOfTheContractThatEnds)
{
    constexpr auto him = "0001";
    hirePaid(him, 1320);
    hoursAre(104, 1320)(him);
    runMonths(1);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = JourDepuisDate(12, 2, 2026);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(130, Operand::Entered);
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1650, Operand::Entered);
    })(him);
    leavesOn(JourDepuisDate(25, 2, 2026))(him);
    runMonths(1);
    EXPECT_EQ(proposed().Horaire_Interesse, 30);
}

// Ill since October, and paid here since January.
TEST_F(PapersOfAStay, HaveTheHoursOfWhoWasIllSinceBeforeTheFirstPayslip)
{
    constexpr auto him = "0001";
    const DayNumber lastWorked = JourDepuisDate(12, 10, 2025), left = JourDepuisDate(13, 2, 2026);
    hirePaid(him, 1200);
    hoursAre(86.67, 1200)(him);
    hireDateIs(JourDepuisDate(1, 3, 2020))(him);
    runMonths(1);
    edit([=](SaisieSalarie& saisie) {
        saisie.changeDepart(left);
        saisie.fiche.FP_Societe_.MotifDepart = codeDeTableComplet(TypeTable::MotifDepart, "INA");
        saisie.fiche.FP_Societe_.DernierJTravEtPaye = lastWorked;
    });
    runMonths(1);
    const auto zones = proposed();
    EXPECT_EQ(zones.DernierJour, lastWorked);
    EXPECT_EQ(zones.Horaire_Interesse, 20);
    EXPECT_EQ(zones.Horaire_Etab, 35);
    EXPECT_EQ(zones.DernierMois_.Paie, 0);
    EXPECT_EQ(nomDeLaCaisse(zones.OrganismeRecouvrement), "URSSAF");
    EXPECT_EQ(nomDeLaCaisse(zones.ARRCO), "AGIRC-ARRCO");
}

// Two students of August, of whom one has another cover.
TEST_F(PapersOfAStay, KeepTheCoverOfWhoHadIt)
{
    constexpr int healthCover = 6200;
    for (const char* student : {"0001", "0002"}) {
        hirePaid(student, 1900);
        fixedTermUntil(JourDepuisDate(31, 1, 2026))(student);
        leavesOn(JourDepuisDate(31, 1, 2026), "FIN")(student);
    }
    for (const Element part : {Element::MontantSalarial, Element::MontantPatronal})
        typed(healthCover, part, 0)("0002");
    runMonths(1);
    for (const char* student : {"0001", "0002"}) {
        select(student);
        DossierSalarie dossier(*files().file<F_SAL>());
        CertificatDeTravail work(dossier);
        work.compute(true);
        EXPECT_EQ(bool(work.image.portabilite), QString(student) == "0001") << student;
    }
}

TEST_F(PapersOfAStay, SayThatACommissionCameAfterTheDeparture)
{
    constexpr auto him = "0001";
    constexpr int commission = 190;
    hirePaid(him, 2600);
    runMonths(1);
    leavesOn(JourDepuisDate(28, 2, 2026), "DEM")(him);
    runMonths(1);
    edit([](SaisieSalarie& saisie) {
        saisie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
    });
    typed(commission, Element::MontantSalarial, 500)(him);
    runMonths(1);

    select(him);
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.propose();
    attestation.compute(true);
    EXPECT_EQ(attestation.payeEnsuite().date, JourDepuisDate(31, 3, 2026));
}

// His last payslip of January was none: the contract went on until the 13th of February.
TEST_F(PapersOfAStay, HaveWhatAProlongedContractWasPaidForItsFirstEnd)
{
    constexpr auto him = "0001";
    const DayNumber first = JourDepuisDate(31, 1, 2026), last = JourDepuisDate(13, 2, 2026);
    double ends = 0, leave = 0;
    const auto leaves = [&](DayNumber end) {
        fixedTermUntil(end)(him);
        leavesOn(end, "FIN")(him);
        EXPECT_EQ(calculateAll().calcules, 1);
        select(him);
        ends += value(610);
        leave += value(520);
    };
    hirePaid(him, 2600);
    leaves(first);
    runMonths(1);
    leavesOn(0)(him);
    leaves(last);
    EXPECT_GT(ends, 260);

    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.propose();
    attestation.compute(true);
    EXPECT_NEAR(attestation.image.FA_.Indem_FinCDD, ends, 0.001);
    EXPECT_NEAR(attestation.image.FA_.Indem_CongesPayes, leave, 0.001);
}

// With their part of what the end of his contract gives. A whole month is the last of the twelve.
TEST_F(PapersOfAStay, HaveTheHoursThatWereLearntAfterTheLastPayslip)
{
    const std::array<std::pair<const char*, int>, 2> people{{{"0001", 29}, {"0002", 31}}};
    for (const auto& [him, day] : people) {
        const DayNumber left = JourDepuisDate(day, 1, 2026);
        hirePaid(him, 2600);
        edited([](SaisieSalarie& saisie) {
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
        })(him);
        fixedTermUntil(left)(him);
        leavesOn(left, "FIN")(him);
        typed(Cumul::HeuresPeriode, 24)(him);
    }
    runMonths(1);
    for (const auto& [him, day] : people) {
        furtherPayslip(true)(him);
        typed(Cumul::HeuresPeriode, 2)(him);
    }
    runMonths(1);
    for (const auto& [him, day] : people) {
        select(him);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        const auto& zones = attestation.image.FA_;
        const auto& whole = zones.Sal_12mois_.back();
        EXPECT_NEAR(zones.SalairesBruts + whole.SalaireBrut, 26 * 13, 0.001) << him;
        EXPECT_NEAR(zones.DernierMois_.NbHTrav + whole.NbHeuresTrav, 26, 0.001) << him;
        EXPECT_NEAR(zones.Indem_FinCDD, 26 * 1.3, 0.011) << him;
        EXPECT_EQ(attestation.payeEnsuite().date, 0) << him;
    }
}

TEST_F(PapersOfAStay, HaveTheOvertimeThatWasLearntAfterTheLastPayslip)
{
    constexpr int overtime = 200;
    const char* him = "0001";
    hirePaid(him, 2600);
    leavesOn(JourDepuisDate(16, 1, 2026), "DEM")(him);
    double paid = 0, hours = 0;
    for (const bool later : {false, true}) {
        if (later) {
            furtherPayslip(true)(him);
            select(him);
            enter(overtime, Element::Nombre, 3);
            save();
            ASSERT_TRUE(calculate());
            paid += value(overtime);
            hours += 3;
            EXPECT_GT(value(overtime), 0);
        }
        runMonths(1);
        select(him);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        const auto& zones = attestation.image.FA_;
        if (!later) {
            paid = zones.SalairesBruts;
            hours = zones.DernierMois_.NbHTrav;
        }
        EXPECT_NEAR(zones.SalairesBruts, paid, 0.001);
        EXPECT_NEAR(zones.DernierMois_.NbHTrav, hours, 0.001);
        EXPECT_EQ(attestation.payeEnsuite().date, 0);
    }
}

// It takes back the rest of that month, and each whole one that was paid since.
TEST_F(PapersOfAStay, HaveTheLastMonthOfADepartureWheneverItIsLearnt)
{
    const std::array people{"0001", "0002", "0003"};
    for (const char* him : people)
        hirePaid(him, 2600);
    for (std::size_t late = 0; late < people.size(); ++late) {
        leavesOn(JourDepuisDate(16, 1, 2026), "DEM")(people[late]);
        furtherPayslip(late != 0)(people[late]);
        runMonths(1);
    }
    std::map<std::string, std::pair<double, double>> last;
    for (const char* him : people) {
        select(him);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        last[him] = {attestation.image.FA_.SalairesBruts,
                     attestation.image.FA_.DernierMois_.NbHTrav};
        EXPECT_EQ(attestation.payeEnsuite().date, 0) << him;
        EXPECT_GT(last[him].first, 1000) << him;
        EXPECT_NEAR(last[him].first, last["0001"].first, 0.02) << him;
        EXPECT_NEAR(last[him].second, last["0001"].second, 0.02) << him;
    }
}

// His certificate of the first stay has it, and that of an accident in the second hasn't.
TEST_F(PapersOfAStay, HaveTheBonusThatFollowedThatStay)
{
    constexpr auto him = "0001";
    const DayNumber left = JourDepuisDate(28, 2, 2026);
    hirePaid(him, 2600);
    fixedTermUntil(left)(him);
    runMonths(1);
    leavesOn(left, "FIN")(him);
    runMonths(1);
    furtherPayslip(true)(him);
    typed(310, Element::MontantSalarial, 350)(him);
    runMonths(1);
    furtherPayslip(false)(him);
    edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 4, 2026)); })(him);
    runMonths(1);

    select(him);
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.propose();
    attestation.compute(true);
    EXPECT_EQ(attestation.image.FA_.Primes_[0].Montant, 350);
    EXPECT_EQ(attestation.payeEnsuite().date, 0);
    AttestationAccident accident(dossier);
    accident.corrige({.dernierJour = JourDepuisDate(11, 5, 2026)});
    accident.proposeReference();
    accident.compute(true);
    EXPECT_GT(accident.paie(), 0);
    EXPECT_EQ(accident.image.AAT_.AAT_TabRapSal_[0].MtBrut, 0);
}

// A birth, then a parental leave, in which she resigns.
TEST_F(PapersOfAStay, EndWithTheLastDayBeforeALeaveWithoutPay)
{
    constexpr auto her = "0001";
    const DayNumber away = JourDepuisDate(12, 1, 2026), left = JourDepuisDate(28, 2, 2026);
    hirePaid(her, 2000);
    isAbsent(her, "0130", {away, JourDepuisDate(31, 1, 2026)}, 105);
    isAbsent(her, "0100", {JourDepuisDate(1, 2, 2026), left}, 140);
    runMonths(1);
    edit([=](SaisieSalarie& saisie) {
        saisie.changeDepart(left);
        saisie.fiche.FP_Societe_.MotifDepart = codeDeTableComplet(TypeTable::MotifDepart, "DEM");
    });
    runMonths(1);

    select(her);
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.propose();
    EXPECT_EQ(attestation.image.FA_.DernierJour, addDays(away, -3)); // a Friday
}

// The months have 20 to 23 of his days, with public holidays, and his contract the same hours.
TEST_F(PapersOfAStay, CountNoHourOfAMonthThatHeWasAwayForAndAllOfAnother)
{
    const DayNumber ill = JourDepuisDate(1, 2, 2026), end = JourDepuisDate(31, 7, 2026);
    const struct {
        const char* who;
        double hours;
        const char* week; // 0000 is free on no weekday, 0001 on Wednesdays
    } cases[] = {{"0001", 151.67, "0000"},
                 {"0002", 169, "0000"},
                 {"0003", 121.33, "0001"},
                 {"0004", 104, ""},
                 {"0005", 65, "0000"}};
    for (const auto& [who, hours, week] : cases) {
        hirePaid(who, 2600);
        hoursAre(hours, 2600)(who);
        edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = week; })(who);
        isAbsent(who, "0110", {ill, end}, std::nullopt);
    }
    runMonths(8);
    for (const auto& [who, hours, week] : cases) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.image.FA_.DernierJour = JourDepuisDate(31, 8, 2026);
        attestation.compute(true);
        for (const auto& month : attestation.image.FA_.Sal_12mois_) {
            if (month.PeriodeDebut == 0)
                continue;
            const bool there = month.PeriodeDebut < ill || month.PeriodeDebut > end;
            EXPECT_EQ(month.NbHeuresTrav, there ? hours : 0)
                << who << ' ' << DateDepuisJour(month.PeriodeDebut).mois;
        }
    }
}

// February has 20 of his days, and his payslip the hours of a mean month.
TEST_F(PapersOfAStay, TakeTheHoursOfAShortAbsenceFromThoseOfThePayslip)
{
    constexpr auto him = "0001";
    const DayNumber late = JourDepuisDate(10, 2, 2026);
    hirePaid(him, 2000);
    isAbsent(him, "0100", {late, late}, 2);
    runMonths(3);
    select(him);
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationChomage attestation(dossier);
    attestation.image.FA_.DernierJour = JourDepuisDate(31, 3, 2026);
    attestation.compute(true);
    std::vector<double> hours;
    for (const auto& month : attestation.image.FA_.Sal_12mois_) {
        if (month.PeriodeDebut != 0)
            hours.push_back(month.NbHeuresTrav);
    }
    EXPECT_THAT(hours, ::testing::ElementsAre(151.67, 149.67, 151.67));
}

// Two people were away for the same day. One had been said to be away for three, which were paid.
TEST_F(PapersOfAStay, HaveTheHoursOfAnAbsenceThatWasGivenBackInItsOwnMonth)
{
    const auto february = [](int jour) { return JourDepuisDate(jour, 2, 2026); };
    const QStringList both{"0001", "0002"};
    for (const QString& who : both)
        hirePaid(who, 2000);
    runMonths(1);
    isAbsent("0001", "0100", {february(10), february(10)}, 7);
    isAbsent("0002", "0100", {february(10), february(12)}, 21);
    runMonths(1);
    isAbsent("0002", "0100", {february(11), february(12)}, -14);
    runMonths(1);
    std::vector<std::vector<double>> hours;
    for (const QString& who : both) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie maladie(dossier);
        maladie.corrige({.dernierJour = JourDepuisDate(5, 4, 2026)});
        maladie.proposePeriodes();
        maladie.compute(true);
        auto& his = hours.emplace_back();
        for (const auto& month : maladie.image.FM_.AM_) {
            if (month.PeriodeDebut != 0)
                his.insert(his.end(), {month.NbHReelles, month.NbHComplet});
        }
    }
    EXPECT_EQ(hours[0].size(), 6);
    EXPECT_EQ(hours[1], hours[0]);
}

// Nobody paid the first one the 1st of January, and the hours of the other are those of the month.
TEST_F(PapersOfAStay, CountNoPublicHolidayThatIsNeitherWorkedNorPaid)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    const std::pair<double, int> months[] = {{21 * 7, 21}, {151.67, 22}};
    for (const auto& [hours, days] : months) {
        const QString matricule = QString::number(days);
        hirePaid(matricule, 2000);
        edited([](SaisieSalarie& saisie) {
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(151.67, Operand::Entered);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
        })(matricule);
        typed(Cumul::HeuresPeriode, hours)(matricule);
    }
    runMonths(1);
    for (const auto& [hours, days] : months) {
        select(QString::number(days));
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.image.FA_.DernierJour = JourDepuisDate(31, 1, 2026);
        attestation.compute(true);
        EXPECT_EQ(attestation.image.FA_.Sal_12mois_.back().NbJours, days);
    }
}

auto isSeasonalByTheHour()
{
    return edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
    });
}

// Two are off on other days than Saturday and Sunday. One never comes on a Thursday, and the other
// worked on that of New Year.
TEST_F(PapersOfAStay, CountTheHolidaysThatASeasonalWorkerCameOn)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    const std::pair<const char*, std::set<int>> seasonal[] = {{"0001", {Mercredi, Jeudi}},
                                                              {"0002", {Lundi, Mardi}}};
    std::map<QString, std::size_t> days;
    for (const auto& [who, off] : seasonal) {
        hirePaid(who, 2000);
        isSeasonalByTheHour()(who);
        std::vector<ClockedLine> lines;
        for (int day = 1; day <= 31; ++day) {
            const DayNumber jour = JourDepuisDate(day, 1, 2026);
            if (!off.contains(JourDeLaSemaine(jour)))
                lines.push_back({jour, 8 * 60, 15 * 60});
        }
        clocked(lines)(who);
        days[who] = lines.size();
    }
    runMonths(1);
    for (const auto& [who, worked] : days) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.image.FA_.DernierJour = JourDepuisDate(31, 1, 2026);
        attestation.compute(true);
        EXPECT_EQ(attestation.image.FA_.Sal_12mois_.back().NbJours, worked) << who.toStdString();
    }
}

// January has 22 of his days. One Saturday is one more, and another took the place of a Wednesday.
TEST_F(PapersOfAStay, CountTheDaysOffThatHeWorked)
{
    const auto works = [](const char* who, int day, double hours) {
        const DayNumber jour = JourDepuisDate(day, 1, 2026);
        isAbsent(who, "1000", {jour, jour}, hours);
    };
    constexpr auto more = "0001", another = "0002";
    for (const char* who : {more, another})
        hirePaid(who, 2000);
    works(more, 10, 7);
    works(another, 14, 0);
    works(another, 17, 7);
    runMonths(1);
    for (const char* who : {more, another}) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.image.FA_.DernierJour = JourDepuisDate(31, 1, 2026);
        attestation.compute(true);
        EXPECT_EQ(attestation.image.FA_.Sal_12mois_.back().NbJours, who == more ? 23 : 22) << who;
    }
}

// It rained on the 14th and the 15th: his clock leaves them out, or says that he had no hour.
TEST_F(PapersOfAStay, CountTheDaysOfASeasonalWorkerThatHisClockKnows)
{
    const auto on = [](int day) { return JourDepuisDate(day, 1, 2026); };
    const std::pair<const char*, bool> told[] = {{"0001", false}, {"0002", true}};
    for (const auto& [who, areTold] : told) {
        hirePaid(who, 2000);
        isSeasonalByTheHour()(who);
        std::vector<ClockedLine> lines;
        for (int day = 1; day <= 31; ++day) {
            const JourSemaine weekday = JourDeLaSemaine(on(day));
            if (weekday != Samedi && weekday != Dimanche && day != 14 && day != 15)
                lines.push_back({on(day), 8 * 60, 15 * 60});
        }
        clocked(lines)(who);
        for (const int day : {14, 15}) {
            if (areTold)
                isAbsent(who, "1000", {on(day), on(day)}, 0);
        }
    }
    runMonths(1);
    for (const auto& [who, areTold] : told) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.image.FA_.DernierJour = on(31);
        attestation.compute(true);
        EXPECT_EQ(attestation.image.FA_.Sal_12mois_.back().NbJours, 20) << who;
    }
}

TEST_F(PapersOfAStay, TakeHimAsBackOnceHeWorksHalfOfEachDay)
{
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    hirePaid("0001", 2000);
    isAbsent("0001", "0110", {day(1, 12), day(1, 30)}, std::nullopt);
    isAbsent("0001", "0110", {day(2, 2), day(2, 27)}, 70);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationMaladie maladie(dossier);
    maladie.propose();
    maladie.compute(true);
    EXPECT_EQ(maladie.atteste(), (ArretAtteste{day(1, 9), day(2, 2)}));
    EXPECT_FALSE(maladie.arretCorrige());
}

TEST_F(PapersOfAStay, StateTheLastStoppageOfTheirOwnKind)
{
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    hirePaid("0001", 2000);
    isAbsent("0001", "0110", {day(1, 12), day(1, 16)}, std::nullopt);
    isAbsent("0001", "0120", {day(2, 9), day(2, 13)}, std::nullopt);
    isAbsent("0001", "0140", {day(3, 2), day(3, 26)}, std::nullopt);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationMaladie maladie(dossier);
    maladie.propose();
    EXPECT_EQ(maladie.atteste(), (ArretAtteste{day(2, 27), day(3, 27)}));
    AttestationAccident accident(dossier);
    accident.propose();
    EXPECT_EQ(accident.atteste(), (ArretAtteste{day(2, 6), day(2, 16)}));
    EXPECT_EQ(accident.image.AAT_.AAT_TypeAttestation, AttestationAccident::Accident);

    // An illness that his work caused has the paper of an accident.
    const auto reasons = openFile<F_TAB>();
    ASSERT_TRUE(TABLE_ChercheCode(reasons, TypeTable::MotifAbsence,
                                  codeDeTableComplet(TypeTable::MotifAbsence, "ACCIDENT")));
    reasons->TA_CodeDADSU = "06";
    ASSERT_TRUE(written(SMODIFIER(reasons)));
    DossierSalarie recoded(*files().file<F_SAL>());
    AttestationAccident ofHisWork(recoded);
    ofHisWork.propose();
    EXPECT_EQ(ofHisWork.atteste(), accident.atteste());
    EXPECT_EQ(ofHisWork.image.AAT_.AAT_TypeAttestation,
              AttestationAccident::MaladieProfessionnelle);

    // Whose are the allowances? A payslip that advances them says so.
    const auto keepsSalary = [&] {
        AttestationMaladie attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        return int(attestation.image.FM_.AM_SalMaintenu);
    };
    EXPECT_EQ(keepsSalary(), 0);
    runMonths(2);
    typed(8200, Element::MontantSalarial, 900)("0001");
    runMonths(1);
    select("0001");
    EXPECT_EQ(keepsSalary(), 1);
}

// R433-6 CSS: the allowances of an accident follow the pay that he would have had in the month
// before.
TEST_F(PapersOfAStay, StateWhatAnAccidentsMonthBeforeLacks)
{
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    hirePaid("0001", 2200);
    isAbsent("0001", "0110", {day(1, 12), day(1, 16)}, std::nullopt);
    isAbsent("0001", "0100", {day(1, 22), day(2, 3)}, std::nullopt);
    typed(305, Element::MontantSalarial, 100)("0001");
    typed(310, Element::MontantSalarial, 900)("0001");
    runMonths(1);
    isAbsent("0001", "0120", {day(2, 10), day(2, 20)}, std::nullopt);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationAccident accident(dossier);
    accident.propose();
    accident.compute(true);
    const auto& zones = accident.image.AAT_;
    const auto& [illness, leave, none] = zones.AAT_TabPerRefNAcc_;
    EXPECT_EQ(illness.Motif.text(), "Maladie");
    EXPECT_EQ(illness.MtBrut, 500); // 35 hours of 154
    EXPECT_EQ(leave.PerDu, day(1, 22));
    EXPECT_EQ(leave.PerAu, day(1, 31));
    EXPECT_EQ(leave.MtBrut, 700);
    EXPECT_EQ(none.PerDu, 0);
    EXPECT_EQ(accident.paie() + illness.MtBrut + leave.MtBrut, 2200);

    // An absence and back pay that nobody entered, and the contributions of another absence.
    auto& typed = accident.image.AAT_;
    typed.AAT_TabPerRefNAcc_[0].CotSal = 110;
    typed.AAT_TabPerRefNAcc_[2] = {
        .PerDu = day(1, 5), .PerAu = day(1, 6), .Motif = "Grève", .MtBrut = 140};
    typed.AAT_TabRapSal_[0].PerVersDu = day(1, 1);
    typed.AAT_TabRapSal_[0].PerVersAu = day(1, 31);
    typed.AAT_TabRapSal_[0].MtBrut = 75;
    accident.compute(false);
    EXPECT_EQ(illness.CotSal, 110);
    EXPECT_EQ(illness.MtBrut, 500);
    EXPECT_EQ(none.Motif.text(), "Grève");
    EXPECT_EQ(none.MtBrut, 140);
    EXPECT_EQ(zones.AAT_TabRapSal_[0].MtBrut, 75);
    EXPECT_EQ(accident.gardes().size(), 2);

    // A bonus is a part of what an illness finds there too, paid and restored.
    AttestationMaladie maladie(dossier);
    maladie.corrige({.dernierJour = day(2, 9)});
    maladie.proposePeriodes();
    maladie.compute(true);
    const auto& january = maladie.image.FM_.AM_.back();
    EXPECT_EQ(january.MontantSoumis, 2000);
    EXPECT_EQ(january.SalBrutRetabli, 3200);
}

TEST_F(PapersOfAStay, StateTheLeaveThatAFundPaidBeforeAnAccident)
{
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    hirePaid("0001", 2200);
    fiche().FP_CodeCaisseDeCongesPayes = 1;
    save();
    isAbsent("0001", "0200", {day(1, 12), day(1, 17)}, std::nullopt);
    runMonths(1);
    isAbsent("0001", "0120", {day(2, 10), day(2, 20)}, std::nullopt);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationAccident accident(dossier);
    accident.propose();
    accident.compute(true);
    const auto& leave = accident.image.AAT_.AAT_TabPerRefNAcc_[0];
    EXPECT_EQ(leave.PerDu, day(1, 12));
    EXPECT_EQ(leave.Motif.text(), "Congés payés");
    EXPECT_EQ(leave.MtBrut, 500); // 35 hours of 154
    EXPECT_EQ(accident.paie() + leave.MtBrut, 2200);
}

// R323-8 and R433-6 CSS: whoever has just come has the allowances of a whole month of his contract,
// with its bonus and its meals.
TEST_F(PapersOfAStay, GiveAWholeMonthToWhoHasJustCome)
{
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    constexpr double bonus = 110, meals = 22 * 4;
    hired(day(1, 12), 0, 2200)("0001");
    typed(300, Element::Base, bonus)("0001");
    typed(604, Element::Base, 4)("0001");
    const auto accidentOn = [&](DayNumber jour) {
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationAccident accident(dossier);
        accident.propose();
        accident.corrige({.dernierJour = addDays(jour, -1)});
        accident.proposeReference();
        accident.compute(true);
        accident.compute(false);
        return accident.image.AAT_;
    };
    const auto illOn = [&](DayNumber jour, const char* him = "0001") {
        select(him);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie maladie(dossier);
        maladie.corrige({.dernierJour = addDays(jour, -1)});
        maladie.proposePeriodes();
        maladie.compute(true);
        maladie.compute(false);
        EXPECT_EQ(maladie.incompletAvant(), 0);
        return maladie.image.FM_.AM_.back();
    };
    const auto worked = illOn(day(1, 23));
    EXPECT_EQ(worked.PeriodeDebut, day(1, 12));
    EXPECT_EQ(worked.PeriodeFin, day(1, 22));
    EXPECT_EQ(worked.MontantSoumis, 900 + 45 + 36); // 9 of 22 days
    EXPECT_EQ(worked.SalBrutRetabli, 2200 + bonus + meals);
    hired(day(1, 12), 0)("0002");
    edited([](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
    })("0002");
    EXPECT_EQ(illOn(day(1, 23), "0002").MontantSoumis, 9 * 7 * 13);
    const auto first = accidentOn(day(1, 23)).AAT_TabSalRef_[0];
    EXPECT_EQ(first.PeriodeDu, day(1, 12));
    EXPECT_EQ(first.PeriodeAu, day(1, 22));
    const auto isWhole = [=](const auto& line) {
        EXPECT_EQ(line.MtBrut, 2200);
        EXPECT_EQ(line.IndPrGrat, bonus);
        EXPECT_EQ(line.AvPourb, meals);
    };
    isWhole(first);
    isAbsent("0001", "0120", {day(1, 23), day(1, 30)}, std::nullopt);
    isWhole(accidentOn(day(1, 23)).AAT_TabSalRef_[0]);
    runMonths(1);
    isWhole(accidentOn(day(1, 23)).AAT_TabSalRef_[0]); // learnt once it is paid

    const auto later = accidentOn(day(2, 13));
    const auto& before = later.AAT_TabPerRefNAcc_[0];
    EXPECT_EQ(before.PerDu, day(1, 1));
    EXPECT_EQ(before.PerAu, day(1, 11));
    const auto& january = later.AAT_TabSalRef_[0];
    EXPECT_EQ(january.MtBrut + january.IndPrGrat + january.AvPourb + before.MtBrut +
                  later.AAT_TabPerRefNAcc_[1].MtBrut,
              2200 + bonus + meals);
    EXPECT_EQ(later.AAT_TabPerRefNAcc_[2].PerDu, 0);
    EXPECT_EQ(illOn(day(2, 13)).SalBrutRetabli, 2200 + bonus + meals);
}

// He is away to the end of the month: what was typed without its day was worked before.
TEST_F(PapersOfAStay, HaveTheOvertimeOfWhoHasJustComeHoweverItIsTold)
{
    const auto day = [](int day) { return JourDepuisDate(day, 1, 2026); };
    constexpr int overtime = 200;
    const Geste tells[] = {
        [](const QString&) {},
        [=](const QString& him) {
            isAbsent(him, "0300", {day(14), day(14)}, 4);
        },
        typed(overtime, Element::Nombre, 4),
        [=](const QString& him) {
            isAbsent(him, "0300", {day(30), day(30)}, 4);
        },
    };
    struct Told {
        double gross, hours, month, accident;
    };
    std::vector<Told> told;
    for (std::size_t rank = 0; rank < std::size(tells); ++rank) {
        const QString him = QString("000%1").arg(rank + 1);
        hired(day(12), 0, 2200)(him);
        tells[rank](him);
        select(him);
        DossierSalarie dossier(*files().file<F_SAL>());
        const ArretAtteste stoppage{.dernierJour = day(22)};
        AttestationMaladie illness(dossier);
        illness.corrige(stoppage);
        illness.proposePeriodes();
        illness.compute(true);
        AttestationAccident accident(dossier);
        accident.propose();
        accident.corrige(stoppage);
        accident.proposeReference();
        accident.compute(true);
        const auto& line = illness.image.FM_.AM_.back();
        told.push_back({line.MontantSoumis, line.NbHReelles, line.SalBrutRetabli,
                        accident.image.AAT_.AAT_TabSalRef_[0].MtBrut});
    }
    const double paid = 4 * 1.25 * 2200 / 151.67;
    for (const std::size_t rank : {1, 2}) {
        EXPECT_NEAR(told[rank].gross - told[0].gross, paid, 0.05);
        EXPECT_NEAR(told[rank].hours - told[0].hours, 4, 0.005);
    }
    EXPECT_EQ(told[3].gross, told[0].gross);
    EXPECT_EQ(told[3].hours, told[0].hours);
    for (const std::size_t rank : {1, 2, 3}) {
        EXPECT_NEAR(told[rank].month - told[0].month, paid, 0.05);
        EXPECT_NEAR(told[rank].accident - told[0].accident, paid, 0.05);
    }
}

// What a day of leave is paid beyond its salary is pay, also in a month that lacks some of it.
TEST_F(PapersOfAStay, RestoreThePayOfAMonthWithLeave)
{
    const auto day = [](int day, int month) { return JourDepuisDate(day, month, 2026); };
    const QStringList everybody{"0001", "0002", "0003"};
    for (const QString& who : everybody) {
        hirePaid(who, 2200);
        typed(305, Element::MontantSalarial, 3000)(who);
        typed(300, Element::Base, 120)(who);
    }
    runMonths(5);
    for (const QString& who : everybody)
        isAbsent(who, "0200", {day(8, 6), day(20, 6)}, 12);
    isAbsent("0002", "0110", {day(22, 6), day(22, 6)}, 1);
    isAbsent("0003", "0100", {day(22, 6), day(22, 6)}, 7);
    runMonths(1);
    std::vector<double> restored;
    for (const QString& who : everybody) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie maladie(dossier);
        maladie.corrige({.dernierJour = day(5, 7)});
        maladie.proposePeriodes();
        maladie.compute(true);
        const auto& june = maladie.image.FM_.AM_.back();
        restored.push_back(june.SalBrutRetabli);
        EXPECT_GT(june.SalBrutRetabli, 2200);
        EXPECT_EQ(june.SalBrutRetabli == june.MontantSoumis, who == "0001");
    }
    EXPECT_THAT(restored, ::testing::Each(restored[0]));
}

// R323-11 CSS: an employer who keeps a part of his salary for some days receives the allowances of
// these, and he has the others himself. The law waits for a week, unless it was an accident.
TEST_F(PapersOfAStay, HaveTheEmployerReceiveWhatHisPayslipsAdvance)
{
    const auto day = [](int day) { return JourDepuisDate(day, 1, 2026); };
    constexpr int joursMaintenus = 133;
    const struct {
        const char* who;
        const char* nature;
        int item;
        std::optional<int> typed;
        DayNumber first;
    } cases[] = {
        {"0001", "0110", 8210, {}, day(26)}, {"0002", "0110", 8210, 9, day(22)},
        {"0003", "0110", 8200, {}, day(19)}, {"0004", "0120", 8210, {}, day(19)},
        {"0005", "0120", 8210, 5, day(26)},  {"0006", "0125", 8210, {}, day(26)},
    };
    for (const auto& [who, nature, item, kept, first] : cases) {
        hirePaid(who, 1900);
        edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 9, 2024)); })(
            who);
        isAbsent(who, nature, {day(19), day(30)}, std::nullopt);
        typed(420, Element::MontantSalarial, 300)(who);
        typed(item, Element::MontantSalarial, 100)(who);
        if (kept)
            typed(joursMaintenus, *kept)(who);
    }
    runMonths(1);
    for (const auto& [who, nature, item, kept, first] : cases) {
        SCOPED_TRACE(who);
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        if (QString(nature).startsWith("012")) {
            AttestationAccident accident(dossier);
            accident.propose();
            accident.compute(true);
            EXPECT_EQ(accident.image.AAT_.AAT_SubrogationDu, first);
            EXPECT_EQ(accident.image.AAT_.AAT_SubrogationAu, day(30));
            continue;
        }
        AttestationMaladie maladie(dossier);
        maladie.propose();
        maladie.compute(true);
        EXPECT_EQ(maladie.image.FM_.AM_DebutSubrogation, first);
        EXPECT_EQ(maladie.image.FM_.AM_FinSubrogation, day(30));
    }
}

// The certificate is due before a payslip keeps anything: its lines say what they will, for as long
// as the law asks (articles D1226-1 and 2). It says the same whenever it is made.
TEST_F(PapersOfAStay, HaveTheEmployerReceiveWhatLaterPayslipsAdvance)
{
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    const std::vector<int> inPart{420, 435, 8210};
    constexpr auto leaver = "0007", fixedTerm = "0008";
    const struct {
        const char* who;
        std::vector<int> lines;
        Periode stoppage;
        Periode advanced; // none: he has them himself
        const char* nature = "0110";
    } cases[] = {
        {"0001", inPart, {day(1, 27), day(2, 10)}, {day(2, 3), day(2, 10)}},
        {"0002", {420, 430, 8200}, {day(1, 29), day(2, 10)}, {day(1, 29), day(2, 10)}},
        {"0003", inPart, {day(1, 27), day(2, 2)}, {}},
        {"0004", {}, {day(1, 27), day(2, 10)}, {}},
        {"0005", inPart, {day(1, 27), day(5, 10)}, {day(2, 3), day(4, 3)}},
        // After thirty days the allowances are above two thirds of his salary.
        {"0006", inPart, {day(1, 27), day(4, 20)}, {day(1, 27), day(2, 25)}, "0120"},
        {leaver, inPart, {day(1, 27), day(5, 10)}, {day(2, 3), day(3, 20)}},
        {fixedTerm, inPart, {day(1, 27), day(5, 10)}, {day(2, 3), day(3, 20)}},
    };
    for (const auto& [who, lines, stoppage, advanced, nature] : cases) {
        hirePaid(who, 1900);
        edited([=](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 9, 2020));
            if (who == leaver)
                saisie.changeDepart(advanced.fin);
        })(who);
        if (who == fixedTerm)
            fixedTermUntil(advanced.fin)(who);
        isAbsent(who, nature, stoppage, std::nullopt);
        enterPayslip(who, [&](BulletinEnSaisie& b) {
            for (const int item : lines)
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
        });
    }
    const auto certified = [](auto&& certificate) {
        certificate.propose();
        certificate.compute(true);
        certificate.compacte();
        return certificate.image;
    };
    for (int month = 0; month < 5; ++month) {
        for (const auto& [who, lines, stoppage, advanced, nature] : cases) {
            SCOPED_TRACE(QString("%1, after %2 months").arg(who).arg(month).toStdString());
            select(who);
            DossierSalarie dossier(*files().file<F_SAL>());
            if (QString(nature) == "0120") {
                const auto accident = certified(AttestationAccident(dossier)).AAT_;
                EXPECT_EQ((Periode{accident.AAT_SubrogationDu, accident.AAT_SubrogationAu}),
                          advanced);
                continue;
            }
            const auto maladie = certified(AttestationMaladie(dossier)).FM_;
            EXPECT_EQ(maladie.AM_SalMaintenu, advanced.debut != 0);
            EXPECT_EQ((Periode{maladie.AM_DebutSubrogation, maladie.AM_FinSubrogation}), advanced);
        }
        runMonths(1);
    }
}

// It was printed before the clerk added what keeps his salary.
TEST_F(PapersOfAStay, HaveTheEmployerReceiveThemOnceTheyAreCalculatedAgain)
{
    const Periode stoppage{JourDepuisDate(7, 1, 2026), JourDepuisDate(30, 1, 2026)};
    const auto dossierOf = [this](const char* who) {
        select(who);
        return DossierSalarie(*files().file<F_SAL>());
    };
    const auto again = [&]<typename Document>(const char* who, Document* /*kind*/) {
        DossierSalarie before = dossierOf(who);
        Document printed(before);
        printed.propose();
        printed.compute(true);
        enterPayslip(who, [](BulletinEnSaisie& b) {
            for (const int item : {420, 435, 8210})
                EXPECT_TRUE(b.addRubrique(itemOf(item)));
        });
        DossierSalarie after = dossierOf(who);
        Document kept(after);
        kept.image = printed.image;
        kept.compute(false);
        return kept.image;
    };
    for (const auto& [who, nature] : {std::pair("0001", "0110"), std::pair("0002", "0120")}) {
        hirePaid(who, 1900);
        edited([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(1, 9, 2020)); })(
            who);
        isAbsent(who, nature, stoppage, std::nullopt);
    }
    const auto illness = again("0001", static_cast<AttestationMaladie*>(nullptr)).FM_;
    EXPECT_EQ(illness.AM_SalMaintenu, 1);
    EXPECT_EQ(illness.AM_FinSubrogation, stoppage.fin);
    const auto accident = again("0002", static_cast<AttestationAccident*>(nullptr)).AAT_;
    EXPECT_EQ(accident.AAT_MaintienSalaire, 1);
    EXPECT_EQ(accident.AAT_SubrogationAu, stoppage.fin);
}

// Two thirds of a salary may be less than the allowances, which are then his.
TEST_F(PapersOfAStay, LeaveHimTheAllowancesOfMonthsThatKeepNothing)
{
    constexpr auto untilTheEnd = "0001", oneMonth = "0002", byLaw = "0003";
    const Periode stoppage{JourDepuisDate(5, 1, 2026), JourDepuisDate(20, 2, 2026)};
    for (const char* who : {untilTheEnd, oneMonth, byLaw}) {
        hirePaid(who, 1900);
        edited([=](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 9, who == byLaw ? 2019 : 2020));
        })(who);
        isAbsent(who, "0120", stoppage, std::nullopt);
    }
    enterPayslip(byLaw, [](BulletinEnSaisie& b) {
        for (const int item : {420, 435, 8210})
            EXPECT_TRUE(b.addRubrique(itemOf(item)));
    });
    for (int month = 1; month <= 2; ++month) {
        for (const char* who : {untilTheEnd, oneMonth}) {
            const bool keeps = month == 1 || who == untilTheEnd;
            typed(420, Element::MontantSalarial, keeps ? 300 : 0)(who);
            typed(8210, Element::MontantSalarial, keeps ? 100 : 0)(who);
        }
        runMonths(1);
    }
    const auto until = [this](const char* who) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationAccident accident(dossier);
        accident.propose();
        accident.compute(true);
        EXPECT_EQ(accident.image.AAT_.AAT_MaintienAu, accident.image.AAT_.AAT_SubrogationAu);
        return accident.image.AAT_.AAT_SubrogationAu.get();
    };
    EXPECT_EQ(until(untilTheEnd), stoppage.fin);
    EXPECT_EQ(until(oneMonth), JourDepuisDate(31, 1, 2026));
    EXPECT_EQ(until(byLaw), JourDepuisDate(13, 2, 2026)) << "forty days at 90 %";
}

// 28 hours a week, and free on Wednesdays. 15 January is a Thursday.
TEST_F(PapersOfAStay, StateTheDaysAroundAStoppageByHisPlanning)
{
    constexpr auto him = "0001", free = "0002";
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    for (const char* each : {him, free}) {
        hirePaid(each, 2000);
        edited([=, this](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 9, 2024));
            saisie.fiche.FP_GHR_CodePAM = each == him ? "0000" : "0001";
        })(each);
    }
    const struct {
        const char* who;
        Periode stoppage;
        DayNumber last, back;
    } cases[] = {
        {him, {day(1, 12), day(1, 16)}, day(1, 9), day(1, 19)},
        {him, {day(2, 2), day(4, 4)}, day(1, 30), day(4, 6)},
        {free, {day(1, 15), day(1, 20)}, day(1, 13), day(1, 22)},
    };
    for (const auto& [who, stoppage, last, back] : cases) {
        isAbsent(who, "0110", stoppage, std::nullopt);
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie maladie(dossier);
        maladie.propose();
        maladie.compute(true);
        const auto& zones = maladie.image.FM_;
        EXPECT_EQ(maladie.atteste(), (ArretAtteste{last, back}));
        EXPECT_EQ(zones.AM_DebutSubrogation, stoppage.debut);
        EXPECT_EQ(zones.AM_FinSubrogation, stoppage.fin);
        EXPECT_EQ(zones.AM_Fin, addDays(DonneDebutDeMois(stoppage.debut), -1));
        EXPECT_FALSE(maladie.arretCorrige());
        AttestationAccident accident(dossier);
        accident.propose();
        EXPECT_EQ(accident.atteste(), maladie.atteste());
        maladie.corrige({addDays(last, -3), back});
        EXPECT_EQ(maladie.arretCorrige(), std::optional(stoppage));
    }
}

// Of the 52 hours of her month she works 28, and is away for 12 on leave and for 12 of illness.
TEST_F(PapersOfAStay, RestoreThePayOfWhoIsPaidByTheHour)
{
    constexpr auto her = "0001";
    hirePaid(her, 2000);
    edited([](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(52, Operand::Entered);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(25, Operand::Entered);
    })(her);
    runMonths(1);
    const auto february = [](int day) { return JourDepuisDate(day, 2, 2026); };
    isAbsent(her, "0110", {february(2), february(6)}, std::nullopt);
    isAbsent(her, "0200", {february(9), february(14)}, 6);
    typed(Cumul::HeuresPeriode, 28)(her);
    runMonths(2);
    select(her);
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationMaladie maladie(dossier);
    maladie.corrige({.dernierJour = JourDepuisDate(31, 3, 2026)});
    maladie.proposePeriodes();
    maladie.compute(true);
    // A day of leave is a 25th of her month.
    const auto& months = maladie.image.FM_.AM_;
    const std::size_t last = months.size() - 1;
    EXPECT_NEAR(months[last - 2].SalBrutRetabli, 1300, 0.01);
    EXPECT_NEAR(months[last - 1].SalBrutRetabli, 28 * 25 + 6 * 52 + 12 * 25, 0.01);
    EXPECT_NEAR(months[last].SalBrutRetabli, 1300, 0.01);
}

// 150 hours in three months give a right to the allowances.
TEST_F(PapersOfAStay, SayWhetherHisHoursReachThoseOfTheAllowances)
{
    const std::map<const char*, double> hours{{"0001", 40}, {"0002", 60}};
    for (const auto& [who, monthly] : hours) {
        hirePaid(who, 800);
        hoursAre(monthly, 800)(who);
    }
    runMonths(3);
    for (const auto& [who, monthly] : hours) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie maladie(dossier);
        maladie.corrige({.dernierJour = JourDepuisDate(31, 3, 2026)});
        maladie.proposePeriodes();
        maladie.compute(true);
        EXPECT_EQ(maladie.image.FM_.AM_Plus200H, monthly == 60) << monthly;
        maladie.corrige({.dernierJour = JourDepuisDate(15, 1, 2026)});
        maladie.proposePeriodes();
        maladie.compute(true);
        EXPECT_FALSE(maladie.image.FM_.AM_Plus200H) << "he had only come";
    }
}

// He was here in January too, and falls ill in the first month of his second season.
TEST_F(PapersOfAStay, HaveTheYearOfASeasonalWorker)
{
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    const auto certified = [&](const char* who) {
        select(who);
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationMaladie maladie(dossier);
        maladie.propose();
        maladie.compute(true);
        double total = 0;
        for (const auto& line : maladie.image.FM_.AM_)
            total += line.MontantSoumis;
        return std::tuple(int(maladie.image.FM_.AM_TypePaie), total,
                          int(maladie.image.FM_.AM_Plus800H));
    };
    const auto seasonal =
        edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Contrat_.Nature = "SAISON"; });
    for (const char* who : {"0001", "0002"}) {
        hirePaid(who, 2000);
        seasonal(who);
    }
    leavesOn(day(1, 31), "FIN")("0001");
    runMonths(2);
    hireDateIs(day(3, 9))("0001");
    isAbsent("0001", "0110", {day(3, 20), day(3, 27)}, std::nullopt);
    isAbsent("0002", "0110", {day(3, 20), day(3, 27)}, std::nullopt);
    const auto [paie, total, reached] = certified("0001");
    EXPECT_EQ(paie, int(AttestationMaladie::Annuelle));
    EXPECT_GT(total, 2000) << "January, with the leave that he had left";
    EXPECT_EQ(reached, 0);
    EXPECT_EQ(certified("0002"), std::tuple(int(AttestationMaladie::Annuelle), 4000.0, 0));
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Contrat_.Nature = "CDD"; })("0002");
    EXPECT_EQ(std::get<0>(certified("0002")), int(AttestationMaladie::Mensuelle));

    isAbsent("0001", "0120", {day(3, 30), day(3, 31)}, std::nullopt);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    AttestationAccident accident(dossier);
    accident.propose();
    accident.compute(true);
    const auto& reference = accident.image.AAT_;
    EXPECT_EQ(reference.AAT_Debut, JourDepuisDate(1, 3, 2025));
    EXPECT_EQ(accident.paie(), 2000) << "that of January";
    EXPECT_EQ(reference.AAT_TabPerRefNAcc_[0].PerDu, 0) << "between his seasons";
}

// Another program paid his seasons before: his seniority alone tells of them. Who completes them is
// told no more, and keeps what he typed.
TEST_F(PapersOfAStay, SayThatASeasonBeforeTheFirstPayslipIsMissing)
{
    const DayNumber embauche = JourDepuisDate(9, 1, 2026), avant = JourDepuisDate(2, 6, 2017);
    hirePaid("0001", 2000);
    hireDateIs(embauche)("0001");
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Contrat_.Nature = "SAISON"; })("0001");
    runMonths(1);
    isAbsent("0001", "0110", {JourDepuisDate(10, 2, 2026), JourDepuisDate(13, 2, 2026)},
             std::nullopt);
    isAbsent("0001", "0120", {JourDepuisDate(17, 2, 2026), JourDepuisDate(20, 2, 2026)},
             std::nullopt);
    for (const DayNumber anciennete : {embauche, avant}) {
        edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Societe_.DateAnciennete = anciennete;
        })("0001");
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationAccident accident(dossier);
        AttestationMaladie maladie(dossier);
        for (DocumentSalarie* paper :
             {static_cast<DocumentSalarie*>(&accident), static_cast<DocumentSalarie*>(&maladie)}) {
            paper->propose();
            paper->compute(true);
            EXPECT_EQ(paper->incompletAvant() != 0, anciennete == avant);
            paper->compute(false);
            EXPECT_EQ(paper->incompletAvant() != 0, anciennete == avant);
        }
        if (anciennete != avant)
            continue;
        accident.image.AAT_.AAT_TabSalRef_[0].MtBrut = 16700;
        maladie.image.FM_.AM_[5] = {.PeriodeDebut = JourDepuisDate(1, 7, 2025),
                                    .PeriodeFin = JourDepuisDate(31, 7, 2025),
                                    .MontantSoumis = 1850};
        accident.compute(false);
        maladie.compute(false);
        EXPECT_EQ(accident.paie(), 16700);
        EXPECT_EQ(maladie.image.FM_.AM_[5].MontantSoumis, 1850);
        EXPECT_EQ(accident.incompletAvant() + maladie.incompletAvant(), 0);
    }
}

// He gets them on his last day, though they are made before.
TEST_F(PapersOfAStay, AreDatedFromADepartureToCome)
{
    const DayNumber today = JourDepuisDate(26, 1, 2026), left = JourDepuisDate(20, 2, 2026);
    hirePaid("0001", 2000);
    runMonths(1);
    leavesOn(left, "DEM")("0001");
    for (const auto& [made, dated] :
         {std::pair(today, left), {addDays(left, 3), addDays(left, 3)}}) {
        choisitDateDeTravail(made);
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        SoldeDeToutCompte solde(dossier);
        CertificatDeTravail certificat(dossier);
        for (DocumentSalarie* paper :
             std::initializer_list<DocumentSalarie*>{&attestation, &solde, &certificat}) {
            paper->propose();
            paper->compute(true);
            EXPECT_EQ(paper->date(), dated);
        }
    }
    choisitDateDeTravail(0);
}

TEST_F(PapersOfAStay, SayHowTheSettlementIsPaidNow)
{
    hirePaid("0001", 3000);
    runMonths(1);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    SoldeDeToutCompte solde(dossier);
    auto& zones = solde.image.SC_;
    zones.SC_ModePaiement = SoldeDeToutCompte::Cheque;
    solde.compute(true);
    EXPECT_TRUE(zones.Paiement.text().startsWith("Par chèque"));
    zones.Paiement = "Par chèque N° 4071"; // as the user completes it
    solde.compute(false);
    EXPECT_EQ(zones.Paiement, "Par chèque N° 4071");
    zones.SC_ModePaiement = SoldeDeToutCompte::Virement;
    solde.compute(false);
    EXPECT_TRUE(zones.Paiement.text().startsWith("Par virement"));
}

TEST_F(PapersOfAStay, SayWhenASettlementIsOnlyOfWhatCameAfterTheDeparture)
{
    const DayNumber left = JourDepuisDate(31, 1, 2026);
    hirePaid("0001", 3000);
    edit([=](SaisieSalarie& saisie) {
        saisie.changeDepart(left);
        saisie.fiche.FP_Societe_.MotifDepart = codeDeTableComplet(TypeTable::MotifDepart, "DEM");
    });
    runMonths(1);
    const auto onlyAfter = [this] {
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        SoldeDeToutCompte solde(dossier);
        solde.propose();
        solde.compute(true);
        return solde.seulementApres();
    };
    EXPECT_EQ(onlyAfter(), 0);
    edit([](SaisieSalarie& saisie) {
        saisie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
    });
    typed(310, Element::MontantSalarial, 200)("0001");
    runMonths(1);
    EXPECT_EQ(onlyAfter(), JourDepuisDate(28, 2, 2026));
}

TEST_F(PapersOfAStay, NameNoPaymentInASettlementThatHeOwes)
{
    hirePaid("0001", 3000);
    runMonths(1);
    select("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    SoldeDeToutCompte solde(dossier);
    auto& zones = solde.image.SC_;
    solde.propose();
    solde.compute(true);
    const auto paid = zones.Paiement;
    EXPECT_FALSE(paid.isBlank());
    solde.setNet(-371.98);
    EXPECT_TRUE(zones.Paiement.isBlank());
    EXPECT_TRUE(zones.NetLettre.text().startsWith("Soit trois cent"));
    solde.compute(false);
    EXPECT_EQ(zones.Paiement, paid);
}

// Only January and February have payslips here.
TEST_F(PapersOfAStay, KeepWhatNoPayslipGivesAndTakeWhatTheyGiveNow)
{
    constexpr auto him = "0001";
    constexpr int bonus = 310;
    const DayNumber november = JourDepuisDate(1, 11, 2025), left = JourDepuisDate(28, 2, 2026);
    hirePaid(him, 3000);
    edit([](SaisieSalarie& saisie) { saisie.changeEmbauche(JourDepuisDate(3, 11, 2025)); });
    runMonths(1);
    leavesOn(left, "DEM")(him);
    EXPECT_EQ(calculateAll().calcules, 1);
    select(him);
    DossierSalarie before(*files().file<F_SAL>());
    AttestationChomage kept(before);
    kept.propose();
    kept.compute(true);
    EXPECT_NE(kept.incompletAvant(), 0);
    auto& typed = kept.image.FA_;
    for (const int rank : {8, 9}) {
        auto& month = typed.Sal_12mois_[rank];
        month.PeriodeDebut = AjouteMois(november, rank - 8);
        month.PeriodeFin = DonneFinDeMois(month.PeriodeDebut);
        month.SalaireBrut = 2900;
    }
    typed.Sal_12mois_[10].Observations = "Mi-temps";
    kept.corrigeIndemnite(typed.IndTransactionnelles, 900);
    typed.IndTransactionnelles = 900;
    kept.compacte();
    ASSERT_TRUE(kept.save());
    SoldeDeToutCompte receipt(before);
    receipt.propose();
    receipt.compute(true);
    ASSERT_TRUE(receipt.save());
    EXPECT_TRUE(kept.controle().ecarts.empty());
    EXPECT_TRUE(receipt.controle().ecarts.empty());

    test::typed(bonus, Element::MontantSalarial, 350)(him);
    EXPECT_EQ(calculateAll().calcules, 1);
    select(him);
    DossierSalarie after(*files().file<F_SAL>());
    AttestationChomage again(after);
    ASSERT_TRUE(again.load());
    const std::vector<EcartDePaie> ecarts = again.controle().ecarts;
    ASSERT_EQ(ecarts.size(), 1u);
    EXPECT_EQ(ecarts[0].bulletins, 350);
    again.compute(false);
    const auto& zones = again.image.FA_;
    EXPECT_EQ(zones.Sal_12mois_[8].SalaireBrut, 2900);
    EXPECT_EQ(zones.Sal_12mois_[10].Observations, "Mi-temps");
    EXPECT_EQ(zones.Primes_[0].Montant, 350);
    EXPECT_EQ(zones.Total_IndemRupture, 900);
    EXPECT_EQ(again.incompletAvant(), 0);
    EXPECT_EQ(again.gardes(), QStringList({"novembre 2025 à décembre 2025", "Transaction 900,00"}));
    SoldeDeToutCompte newer(after);
    ASSERT_TRUE(newer.load());
    EXPECT_FALSE(newer.controle().ecarts.empty());

    AttestationMaladie maladie(after);
    maladie.propose();
    maladie.compute(true);
    maladie.image.FM_.Am_Regul5_[0].Montant = 120;
    maladie.compute(false);
    EXPECT_EQ(maladie.image.FM_.Am_Regul5_[0].Montant, 120);
}

// His last payslip takes back two days of the month before. The receipt has the sums that it paid,
// and the certificate those of each month, whenever they are made.
TEST_F(PapersOfAStay, AreTheSameOnEitherSideOfTheClosing)
{
    constexpr auto him = "0001";
    const DayNumber day = JourDepuisDate(14, 1, 2026);
    hirePaid(him, 2100);
    runMonths(1);
    isAbsent(him, "0100", {day, addDays(day, 1)}, std::nullopt);
    leavesOn(JourDepuisDate(28, 2, 2026), "DEM")(him);
    calculateAndPrint();
    const auto papers = [&](bool receiptOnly) {
        select(him);
        DossierSalarie dossier(*files().file<F_SAL>());
        std::vector<double> amounts;
        SoldeDeToutCompte receipt(dossier);
        receipt.propose();
        receipt.compute(true);
        for (const auto& line : receipt.image.SC_.SomPercues_)
            amounts.push_back(line.Montant);
        if (receiptOnly)
            return amounts;
        const auto zones = proposed();
        for (const auto& month : zones.Sal_12mois_)
            amounts.push_back(month.SalaireBrut);
        for (const auto& bonus : zones.Primes_)
            amounts.push_back(bonus.Montant);
        amounts.push_back(zones.Indem_CongesPayes);
        return amounts;
    };
    const std::vector<double> sums = papers(true), before = papers(false);
    select(him);
    EXPECT_NEAR(std::accumulate(sums.begin(), sums.end(), 0.0), cumul(Cumul::Brut), 0.005);
    ASSERT_TRUE(closeMois().moisCloture);
    EXPECT_EQ(papers(false), before);
    ASSERT_TRUE(openNextMonth());
    EXPECT_EQ(papers(false), before);
}

// A bonus of the month after he left: whoever adds it to his certificate is not told again.
TEST_F(PapersOfAStay, NameALaterPayslipUntilItsPayIsAdded)
{
    constexpr auto him = "0001";
    const DayNumber left = JourDepuisDate(31, 1, 2026);
    hirePaid(him, 3000);
    leavesOn(left, "DEM")(him);
    runMonths(1);
    select(him);
    DossierSalarie before(*files().file<F_SAL>());
    AttestationChomage certificate(before);
    certificate.propose();
    certificate.compute(true);
    SoldeDeToutCompte receipt(before);
    receipt.propose();
    receipt.compute(true);
    furtherPayslip(true)(him);
    typed(305, Element::MontantSalarial, 200)(him);
    runMonths(1);
    const DayNumber later = JourDepuisDate(28, 2, 2026);
    for (DocumentSalarie* each :
         {static_cast<DocumentSalarie*>(&certificate), static_cast<DocumentSalarie*>(&receipt)}) {
        each->dossier.readNumero(each->dossier.salarie().SA_No_Salarie);
        const ControleDePaie controle = each->controle();
        EXPECT_TRUE(controle.ecarts.empty());
        EXPECT_EQ(controle.payeEnsuite, later);
    }
    certificate.image.FA_.Sal_12mois_[11].SalaireBrut += 200;
    const ControleDePaie controle = certificate.controle();
    EXPECT_TRUE(controle.ecarts.empty());
    EXPECT_EQ(controle.payeEnsuite, 0);
}

// Nobody typed its name or code, which the receiver knows by the address.
TEST_F(Certificates, ASmallCompanyDeclaresASharedHealthService)
{
    hire("0001");
    DossierSalarie dossier(*files().file<F_SAL>());
    DeclarationEmbauche declaration(dossier);
    declaration.compute(true);
    EXPECT_EQ(declaration.image.EM_.DUE_MedecineTravExterne, 1);
    EXPECT_FALSE(zonesManquantes(declaration.image).contains(programText(u"DUEM14")));
}

TEST(HiringDeclaration, CutsALongNameBetweenWords)
{
    const struct {
        QString text, start, rest;
    } cases[] = {
        {"AB DE", "AB DE", ""},         {"AB DE FG", "AB DE", "FG"},
        {"AB DEF GH", "AB ", "DEF GH"}, {"ABCDEFG HI", "ABCDEFG", "HI"},
        {"ABCDE-FG", "ABCDE", "-FG"},   {"ABCDEFGH", "ABCDEFGH", ""},
    };
    for (const auto& [text, start, rest] : cases) {
        const TexteCoupe cut = coupeAuMot(text, 5);
        EXPECT_EQ(cut.debut, start);
        EXPECT_EQ(cut.suite, rest);
    }
}

} // namespace
} // namespace ravo::test
