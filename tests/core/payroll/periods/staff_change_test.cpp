#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/situation_change.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/global_change.h"
#include "core/payroll/periods/reopened_leave.h"
#include "core/payroll/periods/salary_raise.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/calendar.h"
#include "support/database/write_faults.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

constexpr OptionsChangement forReal{.simulation = false};

class StaffChanges : public MonthTest {
protected:
    StaffChanges()
    {
        hirePaid("0001", 1234.56);
        hirePaid("0002", 2000);
    }

    bool raise(const RegleAugmentation& regle, const OptionsChangement& options = {})
    {
        raised.clear();
        AugmentationDesSalaires lot(owner(), regle, options);
        for ([[maybe_unused]] const F_SAL& salarie : records(files().add<F_SAL>(), 1))
            raised.push_back(lot.augmente(GenreSalaire::Mensuel));
        return lot.commit();
    }

    // Answers the lines of the first employee.
    QStringList modify(std::initializer_list<int> elements,
                       const OptionsChangement& options = forReal)
    {
        demande.choix = {};
        for (const int element : elements)
            demande.choix.set(element);
        ModificationGlobale lot(owner(), demande, options);
        select("0001");
        QStringList lines;
        for (const SalarieModifie::Ligne& ligne : lot.modify().lignes)
            lines << ligne.ancien + '>' + ligne.nouveau;
        EXPECT_TRUE(lot.commit());
        select("0001");
        return lines;
    }

    double salaryOf(const QString& matricule)
    {
        select(matricule);
        return CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(files()), Cumul::SalaireMensuel)
            ->VB_.ElementCum.value();
    }

    const RegleAugmentation tenPercent{.taux = Operand::ofValue(10)};
    std::vector<Augmentation> raised;
    DemandeModification demande;
};

TEST_F(StaffChanges, ANewcomerIsCountedAsHisPayslipModelSays)
{
    F_RENSSAL fiche{};
    const auto counted = [&](int modele) {
        fiche.FP_Salaire_.BulletinModele = modele;
        return categorieDEffectif(fiche);
    };
    EXPECT_EQ(counted(1), std::nullopt) << "no executive, by its title";
    EXPECT_EQ(counted(2), 3);
    EXPECT_EQ(counted(3), 0) << "an apprentice";
}

TEST_F(StaffChanges, ASimulatedRaiseGivesTheNewValuesAndWritesNothing)
{
    const QByteArray before = snapshot();
    using enum ArrondiAugmentation;
    for (const auto& [arrondi, odd] :
         {std::pair{Superieur, 1359.0}, {Inferieur, 1358}, {AuPlusPres, 1358}, {Aucun, 1358.016}}) {
        ASSERT_TRUE(raise({Operand::ofValue(10), arrondi}));
        EXPECT_NEAR(raised[0].nouveau, odd, 1e-6);
        EXPECT_NEAR(raised[1].nouveau, 2200, 1e-6);
    }

    RegleAugmentation byAmount;
    byAmount.tranches[0] = {Operand::ofValue(50), 1234.57, 2000};
    ASSERT_TRUE(raise(byAmount));
    EXPECT_EQ(raised[0].issue, Augmentation::HorsBornes);
    EXPECT_EQ(raised[1].nouveau, 2050);
    EXPECT_TRUE(snapshot() == before);
}

