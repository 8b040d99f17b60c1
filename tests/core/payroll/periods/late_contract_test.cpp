// What was agreed for some days turns out to be something else once their payslip is closed. The
// arrears that the program names and the lines that follow by themselves then pay, together, what
// would have been paid in time.
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

DayNumber may(int jour)
{
    return addDays(JourDepuisDate(1, 5, 2026), jour - 1);
}

struct Poste {
    int planning;
    double heures, salaire;
};
constexpr Poste weekends{31, 104, 1341.30}, weekdays{32, 130, 1676.63}, mornings{33, 104, 1341.30};

Poste paid(Poste poste, double salaire, double heures = 104)
{
    return {poste.planning, heures, salaire};
}

class LateContract : public ::testing::Test, public MonthCompany {
protected:
    LateContract() : MonthCompany(2026, 4)
    {
        EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
        const std::pair<const char*, double> premiums[] = {
            {"DIM_COMPTE", 1},  {"FER_COMPTE", 1}, {"NUI_COMPTE", 1}, {"PAN_PRIX", 4},
            {"TX_DIMANCH", 20}, {"TX_FERIE", 50},  {"TX_NUIT", 20}};
        for (const auto& [code, value] : premiums)
            constantIs(code, value);
        const auto post = [](int debut, int fin) {
            const auto de = Int16(60 * debut), a = Int16(60 * fin);
            return THorairesJour{de, de, de, de, a, a};
        };
        const THorairesJour off, day = post(8, 16), night = post(22, 6), late = post(16, 22),
                                 early = post(7, 12);
        createWeekPlanning(weekends.planning, {off, off, off, off, night, day, day}, true);
        createWeekPlanning(weekdays.planning, {late, late, late, late, late, off, off}, true);
        createWeekPlanning(mornings.planning, {early, early, early, early, post(7, 11), off, off},
                           false);
    }

    void worksOnWeekends(const QString& matricule)
    {
        hirePaid(matricule, weekends.salaire);
        fiche().FP_GHR_CodePAM = codeDuPlanning(weekends.planning);
        line(meals);
        save();
        hoursAre(weekends.heures, weekends.salaire)(matricule);
        hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
    }

    // The gross and net pay, the meals, and the leave that is left.
    std::array<double, 4> paidTo(const QString& matricule)
    {
        select(matricule);
        HistoriqueDePaie paie;
        const Periode jours{JourDepuisDate(1, 4, 2026), DateSansFin - 1};
        paie.readEarlier(*files().file<F_SAL>(), jours);
        return {paie.cumul(Cumul::Brut, jours), paie.cumul(Cumul::NetAPayer, jours),
                paie.rubrique(meals, int(Element::MontantSalarial), jours),
                fiche().FP_Conges_.ResteAPrendre + fiche().FP_Conges_.AcquisEnCours};
    }

    static constexpr int meals = 8130;
    // A contribution rounds each month.
    static constexpr std::array<double, 4> rounding{0.02, 0.1, 0.005, 0.01};
    const QScopedValueRollback<CalculDuRappel> program{calculDuRappel(), rappelDeSalaire};
    RecordedInteraction user;
};

Geste agrees(const Poste& poste, DayNumber depuis, DayNumber fin = 0)
{
    return edited([=](SaisieSalarie& saisie) {
        const QString planning = codeDuPlanning(poste.planning);
        if (saisie.fiche.FP_GHR_CodePAM.text().trimmed() != planning) {
            EXPECT_TRUE(gardeSesSemainesAvant(saisie.lue, depuis, planning));
            saisie.fiche.FP_GHR_CodePAM = planning;
        }
        saisie.fiche.FP_Affectation_.DateEntree = depuis;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(poste.salaire, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(poste.heures, Operand::Entered);
        if (fin != 0)
            saisie.finAvenant = fin;
    });
}

// His planning comes back by itself.
Geste isBackOn(DayNumber jour)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = jour;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(weekends.salaire, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(weekends.heures, Operand::Entered);
    });
}

// What was agreed last began on another day.
Geste isSince(DayNumber jour)
{
    return edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Affectation_.DateEntree = jour; });
}

// Its planning alone, which several may get at once.
Geste followsSince(const Poste& poste, DayNumber jour)
{
    return edited([=](SaisieSalarie& saisie) {
        F_RENSSAL& fiche = saisie.fiche;
        const QString planning = codeDuPlanning(poste.planning);
        EXPECT_TRUE(fiche.FP_GHR_CodePAM.text().trimmed() == planning
                        ? dateSonPlanning(fiche, jour)
                        : gardeSesSemainesAvant(saisie.lue, jour, planning));
        fiche.FP_GHR_CodePAM = planning;
    });
}

