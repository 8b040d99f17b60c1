// The histories of the personnel record, and the reasons of its changes.
#include "core/datamodel/histories/change_reasons.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_COMMENT.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/runtime/dates.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

#include <gmock/gmock.h>

namespace ravo {
namespace {

using namespace TypeHistorique;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

const DayNumber embauche = JourDepuisDate(1, 9, 2019);
const DayNumber mars = JourDepuisDate(1, 3, 2024);
const DayNumber juin = JourDepuisDate(15, 6, 2025);
const DayNumber octobre = JourDepuisDate(1, 10, 2025);

EnsembleHistoriques kinds(std::initializer_list<int> types)
{
    EnsembleHistoriques set;
    for (const int type : types)
        set.set(type);
    return set;
}

class Histories : public test::CompanyTest {
protected:
    using Stay = std::tuple<QString, DayNumber, DayNumber>;

    static F_RENSSAL employee(const char* matricule)
    {
        F_RENSSAL fiche;
        fiche.SA_Matricule = matricule;
        fiche.FP_Societe_.DateDEmbauche = embauche;
        fiche.FP_Adr_.Commune = "Brest";
        return fiche;
    }

    void move(F_RENSSAL& who, const char* commune, DayNumber date)
    {
        F_RENSSAL edited = who;
        edited.FP_Adr_.Commune = commune;
        ASSERT_TRUE(
            HST_EnregistreChangements(owner(), who, {HST_DetecteChangements(who, edited), date}));
        who = edited;
    }

    QString townAt(DayNumber date)
    {
        F_RENSSAL past = fiche;
        HST_RestaureALaDate(owner(), past, date);
        return past.FP_Adr_.Commune;
    }

    std::vector<Stay> stays()
    {
        std::vector<Stay> result;
        for (const F_HST_ADRESSE& record : all<F_HST_ADRESSE>()) {
            if (record.SA_Matricule == fiche.SA_Matricule)
                result.emplace_back(record.AA_Adr.Commune, record.AA_DateDeDebut, record.AA_Date);
        }
        return result;
    }

    void addCode(int type, const char* code, const char* motif)
    {
        create<F_TAB>([&](F_TAB& record) {
            TABLE_PrepareCle(record, type, code);
            record.TA_CodeDADSU = motif;
        });
    }

