// The standard plan: its loading, and the payslips that it gives.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/lists/xml_list_document.h"
#include "core/forms/lists/xml_resources.h"
#include "core/payroll/accounting/account_titles.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/constants/plan_values.h"
#include "core/payroll/employees/new_employee.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/payslips/payslip_content.h"
#include "core/payroll/questions/answers.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/platform/paths.h"
#include "core/runtime/texts.h"
#include "scenarios/lawful_year.h"
#include "support/core/sandbox.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QDir>
#include <QRegularExpression>
#include <gmock/gmock.h>

#include <cmath>
#include <set>
#include <valarray>

namespace ravo::test {
namespace {

// A copy of the plan in which one text is replaced.
QString editedPlan(const QString& fileName, const QByteArray& before, const QByteArray& after)
{
    const QDir standard(dossierDuPlanStandard());
    for (const QString& name : standard.entryList(QDir::Files)) {
        QByteArray content = contentOf(standard.filePath(name));
        if (name == fileName) {
            EXPECT_TRUE(content.contains(before)) << before.data();
            content.replace(before, after);
        }
        writeFile("plan/" + name, content);
    }
    return "plan";
}

class PlanLoading : public CompanyTest {};

TEST_F(PlanLoading, ARateChangedInTheTextChangesThePayslip)
{
    ASSERT_TRUE(ChargePlanStandard(editedPlan("taux.txt", "valeur 6.90", "valeur 7.50")));
    ASSERT_TRUE(ChargeModelesStandard());
    ASSERT_TRUE(embaucheSalarie(files(), {"1", "DUPONT", ModeleNonCadre, 2000}));
    ASSERT_TRUE(SUPERCAL_CalculeBulletinSalarie(owner(),
                                                {.dates = datesDePaie(*files().add<F_RENSSAL>())}));
    EXPECT_EQ(Get_PBulletinSalarie(files()).LireLigne<F_COTSAL>(2200)->CB_Rub_.Valeurs_.MontantSal,
              150);
}

TEST_F(PlanLoading, AMistakeIsPlacedAndLoadsNothing)
{
    const struct {
        const char *file, *before, *after, *reason;
    } cases[] = {
        {"taux.txt", "valeur 6.90", "valeur 6,90", "6,90"},
        {"taux.txt", "TP_AGS    ", "TP_FNAL", "existe déjà"},
        {"constantes.txt", " alors TRANCHE_1 sinon TRANCHE_2", "", "incomplète"},
        {"constantes.txt", " | sinon PLAFOND", "", "clause sinon"},
        {"constantes.txt", "- CP_PRIS + CP_SUPPL", "- CP_PRIS +", "incomplète"},
        {"constantes.txt", "-430 -435 montant", "-430 -431 montant", "rubrique inconnue : 431"},
        {"cumuls.txt", "cumul 17", "cumul 16", "déjà pris"},
        {"rubriques.txt", "taux TS_CET", "taux TS_CETT", "constante inconnue : TS_CETT"},
        {"rubriques.txt", "sauf 4", "sauf 50", "cumul 50"},
        {"ecritures.txt", "4374 |", "4379 |", "ce compte n'existe pas"},
        {"parametres.txt", "rubrique 900", "rubrique 901", "rubrique inconnue"},
    };
    for (const auto& c : cases) {
        const QString erreur = ChargePlanStandard(editedPlan(c.file, c.before, c.after)).erreur;
        EXPECT_TRUE(erreur.contains(QRegularExpression(QString("^%1:\\d+ ").arg(c.file))) &&
                    erreur.contains(c.reason))
            << qPrintable(erreur);
        EXPECT_TRUE(all<F_CST>().empty() && all<F_RUB>().empty() && all<F_KES>().empty());
        EXPECT_EQ(parametresPaie().PP_CalculEnvers_.Modes[0].Rubrique, 0);
    }
}

// They are offered to a company that was created without them.
TEST_F(PlanLoading, EveryItemAndConstantIsInAFamilyThatHasATitle)
{
    ASSERT_TRUE(ChargePlanStandard());
    std::set<std::string> titled, used;
    for (const KeyedText& family : programTextsWithPrefix(u"Q"))
        titled.insert(family.key.mid(1).trimmed().toStdString());
    for (const F_RUB& item : all<F_RUB>())
        used.insert(item.RU_CodeMemo.text().trimmed().toStdString());
    for (const F_CST& constant : all<F_CST>())
        used.insert(constant.CT_CodeMemo.text().trimmed().toStdString());
    used.erase("");
    EXPECT_EQ(used, titled);
}

// The record of an item refuses the place of another one.
TEST_F(PlanLoading, AnAccountHasAShortTitleOfWholeWords)
{
    for (const auto& [intitule, abrege] : {std::pair("Caisses de retraite", "Caisses de retr."),
                                           {"Sécurité sociale", "Sécurité sociale"},
                                           {"Rémunérations dues au personnel", "Rémunérations"},
                                           {"Organismes de prévoyance", "Organismes"},
                                           {"Prêts au personnel", "Prêts au personn."}})
        EXPECT_EQ(intituleAbrege(intitule), abrege);
}

TEST_F(PlanLoading, EachItemHasAPlaceOfItsOwn)
{
    ASSERT_TRUE(ChargePlanStandard());
    for (const F_RUB& item : all<F_RUB>())
        EXPECT_TRUE(numeroOrdreLibre(item)) << int(item.RU_Rubrique);
}

// The receipt lists all that was paid (article L1234-20 of the labour code), each sum once.
TEST_F(PlanLoading, EachSumPaidIsOnOneLineOfTheSettlement)
{
    ASSERT_TRUE(ChargePlanStandard());
    constexpr int firstLine = 23, lastLine = 29;
    const std::set partsOfOthers{104, 105, 111, 559};
    for (const F_RUB& item : all<F_RUB>()) {
        const bool isPaid =
            item.RU_activite && item.RU_gain && item.RU_imprimable == ImprimeeSiNonNulle &&
            item.RU_type != RubriqueCotisation && !partsOfOthers.contains(item.RU_Rubrique);
        int lines = 0;
        for (int line = firstLine; isPaid && line <= lastLine; ++line)
            lines += std::abs(sensDeclare(item, Declaration::Divers, line));
        EXPECT_EQ(lines, isPaid) << int(item.RU_Rubrique);
    }
}

QString sourceFile(const QString& path)
{
    return QFileInfo(QFileInfo(dataFolder() + "messages").canonicalPath()).path() + '/' + path;
}

// A company of before takes them by that list.
TEST_F(PlanLoading, TheGuideNamesEachDatedFigure)
{
    ASSERT_TRUE(ChargePlanStandard());
    const QString guide = QString::fromUtf8(contentOf(sourceFile("docs/guide/plan.md")));
    DonneesDePaie donnees;
    int count = 0;
    for (const F_CST& constant : all<F_CST>()) {
        if (!derniereDate(donnees, constant))
            continue;
        const QString code = constant.CT_Code.text().trimmed();
        EXPECT_TRUE(guide.contains('`' + code + '`'))
            << "docs/guide/plan.md lacks " << code.toStdString()
            << " among « les chiffres de la loi, chacun à sa date »";
        ++count;
    }
    EXPECT_GT(count, 0);
}

TEST_F(PlanLoading, EachContributionIsDeclaredAndPrintedWhole)
{
    ASSERT_TRUE(ChargePlanStandard());
    std::set<std::pair<int, QString>> known;
    for (const F_TAB& code : all<F_TAB>()) {
        if (code.TA_TypeTable == TypeTable::CodeDUCS)
            known.emplace(code.TA_Caisse, code.TA_Code.text().trimmed());
    }
    for (const F_RUB& item : all<F_RUB>()) {
        const QString code = item.RU_CodeDUCS.text().trimmed();
        EXPECT_TRUE(code.isEmpty() || known.contains({item.RU_Caisse, code}))
            << item.RU_Rubrique << ": codes-ducs.txt lacks " << code.toStdString();
        const auto isGiven = [](const Operand& value) {
            return value.isCode() || value.value() != 0;
        };
        const bool ofEmployee =
            isGiven(item.RU_Elements_.TauxSalarial) || isGiven(item.RU_Elements_.MontantSal);
        EXPECT_FALSE(ofEmployee && item.RU_CodeMemo.text() == "CHARG")
            << item.RU_Rubrique << ": CHARG prints the employer's share alone";
    }
}

// The rules know items by number, and tell by a value that nobody typed one.
TEST_F(PlanLoading, WhatTheRulesNameIsInThePlan)
{
    ASSERT_TRUE(ChargePlanStandard());
    std::set<int> items;
    for (const F_RUB& item : all<F_RUB>())
        items.insert(item.RU_Rubrique);
    QFile numbers(sourceFile("src/core/payroll/constants/item_numbers.h"));
    ASSERT_TRUE(numbers.open(QFile::ReadOnly));
    static const QRegularExpression named(R"(constexpr int (\w+) = (\d+);)");
    int count = 0;
    for (const auto& each : named.globalMatch(QString(numbers.readAll()))) {
        EXPECT_TRUE(items.contains(each.captured(2).toInt())) << each.captured(0).toStdString();
        ++count;
    }
    EXPECT_GT(count, 0);

    DonneesDePaie donnees;
    for (const auto& [code, value] : valeursDeDepart)
        EXPECT_EQ(valeurDeLaSociete(donnees, code), value) << code;
    EXPECT_EQ(valeurDeLaSociete(donnees, "TP_AT"), accidentsDuPlan);
    EXPECT_EQ(valeurDeLaSociete(donnees, "PRIX_REPAS"), repasDuPlan);
}

// A payslip keeps the totals of its amounts, and those of a contribution's base. Any other sum of
// the year has to be that of a period.
TEST_F(PlanLoading, TheTotalsThatItsConstantsReadAreKept)
{
    ASSERT_TRUE(ChargePlanStandard());
    std::set<int> contributions;
    for (const F_RUB& item : all<F_RUB>()) {
        if (item.RU_type == RubriqueCotisation)
            contributions.insert(item.RU_Rubrique);
    }
    for (const F_CST_RUBRIQUE& each : all<F_CST_RUBRIQUE>()) {
        const bool total = each.CRB_MontantsACumuler & (MontantMois | MontantAnnee);
        EXPECT_TRUE(!total || contributions.contains(each.CRB_CodeRubrique) ||
                    each.CRB_Element == int(Element::MontantSalarial))
            << each.CRB_CodeRubrique;
    }
}

// What the user reads beside a code of the plan is what the declaration says with it.
TEST_F(PlanLoading, ItsOfficialCodesAreInTheListsThatTheirFieldsOffer)
{
    using namespace TypeTable;
    ASSERT_TRUE(ChargePlanStandard());
    const auto titleIn = [](const QString& list, const QString& code) {
        const TGenXmlDoc document(xmlResource(list));
        for (const QStringList& row : document.Lignes()) {
            if (row.front() == code)
                return row.back();
        }
        return QString("absent de ") + list;
    };
    const QString absences = "ZOOM/S60_G05_00_001.xml", entries = "ZOOM/S40_G01_00_002_001.xml";
    const QString departures = "ZOOM/S40_G01_00_004_001.xml", changes = "ZOOM/S41_G01_00_006.xml";
    const QString contracts = "ZOOM/S40_G10_05_012_001.xml", crc = "ZLstDadsCrc.xml";
    const QString moves = "ZLstMouvement.xml", training = "ZLstCerfa.xml";
    const QString unemployment = "ZLstAssedic.xml", report = "ZLstBilanSoc.xml";
    const std::map<int, QString> declared{{MotifAbsence, absences},
                                          {MotifDepart, departures},
                                          {NatureContrat, contracts},
                                          {TypeEntree, entries}};
    const auto tables = openFile<F_TAB>();
    for (const F_TAB& code : all<F_TAB>()) {
        const auto list = declared.find(code.TA_TypeTable);
        if (list == declared.end())
            continue;
        const QString dadsu = code.TA_CodeDADSU, title = titleIn(list->second, dadsu);
        if (code.TA_TypeTable == MotifAbsence) {
            // One on the way is declared as an accident at work.
            const bool onTheWay = code.TA_Code.text().trimmed() == "TRAJET";
            EXPECT_EQ((onTheWay ? "Accident de trajet" : title).toStdString(),
                      code.TA_Intitule.text().toStdString())
                << dadsu.toStdString() << " of " << list->second.toStdString();
        } else if (code.TA_TypeTable != NatureContrat) {
            ASSERT_TRUE(TABLE_ChercheCode(tables, MotifPeriode, dadsu)) << dadsu.toStdString();
            EXPECT_EQ(title, tables->TA_Intitule);
            EXPECT_EQ(title, titleIn(changes, dadsu));
        }
        for (const auto& [official, name] : {std::pair(dadsu, list->second),
                                             {code.TA_CodeDasCRC, crc},
                                             {code.TA_CodeMouvement, moves},
                                             {code.TA_CodeASS, unemployment},
                                             {code.TA_CodeCerfa2483, training},
                                             {code.TA_CodeBilanSocial, report}})
            EXPECT_TRUE(official.isEmpty() || !titleIn(name, official).startsWith("absent"))
                << code.TA_Code.text().toStdString() << ' ' << official.toStdString();
    }
}

// Whoever takes them needs them in the tables of a new company.
TEST_F(PlanLoading, ItHasEveryCodeThatAHireAndACategoryGive)
{
    ASSERT_TRUE(ChargePlanStandard());
    const auto lost = [](auto record) {
        decltype(record) before;
        const auto code = premierCodePerdu(
            *databaseOf(), {record.table(), recordBytes(record), recordBytes(before)});
        return code ? code->title : QString();
    };
    for (int type = TypeCategorie::Artisan; type <= TypeCategorie::Ouvrier; ++type) {
        F_ORG categorie;
        setTypeDeCategorie(categorie, type);
        EXPECT_EQ(lost(categorie), "") << type;
        F_RENSSAL fiche;
        SAL_G_DefautsSalarie(owner(), fiche);
        takeCategorie(fiche, categorie);
        EXPECT_EQ(lost(fiche), "") << type;
    }
}

class StandardPlan : public MonthTest {
protected:
    void closeMonth()
    {
        save();
        runMonths(1);
        select("1");
    }

