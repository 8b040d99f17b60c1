// The kinds of constants, the predefined values and the sums over the history.
#include "core/datamodel/records/F_ABSENCE_PARTIC.h"
#include "core/datamodel/records/F_BIL.h"
#include "core/datamodel/records/F_ENF.h"
#include "core/datamodel/records/F_FORMATION.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_PARTICCONVENTIONS.h"
#include "core/datamodel/records/F_PARTICDATESSESSIONS.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_QUESTION.h"
#include "core/datamodel/records/F_REPONSE.h"
#include "core/datamodel/records/F_SEL.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/constant_files.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/predefined_codes.h"
#include "core/payroll/employees/period_value.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/parameters/constant_usage.h"
#include "core/runtime/calendar.h"
#include "support/payroll/long_week.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {
namespace {

Operand number(double value)
{
    return Operand::ofValue(value);
}

DayNumber day(int yyyymmdd)
{
    return *ConvertitNombreEnDate(yyyymmdd);
}

// March 2026.
class Constants : public ::testing::Test, public PayrollCompany {
protected:
    Constants() : PayrollCompany(2026, 3) { hirePaid("1", 3000); }

    double evaluate(int type, const std::function<void(F_CST&)>& fill)
    {
        defineConstant("ESSAI", type, fill);
        return constant("ESSAI");
    }

    double predefined(int code, int sub = 0)
    {
        return evaluate(ConstantePredefinie, [=](F_CST& c) {
            c.CT_CodeOperateur = code;
            c.CT_Operande1 = sub;
        });
    }

    double date(FonctionDate fonction, double c1, double c2 = 0, double c3 = 0, double c4 = 0)
    {
        return evaluate(ConstanteDate, [=](F_CST& c) {
            c.CT_Operande1 = int(fonction);
            c.CT_Constante1 = number(c1);
            c.CT_Constante2 = number(c2);
            c.CT_Constante3 = number(c3);
            c.CT_Constante4 = number(c4);
        });
    }

    void addCalendarRow(int salarie, Periode jours, int weekday, int etat)
    {
        create<F_GHRCAL>([&](F_GHRCAL& row) {
            PrepareCleCalendrier(row, salarie != 0, salarie, jours.fin, 0);
            row.CL_PeriodeDebut = jours.debut;
            row.CL_TypeJour = Byte(weekday + 1);
            row.CL_TypeParametre = 3;
            row.CL_Critere_.EtatJour = Byte(etat);
        });
    }

    // A closed payslip whose base salary and gross were `amount`.
    void addHistory(int yyyymmdd, double amount, const QString& service = {})
    {
        const int salarie = fiche().SA_No_Salarie;
        create<F_HAFF>([&](F_HAFF& h) {
            PrepareCleHistoAffectation(h, salarie, day(yyyymmdd), 0);
            h.OR_Service = service;
            h.HA_DebutPaiement = day(yyyymmdd / 100 * 100 + 1);
            h.HA_FinPaiement = day(yyyymmdd);
        });
        create<F_HBNS>([&](F_HBNS& h) {
            PrepareCleHistoRubrique(h, salarie, 100, day(yyyymmdd), 0);
            h.HB_Montant = amount;
        });
        create<F_HCUM>([&](F_HCUM& h) {
            PrepareCleHistoConstante(h, salarie, Cumul::Brut, day(yyyymmdd), 0);
            h.HU_ValeurCumul = amount;
        });
    }

    RecordedInteraction user;
};

TEST_F(Constants, RoundByTheirOwnRuleWithoutBinaryNoise)
{
    const struct {
        double value;
        Byte step, method;
        double rounded;
    } cases[] = {{12.341, 3, 2, 12.35}, {-12.341, 3, 1, -12.35}, {-2.5, 1, 0, -3},
                 {1.15, 3, 1, 1.15},    {1.1, 3, 2, 1.1},        {1.23456, 0, 0, 1.23456}};
    for (const auto& c : cases)
        EXPECT_EQ(evaluate(ConstanteValeur,
                           [&](F_CST& k) {
                               k.CT_Constante1 = number(c.value);
                               k.CT_Arrondi = c.step;
                               k.CT_MethodeArrondi = c.method;
                           }),
                  c.rounded);
}

TEST_F(Constants, NestFiftyDeepAndNoFurther)
{
    Transaction transaction;
    for (int level = 1; level <= 51; ++level)
        defineConstant(QString("N%1").arg(level), ConstanteValeur, [=](F_CST& c) {
            c.CT_Constante1 =
                level == 1 ? number(7) : Operand::ofCode(QString("N%1").arg(level - 1));
        });
    ContexteEvaluation contexte(owner());
    contexte.calculDeBulletin = true;
    EXPECT_EQ(CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"N50")), 7);
    EXPECT_EQ(CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"")), 0);
    EXPECT_TRUE(contexte.anomalies.isEmpty());
    EXPECT_EQ(CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"N51")), 0);
    EXPECT_EQ(contexte.anomalies.size(), 1);
}

