// Hiring and changing an employee with no screen.
#include "core/database/transaction.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_HST_AFFECTATION.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_CONTRAT.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/datamodel/records/F_HST_ETABLISSEMENT.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/records/F_HST_MEDECINE.h"
#include "core/datamodel/records/F_HST_POSTE.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/known_people.h"
#include "core/payroll/employees/trade_category.h"
#include "core/payroll/staff/employee_edit.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"

#include <gmock/gmock.h>

using namespace testing;

namespace ravo::test {
namespace {

DayNumber january(int jour)
{
    return JourDepuisDate(jour, 1, 2026);
}

Operand typed(double value)
{
    return Operand::ofValue(value, Operand::Entered);
}

class EmployeeEdit : public PayrollTest {
protected:
    void startHire(const QString& matricule)
    {
        saisie.commence();
        saisie.fiche.SA_Matricule = matricule;
        saisie.fiche.FP_Identite_.Nom = "ROUX";
        saisie.fiche.FP_Adr_.Rue1 = "1 rue Haute";
        saisie.fiche.FP_Salaire_.BulletinModele = ModeleNonCadre;
        saisie.changeEmbauche(january(1));
        saisie.valeurs.salaire.SalaireBase = typed(2500);
        saisie.valeurs.salaire.HoraireBase = typed(151.67);
    }
    void startChange(const QString& matricule)
    {
        select(matricule);
        ASSERT_TRUE(saisie.load());
    }
    bool write(bool recalcule = true)
    {
        const bool done = saisie.check().empty() && !saisie.prepare(recalcule) && saisie.write();
        done ? saisie.finish() : saisie.cancel();
        return done;
    }
    std::vector<int> refusals()
    {
        std::vector<int> motifs;
        for (const RefusSalarie& refus : saisie.check())
            motifs.push_back(refus.motif);
        return motifs;
    }
    static QString titleOf(const QString& account)
    {
        const auto accounts = openFile<F_CPX>();
        PrepareCleCompte(accounts, account);
        return found(SCHERCHER(accounts, 1)) ? accounts->CX_Intitule.text() : QString();
    }
    double gross(const QString& matricule)
    {
        select(matricule);
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    }

