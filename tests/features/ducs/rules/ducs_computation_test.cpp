// The declarations of the sample company, compared with its payslips.
#include "core/database/company/bases.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/lookups.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_declared.h"
#include "features/ducs/rules/ducs_form.h"
#include "features/ducs/rules/ducs_lines.h"
#include "features/ducs/rules/ducs_next_period.h"
#include "features/ducs/rules/ducs_output.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_tables.h"
#include "support/core/recorded_interaction.h"
#include "support/database/read_faults.h"
#include "support/database/write_faults.h"
#include "support/payroll/hands.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {
namespace {

const QString Angers = "   1";
const QString Nantes = "   2";

OptionsDUCS everything(GenreDUCS genre, Periode periode)
{
    return {.plage = PlageDUCS::entiere(), .genre = genre, .periode = periode};
}

// The number that Nantes has at AGIRC-ARRCO.
void typeAffiliation(const char* number)
{
    const auto attachments = openFile<F_ETC>();
    PrepareCleAdresseOrganismeNumero(*attachments, Nantes, 2);
    ASSERT_TRUE(found(SCHERCHER(attachments, 2)));
    attachments->EC_No_Affiliation = number;
    ASSERT_TRUE(written(SMODIFIER(attachments)));
}

Periode month(int mois)
{
    return periodOfMonths(mois, 2026, 1);
}

using Montants = std::map<std::tuple<QString, int, QString>, double>;

// What both shares of the closed payslips of a period come to, by establishment, fund and code.
Montants payslips(const Periode& periode)
{
    const TablesDUCS tables;
    std::map<std::tuple<int, DayNumber, int>, QString> places;
    for (const F_HAFF& place : records(openFile<F_HAFF>(), 1))
        places[{place.SA_No_Salarie, place.HA_Date, place.HA_TypeDuBulletin}] =
            place.ET_Etablissement;
    Montants montants;
    for (const F_HCOT& ligne : records(openFile<F_HCOT>(), 1)) {
        const auto rubrique = std::ranges::find(tables.cotisations, ligne.HC_Rubrique.get(),
                                                [](const F_RUB& r) { return r.RU_Rubrique.get(); });
        if (ligne.HC_Date < periode.debut || ligne.HC_Date > periode.fin ||
            rubrique == tables.cotisations.end())
            continue;
        montants[{places.at({ligne.SA_No_Salarie, ligne.HC_Date, ligne.HC_TypeDuBulletin}),
                  rubrique->RU_Caisse, rubrique->RU_CodeDUCS}] +=
            ligne.HC_Montant_Salarial + ligne.HC_Montant_Patronal;
    }
    return montants;
}

Montants declared()
{
    Montants montants;
    for (const F_DUCS2& ligne : records(openFile<F_DUCS2>(), 1))
        montants[{ligne.ET_Etablissement, ligne.EC_Caisse, ligne.D2_CodeDUCS}] += ligne.D2_Montant;
    return montants;
}

F_DUCS1 header(const QString& etablissement, int caisse, int trimestre = 1, int mois = 1)
{
    F_DUCS1 key;
    key.ET_CodeAPE = etablissement == Angers ? "203Z" : "454C";
    key.ET_Etablissement = etablissement;
    key.EC_Caisse = caisse;
    key.D1_Annee = 26;
    key.D1_Trimestre = Byte(trimestre);
    key.D1_Mois = Byte(mois);
    return findDUCS(key).value_or(F_DUCS1());
}

const F_DUCS2& line(const std::vector<F_DUCS2>& lignes, const QString& code)
{
    return *std::ranges::find_if(lignes, [&](const F_DUCS2& l) { return l.D2_CodeDUCS == code; });
}

template <typename R>
std::vector<R> all()
{
    std::vector<R> found;
    for (const R& record : records(openFile<R>(), 1))
        found.push_back(record);
    return found;
}

double toPay()
{
    double sum = 0;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1))
        sum += entete.D1_MontantAPayer;
    return sum;
}

void changeCode(const char* code)
{
    const auto sites = openFile<F_ETA>();
    ASSERT_TRUE(ChercheEtablissement(sites, Nantes));
    sites->ET_APE = code;
    ASSERT_TRUE(written(SMODIFIER(sites)));
}

class Declarations : public ::testing::Test {
protected:
    RecordedInteraction user;
    const OpenSample sample;
};

