// The histories of the personnel record, and the reasons of its changes.
#include "core/datamodel/histories/change_reasons.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_COMMENT.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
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
        ASSERT_TRUE(HST_EcritHistoriques(owner(), who,
                                         {.types = HST_DetecteChangements(who, edited),
                                          .date = date,
                                          .nouvelle = &edited,
                                          .effet = DateDEffet::Saisie}));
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

TEST_F(Histories, ACorrectedChangeHasOneRecordAndNoneWhenItIsTakenBack)
{
    move(fiche, "Nante", mars);
    move(fiche, "Nantes", mars);
    EXPECT_THAT(stays(), ElementsAre(Stay{"Brest", embauche, mars}));
    EXPECT_EQ(townAt(mars), "Nantes");

    move(fiche, "Évry", juin);
    move(fiche, "Nantes", juin);
    EXPECT_THAT(stays(), ElementsAre(Stay{"Brest", embauche, mars}));
    move(fiche, "Brest", mars);
    EXPECT_THAT(stays(), IsEmpty());

    // What changes from an earlier day on holds after a later one too.
    move(fiche, "Nantes", juin);
    move(fiche, "Évry", mars);
    EXPECT_THAT(stays(), ElementsAre(Stay{"Brest", embauche, mars}));
}

TEST_F(Histories, ARecordThatIsTypedKeepsTheChain)
{
    const auto type = [this](const char* commune, DayNumber date, bool creation) {
        F_RENSSAL past = fiche;
        past.FP_Adr_.Commune = commune;
        return HST_EcritHistoriques(owner(), past, {kinds({Adresse}), date, creation});
    };
    ASSERT_TRUE(type("Brest", juin, true));
    ASSERT_TRUE(type("Nantes", mars, true));
    EXPECT_THAT(stays(), ElementsAre(Stay{"Nantes", embauche, mars}, Stay{"Brest", mars, juin}));
    // The file is still on the record of March.
    ASSERT_TRUE(type("Pau", octobre, false));
    EXPECT_THAT(stays(), ElementsAre(Stay{"Brest", embauche, juin}, Stay{"Pau", juin, octobre}));

    // One without an end is written once.
    ASSERT_TRUE(type("Nantes", DateSansFin, true));
    ASSERT_TRUE(type("Pau", DateSansFin, true));
    EXPECT_EQ(stays().size(), 3u);
}

TEST_F(Histories, AnOpenRecordIsNoChange)
{
    move(fiche, "Nantes", mars);
    ASSERT_TRUE(HST_EcritHistoriques(owner(), fiche, {kinds({Adresse}), DateSansFin}));
    move(fiche, "Évry", mars);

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
    fiche.FP_Contrat_.Nature = "CDD";
    fiche.FP_Affectation_.Indice = "300";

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
        {[](F_RENSSAL& f) {
             f.FP_Societe_.DateDepart = juin;
             f.FP_Societe_.MotifDepart = "DEM";
             f.FP_Etab_.Code = "2";
         },
         "058"},
        {[](F_RENSSAL& f) { f.FP_EtatPaieComplementaire = 0; }, "096"},
        {[](F_RENSSAL& f) { f.FP_EtatPaieComplementaire = 0, f.FP_PortabiliteCouverture = 1; },
         "144"},
        {[](F_RENSSAL& f) { f.FP_EtatPaieComplementaire = 2, f.FP_PortabiliteCouverture = 1; }, ""},
    };
    for (const auto& entry : cases) {
        F_RENSSAL edited = fiche;
        entry.first(edited);
        EXPECT_EQ(HST_CodeChangementEmploye(owner(), {fiche, edited, mars}).code, entry.second)
            << &entry - cases;
    }
    // What is learnt late of his last days ends with them.
    fiche.FP_Societe_.DateDepart = mars;
    F_RENSSAL paid = fiche;
    paid.FP_EtatPaieComplementaire = 0;
    EXPECT_EQ(HST_CodeChangementEmploye(owner(), {fiche, paid, mars}).code, "");
    EXPECT_EQ(HST_CodeChangementEmploye(owner(), {fiche, paid, juin}).code, "096");
    EXPECT_THAT(all<F_HST_CHANGEMENT>(), IsEmpty());
}

// The annual declaration gives the share of a full time that he works.
TEST_F(Histories, OtherHoursOfPartTimeWorkAreAChangeOfSituation)
{
    for (const auto& [before, after, reason] : {std::tuple{104., 130., "902"},
                                                {151.67, 130., "902"},
                                                {151.67, 169., ""},
                                                {104., 104., ""}})
        EXPECT_EQ(HST_CodeChangementEmploye(owner(), {fiche,
                                                      fiche,
                                                      mars,
                                                      {.HoraireBase = Operand::ofValue(before)},
                                                      {.HoraireBase = Operand::ofValue(after)}})
                      .code,
                  reason)
            << before << " " << after;
}

