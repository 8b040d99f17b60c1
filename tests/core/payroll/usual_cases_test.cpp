// What every small company meets in a year, beside plain wages: each case gives the amount that is
// due.
#include "core/datamodel/records/F_MUL.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/loans/entered_amounts.h"
#include "core/payroll/payslips/payslip_lines.h"
#include "core/payroll/remarks/payslip_remarks.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

class UsualCases : public MonthTest {
protected:
    static DayNumber day(int jour, int mois) { return JourDepuisDate(jour, mois, 2026); }

    void pays(int rubrique, double amount) { enter(rubrique, Element::MontantSalarial, amount); }

    void isPaidByTheHour(double rate, double hours)
    {
        fiche().FP_Salaire_.Type = TypeSalaire::Horaire;
        enterCumul(Cumul::SalaireHoraire, rate);
        enterCumul(Cumul::HeuresPeriode, hours);
    }

    // From January on, with the default scale of the income tax.
    void hasContract(const char* nature, DayNumber fin)
    {
        constexpr int tauxDImpot = 58;
        fiche().FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, nature);
        fiche().FP_Contrat_.DateDebutt = day(1, 1);
        fiche().FP_Contrat_.DateFint = fin;
        enterCumul(tauxDImpot, -1);
    }

    // A month of leave, after a year at this monthly pay.
    void isOnLeave(double brut)
    {
        fiche().FP_Conges_.CumulsBrutPrecedent = 12 * brut;
        fiche().FP_Conges_.AcquisPrecedent = fiche().FP_Conges_.ResteAPrendre = 30;
        enterCumul(Cumul::CongesPris, 26);
    }

    // Ill for all of January, his salary kept at 90 %, with half of that from the sickness fund.
    void keepsNineTenths(int brutes, int nettes)
    {
        enterCumul(heuresDArret, 154);
        pays(420, 1800);
        pays(brutes, 900);
        pays(nettes, 839.70);
    }

    // Two weeks of February, one of them with its salary.
    void isIllInFebruary()
    {
        fiche().FP_Salaire_.DebutPeriodePaie = day(1, 2);
        fiche().FP_Salaire_.DateDePaie = fiche().FP_Salaire_.FinPeriodePaie = day(28, 2);
        addEvent("0110", {day(1, 2), day(14, 2)}, 70);
        pays(420, 1000);
    }

    void hasAForfait(double days)
    {
        constexpr Byte conventionDeForfait = 4;
        fiche().FP_ModaliteDeLActivite = conventionDeForfait;
        fiche().FP_DadsCRC_.DureeNombre = Operand::ofValue(days);
    }

    static constexpr int heuresSup = 90, heuresDArret = 101, joursMaintenus = 133, dirigeant = 4;
};

// L3141-4: 52 weeks make more than 12 months of work, but no month of illness (L3141-5-1).
TEST_F(UsualCases, TheWeeksOfAYearGiveNoLeaveForAnIllness)
{
    const struct {
        const char *matricule, *nature;
        int first, last; // months away
        double typed, due;
    } cases[] = {{"0001", "0110", 1, 5, 2, 28},
                 {"0002", "0110", 1, 2, 2, 29},
                 {"0003", "0100", 2, 2, 0, 30},
                 {"0004", "", 4, 5, 2, 29}}; // nothing here tells why
    for (const auto& c : cases) {
        hirePaid(c.matricule, 2000);
        fiche().FP_Societe_.DateDEmbauche = fiche().FP_Contrat_.DateDebutt =
            JourDepuisDate(5, 3, 2012);
        fiche().FP_Conges_.AcquisEnCours = 17.5;
        save();
    }
    for (int month = 1; month <= 5; ++month) {
        for (const auto& c : cases) {
            if (month < c.first || month > c.last)
                continue;
            if (*c.nature != 0)
                isAbsent(c.matricule, c.nature, {day(1, month), addDays(day(1, month + 1), -1)},
                         {});
            typed(Cumul::CongesAcquis, c.typed)(c.matricule);
        }
        runMonths(1);
    }
    for (const auto& c : cases) {
        select(c.matricule);
        EXPECT_EQ(fiche().FP_Conges_.AcquisPrecedent, c.due) << c.matricule;
    }
}

// L3141-7 makes a day of a part of one, and not of what was rounded: 16.67 days stand for 20 days
// of June and six months, and 2.917 a month for 35 a year.
TEST_F(UsualCases, HundredthsThatWereTypedGiveNoDayOfLeave)
{
    constexpr auto leaver = "0001", colleague = "0002";
    const auto hasEarned = [](const char* matricule, int hiredOn, double days) {
        hired(JourDepuisDate(hiredOn, 6, 2025))(matricule);
        edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.AcquisEnCours = days; })(
            matricule);
    };
    hasEarned(leaver, 11, 16.67);
    runMonths(3);
    leavesOn(day(10, 4))(leaver);
    select(leaver);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(520, Element::Nombre), 25);

    defineConstant("CONGE1", ConstanteValeur,
                   [](F_CST& constante) { constante.CT_Constante1 = Operand::ofValue(2.917); });
    hasEarned(colleague, 1, 29.17); // in ten months
    runMonths(2);
    select(colleague);
    EXPECT_EQ(fiche().FP_Conges_.AcquisPrecedent, 35);
}

// Those that were earned before he came here are on no payslip, and his last one has paid them.
TEST_F(UsualCases, AFurtherPayslipPaysNoLeaveAgain)
{
    const std::map<QString, double> elsewhere{{"1", 0}, {"2", 2.5}, {"3", 4}};
    for (const auto& [matricule, days] : elsewhere) {
        hired(JourDepuisDate(1, 12, 2025))(matricule);
        edited([&](SaisieSalarie& saisie) { saisie.fiche.FP_Conges_.AcquisEnCours = days; })(
            matricule);
        leavesOn(day(10, 1))(matricule);
    }
    runMonths(1);
    for (const auto& [matricule, days] : elsewhere)
        furtherPayslip(true)(matricule);
    calculateAll();
    for (const auto& [matricule, days] : elsewhere) {
        select(matricule);
        EXPECT_EQ(value(520, Element::Nombre), 0) << days;
    }
}

// Twenty weeks are worth five months, one morning late or not.
TEST_F(UsualCases, ComingLateTakesNoLeave)
{
    constexpr auto her = "0001";
    hired(day(12, 1))(her);
    runMonths(3);
    isAbsent(her, "0100", {day(8, 4), day(8, 4)}, 1.5);
    runMonths(2);
    select(her);
    EXPECT_EQ(fiche().FP_Conges_.AcquisPrecedent, 13);
}

// L3141-23: 3 days of the main leave in the winter give one more, 6 give two. The fifth week, taken
// last, doesn't. Whatever is typed stands for them.
TEST_F(UsualCases, LeaveOfTheWinterGivesDaysMore)
{
    const auto said = [this] {
        EXPECT_TRUE(calculate());
        return remarquesDuBulletin(owner(), {day(1, 1), day(31, 1)})
            .filter("congé principal")
            .join('|')
            .toStdString();
    };
    const struct {
        double left, taken;
        std::optional<double> typed;
        double added;
        const char* remark;
    } cases[] = {{13, 2, {}, 0, ""},
                 {13, 5, {}, 1, "il a 1 jour"},
                 {13, 6, {}, 2, "il a 2 jour"},
                 {13, 6, 1, 1, "donnez-lui 1 jour"},
                 {13, 6, 2, 2, ""},
                 {13, 6, 0, 0, ""},
                 {9, 9, {}, 1, "il a 1 jour"},
                 {8, 8, {}, 0, ""},
                 {6, 6, {}, 0, ""}};
    hirePaid("0001", 3000);
    const Operand usual =
        CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(owner()), Cumul::CongesSupplementaires)
            ->VB_.ElementCum;
    const auto types = [&](std::optional<double> days) {
        CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(owner()), Cumul::CongesSupplementaires)
            ->VB_.ElementCum = days ? Operand::ofValue(*days, Operand::Entered) : usual;
    };
    for (const auto& [left, taken, typed, added, remark] : cases) {
        fiche().FP_Conges_.AcquisPrecedent = 30;
        fiche().FP_Conges_.ResteAPrendre = left;
        enterCumul(Cumul::CongesPris, taken);
        types(typed);
        const std::string its = said();
        EXPECT_EQ(cumul(Cumul::CongesSupplementaires), added) << left << ' ' << taken;
        EXPECT_EQ(its.empty(), *remark == 0) << its;
        EXPECT_THAT(its, testing::HasSubstr(remark));
    }

    // An agreement does without them for all.
    fiche().FP_Conges_.ResteAPrendre = 13;
    defineConstant("CP_HIV_MAX", ConstanteValeur,
                   [](F_CST& most) { most.CT_Constante1 = Operand::ofValue(0); });
    EXPECT_EQ(said(), "");
    EXPECT_EQ(cumul(Cumul::CongesSupplementaires), 0);
}

