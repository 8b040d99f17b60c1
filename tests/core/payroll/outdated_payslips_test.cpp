#include "core/payroll/payslips/outdated_payslips.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "support/database/sql_server.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

constexpr int prime = 310;

class Perimes : public MonthTest {
protected:
    Perimes()
    {
        hirePaid("0001", 3000);
        enter(prime, Element::MontantSalarial, 180);
        addEvent("0100", {date(12), date(12)}, 7);
        save();
        calculateAndPrint();
    }

    static DayNumber date(int jour) { return JourDepuisDate(jour, 1, 2026); }

    bool perime()
    {
        select("0001");
        return BulletinsPerimes().estPerime(files().add<F_SAL>());
    }

    void expectOneWait();
};

TEST_F(Perimes, EveryKindOfChangeIsSeen)
{
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"a rate",
         [&] {
             const auto constantes = openFile<F_CST>();
             BSEL_D_PoseCleConstante(*constantes, CodeConstante(QString("TP_FAMILLE")), 0);
             ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
             constantes->CT_Constante1.setValue(9.99);
             ASSERT_TRUE(written(SMODIFIER(constantes)));
         }},
        {"the formula of an item",
         [&] { changeItem(2300, [](F_RUB& r) { r.RU_Formule = FormuleMontant; }); }},
        {"the cumuls of an item",
         [&] { changeItem(prime, [](F_RUB& r) { setSensDuCumul(r, Cumul::Brut, 0); }); }},
        {"what a nature of absence feeds",
         [&] {
             const auto cibles = openFile<F_ACUMULERGHR>();
             PrepareCleNatureACumuler(*cibles, ShortString<4>("0100"), 0, 0, 0);
             for (const F_ACUMULERGHR& cible : recordsFromKey(cibles, 1)) {
                 if (cible.ACG_Nature.text() != "0100")
                     break;
                 ASSERT_TRUE(written(SDETRUIRE(cibles)));
             }
         }},
        {"the decimals of rates",
         [&] { setParameters([](F_PAI& pai) { pai.PP_NbDecimales_Taux = 0; }); }},
        {"the accident rate of the site",
         [&] {
             const auto sites = openFile<F_ETA>();
             ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
             sites->ET_.AT_[0].Taux = 7;
             ASSERT_TRUE(written(SMODIFIER(sites)));
         }},
    };
    EXPECT_FALSE(perime());
    for (const auto& [what, change] : changes) {
        change();
        EXPECT_TRUE(perime()) << what;
        EXPECT_EQ(stateOf("0001"), EtatPaie::ACloturer) << "a trial leaves nothing behind";
        calculateAndPrint();
        EXPECT_FALSE(perime()) << what;
    }
    changeItem(prime, [](F_RUB& r) { r.RU_Intitule = "Prime de janvier"; });
    EXPECT_FALSE(perime()) << "no amount depends on a title";

    BulletinsPerimes essais;
    EXPECT_TRUE(essais.setBackToCalculate(files().add<F_SAL>()));
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
}

TEST_F(Perimes, WhoCannotBeTriedIsNotCalledOutOfDate)
{
    changeItem(2300, [](F_RUB& r) { r.RU_Formule = FormuleMontant; });
    EXPECT_TRUE(perime());
    defineConstant("Q_PRIME", ConstanteQuestion,
                   [](F_CST& c) { c.CT_Operande1 = int(TypeQuestion::Confirmation); });
    EXPECT_TRUE(perime()) << "a question that this payslip doesn't ask is no matter";
    changeItem(2300, [](F_RUB& r) { r.RU_Elements_.MontantPat = Operand::ofCode(u"Q_PRIME"); });
    select("0001");
    BulletinsPerimes essais;
    EXPECT_FALSE(essais.estPerime(files().add<F_SAL>()));
    EXPECT_EQ(essais.nonVerifies().size(), 1);
    EXPECT_FALSE(essais.turnMissed());
}

// A colleague's write is over in a moment, or the whole run stops.
void Perimes::expectOneWait()
{
    struct Impatient : RecordedInteraction {
        int asked = 0;
        std::function<void()> colleagueEnds;
        bool showProgress(const QString&, int, int) override
        {
            ++asked;
            if (colleagueEnds)
                colleagueEnds();
            return bool(colleagueEnds);
        }
    };
    changeItem(2300, [](F_RUB& r) { r.RU_Formule = FormuleMontant; });
    select("0001");
    for (const bool ends : {true, false}) {
        Impatient waiting;
        ScopedBases other;
        ASSERT_TRUE(openBases(&other, GSOC_CheminBase()));
        std::optional<Transaction> writing(std::in_place, other);
        if (ends)
            waiting.colleagueEnds = [&] { writing.reset(); };
        BulletinsPerimes essais;
        for (int payslip = 0; payslip < 3; ++payslip)
            EXPECT_EQ(essais.estPerime(files().add<F_SAL>()), ends);
        EXPECT_EQ(essais.turnMissed(), !ends);
        EXPECT_EQ(waiting.asked, 1);
        essais.finish();
    }
}

TEST_F(Perimes, ATurnToCheckIsWaitedForOnceForEverybody)
{
    expectOneWait();
}

class PerimesOnAServer : public SqlServer, public Perimes {};

TEST_F(PerimesOnAServer, ATurnToCheckIsWaitedForOnceForEverybody)
{
    expectOneWait();
}

} // namespace
} // namespace ravo::test