    void pay(double salaire)
    {
        enterCumul(Cumul::SalaireMensuel, salaire);
        ASSERT_TRUE(calculate());
    }

    double base(int rubrique) { return value(rubrique, Element::Base); }

    void payFrom(DayNumber debut, DayNumber fin)
    {
        fiche().FP_Salaire_.DebutPeriodePaie = debut;
        fiche().FP_Salaire_.DateDePaie = fiche().FP_Salaire_.FinPeriodePaie = fin;
        ASSERT_TRUE(calculate());
    }

    void closePayslip(const QString& matricule = "1")
    {
        save();
        calculateAndPrint({matricule});
        select(matricule);
        ClotureParLot cloture(owner(),
                              {.mode = ModeCloture::Individuelle, .nouveauTypeDeBulletin = true});
        ASSERT_EQ(cloture.BCLO_G_ClotureSalarie(), IssueCloture::Cloture);
        ASSERT_TRUE(cloture.commit());
        select(matricule);
    }

    void edit(const QString& matricule, const std::function<void(SaisieSalarie&)>& change)
    {
        select(matricule);
        SaisieSalarie saisie(owner());
        ASSERT_TRUE(saisie.load());
        change(saisie);
        ASSERT_FALSE(saisie.prepare());
        ASSERT_TRUE(saisie.write());
        saisie.finish();
        select(matricule);
    }

    static DayNumber day(int jour, int mois, int annee = 2026)
    {
        return JourDepuisDate(jour, mois, annee);
    }
    double employer(int rubrique) { return value(rubrique, Element::MontantPatronal); }

    // The URSSAF's share and the pension fund's.
    double reduction() { return -employer(7600) - employer(7610); }

    static constexpr int Tax = 8700;
    static constexpr int T1 = 5100, T2 = 5110, CET = 5300, CET2 = 5310, CSG = 7100;
};

TEST_F(StandardPlan, FollowsTheRulesForAnyGross)
{
    hirePaid("1", 0, ModeleCadre);
    for (const double brut :
         {0.0, 812.37, 4004.99, 4005.01, 9876.54, 16020.0, 16020.5, 32040.0, 5e4}) {
        pay(brut);
        const MonthOfPay due = LawfulYear({.staff = 5, .manager = true}).pay(brut);
        for (const PayLine& line : due.lines) {
            EXPECT_NEAR(value(line.item), line.employee, 0.011) << brut << ' ' << line.item;
            EXPECT_NEAR(employer(line.item), line.employer, 0.011) << brut << ' ' << line.item;
        }
        // No other line bears anything.
        EXPECT_NEAR(cumul(Cumul::CotisationsSalariales), due.employee, 0.05) << brut;
        EXPECT_NEAR(cumul(Cumul::CotisationsPatronales), due.employer, 0.05) << brut;
        EXPECT_NEAR(cumul(Cumul::NetImposable), due.taxable, 0.05) << brut;
        EXPECT_NEAR(cumul(Cumul::CoutTotal), brut + due.employer, 0.05) << brut;
    }
}

TEST_F(StandardPlan, AnApprenticeUnderHisThresholdPaysNoContributionToTheCentime)
{
    hirePaid("1", 0, ModeleApprenti);
    for (const double brut : {412.37, 493.33, 650.55, 777.77, 811.11, 904.03}) {
        pay(brut);
        double due = 0;
        for (const int rubrique : {2200, 2210, 2220, T1, 5200, CET, 5350})
            due += value(rubrique);
        EXPECT_NEAR(due, 0, 1e-6) << brut;
        EXPECT_LT(value(2220), 0);
    }
}

// A new contribution that he is exempt from joins APP_TX_SS and APP_SS, or APP_TX_RC and APP_RC if
// it is the pension fund's (data/plan/constantes.txt).
TEST(AnApprenticeOfTheNewYear, PaysHisHealthCoverAlone)
{
    constexpr int health = 6200;
    PayrollCompany company(2027, 1);
    company.hirePaid("1", 700, ModeleApprenti);
    company.select("1");
    ASSERT_TRUE(company.calculate());
    EXPECT_NEAR(company.cumul(Cumul::CotisationsSalariales), company.value(health), 0.001);
    std::map<int, double> owed;
    for (const F_RUB& rubrique : records(openFile<F_RUB>(), 1)) {
        if (rubrique.RU_type == RubriqueCotisation && rubrique.RU_Rubrique != health)
            owed[rubrique.RU_Caisse] += company.value(rubrique.RU_Rubrique);
    }
    EXPECT_GT(owed.size(), 2u);
    for (const auto& [fund, amount] : owed)
        EXPECT_NEAR(amount, 0, 0.001) << "fund " << fund;
}

// Of his pay and of what the employer pays of his health cover, above 911.52: overtime is exempt
// with the rest of it.
TEST_F(StandardPlan, AnApprenticeOwesNoCsgOnExemptOvertime)
{
    hirePaid("1", 0, ModeleApprenti);
    fiche().FP_Contrat_.DateDebutt = JourDepuisDate(1, 1, 2026);
    for (const double brut : {700.0, 850.0, 870.0, 1100.0}) {
        pay(brut);
        enterCumul(90, 4);
        ASSERT_TRUE(calculate());
        const double overtime = value(200);
        const double above = brut + overtime - 911.52;
        ASSERT_GT(overtime, 0);
        EXPECT_NEAR(value(CSG, Element::Base) + value(7120, Element::Base),
                    above > 0 ? above * 0.9825 + 20 : 0, 0.011)
            << brut;
        EXPECT_GE(value(CSG, Element::Base), 0) << brut;
    }
}

// What is paid once he has left belongs to his last month; what he earned before he became an
// apprentice has no part in it.
TEST_F(StandardPlan, TheExemptionOfAnApprenticeIsThatOfHisMonth)
{
    constexpr int exemption = 2220, untakenLeave = 520;
    hirePaid("2", 1900);
    payFrom(day(1, 1), day(15, 1));
    closePayslip("2");
    edit("2", [](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.DateDebutt = day(16, 1);
        saisie.fiche.FP_Salaire_.BulletinModele = ModeleApprenti;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(800, Operand::Entered);
    });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 400);
    EXPECT_EQ(base(exemption), cumul(Cumul::Brut));