TEST_F(UsualCases, GiveWhatIsDue)
{
    const auto brut = [this] { return cumul(Cumul::Brut); };
    const auto net = [this] { return cumul(Cumul::NetAPayer); };
    const auto plafond = [this] { return value(2200, Element::Plafond); };
    const auto netSocial = [this] { return value(8900); };
    const auto heures = [this] { return cumul(Cumul::HeuresTravaillees); };
    const auto conge = [this] { return value(510); };
    const auto baseCsg = [this] { return value(7100, Element::Base); };
    const auto baseImpot = [this] { return value(8700, Element::Base); };
    const auto reduction = [this] {
        return ArrondiDecimales(2, value(7600, Element::MontantPatronal) +
                                       value(7610, Element::MontantPatronal));
    };
    const struct {
        const char* name;
        double salaire;
        int modele;
        std::function<void()> happens;
        std::function<double()> amount;
        double due;
    } cases[] = {
        {"ill half of the time", 6000, ModeleCadre,
         [&] {
             addEvent("0110", {day(1, 1), day(31, 1)}, 77);
         },
         net, 2356.90},
        // R242-2 of the social security code: whole days alone lower the ceiling
        {"ten hours of rain on two days", 2000, ModeleNonCadre,
         [&] {
             addEvent("0100", {day(12, 1), day(13, 1)}, 10);
         },
         plafond, 4005},
        {"back for one day of two weeks", 2000, ModeleNonCadre,
         [&] {
             addEvent("0100", {day(5, 1), day(18, 1)}, 63);
         },
         plafond, 2454.68},
        {"ill, paid by the hour", 0, ModeleNonCadre,
         [&] {
             isPaidByTheHour(15, 60.67);
             enterCumul(heuresDArret, 91);
         },
         brut, 910.05},
        {"the hours that he worked", 0, ModeleNonCadre,
         [&] {
             isPaidByTheHour(15, 60.67);
             enterCumul(heuresDArret, 91);
         },
         heures, 60.67},
        {"pay kept at 90 %", 2000, ModeleNonCadre, [&] { keepsNineTenths(435, 8210); }, net,
         1530.20},
        {"pay kept for all the days", 4005, ModeleNonCadre, [&] { isIllInFebruary(); }, plafond,
         4005},
        {"pay kept for 7 days of 14", 4005, ModeleNonCadre,
         [&] {
             isIllInFebruary();
             enterCumul(joursMaintenus, 7);
         },
         plafond, 3003.75},
        {"leave and a bonus", 2600, ModeleNonCadre,
         [&] {
             isOnLeave(2750);
             pays(300, 150);
         },
         brut, 2860},
        {"leave and a car", 2600, ModeleNonCadre,
         [&] {
             isOnLeave(2900);
             pays(600, 300);
         },
         brut, 3004},
        {"leave, a bonus and typed hours", 0, ModeleNonCadre,
         [&] {
             isPaidByTheHour(15, 0);
             isOnLeave(2425.05);
             pays(300, 150);
         },
         conge, 2366.05},
        {"an officer", 5000, dirigeant, [] {}, baseCsg, 4992.58},
        {"an officer above four ceilings", 20000, dirigeant, [] {}, baseCsg, 19799.73},
        {"an agreed termination", 2000, ModeleNonCadre, [&] { pays(540, 10000); },
         [&] { return value(2640, Element::MontantPatronal) + brut() + netSocial(); },
         4000 + 2000 + 11561.25},
        {"who retires of his own will", 2000, ModeleNonCadre, [&] { pays(535, 1000); }, brut, 3000},
        {"his CSG, with no abatement on it", 2000, ModeleNonCadre, [&] { pays(535, 5000); },
         baseCsg, 6985},
        {"the tax of a contract of two months", 2600, ModeleNonCadre,
         [&] { hasContract("CDD", day(28, 2)); }, baseImpot, 1382.87},
        {"that of a longer one", 2600, ModeleNonCadre, [&] { hasContract("CDD", day(31, 3)); },
         baseImpot, 2130.87},
        {"the value-sharing bonus", 2000, ModeleNonCadre, [&] { pays(555, 1000); }, netSocial,
         2561.25},
        {"and what it leaves of the general reduction", 2000, ModeleNonCadre,
         [&] { pays(555, 500); }, reduction, -429.75},
        {"which is no more than his contributions", 1000, ModeleNonCadre, [&] { pays(555, 300); },
         reduction, -398.1},
        {"a share of the profit", 2000, ModeleNonCadre,
         [&] {
             pays(557, 600);
             enter(7150, Element::TauxSalarial, 6.8);
             enter(7160, Element::TauxSalarial, 2.9);
         },
         netSocial, 2103.05},
        {"holiday cheques", 2000, ModeleNonCadre,
         [&] {
             pays(558, 100);
             pays(8655, 50);
             enter(7170, Element::TauxSalarial, 9.7);
         },
         [&] { return netSocial() + value(7170); }, 1561.25},
        {"overtime with a bonus for his work", 2000, ModeleNonCadre,
         [&] {
             pays(190, 100);
             enterCumul(heuresSup, 8);
         },
         brut, 2238.5},
        {"that of a contract of 39 hours", 2350, ModeleNonCadre,
         [&] {
             enterCumul(Cumul::HoraireContrat, 169);
             pays(190, 150);
         },
         brut, 2503.86},
        // half of the minimum wage (article D241-7), whatever hours his record has
        {"a year of 109 days", 2000, ModeleCadre, [&] { hasAForfait(109); }, reduction, -79},
        {"a year of 109 days, and half the hours", 2000, ModeleCadre,
         [&] {
             hasAForfait(109);
             enterCumul(Cumul::HoraireContrat, 75.83);
         },
         reduction, -79},
        {"its ceiling", 3000, ModeleCadre, [&] { hasAForfait(109); }, plafond, 2002.5},
        {"its days of rest", 1950, ModeleCadre,
         [&] {
             hasAForfait(109);
             enter(240, Element::Nombre, 4);
         },
         brut, 2742},
        {"a year of 218 days", 4005, ModeleCadre, [&] { hasAForfait(218); }, plafond, 4005},
        {"days of rest that he gave up", 3900, ModeleCadre, [&] { enter(240, Element::Nombre, 4); },
         brut, 4692},
        {"the employer's relief on them", 3900, ModeleCadre,
         [&] { enter(240, Element::Nombre, 4); },
         [this] { return value(7510, Element::MontantPatronal); }, -42},
        {"those of a year of 216 days, two of which aren't overtime", 3900, ModeleCadre,
         [&] {
             hasAForfait(216);
             enter(240, Element::Nombre, 4);
         },
         [this] { return value(7510, Element::MontantPatronal); }, -21},
        {"those of a year of 214 days, which are none", 3900, ModeleCadre,
         [&] {
             hasAForfait(214);
             enter(240, Element::Nombre, 4);
         },
         [this] { return value(7500); }, 0},
        {"who belongs to the scheme of Alsace-Moselle", 2000, ModeleNonCadre,
         [&] { fiche().FP_AlsaceMoselle = 1; }, netSocial, 1535.25},
        {"an apprentice there, who owes only his health cover", 800, ModeleApprenti,
         [&] { fiche().FP_AlsaceMoselle = 1; }, netSocial, 780},
        {"what customers leave by card", 2000, ModeleNonCadre, [&] { pays(8070, 100); }, netSocial,
         1661.25},
        {"short-time work, at the net minimum wage", 2000, ModeleNonCadre,
         [&] {
             enter(550, Element::Nombre, 35);
             enter(7130, Element::TauxSalarial, 3.8);
             enter(7140, Element::TauxSalarial, 2.9);
         },
         netSocial, 1872.52},
        {"14 hours of Sundays", 2000, ModeleNonCadre, [&] { enter(306, Element::Nombre, 14); },
         brut, 2184.66},
    };
    int matricule = 0;
    for (const auto& c : cases) {
        hirePaid(QString::number(++matricule), c.salaire, c.modele);
        c.happens();
        EXPECT_TRUE(calculate());
        EXPECT_EQ(c.amount(), c.due) << c.name;
    }
}

// 60 % of 20 euros an hour, and 75 % of them in bad weather, with 200 euros of Sundays a month.
TEST_F(UsualCases, AnHourOfShortTimeWorkHasThePremiumsOfTheLastMonths)
{
    constexpr int sundays = 306, shortTime = 550, badWeather = 551;
    hirePaid("1", 3033.40);
    for (int month = 1; month <= 3; ++month) {
        enter(sundays, Element::Nombre, 10);
        save();
        runMonths(1);
        select("1");
    }
    enter(shortTime, Element::Nombre, 1);
    enter(badWeather, Element::Nombre, 1);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(shortTime), 12.79);
    EXPECT_EQ(value(badWeather), 15.99);
}