TEST_F(Constants, JoinTwoConditions)
{
    const auto condition = [](F_CST& c, bool holds) {
        c.CT_Operande1 = int(Comparaison::Egal);
        c.CT_Constante1 = number(holds ? 0 : 1);
    };
    QString results;
    for (const Liaison liaison : {Liaison::Ou, Liaison::Et, Liaison::Sauf}) {
        for (const int truth : {0, 1, 2, 3}) {
            defineConstant("^^ESSAI", ConstanteTest, [&](F_CST& c) {
                c.CT_NoOrdre = 1;
                condition(c, truth & 2);
            });
            results += QString::number(evaluate(ConstanteTest, [&](F_CST& c) {
                condition(c, truth & 1);
                c.CT_Operande2 = int(liaison);
                c.CT_Constante3 = number(1);
            }));
        }
    }
    EXPECT_EQ(results, QString("0111"
                               "0001"
                               "0110"));
}

TEST_F(Constants, ReadAScaleAcrossItsRows)
{
    for (const int rank : {1, 2})
        defineConstant("^^ESSAI", ConstanteBareme, [=](F_CST& c) {
            c.CT_NoOrdre = rank;
            c.CT_Constante1 = rank == 1 ? number(1000) : Operand::ofCode(u"PLAFOND");
            c.CT_Constante4 = number(10);
            c.CT_Constante3 = number(10 + 10 * rank);
        });
    for (const auto& [x, result] : {std::pair(500, 10), {1000, 20}, {4500, 30}, {9000, 40}})
        EXPECT_EQ(evaluate(ConstanteBareme,
                           [x = x](F_CST& c) {
                               c.CT_Operande1 = int(Comparaison::Inferieur);
                               c.CT_Operande3 = 2;
                               c.CT_Constante1 = number(5000);
                               c.CT_Constante2 = number(x);
                               c.CT_Constante3 = number(40);
                           }),
                  result);

    QStringList users;
    for (const Dependance& dependance : BSEL_D_ListeDependances("PLAFOND"))
        users << dependance.code.text();
    EXPECT_EQ(users, QStringList({"ESSAI", "PART_PLAF", "PLAF_AVANT", "PLAF_AVT_P", "PLAF_COMPL",
                                  "PLAF_H_FAI", "PLAF_MOIS", "PLAF_PARTL", "PLAF_PLACE",
                                  "PLAF_PLEIN", "RUPT_MAXI"}));
}

TEST_F(Constants, WorkOnDatesOfAnyStorableYear)
{
    using enum FonctionDate;
    EXPECT_EQ(date(AnneeAvecSiecle, 20260315), 2026);
    EXPECT_EQ(date(AnneeAvecSiecle, 650315), 1965);
    EXPECT_EQ(date(JourDeLaSemaine, 650315), Lundi);
    EXPECT_EQ(date(Semaine, 20261231), 52);
    EXPECT_EQ(date(Semaine, 20261231, 0, 0, 1), 1);
    EXPECT_EQ(date(NombreDeJours, 20260201, 20260228), 28);
    EXPECT_EQ(date(NombreDeJours, 20260201, 20260131), 0);
    EXPECT_EQ(date(NombreDeJours, 19791230, 19800102), 4);
    EXPECT_EQ(date(NombreDeMois, 20191115, 20260114), 74);
    EXPECT_EQ(date(NombreDAnnees, 650315, 20260314), 60);
    EXPECT_EQ(date(PlusJours, 20261231, 0, 1), 20270101);
    EXPECT_EQ(date(PlusMois, 20280131, 0, 1), 20280229);
    EXPECT_EQ(date(PlusMois, 20260115, 0, -2, 1), 20251130);
    EXPECT_EQ(date(Compose, 29, 2, 2028), 20280229);
    EXPECT_EQ(date(Compose, 29, 2, 2026), 0);
    EXPECT_EQ(date(OccurrencesDuJour, 20260301, 20260331, Dimanche), 5);
    EXPECT_EQ(date(PlusJours, 20260101, 0, 1e30), 0);
}

