#include "core/runtime/choice_tables.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/official_numbers.h"
#include "core/runtime/plurals.h"
#include "core/runtime/text_sources.h"

#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"

namespace ravo {
namespace {

using testing::HasSubstr;

class Texts : public testing::Test {
protected:
    void SetUp() override
    {
        test::writeFile("m/a.txt", R"(
C007 = " Sept "
C009 = Neuf
P00003 = 12;commentaire
E00000 = Erreur
E00101 = Salarié absent
L01006 = Base introuvable
AB042
  - Supprimer %1 ?
  C - %1 sera perdu.
I14
  - BULLETIN;X
  - Mois;Q12;reste
S0089 = *État
  - À ^calculer
  Q - Parti
S0090 = Fixe
  - Un
)");
        installProgramTexts(readTextSources("m"));
    }

    void TearDown() override { installProgramTexts(readProgramTextSources()); }
};

TEST_F(Texts, ComeByNumberAndAnUnknownOneIsEmpty)
{
    EXPECT_EQ(LibelleCodeC(7), " Sept ");
    EXPECT_EQ(LibelleCodeC(8), "");
    EXPECT_EQ(LibelleCodeP(3), "12");
    EXPECT_EQ(LibelleCodeI(14, 1), "BULLETIN");
    EXPECT_EQ(LibelleCodeIValeur(14, 2).text, "Mois");
    EXPECT_EQ(LibelleCodeIValeur(14, 2).value, 12);
    EXPECT_EQ(LibelleCodeTable(89, 1), "À calculer");
    EXPECT_EQ(LibelleCodeTable(89, 2), "");
    EXPECT_EQ(LibelleCodeTable(89, 17), "Parti");
    EXPECT_EQ(DonneTexte(1006, "?"), "Base introuvable");
    EXPECT_EQ(DonneTexte(1007, "?"), "?");
}

TEST_F(Texts, OnlyAMarkedTableIsRenamedAndWithinItsWidth)
{
    MES_ChargeTablesCodes();
    FixeLibelleCodeTable(89, 17, "Sorti de l'entreprise");
    FixeLibelleCodeTable(90, 1, "Deux");
    EXPECT_EQ(codeTable(89).entries.at(1).text, "Sorti de l'");
    EXPECT_EQ(LibelleCodeTable(90, 1), "Un");
    MES_LibereTablesCodes();
    EXPECT_EQ(LibelleCodeTable(89, 17), "Parti");
}

TEST_F(Texts, BoxesReachTheUserWithTheirParameter)
{
    test::RecordedInteraction user;
    user.answers = {Reponse::Oui};
    EXPECT_EQ(MAIN_AfficheMessage(Boite::Question, 42, "Zoé"), Reponse::Oui);
    EXPECT_EQ(user.messages.at(0).text(), "Supprimer Zoé ?\nZoé sera perdu.");
    MERREUR(101, "n° 4");
    EXPECT_EQ(user.errors, QStringList{"Salarié absent\nn° 4"});
}

TEST(TextSources, AFaultIsNamedWithItsLine)
{
    const std::pair<QByteArray, const char*> cases[] = {
        {"C001 = a\nC001 = b", "a.txt:2: C001 is already defined"},
        {"\n  - orphan", "a.txt:2: expected"},
        {"TOOLONG = a", "a.txt:1: a key"},
        {"C001 = " + QByteArray(256, 'x'), "a.txt:1: a text"},
        {"C001 = →", "a.txt:1: a character"},
    };
    for (const auto& [source, fault] : cases) {
        test::writeFile("m/a.txt", source);
        EXPECT_THAT([] { readTextSources("m"); },
                    testing::ThrowsMessage<SourceError>(HasSubstr(fault)));
    }
}

TEST(TextSources, TheProgramsOwnAreSound)
{
    EXPECT_TRUE(readProgramTextSources().contains("E00000"));
}

TEST(ProgramTexts, CountInTheNumberThatStandsBefore)
{
    EXPECT_EQ(accordeEnNombre("1 ligne(s) lue(s) : 0 fiche(s) créée(s), 12 refusée(s)"),
              "1 ligne lue : 0 fiche créée, 12 refusées");
    EXPECT_EQ(accordeEnNombre("Du 01/02 : 1,50 jour(s), puis 1 000 jour(s)"),
              "Du 01/02 : 1,50 jour, puis 1 000 jours");
    EXPECT_EQ(accordeEnNombre("Page(s) suivante(s)"), "Page(s) suivante(s)");
}

TEST(ProgramTexts, OfficialNumbersAreInGroups)
{
    EXPECT_EQ(officialNumberInGroups("99912345800013"), "999 123 458 00013");
    EXPECT_EQ(officialNumberInGroups("999123458"), "999 123 458");
    EXPECT_EQ(officialNumberInGroups("1910485990053 76"), "1 91 04 85 990 053 76");
    EXPECT_EQ(officialNumberInGroups("2780320123456"), "2 78 03 20 123 456");
    EXPECT_EQ(officialNumberInGroups("PV-55102"), "PV-55102");
}

} // namespace
} // namespace ravo