TEST_F(StaffChanges, ARaiseKeepsTheOldSalaryInTheHistoryAndSkipsWhoIsHeldElsewhere)
{
    ASSERT_TRUE(raise(tenPercent, forReal));
    ASSERT_TRUE(raise(tenPercent));
    EXPECT_EQ(raised[1].avantLaPremiere, 2000) << "hired this month";
    salaryIs(1234.56)("0001");
    salaryIs(2000)("0002");
    runMonths(1);
    calculateAll();
    const ChildProcess other = holdElsewhere("0001");
    ASSERT_TRUE(raise(tenPercent, forReal));
    EXPECT_EQ(raised[0].issue, Augmentation::Verrouille);
    EXPECT_EQ(salaryOf("0001"), 1234.56);
    EXPECT_EQ(salaryOf("0002"), 2200);
    EXPECT_EQ(stateOf("0002"), EtatPaie::Calcule);

    ValeursSalaire january;
    HST_RestaureALaDate(owner(), fiche(), JourDepuisDate(15, 1, 2026), EnsembleHistoriques().set(),
                        &january);
    EXPECT_EQ(january.SalaireBase.value(), 2000);
    EXPECT_EQ(january.HoraireBase.code(), Operand::ofCode(u"HORAISOC").code());

    // Whom another run would raise again is known, until the first is taken back.
    ASSERT_TRUE(raise(tenPercent));
    EXPECT_EQ(raised[0].avantLaPremiere, std::nullopt);
    EXPECT_EQ(raised[1].avantLaPremiere, 2000);
    RegleAugmentation takenBack;
    takenBack.tranches[0].montant = Operand::ofValue(-200);
    ASSERT_TRUE(raise(takenBack, forReal));
    EXPECT_EQ(raised[1].avantLaPremiere, std::nullopt);
    ASSERT_TRUE(raise(tenPercent));
    EXPECT_EQ(raised[1].avantLaPremiere, std::nullopt);

    // So is whoever was raised by a road that keeps no history.
    for (const F_CUMSAL& cumul : all<F_CUMSAL>()) {
        if (cumul.VB_Numero != Cumul::SalaireMensuel || cumul.VB_.ElementCum.value() != 2000)
            continue;
        const auto cumuls = openFile<F_CUMSAL>();
        ASSERT_TRUE(hasRecord(readRecord(cumuls, cumul.NoEnreg)));
        cumuls->VB_.ElementCum.setValue(2100);
        ASSERT_TRUE(written(SMODIFIER(cumuls)));
    }
    ASSERT_TRUE(raise(tenPercent));
    EXPECT_EQ(raised[1].avantLaPremiere, 2000);

    // More hours at the same price are no raise.
    hoursAre(160, 2109.84)("0002");
    ASSERT_TRUE(raise(tenPercent));
    EXPECT_EQ(raised[1].avantLaPremiere, std::nullopt);
}

TEST_F(StaffChanges, ARaiseKilledAtAnyWriteRaisesNobodyTwice)
{
    const QByteArray before = snapshot();
    EXPECT_GT(killAtEachWrite([&] { return raise(tenPercent, forReal); },
                              [&] { EXPECT_TRUE(snapshot() == before); }),
              4);
    EXPECT_EQ(salaryOf("0001"), 1359);
    EXPECT_EQ(salaryOf("0002"), 2200);
}

TEST_F(StaffChanges, ADeparturePutOffTakesItsIndemnitiesAlong)
{
    const auto leaves = [this](DayNumber date) {
        demande.valeurs.FP_Societe_.DateDepart = date;
        modify({Modification::DateDepart});
    };
    leaves(JourDepuisDate(31, 1, 2026));
    for (const int indemnity : {530, 538, 8050})
        enter(indemnity, Element::MontantSalarial, 1000);
    enter(310, Element::MontantSalarial, 70);
    save();
    leaves(JourDepuisDate(30, 1, 2026)); // still with this payslip
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(538), 1000);
    save();

    leaves(JourDepuisDate(28, 2, 2026));
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
    ASSERT_TRUE(calculate());
    for (const int indemnity : {530, 538, 8050})
        EXPECT_EQ(value(indemnity), 0) << indemnity;
    EXPECT_EQ(value(310), 70);
}