TEST_F(Declarations, OfJanuaryHoldWhatItsPayslipsOweToTheCent)
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot february(owner, lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        february.BCAL_G_CalculeSalarie();
    ASSERT_TRUE(february.finish().echecs.isEmpty());

    // A flat code declares the payslips' amounts as they are.
    for (F_TAB& code : records(openFile<F_TAB>(), 1)) {
        if (code.TA_TypeTable == TypeTable::CodeDUCS && code.TA_Code != "100A") {
            code.TA_CodeDasCRC = "F";
            const auto file = openFile<F_TAB>();
            *file = code;
            ASSERT_TRUE(written(SMODIFIER(file)));
        }
    }
    for (F_ETC& rattachement : records(openFile<F_ETC>(), 1)) {
        rattachement.EC_PDUCS_.Montant.Arrondi = 3;
        const auto file = openFile<F_ETC>();
        *file = rattachement;
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
    const BilanDUCS bilan = DUCS_E_LanceCalcul(everything(GenreDUCS::Mois, month(1)));
    EXPECT_EQ(bilan.issue, BilanDUCS::Calculee);
    EXPECT_EQ(bilan.declarations(), 8);
    Montants owed = payslips(month(1));
    Montants found = declared();
    ASSERT_GT(owed.size(), 30u);
    for (const auto& [key, montant] : owed) {
        if (std::get<2>(key) == "100A")
            continue;
        EXPECT_NEAR(found[key], montant, 0.005) << std::get<2>(key).toStdString();
    }
    EXPECT_LT((found[{Angers, 1, "668P"}]), 0);
    for (const F_DUCS2& ligne : records(openFile<F_DUCS2>(), 1)) {
        if (ligne.D2_Montant < 0 && TObjetDUCS::EstCaisse(ligne.D2_CodeOrganisme)) {
            EXPECT_EQ(ligne.D2_BaseDUCS2, 0) << ligne.D2_Montant;
        }
    }
    // The withheld income tax, which has no fund, is nowhere.
    EXPECT_EQ(found.size(), owed.size());
}

TEST_F(Declarations, AreRoundedAsEachFundAsksAndAreTheSameWhenRunTwice)
{
    const OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);

    const F_DUCS1 urssaf = header(Angers, 1);
    const std::vector<F_DUCS2> lignes = lignesDUCS(urssaf);
    const F_DUCS2& whole = line(lignes, "100D");
    EXPECT_NEAR(whole.D2_Taux, 22.06, 1e-9);
    EXPECT_EQ(whole.D2_BaseDUCS2, std::round(whole.D2_BaseDUCS2));
    EXPECT_EQ(whole.D2_Montant, std::round(whole.D2_BaseDUCS2 * 0.2206));
    EXPECT_EQ(line(lignes, "100A").D2_Montant, 0);
    EXPECT_EQ(urssaf.D1_MontantAPayer, DUCS_E_SommeLignes(lignes));
    EXPECT_EQ(urssaf.Banque_[0].Montant + urssaf.Banque_[1].Montant, urssaf.D1_MontantAPayer);
    EXPECT_NEAR(urssaf.Banque_[0].Montant, urssaf.D1_MontantAPayer * 0.6, 1);
    EXPECT_EQ(urssaf.D1_.DatedePaiement, JourDepuisDate(15, 2, 2026));
    EXPECT_EQ(urssaf.D1_.DatedeVersement, JourDepuisDate(30, 1, 2026)) << "as the payslips say";

    const F_DUCS2 provident = lignesDUCS(header(Angers, 3)).at(0);
    EXPECT_EQ(provident.D2_BaseDUCS2, 16020);
    EXPECT_EQ(provident.D2_Montant, 240.30);
    EXPECT_EQ(header(Angers, 4).D1_MontantAPayer, 520);
    EXPECT_EQ(header(Nantes, 4).D1_MontantAPayer, 240);

    const Montants before = declared();
    const Int32 id = urssaf.IdDucs1;
    ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);
    EXPECT_EQ(declared(), before);
    EXPECT_EQ(header(Angers, 1).IdDucs1, id);
}

TEST_F(Declarations, OfAnEstablishmentJoinThoseOfTheOneThatDeposits)
{
    const auto attachments = openFile<F_ETC>();
    for (F_ETC& rattachement : records(attachments, 1)) {
        rattachement.EC_CodeEtabDeposant = Angers;
        ASSERT_TRUE(written(SMODIFIER(attachments)));
    }
    OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    january.plage.premiereCaisse = 2;
    const auto total = [] {
        double total = 0;
        for (const auto& [key, montant] : declared())
            total += montant;
        return total;
    };
    const std::pair<int, int> cases[] = {{RuptureDUCS::Etablissement, 6},
                                         {RuptureDUCS::CodeAPE, 6},
                                         {RuptureDUCS::Affiliation, 3},
                                         {RuptureDUCS::GroupeInterne, 3},
                                         {RuptureDUCS::Societe, 3}};
    double apart = 0; // what was declared apart before is not declared twice
    for (const auto& [rupture, declarations] : cases) {
        january.rupture = rupture;
        EXPECT_EQ(DUCS_E_LanceCalcul(january).declarations(), declarations) << rupture;
        apart = apart == 0 ? total() : apart;
        EXPECT_NEAR(total(), apart, 0.05) << rupture;
    }
}

