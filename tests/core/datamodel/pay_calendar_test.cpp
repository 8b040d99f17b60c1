// The periods of the company's year, and dates as texts and as numbers.
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/helpers/letter_head.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RUB.h"
#include "support/company/company_fixture.h"

namespace ravo::test {
namespace {

class PayCalendar : public CompanyTest {
protected:
    static Class_PAI& pai() { return SocieteCourante->DonnePAI(); }
};

QString textOf(const Periode& periode)
{
    return FormateDate(periode.debut) + ' ' + FormateDate(periode.fin);
}

TEST_F(PayCalendar, PeriodsHoldTheirDateInAnyYear)
{
    using enum TypePeriode;
    const struct {
        int firstMonth;
        TypePeriode type;
        bool civil;
        CalendarDate date;
        const char* bounds;
    } cases[] = {
        {1, Mois, false, {15, 2, 2020}, "01/02/2020 29/02/2020"},
        {1, Trimestre, false, {31, 12, 2019}, "01/10/2019 31/12/2019"},
        {4, Annee, false, {10, 2, 2026}, "01/04/2025 31/03/2026"},
        {4, Annee, true, {10, 2, 2026}, "01/01/2026 31/12/2026"},
        {7, Semestre, false, {3, 3, 2020}, "01/01/2020 30/06/2020"},
        {12, Trimestre, false, {5, 1, 2020}, "01/12/2019 29/02/2020"},
        {2, Trimestre, true, {5, 1, 2026}, "01/01/2026 31/03/2026"},
        {5, Semestre, true, {5, 8, 2026}, "01/07/2026 31/12/2026"},
    };
    for (const auto& c : cases) {
        pai().FixeDebutAnnee(c.firstMonth);
        const DayNumber date = JourDepuisDate(c.date.jour, c.date.mois, c.date.annee);
        EXPECT_EQ(textOf(TObjetDates::DonneBornesPeriode(c.type, date, c.civil)), c.bounds);
    }
}

TEST_F(PayCalendar, ARangeCountsAsCurrentWhenItTouchesThePayrollMonth)
{
    pai().FixeMoisEnCours(2);
    const auto day = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    EXPECT_TRUE(EstDansMoisDePaie(day(1, 1), day(1, 2)));
    EXPECT_TRUE(EstDansMoisDePaie(day(28, 2), day(30, 6)));
    EXPECT_FALSE(EstDansMoisDePaie(day(1, 1), day(31, 1)));
    EXPECT_FALSE(EstDansMoisDePaie(day(1, 3), day(31, 3)));
}

TEST_F(PayCalendar, ThePayrollYearMayStartInAnyMonth)
{
    pai().FixeDebutAnnee(4);
    pai().FixeMoisEnCours(2);
    EXPECT_EQ(textOf(pai().DonneDatesPeriode()), "01/04/2025 31/03/2026");
    EXPECT_EQ(textOf(pai().DonneDatesPeriode(1)), "01/04/2026 31/03/2027");
    EXPECT_EQ(FormateDate(pai().DonneDateDebutTrimestre(12, 2)), "01/12/2025");
    EXPECT_EQ(TObjetDates::DonneNumeroTrimestre(2, false), 4);
    EXPECT_EQ(FormateDate(TObjetDates::DonneDebutTrimestre(3, 2, 2026)), "01/10/2025");

    const auto position = [](int jour, int mois, int annee) {
        return pai().DonnePositionPeriode(JourDepuisDate(jour, mois, annee), 4);
    };
    EXPECT_EQ(position(28, 2, 2026), PositionPeriode::Mois);
    EXPECT_EQ(position(31, 3, 2026), PositionPeriode::Trimestre);
    EXPECT_EQ(position(1, 4, 2025), PositionPeriode::Annee);
    EXPECT_EQ(position(1, 4, 2026), PositionPeriode::HorsAnnee);
    EXPECT_TRUE(EstDansMoisDePaie(JourDepuisDate(1, 1, 1965), JourDepuisDate(1, 2, 2026)));
    EXPECT_FALSE(EstDansMoisDePaie(JourDepuisDate(1, 3, 2026), DateSansFin));
}

TEST_F(PayCalendar, DatesKeepTheirCenturyAsTextsAndAsNumbers)
{
    for (const int year : {1965, 2019, 2020, 2026}) {
        const DayNumber date = JourDepuisDate(5, 3, year);
        const QString y = QString::number(year);
        EXPECT_EQ(TFSSDates::FormateDateAAAAMMJJ(date, u'-'), y + "-03-05");
        EXPECT_EQ(TFSSDates::FormateDateJJMMAAAA(date, u'.'), "05.03." + y);
        EXPECT_EQ(lieuEtDate("Angers", date), "Angers, le 05 mars " + y);
        EXPECT_EQ(lieuEtDate(" ", date), "Le 05 mars " + y);
        EXPECT_EQ(DonneDateEnNombre(date), year * 10000 + 305);
        EXPECT_EQ(ConvertitNombreEnDate(DonneDateEnNombre(date)), date);
        EXPECT_EQ(FormateDate(DonneFinMoisPrecedent(DonneDebutDeMois(date), 33)), "31/03/" + y);
    }
    pai().FixeFormatAAAAMMJJ(0);
    EXPECT_EQ(DonneDateEnNombre(JourDepuisDate(5, 3, 1965)), 650305);

    // December 1979 has five Mondays, the last on the day that has a number of its own.
    const Periode december = periodOfMonths(12, 1979, 1);
    EXPECT_EQ(TFSSDates::NombreJoursDeLaSemaine(Lundi, december.debut, december.fin), 5);
    EXPECT_EQ(TFSSDates::NombreJoursDeLaSemaine(Mardi, december.debut, december.fin), 4);
    EXPECT_EQ(TFSSDates::NombreJoursDeLaSemaine(Lundi, 1, 6), 0);
}

TEST_F(PayCalendar, TheLeaveYearIsTheEmployeesThenHisEstablishmentsThenTheCompanys)
{
    files().add<F_RUB>()->RU_Cloture = 1;
    hire("0001", "PROPRE", [](F_RENSSAL& fiche) { fiche.FP_Conges_.MoisCloture = 12; });
    EXPECT_EQ(pai().DonneMoisDeReference(owner(), true), 1);
    hire("0002");
    EXPECT_EQ(pai().DonneMoisDeReference(owner(), true), 6);

    const File<F_ETA> etablissement = files().file<F_ETA>();
    etablissement->ET_ClotureConges[0] = 3;
    ASSERT_TRUE(written(SMODIFIER(etablissement)));
    EXPECT_EQ(pai().DonneMoisDeReference(owner(), true), 4);

    ChercheSalarie(files().file<F_SAL>(), "0001");
    EXPECT_EQ(pai().DonneMoisDeReference(owner(), true), 1);

    for (const auto& [mode, month] : {std::pair{0, 1}, {2, 0}, {4, 2}, {14, 12}, {15, 1}, {16, 0}})
        EXPECT_EQ(pai().DonneMoisDeReference(mode, 5), month) << mode;
}

TEST_F(PayCalendar, QuartersAndReturnsFollowTheCompanysYear)
{
    const auto periode = [](Byte trimestre, Byte mois) {
        const Periode p = PeriodeDUCS({.D1_Annee = 26, .D1_Trimestre = trimestre, .D1_Mois = mois});
        return FormateDate(p.debut) + " " + FormateDate(p.fin);
    };
    EXPECT_EQ(periode(1, 2), "01/02/2026 28/02/2026");
    EXPECT_EQ(periode(4, 0), "01/10/2026 31/12/2026");
    EXPECT_EQ(periode(0, 0), "01/01/2026 31/12/2026");

    setParameters([](F_PAI& parametres) { parametres.PP_DebutAnnee = 5; });
    EXPECT_EQ(periode(3, 0), "01/11/2026 31/01/2027");
    EXPECT_EQ(periode(4, 0), "01/02/2026 30/04/2026");
    EXPECT_EQ(periode(0, 0), "01/05/2025 30/04/2026");
    EXPECT_EQ(NumeroTrimestre(3, false), 4);
    EXPECT_EQ(MoisDansTrimestre(3, false), 2);
    EXPECT_EQ(NumeroTrimestre(3, true), 1);
}

} // namespace
} // namespace ravo::test