TEST_F(StaffChanges, AGlobalChangeFollowsTheRuleOfEachItem)
{
    using namespace Modification;
    const QByteArray before = snapshot();
    demande.valeurs.FP_Societe_.DateDepart = JourDepuisDate(20, 1, 2026);
    demande.cloreLesAutresDates = demande.recalculerAnciennete = true;
    EXPECT_EQ(modify({DateDepart}, {}), QStringList{">20/01/2026"});
    EXPECT_TRUE(snapshot() == before);

    modify({DateDepart});
    EXPECT_EQ(fiche().FP_Etab_.DateDeSortie, JourDepuisDate(20, 1, 2026));
    EXPECT_EQ(files().add<F_SAL>()->SA_DateDePaie, JourDepuisDate(20, 1, 2026));

    demande.valeurs.FP_Societe_.DateDepart = JourDepuisDate(20, 1, 2025);
    demande.valeurs.FP_Etab_.Code = "NUL";
    const QString code = fiche().FP_Etab_.Code.text().trimmed();
    EXPECT_EQ(modify({DateDepart, Etablissement}),
              (QStringList{"20/01/2026>20/01/2026", code + '>' + code}));

    fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 1, 2020);
    ASSERT_TRUE(saveSalarie(files()));
    demande.valeurs.FP_Etab_.DateDEntree = JourDepuisDate(1, 3, 2024);
    modify({DateEntree});
    EXPECT_EQ(fiche().FP_Conges_.AncienneteEtab, 22);
}

TEST_F(StaffChanges, ANewContractWithoutAnEndDropsTheEndOfTheFormerOne)
{
    using namespace Modification;
    const auto contract = [this] {
        const auto& contrat = fiche().FP_Contrat_;
        return std::pair(contrat.DateDebutt.get(), contrat.DateFint.get());
    };
    const auto january = std::pair(JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026));
    select("0001");
    fiche().FP_Societe_.DateDEmbauche = january.first;
    fiche().FP_Contrat_.DateDebutt = january.first;
    fiche().FP_Contrat_.DateFint = january.second;
    ASSERT_TRUE(saveSalarie(files()));

    // A start that is refused leaves the end as it was.
    demande.valeurs.FP_Contrat_.DateDebutt = JourDepuisDate(1, 12, 2025);
    modify({DebutContrat, FinContrat});
    EXPECT_EQ(contract(), january);

    const DayNumber february = JourDepuisDate(1, 2, 2026);
    demande.valeurs.FP_Contrat_.DateDebutt = february;
    modify({DebutContrat, FinContrat});
    EXPECT_EQ(contract(), std::pair(february, DayNumber(0)));

    // Without its end, the new one has not that of the former.
    fiche().FP_Contrat_.DateDebutt = january.first;
    fiche().FP_Contrat_.DateFint = january.second;
    ASSERT_TRUE(saveSalarie(files()));
    EXPECT_THAT(modify({DebutContrat}), testing::Contains("31/01/2026>"));
    EXPECT_EQ(contract(), std::pair(february, DayNumber(0)));
}

// One without a PCS code leaves him none of another job's, and his own comes back.
TEST_F(StaffChanges, APcsCodeGoesWithTheJobThatGaveIt)
{
    for (const auto& [emploi, pcs] : {std::pair("COMPTABLE", "543b"), {"ARTISTE", ""}}) {
        create<F_TAB>([&](F_TAB& table) {
            TABLE_PrepareCle(table, TypeTable::EmploiInsee, emploi);
            table.TA_CodeEmploiInsee = pcs;
        });
    }
    F_RENSSAL lue;
    lue.FP_CodeEmploi = "ARTISTE";
    lue.FP_DAS_.CodeINSEE = "354a";
    F_RENSSAL fiche = lue;
    const auto pcsOf = [&](const F_RENSSAL& avant, const char* emploi) {
        takeEmploi(fiche, avant, emploi);
        return fiche.FP_DAS_.CodeINSEE.text();
    };
    EXPECT_EQ(pcsOf(lue, "COMPTABLE"), "543b");
    EXPECT_EQ(pcsOf(lue, "ARTISTE"), "354a");
    EXPECT_EQ(pcsOf(lue, "COMPTABLE"), "543b");
    EXPECT_EQ(pcsOf(F_RENSSAL(fiche), "ARTISTE"), "");
    fiche.FP_DAS_.CodeINSEE = "354b";
    EXPECT_EQ(pcsOf(F_RENSSAL(fiche), ""), "354b");
}