TEST_F(Constants, CountDaysAndHoursByTheCalendars)
{
    useTheLongWeek();
    using enum FonctionDate;
    addCalendarRow(0, {0, DateSansFin}, -1, JourOuvre);
    addCalendarRow(0, {0, DateSansFin}, Samedi, JourFerme);
    addCalendarRow(0, {0, DateSansFin}, Dimanche, JourFerie);
    addCalendarRow(0, {day(20260304), day(20260304)}, -1, JourFerie);
    addCalendarRow(fiche().SA_No_Salarie, {day(20260301), day(20260305)}, Mercredi, JourOuvre);

    EXPECT_EQ(date(JoursOuvresSociete, 20260301, 20260331), 21);
    EXPECT_EQ(date(JoursOuvrablesSociete, 20260301, 20260331), 25);
    EXPECT_EQ(date(JoursOuvres, 20260301, 20260331), 22);
    EXPECT_EQ(date(PlusJoursOuvres, 20260306, 0, 3), 20260311);
    EXPECT_EQ(date(PlusJoursOuvres, 20260309, 0, -2), 20260305);
    EXPECT_EQ(date(HeuresTravaillees, 20260302, 20260308), 39);
    EXPECT_EQ(date(HeuresSociete, 20260302, 20260308), 55);
    EXPECT_EQ(minutesTravaillees({.DebutTrav = 22 * 60, .FinTrav = 6 * 60}), 480);
}