// Its CSG may bring the pay of a month down to the gross minimum wage, and no further. That pay has
// the relief on his overtime, and is that of all his payslips.
TEST_F(UsualCases, TheCsgOfBadWeatherLeavesTheMinimumWageOfTheMonth)
{
    constexpr int variable = 305, badWeather = 551, heuresAbsence = 100, netSocial = 8900;
    constexpr double whole = 25.87;
    const auto csg = [this] { return ArrondiDecimales(2, value(7130) + value(7140)); };
    const auto losesAWeek = [&](const QString& matricule, double prime) {
        hirePaid(matricule, 2390);
        enterCumul(Cumul::HoraireContrat, 169);
        enterCumul(heuresAbsence, 43);
        enter(badWeather, Element::Nombre, 38);
        line(7130);
        line(7140);
        pays(variable, prime);
        save();
    };
    const struct {
        double prime, net, csg;
    } cases[] = {{0, 1814.16, 0}, {21, 1823.07, 7.7}, {500, 2184.08, whole}};
    for (const auto& c : cases) {
        losesAWeek(QString::number(c.prime), c.prime);
        EXPECT_TRUE(calculate());
        EXPECT_EQ(value(netSocial), c.net);
        EXPECT_EQ(csg(), c.csg) << c.prime;
    }

    constexpr auto twice = "0001";
    losesAWeek(twice, 0);
    closesAloneOn(twice, 0);
    furtherPayslip(true)(twice);
    typed(variable, Element::MontantSalarial, 500)(twice);
    select(twice);
    EXPECT_TRUE(calculate());
    EXPECT_NEAR(value(netSocial), 2184.08 - 1814.16, 0.001);
    EXPECT_EQ(csg(), whole);
}

// What he puts into a savings plan isn't taxed (article 81, 18° bis of the tax code), and bears the
// CSG all the same.
TEST_F(UsualCases, AShareOfTheProfitIsPaidOrPlacedOnce)
{
    constexpr double part = 1000, apresCsg = 0.903, deductible = 0.068;
    const std::array placed{part, 400.0, 0.0, 400.0};
    hirePaid("0", 2000);
    save();
    for (std::size_t i = 0; i < placed.size(); ++i) {
        hirePaid(QString::number(i + 1), 2000);
        for (const int item : {557, 559, 7150, 7160, 7180, 8660})
            line(item);
        Participation his{};
        his.ValeurRepartition = part;
        if (i == 3) // the last one's is typed on his payslip
            pays(557, part);
        else
            ASSERT_TRUE(SAL_L_EcritCumul271(files(), his));
        if (placed[i] != 0)
            pays(559, placed[i]);
        save();
    }
    struct Paid {
        double net, social, taxed;
    };
    const auto paid = [this](std::size_t matricule) {
        select(QString::number(matricule));
        return Paid{cumul(Cumul::NetAPayer), value(8900), value(8700, Element::Base)};
    };
    for (const bool isDue : {true, false}) {
        calculateAll();
        const Paid without = paid(0);
        for (std::size_t i = 0; i < placed.size(); ++i) {
            const double inCash = isDue ? part - placed[i] : 0;
            const Paid with = paid(i + 1);
            EXPECT_NEAR(with.net - without.net, inCash * apresCsg, 0.001) << placed[i];
            EXPECT_NEAR(with.social - without.social, inCash * apresCsg, 0.001) << placed[i];
            EXPECT_NEAR(with.taxed - without.taxed, inCash * (1 - deductible), 0.001) << placed[i];
            EXPECT_NEAR(value(8660), isDue ? placed[i] * apresCsg : 0, 0.001) << placed[i];
        }
        runMonths(1);
    }
}

// The first of January is a public holiday.
TEST_F(UsualCases, AnIllnessTakesTheHolidaysThatItCovers)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    const Periode january{day(1, 1), day(31, 1)};
    hirePaid("1", 2200);
    addEvent("0110", january, 0,
             [](F_GHRSAL& illness) { illness.CT_Nombre = Operand::ofCode(u"ARR_HEURES"); });
    EXPECT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_EQ(cumul(Cumul::HeuresRemunerees), 0);
    EXPECT_EQ(value(410, Element::Nombre), 22 * 7); // and no weekend
    hirePaid("2", 6000, ModeleCadre);
    addEvent("0110", january, 77);
    EXPECT_TRUE(calculate());
    EXPECT_EQ(value(2200, Element::Plafond), 4005 / 2.0);
}

// Thirteen months, at a quarter of 2,100 a year, of 2,300 after a busy December, or of 2,150 over
// the six months since another employer (article R1234-4). The week of leave that a fund pays the
// fourth, 35 hours of March, is pay as well, and so is that which the weather takes from the last.
TEST_F(UsualCases, TheLegalIndemnityCountsTheBonusesOfTheYearOrItsLastMonths)
{
    constexpr int bonus = 310, forTheMonth = 305, dismissal = 8050;
    for (const char* matricule : {"1", "2", "5", "4"}) {
        hirePaid(matricule, 2000);
        pays(bonus, 1200);
        save();
    }
    isAbsent("5", "0150", {day(9, 3), day(13, 3)}, {});
    select("4");
    fiche().FP_CodeCaisseDeCongesPayes = 1;
    addEvent("0200", {day(9, 3), day(14, 3)}, 0,
             [](F_GHRSAL& e) { e.CT_Nombre = Operand::ofCode(u"CG_JOURS"); });
    save();
    runMonths(6);
    hirePaid("3", 2000);
    fiche().FP_Societe_.DateDEmbauche = fiche().FP_Salaire_.DebutPeriodePaie = day(1, 7);
    fiche().FP_Societe_.DateAnciennete = day(1, 1);
    fiche().FP_Conges_.AncienneteSociete = 6;
    pays(forTheMonth, 900);
    save();
    runMonths(5);
    select("2");
    pays(forTheMonth, 900);
    save();
    runMonths(1);
    const Periode january{JourDepuisDate(1, 1, 2027), JourDepuisDate(31, 1, 2027)};
    for (const auto& [matricule, due] : {std::pair("1", "568,75"),
                                         {"2", "622,92"},
                                         {"3", "582,29"},
                                         {"4", "568,91"},
                                         {"5", "568,91"}}) {
        leavesOn(january.fin, "LIC")(matricule);
        typed(dismissal, Element::MontantSalarial, 541.67)(matricule);
        select(matricule);
        ASSERT_TRUE(calculate());
        EXPECT_THAT(
            remarquesDuBulletin(owner(), january).join('|').toStdString(),
            ::testing::HasSubstr(QString("la loi donne au moins %1").arg(due).toStdString()));
    }
}

TEST_F(UsualCases, TheTenthLeavesOutACarForAsLongAsHeHadIt)
{
    hirePaid("1", 2600);
    pays(305, 3000);
    save();
    runMonths(4);
    select("1");
    pays(600, 300);
    save();
    runMonths(1);
    select("1");
    enterCumul(Cumul::CongesPris, 10);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(510), 1230.77); // (5 x 2,600 + 3,000) / 10 / 13 a day
}

// Seven months were paid by another program, car included: 104 a day, and 100 of them a salary.
TEST_F(UsualCases, LeaveTakenAheadLeavesOutTheCarOfMonthsTakenOver)
{
    hirePaid("1", 2600);
    fiche().FP_Societe_.DateDEmbauche = fiche().FP_Contrat_.DateDebutt = JourDepuisDate(1, 6, 2025);
    fiche().FP_Conges_.AcquisEnCours = 17.5;
    ASSERT_TRUE(corrigeBrutConges(owner(), 7 * 2900));
    pays(600, 300);
    for (const double days : {3, 2}) {
        enterCumul(Cumul::CongesPris, days);
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(value(510), 104 * days, 0.5);
        save();
        runMonths(1);
        select("1");
    }
}

// He has had it here since May only: 112 a day, of which it was 1.
TEST_F(UsualCases, MonthsTakenOverHadNoCarThatCameLater)
{
    hirePaid("1", 2600);
    fiche().FP_Societe_.DateDEmbauche = fiche().FP_Contrat_.DateDebutt = JourDepuisDate(1, 6, 2025);
    fiche().FP_Conges_.AcquisEnCours = 17.5;
    ASSERT_TRUE(corrigeBrutConges(owner(), 7 * 2900));
    save();
    runMonths(4);
    select("1");
    pays(600, 300);
    save();
    runMonths(1);
    select("1");
    enterCumul(Cumul::CongesPris, 10);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 10 * 111, 0.5);
}

// D7313-1: the average of the year before his leave, when the tenth is that of a poorer one.
TEST_F(UsualCases, LeaveHasTheCommissionsOfWhoHasNoOtherSalary)
{
    hirePaid("1", 0);
    fiche().FP_Salaire_.Type = TypeSalaire::Aucun;
    pays(190, 1000);
    enterCumul(Cumul::CongesPris, 1);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 1000. / 26, 0.01) << "in his first month";
    enterCumul(Cumul::CongesPris, 0);
    for (const double sold : {1000, 1000, 1000, 1000, 1000, 3000, 3000, 3000}) {
        pays(190, sold);
        save();
        runMonths(1);
        select("1");
    }
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 6 * (14000. / 8 / 26), 0.01);
}

// 10 a day, also in the month when a week's absence took a quarter of them
TEST_F(UsualCases, ADayOfLeaveHasTheCommissionsOfADayOfWork)
{
    hirePaid("1", 2600);
    for (const double sold : {260, 195, 260}) {
        select("1");
        pays(190, sold);
        if (sold < 260)
            addEvent("0100", {day(9, 2), day(13, 2)}, 35);
        save();
        runMonths(1);
    }
    select("1");
    fiche().FP_Conges_.AcquisPrecedent = fiche().FP_Conges_.ResteAPrendre = 30;
    enterCumul(Cumul::SalaireMensuel, 3900);
    enterCumul(Cumul::CongesPris, 6);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(510), 6 * (3900 / 26 + 10));

    // What he sells since then changes no day that he gives back.
    pays(190, 2600);
    save();
    runMonths(1);
    select("1");
    enterCumul(Cumul::CongesPris, -1);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(510), -(3900 / 26 + 10));
}

