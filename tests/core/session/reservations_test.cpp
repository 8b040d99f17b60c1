#include "core/session/records/F_INSTANCE.h"
#include "core/session/reservations.h"

#include "core/runtime/program.h"
#include "core/runtime/texts.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"

namespace ravo {
namespace {

class Reservations : public testing::Test {
protected:
    test::RecordedInteraction user;

    void SetUp() override
    {
        ASSERT_TRUE(PRCI_Ouvre());
        PRCI_FixeSociete("001");
        setCurrentUserCode("MOI");
    }
    void TearDown() override
    {
        PRCI_Ferme();
        setCurrentUserCode({});
        setEcranAttente({});
    }

    static Reservation heldByAnother(int numero, const QString& company = "001")
    {
        return PRCI_DebutTraitement(
            {.numero = numero, .proprietaire = company, .utilisateur = "LUI"});
    }
};

TEST_F(Reservations, ConflictsFollowTheTableAndOnlyInTheSameCompany)
{
    const struct {
        int held;
        const char* company;
        Reservation (*reserve)(int);
        int wanted;
        bool granted;
    } cases[] = {
        {140, "001", ReserveTraitementListe, 2000, false},
        {140, "002", ReserveTraitementListe, 2000, true},
        {2000, "001", ReserveTraitementListe, 2000, true},
        {2213, "001", ReserveTraitement, 2203, false},
        {2220, "001", ReserveTraitement, 2203, true},
        {2010, "001", ReserveFonction, 2010, false},
    };
    for (const auto& [held, company, reserve, wanted, granted] : cases) {
        const Reservation other = heldByAnother(held, company);
        EXPECT_EQ(bool(reserve(wanted)), granted) << wanted << " against " << held;
    }
    EXPECT_EQ(SFINFO(fichierTraitements()).used, 0);
}

TEST_F(Reservations, AGeneralOneNeedsAndKeepsEverybodyElseOut)
{
    Reservation session = heldByAnother(NumeroSession, "   ");
    EXPECT_FALSE(TesteProgrammeExclusif());
    session.release();
    const Reservation mine = TesteProgrammeExclusif();
    EXPECT_TRUE(mine && ReserveFonction(2010));
    setCurrentUserCode("LUI");
    EXPECT_EQ(ReserveFonction(2010).detenteur(), "MOI");
}

TEST_F(Reservations, TheWaitingScreenNamesTheHolderAndEndsWhenHeLeaves)
{
    Reservation other = heldByAnother(2010);
    setEcranAttente([&](int, Attente& attente) {
        EXPECT_EQ(attente.codeDetenteur, "LUI");
        EXPECT_FALSE(attente.retry());
        other.release();
        EXPECT_TRUE(attente.retry());
    });
    EXPECT_TRUE(ReserveFonction(2010));
}

TEST_F(Reservations, AClearedEntryIsReportedAndItsSuccessorKept)
{
    Reservation mine = ReserveFonction(2010);
    ASSERT_TRUE(PRCI_RetireUtilisateur("MOI"));
    const Reservation other = heldByAnother(2010);
    mine.release();
    EXPECT_EQ(user.errors, QStringList{programText(u"PRCLIB")}) << "and once only";
    EXPECT_FALSE(ReserveFonction(2010));
}

} // namespace
} // namespace ravo
