#include "core/payroll/transfer/transfer.h"

#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_GROUPE.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_MONTANT.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/datamodel/records/F_PARFOR_GHR_TCOEF.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/dictionary.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/funds.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/question_kinds.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/platform/paths.h"
#include "core/runtime/amounts.h"
#include "core/session/rights.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/database/write_faults.h"
#include "support/payroll/mark_printed.h"
#include "support/payroll/month_fixture.h"

#include <QFile>

namespace ravo::test {
namespace {

using testing::AllOf;
using testing::ElementsAre;

constexpr int primeItem = 9000;
constexpr int rateItem = 2300;
constexpr int firstUserCumul = Cumul::PremierUtilisateur;

MATCHER_P(Says, words, "")
{
    return QString(arg).contains(words);
}

class Transfer : public OnTheEngine, public MonthTest {
protected:
    Transfer() { hirePaid("1", 3000); }
    ~Transfer() { currentRights() = {}; }

    // A company with the same employee, which `change` adapts while it is open.
    QString target(const QString& name, const std::function<void()>& change = {})
    {
        const QString path = productPath(name);
        closeCompany();
        EXPECT_TRUE(QFile::copy(companyPath(), path));
        if (change) {
            EXPECT_TRUE(openCompany(path));
            change();
        }
        reopen();
        return path;
    }

    QString targetOnServer(const QString& name)
    {
        const QString path = productPath(name);
        EXPECT_TRUE(createCompany(path, {.raison = "Sur serveur", .annee = 2026, .mois = 1}));
        EXPECT_TRUE(GSOC_ModeSQL() && ChargePlanStandard() && ChargeModelesStandard());
        {
            TBaseF set;
            EXPECT_TRUE(embaucheSalarie(
                set, {.matricule = "1", .nom = "DUPONT", .salaire = 3000, .impot = 0}));
        }
        reopen();
        return path;
    }

    template <DictionaryRecord R>
    void mark(GenreTransfert genre, const std::function<bool(const R&)>& wanted)
    {
        for (const R& record : all<R>()) {
            if (wanted(record))
                demande.marques(genre).add(record.NoEnreg);
        }
    }
    void markConstant(const QString& code)
    {
        mark<F_CST>(GenreTransfert::Constantes,
                    [&](const F_CST& constante) { return constante.CT_Code.text() == code; });
    }
    void markItem(int code)
    {
        mark<F_RUB>(GenreTransfert::Rubriques,
                    [&](const F_RUB& rubrique) { return rubrique.RU_Rubrique == code; });
    }

    void addCumul(const QString& code, int number)
    {
        defineConstant(code, ConstanteCumul, [&](F_CST& c) { c.CT_Operande1 = number; });
    }

    // An amount for those who earn enough.
    void addScale(const QString& code, double top)
    {
        F_CST scale;
        scale.CT_Code = code;
        scale.CT_TypeCst = ConstanteBareme;
        scale.CT_Operande1 = int(Comparaison::InferieurOuEgal);
        scale.CT_Constante1 = Operand::ofCode(u"SAL_BASE");
        DetailConstante rows;
        rows.bareme = {{Operand::ofValue(2000), Operand::ofValue(0)},
                       {Operand::ofValue(2500), Operand::ofValue(100)},
                       {{}, Operand::ofValue(top)}};
        rangeBareme(scale, rows.bareme);
        create<F_CST>([&](F_CST& constante) { constante = scale; });
        ASSERT_TRUE(writeDetail(scale, rows));
    }

    // A bonus for those who earn enough, in the model of the only employee.
    void addBonus()
    {
        addScale("PRIMEGROUP", 150);
        defineItem(primeItem, RubriqueBrut, FormuleMontant, [](F_RUB& r) {
            r.RU_Intitule = "Prime du groupe";
            r.RU_Elements_.MontantSal = Operand::ofCode(u"PRIMEGROUP");
        });
        const auto items = openFile<F_RUB>();
        PrepareCleRubrique(items, primeItem);
        ASSERT_TRUE(found(SCHERCHER(items, 2)));
        ASSERT_TRUE(placeRubriqueDansModeles(items, {ModeleNonCadre}, true));
        markConstant("PRIMEGROUP");
        markItem(primeItem);
        mark<F_BMOD>(GenreTransfert::Modeles,
                     [](const F_BMOD& modele) { return modele.BM_Code == ModeleNonCadre; });
    }

    ResultatTransfert transfer(const QString& path, const OptionsTransfert& options = {})
    {
        return TRANSFERT_TraiteCible({path}, demande, options);
    }
    static std::vector<QString> errorsOf(const ResultatTransfert& result)
    {
        std::vector<QString> errors;
        for (const LigneTransfert& line : result.lignes) {
            if (line.genre == LigneDeTransfert::Erreur)
                errors.push_back((line.code.trimmed() + ' ' + line.texte).trimmed());
        }
        return errors;
    }

    // Changes the record of that fund, in the open company.
    static void changeFund(int code, const std::function<void(F_KES&)>& change)
    {
        const auto funds = openFile<F_KES>();
        PoseCleNumero(funds, code);
        ASSERT_TRUE(found(SCHERCHER(funds, 1)));
        change(*funds);
        ASSERT_TRUE(written(SMODIFIER(funds)));
    }
    // That record in another company.
    template <DictionaryRecord R>
    static std::optional<R> readIn(const QString& path, const std::function<bool(const R&)>& wanted)
    {
        ScopedBases there;
        EXPECT_TRUE(openBases(&there, path));
        for (const R& record : records(openFile<R>(&there), 1)) {
            if (wanted(record))
                return record;
        }
        return std::nullopt;
    }
    static F_RUB itemIn(const QString& path, int code)
    {
        return readIn<F_RUB>(path, [=](const F_RUB& item) { return item.RU_Rubrique == code; })
            .value_or(F_RUB());
    }
    // How many lines of entries take it there.
    static int entriesOf(const QString& path, int item)
    {
        int count = 0;
        std::ignore = readIn<F_MOD>(path, [&](const F_MOD& element) {
            count += element.MO_CodeElement.text().trimmed() == QString::number(item);
            return false;
        });
        return count;
    }
    void place(int code, const std::set<int>& models)
    {
        const auto items = openFile<F_RUB>();
        PrepareCleRubrique(items, code);
        ASSERT_TRUE(found(SCHERCHER(items, 2)));
        ASSERT_TRUE(placeRubriqueDansModeles(items, models, true));
    }
    void markModels()
    {
        mark<F_BMOD>(GenreTransfert::Modeles, [](const F_BMOD&) { return true; });
    }
    // What waits for the user's word.
    static std::vector<ValeurRemplacee> offeredBy(const ResultatTransfert& result)
    {
        std::vector<ValeurRemplacee> offered = result.remplacements;
        std::erase_if(offered, [](const auto& each) { return !each.surDemande; });
        return offered;
    }

    // Works on another company as on the open one.
    void inCompany(const QString& path, const std::function<void()>& work)
    {
        closeCompany();
        ASSERT_TRUE(openCompany(path));
        work();
        reopen();
    }
    // Calculates the payslip of the only employee of the company that is open.
    static void calculateHim()
    {
        FileOwner files;
        const File<F_SAL> salarie = files.files().add<F_SAL>();
        EXPECT_TRUE(hasRecord(SPREMIERE(salarie, 1)));
        ContexteLot run;
        CalculParLot calcul(files, run, {});
        calcul.BCAL_G_CalculeSalarie();
        EXPECT_EQ(calcul.finish().calcules, 1);
    }
    // His net pay, or another cumul, calculated again.
    double netIn(const QString& path, int cumul = Cumul::NetAPayer)
    {
        double net = 0;
        inCompany(path, [&] {
            calculateHim();
            for (const F_CUMSAL& each : all<F_CUMSAL>()) {
                if (each.VB_Numero == cumul)
                    net = each.VB_.ValeurCum_.Intermediaire;
            }
        });
        return net;
    }
    void runMonthIn(const QString& path)
    {
        inCompany(path, [] {
            calculateHim();
            markAllPrinted();
            EXPECT_TRUE(closeMois().moisCloture && openNextMonth());
        });
    }

    // Every record of the plan, as text without record numbers.
    static QByteArray content(const QString& path)
    {
        ScopedBases base;
        EXPECT_TRUE(openBases(&base, path));
        QByteArray bytes;
        for (const char* name :
             {"F_KES", "F_RUB", "F_CST", "F_GROUPE", "F_BMOD", "F_BNSMOD", "F_COTMOD", "F_MONTANT",
              "F_MONTANTDEF", "F_SAL", "F_RENSSAL", "F_BNSSAL", "F_COTSAL"}) {
            const RecordFile file;
            EXPECT_TRUE(openTable(&base, file, *companyDictionary().byName(name)));
            for (Status status = SPREMIERE(file, 1); hasRecord(status); status = SAVANCER(file, 1))
                bytes.append(reinterpret_cast<const char*>(file.data().data()),
                             qsizetype(file.data().size()));
        }
        return bytes;
    }

