// Companies made from a template, filled from one, and brought up to date.
#include "core/maintenance/company/company_creation.h"

#include "core/database/company/bases.h"
#include "core/database/engine/engine_database.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_CPX.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TABGCC.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/company/default_skills.h"
#include "core/maintenance/installation/installation.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/payroll/plan/standard_plan.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/database/write_faults.h"

#include <QDir>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

constexpr int copyFailed = 35;

template <typename R>
int countOf(const TDescripteurBase* set = nullptr)
{
    return int(SFINFO(openFile<R>(set), true).used);
}

template <typename R>
void add(const std::function<void(R&)>& fill)
{
    const File<R> file = openFile<R>();
    fill(*file);
    ASSERT_TRUE(written(SCREER(file)));
}

class Creation : public ::testing::Test {
protected:
    Creation()
    {
        install({QDir::currentPath(), [] { return QString(); }});
    }
    ~Creation() override { closeCompany(); }

    // A company with models, an entry on one of its two accounts, and amounts.
    static QString makeTemplate()
    {
        const QString path = productPath("MODELE.RVB");
        EXPECT_TRUE(createCompany(path, {.raison = "Modèle", .motPasse = "secret", .mois = 9}) &&
                    ChargePlanStandard() && ChargeModelesStandard());
        for (const char* compte : {"UTILISE", "INUTILE"})
            add<F_CPX>([&](F_CPX& record) { record.CX_Compte = compte; });
        add<F_ECR>([](F_ECR& record) { record.CX_Compte = "UTILISE"; });
        add<F_MONTANT>([](F_MONTANT& record) { record.IdMontant = 77, record.MT_Code = "BRUT"; });
        for (const char* code : {"BRUT", "ORPHELIN"}) {
            add<F_MONTANTDEF>([&](F_MONTANTDEF& record) {
                record.MDF_IdMontant = 77, record.MDF_CodeMontant = code;
            });
        }
        SocieteCourante->DonnePAI()->PP_CollectifSalarie = "421";
        EXPECT_TRUE(SocieteCourante->DonnePAI().Sauve());
        closeCompany();
        return path;
    }

    static QStringList accounts()
    {
        QStringList codes;
        for (const F_CPX& compte : records(openFile<F_CPX>(), 1))
            codes << compte.CX_Compte;
        return codes;
    }

    // What is the open company's alone: its numbers with a fund and an insurer, its headcount and
    // rates, and the days of an employee.
    static void addOwn(const char* numero, int salarie)
    {
        const File<F_KES> caisses = openFile<F_KES>();
        SPREMIERE(caisses, 1);
        caisses->KE_No_Affiliation = numero;
        ASSERT_TRUE(written(SMODIFIER(caisses)));
        const File<F_PREVOYANCE> contrats = openFile<F_PREVOYANCE>();
        const bool isNew = !hasRecord(SPREMIERE(contrats, 1));
        contrats->CP_Code = "SANTE";
        contrats->CP_Reference = numero;
        ASSERT_TRUE(written(isNew ? SCREER(contrats) : SMODIFIER(contrats)));
        for (const char* code : ownConstants) {
            const File<F_CST> constantes = openFile<F_CST>();
            BSEL_D_PoseCleConstante(constantes, code, 0);
            ASSERT_TRUE(found(SCHERCHER(constantes, 1))) << code;
            constantes->CT_Constante1.setValue(30 + salarie);
            ASSERT_TRUE(written(SMODIFIER(constantes)));
        }
        add<F_GHRCAL>([&](F_GHRCAL& jour) {
            jour.CL_TypeCalendrier = TypeCalendrier::Salarie, jour.SA_No_Salarie = salarie;
        });
    }