// What was declared must not be paid again beside what corrected data leads to.
TEST_F(Declarations, ThatCorrectedDataNoLongerLeadsToAreRemoved)
{
    const OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    OptionsDUCS electronic = january;
    electronic.edi = true;
    const auto movePayslips = [](const QString& site) {
        const auto places = openFile<F_HAFF>();
        for (F_HAFF& place : records(places, 1)) {
            place.ET_Etablissement = site;
            ASSERT_TRUE(written(SMODIFIER(places)));
        }
    };
    const auto gather = [](int rupture) {
        const auto attachments = openFile<F_ETC>();
        for (F_ETC& rattachement : records(attachments, 1)) {
            rattachement.EC_PDUCS_.Rupture = Byte(rupture);
            ASSERT_TRUE(written(SMODIFIER(attachments)));
        }
    };

    for (const OptionsDUCS& options : {january, electronic}) {
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 8);
        const double due = toPay();
        changeCode("111A");
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 8);
        EXPECT_NEAR(toPay(), due, 0.001) << "another APE code";
        changeCode("454C");

        gather(RuptureDUCS::GroupeInterne);
        ASSERT_GT(DUCS_E_LanceCalcul(options).declarations(), 0);
        gather(RuptureDUCS::Etablissement);
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 8);
        EXPECT_NEAR(toPay(), due, 0.001) << "grouped no longer";
        EXPECT_EQ(all<F_DUCS1>().size(), 8u);
    }
    movePayslips(Angers);
    const BilanDUCS moved = DUCS_E_LanceCalcul(electronic);
    EXPECT_EQ(std::ssize(all<F_DUCS1>()), moved.declarations()) << "nobody was paid at Nantes";
    EXPECT_EQ(moved.autres, QStringList());
}

TEST_F(Declarations, WithoutAffiliationNumberAreNamedOnce)
{
    OptionsDUCS options = everything(GenreDUCS::Mois, month(1));
    const auto namedWith = [&](const char* number) {
        typeAffiliation(number);
        return DUCS_E_LanceCalcul(options).sansAffiliation;
    };
    EXPECT_THAT(namedWith(""), testing::ElementsAre("2, AGIRC-ARRCO"));
    EXPECT_THAT(namedWith("A49-7"), testing::IsEmpty());
    EXPECT_THAT(namedWith(""), testing::ElementsAre("2, AGIRC-ARRCO")) << "calculated again";
    options.neant = true;
    options.periode = month(2);
    EXPECT_THAT(namedWith(""), testing::IsEmpty()) << "the next month";
}

TEST_F(Declarations, OfTheOnlyEstablishmentAreNamedByTheirFund)
{
    const auto etablissements = openFile<F_ETA>();
    ASSERT_TRUE(ChercheEtablissement(etablissements, Nantes));
    ASSERT_TRUE(written(SDETRUIRE(etablissements)));
    F_DUCS1 entete;
    entete.EC_Caisse = 1;
    entete.ET_Etablissement = Angers;
    EXPECT_EQ(TablesDUCS().source(entete), "URSSAF");
    entete.ET_Etablissement = Nantes;
    EXPECT_EQ(TablesDUCS().source(entete), "2, URSSAF") << "it is gone";
}

TEST_F(Declarations, ArePrintedAgainWithTheNumberThatTheyLacked)
{
    const OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    const SelectionDUCS forms{
        .plage = PlageDUCS::entiere(), .periode = month(1), .sortie = SelectionDUCS::Papier};
    const auto print = [&] {
        std::vector<F_DUCS1> printed;
        QStringList numbers;
        for (const DeclarationDUCS& form : declarationsRetenues(forms)) {
            printed.push_back(form.entete());
            numbers << form.entete().D1_NumeroInterne;
            EXPECT_THAT(ligneOptique(form).toStdString(),
                        testing::HasSubstr(numbers.back().toStdString()));
        }
        EXPECT_TRUE(markImprimees(printed));
        return numbers;
    };
    typeAffiliation("");
    DUCS_E_LanceCalcul(january);
    EXPECT_EQ(print().size(), 8);
    EXPECT_THAT(print(), testing::IsEmpty());
    typeAffiliation("A49-7");
    EXPECT_THAT(print(), testing::ElementsAre("A49-7"));
    EXPECT_THAT(print(), testing::IsEmpty());
    DUCS_E_LanceCalcul(january);
    EXPECT_THAT(print(), testing::IsEmpty()) << "it says the same";
    typeAffiliation("A49-8");
    EXPECT_THAT(print(), testing::IsEmpty()) << "that of the next months";
    DUCS_E_LanceCalcul(january);
    EXPECT_THAT(print(), testing::ElementsAre("A49-8"));
}

TEST_F(Declarations, ThatSomebodyChangedAreNamedAndStay)
{
    const OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    OptionsDUCS nil = january;
    nil.neant = true;
    DUCS_E_LanceCalcul(nil); // nobody has changed these
    EXPECT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);
    F_DUCS1 mine = header(Nantes, 4);
    mine.D1_GroupeInterne = "MIEN";
    ASSERT_TRUE(dupliqueDUCS(header(Nantes, 4), mine));
    const BilanDUCS bilan = DUCS_E_LanceCalcul(january);
    EXPECT_EQ(bilan.autres.size(), 1);
    EXPECT_TRUE(findDUCS(mine));
}