    hirePaid("1", 800, ModeleApprenti);
    closeMonth();
    edit("1", [](SaisieSalarie& saisie) {
        saisie.changeDepart(day(31, 1));
        saisie.fiche.FP_Societe_.MotifDepart = codeDeTableComplet(TypeTable::MotifDepart, "DEM");
        saisie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
    });
    enter(305, Element::MontantSalarial, 100);
    ASSERT_TRUE(calculate());
    EXPECT_GT(value(untakenLeave), 50);
    EXPECT_NEAR(base(exemption), 911.52 - 800, 0.01) << "what January left of it";
}

// It is worked out after the absences, and read as a part of whatever it is printed under.
TEST_F(StandardPlan, TheOvertimeOfAContractIsPrintedUnderItsSalary)
{
    hirePaid("1", 2350);
    enterCumul(Cumul::HoraireContrat, 169);
    enter(310, Element::MontantSalarial, 500);
    ASSERT_TRUE(calculate());
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    for (const FormeBulletin forme : {FormeBulletin::Detaillee, FormeBulletin::Officielle}) {
        const std::vector<LigneImprimee> lignes = composeBulletin(salarie, forme).lignes;
        const auto salaire = std::ranges::find(lignes, 100, &LigneImprimee::code);
        ASSERT_LT(salaire + 1, lignes.end());
        EXPECT_THAT((salaire + 1)->libelle.toStdString(),
                    testing::StartsWith("Dont heures sup. du contrat"));
    }
}

TEST_F(StandardPlan, TheGeneralReductionFollowsItsCurve)
{
    hirePaid("1", 0);
    constexpr double S = 12.02 * 151.67;
    for (double brut = 1700; brut < 5600; brut += 61) {
        pay(brut);
        const double x = std::min((3 * S / brut - 1) / 2, 1.0);
        const double exact = x > 0 ? 2 + 37.81 * std::pow(x, 1.75) : 0;
        // Half a step of rounding, the error of the roots and two cents.
        EXPECT_NEAR(reduction() * 100 / brut, exact, 0.005 + 0.001 + 0.001) << brut;
        EXPECT_NEAR(-employer(7610), reduction() * 6.01 / 39.81, 0.01);
    }
    for (const double brut : {0.0, -100.0}) {
        pay(brut);
        EXPECT_EQ(reduction(), 0);
    }
    // Hours that he made up on another day are no lost pay (D241-7).
    constexpr int absence = 400, madeUp = 107;
    pay(2000);
    const double whole = reduction();
    enter(absence, Element::Nombre, 7);
    enter(madeUp, Element::Nombre, 7);
    ASSERT_TRUE(calculate());
    EXPECT_GT(value(madeUp), 90);
    EXPECT_NEAR(reduction(), whole, 10);
}

TEST_F(StandardPlan, OvertimeIsRelievedAndNotTaxed)
{
    hirePaid("1", 3033.40); // 20 an hour
    ASSERT_TRUE(calculate());
    const double deductibleCsg = value(CSG);
    enterCumul(90, 4);
    enterCumul(91, 2);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(7500), -18.10); // 11.31 % of 160
    EXPECT_EQ(employer(7510), -9);
    EXPECT_EQ(value(CSG), deductibleCsg);
    EXPECT_EQ(value(7120), 15.25);
    EXPECT_NEAR(cumul(Cumul::NetImposable),
                cumul(Cumul::NetAPayer) - 160 + value(7110) + 15.25 + 20, 1e-6);

    // Above the ceiling his own rate is lower: (4 005 x 11.45 + 8 449.26 x 10.26) / 12 454.26.
    pay(11830.26); // 78 an hour
    EXPECT_NEAR(value(7500), -624 * 0.10643, 0.02);
}

// A bonus for his work and the overtime are those of all the month, though one payslip has both.
TEST_F(StandardPlan, ASecondPayslipPaysOvertimeAsASingleOneDoes)
{
    hirePaid("1", 3033.40); // 20 an hour, and 2 with the bonus
    const auto overtime = [&] {
        enter(190, Element::MontantSalarial, 303.34);
        enterCumul(90, 10);
        EXPECT_TRUE(calculate());
        return value(200);
    };
    payFrom(day(1, 1), day(15, 1));
    closePayslip();
    EXPECT_EQ(overtime(), 275);
    hirePaid("2", 3033.40);
    EXPECT_EQ(overtime(), 275);
}

TEST_F(StandardPlan, TheSizeOfTheCompanyDecidesWhatOvertimeAndSharedProfitCost)
{
    constexpr int relief = 7510, levyOnShares = 6310;
    hirePaid("1", 2000);
    enterCumul(90, 4);
    enter(557, Element::MontantSalarial, 1000);
    line(levyOnShares);
    for (const auto& [staff, relieved, levied] :
         {std::tuple(19, -6, 0), {49, -2, 0}, {50, -2, 200}}) {
        defineConstant("EFFECTIF", ConstanteValeur, [&](F_CST& constante) {
            constante.CT_Constante1 = Operand::ofValue(staff);
        });
        ASSERT_TRUE(calculate());
        EXPECT_EQ(std::pair(employer(relief), employer(levyOnShares)),
                  std::pair(double(relieved), double(levied)))
            << staff;
    }
}

TEST_F(StandardPlan, PaysThePartOfAMonth)
{
    hirePaid("1", 2000);
    const struct {
        DayNumber debut, fin;
        double brut, plafond, mutuelle, conges;
    } cases[] = {
        {day(16, 2), day(28, 2), 1000, 1859.46, 9.29, 1.16},
        {day(2, 2), day(27, 2), 2000, 3718.93, 18.57, 2.32},
        {day(31, 1), day(31, 1), 0, 129.19, 0.65, 0.08},
        {day(26, 1), day(25, 2), 2000, 4005, 20, 2.5},
        {day(26, 2), day(25, 3), 2000, 4005, 20, 2.5},
        {day(1, 1), day(15, 2), 2000, 4005, 20, 2.5},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(qPrintable(FormateDate(c.debut)));
        payFrom(c.debut, c.fin);
        EXPECT_EQ(cumul(Cumul::Brut), c.brut);
        EXPECT_EQ(value(T1, Element::Plafond), c.plafond);
        EXPECT_EQ(value(6200), c.mutuelle);
        EXPECT_NEAR(cumul(Cumul::CongesAcquis), c.conges, 0.005);
        EXPECT_EQ(cumul(Cumul::HeuresAbsence), 0);
    }
}

TEST_F(StandardPlan, TheCeilingFollowsTheHoursOfTheRecord)
{
    hirePaid("1", 2000);
    for (const auto& [heures, plafond] : {std::pair(104.0, 1275.03), {169, 1859.46}}) {
        Class_CumulSalarie& cumuls = Get_PCumulSalarie(files());
        ValeursDuContrat contrat = readValeursDuContrat(cumuls, fiche().FP_Salaire_.Type);
        contrat.salaire.HoraireBase = Operand::ofValue(heures, Operand::Entered);
        ASSERT_TRUE(writeValeursDuContrat(cumuls, fiche().FP_Salaire_.Type, contrat));
        payFrom(day(16, 2), day(28, 2));
        EXPECT_EQ(cumul(Cumul::Brut), 1000);
        EXPECT_EQ(cumul(Cumul::PlafondSalarie), plafond);
    }
    enterCumul(Cumul::HoraireContrat, 0);
    fiche().FP_Salaire_.Type = TypeSalaire::Aucun;
    payFrom(day(1, 1), day(31, 1));
    EXPECT_EQ(cumul(Cumul::PlafondSalarie), 4005);
}

TEST_F(StandardPlan, TwoPayslipsOfAMonthAddUpToOne)
{
    hirePaid("1", 4600, ModeleCadre);
    const auto figures = [&] {
        using namespace Cumul;
        std::valarray<double> values(7);
        std::ranges::transform(std::array{Brut, NetAPayer, NetImposable, CotisationsPatronales,
                                          PlafondSalarie, CongesAcquis, HeuresRemunerees},
                               std::begin(values), [&](int numero) { return cumul(numero); });
        return values;
    };
    payFrom(day(1, 1), day(31, 1));
    std::valarray<double> gap = figures();
    payFrom(day(1, 1), day(13, 1));
    gap -= figures();
    closePayslip();
    ASSERT_EQ(fiche().FP_Salaire_.DebutPeriodePaie, day(14, 1));
    ASSERT_TRUE(calculate());
    gap -= figures();
    for (const double difference : gap)
        EXPECT_NEAR(difference, 0, 0.05);
}

TEST_F(StandardPlan, NewHoursWithinAMonthArePaidFromTheirDay)
{
    constexpr double before = 7 / 22.0, after = 15 / 22.0; // of the working days of January
    hirePaid("1", 812.5);
    enterCumul(Cumul::HoraireContrat, 65);
    payFrom(day(1, 1), day(11, 1));
    EXPECT_NEAR(cumul(Cumul::Brut), 812.5 * before, 0.01);
    closePayslip();
    enterCumul(Cumul::SalaireMensuel, 1300);
    enterCumul(Cumul::HoraireContrat, 104);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::Brut), 1300 * after, 0.01);

    // Each day keeps its own price, also once the month is closed.
    closeMonth();
    ContexteEvaluation contexte(owner());
    EXPECT_NEAR(prixDeLHeure(contexte, day(5, 1)) * 3, 812.5 / 22, 0.01);
    EXPECT_NEAR(prixDeLHeure(contexte, day(20, 1)) * 4.8, 1300 / 22.0, 0.01);
}

TEST_F(StandardPlan, ALeaverIsPaidHisUntakenLeaveOnce)
{
    hirePaid("1", 2600); // 100 a day
    fiche().FP_Conges_.ResteAPrendre = 8;
    fiche().FP_Conges_.AcquisEnCours = 17.5;
    fiche().FP_Societe_.DateDepart = day(31, 1);
    enterCumul(Cumul::CongesPris, 3);
    payFrom(day(1, 1), day(15, 1));
    EXPECT_EQ(value(520), 0);
    closePayslip();

    enterCumul(Cumul::CongesPris, 1);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(520), 2400); // 8 + 17.5 + 2.5 - 3 - 1
    EXPECT_EQ(cumul(Cumul::CongesSupplementaires), -24);
    closeMonth();
    EXPECT_EQ(fiche().FP_Conges_.ResteAPrendre, 0);
    EXPECT_EQ(fiche().FP_Conges_.AcquisEnCours, 0);
    payFrom(day(1, 2), day(28, 2));
    EXPECT_EQ(value(520), 0);

    // Nobody knew that he had left when his last month was closed.
    fiche().FP_Conges_.ResteAPrendre = 8;
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(520), 800);
}

TEST_F(StandardPlan, BothStaysOfAMonthArePaid)
{
    hirePaid("1", 2200);
    save();
    runMonths(1);
    edit("1", [](SaisieSalarie& saisie) { saisie.changeDepart(day(13, 2)); });
    edit("1", [](SaisieSalarie& saisie) { saisie.changeEmbauche(day(20, 2)); });
    EXPECT_EQ(calculateAll().avecAnomalies.size(), 1) << "his first stay is not paid";
    select("1");
    payFrom(day(1, 2), day(13, 2));
    EXPECT_EQ(value(100), 1100);
    EXPECT_GT(value(520), 0) << "its leave is paid with it";
    closePayslip();
    EXPECT_EQ(fiche().FP_Salaire_.DebutPeriodePaie, day(20, 2));
    save();
    EXPECT_TRUE(calculateAll().avecAnomalies.isEmpty());
}

TEST_F(StandardPlan, AfterHisDepartureHeIsPaidOnlyWhatIsTyped)
{
    hirePaid("1", 2000);
    fiche().FP_Societe_.DateDepart = day(15, 2);
    payFrom(day(1, 2), day(15, 2));
    const double half = cumul(Cumul::Brut);
    payFrom(day(1, 2), day(28, 2));
    EXPECT_EQ(cumul(Cumul::Brut), half);

    for (const DayNumber depart : {day(31, 1), day(15, 1)}) {
        fiche().FP_Societe_.DateDepart = depart;
        ASSERT_TRUE(calculate());
        EXPECT_EQ(cumul(Cumul::Brut), 0);
        EXPECT_EQ(cumul(Cumul::CongesAcquis), 0);
        EXPECT_EQ(cumul(Cumul::NetAPayer), 0);
    }
    enter(310, Element::MontantSalarial, 500);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 500);

    // One of the same month pays for his time there.
    payFrom(day(1, 1), day(15, 1));
    closePayslip();
    enter(310, Element::MontantSalarial, 300);
    save();
    calculateAll();
    select("1");
    EXPECT_EQ(fiche().FP_Salaire_.DebutPeriodePaie, day(1, 1));
    EXPECT_EQ(fiche().FP_Salaire_.FinPeriodePaie, day(15, 1));
    EXPECT_EQ(cumul(Cumul::Brut), 300);
}