    SaisieSalarie saisie{owner()};
};

TEST_F(EmployeeEdit, AHireThenARaiseAndAMoveAreWholeOrAbsentAndAskNothing)
{
    const auto entrees = openFile<F_TAB>();
    ASSERT_TRUE(TABLE_ChercheCode(entrees, TypeTable::TypeEntree, "EM"));
    entrees->TA_CodeDADSU = "001";
    ASSERT_TRUE(written(SMODIFIER(entrees)));

    startHire("0001");
    failEachWrite([&] { return write(); },
                  [&] { EXPECT_TRUE(all<F_SAL>().empty() && all<F_HST_CHANGEMENT>().empty()); });
    EXPECT_EQ(gross("0001"), 2500);
    EXPECT_EQ(fiche().FP_Salaire_.FinPeriodePaie, january(31));
    EXPECT_EQ(all<F_HST_CHANGEMENT>().at(0).ACH_CodeMotifDADSU, "001");
    create<F_CONTACT>([](F_CONTACT& contact) { contact.SA_Matricule = "0001"; });
    for (const char* title : {"ROUX Paul", "Avances"})
        create<F_CPX>([title](F_CPX& account) {
            account.CX_Compte = QString(title).left(4);
            account.CX_Intitule = title;
        });
    fiche().FP_Identite_.Prenom = "Paul";
    fiche().FP_Salaire_.CompteAuxiliaire = "ROUX";

    // Whoever was never closed has no past.
    fiche().FP_Salaire_.DateDeCloture = JourDepuisDate(31, 12, 2025);
    save();
    startChange("0001");
    saisie.fiche.FP_Identite_.Nom = "LENOIR";
    saisie.fiche.FP_Adr_.Rue1 = "2 rue Basse";
    saisie.valeurs.salaire.SalaireBase = typed(2700);
    failEachWrite([&] { return write(); },
                  [&] {
                      EXPECT_EQ(all<F_SAL>().at(0).SA_Nom, "ROUX");
                      EXPECT_TRUE(all<F_HST_SALAIRE>().empty());
                      EXPECT_EQ(all<F_CONTACT>().at(0).CNT_Nom, "");
                      EXPECT_EQ(titleOf("ROUX"), "ROUX Paul");
                  });
    EXPECT_EQ(gross("0001"), 2700);
    EXPECT_EQ(all<F_CONTACT>().at(0).CNT_Nom, "LENOIR");
    EXPECT_EQ(titleOf("ROUX"), "LENOIR Paul");

    // An account that several share keeps the title that it was given.
    startChange("0001");
    saisie.fiche.FP_Salaire_.CompteAuxiliaire = "Avan";
    ASSERT_TRUE(write());
    startChange("0001");
    saisie.fiche.FP_Identite_.Nom = "PETIT";
    ASSERT_TRUE(write());
    EXPECT_EQ(titleOf("Avan"), "Avances");
    EXPECT_THAT(all<F_HST_ADRESSE>(), SizeIs(1));
    ASSERT_THAT(all<F_HST_SALAIRE>(), SizeIs(1));
    EXPECT_EQ(all<F_HST_SALAIRE>()[0].AR_SalaireBase.value(), 2500);
    EXPECT_THAT(user.messages, IsEmpty());
}

TEST_F(EmployeeEdit, AnEmployeeStoredWithoutAModelTakesTheHoursOfHisFirst)
{
    startHire("0001");
    saisie.fiche.FP_Salaire_.BulletinModele = 0;
    saisie.valeurs.salaire.HoraireBase = {};
    ASSERT_TRUE(write());
    startChange("0001");
    saisie.changeModele(all<F_BMOD>().at(0));
    ASSERT_TRUE(write());
    EXPECT_EQ(gross("0001"), 2500);
}

TEST_F(EmployeeEdit, ANewModelNamesTheTypedValuesThatItLeavesOut)
{
    hirePaid("0001", 2000);
    enter(530, Element::MontantSalarial, 333);
    save();
    startChange("0001");
    constexpr int dirigeant = 4;
    saisie.fiche.FP_Salaire_.BulletinModele = dirigeant;
    ASSERT_TRUE(write());
    EXPECT_THAT(saisie.remarque().toStdString(), HasSubstr("Indemnité de préavis"));
}

// They go into the annual declaration, the register of staff and the papers of his departure.
TEST_F(EmployeeEdit, HisStatusesFollowHisModelUntilAnotherIsChosen)
{
    const auto expectStatuses = [this](int model, const char* profession, int pension) {
        saisie.fiche.FP_Salaire_.BulletinModele = model;
        ASSERT_TRUE(write());
        select("0001");
        EXPECT_EQ(fiche().FP_InfosDADSU_.StatutProf, profession) << model;
        EXPECT_EQ(fiche().FP_InfosDADSU_.StatutCategoriel, pension) << model;
        startChange("0001");
    };
    startHire("0001");
    expectStatuses(ModeleNonCadre, "02", 3);
    expectStatuses(ModeleCadre, "13", 0);
    expectStatuses(ModeleNonCadre, "02", 3);
    saisie.fiche.FP_InfosDADSU_.StatutProf = "01";
    expectStatuses(ModeleNonCadre, "01", 3);
    expectStatuses(ModeleCadre, "01", 0);
}

TEST_F(EmployeeEdit, HisPCSCodeTellsAWorkerFromAnEmployee)
{
    struct Case {
        const char* pcs;
        int model;
        const char* profession;
        int agreement, returns;
    };
    enum { Apprenti, Ouvrier, Employe, Cadre };
    int number = 0;
    for (const Case& c : {Case{"634c", ModeleNonCadre, "01", TypeCategorie::Ouvrier, Ouvrier},
                          Case{"554a", ModeleNonCadre, "02", TypeCategorie::Employe, Employe},
                          Case{"478c", ModeleNonCadre, "02", TypeCategorie::Intermediaire, Employe},
                          Case{"388a", ModeleCadre, "13", TypeCategorie::AutreCadre, Cadre},
                          Case{"", ModeleNonCadre, "02", TypeCategorie::Employe, Employe}}) {
        const QString matricule = QString("%1").arg(++number, 4, 10, QChar('0'));
        startHire(matricule);
        saisie.fiche.FP_Salaire_.BulletinModele = Byte(c.model);
        saisie.fiche.FP_DAS_.CodeINSEE = c.pcs;
        ASSERT_TRUE(write()) << c.pcs;
        select(matricule);
        EXPECT_EQ(fiche().FP_InfosDADSU_.StatutProf, c.profession) << c.pcs;
        EXPECT_EQ(fiche().FP_CategorielConvention, c.agreement) << c.pcs;
        EXPECT_EQ(fiche().FP_DUCS_CategorieEffectifs, c.returns) << c.pcs;
    }
    // The code of the last one comes later.
    startChange("0005");
    saisie.fiche.FP_DAS_.CodeINSEE = "634c";
    ASSERT_TRUE(write());
    select("0005");
    EXPECT_EQ(fiche().FP_InfosDADSU_.StatutProf, "01");
    EXPECT_EQ(fiche().FP_DUCS_CategorieEffectifs, Ouvrier);

    // An apprentice who is hired is counted with the others.
    for (const auto& [models, counted] : {std::pair(std::vector{ModeleApprenti}, Apprenti),
                                          {{ModeleCadre, ModeleNonCadre}, Employe},
                                          {{ModeleCadre}, Cadre}}) {
        startChange("0002");
        for (const int model : models) {
            saisie.fiche.FP_Contrat_.Nature = {};
            saisie.changeModele(all<F_BMOD>().at(model - 1));
        }
        ASSERT_TRUE(write());
        select("0002");
        EXPECT_EQ(fiche().FP_DUCS_CategorieEffectifs, counted);
    }
}

// The papers of the building trade need it, and few open the page where it can be chosen.
TEST_F(EmployeeEdit, HisCategoryInTheBuildingTradeFollowsHisRecordUntilOneIsChosen)
{
    using namespace CategorieBTP;
    struct Case {
        const char* pcs;
        int model;
        const char* contract;
        std::optional<Byte> category;
    };
    int number = 0;
    for (const Case& c :
         {Case{"634c", ModeleNonCadre, "CDI", Ouvrier}, Case{"542a", ModeleNonCadre, "CDI", ETAM},
          Case{"", ModeleNonCadre, "CDI", std::nullopt}, Case{"", ModeleCadre, "CDI", Cadre},
          Case{"634c", ModeleNonCadre, "APPRENTI", Apprenti}}) {
        const QString matricule = QString("%1").arg(++number, 4, 10, QChar('0'));
        startHire(matricule);
        saisie.fiche.FP_Salaire_.BulletinModele = Byte(c.model);
        saisie.fiche.FP_DAS_.CodeINSEE = c.pcs;
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, c.contract);
        ASSERT_TRUE(write()) << c.pcs;
        select(matricule);
        EXPECT_EQ(categorieBTP(fiche()), c.category) << number;
        fiche().FP_InfosBTP_.CategorieProf = c.category == ETAM ? Ouvrier : ETAM;
        EXPECT_EQ(categorieBTP(fiche()), fiche().FP_InfosBTP_.CategorieProf) << number;
    }
}

// Everybody has the leave fund of a trade and the local scheme of a place, but nobody types them
// for each hire.
TEST_F(EmployeeEdit, AHireHasTheLeaveFundAndTheSchemeOfHisColleagues)
{
    hirePaid("0001", 2000);
    fiche().FP_CodeCaisseDeCongesPayes = fiche().FP_AlsaceMoselle = 1;
    save();
    const auto hires = [&](const QString& matricule, auto&& types) {
        startHire(matricule);
        types(saisie.fiche);
        EXPECT_TRUE(write());
        select(matricule);
        return std::pair(int(fiche().FP_CodeCaisseDeCongesPayes), int(fiche().FP_AlsaceMoselle));
    };
    EXPECT_EQ(hires("0002", [](F_RENSSAL&) {}), std::pair(1, 1));
    EXPECT_EQ(hires("0003", [](F_RENSSAL& f) { f.FP_CodeCaisseDeCongesPayes = 0; }),
              std::pair(0, 1));
    // An officer has no leave.
    EXPECT_EQ(hires("0004", [](F_RENSSAL& f) { f.FP_Salaire_.BulletinModele = 4; }),
              std::pair(0, 1));
    EXPECT_EQ(hires("0005", [](F_RENSSAL&) {}), std::pair(1, 1));

    // Nor has whoever becomes one, and he may turn out to be none.
    const auto fundWith = [&](const char* matricule, std::initializer_list<int> models) {
        startChange(matricule);
        for (const int model : models) {
            saisie.fiche.FP_Contrat_.Nature = {};
            saisie.changeModele(all<F_BMOD>().at(model - 1));
        }
        EXPECT_TRUE(write());
        select(matricule);
        return int(fiche().FP_CodeCaisseDeCongesPayes);
    };
    EXPECT_EQ(fundWith("0004", {1}), 1);
    EXPECT_EQ(fundWith("0002", {4}), 0);
    EXPECT_EQ(fundWith("0005", {4, 1}), 1);
    EXPECT_EQ(fundWith("0003", {2}), 0) << "it was typed";
}

TEST_F(EmployeeEdit, WhoeverIsBackHasTheLeaveFundThatHisColleaguesJoinedMeanwhile)
{
    hirePaid("0001", 2000);
    fiche().FP_Societe_.DateDepart = january(15);
    save();
    hirePaid("0002", 2000);
    fiche().FP_CodeCaisseDeCongesPayes = 1;
    save();
    startChange("0001");
    saisie.changeEmbauche(january(20));
    EXPECT_EQ(saisie.fiche.FP_CodeCaisseDeCongesPayes, 1);
    saisie.changeDepart(january(25));
    EXPECT_EQ(saisie.fiche.FP_CodeCaisseDeCongesPayes, 0);
}

TEST_F(EmployeeEdit, RefusalsAreValues)
{
    using enum RefusSalarie::Motif;
    hirePaid("0001", 2000);
    saisie.commence();
    saisie.fiche.FP_Etab_.Code.clear();
    EXPECT_THAT(refusals(), ElementsAre(SansMatricule, SansNom, SansEtablissement));
    EXPECT_EQ(saisie.check()[1].texte(), "Le nom du salarié est obligatoire.");
    startHire("0001");
    EXPECT_THAT(refusals(), ElementsAre(MatriculePris));
    startHire("0002");
    saisie.fiche.FP_Etab_.LieuDifferent = 1;
    saisie.fiche.FP_Adr_.CodePostal = "1000";
    EXPECT_THAT(refusals(), ElementsAre(LieuSansAdresse, CodePostalIncomplet));
    saisie.fiche.FP_Etab_.AL_.Commune = "Lausanne";
    saisie.fiche.FP_Adr_.Pays = "CHE";
    EXPECT_THAT(refusals(), IsEmpty());
    EXPECT_THAT(user.messages, IsEmpty());
}

TEST_F(EmployeeEdit, TheCallerChoosesWhetherAPayslipReadyToCloseIsCalculatedAgain)
{
    hirePaid("0001", 2000);
    fiche().FP_Salaire_.EtaPaie = EtatPaie::ACloturer;
    save();
    for (const bool recalcule : {false, true}) {
        startChange("0001");
        EXPECT_TRUE(saisie.recalculFacultatif());
        ASSERT_TRUE(write(recalcule));
        EXPECT_EQ(all<F_SAL>().at(0).SA_Etat_Paie,
                  recalcule ? EtatPaie::ACalculer : EtatPaie::ACloturer);
    }
}

TEST_F(EmployeeEdit, APrintedPayslipGoesToTheAccountThatIsChosenNow)
{
    hirePaid("0001", 2000);
    ASSERT_TRUE(calculate());
    fiche().FP_Salaire_.EtaPaie = EtatPaie::ACloturer;
    save();
    const double net = cumul(Cumul::NetAPayer);
    startChange("0001");
    saisie.fiche.FP_Banque._SalChoixPaiement = 1;
    EXPECT_TRUE(saisie.changeSeulementDeCompte());
    ASSERT_TRUE(write(false));
    select("0001");
    EXPECT_EQ(cumul(Cumul::NetBanque1), 0);
    EXPECT_EQ(cumul(Cumul::NetBanque2), net);
    EXPECT_EQ(fiche().FP_Salaire_.EtaPaie, EtatPaie::ACloturer);

    startChange("0001");
    saisie.fiche.FP_Salaire_.ModeDePayement = 1;
    EXPECT_FALSE(saisie.changeSeulementDeCompte());
}

// Who has left is out of the payroll once no further payslip is to come.
TEST_F(EmployeeEdit, ACalculatedPayslipIsNotGivenUpWithTheDeparture)
{
    hirePaid("0001", 2000);
    fiche().FP_Societe_.DateDepart = january(1);
    fiche().FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
    enter(310, Element::MontantSalarial, 700);
    ASSERT_TRUE(calculate());
    save();
    const auto refused = [this] {
        startChange("0001");
        saisie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::Aucun;
        return !saisie.check().empty();
    };
    EXPECT_TRUE(refused());
    fiche().FP_Salaire_.EtaPaie = EtatPaie::ACalculer; // the next month, with nothing in it
    save();
    EXPECT_FALSE(refused());
}

TEST_F(EmployeeEdit, ACertificateThatWasSentIsDueAgainOnceTheDepartureIsCorrected)
{
    startHire("0001");
    ASSERT_TRUE(write());
    const auto sentAfter = [&](int day, Byte sent) {
        startChange("0001");
        saisie.changeDepart(january(day));
        saisie.fiche.FP_AEDTransmise = sent;
        EXPECT_TRUE(write());
        select("0001");
        return int(fiche().FP_AEDTransmise);
    };
    EXPECT_EQ(sentAfter(20, 1), 1);
    EXPECT_EQ(sentAfter(20, 1), 1);
    EXPECT_EQ(sentAfter(25, 1), 0);
}

TEST_F(EmployeeEdit, DatesKeepTheirOrderAndTakeTheirFollowersWithThem)
{
    startHire("0001");
    auto& conges = saisie.fiche.FP_Conges_;
    const auto rule = [&](Day& date) { return regleDeDate(saisie.fiche, date); };
    EXPECT_FALSE(rule(conges.DateFinConges1).ouverte());
    rule(conges.DateDebutConges1).put(january(10));
    EXPECT_EQ(rule(conges.DateFinConges1).check(january(9)).value().borne, january(10));
    rule(conges.DateFinConges1).put(january(12));
    rule(conges.DateDebutConges1).put(0);
    EXPECT_EQ(conges.DateFinConges1, 0);

    saisie.changeDepart(january(20));
    EXPECT_EQ(rule(saisie.fiche.FP_Contrat_.DateDebutt).check(january(21)).value().sens,
              DateHorsOrdre::TropTard);
    EXPECT_TRUE(carryDateDeDepart(saisie.fiche));
    ASSERT_TRUE(write());
    EXPECT_EQ(fiche().FP_Contrat_.DateFint, january(20));
    EXPECT_EQ(fiche().FP_Salaire_.FinPeriodePaie, january(20));
}

class CorrectedEdits : public EmployeeEdit {
protected:
    using Edit = std::function<void(SaisieSalarie&)>;

