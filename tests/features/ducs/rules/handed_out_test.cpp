// What was handed to the funds, on paper or in a file, and the differences that are named since add
// up to what the payslips owe, though something is learnt late each month.
#include "later_months.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/tables/funds.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_output.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "support/core/recorded_interaction.h"
#include "support/payroll/hands.h"
#include "support/sample/sample_fixture.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

enum class Forme { Papier, EDI, UneSurDeux };

const QString aubry = "0001";

// Each is called with the open month.
void hiredInAClosedMonth(const Periode& mois)
{
    const QString matricule = QString("LATE%1").arg(DateDepuisJour(mois.debut).mois);
    hired(addDays(mois.debut, -15))(matricule);
    closesAloneOn(matricule, addDays(mois.debut, -1));
}
void paidAgainInAClosedMonth(const Periode& mois)
{
    closesAloneOn(aubry, addDays(mois.debut, -10));
}
void correctedInTheHistory(const Periode& mois)
{
    correctPayslip(aubry, {AjouteMois(mois.debut, -2), addDays(AjouteMois(mois.debut, -1), -1)},
                   50);
}
void contributionTyped(const Periode&)
{
    typed(2200, Element::MontantSalarial, 321)(aubry);
}
// From now on, a contribution goes to another fund: a copy of it has its place.
void paidToAnotherFund(const Periode&)
{
    constexpr int provident = 3, health = 4;
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubriqueCaisse(*rubriques, 2, provident, 0);
    SCHERCHER(rubriques, 3);
    F_RUB former = *rubriques;
    ASSERT_EQ(former.RU_Caisse, provident);
    F_RUB copy = former;
    do {
        PrepareCleRubrique(*rubriques, ++copy.RU_Rubrique);
    } while (found(SCHERCHER(rubriques, 2)));
    copy.RU_NoDOrdre = numeroOrdreApres(copy.RU_type, copy.RU_NoDOrdre);
    copy.RU_Caisse = health;
    const auto codes = TablesDUCS().cotisations;
    copy.RU_CodeDUCS = std::ranges::find(codes, health, [](const F_RUB& r) {
                           return int(r.RU_Caisse);
                       })->RU_CodeDUCS;
    *rubriques = copy;
    rubriques.setRecordNumber(0);
    ASSERT_TRUE(written(SCREER(rubriques)));
    ASSERT_TRUE(prendLaPlace(copy, former));
    PrepareCleRubrique(*rubriques, former.RU_Rubrique);
    ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
    rubriques->RU_activite = 0;
    ASSERT_TRUE(written(SMODIFIER(rubriques)));
}

// All along it was for another fund: closed months too, of which nothing is left to the first one.
void correctedFund(const Periode&)
{
    constexpr int retirement = 2, health = 4;
    const auto rubriques = openFile<F_RUB>();
    const std::vector<F_RUB> codes = TablesDUCS().cotisations;
    const auto ofHealth =
        std::ranges::find(codes, health, [](const F_RUB& item) { return int(item.RU_Caisse); });
    for (const F_RUB& item : codes) {
        if (item.RU_Caisse != retirement)
            continue;
        PrepareCleRubrique(*rubriques, item.RU_Rubrique);
        ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
        rubriques->RU_Caisse = health;
        rubriques->RU_CodeDUCS = ofHealth->RU_CodeDUCS;
        const F_RUB corrected = *rubriques;
        ASSERT_TRUE(written(SMODIFIER(rubriques)) && revoitSesDeclarations(corrected, item));
    }
}

class HandedOut : public ::testing::TestWithParam<std::tuple<Forme, int>> {
protected:
    HandedOut()
    {
        const auto attachments = openFile<F_ETC>();
        for (F_ETC& each : records(attachments, 1)) {
            constexpr Byte toTheCent = 3;
            each.EC_PDUCS_.Periodicite = Byte(std::get<int>(GetParam()));
            each.EC_PDUCS_.Base.Arrondi = each.EC_PDUCS_.Montant.Arrondi = toTheCent;
            EXPECT_TRUE(written(SMODIFIER(attachments)));
        }
    }