TEST_F(StandardPlan, ARegularisedStoppageGivesBackItsPayAndItsDaysOfCeiling)
{
    hirePaid("1", 5000);
    const double whole = constant("PLAFOND");
    addEvent("0110", {day(5, 1), day(11, 1)}, 35);
    ASSERT_TRUE(calculate());
    EXPECT_LT(cumul(57), whole - 900);
    constexpr int saturday = 24;
    addEvent("0110", {day(saturday, 1), day(saturday, 1)}, -35);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(57), whole, 0.01);
    EXPECT_NEAR(cumul(Cumul::Brut), 5000, 0.01);
}

TEST_F(StandardPlan, AMonthPaidWholeIsNotPaidAgain)
{
    hirePaid("1", 2000);
    payFrom(day(1, 1), day(31, 1));
    closePayslip();
    enter(310, Element::MontantSalarial, 500);
    ASSERT_EQ(fiche().FP_Salaire_.DebutPeriodePaie, day(1, 2));
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 500);
    save();
    calculateAll();
    select("1");
    EXPECT_EQ(fiche().FP_Salaire_.DebutPeriodePaie, day(1, 1));
    EXPECT_EQ(fiche().FP_Salaire_.FinPeriodePaie, day(31, 1));
    EXPECT_EQ(cumul(Cumul::Brut), 500);
    EXPECT_EQ(value(6200), 0);
    closePayslip();

    enterCumul(100, 10); // an absence that the first payslip lacked, of the 154 hours of January
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), -129.87);
    enterCumul(100, 0);
    save();

    runMonths(1);
    select("1");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2000);
}

TEST_F(StandardPlan, TheGeneralReductionIsThatOfTheWholeMonth)
{
    hirePaid("1", 2650);
    double brut = 2650, reduced = 0;
    for (const double prime : {0, 500, 1200, 3000, -2700}) {
        enter(310, Element::MontantSalarial, prime);
        save();
        calculateAll();
        select("1");
        brut += prime;
        reduced += reduction();
        const double x = (3 * 12.02 * 151.67 / brut - 1) / 2;
        const double rate = x > 0 ? 0.02 + 0.3781 * std::pow(x, 1.75) : 0;
        EXPECT_NEAR(reduced, brut * rate, brut * 0.0001 + 0.02) << brut;
        closePayslip();
    }
}

// Article L241-10, III. Health and family have their full rates here: 7.80 points more.
TEST_F(StandardPlan, AHomeHelpHasHerReliefByTheMonth)
{
    constexpr double T = 0.3201, reduced = 0.078, smic = 12.02 * 151.67;
    const auto relief = [&] { return -employer(7620) - employer(7630); };
    hirePaid("1", 0, 5);
    for (const double brut : {0., 1823.07, 2000., 2187.6, 2187.7, 2500., 2916., 2918., 4000.}) {
        pay(brut);
        const double relieved = std::min(brut, std::max(0., 3 * (1.6 * smic - brut)));
        const double due = relieved * T + (relieved > 0 ? brut * reduced : 0);
        EXPECT_NEAR(relief(), due, 0.02) << brut;
        EXPECT_EQ(reduction(), 0);
    }
    pay(2000);
    EXPECT_NEAR(relief(), 640.20 + 156, 0.01);
    EXPECT_NEAR(-employer(7630), 120.20, 0.005);

    // A bonus learnt after the payslip counts with the pay of its month.
    closePayslip();
    enter(305, Element::MontantSalarial, 500);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(640.20 + 156 + relief(), 3 * (1.6 * smic - 2500) * T + 2500 * reduced, 0.03);
}

// A car counts by the day, a flat by a quarter for each week that began, on whatever payslips.
TEST_F(StandardPlan, ABenefitTypedForAWholeMonthIsWorthItsPart)
{
    constexpr int car = 600, flat = 602;
    const struct {
        Periode stay;
        double ofTheFlat;
    } stays[] = {{{day(1, 1), day(31, 1)}, 1},
                 {{day(12, 1), day(31, 1)}, 0.75},
                 {{day(1, 1), day(10, 1)}, 0.5},
                 {{day(8, 1), day(31, 1)}, 1},
                 {{day(17, 1), day(17, 1)}, 0.25}};
    int matricule = 0;
    for (const auto& [stay, part] : stays) {
        hirePaid(QString::number(++matricule), 2000);
        fiche().FP_Societe_.DateDEmbauche = stay.debut;
        fiche().FP_Societe_.DateDepart = stay.fin == day(31, 1) ? DayNumber(0) : stay.fin;
        enter(car, Element::Base, 310);
        enter(flat, Element::Base, 92.10);
        payFrom(stay.debut, stay.fin);
        EXPECT_NEAR(value(car), 10 * (daysBetween(stay.debut, stay.fin) + 1), 0.02) << matricule;
        EXPECT_NEAR(value(flat), 92.10 * part, 0.006) << matricule;
    }
    hirePaid("9", 2000);
    enter(car, Element::Base, 310);
    enter(flat, Element::Base, 92.10);
    payFrom(day(1, 1), day(10, 1));
    EXPECT_NEAR(value(flat), 46.05, 0.006);
    closePayslip("9");
    payFrom(day(11, 1), day(31, 1));
    EXPECT_NEAR(value(flat), 46.05, 0.006);
    EXPECT_NEAR(value(car), 210, 0.02);
    closePayslip("9");
    enter(305, Element::MontantSalarial, 100);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(car) + value(flat), 0) << "a further payslip has no days";
}

TEST_F(StandardPlan, AnAmountOfTheMonthIsReportedWhenItIsTypedAgainAndMayBeEmptiedThere)
{
    constexpr int car = 600, health = 6200;
    hirePaid("1", 2000);
    enter(car, Element::MontantSalarial, 300);
    enter(health, Element::MontantSalarial, 45);
    enter(health, Element::MontantPatronal, 30);
    payFrom(day(1, 1), day(15, 1));
    closePayslip();
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(car), 0);
    enter(car, Element::MontantSalarial, 300);
    EXPECT_TRUE(
        calculate().anomalies.value(0).contains("Avantage en nature : voiture : encore 300,00"));
    // Corrected before it is emptied, and closed alone again
    for (int payslip = 0; payslip < 2; ++payslip) {
        for (const double typed : {30, 0}) {
            enter(car, Element::MontantSalarial, typed);
            enter(health, Element::MontantSalarial, typed);
            enter(health, Element::MontantPatronal, typed);
            EXPECT_EQ(bool(calculate()), typed == 0);
        }
        payslip == 0 ? closePayslip() : closeMonth();
    }
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(car), 300);
    EXPECT_EQ(value(health), 45);
    EXPECT_EQ(employer(health), 30);

    // A late payslip of January is a further one too; that of February is not.
    enter(car, Element::MontantSalarial, 0);
    payFrom(day(16, 1), day(31, 1));
    closePayslip();
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(car), 300);
    closeMonth();
    enter(car, Element::MontantSalarial, 0);
    closeMonth();
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(car), 0);
}

TEST_F(StandardPlan, WithholdsTaxAtARateTypedOnce)
{
    hirePaid("1", 2650);
    enter(Tax, Element::TauxSalarial, 10);
    closeMonth();
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::NetImposable), 2171.87); // with the employer's 20 of mutuelle
    EXPECT_EQ(value(Tax), 217.19);
    EXPECT_EQ(cumul(Cumul::NetAPayer), 1858.59);
    pay(-500);
    EXPECT_EQ(value(Tax), 0);
}

TEST_F(StandardPlan, AccidentsCostTheRateOfTheEstablishmentOrElseTheCompanys)
{
    const File<F_ETA> etablissements = openFile<F_ETA>();
    SPREMIERE(etablissements, 1);
    etablissements->ET_.AT_[0].Taux = 2.35F;
    ASSERT_TRUE(written(SMODIFIER(etablissements)));
    hirePaid("0001", 2130);
    for (const auto& [rate, due] : {std::pair(1, 50.06), std::pair(2, 21.30)}) {
        fiche().FP_DAS_.Taux_AT = Byte(rate);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(2400, Element::MontantPatronal), due);
    }
}

// An association that pays no corporation tax owes none for apprenticeship.
TEST_F(StandardPlan, AnEstablishmentOwesTheTaxesThatItsRecordSays)
{
    const File<F_ETA> etablissements = openFile<F_ETA>();
    SPREMIERE(etablissements, 1);
    hirePaid("1", 0);
    pay(2000);
    EXPECT_EQ(std::pair(employer(4310), employer(4300)), std::pair(13.60, 11.0));
    etablissements->ET_AssujTaxeProf = 0;
    ASSERT_TRUE(written(SMODIFIER(etablissements)));
    pay(2000);
    EXPECT_EQ(std::pair(employer(4310), employer(4300)), std::pair(0.0, 11.0));
}

// A fifth of what the site sells bears VAT. The raised rates are those of the year so far, and who
// leaves has the thresholds of all of it.
TEST_F(StandardPlan, TheTaxOnWagesIsThatOfTheYear)
{
    const auto tax = [&] { return employer(6400) + employer(6410) + employer(6420); };
    hirePaid("1", 0);
    pay(1500);
    EXPECT_EQ(tax(), 0) << "the site is exempt";

    const File<F_ETA> etablissements = openFile<F_ETA>();
    SPREMIERE(etablissements, 1);
    etablissements->ET_TaxeSurSalaire = 0;
    etablissements->ET_DeductionTVA = 20;
    ASSERT_TRUE(written(SMODIFIER(etablissements)));
    double taken = 0, paid = 0;
    for (const double salaire : {1500, 4000, 500}) {
        const double profitSharing = salaire / 10;
        enter(557, Element::MontantSalarial, profitSharing);
        pay(salaire);
        taken += tax();
        paid += salaire + profitSharing + 20; // with the employer's share of the health cover
        if (salaire != 500)
            closeMonth();
    }
    const auto due = [&](double months) {
        const double first = 9229 * months / 12, second = 18423 * months / 12;
        return 0.008 * (4.25 * paid + 4.25 * std::max(paid - first, 0.0) +
                        5.10 * std::max(paid - second, 0.0));
    };
    EXPECT_NEAR(taken, due(3), 0.05);
    taken -= tax();
    paid -= cumul(Cumul::Brut);
    fiche().FP_Societe_.DateDepart = day(31, 3);
    ASSERT_TRUE(calculate());
    paid += cumul(Cumul::Brut); // with his leave
    EXPECT_NEAR(taken + tax(), due(12), 0.05);
}