// Both were sent, and since then the payslips owe one of the funds more.
TEST_F(Declarations, ThatAreKeptTellWhatThePayslipsGiveInTheirPlace)
{
    const OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);
    const double sent = header(Angers, 1).D1_MontantAPayer;
    ASSERT_TRUE(markTransmises({header(Angers, 1), header(Nantes, 4)}));
    const TablesDUCS tables;
    const auto paid = openFile<F_HCOT>();
    for (F_HCOT& ligne : records(paid, 1)) {
        if (!std::ranges::any_of(tables.cotisations, [&](const F_RUB& rubrique) {
                return rubrique.RU_Rubrique == ligne.HC_Rubrique && rubrique.RU_Caisse == 1;
            }))
            continue;
        for (const auto amount :
             {&F_HCOT::HC_Base, &F_HCOT::HC_Montant_Salarial, &F_HCOT::HC_Montant_Patronal})
            ligne.*amount = ligne.*amount * 1.1;
        ASSERT_TRUE(written(SMODIFIER(paid)));
    }

    QStringList asked;
    const auto run = [&](bool replace) {
        return DUCS_E_LanceCalcul(january, {}, [&](const QStringList& declarations) {
            asked = declarations;
            return replace;
        });
    };
    const BilanDUCS kept = run(false);
    EXPECT_EQ(kept.declarations(), 6);
    EXPECT_EQ(header(Angers, 1).D1_MontantAPayer, sent);
    ASSERT_EQ(asked.size(), 2);
    EXPECT_EQ(asked[1], "2, Mutuelle, janvier 2026");
    EXPECT_EQ(kept.depassees, asked.mid(0, 1));

    const BilanDUCS replaced = run(true);
    EXPECT_EQ(replaced.depassees, QStringList());
    const double due = header(Angers, 1).D1_MontantAPayer;
    EXPECT_GT(due, sent * 1.09);
    EXPECT_EQ(replaced.changeesApresEnvoi,
              QStringList(
                  QString("1, URSSAF, janvier 2026 : %1 € envoyés, %2 € à présent, différence %3 €")
                      .arg(formatAmount(sent), formatAmount(due), formatAmount(due - sent))));
    EXPECT_TRUE(estEnvoyee(header(Angers, 1))) << "it would be paid whole once more";
    EXPECT_EQ(asked[0],
              QString("1, URSSAF, janvier 2026 : %1 € déclarés, %2 € d'après les bulletins")
                  .arg(formatAmount(sent), formatAmount(due)));
    EXPECT_EQ(all<F_DUCS1>().size(), 8u);
    asked.clear();
    EXPECT_EQ(run(true).changeesApresEnvoi, QStringList());
    EXPECT_EQ(asked.size(), 2) << "both have gone out all the same";
}

TEST_F(Declarations, AnElectronicLineTellsThePartOfThePeriodThatWasPaid)
{
    OptionsDUCS options = everything(GenreDUCS::Mois, month(1));
    options.edi = true;
    ASSERT_GT(DUCS_E_LanceCalcul(options).declarations(), 0);
    EXPECT_EQ(lignesDUCS(header(Angers, 1)).front().D2_DebutPeriode, 0);
    options.genre = GenreDUCS::Trimestre;
    options.periode = periodOfMonths(1, 2026, 3);
    ASSERT_GT(DUCS_E_LanceCalcul(options).declarations(), 0); // January alone is closed
    const F_DUCS2 part = lignesDUCS(header(Angers, 1, 1, 0)).front();
    EXPECT_EQ(part.D2_DebutPeriode, month(1).debut);
    EXPECT_EQ(part.D2_FinPeriode, month(1).fin);
}

// Alone at his site, on the same base in two months.
TEST_F(Declarations, ARateThatChangesKeepsItsTwoBases)
{
    const TablesDUCS tables;
    const auto line = [](double rate, int payslip, int item) {
        LigneDUCS ligne;
        ligne.fiche.D2_CodeDUCS = "T1";
        ligne.fiche.D2_BaseDUCS2 = 2650;
        ligne.fiche.D2_Taux = rate;
        ligne.fiche.D2_Montant = 2650 * rate / 100;
        ligne.rubriques = {item};
        ligne.bulletins = {{1, payslip}};
        return ligne;
    };
    std::vector<LigneDUCS> lignes{line(3, 1, 10), line(4, 2, 10), line(3.87, 1, 11),
                                  line(3.97, 2, 11)};
    constexpr Byte toTheCent = 3;
    TParametresDUCS rounding{};
    rounding.Taux.Arrondi = rounding.Base.Arrondi = rounding.Montant.Arrondi = toTheCent;
    DUCS_E_RegroupeLignes(lignes, tables, 0, rounding, false);
    ASSERT_EQ(lignes.size(), 2u);
    EXPECT_NEAR(lignes[0].fiche.D2_Taux, 6.87, 1e-9);
    EXPECT_NEAR(lignes[1].fiche.D2_Taux, 7.97, 1e-9);
    EXPECT_EQ(lignes[1].fiche.D2_BaseDUCS2, 2650);
}

// One contribution has a rate of its own, the other an accident rate, which goes on another line.
TEST_F(Declarations, HoldAnAmountThatSomebodyTypedAsItStands)
{
    for (const bool edi : {false, true}) {
        OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
        january.edi = edi;
        ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);
        const double before = toPay();
        for (const int item : {2200, 2400}) {
            const auto paid = openFile<F_HCOT>();
            for (F_HCOT& line : records(paid, 1)) {
                if (line.HC_Rubrique != item || line.HC_Montant_Patronal == 0)
                    continue;
                (item == 2200 ? line.HC_Montant_Salarial : line.HC_Montant_Patronal) += 100;
                if (item == 2200 && edi) // typed on the payslip, not corrected in the history
                    line.HC_Taux_Salarial = 0;
                ASSERT_TRUE(written(SMODIFIER(paid)));
                break;
            }
        }
        ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);
        EXPECT_NEAR(toPay() - before, 200, 0.005) << edi;
    }
}