    DemandeTransfert demande;
};

TEST_F(Transfer, ItemsConstantsAndModelsGiveTheSamePayslipsEverywhere)
{
    const QString onEngine = target("MEME.RVB");
    const SqlServer server;
    const QString onServer = targetOnServer("SERVEUR.RVB");
    addBonus();
    defineConstant("TX_HS25", ConstanteValeur,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofValue(130); });
    changeItem(rateItem, [](F_RUB& r) { r.RU_Elements_.TauxPat = Operand::ofValue(7.5); });
    markConstant("TX_HS25");
    markItem(rateItem);

    const double expected = netIn(companyPath());
    for (const QString& path : {onEngine, onServer}) {
        const ResultatTransfert result = transfer(path);
        EXPECT_TRUE(result.fait) << path.toStdString();
        // The item names a constant that comes after it, in the same run.
        EXPECT_THAT(errorsOf(result), ElementsAre()) << path.toStdString();
        EXPECT_EQ(netIn(path), expected) << path.toStdString();
        const QByteArray once = content(path);
        EXPECT_THAT(errorsOf(transfer(path)), ElementsAre());
        EXPECT_TRUE(content(path) == once) << path.toStdString();
    }
    EXPECT_EQ(GSOC_CheminBase(), companyPath());
    setParameters([](F_PAI& pai) { pai.PP_DerNoPiece = 12; });
}

TEST_F(Transfer, AConstantThatCountsHoursBringsItsWeightingTable)
{
    constexpr int ofSundays = 101;
    F_PARFOR_GHR_TCOEF ours;
    ASSERT_TRUE(Get_PARFOR(ofSundays, ours));
    const QString path = target("AVANT.RVB", [] {
        const auto tables = openFile<F_PARFOR_GHR_TCOEF>();
        PARFOR_PrepareCleGHRTCOEF(*tables, ofSundays);
        ASSERT_TRUE(found(SCHERCHER(tables, 1)) && written(SDETRUIRE(tables)));
    });
    markConstant("DIM_ICI");
    EXPECT_THAT(errorsOf(transfer(path)), ElementsAre());
    closeCompany();
    ASSERT_TRUE(openCompany(path));
    F_PARFOR_GHR_TCOEF theirs;
    EXPECT_TRUE(Get_PARFOR(ofSundays, theirs));
    EXPECT_EQ(theirs.GP_.Coef_.Jours_TH_, ours.GP_.Coef_.Jours_TH_);
    reopen();
}

TEST_F(Transfer, ANewVariableIsShownInTheGroupsOfItsSource)
{
    const QString path = target("GROUPES.RVB", [this] { addCumul("LEURCUMUL", firstUserCumul); });
    addCumul("NOTRECUMUL", firstUserCumul);
    const auto ours = openFile<F_GROUPE>();
    PrepareCleGroupe(*ours, "ABSENCE");
    ASSERT_TRUE(found(SCHERCHER(ours, 1)));
    BSEL_D_AjouteCumulEnsemble(ours->GRP_EnsConstantes.Ensembles, firstUserCumul);
    ASSERT_TRUE(written(SMODIFIER(ours)));
    markConstant("NOTRECUMUL");
    EXPECT_THAT(errorsOf(transfer(path)), ElementsAre());

    ScopedBases there;
    ASSERT_TRUE(openBases(&there, path));
    const auto theirs = openFile<F_GROUPE>(&there);
    PrepareCleGroupe(*theirs, "ABSENCE");
    ASSERT_TRUE(found(SCHERCHER(theirs, 1)));
    const EnsembleCumuls& shown = theirs->GRP_EnsConstantes.Ensembles;
    EXPECT_TRUE(BSEL_D_CumulDansEnsemble(shown, firstUserCumul + 1)) << "as it is numbered there";
    EXPECT_FALSE(BSEL_D_CumulDansEnsemble(shown, firstUserCumul));
}

TEST_F(Transfer, WhatIsCopiedTakesTheConstantsThatItsTargetLacks)
{
    const QString path = target("SANS.RVB", [this] {
        defineConstant("SEUIL", ConstanteValeur,
                       [](F_CST& c) { c.CT_Constante1 = Operand::ofValue(50); });
    });
    const auto calculation = [this](const QString& code, const QString& left,
                                    const QString& right) {
        defineConstant(code, ConstanteCalcul, [&](F_CST& c) {
            c.CT_Constante1 = Operand::ofCode(left);
            c.CT_Operande1 = int(Operateur::Plus);
            c.CT_Constante2 = Operand::ofCode(right);
        });
    };
    defineConstant("SEUIL", ConstanteValeur,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofValue(70); });
    defineConstant("PART", ConstanteValeur,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofValue(5); });
    calculation("PRIME_2", "PART", "SEUIL");
    calculation("PRIME_1", "PRIME_2", "PART");
    calculation("AUTRE", "PART", "PART");
    defineItem(primeItem, RubriqueBrut, FormuleMontant,
               [](F_RUB& r) { r.RU_Elements_.MontantSal = Operand::ofCode(u"PRIME_1"); });
    markItem(primeItem);
    const ResultatTransfert result = transfer(path);
    EXPECT_THAT(errorsOf(result), ElementsAre());

    closeCompany();
    ASSERT_TRUE(openCompany(path));
    EXPECT_EQ(readConstante("SEUIL")->CT_Constante1.value(), 50) << "its own";
    EXPECT_EQ(readConstante("PART")->CT_Constante1.value(), 5);
    EXPECT_FALSE(readConstante("AUTRE"));
    reopen();
}

// An older company has one minimum wage, without dates.
TEST_F(Transfer, TheFiguresOfTheLawComeWithTheirDates)
{
    const QString path = target("ANCIENNE.RVB", [this] {
        for (const char* code : {"SMIC", "SMIC_REDUC"}) {
            const auto constantes = openFile<F_CST>();
            BSEL_D_PoseCleConstante(*constantes, code, 0);
            ASSERT_TRUE(found(SCHERCHER(constantes, 1)) && deleteDetail(*constantes) &&
                        written(SDETRUIRE(constantes)));
        }
        defineConstant("SMIC", ConstanteValeur,
                       [](F_CST& c) { c.CT_Constante1 = Operand::ofValue(12.02); });
    });
    const auto inDecember = [](const char* code) {
        DonneesDePaie donnees;
        const DayNumber day = JourDepuisDate(31, 12, 2026);
        return valeurDeLaSociete(donnees, code, {day, day});
    };
    closeCompany();
    ASSERT_TRUE(openCompany(path));
    EXPECT_EQ(inDecember("SMIC"), 12.02);
    reopen();
    markConstant("SMIC");
    markConstant("RG_SMIC");
    EXPECT_THAT(errorsOf(transfer(path)), ElementsAre());
    closeCompany();
    ASSERT_TRUE(openCompany(path));
    EXPECT_EQ(inDecember("SMIC"), 12.51);
    EXPECT_EQ(inDecember("SMIC_REDUC"), 12.02);
    reopen();
}

TEST_F(Transfer, ARuleMayTakeAnotherFormAndLeavesNothingOfTheFormerOne)
{
    const auto addSum = [this](const char* code) {
        defineConstant(code, ConstanteSommeRubriques, [](F_CST&) {});
        create<F_CST_RUBRIQUE>(
            [=](F_CST_RUBRIQUE& ligne) { BSEL_D_PoseCleRubriqueConstante(ligne, code, rateItem); });
    };
    const QString path = target("AUTRE.RVB", [&] {
        addSum("BAREME");
        addScale("SOMME", 150);
    });
    addScale("BAREME", 150);
    addSum("SOMME");
    markConstant("BAREME");
    markConstant("SOMME");
    EXPECT_THAT(errorsOf(transfer(path)), ElementsAre());

    const auto rows = [this] {
        return std::tuple(readDetail(*readConstante("BAREME")).bareme.size(),
                          readDetail(*readConstante("SOMME")).rubriques.size(), all<F_CST>().size(),
                          all<F_CST_RUBRIQUE>().size());
    };
    const auto here = rows();
    closeCompany();
    ASSERT_TRUE(openCompany(path));
    EXPECT_EQ(rows(), here);
    reopen();
}

// Whether it comes with its fund or gets it later, and whoever else is paid to that fund.
TEST_F(Transfer, AContributionIsBookedWithTheOthersOfItsFund)
{
    enum Item { New = 6250, Later, FirstOfItsFund };
    constexpr int newFund = 60;
    const auto define = [&](int item, int fund) {
        defineItem(item, RubriqueCotisation, FormuleMontant, [=](F_RUB& r) { r.RU_Caisse = fund; });
    };
    define(Later, 0);
    create<F_KES>([](F_KES& fund) {
        fund.KE_Code = newFund;
        fund.KE_NatureOrganisme = NatureCaisse::Mutuelle;
    });
    const QString path = target("BOOKS.RVB");
    define(New, 4);
    define(FirstOfItsFund, newFund);
    changeItem(Later, [](F_RUB& r) { r.RU_Caisse = 4; });
    for (const int item : {New, Later, FirstOfItsFund})
        markItem(item);
    EXPECT_THAT(errorsOf(transfer(path)), testing::IsEmpty());
    EXPECT_GT(entriesOf(path, 6200), 0);
    for (const int item : {New, Later})
        EXPECT_EQ(entriesOf(path, item), entriesOf(path, 6200)) << item;
    EXPECT_EQ(entriesOf(path, FirstOfItsFund), 3) << "charged, and owed for both shares";
}