// He becomes permanent: the thresholds are those of what the tax bears on.
TEST_F(StandardPlan, ExemptWagesOfAnApprenticeRaiseNoTaxOnWages)
{
    constexpr int apprenti = 3, nonCadre = 1;
    const File<F_ETA> etablissements = openFile<F_ETA>();
    SPREMIERE(etablissements, 1);
    etablissements->ET_TaxeSurSalaire = 0;
    ASSERT_TRUE(written(SMODIFIER(etablissements)));
    hirePaid("1", 929.75, apprenti);
    closeMonth();
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Salaire_.BulletinModele = nonCadre;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1850, Operand::Entered);
    })("1");
    select("1");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(employer(6410), 14.10); // 4.25 % of 1,870 - 2 x 769.08
}

TEST_F(StandardPlan, WagesOfAnExemptEstablishmentRaiseNoTaxOnWagesInAnother)
{
    constexpr const char* charity = "   2";
    const File<F_ETA> sites = openFile<F_ETA>();
    SPREMIERE(sites, 1);
    sites->ET_Code = charity;
    sites->ET_TaxeSurSalaire = 0;
    ASSERT_TRUE(written(SCREER(sites)));
    hirePaid("1", 1850);
    closeMonth();
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_Etab_.Code = charity; })("1");
    select("1");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(employer(6410), 14.10);
}

// Whoever goes to another shop has the rate of its town. A payslip model may still give one.
TEST_F(StandardPlan, TheMobilityLevyFollowsTheEstablishmentOrItsLine)
{
    hirePaid("0001", 2200);
    const File<F_ETA> sites = openFile<F_ETA>();
    SPREMIERE(sites, 1);
    for (const float townsRate : {1.8F, 0.F}) {
        sites->ET_VersementMobilite = townsRate;
        ASSERT_TRUE(written(SMODIFIER(sites)));
        ASSERT_TRUE(calculate());
        EXPECT_EQ(employer(2630), townsRate == 0 ? 0 : 39.6);
        EXPECT_EQ(value(2630, Element::Base), townsRate == 0 ? 0 : 2200);
    }
    for (const double rate : {0, 2}) {
        enter(2630, Element::TauxPatronal, rate);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(2630, Element::MontantPatronal), 22 * rate);
        EXPECT_EQ(value(2630, Element::Base), rate == 0 ? 0 : 2200);
    }
}

TEST_F(StandardPlan, WhoWasHiredInAClosedMonthIsReportedUntilItIsPaid)
{
    hirePaid("1", 2000);
    closeMonth();
    hirePaid("2", 2000);
    const auto report = [&](DayNumber debut, DayNumber fin) {
        select("2");
        fiche().FP_Societe_.DateDEmbauche = day(12, 1);
        payFrom(debut, fin);
        save();
        return calculateAll().avecAnomalies;
    };
    EXPECT_EQ(report(day(1, 2), day(28, 2)), QStringList{"2"});
    EXPECT_EQ(report(day(12, 1), day(31, 1)), QStringList());

    // Nor is he paid twice for what another program paid.
    select("2");
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(files());
    F_CUMSAL& gross = *CSAL_X_Free_Cum_sal(cumuls, Cumul::Brut);
    gross.VB_.ValeurCum_.Annee = 1500;
    CSAL_X_Ecr_Cum_Sal(cumuls, gross);
    save();
    EXPECT_EQ(report(day(1, 2), day(28, 2)), QStringList());
}

TEST_F(StandardPlan, AbsencesTakeNoMoreThanTheSalaryAndANegativeNetIsReported)
{
    hirePaid("1", 2000);
    enterCumul(100, 100);
    enterCumul(101, 54);
    save();
    hirePaid("2", 2000);
    enter(100, Element::MontantSalarial, -300);
    save();

    const BilanCalcul bilan = calculateAll();
    EXPECT_EQ(bilan.calcules, 2);
    EXPECT_EQ(bilan.avecAnomalies, QStringList({"1", "2"}));
    EXPECT_TRUE(lot.anomalies.value(0).contains("brut est négatif"));
    select("1");
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_EQ(cumul(Cumul::NetAPayer), -21.94);
    select("2");
    EXPECT_EQ(cumul(Cumul::Brut), -300);
    EXPECT_EQ(base(T1), -300);
}

TEST_F(StandardPlan, RegularisesCeilingsOverTheYear)
{
    hirePaid("1", 0);
    pay(3000);
    EXPECT_EQ(base(CET), 0);
    closeMonth();

    pay(6000);
    EXPECT_EQ(base(T1), 5010);
    EXPECT_EQ(base(T2), 990);
    EXPECT_EQ(base(CET), 8010);
    EXPECT_EQ(base(CET2), 990);
    EXPECT_EQ(base(CSG), 5915);
    closeMonth();

    // The year falls back under the ceiling: bracket 2 and the CET are given back.
    pay(1000);
    EXPECT_EQ(base(T1), 1990);
    EXPECT_EQ(base(T2), -990);
    EXPECT_EQ(base(CET), -8010);
    EXPECT_EQ(base(CET2), -990);
    EXPECT_EQ(base(CSG), 1002.5);
}

TEST_F(StandardPlan, AssessesEachMonthAloneWithoutRegularisation)
{
    hirePaid("1", 0);
    fiche().FP_Salaire_.RegulSystematique = 0;
    pay(6000);
    closeMonth();
    pay(3000);
    EXPECT_EQ(base(T1), 3000);
    EXPECT_EQ(base(T2), 0);
    EXPECT_EQ(base(CET), 0);
}

TEST_F(StandardPlan, PaysOvertimeBonusAbsenceLeaveAndTakesAnAdvance)
{
    hirePaid("1", 3033.40); // 20 an hour
    enterCumul(90, 4);
    enterCumul(100, 7);
    enterCumul(Cumul::CongesPris, 2);
    enter(310, Element::MontantSalarial, 250);
    enter(8500, Element::MontantSalarial, 500);
    ListeResultat liste;
    ASSERT_TRUE(calculate(&liste));

    EXPECT_EQ(value(200), 100);
    EXPECT_EQ(value(400), 137.88); // a day of 22
    EXPECT_EQ(value(415), 0);
    EXPECT_EQ(value(500), 233.34);
    EXPECT_EQ(cumul(Cumul::Brut), 3245.52);
    EXPECT_EQ(cumul(Cumul::HeuresTravaillees), 148.67);
    EXPECT_EQ(cumul(Cumul::CongesAcquis), 2.5);
    EXPECT_EQ(cumul(Cumul::JoursOuvres), 22);
    EXPECT_NEAR(liste.totalGains, 3245.52, 1e-6);
    EXPECT_NEAR(liste.totalCotisationsPatronales, cumul(Cumul::CotisationsPatronales), 1e-6);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), 3245.52 - liste.totalCotisationsSalariales - 500, 1e-6);
}

TEST_F(StandardPlan, TheGeneralReductionCountsTheMonthsOfAnotherProgram)
{
    hirePaid("1", 2650);
    ASSERT_TRUE(calculate());
    const double month = reduction();
    const auto total = [&](int numero, double annee) {
        F_CUMSAL& cumul = *CSAL_X_Free_Cum_sal(Get_PCumulSalarie(files()), numero);
        cumul.VB_.ValeurCum_.Annee = annee;
        CSAL_X_Ecr_Cum_Sal(Get_PCumulSalarie(files()), cumul);
    };
    total(Cumul::Brut, 5 * 2650);
    total(Cumul::HeuresRemunerees, 5 * 151.67);
    line(7600).cotisation()->CB_Rub_.Montantpar_.Annee = -5 * month;
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(reduction(), month, 0.06);
    // A bonus gives some of the year's back.
    enter(310, Element::MontantSalarial, 3000);
    ASSERT_TRUE(calculate());
    const double brut = 6 * 2650 + 3000, x = (3 * 6 * 12.02 * 151.67 / brut - 1) / 2;
    EXPECT_NEAR(reduction(), brut * (0.02 + 0.3781 * std::pow(x, 1.75)) - 5 * month, 1.5);
}

// --- Absences, with what the law gives to the cent

TEST_F(StandardPlan, AnAbsenceCostsItsPartOfTheMonth)
{
    hirePaid("1", 2000);
    payFrom(day(1, 1), day(31, 1));
    enterCumul(100, 21 * 7);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 90.91); // one day of 22
    enterCumul(100, 0);
    closeMonth();
    enterCumul(101, 15 * 7);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 500); // 5 days of 20
    enter(400, Element::MontantSalarial, 100);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 400); // an amount that was typed stays whole

    // Those of another month too, without its dates.
    enter(400, Element::MontantSalarial, 0);
    enterCumul(101, 140 + 70);
    save();
    calculateAll();
    EXPECT_TRUE(lot.anomalies.join('\n').contains("dépassent de 1 000,00"));

    hirePaid("2", 1850);
    enterCumul(100, 3.5);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 1803.75); // half a day of 20, whose price is rounded twice
}

TEST_F(StandardPlan, WhoIsIllAndPaidKeepsHisNetBeforeTaxAndTheReduction)
{
    hirePaid("1", 2000);
    ASSERT_TRUE(calculate());
    const double net = cumul(Cumul::NetAPayer), whole = reduction();
    EXPECT_EQ(net, 1561.25);
    EXPECT_EQ(whole, 629.40);

    enterCumul(101, 105);
    ASSERT_TRUE(calculate());
    enter(420, Element::MontantSalarial, 2000 - cumul(Cumul::Brut));
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2000);
    EXPECT_NEAR(reduction(), whole, 0.01);

    enter(430, Element::MontantSalarial, 558.96);
    enter(8200, Element::MontantSalarial, 521.51);
    for (const double rate : {0, 10}) {
        enterCumul(Cumul::TauxImpot, rate);
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(cumul(Cumul::NetAPayer) + value(Tax), net, 0.011) << rate;
        // The minimum wage falls with the pay, so the coefficient stays.
        EXPECT_NEAR(reduction(), cumul(Cumul::Brut) * 0.3147, 0.2);
    }
    EXPECT_NEAR(base(Tax), cumul(Cumul::NetImposable) + 0.962 * 558.96, 0.01);
    // Severance pay is not taken back.
    enter(8050, Element::MontantSalarial, 1500);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::NetAPayer) + value(Tax), net + 1500, 0.011);
}

TEST_F(StandardPlan, DaysOfAbsenceWithoutPayLowerTheCeiling)
{
    hirePaid("1", 6000, ModeleCadre);
    runMonths(1);
    select("1");
    const auto ceiling = [&] {
        EXPECT_TRUE(calculate());
        return value(2200, Element::Plafond);
    };
    addEvent("0110", {day(16, 2), day(28, 2)}, 70);
    addEvent("0100", {day(3, 2), day(3, 2)}, 3); // some hours of a day
    EXPECT_EQ(ceiling(), 2145.54);               // 15 days of 28
    enter(420, Element::MontantSalarial, 1000);
    EXPECT_EQ(ceiling(), 4005);
    enter(420, Element::MontantSalarial, 0);
    closeMonth();
    addEvent("0110", {day(1, 3), day(15, 3)}, 70);
    EXPECT_EQ(ceiling(), 2067.10); // 16 days of 31
    addEvent("0100", {day(18, 3), day(18, 3)}, 7);
    EXPECT_EQ(ceiling(), 1937.90);
}