// 3.5 days of leave make four, so that the salary kept is better than the tenth. A departure told
// late is paid the same.
TEST_F(UsualCases, UntakenLeaveHasTheCommissionsOfTheLastMonthToo)
{
    constexpr int salary = 100, sales = 190, untaken = 520;
    constexpr double sold = 520;
    for (const char* matricule : {"1", "2"})
        hired(day(20, 1), 0, 2600)(matricule);
    calculateAll();
    select("1");
    const double ofJanuary = value(salary);
    runMonths(1);
    for (const char* matricule : {"1", "2"})
        typed(sales, Element::MontantSalarial, sold)(matricule);
    leavesOn(day(28, 2))("1");
    const double due = 2600. / 26 * (1 + sold / (ofJanuary + 2600));
    calculateAll();
    select("1");
    EXPECT_NEAR(value(untaken), 4 * due, 0.01);
    runMonths(1);
    leavesOn(day(28, 2))("2");
    furtherPayslip(true)("2");
    calculateAll();
    select("2");
    EXPECT_NEAR(value(untaken), 4 * due, 0.01);
}

// Nobody pays him three public holidays of his first season (article L3133-3): a day of leave is
// worth what he would have earned on it all the same.
TEST_F(UsualCases, UntakenLeaveOfAFirstSeasonKeepsThePriceOfItsHours)
{
    constexpr auto him = "0001";
    constexpr double rate = 13, weekly = 35;
    const Periode season{day(9, 3), day(16, 5)};
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); // it has the public holidays
    runMonths(2);
    hired(season.debut)(him);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(rate, Operand::Entered);
    })(him);
    const std::vector<DayNumber> holidays = joursFeries(2026);
    for (int month = 3; month <= 5; ++month) {
        std::vector<ClockedLine> lines;
        for (const DayNumber date : joursDe({day(1, month), DonneFinDeMois(day(1, month))})) {
            const JourSemaine weekday = JourDeLaSemaine(date);
            if (contient(season, date) && weekday != Samedi && weekday != Dimanche &&
                !std::ranges::count(holidays, date))
                lines.push_back({date, 9 * 60, 16 * 60});
        }
        clocked(lines)(him);
        if (month < 5)
            runMonths(1);
    }
    leavesOn(season.fin, "FIN")(him);
    calculateAll();
    select(him);
    EXPECT_NEAR(value(520), 6 * rate * weekly / 6, 0.05);
}

TEST_F(UsualCases, UntakenLeaveOfWhoHasNoOtherSalaryHasThemToo)
{
    hired(day(1, 1), 0, 0)("1");
    editEmployee("1",
                 [](SaisieSalarie& saisie) { saisie.changeTypeDeSalaire(TypeSalaire::Aucun); });
    for (const double sold : {1000, 1000, 3000}) {
        typed(190, Element::MontantSalarial, sold)("1");
        if (sold < 3000)
            runMonths(1);
    }
    leavesOn(day(31, 3))("1");
    calculateAll();
    select("1");
    EXPECT_NEAR(value(520), 8 * (5000. / 3 / 26), 0.01); // 7.5 days make 8
}

// He was ill then, or had left already.
TEST_F(UsualCases, LeaveThatIsGivenBackIsTakenOffTheNextPayslip)
{
    hirePaid("1", 2600);
    runMonths(1);
    select("1");
    addEvent("0200", {day(9, 2), day(14, 2)}, 6);
    runMonths(1);
    select("1");
    addEvent("0200", {day(9, 2), day(14, 2)}, -3,
             [](F_GHRSAL& rendu) { rendu.EV_DateValidite = day(31, 3); });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(500, Element::Nombre), -3);
    EXPECT_EQ(value(510, Element::Nombre), -3);
    EXPECT_EQ(cumul(Cumul::CongesPris), -3);
}

// A payslip may give some back and take others: each have their own price, whatever he earns now.
TEST_F(UsualCases, LeaveThatIsGivenBackBesideOtherLeaveHasThePriceThatWasPaidForIt)
{
    const struct {
        const char *both, *taken;
        int days; // taken in February
    } lives[] = {{"1", "2", 7}, {"3", "4", 3}};
    double paid = 0;
    for (const auto& [both, taken, days] : lives) {
        for (const char* who : {both, taken})
            hirePaid(who, 2000);
        select(both);
        addEvent("0200", {day(12, 1), day(14, 1)}, 3);
        ASSERT_TRUE(calculate());
        paid = value(510);
        EXPECT_GT(paid, 0);
    }
    runMonths(1);
    for (const auto& [both, taken, days] : lives) {
        for (const char* who : {both, taken}) {
            salaryIs(2600)(who);
            isAbsent(who, "0200", {day(9, 2), day(days == 7 ? 16 : 11, 2)}, days);
        }
        select(both);
        addEvent("0200", {day(12, 1), day(14, 1)}, -3,
                 [](F_GHRSAL& rendu) { rendu.EV_DateValidite = day(28, 2); });
    }
    calculateAll();
    for (const auto& [both, taken, days] : lives) {
        select(taken);
        const double due = value(510);
        select(both);
        EXPECT_NEAR(value(510), due - paid, 0.02) << days;
        EXPECT_NEAR(value(500), days * 100 - 3 * 2000 / 26., 0.02) << days;
    }
}

// He works no day of February, or its last one alone: what is learnt in March changes nothing.
TEST_F(UsualCases, AMonthWithoutWorkPaysItsLeaveWheneverThatIsKnown)
{
    const Periode ill{day(2, 2), day(15, 2)}, then{day(16, 2), day(28, 2)};
    const Periode all{day(2, 2), day(28, 2)}, butOneDay{day(2, 2), day(26, 2)};
    const struct {
        const char *who, *twin;
        std::vector<std::pair<Periode, double>> known, late; // with the days of leave, if any
        double givenBack = 0;
    } lives[] = {{"1", "1", {{ill, 0}, {then, 12}}, {}},
                 {"2", "1", {{ill, 0}}, {{then, 12}}},
                 {"3", "1", {{then, 12}}, {{ill, 0}}},
                 {"4", "4", {{all, 24}}, {}},
                 {"5", "4", {}, {{all, 24}}},
                 {"6", "6", {{butOneDay, 22}}, {}},
                 {"7", "6", {{all, 24}}, {}, 2}};
    for (const auto& life : lives)
        hirePaid(life.who, 2000);
    runMonths(1);
    std::map<std::string, double> gross;
    for (const bool isLate : {false, true}) {
        for (const auto& life : lives) {
            for (const auto& [jours, conges] : isLate ? life.late : life.known)
                isAbsent(life.who, conges == 0 ? "0110" : "0200", jours,
                         conges == 0 ? std::nullopt : std::optional(conges));
            select(life.who);
            if (isLate && life.givenBack != 0)
                addEvent("0200", {day(27, 2), day(28, 2)}, -life.givenBack,
                         [](F_GHRSAL& rendu) { rendu.EV_DateValidite = day(31, 3); });
        }
        calculateAll();
        for (const auto& life : lives) {
            select(life.who);
            gross[life.who] += cumul(Cumul::Brut);
            if (!isLate && life.who == std::string("1")) {
                EXPECT_NEAR(value(100) - value(410) - value(500), 0, 0.001);
            }
        }
        runMonths(1);
    }
    for (const auto& life : lives)
        EXPECT_NEAR(gross[life.who], gross[life.twin], 0.03) << life.who;
}

// The certificate of an absence that was withheld may come after the closing.
TEST_F(UsualCases, AnIllnessThatReplacesAnUnpaidAbsenceCostsWhatThatOneDid)
{
    const auto learntLate = [](F_GHRSAL& event) { event.EV_DateValidite = day(28, 2); };
    hirePaid("1", 2600);
    addEvent("0100", {day(12, 1), day(13, 1)}, 14);
    runMonths(1);
    select("1");
    addEvent("0100", {day(12, 1), day(13, 1)}, -14, learntLate);
    addEvent("0110", {day(12, 1), day(13, 1)}, 14, learntLate);
    ASSERT_TRUE(calculate());
    ASSERT_TRUE(calculate());
    EXPECT_GT(value(410), 0);
    EXPECT_EQ(cumul(Cumul::Brut), 2600);
}

// Told in its month or after the closing, an illness leaves the same pay to the leave year and the
// same minimum wage to the general reduction.
TEST_F(UsualCases, AnIllnessThatIsLearntLateEndsInTheSameSums)
{
    constexpr int smicDeLaReduction = 128;
    const Periode jours{day(12, 1), day(23, 1)};
    const struct {
        const char *told, *learnt;
        bool byTheHour;
        const char* before; // what it was taken for
    } cases[] = {{"0001", "0002", true, nullptr}, {"0003", "0004", false, "0120"}};
    for (const auto& c : cases) {
        for (const char* matricule : {c.told, c.learnt}) {
            hired(day(1, 1))(matricule);
            if (c.byTheHour)
                edited([](SaisieSalarie& saisie) {
                    saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                    saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(15, Operand::Entered);
                })(matricule);
        }
        isAbsent(c.told, "0110", jours, 70);
        if (c.before)
            isAbsent(c.learnt, c.before, jours, 70);
    }
    runMonths(1);
    const auto learns = [&](const char* matricule, const char* nature, double hours) {
        select(matricule);
        addEvent(nature, jours, hours, [](F_GHRSAL& e) { e.EV_DateValidite = day(28, 2); });
    };
    for (const auto& c : cases) {
        if (c.before)
            learns(c.learnt, c.before, -70);
        learns(c.learnt, "0110", 70);
    }
    runMonths(1);
    for (const auto& c : cases) {
        for (const int sum : {int(Cumul::BrutConges), smicDeLaReduction})
            EXPECT_NEAR(totalsOf(c.learnt, sum).Annee, totalsOf(c.told, sum).Annee, 0.02)
                << c.learnt << ", " << sum;
    }
}