// The office knows nothing of the models that a client has made for himself.
TEST_F(Transfer, AClientsOwnModelGetsANewContributionWhenTheUserSaysSo)
{
    constexpr int own = 20;
    constexpr int added = 6250;
    const QString path = target("CLIENT.RVB", [&] {
        const auto models = openFile<F_BMOD>();
        PrepareCleBulletinModele(models, ModeleNonCadre);
        ASSERT_TRUE(found(SCHERCHER(models, 1)));
        Class_BulletinModele lines;
        ASSERT_TRUE(lines.LireFichier(BMOD_DonneCompteurNumero(models)));
        const F_BMOD copy = create<F_BMOD>([](F_BMOD& model) {
            model.BM_Code = own;
            model.BM_Intitule = "Apprentis";
        });
        lines.markAllModified();
        ASSERT_TRUE(lines.EcrireFichier(BMOD_DonneCompteurNumero(copy)));
        place(6300, {ModeleNonCadre}); // he has taken this one out
        const auto employees = openFile<F_SAL>();
        ASSERT_TRUE(hasRecord(SPREMIERE(employees, 1)));
        employees->SA_Bulletin = own;
        ASSERT_TRUE(written(SMODIFIER(employees)));
    });
    const double before = netIn(path);
    defineItem(added, RubriqueCotisation, FormuleMontant, [](F_RUB& r) {
        r.RU_Intitule = "Surcomplémentaire";
        r.RU_Elements_.MontantSal = Operand::ofValue(17.5);
        r.RU_Caisse = 4;
    });
    place(added, {ModeleNonCadre});
    markItem(added);
    markModels();

    // Overlooked once, it is offered again.
    for (int run = 0; run < 2; ++run) {
        const std::vector<ValeurRemplacee> offered = offeredBy(transfer(path, {.essai = true}));
        ASSERT_EQ(offered.size(), 1) << run;
        EXPECT_EQ(offered[0].titre, "Apprentis");
        EXPECT_EQ(offered[0].valeur, "6250 Surcomplémentaire");
        EXPECT_THAT(errorsOf(transfer(path)),
                    testing::Contains(AllOf(Says("20 Modèle propre"), Says("6250"))));
        EXPECT_EQ(netIn(path), before);
        if (run == 1) {
            EXPECT_THAT(errorsOf(transfer(path, {.demandees = {offered[0].fiche}})),
                        testing::IsEmpty());
        }
    }
    EXPECT_EQ(netIn(path), before - 17.5);
    EXPECT_TRUE(offeredBy(transfer(path, {.essai = true})).empty());
}

// Each company gives the next free number to what it makes itself.
TEST_F(Transfer, WhatAClientHasMadeItselfIsNeitherReplacedNorForgottenByItsSums)
{
    constexpr int item = 302, model = 6;
    const auto make = [&](const QString& bonus, const QString& staff, const QString& service) {
        defineItem(item, RubriqueBrut, FormuleMontant,
                   [&](F_RUB& rubrique) { rubrique.RU_Intitule = bonus; });
        create<F_BMOD>([&](F_BMOD& modele) {
            modele.BM_Code = model;
            modele.BM_Intitule = staff;
        });
        create<F_TAB>([&](F_TAB& table) {
            table.TA_TypeTable = TypeTable::Metier;
            table.TA_Code = "01";
            table.TA_Intitule = service;
        });
    };
    const QString path = target("CLIENT.RVB", [&] {
        make("Prime de caisse", "Ouvriers", "Atelier");
        create<F_CST_RUBRIQUE>([&](F_CST_RUBRIQUE& line) {
            line.CRB_CodeConstante = "PRIME_MOIS";
            line.CRB_CodeRubrique = item;
            line.CRB_Element = Byte(Element::MontantSalarial);
        });
        create<F_CSTBMOD>([&](F_CSTBMOD& line) {
            line.CBM_CodeConstante = "CP_ACQUIS";
            line.CBM_CodeBMod = model;
        });
    });
    make("Prime de panier", "Porteurs", "Boutique");
    for (const CategorieTransfert& categorie : categoriesTransfert()) {
        for (const ElementTransfert& element : elementsTransfert(categorie)) {
            if (element.code != QString::number(item))
                demande.marques(categorie).add(element.numero);
        }
    }
    const auto titles = [&] {
        QStringList titles;
        std::ignore = readIn<F_BMOD>(path, [&](const F_BMOD& modele) {
            if (modele.BM_Code >= model)
                titles << QString::number(modele.BM_Code) + ' ' + modele.BM_Intitule.text();
            return false;
        });
        return titles;
    };
    for (int run = 0; run < 2; ++run) {
        const std::vector<QString> errors = errorsOf(transfer(path));
        EXPECT_THAT(errors, testing::Contains(Says("« Atelier », qui reste")));
        EXPECT_EQ(std::ranges::count_if(errors, [](auto& e) { return e.contains("numéro 7"); }),
                  run == 0);
        EXPECT_EQ(titles(), (QStringList{"6 Ouvriers", "7 Porteurs"}));
    }
    EXPECT_TRUE(readIn<F_CST_RUBRIQUE>(path, [](const F_CST_RUBRIQUE& line) {
        return line.CRB_CodeConstante == "PRIME_MOIS" && line.CRB_CodeRubrique == item;
    }));
    EXPECT_TRUE(readIn<F_CSTBMOD>(path, [](const F_CSTBMOD& line) {
        return line.CBM_CodeConstante == "CP_ACQUIS" && line.CBM_CodeBMod == model;
    }));
}

// Closed months are declared to the fund that the contribution has now.
TEST_F(Transfer, AContributionThatChangesFundLeavesTheClosedMonthsWhereTheyArePaid)
{
    constexpr int former = 4, now = 3, health = 6200, copy = 6250;
    runMonths(1);
    const QString path = target("CLIENT.RVB");
    const QString told = target("DIT.RVB");
    const std::array before{netIn(path), netIn(path, Cumul::NetImposable)};
    changeItem(health, [](F_RUB& r) {
        r.RU_Caisse = now;
        r.RU_CodeDUCS = "PV02";
    });
    markItem(health);
    const auto stays = Says("copiez-la avec cette caisse");
    EXPECT_THAT(errorsOf(transfer(path)), ElementsAre(stays));
    EXPECT_EQ(itemIn(path, health).RU_Caisse, former);
    EXPECT_EQ(itemIn(path, health).RU_CodeDUCS.text(), "MS01");

    const std::vector<ValeurRemplacee> offered = offeredBy(transfer(told, {.essai = true}));
    ASSERT_EQ(offered.size(), 1);
    EXPECT_THAT(errorsOf(transfer(told, {.demandees = {offered[0].fiche}})), testing::IsEmpty());
    EXPECT_EQ(itemIn(told, health).RU_Caisse, now);
    EXPECT_EQ(itemIn(told, health).RU_CodeDUCS.text(), "PV02");
    EXPECT_EQ(entriesOf(told, health), entriesOf(told, 6100));

    // The way that the report names: the same is withheld and taxed as before.
    F_RUB successor = itemIn(companyPath(), health);
    successor.RU_Rubrique = copy;
    successor.RU_NoDOrdre += 1;
    create<F_RUB>([&](F_RUB& item) { item = successor; });
    ASSERT_TRUE(joinsSommes(copy, health, true));
    place(copy, {ModeleNonCadre});
    changeItem(health, [](F_RUB& r) { r.RU_activite = 0; });
    markItem(copy);
    markModels();
    OptionsTransfert options;
    for (const ValeurRemplacee& each : offeredBy(transfer(path, {.essai = true})))
        options.demandees.insert(each.fiche);
    EXPECT_EQ(options.demandees.size(), 1);
    EXPECT_TRUE(transfer(path, options).fait);
    EXPECT_EQ(itemIn(path, copy).RU_Caisse, now);
    EXPECT_EQ(itemIn(path, health).RU_Caisse, former);
    EXPECT_EQ((std::array{netIn(path), netIn(path, Cumul::NetImposable)}), before);
}

TEST_F(Transfer, WhatAClientHasSwitchedOffStaysOffUnlessTheUserSaysSo)
{
    constexpr int health = 6200;
    const QString path =
        target("CLIENT.RVB", [this] { changeItem(health, [](F_RUB& r) { r.RU_activite = 0; }); });
    const double without = netIn(path);
    changeItem(health, [](F_RUB& r) { r.RU_Intitule = "Santé"; });
    markItem(health);
    markModels();
    EXPECT_THAT(errorsOf(transfer(path)), ElementsAre(Says("l'a désactivée")));
    EXPECT_EQ(itemIn(path, health).RU_Intitule.text(), "Santé");
    EXPECT_EQ(netIn(path), without);

    const std::vector<ValeurRemplacee> offered = offeredBy(transfer(path, {.essai = true}));
    ASSERT_EQ(offered.size(), 1);
    EXPECT_THAT(errorsOf(transfer(path, {.demandees = {offered[0].fiche}})), testing::IsEmpty());
    EXPECT_LT(netIn(path), without);
}