TEST_F(Constants, GivePredefinedValuesOfTheEmployee)
{
    using namespace Predefinie;
    fiche().FP_Naissance_.Date = day(19700331);
    fiche().FP_Affectation_.Niveau = "2,5 ";
    fiche().FP_Affectation_.Indice = "A2";
    fiche().FP_Conges_.AncienneteSociete = 14;
    fiche().FP_Libres.Taux2 = 1.23456;
    fiche().FP_Arret[1].Fin = day(20260210);
    for (const int numero : {1, 2})
        create<F_ENF>([=](F_ENF& enfant) {
            PoseCleSalarieOrdre(enfant, "1", numero);
            enfant.EF_DateNaissance = day(20200100 + numero);
            enfant.EF_ACharge = numero == 2;
        });
    addHistory(20260131, 1);

    const struct {
        int code, sub;
        double value;
    } cases[] = {{Age, 0, 56},
                 {DateNaissance, 0, 19700331},
                 {Niveau, 0, 2.5},
                 {Indice, 0, 0},
                 {Anciennete, 0, 15},
                 {ZoneLibre, 63, 1.235},
                 {FirstDateArret + 3, 0, 20260210},
                 {FirstNaissanceEnfant + 1, 0, 20200102},
                 {FirstNaissanceEnfant + 2, 0, 0},
                 {EnfantsACharge, 0, 1},
                 {MoisClotureConges, 0, 5},
                 {MoisPayes, 0, 2},
                 {SemaineDePaie, 0, 13},
                 {HoraireDuModele, 0, 151.67},
                 {TempsDeTravail, 9, 20261231},
                 {FirstTranche, 0, 0},
                 {250, 0, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(predefined(c.code, c.sub), c.value) << c.code;

    // Whatever a stored constant asks for, it reads nothing out of bounds.
    for (int code = 0; code <= 202; ++code) {
        for (const int sub : {-1, 19, 255})
            EXPECT_TRUE(std::isfinite(predefined(code, sub))) << code;
    }
}

TEST_F(Constants, GiveEachEmployeeOfARunHisOwnDaysToPay)
{
    hirePaid("2", 3000);
    fiche().FP_Societe_.DateDepart = day(20260313);
    save();
    const BSEL_D_ChargeConstantesLocales run(owner());
    for (const auto& [matricule, last] : {std::pair("1", 20260331), {"2", 20260313}}) {
        select(matricule);
        EXPECT_EQ(constant("FIN_JOURS"), last) << matricule;
    }
}

TEST_F(Constants, GiveTheTrainingValuesOfTheCallersSession)
{
    for (const auto& absence : {std::pair(7, 2), {7, 3}, {8, 50}})
        create<F_PARTICCONVENTIONS>([&](F_PARTICCONVENTIONS& convention) {
            convention.PA_IdPartic = absence.first;
            convention.PTC_NbHeuresAbsenceSociete = absence.second;
        });
    const auto dates = create<F_PARTICDATESSESSIONS>([](F_PARTICDATESSESSIONS& d) {
        d.PA_IdPartic = 7;
        d.PDS_NbHeures = 11;
        d.PDS_NbHeuresHorsTravail = 12;
        d.PDS_NbJours = 13;
        d.PDS_NbJoursHorsTravail = 14;
        d.PDS_CadreFonctionnement = "15";
        d.PDS_NbHeuresAbsenceSociete = 17;
    });
    const auto values = [&] {
        std::vector<double> bySelector;
        for (int sub = 7; sub <= 17; ++sub)
            bySelector.push_back(predefined(Predefinie::Paiement, sub));
        return bySelector;
    };
    EXPECT_THAT(values(), testing::Each(0)) << "a payslip has no session";

    F_FORMATION& session = *files().add<F_FORMATION>();
    session.FO_[0].Heures = 20;
    session.FO_[4].Heures = 1;
    session.FO_[2].Jours = 3;
    session.FO_CadreFonctionnement = "10";
    files().add<F_PARTICIPANT>()->IdPartic = 7;
    files().add<F_PARTICIPANT>()->PA_ClassificationAF = "16";
    files().add<F_ABSENCE_PARTIC>()->PDS_IdDateSession = dates.IdParticDatesSessions;
    EXPECT_THAT(values(), testing::ElementsAre(21, 5, 3, 10, 11, 12, 13, 14, 15, 16, 17));
}

TEST_F(Constants, DeductProfessionalExpensesUpToTheYearlyCeiling)
{
    fiche().FP_Fiscales_.DeductionSupp_.Taux = 10;
    ASSERT_TRUE(calculate());
    EXPECT_EQ(predefined(Predefinie::BrutAbattu), 2700);
    EXPECT_EQ(cumul(Cumul::DeductionFrais), 300);
    setParameters([](F_PAI& pai) { pai.PP_Plafond_Abat = 1000; });
    CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(files()), Cumul::DeductionFrais)->VB_.ValeurCum_.Annee =
        900;
    EXPECT_EQ(predefined(Predefinie::BrutAbattu), 2900);
}

TEST_F(Constants, ReadTheAnswersOfQuestionnaires)
{
    create<F_QUESTION>([](F_QUESTION& q) {
        q.QUEST_Code = "DEPUIS";
        q.QUEST_TypeDeLaQuestion = 3;
    });
    create<F_REPONSE>([](F_REPONSE& r) {
        PrepareCleReponse(r, "1", "DEPUIS");
        r.REP_REPONSE = day(20260214);
    });
    for (const auto& [scope, value] : {std::pair(11, 20260214), {0, 0}})
        EXPECT_EQ(evaluate(ConstanteReponse,
                           [scope = scope](F_CST& c) {
                               c.CT_Constante1 = Operand::ofCode(u"DEPUIS");
                               c.CT_Operande3 = scope;
                           }),
                  value);
}

TEST_F(Constants, SumItemsAndCumulsOverPeriodsCountingTheOpenPayslipOnce)
{
    addHistory(20251231, 1);
    addHistory(20260131, 10);
    addHistory(20260228, 100);
    ASSERT_TRUE(calculate());
    create<F_CST_RUBRIQUE>([](F_CST_RUBRIQUE& l) { l = {{}, "ESSAI", 100, 3, LigneAjoutee, 1}; });
    create<F_CST_CUMUL>([](F_CST_CUMUL& l) { l = {{}, "ESSAI", "BRUT", LigneSoustraite, 1}; });

    using enum PeriodeConstante;
    const struct {
        PeriodeConstante kind;
        QString letters;
        double sum;
    } cases[] = {{Intermediaire, "AA", 3000}, {Mois, "NA", 100}, {Mois, "PA", 1},
                 {Trimestre, "AA", 110},      {Annee, "AB", 1},  {DeDateADate, "AA", 3100}};
    for (const auto& c : cases) {
        const auto fill = [&](F_CST& k) {
            k.CT_CodeOperateur = int(c.kind);
            k.CT_Constante2 = Operand::ofCode(c.letters);
            k.CT_Constante3 = number(20260201);
            k.CT_Constante4 = number(20260331);
        };
        EXPECT_EQ(evaluate(ConstanteSommeRubriques, fill), c.sum) << int(c.kind);
        EXPECT_EQ(evaluate(ConstanteSommeCumuls, fill), -c.sum) << int(c.kind);
    }
}

TEST_F(Constants, HistorySumsAddTheOpenPayslipAndFollowTheFilter)
{
    addHistory(20260131, 10, "ANCIEN");
    addHistory(20260228, 100);
    const F_SAL& salarie = *files().add<F_SAL>();
    const Periode year{day(20260101), day(20261231)};
    const auto gross = [&](const DemandeCumul& demande) {
        return UTILGA_CumulCumulPeriode(owner(), salarie, Cumul::Brut, demande);
    };
    ASSERT_TRUE(calculate());
    EXPECT_EQ(gross({year}), 3110);
    EXPECT_EQ(gross({{year.debut, day(20260228)}}), 110);
    EXPECT_EQ(UTILGA_CumulRubriquePeriode(owner(), salarie, 2200, ColonneRubrique::MontantGlobal,
                                          {.selecteur = SelecteurPeriode::Bulletin}),
              463.5);

    const auto open = [&](const DemandeCumul& demande, DayNumber premierJour = 0) {
        return UTILGA_ValeurBulletinEnCours(owner(), salarie, 2200, ColonneRubrique::MontantGlobal,
                                            demande, premierJour);
    };
    EXPECT_EQ(open({year}), 463.5);
    EXPECT_EQ(open({year}, addDays(year.fin, 1)), 0);
    EXPECT_EQ(open({{year.debut, day(20260228)}}), 0);
    EXPECT_EQ(open({.periode = year, .sansBulletinEnCours = true}), 0);

    F_SEL& selection = *files().add<F_SEL>();
    selection.SE_NbCriteres = 2;
    selection.SE_Ventil[0].No = 2;
    EXPECT_EQ(gross({.periode = year, .filtre = UTILGA_FiltreAffectation(owner())}), 3100);

    files().add<F_SAL>()->SA_Etat_Paie = 1;
    EXPECT_EQ(gross({year}), 110);
    EXPECT_EQ(gross({.periode = year, .complet = true}), 3110);
}

// By whatever constant the pay is asked for, and however many payslips the month has.
TEST_F(Constants, TakeWhatTheyReadOnPayslipsFromThePeriodThatIsAskedFor)
{
    const Operand gross = Operand::ofCode(u"BRUT");
    defineConstant("P_VALEUR", ConstanteValeur, [&](F_CST& c) { c.CT_Constante1 = gross; });
    defineConstant("P_CALCUL", ConstanteCalcul, [&](F_CST& c) {
        c.CT_Constante1 = Operand::ofCode(u"P_VALEUR");
        c.CT_Operande1 = int(Operateur::Moins);
        c.CT_Constante2 = number(4.5);
    });
    defineConstant("P_TEST", ConstanteTest, [&](F_CST& c) {
        c.CT_Operande1 = int(Comparaison::Egal);
        c.CT_Operande2 = int(Liaison::Ou);
        c.CT_Constante2 = c.CT_Constante3 = number(1);
    });
    defineConstant("^^P_TEST", ConstanteTest, [&](F_CST& c) {
        c.CT_NoOrdre = 1;
        c.CT_Operande1 = int(Comparaison::Superieur);
        c.CT_Constante1 = gross;
        c.CT_Constante2 = number(50);
    });
    defineConstant("P_BAREME", ConstanteBareme, [&](F_CST& c) {
        c.CT_Operande1 = int(Comparaison::Inferieur);
        c.CT_Constante1 = number(50);
        c.CT_Constante2 = c.CT_Constante3 = gross;
    });
    defineConstant("P_ITEMS", ConstanteSommeRubriques, [](F_CST&) {});
    create<F_CST_RUBRIQUE>([](F_CST_RUBRIQUE& l) { l = {{}, "P_ITEMS", 100, 3, LigneAjoutee, 1}; });
    defineConstant("P_CUMULS", ConstanteSommeCumuls, [](F_CST&) {});
    create<F_CST_CUMUL>([](F_CST_CUMUL& l) { l = {{}, "P_CUMULS", "BRUT", LigneSoustraite, 1}; });
    // It goes on from the payslips before.
    defineConstant("P_ANNEE", ConstanteSommeCumuls, [](F_CST&) {});
    create<F_CST_CUMUL>([](F_CST_CUMUL& l) { l = {{}, "P_ANNEE", "BRUT", LigneAjoutee, 9}; });
    defineConstant("P_BOUCLE", ConstanteValeur,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofCode(u"P_BOUCLE"); });

    addHistory(20260131, 10);
    addHistory(20260228, 100);
    addHistory(20260331, 1000);
    ASSERT_TRUE(calculate());
    const F_SAL& salarie = *files().add<F_SAL>();
    const auto value = [&](const char* code, const Periode& jours) {
        ContexteEvaluation contexte(owner());
        return valeurSurPeriode(contexte, salarie, Operand::ofCode(QString(code)), {jours});
    };
    for (const auto& [first, last, paid] : {std::tuple(20260101, 20260131, 10.),
                                            {20260201, 20260228, 100.},
                                            {20260301, 20260331, 4000.},
                                            {20260101, 20260331, 4110.}}) {
        const Periode jours{day(first), day(last)};
        for (const char* code : {"BRUT", "P_VALEUR", "P_ITEMS"})
            EXPECT_EQ(value(code, jours), paid) << code << ' ' << first;
        EXPECT_EQ(value("P_CALCUL", jours), paid - 4.5) << first;
        EXPECT_EQ(value("P_CUMULS", jours), -paid) << first;
        EXPECT_EQ(value("P_TEST", jours), paid > 50 ? 1 : 0) << first;
        EXPECT_EQ(value("P_BAREME", jours), paid > 50 ? paid : 0) << first;
        EXPECT_EQ(value("P_ANNEE", jours).has_value(), last == 20260331) << first;
        EXPECT_EQ(value("P_BOUCLE", jours), 0);
    }
    for (const char* code :
         {"BRUT", "P_VALEUR", "P_CALCUL", "P_TEST", "P_BAREME", "P_ITEMS", "P_CUMULS", "P_ANNEE"})
        EXPECT_TRUE(readsPayslip(*readConstante(code))) << code;
    for (const char* code : {"PLAFOND", "P_BOUCLE"})
        EXPECT_FALSE(readsPayslip(*readConstante(code))) << code;
}

