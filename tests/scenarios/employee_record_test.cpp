// The employee record, as the administrator of the sample company uses it in February 2026.
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/F_CONTACT.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_HST_ADRESSE.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_NATIONALITE.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_POSTE.h"
#include "core/datamodel/records/F_RATTACHEMENTCAISSE.h"
#include "core/datamodel/tables/bank_accounts.h"
#include "core/maintenance/sample/sample_company.h"
#include "core/runtime/interaction.h"
#include "core/session/company_processings.h"
#include "core/session/processings.h"
#include "core/session/rights.h"
#include "employee_fixture.h"
#include "features/employees/record/employee_record.h"
#include "support/core/child_process.h"
#include "support/database/write_faults.h"

#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/lookups.h"
#include "core/forms/input_masks.h"
#include "core/runtime/standard_messages.h"
#include "features/company/tables/code_table_screens.h"
#include "toolkit/windows/layout/pages.h"

#include <QImage>
#include <QLineEdit>
#include <QTabBar>
#include <QTreeWidget>

using namespace testing;

namespace ravo::test {
namespace {

class EmployeeRecord : public EmployeeScenario {
protected:
    EmployeeRecord() { forgetSubFilesAndHistories(); }

    void hire() { user.command("Nouveau salarié"); }
    // By keyboard alone.
    void nextPage(int count = 1)
    {
        while (count-- > 0)
            user.press(Qt::Key_PageDown, Qt::ControlModifier);
    }
    void typeIn(const QString& label, const QString& text)
    {
        for (int tabs = 0; tabs < 40 && user.focusedLabel() != label; ++tabs)
            user.press(Qt::Key_Tab);
        ASSERT_EQ(user.focusedLabel(), label);
        user.type(text);
        user.press(Qt::Key_Return);
    }
    void save() { user.command("Enregistrer"); }
    void abandon()
    {
        user.command("Fermer");
        user.click("Ne pas enregistrer");
    }
    bool recordIsOpen() const { return user.screenNumber() / 100 == PremierEcranDePage / 100; }
    static void numberByHand()
    {
        SocieteCourante->DonnePAI().FixeNumAutoSal(0);
        ASSERT_TRUE(SocieteCourante->DonnePAI().Sauve());
    }
    // A larger count opens the list of the children.
    void countChildren(const QString& count)
    {
        user.fill("Enfants décrits", count);
        user.command("Fermer");
    }