    // All that is left, as it is proposed.
    void declare(bool edi)
    {
        const OptionsDUCS options{.plage = PlageDUCS::entiere(), .edi = edi};
        const auto agrees = [](const QStringList&) { return true; };
        for (int run = 0; run < 30; ++run) {
            const BilanDUCS bilan = DUCS_E_LanceCalcul(options, {}, agrees);
            ASSERT_NE(bilan.issue, BilanDUCS::Echec);
            for (const QString& change : bilan.changeesApresEnvoi + bilan.changeesApresImpression)
                named_[change.section(", ", 1, 1)] += differenceIn(change);
            if (bilan.toutDeclare != 0 || bilan.issue == BilanDUCS::Rien)
                return;
        }
        FAIL() << "it never ends";
    }

    // The forms and the file that are made now; what went out before stays as it was.
    void handOut()
    {
        SelectionDUCS all{.plage = PlageDUCS::entiere(),
                          .periode = {JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 12, 2027)},
                          .sortie = SelectionDUCS::Papier};
        std::vector<F_DUCS1> printed, sent;
        for (const DeclarationDUCS& declaration : declarationsRetenues(all)) {
            for (const PartieDUCS& partie : declaration.parties) {
                if (!estRemise(partie.entete))
                    handedOut_[nomDeLaCaisse(partie.entete.EC_Caisse)] +=
                        montantDemande(partie.entete);
                printed.push_back(partie.entete);
            }
        }
        all.sortie = SelectionDUCS::EDI;
        for (const DeclarationDUCS& declaration : declarationsRetenues(all)) {
            for (const PartieDUCS& partie : declaration.parties) {
                handedOut_[nomDeLaCaisse(partie.entete.EC_Caisse)] += montantDemande(partie.entete);
                sent.push_back(partie.entete);
            }
        }
        ASSERT_TRUE(markImprimees(printed) && markTransmises(sent));
        all.sortie = SelectionDUCS::Papier;
        EXPECT_THAT(declarationsRetenues(all), testing::IsEmpty()) << "each is printed once";
    }

    using ByFund = std::map<QString, double>;

    static ByFund owed()
    {
        std::map<int, int> funds; // by contribution
        for (const F_RUB& item : TablesDUCS().cotisations)
            funds[item.RU_Rubrique] = item.RU_Caisse;
        ByFund sums;
        for (const F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
            if (const auto fund = funds.find(line.HC_Rubrique); fund != funds.end())
                sums[nomDeLaCaisse(fund->second)] +=
                    line.HC_Montant_Salarial + line.HC_Montant_Patronal;
        }
        return sums;
    }

    ByFund handedOut_;
    ByFund named_;

private:
    static double differenceIn(const QString& change)
    {
        static const QRegularExpression amount("différence (-?[^€]+) €");
        QString found = amount.match(change).captured(1);
        found.remove(QRegularExpression("[^-0-9,]"));
        return found.replace(u',', u'.').toDouble();
    }

    RecordedInteraction user_;
    const OpenSample sample_;
};

TEST_P(HandedOut, AddsUpToThePayslipsWithTheDifferencesThatAreNamed)
{
    const Forme forme = std::get<Forme>(GetParam());
    const std::function<void(const Periode&)> learntLate[] = {
        correctedInTheHistory, hiredInAClosedMonth, paidAgainInAClosedMonth,
        contributionTyped,     paidToAnotherFund,   correctedFund};
    declare(forme == Forme::EDI);
    handOut();
    for (int rank = 0; rank < 11; ++rank) { // February to December
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        if (rank > 0)
            learntLate[rank % std::size(learntLate)](mois);
        nextMonth();
        declare(forme == Forme::EDI || (forme == Forme::UneSurDeux && rank % 2 == 0));
        handOut();
        if (rank % 3 == 0) { // by mistake
            const ByFund before = named_;
            declare(forme == Forme::EDI);
            handOut();
            EXPECT_EQ(named_, before) << "each difference is named once";
        }
    }
    constexpr double roundings = 5;
    ByFund due = owed();
    ASSERT_EQ(handedOut_.size(), 4u);
    for (const auto& [fund, amount] : handedOut_)
        EXPECT_NEAR(amount + named_[fund], due[fund], roundings)
            << fund.toStdString() << ", named: " << named_[fund];
}

INSTANTIATE_TEST_SUITE_P(
    EachFormAndPeriod, HandedOut,
    ::testing::Combine(::testing::Values(Forme::Papier, Forme::EDI, Forme::UneSurDeux),
                       ::testing::Values(PeriodiciteDUCS::Mois, PeriodiciteDUCS::Trimestre,
                                         PeriodiciteDUCS::MoisEtRegularisation)));

} // namespace
} // namespace ravo::test