// It may have the number of one of the office's by chance.
TEST_F(Transfer, AClientsOwnContributionIsReplacedOnlyWhenTheUserSaysSo)
{
    constexpr int number = 6250;
    const auto define = [this](const char* title, double amount) {
        defineItem(number, RubriqueCotisation, FormuleMontant, [=](F_RUB& r) {
            r.RU_Intitule = title;
            r.RU_CompteCharge = "6458";
            r.RU_Elements_.MontantSal = Operand::ofValue(amount);
        });
        place(number, {ModeleNonCadre});
    };
    const QString path = target("CLIENT.RVB", [&] { define("Mutuelle du club", 30); });
    const double before = netIn(path);
    define("Prévoyance du bureau", 50);
    markItem(number);
    markModels();
    const ResultatTransfert attempt = transfer(path, {.essai = true});
    const std::vector<ValeurRemplacee> offered = offeredBy(attempt);
    EXPECT_EQ(offered.size(), 2) << "its title and its amount";
    EXPECT_EQ(offered.size(), attempt.remplacements.size());

    EXPECT_THAT(errorsOf(transfer(path)), ElementsAre(Says("« Mutuelle du club »")));
    EXPECT_EQ(itemIn(path, number).RU_Intitule.text(), "Mutuelle du club");
    EXPECT_EQ(netIn(path), before);
    // Nor do the office's models touch it.
    demande.marques(GenreTransfert::Rubriques) = {};
    EXPECT_THAT(transfer(path, {.essai = true}).remplacements, testing::IsEmpty());

    markItem(number);
    EXPECT_THAT(errorsOf(transfer(path, {.demandees = {offered.at(0).fiche}})), testing::IsEmpty());
    EXPECT_EQ(netIn(path), before - 20);
}

// The accounts of a client are none of another's.
TEST_F(Transfer, AnItemThatComesFromACompanyBringsNoneOfItsAccounts)
{
    const QString path = target(
        "CLIENT.RVB", [this] { changeItem(6200, [](F_RUB& r) { r.RU_CompteCharge = "6453"; }); });
    const auto accounts = [](F_RUB& r) { r.RU_CompteCharge = r.RU_CompteCaisse = "4399"; };
    changeItem(6200, accounts);
    defineItem(6250, RubriqueCotisation, FormuleMontant, accounts);
    for (const int item : {6200, 6250})
        markItem(item);
    EXPECT_TRUE(transfer(path).fait);
    EXPECT_EQ(itemIn(path, 6200).RU_CompteCharge.text(), "6453");
    for (const int item : {6200, 6250})
        EXPECT_EQ(itemIn(path, item).RU_CompteCaisse.text(), "");
    EXPECT_EQ(itemIn(path, 6250).RU_CompteCharge.text(), "");
}

// A plan has no contract with an insurer, and often no funds.
TEST_F(Transfer, AnItemKeepsWhatThePlanCannotKnow)
{
    const QString path = target("CLIENT.RVB", [this] {
        create<F_PREVOYANCE>([](F_PREVOYANCE& contract) { contract.CP_Code = "SANTE"; });
        changeItem(6200, [](F_RUB& r) {
            r.RU_ContratPrevoyance = "SANTE";
            r.RU_CompteCharge = "6453";
        });
    });
    changeItem(6200, [](F_RUB& r) {
        r.RU_Intitule = "Santé";
        r.RU_Caisse = 0;
        r.RU_CodeDUCS.clear();
    });
    markItem(6200);
    EXPECT_EQ(transfer(path, {.essai = true}).remplacements.size(), 1) << "its title";
    EXPECT_THAT(errorsOf(transfer(path)), testing::IsEmpty());
    const F_RUB item = itemIn(path, 6200);
    EXPECT_EQ(item.RU_Intitule.text(), "Santé");
    EXPECT_EQ(item.RU_ContratPrevoyance.text(), "SANTE");
    EXPECT_EQ(item.RU_CompteCharge.text(), "6453");
    EXPECT_EQ(item.RU_Caisse, 4);
    EXPECT_EQ(item.RU_CodeDUCS.text(), "MS01");
}

TEST_F(Transfer, AnItemThatComesWithoutItsModelsIsNamed)
{
    const QString path = target("CLIENT.RVB");
    addBonus();
    const auto noModel = testing::Contains(Says("aucun bulletin modèle"));
    EXPECT_THAT(errorsOf(transfer(path, {.essai = true})), testing::Not(noModel));
    demande.marques(GenreTransfert::Modeles) = {};
    EXPECT_THAT(errorsOf(transfer(path)), noModel);
}

TEST_F(Transfer, ATargetIsToldOfItsCalculatedPayslipsWhenTheyMayChange)
{
    calculateAll();
    const QString path = target("AUTRE.RVB");
    changeItem(rateItem, [](F_RUB& r) { r.RU_Elements_.TauxPat = Operand::ofValue(7.5); });
    markItem(rateItem);
    const auto told = [&] {
        return std::ranges::any_of(transfer(path).lignes, [](const LigneTransfert& line) {
            return line.texte.startsWith("Bulletins déjà calculés : 1.");
        });
    };
    EXPECT_TRUE(told());
    EXPECT_FALSE(told()) << "nothing differs any more";
}

// What a client has set for himself is named, and stays when it is left out.
TEST_F(Transfer, AnAttemptNamesWhatATargetWouldLoseAndLeavesItAsItIs)
{
    constexpr int familyItem = 2500;
    const auto inModel = [](int item, Element element, const Operand& value) {
        const auto models = openFile<F_BMOD>();
        PrepareCleBulletinModele(models, ModeleNonCadre);
        ASSERT_TRUE(found(SCHERCHER(models, 1)));
        const auto items = openFile<F_RUB>();
        PrepareCleRubrique(items, item);
        ASSERT_TRUE(found(SCHERCHER(items, 2)));
        Class_BulletinModele lines;
        ASSERT_TRUE(lines.LireFichier(BMOD_DonneCompteurNumero(models)));
        *operandeDeModele(lines, *items, element) = value;
        lines.MarqueModifiee(*lines.LireLigne<F_BNSMOD>(item));
        ASSERT_TRUE(lines.EcrireFichier(BMOD_DonneCompteurNumero(models)));
    };
    const Operand bonus = Operand::ofValue(150, Operand::Entered);
    const QString path = target("CLIENT.RVB", [&] {
        addScale("PALIERS", 300);
        changeItem(familyItem, [](F_RUB& r) { r.RU_Intitule = "Taxe locale"; });
        changeItem(310, [](F_RUB& r) { r.RU_Intitule = "Prime maison"; });
        inModel(300, Element::MontantSalarial, bonus);
        inModel(310, Element::MontantSalarial, bonus);
    });
    addScale("PALIERS", 150);
    changeItem(rateItem, [](F_RUB& r) { r.RU_Elements_.TauxPat = Operand::ofValue(7.5); });
    inModel(310, Element::MontantSalarial, Operand::ofValue(90, Operand::Entered));
    defineItem(primeItem, RubriqueBrut, FormuleMontant);
    const auto items = openFile<F_RUB>();
    PrepareCleRubrique(items, primeItem);
    ASSERT_TRUE(found(SCHERCHER(items, 2)) &&
                placeRubriqueDansModeles(items, {ModeleNonCadre}, true));
    markConstant("PALIERS");
    for (const int item : {rateItem, familyItem, primeItem, 310})
        markItem(item);
    mark<F_BMOD>(GenreTransfert::Modeles,
                 [](const F_BMOD& modele) { return modele.BM_Code == ModeleNonCadre; });

    const auto changes = [](const ResultatTransfert& result) {
        std::vector<QString> changes;
        for (const ValeurRemplacee& each : result.remplacements)
            changes.push_back(each.code + " | " + each.valeur + " | " + each.ancienne + " | " +
                              each.nouvelle);
        return changes;
    };
    const QByteArray before = content(path);
    const ResultatTransfert attempt = transfer(path, {.essai = true});
    EXPECT_TRUE(attempt.fait);
    EXPECT_TRUE(content(path) == before);
    EXPECT_THAT(changes(attempt),
                ElementsAre("310 | Intitulé de la rubrique | Prime maison | Prime exceptionnelle",
                            "2300 | Taux patronal | TP_FAMILLE | 7,5",
                            "2500 | Intitulé de la rubrique | Taxe locale | Solidarité autonomie",
                            Says("PALIERS | Définition"),
                            Says("310 Prime exceptionnelle : Montant salarial | 150 | 90"),
                            Says("9000  |  | ligne ajoutée")));

    // Anything that nobody has seen stops it.
    OptionsTransfert options{.vus = std::set<ValeurRemplacee>()};
    EXPECT_THAT(errorsOf(transfer(path, options)), ElementsAre(Says("ont changé depuis")));
    EXPECT_TRUE(content(path) == before);

    options.vus->insert(attempt.remplacements.begin(), attempt.remplacements.end());
    // With an item he keeps what his models say of it.
    for (const ValeurRemplacee& each : attempt.remplacements) {
        if (each.code != "2300" && each.fiche.categorie.genre != GenreTransfert::Modeles)
            options.ecartees.insert(each.fiche);
    }
    EXPECT_THAT(changes(transfer(path, options)), testing::SizeIs(2));
    const ResultatTransfert rest = transfer(path, {.essai = true});
    EXPECT_THAT(changes(rest), ElementsAre(Says("310 | Intitulé"), Says("2500"), Says("PALIERS"),
                                           Says("310 Prime exceptionnelle : Montant")));
}