    const QString last_ = all<F_SAL>().back().SA_Matricule;
    const QString next = QString::number(last_.toInt() + 1).rightJustified(4, u'0');
    const QString afterNext = QString::number(last_.toInt() + 2).rightJustified(4, u'0');
};

TEST_F(EmployeeRecord, AHireByKeyboardIsPaidAndSoIsHisCopy)
{
    hire();
    EXPECT_EQ(user.text("Matricule"), next);
    EXPECT_THAT(labels(), Says("À renseigner : date d'embauche, bulletin modèle"));
    typeIn("Nom", "Rous");
    typeIn("Prénom", "Paul");
    nextPage(6);
    EXPECT_EQ(user.text("Titulaire"), "M. ROUS Paul");
    for (int page = 0; page < 6; ++page)
        user.press(Qt::Key_PageUp, Qt::ControlModifier);
    typeIn("Nom", "Roux");
    EXPECT_THAT(user.screen().title(), Says("ROUX Paul"));
    typeIn("Né(e) le", "05/07/1962");
    EXPECT_EQ(user.text("N° de sécurité sociale"), "16207");
    nextPage(2);
    typeIn("Date d'embauche", "01/02/2026");
    EXPECT_EQ(user.text("Type d'entrée"), "EM");
    user.fill("Entrée le", "");
    EXPECT_EQ(user.text("Type d'entrée"), "");
    user.fill("Entrée le", "01/02/2026");
    EXPECT_EQ(user.text("Type d'entrée"), "EM");
    nextPage(3);
    typeIn("Bulletin modèle", "1");
    typeIn("Salaire mensuel", "2500");
    EXPECT_EQ(user.text("Horaire mensuel"), "151,67"); // that of the company
    EXPECT_THAT(labels(), Not(Says("À renseigner")));
    save();
    ASSERT_FALSE(recordIsOpen());

    OnFile roux(next);
    ASSERT_TRUE(roux.exists);
    EXPECT_EQ(roux.salarie->SA_Nom, "ROUX");
    EXPECT_EQ(roux.salarie->ZR_SA_FlagInfosGenerales, 0);
    EXPECT_EQ(roux.salarie->SA_Etat_Paie, EtatPaie::ACalculer);
    EXPECT_EQ(roux.fiche->FP_Naissance_.Date, JourDepuisDate(5, 7, 1962));
    EXPECT_EQ(roux.fiche->FP_Salaire_.FinPeriodePaie, JourDepuisDate(28, 2, 2026));
    EXPECT_EQ(roux.fiche->FP_Banque._LibelleCompte_1, "M. ROUX Paul");
    EXPECT_EQ(roux.brutCalcule(), 2500);

    open(next, {.mode = ModeFiche::Copy});
    EXPECT_EQ(user.text("Matricule"), afterNext);
    EXPECT_EQ(user.text("Nom"), "");
    user.fill("Nom", "Petit");
    page(PageSalarie::EntreeSortie);
    user.fill("Date d'embauche", "01/02/2026");
    save();
    EXPECT_EQ(OnFile(afterNext).brutCalcule(), 2500);
    EXPECT_EQ(OnFile(next).salarie->SA_Nom, "ROUX");
}

TEST_F(EmployeeRecord, WhoBeganWithHisNameAloneIsToldWhatHeLacksOnceHeIsHired)
{
    hire();
    user.fill("Nom", "Roux");
    save();
    ASSERT_FALSE(recordIsOpen());
    open(PageSalarie::EntreeSortie, next);
    user.fill("Date d'embauche", "01/02/2026");
    save();
    EXPECT_THAT(user.boxText(), AllOf(Says("Emploi occupé"), Says("N° de sécurité sociale")));
    user.press(Qt::Key_Return);
    ASSERT_TRUE(recordIsOpen());
    page(PageSalarie::EtatCivil);
    user.fill("Prénom", "Paul");
    save();
    EXPECT_FALSE(recordIsOpen());
    EXPECT_EQ(OnFile(next).salarie->SA_Prenom, "Paul");
}

TEST_F(EmployeeRecord, AHireReopensIdenticalOnEveryPage)
{
    // What the save itself fills in: his pay period, and a nationality that nobody typed.
    const auto setBySaving = [](const DescripteurChamp& champ) {
        return champ.NomDonnee == "nationalite" ||
               (champ.CodeFile == 85 &&
                (champ.CodeChamp == 7 || champ.CodeChamp == 8 || champ.CodeChamp == 17));
    };
    const auto onEveryPage = [this](const std::function<void(TEditChamps&)>& visit) {
        for (int numero = PageSalarie::EtatCivil; numero <= PageSalarie::Temps; ++numero) {
            if (!pagePresente(commandeDePage(numero)))
                continue;
            page(numero);
            TCustomOngletFP* tabs = user.screen().onglets();
            for (int tab = 0; tab < (tabs ? tabs->NombreOnglets() : 1); ++tab) {
                if (tabs)
                    user.click(tabs->bar().tabText(tab));
                for (TEditChamps* field : user.screen().fields())
                    visit(*field);
            }
        }
    };
    const auto everythingShown = [&] {
        QStringList shown;
        onEveryPage([&](TEditChamps& field) {
            const DescripteurChamp& champ = field.descripteur();
            if (const auto* edit = field.findChild<QLineEdit*>();
                edit && !setBySaving(champ) && champ.TypeChamp != FieldKind::List)
                shown << field.item().text + '=' + edit->text();
            else if (champ.TypeChamp == FieldKind::Enumeration ||
                     champ.TypeChamp == FieldKind::Boolean)
                shown << field.item().text + '=' + QString::number(field.donnee().integer());
        });
        return shown;
    };

    hire();
    user.fill("Nom", "Roux");
    user.fill("Né(e) le", "05/07/1962");
    page(PageSalarie::EntreeSortie);
    user.fill("Date d'embauche", "12/06/1978");
    page(PageSalarie::Contrat);
    user.fill("Nature", "CDD");
    page(PageSalarie::Salaire);
    user.fill("Bulletin modèle", "1");
    user.fill("Salaire mensuel", "2500");
    // A different figure in every field that has no rule of its own.
    int typed = 0;
    onEveryPage([&](TEditChamps& field) {
        const DescripteurChamp& champ = field.descripteur();
        if (user.screen().handlers().hasField(champ) || champ.TypeChamp == FieldKind::List ||
            !field.editable() || !field.findChild<QLineEdit*>() || !champ.has(FieldFlag::Input) ||
            field.item().text == "SIRET du lieu")
            return;
        user.click(*field.editor());
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.type(champ.TypeChamp == FieldKind::Date ? QString("01/01/20%1").arg(10 + typed % 15)
                                                     : QString::number(1 + typed % 9));
        user.press(Qt::Key_Tab);
        ++typed;
    });
    EXPECT_GT(typed, 80);
    page(PageSalarie::Coordonnees);
    user.fill("Code postal", "49000"); // with as many digits as it has in France
    page(PageSalarie::ZonesLibres);
    user.fill("Mémo", "À rappeler avant le 10");
    const QStringList before = everythingShown();
    save();
    ASSERT_FALSE(recordIsOpen()) << user.boxText().toStdString();

    open(next);
    const QStringList after = everythingShown();
    ASSERT_EQ(after.size(), before.size());
    for (int rank = 0; rank < after.size(); ++rank) {
        if (!after[rank].startsWith("Numéro interne")) { // given by the save
            EXPECT_EQ(after[rank], before[rank]);
        }
    }
    EXPECT_EQ(std::ranges::count(all<F_SAL>(), ShortString<254>("À rappeler avant le 10"),
                                 &F_SAL::SA_Memo),
              1);
}

TEST_F(EmployeeRecord, APostAndASuperiorAreCheckedAndHisContactFollowsHisName)
{
    open(PageSalarie::Poste, "0006");
    F_POSTE poste;
    PrepareClePoste(poste, 1, QString("POSEUR"));
    poste.PCC_Service = "POSE";
    store(poste);
    F_CONTACT contact;
    contact.SA_Matricule = "0006";
    store(contact);

    page(PageSalarie::Hierarchie);
    user.fill("Supérieur hiérarchique", "0006");
    expectMessage(918);
    user.fill("Supérieur hiérarchique", "0999");
    expectMessage(102);
    user.fill("Supérieur hiérarchique", "0007");
    page(PageSalarie::Poste);
    user.fill("Poste", "CHEF");
    expectMessage(102);
    user.fill("Poste", "poseur");
    user.click("Oui");
    EXPECT_EQ(user.text("Poste"), "POSEUR"); // as the post itself has it
    EXPECT_EQ(user.text("Service"), "POSE");
    page(PageSalarie::EtatCivil);
    user.fill("Nom", "Lenoir");
    save();
    user.click("Valider");
    EXPECT_EQ(all<F_CONTACT>().at(0).CNT_Nom, "LENOIR");

    open(PageSalarie::Hierarchie, "0007");
    user.fill("Supérieur hiérarchique", "0006");
    save();
    expectMessage(469);
}

TEST_F(EmployeeRecord, GoingThroughEveryPageChangesNothing)
{
    open("0001");
    const F_RENSSAL before = *OnFile("0001").fiche;
    for (int numero = 0; numero <= PageSalarie::Temps; ++numero) {
        if (!pagePresente(commandeDePage(numero)))
            continue;
        page(numero);
        for (int tabs = 0; tabs < 35; ++tabs)
            user.press(Qt::Key_Tab);
        ASSERT_EQ(user.screenNumber(), PremierEcranDePage + numero) << user.boxText().toStdString();
    }
    user.command("Fermer");
    EXPECT_FALSE(recordIsOpen());
    EXPECT_NE(user.screenNumber(), Boite::Enregistrer);
    EXPECT_EQ(*OnFile("0001").fiche, before);
}

TEST_F(EmployeeRecord, WhatIsWrongIsRefusedAndTheRestIsKept)
{
    numberByHand();
    hire();
    page(PageSalarie::Contrat);
    expectMessage(100);
    user.fill("Matricule", "0001");
    expectMessage(1);
    user.fill("Matricule", "0500");
    page(PageSalarie::Contrat);
    user.fill("Numéro", "C-1");
    save();
    expectMessage(919);
    EXPECT_EQ(user.focusedLabel(), "Nom");
    user.fill("Nom", "Garnier");
    user.fill("Enfants décrits", "11");
    expectMessage(916);
    user.fill("Confidentialité", "16");
    expectMessage(916);

    page(PageSalarie::EntreeSortie);
    user.fill("Date d'embauche", "12/06/1978");
    EXPECT_EQ(user.text("Mois/Société"), "572,00");
    user.fill("Sortie le", "11/06/1978");
    expectMessage(913);
    user.fill("Établissement", " ");

    page(PageSalarie::Banque);
    user.choose("Format", "IBAN");
    user.fill("IBAN", "FR77 3000 6000 0112 3456 7890 189");
    save();
    expectMessage(910);
    user.fill("Établissement", "1");
    save();
    expectMessage(460);
    EXPECT_EQ(user.text("IBAN"), "FR77 3000 6000 0112 3456 7890 189");
    user.fill("IBAN", "fr7630006000011234567890189");
    user.fill("BIC", "AGRIFRPP");
    save();

    OnFile garnier("0500");
    ASSERT_TRUE(garnier.exists);
    EXPECT_EQ(garnier.salarie->SA_Nom, "GARNIER");
    EXPECT_EQ(garnier.fiche->FP_Societe_.DateDEmbauche, JourDepuisDate(12, 6, 1978));
    EXPECT_EQ(garnier.fiche->FP_Salaire_.DebutPeriodePaie, JourDepuisDate(1, 2, 2026));
    EXPECT_EQ(garnier.fiche->FP_Banque_.Sal_[0].Code_Banque, "FR763000600001123");
}

// The mouse goes from the account number to the holder, past the key.
TEST_F(EmployeeRecord, AWrongRibKeyIsNotSaved)
{
    open("0011");
    page(PageSalarie::Banque);
    user.click("Compte");
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.type("01244510746");
    user.click("Titulaire");
    save();
    user.click("Non");
    EXPECT_EQ(user.focusedLabel(), "Clé RIB");
    save();
    user.click("Oui");
    const OnFile kowalski("0011");
    EXPECT_EQ(kowalski.fiche->FP_Banque._CFONB_[0].NumeroCompte, "01244510746");
    EXPECT_TRUE(CleRibValide(kowalski.fiche->FP_Banque._CFONB_[0]));
}

// A transfer reads the IBAN or the RIB, and a BIC that is his new bank's.
TEST_F(EmployeeRecord, ACorrectedIbanLeavesNothingOfTheFormerBank)
{
    open("0001");
    page(PageSalarie::Banque);
    user.choose("Format", "IBAN");
    user.fill("IBAN", "FR7630006000011234567890189");
    save();
    EXPECT_THAT(user.boxText().toStdString(), testing::HasSubstr("garde le BIC CRDRFRPP"));
    user.click("Non");
    EXPECT_EQ(user.focusedLabel(), "BIC");
    user.fill("BIC", "AGRIFRPP");
    save();
    const OnFile aubry("0001");
    EXPECT_EQ(aubry.fiche->FP_Banque_.Sal_[0].Bic, "AGRIFRPP");
    EXPECT_EQ(aubry.fiche->FP_Banque._CFONB_[0].CodeBanque, "30006");
    EXPECT_EQ(aubry.fiche->FP_Banque._CFONB_[0].NumeroCompte, "12345678901");
}

// Closing goes on past a refused value, which the save would lack.
TEST_F(EmployeeRecord, ClosingSavesNothingWithoutTheValueThatWasRefused)
{
    open("0002");
    user.fill("Prénom", "Jeanne");
    page(PageSalarie::EntreeSortie);
    user.click("Date de départ");
    user.type("31062026");
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("a été refusée"));
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.focusedLabel(), "Date de départ");
    EXPECT_EQ(OnFile("0002").fiche->FP_Identite_.Prenom, "Karim");
}