    static QString own()
    {
        const File<F_KES> caisses = openFile<F_KES>();
        SPREMIERE(caisses, 1);
        QStringList found{caisses->KE_No_Affiliation};
        for (const F_PREVOYANCE& contrat : records(openFile<F_PREVOYANCE>(), 1))
            found << contrat.CP_Code.text() + ':' + contrat.CP_Reference.text();
        for (const char* code : ownConstants) {
            const File<F_CST> constantes = openFile<F_CST>();
            BSEL_D_PoseCleConstante(constantes, code, 0);
            EXPECT_TRUE(ravo::found(SCHERCHER(constantes, 1))) << code;
            found << QString::number(constantes->CT_Constante1.value());
        }
        for (const F_GHRCAL& jour : records(openFile<F_GHRCAL>(), 1)) {
            if (jour.CL_TypeCalendrier == TypeCalendrier::Salarie)
                found << QString::number(jour.SA_No_Salarie);
        }
        return found.join(' ');
    }
    static constexpr std::array ownConstants{"EFFECTIF", "TP_AT", "TP_MOBILIT"};

    // How a company pays its Sundays is no such thing.
    static double dimanches(std::optional<double> compte = {})
    {
        const File<F_CST> constantes = openFile<F_CST>();
        BSEL_D_PoseCleConstante(constantes, "DIM_COMPTE", 0);
        EXPECT_TRUE(found(SCHERCHER(constantes, 1)));
        if (compte) {
            constantes->CT_Constante1.setValue(*compte);
            EXPECT_TRUE(written(SMODIFIER(constantes)));
        }
        return constantes->CT_Constante1.value();
    }

    static bool hasAgreement(const char* code)
    {
        const File<F_COL> conventions = openFile<F_COL>();
        conventions->CO_Code = code;
        return found(SCHERCHER(conventions, 1));
    }

    RecordedInteraction user;
};

TEST_F(Creation, AnotherCompanyLendsItsModelsAndOnRequestItsAccounts)
{
    const QString modele = makeTemplate();
    for (const GenreCopie genre : {GenreCopie::PaieSeule, GenreCopie::PaieEtComptabilite}) {
        const bool accounting = genre == GenreCopie::PaieEtComptabilite;
        const QString path = productPath(QString("N%1.RVB").arg(int(genre)));
        ASSERT_TRUE(createSociete({path, "Nouvelle", {ModeleChoisi::AutreSociete, genre}, modele}));
        ASSERT_TRUE(openCompany(path));

        EXPECT_EQ(parametresSociete().PS_Raison.text(), "Nouvelle");
        EXPECT_FALSE(SocieteCourante->DonnePSC().hasPassword());
        EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
        EXPECT_EQ(parametresPaie().PP_MoisEnCours, 1);
        EXPECT_EQ(countOf<F_BMOD>(), 5);
        EXPECT_EQ(accounts(), accounting ? QStringList{"UTILISE"} : QStringList{});
        EXPECT_EQ(parametresPaie().PP_CollectifSalarie.text(), accounting ? "421" : "");

        std::map<int, QString> montants;
        for (const F_MONTANT& montant : records(openFile<F_MONTANT>(), 1))
            montants[montant.IdMontant] = montant.MT_Code;
        for (const F_MONTANTDEF& ligne : records(openFile<F_MONTANTDEF>(), 1))
            EXPECT_EQ(montants[ligne.MDF_IdMontant], ligne.MDF_CodeMontant.text());
        EXPECT_EQ(std::size_t(countOf<F_MONTANTDEF>()), montants.size());
        closeCompany();
    }
}

TEST_F(Creation, EachCompanyKeepsWhatDescribesItAndTheDaysOfItsEmployees)
{
    const QString modele = makeTemplate();
    ASSERT_TRUE(openCompany(modele));
    addOwn("THEIRS", 1);
    dimanches(1);
    SocieteCourante->DonnePAI()->PP_EmplacementBulletinsPDF = "/srv/theirs";
    SocieteCourante->DonnePAI()->PP_DerNoPiece = 700;
    ASSERT_TRUE(SocieteCourante->DonnePAI().Sauve());
    closeCompany();

    const QString path = productPath("NOTRE.RVB");
    ASSERT_TRUE(createSociete({path, "Nouvelle", {ModeleChoisi::AutreSociete}, modele}));
    ASSERT_TRUE(openCompany(path));
    EXPECT_EQ(own(), " SANTE: 5 1 0"); // the standard plan's
    EXPECT_EQ(dimanches(), 1);
    EXPECT_EQ(parametresPaie().PP_EmplacementBulletinsPDF.text(), "");

    addOwn("OURS", 2);
    dimanches(0);
    SocieteCourante->DonnePAI()->PP_DerNoPiece = 1;
    ASSERT_TRUE(SocieteCourante->DonnePAI().Sauve());
    ScopedBases theirs;
    ASSERT_TRUE(SOC_T_OuvreModele(theirs, modele));
    for (const GenreCopie genre : {GenreCopie::PaieSeule, GenreCopie::PaieEtComptabilite}) {
        const CopieModele copie{ModeleChoisi::AutreSociete, genre, false, "SALARIES", "Salariés"};
        ASSERT_TRUE(PRGROOT_MiseAJourStructure(theirs, copie));
        EXPECT_EQ(own(), "OURS SANTE:OURS 32 32 32 2");
        EXPECT_EQ(dimanches(), 0);                      // its employees are paid so
        EXPECT_EQ(parametresPaie().PP_DerNoPiece, 700); // that of a copied accounting entry
    }
}