// Article 81, 8° of the tax code. They may come a month later.
TEST_F(StandardPlan, TheBenefitsOfAnAccidentAtWorkAreTaxedByHalf)
{
    hirePaid("1", 2400);
    runMonths(1);
    select("1");
    const auto taxed = [&] {
        enter(430, Element::MontantSalarial, 300);
        EXPECT_TRUE(calculate());
        return value(8700, Element::Base) - cumul(Cumul::NetImposable);
    };
    addEvent("0120", {day(2, 2), day(13, 2)}, 70);
    EXPECT_NEAR(taxed(), 300 * 0.962 / 2, 0.005);
    closeMonth();
    EXPECT_NEAR(taxed(), 300 * 0.962 / 2, 0.005);
    addEvent("0110", {day(2, 3), day(13, 3)}, 70);
    EXPECT_NEAR(taxed(), 300 * 0.962, 0.005);
}

// The employer withholds their tax for two months of a stoppage, up to 11 March here. Those of
// March may come in April.
TEST_F(StandardPlan, AdvancedBenefitsAreTaxedForTwoMonthsOfAStoppage)
{
    hirePaid("1", 2400);
    const Periode months[] = {
        {day(12, 1), day(31, 1)}, {day(1, 2), day(28, 2)}, {day(1, 3), day(31, 3)}, {}};
    for (const double taxed : {1., 1., 11 / 31., 11 / 31.}) {
        const Periode& away = months[DateDepuisJour(fiche().FP_Salaire_.FinPeriodePaie).mois - 1];
        if (away.debut != 0)
            addEvent("0110", away, 100);
        enter(430, Element::MontantSalarial, 300);
        EXPECT_TRUE(calculate());
        EXPECT_NEAR(value(8700, Element::Base) - cumul(Cumul::NetImposable), 300 * 0.962 * taxed,
                    0.005);
        save();
        runMonths(1);
        select("1");
    }
}

// The parts of 373.33, 354.17, 355.83 and 352.50 of his net, and a third of the rest, may be
// seized.
TEST_F(StandardPlan, ANegativeNetIsTakenBackFromWhatMayBeSeizedOfTheNextOnes)
{
    constexpr int takenBack = 8550, advance = 8500;
    constexpr Element amount = Element::MontantSalarial;
    constexpr double net = 1561.25, debt = 938.75, part = 255.18;
    hirePaid("1", 2000);
    enter(advance, amount, net + debt);
    closeMonth();
    for (const int calculation : {1, 2}) {
        SCOPED_TRACE(calculation);
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(value(takenBack, amount), part, 0.005);
        EXPECT_NEAR(cumul(Cumul::NetAPayer), net - part, 0.005);
    }
    calculateAll();
    EXPECT_TRUE(lot.anomalies.join('\n').contains("683,57"));

    // An advance has left him less than that, and must not make him owe more.
    select("1");
    enter(advance, amount, net - 100);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(takenBack, amount), 100, 0.005);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), 0, 0.005);
    closeMonth();

    // A garnishment comes first.
    enter(8560, amount, 200);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(takenBack, amount), part - 200, 0.005);
    enter(8560, amount, 0);

    // What is typed in its place is meant, and the rest comes later.
    enter(takenBack, amount, 0);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net, 0.005);
    closeMonth();
    enter(takenBack, amount, 500);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net - 500, 0.005);

    closeMonth();

    // A month in two payslips is one month.
    payFrom(day(1, 5), day(15, 5));
    const double first = value(takenBack, amount);
    EXPECT_GT(first, 0);
    closePayslip();
    ASSERT_TRUE(calculate());
    const double second = value(takenBack, amount);
    EXPECT_NEAR(first + second, part, 0.02);
    closeMonth();
    for (const double due : {debt - 100 - 500 - first - second, 0.0, 0.0}) {
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(value(takenBack, amount), due, 0.005);
        closeMonth();
    }
}

TEST_F(StandardPlan, WhoeverPaysANegativeNetBackHimselfOwesNothingAndHasHisWholeNet)
{
    constexpr Element amount = Element::MontantSalarial;
    constexpr double net = 1561.25, debt = 938.75;
    hirePaid("1", 2000);
    enter(8500, amount, net + debt);
    closeMonth();
    enter(8550, amount, debt);
    enter(8500, amount, -debt);
    save();
    calculateAll();
    EXPECT_EQ(lot.anomalies.join('\n'), QString());
    select("1");
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net, 0.005);
    closeMonth();
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net, 0.005);
}

TEST_F(StandardPlan, ANegativeNetThatWasAnErrorOfItsPayslipIsNotTakenBack)
{
    constexpr int advance = 8500, takenBack = 8550;
    constexpr auto amount = std::size_t(Element::MontantSalarial);
    hirePaid("1", 2000);
    enter(advance, Element::MontantSalarial, 2500);
    closeMonth();
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    const auto correctTo = [&](double typed) {
        const F_HAFF payslip = bulletinsClotures(donnees, salarie.salarie->SA_No_Salarie).back();
        const auto lines = lignesDuBulletin(donnees, payslip);
        const LigneCloturee line = *std::ranges::find(lines, advance, &LigneCloturee::code);
        LigneCloturee corrected = line;
        corrected.valeurs[amount] = typed;
        std::vector<LigneCloturee> all = cumulsCorriges(donnees, payslip, line, corrected);
        all.push_back(corrected);
        EXPECT_FALSE(corrigeHistorique(salarie, all));
    };
    for (const auto& [typed, due] : {std::pair(1600, 38.75), {250, 0.0}}) {
        correctTo(typed);
        select("1");
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(value(takenBack, Element::MontantSalarial), due, 0.005);
        save();
    }
}

// The calculation names it, and the user types it.
TEST_F(StandardPlan, APlanFromBeforeLeavesANegativeNetToItsUser)
{
    changeItem(8550, [](F_RUB& item) { item.RU_Elements_.MontantSal = item.RU_plafond = {}; });
    hirePaid("1", 2000);
    enter(8500, Element::MontantSalarial, 2500);
    save();
    runMonths(1);
    const auto warnings = [&] {
        calculateAll();
        select("1");
        return lot.anomalies.join('\n');
    };
    EXPECT_TRUE(warnings().contains("938,75"));
    enter(8550, Element::MontantSalarial, 500);
    save();
    EXPECT_TRUE(warnings().contains("438,75"));
    runMonths(1);
    EXPECT_TRUE(warnings().contains("438,75"));
    enter(8550, Element::MontantSalarial, 438.75);
    save();
    EXPECT_EQ(warnings(), QString());
    runMonths(10); // into the next year
    EXPECT_EQ(warnings(), QString());
    enter(8550, Element::MontantSalarial, 438.75);
    save();
    EXPECT_TRUE(warnings().contains("dépasse de 438,75"));
}

TEST_F(StandardPlan, AGarnishmentComesOffTheNetAloneAndComesBackEachMonth)
{
    hirePaid("1", 2000);
    ASSERT_TRUE(calculate());
    const auto others = [&] {
        return std::tuple(cumul(Cumul::Brut), cumul(Cumul::NetImposable),
                          value(8700, Element::MontantSalarial),
                          value(8900, Element::MontantSalarial));
    };
    const auto free = others();
    const double net = cumul(Cumul::NetAPayer);
    enter(8560, Element::MontantSalarial, 180);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(others(), free);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net - 180, 0.005);
    save();
    runMonths(1);
    select("1");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(8560, Element::MontantSalarial), 180);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net - 180, 0.005);
}

TEST_F(StandardPlan, AGarnishmentLeavesWhatTheLawSaysAndAsksTheSameNextMonth)
{
    constexpr int seizure = 8560, alimony = 8565, absentHours = 100;
    constexpr double leftInAnyCase = 646.52;
    constexpr Element amount = Element::MontantSalarial;
    hirePaid("1", 2000);
    enter(8700, Element::TauxSalarial, 5); // the tax comes off first
    enter(seizure, amount, 200);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(seizure, amount), 200);
    enterCumul(absentHours, 60);
    EXPECT_EQ(calculate().anomalies.size(), 1);
    const double withheld = value(seizure, amount);
    EXPECT_GT(withheld, 0);
    EXPECT_LT(withheld, 200);
    calculate();
    EXPECT_EQ(value(seizure, amount), withheld);
    save();
    runMonths(1);
    select("1");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(seizure, amount), 200);

    // Alimony comes first, and may take all but that.
    enter(alimony, amount, 5000);
    EXPECT_EQ(calculate().anomalies.size(), 2);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), leftInAnyCase, 0.005);
    EXPECT_EQ(value(seizure, amount), 0);
    enter(600, amount, 500); // a car feeds nobody
    calculate();
    EXPECT_NEAR(cumul(Cumul::NetAPayer), leftInAnyCase, 0.005);
}

TEST_F(StandardPlan, TypedHoursLeaveOutTheLeaveOfWhoIsPaidByTheHour)
{
    hirePaid("1", 0);
    fiche().FP_Salaire_.Type = TypeSalaire::Horaire;
    enterCumul(Cumul::SalaireHoraire, 15);
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2275.05);
    enterCumul(Cumul::HeuresPeriode, 120);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 2325.01);
}

TEST_F(StandardPlan, LeaveIsPaidTheTenthWhenThatIsBetter)
{
    hirePaid("1", 2600); // 100 a day
    enterCumul(Cumul::CongesPris, 6);
    const struct {
        double brut, acquis, paye;
    } cases[] = {{0, 0, 600}, {30000, 30, 600}, {36000, 30, 720}, {12000, 10, 720}};
    for (const auto& c : cases) {
        fiche().FP_Conges_.CumulsBrutPrecedent = c.brut;
        fiche().FP_Conges_.AcquisPrecedent = c.acquis;
        fiche().FP_Conges_.ResteAPrendre = 10;
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(510), c.paye) << c.brut;
        EXPECT_EQ(cumul(Cumul::Brut), 2000 + c.paye);
    }
}