    F_RENSSAL fiche = employee("0002");
};

TEST_F(Histories, TwoMovesChainTheirDatesAndTheAddressIsFoundAtAnyDate)
{
    for (const char* neighbour : {"0001", "0003"}) {
        F_RENSSAL other = employee(neighbour);
        move(other, "Lille", JourDepuisDate(1, 1, 2025));
    }
    move(fiche, "Nantes", mars);
    move(fiche, "Évry", juin);
    reopen();

    EXPECT_THAT(stays(), ElementsAre(Stay{"Brest", embauche, mars}, Stay{"Nantes", mars, juin}));
    const std::tuple<DayNumber, const char*, DayNumber> cases[] = {
        {embauche, "Brest", embauche}, {mars - 1, "Brest", embauche}, {mars, "Nantes", mars},
        {juin - 1, "Nantes", mars},    {juin, "Évry", juin},          {DateSansFin, "Évry", juin},
    };
    for (const auto& [date, commune, lastChange] : cases) {
        EXPECT_EQ(townAt(date), commune) << date;
        EXPECT_EQ(HST_ChercheALaDate(owner(), Adresse, fiche, date), lastChange) << date;
    }
    EXPECT_EQ(HST_ChercheALaDate(owner(), Contrat, fiche, juin, embauche - 5), embauche - 5);
}

TEST_F(Histories, ASecondChangeOnTheSameDayDoesNotHideTheValuesFromBefore)
{
    move(fiche, "Nante", mars);
    move(fiche, "Nantes", mars);

    EXPECT_EQ(townAt(mars - 1), "Brest");
    EXPECT_EQ(townAt(mars), "Nantes");
}

TEST_F(Histories, ARecordThatIsInsertedOrMovedKeepsTheChain)
{
    move(fiche, "Nantes", juin);
    move(fiche, "Évry", mars);
    EXPECT_THAT(stays(), ElementsAre(Stay{"Nantes", embauche, mars}, Stay{"Brest", mars, juin}));

    // The file is still on the record of March.
    fiche.FP_Adr_.Commune = "Pau";
    ASSERT_TRUE(HST_EcritHistoriques(owner(), fiche, {kinds({Adresse}), octobre, false}));
    EXPECT_THAT(stays(), ElementsAre(Stay{"Brest", embauche, juin}, Stay{"Pau", juin, octobre}));
}

TEST_F(Histories, AnOpenRecordIsWrittenOnce)
{
    move(fiche, "Nantes", mars);
    move(fiche, "Évry", DateSansFin);
    move(fiche, "Pau", DateSansFin);

    EXPECT_THAT(stays(),
                ElementsAre(Stay{"Brest", embauche, mars}, Stay{"Nantes", mars, DateSansFin}));
}

TEST_F(Histories, EveryKindIsWrittenOrNoneAndGivesBackWhatItKept)
{
    F_RENSSAL ancienne = fiche;
    ancienne.FP_Identite_.Nom = "MARTIN";
    ancienne.FP_Salaire_.BaseAnnuel = 24000;
    ancienne.FP_IdRattachementCaisse[4] = 9;
    ancienne.FP_Arret[2].Type = "MAL";
    ancienne.FP_InfosBTP_.QualificationProf = "N3";
    ancienne.PCC_Poste = "P1";
    DescriptionChangement changement{EnsembleHistoriques().set(), mars};
    changement.salaire.SalaireBase = Operand::ofValue(2000);
    changement.commentaires[3] = "Promotion";

    test::failEachWrite([&] { return HST_EcritHistoriques(owner(), ancienne, changement); },
                        [&] { EXPECT_THAT(stays(), IsEmpty()); });

    ValeursSalaire salaire;
    HST_RestaureALaDate(owner(), fiche, mars - 1, EnsembleHistoriques().set(), &salaire);
    EXPECT_EQ(fiche, ancienne);
    EXPECT_EQ(salaire.SalaireBase.value(), 2000);
    ASSERT_EQ(all<F_HST_COMMENT>().size(), 1u);
    EXPECT_EQ(all<F_HST_COMMENT>()[0].AD_Commentaire[3], "Promotion");
    EXPECT_TRUE(all<F_HST_PREVOYANCE>().at(0).ACP_Prevoyance.isEmpty());
    EXPECT_THAT(all<F_HST_CHANGEMENT>(), IsEmpty());
}

TEST_F(Histories, ChangesAreDetectedByKind)
{
    F_RENSSAL edited = fiche;
    edited.FP_Secu_.Cle = "42";
    edited.FP_InfosBTP_.CategorieProf = 1;
    edited.FP_Prevoyance_.Code = "P";
    edited.FP_DadsCRC_.DureeNombre = Operand::ofValue(80);

    EXPECT_EQ(HST_DetecteChangements(fiche, edited), kinds({SecuriteSociale, DADSU, Changement}));
    setParameters([](F_PAI& parametres) { parametres.PP_DossierBTP = 1; });
    EXPECT_EQ(HST_DetecteChangements(fiche, edited, true), kinds({DADSU, BTP, Changement}));
}

TEST_F(Histories, AnEnteredSalaryCountsOnlyWhenTheSalaryTypeUsesIt)
{
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(owner());
    CSAL_X_Free_Cum_sal(cumuls, CumulSalaire::SalaireBase)->VB_.ElementCum =
        Operand::ofValue(2100, Operand::Entered);

    for (const auto& [type, changed] : {std::pair{0, true}, {1, false}, {4, false}}) {
        fiche.FP_Salaire_.Type = type;
        EXPECT_EQ(HST_DetecteChangements(fiche, fiche, false, &cumuls)[Salaire], changed) << type;
    }
}

TEST_F(Histories, AnEditAmountsToOneReason)
{
    addCode(TypeTable::MotifDepart, "DEM", "058");
    addCode(TypeTable::NatureContrat, "CDI", "01");
    addCode(TypeTable::NatureContrat, "STAGE", "");
    fiche.FP_EtatPaieComplementaire = 1;
    fiche.FP_InfosDADSU_.StatutProf = "40";

    const std::pair<void (*)(F_RENSSAL&), const char*> cases[] = {
        {[](F_RENSSAL& f) { f.FP_Adr_.Commune = "Pau"; }, ""},
        {[](F_RENSSAL& f) { f.FP_Etab_.Code = "2"; }, "902"},
        {[](F_RENSSAL& f) { f.FP_Contrat_.Nature = "CDI"; }, "902"},
        {[](F_RENSSAL& f) { f.FP_Contrat_.Nature = "STAGE"; }, ""},
        {[](F_RENSSAL& f) { f.FP_Affectation_.Indice = "310"; }, "902"},
        {[](F_RENSSAL& f) { f.FP_AutresDADSU_.CodeRisqueAT = "300"; }, "902"},
        {[](F_RENSSAL& f) { f.FP_InfosDADSU_.RegimeBaseOblig = "300"; }, ""},
        {[](F_RENSSAL& f) { f.FP_AutresDADSU_.MotifChangSit = "033", f.FP_Etab_.Code = "2"; },
         "033"},
        {[](F_RENSSAL& f) { f.FP_Societe_.MotifDepart = "DEM", f.FP_Etab_.Code = "2"; }, "058"},
        {[](F_RENSSAL& f) { f.FP_EtatPaieComplementaire = 0; }, "096"},
        {[](F_RENSSAL& f) { f.FP_EtatPaieComplementaire = 0, f.FP_PortabiliteCouverture = 1; },
         "144"},
        {[](F_RENSSAL& f) { f.FP_EtatPaieComplementaire = 2, f.FP_PortabiliteCouverture = 1; }, ""},
    };
    for (const auto& entry : cases) {
        F_RENSSAL edited = fiche;
        entry.first(edited);
        EXPECT_EQ(HST_DetermineCodesChangement(owner(), {fiche, edited, mars}, true)->code,
                  entry.second)
            << &entry - cases;
    }
    EXPECT_THAT(all<F_HST_CHANGEMENT>(), IsEmpty());
}

TEST_F(Histories, AnEntryAndADepartureOnOneDayTakeARecordEach)
{
    addCode(TypeTable::TypeEntree, "EM", "001");
    addCode(TypeTable::MotifDepart, "FIN", "008");
    F_RENSSAL edited = fiche;
    edited.FP_Societe_ = {.DateDEmbauche = mars, .DateDepart = mars, .MotifDepart = "FIN"};
    edited.FP_Etab_.TypeDEntree = "EM";

    const auto motif = HST_DetermineCodesChangement(owner(), {fiche, edited, juin}, false);

    ASSERT_TRUE(motif);
    EXPECT_EQ(motif->code, "001");
    EXPECT_EQ(motif->natures, MotifChangement::Entree | MotifChangement::Sortie);
    const auto stored = all<F_HST_CHANGEMENT>();
    ASSERT_EQ(stored.size(), 2u);
    EXPECT_EQ(stored[1].ACH_CodeMotifDADSU, "008");
    EXPECT_EQ(stored[1].ACH_Date, mars);
}

TEST_F(Histories, ADayHoldsFourDifferentReasons)
{
    for (const char* code : {"902", "902", "033", "034", "035", "036"})
        ASSERT_TRUE(HST_AjouteCodeChangement(owner(), "0002", mars, code, 0, 1));

    const auto stored = all<F_HST_CHANGEMENT>();
    ASSERT_EQ(stored.size(), 1u);
    EXPECT_EQ(stored[0].ACH_CodeMotifDADSU2, "033");
    EXPECT_EQ(stored[0].ACH_CodeMotifDADSU4, "035");
}

} // namespace
} // namespace ravo