// Those of the source are another client's.
TEST_F(Transfer, AFundKeepsTheNumbersByWhichItKnowsTheCompany)
{
    constexpr int known = 1, unknown = 60;
    const auto numbers = [](const QString& number) {
        return [=](F_KES& fund) {
            fund.KE_Intitule2 = "Recouvrement " + number;
            fund.KE_No_Affiliation = number;
            fund.KE_.RIB_.NoCompte = number;
            fund.KE_Banque_[0].Numero = 2;
        };
    };
    const QString path = target("CLIENT.RVB", [&] { changeFund(known, numbers("117000001")); });
    create<F_KES>([](F_KES& fund) { fund.KE_Code = unknown; });
    for (const int fund : {known, unknown})
        changeFund(fund, numbers("99"));
    mark<F_KES>(GenreTransfert::Caisses,
                [](const F_KES& fund) { return fund.KE_Code == known || fund.KE_Code == unknown; });
    EXPECT_TRUE(transfer(path).fait);
    for (const auto& [code, number] : {std::pair(known, "117000001"), std::pair(unknown, "")}) {
        const auto fund =
            readIn<F_KES>(path, [=](const F_KES& each) { return each.KE_Code == code; });
        ASSERT_TRUE(fund);
        EXPECT_EQ(fund->KE_Intitule2.text(), "Recouvrement 99");
        EXPECT_EQ(fund->KE_No_Affiliation.text(), number);
        EXPECT_EQ(fund->KE_.RIB_.NoCompte.text(), number);
        EXPECT_EQ(fund->KE_Banque_[0].Numero, code == known ? 2 : 0);
        // What a site owes to a fund that it isn't attached to is declared nowhere.
        const auto attached =
            readIn<F_ETC>(path, [=](const F_ETC& site) { return site.KE_CodeCaisse == code; });
        EXPECT_EQ(attached.has_value(), code == unknown);
    }
}

// The source no longer pays a bonus that its client still has.
TEST_F(Transfer, WhatTheSourceHasGivenUpGoesWhereTheUserSaysSo)
{
    constexpr int theirOwn = 9050;
    addBonus();
    changeItem(primeItem, [](F_RUB& r) { r.RU_Elements_.MontantSal = Operand::ofValue(150); });
    const auto client = [&] {
        defineItem(theirOwn, RubriqueBrut, FormuleMontant,
                   [](F_RUB& r) { r.RU_Intitule = "Prime du client"; });
        place(theirOwn, {ModeleNonCadre});
    };
    const std::map<QString, std::function<void()>> waysToGiveUp{
        {"ARRETEE", [&] { changeItem(primeItem, [](F_RUB& r) { r.RU_activite = 0; }); }},
        {"RETIREE", [&] {
             changeItem(primeItem, [](F_RUB& r) { r.RU_activite = 1; });
             place(primeItem, {});
         }}};
    std::map<QString, QString> clients;
    for (const auto& [name, change] : waysToGiveUp)
        clients[name] = target(name + ".RVB", client);
    defineItem(theirOwn, RubriqueBrut, FormuleMontant,
               [](F_RUB& r) { r.RU_Intitule = "Autre prime"; });
    for (const auto& [name, change] : waysToGiveUp) {
        const QString& path = clients[name];
        const double before = netIn(path);
        change();
        const auto givenUp = [&] { return offeredBy(transfer(path, {.essai = true})); };
        const std::vector<ValeurRemplacee> offered = givenUp();
        ASSERT_EQ(offered.size(), 1) << name.toStdString();
        EXPECT_THAT(errorsOf(transfer(path)), testing::Contains(Says("toujours")));
        EXPECT_EQ(givenUp(), offered) << name.toStdString();

        EXPECT_TRUE(transfer(path, {.demandees = {offered[0].fiche}}).fait);
        EXPECT_TRUE(readIn<F_SAL>(
            path, [](const F_SAL& each) { return each.SA_Etat_Paie == EtatPaie::ACalculer; }));
        EXPECT_LT(netIn(path), before - 100) << name.toStdString();
        EXPECT_THAT(errorsOf(transfer(path)), testing::Not(testing::Contains(Says("toujours"))));
    }
}

TEST_F(Transfer, AContributionIsNeverPaidToAnotherFundOfTheSameNumberUnasked)
{
    constexpr int health = 4;
    constexpr int item = 6250;
    const auto fundThere = [](const std::function<void(F_KES&)>& change) {
        return [=] {
            const auto funds = openFile<F_KES>();
            PoseCleNumero(funds, health);
            ASSERT_TRUE(found(SCHERCHER(funds, 1)));
            change(*funds);
            ASSERT_TRUE(written(SMODIFIER(funds)));
        };
    };
    const QString other =
        target("NATURE.RVB", fundThere([](F_KES& fund) { fund.KE_NatureOrganisme = 0; }));
    const QString renamed =
        target("NOM.RVB", fundThere([](F_KES& fund) { fund.KE_Intitule1 = "Santé du Port"; }));
    defineItem(item, RubriqueCotisation, FormuleMontant, [](F_RUB& r) {
        r.RU_Caisse = health;
        r.RU_ContratPrevoyance = "SANTE";
    });
    markItem(item);
    const auto fundOf = [](const QString& path) {
        ScopedBases there;
        EXPECT_TRUE(openBases(&there, path));
        const auto items = openFile<F_RUB>(&there);
        PrepareCleRubrique(items, item);
        return found(SCHERCHER(items, 2)) ? int(items->RU_Caisse) : -1;
    };
    const auto noContract = Says("Contrat de prévoyance SANTE n'existe pas");
    EXPECT_THAT(errorsOf(transfer(other)), ElementsAre(Says("Caisse 4 de nature"), noContract));
    EXPECT_EQ(fundOf(other), 0);

    const ResultatTransfert attempt = transfer(renamed, {.essai = true});
    ASSERT_EQ(attempt.remplacements.size(), 1);
    EXPECT_EQ(attempt.remplacements[0].nouvelle, "4 Santé du Port");
    EXPECT_THAT(errorsOf(transfer(renamed, {.ecartees = {attempt.remplacements[0].fiche}})),
                ElementsAre(Says("sans caisse"), noContract));
    EXPECT_EQ(fundOf(renamed), 0);
    EXPECT_THAT(errorsOf(transfer(renamed)), ElementsAre(noContract));
    EXPECT_EQ(fundOf(renamed), health);
}

// What a payslip owes to the plan, by item: the rates, or the amount of a client's or a new item.
using PaidItems = std::map<int, std::array<double, 2>>;