// 10 % of 40 hours of nights, at 15.17: a day of leave has its part of them. In the first month its
// own nights tell: those of 20 days of 26.
TEST_F(StandardPlan, LeaveHasThePremiumsThatHeHadBefore)
{
    constexpr int night = 308;
    hirePaid("1", 2600);
    enter(night, Element::Nombre, 40);
    enter(night, Element::TauxSalarial, 10);
    ASSERT_TRUE(calculate());
    const double premium = value(night);
    ASSERT_GT(premium, 60);
    fiche().FP_Conges_.ResteAPrendre = 10;
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 600 + 6 * premium / 20, 0.03);
    fiche().FP_Conges_.ResteAPrendre = 26;
    enterCumul(Cumul::CongesPris, 25.5); // the nights are those of the month before
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 2550, 0.03);
    fiche().FP_Conges_.ResteAPrendre = 10;
    enterCumul(Cumul::CongesPris, 0);
    ASSERT_TRUE(calculate());
    closeMonth();
    enter(night, Element::Nombre, 0);
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(500), 600);
    EXPECT_NEAR(value(510), 600 + 6 * premium / 26, 0.03);
    fiche().FP_Contrat_.DateDebutt = day(1, 2); // he came back to another team
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(510), 600);

    fiche().FP_Contrat_.DateDebutt = 0;
    enterCumul(Cumul::CongesPris, 0);
    ASSERT_TRUE(calculate());
    closeMonth();
    isAbsent("1", "0200", {day(9, 2), day(14, 2)}, {}); // learnt in March
    select("1");
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 700 + 7 * premium / 26, 0.03);
}

// The nights after his leave would be those of it otherwise.
TEST_F(StandardPlan, LeaveAfterAMaternityHasThePremiumsBeforeIt)
{
    constexpr int night = 308, back = 6;
    hirePaid("1", 2600);
    enter(night, Element::Nombre, 40);
    ASSERT_TRUE(calculate());
    const double premium = value(night);
    closeMonth();
    enter(night, Element::Nombre, 0);
    save();
    isAbsent("1", "0130", {day(1, 2), day(31, back - 1)}, {});
    for (int month = 2; month < back; ++month) {
        select("1");
        ASSERT_TRUE(calculate());
        EXPECT_EQ(cumul(Cumul::Brut), 0);
        closeMonth();
    }
    enter(night, Element::Nombre, 80);
    fiche().FP_Conges_.ResteAPrendre = 10;
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 600 + 6 * premium / 26, 0.03);
}

// A week has one Sunday, whatever hours he works in it.
TEST_F(StandardPlan, LeaveHasAsManySundaysAfterOtherHours)
{
    constexpr int sunday = 306;
    hirePaid("1", 2600);
    enter(sunday, Element::Nombre, 14);
    ASSERT_TRUE(calculate());
    const double premium = value(sunday);
    ASSERT_GT(premium, 60);
    closeMonth();
    enter(sunday, Element::Nombre, 0);
    enterCumul(Cumul::HoraireContrat, 75.835);
    enterCumul(Cumul::SalaireMensuel, 1300);
    fiche().FP_Conges_.ResteAPrendre = 10;
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 300 + 6 * premium / 26, 0.03);
}

// He doesn't eat at work meanwhile (L3141-25). In the first month its own meals tell: 16 for the
// salary of 20 days of 26.
TEST_F(StandardPlan, LeaveHasTheMealsThatHeHasAtWork)
{
    constexpr int meals = 604;
    constexpr double meal = 5.5;
    hirePaid("1", 2600);
    enter(meals, Element::Nombre, 16);
    fiche().FP_Conges_.ResteAPrendre = 20;
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 600 + 6 * 16 * meal / 20, 0.03);
    closeMonth();
    enter(meals, Element::Nombre, 0);
    ASSERT_TRUE(calculate());
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 600 + 6 * 16 * meal / 20, 0.03);
    // A raise doesn't raise their price.
    enterCumul(Cumul::SalaireMensuel, 3900);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 900 + 6 * 16 * meal / 20, 0.03);
}

// Four weeks are a month (L3141-4), and a part of a day is one (L3141-7); less has its part.
TEST_F(StandardPlan, ATrialOfFourWeeksEarnsThreeDays)
{
    for (const auto& [jours, due] : {std::pair(28, 300.0), {21, 0.0}}) {
        hirePaid(QString::number(jours), 2600);
        fiche().FP_Societe_.DateDEmbauche = day(5, 1);
        fiche().FP_Societe_.DateDepart = addDays(day(5, 1), jours - 3); // a Friday
        payFrom(day(1, 1), day(31, 1));
        if (due != 0)
            EXPECT_EQ(value(520), due);
        else
            EXPECT_LT(value(520), 250);
    }
    // Hours of short-time work earn leave as others do (article R5122-11).
    hirePaid("1", 2600);
    fiche().FP_Societe_.DateDEmbauche = day(5, 1);
    fiche().FP_Societe_.DateDepart = day(30, 1);
    save();
    isAbsent("1", "0160", {day(14, 1), day(14, 1)}, 3.5);
    select("1");
    payFrom(day(1, 1), day(31, 1));
    EXPECT_EQ(value(520), 300);
}

// Of an officer who has a contract beside his mandate, the record says whether he is insured.
TEST_F(StandardPlan, WhoHasNoUnemploymentInsuranceHasNoGeneralReductionEither)
{
    constexpr int unemployment = 4100, guarantee = 4110, reduction = 7600, csg = 7100;
    hirePaid("1", 2000);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(employer(unemployment), 80);
    EXPECT_EQ(employer(guarantee), 5);
    EXPECT_LT(employer(reduction), 0);
    const double paid = value(csg);
    fiche().FP_AssujettissementAssedic = 1;
    ASSERT_TRUE(calculate());
    for (const int item : {unemployment, guarantee, reduction, 7610})
        EXPECT_EQ(employer(item), 0) << item;
    EXPECT_EQ(value(csg), paid);
}

TEST_F(StandardPlan, AFixedTermContractEndsWithItsTenthAndThatOfTheLeave)
{
    hirePaid("1", 2000);
    fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
    fiche().FP_Contrat_.DateDebutt = day(1, 1);
    enter(310, Element::MontantSalarial, 400);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(employer(4320), 24);
    EXPECT_EQ(value(610), 0);
    closeMonth();
    closeMonth();
    fiche().FP_Societe_.DateDepart = day(31, 3);
    const struct {
        const char *contrat, *motif;
        double prime;
    } cases[] = {{"CDD", "FIN", 640}, {"CDD", "RUP", 640},    {"CDD", "DEM", 0},
                 {"CDD", "FAU", 0},   {"CDD", "LIC", 640},    {"CDI", "LIC", 0},
                 {"CDD", "DEC", 640}, {"APPRENTI", "FIN", 0}, {"SAISON", "FIN", 0},
                 {"PRO", "FIN", 0},   {"AIDE", "FIN", 0}};
    for (const auto& c : cases) {
        fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, c.contrat);
        fiche().FP_Societe_.MotifDepart = codeDeTableComplet(TypeTable::MotifDepart, c.motif);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(610), c.prime) << c.contrat << ' ' << c.motif;
    }
    // 7.5 days: the tenth of 6,400 and of the indemnity is better than 7.5 x 76.92.
    fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
    fiche().FP_Societe_.MotifDepart = codeDeTableComplet(TypeTable::MotifDepart, "FIN");
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(520), 704, 0.04);
}

// L6331-6
TEST_F(StandardPlan, TheTrainingOfAFixedTermContractIsGivenBackOnceItIsPermanent)
{
    hirePaid("1", 2000);
    const auto pays = [this](const char* contract, double due) {
        fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, contract);
        fiche().FP_Contrat_.DateDebutt = day(1, 1);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(employer(4320), due) << contract;
    };
    pays("PRO", 0);
    pays("CDD", 20);
    closeMonth();
    pays("CDD", 20);
    closeMonth();
    pays("CDI", -40);
    closeMonth();
    pays("CDI", 0);
}

TEST_F(StandardPlan, WhatIsTypedForADepartureGoesWithIt)
{
    hirePaid("1", 2600);
    fiche().FP_Conges_.CumulsBrutPrecedent = 31200;
    fiche().FP_Conges_.AcquisPrecedent = 30;
    fiche().FP_Conges_.ResteAPrendre = 7.5;
    save();
    const auto leaves = [this](DayNumber date, const char* motif) {
        edit("1", [&](SaisieSalarie& saisie) {
            saisie.changeDepart(date);
            saisie.fiche.FP_Societe_.MotifDepart =
                codeDeTableComplet(TypeTable::MotifDepart, motif);
        });
        EXPECT_TRUE(calculate());
        return value(520);
    };
    const auto answers = [this](const char* question, double given) {
        TGestionReponses reponses(owner(), NiveauReponses::Bulletin);
        reponses.ConstruitLignes("1");
        for (LigneReponse& ligne : reponses.lignes) {
            if (ligne.question.QUEST_Code == question)
                ligne.valeur.nombre = given;
        }
        EXPECT_TRUE(reponses.EnregistreReponses("1"));
        EXPECT_TRUE(calculate());
        return value(520);
    };
    const double whole = leaves(day(31, 1), "LIC");
    EXPECT_NEAR(whole, 7.5 * 104 + 3 * 100, 0.05); // 2.5 days of this year are due whole
    EXPECT_EQ(leaves(day(31, 1), "MAR"), whole) << "the other firm doesn't take it over";
    EXPECT_EQ(leaves(day(31, 1), "TRA"), 0);
    EXPECT_EQ(answers("Z_CONGES", 2), 208);
    EXPECT_EQ(answers("Z_CONGES", 0), 0);
    EXPECT_EQ(leaves(day(31, 1), "LIC"), whole);

    const auto isAsked = [&] {
        TGestionReponses reponses(owner(), NiveauReponses::Bulletin);
        reponses.ConstruitLignes("1");
        return std::ranges::any_of(reponses.lignes, [&](const LigneReponse& ligne) {
            return ligne.question.QUEST_Code == "Z_CONGES" && suitsDeparture(ligne, fiche());
        });
    };
    EXPECT_TRUE(isAsked());
    fiche().FP_CodeCaisseDeCongesPayes = 1; // it pays them
    EXPECT_FALSE(isAsked());
    fiche().FP_CodeCaisseDeCongesPayes = 0;
    EXPECT_EQ(answers("Z_CONGES", 2), 208);
    // So does what was typed for a former reason.
    answers("Z_RUPTURE", 2000);
    save();
    EXPECT_EQ(leaves(day(31, 1), "RUP"), whole);
    EXPECT_EQ(value(8050), 0);
    answers("Z_RUPTURE", 3700);
    save();
    edit("1", [&](SaisieSalarie& saisie) {
        saisie.changeDepart(0);
        ASSERT_FALSE(saisie.prepare());
        EXPECT_TRUE(saisie.remarque().endsWith("700,00")) << saisie.remarque().toStdString();
    });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(8050), 0);
    EXPECT_EQ(leaves(day(31, 1), "LIC"), whole);

    // What the last payslip leaves open is named.
    const auto remarks = [this] {
        save();
        calculateAll();
        select("1");
        return lot.anomalies.join('\n');
    };
    EXPECT_EQ(remarks(), "");
    enterCumul(Cumul::CongesPris, 12);
    EXPECT_TRUE(remarks().contains("Il a pris 1,50 jour"));
    enterCumul(Cumul::CongesPris, 0);
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(rubriques, 520);
    ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
    desactiveRubrique(Get_PBulletinSalarie(files()), *rubriques);
    EXPECT_TRUE(remarks().contains("Congés non pris au départ"));
    fiche().FP_CodeCaisseDeCongesPayes = 1;
    EXPECT_FALSE(remarks().contains("Congés non pris au départ"));
    fiche().FP_CodeCaisseDeCongesPayes = 0;
    fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
    fiche().FP_Societe_.MotifDepart.clear();
    EXPECT_TRUE(remarks().contains("sans motif de départ"));
}

