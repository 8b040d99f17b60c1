// The change of a company's payroll currency, from euros to francs on the sample.
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_DUCS2.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/forms/decimals.h"
#include "core/maintenance/checks/coherence_check.h"
#include "core/maintenance/conversion/currency/currency_conversion.h"
#include "core/payroll/calculation/cumul_check.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/plan/standard_hire.h"
#include "support/core/child_process.h"
#include "support/database/write_faults.h"
#include "support/payroll/month_fixture.h"
#include "support/sample/sample_fixture.h"

#include <gmock/gmock.h>

#include <cmath>

namespace ravo::test {
namespace {

constexpr double taux = 6.55957;

ResultatConversion convert()
{
    return convertMonnaie(MonnaiesDeConversion::deLaSociete());
}

TEST(ConversionDUnMontant, SuitLaMonnaieCoteeEtLesDecimales)
{
    MonnaiesDeConversion monnaies{.taux = taux};
    monnaies.tenue.Code = "FRF";
    monnaies.equivalence.Code = "EUR";
    const struct {
        const char* cotation;
        double montant;
        int decimales;
        double converti;
    } cases[] = {{"EUR", 1000, 2, 152.45},   {"EUR", 1000, 0, 152}, {"FRF", 1000, 2, 6559.57},
                 {"EUR", -1000, 2, -152.45}, {"EUR", 0, 2, 0},      {"FRF", 0.001, 2, 0.001}};
    for (const auto& c : cases) {
        monnaies.cotation = c.cotation;
        EXPECT_EQ(monnaies.converti(c.montant, c.decimales), c.converti) << c.montant;
    }
}

// On the engine, then on a server.
class ConversionDeLExemple : public ::testing::TestWithParam<bool> {
protected:
    using Valeurs = std::map<QString, double>;

    // What an employee's payslips hold, closed or open: the amounts apart from the quantities.
    struct Paie {
        Valeurs montants;
        Valeurs quantites;
    };

    // Hours, days, rates and numbers, whatever the plan says of them.
    static constexpr int smicReduction = 128, netNegatif = 130, margeDesConges = 151;
    static bool isQuantity(int cumul)
    {
        return (cumul >= Cumul::CongesPris && cumul <= Cumul::ReposPris) ||
               cumul == Cumul::JoursOuvres ||
               (cumul >= Cumul::FormationAcquise && cumul <= Cumul::PeriodesPayees) ||
               cumul == Cumul::TauxImpot ||
               (cumul >= Cumul::CongesSupplementaires && cumul != smicReduction &&
                cumul != netNegatif && cumul != margeDesConges);
    }

    static Paie historique()
    {
        Paie paie;
        for (const F_HBNS& h : records(openFile<F_HBNS>(), 1)) {
            const QString key = QString("%1/%2").arg(int(h.SA_No_Salarie)).arg(int(h.HB_Rubrique));
            paie.montants[key] += h.HB_Montant;
            paie.quantites[key + "n"] += h.HB_Nombre;
            paie.quantites[key + "t"] += h.HB_Taux;
        }
        for (const F_HCOT& h : records(openFile<F_HCOT>(), 1)) {
            const QString key = QString("%1/%2").arg(int(h.SA_No_Salarie)).arg(int(h.HC_Rubrique));
            paie.montants[key + "b"] += h.HC_Base;
            paie.montants[key + "s"] += h.HC_Montant_Salarial;
            paie.montants[key + "p"] += h.HC_Montant_Patronal;
            paie.montants[key + "f"] += h.HC_.Plafond;
            paie.quantites[key + "ts"] += h.HC_Taux_Salarial;
            paie.quantites[key + "tp"] += h.HC_Taux_Patronal;
        }
        for (const F_HCUM& h : records(openFile<F_HCUM>(), 1)) {
            const int cumul = h.HU_Constante;
            if (h.HU_Date == DateSansFin) // of the open payslip
                continue;
            Valeurs& valeurs = isQuantity(cumul) ? paie.quantites : paie.montants;
            valeurs[QString("%1 cumul %2").arg(int(h.SA_No_Salarie)).arg(cumul)] +=
                h.HU_ValeurCumul;
        }
        return paie;
    }

