// Posts, the skills that they need, and the organisation chart.
#include "core/payroll/skills/posts.h"

#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/skills/code_forms.h"
#include "core/payroll/skills/organisation_chart.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

#include <gmock/gmock.h>

using namespace testing;

namespace ravo::test {
namespace {

using P = ProprietaireCompetences;

class Posts : public CompanyTest {
protected:
    F_POSTE addPost(const QString& code, const QString& father = {},
                    GenrePoste genre = GenrePoste::Poste)
    {
        return create<F_POSTE>([&](F_POSTE& poste) {
            PrepareClePoste(poste, int(genre), codeDePosteComplet(genre, code));
            poste.PCC_Intitule = code;
            poste.PCC_CodePere =
                father.isEmpty() ? QString() : codeDePosteComplet(GenrePoste::Poste, father);
        });
    }

    F_TABGCC addSkill(const QString& code)
    {
        return create<F_TABGCC>([&](F_TABGCC& skill) {
            PrepareCleTableCompetences(skill, TableCompetences::Competences, code);
            skill.TCC_Commentaire = "de " + code;
        });
    }

    int hireIn(const QString& matricule, const QString& post, const QString& superior = {})
    {
        return hire(matricule, "N" + matricule, [&](F_RENSSAL& fiche) {
            fiche.PCC_Poste = codeDePosteComplet(GenrePoste::Poste, post);
            fiche.FP_MatriculeSuperieurHie = superior;
        });
    }

    QStringList lines(const P& owner)
    {
        QStringList codes;
        for (const F_DESCOMP& line : competencesDe(owner))
            codes << line.CCC_Code.text().trimmed();
        return codes;
    }