TEST_F(Declarations, OfAMonthNameTheQuarterThatHoldsItAlready)
{
    OptionsDUCS options = everything(GenreDUCS::Trimestre, periodOfMonths(1, 2026, 3));
    options.plage.premiereCaisse = 4;
    ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 2);
    options = everything(GenreDUCS::Mois, month(1));
    EXPECT_EQ(DUCS_E_LanceCalcul(options).dejaDeclarees,
              (QStringList{"1, Mutuelle", "2, Mutuelle"}));
}

// The month was paid before the APE code of its establishment was corrected.
TEST_F(Declarations, OfAQuarterDeductItsMonthsOrNameThem)
{
    const OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    OptionsDUCS quarter = everything(GenreDUCS::Trimestre, periodOfMonths(1, 2026, 3));
    ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);
    const double due = toPay();
    changeCode("111A");
    EXPECT_EQ(DUCS_E_LanceCalcul(quarter).autres, QStringList());
    EXPECT_NEAR(toPay(), due, 0.001);
    EXPECT_EQ(DUCS_E_LanceCalcul(january).dejaDeclarees.size(), 8);

    // Another quarter that is copied from it has no such month.
    const F_DUCS1 model = header(Angers, 1, 1, 0);
    F_DUCS1 copy = model;
    copy.D1_Trimestre = 2;
    ASSERT_GT(model.D1_AcomptesVerses, 0);
    ASSERT_TRUE(dupliqueDUCS(model, copy));
    EXPECT_EQ(copy.D1_MontantAPayer, sommeDesLignes(model));
    ASSERT_TRUE(deleteDUCS(copy));

    const auto attachments = openFile<F_ETC>();
    for (F_ETC& rattachement : records(attachments, 1)) {
        rattachement.EC_CodeEtabDeposant = Angers;
        ASSERT_TRUE(written(SMODIFIER(attachments)));
    }
    quarter.rupture = RuptureDUCS::Societe;
    quarter.plage.premiereCaisse = 4;
    EXPECT_EQ(DUCS_E_LanceCalcul(quarter).deduites, QStringList("2, Mutuelle"));
}

// Its payslips have all gone to the other site since.
TEST_F(Declarations, OfAQuarterNameTheMonthOfASiteThatNobodyIsPaidAt)
{
    ASSERT_EQ(DUCS_E_LanceCalcul(everything(GenreDUCS::Mois, month(1))).declarations(), 8);
    const auto places = openFile<F_HAFF>();
    for (F_HAFF& place : records(places, 1)) {
        place.ET_Etablissement = Angers;
        ASSERT_TRUE(written(SMODIFIER(places)));
    }
    const BilanDUCS bilan =
        DUCS_E_LanceCalcul(everything(GenreDUCS::Trimestre, periodOfMonths(1, 2026, 3)));
    EXPECT_EQ(bilan.autres,
              (QStringList{"2, URSSAF", "2, AGIRC-ARRCO", "2, Prévoyance", "2, Mutuelle"}));
}

TEST_F(Declarations, NameWhatNoFundIsTold)
{
    const auto codes = openFile<F_TAB>();
    for (const F_TAB& code : records(codes, 1)) {
        if (code.TA_Code == "332P" || code.TA_Code == "100D") {
            ASSERT_TRUE(written(SDETRUIRE(codes)));
        }
    }
    const BilanDUCS bilan = DUCS_E_LanceCalcul(everything(GenreDUCS::Mois, month(1)));
    const Montants owed = payslips(month(1));
    EXPECT_NEAR((bilan.oublis.at({Angers, 2600, MontantNonDeclare::CodeInconnu})),
                (owed.at({Angers, 1, "332P"})), 0.005);
    // The accident rate would have been paid with the next code of its family.
    EXPECT_TRUE(bilan.oublis.contains({Angers, 2100, MontantNonDeclare::CodeInconnu}));
}

