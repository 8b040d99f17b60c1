// Each change is told of two people: in its month, and once that is closed.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/periods/late_contributions.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using Sums = std::map<std::pair<int, Element>, double>;

class LateSituation : public ::testing::TestWithParam<int>, public MonthCompany {
protected:
    LateSituation() : MonthCompany(2026, GetParam()) {}

    // Of all that his closed payslips have, by line and share, and the totals that declarations
    // ask.
    Sums paidTo(const QString& matricule)
    {
        select(matricule);
        HistoriqueDePaie paie;
        const Periode jours{JourDepuisDate(1, GetParam(), 2026), DateSansFin - 1};
        paie.readEarlier(*files().file<F_SAL>(), jours);
        Sums sums;
        for (const BulletinPaye& bulletin : paie.bulletins()) {
            for (const LignePayee& ligne : bulletin.lignes) {
                const bool isSalary = ligne.rubrique == Rubrique::RappelDeSalaire;
                for (const Element share : {Element::MontantSalarial, Element::MontantPatronal})
                    sums[{isSalary ? Rubrique::SalaireDeBase : ligne.rubrique, share}] +=
                        ligne.colonne(int(share));
            }
        }
        for (const int cumul : {int(Cumul::Brut), int(Cumul::NetImposable), int(Cumul::NetAPayer)})
            sums[{-cumul, Element::Nombre}] = paie.cumul(cumul, jours);
        return sums;
    }

    RecordedInteraction user;
};

INSTANTIATE_TEST_SUITE_P(Months, LateSituation, ::testing::Values(1, 4, 11));