    // Hired last year, under the entry and the departure reasons of the standard plan, and closed
    // at the end of it.
    CorrectedEdits()
    {
        startHire("0001");
        saisie.changeEmbauche(hired);
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDI");
        EXPECT_TRUE(write());
        select("0001");
        fiche().FP_Salaire_.DateDeCloture = JourDepuisDate(31, 12, 2025);
        save();
    }

    void edit(const Edit& change)
    {
        startChange("0001");
        change(saisie);
        ASSERT_TRUE(write());
    }

    // His record, his histories and the reasons of his changes.
    auto trace()
    {
        select("0001");
        F_RENSSAL record = fiche();
        record.FP_ModiFiche_ = {};
        std::vector<std::tuple<DayNumber, QString, int>> reasons;
        for (const F_HST_CHANGEMENT& each : all<F_HST_CHANGEMENT>())
            reasons.emplace_back(each.ACH_Date, each.ACH_CodeMotifDADSU, each.ACH_Activite);
        std::ranges::sort(reasons);
        const auto datesOf = [this]<typename R>(Day R::*date) {
            std::multiset<DayNumber> dates;
            for (const R& each : all<R>())
                dates.insert(each.*date);
            return dates;
        };
        return std::tuple(record, reasons, datesOf(&F_HST_SALAIRE::AR_Date),
                          datesOf(&F_HST_ADRESSE::AA_Date), datesOf(&F_HST_ETABLISSEMENT::AE_Date),
                          datesOf(&F_HST_INFOSSOCIETE::AI_Date), datesOf(&F_HST_CONTRAT::AC_Date),
                          datesOf(&F_HST_AFFECTATION::AO_Date));
    }

