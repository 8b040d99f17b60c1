// The standard plan: its loading, and the payslips that it gives.
#include "datamodel/records/F_KES.h"
#include "platform/paths.h"
#include "support/core/sandbox.h"
#include "support/payroll/month_fixture.h"

#include <QDir>
#include <QRegularExpression>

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
        {"constantes.txt", " alors TRANCHE_12 sinon TRANCHE_2", "", "incomplète"},
        {"cumuls.txt", "cumul 17", "cumul 16", "déjà pris"},
        {"rubriques.txt", "taux TS_CET", "taux TS_CETT", "constante inconnue : TS_CETT"},
        {"rubriques.txt", "sauf 4", "sauf 50", "cumul 50"},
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

    static constexpr int T1 = 5100, T2 = 5110, CET = 5300, CSG = 7100;
};

TEST_F(StandardPlan, FollowsTheRulesForAnyGross)
{
    hirePaid("1", 0, ModeleCadre);
    constexpr double P = 4005;
    for (const double brut :
         {0.0, 812.37, 4004.99, 4005.01, 9876.54, 16020.0, 16020.5, 32040.0, 5e4}) {
        pay(brut);
        const double t1 = std::min(brut, P), t4 = std::min(brut, 4 * P);
        const double t2 = std::min(brut, 8 * P) - t1, cet = brut > P ? t1 + t2 : 0;
        const double csg = 0.9825 * t4 + (brut - t4) + 0.015 * t1 + 20;
        const double salarial =
            (10.91 * t1 + 0.40 * brut + 9.72 * t2 + 0.14 * cet + 0.024 * t4 + 9.70 * csg) / 100 +
            20;
        const double patronal =
            (22.906 * brut + 16.16 * t1 + 14.57 * t2 + 0.21 * cet + 4.286 * t4) / 100 + 20;
        EXPECT_NEAR(cumul(Cumul::CotisationsSalariales), salarial, 0.05) << brut;
        EXPECT_NEAR(cumul(Cumul::CotisationsPatronales), patronal, 0.05) << brut;
        EXPECT_NEAR(cumul(Cumul::NetImposable), cumul(Cumul::NetAPayer) + value(7110), 1e-6);
        EXPECT_NEAR(cumul(Cumul::CoutTotal), brut + patronal, 0.05);
    }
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
    EXPECT_EQ(base(CET), 9000);
    EXPECT_EQ(base(CSG), 5915);
    closeMonth();

    // The year falls back under the ceiling: bracket 2 and the CET are given back.
    pay(1000);
    EXPECT_EQ(base(T1), 1990);
    EXPECT_EQ(base(T2), -990);
    EXPECT_EQ(base(CET), -9000);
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
    EXPECT_EQ(value(400), 140);
    EXPECT_EQ(value(500), 233.34);
    EXPECT_EQ(cumul(Cumul::Brut), 3243.40);
    EXPECT_EQ(cumul(Cumul::HeuresTravaillees), 148.67);
    EXPECT_EQ(cumul(Cumul::CongesAcquis), 2.5);
    EXPECT_EQ(cumul(Cumul::JoursOuvres), 22);
    EXPECT_NEAR(liste.totalGains, 3243.40, 1e-6);
    EXPECT_NEAR(liste.totalCotisationsPatronales, cumul(Cumul::CotisationsPatronales), 1e-6);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), 3243.40 - liste.totalCotisationsSalariales - 500, 1e-6);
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
}

} // namespace
} // namespace ravo::test