TEST_F(EmployeeRecord, AModelChosenLastFillsOnlyWhatWasNotTyped)
{
    const auto start = [this] {
        hire();
        user.fill("Nom", "Roux");
        page(PageSalarie::EntreeSortie);
        user.fill("Date d'embauche", "01/02/2026");
        page(PageSalarie::Poste);
        user.fill("Emploi occupé", "Monteur");
        page(PageSalarie::Salaire);
    };
    start();
    user.choose("Type de salaire", "Horaire");
    user.fill("Salaire horaire", "15");
    user.fill("Horaire mensuel", "100");
    user.fill("Bulletin modèle", "1");
    save();
    EXPECT_THAT(user.boxText(), Says("une adresse (page Coordonnées)")); // still to type
    user.press(Qt::Key_Return);
    user.fill("Prénom", "Jeanne"); // he is saved, and stays open for it
    save();
    OnFile roux(next);
    EXPECT_EQ(roux.fiche->FP_Identite_.Prenom.text(), "Jeanne");
    EXPECT_EQ(roux.cumul(Cumul::SalaireHoraire).VB_.ElementCum.value(), 15);
    EXPECT_EQ(roux.cumul(Cumul::HoraireContrat).VB_.ElementCum.value(), 100);
    EXPECT_NEAR(roux.brutCalcule(), 1500, 0.005);

    start();
    user.fill("Bulletin modèle", "1");
    EXPECT_EQ(user.text("Horaire mensuel"), "151,67");
    user.fill("Horaire hebdomadaire", "24");
    EXPECT_EQ(user.text("Horaire mensuel"), "104");
    EXPECT_EQ(user.text("Exercice du travail"), "02 - Temps partiel");
    user.fill("Horaire mensuel", "110");
    user.fill("Horaire hebdomadaire", "25");
    EXPECT_EQ(user.text("Horaire mensuel"), "110");
}