void roundToTheCent()
{
    for (F_ETC& rattachement : records(openFile<F_ETC>(), 1)) {
        rattachement.EC_PDUCS_.Base.Arrondi = rattachement.EC_PDUCS_.Montant.Arrondi = 3;
        const auto file = openFile<F_ETC>();
        *file = rattachement;
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
}

TEST(AnnualDeclarations, PayEachAccidentRateOnItsOwnBases)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    roundToTheCent();
    double before = 0, after = 0;
    const DayNumber change = JourDepuisDate(1, 3, 2026);
    const auto file = openFile<F_HCOT>();
    for (F_HCOT& ligne : records(file, 1)) {
        if (ligne.HC_Rubrique != 2400 || isBefore(month(3).fin, ligne.HC_Date))
            continue;
        (isBefore(ligne.HC_Date, change) ? before : after) += ligne.HC_Base;
        if (isBefore(ligne.HC_Date, change))
            continue;
        ligne.HC_Taux_Patronal += 1;
        ligne.HC_Montant_Patronal += ligne.HC_Base / 100;
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
    OptionsDUCS quarter = everything(GenreDUCS::Trimestre, periodOfMonths(1, 2026, 3));
    quarter.plage.derniereCaisse = 1;
    ASSERT_EQ(DUCS_E_LanceCalcul(quarter).declarations(), 2);

    std::map<double, double> bases;
    for (const QString& site : {Angers, Nantes}) {
        for (const F_DUCS2& ligne : lignesDUCS(header(site, 1, 1, 0))) {
            if (ligne.D2_CodeDUCS != "100D")
                continue;
            bases[ligne.D2_Taux] += ligne.D2_BaseDUCS2;
            EXPECT_NEAR(ligne.D2_Montant, ligne.D2_BaseDUCS2 * ligne.D2_Taux / 100, 0.005);
        }
    }
    ASSERT_EQ(bases.size(), 2u);
    EXPECT_NEAR(bases.begin()->second, before, 0.005);
    EXPECT_NEAR(bases.rbegin()->second, after, 0.005);
    EXPECT_NEAR(bases.rbegin()->first - bases.begin()->first, 1, 1e-9);
}

TEST(AnnualDeclarations, RecapitulateTheElectronicOnesByRate)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    OptionsDUCS options = everything(GenreDUCS::Mois, month(1));
    options.edi = true;
    options.plage.derniereCaisse = 1;
    double due = 0;
    for (int mois = 1; mois <= 3; ++mois) {
        options.periode = month(mois);
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 2) << mois;
        due += header(Angers, 1, 1, mois).D1_MontantAPayer;
    }
    options.periode = periodOfMonths(1, 2026, 12);
    options.recapitulatifUrssaf = true;
    options.changements[0] = {.rubrique = 2400,
                              .intitule = {},
                              .date = JourDepuisDate(1, 3, 2026),
                              .caisse = 1,
                              .code = "100A"};
    ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 2);
    const F_DUCS1 annual = header(Angers, 1, 0, 0);
    EXPECT_EQ(annual.D1_TypeDUCS, TypeDUCS::AnnuelleUrssaf);
    EXPECT_EQ(annual.D1_AcomptesVerses, due);
    EXPECT_EQ(annual.D1_MontantAPayer, 0);
    std::set<DayNumber> starts;
    for (const F_DUCS2& ligne : lignesDUCS(annual)) {
        if (ligne.D2_CodeDUCS == "100D")
            starts.insert(ligne.D2_DebutPeriode);
    }
    EXPECT_EQ(starts,
              (std::set<DayNumber>{JourDepuisDate(1, 1, 2026), JourDepuisDate(1, 3, 2026)}));
}

// An establishment that closed in June, and a fund that was left then.
TEST(AnnualDeclarations, AreMadeWithDecemberForWhoeverWasLeft)
{
    for (const int periodicite :
         {PeriodiciteDUCS::MoisEtRecapitulatif, PeriodiciteDUCS::TrimestreEtRegularisation}) {
        RecordedInteraction user;
        const OpenSample sample(SampleCompany::Annual);
        roundToTheCent();
        const auto attachments = openFile<F_ETC>();
        for (F_ETC& each : records(attachments, 1)) {
            each.EC_PDUCS_.Periodicite = Byte(periodicite);
            ASSERT_TRUE(written(SMODIFIER(attachments)));
        }
        const DayNumber june = month(6).fin;
        const auto places = openFile<F_HAFF>();
        for (F_HAFF& place : records(places, 1)) {
            if (place.HA_Date > june) {
                place.ET_Etablissement = Angers;
                ASSERT_TRUE(written(SMODIFIER(places)));
            }
        }
        constexpr int health = 4;
        const TablesDUCS tables;
        const auto lines = openFile<F_HCOT>();
        for (F_HCOT& line : records(lines, 1)) {
            const bool left = std::ranges::any_of(tables.cotisations, [&](const F_RUB& item) {
                return item.RU_Rubrique == line.HC_Rubrique && item.RU_Caisse == health;
            });
            if (left && line.HC_Date > june) {
                line.HC_Base = line.HC_Montant_Salarial = line.HC_Montant_Patronal = 0;
                ASSERT_TRUE(written(SMODIFIER(lines)));
            }
        }
        ASSERT_NE(DUCS_E_LanceCalcul(everything(GenreDUCS::Mois, month(1))).declarations(), 0);
        constexpr int enough = 15;
        for (int run = 0; run < enough; ++run)
            DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere()});

        std::map<std::pair<QString, int>, double> owed;
        for (const auto& [key, montant] : payslips(periodOfMonths(1, 2026, 12)))
            owed[{std::get<0>(key), std::get<1>(key)}] += montant;
        ASSERT_EQ(owed.size(), 8u);
        double due = 0;
        for (const auto& [source, montant] : owed) {
            const F_DUCS1 annual = header(source.first, source.second, 0, 0);
            EXPECT_NEAR(sommeDesLignes(annual), montant, 5) << source.second << periodicite;
            EXPECT_TRUE(demandeRecapitulatif(periodicite) || estComplete(annual));
            due += montant;
        }
        EXPECT_NEAR(toPay(), due, 5) << periodicite;
    }
}