TEST_F(Constants, AHistoryReadOnceGivesTheSameSums)
{
    addHistory(20260131, 10, "ANCIEN");
    addHistory(20260228, 100);
    const F_SAL& salarie = *files().add<F_SAL>();
    ASSERT_TRUE(calculate() && saveSalarie(files()));
    const Periode year{day(20260101), day(20261231)};
    HistoriqueDePaie paie;
    paie.read(salarie, year);
    ASSERT_EQ(paie.bulletins().size(), 3);
    for (const int last : {20260131, 20260228, 20261231}) {
        const Periode period{year.debut, day(last)};
        EXPECT_EQ(paie.cumul(Cumul::Brut, period),
                  UTILGA_CumulCumulPeriode(owner(), salarie, Cumul::Brut, {period}));
        for (const int column :
             {1, 3, ColonneRubrique::BaseCotisation, ColonneRubrique::MontantGlobal})
            EXPECT_EQ(paie.rubrique(2200, column, period),
                      UTILGA_CumulRubriquePeriode(owner(), salarie, 2200, column, {period}))
                << last << ' ' << column;
    }
    EXPECT_GT(paie.rubrique(2200, ColonneRubrique::BaseCotisation, year), 0);
    for (const auto& [first, last] :
         {std::pair(20260101, 20260228), {20260201, 20260331}, {20260301, 20260331}}) {
        const Periode period{day(first), day(last)};
        EXPECT_EQ(UTILGA_PremierePaieRubrique(owner(), salarie, 100, 3, period), period.debut);
        EXPECT_EQ(UTILGA_DernierePaieRubrique(owner(), salarie, 100, 3, period), period.fin);
        EXPECT_EQ(paie.joursPayes(100, 3, period), period);
    }
    EXPECT_EQ(UTILGA_PremierePaieRubrique(owner(), salarie, 310, 3, year), 0);
    EXPECT_FALSE(paie.contient(2200, {day(20260301), day(20260302)}));
    // The open payslip belongs to the one period that holds the end of its month.
    EXPECT_EQ(paie.cumul(Cumul::Brut, {day(20260301), day(20260315)}), 0);
    EXPECT_EQ(paie.cumul(Cumul::Brut, {day(20260316), day(20260331)}), 3000);
}