// February has 140 hours, and a contract pays 151.67 each month.
TEST_F(UsualCases, AMonthOfAbsenceHasNoPaidHours)
{
    hirePaid("1", 2200);
    runMonths(1);
    select("1");
    addEvent("0110", {day(1, 2), day(28, 2)}, 0,
             [](F_GHRSAL& illness) { illness.CT_Nombre = Operand::ofCode(u"ARR_HEURES"); });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_EQ(cumul(Cumul::HeuresRemunerees), 0);
    enterCumul(90, 2); // overtime of before his illness
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::HeuresRemunerees), 2);
}

// D241-7 CSS: the minimum wage of a month with a stoppage has the share that her salary due bears
// to a whole one. What the stoppage leaves as it is brings none, nor do allowances above her salary
// take any back.
TEST_F(UsualCases, AStoppageWithItsPayKeptLowersTheMinimumWageAsItLowersTheSalary)
{
    constexpr int smicDeLaReduction = 128;
    constexpr double salary = 2180, regular = 65.40;
    const struct {
        double hours, kept, allowances, net, bonus;
    } cases[] = {{70, 1090, 500, 466.50, 0},
                 {140, salary, 1860, 1735.38, 0},
                 {140, salary, 2100, 1959.30, 1000}};
    const int items[] = {300, 301, 600};
    for (const int item : items) {
        hirePaid(QString::number(item), salary);
        pays(item, regular);
        save();
    }
    runMonths(1);
    for (const int item : items) {
        select(QString::number(item));
        for (const auto& c : cases) {
            enterCumul(heuresDArret, c.hours);
            pays(420, c.kept);
            pays(430, c.allowances);
            pays(8200, c.net);
            pays(310, c.bonus);
            ASSERT_TRUE(calculate());
            const double due = cumul(Cumul::Brut) - regular - c.bonus;
            EXPECT_NEAR(cumul(smicDeLaReduction), 12.02 * 151.67 * std::max(0., due / salary), 0.1)
                << item << ", " << c.allowances;
        }
    }
}

// R323-11 CSS: the employer keeps them up to the pay that he maintains.
TEST_F(UsualCases, AllowancesAboveHerPayAreHerOwn)
{
    hirePaid("1", 2180);
    pays(301, 65.40);
    ASSERT_TRUE(calculate());
    const double usual = cumul(Cumul::NetAPayer);
    enterCumul(heuresDArret, 154);
    pays(420, 2180);
    pays(430, 1920);
    pays(8200, 1791.36);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_GT(cumul(Cumul::NetAPayer), usual);

    // Those of earlier months take back the contributions that these paid.
    pays(430, 4000);
    pays(8200, 3732);
    ASSERT_TRUE(calculate());
    EXPECT_LT(cumul(Cumul::Brut), -2000);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), usual, 0.011);
}

// Suspended without pay until he is dismissed: salary and deductions are rounded one by one.
TEST_F(UsualCases, WhoIsAwayAllTheTimeIsLeftWithNothing)
{
    const DayNumber middle = day(12, 1), depart = day(16, 1);
    QStringList away;
    for (int rank = 1; rank <= 12; ++rank) {
        const QString matricule = QString::number(rank).rightJustified(4, '0');
        away << matricule;
        const double hours[] = {151.67, 169, 104, 78};
        hired(day(1, 1), 5, 1900 + 137.13 * rank)(matricule);
        hoursAre(hours[rank % 4], 1900 + 137.13 * rank)(matricule);
        leavesOn(depart, "LIC")(matricule);
        if (rank % 3 == 0) {
            isAbsent(matricule, "0100", {day(1, 1), depart}, {});
            continue;
        }
        isAbsent(matricule, "0100", {day(1, 1), addDays(middle, -1)}, {});
        isAbsent(matricule, rank % 3 == 1 ? "0100" : "0110", {middle, depart}, {});
    }
    calculateAll();
    for (const QString& matricule : away) {
        select(matricule);
        EXPECT_GT(value(100), 0);
        EXPECT_NEAR(value(100) + value(415) - value(400) - value(410), 0, 1e-6)
            << matricule.toStdString();
    }
}

// He missed only the morning: that takes nothing off the ceiling.
TEST_F(UsualCases, HalfOfAnAbsenceGivesItsWholeDayBackToTheCeiling)
{
    hirePaid("1", 2200);
    addEvent("0100", {day(23, 1), day(23, 1)}, 7);
    runMonths(1);
    select("1");
    addEvent("0100", {day(23, 1), day(23, 1)}, -3.5,
             [](F_GHRSAL& rendu) { rendu.EV_DateValidite = day(28, 2); });
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(cumul(Cumul::PlafondSalarie), 4005 + 4005 / 31.0, 0.01);
}

// An hour was never a whole day.
TEST_F(UsualCases, AnHourGivenBackLeavesTheCeiling)
{
    hirePaid("1", 2200);
    addEvent("0100", {day(22, 1), day(22, 1)}, 7);
    addEvent("0100", {day(23, 1), day(23, 1)}, 1);
    runMonths(1);
    select("1");
    addEvent("0100", {day(23, 1), day(23, 1)}, -1,
             [](F_GHRSAL& rendu) { rendu.EV_DateValidite = day(28, 2); });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::PlafondSalarie), 4005);
}

// L3123-29: up to a tenth of the contract in the month of their work, whenever they are paid.
TEST_F(UsualCases, ExtraHoursOfAPaidMonthHaveTheTenthOfThatMonth)
{
    constexpr int complementaires = 92;
    constantIs("HC_SEMAINE", 0); // contracts by the month
    const struct {
        const char* matricule;
        double january, late, later, february; // the contract has 10.4 at 10 %
        std::array<double, 2> atTenPercent;    // of February, then of March
    } cases[] = {{"1", 0, 5, 0, 8, {13, 0}},  {"2", 12, 5, 0, 8, {8, 0}},
                 {"3", 8, 5, 0, 0, {2.4, 0}}, {"4", 8, 5, 4, 12, {12.8, 0}},
                 {"5", 0, 5, 7, 2, {7, 5.4}}, {"6", 12, -3, 0, 2, {0.6, 0}}};
    for (const auto& c : cases) {
        hirePaid(c.matricule, 1450);
        enterCumul(Cumul::HoraireContrat, 104);
        enterCumul(complementaires, c.january);
        save();
    }
    const auto paysLate = [&](double hours, DayNumber payslip) {
        if (hours != 0)
            addEvent("0320", {day(20, 1), day(20, 1)}, hours,
                     [=](F_GHRSAL& e) { e.EV_DateValidite = payslip; });
    };
    for (const int month : {0, 1}) {
        runMonths(1);
        for (const auto& c : cases) {
            SCOPED_TRACE(c.matricule);
            select(c.matricule);
            const double late = month == 0 ? c.late : c.later;
            const double own = month == 0 ? c.february : 0;
            paysLate(late, month == 0 ? day(28, 2) : day(31, 3));
            enterCumul(complementaires, own);
            ASSERT_TRUE(calculate());
            EXPECT_NEAR(value(220, Element::Nombre), c.atTenPercent[month], 0.001);
            EXPECT_NEAR(value(230, Element::Nombre), late + own - c.atTenPercent[month], 0.001);
            save();
        }
    }
}

// L3123-22: the days before an amendment have the tenth of the contract, and its own have none.
TEST_F(UsualCases, AMonthInWhichAnAmendmentBeginsHasTheTenthOfTheDaysBefore)
{
    constexpr int complementaires = 92;
    constexpr double tenth = 5.2 * 10 / 20; // he works until Friday the 13th
    const auto has = [](double hours, double salary, DayNumber since, DayNumber end) {
        return edited([=](SaisieSalarie& saisie) {
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(hours, Operand::Entered);
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salary, Operand::Entered);
            saisie.fiche.FP_Affectation_.DateEntree = since;
            saisie.finAvenant = end;
        });
    };
    const auto atTenPercent = [&] {
        EXPECT_TRUE(calculate());
        EXPECT_NEAR(value(220, Element::Nombre) + value(230, Element::Nombre), 6, 0.001);
        return value(220, Element::Nombre);
    };
    for (const char* matricule : {"1", "2"}) {
        hirePaid(matricule, 640);
        hoursAre(52, 640)(matricule);
    }
    runMonths(1);
    for (const char* matricule : {"1", "2"})
        has(104, 1280, day(14, 2), day(28, 2))(matricule);
    for (const int byTheWeek : {1, 0}) {
        constantIs("HC_SEMAINE", byTheWeek);
        select("1");
        enterCumul(complementaires, 6);
        EXPECT_NEAR(atTenPercent(), tenth, 0.006) << byTheWeek;
        save();
    }
    runMonths(1);
    hoursAre(52, 640)("2");
    select("2");
    addEvent("0320", {day(20, 2), day(20, 2)}, 6,
             [](F_GHRSAL& e) { e.EV_DateValidite = day(31, 3); });
    EXPECT_NEAR(atTenPercent(), tenth, 0.006) << "told late";
}