TEST_F(StaffChanges, AChangeOfCategoryBringsItsStatusesAndTheModelThatWasChosen)
{
    const auto categories = files().add<F_ORG>();
    *categories = {};
    categories->OR_Type = 3;
    categories->OR_Code = "CAD";
    setTypeDeCategorie(*categories, TypeCategorie::AutreCadre);
    ASSERT_TRUE(written(SCREER(categories)));
    constexpr int absences = 400; // taken off his payslip: it stays so
    const auto plan = donneesDePaie(owner());
    const auto rubrique = [&plan](int code) { return *plan->rubrique(code); };
    const auto active = [&](int code) {
        return LigneBulletin(Get_PBulletinSalarie(files()), rubrique(code)).estActive();
    };
    select("0001");
    desactiveRubrique(Get_PBulletinSalarie(files()), rubrique(absences));
    ASSERT_TRUE(saveSalarie(files()));

    demande.valeurs.FP_Affectation_.Categorie = "CAD";
    demande.modele = ModeleCadre;
    EXPECT_THAT(modify({Modification::Categorie}), testing::Contains("Non-cadre>Cadre"));
    EXPECT_EQ(fiche().FP_InfosDADSU_.StatutProf, "13");
    EXPECT_EQ(files().add<F_SAL>()->SA_Bulletin, ModeleCadre);
    constexpr int apec = 5400;
    EXPECT_TRUE(active(apec));
    EXPECT_FALSE(active(absences));

    // Statuses that were then typed are no business of the next run.
    fiche().FP_InfosDADSU_.StatutProf = "12";
    ASSERT_TRUE(saveSalarie(files()));
    modify({Modification::Categorie});
    EXPECT_EQ(fiche().FP_InfosDADSU_.StatutProf, "12");
}

TEST_F(StaffChanges, AttachmentsOfOneNumberAreToldApartByTheirFund)
{
    using namespace Modification;
    const auto funds = openFile<F_KES>();
    const auto attachments = openFile<F_RATTACHEMENTCAISSE>();
    QStringList lines;
    for (const char* name : {"Santé", "Décès"}) {
        funds->KE_Code = funds->KE_Code + 900;
        funds->KE_Intitule1 = name;
        ASSERT_TRUE(written(SCREER(funds)));
        *attachments = {};
        RattachementCaisse_PoseCle(*attachments, funds->KE_Code, "P1");
        ASSERT_TRUE(written(SCREER(attachments)));
        demande.valeurs.FP_IdRattachementCaisse[0] = attachments->IdRattachementCaisse;
        lines << modify({PremierRattachement});
    }
    EXPECT_EQ(lines, (QStringList{">Santé P1", "Santé P1>Décès P1"}));
}

// The annual declaration is told of them, as when each record is changed by hand.
TEST_F(StaffChanges, AGlobalChangeHasItsReason)
{
    using namespace Modification;
    const DayNumber start = JourDepuisDate(1, 1, 2026);
    select("0001");
    fiche().FP_Salaire_.DateDeCloture = JourDepuisDate(31, 12, 2025);
    fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 1, 2020);
    ASSERT_TRUE(saveSalarie(files()));
    const Byte own = fiche().FP_InfosDADSU_.StatutCategoriel;
    demande.valeurs.FP_InfosDADSU_.StatutCategoriel = own + 1;
    demande.valeurs.FP_Societe_.DateDepart = JourDepuisDate(20, 1, 2026);
    demande.valeurs.FP_Societe_.MotifDepart = "DEM";
    const auto reasons = [this] {
        std::vector<std::tuple<QString, DayNumber, int>> result;
        for (const F_HST_CHANGEMENT& each : all<F_HST_CHANGEMENT>()) {
            for (const QString& code :
                 {each.ACH_CodeMotifDADSU.text(), each.ACH_CodeMotifDADSU2.text()}) {
                if (each.SA_Matricule == "0001" && !code.isEmpty())
                    result.emplace_back(code, each.ACH_Date, each.ACH_Activite);
            }
        }
        return result;
    };
    modify({StatutCategoriel});
    EXPECT_EQ(reasons(), (decltype(reasons()){{"001", start, 2}, {"902", start, 2}}));
    demande.valeurs.FP_InfosDADSU_.StatutCategoriel = own;
    modify({StatutCategoriel});
    modify({DateDepart, MotifDepart});
    EXPECT_EQ(reasons(),
              (decltype(reasons()){{"001", start, 2}, {"010", JourDepuisDate(20, 1, 2026), 1}}));
}