TEST_F(Creation, WithNoTemplateItHasTheConstantsButNoItem)
{
    const QString filled = makeTemplate();
    ASSERT_TRUE(createSociete({productPath("VIDE.RVB"), "Vide", {ModeleChoisi::Aucun}}));
    ASSERT_TRUE(openCompany(productPath("VIDE.RVB")));
    ScopedBases plan;
    ASSERT_TRUE(openPlanStandard(plan));
    EXPECT_EQ(countOf<F_CST>(), countOf<F_CST>(&plan));
    EXPECT_EQ(countOf<F_RUB>(), 0);

    // What it owes to a fund that it is not attached to would be declared nowhere.
    add<F_ETA>([](F_ETA& site) { site.ET_Code = "   9"; });
    ScopedBases modele;
    ASSERT_TRUE(SOC_T_OuvreModele(modele, filled));
    ASSERT_TRUE(PRGROOT_MiseAJourStructure(modele, {ModeleChoisi::AutreSociete}));
    EXPECT_GT(countOf<F_KES>(), 0);
    EXPECT_EQ(countOf<F_ETC>(), countOf<F_KES>() * countOf<F_ETA>());
}

TEST_F(Creation, ItStartsWithLicencesDiplomasAndLanguagesThatAreNeverDoubled)
{
    const QString path = productPath("N.RVB");
    ASSERT_TRUE(createSociete({path, "Nouvelle", {ModeleChoisi::Aucun}, {}}) && openCompany(path));
    const auto paie = openFile<F_PAI>();
    ASSERT_TRUE(hasRecord(SPREMIERE(paie, 0)));
    paie->PP_Tab_Langue[4] = "Polonais";
    ASSERT_TRUE(written(SMODIFIER(paie)));
    const auto languages = openFile<F_TABGCC>();
    PrepareCleTableCompetences(*languages, 0, codeCompetenceParDefaut('L', 5));
    ASSERT_TRUE(found(SCHERCHER(languages, 1)) && written(SDETRUIRE(languages)));
    ASSERT_TRUE(PRG_X_CreeCodesParDefaut());

    QStringList skills;
    for (const F_TABGCC& skill : records(openFile<F_TABGCC>(), 1))
        skills << skill.TCC_Code.text() + skill.TCC_Intitule.text();
    ASSERT_EQ(skills.size(), 20);
    EXPECT_EQ(skills[0], "_D01  Diplôme 1");
    EXPECT_EQ(skills[5], "_L01  Anglais");
    EXPECT_EQ(skills[9], "_L05  Polonais");
    EXPECT_EQ(skills[19], "_P05  Permis 5");
}

TEST_F(Creation, OneThatFailsMidwayLeavesNothing)
{
    const QStringList before = QDir().entryList();
    for (const int rank : {1, 60, 200}) {
        user.messages.clear();
        const FailingWrite fault(rank);
        EXPECT_FALSE(createSociete({productPath("NEUVE.RVB"), "Neuve", {}, cheminPlanStandard()}));
        EXPECT_TRUE(fault.reached());
        EXPECT_THAT(user.messageNumbers(), ElementsAre(copyFailed));
        EXPECT_EQ(QDir().entryList(), before);
        EXPECT_FALSE(GSOC_BasesOuvertes());
    }
}