// Left on the model of the others, he would lack the contributions of his new category.
TEST_F(EmployeeRecord, APromotionGivesHisStatusesAndOffersTheModelOfHisCategory)
{
    open(PageSalarie::Poste, "0006");
    user.fill("Catégorie", "10");
    EXPECT_THAT(user.boxText(), Says("Cadre"));
    user.click("Oui");
    EXPECT_EQ(user.text("Statut professionnel"), "13");
    user.fill("Catégorie", "40"); // a typing error
    user.click("Oui");
    EXPECT_EQ(user.text("Statut professionnel"),
              OnFile("0006").fiche->FP_InfosDADSU_.StatutProf.text());
    user.fill("Catégorie", "10");
    user.click("Oui");
    page(PageSalarie::Salaire);
    EXPECT_EQ(user.text("Bulletin modèle"), "2");
    user.choose("Exercice du travail", "02 - Temps partiel");
    save();
    user.click("Valider");
    const OnFile promu("0006");
    EXPECT_EQ(promu.fiche->FP_Salaire_.BulletinModele, 2);
    EXPECT_EQ(promu.fiche->FP_CategorielConvention, TypeCategorie::AutreCadre);
    EXPECT_EQ(promu.fiche->FP_DAS_.Cipdz, 2);
}

// What the end of his former contract gives right to would be lost.
TEST_F(EmployeeRecord, WhoComesBackIsFirstPaidHisFormerContract)
{
    open(PageSalarie::EntreeSortie);
    const QString hired = user.text("Date d'embauche");

    // Of the closed month, whose payslip did not know.
    user.fill("Date de départ", "31/01/2026");
    user.click("Oui");
    user.click("Non");
    user.fill("Date d'embauche", "10/02/2026");
    EXPECT_THAT(user.boxText(), Says("33,00 jours de congés de son ancien contrat"));
    user.click("Non");
    EXPECT_EQ(user.text("Date d'embauche"), hired);

    // Of the open month.
    user.fill("Date de départ", "06/02/2026");
    user.fill("Date d'embauche", "16/02/2026");
    expectMessage(5208);
    EXPECT_EQ(user.text("Date d'embauche"), hired);
}

TEST_F(EmployeeRecord, ADepartureLearntLateProposesItsFurtherPayslip)
{
    open(PageSalarie::EntreeSortie);
    user.fill("Date de départ", "31/01/2026");
    user.click("Oui");
    EXPECT_THAT(user.boxText(), Says("Faire un bulletin complémentaire"));
    user.click("Oui");
    EXPECT_EQ(user.text("Un bulletin complémentaire suivra"), "1");
    user.fill("Date de départ", "06/02/2026");
    EXPECT_EQ(user.text("Un bulletin complémentaire suivra"), "0");
}

// His last payslip didn't know which indemnity he has.
TEST_F(EmployeeRecord, AReasonForLeavingLearntLateProposesItToo)
{
    for (F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        if (fiche.SA_Matricule.text().trimmed() != "0010")
            continue;
        fiche.FP_Societe_.DateDepart = JourDepuisDate(31, 1, 2026);
        const auto file = openFile<F_RENSSAL>();
        *file = fiche;
        ASSERT_TRUE(written(SMODIFIER(file)));
        break;
    }
    open("0010");
    page(PageSalarie::EntreeSortie);
    user.fill("Motif", "FIN");
    EXPECT_THAT(user.boxText(), Says("Faire un bulletin complémentaire"));
    user.click("Oui");
    EXPECT_EQ(user.text("Un bulletin complémentaire suivra"), "1");
}

// As an evening's extra, of whom the office hears after the month's closing.
TEST_F(EmployeeRecord, AContractLearntOnceItIsOverProposesItsPayslip)
{
    const auto hireFor = [this](const QString& day) {
        hire();
        page(PageSalarie::EntreeSortie);
        user.fill("Date d'embauche", day);
        user.fill("Date de départ", day);
        user.click("Oui"); // it is the end of his contract too
    };
    hireFor("17/01/2026");
    EXPECT_THAT(user.boxText(), Says("Faire un bulletin complémentaire"));
    user.click("Oui");
    EXPECT_EQ(user.text("Un bulletin complémentaire suivra"), "1");
    abandon();

    hireFor("17/12/2025"); // another program paid that month
    EXPECT_EQ(user.text("Un bulletin complémentaire suivra"), "0");
    abandon();
}

TEST_F(EmployeeRecord, WhatABoxClearsComesBackWithIt)
{
    const struct {
        int page;
        const char* box;
        const char* field;
        const char* typed;
    } cases[] = {
        {PageSalarie::Sante, "Le salarié a eu un accident", "Date", "05/01/2026"},
        {PageSalarie::EntreeSortie, "Travaille dans un autre lieu", "SIRET du lieu",
         "73282932000074"},
    };
    open("0010");
    for (const auto& each : cases) {
        page(each.page);
        user.click(each.box);
        user.fill(each.field, each.typed);
        user.click(each.box);
        EXPECT_EQ(user.text(each.field), "");
        user.click(each.box);
        EXPECT_EQ(user.text(each.field), each.typed);
    }
}

TEST_F(EmployeeRecord, ImpossibleValuesAreRefusedWhenNewlyTyped)
{
    const auto refused = [this](int message, const QString& field) {
        save();
        expectMessage(message);
        EXPECT_EQ(user.focusedLabel(), field);
    };
    F_ETA depot;
    depot.ET_Code = MASQUE_Applique(NumeroMasque::Etablissement, false, "9");
    store(depot);

    // 0007 reports to 0006, who reports to 0003.
    for (const auto& [matricule, superieur] : {std::pair("0006", "0003"), {"0007", "0006"}}) {
        OnFile salarie(matricule);
        salarie.fiche->FP_MatriculeSuperieurHie = superieur;
        salarie.fiche->FP_Naissance_.Date = JourDepuisDate(1, 1, 2062);
        ASSERT_TRUE(saveSalarie(salarie.files()));
    }

    open(PageSalarie::EtatCivil, "0003");
    user.fill("Né(e) le", "05/07/2062");
    refused(5202, "Né(e) le");
    user.fill("Né(e) le", "05/07/1962");
    page(PageSalarie::Salaire);
    user.fill("Salaire mensuel", "-2750");
    refused(5203, "Salaire mensuel");
    user.fill("Salaire mensuel", "2750");
    user.fill("Taux d'impôt", "-1"); // the default scale, which the page shows so
    page(PageSalarie::Hierarchie);
    user.fill("Supérieur hiérarchique", "0007");
    refused(469, "Supérieur hiérarchique");
    user.fill("Supérieur hiérarchique", "0001");
    page(PageSalarie::EntreeSortie);
    user.fill("Établissement", "9");
    const auto etablissements = openFile<F_ETA>();
    ASSERT_TRUE(ChercheEtablissement(etablissements, depot.ET_Code) &&
                written(SDETRUIRE(etablissements)));
    refused(5204, "Établissement");
    abandon();

    open(PageSalarie::EtatCivil, "0006");
    user.fill("Nom", "Lenoir");
    save();
    user.press(Qt::Key_Return); // the histories
    EXPECT_EQ(employee("0006").SA_Nom, "LENOIR") << "his birth date was already stored";
}