// Twelve clients, none like another, and one list before the transfer. What it says of an item is
// what the next payslip has; whatever is otherwise is the client's own, or the report names it.
TEST_F(Transfer, TheNextPayslipOfEachClientIsWhatTheListSaid)
{
    enum Item { Added = 9100, Changed, SwitchedOff, TakenOut, Insured, ClientsOwn };
    constexpr int insurer = 4;
    const auto pays = [&](int code, double amount, const QString& name) {
        defineItem(code, RubriqueBrut, FormuleMontant, [&](F_RUB& r) {
            r.RU_Intitule = name;
            r.RU_Elements_.MontantSal = Operand::ofValue(amount);
        });
        place(code, {ModeleNonCadre});
    };
    const auto insure = [&] {
        create<F_PREVOYANCE>([](F_PREVOYANCE& contract) { contract.CP_Code = "SANTE"; });
    };
    const auto payslipOf = [&](const QString& path) {
        netIn(path);
        closeCompany();
        EXPECT_TRUE(openCompany(path));
        PaidItems payslip;
        {
            FileOwner owner;
            const File<F_SAL> salarie = owner.files().add<F_SAL>();
            EXPECT_TRUE(hasRecord(SPREMIERE(salarie, 1)) &&
                        LIRE_SAL(owner.files(), salarie->SA_No_Salarie, LireSal::Tout));
            for (const F_RUB& item : all<F_RUB>()) {
                const LigneBulletin line(Get_PBulletinSalarie(owner), item);
                const auto read = [&](Element element) {
                    return line.has(element) ? ArrondiDecimales(6, line.valeur(element)) : 0;
                };
                if (!line || item.RU_Formule == FormuleTotal ||
                    (read(Element::MontantSalarial) == 0 && read(Element::MontantPatronal) == 0))
                    continue;
                const bool amount = item.RU_Formule == FormuleMontant;
                // The plan's own amounts follow the gross pay.
                if (amount && item.RU_Rubrique < Added)
                    payslip[item.RU_Rubrique] = {};
                else
                    payslip[item.RU_Rubrique] = {
                        read(amount ? Element::MontantSalarial : Element::TauxSalarial),
                        read(amount ? Element::MontantPatronal : Element::TauxPatronal)};
            }
        }
        reopen();
        return payslip;
    };

    pays(Changed, 50, "Prime de panier");
    pays(SwitchedOff, 100, "Prime de transport");
    pays(TakenOut, 60, "Prime de salissure");
    struct Client {
        bool keepsHisOwn, givesUp, insured, hasItems, behind;
        int fund; // the same, under another name, of another nature
    };
    std::map<QString, Client> clients;
    for (int rank = 0; rank < 12; ++rank) {
        const Client client{.keepsHisOwn = rank % 2 == 1,
                            .givesUp = rank % 4 >= 2,
                            .insured = rank < 5,
                            .hasItems = rank % 5 == 0,
                            .behind = rank == 7,
                            .fund = rank % 3};
        const QString path = target(QString("CLIENT%1.RVB").arg(rank), [&] {
            if (client.keepsHisOwn)
                changeItem(Changed, [](F_RUB& r) {
                    r.RU_Intitule = "Panier maison";
                    r.RU_Elements_.MontantSal = Operand::ofValue(55);
                });
            if (client.hasItems)
                pays(ClientsOwn, 33, "Prime du client");
            if (client.insured)
                insure();
            if (client.behind)
                changeItem(rateItem, [](F_RUB& r) { r.RU_Formule = FormuleMontant; });
            if (client.fund != 0)
                changeFund(insurer, [&](F_KES& fund) {
                    if (client.fund == 1)
                        fund.KE_Intitule1 = "Santé du Port";
                    else
                        fund.KE_NatureOrganisme = 0;
                });
        });
        clients[path] = client;
    }

    pays(Added, 120, "Prime du plan");
    changeItem(Changed, [](F_RUB& r) { r.RU_Elements_.MontantSal = Operand::ofValue(70); });
    changeItem(rateItem, [](F_RUB& r) { r.RU_Elements_.TauxPat = Operand::ofValue(7.5); });
    changeItem(SwitchedOff, [](F_RUB& r) { r.RU_activite = 0; });
    place(TakenOut, {});
    insure();
    defineItem(Insured, RubriqueCotisation, FormuleMontant, [](F_RUB& r) {
        r.RU_Intitule = "Surcomplémentaire";
        r.RU_Elements_.MontantPat = Operand::ofValue(12);
        r.RU_Caisse = insurer;
        r.RU_ContratPrevoyance = "SANTE";
    });
    place(Insured, {ModeleNonCadre});
    for (const int item :
         {int(rateItem), int(Added), int(Changed), int(SwitchedOff), int(TakenOut), int(Insured)})
        markItem(item);
    mark<F_BMOD>(GenreTransfert::Modeles,
                 [](const F_BMOD& modele) { return modele.BM_Code == ModeleNonCadre; });

    const PaidItems office = payslipOf(companyPath());
    ASSERT_TRUE(office.contains(Added) && office.contains(Insured));
    for (const auto& [path, client] : clients) {
        SCOPED_TRACE(path.toStdString());
        const PaidItems before = payslipOf(path);
        const ResultatTransfert attempt = transfer(path, {.essai = true});
        OptionsTransfert options{.vus = std::set<ValeurRemplacee>(attempt.remplacements.begin(),
                                                                  attempt.remplacements.end())};
        std::set<int> announced{Added, Insured};
        for (const ValeurRemplacee& each : attempt.remplacements) {
            if (each.surDemande && client.givesUp)
                options.demandees.insert(each.fiche);
            const bool his = each.fiche.rubrique == Changed && client.keepsHisOwn;
            if (his)
                options.ecartees.insert(each.fiche);
            if (!his && (!each.surDemande || client.givesUp))
                announced.insert(each.fiche.rubrique);
        }
        const ResultatTransfert result = transfer(path, options);
        ASSERT_TRUE(result.fait) << result.raison.toStdString();
        const PaidItems after = payslipOf(path);

        const std::vector<QString> errors = errorsOf(result);
        const auto lineOf = [](const PaidItems& payslip, int item) {
            const auto line = payslip.find(item);
            return line == payslip.end() ? std::array<double, 2>{} : line->second;
        };
        std::set<int> items;
        for (const PaidItems* payslip : {&office, &before, &after}) {
            for (const auto& [item, values] : *payslip)
                items.insert(item);
        }
        for (const int item : items) {
            EXPECT_EQ(lineOf(after, item), lineOf(announced.contains(item) ? office : before, item))
                << item;
            const bool named = std::ranges::any_of(errors, [&](const QString& error) {
                return error.contains(QString::number(item));
            });
            const bool hisOwn = item == ClientsOwn || (item == Changed && client.keepsHisOwn);
            EXPECT_TRUE(lineOf(after, item) == lineOf(office, item) || named || hisOwn) << item;
        }
        // Whom the new contribution is paid to, and for which contract.
        ScopedBases there;
        ASSERT_TRUE(openBases(&there, path));
        const auto insured = openFile<F_RUB>(&there);
        PrepareCleRubrique(insured, Insured);
        ASSERT_TRUE(found(SCHERCHER(insured, 2)));
        EXPECT_EQ(insured->RU_Caisse, client.fund == 2 ? 0 : insurer);
        EXPECT_EQ(std::ranges::count_if(errors, testing::Matches(Says("SANTE n'existe pas"))),
                  !client.insured);
        EXPECT_EQ(std::ranges::count_if(errors, testing::Matches(Says("de nature"))),
                  client.fund == 2);
    }
}

// Clients with an employee like the office's, and a plan that changes each month. Half of them take
// all that the list offers, but for the move of closed months, and the others what it proposes.
TEST_F(Transfer, AYearOfChangesMovesNoClosedMonthAndLeavesNothingOutOfTheBooks)
{
    enum Item { Health = 6200, Successor, Added = 6250, Later };
    enum Fund { Provident = 3, Insurer };
    const auto contribution = [&](int item, double amount, int fund) {
        defineItem(item, RubriqueCotisation, FormuleMontant, [=](F_RUB& r) {
            r.RU_Elements_.MontantSal = Operand::ofValue(amount);
            r.RU_Caisse = fund;
        });
        place(item, {ModeleNonCadre});
    };
    contribution(Later, 5, 0);
    runMonths(1);
    std::map<QString, bool> clients; // whether he takes all
    for (int rank = 0; rank < 12; ++rank)
        clients[target(QString("CLIENT%1.RVB").arg(rank))] = rank % 2 == 0;

    // What each fund is owed for the closed months. One that nobody was owed yet finds its own.
    const auto owed = [](const QString& path) {
        std::map<int, long long> funds;
        ScopedBases there;
        EXPECT_TRUE(openBases(&there, path));
        const auto items = openFile<F_RUB>(&there);
        for (const F_HCOT& line : records(openFile<F_HCOT>(&there), 1)) {
            PrepareCleRubrique(items, line.HC_Rubrique);
            EXPECT_TRUE(found(SCHERCHER(items, 2)));
            funds[line.HC_Rubrique == Later ? int(Insurer) : int(items->RU_Caisse)] +=
                std::llround(100 * (line.HC_Montant_Salarial + line.HC_Montant_Patronal));
        }
        return funds;
    };
    const std::function<void()> changes[]{
        [&] { contribution(Added, 17.5, Insurer); },
        [&] {
            changeItem(rateItem, [](F_RUB& r) { r.RU_Elements_.TauxPat = Operand::ofValue(7.5); });
        },
        [&] { changeItem(Health, [](F_RUB& r) { r.RU_Caisse = Provident; }); },
        [&] {
            F_RUB copy = itemIn(companyPath(), Health);
            copy.RU_Rubrique = Successor;
            copy.RU_NoDOrdre += 1;
            create<F_RUB>([&](F_RUB& item) { item = copy; });
            ASSERT_TRUE(joinsSommes(Successor, Health, true));
            place(Successor, {ModeleNonCadre});
            changeItem(Health, [](F_RUB& r) { r.RU_activite = 0; });
        },
        [&] { changeItem(Later, [](F_RUB& r) { r.RU_Caisse = Insurer; }); }};
    for (const auto& change : changes) {
        change();
        for (const int item : {int(rateItem), int(Health), int(Successor), int(Added), int(Later)})
            markItem(item);
        markModels();
        const double office = netIn(companyPath());
        for (const auto& [path, takesAll] : clients) {
            SCOPED_TRACE(path.toStdString());
            const auto before = owed(path);
            OptionsTransfert options;
            for (const ValeurRemplacee& each : offeredBy(transfer(path, {.essai = true}))) {
                if (takesAll && each.fiche.objet != ObjetTransfert::Caisse)
                    options.demandees.insert(each.fiche);
            }
            const ResultatTransfert result = transfer(path, options);
            EXPECT_TRUE(result.fait);
            EXPECT_EQ(owed(path), before);
            const double net = netIn(path);
            EXPECT_TRUE(net == office || (!takesAll && !errorsOf(result).empty())) << net;
            runMonthIn(path);
            for (const int item : {int(Health), int(Successor), int(Added), int(Later)}) {
                const bool paid = itemIn(path, item).RU_Caisse != 0;
                EXPECT_EQ(entriesOf(path, item) > 0, paid) << item;
            }
        }
        runMonthIn(companyPath());
    }
}