TEST_F(Creation, APlanOfTheSameNameGoesWithoutTheCompanysFolders)
{
    const QString company = productPath("MEME.RVB");
    const QString plan = productPath("MEME.UPP");
    const QString photo = companyFolderOf(company) + "0001.JPG";
    for (const QString& path : {company, plan}) {
        ASSERT_TRUE(createCompany(path, {.raison = "Même nom"}));
        closeCompany();
    }
    writeFile(photo, "photo");
    EXPECT_TRUE(deleteSociete(plan));
    EXPECT_FALSE(QFile::exists(plan));
    EXPECT_TRUE(QFile::exists(photo));
    EXPECT_TRUE(deleteSociete(company));
    EXPECT_FALSE(QFile::exists(photo));
}

TEST_F(Creation, WhatACompanyOfThatNameLeftIsNotTheNewOnes)
{
    const CreationSociete creation{productPath("REFAITE.RVB"), "Refaite", {ModeleChoisi::Aucun}};
    const QString payslip = duplicatesFolderOf(creation.path) + "00010001.DUP";
    for (const char* owner : {"Première", "Deuxième"}) {
        ASSERT_TRUE(createSociete(creation));
        EXPECT_FALSE(QFile::exists(payslip));
        writeFile(payslip, owner);
        EngineDatabase::remove(creation.path); // with its file alone
    }
    EXPECT_EQ(contentOf(productPath("REFAITE (ancien).DUPLICATA/00010001.DUP")), "Première");
}

TEST_F(Creation, OnAServerItIsFilledFromALocalTemplateAndAFailureDropsItsDatabase)
{
    const CreationSociete creation{productPath("NEUVE.RVB"),
                                   "Neuve",
                                   {ModeleChoisi::AutreSociete, GenreCopie::PaieEtComptabilite},
                                   makeTemplate()};
    const SqlServer server;
    const auto databases = [&] {
        return server.runSql("postgres", "SELECT count(*) FROM pg_database");
    };
    const QVariant before = databases();
    {
        const FailingWrite fault(200);
        EXPECT_FALSE(createSociete(creation));
    }
    EXPECT_EQ(databases(), before);
    EXPECT_FALSE(QFile::exists(creation.path));

    ASSERT_TRUE(createSociete(creation) && openCompany(creation.path));
    EXPECT_TRUE(GSOC_ModeSQL());
    EXPECT_EQ(countOf<F_BMOD>(), 5);
    closeCompany();
    // A copy of its file is only another way to it.
    const QString copy = productPath("ESSAI.RVB");
    ASSERT_TRUE(QFile::copy(creation.path, copy));
    const QString photo = companyFolderOf(copy) + "0001.JPG";
    writeFile(photo, "photo");
    EXPECT_TRUE(deleteSociete(copy, {creation.path, copy}));
    EXPECT_FALSE(QFile::exists(copy));
    EXPECT_TRUE(QFile::exists(photo));
    ASSERT_TRUE(openCompany(creation.path));
    closeCompany();
    EXPECT_TRUE(deleteSociete(creation.path, {creation.path}));
    EXPECT_EQ(databases(), before);
}