// What isn't taxed has no deductible CSG (article 154 quinquies of the tax code).
TEST_F(UsualCases, TheCsgOfAnIndemnityLeavesTheTaxableNet)
{
    hirePaid("1", 2200);
    pays(540, 9000);
    ASSERT_TRUE(calculate());
    const double taxable = cumul(Cumul::NetImposable), net = cumul(Cumul::NetAPayer);
    enter(7190, Element::Base, 1000);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::NetImposable), taxable);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net - 97, 0.001);
}

// Each week has an event of its own, and a payslip is one page.
TEST_F(UsualCases, APayslipNamesTheOvertimeOfAMonthOnALine)
{
    hirePaid("1", 2200);
    for (const auto& [nature, first, hours] :
         {std::tuple("0300", 5, 7.), {"0300", 12, 8.}, {"0310", 12, 1.}, {"0300", 24, 2.}})
        addEvent(nature, {day(first, 1), addDays(day(first, 1), 6)}, hours);
    ASSERT_TRUE(calculate());
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    EXPECT_EQ(datesDuBulletin(salarie).autres.join('\n').toStdString(),
              "Heures supplémentaires à 25 % : 7,00 + 8,00, du 05/01/2026 au 18/01/2026 ; 2,00, du "
              "24/01/2026 au 30/01/2026\n"
              "Heures supplémentaires à 50 % : 1,00, du 12/01/2026 au 18/01/2026");
    const std::vector<LigneImprimee> lines = composeBulletin(salarie).lignes;
    const auto paid = std::ranges::find(lines, 210, &LigneImprimee::code);
    ASSERT_LT(paid + 1, lines.end());
    EXPECT_EQ(
        paid[1].libelle,
        "Heures supplémentaires à 50 % : 1,00, du 12/01/2026 au 18/01/2026"); // under its line
}

// January counts all of it: the first of February is a Sunday.
TEST_F(UsualCases, APayslipNamesOnlyTheLeaveThatItCounts)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    hirePaid("1", 2200);
    addEvent("0200", {day(26, 1), day(1, 2)}, 0,
             [](F_GHRSAL& leave) { leave.CT_Nombre = Operand::ofCode(u"CG_JOURS"); });
    for (const int printed : {1, 0}) {
        ASSERT_TRUE(calculate());
        EXPECT_EQ(cumul(Cumul::CongesPris), 6 * printed);
        DonneesDePaie donnees;
        SalarieEnPaie salarie(owner(), donnees);
        EXPECT_EQ(datesDuBulletin(salarie).conges.size(), printed);
        runMonths(1);
        select("1");
    }
}

// L3141-32: a fund pays his leave and counts his days, whatever his payslip's model has. For the
// employer it is hours without pay, but for New Year's Day, and D241-10 CSS raises the general
// reduction.
TEST_F(UsualCases, LeaveThatAFundPaysIsHoursWithoutPay)
{
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    const Periode week{day(5, 1), day(9, 1)};
    const struct {
        const char* matricule;
        double hours, salary;
        Periode leave;
        double typed, away; // days of the month's 22
    } cases[] = {{"1", 151.67, 2200, week, 0, 5},
                 {"2", 169, 2750, week, 6, 5},
                 {"3", 169, 2750, {day(2, 1), day(31, 1)}, 0, 21},
                 {"4", 104, 1450, week, 6, 5},
                 {"5", 151.67, 2200, {day(5, 1), day(5, 1)}, 0.5, 0.5}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.matricule);
        hirePaid(c.matricule, c.salary);
        enterCumul(Cumul::HoraireContrat, c.hours);
        fiche().FP_Conges_.ResteAPrendre = 7; // from before he was a member
        addEvent("0200", c.leave, c.typed, [&](F_GHRSAL& e) {
            if (c.typed == 0)
                e.CT_Nombre = Operand::ofCode(u"CG_JOURS");
        });
        ASSERT_TRUE(calculate());
        const double ordinary = cumul(Cumul::Brut), days = cumul(Cumul::CongesPris);
        EXPECT_GT(days, 0);

        fiche().FP_CodeCaisseDeCongesPayes = 1;
        ASSERT_TRUE(calculate());
        const double worked = 1 - c.away / 22;
        const double overtime = std::max(0.0, c.hours - 151.67);
        EXPECT_NEAR(cumul(Cumul::Brut), c.salary * worked, 0.01);
        EXPECT_NEAR(value(105, Element::Nombre), overtime * worked, 0.01);
        EXPECT_NEAR(cumul(Cumul::HeuresRemunerees), c.hours * worked, 3);
        EXPECT_EQ(cumul(Cumul::CongesPris), 0);
        EXPECT_EQ(cumul(Cumul::CongesAcquis), 0);
        EXPECT_EQ(value(510), 0);
        const double raised = value(7600, Element::MontantPatronal);
        EXPECT_EQ(lot.anomalies, QStringList());
        EXPECT_EQ(remarquesDuBulletin(owner(), {day(1, 1), day(31, 1)}), QStringList());
        fiche().FP_Societe_.DateDepart = day(31, 1);
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(520), 0);
        fiche().FP_Societe_.DateDepart = 0;
        enterCumul(Cumul::CongesPris, 2);
        ASSERT_TRUE(calculate());
        EXPECT_THAT(remarquesDuBulletin(owner(), {day(1, 1), day(31, 1)}).join('|').toStdString(),
                    ::testing::HasSubstr("sa caisse paie aussi"));
        enterCumul(Cumul::CongesPris, 0);

        // Nobody pays him twice, or not at all, when the box was ticked by mistake.
        fiche().FP_CodeCaisseDeCongesPayes = 0;
        calculate();
        EXPECT_THAT(lot.anomalies.join('|').toStdString(), ::testing::HasSubstr("pas coché"));
        ASSERT_TRUE(calculate());
        EXPECT_EQ(cumul(Cumul::Brut), ordinary);
        EXPECT_EQ(cumul(Cumul::CongesPris), days);

        // Those hours, without the fund.
        hirePaid(QString("1") + c.matricule, c.salary);
        enterCumul(Cumul::HoraireContrat, c.hours);
        addEvent("0100", c.leave, c.away * c.hours * 12 / 260);
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(value(7600, Element::MontantPatronal) / 0.9, raised, 0.02);
    }
}

// The fund may have been ticked for everybody, and the closing days entered for them all.
TEST_F(UsualCases, AnOfficerKeepsHisPayWhileTheOthersAreOnLeave)
{
    hirePaid("1", 5000);
    hasContract("MANDATAIRE", 0);
    fiche().FP_CodeCaisseDeCongesPayes = 1;
    for (const auto& [nature, monday] : {std::pair("0200", 5), {"0250", 12}}) {
        addEvent(nature, {day(monday, 1), day(monday + 4, 1)}, 0,
                 [](F_GHRSAL& e) { e.CT_Nombre = Operand::ofCode(u"CG_JOURS"); });
        EXPECT_EQ(calculate().anomalies, QStringList()) << nature;
        EXPECT_EQ(cumul(Cumul::Brut), 5000) << nature;
    }
}

TEST_F(UsualCases, AHealthCoverOfHisOwnLasts)
{
    hirePaid("1", 2000);
    pays(6200, 55);
    enter(6200, Element::MontantPatronal, 45);
    save();
    runMonths(1);
    select("1");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(6200), 55);
    EXPECT_EQ(value(6200, Element::MontantPatronal), 45);
}

TEST_F(UsualCases, ANewModelNamesWhatHadBeenTakenOffHisPayslip)
{
    hirePaid("1", 2000);
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, 6200);
    ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
    desactiveRubrique(Get_PBulletinSalarie(files()), *rubriques);
    save();
    const auto becomes = [&](int modele, bool backAgain) {
        select("1");
        SaisieSalarie saisie(owner());
        EXPECT_TRUE(saisie.load());
        saisie.fiche.FP_Salaire_.BulletinModele = modele;
        EXPECT_FALSE(saisie.prepare());
        EXPECT_THAT(saisie.rubriquesRemises(), ::testing::ElementsAre(QString("Mutuelle")));
        if (!backAgain)
            saisie.laisseRetirees();
        EXPECT_TRUE(saisie.write());
        saisie.finish();
        select("1");
        EXPECT_TRUE(calculate());
        return value(6200);
    };
    EXPECT_EQ(becomes(ModeleCadre, false), 0);
    EXPECT_EQ(becomes(ModeleNonCadre, true), 20);
}

TEST_F(UsualCases, ADeductionOfOnesOwnIsNotThatOfTheAdvances)
{
    defineItem(8400, RubriqueNet, 15, [](F_RUB& rubrique) {
        rubrique.RU_gain = 0;
        setSensDuCumul(rubrique, Cumul::NetAPayer, -1);
    });
    const auto rubriques = openFile<F_RUB>();
    findRubriqueDesAcomptes(rubriques);
    EXPECT_EQ(rubriques->RU_Rubrique, 8500);
    changeItem(8500, [](F_RUB& rubrique) { rubrique.RU_CodeMemo.clear(); });
    findRubriqueDesAcomptes(rubriques);
    EXPECT_EQ(rubriques->RU_Rubrique, 8400);
}