    // The open month, calculated.
    static Paie bulletins()
    {
        ContexteLot lot;
        FileOwner calculated;
        CalculParLot calcul(calculated, lot);
        for ([[maybe_unused]] const F_SAL& salarie : records(calculated.files().add<F_SAL>(), 1))
            calcul.BCAL_G_CalculeSalarie();
        EXPECT_GT(calcul.finish().calcules, 10);

        Paie paie;
        FileOwner owner;
        DonneesDePaie donnees;
        SalarieEnPaie salarie(owner, donnees);
        for (const F_SAL& courant : records(salarie.salarie, 1)) {
            EXPECT_TRUE(salarie.read());
            const auto total = [&](int numero) { return salarie.cumul(numero).Intermediaire; };
            const QString matricule = courant.SA_Matricule;
            for (const int numero : {Cumul::NetAPayer, Cumul::NetImposable, Cumul::Brut,
                                     Cumul::CotisationsPatronales, Cumul::CotisationsSalariales})
                paie.montants[matricule + QString::number(numero)] = total(numero);
            for (const int numero :
                 {Cumul::HeuresRemunerees, Cumul::CongesAcquis, Cumul::CongesPris})
                paie.quantites[matricule + QString::number(numero)] = total(numero);
            EXPECT_TRUE(VERIFCUM_ChercheEcarts(salarie).empty()) << matricule.toStdString();
        }
        return paie;
    }

    // Each amount of the new currency is 6.55957 times the old one, but for the roundings.
    static void expectConverted(const Paie& euros, const Paie& francs, double tolerance)
    {
        EXPECT_EQ(euros.montants.size(), francs.montants.size());
        for (const auto& [key, montant] : euros.montants)
            EXPECT_NEAR(francs.montants.at(key), montant * taux, tolerance) << key.toStdString();
        EXPECT_EQ(euros.quantites.size(), francs.quantites.size());
        for (const auto& [key, quantite] : euros.quantites)
            EXPECT_EQ(francs.quantites.at(key), quantite) << key.toStdString();
    }