    // The first word of each line: the code of a post, or a name.
    static QStringList words(const std::vector<LigneOrganigramme>& chart, bool names = false)
    {
        QStringList all;
        for (const LigneOrganigramme& line : chart) {
            if (!names || line.genre == LigneOrganigramme::Titulaire)
                all << line.texte.trimmed().section(' ', 0, 0);
        }
        return all;
    }
};

TEST_F(Posts, TheLinesOfAnOwnerFollowHisEdit)
{
    const P post = exigencesDe(GenrePoste::Poste, "A")[0];
    const F_TABGCC old = addSkill("OLD");
    const F_TABGCC fresh = addSkill("NEW");
    ASSERT_TRUE(addCompetences(post, {old}, {}) && validateCompetences(post, true));

    const auto edit = [&] {
        ASSERT_TRUE(addCompetences(post, {fresh}, {}));
        ASSERT_TRUE(removeCompetence(competencesDe(post).back()));
        EXPECT_THAT(lines(post), ElementsAre("NEW"));
        EXPECT_EQ(competencesEnregistrees(post).size(), 1u);
    };
    edit();
    EXPECT_TRUE(validateCompetences(post, false));
    EXPECT_THAT(lines(post), ElementsAre("OLD"));

    edit();
    // What was marked deleted comes back, and is not written twice.
    EXPECT_TRUE(addCompetences(post, {old, fresh}, {}));
    EXPECT_THAT(lines(post), ElementsAre("NEW", "OLD"));
    EXPECT_TRUE(removeCompetence(competencesDe(post).back()));
    failEachWrite([&] { return validateCompetences(post, true); },
                  [&] { EXPECT_EQ(all<F_DESCOMP>().size(), 2u); });
    EXPECT_THAT(lines(post), ElementsAre("NEW"));
    EXPECT_EQ(competencesEnregistrees(post).front().CCC_Commentaire, "de NEW");
}

TEST_F(Posts, ASeriesCountsUpTheCodeAndIsWrittenWhole)
{
    const F_POSTE first = addPost("MEN08");
    addPost("MEN10");
    const P needs = exigencesDe(GenrePoste::Poste, first.PCC_Poste)[0];
    ASSERT_TRUE(addCompetences(needs, {addSkill("BOIS")}, {}) && validateCompetences(needs, true));

    const std::vector<QString> codes = codesDeLaSerie(first.PCC_Poste, 3);
    EXPECT_THAT(codes, ElementsAre("MEN09 ", "MEN11 ", "MEN12 "));
    failEachWrite([&] { return createSerieDePostes(first, codes); },
                  [&] { EXPECT_EQ(all<F_POSTE>().size(), 2u); });
    EXPECT_EQ(all<F_POSTE>().size(), 5u);
    EXPECT_THAT(lines(exigencesDe(GenrePoste::Poste, "MEN12 ")[0]), ElementsAre("BOIS"));
    EXPECT_EQ(all<F_DESCOMP>().back().ZR_CCC_InfosGenerales, 0);

    // Six characters hold no number beyond 9.
    EXPECT_THAT(codesDeLaSerie("POSTE7", 5), ElementsAre("POSTE8", "POSTE9"));
}

TEST_F(Posts, WhatIsStillReferredToIsUsed)
{
    const F_POSTE father = addPost("PERE");
    const F_POSTE son = addPost("FILS", "PERE");
    EXPECT_TRUE(premierEmploi(father));
    EXPECT_FALSE(premierEmploi(son));
    hireIn("0001", "FILS");
    EXPECT_TRUE(premierEmploi(son));
    EXPECT_EQ(titulairesDuPoste(son.PCC_Poste).size(), 1u);
}

TEST_F(Posts, OneThatNobodyHeldIsVacantSinceItWasCreated)
{
    F_POSTE post = addPost("NEUF");
    post.PCC_DateCreation = JourDepuisDate(3, 3, 2025);
    EXPECT_FALSE(vacanceDuPoste(post));
    post.PCC_Statut = StatutPoste::APourvoir;
    EXPECT_EQ(vacanceDuPoste(post), post.PCC_DateCreation);
    hireIn("0001", "NEUF");
    EXPECT_FALSE(vacanceDuPoste(post));
}

TEST_F(Posts, TheChartNamesEveryoneOnceWhateverTheCircles)
{
    addPost("CHEF");
    addPost("A", "CHEF");
    addPost("B", "A");
    hireIn("0001", "CHEF");
    hireIn("0002", "A", "0001");
    hireIn("0003", "B", "0002");
    hireIn("0004", "B", "0005");
    hireIn("0005", "", "0004");
    const auto everyone = [](const F_SAL&) { return true; };

    EXPECT_THAT(words(Organigramme(everyone).desSalaries(), true),
                ElementsAre("N0001", "N0002", "N0003", "N0004", "N0005"));
    EXPECT_THAT(words(Organigramme(everyone).desSalaries("0005"), true),
                ElementsAre("N0005", "N0004", "N0001", "N0002", "N0003"));

    // The posts make a circle too.
    const auto posts = openFile<F_POSTE>();
    PrepareClePoste(*posts, int(GenrePoste::Poste), codeDePosteComplet(GenrePoste::Poste, "CHEF"));
    ASSERT_TRUE(found(SCHERCHER(posts, 1)));
    posts->PCC_CodePere = codeDePosteComplet(GenrePoste::Poste, "B");
    ASSERT_TRUE(written(SMODIFIER(posts)));
    EXPECT_THAT(words(Organigramme(everyone).duPoste("A")),
                ElementsAre("A", "N0002", "B", "N0003", "N0004", "CHEF", "N0001"));
    const auto allButOne = [](const F_SAL& s) { return s.SA_Matricule.text().trimmed() != "0002"; };
    EXPECT_THAT(words(Organigramme(allButOne).duPoste("A")), Not(Contains("N0002")));
}

TEST_F(Posts, ALongerFormOfTheCodesIsCarriedEverywhere)
{
    addPost("CHEF");
    addPost("A", "CHEF");
    hireIn("0001", "A");
    TMasqueCode mask;
    mask.Longueur = 8;
    mask.Forme = "AAAAAAAA";
    mask._Alphanum = mask._Numerique = mask._Alphabetique = ' ';
    ASSERT_TRUE(formeAcceptable(CodesCarriere::Postes, mask));
    failEachWrite([&] { return recodeCarriere(CodesCarriere::Postes, mask); },
                  [&] { EXPECT_EQ(all<F_POSTE>().front().PCC_Poste, "A     "); });
    EXPECT_EQ(all<F_POSTE>().front().PCC_CodePere, "CHEF    ");
    EXPECT_EQ(titulairesDuPoste("A       ").size(), 1u);

    mask.Forme = "EE";
    mask.Longueur = 2;
    EXPECT_FALSE(formeAcceptable(CodesCarriere::Postes, mask));
}

} // namespace
} // namespace ravo::test