TEST_F(EmployeeRecord, ANewSocialSecurityNumberOffersItsKeyAtTheSave)
{
    const QString ancienne = OnFile("0003").fiche->FP_Secu_.Cle;
    for (const auto& [numero, answer, cle] :
         {std::tuple("2880649007001", "Non", ancienne), {"2880649007002", "Oui", "66"}}) {
        open("0003");
        user.click("N° de sécurité sociale");
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.type(numero);
        save();
        ASSERT_THAT(user.messages(), Not(IsEmpty()));
        EXPECT_EQ(user.messages().back(), 141);
        user.click(answer);
        ASSERT_FALSE(recordIsOpen());
        EXPECT_EQ(OnFile("0003").fiche->FP_Secu_.Numero, numero);
        EXPECT_EQ(OnFile("0003").fiche->FP_Secu_.Cle, cle);
    }
}

TEST_F(EmployeeRecord, APartOfTheRecordOpensOverThePageAndIsKeptOrUndone)
{
    open("0003");
    for (const auto& [superieur, button] : {std::pair("0002", "OK"), {"0004", "Annuler"}}) {
        user.command("Liens hiérarchiques");
        user.fill("Supérieur hiérarchique", superieur);
        user.click(button);
        ASSERT_TRUE(recordIsOpen());
    }
    save();
    EXPECT_EQ(OnFile("0003").fiche->FP_MatriculeSuperieurHie.text().trimmed(), "0002");

    open(PageSalarie::Epargne, "0003");
    EXPECT_EQ(user.text("Cumul des salaires"), "Salaire brut");
    const RightsTable administrator = currentRights();
    const auto restore = qScopeGuard([&] { currentRights() = administrator; });
    currentRights().set(44700 + PageSalarie::Sante, noRights);
    user.command("Santé");
    expectMessage(50);

    constexpr int droitOngletSante = 11781;
    currentRights() = administrator;
    currentRights().set(droitOngletSante, noRights);
    user.run([] { SAL_G_SaisitSalarie({.record = employee("0004").NoEnreg}); });
    user.command("Santé");
    EXPECT_THAT(user.messages(), Contains(50).Times(2));
    expectMessage(50);
}

TEST_F(EmployeeRecord, AChangeOfSituationIsAskedForAndNeedsAChange)
{
    open(PageSalarie::Salaire, "0003");
    user.command("Enregistrer un changement de situation");
    expectMessage(5205);
    user.fill("Salaire mensuel", "2999");
    user.command("Enregistrer un changement de situation");
    ASSERT_EQ(user.screenNumber(), 1273);
    user.press(Qt::Key_Return);
    EXPECT_EQ(OnFile("0003").salaire(), 2999);
}

TEST_F(EmployeeRecord, AClassificationIsOneOfHisAgreement)
{
    for (const int grille : {71, 72}) {
        F_TAB classification;
        TableDeCodes{TypeTable::Classification, grille}.prepareCle(classification,
                                                                   QString("CLA%1").arg(grille));
        store(classification);
    }
    open(PageSalarie::Poste, "0003");
    user.fill("Numéro de la grille", "71");
    user.fill("Classification", "CLA72");
    expectMessage(MessageStandard::CodeInconnu);
    user.fill("Classification", "CLA71");
    user.fill("Numéro de la grille", "");
    user.fill("Classification", "CLA72");
    EXPECT_EQ(user.text("Numéro de la grille"), "72");
}

TEST_F(EmployeeRecord, ChildrenFollowTheFateOfTheEdit)
{
    open("0003");
    countChildren("2");
    abandon();
    EXPECT_THAT(all<F_ENF>(), IsEmpty());

    const auto saveWithHistory = [this] {
        save();
        user.click("Valider");
    };
    open("0003");
    countChildren("2");
    EXPECT_EQ(user.text("Nombre d'enfants"), "2");
    saveWithHistory();
    const std::vector<F_ENF> enfants = all<F_ENF>();
    ASSERT_EQ(enfants.size(), 2u);
    EXPECT_EQ(enfants[1].EF_Nom, "CHARPENTIER");
    EXPECT_EQ(enfants[1].ZR_EF_FlagInfosGenerales, 0);

    open("0003");
    user.fill("Enfants décrits", "1");
    expectMessage(917);
    user.fill("Enfants décrits", "0");
    user.click("Oui");
    abandon();
    EXPECT_EQ(all<F_ENF>(), enfants);
}

// The number of an account means another one there, or none.
TEST_F(EmployeeRecord, ALongAddressForHisMailIsKeptWhole)
{
    const QString address = "helene.aubry-lemarchand@menuiseries-du-val-d-anjou.example";
    open("0003", {.commande = commandeDePage(PageSalarie::Coordonnees)});
    user.fill("Courriel", address);
    EXPECT_EQ(user.text("Courriel"), address);
}

TEST_F(EmployeeRecord, AMoveSaysThatThePayingAccountDoesNotFollow)
{
    const auto accounts = openFile<F_RIB>();
    PrepareCleRib(accounts, 0, ShortString<5>("   1"), 1);
    ASSERT_TRUE(found(SCHERCHER(accounts, 1)));
    accounts->RI_Numero = 4;
    ASSERT_TRUE(written(SCREER(accounts)));
    open("0003", {.commande = commandeDePage(PageSalarie::Banque)});
    user.fill("Banque payeuse", "4");
    page(PageSalarie::EntreeSortie);
    user.fill("Établissement", "2");
    EXPECT_THAT(user.boxText(), Says("Le compte n° 4"));
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Établissement"), "2");
}