TEST_F(LateContract, PaysTheSameAsIfItHadBeenToldInTime)
{
    struct Fact {
        const char* name;
        Geste tell;
        bool late = false;
    };
    const auto away = [](const char* nature) -> Geste {
        return [=](const QString& matricule) {
            isAbsent(matricule, nature, {may(26), may(30)}, {});
        };
    };
    const Geste stays = clocked({{may(29), 14 * 60, 24 * 60}});
    const Fact none{"", [](const QString&) {}}, clock{"a clocked day", stays},
        lateClock{"a clocked day, late", stays, true}, unpaid{"unpaid days", away("0100")},
        lateUnpaid{"unpaid days, late", away("0100"), true}, ill{"an illness", away("0110")},
        lateIll{"an illness, late", away("0110"), true}, leave{"leave", away("0200")};
    const std::vector<Fact> most{none, clock, lateClock, unpaid, lateUnpaid, ill, lateIll};
    std::vector<Fact> all = most;
    all.push_back(leave);
    const struct {
        const char* name;
        std::vector<Geste> told, late;
        std::vector<Geste> inTime; // if he was told something else first
        std::vector<Fact> facts;
    } changes[] = {
        {"an amendment that ended earlier",
         {agrees(weekdays, may(4), may(31))},
         {isBackOn(may(23))},
         {agrees(weekdays, may(4), may(22)), isBackOn(may(23))},
         {none, lateClock, unpaid, lateUnpaid, ill, lateIll, leave}},
        {"one of the whole month that ended earlier",
         {agrees(weekdays, may(1), may(31))},
         {isBackOn(may(23))},
         {agrees(weekdays, may(1), may(22)), isBackOn(may(23))},
         {none, lateClock, unpaid, lateUnpaid, ill, lateIll, leave}},
        {"an amendment and its end",
         {},
         {agrees(weekdays, may(11), may(24)), isBackOn(may(25))},
         {},
         all},
        {"other hours", {}, {agrees(paid(weekends, 1676.63, 130), may(11))}, {}, all},
        {"another salary", {}, {agrees(paid(weekends, 1500), may(11))}, {}, all},
        {"another planning", {}, {agrees(mornings, may(11))}, {}, most},
        {"another post", {}, {agrees(weekdays, may(11))}, {}, all},
        {"another salary, then another planning",
         {},
         {agrees(paid(weekends, 1500), may(4)), agrees(paid(mornings, 1500), may(18))},
         {},
         all},
        {"another planning, then another salary",
         {},
         {agrees(mornings, may(4)), agrees(paid(mornings, 1500), may(18))},
         {},
         {none, clock, lateClock, unpaid, ill}},
        {"a planning that began earlier",
         {followsSince(mornings, may(11))},
         {followsSince(mornings, may(4))},
         {followsSince(mornings, may(4))},
         all},
        {"a planning that began later",
         {followsSince(mornings, may(11))},
         {followsSince(mornings, may(20))},
         {followsSince(mornings, may(20))},
         all},
        {"a planning that began later, put right",
         {followsSince(mornings, may(11))},
         {followsSince(mornings, may(20)), followsSince(mornings, may(13))},
         {followsSince(mornings, may(13))},
         {none}},
        {"a planning that had begun in time",
         {followsSince(mornings, may(11))},
         {followsSince(mornings, may(20)), followsSince(mornings, may(11))},
         {followsSince(mornings, may(11))},
         {none}},
        {"a planning that begins this month",
         {followsSince(mornings, may(11))},
         {followsSince(mornings, may(39))},
         {followsSince(mornings, may(39))},
         all},
        {"an amendment that began earlier",
         {agrees(weekdays, may(11), may(31))},
         {isSince(may(4))},
         {agrees(weekdays, may(4), may(31))},
         {none, lateClock, unpaid, lateUnpaid, ill, lateIll}},
        {"an amendment that began later",
         {agrees(weekdays, may(11), may(31))},
         {isSince(may(18))},
         {agrees(weekdays, may(18), may(31))},
         {none, unpaid, lateUnpaid, ill, lateIll}},
        {"an amendment that was prolonged",
         {agrees(weekdays, may(4), may(22)), isBackOn(may(23))},
         {isSince(may(30))},
         {agrees(weekdays, may(4), may(29)), isBackOn(may(30))},
         {none, lateClock, lateUnpaid, lateIll}},
    };
    struct Life {
        std::string name;
        std::vector<Geste> inTime, told, late;
        Fact fact;
    };
    std::vector<Life> lives;
    for (const auto& change : changes) {
        for (const Fact& fact : change.facts)
            lives.push_back({std::string(change.name) + ", " + fact.name,
                             change.inTime.empty() ? change.late : change.inTime, change.told,
                             change.late, fact});
    }
    const auto tell = [](const std::vector<Geste>& facts, const QString& matricule) {
        for (const Geste& fact : facts)
            fact(matricule);
    };
    forEachPair(lives, [&](const Life&, const QString& inTime, const QString& late) {
        worksOnWeekends(inTime);
        worksOnWeekends(late);
    });
    runMonths(1);
    for (const bool isLate : {false, true}) {
        forEachPair(lives, [&](const Life& life, const QString& inTime, const QString& late) {
            if (!isLate)
                tell(life.inTime, inTime);
            tell(isLate ? life.late : life.told, late);
            for (const QString& matricule : {inTime, late}) {
                if (life.fact.late == isLate)
                    life.fact.tell(matricule);
            }
        });
        if (isLate)
            payNamedArrears();
        runMonths(1);
    }
    forEachPair(lives, [&](const Life& life, const QString& inTime, const QString& late) {
        const auto due = paidTo(inTime), paid = paidTo(late);
        for (std::size_t rang = 0; rang < due.size(); ++rang)
            EXPECT_NEAR(paid[rang], due[rang], rounding[rang]) << life.name << ", " << rang;
    });
}

} // namespace
} // namespace ravo::test
