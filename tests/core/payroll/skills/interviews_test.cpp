// An interview and what hangs on it: saved whole, or gone without a trace.
#include "core/payroll/skills/interviews.h"

#include "core/datamodel/links/marked_records.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SOUHAITHISTOSTATUTS.h"
#include "core/payroll/skills/posts.h"
#include "core/runtime/dates.h"
#include "support/company/company_fixture.h"
#include "support/database/write_faults.h"

#include <gmock/gmock.h>

using namespace testing;

namespace ravo::test {
namespace {

class Interviews : public CompanyTest {
protected:
    Interviews()
    {
        hire("0001", "CHEF", [](F_RENSSAL& fiche) { fiche.PCC_Poste = "CHEF  "; });
        hire("0002", "DUPONT", [](F_RENSSAL& fiche) { fiche.PCC_Poste = "A     "; });
        create<F_POSTE>([](F_POSTE& post) {
            PrepareClePoste(post, int(GenrePoste::Poste), "A     ");
            post.PCC_CodePere = "CHEF  ";
        });
    }

    // With a document and a request that needs training.
    F_ENTREVAL begin()
    {
        F_ENTREVAL interview;
        EXPECT_TRUE(commenceEntretien(interview, files().add<F_SAL>()));
        create<F_PIECESJOINTES>([&](F_PIECESJOINTES& piece) {
            PrepareClePieceJointe(piece, documentsDeLEntretien, interview.ECC_CompteurNumero);
            piece.ZR_PJ_InfosGenerales = 1;
        });
        const auto request = create<F_COMPETENCESDEMANDEES>([&](F_COMPETENCESDEMANDEES& asked) {
            asked.ECC_CompteurEntretien = interview.ECC_CompteurNumero;
            asked.CD_BesoinFormation = 1;
            asked.ZR_CD_FlagInfosGenerales = 1;
        });
        EXPECT_TRUE(accordeSouhait(request, "0002", {}) &&
                    accordeSouhait(request, "0002", request));
        return interview;
    }

    // Interviews, documents, requests, wishes and statuses.
    std::vector<std::size_t> counts()
    {
        return {all<F_ENTREVAL>().size(), all<F_PIECESJOINTES>().size(),
                all<F_COMPETENCESDEMANDEES>().size(), all<F_SOUHAIT>().size(),
                all<F_SOUHAITHISTOSTATUTS>().size()};
    }