TEST(AnnualDeclarations, AreAwaitedByAPurgeWhereThereAreSuch)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    OptionsDUCS options = everything(GenreDUCS::Mois, month(1));
    options.edi = true;
    for (const int mois : {1, 4}) {
        options.genre = GenreDUCS::Mois;
        options.plage.premiereCaisse = options.plage.derniereCaisse = 1;
        options.periode = month(mois);
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 2);
        options.genre = GenreDUCS::Trimestre;
        options.plage.premiereCaisse = options.plage.derniereCaisse = 2;
        options.periode = periodOfMonths(mois, 2026, 3);
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 2);
    }
    const auto awaited = [] {
        std::set<int> funds;
        for (const F_DUCS1& entete : reclameesApresPurge(JourDepuisDate(31, 12, 2026)))
            funds.insert(entete.EC_Caisse);
        return funds;
    };
    EXPECT_EQ(awaited(), std::set{1}) << "the pension fund has no electronic one";
    options.recapitulatifUrssaf = true;
    options.plage = PlageDUCS::entiere();
    options.periode = periodOfMonths(1, 2026, 12);
    ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 2);
    EXPECT_EQ(awaited(), std::set<int>());
}

TEST(AnnualDeclarations, AddUpToTheirPeriodsAndFollowWhoMoves)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    roundToTheCent();
    for (int mois = 1; mois <= 12; ++mois) {
        OptionsDUCS options = everything(GenreDUCS::Mois, month(mois));
        options.plage.derniereCaisse = 1;
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 2) << mois;
    }
    for (int trimestre = 0; trimestre < 4; ++trimestre) {
        OptionsDUCS options =
            everything(GenreDUCS::Trimestre, periodOfMonths(1 + 3 * trimestre, 2026, 3));
        options.plage.premiereCaisse = 2;
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 6) << trimestre;
    }

    std::map<std::pair<QString, int>, double> periods;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
        if (entete.D1_Trimestre != 0)
            periods[{entete.ET_Etablissement, entete.EC_Caisse}] += sommeDesLignes(entete);
    }
    for (const auto& [key, montant] : periods) {
        const F_DUCS1 annual = header(key.first, key.second, 0, 0);
        ASSERT_NE(annual.IdDucs1, 0) << key.second;
        EXPECT_NEAR(sommeDesLignes(annual), montant, 0.005) << key.second;
        EXPECT_NEAR(annual.D1_MontantAPayer, 0, 0.005);
    }
    // The gross of the year, whoever moved on 15 June.
    double gross = 0, declaredGross = 0;
    for (const F_HCOT& ligne : records(openFile<F_HCOT>(), 1)) {
        if (ligne.HC_Rubrique == 2100)
            gross += ligne.HC_Base;
    }
    for (const QString& site : {Angers, Nantes})
        declaredGross += line(lignesDUCS(header(site, 1, 0, 0)), "100D").D2_BaseDUCS2;
    EXPECT_NEAR(declaredGross, gross, 0.005);

    // She is counted where she was paid: in both over the quarter, once in each.
    EXPECT_EQ(header(Nantes, 1, 2, 2).D1_Effectifs_.NbAssures -
                  header(Nantes, 1, 2, 3).D1_Effectifs_.NbAssures,
              1);
}

// He left on the last day of January.
TEST_F(Declarations, CountWhoWasThereThoughHeHasComeBackSince)
{
    const auto staff = [] {
        EXPECT_EQ(DUCS_E_LanceCalcul(everything(GenreDUCS::Mois, month(1))).issue,
                  BilanDUCS::Calculee);
        return int(header(Nantes, 1).D1_Effectifs_.Total);
    };
    EXPECT_EQ(staff(), 6);
    editEmployee("0018",
                 [](SaisieSalarie& his) { his.changeEmbauche(JourDepuisDate(9, 2, 2026)); });
    EXPECT_EQ(staff(), 6);
}

// A fund that settles its year: what was declared elsewhere until November would be paid again.
TEST(AnnualDeclarations, NameThePeriodsThatNoOtherHeld)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    const auto attachments = openFile<F_ETC>();
    for (F_ETC& each : records(attachments, 1)) {
        each.EC_PDUCS_.Periodicite = PeriodiciteDUCS::MoisEtRegularisation;
        ASSERT_TRUE(written(SMODIFIER(attachments)));
    }
    for (const int mois : {10, 11})
        EXPECT_EQ(DUCS_E_LanceCalcul(everything(GenreDUCS::Mois, month(mois))).reprises.size(), 0);
    OptionsDUCS december = everything(GenreDUCS::Mois, month(12));
    december.plage.premiereCaisse = 4;
    december.plage.dernierEtablissement = Angers;
    const QStringList reprises = DUCS_E_LanceCalcul(december).reprises;
    ASSERT_EQ(reprises.size(), 9);
    EXPECT_EQ(reprises.back(), "1, Mutuelle : 01/09/2026 - 30/09/2026");
}

TEST(AnnualDeclarations, HoldTheWholeYearOnceWhenAnAPECodeIsCorrected)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    roundToTheCent();
    const auto declare = [](int trimestre) {
        OptionsDUCS options =
            everything(GenreDUCS::Trimestre, periodOfMonths(3 * trimestre - 2, 2026, 3));
        options.plage.premiereCaisse = 4;
        ASSERT_EQ(DUCS_E_LanceCalcul(options).declarations(), 2) << trimestre;
    };
    changeCode("111A");
    for (int trimestre = 1; trimestre <= 4; ++trimestre)
        declare(trimestre);
    changeCode("454C");
    declare(4);

    EXPECT_EQ(all<F_DUCS1>().size(), 2u * (4 + 1));
    double owed = 0;
    for (const auto& [key, montant] : payslips(periodOfMonths(1, 2026, 12)))
        owed += std::get<0>(key) == Nantes && std::get<1>(key) == 4 ? montant : 0;
    EXPECT_NEAR(sommeDesLignes(header(Nantes, 4, 0, 0)), owed, 0.05);
}