// Users date a change with « Applicable du ».
TEST_F(Transfer, AChangeWaitsForTheMonthInWhichItApplies)
{
    const QString path = target("CLIENT.RVB");
    const QString later =
        target("AVANCE.RVB", [this] { setParameters([](F_PAI& pai) { pai.PP_MoisEnCours = 2; }); });
    changeItem(rateItem, [](F_RUB& r) {
        r.RU_Elements_.TauxPat = Operand::ofValue(7.5);
        r.RU_DateDeDebutDApplication = JourDepuisDate(1, 2, 2026);
    });
    markItem(rateItem);

    const ResultatTransfert attempt = transfer(path, {.essai = true});
    EXPECT_THAT(attempt.enAvance, ElementsAre("2300 Allocations familiales"));
    EXPECT_EQ(attempt.remplacements.size(), 1);
    EXPECT_TRUE(transfer(later, {.essai = true}).enAvance.empty());
    for (const OptionsTransfert& options :
         {OptionsTransfert{.controleDates = true}, OptionsTransfert{.attendLeurMois = true}}) {
        EXPECT_THAT(errorsOf(transfer(path, options)), ElementsAre(Says("postérieure au mois")));
        EXPECT_EQ(transfer(path, {.essai = true}).remplacements, attempt.remplacements);
    }
    EXPECT_EQ(transfer(later, {.controleDates = true}).remplacements, attempt.remplacements);
}

// Everything is marked and every change left out: a value that is lost all the same was never
// shown.
TEST_F(Transfer, WhatIsLeftOutKeepsEveryValueOfEveryCategory)
{
    const auto isBookkeeping = [](const FieldDescription& field) {
        const std::string name(field.name);
        return std::ranges::any_of(
            std::array{"ZR_", "Modi", "Provenance", "DateEffet", "MiseAJour", "DApplication",
                       "KELM"},
            [&](const char* part) { return name.find(part) != std::string::npos; });
    };
    const std::array tables{"F_KES",          "F_RUB",        "F_CST",         "F_CST_CUMUL",
                            "F_CST_RUBRIQUE", "F_GROUPE",     "F_BMOD",        "F_BNSMOD",
                            "F_COTMOD",       "F_GHR",        "F_TAB",         "F_QUESTION",
                            "F_CHOIX",        "F_ACTION",     "F_ACTE",        "F_COL",
                            "F_MONTANT",      "F_MONTANTDEF", "F_ACUMULERGHR", "F_TABGRH"};
    // Each value by its table, record and field; `change` may alter it.
    using Change = std::function<bool(const TableDescription&, const FieldDescription&, ValueRef)>;
    const auto valuesOf = [&](const QString& path, const Change& change = {}) {
        std::map<QString, QByteArray> values;
        ScopedBases base;
        EXPECT_TRUE(openBases(&base, path));
        Transaction transaction(base);
        for (const char* name : tables) {
            const TableDescription& table = *companyDictionary().byName(name);
            const RecordFile file;
            EXPECT_TRUE(openTable(&base, file, table));
            for (Status status = SPREMIERE(file, 0); hasRecord(status);
                 status = SAVANCER(file, 0)) {
                // The further rows of a constant are part of its definition.
                if (file.data()[0] == '^' && table.name == "F_CST")
                    continue;
                bool changed = false;
                for (const FieldDescription& field : table.fields) {
                    const auto part = file.buffer().subspan(field.offset, field.size);
                    if (change && !isBookkeeping(field))
                        changed |= change(table, field, fieldValue(file.buffer(), field));
                    if (!isBookkeeping(field))
                        values[QString("%1 %2 %3")
                                   .arg(name)
                                   .arg(file.recordNumber())
                                   .arg(QString::fromUtf8(field.name))] =
                            QByteArray(reinterpret_cast<const char*>(part.data()), part.size());
                }
                EXPECT_TRUE(!changed || written(SMODIFIER(file))) << name;
            }
        }
        EXPECT_TRUE(transaction.commit());
        return values;
    };
    const QString path = target("CLIENT.RVB");
    int rank = 0;
    const auto own = valuesOf(path, [&](const TableDescription& table,
                                        const FieldDescription& field, const ValueRef& value) {
        const auto isKey = [&](const IndexDescription& index) {
            return std::ranges::any_of(index.segments, [&](const auto& part) {
                return &table.fields[part.field] == &field;
            });
        };
        if (std::ranges::any_of(table.indexes, isKey) || ++rank % 5 != 0)
            return false;
        if (value.isText())
            return value.setText(u"NOTRE");
        if (Operand* operand = value.operand(); operand && !operand->isCode()) {
            *operand = Operand::ofValue(operand->value() + 1, operand->flags);
            return true;
        }
        return false;
    });
    for (const CategorieTransfert& categorie : categoriesTransfert()) {
        for (const ElementTransfert& element : elementsTransfert(categorie))
            demande.marques(categorie).add(element.numero);
    }
    const ResultatTransfert attempt = transfer(path, {.essai = true});
    ASSERT_TRUE(attempt.fait);
    EXPECT_GT(attempt.remplacements.size(), 500);
    OptionsTransfert options;
    for (const ValeurRemplacee& each : attempt.remplacements)
        options.ecartees.insert(each.fiche);
    EXPECT_TRUE(transfer(path, options).fait);
    const auto after = valuesOf(path);
    std::set<std::string> lost;
    for (const auto& [name, value] : own) {
        const auto now = after.find(name);
        if (now == after.end() || now->second != value)
            lost.insert(name.section(' ', 0, 0).toStdString() + ' ' +
                        name.section(' ', 2).toStdString());
    }
    EXPECT_THAT(lost, testing::IsEmpty());
    EXPECT_TRUE(transfer(path, {.demandees = options.ecartees}).fait);
    EXPECT_TRUE(transfer(path, {.essai = true}).remplacements.empty());
}

TEST_F(Transfer, GroupsAndAmountsFollowTheCumulThatTheTargetRenumbers)
{
    // The number that follows theirs still has a value, which a deleted cumul left.
    const QString path = target("AUTRE.RVB", [this] {
        addCumul("LEURCUMUL", firstUserCumul);
        create<F_CUMSAL>([this](F_CUMSAL& left) {
            left.SA_No_Salarie = all<F_SAL>().at(0).SA_No_Salarie;
            left.VB_Numero = firstUserCumul + 1;
        });
    });
    addCumul("NOTRECUMUL", firstUserCumul);
    addCumul("RESTEICI", firstUserCumul + 1);
    EnsembleCumuls cumuls{};
    BSEL_D_AjouteCumulEnsemble(cumuls, firstUserCumul);
    create<F_GROUPE>([&](F_GROUPE& groupe) {
        groupe.GRP_Code = "PRIMES";
        groupe.GRP_EnsConstantes.Ensembles = cumuls;
        BSEL_D_AjouteCumulEnsemble(groupe.GRP_EnsConstantes.Ensembles, firstUserCumul + 1);
    });
    const F_MONTANT amount =
        create<F_MONTANT>([](F_MONTANT& montant) { montant.MT_Code = "TOTAL"; });
    for (const int cumul : {firstUserCumul, firstUserCumul + 1}) {
        create<F_MONTANTDEF>([&](F_MONTANTDEF& line) {
            line.MDF_IdMontant = amount.IdMontant;
            line.MDF_CodeMontant = amount.MT_Code;
            BSEL_D_AjouteCumulEnsemble(line.MDF_EnsConstantesPlus.Ensembles, cumul);
        });
    }
    markConstant("NOTRECUMUL");
    mark<F_GROUPE>(GenreTransfert::Groupes,
                   [](const F_GROUPE& g) { return g.GRP_Code == "PRIMES"; });
    demande.marques(GenreTransfert::Montants).add(amount.NoEnreg);

    const ResultatTransfert result = transfer(path);
    EXPECT_TRUE(result.fait);
    EXPECT_THAT(errorsOf(result), ElementsAre("PRIMES RESTEICI : constante inconnue",
                                              Says("RESTEICI absente de la cible")));
    ScopedBases there;
    ASSERT_TRUE(openBases(&there, path));
    EnsembleCumuls renumbered{};
    BSEL_D_AjouteCumulEnsemble(renumbered, firstUserCumul + 2);
    const auto groupes = openFile<F_GROUPE>(&there);
    PrepareCleGroupe(groupes, "PRIMES");
    ASSERT_TRUE(found(SCHERCHER(groupes, 1)));
    EXPECT_TRUE(groupes->GRP_EnsConstantes.Ensembles == renumbered);
    std::vector<F_MONTANTDEF> lines;
    for (const F_MONTANTDEF& line : records(openFile<F_MONTANTDEF>(&there), 1)) {
        if (line.MDF_CodeMontant == amount.MT_Code)
            lines.push_back(line);
    }
    ASSERT_EQ(lines.size(), 1);
    EXPECT_TRUE(lines[0].MDF_EnsConstantesPlus.Ensembles == renumbered);
}