    Day lastProfessional()
    {
        select("0002");
        return files().add<F_RENSSAL>()->FP_DIF_.DIFDernierEntProf;
    }
};

TEST_F(Interviews, AWishFollowsItsRequestButForWhatWasChangedInIt)
{
    auto request = create<F_COMPETENCESDEMANDEES>([](F_COMPETENCESDEMANDEES& asked) {
        asked.CD_BesoinFormation = 1;
        asked.TG_Theme = "ANGLAIS";
        asked.TG_Objectif = "ADAPTER";
    });
    ASSERT_TRUE(accordeSouhait(request, "0002", {}));
    const auto souhaits = openFile<F_SOUHAIT>();
    ASSERT_TRUE(hasRecord(SPREMIERE(souhaits, 1)));
    souhaits->TG_Objectif = "EVOLUER";
    ASSERT_TRUE(written(SMODIFIER(souhaits)));

    const F_COMPETENCESDEMANDEES before = request;
    request.TG_Theme = "TABLEUR";
    request.TG_Objectif = "";
    ASSERT_TRUE(accordeSouhait(request, "0002", before));
    const std::vector<F_SOUHAIT> wishes = all<F_SOUHAIT>();
    ASSERT_EQ(wishes.size(), 1u);
    EXPECT_EQ(wishes[0].TG_ThemeSouhait, "TABLEUR");
    EXPECT_EQ(wishes[0].TG_Objectif, "EVOLUER");
}

TEST_F(Interviews, SavingSettlesAllThatWasAdded)
{
    F_ENTREVAL interview = begin();
    EXPECT_EQ(interview.ECC_MatriculeManager.text().trimmed(), "0001");
    EXPECT_TRUE(entretiensDe("0002").empty());
    interview.ECC_EntretienProfessionnel = 1;
    interview.ECC_DateEntretien = JourDepuisDate(15, 1, 2026);

    F_ENTREVAL saved;
    killAtEachWrite([&] { return validateEntretien(saved = interview); },
                    [&] {
                        // The old state, or the new one.
                        const bool done = !entretiensDe("0002").empty();
                        EXPECT_EQ(lastProfessional() != 0, done);
                    });
    if (entretiensDe("0002").empty()) {
        ASSERT_TRUE(validateEntretien(interview));
    }
    EXPECT_THAT(counts(), ElementsAre(1, 1, 1, 1, 1));
    EXPECT_EQ(all<F_PIECESJOINTES>().front().ZR_PJ_InfosGenerales, 0);
    EXPECT_EQ(all<F_COMPETENCESDEMANDEES>().front().ZR_CD_FlagInfosGenerales, 0);
    EXPECT_EQ(all<F_SOUHAIT>().front().ZR_SO_FlagInfosGenerales, 0);
    EXPECT_EQ(lastProfessional(), JourDepuisDate(15, 1, 2026));

    // An earlier one does not move it back.
    F_ENTREVAL earlier = begin();
    earlier.ECC_EntretienProfessionnel = 1;
    earlier.ECC_DateEntretien = JourDepuisDate(15, 1, 2024);
    ASSERT_TRUE(validateEntretien(earlier));
    EXPECT_EQ(lastProfessional(), JourDepuisDate(15, 1, 2026));
}

TEST_F(Interviews, ACorrectedDateIsThatOfAllThatWasAskedForAtIt)
{
    F_ENTREVAL interview = begin();
    for (const int year : {2027, 2026}) { // a mistyped year
        interview.ECC_DateEntretien = JourDepuisDate(15, 2, year);
        ASSERT_TRUE(validateEntretien(interview, {0}));
        EXPECT_EQ(all<F_COMPETENCESDEMANDEES>().front().CD_DateDemande,
                  interview.ECC_DateEntretien);
        EXPECT_EQ(all<F_SOUHAIT>().front().SO_DateDemande, interview.ECC_DateEntretien);
        EXPECT_EQ(all<F_SOUHAITHISTOSTATUTS>().front().SHS_DateAffectation,
                  interview.ECC_DateEntretien);
    }
}

TEST_F(Interviews, TheDayOfTheLastProfessionalOneFollowsThem)
{
    const auto save = [this](F_ENTREVAL interview, int month, int year) {
        interview.ECC_EntretienProfessionnel = 1;
        interview.ECC_DateEntretien = JourDepuisDate(15, month, year);
        EXPECT_TRUE(validateEntretien(interview));
        return interview;
    };
    const F_ENTREVAL first = save(begin(), 1, 2026);
    F_ENTREVAL second = save(begin(), 3, 2027); // a mistyped year
    EXPECT_EQ(lastProfessional(), JourDepuisDate(15, 3, 2027));
    second = save(second, 3, 2026);
    EXPECT_EQ(lastProfessional(), JourDepuisDate(15, 3, 2026));

    second.ECC_EntretienProfessionnel = 0;
    EXPECT_TRUE(validateEntretien(second));
    EXPECT_EQ(lastProfessional(), JourDepuisDate(15, 1, 2026));
    EXPECT_TRUE(deleteLiensDeLEntretien(first));
    EXPECT_EQ(lastProfessional(), 0);
}

TEST_F(Interviews, AbandoningAndDeletingLeaveNothing)
{
    const F_ENTREVAL interview = begin();
    failEachWrite([&] { return abandonEntretien(interview); },
                  [&] { EXPECT_THAT(counts(), ElementsAre(1, 1, 1, 1, 1)); });
    EXPECT_THAT(counts(), Each(0u));

    begin();
    EXPECT_TRUE(nettoieEntretiens("0002")); // as after a crash
    EXPECT_THAT(counts(), Each(0u));

    F_ENTREVAL kept = begin();
    ASSERT_TRUE(validateEntretien(kept));
    ASSERT_TRUE(removeCompetenceDemandee(all<F_COMPETENCESDEMANDEES>().front()));
    EXPECT_TRUE(competencesDemandeesA(kept.ECC_CompteurNumero, false).empty());
    ASSERT_TRUE(abandonEntretien(kept));
    EXPECT_EQ(competencesDemandeesA(kept.ECC_CompteurNumero, false).size(), 1u);
    EXPECT_TRUE(deleteLiensDeLEntretien(kept));
    EXPECT_THAT(counts(), ElementsAre(1, 0, 0, 0, 0));
}

} // namespace
} // namespace ravo::test