TEST_F(EmployeeRecord, ARaiseAndAMoveLeaveTheOldValuesInTheHistories)
{
    open("0003", {.commande = commandeDePage(PageSalarie::Salaire)});
    user.fill("Salaire mensuel", "2750"); // the same
    user.command("Fermer");
    ASSERT_FALSE(recordIsOpen());

    open("0003", {.commande = commandeDePage(PageSalarie::Salaire)});
    user.fill("Salaire mensuel", "2900");
    page(PageSalarie::Coordonnees);
    user.fill("Adresse", "4 place du Ralliement");
    user.command("Fermer");
    user.click("Enregistrer");
    EXPECT_EQ(user.text("Salaire"), "1");
    EXPECT_EQ(user.text("Famille"), "0");
    user.click("Nationalité"); // kept on demand only
    user.click("Valider");

    EXPECT_EQ(all<F_HST_NATIONALITE>().size(), 1u);
    EXPECT_EQ(OnFile("0003").salaire(), 2900);
    ASSERT_EQ(all<F_HST_SALAIRE>().size(), 1u);
    EXPECT_EQ(all<F_HST_SALAIRE>()[0].AR_SalaireBase.value(), 2750);
    EXPECT_EQ(all<F_HST_SALAIRE>()[0].AR_Date, JourDepuisDate(31, 1, 2026));
    ASSERT_EQ(all<F_HST_ADRESSE>().size(), 1u);
    EXPECT_EQ(all<F_HST_ADRESSE>()[0].AA_Adr.Rue1, "18 impasse des Vignes");

    open("0003");
    QStringList marked;
    const auto* links = user.screen().find<TQNExplorerBar>()->findChild<QTreeWidget*>();
    for (const QTreeWidgetItem* link :
         links->findItems("•", Qt::MatchEndsWith | Qt::MatchRecursive))
        marked << link->text(0);
    EXPECT_THAT(marked, AllOf(Contains(Says("Salaire")), Contains(Says("Adresse")),
                              Not(Contains(Says("Famille")))));

    // The next edit is no second raise.
    user.fill("Badge", "B-17");
    save();
    EXPECT_EQ(OnFile("0003").fiche->FP_NumeroDeBadge, "B-17");
    EXPECT_EQ(all<F_HST_SALAIRE>().size(), 1u);
}

TEST_F(EmployeeRecord, WhoLeavesBeforeATrainingSessionMayBeTakenOutOfIt)
{
    const auto enrolled = [] {
        return std::ranges::count_if(all<F_PARTICIPANT>(), [](const F_PARTICIPANT& participant) {
            return participant.SA_Matricule == "0002";
        });
    };
    const auto participants = openFile<F_PARTICIPANT>();
    for (const char* session : {"SEC2601", "BIL2602"}) { // before and after his departure
        SVIDER(participants);
        participants->SA_Matricule = "0002";
        participants->FO_Formation = session;
        ASSERT_TRUE(written(SCREER(participants)));
    }
    const auto before = enrolled();
    open("0002", {.commande = commandeDePage(PageSalarie::EntreeSortie)});
    user.fill("Date de départ", "13/02/2026");
    user.click("Oui");
    user.fill("Motif", "DEM");
    save();
    user.click("Valider");
    EXPECT_THAT(user.boxText(), AllOf(Says("Bilan de compétences"), Not(Says("Secourisme"))));
    user.click("Oui");
    EXPECT_EQ(enrolled(), before - 1);
}

TEST_F(EmployeeRecord, ADepartureEndsHisPeriodsAndHisPay)
{
    const F_RENSSAL before = *OnFile("0002").fiche;
    const auto reasons = all<F_HST_CHANGEMENT>();
    open("0002", {.commande = commandeDePage(PageSalarie::EntreeSortie)});
    user.fill("Date de départ", "13/02/2026");
    user.click("Oui");
    user.fill("Motif", "DEM");
    save();
    user.click("Valider");

    const F_RENSSAL fiche = *OnFile("0002").fiche;
    const DayNumber depart = JourDepuisDate(13, 2, 2026);
    EXPECT_EQ(fiche.FP_Contrat_.DateFint, depart);
    EXPECT_EQ(fiche.FP_Etab_.DateDeSortie, depart);
    EXPECT_EQ(fiche.FP_Salaire_.FinPeriodePaie, depart);
    EXPECT_EQ(fiche.FP_Salaire_.EtaPaie, EtatPaie::ACalculer);

    // He stays after all, and is paid for the whole month again.
    open("0002", {.commande = commandeDePage(PageSalarie::EntreeSortie)});
    user.click("Date de départ");
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.press(Qt::Key_Delete);
    save();
    const F_RENSSAL after = *OnFile("0002").fiche;
    EXPECT_EQ(after.FP_Societe_, before.FP_Societe_);
    EXPECT_EQ(after.FP_Contrat_, before.FP_Contrat_);
    EXPECT_EQ(after.FP_Etab_, before.FP_Etab_);
    EXPECT_EQ(after.FP_Affectation_, before.FP_Affectation_);
    EXPECT_EQ(after.FP_DAS_, before.FP_DAS_);
    EXPECT_EQ(after.FP_Salaire_.FinPeriodePaie, JourDepuisDate(28, 2, 2026));
    EXPECT_TRUE(all<F_HST_CHANGEMENT>() == reasons);

    // The typing error of a year would leave him without a payslip.
    open("0002", {.commande = commandeDePage(PageSalarie::EntreeSortie)});
    user.fill("Date d'embauche", "15/03/2026");
    EXPECT_THAT(user.boxText(), Says("sort de la paie de février 2026"));
    user.press(Qt::Key_Return);
    abandon();

    // January is closed, without the leave that he had left.
    open("0002", {.commande = commandeDePage(PageSalarie::EntreeSortie)});
    user.fill("Date de départ", "30/01/2026");
    user.click("Oui");
    EXPECT_THAT(user.boxText(), Says("complémentaire"));
    user.press(Qt::Key_Return);
}