TEST_F(StaffChanges, ProvidentContractsAndPayStatesChangeInBulk)
{
    using namespace Modification;
    demande.contrat.CP_Code = "PREV";
    modify({Prevoyance});
    modify({Prevoyance});
    EXPECT_EQ(all<F_PREVOYANCESALARIE>().size(), 1u);
    demande.action = ActionPrevoyance::Supprimer;
    modify({Prevoyance});
    EXPECT_TRUE(all<F_PREVOYANCESALARIE>().empty());
    EXPECT_EQ(all<F_HST_PREVOYANCE>().size(), 1u);

    calculateAndPrint();
    demande.reviserEtatDePaie = false;
    modify({DecalculeCalcules});
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACloturer);
    EXPECT_EQ(modify({DecalculeCalcules, DecalculeEdites}).size(), 1);
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
}

// What is recorded counts at once: the payslips until then would pay it already.
TEST_F(StaffChanges, ARaiseThatIsToComeIsRefusedUntilItsMonthAndAnotherChangeIsAskedAbout)
{
    const DayNumber lastOfFebruary = JourDepuisDate(28, 2, 2026);
    runMonths(1);
    select("0001");
    SaisieSalarie saisie(owner());
    ASSERT_TRUE(saisie.load());
    saisie.fiche.FP_.Nation = 5;
    ASSERT_FALSE(saisie.prepare(true));
    ASSERT_TRUE(saisie.situation());
    user.answers = {Reponse::Oui};
    EXPECT_TRUE(saisie.situation()->acceptDateEffet(lastOfFebruary));
    EXPECT_EQ(user.messages.size(), 1u);
    saisie.cancel();

    saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1500, Operand::Entered);
    ASSERT_FALSE(saisie.prepare(true));
    ASSERT_TRUE(saisie.situation());
    EXPECT_FALSE(saisie.situation()->acceptDateEffet(lastOfFebruary));
    EXPECT_THAT(user.messages.back().text().toStdString(), testing::HasSubstr("28/02/2026"));
    EXPECT_TRUE(saisie.situation()->acceptDateEffet(JourDepuisDate(27, 2, 2026)));
    EXPECT_EQ(user.messages.size(), 2u);
}

TEST_F(StaffChanges, WhoeverHasAPrintedPayslipStaysInThePayRunUnlessTheUserSaysOtherwise)
{
    calculateAndPrint();
    demande.valeurs.FP_Etab_.MiseEnSommeil = 1;
    modify({Modification::MiseEnSommeil});
    EXPECT_FALSE(fiche().FP_Etab_.MiseEnSommeil);

    SaisieSalarie saisie(owner());
    ASSERT_TRUE(saisie.load());
    saisie.changeDepart(JourDepuisDate(31, 1, 2026));
    EXPECT_TRUE(saisie.check().empty());
    saisie.fiche.FP_Etab_.MiseEnSommeil = 1;
    const std::vector<RefusSalarie> refus = saisie.check();
    ASSERT_EQ(refus.size(), 1u);
    user.answers = {Reponse::Oui};
    EXPECT_TRUE(refus[0].isOverruled());
}