TEST_F(Declarations, PurgeAndDuplicate)
{
    ASSERT_EQ(DUCS_E_LanceCalcul(everything(GenreDUCS::Mois, month(1))).declarations(), 8);
    const F_DUCS1 model = header(Angers, 1);
    F_DUCS1 copy = model;
    copy.D1_Mois = 2;
    copy.Banque_[0].No = 1;
    ASSERT_TRUE(dupliqueDUCS(model, copy));
    EXPECT_EQ(lignesDUCS(copy).size(), lignesDUCS(model).size());
    EXPECT_EQ(copy.D1_MontantAPayer, model.D1_MontantAPayer);
    EXPECT_EQ(copy.D1_MoisEdite, 2);
    EXPECT_EQ(copy.D1_.DateDeclaration, JourDepuisDate(28, 2, 2026));
    EXPECT_EQ(copy.Banque_[0].DatePrelevement, copy.D1_.DatedePaiement);
    EXPECT_NE(copy.D1_.DatedePaiement, model.D1_.DatedePaiement);

    // For another establishment it is identified and paid as that one is.
    const F_DUCS1 other = header(Nantes, 1);
    copy = model;
    copy.ET_Etablissement = Nantes;
    copy.D1_Mois = 2;
    copy.D1_NumeroInterne = "OF ANGERS";
    copy.D1_AcomptesVerses = 100;
    ASSERT_TRUE(dupliqueDUCS(model, copy));
    EXPECT_EQ(copy.D1_NumeroInterne, other.D1_NumeroInterne);
    EXPECT_EQ(copy.D1_EtablissementDeclarant, other.D1_EtablissementDeclarant);
    EXPECT_EQ(copy.D1_MontantAPayer, model.D1_MontantAPayer);
    EXPECT_EQ(copy.Banque_[1].No, other.Banque_[1].No);
    EXPECT_EQ(totalDesPaiements(copy), copy.D1_MontantAPayer);
    ASSERT_TRUE(deleteDUCS(copy));
    ASSERT_TRUE(findDUCS(copy = header(Angers, 1, 1, 2)));

    // Each fund keeps its last ones.
    EXPECT_EQ(purgeDUCS(JourDepuisDate(31, 1, 2026)), 2);
    EXPECT_EQ(header(Angers, 1).IdDucs1, 0);
    EXPECT_NE(header(Angers, 2).IdDucs1, 0);
    EXPECT_FALSE(lignesDUCS(copy).empty());
}

TEST_F(Declarations, HoldEverybodyWhateverSelectionALastListWasPrintedFor)
{
    const OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);
    const Montants whole = declared();

    SelectionGA& nobody = SELGA_AlloueSelection();
    nobody.nbConditions = 1;
    nobody.toutesConditions[0].champ = {1, 31, 1, TypeValeurGA::Chaine, 10};
    EXPECT_EQ(DUCS_E_LanceCalcul(january).declarations(), 8);
    SELGA_LibereSelection();
    EXPECT_EQ(declared(), whole);
}

TEST_F(Declarations, AreWholeOrAsTheyWereWhenARunFails)
{
    OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    january.plage.premiereCaisse = january.plage.derniereCaisse = 3;
    ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 2);
    const Montants before = declared();
    const auto asBefore = [&] {
        EXPECT_EQ(declared(), before);
        EXPECT_EQ(SFINFO(openFile<F_DUCS1>()).used, 2);
    };
    const auto compute = [&] { return DUCS_E_LanceCalcul(january).issue == BilanDUCS::Calculee; };
    for (F_ETC& rattachement : records(openFile<F_ETC>(), 1)) {
        rattachement.EC_PDUCS_.Montant.Arrondi = 0;
        const auto file = openFile<F_ETC>();
        *file = rattachement;
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
    for (const int rank : {1, 10, 100, 300}) {
        const FailingRead failure(rank);
        EXPECT_FALSE(compute());
        EXPECT_TRUE(failure.reached()) << rank;
    }
    asBefore();
    EXPECT_GT(failEachWrite(compute, asBefore), 4);
    EXPECT_NE(declared(), before);
}

TEST_F(Declarations, SurviveAPurgeThatIsKilled)
{
    OptionsDUCS january = everything(GenreDUCS::Mois, month(1));
    january.plage.premiereCaisse = 3;
    ASSERT_EQ(DUCS_E_LanceCalcul(january).declarations(), 4);
    for (const F_DUCS1& model : all<F_DUCS1>()) {
        F_DUCS1 february = model;
        february.D1_Mois = 2;
        ASSERT_TRUE(dupliqueDUCS(model, february));
    }
    const Montants before = declared();
    const auto purge = [] { return purgeDUCS(JourDepuisDate(31, 1, 2026)) == 4; };
    EXPECT_GT(killAtEachWrite(purge, [&] { EXPECT_EQ(declared(), before); }), 4);
}

} // namespace
} // namespace ravo::test