// His bonus was of the former contract: it takes nothing off the reduction of the new one.
TEST_F(UsualCases, EachContractHasTheReductionOfItsOwnBonus)
{
    hirePaid("1", 1000);
    pays(555, 300);
    save();
    runMonths(1);
    select("1");
    fiche().FP_Contrat_.DateDebutt = day(1, 2);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(7600, Element::MontantPatronal) + value(7610, Element::MontantPatronal),
                -398.1, 0.01);
}

// A camp leader has fixed bases, and no reduction: his next contract has all of its own.
TEST_F(UsualCases, WhatWasTypedForAFormerContractIsNotThatOfTheNext)
{
    const auto reduction = [this](const QString& matricule) {
        select(matricule);
        return value(7600, Element::MontantPatronal) + value(7610, Element::MontantPatronal);
    };
    for (const char* each : {"0001", "0002"}) {
        hirePaid(each, 1900);
        if (each == std::string_view("0001"))
            enter(7600, Element::MontantPatronal, 0);
        save();
    }
    runMonths(1);
    for (const char* each : {"0001", "0002"}) {
        select(each);
        fiche().FP_Contrat_.DateDebutt = day(1, 2);
        save();
    }
    for (int month = 2; month <= 3; ++month) {
        calculateAll();
        EXPECT_LT(reduction("0001"), -600) << month;
        EXPECT_NEAR(reduction("0001"), reduction("0002"), 0.011) << month;
        runMonths(1);
    }
}

// Two people live alike, and something is typed on a contribution of one of them: his next payslips
// are those of the other.
TEST_F(UsualCases, WhatIsTypedOnAContributionIsOfThatPayslipAlone)
{
    struct Typed {
        int rubrique;
        Element element;
        double valeur;
    };
    using enum Element;
    const std::pair<double, std::vector<Typed>> cases[] = {
        {576,
         {{2200, Base, 180},
          {2600, Base, 180},
          {5100, Base, 0},
          {7600, MontantPatronal, 0},
          {7610, MontantPatronal, 0}}},
        {5000, {{2200, Base, 3000}, {5110, Base, 0}, {5300, Base, 10}}},
        {1900, {{7600, MontantPatronal, -50}}},
        {2000, {{2200, MontantSalarial, 10}, {2200, MontantPatronal, 20}}}};
    const auto name = [](std::size_t rank, bool twin) {
        return QString::number(10 * (rank + 1) + twin).rightJustified(4, '0');
    };
    for (std::size_t rank = 0; rank < std::size(cases); ++rank) {
        for (const bool twin : {false, true})
            hirePaid(name(rank, twin), cases[rank].first);
    }
    const DonneesPartagees plan = donneesDePaie(owner());
    for (int month = 1; month <= 4; ++month) {
        calculateAll();
        for (std::size_t rank = 0; rank < std::size(cases); ++rank) {
            for (const F_RUB* item : plan->rubriquesActives()) {
                if (item->RU_type != RubriqueCotisation)
                    continue;
                for (const Element element : {Base, MontantSalarial, MontantPatronal}) {
                    select(name(rank, true));
                    const double his = value(item->RU_Rubrique, element);
                    select(name(rank, false));
                    EXPECT_NEAR(value(item->RU_Rubrique, element), his, 0.011)
                        << rank << " month " << month << " item " << item->RU_Rubrique;
                }
            }
            if (month > 2)
                continue;
            for (const Typed& each : cases[rank].second)
                typed(each.rubrique, each.element, each.valeur)(name(rank, false));
        }
        runMonths(1);
    }
    select(name(0, false));
    EXPECT_EQ(line(2200).totaux(Base)->annee, 2 * 180 + 2 * 576) << "what was typed is paid";
}

// A club gives the fixed bases of sport by a model, and takes them back.
TEST_F(UsualCases, WhatAModelGaveAContributionStaysSettledToo)
{
    const auto modelGives = [this](const Operand& base) {
        ASSERT_TRUE(Lire_Mod_0(files(), 1));
        auto* ligne = Get_PBulletinModele(files()).LireLigne<F_COTMOD>(2200);
        ligne->CM_Rubrique_.Elt.BaseDeCalcul = base;
        ASSERT_TRUE(BMOD_X_Ecr_rub_Mod(Get_PBulletinModele(files()), *ligne) &&
                    Ecrire_Mod_0(files(), 1));
    };
    hirePaid("1", 576);
    modelGives(Operand::ofValue(180, Operand::Entered));
    runMonths(2);
    modelGives({});
    calculateAll();
    select("1");
    EXPECT_EQ(line(2200).totaux(Element::Base)->annee, 360);
    EXPECT_EQ(value(2200, Element::Base), 576);
}

// R242-3 of the social security code: the ceiling of a full-timer, shared as the pay is.
TEST_F(UsualCases, SeveralEmployersShareTheCeiling)
{
    const struct {
        DayNumber from, until;
        double there, base;
    } cases[] = {{0, 0, 2000, 2184.55},
                 {day(1, 2), 0, 2000, 2400},
                 {0, JourDepuisDate(31, 12, 2025), 2000, 2400},
                 {day(17, 1), 0, 4000, 2217.06}, // 15 days of 31
                 {0, 0, 500, 2400}};
    int number = 0;
    for (const auto& c : cases) {
        const QString him = QString("%1").arg(++number, 4, 10, QChar('0'));
        hirePaid(him, 2400);
        enterCumul(Cumul::HoraireContrat, 104);
        const auto employeurs = openFile<F_MUL>();
        PoseCleSalarieOrdre(*employeurs, him, 1);
        employeurs->MU_DebutPeriodeEmploi = c.from;
        employeurs->MU_FinPeriodeEmploi = c.until;
        employeurs->MU_MontantBrut = c.there;
        ASSERT_TRUE(written(SCREER(employeurs)));
        fiche().FP_NbFichesMUL = 1;
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(value(2200, Element::Base), c.base, 0.01) << number;
        EXPECT_EQ(value(2210, Element::Base), 2400) << number;
    }
}

// L1224-1: seven months with his former employer gave him 17.5 days, and a tenth of 18,000. The 20
// days that he has when he leaves have that of his last pay too.
TEST_F(UsualCases, ATransferredContractBringsItsLeave)
{
    constexpr auto him = "0001";
    hired(day(1, 1), 0, 2000)(him);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Conges_.AcquisEnCours = 17.5;
        saisie.valeurs.brutConges = 18000;
    })(him);
    typed(Cumul::CongesPris, 5)(him);
    select(him);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(510), 5 * 1800 / 17.5, 0.01);

    typed(Cumul::CongesPris, 0)(him);
    leavesOn(day(20, 1))(him);
    select(him);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(value(520), 1800 + 200. * 14 / 22, 0.01);
}

// A whole day of leave would be 75.84 (L1242-16), whatever the hours of that day. He comes again in
// the same month, and in the next. His record has the hours of that evening, which are no
// part-timer's month: his ceiling is that of the day. Two evenings are told a month late, and one
// of these once the leave year has ended.
TEST_F(UsualCases, AnExtraIsDueATenthEachTimeThatHeComes)
{
    constexpr auto him = "0001";
    constexpr double plafond = 4005, heuresLegales = 151.67;
    const struct {
        DayNumber date;
        double hours;
        int joursDuMois = 31, months = 0; // that are closed first
        bool oublie = false;
    } stays[] = {{day(10, 1), 8},        {day(24, 1), 4},
                 {day(7, 2), 16, 28, 1}, {day(14, 2), 8, 28, 1, true},
                 {day(9, 5), 8, 31, 2},  {day(23, 5), 8, 31, 1, true},
                 {day(6, 6), 8, 30}};
    hired(stays[0].date)(him);
    edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "USAGE");
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
    })(him);
    for (const auto& stay : stays) {
        runMonths(stay.months);
        edited([&](SaisieSalarie& saisie) { // as a workbook does
            saisie.changeEmbauche(stay.date);
            saisie.changeDepart(0);
        })(him);
        leavesOn(stay.date, "FIN")(him);
        edited([&](SaisieSalarie& saisie) {
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(stay.hours, Operand::Entered);
        })(him);
        if (stay.oublie) {
            furtherPayslip(true)(him);
            periodIs({stay.date, stay.date})(him);
        }
        typed(Cumul::HeuresPeriode, stay.hours)(him);
        select(him);
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(value(520), 1.3 * stay.hours, 0.01) << stay.hours;
        EXPECT_NEAR(cumul(Cumul::PlafondSalarie),
                    std::min(plafond / stay.joursDuMois, plafond * stay.hours / heuresLegales),
                    0.01)
            << stay.hours;
        if (stay.date == day(10, 1) || stay.date >= day(23, 5)) // or his month is closed
            closesAloneOn(him, stay.date);
    }
    select(him);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 0);
}