TEST_F(Creation, AFillingKeepsThePeriodAndIsAllOrNothing)
{
    ScopedBases modele;
    ASSERT_TRUE(SOC_T_OuvreModele(modele, makeTemplate()));
    ASSERT_TRUE(createCompany(productPath("MA.RVB"), {.raison = "Ma société", .mois = 4}));
    add<F_RUB>([](F_RUB&) {});
    for (const char* code : {"LA_NOTRE", "INUTILE"})
        add<F_COL>([&](F_COL& convention) { convention.CO_Code = code; });
    add<F_RENSSAL>(
        [](F_RENSSAL& fiche) { fiche.FP_Affectation2_Convention.Convention = "LA_NOTRE"; });
    const CopieModele copie{ModeleChoisi::AutreSociete, GenreCopie::PaieEtComptabilite, false,
                            "SALARIES", "Salariés"};
    {
        const FailingWrite fault(250);
        EXPECT_FALSE(PRGROOT_MiseAJourStructure(modele, copie));
    }
    EXPECT_THAT(user.messageNumbers(), ElementsAre(copyFailed));
    EXPECT_EQ(countOf<F_RUB>(), 1);
    EXPECT_EQ(parametresPaie().PP_MoisEnCours, 4);

    ASSERT_TRUE(PRGROOT_MiseAJourStructure(modele, copie));
    EXPECT_EQ(countOf<F_RUB>(), countOf<F_RUB>(&modele));
    EXPECT_EQ(parametresPaie().PP_MoisEnCours, 4);
    EXPECT_THAT(accounts(), ElementsAre("SALARIES"));
    EXPECT_TRUE(hasAgreement("LA_NOTRE"));
    EXPECT_FALSE(hasAgreement("INUTILE"));
    const File<F_ECR> ecriture = openFile<F_ECR>();
    SPREMIERE(ecriture, 0);
    EXPECT_EQ(ecriture->CX_Compte.text(), "SALARIES");
}

TEST_F(Creation, AnOlderCompanyReceivesWhatThePlanHasAndItLacks)
{
    ASSERT_TRUE(createCompany(productPath("OLD.RVB"), {.raison = "Ancienne"}));
    SocieteCourante->DonnePSC().FixeNoVersion("2.07  ");
    ASSERT_TRUE(SocieteCourante->DonnePSC().Sauve());
    add<F_CST>([](F_CST& smic) { smic.CT_Code = "SMIC", smic.CT_Intitule = "Le nôtre"; });
    EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::Faite);

    ScopedBases plan;
    ASSERT_TRUE(openPlanStandard(plan));
    EXPECT_EQ(countOf<F_CST>(), countOf<F_CST>(&plan));
    const File<F_CST> smic = openFile<F_CST>();
    smic->CT_Code = "SMIC";
    ASSERT_TRUE(found(SCHERCHER(smic, 1)));
    EXPECT_EQ(smic->CT_Intitule.text(), "Le nôtre");
}

TEST_F(Creation, TheConstantsOfTheOptionalModulesAreMergedOnce)
{
    ASSERT_TRUE(createCompany(productPath("MA.RVB"), {.raison = "Ma société"}));
    SocieteCourante->DonnePAI()->PP_OptionsActives = 0x0600;
    ASSERT_TRUE(SocieteCourante->DonnePAI().Sauve());

    EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
    EXPECT_GT(countOf<F_CST>(), 0);
    ASSERT_TRUE(deleteAllRecords(openFile<F_CST>()));
    EXPECT_EQ(VER_X_MiseAJourStructure(), ResultatMiseAJour::RienAFaire);
    EXPECT_EQ(countOf<F_CST>(), 0);
}

TEST_F(Creation, ANewReleaseBringsItsPlanUnlessTheOneHereWasChanged)
{
    const QString origin = productPath("SBASE/DOZUDEZI.SRC");
    const auto releaseAgain = [&] {
        writeFile(origin, "older" + contentOf(origin).mid(contentOf(origin).indexOf(' ')));
        return installStandardPlan();
    };
    // Whoever only looks at it changes nothing.
    ASSERT_TRUE(openCompany(cheminPlanStandard()));
    closeCompany();
    EXPECT_TRUE(releaseAgain());

    ASSERT_TRUE(openCompany(cheminPlanStandard()));
    ASSERT_TRUE(deleteAllRecords(openFile<F_RUB>()));
    closeCompany();
    const QByteArray edited = contentOf(cheminPlanStandard());
    EXPECT_TRUE(installStandardPlan());
    EXPECT_FALSE(releaseAgain());
    EXPECT_FALSE(installStandardPlan());
    EXPECT_TRUE(contentOf(cheminPlanStandard()) == edited);

    ASSERT_TRUE(QFile::remove(origin));
    EXPECT_TRUE(installStandardPlan());
    EXPECT_TRUE(contentOf(productPath("SBASE/DOZUDEZI.BAK")) == edited);
    ASSERT_TRUE(openCompany(cheminPlanStandard()));
    EXPECT_GT(countOf<F_RUB>(), 0);
}

} // namespace
} // namespace ravo::test