TEST_F(EmployeeRecord, AValueOfHisOwnOnAnItemIsPaid)
{
    const double before = OnFile("0002").brutCalcule();
    open("0002", {.commande = commandeDePage(PageSalarie::Rubriques)});
    user.selectRow("Prime mensuelle");
    user.type("120");
    user.press(Qt::Key_Return);
    save();
    EXPECT_EQ(OnFile("0002").brutCalcule(), before + 120);

    // Emptied again, the salary is calculated, and isn't 0.
    for (const bool typed : {true, false}) {
        open("0002", {.commande = commandeDePage(PageSalarie::Rubriques)});
        user.selectRow("Salaire de base");
        if (typed)
            user.type("500");
        user.press(typed ? Qt::Key_Return : Qt::Key_Delete);
        save();
        EXPECT_EQ(OnFile("0002").brutCalcule(), (typed ? 500 : before) + 120);
    }
}

TEST_F(EmployeeRecord, AFundAttachmentHoldsOnlyOnceHeIsSaved)
{
    const auto numeros = openFile<F_RATTACHEMENTCAISSE>();
    RattachementCaisse_PoseCle(*numeros, 1, "R1");
    numeros->IdRattachementCaisse = 7;
    ASSERT_TRUE(written(SCREER(numeros)));

    const auto attach = [&] {
        open("0002", {.commande = commandeDePage(PageSalarie::Prevoyance)});
        user.click("Choisir");
        user.command("Choisir");
        EXPECT_EQ(user.text("Rattachement 1/Numéro"), "R1");
    };
    attach();
    abandon();
    EXPECT_EQ(OnFile("0002").fiche->FP_IdRattachementCaisse[0], 0);
    attach();
    save();
    user.click("Valider"); // the change of situation
    EXPECT_EQ(OnFile("0002").fiche->FP_IdRattachementCaisse[0], 7);
}

TEST_F(EmployeeRecord, ACorrectedLeaveGrossLeavesTheOtherTotals)
{
    OnFile altered("0002");
    // Months that were paid elsewhere have no history.
    const double brut = altered.cumul(Cumul::Brut).VB_.ValeurCum_.Annee + 5000;
    F_CUMSAL* line = CSAL_X_Free_Cum_sal(Get_PCumulSalarie(altered), Cumul::Brut);
    line->VB_.ValeurCum_.Annee = brut;
    ASSERT_TRUE(CSAL_X_Ecr_Cum_Sal(Get_PCumulSalarie(altered), *line) &&
                saveSalarie(altered.files()));

    open("0002", {.commande = commandeDePage(PageSalarie::Conges)});
    user.fill("Brut de cette année", "31000");
    save();
    EXPECT_EQ(OnFile("0002").cumul(Cumul::BrutConges).VB_.ValeurCum_.Annee, 31000);
    EXPECT_EQ(OnFile("0002").cumul(Cumul::Brut).VB_.ValeurCum_.Annee, brut);
}

TEST_F(EmployeeRecord, HiresAndCopiesAreInTheListAtOnceAndItsRecordLeadsToDuplicates)
{
    user.command("Liste des salariés");
    for (const auto& [commande, nom] : {std::pair{"Créer", "ROUX"}, {"Dupliquer", "PETIT"}}) {
        user.command(commande);
        user.fill("Nom", nom);
        save();
        user.selectRow(nom);
    }
    EXPECT_THAT(user.currentRow(), Says(afterNext));

    user.selectRow("0002");
    user.press(Qt::Key_Return);
    page(PageSalarie::Duplicatas);
    EXPECT_THAT(user.rows(), ElementsAre(Says("31/01/2026")));
}

class InterruptedSave : public EmployeeRecord {
protected:
    bool trySaving()
    {
        save();
        user.click("Valider");
        while (user.screenNumber() == Boite::Fiche)
            user.press(Qt::Key_Escape);
        user.takeErrors();
        return !recordIsOpen();
    }
};

TEST_F(InterruptedSave, ThatFailsLeavesHimWhollyOld)
{
    const F_RENSSAL before = *OnFile("0003").fiche;
    const std::vector<F_SAL> staff = all<F_SAL>();
    open("0003");
    user.fill("Nom", "Moreau");
    countChildren("1");
    page(PageSalarie::Salaire);
    user.fill("Bulletin modèle", "2");
    user.fill("Salaire mensuel", "3100");

    const auto expectOld = [&] {
        OnFile now("0003");
        EXPECT_EQ(*now.fiche, before);
        EXPECT_EQ(all<F_SAL>(), staff);
        EXPECT_EQ(now.salaire(), 2750);
        EXPECT_FALSE(Get_PBulletinSalarie(now).contains(5400));
        EXPECT_THAT(all<F_HST_SALAIRE>(), IsEmpty());
        EXPECT_EQ(all<F_ENF>().at(0).ZR_EF_FlagInfosGenerales, MarqueAnnexe::Ajoutee);
    };
    // What fails once he is saved, such as giving back a reservation, is no part of the save.
    int rank = 1;
    for (; rank < 100; ++rank) {
        if (const FailingWrite failing(rank); trySaving())
            break;
        SCOPED_TRACE(rank);
        expectOld();
    }
    EXPECT_GT(rank, 10);

    OnFile after("0003");
    EXPECT_EQ(after.salarie->SA_Nom, "MOREAU");
    EXPECT_EQ(after.salaire(), 3100);
    EXPECT_TRUE(Get_PBulletinSalarie(after).contains(5400));
    EXPECT_EQ(all<F_HST_SALAIRE>().size(), 1u);
}

class InterruptedSaveOnTheEngine : public OnTheEngine, public InterruptedSave {};

TEST_F(InterruptedSaveOnTheEngine, KilledAtAnyWriteToTheDiskLeavesHimWhollyOld)
{
    open("0004", {.commande = commandeDePage(PageSalarie::Salaire)});
    user.fill("Salaire mensuel", "4000");
    const auto stillOld = [] {
        EXPECT_EQ(OnFile("0004").salaire() + all<F_HST_SALAIRE>().size(), 3900);
    };
    EXPECT_GT(killAtEachWrite([&] { return trySaving(); }, stillOld, Writes::Disk), 3);
    // The last copy of this process gave back the reservation that both held.
    abandon();
    user.takeErrors();
}