    // His last payslip, without which he doesn't come back.
    static void isPaid(SaisieSalarie& saisie)
    {
        auto& paie = saisie.fiche.FP_Salaire_;
        paie.DateDeCloture = january(15);
        paie.DebutPeriodePaie = paie.FinPeriodePaie = paie.DateDePaie = january(16);
    }

    const DayNumber hired = JourDepuisDate(2, 6, 2025);
};

TEST_F(CorrectedEdits, LeaveWhatTheRightValuesWouldHaveLeft)
{
    const auto leave = [](DayNumber date, const char* motif) {
        return [=](SaisieSalarie& saisie) {
            saisie.changeDepart(date);
            putMotifDeDepart(saisie.fiche, codeDeTableComplet(TypeTable::MotifDepart, motif));
            carryDateDeDepart(saisie.fiche);
        };
    };
    const auto stay = [](SaisieSalarie& saisie) { saisie.changeDepart(0); };
    const auto hire = [](DayNumber date) {
        return [=](SaisieSalarie& saisie) { saisie.changeEmbauche(date); };
    };
    const auto both = [](const Edit& first, const Edit& second) {
        return [=](SaisieSalarie& saisie) { first(saisie), second(saisie); };
    };
    const auto site = [](const QString& code) {
        return [=](SaisieSalarie& saisie) {
            const auto nouveau = openFile<F_ETA>();
            ASSERT_TRUE(ChercheEtablissement(nouveau, code));
            saisie.changeEtablissement(*nouveau);
            saisie.fiche.FP_Etab_.Code = code;
        };
    };
    const auto from = [](DayNumber day) {
        return [=](SaisieSalarie& saisie) { saisie.fiche.FP_Etab_.DateDEntree = day; };
    };
    const auto pay = [](double salary) {
        return [=](SaisieSalarie& saisie) { saisie.valeurs.salaire.SalaireBase = typed(salary); };
    };
    const auto sleep = [](bool asleep) {
        return [=](SaisieSalarie& saisie) { saisie.fiche.FP_Etab_.MiseEnSommeil = asleep; };
    };
    select("0001");
    const QString own = fiche().FP_Etab_.Code;
    const QString other = QString(own).replace('1', '2');
    create<F_ETA>([&](F_ETA& site) { site.ET_Code = other; });
    const std::vector<std::pair<std::vector<Edit>, std::vector<Edit>>> mistakes = {
        {{leave(january(15), "DEM"), stay}, {}},
        {{pay(3000), pay(2500)}, {}},
        {{site(other), site(own)}, {}},
        {{isPaid, site(other), site(own)}, {isPaid}},
        {{sleep(true), sleep(false)}, {}},
        {{hire(hired + 7), hire(hired)}, {}},
        // After another departure: a return, which is then taken back.
        {{leave(january(15), "DEM"), isPaid, hire(january(20)), hire(hired)},
         {leave(january(15), "DEM"), isPaid, hire(hired)}},
        {{leave(january(15), "DEM"), leave(january(22), "LIC")}, {leave(january(22), "LIC")}},
        // His death has no notice.
        {{leave(january(15), "DEC"), leave(january(15), "LIC")}, {leave(january(15), "LIC")}},
        {{leave(january(15), "DEC"), stay}, {}},
        {{leave(january(15), "DEM"), isPaid, hire(january(18)), hire(january(20))},
         {leave(january(15), "DEM"), isPaid, hire(january(20))}},
        {{leave(january(15), "DEM"), isPaid, hire(january(20)), leave(january(25), "LIC"), stay},
         {leave(january(15), "DEM"), isPaid, hire(january(20))}},
        {{leave(january(15), "DEM"), isPaid, both(leave(january(25), "LIC"), hire(january(20)))},
         {leave(january(15), "DEM"), isPaid, both(hire(january(20)), leave(january(25), "LIC"))}},
        {{pay(2600), pay(2700)}, {pay(2700)}},
        {{both(site(other), from(january(20))), from(january(22))},
         {both(site(other), from(january(22)))}},
        {{both(site(other), from(january(20))), from(january(13))},
         {both(site(other), from(january(13)))}},
    };
    const auto traceOf = [this](const std::vector<Edit>& edits) {
        const Transaction undone;
        std::ranges::for_each(edits, [this](const Edit& each) { edit(each); });
        return trace();
    };
    for (const auto& [corrected, right] : mistakes) {
        const auto left = traceOf(corrected);
        const auto expected = traceOf(right);
        EXPECT_TRUE(left == expected) << (&corrected - &mistakes.front().first) / 2;
    }
    edit(leave(january(15), "DEM"));
    edit(isPaid);
    edit(hire(january(20)));
    EXPECT_EQ(fiche().FP_Etab_.DateDeSortie, 0) << "a new stay has no end";
    edit(hire(hired));
    edit(leave(january(25), "LIC"));
    edit(hire(january(20)));
    EXPECT_EQ(fiche().FP_Societe_.DateDepart, january(25)) << "but for the one saved before it";
}

TEST_F(CorrectedEdits, GiveTheNoticeOfTheReasonUnlessAnotherIsTyped)
{
    select("0001");
    const auto noticeFor = [this](const char* motif) {
        putMotifDeDepart(fiche(), codeDeTableComplet(TypeTable::MotifDepart, motif));
        return Preavis(fiche().FP_TypeReaEtPaiementPreavis);
    };
    for (const char* motif : {"DEM", "LIC", "RET", "MRE"})
        EXPECT_EQ(noticeFor(motif), Preavis::Effectue) << motif;
    for (const char* motif : {"RUP", "FIN", "ACC", "POU", "FAU", "INA", "ESS", "TRA", "MAR", "DEC"})
        EXPECT_EQ(noticeFor(motif), Preavis::SansObjet) << motif;
    fiche().FP_TypeReaEtPaiementPreavis = Byte(Preavis::NonEffectuePaye);
    EXPECT_EQ(noticeFor("DEM"), Preavis::NonEffectuePaye);
}

// The dates that the program proposes for a change, and whether it declares one.
TEST_F(CorrectedEdits, ProposeTheDayThatWasTyped)
{
    select("0001");
    const QString other = QString(fiche().FP_Etab_.Code).replace('1', '2');
    create<F_ETA>([&](F_ETA& site) { site.ET_Code = other; });
    fiche().FP_InfosDADSU_.StatutProf = "";
    fiche().FP_DAS_.Taux_AT = 1;
    save();
    const auto moved = [&](DayNumber day) {
        return [=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Etab_.Code = other;
            saisie.fiche.FP_Etab_.DateDEntree = day;
        };
    };
    const auto rate = [](Byte number) {
        return [=](SaisieSalarie& saisie) { saisie.fiche.FP_DAS_.Taux_AT = number; };
    };
    struct Case {
        const char* name;
        Edit change;
        DayNumber declared; // 0 for no change of situation
    };
    const DayNumber february = january(31) + 1;
    const Case cases[] = {
        {"another site", moved(january(17)), january(17)},
        {"one that he joins next month", moved(february + 3), january(1)},
        {"no day", moved(hired), january(1)},
        {"a permanent contract",
         [](SaisieSalarie& saisie) {
             saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
             saisie.fiche.FP_Contrat_.DateDebutt = january(12);
         },
         january(12)},
        {"a departure",
         [](SaisieSalarie& saisie) {
             saisie.fiche.FP_Societe_.DateDepart = january(20);
             putMotifDeDepart(saisie.fiche, codeDeTableComplet(TypeTable::MotifDepart, "DEM"));
         },
         january(20)},
        {"another accident rate", rate(2), january(1)},
        {"the scheme of Alsace-Moselle",
         [](SaisieSalarie& saisie) { saisie.fiche.FP_AlsaceMoselle = 1; }, january(1)},
        {"work across the border",
         [](SaisieSalarie& saisie) { saisie.fiche.FP_Fiscales_.TravailFrontalier = 1; },
         january(1)},
        {"no unemployment insurance any more",
         [](SaisieSalarie& saisie) { saisie.fiche.FP_AssujettissementAssedic = 1; }, january(1)},
        {"a status that was missing",
         [](SaisieSalarie& saisie) { saisie.fiche.FP_InfosDADSU_.StatutProf = "12"; }, 0},
    };
    for (const Case& each : cases) {
        startChange("0001");
        each.change(saisie);
        ASSERT_FALSE(saisie.prepare()) << each.name;
        const SuiviSituation* situation = saisie.situation();
        ASSERT_TRUE(situation) << each.name;
        EXPECT_EQ(situation->aDeclarer, each.declared != 0) << each.name;
        if (each.declared != 0) {
            EXPECT_EQ(situation->dateChangement, each.declared) << each.name;
            EXPECT_EQ(situation->dateEffet, each.declared - 1) << each.name;
        }
    }
}

// In the record, or when the program asks for the day of the change.
TEST_F(CorrectedEdits, ATransferHasOneDayWhereverItWasTyped)
{
    select("0001");
    const QString other = QString(fiche().FP_Etab_.Code).replace('1', '2');
    create<F_ETA>([&](F_ETA& site) { site.ET_Code = other; });
    const auto traceOf = [&](DayNumber inTheRecord, DayNumber whenAsked) {
        const Transaction undone;
        startChange("0001");
        saisie.fiche.FP_Etab_.Code = other;
        saisie.fiche.FP_Etab_.DateDEntree = inTheRecord;
        EXPECT_FALSE(saisie.prepare());
        if (whenAsked != 0)
            saisie.situation()->setDateChangement(whenAsked);
        EXPECT_TRUE(saisie.write());
        return trace();
    };
    EXPECT_TRUE(traceOf(january(1), january(17)) == traceOf(january(17), 0));
}

TEST_F(CorrectedEdits, OfWhoHasLeftWereSoAllAlongUntilHeComesBack)
{
    edit([](SaisieSalarie& saisie) {
        saisie.changeDepart(january(15));
        saisie.fiche.FP_Societe_.MotifDepart = "DEM";
    });
    select("0001");
    auto& paie = fiche().FP_Salaire_;
    paie.DateDeCloture = paie.FinPeriodePaie = january(15);
    paie.EtaPaie = EtatPaie::Parti;
    save();
    const auto reasons = all<F_HST_CHANGEMENT>();

    startChange("0001");
    saisie.fiche.FP_InfosDADSU_.StatutCategoriel = 1;
    saisie.fiche.FP_AlsaceMoselle = 1;
    ASSERT_FALSE(saisie.prepare());
    EXPECT_FALSE(saisie.situation()->needsConfirmation());
    ASSERT_TRUE(saisie.write());
    saisie.finish();
    EXPECT_EQ(all<F_HST_CHANGEMENT>(), reasons);
    EXPECT_TRUE(all<F_HST_DADSU>().empty());

    startChange("0001");
    saisie.changeEmbauche(january(20));
    saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
    saisie.fiche.FP_Contrat_.DateDebutt = january(20);
    ASSERT_FALSE(saisie.prepare());
    EXPECT_EQ(saisie.situation()->annonce(), 0) << "his month is open";
}

TEST_F(CorrectedEdits, KeepTheEndOfAFixedTermContractAndTheDatesThatWereHisOwn)
{
    edit([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
        saisie.fiche.FP_Contrat_.DateFint = january(31);
        saisie.fiche.FP_Affectation_.DateEntree = january(5);
    });
    edit([](SaisieSalarie& saisie) {
        saisie.changeDepart(january(15));
        carryDateDeDepart(saisie.fiche);
    });
    // A corrected hiring date does not bring him back.
    edit([this](SaisieSalarie& saisie) { saisie.changeEmbauche(hired + 1); });
    EXPECT_EQ(fiche().FP_Societe_.DateDepart, january(15));
    EXPECT_EQ(fiche().FP_Contrat_.DateDebutt, hired + 1);
    EXPECT_EQ(fiche().FP_Affectation_.DateEntree, january(5));
    edit([](SaisieSalarie& saisie) { saisie.changeDepart(0); });
    EXPECT_EQ(fiche().FP_Contrat_.DateFint, january(31));
    EXPECT_EQ(fiche().FP_Affectation_.DateSortie, 0);
}

TEST_F(CorrectedEdits, OnlySeasonsAddUpInTheSeniorityOfWhoComesBack)
{
    edit([](SaisieSalarie& saisie) { saisie.changeDepart(january(15)); });
    edit(isPaid);
    const auto seniority = [this](std::initializer_list<DayNumber> hirings) {
        edit([&](SaisieSalarie& saisie) {
            for (const DayNumber date : hirings)
                saisie.changeEmbauche(date);
        });
        return fiche().FP_Societe_.DateAnciennete.get();
    };
    const DayNumber first = fiche().FP_Societe_.DateAnciennete;
    const int days = daysBetween(first, january(15)) + 1;
    EXPECT_EQ(seniority({january(25), january(20)}), january(20));
    EXPECT_EQ(seniority({january(18)}), addDays(january(18), -days)) << "after a weekend";
    EXPECT_EQ(seniority({hired}), first) << "taken back";
    edit([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
    });
    EXPECT_EQ(seniority({january(25), january(20)}), addDays(january(20), -days));
    EXPECT_EQ(seniority({january(22)}), addDays(january(22), -days)) << "corrected later";
    EXPECT_EQ(seniority({hired}), first) << "taken back";
}

// The tax office gave it for some months.
TEST_F(CorrectedEdits, ATaxRateOfAFormerSeasonIsNamedUntilItIsTypedAgain)
{
    const auto isNamed = [this](DayNumber embauche, std::optional<double> rate = {}) {
        startChange("0001");
        saisie.changeEmbauche(embauche);
        if (rate)
            saisie.valeurs.tauxImpot = typed(*rate);
        EXPECT_FALSE(saisie.prepare());
        return saisie.remarque().contains("Son taux d'impôt (5,00 %)");
    };
    const DayNumber nextSeason = JourDepuisDate(1, 4, 2026);
    edit([](SaisieSalarie& saisie) { saisie.changeDepart(january(15)); });
    edit(isPaid);
    EXPECT_FALSE(isNamed(nextSeason)) << "he has the default scale";
    edit([](SaisieSalarie& saisie) { saisie.valeurs.tauxImpot = typed(5); });
    EXPECT_TRUE(isNamed(nextSeason));
    EXPECT_FALSE(isNamed(addDays(nextSeason, -1)));
    EXPECT_FALSE(isNamed(nextSeason, 5)) << "it was given again";
}

TEST_F(CorrectedEdits, ACorrectedHiringDateKeepsTheSeniorityOfAFormerEmployer)
{
    const DayNumber before = JourDepuisDate(1, 3, 2015);
    edit([=](SaisieSalarie& saisie) { saisie.fiche.FP_Societe_.DateAnciennete = before; });
    edit([this](SaisieSalarie& saisie) { saisie.changeEmbauche(hired + 1); });
    EXPECT_EQ(fiche().FP_Societe_.DateAnciennete, before);
}

TEST_F(CorrectedEdits, AReturnTakenBackKeepsTheEndTypedSince)
{
    edit([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.DateDebutt = january(5);
        saisie.changeDepart(january(15));
        carryDateDeDepart(saisie.fiche);
    });
    edit(isPaid);
    edit([](SaisieSalarie& saisie) { saisie.changeEmbauche(january(20)); });
    EXPECT_EQ(fiche().FP_Contrat_.DateDebutt, january(20)) << "another contract";
    edit([](SaisieSalarie& saisie) { saisie.fiche.FP_Contrat_.DateFint = january(31); });
    edit([this](SaisieSalarie& saisie) { saisie.changeEmbauche(hired); });
    EXPECT_EQ(fiche().FP_Societe_.DateDepart, january(15));
    EXPECT_EQ(fiche().FP_Etab_.DateDeSortie, january(15));
    EXPECT_EQ(fiche().FP_Contrat_.DateFint, january(31));
    EXPECT_EQ(fiche().FP_Contrat_.DateDebutt, january(5));
}

// His window stays open while another one, or a run, changes him.
TEST_F(EmployeeEdit, WhatOthersChangedMeanwhileStaysAndIsNoChangeOfTheUsers)
{
    startHire("0001");
    ASSERT_TRUE(write());
    startChange("0001");
    saisie.fiche.FP_EMail = "roux@example.org";
    saisie.valeurs.salaire.HoraireBase = typed(140);
    {
        FileOwner other;
        ASSERT_TRUE(found(ChercheSalarie(other.files().add<F_SAL>(), "0001")));
        SaisieSalarie elsewhere(other);
        ASSERT_TRUE(elsewhere.load());
        elsewhere.fiche.FP_Adr_.Rue1 = "2 rue Basse";
        elsewhere.valeurs.salaire.SalaireBase = typed(2700);
        elsewhere.valeurs.salaire.HoraireBase = typed(130);
        ASSERT_TRUE(!elsewhere.prepare() && elsewhere.write());
    }
    const std::size_t moves = all<F_HST_ADRESSE>().size();
    EXPECT_FALSE(saisie.isAsRead());
    const Clashes clashes = saisie.merge();
    ASSERT_EQ(clashes.size(), 1u) << "the hours";
    EXPECT_EQ(clashes[0].mine, "140.00");
    EXPECT_EQ(clashes[0].theirs, "130.00");
    EXPECT_TRUE(saisie.isAsRead());
    ASSERT_TRUE(write());
    EXPECT_EQ(all<F_HST_ADRESSE>().size(), moves) << "the street is no change of this window";

    startChange("0001");
    EXPECT_EQ(saisie.fiche.FP_Adr_.Rue1, "2 rue Basse");
    EXPECT_EQ(saisie.fiche.FP_EMail, "roux@example.org");
    EXPECT_EQ(saisie.valeurs.salaire.SalaireBase.value(), 2700);
    EXPECT_EQ(saisie.valeurs.salaire.HoraireBase.value(), 140);
}

TEST_F(EmployeeEdit, AnotherPostAndAnotherMedicalVisitKeepTheFormerOnes)
{
    startHire("0001");
    saisie.fiche.PCC_Poste = "ATELIER";
    saisie.fiche.FP_Medecine_.DateVisite = january(5);
    ASSERT_TRUE(write());
    startChange("0001");
    saisie.fiche.PCC_Poste = "BUREAU";
    saisie.fiche.FP_Medecine_.DateVisite = january(20);
    ASSERT_FALSE(saisie.prepare());
    saisie.situation()->ask();
    ASSERT_TRUE(saisie.write());
    ASSERT_EQ(all<F_HST_POSTE>().size(), 1u);
    EXPECT_EQ(all<F_HST_POSTE>()[0].PCC_Poste, "ATELIER");
    ASSERT_EQ(all<F_HST_MEDECINE>().size(), 1u);
    EXPECT_EQ(all<F_HST_MEDECINE>()[0].AM_Medecine_.DateVisite, january(5));
}

TEST_F(EmployeeEdit, AnotherPostBeginsWhenTheFormerOneEndsUntilItIsTakenBack)
{
    startHire("0001");
    saisie.fiche.PCC_Poste = "ATELIER";
    saisie.fiche.FP_Affectation_.DateEntree = january(1);
    ASSERT_TRUE(write());
    select("0001");
    fiche().FP_Salaire_.DateDeCloture = january(31);
    save();
    const auto since = [this](const char* post, bool keepsTheFormer) {
        startChange("0001");
        saisie.fiche.PCC_Poste = post;
        EXPECT_FALSE(saisie.prepare());
        if (keepsTheFormer)
            saisie.situation()->ask();
        EXPECT_TRUE(saisie.write());
        saisie.finish();
        return saisie.fiche.FP_Affectation_.DateEntree.get();
    };
    EXPECT_EQ(since("BUREAU", true), JourDepuisDate(1, 2, 2026));
    ASSERT_EQ(all<F_HST_AFFECTATION>().size(), 1u);
    EXPECT_EQ(all<F_HST_AFFECTATION>()[0].AO_affectation_.DateEntree, january(1));
    EXPECT_EQ(since("ATELIER", false), january(1));
    EXPECT_TRUE(all<F_HST_POSTE>().empty());
    EXPECT_TRUE(all<F_HST_AFFECTATION>().empty());
}

TEST_F(EmployeeEdit, AMarriageKeepsTheNameOfBirthAndACorrectionMakesNone)
{
    constexpr Byte married = 1, divorced = 3;
    startHire("0001");
    saisie.fiche.FP_Identite_.Nom = "MARTN";
    ASSERT_TRUE(write());
    startChange("0001");
    saisie.fiche.FP_Identite_.Nom = "MARTIN";
    ASSERT_TRUE(write());
    startChange("0001");
    EXPECT_TRUE(saisie.fiche.FP_Identite_.NomJeuneFille.isBlank());
    saisie.fiche.FP_Identite_.Nom = "DUBOIS";
    saisie.fiche.FP_Famille_.Situation = married;
    ASSERT_TRUE(write());
    startChange("0001");
    EXPECT_EQ(saisie.fiche.FP_Identite_.NomJeuneFille, "MARTIN");

    startHire("0002");
    saisie.fiche.FP_Identite_.Nom = "DURAND";
    saisie.fiche.FP_Famille_.Situation = married;
    ASSERT_TRUE(write());
    startChange("0002");
    saisie.fiche.FP_Identite_.Nom = "PETIT";
    saisie.fiche.FP_Famille_.Situation = divorced;
    ASSERT_TRUE(write());
    startChange("0002");
    EXPECT_TRUE(saisie.fiche.FP_Identite_.NomJeuneFille.isBlank());
}

// That one stays from month to month, and nothing else would tell of it.
// One person has one record, where he comes back: two are paid twice, or lose the seniority.
TEST_F(EmployeeEdit, WhoeverIsOnFileIsNamedWhenHeIsHiredAgain)
{
    startHire("0001");
    saisie.fiche.FP_Secu_.Numero = "1850175123456";
    ASSERT_TRUE(write());
    startHire("0002");
    saisie.fiche.FP_Secu_.Numero = "1850175123456";
    saisie.changeEmbauche(january(25));
    const auto said = [&] { return PersonnesConnues().remarque(saisie.fiche).toStdString(); };
    EXPECT_THAT(said(), HasSubstr("elle est payée deux fois"));

    const File<F_RENSSAL> fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    fiches->FP_Societe_.DateDepart = january(20);
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    EXPECT_THAT(said(), HasSubstr("sous le matricule 0001, jusqu'au 20/01/2026"));
    saisie.fiche.FP_Secu_.Numero = "2850175123456";
    EXPECT_EQ(said(), "");
}

TEST_F(EmployeeEdit, ANewRateOfIncomeTaxReplacesTheOneTypedOnAPayslip)
{
    constexpr int incomeTax = 8700;
    const auto rate = [&] {
        select("0001");
        EXPECT_TRUE(calculate());
        return value(incomeTax, Element::TauxSalarial);
    };
    startHire("0001");
    saisie.valeurs.tauxImpot = typed(5);
    ASSERT_TRUE(write());
    select("0001");
    enter(incomeTax, Element::TauxSalarial, 7);
    save();

    startChange("0001");
    saisie.valeurs.salaire.SalaireBase = typed(2600);
    ASSERT_TRUE(write());
    EXPECT_EQ(rate(), 7);

    startChange("0001");
    saisie.valeurs.tauxImpot = typed(3);
    ASSERT_TRUE(write());
    EXPECT_EQ(rate(), 3);
}

} // namespace
} // namespace ravo::test