    RecordedInteraction user;
    const std::unique_ptr<SqlServer> server = GetParam() ? std::make_unique<SqlServer>() : nullptr;
    OpenSample sample;
};

INSTANTIATE_TEST_SUITE_P(BothBackEnds, ConversionDeLExemple, testing::Bool());

TEST_P(ConversionDeLExemple, DonneLesMemesBulletinsEnFrancs)
{
    const Paie closed = historique(), open = bulletins();
    const F_PRET pret = *records(openFile<F_PRET>(), 1).begin();

    ASSERT_EQ(convert().issue, ResultatConversion::Faite);
    EXPECT_EQ(parametresPaie().PP_MonnaieTenuePaie.Code, "FRF");
    EXPECT_EQ(parametresPaie().PP_MonnaieEquivalence.Code, "EUR");
    EXPECT_EQ(parametresPaie().PP_InfosBasculeEuro.TraitEff, 1);
    expectConverted(closed, historique(), 0.006);
    expectConverted(open, bulletins(), 0.5);
    EXPECT_NEAR((*records(openFile<F_PRET>(), 1).begin()).PR_MontantPret,
                pret.PR_MontantPret * taux, 0.006);

    EtapesDeCoherence etapes;
    etapes.coche(true);
    EXPECT_EQ(controlCoherence(etapes, [](const auto&...) { return true; }),
              BilanCoherence::SansErreur);

    const QString copie = cheminSauvegardeAvantConversion();
    const ResultatConversion again = convert();
    EXPECT_EQ(again.issue, ResultatConversion::DejaFaite);
    EXPECT_EQ(again.detail, copie);
    expectConverted(open, bulletins(), 0.5);

    closeCompany();
    ASSERT_TRUE(openCompany(copie));
    EXPECT_EQ(parametresPaie().PP_MonnaieTenuePaie.Code, "EUR");
    const Paie kept = historique();
    EXPECT_EQ(kept.montants, closed.montants);
    EXPECT_EQ(bulletins().montants, open.montants);
}

// A small company, with what is typed on a payslip, a model and a record.
class Conversion : public MonthTest {
protected:
    void SetUp() override
    {
        hirePaid("0001", 2000);
        hirePaid("0002", 3000);
        runMonths(1);
        select("0001");
        enter(300, Element::MontantSalarial, 100);
        enter(8650, Element::Nombre, 12);
        save();
    }
};

TEST_F(Conversion, TouchesWhatIsMoneyAndNothingElse)
{
    const double smic = constant("SMIC"), horaire = constant("HORAISOC");
    create<F_DUCS1>([](F_DUCS1& ducs) {
        ducs.D1_UniteMonetaire = "EUR";
        ducs.D1_MontantAPayer = 1000;
    });
    create<F_DUCS2>([](F_DUCS2& ligne) {
        ligne.D2_BaseDUCS2 = 1000;
        ligne.D2_Taux = 10;
        ligne.D2_Montant = 100;
    });
    ASSERT_EQ(convert().issue, ResultatConversion::Faite);
    reopen();
    select("0001");
    EXPECT_NEAR(constant("SMIC"), smic * taux, 0.006);
    EXPECT_EQ(constant("HORAISOC"), horaire);
    const F_DUCS1 ducs = all<F_DUCS1>().front();
    EXPECT_EQ(ducs.D1_UniteMonetaire, "FRF");
    EXPECT_EQ(ducs.D1_MontantAPayer, 6559.57);
    const F_DUCS2 ligne = all<F_DUCS2>().front();
    EXPECT_EQ(ligne.D2_BaseDUCS2, 6559.57);
    EXPECT_EQ(ligne.D2_Taux, 10);
    EXPECT_EQ(ligne.D2_Montant, 655.96);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(300), 655.96, 1e-6);
    EXPECT_EQ(value(8650, Element::Nombre), 12);
    EXPECT_NEAR(value(8650, Element::Base), 65.6, 0.01);
    EXPECT_EQ(stateOf("0002"), EtatPaie::ACalculer);
}

TEST_F(Conversion, RefusesWhatItCannotDo)
{
    const QByteArray before = snapshot();
    MonnaiesDeConversion monnaies = MonnaiesDeConversion::deLaSociete();
    monnaies.taux = 0;
    EXPECT_EQ(convertMonnaie(monnaies).issue, ResultatConversion::MonnaiesInvalides);
    monnaies.taux = taux;
    monnaies.equivalence = monnaies.tenue;
    EXPECT_EQ(convertMonnaie(monnaies).issue, ResultatConversion::MonnaiesInvalides);
    EXPECT_EQ(snapshot(), before);

    const auto markNet = [&](Byte flags) {
        const auto constantes = openFile<F_CST>();
        BSEL_D_PoseCleTypeNumero(*constantes, ConstanteCumul, Cumul::NetAPayer);
        ASSERT_TRUE(found(SCHERCHER(constantes, 2)));
        constantes->CT_Constante1.flags = flags;
        ASSERT_TRUE(written(SMODIFIER(constantes)));
    };
    markNet(0);
    EXPECT_EQ(convert().issue, ResultatConversion::SansMarques);
    markNet(0x04);

    // A classification level that the company pays by the amount.
    defineConstant("NIVEAU", ConstantePredefinie, [](F_CST& constante) {
        constante.CT_CodeOperateur = 6;
        constante.CT_Constante1.flags = 0x04;
    });
    select("0001");
    fiche().FP_Affectation_.Niveau = "9999";
    save();
    const ResultatConversion resultat = convert();
    EXPECT_EQ(resultat.issue, ResultatConversion::TexteTropLong);
    EXPECT_THAT(resultat.detail.toStdString(), testing::HasSubstr("0001"));
    EXPECT_FALSE(QFile::exists(cheminSauvegardeAvantConversion()));
}

TEST_F(Conversion, KeepsTheCopyOfAProgramKilledJustAfterItsCommit)
{
    if (GSOC_ModeSQL())
        return;
    const auto action = [] { return convert().issue == ResultatConversion::Faite; };
    ASSERT_TRUE(killAtMoment(Moment::AfterCommit, GSOC_CheminBase(), action));
    reopen();
    EXPECT_EQ(parametresPaie().PP_MonnaieTenuePaie.Code, "FRF");
    EXPECT_EQ(convert().issue, ResultatConversion::DejaFaite);
    ScopedBases copie;
    EXPECT_TRUE(openBases(&copie, cheminSauvegardeAvantConversion()));
}

TEST_F(Conversion, LeavesTheCompanyAsItWasWhenItFailsStopsOrDies)
{
    const QByteArray before = snapshot();
    const auto expectUnchanged = [&](int moment) {
        reopen();
        EXPECT_EQ(snapshot(), before) << moment;
        EXPECT_EQ(parametresPaie().PP_MonnaieTenuePaie.Code, "EUR") << moment;
        EXPECT_FALSE(QFile::exists(cheminSauvegardeAvantConversion())) << moment;
    };
    const auto monnaies = MonnaiesDeConversion::deLaSociete();
    for (const int passe : {1, 7, 29, 32, 34, 35, 43}) {
        const auto stop = [&](const AvancementConversion& a) { return a.passe < passe; };
        EXPECT_EQ(convertMonnaie(monnaies, stop).issue, ResultatConversion::Interrompue);
        expectUnchanged(passe);

        ChildProcess killed([&](const std::function<void()>& ready) {
            takeOwnSession();
            convertMonnaie(monnaies, [&](const AvancementConversion& a) {
                if (a.passe == passe)
                    ready();
                return true;
            });
        });
        EXPECT_TRUE(killed.isReady());
        killed.kill();
        waitForKilledSessions();
        expectUnchanged(passe);
    }
    for (int rank = 1;; rank = rank * 3 / 2 + 1) {
        const FailingWrite failure(rank);
        const ResultatConversion resultat = convert();
        if (!failure.reached())
            break;
        EXPECT_NE(resultat.issue, ResultatConversion::Faite) << rank;
        expectUnchanged(rank);
    }
    EXPECT_EQ(parametresPaie().PP_MonnaieTenuePaie.Code, "FRF");
}

} // namespace
} // namespace ravo::test