TEST_F(Histories, AnEntryAndADepartureOnOneDayTakeARecordEach)
{
    addCode(TypeTable::TypeEntree, "EM", "001");
    addCode(TypeTable::MotifDepart, "FIN", "008");
    F_RENSSAL edited = fiche;
    edited.FP_Societe_ = {.DateDEmbauche = mars, .DateDepart = mars, .MotifDepart = "FIN"};
    edited.FP_Etab_.TypeDEntree = "EM";

    const MotifChangement motif = HST_CodeChangementEmploye(owner(), {fiche, edited, juin});
    EXPECT_EQ(motif.code, "001");
    EXPECT_EQ(motif.natures, MotifChangement::Entree | MotifChangement::Sortie);
    ASSERT_TRUE(HST_EnregistreMotifs(owner(), {fiche, edited, juin}));
    const auto stored = all<F_HST_CHANGEMENT>();
    ASSERT_EQ(stored.size(), 2u);
    EXPECT_EQ(stored[1].ACH_CodeMotifDADSU, "008");
    EXPECT_EQ(stored[1].ACH_Date, mars);
}

TEST_F(Histories, WhoComesBackKeepsTheStartOfHisFirstStay)
{
    fiche.FP_Societe_.DateDepart = mars;
    for (const DayNumber retour : {juin, octobre}) {
        F_RENSSAL edited = fiche;
        edited.FP_Societe_.DateDEmbauche = edited.FP_Societe_.DateDepart = retour;
        ASSERT_TRUE(HST_EcritHistoriques(owner(), fiche,
                                         {.types = HST_DetecteChangements(fiche, edited),
                                          .date = DayNumber(retour - 1),
                                          .nouvelle = &edited}));
        fiche = edited;
    }
    const auto stored = all<F_HST_INFOSSOCIETE>();
    ASSERT_EQ(stored.size(), 2u);
    EXPECT_EQ(stored[0].AI_DateDeDebut, embauche);
    EXPECT_EQ(stored[1].AI_DateDeDebut, juin - 1);
}

TEST_F(Histories, AReasonGoesWithTheChangeThatItWasFor)
{
    addCode(TypeTable::TypeEntree, "EM", "001");
    addCode(TypeTable::MotifDepart, "DEM", "010");
    addCode(TypeTable::MotifDepart, "LIC", "012");
    fiche.FP_Etab_.TypeDEntree = "EM";
    fiche.FP_Salaire_.DateDeCloture = mars;
    create<F_HST_CHANGEMENT>([](F_HST_CHANGEMENT& typed) {
        typed.SA_Matricule = "0002";
        typed.ZR_ACH_Entite = Changement;
        typed.ACH_Date = mars + 1;
        typed.ACH_CodeMotifDADSU = "033";
        typed.ACH_Provenance = provenanceSaisie;
    });
    const auto reasons = [this] {
        std::vector<std::pair<DayNumber, QString>> result;
        for (const F_HST_CHANGEMENT& each : all<F_HST_CHANGEMENT>()) {
            for (const QString& code :
                 {each.ACH_CodeMotifDADSU.text(), each.ACH_CodeMotifDADSU2.text()})
                if (!code.isEmpty())
                    result.emplace_back(each.ACH_Date, code);
        }
        return result;
    };
    const auto typed = std::pair(DayNumber(mars + 1), QString("033"));
    const auto edit = [&](const std::function<void(F_RENSSAL&)>& change, bool declare = true) {
        F_RENSSAL edited = fiche;
        change(edited);
        const DayNumber eve = edited.FP_Societe_.DateDepart != 0
                                  ? DayNumber(edited.FP_Societe_.DateDepart - 1)
                                  : mars;
        ASSERT_TRUE(HST_EnregistreMotifs(owner(), {fiche, edited, DayNumber(mars + 1)}, declare));
        ASSERT_TRUE(HST_EcritHistoriques(owner(), fiche,
                                         {.types = HST_DetecteChangements(fiche, edited),
                                          .date = eve,
                                          .nouvelle = &edited,
                                          .effet = edited.FP_Societe_.DateDepart != 0
                                                       ? DateDEffet::DuDepart
                                                       : DateDEffet::Proposee}));
        fiche = edited;
    };
    edit([](F_RENSSAL& f) { f.FP_Etab_.Code = "2"; });
    EXPECT_THAT(reasons(), ElementsAre(typed, std::pair(DayNumber(mars + 1), QString("902"))));
    edit([](F_RENSSAL& f) { f.FP_Etab_.Code = "3"; });
    edit([](F_RENSSAL& f) { f.FP_Etab_.Code.clear(); });
    EXPECT_THAT(reasons(), ElementsAre(typed));

    edit([](F_RENSSAL& f) { f.FP_Societe_.DateDepart = juin, f.FP_Societe_.MotifDepart = "DEM"; });
    // The reason of a departure follows its date, even when the user wants no history.
    edit([](F_RENSSAL& f) { f.FP_Societe_.DateDepart = octobre; }, false);
    EXPECT_THAT(reasons(), ElementsAre(typed, std::pair(octobre, QString("010"))));
    edit([](F_RENSSAL& f) { f.FP_Societe_.MotifDepart = "LIC"; });
    EXPECT_THAT(reasons(), ElementsAre(typed, std::pair(octobre, QString("012"))));
    ASSERT_EQ(all<F_HST_INFOSSOCIETE>().size(), 1u);
    EXPECT_EQ(all<F_HST_INFOSSOCIETE>()[0].AI_Date, octobre - 1);
    edit([](F_RENSSAL& f) { f.FP_Societe_.DateDepart = 0, f.FP_Societe_.MotifDepart.clear(); });
    EXPECT_THAT(reasons(), ElementsAre(typed));
    EXPECT_THAT(all<F_HST_INFOSSOCIETE>(), IsEmpty());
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