TEST_P(LateSituation, OwesWhatItWouldHaveOwedInTime)
{
    forgetDatesOfRates();
    const QScopedValueRollback program(calculDesCotisations(),
                                       CalculDesCotisations(cotisationsEnRetard));
    const QScopedValueRollback arrears(calculDuRappel(), CalculDuRappel(rappelDeSalaire));
    const DayNumber first = JourDepuisDate(1, GetParam() + 1, 2026), next = AjouteMois(first, 1);
    const DayNumber hired = JourDepuisDate(1, 3, 2024);
    ShortString<5> site;
    {
        const auto sites = files().add<F_ETA>();
        ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
        site = sites->ET_Code;
        sites->ET_VersementMobilite = 3.2F;
        sites->ET_.AT_[0].Taux = 1.4F;
        sites->ET_.AT_[1].Taux = 2.8F;
        ASSERT_TRUE(written(SMODIFIER(sites)));
        sites->ET_Code = "0002";
        sites->ET_VersementMobilite = 0;
        ASSERT_TRUE(written(SCREER(sites)));
    }
    const auto becomes = [](const auto& change) {
        return edited([=](SaisieSalarie& saisie) { change(saisie.fiche); });
    };
    const auto moved = [=](DayNumber day) {
        return becomes([=](F_RENSSAL& fiche) {
            fiche.FP_Etab_.Code = "0002";
            fiche.FP_Etab_.DateDEntree = day;
        });
    };
    const auto staysUntil = [=](DayNumber day) {
        return becomes([=](F_RENSSAL& fiche) {
            fiche.FP_Etab_.Code = site;
            fiche.FP_Etab_.DateDEntree = day;
        });
    };
    const auto hasContract = [=](const char* nature, int modele, DayNumber day) {
        return becomes([=](F_RENSSAL& fiche) {
            fiche.FP_Contrat_.Nature = nature;
            fiche.FP_Contrat_.DateDebutt = day;
            fiche.FP_Salaire_.BulletinModele = modele;
        });
    };
    // With the last day of the former values, as his record asks for it.
    const auto since = [=](const std::function<void(F_RENSSAL&)>& change) -> Geste {
        return edited([=](SaisieSalarie& saisie) { change(saisie.fiche); }, first);
    };
    const DayNumber autumn = JourDepuisDate(1, 9, 2025);
    const Geste isApprentice = hasContract("APPRENTI", 3, autumn);
    const std::set<int> reductions{Rubrique::ReductionGenerale,
                                   Rubrique::ReductionGeneraleRetraite};
    const Geste isExecutive = becomes([=](F_RENSSAL& fiche) {
        fiche.FP_Affectation_.DateEntree = first;
        fiche.FP_Affectation_.EmploiOccupe = "Chef";
        fiche.FP_Salaire_.BulletinModele = ModeleCadre;
    });
    const auto away = [=](const char* nature) -> Geste {
        return [=](const QString& matricule) {
            isAbsent(matricule, nature, {addDays(first, 12), addDays(first, 18)}, {});
        };
    };
    struct Life {
        const char* name;
        Geste before = {};
        Geste change;
        double salaire = 2200;
        Geste fact = {};  // of both, in the month of the change
        Geste wrong = {}; // told in that month, and put right by the change
        double rappel = 0;
        double raise = 0; // of who was told in time, in the month after it
        // What the next year doesn't settle: it has its own exemptions and reductions.
        std::set<int> ofTheYear = {};
    };
    const Geste transfer = moved(addDays(first, 11));
    const Geste isHired = hasContract("CDI", 1, first), wasHired = hasContract("CDI", 1, autumn);
    const Life lives[] = {
        {.name = "another place", .change = transfer},
        {.name = "another place, after an absence", .change = transfer, .fact = away("0100")},
        {.name = "another place, after leave", .change = transfer, .fact = away("0200")},
        {.name = "another place, after an illness", .change = transfer, .fact = away("0110")},
        {.name = "another place, with overtime", .change = transfer, .fact = typed(90, 8)},
        {.name = "another place, with a bonus",
         .change = transfer,
         .fact = typed(310, Element::MontantSalarial, 300)},
        {.name = "another place, with a raise of the next month",
         .change = edited([=](SaisieSalarie& saisie) {
             saisie.fiche.FP_Etab_.Code = "0002";
             saisie.fiche.FP_Etab_.DateDEntree = addDays(first, 11);
             if (SocieteCourante->DonnePAI().DonneMoisDePaie().debut == next)
                 saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2300, Operand::Entered);
         }),
         .raise = 2300},
        {.name = "a day in another place that was a month early",
         .change = moved(addDays(next, 4)),
         .wrong = transfer},
        {.name = "another place that never was his",
         .change = staysUntil(hired),
         .wrong = transfer},
        {.name = "another rate of accidents",
         .change = since([](F_RENSSAL& fiche) { fiche.FP_DAS_.Taux_AT = 2; })},
        {.name = "Alsace", .change = since([](F_RENSSAL& fiche) { fiche.FP_AlsaceMoselle = 1; })},
        {.name = "an apprentice who is hired", .before = isApprentice, .change = isHired},
        {.name = "an apprentice who is hired, with overtime",
         .before = isApprentice,
         .change = isHired,
         .fact = typed(90, 8),
         .ofTheYear = reductions},
        {.name = "an apprentice who is hired, with another salary",
         .before = isApprentice,
         .change = edited([=](SaisieSalarie& saisie) {
             saisie.fiche.FP_Contrat_.Nature = "CDI";
             saisie.fiche.FP_Contrat_.DateDebutt = first;
             saisie.fiche.FP_Salaire_.BulletinModele = 1;
             saisie.valeurs.salaire.SalaireBase = Operand::ofValue(1930, Operand::Entered);
         }),
         .salaire = 1000,
         .rappel = 930,
         .ofTheYear = reductions},
        {.name = "an employee who is an apprentice",
         .before = wasHired,
         .change = hasContract("APPRENTI", 3, first),
         .salaire = 1300,
         .ofTheYear = {8010, -Cumul::NetImposable}},
        {.name = "a fixed term that goes on",
         .before = hasContract("CDD", 1, autumn),
         .change = isHired},
        {.name = "a training contract that goes on",
         .before = hasContract("PRO", 1, autumn),
         .change = isHired},
        {.name = "an employee who is an officer",
         .before = wasHired,
         .change = hasContract("MANDATAIRE", 4, first),
         .salaire = 4500},
        {.name = "an officer who is an employee",
         .before = hasContract("MANDATAIRE", 4, autumn),
         .change = isHired,
         .salaire = 4500},
        {.name = "an executive", .change = isExecutive, .salaire = 4500},
        {.name = "an executive, after an absence",
         .change = isExecutive,
         .salaire = 4500,
         .fact = away("0100")},
    };
    const auto forEach = [&](const auto& tell) { forEachPair(lives, tell); };
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        for (const QString& matricule : {inTime, late}) {
            hirePaid(matricule, life.salaire);
            hireDateIs(hired)(matricule);
            if (life.before)
                life.before(matricule);
        }
    });
    runMonths(1);
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        for (const QString& matricule : {inTime, late}) {
            if (life.fact)
                life.fact(matricule);
        }
        (life.wrong ? life.wrong : life.change)(life.wrong ? late : inTime);
    });
    runMonths(1);
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        life.change(late);
        if (life.wrong)
            life.change(inTime);
        if (life.raise != 0)
            salaryIs(life.raise)(inTime);
        if (life.rappel != 0)
            typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, life.rappel)(late);
    });
    // Only what was typed for the days of his leave isn't settled, nor the income of a past year.
    const bool isNewYear = DateDepuisJour(next).annee != DateDepuisJour(first).annee;
    QStringList remarks = remarksOfAll().split('\n', Qt::SkipEmptyParts);
    EXPECT_EQ(remarks.removeIf([](const QString& each) { return each.contains("81 bis"); }),
              isNewYear);
    for (const QString& remark : remarks)
        EXPECT_TRUE(remark.contains("sans congés")) << remark.toStdString();
    runMonths(2);
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        Sums differences = paidTo(inTime);
        for (const auto& [key, sum] : paidTo(late))
            differences[key] -= sum;
        for (const auto& [key, sum] : differences) {
            if (isNewYear && life.ofTheYear.contains(key.first))
                continue;
            EXPECT_NEAR(sum, 0, 0.02) << life.name << ": " << key.first << ", " << int(key.second);
        }
    });
}

} // namespace
} // namespace ravo::test