TEST_F(Constants, PeriodsFollowAPayrollYearThatStartsInApril)
{
    setParameters([](F_PAI& pai) {
        pai.PP_DebutAnnee = 4;
        pai.PP_MoisEnCours = 2;
    });
    using D = DescripteurPeriode;
    const std::tuple<D, int, int> cases[] = {
        {{D::Mois, 5}, 20250501, 20250531},      {{D::Mois, 3}, 20260301, 20260331},
        {{D::Mois, 14}, 20251201, 20251231},     {{D::Mois, 0, 2}, 20240201, 20240229},
        {{D::Trimestre, 0}, 20260101, 20260331}, {{D::Trimestre, 2}, 20250701, 20250930},
        {{D::Trimestre, 8}, 20250101, 20250331}, {{D::Annee, 0, 1}, 20240401, 20250331}};
    for (auto [periode, debut, fin] : cases) {
        EXPECT_EQ(UTILGA_CalculeBornesPeriode(owner(), periode), day(fin));
        EXPECT_EQ(periode.bornes.debut, day(debut)) << debut;
    }
    // The leave year starts after the month in which leave closes.
    EXPECT_EQ(bornesDePeriode({D::Annee}, premierMoisSelonCloture(1, 5)).debut, day(20250601));
}

TEST_F(Constants, SideLinesAreCopiedMarkedAndRemovedByConstant)
{
    const auto lignes = openFile<F_CST_RUBRIQUE>();
    const std::size_t ofThePlan = all<F_CST_RUBRIQUE>().size();
    ASSERT_TRUE(BSEL_D_CopieLignes(lignes, "CSG_SOUS4P", "COPIE", true));
    ASSERT_TRUE(BSEL_D_CopieLignes(lignes, "CSG_SOUS4P", "GARDEE", true));
    ASSERT_TRUE(BSEL_D_DemarqueLignes(lignes, "GARDEE", 0));
    for (const char* code : {"COPIE", "GARDEE"})
        ASSERT_TRUE(BSEL_D_SupprimeLignesMarquees(lignes, code, 0));
    ASSERT_EQ(all<F_CST_RUBRIQUE>().size(), ofThePlan + 1);
    EXPECT_EQ(lignesDeConstante(lignes, "GARDEE").size(), 1u);

    defineConstant("LIBRE", ConstanteCumul, [](F_CST& c) { c.CT_Operande1 = 10000; });
    EXPECT_EQ(BSEL_D_NumeroCumulLibre(), 10001);
}

// Whoever deletes one is told.
TEST_F(Constants, AreFoundInTheSettingsThatCountWithThem)
{
    using testing::ElementsAre;
    EXPECT_THAT(reglagesQuiCitent("EST_FEMME"), ElementsAre("Indicateurs du bilan social"));
    EXPECT_THAT(reglagesQuiCitent("AGE"), testing::IsEmpty());
    create<F_BIL>([](F_BIL& indicateur) {
        indicateur.IB_Code = "9001";
        indicateur.IB_Expression = "#11*&AGE";
    });
    create<F_QUESTION>([](F_QUESTION& question) {
        question.QUEST_Code = "SON_AGE";
        question.QUEST_Entite = "AGE";
    });
    EXPECT_THAT(reglagesQuiCitent("AGE"),
                ElementsAre("Indicateurs du bilan social", "question SON_AGE"));
}

} // namespace
} // namespace ravo::test