// Two days of work and one of illness between them. His record has the hours of the three, or a
// month's.
TEST_F(UsualCases, ASickDayOfAnEngagementHasTheHoursOfADay)
{
    for (const auto& [horaire, due] : {std::pair(24.0, 8.0), {151.67, 7.0}}) {
        const Transaction undone;
        constexpr auto him = "0001";
        hired(day(12, 1))(him);
        leavesOn(day(14, 1), "FIN")(him);
        edited([&](SaisieSalarie& saisie) {
            saisie.fiche.FP_Salaire_.Type = TypeSalaire::Horaire;
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(horaire, Operand::Entered);
        })(him);
        isAbsent(him, "0110", {day(13, 1), day(13, 1)}, {});
        typed(Cumul::HeuresPeriode, 16)(him);
        select(him);
        ASSERT_TRUE(calculate());
        EXPECT_NEAR(cumul(heuresDArret), due, 0.01) << horaire;
    }
}

// He has left; a bonus that was forgotten comes a month later.
TEST_F(UsualCases, WhatComesEachMonthEndsWithTheContractAndADebtDoesNot)
{
    constexpr auto him = "0001";
    constexpr int pass = 8110, monthlyBonus = 300, health = 6200, seizure = 8560, variable = 305;
    constexpr Element amount = Element::MontantSalarial;
    const auto paid = [&] {
        select(him);
        calculate();
        return std::array{value(pass), value(monthlyBonus), value(health),
                          value(health, Element::MontantPatronal), value(seizure)};
    };
    hired(day(1, 1))(him);
    typed(pass, amount, 18)(him);
    typed(monthlyBonus, amount, 100)(him);
    typed(health, amount, 45)(him);
    typed(health, Element::MontantPatronal, 30)(him);
    typed(seizure, amount, 50)(him);
    EXPECT_EQ(paid(), (std::array{18.0, 100.0, 45.0, 30.0, 50.0}));
    leavesOn(day(20, 1))(him);
    runMonths(1);
    furtherPayslip(true)(him);
    typed(variable, amount, 2000)(him);
    EXPECT_EQ(paid(), (std::array{0.0, 0.0, 0.0, 0.0, 50.0}));
    EXPECT_EQ(calculate().anomalies.size(), 0);
    typed(pass, amount, 18)(him);
    EXPECT_EQ(paid()[0], 18) << "the same amount, typed again";
    EXPECT_EQ(calculate().anomalies.size(), 0);
}

// A pass and a bonus are paid in full in the month of his departure. Those of the months after it,
// which were closed by then, go back, and stand again once he turns out to be there.
TEST_F(UsualCases, WhatCameInTheMonthsAfterADepartureGoesBack)
{
    constexpr auto him = "0001";
    constexpr int pass = 8110, monthlyBonus = 300, health = 6200, lodging = 602;
    constexpr Element amount = Element::MontantSalarial;
    const auto paid = [&] {
        select(him);
        calculate();
        return std::array{value(pass), value(monthlyBonus), value(health), value(lodging)};
    };
    hired(day(1, 1))(him);
    typed(pass, amount, 18)(him);
    typed(monthlyBonus, amount, 100)(him);
    typed(health, amount, 45)(him);
    typed(lodging, Element::Base, 180)(him);
    runMonths(2);
    const std::array each{18.0, 100.0, 45.0, 180.0};
    EXPECT_EQ(paid(), each);
    leavesOn(day(20, 1))(him);
    furtherPayslip(true)(him);
    for (int again = 0; again < 2; ++again)
        EXPECT_EQ(paid(), (std::array{-18.0, -100.0, -45.0, -225.0}));
    furtherPayslip(false)(him);
    leavesOn(0)(him);
    EXPECT_EQ(paid(), each);
}

// Her hours change in mid-month, and she has a payslip for each part of it.
TEST_F(UsualCases, WhatIsDueOnceAMonthIsPaidOnceOnItsTwoPayslips)
{
    constexpr auto her = "0001";
    constexpr int pass = 8110, yearly = 8115, flat = 602, health = 6200, seizure = 8560;
    constexpr Element amount = Element::MontantSalarial;
    const std::pair<int, double> monthly[] = {
        {pass, 22}, {yearly, 31}, {flat, 250}, {health, 45}, {seizure, 50}};
    hired(day(1, 1))(her);
    for (const auto& [item, price] : monthly)
        typed(item, amount, price)(her);
    const auto paid = [&](int item) {
        select(her);
        EXPECT_EQ(calculate().anomalies.join('\n').toStdString(), "") << item;
        return value(item);
    };
    periodIs({day(1, 1), day(15, 1)})(her);
    for (const auto& [item, price] : monthly)
        EXPECT_EQ(paid(item), price) << item;
    closesAloneOn(her, 0);
    for (const auto& [item, price] : monthly)
        EXPECT_EQ(paid(item), 0) << item;
    typed(pass, amount, 22)(her);
    select(her);
    EXPECT_THAT(calculate().anomalies.join('\n').toStdString(),
                ::testing::HasSubstr("encore 22,00"));
    EXPECT_EQ(value(pass), 22) << "another one of the same price";
    runMonths(1);
    for (const auto& [item, price] : monthly)
        EXPECT_EQ(paid(item), price) << item;
}

// One salary told in two ways: one of them has a tenth of it apart.
TEST_F(UsualCases, AMonthlyBonusThatFollowsTheSalaryIsPaidAsAPartOfIt)
{
    constexpr int bonus = 300, monthsUntilHeLeft = 6;
    constexpr auto whole = "0001", apart = "0002", asTyped = "0003";
    hired(day(16, 1), 5, 2200)(whole);
    for (const char* matricule : {apart, asTyped})
        hired(day(16, 1), 5, 2000)(matricule);
    typed(bonus, Element::Base, 200)(apart);
    typed(bonus, Element::MontantSalarial, 200)(asTyped);
    const std::map<int, Geste> life{
        {2,
         [](const QString& his) {
             isAbsent(his, "0100", {day(9, 2), day(13, 2)}, {});
         }},
        {3,
         [](const QString& his) {
             isAbsent(his, "0110", {day(9, 3), day(20, 3)}, {});
         }},
        {4,
         [](const QString& his) {
             isAbsent(his, "0100", {day(30, 3), day(1, 4)}, {}); // one day of it is known late
             isAbsent(his, "0200", {day(13, 4), day(18, 4)}, {});
         }},
        {5,
         [](const QString& his) {
             periodIs({day(1, 5), day(14, 5)})(his);
             closesAloneOn(his, 0);
             isAbsent(his, "0200", {day(18, 5), day(23, 5)}, {});
         }},
        {6, leavesOn(day(12, 6))}};
    for (int month = 1; month <= monthsUntilHeLeft; ++month) {
        for (const char* his : {whole, apart, asTyped}) {
            if (life.contains(month))
                life.at(month)(his);
        }
        runMonths(1);
        constexpr double roundings = 0.03;
        const double gross = totalsOf(whole, Cumul::Brut).Annee;
        EXPECT_NEAR(totalsOf(apart, Cumul::Brut).Annee, gross, roundings * month) << month;
        EXPECT_GT(totalsOf(asTyped, Cumul::Brut).Annee, gross + 50) << "paid whole";
    }
}

// Whoever pays nothing for the health cover hasn't got it, unless nobody pays for it.
TEST_F(UsualCases, TheEmployerPaysNoHealthCoverOfWhoHasNone)
{
    constexpr int health = 6200, taxed = 8000;
    const auto ofEmployer = [&] {
        calculate();
        EXPECT_EQ(value(taxed), value(health, Element::MontantPatronal));
        return value(health, Element::MontantPatronal);
    };
    hirePaid("0001", 2000);
    EXPECT_EQ(ofEmployer(), 20);
    pays(health, 0);
    EXPECT_EQ(ofEmployer(), 0);
    enter(health, Element::MontantPatronal, 12);
    EXPECT_EQ(ofEmployer(), 12) << "typed";
    hirePaid("0002", 2000);
    constantIs("MS_MUTUEL", 0);
    EXPECT_EQ(ofEmployer(), 20);
}

TEST_F(UsualCases, AGarnishmentIsThatOfTheMonthAndNoMoreThanIsPaid)
{
    constexpr auto him = "0001";
    constexpr int seizure = 8560, variable = 305, advance = 8500;
    constexpr Element amount = Element::MontantSalarial;
    const auto withheld = [&] {
        select(him);
        bringToPayMonth(fiche());
        calculate();
        return value(seizure);
    };
    hired(day(1, 1), 0, 2000)(him);
    typed(seizure, amount, 900)(him);
    typed(variable, amount, 600)(him);
    const double ofTheMonth = withheld();
    typed(variable, amount, 0)(him);
    const double first = withheld();
    EXPECT_LT(first, ofTheMonth);
    EXPECT_LT(ofTheMonth, 900);
    closesAloneOn(him, 0);
    typed(variable, amount, 600)(him);
    EXPECT_NEAR(withheld(), ofTheMonth - first, 0.05);
    typed(seizure, amount, first)(him);
    EXPECT_EQ(withheld(), 0) << "the first payslip withheld it";

    runMonths(1);
    EXPECT_EQ(withheld(), first);
    typed(advance, amount, 1400)(him);
    EXPECT_GT(withheld(), 0);
    EXPECT_EQ(cumul(Cumul::NetAPayer), 0);
}

} // namespace
} // namespace ravo::test