// The page says where he was paid, and the closing would say otherwise.
TEST_F(StaffChanges, APrintedPayslipOfAFormerEstablishmentIsNamed)
{
    create<F_ETA>([](F_ETA& site) { site.ET_Code = "   2"; });
    demande.valeurs.FP_Etab_.Code = "   2";
    demande.choix.set(Modification::Etablissement);
    calculateAndPrint({"0001"});
    ModificationGlobale lot(owner(), demande, forReal);
    for (const auto& [matricule, printed] : {std::pair("0001", true), {"0002", false}}) {
        select(matricule);
        EXPECT_EQ(lot.modify().editeAilleurs, printed) << matricule;
    }
}

TEST_F(StaffChanges, WhatKeepsTheHoursOfAFormerPlanningIsNamed)
{
    const int salarie = select("0001");
    create<F_EVTPOS>([=](F_EVTPOS& jour) {
        jour.SA_No_Salarie = salarie;
        jour.PO_Code = "1000";
        jour.PO_Debut = jour.PO_Fin = JourDepuisDate(12, 1, 2026);
        jour.PO_FlagsControl.set(EtatEvenement::DeLaGrille);
    });
    demande.valeurs.FP_GHR_CodePAM = "0001";
    hirePaid("0003", 2000);
    const SemaineCalendrier typed{.debut = JourDepuisDate(12, 1, 2026),
                                  .fin = JourDepuisDate(18, 1, 2026),
                                  .modele = 7,
                                  .saisie = true};
    ASSERT_TRUE(GHR_EnregistreCalendrier(
        openFile<F_GHRCAL>(), {.type = TypeCalendrier::PlanningSalarie, .salarie = select("0003")},
        {&typed, 1}));
    demande.choix.set(Modification::Planning);
    ModificationGlobale lot(owner(), demande, forReal);
    for (const auto& [matricule, kept] : {std::pair("0001", "Son planning est déjà généré"),
                                          {"0002", ""},
                                          {"0003", "du 12/01/2026 au 18/01/2026"}}) {
        select(matricule);
        const QString named = lot.modify().ancienPlanning.join(' ');
        EXPECT_TRUE(named.contains(kept) && named.isEmpty() == QString(kept).isEmpty())
            << matricule << named.toStdString();
    }
}

// Until a month is paid, another planning puts the first one right.
TEST_F(StaffChanges, AnotherPlanningLeavesHisPaidDaysAsTheyWere)
{
    for (const int modele : {2, 3, 4, 5}) {
        if (modele == 4)
            runMonths(1);
        const QString code = QString("000%1").arg(modele);
        create<F_GHRTAB>([&](F_GHRTAB& planning) {
            PrepareCleTableEvenement(planning, TableTemps::Plannings, code);
            planning.GT_ModeleHebdoDefaut = Byte(modele);
        });
        demande.valeurs.FP_GHR_CodePAM = code;
        modify({Modification::Planning});
    }
    ContexteEvaluation evaluation(owner());
    EXPECT_EQ(modeleDuJour(evaluation, JourDepuisDate(14, 1, 2026)), 3);
    EXPECT_EQ(modeleDuJour(evaluation, JourDepuisDate(31, 1, 2026)), 3); // a Saturday
    EXPECT_EQ(modeleDuJour(evaluation, JourDepuisDate(1, 2, 2026)), 5);
}

TEST_F(StaffChanges, ArrearsOfACompanyWithoutAnItemForLeaveHaveNoTenthToFind)
{
    const auto items = openFile<F_RUB>();
    for (const int code : {Rubrique::CongesPris, Rubrique::CongesAuDepart}) {
        PrepareCleRubrique(*items, code);
        ASSERT_TRUE(found(SCHERCHER(items, 2)) && written(SDETRUIRE(items)));
    }
    select("0001");
    ContexteEvaluation contexte(owner());
    EXPECT_EQ(dixiemeRetrouve(contexte, {}, {.pris = 100}), std::nullopt);
}

} // namespace
} // namespace ravo::test