TEST_F(EmployeeRecord, TwoNewEmployeesOpenAtOnceKeepTheirOwnCodesAndChildren)
{
    user.command("Liste des salariés");
    user.command("Créer");
    TMyMDIChild& first = user.screen();
    EXPECT_EQ(user.text("Matricule"), next);
    countChildren("1");
    hire();
    EXPECT_EQ(user.text("Matricule"), afterNext);
    user.command("Fermer");
    user.switchTo(first);
    EXPECT_EQ(user.text("Matricule"), next);
    EXPECT_EQ(all<F_ENF>().back().SA_Matricule, next);
    abandon();
}

TEST_F(EmployeeRecord, TwoWorkstationsShareNeitherACodeNorARecordAndACrashLeavesNothing)
{
    ChildProcess other([&](const auto& ready) {
        takeOwnSession();
        closeCompany(); // for locks of its own
        ASSERT_TRUE(openCompany(sampleCompanyPath()));
        PRCI_FixeSociete(PRCI_CodeSociete(), PRG_X_OuvreFichierReseau(sampleCompanyPath()));
        open("0002");
        countChildren("1");
        hire();
        countChildren("2");
        ready();
    });
    ASSERT_TRUE(other.isReady());

    hire();
    EXPECT_EQ(user.text("Matricule"), afterNext);
    user.command("Fermer");
    open("0002");
    EXPECT_FALSE(user.enabled("Nom"));
    user.command("Fermer");
    EXPECT_EQ(all<F_ENF>().size(), 3u);

    other.kill();
    waitForKilledSessions();
    hire();
    EXPECT_EQ(user.text("Matricule"), next);
    user.command("Fermer");
    open("0002");
    EXPECT_TRUE(user.enabled("Nom"));
    EXPECT_THAT(all<F_ENF>(), IsEmpty());
    EXPECT_EQ(all<F_SAL>().back().SA_Matricule, last_);
}

TEST_F(EmployeeRecord, RightsDecideWhoIsOpenedAndConsultingChangesNothing)
{
    open("0002");
    user.fill("Confidentialité", "3");
    save();
    const RightsTable administrator = currentRights();
    const auto restore = qScopeGuard([&] { currentRights() = administrator; });
    currentRights().set(DroitSalarie::Modifier, noRights);
    currentRights().set(DroitSalarie::Consulter, 0b1);
    currentRights().set(44700 + PageSalarie::Banque, noRights);

    open("0001");
    expectMessage(50);
    open("0002", {.consultation = true});
    expectMessage(50);
    open("0001", {.consultation = true});
    user.command("Suivant");
    EXPECT_EQ(user.text("Matricule"), "0003");
    EXPECT_FALSE(user.enabled("Photo"));
    page(PageSalarie::Banque);
    EXPECT_EQ(user.screenNumber(), PremierEcranDePage);

    const auto expectNothingToType = [this] {
        for (const TEditChamps* field : user.screen().fields()) {
            const FieldKind type = field->descripteur().TypeChamp;
            if (type != FieldKind::Button && type != FieldKind::List) {
                EXPECT_FALSE(field->editable() && field->AccepteFocus())
                    << field->item().text.toStdString();
            }
        }
    };
    for (int numero = PageSalarie::Temps; numero > PageSalarie::EtatCivil; --numero) {
        page(numero);
        expectNothingToType();
    }
    user.click("Seconde adresse");
    expectNothingToType();
}

TEST_F(EmployeeRecord, ASeriesGivesEachHireHisCodeAndHisOwnPhoto)
{
    QImage(8, 8, QImage::Format_RGB32).save("photo.png");
    user.run([] { openFicheSalarie({.mode = ModeFiche::Creation, .serie = true}); });
    user.fill("Nom", "Premier");
    user.file = "photo.png";
    user.click("Photo");
    page(PageSalarie::Salaire);
    user.fill("Salaire mensuel", "2000");
    save();

    EXPECT_EQ(user.text("Matricule"), afterNext);
    user.fill("Nom", "Second");
    save();
    user.command("Fermer");
    EXPECT_FALSE(recordIsOpen());

    OnFile premier(next);
    OnFile second(afterNext);
    EXPECT_EQ(premier.salarie->SA_Etat_Paie, EtatPaie::HorsPaie) << "he has no hiring date";
    EXPECT_EQ(second.salaire(), 0);
    EXPECT_TRUE(QFile::exists(DonneNomFichierPhoto(*premier.salarie)));
    EXPECT_FALSE(QFile::exists(DonneNomFichierPhoto(*second.salarie)));
    EXPECT_EQ(all<F_SAL>().back().SA_Matricule, afterNext);
}

TEST_F(EmployeeRecord, TheTabbedFormHasTheSamePagesAndADetailIsUndoneUnlessValidated)
{
    user.run([] { SAL_G_SaisitSalarie({.record = OnFile("0001").salarie.recordNumber()}); });
    user.click("Coordonnées");
    for (const char* answer : {"OK", "Annuler"}) {
        user.click("Seconde adresse");
        user.fill("Commune", answer);
        user.click(answer);
    }
    user.command("Emploi");
    EXPECT_EQ(user.screenNumber(), 176);
    user.fill("Numéro", "C-12");
    save();
    user.press(Qt::Key_Escape); // leads back to the record, and saves nothing
    EXPECT_EQ(user.screenNumber(), 176);
    EXPECT_NE(OnFile("0001").fiche->FP_Contrat_.Numero, "C-12");
    save();
    user.click("Sans historique");
    EXPECT_EQ(OnFile("0001").fiche->FP_Adr2_.Commune, "OK");
    EXPECT_EQ(OnFile("0001").fiche->FP_Contrat_.Numero, "C-12");
    EXPECT_THAT(all<F_HST_ADRESSE>(), IsEmpty());
    EXPECT_EQ(SAL_G_PageDEcran(EcranFicheCompacte, SAL_G_EcranDePage(EcranFicheCompacte, 213)),
              213);
}

TEST_F(EmployeeRecord, HisExpensesMayBeMetInSeveralWays)
{
    open(PageSalarie::DADSU);
    user.click("Fiscalité");
    user.click("Pris en charge par l'employeur");
    user.click("Remboursement sur justificatifs");
    user.click("Prise en charge directe");
    save();
    user.press(Qt::Key_Return);
    EXPECT_EQ(int(OnFile("0001").fiche->FP_Fiscales_.EnCharge_.Modalite), 0b0110);
}

} // namespace
} // namespace ravo::test