// One company, sixteen months, and what each of these lives is due when something had been settled.
TEST_F(StandardPlan, WhatADepartureSettledIsNotPaidAgain)
{
    const auto contract = [this](const char* nature) {
        fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, nature);
    };
    const auto leaves = [this](const char* matricule, DayNumber depart) {
        edit(matricule, [=](SaisieSalarie& saisie) {
            saisie.changeDepart(depart);
            if (depart != 0)
                saisie.fiche.FP_Societe_.MotifDepart =
                    codeDeTableComplet(TypeTable::MotifDepart, "FIN");
        });
    };
    const auto paid = [this](const char* matricule, int rubrique) {
        select(matricule);
        EXPECT_TRUE(calculate());
        save();
        return value(rubrique);
    };
    const auto takes = [this](const char* matricule, double days) {
        select(matricule);
        enterCumul(Cumul::CongesPris, days);
        save();
    };
    for (const char* matricule : {"PERMANENT", "PROLONGED", "TWICE", "BACK", "SEASON"}) {
        hirePaid(matricule, 2000);
        contract("CDD");
        fiche().FP_Contrat_.DateDebutt = day(1, 1);
        save();
    }
    hirePaid("YEAR2", 2600);
    hirePaid("BONUS", 2000);
    hirePaid("HIGH", 6000, ModeleCadre);
    hirePaid("EACH", 6000, ModeleCadre);
    fiche().FP_Salaire_.RegulSystematique = 0;
    save();
    hirePaid("LEAVE", 2600);

    runMonths(2);
    leaves("PROLONGED", day(31, 3));
    leaves("BACK", day(31, 3));
    EXPECT_EQ(paid("PROLONGED", 610), 600);
    runMonths(1);
    leaves("PROLONGED", 0);
    leaves("PERMANENT", day(30, 4));
    runMonths(1);
    edit("PERMANENT", [](SaisieSalarie& saisie) { saisie.changeEmbauche(day(1, 5)); });
    contract("CDI");
    save();

    runMonths(1); // June
    leaves("PROLONGED", day(30, 6));
    EXPECT_EQ(paid("PROLONGED", 610), 600);
    leaves("TWICE", day(15, 6));
    payFrom(day(1, 6), day(15, 6));
    closePayslip("TWICE");
    leaves("TWICE", day(19, 6));
    payFrom(day(16, 6), day(19, 6));
    EXPECT_EQ(value(610), 36.36);
    save();
    runMonths(1);

    takes("PERMANENT", 6);
    EXPECT_EQ(paid("PERMANENT", 510), 470.77); // 3 days of May at 76.92, and 3 of June at 80
    takes("YEAR2", 11);
    edit("BACK", [](SaisieSalarie& saisie) { saisie.changeEmbauche(day(1, 7)); });
    runMonths(5);
    leaves("BACK", day(31, 12));
    EXPECT_EQ(paid("BACK", 610), 1200);
    // A bonus of the last month bears the same contributions on that payslip and in January, whose
    // rates are others.
    const auto contributions = [this](const char* matricule, double bonus) {
        select(matricule);
        enter(310, Element::MontantSalarial, bonus);
        EXPECT_TRUE(calculate());
        save();
        return std::pair(cumul(Cumul::CotisationsSalariales), cumul(Cumul::CotisationsPatronales));
    };
    std::map<const char*, std::pair<double, double>> due;
    for (const char* matricule : {"BONUS", "HIGH", "EACH"}) {
        leaves(matricule, day(31, 12));
        const auto [salarial, patronal] = contributions(matricule, 400);
        const auto [salarialSeul, patronalSeul] = contributions(matricule, 0);
        due[matricule] = {salarial - salarialSeul, patronal - patronalSeul};
    }
    runMonths(1);
    constantIs("TS_VIEIL_P", 7.5);
    constantIs("TP_FAMILLE", 6);
    for (const auto& [matricule, parts] : due) {
        edit(matricule, [](SaisieSalarie& saisie) {
            saisie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
        });
        const auto [salarial, patronal] = contributions(matricule, 400);
        EXPECT_NEAR(salarial, parts.first, 0.03) << matricule;
        EXPECT_NEAR(patronal, parts.second, 0.03) << matricule;
    }
    select("BONUS");
    const double lawful = LawfulYear({}).pay(400, {.part = 0, .of = 12}).employee;
    EXPECT_NEAR(cumul(Cumul::CotisationsSalariales), lawful, 0.001);

    // Nobody knew in December that he was leaving.
    edit("LEAVE", [](SaisieSalarie& saisie) {
        saisie.changeDepart(day(31, 12));
        saisie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
    });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(520), 3120); // a day is worth 100.65, rounded
    EXPECT_EQ(base(T1), 3120);
    save();

    leaves("YEAR2", day(31, 1, 2027));
    runMonths(1);
    leaves("YEAR2", day(28, 2, 2027));
    EXPECT_EQ(paid("YEAR2", 520), 260); // a tenth of the year, less what it paid before
}

TEST_F(StandardPlan, WhatADepartureStillOwesOnceItIsClosedIsNamed)
{
    hirePaid("1", 2200);
    fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
    save();
    const auto leavesFor = [this](const char* motif) {
        QString remark;
        edit("1", [&](SaisieSalarie& saisie) {
            saisie.changeDepart(day(31, 1));
            saisie.fiche.FP_Societe_.MotifDepart =
                codeDeTableComplet(TypeTable::MotifDepart, motif);
            ASSERT_FALSE(saisie.prepare());
            remark = saisie.remarque();
        });
        return remark;
    };
    EXPECT_EQ(leavesFor("FIN"), "");
    closeMonth();
    EXPECT_TRUE(leavesFor("DEM").contains("Indemnité de fin de contrat 220,00"));
    EXPECT_TRUE(leavesFor("FIN").contains("Congés non pris au départ"));
    edit("1", [](SaisieSalarie& saisie) {
        const auto nature = std::exchange(saisie.fiche.FP_Contrat_.Nature,
                                          codeDeTableComplet(TypeTable::NatureContrat, "SAISON"));
        ASSERT_FALSE(saisie.prepare());
        EXPECT_TRUE(saisie.remarque().contains("Indemnité de fin de contrat 220,00"));
        saisie.cancel();
        saisie.fiche.FP_Contrat_.Nature = nature;
    });

    // The tenth of a commission that follows is due beyond what the salary of his leave exceeded it
    // by.
    edit("1", [](SaisieSalarie& saisie) {
        saisie.fiche.FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
    });
    enter(305, Element::MontantSalarial, 1000);
    save();
    calculateAll();
    select("1");
    EXPECT_EQ(lot.anomalies.join('\n').toStdString(), "");
    EXPECT_EQ(value(610), 100);
    EXPECT_NEAR(value(527), 1100 / 10.0 - (3 * 2200 / 26.0 - 2420 / 10.0), 0.03);
}

// His contract went on, which is learnt once its end is paid.
TEST_F(StandardPlan, WhatWasPaidForADepartureThatIsTakenBackIsNamed)
{
    hirePaid("1", 2200);
    fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
    save();
    const auto leavesOn = [](DayNumber depart, std::string& remark) {
        return [=, &remark](SaisieSalarie& saisie) {
            saisie.changeDepart(depart);
            if (depart != 0)
                saisie.fiche.FP_Societe_.MotifDepart =
                    codeDeTableComplet(TypeTable::MotifDepart, "FIN");
            ASSERT_FALSE(saisie.prepare());
            remark = saisie.remarque().toStdString();
        };
    };
    std::string remark;
    edit("1", leavesOn(day(31, 1), remark));
    edit("1", leavesOn(0, remark));
    EXPECT_EQ(remark, "") << "nothing was paid yet";
    edit("1", leavesOn(day(31, 1), remark));
    closeMonth();
    edit("1", [&](SaisieSalarie& saisie) {
        const F_RENSSAL avant = saisie.fiche;
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDI");
        leavesOn(0, remark)(saisie);
        saisie.cancel();
        saisie.fiche = avant;
    });
    EXPECT_THAT(remark, ::testing::HasSubstr("Il ne part plus, et son départ est déjà payé"));
    edit("1", leavesOn(0, remark));
    EXPECT_THAT(remark, ::testing::HasSubstr("Cela lui reste acquis"));
    EXPECT_THAT(remark, ::testing::HasSubstr("Indemnité de fin de contrat 220,00"));

    // Taking it back is no sum of a departure without a date.
    enter(610, Element::MontantSalarial, -220);
    save();
    calculateAll();
    EXPECT_EQ(lot.anomalies.join('\n').toStdString(), "");
}

TEST_F(StandardPlan, TheDefaultScaleOfTaxLooksAtTheWholeMonth)
{
    hirePaid("1", 3000);
    enterCumul(Cumul::TauxImpot, -1);
    payFrom(day(1, 1), day(31, 1));
    const double whole = value(Tax);
    EXPECT_EQ(whole, 130.32);
    payFrom(day(1, 1), day(15, 1));
    EXPECT_EQ(value(Tax), 0);
    closePayslip();
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(Tax), whole, 0.02);
    enter(Tax, Element::TauxSalarial, 1);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(Tax), base(Tax) / 100, 0.005);
}

TEST_F(StandardPlan, SplitsTheNetByTheChoiceOfBanks)
{
    hirePaid("1", 2650);
    const struct {
        Byte choice, inPercent, served;
        double given, bank1;
    } cases[] = {{0, 0, 0, 500, 2075.78}, {1, 0, 0, 500, 0},     {2, 0, 0, 500, 500},
                 {2, 0, 1, 500, 1575.78}, {2, 1, 0, 25, 518.95}, {2, 0, 0, 9000, 2075.78}};
    for (const auto& c : cases) {
        fiche().FP_Banque._SalChoixPaiement = c.choice;
        fiche().FP_PaiementBanqueEnTaux = c.inPercent;
        fiche().FP_ChoixPaiementBanque1Ou2 = c.served;
        fiche().FP_PaiementBanque = Operand::ofValue(c.given);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(cumul(Cumul::NetBanque1), c.bank1);
        EXPECT_NEAR(cumul(Cumul::NetBanque2), 2075.78 - c.bank1, 1e-6);
    }
    // An amount is that of the month, whatever its payslips.
    for (const auto& [given, bank1] : {std::pair(500, 500), {500, 0}, {800, 300}, {100, 0}}) {
        fiche().FP_PaiementBanque = Operand::ofValue(given);
        enter(310, Element::MontantSalarial, 1000);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(cumul(Cumul::NetBanque1), bank1);
        closePayslip();
    }
}

} // namespace
} // namespace ravo::test