TEST_F(Transfer, EachRefusalIsNamedAndCostsOnlyItself)
{
    const QString path = target("AUTRE.RVB", [this] {
        changeItem(rateItem, [](F_RUB& r) { r.RU_Formule = FormuleMontant; });
        const auto funds = openFile<F_KES>();
        PoseCleNumero(funds, 1);
        ASSERT_TRUE(found(SCHERCHER(funds, 1)) && written(SDETRUIRE(funds)));
    });
    defineItem(9100, RubriqueCotisation, FormuleBaseParTaux, [](F_RUB& r) { r.RU_Caisse = 1; });
    for (const int code : {rateItem, 9100})
        markItem(code);
    constexpr int unknownThere = 9101;
    defineItem(unknownThere, RubriqueCotisation, FormuleBaseParTaux, [](F_RUB&) {});
    defineConstant("SOMME", ConstanteSommeRubriques, [](F_CST&) {});
    for (const int code : {int(rateItem), unknownThere})
        create<F_CST_RUBRIQUE>(
            [&](F_CST_RUBRIQUE& ligne) { BSEL_D_PoseCleRubriqueConstante(ligne, "SOMME", code); });
    markConstant("SOMME");
    const ResultatTransfert result = transfer(path);
    EXPECT_TRUE(result.fait);
    EXPECT_THAT(errorsOf(result), ElementsAre("2300 Formule ou genre différent dans la cible",
                                              "9100 Caisse 1 absente de la cible",
                                              "SOMME Rubriques absentes de cette société, que "
                                              "cette somme n'y compte donc pas : 9101"));

    const auto refusal = [&](const QString& cible) {
        const ResultatTransfert refused = transfer(cible);
        EXPECT_FALSE(refused.fait);
        return errorsOf(refused).at(0);
    };
    ASSERT_TRUE(QFile::link(companyPath(), productPath("LIEN.RVB")));
    EXPECT_THAT(refusal(productPath("LIEN.RVB")), Says("la société d'où viennent"));
    EXPECT_THAT(
        refusal(target(
            "DOLLAR.RVB",
            [this] { setParameters([](F_PAI& pai) { pai.PP_MonnaieTenuePaie.Code = "USD"; }); })),
        Says("autre monnaie"));
    currentRights().set(17700, noRights);
    EXPECT_THAT(refusal(path), Says("pas le droit"));
    EXPECT_EQ(GSOC_CheminBase(), companyPath());
}

TEST_F(Transfer, AChoiceThatSomebodyGaveThereKeepsItsNumber)
{
    const auto choose = [this](const QStringList& texts) {
        const auto choix = openFile<F_CHOIX>();
        PrepareCleChoix(choix, "TRAJET", 0);
        ASSERT_TRUE(deleteGroup(choix, 1, [](const F_CHOIX&) { return true; }));
        for (int number = 1; const QString& text : texts)
            create<F_CHOIX>([&](F_CHOIX& choice) {
                PrepareCleChoix(choice, "TRAJET", number++);
                choice.CHOIX_IntituleReponse = text;
            });
    };
    create<F_QUESTION>([](F_QUESTION& question) {
        question.QUEST_Code = "TRAJET";
        question.QUEST_NatureDeLaQuestion = NatureQuestion::Salarie;
        question.QUEST_TypeDeLaQuestion = TypeReponse::Choix;
    });
    const QString path = target("AUTRE.RVB", [&] {
        choose({"Train", "Voiture", "Bus"});
        create<F_REPONSE>([](F_REPONSE& answer) {
            PrepareCleReponse(answer, "1", "TRAJET");
            answer.REP_REPONSE = 1;
        });
    });
    choose({"Vélo", "Train", "Voiture"});
    mark<F_QUESTION>(GenreTransfert::Questions,
                     [](const F_QUESTION& each) { return each.QUEST_Code == "TRAJET"; });
    EXPECT_THAT(errorsOf(transfer(path)), ElementsAre(Says("TRAJET Ces choix gardent leur")));
    std::vector<QString> choices;
    std::ignore = readIn<F_CHOIX>(path, [&](const F_CHOIX& each) {
        if (each.QUEST_CODE == "TRAJET")
            choices.push_back(each.CHOIX_IntituleReponse);
        return false;
    });
    EXPECT_THAT(choices, ElementsAre("Train", "Vélo", "Voiture"));
}

TEST_F(Transfer, AFailureAtAnyWriteOrAHeldEmployeeLeavesTheTargetAsItWas)
{
    const QString path = target("AUTRE.RVB");
    const QString held = target("PRIS.RVB");
    const QString killed = target("TUE.RVB");
    addBonus();
    const QByteArray before = content(path);
    const int writes = failEachWrite([&] { return transfer(path).fait; },
                                     [&] { EXPECT_TRUE(content(path) == before); });
    EXPECT_GE(writes, 5);
    const auto untouchedOrComplete = testing::AnyOf(before.size(), content(path).size());
    EXPECT_GT(killAtEachWrite([&] { return transfer(killed).fait; },
                              [&] { EXPECT_THAT(content(killed).size(), untouchedOrComplete); },
                              Writes::Disk),
              5);

    const QByteArray untouched = content(held);
    const ChildProcess other([&](const auto& ready) {
        ScopedBases base;
        const File<F_SAL> salarie = openBases(&base, held) ? openFile<F_SAL>(&base) : File<F_SAL>();
        if (salarie && hasRecord(SPREMIERE(salarie, 1)) && SLOCK(salarie) == Status::Done)
            ready();
    });
    ASSERT_TRUE(other.isReady());
    const ResultatTransfert result = transfer(held);
    EXPECT_FALSE(result.fait);
    EXPECT_THAT(errorsOf(result), ElementsAre(Says("DUPONT")));
    EXPECT_TRUE(content(held) == untouched);
}

// His window would put the former amount back.
TEST_F(Transfer, AConstantThatAColleagueHasOpenLeavesItsCompanyOut)
{
    const QString held = target("PRIS.RVB");
    const auto constantes = openFile<F_CST>();
    constantes->CT_Code = "MUTU_PAT";
    ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
    constantes->CT_Intitule = "Autre titre";
    ASSERT_TRUE(written(SMODIFIER(constantes)));
    markConstant("MUTU_PAT");
    const QByteArray untouched = content(held);
    const ChildProcess colleague([&](const auto& ready) {
        ScopedBases base;
        const File<F_CST> file = openBases(&base, held) ? openFile<F_CST>(&base) : File<F_CST>();
        for (Status read = SPREMIERE(file, 1); hasRecord(read); read = SAVANCER(file, 1)) {
            if (file->CT_Code.text() == "MUTU_PAT" && SLOCK(file) == Status::Done)
                return ready();
        }
    });
    ASSERT_TRUE(colleague.isReady());
    const ResultatTransfert result = transfer(held);
    EXPECT_FALSE(result.fait);
    EXPECT_THAT(errorsOf(result), ElementsAre(Says("MUTU_PAT Fiche ouverte")));
    EXPECT_TRUE(content(held) == untouched);
}

TEST_F(Transfer, ThePlansItemsReachACompanyThatKeepsItsOwnFunds)
{
    const QString plan = target("PLAN.SPP");
    changeItem(rateItem, [](F_RUB& r) { r.RU_CodeMemo = "NOTRE"; });
    ScopedBases standard(FileType::StandardPlan);
    ASSERT_TRUE(openBases(&standard, plan));
    const auto theirs = openFile<F_RUB>(&standard);
    PrepareCleRubrique(theirs, rateItem);
    ASSERT_TRUE(found(SCHERCHER(theirs, 2)));
    theirs->RU_Intitule = "Nouveau nom";
    ASSERT_TRUE(written(SMODIFIER(theirs)));
    demande.marques(GenreTransfert::Rubriques).add(theirs->NoEnreg);

    EXPECT_TRUE(TRANSFERT_DepuisLePlan(standard, demande).fait);
    const auto ours = openFile<F_RUB>();
    PrepareCleRubrique(ours, rateItem);
    ASSERT_TRUE(found(SCHERCHER(ours, 2)));
    EXPECT_EQ(ours->RU_Intitule.text(), "Nouveau nom");
    EXPECT_EQ(ours->RU_CodeMemo.text(), "NOTRE");
    EXPECT_NE(ours->RU_Caisse, 0);
    EXPECT_FALSE(ours->RU_CodeDUCS.isEmpty());
}

} // namespace
} // namespace ravo::test
